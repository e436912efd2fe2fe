#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

// What the version server's answer means for the operator.
struct VersionReport
{
    juce::MessageBoxIconType icon;
    juce::String text;
    bool isOther; // than this program: there is something to download
};

// Waits for the answer. The headers have a line each. Also the time without any progress is limited.
VersionReport askVersionServer (const juce::String& address, const juce::String& headers, int patienceMs = 10000);

// status 0: there was no answer.
VersionReport describeVersionAnswer (int status, const juce::String& answer);
