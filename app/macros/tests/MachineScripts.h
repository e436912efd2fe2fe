/*
 * Puts the built-in scripts on a simulated machine that each test furnishes for itself. A test
 * calls Connect first, which waits until the machine takes commands, then sets parameters through
 * the evaluator, runs code or commands and reads back parameters, the motor position or the log.
 * RunCode and AnswerOk return bool, so a test can assert them and end at the step that failed.
 */
#pragma once

#include "app/commands/tests/RunningApplication.h"

#include "testsupport/SimMachine.h"

// The built-in programs of the Machine menu on a simulated machine with things to touch.
class MachineScripts : public RunningApplication
{
protected:
    void Connect (const std::function<void (SimMachine&)>& furnish)
    {
        // The machine must be furnished before InstallController, because ownership passes on
        // there and sim is empty afterwards.
        auto sim = std::make_unique<SimMachine> (machine());
        furnish (*sim);
        auto& s = Settings(); // a quick machine
        for (auto* axes : {s.motorMaxAcceleration, s.motorMaxDeceleration})
            std::fill_n (axes, 9, 2500);
        s.motionMaxAcceleration = s.motionMaxDeceleration = 2500;
        ASSERT_TRUE (machine().InstallController (std::move (sim)));
        ASSERT_TRUE (Until ([] { return commands().IsControllerReady() && engine().IsReadyForCommand(); }));
    }

    static double Get (const std::string& name)
    {
        double value = 0.0;
        EXPECT_TRUE (Globals().evaluator->Evaluate ("0 + " + name, value)) << name;
        return value;
    }

    static void Set (const std::string& statements)
    {
        double value = 0.0;
        EXPECT_TRUE (Globals().evaluator->Evaluate (statements, value)) << statements;
    }

    static bool RunCode (const std::string& code)
    {
        return Run (Command::startCode, CommandArgsStruct::WithText (code)) && UntilIdle (60);
    }

    /** To the next question, whose button takes it only after a moment. */
    static bool AnswerOk()
    {
        // The box is awaited first: before it opens the engine may not be busy, and the second
        // wait would end with nothing answered.
        return Until ([] { return juce::ModalComponentManager::getInstance()->getNumModalComponents() > 0; }, 60) &&
               Until (
                   []
                   {
                       engine().SendDialogButtonsASync (true, false, nullptr);
                       return ! engine().IsBusy();
                   });
    }

    static juce::String Log()
    {
        juce::String text;
        for (int i = 0; i < Globals().GetLogLineCount(); ++i)
        {
            Globals().GetLogLine (i, text);
            text << "\n";
        }
        return text;
    }

    static void PrepareProbe()
    {
        // The tip has a radius of 1 sideways but no size in Z, so only faces in X and Y are
        // corrected by it.
        Set ("_probe_pin_1 = 1; _probe_use_tooltable = 0; _probe_speed = 1500; _probe_speed_low = 300; _probe_swdist = 0.5; "
             "_probe_length = 50;"
             "_probe_sizex = 1; _probe_sizey = 1; _probe_sizez = 0; _probe_offx = 0; _probe_offy = 0; _probe_trav = 2");
        Settings().softLimitsIgnore = 3;
    }
};
