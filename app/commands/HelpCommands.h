#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

// What the version server's answer means for the operator.
struct VersionReport
{
    juce::MessageBoxIconType icon;
    juce::String text;
    bool isOther; // than this program: there is something to download
};

// `headers`: one a line. Waits for the answer, and gives up after patienceMs without any progress.
VersionReport askVersionServer (const juce::String& address, const juce::String& headers, int patienceMs = 10000);

// status 0: there was no answer.
VersionReport describeVersionAnswer (int status, const juce::String& answer);
