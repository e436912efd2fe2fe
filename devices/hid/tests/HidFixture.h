#pragma once

#include "devices/drivers/tests/DriverFixture.h"
#include "devices/hid/HidServices.h"
#include "expr/ExprServices.h"
#include "motion/engine/tests/EngineFixture.h"
#include "testsupport/TempFolder.h"
#include "testsupport/emulation/FakeHid.h"

/** The application around HID devices; it notes what they ask for. */
struct HidWorld : HidServices
{
    SettingsStruct& GetSettings() override { return world.settings; }
    MachineStateCls& GetMachine() override { return world.machine; }
    Kestrovan::ExpressionUtils::Evaluator& GetEvaluator() override { return evaluator; }
    juce::File GetProfileFolder() override { return juce::File (profile.path()); }
    void PrintLine (const juce::String& text) override { log.add (text); }
    void LoadPendantKeys() override {}
    void PressPendantKey (int keyWord, bool late) override { pressed.push_back (late ? -keyWord : keyWord); }
    int GetJogNumber() override { return functions.jogNumber; }
    void EndJog (int number) override
    {
        if (number == functions.jogNumber)
            functions.jogX = 0.0;
    }
    Permission GetJogPermission (int) override { return functions.held ? functions.permission : Permission(); }
    void ChangeOverride (Override which, double by) override { Factor (which) += by; }
    void ResetOverride (Override which) override { Factor (which) = 1.0; }

    double& Factor (Override which)
    {
        auto& s = world.settings;
        return which == Feed ? s.speedFeedOverride : which == Traverse ? s.speedTraverseOverride : s.speedSpindleOverride;
    }
    double Variable (const std::string& name)
    {
        double value = 0;
        evaluator.GetVariable (name, value);
        return value;
    }

    struct Functions : Kestrovan::ExpressionUtils::ExprServices
    {
        void SetJog (bool, const std::array<double, 9>& axes, double, double) override
        {
            permission = Permission::Current();
            held = axes[0] != 0.0;
            jogX = permission.MayMove() ? axes[0] : 0.0;
            ++jogNumber;
        }
        bool WhileWaiting() override { return ! juce::Thread::currentThreadShouldExit(); }

        Permission permission; // of the device's thread, as the next
        bool held = false;
        std::atomic<double> jogX{0.0};
        std::atomic<int> jogNumber{0};
    };

    EngineWorld world;
    Functions functions;
    Kestrovan::ExpressionUtils::Evaluator evaluator{&functions};
    TempFolder profile;
    juce::StringArray log;
    std::vector<int> pressed;
};
