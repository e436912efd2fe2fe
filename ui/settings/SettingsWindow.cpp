/*
 * Runs the window in which the settings are edited: the list picks a page, the viewport shows it,
 * and OK or Cancel ends the window. The pages work on the copies kept here, the edited settings,
 * the shortcuts and the kinematics parameters, while the settings as they were at the start stay
 * beside them for the comparison in Accept. ShowPage destroys the old page before it creates the
 * next, and TakeTyped has to be called before that, while the page still exists.
 */
#include "ui/settings/SettingsWindow.h"

#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "motion/kinematics/Kinematics.h"
#include "ui/settings/PageList.h"
#include "ui/widgets/Colours.h"
#include "ui/widgets/DialogHost.h"
#include "ui/widgets/Drawing.h"
#include "ui/widgets/LookAndFeel.h"

Form_Settings::Form_Settings() : opened (Settings()), edited (Settings())
{
    // Every registered type gets its entry here, since SetKinematicsParameters changes entries but
    // adds none.
    for (const auto* item : KinematicsItem::GetRegistry())
        kinematics.emplace (item->id, item->GetParameters());

    list.setModel (this);
    list.setRowHeight (22);
    list.setColour (juce::ListBox::backgroundColourId, juce::Colours::transparentBlack);
    addAndMakeVisible (list);
    addAndMakeVisible (viewport);
    viewport.setScrollBarsShown (true, false);

    okButton.setButtonText (Translate ("OK"));
    okButton.onClick = [this] { Accept(); };
    cancelButton.setButtonText (Translate ("Cancel"));
    cancelButton.onClick = [this] { Close (DialogCancel); };
    addAndMakeVisible (okButton);
    addAndMakeVisible (cancelButton);

    // Selecting a row calls selectedRowsChanged, which creates the first page, so the model and
    // the viewport must be set up by now. The stored number is limited to the list: with 10 rows,
    // 12 becomes 9.
    list.selectRow (juce::jlimit (0, getNumRows() - 1, Settings().settingsPageNumber));
}

Form_Settings::~Form_Settings()
{
    // The page refers to this window, so it goes while the other members still exist.
    ShowPage (-1);
}

// -1: none
void Form_Settings::ShowPage (int row)
{
    // The viewport doesn't own the page (false), so it has to let go of it before the page is
    // destroyed.
    viewport.setViewedComponent (nullptr, false);
    // Without this line the assignment below would create the new page while the old one still
    // exists.
    page = nullptr;
    if (row < 0)
        return;
    const auto& chosen = SettingsPageList::GetList()[size_t (row)];
    page = chosen.CreatePage (*this, chosen.path);
    viewport.setViewedComponent (page.get(), false);
    // The window keeps its size, so nothing else would give the new page its area.
    resized();
}

void Form_Settings::Accept()
{
    if (page == nullptr)
        return; // the second click of a double click
    // Typed text must be in the copies before the page goes. If the settings are refused, the
    // chosen page is created again from those copies and the window stays open; kinematics and
    // shortcuts are touched only after success.
    page->TakeTyped();
    ShowPage (-1); // a page that holds the controller lets it go first
    if (! Globals().commands->ApplyEditedSettings (opened, edited))
    {
        ShowPage (list.getSelectedRow());
        return Globals().PostWarning (Translate ("The settings can't change while the machine runs."));
    }
    ApplyKinematics();
    if (! saveShortcuts (shortcuts))
        Globals().PostWarning (Translate ("The shortcuts can't be saved: there is a problem accessing Keys.txt."));
    Close (DialogOK);
}

void Form_Settings::ApplyKinematics() const
{
    // A type that isn't found is skipped. An index past the end of a juce::Array reads as 0, so
    // too short a list sets the remaining parameters to 0.
    for (const auto& [id, values] : kinematics)
        if (auto* item = KinematicsItem::Find (id))
            for (int i = 0; i < item->GetParameterCount(); ++i)
                item->SetParameter (i, values[i]);
    // Comes after the loop, so that the parameters read here are the ones just set.
    CurrentKinematics->SetParameters (KinematicsItem::GetCurrent (Settings().motionKinematicsId)->GetParameters());
}

juce::Array<double> Form_Settings::GetKinematicsParameters (int id) const
{
    const auto found = kinematics.find (id);
    return found != kinematics.end() ? found->second : juce::Array<double>();
}

void Form_Settings::SetKinematicsParameters (int id, const juce::Array<double>& values)
{
    if (const auto found = kinematics.find (id); found != kinematics.end())
        found->second = values;
}

void Form_Settings::Close (int result)
{
    if (auto* window = findParentComponentOfClass<MyDocumentWindow>())
        window->Close (result);
}

bool Form_Settings::keyPressed (const juce::KeyPress& key)
{
    if (key == juce::KeyPress (juce::KeyPress::returnKey))
        // Behind the message in which a text field reports its last character.
        juce::MessageManager::callAsync (
            [safe = SafePointer<Form_Settings> (this)]
            {
                // The window may be gone by the time this message is handled.
                if (safe != nullptr)
                    safe->Accept();
            });
    else if (key == juce::KeyPress (juce::KeyPress::escapeKey))
        Close (DialogCancel);
    else
        return false;
    return true;
}

// ---- List ----

int Form_Settings::getNumRows()
{
    return int (SettingsPageList::GetList().size());
}

void Form_Settings::selectedRowsChanged (int row)
{
    // The list reports -1 when nothing is selected; the page then stays as it is.
    if (row < 0)
        return;
    if (page != nullptr)
        page->TakeTyped();
    // The live settings get the number too, so the choice outlasts Cancel. The edited copy gets it
    // so that both agree when that copy is applied.
    Settings().settingsPageNumber = edited.settingsPageNumber = row;
    ShowPage (row);
}

void Form_Settings::paintListBoxItem (int row, juce::Graphics& g, int width, int height, bool selected)
{
    if (row < 0 || row >= getNumRows())
        return;
    const auto& s = Settings();
    const juce::Colour text (s.uiColorText);
    if (selected)
    {
        g.setColour (text);
        g.fillRect (juce::Rectangle<float> (s.uiOutlineThick, 2, float (width) - 2 * s.uiOutlineThick, float (height - 4)));
    }
    const auto name = Translate (SettingsPageList::GetList()[size_t (row)].path);
    // A colon marks a page below another: a name like "Jogging: Keyboard" is drawn as "Keyboard",
    // with its text starting at 42 (36 + 6).
    const bool child = name.containsChar (':');
    const int indent = child ? 36 : int (s.uiOutlineThick) + 6;
    g.setFont (makeFont (15));
    g.setColour (selected ? contrastColourForSettings (text, 70) : text);
    g.drawText (child ? name.fromFirstOccurrenceOf (":", false, false).trim() : name, indent + 6, 0, width - indent - 8, height,
                juce::Justification::centredLeft);
}

// ---- Layout ----

void Form_Settings::resized()
{
    auto area = getLocalBounds().withTrimmedLeft (10).withTrimmedRight (2).withTrimmedTop (5).withTrimmedBottom (2);
    auto buttons = area.removeFromBottom (35);
    // Each button is cut from the right, so the first one, Cancel, stands at the edge and OK to
    // its left.
    for (auto* button : {&cancelButton, &okButton})
        button->setBounds (buttons.removeFromRight (80).reduced (5));
    list.setBounds (area.removeFromLeft (180));
    if (! list.getBounds().isEmpty()) // else the pages before the chosen one would be scrolled out of sight
        list.scrollToEnsureRowIsOnscreen (list.getSelectedRow());
    area.removeFromLeft (Settings().uiGap);
    viewport.setBounds (area);
    // The width of the scroll bar is left out even while no bar shows, because the viewport
    // doesn't scroll sideways.
    if (page != nullptr)
        page->SetArea (area.getWidth() - viewport.getScrollBarThickness(), area.getHeight());
}

void Form_Settings::paint (juce::Graphics& g)
{
    const auto& s = Settings();
    for (const auto& area : {viewport.getBounds().withTrimmedRight (viewport.getScrollBarThickness() + 2), list.getBounds()})
        drawRoundedBox (g, area, juce::Colour (s.uiColorOutline), juce::Colour (s.uiColorMain), s.uiOutlineRadius,
                        s.uiOutlineThick);
}
