/*
 * Applies the rotate, scale, mirror and shift dialogs to the program's transformation and checks
 * where the program's point (10, 0, 0) ends up on the machine. Steps add up within a test, so each
 * expected position builds on the one before. Further tests cover the zero that a step turns
 * about, the tool length, a run in progress, repeated Apply with Undo, and extents that are out of
 * date.
 */
#include "ui/dialogs/StepDialogs.h"
#include "ui/dialogs/tests/TransformDialogs.h"

using StepDialogsTest = TransformDialogs;

TEST_F (StepDialogsTest, TurnAboutTheProgramsZero)
{
    auto& offset = state().workOffset;
    offset.X = 200.0;
    offset.Y = 100.0;
    offset.Z = -50.0;

    // A quarter turn about the program's zero at (200, 100) takes the point from (210, 100) to
    // (200, 110). Turning about the machine's zero would move the offset as well.
    Answer<Comp_Rotate> (Command::rotateProgram, [] (auto& d) { d.angles[0].SetValue (90); });
    ExpectAt (200, 110, -50, "rotated");
    ASSERT_TRUE (Run (339));
    ExpectAt (210, 100, -50, "undone");
    Answer<Comp_Scale> (Command::scaleProgram, [] (auto& d) { d.factors[0].SetValue (2); });
    ExpectAt (220, 100, -50, "scaled");
    Answer<Comp_Mirror> (Command::mirrorProgram, [] (auto& d) { d.axes[0].SetState (0, true); });
    ExpectAt (180, 100, -50, "mirrored");
    // The point lies 20 mm left of the zero, so an accepted factor would put it at 199.998. It
    // stays at 180 because the step is refused.
    Answer<Comp_Scale> (Command::scaleProgram,
                        [] (auto& d)
                        {
                            for (auto& factor : d.factors)
                                factor.SetValue (0.0001);
                        });
    ExpectAt (180, 100, -50, "can't be taken back");

    Settings().units = 1;
    Answer<Comp_Shift> (Command::shiftProgram, [] (auto& d) { d.shift[1].SetValue (1); });
    ExpectAt (180, 125.4, -50, "shifted by an inch");
    // Entry 1 fills in the shift that brings the program back to its zero, here -25.4 mm in Y. The
    // mirrored and doubled X stays at 180.
    Answer<Comp_Shift> (Command::shiftProgram, [] (auto& d) { d.source.SetSelectedIdNotify (1, juce::sendNotificationSync); });
    ExpectAt (180, 100, -50, "back to zero");
}

TEST_F (StepDialogsTest, TurnAboutTheZeroThatTheProgramSelects)
{
    // System 2 gets its zero at (50, 20), then G54 makes system 1 the current one. The program
    // names G55 first, so the turn must be about (50, 20): that point stays and (60, 20) goes to
    // (50, 30).
    ASSERT_TRUE (Run (Command::startCode, CommandArgsStruct::WithText ("G10 L2 P2 X50 Y20\nG54")) && UntilIdle());
    ASSERT_TRUE (Load ("G53 G0 Z0\nG55 G0 X10 Y0\nG54 X5\nM2"));
    Answer<Comp_Rotate> (Command::rotateProgram, [] (auto& d) { d.angles[0].SetValue (90); });
    EXPECT_TRUE (state().transform.Apply ({50, 20, 0}).IsEqual ({50, 20, 0}));
    EXPECT_TRUE (state().transform.Apply ({60, 20, 0}).IsEqual ({50, 30, 0}));
}

TEST_F (StepDialogsTest, LeaveTheToolsLengthAsItIs)
{
    state().workOffset.Z = -50.0;
    Answer<Comp_Scale> (Command::scaleProgram, [] (auto& d) { d.factors[2].SetValue (0.5); });
    for (const double length : {0.0, 30.0, 80.0})
    {
        state().toolOffsetOn = true;
        state().toolOffset.Z = length;
        const POSITION machine = state().ToMachine (POSITION (0, 0, 10));
        // Height 10 is halved to 5 and added to the offset of -50, which gives -45 without the
        // tool. The length is added afterwards at full size, whether it is 0, 30 or 80.
        EXPECT_NEAR (machine.Z - length, -45, 1e-9);
        EXPECT_NEAR (state().ToWork (machine).Z, 10, 1e-9);
    }
    Answer<Comp_Mirror> (Command::mirrorProgram, [] (auto& d) { d.axes[2].SetState (0, true); });
    EXPECT_NEAR (state().ToMachine (POSITION (0, 0, 10)).Z - 80, -55, 1e-9) << "a tool in use";
    state().toolOffset = POSITION::Zero();
}

TEST_F (StepDialogsTest, WaitForTheEndOfARun)
{
    auto* dialog = Open<Comp_Shift> (Command::shiftProgram);
    ASSERT_NE (dialog, nullptr);
    EXPECT_FALSE (Run (Command::scaleProgram)) << "one at a time";
    dialog->shift[0].SetValue (10);
    // The dwell keeps a program running until Stop, long enough to see OK go grey.
    ASSERT_TRUE (Globals().motionEngine->RunCode ({}, "G4 P60"));
    ASSERT_TRUE (Until ([&] { return ! dialog->okButton.isEnabled(); }));
    // Sends the key straight to the dialog, as Click would wait for OK to be enabled. The shift of
    // 10 must not be applied yet.
    dialog->keyPressed (juce::KeyPress (juce::KeyPress::returnKey), dialog);
    ExpectAt (10, 0, 0, "a program runs");
    ASSERT_TRUE (Run (Command::stop));
    ASSERT_TRUE (UntilIdle());
    ASSERT_TRUE (Until ([&] { return dialog->okButton.isEnabled(); }));
    dialog->keyPressed (juce::KeyPress (juce::KeyPress::returnKey), dialog);
    ExpectAt (20, 0, 0, "after the run");
}

TEST_F (StepDialogsTest, ApplyAddsTheStepAgain)
{
    // Has to be set before the dialog opens: with it OK applies the step and leaves the dialog
    // open, so a shift of 5 gives 15 and then 20.
    Settings().uiDialogOptionApply = 1;
    auto* dialog = Open<Comp_Shift> (Command::shiftProgram);
    dialog->shift[0].SetValue (5);
    for (const double x : {15, 20})
    {
        ASSERT_TRUE (Until ([] { return Globals().IsUIReady(); }));
        dialog->buttonClicked (&dialog->okButton);
        ExpectAt (x, 0, 0, "applied");
    }
    for (const double x : {15, 10})
    {
        ASSERT_TRUE (Until ([] { return Run (339); }));
        ExpectAt (x, 0, 0, "undone");
    }
}

TEST_F (StepDialogsTest, ExtentsOfAnotherPlaceAreNotTaken)
{
    ASSERT_TRUE (Load ("G21 G90 F500\nG0 X10 Y10 Z0\nG1 X60\nM2"));
    auto* dialog = Open<Comp_Shift> (Command::shiftProgram);
    dialog->source.SetSelectedIdNotify (2, juce::sendNotificationSync);
    // The program begins at X10, so its lower edge reaches zero with a shift of -10.
    EXPECT_EQ (dialog->shift[0].GetValue(), -10);
    dialog->shift[0].SetValue (0);
    dialog->source.SetSelectedIdNotify (2, juce::sendNotificationSync);
    EXPECT_EQ (dialog->shift[0].GetValue(), -10) << "once more";

    // The extents were taken at the old offset and nothing has renewed them. Choosing an entry
    // that needs them must show a box and leave the field alone.
    state().workOffset.X = 30.0; // as typed code does it when nothing is drawn by itself
    BoxCloser operatorReads;
    dialog->source.SetSelectedIdNotify (3, juce::sendNotificationSync);
    EXPECT_TRUE (Until ([&] { return operatorReads.sawBox; }));
    EXPECT_EQ (dialog->shift[0].GetValue(), -10);
}
