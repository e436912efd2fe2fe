/*
 * Tests the dialogs that set the program's transformation as a whole: the matrix, the fit to
 * measured points and the surface that the tool follows. They preview or apply while they are
 * open, so the tests keep hold of the dialog, press its buttons and look at the shared program
 * state in between. What a running program, Cancel and Undo do to a previewed change is checked as
 * well. Files are served by replacing the global file question, and message boxes are closed by a
 * BoxCloser that must exist before the box appears.
 */
#include "ui/dialogs/tests/TransformDialogs.h"
#include "app/commands/FileTypes.h"
#include "ui/dialogs/MatrixDialog.h"
#include "ui/dialogs/PointsDialog.h"
#include "ui/dialogs/StepDialogs.h"
#include "ui/dialogs/WarpDialog.h"

class TransformDialogsTest : public TransformDialogs
{
protected:
    // The tests replace the global fileDialog with functions that hold their own files, so the
    // former one has to come back before the next test.
    ~TransformDialogsTest() override { fileDialog = ask; }

    // For a dialog that is already open, where Answer would open one of its own. The safe pointer
    // is taken before the click, because the dialog is gone afterwards.
    static void Close (Comp_WithButtons* dialog, juce::Button& button)
    {
        const juce::Component::SafePointer<Comp_WithButtons> open (dialog);
        Click (*dialog, button);
        ASSERT_TRUE (Until ([&] { return open == nullptr; }));
        ASSERT_TRUE (UntilIdle());
    }

    // Calls the handler directly: it has run when this returns, and it runs even if the button is
    // grey or a program is running. Click waits and posts instead.
    static void Press (Comp_WithButtons* dialog, juce::Button& button) { dialog->buttonClicked (&button); }

    // In the middle of the dialog's life, as a program does it.
    static void SetByProgram (const char* code)
    {
        ASSERT_TRUE (Until ([code] { return Run (Command::startCode, CommandArgsStruct::WithText (code)); }));
        ASSERT_TRUE (UntilIdle());
    }

    // Initialised with the fixture, thus before a test body can replace fileDialog.
    const std::function<juce::File (const FileQuestion&)> ask = fileDialog;
};

TEST_F (TransformDialogsTest, AMatrixIsTriedKeptAndTakenBack)
{
    // The twelve elements follow the letters X Y Z A B C U V W I J K, so number 9 is the shift in
    // X and takes the point from 10 to 15.
    Answer<Comp_Trans> (Command::transformProgram, [] (auto& d) { d.elements[9].SetValue (5); });
    ExpectAt (15, 0, 0, "shifted");

    // A field that nobody has touched keeps all of its digits.
    state().transform.Rotate (0, 0, 30);
    const auto rotated = state().transform;
    // A turn by 30 degrees has elements such as 0.8660254, more than a short field shows. OK
    // without any edit is the case that would put rounded numbers back.
    Answer<Comp_Trans> (Command::transformProgram, [] (auto&) {});
    EXPECT_TRUE (state().transform.IsEqual (rotated));

    auto* dialog = Open<Comp_Trans> (Command::transformProgram);
    // Clear acts on the program at once, before OK, so Cancel has something to take back.
    Press (dialog, dialog->clearButton);
    ExpectAt (10, 0, 0, "cleared");
    Close (dialog, dialog->cancelButton);
    EXPECT_TRUE (state().transform.IsEqual (rotated));

    BoxCloser operatorCloses;
    dialog = Open<Comp_Trans> (Command::transformProgram);
    // Element 8 is the only one that carries Z in a turn about Z. Without it all heights fall
    // together and the matrix has no inverse, so OK must refuse it.
    dialog->elements[8].SetValue (0);
    Close (dialog, dialog->okButton);
    EXPECT_TRUE (Until ([&] { return operatorCloses.sawBox; })) << "a flat program";
    EXPECT_TRUE (state().transform.IsEqual (rotated));
}

TEST_F (TransformDialogsTest, WhatAProgramSetsIsItsOwn)
{
    auto* dialog = Open<Comp_Trans> (Command::transformProgram);
    // The point goes to 2 * 10 + 10 = 30. Cancel must not bring back the matrix from before the
    // dialog, since the program has replaced it meanwhile.
    SetByProgram ("G10 L3 X2 Y0 Z0 A0 B2 C0 I10 J0 K0");
    Close (dialog, dialog->cancelButton);
    ExpectAt (30, 0, 0, "the program's, after Cancel");
    dialog = Open<Comp_Trans> (Command::transformProgram);
    // The fields still show the former matrix. OK would write it over the program's if it took
    // fields that nobody has edited.
    SetByProgram ("G10 L3 X1 Y0 Z0 A0 B1 C0 I0 J3 K0");
    Close (dialog, dialog->okButton);
    ExpectAt (10, 3, 0, "the program's, after OK of untouched fields");

    // A preview stays while something runs; Undo takes it back later.
    dialog = Open<Comp_Trans> (Command::transformProgram);
    dialog->elements[9].SetValue (100);
    Press (dialog, dialog->redrawButton);
    ASSERT_TRUE (Until ([] { return Globals().IsUIReady(); }));
    // The dwell makes the program busy, so neither Clear nor Cancel may change the matrix under it
    // and the point stays at 110. Close then waits for the end of the run, which Undo needs.
    ASSERT_TRUE (Globals().motionEngine->RunCode ({}, "G4 P1"));
    Press (dialog, dialog->clearButton);
    ExpectAt (110, 3, 0, "a program runs");
    Close (dialog, dialog->cancelButton);
    ExpectAt (110, 3, 0, "the run goes on with it");
    ASSERT_TRUE (Run (339));
    ExpectAt (10, 3, 0, "undone");
}

TEST_F (TransformDialogsTest, TheMatrixTravelsAsAProgramLine)
{
    auto* dialog = Open<Comp_Trans> (Command::transformProgram);
    dialog->Copy();
    EXPECT_EQ (juce::SystemClipboard::getTextFromClipboard(),
               "G10 L3 X1.0000 Y0.0000 Z0.0000 A0.0000 B1.0000 C0.0000 U0.0000 V0.0000 W1.0000 I0.0000 J0.0000 K0.0000");
    const struct
    {
        const char* text;
        double x;
    } cases[] = {{"G10 L3 X2 B2 W2 I10", 30}, {"G10 L3 X2 B2", 30},      {"g10 l3 X1 B1 W1", 30},
                 {"G10 L3 X1 B1 W1 F5", 30},  {"G10 L3 X1 B1 Wnan", 30}, {" G10L3x3B1w1 ;X9", 30}};
    for (const auto& c : cases)
    {
        juce::SystemClipboard::copyTextToClipboard (c.text);
        dialog->Paste();
        ExpectAt (c.x, 0, 0, c.text);
        ASSERT_TRUE (Until ([] { return Globals().IsUIReady(); }));
    }
    // Writes the settings, not only the program: Cancel below takes the preview back to 10 but is
    // no Undo for the stored default.
    dialog->SetAsDefault();
    EXPECT_EQ (Settings().programTrans[0], 3);
    Close (dialog, dialog->cancelButton);
    ExpectAt (10, 0, 0, "cancelled");
}

TEST_F (TransformDialogsTest, PointsMoveTheProgramOntoThePart)
{
    state().workOffset.X = 200.0;
    // Each pair is a place in the program followed by the same place on the machine, both as X and
    // Y.
    const auto fit = [] (std::vector<PointPairStruct> pairs)
    { Answer<Comp_Points> (Command::fitProgram, [&] (auto& d) { d.pairs = std::move (pairs); }); };

    // With the offset at X200 the pairs already agree, so the fit has to leave the transformation
    // switched off instead of storing one that changes nothing.
    fit ({{0, 0, 200, 0}, {100, 0, 300, 0}, {0, 100, 200, 100}});
    ExpectAt (210, 0, 0, "the part lies right");
    EXPECT_FALSE (state().transform.IsActive()) << "arcs would be cut into pieces";
    fit ({{0, 0, 210, 5}, {100, 0, 310, 5}, {0, 100, 210, 105}});
    ExpectAt (220, 5, 0, "moved");
    // Program (100, 0) lies at (200, 100) and (0, 100) at (100, 0), a quarter turn about the
    // offset. The point (10, 0) goes to (200, 10); on top of the former fit it would be off by its
    // 10 and 5.
    fit ({{0, 0, 200, 0}, {100, 0, 200, 100}, {0, 100, 100, 0}});
    ExpectAt (200, 10, 0, "turned; the fit of before doesn't count twice");

    BoxCloser operatorCloses;
    // Two pairs are too few, and the three others lie on the line y = 3x. Their decimals aren't
    // exact in binary, so a plain comparison with zero could miss that.
    for (const auto& useless :
         {std::vector<PointPairStruct>{{0, 0, 1, 1}, {5, 5, 6, 6}}, {{0.1, 0.3, 1, 1}, {0.2, 0.6, 2, 2}, {1000.3, 3000.9, 3, 3}}})
    {
        operatorCloses.sawBox = false;
        const juce::Component::SafePointer<Comp_Points> dialog (Open<Comp_Points> (Command::fitProgram));
        dialog->pairs = useless;
        // Answer can't be used here, as it waits for the dialog to close, and a failed fit must
        // keep it open.
        Click (*dialog, dialog->okButton);
        EXPECT_TRUE (Until ([&] { return operatorCloses.sawBox; }));
        ExpectAt (200, 10, 0, "no fit");
        ASSERT_TRUE (dialog != nullptr) << "the places that were found would be lost";
        Close (dialog.getComponent(), dialog->cancelButton);
    }

    ASSERT_TRUE (Run (338));
    Settings().units = 1;
    state().workOffset.X = 0.0;
    // The pairs are in inches, the state in millimetres: 10 inches are 254 mm, plus the point's
    // own 10 mm makes 264, and 5 inches are 127.
    fit ({{0, 0, 10, 5}, {1, 0, 11, 5}, {0, 1, 10, 6}});
    ExpectAt (264, 127, 0, "inches");
}

TEST_F (TransformDialogsTest, PairsComeFromMachineFileAndKeyboard)
{
    state().workOffset.X = 50.8;
    Settings().units = 1;
    // The machine stands at 76.2 mm, 3 inches. Less the offset of 50.8 mm that leaves 25.4 mm, 1
    // inch in the program.
    SetByProgram ("G21 G90 G53 G0 X76.2 Y5");
    auto* dialog = Open<Comp_Points> (Command::fitProgram);
    for (auto* side : {&dialog->source, &dialog->destination})
        side->place.SetSelectedId (30);
    Press (dialog, dialog->addButton);
    ASSERT_EQ (dialog->pairs.size(), 1u);
    EXPECT_NEAR (dialog->pairs[0].SrcX, 1, 1e-3) << "in the program";
    EXPECT_NEAR (dialog->pairs[0].DstX, 3, 1e-3) << "on the machine";

    // Columns count from 1 as SrcX, SrcY, DstX, DstY. A comma serves as the decimal sign; what
    // isn't a number, or names a row that doesn't exist, is ignored, so DstY keeps the machine's 5
    // mm.
    dialog->SetCell (0, 2, "1,5");
    for (const char* none : {"inf", "", "12;5"})
        dialog->SetCell (0, 4, none);
    dialog->SetCell (7, 4, "1");
    EXPECT_EQ (dialog->pairs[0].SrcY, 1.5);
    EXPECT_NEAR (dialog->pairs[0].DstY, 5 / 25.4, 1e-3);

    // From the second row on
    auto& points = Globals().program->points;
    for (const double x : {254.0, 279.4})
        points.AddVertex (new Kestrovan::Vertex (x, 25.4, 0));
    points.AddVertex (new Kestrovan::Vertex (POSITION::Invalid()));
    Press (dialog, dialog->addButton);
    // The list fills the new second row and adds a third for the 11 inch point. The invalid vertex
    // gets none, hence three pairs and not four.
    dialog->destination.place.SetSelectedIdNotify (1010, juce::sendNotificationSync);
    ASSERT_EQ (dialog->pairs.size(), 3u);
    EXPECT_NEAR (dialog->pairs[2].DstX, 11, 1e-9);
    EXPECT_NEAR (dialog->pairs[1].DstY, 1, 1e-9);

    // What can't be used leaves the table as it is.
    dialog->Copy();
    const auto text = juce::SystemClipboard::getTextFromClipboard();
    BoxCloser operatorCloses;
    const auto load = [&] (const char* content)
    {
        // The file is written when the lambda is made, before the button asks for it. The function
        // stays in place afterwards, so the save button further down writes to the same file.
        fileDialog = [file = folder.write ("pairs.txt", content)] (const FileQuestion&) { return juce::File (file); };
        Press (dialog, dialog->loadButton);
    };
    load ("");
    load ("X1 Y2 U3\n");
    EXPECT_EQ (dialog->pairs.size(), 3u);
    EXPECT_TRUE (Until ([&] { return operatorCloses.sawBox; }));
    // A file with nothing but a comment is valid and empties the table, unlike the empty file
    // above, which is refused.
    load ("; none\n");
    EXPECT_TRUE (dialog->pairs.empty());
    // Letters may come in any order, in either case and without blanks between them.
    load ("/ a comment\nu3 V4X1 Y2\n");
    ASSERT_EQ (dialog->pairs.size(), 1u);
    EXPECT_EQ (dialog->pairs[0].DstX, 3);
    juce::SystemClipboard::copyTextToClipboard ("hello");
    dialog->Paste();
    EXPECT_EQ (dialog->pairs.size(), 1u);
    juce::SystemClipboard::copyTextToClipboard (text);
    dialog->Paste();
    EXPECT_EQ (dialog->pairs.size(), 3u);
    Press (dialog, dialog->saveButton);
    EXPECT_EQ (TempFolder::read (folder.file ("pairs.txt")), text.toStdString() + "\n");
    Close (dialog, dialog->cancelButton);
}

TEST_F (TransformDialogsTest, TheToolFollowsAMeasuredSurface)
{
    Settings().units = 1;
    auto* dialog = Open<Comp_Warp> (Command::warpProgram);
    ASSERT_NE (dialog, nullptr);
    EXPECT_FALSE (Globals().IsUIReady()) << "all else waits";
    BoxCloser operatorCloses;
    const auto load = [&] (const char* content)
    {
        fileDialog = [file = folder.write ("surface.txt", content)] (const FileQuestion&) { return juce::File (file); };
        Press (dialog, dialog->fileButton);
        // New points can make the program load again, and the next step has to find it finished.
        EXPECT_TRUE (Until ([] { return ! Globals().program->IsLoading(); }));
    };
    load ("X1 Y1 Z0.01\nX2 Y1 Z0.02\nX1 Y2 Z0.03\n");
    ASSERT_EQ (state().warpPoints.GetCount(), 3);
    // The file is read in the units of the settings, so 1 inch becomes 25.4 mm and 0.01 becomes
    // 0.254.
    EXPECT_TRUE (state().warpPoints.GetPoint (0).GetXYZ() == VECTOR (25.4, 25.4, 0.254));
    load ("X1 Y2 U3 V4\n");
    EXPECT_EQ (state().warpPoints.GetCount(), 3) << "points of another kind";
    ASSERT_TRUE (Until ([&] { return operatorCloses.sawBox; }));
    EXPECT_EQ (dialog->count.getText(), "Count: 3");

    // The list of measured points is in millimetres. Their heights on the machine don't count, only the bend.
    operatorCloses.sawBox = false;
    // Heights run from -4 to -3.7 and are taken relative to the first point, which gives 0 and
    // then 0.1. Squaring x for Y keeps the points off a single line.
    for (const double x : {0.0, 10.0, 20.0, 30.0})
        Globals().program->points.AddVertex (new Kestrovan::Vertex (x, x * x, x / 100 - 4));
    Press (dialog, dialog->pointsButton);
    EXPECT_EQ (state().warpPoints.GetPoint (0).Z, 0);
    EXPECT_NEAR (state().warpPoints.GetPoint (1).Z, 0.1, 1e-9);
    EXPECT_TRUE (Until ([&] { return operatorCloses.sawBox; }));

    Press (dialog, dialog->switchButton);
    EXPECT_FALSE (state().warpOn);
    Close (dialog, dialog->cancelButton);
    EXPECT_EQ (state().warpPoints.GetCount(), 4) << "closing takes nothing back";
    EXPECT_TRUE (Until ([] { return Globals().IsUIReady(); }));
}

// Scripts and other programs read the new position at once, not only after the next run.
TEST_F (TransformDialogsTest, AChangedOffsetChangesTheWorkPosition)
{
    // With the redraw off, the work position has to be renewed by the change itself and can't be
    // put right by a redraw.
    Settings().uiAutoRedraw1 = 0;
    state().toolTable.Add (1)->offset.Z = 8;
    state().coordSysTable.Add (2)->offsets = POSITION (1, 2, 3);
    // Four corners at one height of 0.5 cover the place X10 Y20, so switching the surface shows in
    // Z.
    for (const double x : {0.0, 100.0})
        for (const double y : {0.0, 100.0})
            state().warpPoints.Add (POSITION (x, y, 0.5));
    SetByProgram ("G21 G90 G53 G0 X10 Y20 Z5\nM61 Q1\nG43");

    const auto command = [] (CommandID id) { return [id] { ASSERT_TRUE (Until ([id] { return Run (id); })); }; };
    // The order matters, as each change has to move the position that the one before has left. The
    // shift gives the matrix something to switch off and on, and Undo needs the transformation
    // that was just removed.
    const struct
    {
        const char* what;
        std::function<void()> change;
    } cases[] = {
        {"tool offset off", command (Command::toolOffset)},
        {"tool offset on", command (Command::toolOffset)},
        {"system 2", command (730)},
        {"system to zero", command (738)},
        {"tool offset to zero", command (773)},
        {"tool offset of the table", command (789)},
        {"shift", [] { Answer<Comp_Shift> (Command::shiftProgram, [] (auto& d) { d.shift[0].SetValue (5); }); }},
        {"work position to zero", command (691)},
        {"matrix off", [] { Answer<Comp_Trans> (Command::transformProgram, [] (auto& d) { Press (&d, d.switchButton); }); }},
        {"matrix on", [] { Answer<Comp_Trans> (Command::transformProgram, [] (auto& d) { Press (&d, d.switchButton); }); }},
        {"matrix", [] { Answer<Comp_Trans> (Command::transformProgram, [] (auto& d) { d.elements[9].SetValue (7); }); }},
        {"no transformation", command (338)},
        {"undo", command (339)},
        {"surface",
         []
         {
             auto* dialog = Open<Comp_Warp> (Command::warpProgram);
             // The switch acts at once and closing this dialog takes nothing back, so Cancel is
             // enough to leave.
             Press (dialog, dialog->switchButton);
             Close (dialog, dialog->cancelButton);
         }},
        {"settings", []
         {
             // Copied before the edit, because SetMainSettings is handed the former settings while
             // Settings() already holds the new ones.
             const auto before = std::make_unique<SettingsStruct> (Settings());
             Settings().programTrans[9] = 3;
             commands().SetMainSettings (before.get());
             ASSERT_TRUE (Until ([] { return commands().IsControllerReady(); }));
         }}};
    for (const auto& [what, change] : cases)
    {
        const POSITION before = state().workPosition;
        change();
        ASSERT_TRUE (UntilIdle()) << what;
        // Without this check a change that did nothing would pass, as the old position would still
        // agree with the computed one.
        EXPECT_FALSE (state().workPosition.IsEqual (before)) << what;
        EXPECT_TRUE (Until ([] { return state().workPosition.IsEqual (WorkPosition()); }, 5))
            << what << ": " << state().workPosition.ToString() << " instead of " << WorkPosition().ToString();
    }
    // The points were added straight to the state, so no dialog or Undo removes them.
    state().warpPoints.Clear();
}
