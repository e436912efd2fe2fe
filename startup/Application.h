#pragma once

// The toolkit's application object. It starts and ends the global object and takes the command lines.
class KestrovanApplication : public juce::JUCEApplication
{
public:
    const juce::String getApplicationName() override;
    const juce::String getApplicationVersion() override;
    bool moreThanOneInstanceAllowed() override;
    void initialise (const juce::String& commandLine) override;
    void shutdown() override;
    void anotherInstanceStarted (const juce::String& commandLine) override;
    void systemRequestedQuit() override;

    // Opens a program file or runs a text command. Any thread.
    void processCommandLine (const juce::StringArray& arguments);
};
