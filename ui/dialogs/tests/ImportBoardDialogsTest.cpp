/*
 * Toggles the boxes of the Gerber and the drill dialog as a click would and checks the options
 * record that each dialog keeps in step with them. No window is opened: the dialogs are plain
 * objects on the stack, and their boxes are looked up among their direct children. The cases are
 * choices that exclude each other, boxes that go grey, and presets taken from a drill file.
 */
#include "ui/dialogs/ImportBoardDialogs.h"
#include "app/commands/tests/RunningApplication.h"

namespace
{
class ImportBoardDialogsTest : public RunningApplication
{
protected:
    // By the text right of the box, or by its caption
    static juce::ToggleButton& Box (juce::Component& dialog, const juce::String& text)
    {
        for (auto* child : dialog.getChildren())
            if (auto* field = dynamic_cast<MyRadioButton*> (child))
                if (auto* box = dynamic_cast<juce::ToggleButton*> (field->getChildComponent (0));
                    box->getButtonText() == text || field->GetCaptionText() == text)
                    return *box;
        throw std::runtime_error ("no such box");
    }
    static void Click (juce::Component& dialog, const char* text)
    {
        auto& box = Box (dialog, text);
        // Notifies synchronously, so the dialog has already updated its options and its other
        // boxes when the next expectation reads them.
        box.setToggleState (! box.getToggleState(), juce::sendNotificationSync);
    }
};
}

TEST_F (ImportBoardDialogsTest, OneWayOfCutting)
{
    Comp_DlgImportGerber dialog ({});
    Click (dialog, "Centerline");
    EXPECT_TRUE (dialog.options.CutModeCenterline);
    EXPECT_FALSE (dialog.options.CutModeIsolation);
    EXPECT_FALSE (Box (dialog, "Isolation").getToggleState());
    Click (dialog, "Enable:");
    Click (dialog, "Outline");
    EXPECT_FALSE (Box (dialog, "Enable:").isEnabled());
    EXPECT_TRUE (dialog.options.ClearCopperEnabled); // for the next copper file
    Click (dialog, "Pads");
    EXPECT_FALSE (Box (dialog, "Holes").isEnabled());
    EXPECT_TRUE (dialog.options.UsePadsWithHoles); // for when Pads is ticked again
}

TEST_F (ImportBoardDialogsTest, EachOperationHasAToolOfItsOwn)
{
    Comp_DlgImportGerber dialog ({});
    // The map sorts by x first and then by y, so the presets below come column by column, each
    // from top to bottom, whatever the order of the children.
    std::map<std::pair<int, int>, double> tools; // by their place
    for (auto* child : dialog.getChildren())
        if (auto* field = dynamic_cast<MySlider*> (child); field != nullptr && field->GetCaptionText() == "Tool:")
            tools[{field->getX(), field->getY()}] = field->GetDefaultValue();
    std::vector<double> presets;
    for (const auto& [place, preset] : tools)
        presets.push_back (preset);
    EXPECT_EQ (presets, (std::vector<double>{1, 3, 2, 4}));
}

TEST_F (ImportBoardDialogsTest, ShowsHowADrillFileWritesItsNumbers)
{
    ImportNCDrillData options;
    // TZ keeps the trailing zeroes, so the leading ones are dropped and digits count from the
    // right: with 2:4, X3937 is 0.3937 inch, or 10 mm.
    options.File = juce::File (folder.write ("board.drl", "INCH,TZ\nT1C0.024\nT1\nX3937Y11811\n"));
    Comp_DlgImportNCDrill dialog (options);
    EXPECT_TRUE (Box (dialog, "Inches").getToggleState());
    EXPECT_TRUE (Box (dialog, "2:4").getToggleState());
    EXPECT_TRUE (Box (dialog, "Suppress leading zeroes").getToggleState());
    Click (dialog, "4:3");
    EXPECT_FALSE (Box (dialog, "2:4").getToggleState());
    EXPECT_EQ (dialog.options.IntegerDigits, 4);
    EXPECT_EQ (dialog.options.DecimalDigits, 3);
    EXPECT_FALSE (Globals().IsProgramLoaded());
}
