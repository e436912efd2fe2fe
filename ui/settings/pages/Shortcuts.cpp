/*
 * Shows the window's shortcuts as a table and lets the user change key, MDI text and pin in place.
 * The table owns one live component per editable cell and hands it on to other rows while it
 * scrolls, so a cell knows its row only from the last SetRow. Edits are written straight into the
 * window's list through At. Edited must follow such a write, because it brings the conflict marks
 * up to date and repaints the rows that show them.
 */
#include "ui/settings/pages/Shortcuts.h"

#include "app/commands/CommandIds.h"
#include "app/commands/KeyText.h"
#include "app/core/Language.h"
#include "ui/settings/SettingsWindow.h"
#include "ui/widgets/LookAndFeel.h"

namespace
{
// The codes of inputs are read in CommandsCls::IndexShortcuts and JogDeviceCls::AddBinding.
void addInputs (juce::PopupMenu& menu, const juce::String& name, const juce::String& suffix, int kind, int count)
{
    // Numbers start at 1, so the code is the kind plus the number shown: kind 0x200 and input 3
    // give 0x203. These codes serve as menu ids and are stored as pins unchanged.
    for (int input = 1; input <= count; ++input)
    {
        menu.addItem (kind + input, name + juce::String (input) + suffix);
        // Groups of eight: with 32 inputs the lines follow 8, 16 and 24, and none trails after the
        // last.
        if (input % 8 == 0 && input < count)
            menu.addSeparator();
    }
}

juce::PopupMenu subMenu (const juce::String& name, const juce::String& suffix, int kind, int count)
{
    juce::PopupMenu menu;
    addInputs (menu, name, suffix, kind, count);
    return menu;
}
}

// Takes the next key press when it was clicked. The Tab key passes it by, so that nobody binds a key on the way.
class Form_Settings_Shortcuts::KeyCell : public juce::Component
{
public:
    explicit KeyCell (Form_Settings_Shortcuts& owner) : owner (owner) {}

    void SetRow (int newRow, juce::Colour newColour)
    {
        // A cell that moves to another row lets go of the focus, or the next key press would be
        // bound to a command the user did not click.
        if (row != newRow && hasKeyboardFocus (true))
            giveAwayKeyboardFocus();
        row = newRow;
        textColour = newColour;
        repaint();
    }

    void mouseDown (const juce::MouseEvent& event) override
    {
        // The focus is wanted only from a click until it is lost, and wanting it has to come
        // before grabbing it, since JUCE gives no focus to a component that does not want it.
        owner.table.selectRow (row);
        setWantsKeyboardFocus (true);
        grabKeyboardFocus();
        if (event.getNumberOfClicks() < 2)
            return;
        // A double click empties the whole row, not just the key. Naming Code is enough for
        // Edited: marks of the MDI text or pin that were set are checked again anyway, and empty
        // values match nothing. updateContent then refreshes the neighbouring cells, which hold
        // copies of what they show.
        auto& shortcut = owner.At (row);
        shortcut.key = 0;
        shortcut.mdiText = {};
        shortcut.pin = 0;
        owner.Edited (row, Code);
        owner.table.updateContent();
    }

    bool keyPressed (const juce::KeyPress& key) override
    {
        // Any key that arrives replaces the old one, and returning true keeps it from also acting
        // as a command elsewhere.
        owner.At (row).key = keyOf (key);
        owner.Edited (row, Code);
        return true;
    }

    void focusGained (FocusChangeType) override { repaint(); }
    void focusLost (FocusChangeType) override
    {
        // From here on another click is needed before the cell takes keys again.
        setWantsKeyboardFocus (false);
        repaint();
    }

    void paint (juce::Graphics& g) override
    {
        g.setColour (textColour);
        g.setFont (makeFont (14));
        // The text comes from the list at each paint, so a changed key needs a repaint and no copy
        // here.
        g.drawFittedText (keyPressToText (owner.At (row).key), getLocalBounds().withTrimmedLeft (2),
                          juce::Justification::centredLeft, 1);
        if (! hasKeyboardFocus (false))
            return;
        g.setColour (juce::Colour (Settings().uiToolbarColorBtnActive));
        g.drawRect (getLocalBounds());
    }

private:
    Form_Settings_Shortcuts& owner;
    int row = -1;
    juce::Colour textColour;
};

// The table gives its cells to other rows while it scrolls: what was typed goes into its own row before.
class Form_Settings_Shortcuts::TextCell : public juce::TextEditor
{
public:
    explicit TextCell (Form_Settings_Shortcuts& owner) : owner (owner)
    {
        // Without colours of its own the editor lets the row behind it show, with its selection
        // and the red of a conflict.
        for (const int colour : {backgroundColourId, outlineColourId, focusedOutlineColourId, shadowColourId})
            setColour (colour, juce::Colours::transparentBlack);
        setFont (makeFont (14));
        setIndents (2, 0);
        setJustification (juce::Justification::centredLeft);
        // Escape and Return stay free for the components around the editor.
        setEscapeAndReturnKeysConsumed (false);
        // The filter is a member of the cell, so the editor is told not to delete it.
        setInputFilter (&noQuotes, false);
        onTextChange = [this] { Take(); };
    }

    void SetRow (int newRow, juce::Colour textColour)
    {
        // JUCE reports typing with a delay, so text may still be waiting when the cell moves on.
        // It has to be taken while row is still the old one.
        if (row != newRow)
            Take();
        row = newRow;
        setColour (textColourId, textColour);
        // Filling the cell is no edit, hence no notification. The colour set before applies to new
        // text, so text already there is recoloured separately.
        setText (owner.At (row).mdiText, false);
        applyColourToAllText (textColour);
    }

private:
    struct NoQuotes : InputFilter
    {
        juce::String filterNewText (juce::TextEditor&, const juce::String& typed) override
        {
            // Only the quotes are dropped; the rest of a pasted text stays.
            return typed.removeCharacters ("\"");
        }
    };

    void Take()
    {
        // A cell without a row has nowhere to write. The comparison makes a late report harmless:
        // after a move the text equals that of the new row, and nothing is marked as edited.
        if (row < 0 || owner.At (row).mdiText == getText())
            return;
        owner.At (row).mdiText = getText();
        owner.Edited (row, MDI);
    }

    Form_Settings_Shortcuts& owner;
    int row = -1;
    NoQuotes noQuotes;
};

class Form_Settings_Shortcuts::PinCell : public juce::ComboBox
{
public:
    explicit PinCell (Form_Settings_Shortcuts& owner) : owner (owner)
    {
        for (const int colour : {backgroundColourId, outlineColourId, buttonColourId, focusedOutlineColourId})
            setColour (colour, juce::Colours::transparentBlack);
        setWantsKeyboardFocus (false);
        // The constructor's parameter hides the member of the same name and is not captured, so
        // the member is reached through this.
        onChange = [this]
        {
            // The entry "---" has the id -1 and is stored as pin 0, which means none. The box is
            // then set to 0 as well, silently, so that it looks empty instead of showing the
            // dashes.
            this->owner.At (row).pin = uint32_t (std::max (0, getSelectedId()));
            if (getSelectedId() < 0)
                setSelectedId (0, juce::dontSendNotification);
            this->owner.Edited (row, Pin);
        };
    }

    void SetRow (int newRow, juce::Colour textColour)
    {
        const auto& shortcut = owner.At (newRow);
        const bool jogs = shortcut.id >= Command::firstJog && shortcut.id <= Command::lastJog; // they have inputs of their own
        // Jog rows and other rows offer different inputs. The menu is built for the first row and
        // again only when the cell passes from one sort to the other, which keeps scrolling cheap.
        if (row < 0 || jogs != forJogs)
            Fill (jogs);
        row = newRow;
        setColour (textColourId, textColour);
        setColour (arrowColourId, textColour.contrasting (0.25f));
        // JUCE looks for the id in submenus too, so 0x203 shows "ExtIn1 3". A pin of 0 leaves the
        // box empty.
        setSelectedId (int (shortcut.pin), juce::dontSendNotification);
    }

private:
    void Fill (bool jogs)
    {
        forJogs = jogs;
        // Clearing drops the selection. With a notification that would run onChange and wipe the
        // pin of the row the cell had before.
        clear (juce::dontSendNotification);
        // Submenus can be added only through the root menu. An item may not have the id 0, which a
        // ComboBox keeps for no selection, so the empty choice takes -1.
        auto& menu = *getRootMenu();
        menu.addItem (-1, "---");
        if (jogs)
        {
            addInputs (menu, "Jog ", {}, 0x1000, 8);
            menu.addSeparator();
            addInputs (menu, "Jog ", "+S", 0x2000, 8);
            menu.addSeparator();
            menu.addSubMenu ("Alt1", subMenu ("Jog ", "+A1", 0x4000, 8));
            menu.addSubMenu ("Alt2", subMenu ("Jog ", "+A2", 0x8000, 8));
            return;
        }
        addInputs (menu, "Input ", {}, 0x100, 8);
        menu.addSeparator();
        menu.addSubMenu ("ExtIn1", subMenu ("ExtIn1 ", {}, 0x200, 32));
        menu.addSubMenu ("ExtIn2", subMenu ("ExtIn2 ", {}, 0x400, 32));
    }

    Form_Settings_Shortcuts& owner;
    int row = -1;
    bool forJogs = false;
};

// ---- Page ----

Form_Settings_Shortcuts::Form_Settings_Shortcuts (Form_Settings& window, const char* path) : Form_SettingsBase (window, path)
{
    auto& header = table.getHeader();
    // The columns can be neither dragged, sorted nor resized: those flags are left out, and the
    // least and greatest widths equal the width.
    constexpr int flags = juce::TableHeaderComponent::visible | juce::TableHeaderComponent::appearsOnColumnMenu;
    for (const auto& [name, column, width] : {std::tuple ("Action", Action, 215), std::tuple ("Code", Code, 95),
                                              std::tuple ("MDI", MDI, 95), std::tuple ("Pin", Pin, 85)})
        header.addColumn (Translated (name), column, width, width, width, flags);
    table.setModel (this);
    table.setOutlineThickness (1);
    table.setHeaderHeight (18);
    // The height follows the larger bold font that paintCell uses for headings, so that they fit
    // as well as the commands.
    table.setRowHeight (int (makeFontBold (16).getHeight()) + 2);
    addAndMakeVisible (table);
}

void Form_Settings_Shortcuts::resized()
{
    PlaceTitle();
    // The table starts at 48 below the title and leaves 10 at the other sides: a page 200 high
    // gives it 142. A page lower than 58 gives it no height instead of a negative one.
    table.setBounds (10, 48, getWidth() - 20, std::max (0, getHeight() - 58));
}

ShortcutItemStruct& Form_Settings_Shortcuts::At (int row) const
{
    // The row is not checked, so callers must keep it below getNumRows. The reference points into
    // the window's own list and is good only until that list changes its size.
    return window.GetShortcuts()[size_t (row)];
}

// What was edited gets the mark of a conflict when another row has it already. Other marks only go, when their conflict is over.
void Form_Settings_Shortcuts::Edited (int row, Column column)
{
    auto& all = window.GetShortcuts();
    // Marked rows do not count as rivals, so one of several equal rows stays unmarked. Say A, B
    // and C share a key, with B and C marked. When A is cleared, B finds no unmarked rival and
    // loses its mark; C, checked after it, now finds B and keeps its own. The marks are changed in
    // place for that reason.
    const auto update = [&] (Column kind, bool ShortcutItemStruct::*conflict, const auto& same)
    {
        for (auto& item : all)
            if (item.*conflict || (kind == column && &item == &At (row)))
                item.*conflict = std::any_of (all.begin(), all.end(),
                                              [&] (const auto& other)
                                              { return &other != &item && ! (other.*conflict) && same (item, other); });
    };
    using Item = const ShortcutItemStruct&;
    // The test against 0 keeps rows without a key from conflicting with each other; pins and empty
    // MDI texts are treated alike.
    update (Code, &ShortcutItemStruct::keyConflict, [] (Item a, Item b) { return a.key != 0 && a.key == b.key; });
    update (Pin, &ShortcutItemStruct::pinConflict, [] (Item a, Item b) { return a.pin != 0 && a.pin == b.pin; });
    // Case does not matter here: "m3" conflicts with "M3".
    update (MDI, &ShortcutItemStruct::mdiConflict,
            [] (Item a, Item b) { return a.mdiText.isNotEmpty() && a.mdiText.equalsIgnoreCase (b.mdiText); });
    // Marks may have changed in rows other than the edited one, so the whole table is painted
    // again.
    table.repaint();
}

// ---- Table ----

int Form_Settings_Shortcuts::getNumRows()
{
    return int (window.GetShortcuts().size());
}

void Form_Settings_Shortcuts::paintRowBackground (juce::Graphics& g, int row, int, int, bool selected)
{
    // JUCE may ask for rows past the end of the list, where At must not be called.
    if (row >= getNumRows())
        return;
    const auto& item = At (row);
    const auto text = findColour (juce::ListBox::textColourId), back = findColour (juce::ListBox::backgroundColourId);
    if (selected)
        g.fillAll (text.withAlpha (0.7f));
    else if (row % 2 != 0)
        g.fillAll (back.contrasting (0.05f));
    // The red is laid over the other fills and is mostly transparent, so a selected row in
    // conflict can still be told from the rest.
    if (item.keyConflict || item.mdiConflict || item.pinConflict)
        g.fillAll (juce::Colours::red.withAlpha (0.3f));
}

void Form_Settings_Shortcuts::paintCell (juce::Graphics& g, int row, int column, int width, int height, bool selected)
{
    // The other columns are filled by components and have nothing to paint here.
    if (row >= getNumRows() || column != Action)
        return;
    const auto& item = At (row);
    g.setColour (findColour (selected ? juce::ListBox::backgroundColourId : juce::ListBox::textColourId));
    g.setFont (item.level > 1 ? makeFontBold (16) : makeFont (14));
    // Each level of depth moves the name 12 to the right: a depth of 2 starts at 26.
    const int x = item.depth * 12 + 2;
    g.drawText (item.name, x, 0, width - x - 2, height, juce::Justification::centredLeft);
}

juce::Component* Form_Settings_Shortcuts::refreshComponentForCell (int row, int column, bool selected, juce::Component* existing)
{
    // The table hands over the old component for good. It is deleted on every way out unless it is
    // returned again, which is why reuse has to release it first.
    std::unique_ptr<juce::Component> old (existing);
    // Rows with a level above 0 are headings and get no cells to edit.
    if (column == Action || row >= getNumRows() || At (row).level > 0)
        return nullptr;
    const auto textColour = findColour (selected ? juce::ListBox::backgroundColourId : juce::ListBox::textColourId);
    // The null pointer passed in only carries the type. An old component of that type is used
    // again, which spares building one per row while scrolling; otherwise, also when there was
    // none, a new one is made.
    const auto cell = [&] (auto* kind)
    {
        using Cell = std::remove_pointer_t<decltype (kind)>;
        auto* reused = dynamic_cast<Cell*> (old.get());
        if (reused != nullptr)
            old.release();
        return reused != nullptr ? reused : new Cell (*this);
    };
    if (column == Code)
    {
        auto* key = cell (static_cast<KeyCell*> (nullptr));
        key->SetRow (row, textColour);
        return key;
    }
    if (column == MDI)
    {
        auto* text = cell (static_cast<TextCell*> (nullptr));
        text->SetRow (row, textColour);
        return text;
    }
    // Pin is the only column left at this point.
    auto* pin = cell (static_cast<PinCell*> (nullptr));
    pin->SetRow (row, textColour);
    return pin;
}
