/*
 * Opens a transformation dialog by its command, fills it in, clicks OK and measures the outcome as
 * a machine position. Answer does the whole round and needs a dialog that closes on OK, which is
 * why SetUp switches Apply off. Commands and clicks take effect through the message loop, hence
 * the waits between the steps.
 */
#pragma once

#include "app/commands/CommandTable.h"
#include "app/commands/tests/RunningApplication.h"
#include "ui/widgets/DialogHost.h"

// Without a transformation and offsets at the start.
class TransformDialogs : public RunningApplication
{
protected:
    void SetUp() override
    {
        RunningApplication::SetUp();
        Settings().uiDialogOptionApply = 0;
        ASSERT_TRUE (Run (338)); // no transformation
        state().workOffset = POSITION::Zero();
    }

    static Interpreter::ModalStateCls& state() { return Globals().program->state; }

    template <class Dialog>
    static Dialog* Open (CommandID id)
    {
        // A command is refused while the application is busy, so it is tried again until it is
        // taken.
        EXPECT_TRUE (Until ([id] { return Run (id); }));
        for (int i = 0; i < juce::TopLevelWindow::getNumTopLevelWindows(); ++i)
            if (auto* form = dynamic_cast<Form_Comp*> (
                    static_cast<juce::ResizableWindow*> (juce::TopLevelWindow::getTopLevelWindow (i))->getContentComponent()))
                if (auto* dialog = dynamic_cast<Dialog*> (form->GetComponent()))
                    return dialog;
        return nullptr;
    }

    // OK does nothing while a program loads or runs.
    static void Click (Comp_WithButtons& dialog, juce::Button& button)
    {
        // Any other button passes at once; only OK has to be enabled and find the program idle.
        ASSERT_TRUE (Until (
            [&]
            { return &button != &dialog.okButton || (button.isEnabled() && CommandConditions (*Globals().commands).uiIdle); }));
        button.triggerClick();
    }

    template <class Dialog>
    static void Answer (CommandID id, const std::function<void (Dialog&)>& fill)
    {
        // Turns null when the dialog is deleted, which is how the wait below learns that it has
        // closed.
        juce::Component::SafePointer<Dialog> dialog (Open<Dialog> (id));
        ASSERT_NE (dialog.getComponent(), nullptr);
        fill (*dialog);
        Click (*dialog, dialog->okButton);
        ASSERT_TRUE (Until ([&] { return dialog == nullptr; }));
        ASSERT_TRUE (UntilIdle());
    }

    static void ExpectAt (double x, double y, double z, const char* what)
    {
        // The point lies off the zero, since a turn, a scale or a mirror would leave the zero
        // itself where it is.
        POSITION point = POSITION::Zero();
        point.X = 10.0;
        const POSITION machine = state().ToMachine (point);
        EXPECT_NEAR (machine.X, x, 1e-9) << what;
        EXPECT_NEAR (machine.Y, y, 1e-9) << what;
        EXPECT_NEAR (machine.Z, z, 1e-9) << what;
    }
};
