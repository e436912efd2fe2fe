#pragma once

#include <deque>
#include <functional>
#include <mutex>
#include <string>

// The application's log: at most 10000 lines, the last of which grows until it is ended. Any thread may print.
// A line may begin with "|b" (bold), "|i" (italic) and "|!" (in the error colour).
class LogCls
{
public:
    static constexpr int maxLines = 10000;

    void Print (const juce::String& text, bool newLine);
    void PrintUtf8 (const std::string& text, bool newLine);
    void PrintAscii (const char* text, int length, bool newLine);
    void PrintFormat (const char* format, ...) __attribute__ ((format (printf, 2, 3))); // at most 255 bytes
    void PrintFormatW (const wchar_t* format, ...);
    void PrintLine (const juce::String& text, bool newLine); // always begins a line of its own
    void PrintNewLine (bool force);                          // ends the current line; an empty one only by force
    void PrintDebug (const juce::String&) {}
    void PrintError (const juce::String& title, const juce::StringArray& lines);
    void ClearLog();

    int GetLogLineCount() const;
    bool GetLogLine (int index, juce::String& out) const; // appends to out
    int GetLastLogLineLength() const;
    juce::String GetLogText() const; // all lines as they are stored, each with its end

    // Called after every change, on the thread that made it and without a lock: only ask for a repaint in it.
    std::function<void()> onLogChanged;

    // Host callbacks. Each text is a new block that the host frees.
    std::atomic<void (*) (char*)> outputCB{nullptr};
    std::atomic<void (*) (wchar_t*)> outputWCB{nullptr};

private:
    void Append (const juce::String& text, bool asNewLine, bool newLine, bool newLineForHost);
    void Trim();
    void Deliver();

    mutable juce::CriticalSection logLock; // guards logLines and outbox
    std::deque<juce::String> logLines;
    std::deque<juce::String> outbox; // for the host: one thread at a time delivers, in order and without logLock
    bool delivering = false;
};

// The log of the running application.
LogCls& Log();
