#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

// What the version server's answer means for the operator.
struct VersionReport
{
    juce::MessageBoxIconType icon;
    juce::String text;
    bool isOther; // than this program: there is something to download
};

// status 0: there was no answer.
VersionReport describeVersionAnswer (int status, const juce::String& answer);
