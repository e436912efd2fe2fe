/*
 * Drives the settings window inside a running application and checks what reaches the edited copy,
 * the live settings and the files. The fixture opens the window before each test, and its helpers
 * find controls by page and caption and work them with text, clicks and keys. Edited() is the
 * form's copy and Settings() the live one, which tells what OK hands over from what Cancel drops.
 * Clicks and text changes arrive as messages, so helpers wait before a test reads the result. The
 * last test needs no application.
 */
#include "ui/settings/SettingsWindow.h"
#include "app/commands/tests/RunningApplication.h"
#include "motion/kinematics/ParallelKinematics.h"
#include "settings/SettingsTable.h"
#include "testsupport/Paths.h"
#include "ui/settings/ColourSchemes.h"
#include "ui/settings/ControllerScan.h"
#include "ui/settings/PageList.h"
#include "ui/settings/pages/MachinePages.h"
#include "ui/widgets/ColorPicker.h"
#include "ui/widgets/DialogHost.h"

namespace
{
constexpr CommandID openSettings = 224;

// Keys of what differs by more than the digits that the file keeps.
juce::StringArray differences (const SettingsStruct& a, const SettingsStruct& b)
{
    // The tolerance is relative to x, so a zero in x matches nothing but a zero in y.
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
    // The path becomes a flat file name: "Set/Motors:Speed in" gives Set_Motors_Speed_in.png.
    const auto file = juce::File (inBuild ("gallery")).getChildFile (path.replaceCharacters ("/: ", "___") + ".png");
    file.getParentDirectory().createDirectory();
    // FileOutputStream appends to a file that exists, so a picture of an earlier run has to go
    // first.
    file.deleteFile();
    juce::Image image (juce::Image::RGB, page.getWidth(), page.getHeight(), true);
    juce::Graphics g (image);
    g.fillAll (juce::Colour (Settings().uiColorMain));
    page.paintEntireComponent (g, true);
    juce::FileOutputStream out (file);
    juce::PNGImageFormat().writeImageToStream (image, out);
}

// No test asks the network that it runs in.
struct Finder : ControllerFinder
{
    void Start (const SettingsStruct&) override {}
    // Gives one controller on USB and one on the network. The address has its first part in the
    // lowest byte, so 0x0100007f reads 127.0.0.1.
    std::vector<ControllerInfo> GetFound() override
    {
        ControllerInfo old, network;
        old.connectionType = ConnectionType::Usb;
        old.model = DeviceModel::Bexa;
        network.connectionType = ConnectionType::Net;
        network.model = DeviceModel::Cirra;
        network.serialNumber = 12;
        network.ipAddress = 0x0100007f;
        network.port = 4357;
        return {old, network};
    }
};

class SettingsWindowTest : public RunningApplication
{
protected:
    void SetUp() override
    {
        MyControllerScan::makeFinder = [] { return std::make_unique<Finder>(); };
        RunningApplication::SetUp();
        // Each test of this fixture begins with the window open. One that needs it closed, to
        // change live settings or register something first, presses Cancel.
        ASSERT_TRUE (Open());
    }

    // Null when it isn't open.
    static MyDocumentWindow* Window()
    {
        for (int i = juce::TopLevelWindow::getNumTopLevelWindows(); --i >= 0;)
            if (auto* window = dynamic_cast<MyDocumentWindow*> (juce::TopLevelWindow::getTopLevelWindow (i)))
                return window;
        return nullptr;
    }

    // Needs an open window, because the result of Window() is used unchecked. A reference taken
    // from here belongs to this opening and must be fetched again after the next one.
    static Form_Settings& Form() { return dynamic_cast<Form_Settings&> (*Window()->getContentComponent()); }
    static SettingsStruct& Edited() { return Form().GetSettings(); }

    // False when the command is refused and also when it runs but no window results, as after a
    // wrong password.
    static bool Open() { return Run (openSettings) && Window() != nullptr; }

    // Looks at direct children of the form only and compares the whole text. It throws when
    // nothing matches, which fails the test with the name of the button.
    static juce::Button& ButtonNamed (const juce::String& text)
    {
        for (auto* child : Form().getChildren())
            if (auto* button = dynamic_cast<juce::Button*> (child); button != nullptr && button->getButtonText() == text)
                return *button;
        throw std::runtime_error ("no button " + text.toStdString());
    }

    // For buttons that close the window. The click is only posted, so this waits until the window
    // is gone and the interface is ready again. A failed ASSERT here leaves this helper, not the
    // test that called it.
    static void Press (const juce::String& text)
    {
        ButtonNamed (text).triggerClick();
        ASSERT_TRUE (Until ([] { return Window() == nullptr && Globals().IsUIReady(); }));
    }

    // The path must equal that of a list entry to the character, doubled slash included, because
    // the position found is passed on as the page index.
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
        // A control that is disabled or hidden can't be worked by the operator, so the caller must
        // not expect a changed setting from it.
        if (! control.isEnabled() || ! control.isVisible())
            return false;
        if (auto* slider = dynamic_cast<MySlider*> (&control))
        {
            const double step = slider->GetStep(), value = slider->GetValue(), interval = slider->GetInterval();
            // A slider counts its intervals from the minimum. With a minimum of 0.3 and an
            // interval of 1 it would offer 0.3, 1.3 and so on, and never a whole number.
            EXPECT_NEAR (std::remainder (slider->GetMinimum(), interval), 0, 1e-9) << "a round number is none any more";
            // One step up, or one down where up would pass the maximum. The number goes in as
            // text, so formatting and parsing are tested along with it.
            Type (*slider, slider->GetTextFromValue (value + step <= slider->GetMaximum() ? value + step : value - step));
        }
        else if (auto* box = dynamic_cast<MyComboBox*> (&control))
        {
            // The limit also lets the loop below end: with two items it could offer nothing but ID
            // 2, for ever if that is the one selected.
            if (box->getNumItems() < 3)
                return false;    // no device
            // Runs through IDs 2 to the number of items and leaves out the first item. With four
            // items turn goes 1, 2, 3, 1 and the IDs 2, 3, 4, 2. It is static, so that the count
            // goes on from box to box, and the remainder brings it back into range for a shorter
            // list.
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
            // Takes the option after the selected one and wraps at the end. With a single option
            // that is the same one again, which a click may switch off or leave on.
            const int next = (group->GetSelectedIndex() + 1) % group->GetCount();
            const bool wasOn = group->GetState (next);
            Click (dynamic_cast<juce::Button&> (*group->getChildComponent (next)));
            return group->GetState (next) != wasOn; // one of a choice stays on
        }
        else if (auto* text = dynamic_cast<juce::TextEditor*> (&control))
        {
            if (text->isReadOnly())
                return false;
            // The editor posts its change message, so the setting has the new text only after the
            // wait.
            text->setText (text->getText() + "x", true);
            UntilHandled();
        }
        else
            return false;
        return true;
    }

    // Opens the colour box, sets the colour in its selector and closes it. Change passes a colour
    // with a few low bits of red, green and blue flipped, which differs from the old one whatever
    // that was.
    static void Pick (MyColorPicker& picker, juce::Colour colour)
    {
        picker.ShowSelector ({100, 100, 20, 20}, 0);
        auto* box = juce::Component::getCurrentlyModalComponent();
        for (auto* child : box->getChildren())
            if (auto* selector = dynamic_cast<MyColorSelector*> (child))
                selector->SetCurrentColour (colour, juce::sendNotificationSync);
        // The colour has to arrive while the box is still there, so messages are handled before it
        // is closed.
        UntilHandled();
        box->exitModalState (0);
        // Compares the pointer without using it, since the box may be deleted by then.
        Until ([=] { return juce::Component::getCurrentlyModalComponent() != box; });
    }

    // Goes the way of the keyboard: open the editor, replace its text, close it. The false for
    // HideEditor means that the text is taken and not discarded.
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
        // Both type and caption must match, and the first match in child order wins. Where a page
        // has two numbers under one caption, as with the limits of a motor, this is the first of
        // them.
        for (auto* child : Form().GetPage()->getChildren())
            if (auto* control = dynamic_cast<Control*> (child); control != nullptr && control->GetCaptionText() == caption)
                return *control;
        throw std::runtime_error ("no " + caption.toStdString());
    }

    // Searches the whole tree below parent, each child before its own children, for controls that
    // Find misses because they lie deeper or have no known caption.
    template <typename Control>
    static Control* FindWithin (const juce::Component& parent)
    {
        for (auto* child : parent.getChildren())
        {
            auto* found = dynamic_cast<Control*> (child);
            // The assignment is the first part of the if: a child that is no match itself is
            // replaced by what the search inside it finds, or null.
            if (found = found != nullptr ? found : FindWithin<Control> (*child); found != nullptr)
                return found;
        }
        return nullptr;
    }

    static MySlider& Number (const juce::String& caption) { return Find<MySlider> (caption); }
};
}

// Each control of each page changes the settings, and what it set is there after a restart.
TEST_F (SettingsWindowTest, WhatIsSetOnAnyPageIsKept)
{
    // Two rounds, one for each unit. Each round shows the pages in turn, works their controls,
    // presses OK and compares both the live settings and the file with what was edited.
    const auto& pages = SettingsPageList::GetList();
    for (const int units : {0, 1})
    {
        const auto opened = std::make_unique<SettingsStruct> (Edited()), before = std::make_unique<SettingsStruct> (Edited());
        for (int page = 0; page < int (pages.size()); ++page)
        {
            const auto* path = pages[size_t (page)].path;
            // Set again for each page, because the loop over the controls may have switched the
            // units on an earlier one.
            Edited().units = units;
            *before = Edited();
            Form().SelectPage (page);
            // The page number is the one setting that showing a page may change. With it copied
            // over, any other difference is a page that writes without being touched.
            before->settingsPageNumber = page;
            EXPECT_EQ (differences (*before, Edited()).joinIntoString (","), "") << "only by showing " << path;
            draw (*Form().GetPage(), path + juce::String (units == 1 ? " in" : ""));

            if (juce::String (path).endsWith (":Scripts"))
                continue; // it edits files
            // A copy of the child list, so that a control that adds or removes others while it
            // works doesn't shift the index.
            const auto controls = Form().GetPage()->getChildren();
            for (int i = 0; i < controls.size(); ++i)
            {
                *before = Edited();
                // A control that says it was changed must show up in at least one key. The
                // snapshot is renewed for each, so an earlier change can't count for a later
                // control.
                if (Change (*controls[i]))
                    EXPECT_NE (differences (*before, Edited()).size(), 0) << path << ": " << controls[i]->getName() << ", " << i;
            }
        }

        // The keys that this round really changed. The comparisons after OK are limited to them,
        // so other keys can't fail the test.
        auto changed = differences (*opened, Edited());
        changed.removeString ("password"); // stored as a hash
        const auto changedAgain = [&] (const SettingsStruct& a, const SettingsStruct& b)
        {
            auto keys = differences (a, b);
            // Backwards, since removing a key moves up those behind it.
            for (int i = keys.size(); --i >= 0;)
                if (! changed.contains (keys[i]))
                    keys.remove (i);
            return keys.joinIntoString (",");
        };
        // Values that follow from others are brought up to date before the snapshot, or it would
        // hold stale ones when compared with the settings after OK.
        Edited().UpdateDerived();
        *before = Edited();
        Press ("OK");
        EXPECT_EQ (changedAgain (*before, Settings()), "");

        // Reads the file into a fresh record, as a restart would, so nothing that is still in
        // memory can hide a value that was not saved.
        SettingsUtilsCls file;
        ASSERT_TRUE (file.Load (Globals().GetSettingsFile()));
        const auto loaded = std::make_unique<SettingsStruct>();
        LoadSettingsRecord (file, *loaded);
        EXPECT_EQ (changedAgain (*before, *loaded), "");
        // The loop typed into the password field too. Without this, opening the window for the
        // next round would stop at the question for the password.
        Settings().passwordGiven = 1;
        ASSERT_TRUE (Open());
    }
    Press ("Cancel");
}

TEST_F (SettingsWindowTest, NothingMovesWhileTheWindowIsOpenAndCancelChangesNothing)
{
    EXPECT_FALSE (Globals().IsUIReady());
    EXPECT_FALSE (Run (Command::start));
    SelectPage ("Set/Motors:Speed");
    const int page = Settings().settingsPageNumber;
    const auto before = std::make_unique<SettingsStruct> (Settings());
    Type (Number ("Motor X:"), "600");
    // Shown per minute and kept per second: 600 / 60 = 10. The edited copy has it at once, while
    // Cancel below must leave the live value as it was.
    EXPECT_EQ (Edited().motorMaxSpeed[0], 10);
    Press ("Cancel");
    EXPECT_EQ (Settings().motorMaxSpeed[0], before->motorMaxSpeed[0]);
    ASSERT_TRUE (Open());
    EXPECT_EQ (Settings().settingsPageNumber, page);
    Press ("Cancel");
}

TEST_F (SettingsWindowTest, ATypedNumberCountsAndAnEmptiedLimitDoesNot)
{
    SelectPage ("Set/Motors:Speed");
    Type (Number ("Motor X:"), "");
    // The emptied field is ignored and the old limit stays: 40 per second, shown as 2400 per
    // minute. The typed 0 that follows is taken.
    EXPECT_EQ (Edited().motorMaxSpeed[0], 40);
    Type (Number ("Motor X:"), "0");
    EXPECT_EQ (Edited().motorMaxSpeed[0], 0);
    auto& slider = Number ("Motor Y:");
    slider.ShowEditor(); // and no Return
    slider.GetLabel()->getCurrentTextEditor()->setText ("1200", false);
    Press ("OK");
    // OK takes the text of an editor that is still open: 1200 / 60 = 20.
    EXPECT_EQ (Settings().motorMaxSpeed[1], 20);
}

TEST_F (SettingsWindowTest, HalfAThousandthOfAnInchIsNotAWholeOne)
{
    // Before the page is selected, so that it is built for inches.
    Edited().units = 1;
    SelectPage ("Set/Jogging");
    Type (Number ("Default Step:"), "0.0005");
    // 0.0005 in * 25.4 = 0.0127 mm. Rounded to a whole thousandth of an inch it would be 0.0254
    // mm, or 0.
    EXPECT_NEAR (Edited().jogStepDef, 0.0127, 1e-9);
    Press ("Cancel");
}

// 0 stands for no limit, and the least number of steps for a machine that flies off.
TEST_F (SettingsWindowTest, OnlyATypedZeroSwitchesALimitOff)
{
    // Each case holds the text to type and the value that must be in the field afterwards. Speeds
    // take a typed zero, even as -0.0, but steps per unit and the step width keep their number.
    const struct
    {
        const char *page, *field, *typed;
        double left;
    } cases[] = {{"Set/Motors:Speed", "Motor Y:", "-5", 2400},       {"Set/Motors:Speed", "Motor Y:", "0.001", 2400},
                 {"Set/Motors:Speed", "Motor Y:", "off", 2400},      {"Set/Motors:Speed", "Motor Y:", "-0.0", 0},
                 {"Set/Motors:StepsPerUnit", "Motor Y:", "", 400},   {"Set/Motors:StepsPerUnit", "Motor Y:", "0", 400},
                 {"Set/Motors:StepsPerUnit", "Motor Y:", "-3", 400}, {"Set/Motors", "Step Width:", "", 20}};
    for (const auto& each : cases)
    {
        SelectPage (each.page);
        auto& slider = Number (each.field);
        // Starts from the value that must survive. Where 0 is expected it starts from 1, or a text
        // that is ignored would pass as well.
        Type (slider, juce::String (each.left != 0 ? each.left : 1));
        Type (slider, each.typed);
        EXPECT_EQ (slider.GetValue(), each.left) << each.page << ": " << each.typed;
    }

    SelectPage ("Set/Motors:Speed");
    auto& slider = Number ("Motor X:");
    Type (slider, "1");
    // Builds a mouse event for the slider at height y with the button held. The last argument
    // tells whether the mouse was dragged, so at (0) is the press and other heights are drags.
    const auto at = [&] (float y)
    {
        const juce::Point<float> place (0, y);
        return juce::MouseEvent (juce::Desktop::getInstance().getMainMouseSource(), place, juce::ModifierKeys::leftButtonModifier,
                                 0, 0, 0, 0, 0, &slider, &slider, {}, {}, {}, 1, y != 0);
    };
    slider.mouseDown (at (0));
    // The minus button and two drags downwards all start at 1, the last number before 0, and must
    // stop there: only typing reaches the 0 that means no limit.
    Click (dynamic_cast<juce::Button&> (*slider.getChildComponent (2)));
    EXPECT_EQ (slider.GetValue(), 1) << "the minus button";
    slider.mouseDrag (at (100));
    slider.mouseDrag (at (200));
    EXPECT_EQ (slider.GetValue(), 1) << "dragged down";
    Press ("Cancel");
}

TEST_F (SettingsWindowTest, TabGoesOnFromTheFieldThatWasLeft)
{
    SelectPage ("Set/Motors:Speed");
    Number ("Motor Y:").ShowEditor();
    // Sent to the window and not to a field, so they land wherever the focus is. Return closes
    // Motor Y with 7, Tab must then go on to Motor Z, and 8 is typed there.
    for (const auto& key : {juce::KeyPress ('7', {}, '7'), juce::KeyPress (juce::KeyPress::returnKey),
                            juce::KeyPress (juce::KeyPress::tabKey), juce::KeyPress ('8', {}, '8')})
        Window()->getPeer()->handleKeyPress (key);
    Number ("Motor Z:").HideEditor (false);
    EXPECT_EQ (Number ("Motor Y:").GetValue(), 7);
    EXPECT_EQ (Number ("Motor Z:").GetValue(), 8);

    // Limits: from number to number, not to the tick of each.
    SelectPage ("Set/Motors:Limits");
    Number ("Motor X:").ShowEditor();
    // 1 goes into the lower limit of X, 9 into its upper one and 2 into the lower limit of Y. The
    // last Tab is needed to close the editor that holds the 2.
    for (const char key : {'1', '\t', '9', '\t', '2', '\t'})
        Window()->getPeer()->handleKeyPress (juce::KeyPress (key, {}, juce::juce_wchar (key)));
    EXPECT_EQ (Edited().motorLimitNeg[0], 1);
    EXPECT_EQ (Edited().motorLimitPos[0], 9);
    EXPECT_EQ (Edited().motorLimitNeg[1], 2);
    Press ("Cancel");
}

TEST_F (SettingsWindowTest, TheWheelScrollsThePageWhileANumberIsEdited)
{
    SelectPage ("Set/Program Options:Home");
    auto& number = Number ("Speed:");
    number.ShowEditor();
    auto& page = *Form().GetPage();
    auto* view = page.findParentComponentOfClass<juce::Viewport>();
    // Turns the wheel downwards at a place within the given component and returns how far the page
    // has scrolled.
    const auto turn = [&] (juce::Component& below, juce::Point<int> place)
    {
        auto* peer = page.getPeer();
        juce::MouseWheelDetails wheel{};
        wheel.deltaY = -0.5f;
        peer->handleMouseWheel (juce::MouseInputSource::mouse, peer->globalToLocal (below.localPointToGlobal (place)).toFloat(),
                                juce::Time::currentTimeMillis(), wheel);
        return view->getViewPositionY();
    };
    // Has to come before the turn over the page, because it expects the view still at the top.
    EXPECT_EQ (turn (*number.GetLabel(), {5, 5}), 0) << "over the number";
    EXPECT_GT (turn (page, {5, 5}), 0);
    EXPECT_NE (number.GetLabel()->getCurrentTextEditor(), nullptr);
    Press ("Cancel");
}

// Their places may be those of a larger display, or of one that is gone.
TEST_F (SettingsWindowTest, WindowsOpenWhereTheyAreSeen)
{
    constexpr CommandID editToolTable = 640;
    // The places are changed while no window is open, so that the next opening has to deal with
    // them.
    Press ("Cancel");
    auto& s = Settings();
    s.displaySetX = s.displayTTX = 5000;
    s.displaySetY = s.displayTTY = 900;
    const auto display = juce::Desktop::getInstance().getDisplays().getPrimaryDisplay()->userArea;
    for (const auto command : {openSettings, editToolTable})
    {
        ASSERT_TRUE (Run (command));
        EXPECT_TRUE (display.contains (Window()->getBounds())) << command;
        // Closed directly, because Press looks for its button in the settings form and the tool
        // table has another content.
        Window()->Close (DialogCancel);
        ASSERT_TRUE (Until ([] { return Window() == nullptr; }));
    }
}

// Keys that arrive together, as after a moment in which the program was busy.
TEST_F (SettingsWindowTest, TheLastTypedCharacterCounts)
{
    SelectPage ("Set/General");
    Find<MyTextEditor> ("Description:").grabKeyboardFocus();
    // No messages are handled between the keys, so the change posted for the 3 may still be
    // waiting when Return closes the window. Both characters must be in the saved text.
    for (const auto& key :
         {juce::KeyPress ('m', {}, 'm'), juce::KeyPress ('3', {}, '3'), juce::KeyPress (juce::KeyPress::returnKey)})
        Window()->getPeer()->handleKeyPress (key);
    EXPECT_TRUE (Until ([] { return Window() == nullptr && Globals().IsUIReady(); }));
    EXPECT_EQ (juce::String (Settings().description), "m3");
}

// With a second type to choose.
TEST_F (SettingsWindowTest, KinematicsCountFromOKOn)
{
    constexpr int bipod = 200;
    Press ("Cancel");
    // Must outlive both rounds of editing, since the page and the settings refer to this type by
    // its ID.
    KinematicsItemStore<Kinematics_Bipod> item (bipod, "Bipod", "Hangs on two wires", "Distance");
    item.SetParameter (0, 100);
    const auto edit = [&] (double distance)
    {
        ASSERT_TRUE (Open());
        // The page is made here for the open form and is gone before OK or Cancel is pressed, so
        // the choice has to be kept outside it.
        Form_Settings_MotionKinematic page (Form(), "Set/Motion:Kinematic");
        page.SetArea (760, 400);
        FindWithin<MyComboBox> (page)->SetSelectedIdNotify (bipod, juce::sendNotificationSync);
        // Searched after the choice in the box, because the slider belongs to the parameter of the
        // chosen type.
        auto* slider = FindWithin<juce::Slider> (page);
        ASSERT_NE (slider, nullptr);
        // Holds in the second round too, which shows that the 150 given up by Cancel left no
        // trace.
        EXPECT_EQ (slider->getValue(), 100);
        slider->setValue (distance, juce::sendNotificationSync);
        draw (page, "Set/Motion:Kinematic");
    };
    edit (150);
    Press ("Cancel");
    EXPECT_EQ (item.GetParameter (0), 100);
    EXPECT_EQ (CurrentKinematics->GetId(), 1);

    edit (250);
    Press ("OK");
    EXPECT_EQ (item.GetParameter (0), 250);
    ASSERT_EQ (CurrentKinematics->GetId(), bipod);
    juce::Array<double> values;
    CurrentKinematics->GetParameters (values);
    EXPECT_EQ (values[0], 250);
    // Back to the first type before item goes out of scope, so that the settings don't name a type
    // that is no longer there.
    Settings().motionKinematicsId = 1;
}

TEST_F (SettingsWindowTest, BacklashFitsIntoWhatTheEngineCanSend)
{
    SelectPage ("Set/Motors:Backlash");
    // No motor has a backlash yet, so there is nothing to choose a mode for.
    EXPECT_FALSE (Find<MyRadioButton> ("Backlash:").isEnabled());
    Edited().motorStepsPerUnit[0] = 4000;
    Type (Number ("Motor X:"), "10");
    // 10 * 4000 would be 40000 steps. The distance is cut to 8, which makes 32000.
    EXPECT_EQ (Edited().motorBacklash[0], 8);
    // A wrong count on purpose, to show that typing a distance works out the steps anew: 2 * 4000
    // = 8000.
    Edited().simBacklash[0] = 5;
    Type (Number ("Motor X:"), "2");
    EXPECT_EQ (Edited().simBacklash[0], 8000) << "steps";
    Type (Number ("Motor X:"), "10");
    EXPECT_EQ (Number ("Motor X:").GetValue(), 8);
    auto& mode = Find<MyRadioButton> ("Backlash:");
    EXPECT_TRUE (mode.isEnabled());
    Click (dynamic_cast<juce::Button&> (*mode.getChildComponent (2)));
    EXPECT_EQ (Edited().motorBacklashType, 2);
    Type (Number ("Motor X:"), "0");
    // With the last backlash gone the mode falls back to 0, both in the settings and on the page.
    EXPECT_EQ (Edited().motorBacklashType, 0);
    EXPECT_EQ (mode.GetSelectedIndex(), 0);
    Press ("Cancel");
}

TEST_F (SettingsWindowTest, TheSpindleHasOneSignalInThreeSections)
{
    SelectPage ("Set/Input//Output:Spindle");
    // One digit for each section, 1 where its signal is on: "100" is frequency, "010" PWM.
    const auto signals = [this]
    {
        juce::String on;
        for (const auto* name : {"Use Frequency:", "Use PWM:", "Use RC Servo:"})
            on << int (Find<MyRadioButton> (name).GetState (0));
        return on;
    };
    EXPECT_EQ (signals(), "100");
    for (int click = 0; click < 2; ++click) // the second leaves it on
    {
        Click (dynamic_cast<juce::Button&> (*Find<MyRadioButton> ("Use PWM:").getChildComponent (0)));
        EXPECT_EQ (signals(), "010");
        EXPECT_EQ (Edited().spindleFreqMode, 1);
    }
    Press ("Cancel");
}

// The application without a controller, and a list that the test fills.
TEST_F (SettingsWindowTest, OnlyAControllerThatCanRunTheMachineIsChosen)
{
    SelectPage ("Set/Connection");
    // The link is down while the window is open and must come back after Cancel, as the last line
    // checks.
    EXPECT_FALSE (machine().IsInitialized());
    auto& scan = Find<MyControllerScan> ("");
    const auto found = Finder().GetFound();

    // A marker: the USB controller is turned down with a message, and the address must still be 7.
    Edited().connectionPrimaryIP = 7;
    scan.onDoubleClick (found[0]);
    EXPECT_EQ (Edited().connectionPrimaryIP, 7);
    const auto boxAbove = [] { return juce::Component::getCurrentlyModalComponent (0); };
    // The settings window is modal itself, so a message shows as another component on top of it.
    // Closing it must bring the window back to the top.
    ASSERT_TRUE (Until ([=] { return boxAbove() != Window(); })) << "it tells nothing";
    boxAbove()->exitModalState (0);
    ASSERT_TRUE (Until ([=] { return boxAbove() == Window(); }));
    scan.onClick (&found[1]);
    EXPECT_TRUE (Find<MyIPComponent> ("IP:").isVisible());
    scan.onDoubleClick (found[1]);
    EXPECT_EQ (uint32_t (Edited().connectionPrimaryIP), found[1].ipAddress);
    EXPECT_EQ (Edited().connectionPrimaryDevice, CombinedDeviceCode (ConnectionType::Net, DeviceModel::Cirra));
    EXPECT_EQ (Find<MyTextEditor> ("Primary Controller:").getText(), "NET, Kestrovan CIRRA, Serial: 12, IP:127.0.0.1");

    Press ("Cancel");
    EXPECT_TRUE (Until ([] { return machine().IsInitialized(); })); // the link is open again
}

TEST_F (SettingsWindowTest, ThePasswordIsAskedForAndNeverShown)
{
    // Looked up at each use, because every opening of the window makes a new field.
    const auto passwordField = []() -> juce::TextEditor& { return Find<MyTextEditor> ("Password:"); };
    SelectPage ("Set/General");
    passwordField().setText ("secret", true);
    UntilHandled();
    Press ("OK");
    const juce::String stored (Settings().password);
    EXPECT_FALSE (stored.isEmpty() || stored.contains ("secret"));
    EXPECT_EQ (Settings().passwordGiven, 0);

    // Opens the window and answers the question for the password. The question holds up Open()
    // until it is answered, so the typing is queued first and runs while it waits.
    const auto answer = [] (const juce::String& typed)
    {
        const auto type = [typed]
        {
            auto* peer = juce::Component::getCurrentlyModalComponent()->getPeer();
            for (const auto character : typed)
                peer->handleKeyPress (juce::KeyPress (int (character), {}, character));
            peer->handleKeyPress (juce::KeyPress (juce::KeyPress::returnKey));
        };
        juce::MessageManager::callAsync (type); // while the question is open
        return Open();
    };
    EXPECT_FALSE (answer ("secre"));
    ASSERT_TRUE (answer ("secret"));
    // The field shows that there is a password, but with a text that is no part of what is stored.
    EXPECT_FALSE (passwordField().isEmpty() || stored.contains (passwordField().getText()));
    passwordField().setText (passwordField().getText().dropLastCharacters (1), true); // as with Backspace
    UntilHandled();
    // Taking away one character of that text empties the whole field, so a remainder can't become
    // the new password. OK then removes the password.
    EXPECT_TRUE (passwordField().isEmpty());
    Press ("OK");
    EXPECT_EQ (juce::String (Settings().password), "");
}

TEST_F (SettingsWindowTest, ShortcutsAreSavedWithoutWhatConflicts)
{
    constexpr CommandID topView = 264, sideView = 265, selectTool = 540;
    auto& hidden = *commands().GetCommand (selectTool);
    // Set on the command itself, as the form's list doesn't have it. Saving must write it all the
    // same: 0x200000031 is 8589934641.
    hidden.key = 0x200000031;
    auto& shortcuts = Form().GetShortcuts();
    const auto find = [&] (CommandID id) -> ShortcutItemStruct&
    { return *std::find_if (shortcuts.begin(), shortcuts.end(), [=] (const auto& each) { return each.id == id; }); };
    auto &top = find (topView), &side = find (sideView);
    top.key = 0x20000004f;
    top.mdiText = "t\"v";
    top.pin = 0x101;
    // Both have the same key, but only the side view is marked as conflicting. It is saved with
    // key 0 and keeps its word.
    side.key = top.key;
    side.keyConflict = true;
    side.mdiText = "SV";
    Press ("OK");

    const auto text = Globals().GetProfileFolder().getChildFile ("Keys.txt").loadFileAsString();
    // The key is written in decimal and the pin in hex. The word is put in capitals and loses its
    // quote, which would end it too early in the file.
    EXPECT_TRUE (text.contains ("View/Top View=8589934671/\"TV\"/101\n")) << text;
    EXPECT_TRUE (text.contains ("View/Side View=0/\"SV\"\n")) << text;
    EXPECT_TRUE (text.contains ("=8589934641\n")) << text; // of a command that the window doesn't list
    // Reads back what was just written and then builds the index, since both lookups go by the
    // index.
    commands().ReadKeyFile();
    commands().IndexShortcuts();
    EXPECT_EQ (commands().GetCommandIdFromKey (0x20000004f), topView);
    EXPECT_EQ (commands().GetCommandIdFromMdi (std::string ("SV")), sideView);
}

TEST_F (SettingsWindowTest, AConflictEndsWhenEitherSideChanges)
{
    SelectPage ("Set/Shortcuts");
    juce::TableListBox* table = nullptr;
    for (auto* child : Form().GetPage()->getChildren())
        if (auto* found = dynamic_cast<juce::TableListBox*> (child))
            table = found;
    ASSERT_NE (table, nullptr);
    constexpr int code = 2, first = 2, second = 3; // rows of File
    auto& shortcuts = Form().GetShortcuts();
    // Sends a key to the code cell of a row. Row numbers serve as indexes into shortcuts as well,
    // which holds for the rows used here.
    const auto press = [&] (int row, int key) { table->getCellComponent (code, row)->keyPressed (juce::KeyPress (key)); };

    press (first, juce::KeyPress::F12Key);
    press (second, juce::KeyPress::F12Key);
    EXPECT_FALSE (shortcuts[first].keyConflict);
    EXPECT_TRUE (shortcuts[second].keyConflict);
    press (first, juce::KeyPress::F11Key);
    EXPECT_FALSE (shortcuts[second].keyConflict);

    // Who had it first keeps it, whatever else is chosen for him.
    constexpr int word = 3, pin = 4;
    // The second row has held F12 alone since the first moved to F11, so now the first is the late
    // one. Choosing F12 again, a pin or a word for the second must not turn that round.
    press (first, juce::KeyPress::F12Key);
    press (second, juce::KeyPress::F12Key);
    dynamic_cast<juce::ComboBox*> (table->getCellComponent (pin, second))->setSelectedId (0x108, juce::sendNotificationSync);
    dynamic_cast<juce::TextEditor*> (table->getCellComponent (word, second))->setText ("FREE");
    press (second, juce::KeyPress::F12Key);
    EXPECT_FALSE (shortcuts[second].keyConflict || shortcuts[second].pinConflict || shortcuts[second].mdiConflict);
    EXPECT_TRUE (shortcuts[first].keyConflict);
    Press ("Cancel");
}

TEST_F (SettingsWindowTest, AnAxisStandsOnceInEachOrder)
{
    constexpr int none = 1, x = 2, one = 2; // items of the lists
    const auto choose = [] (const char* caption, int item)
    { Find<MyComboBox> (caption).SetSelectedIdNotify (item, juce::sendNotificationSync); };
    SelectPage ("Set/User Interface:Position");
    choose ("Row 3:", x);
    const auto& rows = Edited().uiPositionAxisOrder;
    // Item 2 stands for axis 0 and item 1 for none, kept as -1. X moves to row 3, and row 1, which
    // had it, is emptied.
    EXPECT_EQ (std::vector<int> (rows, rows + 4), (std::vector<int>{-1, 1, 0, 3}));
    EXPECT_EQ (Find<MyComboBox> ("Row 1:").GetSelectedId(), none);

    // No axis has a place in the order, so the first choice can't meet a number that is already
    // taken.
    std::fill_n (Edited().homeOrder, 9, 0);
    SelectPage ("Set/Program Options:Home");
    choose ("Order:   X:", one);
    choose ("Y:", one); // the one that has the number keeps it
    EXPECT_EQ (Edited().homeOrder[0], 1);
    EXPECT_EQ (Edited().homeOrder[1], 0);
    Press ("Cancel");
}

TEST_F (SettingsWindowTest, AMatrixWithoutAnInverseIsNotTaken)
{
    SelectPage ("Set/Program Options");
    const auto caption = [] { return Number ("A0").GetCaptionLabel().findColour (juce::Label::textColourId); };
    // A zero here leaves the matrix without an inverse. The settings keep the 1, and the caption
    // takes the alert colour until a usable number is typed.
    Type (Number ("A0"), "0");
    EXPECT_EQ (Edited().programTrans[0], 1);
    EXPECT_EQ (caption(), juce::Colour (Settings().uiToolbarColorBtnAlert));
    Type (Number ("A0"), "2");
    EXPECT_EQ (Edited().programTrans[0], 2);
    EXPECT_EQ (caption(), juce::Colour (Settings().uiColorText));
    Press ("Cancel");
}

TEST_F (SettingsWindowTest, APresetSetsTheWholeViewUntilItIsTurned)
{
    SelectPage ("Set/User Interface:3D");
    auto& presets = Find<MyComboBox> ("Select Preset:");
    constexpr int foamCutter = 4;
    presets.SetSelectedIdNotify (foamCutter, juce::sendNotificationSync);
    // A reference to the edited copy, so the checks after each step see its present values.
    const auto& s = Edited();
    EXPECT_EQ (s.ui3DAxisLink, 1);
    EXPECT_EQ (s.ui3DAxisOrigin[2], 300);
    EXPECT_EQ (s.ui3DAxisOrigin[8], -300);
    EXPECT_EQ (s.ui3DAxisOrientation[7], juce::MathConstants<double>::pi);
    EXPECT_EQ (presets.GetSelectedId(), foamCutter);
    Type (Number ("Rotate & Mirror   X:"), "90");
    // Typed in degrees and kept in radians. The view no longer matches the preset, so the box
    // falls back to no selection.
    EXPECT_EQ (s.ui3DRotationX, juce::MathConstants<double>::halfPi);
    EXPECT_EQ (presets.GetSelectedId(), 0);
    Press ("Cancel");
}

TEST_F (SettingsWindowTest, RowsCloseTheGapsOfHiddenOnes)
{
    // A fixed size, since the places checked below are in pixels.
    Window()->setContentComponentSize (785, 400);
    EXPECT_EQ (ButtonNamed ("OK").getBounds(), juce::Rectangle<int> (628, 368, 70, 25));
    SelectPage ("Set/General");
    const auto top = [] (const char* caption) { return Find<MyTextEditor> (caption).getY(); };
    EXPECT_EQ (top ("Description:"), 65);
    EXPECT_EQ (Find<MyRadioButton> ("Units:").getY(), 98);
    EXPECT_EQ (top ("Password:"), 319);
    EXPECT_EQ (Form().GetPage()->getHeight(), 385);

    SelectPage ("Set/Motion:Blend");
    const int height = Form().GetPage()->getHeight();
    auto& info = Find<MyLabel> ("Info:");
    EXPECT_EQ (info.getText(), juce::String::fromUTF8 ("v=2400.00mm/min; a=1066.67mm/s²"));
    // Called through the listener base, as a control would report it. The height was taken before,
    // because the info row that now shows must make the page longer.
    static_cast<MyBaseComp::Listener&> (*Form().GetPage()).IntValueChanged (&Number ("Blend Tolerance:"), 1); // Info of its menu
    EXPECT_TRUE (info.isVisible());
    EXPECT_GT (Form().GetPage()->getHeight(), height);
    Press ("Cancel");
}

TEST (ColourSchemesTest, OneColourMakesAScheme)
{
    SettingsStruct s;
    // Compares the four bytes of a colour one by one and allows a difference of 1 for rounding.
    const auto expectNear = [] (uint32_t argb, uint32_t expected)
    {
        for (int shift = 0; shift < 32; shift += 8)
            EXPECT_NEAR (int (argb >> shift & 255), int (expected >> shift & 255), 1) << std::hex << argb;
    };
    // A dark colour gives a darker background, a lighter outline and light text. The light one
    // below must give dark lines on the panels.
    matchSchemeTo (s, juce::Colour (0xff1f2930));
    expectNear (s.uiColorBack, 0xff141b21);
    expectNear (s.uiColorOutline, 0xff3c4d59);
    expectNear (s.uiColorText, 0xffe0d6cc);
    matchSchemeTo (s, juce::Colour (0xffececec));
    matchAllPanels (s);
    EXPECT_EQ (s.uiPositionColorWork, 0xffa0522d);
    EXPECT_EQ (s.uiGCodeColorGWord, 0xffffa000);
    EXPECT_EQ (s.ui3DColorToolpathLine, 0xff0b0b0d);
}
