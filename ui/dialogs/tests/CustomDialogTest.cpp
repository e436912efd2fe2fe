/*
 * Builds the dialogs that scripts put together item by item and checks their layout, their values
 * and how they close. Each item is added by a call that returns its index, and GetValue reads it
 * by that index. Since the numbers come from program files, the tests pass limits that are
 * reversed, missing or huge. The later tests open the dialogs as modal windows and wait briefly,
 * because clicks and closing are handled by the message loop.
 */
#include "app/commands/tests/RunningApplication.h"
#include "ui/dialogs/ScriptDialogs.h"
#include "ui/widgets/DialogHost.h"
#include "ui/widgets/Sliders.h"

using CustomDialogTest = RunningApplication;

TEST_F (CustomDialogTest, GrowsWithItsItems)
{
    Comp_DlgCustom dialog ("Test", 0, 0, 0, 0, 0);
    EXPECT_EQ (dialog.getBounds(), juce::Rectangle<int> (260, 132));
    // A width below 190 is replaced by 260, one of 190 or more is kept.
    EXPECT_EQ (Comp_DlgCustom ("", 0, 189, 0, 0, 0).getWidth(), 260);
    EXPECT_EQ (Comp_DlgCustom ("", 0, 190, 0, 0, 0).getWidth(), 190);
    EXPECT_EQ (Comp_DlgCustom ("", 0, 300, 0, 100, 0).getWidth(), 330);

    for (int i = 0; i < 3; ++i)
        EXPECT_EQ (dialog.AddLabel ("Text", -32768, -1, 0, 0, 0), i);
    // Two children exist before the first item and each label adds two more, so the labels are
    // children 2, 4 and 6. Without a place of their own they stack 32 apart, at 10, 42 and 74.
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ (dialog.getChildComponent (2 + i * 2)->getPosition(), juce::Point<int> (10, 10 + 32 * i)) << i;
    // A label has no value, and it answers like an index that doesn't exist: NaN, not 0.
    EXPECT_TRUE (std::isnan (dialog.GetValue (0)));
    EXPECT_TRUE (std::isnan (dialog.GetValue (-1)));
    EXPECT_TRUE (std::isnan (dialog.GetValue (3)));
    dialog.ApplySize();
    // 74 is the top of the third label.
    EXPECT_EQ (dialog.getHeight(), 74 + 22 + 26 + 54);
}

// Numbers come from program files.
TEST_F (CustomDialogTest, InputsTakeAnyLimits)
{
    const double none = std::numeric_limits<double>::quiet_NaN();
    const struct
    {
        int decimals;
        double value, min, max, expected;
    } rows[] = {{2, 3.14159, 0, 10, 3.14}, {2, none, 0, 10, 0}, {2, 0, 5, 10, 5},        {2, 7, 10, 0, 7},
                {8, 0.5, 0, 1, 0.5},       {-3, 2.4, 0, 10, 2}, {2, 20, none, none, 20}, {2000000000, 1, -HUGE_VAL, HUGE_VAL, 1}};
    Comp_DlgCustom dialog ("Test", 0, 0, 0, 0, 0);
    // A value is rounded to its decimals and kept within the limits, so 0 with limits 5 to 10
    // gives 5. Limits in reverse order still admit the 7, NaN limits don't limit, and -3 decimals
    // count as none, which makes 2 of 2.4.
    for (const auto& row : rows)
        EXPECT_NEAR (dialog.GetValue (dialog.AddInput ("Value", row.decimals, -32768, -1, 0, row.value, row.min, row.max, 0, 0)),
                     row.expected, 1e-9);
    // 1/28 is 0.035714... With 3 decimals it would be 0.036; the 2 at the end allows two more
    // digits.
    EXPECT_NEAR (dialog.GetValue (dialog.AddInput ("Pitch", 3, -32768, -1, 0, 1 / 28.0, 0.01, 10, 0, 0, 2)), 0.03571, 1e-9);
    // Adding such a place and size would overflow an int. The window must still end up within the
    // display.
    dialog.AddLabel ("Far away", 2000000000, 2000000000, 2000000000, 2000000000, 0);

    int result = -1;
    const auto* window = openScriptDialog (dialog, [&] (int value) { result = value; });
    const auto display = juce::Desktop::getInstance().getDisplays().getPrimaryDisplay()->userArea;
    EXPECT_TRUE (display.contains (window->getBounds())) << window->getBounds().toString();
    const_cast<MyDocumentWindow*> (window)->closeButtonPressed();
    Wait (0.05);
    EXPECT_EQ (result, DialogClosed);
    EXPECT_EQ (dialog.GetResult(), 1);
}

TEST_F (CustomDialogTest, ChoicesKeepTheirNumber)
{
    Comp_DlgCustom dialog ("Test", 0, 0, 0, 0, 0);
    const int single = dialog.AddCheckbox ("", {}, 1, -32768, -1, 0, 0, 0);
    // An item's control is followed by one more child, so right after adding it is the last but
    // one.
    auto* box = dynamic_cast<MyRadioButton*> (dialog.getChildComponent (dialog.getNumChildComponents() - 2));
    const int group = dialog.AddCheckbox ("Corner", {"A", "B", "\\C"}, 2, -32768, -1, 0, 0, 0);
    auto* choices = dynamic_cast<MyRadioButton*> (dialog.getChildComponent (dialog.getNumChildComponents() - 2));
    ASSERT_TRUE (box != nullptr && choices != nullptr);
    EXPECT_EQ (choices->getHeight(), 44); // the backslash began a row
    EXPECT_EQ (choices->getX(), 90);

    const auto click = [] (MyRadioButton* of, int item)
    {
        dynamic_cast<juce::Button*> (of->getChildComponent (item))->triggerClick();
        Wait (0.05);
    };
    click (box, 0);
    EXPECT_EQ (dialog.GetValue (single), 0);
    click (box, 0);
    EXPECT_EQ (dialog.GetValue (single), 1);
    EXPECT_EQ (dialog.GetValue (group), 2);
    click (choices, 2);
    // Choices count from 1: the third button, child 2, gives 3. A single box gives 0 or 1.
    EXPECT_EQ (dialog.GetValue (group), 3);
}

TEST_F (CustomDialogTest, ScriptsHoldNumbers)
{
    auto& dialogs = ScriptDialogs::Get();
    const auto number = dialogs.Add (std::make_unique<Comp_DlgCustom> ("Test", 0, 0, 0, 0, 0));
    dialogs.Find (number)->AddInput ("Value", 1, -32768, -1, 0, 7, 0, 10, 0, 0);
    EXPECT_EQ (dialogs.GetValue (number, 0), 7);
    EXPECT_EQ (dialogs.Find (number + 1), nullptr);
    // A script can pass any number. One that belongs to no dialog gives NaN.
    EXPECT_TRUE (std::isnan (dialogs.GetValue (0x7ffdeadbeef0, 0)));

    bool closed = false;
    openScriptDialog (*dialogs.Find (number), [&] (int) { closed = true; });
    // Closing a dialog that is still open must end its modal state and call back as well as delete
    // it, or the script would wait on.
    dialogs.Close (number);
    Wait (0.05);
    EXPECT_TRUE (closed);
    EXPECT_EQ (dialogs.Find (number), nullptr);
    EXPECT_EQ (juce::ModalComponentManager::getInstance()->getNumModalComponents(), 0);
}

TEST_F (CustomDialogTest, OkWorksWhileANumberIsEdited)
{
    Comp_DlgCustom dialog ("Test", 0, 0, 0, 0, 0);
    dialog.AddInput ("Value", 1, -32768, -1, 0, 7, 0, 10, 0, 0);
    openScriptDialog (dialog, [] (int) {});
    for (auto* child : dialog.getChildren())
        if (auto* input = dynamic_cast<MySlider*> (child))
            input->ShowEditor();
    // The number editor is modal too and lies above the dialog.
    ASSERT_EQ (juce::ModalComponentManager::getInstance()->getNumModalComponents(), 2);
    EXPECT_FALSE (dialog.okButton.isEnabled());
    // OK starts out disabled and has to become enabled by itself, even though the dialog isn't the
    // topmost modal component.
    EXPECT_TRUE (Until ([&] { return dialog.okButton.isEnabled(); }, 5));
}
