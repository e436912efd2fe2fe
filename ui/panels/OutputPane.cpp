/*
 * Draws the log as a one-column table that reads its rows from Log() each time and keeps no copy
 * of them. UpdateState makes the table count the rows again and, when pinned, moves to the end.
 * Each painted row is parsed into a Line, whose leading marks choose the font and the colour. The
 * toolbar and the context menu copy text from the log or clear it.
 */
#include "ui/panels/OutputPane.h"

#include "app/core/Globals.h"
#include "ui/widgets/LookAndFeel.h"

namespace
{
constexpr float fontHeight = 16;

enum Buttons
{
    Pin = 1,
    Copy,
    Clear
};

juce::Font fontOf (const Comp_Output::Line& line)
{
    if (line.bold)
        return line.italic ? makeCodeFontBoldItalic (fontHeight) : makeCodeFontBold (fontHeight);
    return line.italic ? makeCodeFontItalic (fontHeight) : makeCodeFont (fontHeight);
}
}

Comp_Output::Line::Line (const juce::String& stored) : text (stored)
{
    // Marks are pairs of a bar and a letter and may be stacked: "|b|!Stop" becomes "Stop" in bold
    // and as an error. An unknown letter ends the loop and leaves the rest of the text as it is,
    // bar included.
    while (text.startsWithChar ('|'))
    {
        const auto mark = text[1];
        if (mark != 'b' && mark != 'i' && mark != '!')
            return;
        (mark == 'b' ? bold : mark == 'i' ? italic : error) = true;
        text = text.substring (2);
    }
}

Comp_Output::Comp_Output (bool framed) : Comp_WithToolbar (framed)
{
    setWantsKeyboardFocus (false);
    list.setWantsKeyboardFocus (false);
    list.setOutlineThickness (0);
    list.setMultipleSelectionEnabled (false);
    list.setRowHeight (int (makeCodeFont (fontHeight).getHeight()));
    list.setHeaderHeight (0);
    list.getHeader().setVisible (false);
    // The hidden header has a single column of 5000 pixels, so that long lines can be scrolled
    // sideways instead of being cut at the width of the pane.
    list.getHeader().addColumn ({}, 1, 5000, -1, -1, juce::TableHeaderComponent::visible);
    list.setModel (this);
    addAndMakeVisible (list);
    // The list covers the content area and would get the clicks itself. Listening to the nested
    // children too brings their right clicks to mouseDown.
    addMouseListener (this, true);
}

void Comp_Output::UpdateState()
{
    list.updateContent();
    list.repaint(); // the last line grows
    // Rows count from 0, so this asks for one past the last and the list goes to its end.
    if (pinned)
        list.scrollToEnsureRowIsOnscreen (getNumRows());
}

void Comp_Output::UpdateSettings()
{
    Comp_WithToolbar::UpdateSettings();
    const auto& s = Settings();
    SetBackgroundColour (juce::Colour (IsUnframed() ? s.uiMidColorBack : s.uiColorMain));
    SetFrameColour (juce::Colour (s.uiColorOutline));
    const juce::Colour text (IsUnframed() ? s.uiMidColorText : s.uiColorText);
    SetValueColour (text);
    SetCaptionColour (text);
    list.setColour (juce::ListBox::backgroundColourId, juce::Colours::transparentBlack);
    list.setColour (juce::ListBox::outlineColourId, juce::Colours::transparentBlack);
    list.setColour (juce::ListBox::textColourId, text);
}

void Comp_Output::ResizedContent (juce::Rectangle<int> area)
{
    list.setBounds (area.withTrimmedLeft (4));
}

juce::ToolbarItemComponent* Comp_Output::CreateToolbarItem (int index)
{
    switch (index)
    {
        case 0:
        {
            auto* pin = NewButton (Pin, "Pin", Translate ("Wnd/Output/Pin"));
            pin->setClickingTogglesState (true);
            // A button made anew takes its state from the pinned field.
            pin->setToggleState (pinned, juce::dontSendNotification);
            return pin;
        }
        case 1: return NewSpacer();
        case 2: return NewButton (Copy, "Copy", Translate ("Wnd/Output/Copy"));
        case 3: return NewButton (Clear, "Clear", Translate ("Wnd/Output/Clear"));
        default: return nullptr;
    }
}

void Comp_Output::ToolbarButtonClicked (MyToolbarButton* button)
{
    switch (button->getItemId())
    {
        case Pin: pinned = button->getToggleState(); break;
        case Copy: juce::SystemClipboard::copyTextToClipboard (Log().GetLogText()); break;
        case Clear: Log().ClearLog(); break;
        default: break;
    }
}

void Comp_Output::mouseDown (const juce::MouseEvent& event)
{
    if (! event.mods.isRightButtonDown())
        return;
    juce::PopupMenu menu;
    menu.addItem (Translate ("Wnd/Output/Copy Line"),
                  [safe = juce::Component::SafePointer<Comp_Output> (this)]
                  {
                      // The menu is asynchronous: the pane may be gone by now, and the selected
                      // row is read only when the item is chosen. If the log has no such line, the
                      // clipboard stays as it was.
                      juce::String line;
                      if (safe != nullptr && Log().GetLogLine (safe->list.getSelectedRow(), line))
                          juce::SystemClipboard::copyTextToClipboard (line.trim());
                  });
    const auto place = juce::Rectangle<int>().withPosition (event.getScreenPosition());
    menu.showMenuAsync (juce::PopupMenu::Options().withTargetComponent (this).withTargetScreenArea (place));
}

int Comp_Output::getNumRows()
{
    return Log().GetLogLineCount();
}

void Comp_Output::paintRowBackground (juce::Graphics& g, int, int, int, bool selected)
{
    if (selected)
        g.fillAll (GetBackgroundColour().contrasting (0.1f));
}

void Comp_Output::paintCell (juce::Graphics& g, int row, int, int width, int height, bool)
{
    juce::String stored;
    Log().GetLogLine (row, stored);
    const Line line (stored);
    juce::AttributedString text;
    text.setWordWrap (juce::AttributedString::none);
    text.append (line.text, fontOf (line), line.error ? juce::Colour (Settings().uiToolbarColorBtnActive) : GetValueColour());
    text.draw (g, juce::Rectangle<int> (width, height).toFloat());
}
