#pragma once

#include <juce_core/juce_core.h>

struct ControllerInfo;

// Plain texts about this computer and what is connected to it, for support. Each appends lines. Message thread.
void PrintInfoSystem (juce::StringArray& lines);
void PrintInfoDisplays (juce::StringArray& lines);
void PrintInfoInputDevices (juce::StringArray& lines);
void PrintInfoController (juce::StringArray& lines);

// Any other thread: a device that hangs takes a second for each of its texts.
void PrintInfoUsb (juce::StringArray& lines);
void PrintInfoHid (juce::StringArray& lines);
juce::String describeUsbDevice (const ControllerInfo& device);

// The card's maker in the udev database (an excerpt of the public registry), else empty.
juce::String findMacVendor (std::string_view database, const juce::MACAddress& address);
