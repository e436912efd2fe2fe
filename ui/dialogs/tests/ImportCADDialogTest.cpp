/*
 * Drives the drawing import dialog through its boxes, number fields and keyboard and compares what
 * it shows with the options record behind it. Boxes are looked up by text, or by their rank among
 * those without one, so the order of the dialog's children matters here. One test opens a real
 * window, since its key presses go through the window's peer; the others keep the dialog on the
 * stack.
 */
#include "ui/dialogs/ImportCADDialog.h"
#include "app/commands/tests/RunningApplication.h"
#include "ui/widgets/DialogHost.h"

namespace
{
class ImportCADDialogTest : public RunningApplication
{
protected:
    // The first box of this text, and the n-th of those without one.
    static juce::ToggleButton& Box (juce::Component& dialog, const juce::String& text, int number = 0)
    {
        // The count goes down only at a box whose text matches, because && stops before it
        // otherwise. Asked for number 9 of the empty text, the loop passes nine such boxes and
        // returns the tenth.
        for (auto* child : dialog.getChildren())
            if (auto* field = dynamic_cast<MyRadioButton*> (child))
                if (auto* box = dynamic_cast<juce::ToggleButton*> (field->getChildComponent (0));
                    box->getButtonText() == text && number-- == 0)
                    return *box;
        throw std::runtime_error ("no such box");
    }
    static void Click (juce::Component& dialog, std::initializer_list<const char*> texts)
    {
        for (const char* text : texts)
        {
            auto& box = Box (dialog, text);
            // The operator can't click a grey box, so doing it here is a failure. ASSERT leaves
            // only this function; the test itself goes on.
            ASSERT_TRUE (box.isEnabled()) << text;
            box.setToggleState (! box.getToggleState(), juce::sendNotificationSync);
        }
    }
};
}

TEST_F (ImportCADDialogTest, TheSafeHeightIsOffOnlyWhenTheOperatorSwitchesItOff)
{
    for (const bool byHand : {false, true})
    {
        Comp_DlgImportCAD dialog ({});
        if (byHand)
            Click (dialog, {"Enable"});
        Click (dialog, {"3D", "UVW"});
        EXPECT_FALSE (dialog.options.SafeHeightEnabled);
        EXPECT_FALSE (Box (dialog, "Enable").getToggleState());

        // The record tells that the height is off but not who switched it off, so a dialog made
        // from it switches the height on again with 2D in both rounds. Only the dialog that saw
        // the click remembers it.
        Comp_DlgImportCAD next (dialog.options);
        Click (next, {"2D"});
        EXPECT_TRUE (next.options.SafeHeightEnabled);
        Click (dialog, {"ZXY", "2D"});
        EXPECT_EQ (dialog.options.SafeHeightEnabled, ! byHand);
        EXPECT_EQ (Box (dialog, "Enable").getToggleState(), ! byHand);
    }
}

TEST_F (ImportCADDialogTest, TabGoesDownTheColumn)
{
    ImportCADData flat;
    flat.Mode = 0;
    auto* dialog = new Comp_DlgImportCAD (flat);
    auto* window = openDialog (dialog, [] (int) {});
    for (auto* child : dialog->getChildren())
        if (auto* field = dynamic_cast<MySlider*> (child); field != nullptr && field->GetCaptionText() == "Start Height:")
            field->ShowEditor();
    // Typed into Start Height, the keys give 1, then 2 one field further and -3 in the third. The
    // closing tab leaves that third field before the values are read.
    for (const char key : {'1', '\t', '2', '\t', '-', '3', '\t'})
        window->getPeer()->handleKeyPress (juce::KeyPress (key, {}, juce::juce_wchar (key)));
    EXPECT_EQ (dialog->options.StartHeight, 1);
    EXPECT_EQ (dialog->options.StepDown, 2);
    EXPECT_EQ (dialog->options.CutHeight, -3);
    window->Close (DialogCancel);
    UntilHandled();
}

TEST_F (ImportCADDialogTest, BoxesShowWhatTheRecordHolds)
{
    ImportCADData flat;
    flat.Mode = 0;
    flat.Plane = 2;
    flat.SortShapes = false;
    flat.ProcessShapes = flat.TabEnabled = flat.TangKnifeEnabled = flat.SortReverseShapes = flat.UseToolChangeOffset = true;
    Comp_DlgImportCAD dialog (flat);
    EXPECT_EQ (dialog.options.Plane, 0);

    // Click inverts the box, so this takes the tick away from Metric. One of the two units has to
    // stay chosen, and Imperial takes over.
    Click (dialog, {"Metric (mm)"});
    EXPECT_EQ (dialog.options.Units, 1);
    EXPECT_TRUE (Box (dialog, "Imperial (in)").getToggleState());

    Click (dialog, {"3D", "UVW", "YZX"});
    EXPECT_FALSE (Box (dialog, "", 9).isEnabled()); // Process
    // What is grey keeps its tick for the next drawing.
    const auto& o = dialog.options;
    EXPECT_TRUE (o.ProcessShapes && o.TabEnabled && o.TangKnifeEnabled && o.SortReverseShapes && o.UseToolChangeOffset);
    EXPECT_FALSE (Box (dialog, "UVW").getToggleState());
    EXPECT_EQ (dialog.options.Plane, 2);
    Click (dialog, {"YZX"});
    EXPECT_EQ (dialog.options.Plane, 0);

    // The boxes without a text begin with the five of the origin.
    for (const int box : {0, 2, 2, 4})
    {
        auto& corner = Box (dialog, "", box);
        const bool wasOn = corner.getToggleState();
        corner.setToggleState (! wasOn, juce::sendNotificationSync);
        EXPECT_EQ (dialog.options.Origin, wasOn ? 0 : box + 1);
    }
    EXPECT_FALSE (Box (dialog, "", 0).getToggleState());
}

TEST_F (ImportCADDialogTest, InchesAreShownAndMillimetresKept)
{
    Settings().units = 1;
    ImportCADData options;
    options.SafeHeight = 25.4;
    Comp_DlgImportCAD dialog (options);
    // The safe height has no caption to look for here, so it is found by what it shows: 25.4 mm as
    // 1 with four decimals. Entering 2 must store 50.8 mm, and an offset of 0.0625 must store
    // 1.5875 mm.
    for (auto* child : dialog.getChildren())
        if (auto* field = dynamic_cast<MySlider*> (child);
            field != nullptr && field->GetValue() == 1 && field->GetDecimals() == 4)
            field->SetValueNotify (juce::sendNotificationSync, 2);
        else if (field != nullptr && field->GetCaptionText() == "Offset:")
            field->SetValueNotify (juce::sendNotificationSync, 0.0625);
    EXPECT_NEAR (dialog.options.SafeHeight, 50.8, 1e-9);
    EXPECT_NEAR (dialog.options.ShapeOffset, 1.5875, 1e-9);
}
