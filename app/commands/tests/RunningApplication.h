#pragma once

#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "app/core/WindowBeat.h"
#include "core/Clock.h"
#include "interpreter/run/Program.h"
#include "motion/engine/MachineState.h"
#include "motion/engine/MotionEngine.h"
#include "testsupport/Display.h"
#include "testsupport/TempFolder.h"

#include <gtest/gtest.h>

// The application on its simulated controller, in this process: the test's own thread is the message thread.
class RunningApplication : public testing::Test
{
protected:
    RunningApplication()
    {
        setenv ("TMPDIR", folder.path().c_str(), 1);
        auto& globals = Globals();
        globals.hostedMode = true;
        globals.requestedProfile = folder.file ("profiles/Test");
    }

    ~RunningApplication() override { unsetenv ("TMPDIR"); }

    void SetUp() override
    {
        Prepare();
        Globals().Init();
        if (machine().IsEStop()) // of the test before: only a person releases it
            commands().machine_SetEStop (false);
        ASSERT_TRUE (
            Until ([this] { return commands().IsControllerReady() && engine().IsReadyForCommand() && Globals().IsUIReady(); }));
    }

    void TearDown() override { Globals().Shutdown(); }

    // Files of the profile, before the start.
    virtual void Prepare() {}

    static CommandsCls& commands() { return *Globals().commands; }
    static MachineStateCls& machine() { return *Globals().machineState; }
    static MotionEngineCls& engine() { return *Globals().motionEngine; }

    // Lets the application work until the condition holds.
    static bool Until (const std::function<bool()>& condition, double seconds = 20)
    {
        for (const double end = Clock::Seconds() + seconds; Clock::Seconds() < end;)
        {
            if (condition())
                return true;
            juce::MessageManager::getInstance()->runDispatchLoopUntil (5);
        }
        return condition();
    }

    static void Wait (double seconds)
    {
        Until ([] { return false; }, seconds);
    }

    static bool Run (CommandID id) { return commands().RunCommand (id); }
    static bool Run (CommandID id, const CommandArgsStruct& args) { return commands().RunCommand (id, &args); }

    // Then the next run may begin.
    static bool UntilIdle (double seconds = 20)
    {
        return Until ([] { return ! commands().IsControllerRunning() && engine().IsRunIdle() && ! engine().HasEndEvent(); },
                      seconds);
    }

    static POSITION WorkPosition()
    {
        machine().UpdatePositions();
        return machine().GetWorkPosition();
    }

    static bool Load (const juce::String& program)
    {
        return Run (Command::openCode, CommandArgsStruct::WithText (program.toStdString())) &&
               Until ([] { return Globals().IsProgramLoaded() && Globals().IsUIReady(); }) && UntilHandled() &&
               UntilPressesCount();
    }

    // A press is ignored while the windows are held up, as a load may do.
    static bool UntilPressesCount()
    {
        return Until ([] { return ! WindowBeat::IsLate(); });
    }

    // What other threads have posted by now, as the end of a load that the windows must hear of.
    static bool UntilHandled()
    {
        const auto handled = std::make_shared<bool> (false);
        juce::MessageManager::callAsync ([handled] { *handled = true; });
        return Until ([handled] { return *handled; });
    }

    // The operator: a message box may hold the message thread until he closes it.
    class BoxCloser : private juce::Timer
    {
    public:
        BoxCloser() { startTimer (20); }
        bool sawBox = false;
        juce::String title; // of the last one

    private:
        void timerCallback() override
        {
            if (Globals().GetOpenMessageBoxCount() <= 0)
                return;
            if (const auto* box = juce::ModalComponentManager::getInstance()->getModalComponent (0))
                title = box->getName();
            sawBox = juce::ModalComponentManager::getInstance()->cancelAllModalComponents() || sawBox;
        }
    };

    TempFolder folder;
    TestDisplay display;

private:
    // As an application of its own the toolkit survives errors of the display server.
    struct Application : juce::JUCEApplication
    {
        Application()
        {
            createInstance = []() -> juce::JUCEApplicationBase* { return nullptr; };
        }
        const juce::String getApplicationName() override { return "Kestrovan"; }
        const juce::String getApplicationVersion() override { return "1"; }
        void initialise (const juce::String&) override {}
        void shutdown() override {}
    } application;
    juce::ScopedJuceInitialiser_GUI gui;
};
