#include "ui/settings/SettingsWindow.h"
#include "app/commands/tests/RunningApplication.h"
#include "settings/SettingsTable.h"
#include "ui/settings/PageList.h"
#include "ui/widgets/ColorPicker.h"
#include "ui/widgets/DialogHost.h"

namespace
{
constexpr CommandID openSettings = 224;

// Keys of what differs by more than the digits that the file keeps.
juce::StringArray differences (const SettingsStruct& a, const SettingsStruct& b)
{
    const auto same = [] (double x, double y) { return std::abs (x - y) <= 1e-12 * std::abs (x); };
    juce::StringArray keys;
    for (const auto& row : SettingsTable())
        if (row.kind == SettingKind::Text)
        {
            if (row.GetText (a) != row.GetText (b))
                keys.add (row.key);
        }
        else
            for (int element = 0; element < std::max (row.elements, 1); ++element)
                if (! same (row.Get (a, element), row.Get (b, element)))
                    keys.add (row.Key (element));
    return keys;
}

// For the eye: gallery/Set*.png in the build folder.
void draw (Form_SettingsBase& page, const juce::String& path)
{
    const auto file = juce::File (XELTO_BINARY_DIR).getChildFile ("gallery/" + path.replaceCharacters ("/: ", "___") + ".png");
    file.getParentDirectory().createDirectory();
    file.deleteFile();
    juce::Image image (juce::Image::RGB, page.getWidth(), page.getHeight(), true);
    juce::Graphics g (image);
    g.fillAll (juce::Colour (Settings().uiColorMain));
    page.paintEntireComponent (g, true);
    juce::FileOutputStream out (file);
    juce::PNGImageFormat().writeImageToStream (image, out);
}

class SettingsWindowTest : public RunningApplication
{
protected:
    void SetUp() override
    {
        RunningApplication::SetUp();
        ASSERT_TRUE (Open());
    }

    static MyDocumentWindow* Window() { return dynamic_cast<MyDocumentWindow*> (juce::Component::getCurrentlyModalComponent()); }

    static Form_Settings& Form() { return dynamic_cast<Form_Settings&> (*Window()->getContentComponent()); }
    static SettingsStruct& Edited() { return Form().GetSettings(); }

    static bool Open() { return Run (openSettings) && Window() != nullptr; }

    static juce::Button& ButtonNamed (const juce::String& text)
    {
        for (auto* child : Form().getChildren())
            if (auto* button = dynamic_cast<juce::Button*> (child); button != nullptr && button->getButtonText() == text)
                return *button;
        throw std::runtime_error ("no button " + text.toStdString());
    }

    static void Press (const juce::String& text)
    {
        ButtonNamed (text).triggerClick();
        ASSERT_TRUE (Until ([] { return Window() == nullptr && Globals().IsUIReady(); }));
    }

    static void SelectPage (const juce::String& path)
    {
        const auto& list = SettingsPageList::GetList();
        const auto found = std::find_if (list.begin(), list.end(), [&] (const auto& page) { return path == page.path; });
        Form().SelectPage (int (found - list.begin()));
    }

    static void Click (juce::Button& button)
    {
        button.triggerClick();
        UntilHandled();
    }

    // As the operator does it. False for what only shows something.
    static bool Change (juce::Component& control)
    {
        if (! control.isEnabled() || ! control.isVisible())
            return false;
        if (auto* slider = dynamic_cast<MySlider*> (&control))
        {
            const double step = slider->GetStep(), value = slider->GetValue();
            Type (*slider, slider->GetTextFromValue (value + step <= slider->GetMaximum() ? value + step : value - step));
        }
        else if (auto* box = dynamic_cast<MyComboBox*> (&control))
        {
            if (box->getNumItems() < 3)
                return false;    // no device
            static int turn = 0; // another one each time: no two axes can have the same
            do
                turn = turn % (box->getNumItems() - 1) + 1;
            while (turn + 1 == box->getSelectedId());
            box->setSelectedId (turn + 1, juce::sendNotificationSync);
        }
        else if (auto* picker = dynamic_cast<MyColorPicker*> (&control))
            Pick (*picker, juce::Colour (0xff000000 | (picker->GetColour().getARGB() ^ 0x010203)));
        else if (auto* group = dynamic_cast<MyRadioButton*> (&control))
        {
            const int next = (group->GetSelectedIndex() + 1) % group->GetCount();
            const bool wasOn = group->GetState (next);
            Click (dynamic_cast<juce::Button&> (*group->getChildComponent (next)));
            return group->GetState (next) != wasOn; // one of a choice stays on
        }
        else if (auto* text = dynamic_cast<juce::TextEditor*> (&control))
        {
            text->setText (text->getText() + "x", true);
            UntilHandled();
        }
        else
            return false;
        return true;
    }

    static void Pick (MyColorPicker& picker, juce::Colour colour)
    {
        picker.ShowSelector ({100, 100, 20, 20}, 0);
        auto* box = juce::Component::getCurrentlyModalComponent();
        for (auto* child : box->getChildren())
            if (auto* selector = dynamic_cast<MyColorSelector*> (child))
                selector->SetCurrentColour (colour, juce::sendNotificationSync);
        UntilHandled();
        box->exitModalState (0);
        Until ([] { return Window() != nullptr; });
    }

    static void Type (MySlider& slider, const juce::String& text)
    {
        slider.ShowEditor();
        slider.GetLabel()->getCurrentTextEditor()->setText (text, false);
        slider.HideEditor (false);
    }

    // The control beside a caption.
    template <typename Control>
    static Control& Find (const juce::String& caption)
    {
        for (auto* child : Form().GetPage()->getChildren())
            if (auto* control = dynamic_cast<Control*> (child); control != nullptr && control->GetCaptionText() == caption)
                return *control;
        throw std::runtime_error ("no " + caption.toStdString());
    }

    static MySlider& Number (const juce::String& caption) { return Find<MySlider> (caption); }
};
}

// Each control of each page changes the settings, and what it set is there after a restart.
TEST_F (SettingsWindowTest, WhatIsSetOnAnyPageIsKept)
{
    const auto& pages = SettingsPageList::GetList();
    for (const int units : {0, 1})
    {
        const auto opened = std::make_unique<SettingsStruct> (Edited()), before = std::make_unique<SettingsStruct> (Edited());
        for (int page = 0; page < int (pages.size()); ++page)
        {
            const auto* path = pages[size_t (page)].path;
            Edited().units = units;
            *before = Edited();
            Form().SelectPage (page);
            before->settingsPageNumber = page;
            EXPECT_EQ (differences (*before, Edited()).joinIntoString (","), "") << "only by showing " << path;
            draw (*Form().GetPage(), path + juce::String (units == 1 ? " in" : ""));

            const auto controls = Form().GetPage()->getChildren();
            for (int i = 0; i < controls.size(); ++i)
            {
                *before = Edited();
                if (Change (*controls[i]))
                    EXPECT_NE (differences (*before, Edited()).size(), 0) << path << ": " << controls[i]->getName() << ", " << i;
            }
        }

        auto changed = differences (*opened, Edited());
        changed.removeString ("password"); // stored as a hash
        const auto changedAgain = [&] (const SettingsStruct& a, const SettingsStruct& b)
        {
            auto keys = differences (a, b);
            for (int i = keys.size(); --i >= 0;)
                if (! changed.contains (keys[i]))
                    keys.remove (i);
            return keys.joinIntoString (",");
        };
        Edited().UpdateDerived();
        *before = Edited();
        Press ("OK");
        EXPECT_EQ (changedAgain (*before, Settings()), "");

        SettingsUtilsCls file;
        ASSERT_TRUE (file.Load (Globals().GetSettingsFile()));
        const auto loaded = std::make_unique<SettingsStruct>();
        LoadSettingsRecord (file, *loaded);
        EXPECT_EQ (changedAgain (*before, *loaded), "");
        Settings().passwordGiven = 1;
        ASSERT_TRUE (Open());
    }
    Press ("Cancel");
}
