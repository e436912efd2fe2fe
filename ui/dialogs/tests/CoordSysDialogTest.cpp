/*
 * Checks that the coordinate system dialog edits a copy and that OK carries over just what was
 * changed in it. The tests put entries into the program's table, work on the dialog's controls
 * directly and look at the table after OK. Several of them change the table while the dialog is
 * open, or leave a field with its editor still showing, since those are the cases where a value
 * gets lost. Questions for a file are answered by a replaced function.
 */
#include "ui/dialogs/CoordSysDialog.h"
#include "app/commands/FileTypes.h"
#include "app/commands/tests/RunningApplication.h"

class CoordSysDialogTest : public RunningApplication
{
protected:
    // The file question is a global function. The original was saved when the fixture was built
    // and must come back, or later tests would get this test's file.
    ~CoordSysDialogTest() override { fileDialog = ask; }

    static CoordSysTable& Table() { return Globals().program->state.coordSysTable; }

    // Notifies synchronously, so the fields already show the chosen system when this returns.
    static void Choose (Comp_CoordSys& dialog, int number) { dialog.number.SetValueNotify (juce::sendNotificationSync, number); }

    const std::function<juce::File (const FileQuestion&)> ask = fileDialog;
};

TEST_F (CoordSysDialogTest, EditsACopyUntilOK)
{
    Table().Add (0)->name = "nobody's";
    Table().Add (3)->offsets.X = 25.4;
    Settings().units = 1;

    Comp_CoordSys dialog;
    Choose (dialog, 3);
    // 25.4 mm in the table, shown as 1 inch.
    EXPECT_NEAR (dialog.offsets[0].slider1.GetValue(), 1, 1e-9);
    dialog.offsets[0].slider1.SetValue (2);
    dialog.OnButton (&dialog.updateButton);
    EXPECT_FALSE (dialog.addButton.isEnabled());

    Choose (dialog, 5);
    EXPECT_TRUE (dialog.addButton.isEnabled());
    EXPECT_EQ (dialog.offsets[0].slider1.GetValue(), 0);
    dialog.name.SetText (juce::String::fromUTF8 ("Schraubstock ö"));
    dialog.offsets[1].slider1.SetValue (90);
    dialog.OnButton (&dialog.addButton);
    dialog.OnButton (&dialog.addButton); // exists
    // Add went into the copy; the table gets the entry at OK.
    EXPECT_EQ (Table().Find (5), nullptr);
    dialog.OnOK();
    EXPECT_NEAR (Table().Find (3)->offsets.X, 50.8, 1e-9);
    // An angle, so the inches don't apply: 90 stays 90, while the 2 typed for X became 50.8.
    EXPECT_EQ (Table().Find (5)->offsets.A, 90);
    EXPECT_EQ (Table().Find (5)->name, "Schraubstock ö");

    // To a file and back
    const auto file = folder.file ("systems.txt");
    fileDialog = [&] (const FileQuestion&) { return juce::File (file); };
    dialog.OnButton (&dialog.exportButton);
    Choose (dialog, 5);
    dialog.OnButton (&dialog.deleteButton);
    dialog.OnOK();
    EXPECT_EQ (Table().Find (5), nullptr);
    EXPECT_EQ (Table().Find (0)->name, "nobody's");
    dialog.OnButton (&dialog.importButton);
    dialog.OnOK();
    EXPECT_NE (Table().Find (5), nullptr);
    // The exchange file must not become the file the table itself is kept in.
    EXPECT_TRUE (Table().HasFileName() && ! juce::String (Table().GetFileName().c_str()).endsWith ("systems.txt"));
}

TEST_F (CoordSysDialogTest, WhatWasTypedStaysWhenAnotherSystemIsSelected)
{
    Settings().units = 1;
    // In inches this is 0.048604..., more digits than a field is likely to show. Reading the field
    // back would change the value, so the exact comparisons below prove that an untouched Y isn't
    // rewritten.
    for (const int number : {3, 4})
        Table().Add (number)->offsets.Y = 1.23456;
    Comp_CoordSys dialog;
    const auto type = [] (MySlider& field, const char* text) // and no Return
    {
        field.ShowEditor();
        field.GetLabel()->getCurrentTextEditor()->setText (text, false);
    };
    Choose (dialog, 3);
    type (dialog.offsets[0].slider1, "2.4375");
    // Leaves system 3 through the list with the editor still open. The 2.4375 must be taken for
    // system 3, not for the newly selected 4.
    dialog.list.selectRow (dialog.list.getSelectedRow() + 1);
    EXPECT_EQ (dialog.number.GetValue(), 4);
    // An emptied field is no number, so Y of system 4 has to stay.
    type (dialog.offsets[0].slider2, "");
    Choose (dialog, 9); // free
    type (dialog.offsets[0].slider1, "5");
    Choose (dialog, 3);
    EXPECT_EQ (dialog.offsets[0].slider1.GetValue(), 2.4375);
    dialog.OnOK();
    EXPECT_NEAR (Table().Find (3)->offsets.X, 61.9125, 1e-9);
    EXPECT_EQ (Table().Find (3)->offsets.Y, 1.23456);
    EXPECT_EQ (Table().Find (4)->offsets.Y, 1.23456);
    // Typing for a free number and then moving on adds no entry. The next test shows that OK does
    // add it while the number is still selected.
    EXPECT_EQ (Table().Find (9), nullptr);
}

TEST_F (CoordSysDialogTest, OKAddsWhatWasTypedForAFreeNumber)
{
    for (const auto* typed : {"0", "40"})
    {
        Comp_CoordSys dialog;
        Choose (dialog, 4);
        dialog.offsets[0].slider1.ShowEditor();
        // The editor is still open at OK, and neither Add nor Update was pressed.
        dialog.offsets[0].slider1.GetLabel()->getCurrentTextEditor()->setText (typed, false);
        dialog.OnOK();
        EXPECT_EQ (Table().GetOffsets (4).ValidOrZero().X, juce::String (typed).getDoubleValue());
    }
}

TEST_F (CoordSysDialogTest, WaitsForTheEndOfARun)
{
    Comp_CoordSys dialog;
    Choose (dialog, 7);
    dialog.OnButton (&dialog.addButton);
    // A dwell, which keeps a run going without any motion while OK is tried.
    ASSERT_TRUE (Globals().motionEngine->RunCode ({}, "G4 P1"));
    dialog.buttonClicked (&dialog.okButton);
    EXPECT_EQ (Table().Find (7), nullptr) << "the program may still select it";
    ASSERT_TRUE (UntilIdle());
    // The refused OK kept the edited copy, so the same click works once the run has ended.
    dialog.buttonClicked (&dialog.okButton);
    EXPECT_NE (Table().Find (7), nullptr);
}

// While the window is open, a pendant or a program can still zero an axis.
TEST_F (CoordSysDialogTest, WritesOnlyWhatWasChangedHere)
{
    for (const int number : {1, 3, 4})
        if (Table().Find (number) == nullptr)
            Table().Add (number);
    Table().Find (1)->offsets.Z = -5;
    Table().Find (3)->offsets.Z = 12.3456;
    Table().Find (3)->rotation = -30;
    Settings().units = 1;

    Comp_CoordSys dialog;
    Choose (dialog, 3);
    EXPECT_EQ (dialog.rotation.GetValue(), -30);
    dialog.name.SetText ("Vise");
    dialog.offsets[0].slider1.SetValue (1);
    dialog.OnButton (&dialog.updateButton);
    Choose (dialog, 4);
    dialog.OnButton (&dialog.deleteButton);

    // These three changes happen behind the open dialog, whose copy still holds the old values.
    Table().Find (1)->offsets.Z = -42;
    Table().Find (3)->offsets.Y = 7;
    Table().Remove (4);
    Globals().ClearLog();
    dialog.OnOK();
    EXPECT_EQ (Table().Find (1)->offsets.Z, -42);
    const auto& changed = *Table().Find (3);
    // X and the name come from the dialog and Y from the change outside. Z kept its four decimals,
    // which shows that it didn't go through the inch field.
    EXPECT_EQ (changed.FormatLine(), "N3 X25.4 Y7.0 Z12.3456 A0.0 B0.0 C0.0 U0.0 V0.0 W0.0 R-30.0;Vise");
    EXPECT_EQ (Table().Find (4), nullptr);
    // System 4 was deleted here and outside. Removing it twice is no error and leaves no line in
    // the log.
    EXPECT_EQ (Globals().GetLogLineCount(), 0);

    // The system in use goes on as it was.
    Choose (dialog, 1);
    dialog.name.SetText ("Table");
    BoxCloser closer;
    dialog.OnOK();
    // Gives a message box time to appear, since its absence is what is checked.
    Wait (0.2);
    EXPECT_EQ (Table().Find (1)->name, "Table");
    EXPECT_FALSE (closer.sawBox) << "no offset was touched";
    // The third group holds U, V and W, so this is W of the system in use and the user has to be
    // told.
    dialog.offsets[2].slider3.SetValue (2);
    dialog.OnOK();
    EXPECT_TRUE (Until ([&] { return closer.sawBox; }));
    EXPECT_NEAR (Table().Find (1)->offsets.W, 50.8, 1e-9);

    Globals().ClearLog();
    fileDialog = [file = folder.write ("systems.txt", "N7 X1 R0\nN8 X1 what is this\n")] (const FileQuestion&)
    { return juce::File (file); };
    dialog.OnButton (&dialog.importButton);
    EXPECT_TRUE (Globals().GetLogText().contains ("what is this"));
    closer.sawBox = false;
    dialog.OnOK();
    // An import replaces the whole list: system 3 isn't in the file and is gone after OK.
    EXPECT_EQ (Table().Find (3), nullptr);
    EXPECT_NE (Table().Find (7), nullptr);
    // System 1, which is in use, went with the import, hence the box. Waiting until it is closed
    // keeps it from being counted in the next check.
    EXPECT_TRUE (Until ([&] { return closer.sawBox && Globals().GetOpenMessageBoxCount() == 0; }));

    // Now the one in use has no entry.
    ASSERT_EQ (Table().Find (1), nullptr);
    closer.sawBox = false;
    Choose (dialog, 7);
    dialog.offsets[0].slider1.SetValue (2);
    dialog.OnOK();
    Wait (0.2);
    EXPECT_NEAR (Table().Find (7)->offsets.X, 50.8, 1e-9);
    EXPECT_FALSE (closer.sawBox);
}
