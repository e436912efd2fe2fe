/*
 * Runs one coordinate dialog under several commands and checks what each does with the ticked
 * fields. Answer opens the dialog by command, fills it, presses OK or Cancel and waits until the
 * machine is idle, so positions can be read right after it. The first test follows the work
 * position, the motor position and the stored rotation from step to step, so its order matters.
 * The second picks places of a loaded program as the source and reads the fields they fill.
 */
#include "ui/dialogs/CoordDialog.h"
#include "app/commands/tests/RunningApplication.h"
#include "ui/panels/ProgramListing.h"
#include "ui/widgets/DialogHost.h"

class CoordDialogTest : public RunningApplication
{
protected:
    static void Answer (CommandID id, const std::function<void (Comp_Coord&)>& fill, int result)
    {
        ASSERT_TRUE (Run (id));
        auto* window = dynamic_cast<MyDocumentWindow*> (juce::Component::getCurrentlyModalComponent());
        ASSERT_NE (window, nullptr);
        auto* dialog = dynamic_cast<Comp_Coord*> (dynamic_cast<Form_Comp*> (window->getContentComponent())->GetComponent());
        ASSERT_NE (dialog, nullptr);
        // The dialog is still open here, so running its command a second time must fail.
        EXPECT_FALSE (Run (id)) << "one at a time";
        fill (*dialog);
        (result == DialogOK ? dialog->okButton : dialog->cancelButton).triggerClick();
        ASSERT_TRUE (Until ([] { return juce::Component::getCurrentlyModalComponent() == nullptr; }));
        ASSERT_TRUE (UntilIdle());
    }
};

TEST_F (CoordDialogTest, SetsWhatIsTicked)
{
    Settings().units = 1;
    const auto fill = [] (Comp_Coord& dialog)
    {
        dialog.GetSlider (0).SetValue (1);
        dialog.GetSlider (1).SetValue (2);
        dialog.GetCheckBox (0).SetState (0, true);
    };
    Answer (692, fill, DialogCancel);
    EXPECT_NEAR (WorkPosition().X, 0, 1e-6);
    Answer (692, fill, DialogOK);
    EXPECT_NEAR (WorkPosition().X, 25.4, 1e-6);
    // The Y field held 2 as well, but its box wasn't ticked.
    EXPECT_NEAR (WorkPosition().Y, 0, 1e-6);

    // It begins with where the machine is.
    Answer (
        645,
        [] (Comp_Coord& dialog)
        {
            EXPECT_NEAR (dialog.GetSlider (0).GetValue(), 1, 1e-6);
            dialog.GetSlider (0).SetValue (1.25);
            dialog.GetCheckBox (0).SetState (0, true);
        },
        DialogOK);
    EXPECT_NEAR (WorkPosition().X, 1.25 * 25.4, 1e-6);
    // The first command gave the place a new reading of 1 inch without a move, this one went on to
    // 1.25. So the motor has travelled just the 0.25 inches between them.
    EXPECT_NEAR (machine().GetMotorPosition().X, 0.25 * 25.4, 1e-6);

    Answer (
        756,
        [] (Comp_Coord& dialog)
        {
            dialog.GetSlider (Comp_Coord::rotation).SetValue (30);
            dialog.GetCheckBox (Comp_Coord::rotation).SetState (0, true);
        },
        DialogOK);
    EXPECT_NEAR (Globals().program->state.coordSysTable.GetRotation (1), 30, 1e-6);

    // The position reads what he gives, turned as he gives it.
    Settings().units = 0;
    Answer (
        739,
        [] (Comp_Coord& dialog)
        {
            // Rotation and position are given together. X 10 and Y 5 must be what the display
            // reads after the turn to -40 degrees, not before it.
            for (const auto& [field, value] : {std::pair<int, double> (0, 10), {1, 5}, {Comp_Coord::rotation, -40}})
            {
                dialog.GetSlider (field).SetValue (value);
                dialog.GetCheckBox (field).SetState (0, true);
            }
        },
        DialogOK);
    EXPECT_NEAR (Globals().program->state.coordSysTable.GetRotation (1), -40, 1e-6);
    EXPECT_NEAR (WorkPosition().X, 10, 1e-6);
    EXPECT_NEAR (WorkPosition().Y, 5, 1e-6);
}

TEST_F (CoordDialogTest, CopiesPlacesOfTheProgram)
{
    // Moves the zero of system 1 to 200, so that work and machine coordinates differ and a mix-up
    // shows.
    ASSERT_TRUE (Run (Command::startCode, CommandArgsStruct::WithText ("G10 L2 P1 X200")));
    ASSERT_TRUE (UntilIdle());
    ASSERT_TRUE (Load ("G21 G90 F500\nG0 X0 Y0 Z0\nG1 X10\nG1 X0 Y20\nM2"));
    // Rows count from 0, so this is the line with G1 X10.
    Globals().listing->SelectRow (2);
    enum
    {
        extents = 5,
        centre,
        line
    };
    for (const auto& [command, origin] : {std::pair<CommandID, double> (645, 0), {668, 200}, {756, 200}})
        Answer (
            command,
            [origin = origin] (Comp_Coord& dialog)
            {
                for (const auto& [source, x] : {std::pair<int, double> (extents, 0.0), {centre, 5.0}, {line, 10.0}})
                {
                    // Sent synchronously, so the fields are filled before the next line reads
                    // them.
                    dialog.source.SetSelectedIdNotify (source, juce::sendNotificationSync);
                    EXPECT_NEAR (dialog.GetSlider (0).GetValue(), origin + x, 1e-3) << source;
                }
            },
            DialogCancel);

    // Also when the path is drawn without the tool in use
    Settings().ui3DToolOff = 1;
    ASSERT_TRUE (Run (Command::startCode, CommandArgsStruct::WithText ("G43.1 Z50")));
    ASSERT_TRUE (UntilIdle());
    ASSERT_TRUE (Load ("G21 G90 F500\nG0 X0 Y0 Z5\nG1 Z-2\nG1 X10\nM2"));
    // The lowest Z of the program is -2. With the tool length of 50 the second command must show
    // 48, although the drawing leaves the tool out.
    for (const auto& [command, z] : {std::pair<CommandID, double> (645, -2), {668, 48}})
        Answer (
            command,
            [z = z] (Comp_Coord& dialog)
            {
                dialog.source.SetSelectedIdNotify (extents, juce::sendNotificationSync);
                EXPECT_NEAR (dialog.GetSlider (2).GetValue(), z, 1e-3);
            },
            DialogCancel);
}
