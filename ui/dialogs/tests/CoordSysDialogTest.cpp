#include "ui/dialogs/CoordSysDialog.h"
#include "app/commands/FileTypes.h"
#include "app/commands/tests/RunningApplication.h"

class CoordSysDialogTest : public RunningApplication
{
protected:
    ~CoordSysDialogTest() override { fileDialog = ask; }

    static CoordSysTable& Table() { return Globals().program->state.coordSysTable; }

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
    EXPECT_EQ (Table().Find (5), nullptr);
    dialog.OnOK();
    EXPECT_NEAR (Table().Find (3)->offsets.X, 50.8, 1e-9);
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
    EXPECT_TRUE (Table().HasFileName() && ! juce::String (Table().GetFileName().c_str()).endsWith ("systems.txt"));
}
