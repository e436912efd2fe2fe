/*
 * Moves the selection through the listing by line, page, comment, tool change, spindle word,
 * search text or bookmark. The searches share FindForward and FindBackward, which hand each row
 * without its outer blanks to a small test and return a row from 0, or -1. The FindNext functions
 * select what they find through SelectFound, while the others only report a row. Bookmarks are a
 * sparse set of rows whose ranges exclude their end.
 */
#include "app/core/Globals.h"
#include "core/NumberText.h"
#include "core/TextConvert.h"
#include "interpreter/run/Program.h"
#include "ui/panels/ProgramListing.h"

// Moves, searches and bookmarks of the listing

namespace
{
// Bytes of UTF-8 sequences lie outside A to Z and pass unchanged.
char lower (char c)
{
    return c >= 'A' && c <= 'Z' ? char (c - 'A' + 'a') : c;
}

// Letters beyond ASCII are the same only when their case is, too.
int findIgnoringCase (std::string_view line, std::string_view text)
{
    const auto found =
        std::search (line.begin(), line.end(), text.begin(), text.end(), [] (char a, char b) { return lower (a) == lower (b); });
    return found != line.end() ? int (found - line.begin()) : -1;
}

// The result points into the given line and must not outlive it. A line of blanks gives an empty
// view.
std::string_view withoutBlanks (std::string_view line)
{
    constexpr const char* blanks = " \t\r\n\v\f";
    const size_t first = line.find_first_not_of (blanks);
    return first == line.npos ? std::string_view() : line.substr (first, line.find_last_not_of (blanks) + 1 - first);
}

bool isSkipped (std::string_view line)
{
    return ! line.empty() && line.front() == '/';
}

bool hasComment (std::string_view line)
{
    return isSkipped (line) || line.find_first_of (";(") != line.npos;
}

// Whether a place in the line is before its comment. Of ";" and "(" the later one begins it, as wanted.
bool isCode (std::string_view line, int place)
{
    // A missing character gives -1, so the maximum is -1 only when both are absent. In "G1 X5 (a)
    // ; b" the bracket is at 6 and the semicolon at 10, so places 0 to 9 count as code.
    const int comment = isSkipped (line) ? 0 : std::max (int (line.find (';')), int (line.find ('(')));
    return place >= 0 && (comment < 0 || place < comment);
}

// Looks at the first T in the line only. A tool of 0 or less accepts it whatever follows;
// otherwise the rest of the line must convert to that number, as "12" does in "M6 T12".
bool isToolChange (std::string_view line, int tool)
{
    const int place = findIgnoringCase (line, "t");
    if (! isCode (line, place))
        return false;
    int number = 0;
    return tool <= 0 || (wstringToInt (utf8ToWide (std::string (line.substr (size_t (place) + 1))), &number) && number == tool);
}

// The first word that stands anywhere decides.
bool hasAnyOf (std::string_view line, std::initializer_list<const char*> words)
{
    // A word that is absent passes the decision on to the next one, so the order of the list
    // matters.
    for (const char* word : words)
        if (const int place = findIgnoringCase (line, word); place >= 0)
            return isCode (line, place);
    return false;
}
}

// ---- Moves ----

// Wanted: from the first line, "Next" goes to the third.
void Comp_GCode::SelectNextLine()
{
    // Without a selection the row is -1, which counts as 1 here as in the other moves.
    SelectRow (std::max (GetSelectedRow(), 1) + 1);
}

void Comp_GCode::SelectPreviousLine()
{
    SelectRow (std::max (GetSelectedRow(), 1) - 1);
}

void Comp_GCode::SelectNextPage()
{
    // The target isn't limited here and can lie beyond the last row.
    SelectRow (std::max (GetSelectedRow(), 1) + listBox.getNumRowsOnScreen());
}

void Comp_GCode::SelectPreviousPage()
{
    SelectRow (std::max (GetSelectedRow(), 1) - listBox.getNumRowsOnScreen());
}

void Comp_GCode::MoveSimulation (double delta)
{
    sim.SetValue (sim.GetValue() + delta);
}

// ---- Searches ----

template <typename Match>
int Comp_GCode::FindForward (int start, bool wrap, Match match) const
{
    // The start is tested too and must not be negative, so the callers limit it. With wrap, the
    // second loop covers only the rows before the start, so no row is tested twice.
    const auto& lines = Globals().program->lines;
    const int count = GetRowCount();
    const auto matches = [&] (int row) { return match (withoutBlanks (lines.GetLine (row))); };
    for (int row = start; row < count; ++row)
        if (matches (row))
            return row;
    for (int row = 0; wrap && row < std::min (start, count); ++row)
        if (matches (row))
            return row;
    return -1;
}

template <typename Match>
int Comp_GCode::FindBackward (int start, Match match) const
{
    const auto& lines = Globals().program->lines;
    // The start itself is tested, and a negative one means row 0. An empty listing skips the loop.
    for (int row = GetRowCount() > 0 ? std::max (start, 0) : -1; row >= 0; --row)
        if (match (withoutBlanks (lines.GetLine (row))))
            return row;
    return -1;
}

// Wanted: the first line is found, but not selected.
int Comp_GCode::SelectFound (int row)
{
    if (row > 0)
        SelectRow (row);
    return row;
}

int Comp_GCode::FindNextComment (bool wrap)
{
    // The search begins on the selected row, and the flag is kept from row to row. With comments
    // in rows 3 to 5, code in 6 and a comment in 7, starting at 3 finds 7 and not 4.
    bool leftBlock = false; // of comments, in which the search began
    return SelectFound (FindForward (std::max (GetSelectedRow(), 0), wrap,
                                     [&] (std::string_view line)
                                     {
                                         const bool comment = hasComment (line);
                                         leftBlock = leftBlock || ! comment;
                                         return leftBlock && comment;
                                     }));
}

// A row of -1 begins the search at row 0. The given row itself is not tested.
int Comp_GCode::FindToolChangeAfter (int row, bool wrap, int tool) const
{
    return FindForward (std::max (row + 1, 0), wrap, [tool] (std::string_view line) { return isToolChange (line, tool); });
}

int Comp_GCode::FindNextToolChange (bool wrap)
{
    return SelectFound (FindToolChangeAfter (GetSelectedRow(), wrap));
}

// Tests the given row as well and returns one more than the row found: a change in row 4 gives 5.
// The forward searches return the row itself.
int Comp_GCode::FindPreviousToolChange (int row) const
{
    const int found = FindBackward (row, [] (std::string_view line) { return isToolChange (line, -1); });
    return found < 0 ? -1 : found + 1;
}

int Comp_GCode::FindSpindleStop (int row, bool wrap) const
{
    // A spindle start with M3 ends this search just as M5 does, so FindNextSpindle halts at both.
    return FindForward (std::max (row + 1, 0), wrap,
                        [] (std::string_view line) {
                            return hasAnyOf (line, {"M03", "M3", "M05", "M5"});
                        });
}

int Comp_GCode::FindNextSpindle (bool wrap)
{
    return SelectFound (FindSpindleStop (GetSelectedRow(), wrap));
}

// Like FindPreviousToolChange, this includes the given row and returns one more than the row
// found.
int Comp_GCode::FindPreviousSpindleStart (int row) const
{
    const int found = FindBackward (row,
                                    [] (std::string_view line) {
                                        return hasAnyOf (line, {"M05", "M5", "M03", "M3", "M04", "M4"});
                                    });
    return found < 0 ? -1 : found + 1;
}

int Comp_GCode::FindNext (bool wrap)
{
    if (findText.isEmpty())
        return -1;
    const auto text = findText.toStdString();
    const int selected = GetSelectedRow();
    // Only the first occurrence in a line is looked at, and it must stand before the comment.
    // Without a selection the search starts at row 1, so row 0 is reached only by wrapping.
    return SelectFound (FindForward (selected < 0 ? 1 : selected + 1, wrap,
                                     [&text] (std::string_view line) { return isCode (line, findIgnoringCase (line, text)); }));
}

// ---- Bookmarks ----

void Comp_GCode::ToggleBookmark()
{
    const auto rows = listBox.getSelectedRows();
    for (int i = 0; i < rows.size(); ++i)
    {
        // Each selected row is switched on its own, so a mixed selection is inverted rather than
        // made uniform.
        const auto row = juce::Range<int>::withStartAndLength (rows[i], 1);
        if (bookmarks.contains (row.getStart()))
            bookmarks.removeRange (row);
        else
            bookmarks.addRange (row);
    }
    listBox.repaint();
}

// The end is excluded: 3 and 6 mark rows 3, 4 and 5.
void Comp_GCode::AddBookmarks (int first, int end)
{
    if (first < end)
        bookmarks.addRange ({first, end});
    listBox.repaint();
}

void Comp_GCode::ClearBookmarks()
{
    bookmarks.clear();
    listBox.repaint();
}

bool Comp_GCode::CheckBookmarks() const
{
    if (HasBookmarks())
        return true;
    const auto text = Translate ("There are no bookmarks.");
    Globals().PrintLine (text, true);
    // The pointer is loaded once, so the test and the use see the same one.
    if (auto* ui = Globals().userInterface.load())
    {
        const auto place = ui->GetForm()->getLocalPoint (this, getLocalBounds().getCentre());
        ui->ShowBubble (text, place.x, place.y, juce::BubbleComponent::above);
    }
    return false;
}

// A result of 0 can also mean row 0, so ask HasBookmarks first where the difference matters.
int Comp_GCode::GetFirstBookmark() const
{
    return HasBookmarks() ? bookmarks[0] : 0;
}

int Comp_GCode::GetLastBookmark() const
{
    // The set's size and index count single rows, not ranges.
    return HasBookmarks() ? bookmarks[bookmarks.size() - 1] : 0;
}

void Comp_GCode::SelectNextBookmark()
{
    const int selected = GetSelectedRow();
    for (int i = 0; i < bookmarks.getNumRanges(); ++i)
        if (const auto range = bookmarks.getRange (i); range.getEnd() > selected + 1)
            return SelectRow (std::max (range.getStart(), selected + 1));
}

void Comp_GCode::SelectPreviousBookmark()
{
    const int selected = GetSelectedRow();
    for (int i = bookmarks.getNumRanges(); --i >= 0;)
        if (const auto range = bookmarks.getRange (i); range.getStart() < selected)
            return SelectRow (std::min (range.getEnd(), selected) - 1);
}

void Comp_GCode::SelectAllBookmarks()
{
    listBox.setSelectedRows (bookmarks);
    if (HasBookmarks())
        CentreRow (GetFirstBookmark());
}
