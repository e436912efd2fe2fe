#pragma once

#include "core/Permission.h"

#include <juce_core/juce_core.h>

struct SettingsStruct;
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
    virtual Kestrovan::ExpressionUtils::Evaluator& GetEvaluator() = 0;
    virtual juce::File GetProfileFolder() = 0;
    virtual void PrintLine (const juce::String& text) = 0;

    // Reads again what the profile binds to the pendant's keys.
    virtual void LoadPendantKeys() = 0;
    // The key's code, or 256 times the code of the one pressed beside the function key.
    // Late: it was pressed some time ago, and perhaps again since then.
    virtual void PressPendantKey (int keyWord, bool late) = 0;

    // The number of the last jog that an expression asked for, whoever evaluated it; ends it unless another one has come since.
    virtual int GetJogNumber() = 0;
    virtual void EndJog (int number) = 0;
    // The one that a device has whose last jog this was: a new one only when it was let go.
    virtual Permission GetJogPermission (int number) = 0;

    enum Override
    {
        Feed,
        Traverse,
        Spindle
    };
    virtual void ChangeOverride (Override which, double by) = 0;
    virtual void ResetOverride (Override which) = 0;
};
