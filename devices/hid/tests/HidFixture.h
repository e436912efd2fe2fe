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
    JogDeviceCls& GetJog() override { return world.jog; }
    Kestrovan::ExpressionUtils::Evaluator& GetEvaluator() override { return evaluator; }
    juce::File GetProfileFolder() override { return juce::File (profile.path()); }
    void PrintLine (const juce::String& text) override { log.add (text); }
    void SetStatusText (const juce::String&) override { ++statusTexts; }
    void LoadPendantKeys() override {}
    void PressPendantKey (int keyWord, bool late) override { pressed.push_back (late ? -keyWord : keyWord); }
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
        explicit Functions (JogDeviceCls& j) : jog (j) {}
        void SetJog (bool step, const std::array<double, 9>& axes, double, double) override
        {
            jog.SetExpressionJog (step, axes.data(), 5.0, step ? 0.1 : 0.0);
        }
        bool Stop() override
        {
            Permission::Stop();
            return true;
        }
        bool StartCode (const std::string&, const Kestrovan::ExpressionUtils::StopWaiting&) override
        {
            starts += Permission::Current().Holds() ? 1 : 0; // else the engine refuses
            return true;
        }
        bool WhileWaiting() override { return ! juce::Thread::currentThreadShouldExit(); }

        JogDeviceCls& jog;
        std::atomic<int> starts{0};
    };

    EngineWorld world;
    Functions functions{world.jog};
    Kestrovan::ExpressionUtils::Evaluator evaluator{&functions};
    TempFolder profile;
    juce::StringArray log;
    std::atomic<int> statusTexts{0};
    std::vector<int> pressed;
};
