/*
 * Checks with a minimal dialog that options reach the caller and the settings only after OK.
 * Answer opens the dialog, changes its record and clicks a button, all on the message thread.
 */
#include "ui/dialogs/OptionsDialog.h"
#include "app/commands/tests/RunningApplication.h"

namespace
{
struct Dialog : Comp_WithButtons
{
    explicit Dialog (const ImportCADData& given) : Comp_WithButtons (false, false), options (given) { setSize (300, 200); }
    void OnOK() override {}
    void ResizedContent (juce::Rectangle<int>) override {}
    ImportCADData options;
};

class OptionsDialogTest : public RunningApplication
{
protected:
    // The scale that the converter gets; 0 when none starts.
    static double Answer (double scale, bool ok)
    {
        // The callback writes here by reference and triggerClick only posts the click, so the wait
        // below must come before the return.
        double started = 0;
        EXPECT_TRUE (
            (askForOptions<Dialog, ImportCADData> ({}, [&] (const ImportCADData& options) { started = options.Scale; })));
        auto* window = dynamic_cast<MyDocumentWindow*> (juce::Component::getCurrentlyModalComponent());
        auto* panel = dynamic_cast<Dialog*> (dynamic_cast<Form_Comp*> (window->getContentComponent())->GetComponent());
        panel->options.Scale = scale;
        (ok ? panel->okButton : panel->cancelButton).triggerClick();
        EXPECT_TRUE (Until ([] { return juce::Component::getCurrentlyModalComponent() == nullptr; }));
        return started;
    }
};
}

TEST_F (OptionsDialogTest, OnlyOkKeepsThem)
{
    // Cancel comes first, while the stored scale is still 1; after the OK round a wrongly kept 3
    // would go unnoticed.
    EXPECT_EQ (Answer (3, false), 0);
    EXPECT_EQ (Settings().importCAD.Scale, 1);
    EXPECT_EQ (Answer (3, true), 3);
    EXPECT_EQ (Settings().importCAD.Scale, 3);
}
