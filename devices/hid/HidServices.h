#pragma once

#include <juce_core/juce_core.h>

struct SettingsStruct;
class JogDeviceCls;
class MachineStateCls;

namespace Kestrovan::ExpressionUtils
{
class Evaluator;
}

// What HID devices need of the application around them. Their threads call it, and nothing here waits for another one.
class HidServices
{
public:
    virtual ~HidServices() = default;

    virtual SettingsStruct& GetSettings() = 0;
    virtual MachineStateCls& GetMachine() = 0;
    virtual JogDeviceCls& GetJog() = 0;
    virtual Kestrovan::ExpressionUtils::Evaluator& GetEvaluator() = 0;
    virtual juce::File GetProfileFolder() = 0;
    virtual void PrintLine (const juce::String& text) = 0;
    virtual void SetStatusText (const juce::String& text) = 0; // in English

    // Reads again what the profile binds to the pendant's keys.
    virtual void LoadPendantKeys() = 0;
    // The key's code, or 256 times the code of the one pressed beside the function key.
    // Late: it was pressed some time ago, and perhaps again since then.
    virtual void PressPendantKey (int keyWord, bool late) = 0;

    enum Override
    {
        Feed,
        Traverse,
        Spindle
    };
    virtual void ChangeOverride (Override which, double by) = 0;
    virtual void ResetOverride (Override which) = 0;
};
