/*
 * Asks for a search text, starting with the one the listing holds, and hands it to the listing on
 * OK. Without a listing the field stays empty and OK changes nothing.
 */
#include "ui/dialogs/FindDialog.h"

#include "app/core/Globals.h"
#include "ui/panels/ProgramListing.h"

Comp_FindString::Comp_FindString() : Comp_WithButtons (false, false)
{
    constexpr int mostCharacters = 80;
    setName ("Find");
    setWantsKeyboardFocus (false); // the text has it when the window opens
    title = Translate ("DlgFind/Find");
    text.SetCaption ({});
    text.setInputRestrictions (mostCharacters);
    text.setSelectAllWhenFocused (true);
    if (const auto& listing = Globals().listing)
        text.SetText (listing->GetFindText());
    addAndMakeVisible (text);
    setSize (400, 132);
}

void Comp_FindString::OnOK()
{
    if (auto& listing = Globals().listing)
        listing->SetFindText (text.getText());
}

void Comp_FindString::ResizedContent (juce::Rectangle<int> area)
{
    // Only the position follows the area; the width is fixed and the height is the field's own.
    text.setBounds (area.getX() + 10, area.getY() + 17, 368, text.height);
}
