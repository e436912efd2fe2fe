/*
 * Keeps the texts entered in the MDI line, newest first unless the user reorders them, and shows
 * them in a call-out to pick, move or delete. The call-out works on the line's own list by
 * reference, so its changes are the line's changes at once. A chosen entry goes back through the
 * listener and is put into the editor, not run. Entries are saved as numbered strings, and those
 * of commands are checked against the command table when loaded.
 */
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "ui/panels/MDILine.h"
#include "ui/widgets/LookAndFeel.h"

namespace
{
constexpr int rowHeight = 22;
constexpr size_t mostEntries = 50;
}

// ---- The call-out ----

bool Comp_MDIHistory::MyListbox::keyPressed (const juce::KeyPress& key)
{
    using Key = juce::KeyPress;
    // The list box would use up these keys itself. Refused here, they travel up to its parent,
    // which listens to its own keys.
    for (const int own : {Key::returnKey, Key::deleteKey, Key::pageUpKey, Key::pageDownKey})
        if (key.getKeyCode() == own)
            return false; // for the call-out
    return juce::ListBox::keyPressed (key);
}

// Both references are kept, so the call-out must be gone before the history or its owner is.
Comp_MDIHistory::Comp_MDIHistory (MDIHistory& items, Listener& owner)
    : juce::Component ("MDI History"), history (items), listener (owner)
{
    list.setName ("History");
    list.setRowHeight (rowHeight);
    list.setOutlineThickness (0);
    list.setModel (this);
    addAndMakeVisible (list);
    list.updateContent();
    // The newest entry is selected at once, so Return alone repeats it.
    list.selectRow (0);
    addKeyListener (this);
}

void Comp_MDIHistory::paintListBoxItem (int row, juce::Graphics& g, int width, int height, bool selected)
{
    const auto colour = list.findColour (juce::ListBox::textColourId);
    g.setColour (colour);
    if (selected)
    {
        g.fillRect (2, 2, width - 4, height - 4);
        // Text and background swap colours on the selected row. A translucent background colour
        // would leave the text unreadable, hence the full alpha.
        g.setColour (juce::Colour (Settings().uiColorBack).withAlpha (1.0f));
    }
    // A list box can also ask for rows below its last entry.
    if (row < 0 || row >= getNumRows())
        return;
    g.setFont (makeDisplayFont (23));
    // An entry of several lines is shown in one row, its lines parted by bars.
    g.drawFittedText (history[size_t (row)].text.replace ("\n", " | "), 6, 0, std::max (0, width - 8), height,
                      juce::Justification::centredLeft, 1);
}

// The caller checks the row, this only its target. The selection moves along, so pressing the key
// again carries the same entry further.
void Comp_MDIHistory::Move (int row, int to)
{
    if (to < 0 || to >= getNumRows())
        return;
    std::swap (history[size_t (row)], history[size_t (to)]);
    list.selectRow (to);
    list.repaint();
}

bool Comp_MDIHistory::keyPressed (const juce::KeyPress& key, juce::Component*)
{
    using Key = juce::KeyPress;
    const int code = key.getKeyCode(), row = list.getSelectedRow();
    const bool valid = row >= 0 && row < getNumRows();
    if (code == Key::returnKey)
    {
        // The key counts as handled even without a valid row, as with the others below.
        if (valid)
        {
            const auto item = history[size_t (row)]; // the listener closes the call-out
            listener.HistoryItemChosen (item.text, item.command);
        }
        return true;
    }
    if (code == Key::deleteKey)
    {
        if (valid)
        {
            history.erase (history.begin() + row);
            list.updateContent();
            // The next entry moves up into the same row. Deleting row 2 of 3 selects row 1, and
            // deleting the last remaining entry passes -1.
            list.selectRow (std::min (row, getNumRows() - 1));
            list.repaint();
        }
        return true;
    }
    if (code != Key::pageDownKey && code != Key::pageUpKey)
        return false;
    if (valid)
        Move (row, code == Key::pageDownKey ? row + 1 : row - 1);
    return true;
}

// ---- The history of the line ----

void Comp_MDI::ShowHistory()
{
    if (historyBox != nullptr)
        return;
    auto content = std::make_unique<Comp_MDIHistory> (history, static_cast<Comp_MDIHistory::Listener&> (*this));
    const int count = int (history.size());
    // One to three entries get four rows, 88 pixels; from 19 entries on the height stays at 20
    // rows, 440 pixels, and the list scrolls.
    content->setSize (std::max (250, getWidth() - 20), count <= 2 ? 4 * rowHeight : std::min (count + 1, 20) * rowHeight);
    // The pointer must be taken before the move, which leaves content empty.
    historyBox = content.get();
    juce::CallOutBox::launchAsynchronously (std::move (content), getScreenBounds(), nullptr);
    if (historyBox != nullptr)
        historyBox->getChildComponent (0)->grabKeyboardFocus();
}

void Comp_MDI::CloseHistory()
{
    if (historyBox == nullptr)
        return;
    if (auto* box = historyBox->findParentComponentOfClass<juce::CallOutBox>())
        box->dismiss();
    historyBox = nullptr;
}

void Comp_MDI::HistoryItemChosen (const juce::String& text, CommandID command)
{
    if (text.isNotEmpty())
    {
        setText (text);
        moveCaretToEnd();
    }
    // Keeps the command's number beside the text, since a text with "//" is run by ReturnPressed
    // only while this still matches it. Another key in the editor clears it.
    chosen = {text, command};
    CloseHistory();
    grabKeyboardFocus();
}

void Comp_MDI::AddToHistory (const juce::String& text, CommandID command)
{
    // Only the newest entries, as many as the setting says, are compared. With a setting of 10, an
    // equal text at index 12 doesn't count and the new one is added. An entry found among them
    // keeps its place.
    const auto compared = std::min (size_t (Settings().uiGCodeMDIHistoryCnt), history.size());
    for (size_t i = 0; i < compared; ++i)
        if (history[i].text == text)
        {
            history[i].command = command; // a tool's row changes with the table
            return;
        }
    history.insert (history.begin(), {text, command});
    // The oldest entries are at the end and are dropped first.
    if (history.size() > mostEntries)
        history.resize (mostEntries);
}

void Comp_MDI::RemoveHistoryItem (int index)
{
    if (juce::isPositiveAndBelow (index, int (history.size())))
        history.erase (history.begin() + index);
}

void Comp_MDI::ClearHistory()
{
    // An open call-out would still show rows of the emptied list, so it goes first.
    CloseHistory();
    history.clear();
}

void Comp_MDI::SaveHistory() const
{
    auto& store = Globals().settingsStore;
    // Higher numbered strings from a longer history may remain in the store; the count keeps them
    // from being read.
    store.setValue ("mdiHistoryCount", int (history.size()));
    for (size_t i = 0; i < history.size(); ++i)
    {
        const auto& item = history[i];
        // Only a command with the "//" form needs its number to be found again, as in
        // "//Name|120". Other texts are looked up or evaluated anew when run.
        const bool isCommand = item.command != 0 && item.text.startsWith ("//");
        store.setValue ("mdiHistory" + juce::String (i), isCommand ? item.text + "|" + juce::String (item.command) : item.text);
    }
}

// A command's entry stays only while the command has the same name and number.
void Comp_MDI::LoadHistory()
{
    ClearHistory();
    const auto& store = Globals().settingsStore;
    const int count = juce::jlimit (0, int (mostEntries), store.getIntValue ("mdiHistoryCount"));
    for (int i = 0; i < count; ++i)
    {
        MDIHistoryItem item{store.getValue ("mdiHistory" + juce::String (i)), 0};
        if (item.text.startsWith ("//"))
        {
            const auto parts = juce::StringArray::fromTokens (item.text, "|", "\"");
            // "//Name|120" gives the text "//Name" and the number 120. Without a bar the second
            // part is empty and the number 0, so the entry is skipped.
            item = {parts[0], parts[1].getIntValue()};
            const auto* command =
                parts.size() == 2 && item.command != 0 ? Globals().commands->GetCommand (item.command) : nullptr;
            if (command == nullptr || command->displayName != item.text.trimCharactersAtStart ("/"))
                continue;
        }
        // A missing string reads as empty and is left out, as is a text equal to the one before
        // it. Appending keeps the saved order.
        if (item.text.isNotEmpty() && (history.empty() || history.back().text != item.text))
            history.push_back (item);
    }
}
