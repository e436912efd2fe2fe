/*
 * Drives the commands that act on the loaded program: undoing cleared transformations, swapping
 * axes, copying and pasting, and leaving out marked lines. The fixture starts the application anew
 * for each test. Where a command changes the program, the test waits until it is loaded and the UI
 * is ready before it looks at the result.
 */
#include "app/commands/tests/RunningApplication.h"

#include "ui/panels/ProgramListing.h"

class ProgramCommandsTest : public RunningApplication
{
protected:
    static Interpreter::ProgramCls& program() { return *Globals().program; }
};

TEST_F (ProgramCommandsTest, ClearedTransformationsComeBack)
{
    constexpr CommandID clear = 338, undo = 339;
    program().state.transform.Translate (5, 0, 0);
    EXPECT_FALSE (Run (undo)) << "nothing to undo yet";
    ASSERT_TRUE (Run (clear));
    ASSERT_TRUE (Run (clear));
    ASSERT_TRUE (Run (clear)); // no difference: not stored
    EXPECT_FALSE (program().state.transform.IsActive());
    // Three clears leave two entries. The states before them had the shifts 5, 0 and 0, and only
    // the third repeats its predecessor, so the second undo brings back 5.
    ASSERT_TRUE (Run (undo));
    ASSERT_TRUE (Run (undo));
    EXPECT_EQ (program().state.transform.GetShiftX(), 5);
    EXPECT_EQ (commands().GetTransformUndoCount(), 0);
}

TEST_F (ProgramCommandsTest, OneWayOfCopyingAxesAtATime)
{
    const auto kindAfter = [] (CommandID id)
    {
        EXPECT_TRUE (Run (id));
        // Ids are 340 plus the kind: 341 gives 1 and 343 gives 3. Running the active one again
        // turns it off, and kind 0 then matches no id, so its check mark must be gone.
        EXPECT_EQ (commands().GetCommand (id)->checked, program().state.axisSwapKind == id - 340);
        return program().state.axisSwapKind;
    };
    EXPECT_EQ (kindAfter (341), 1);
    EXPECT_EQ (kindAfter (343), 3);
    EXPECT_FALSE (commands().GetCommand (341)->checked);
    EXPECT_EQ (kindAfter (343), 0);
}

TEST_F (ProgramCommandsTest, ProgramsGoThroughTheClipboard)
{
    constexpr CommandID copy = 344, copyLine = 345, paste = 346;
    ASSERT_TRUE (Load ("G0 X0\nG1 X1 F100\nG1 X2"));
    Globals().listing->SelectRow (1);
    ASSERT_TRUE (Run (copyLine));
    EXPECT_EQ (juce::SystemClipboard::getTextFromClipboard(), "G1 X1 F100");
    ASSERT_TRUE (Run (paste));
    // The program from before is loaded too, but with 3 lines, so the line count tells that the
    // pasted one has replaced it.
    ASSERT_TRUE (Until ([] { return Globals().IsProgramLoaded() && program().lineCount == 1 && Globals().IsUIReady(); }));

    const auto file = juce::File (folder.path()).getChildFile ("part.nc");
    file.replaceWithText ("G0 X3\nG0 X4\n");
    juce::SystemClipboard::copyTextToClipboard (file.getFullPathName() + "\n");
    // The clipboard holds a path here, and the file it names is opened: part.nc has 2 lines, the
    // path as program text would be one.
    ASSERT_TRUE (Run (paste));
    ASSERT_TRUE (Until ([] { return Globals().IsProgramLoaded() && program().lineCount == 2 && Globals().IsUIReady(); }));
    ASSERT_TRUE (Run (copy));
    EXPECT_EQ (juce::SystemClipboard::getTextFromClipboard().trim().replace ("\r", ""), "G0 X3\nG0 X4");
}

TEST_F (ProgramCommandsTest, SkippedLinesRunOnlyWhenTheyAreEnabled)
{
    constexpr CommandID optionalBlocks = 318;
    ASSERT_TRUE (Load ("G0 X1\n/G0 X50\nG0 X2\n"));
    const auto widest = []
    {
        Until ([] { return Globals().IsProgramLoaded() && Globals().IsUIReady(); });
        return program().summary.maxAll.X;
    };
    EXPECT_EQ (widest(), 50);
    ASSERT_TRUE (Run (optionalBlocks));
    EXPECT_EQ (widest(), 2);
    EXPECT_FALSE (commands().GetCommand (optionalBlocks)->checked);
}
