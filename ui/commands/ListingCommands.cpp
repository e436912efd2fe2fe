/*
 * Passes commands on to the program listing: selecting lines, stepping the simulation, searching,
 * setting bookmarks and using the MDI line. Most are a single call on the panel. The two block
 * commands work out a range of rows around the selected one and replace the bookmarks with it.
 */
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "core/TextConvert.h"
#include "interpreter/run/Program.h"
#include "ui/dialogs/FindDialog.h"
#include "ui/panels/ProgramListing.h"
#include "ui/widgets/DialogHost.h"
#include "view3d/Vertices.h"

namespace
{
// Makes no check, so the listing has to exist before one of these commands runs.
Comp_GCode& listing()
{
    return *Globals().listing;
}

// One unit of length along the tool path.
void moveSimulation (double units)
{
    // MoveSimulation takes a share of the whole path: with a length of 200, one unit is 0.005. An
    // empty path has no share to give and is left alone.
    if (const double length = Globals().vertices->GetPathLength(); length > 0)
        listing().MoveSimulation (units / length);
}
}

// ---- Lines ----

// clang-format off
void CommandsCls::program_LinesNext() { listing().SelectNextLine(); }
void CommandsCls::program_LinesNextPage() { listing().SelectNextPage(); }
void CommandsCls::program_LinesPrevious() { listing().SelectPreviousLine(); }
void CommandsCls::program_LinesPreviousPage() { listing().SelectPreviousPage(); }
void CommandsCls::program_LinesForward() { moveSimulation (1); }
void CommandsCls::program_LinesReverse() { moveSimulation (-1); }
void CommandsCls::program_FindNext() { listing().FindNext (true); }
void CommandsCls::program_FindComment() { listing().FindNextComment (true); }
void CommandsCls::program_FindToolchange() { listing().FindNextToolChange (true); }
void CommandsCls::program_FindSpindle() { listing().FindNextSpindle (true); }
// clang-format on

void CommandsCls::program_Find()
{
    if (Globals().uiUp && makeWay())
        openDialog (new Comp_FindString, [this] (int result) { OnFindDialogClosed (result); });
}

void CommandsCls::OnFindDialogClosed (int result)
{
    // Cancel starts no search, but the refresh follows either way.
    if (result == DialogOK)
        listing().FindNext (true);
    RequestRefresh();
}

// ---- Bookmarks ----

void CommandsCls::program_BookmarksSelectNext()
{
    // If CheckBookmarks refuses, the selection stays where it is.
    if (listing().CheckBookmarks())
        listing().SelectNextBookmark();
}

void CommandsCls::program_BookmarksSelectPrevious()
{
    if (listing().CheckBookmarks())
        listing().SelectPreviousBookmark();
}

void CommandsCls::program_BookmarksSelectAll()
{
    if (listing().CheckBookmarks())
        listing().SelectAllBookmarks();
}

// clang-format off
void CommandsCls::program_BookmarksToggle() { listing().ToggleBookmark(); }
void CommandsCls::program_BookmarksClear() { listing().ClearBookmarks(); }
// clang-format on

// From the selected tool's line to the one before the next tool.
void CommandsCls::program_BookmarksToolBlock()
{
    auto& lines = listing();
    // Old bookmarks go first, or they would stay marked beside the new block.
    lines.ClearBookmarks();
    const int row = lines.GetSelectedRow(), next = lines.FindToolChangeAfter (row, false);
    // A tool change found at 12 begins the block at 11, and max keeps a search without a result
    // from going below row 0. A negative next means that no other tool follows, so the block
    // reaches to the row count.
    lines.AddBookmarks (std::max (lines.FindPreviousToolChange (row) - 1, 0), next < 0 ? lines.GetRowCount() : next);
}

// From where the spindle was switched last to where it is switched next.
void CommandsCls::program_BookmarksSpindleBlock()
{
    auto& lines = listing();
    lines.ClearBookmarks();
    const int row = lines.GetSelectedRow(), next = lines.FindSpindleStop (row, false);
    // The end lies one further than in the tool block, so that the line that switches the spindle
    // belongs to it: found at 40, the end is 41.
    lines.AddBookmarks (std::max (lines.FindPreviousSpindleStart (row) - 1, 0), next < 0 ? lines.GetRowCount() : next + 1);
}

void CommandsCls::program_CopyLineToClipboard()
{
    // With no row selected the clipboard keeps what it has.
    if (const int row = listing().GetSelectedRowAt (0); row >= 0)
        juce::SystemClipboard::copyTextToClipboard (juceStringFromStdString ((*Globals().program).lines.GetLine (row)));
}

// ---- The MDI line ----

void CommandsCls::program_MDISelect()
{
    listing().GetMDI().grabKeyboardFocus();
}

void CommandsCls::program_MDIShowHistory()
{
    // The line gets the keyboard before its history opens.
    program_MDISelect();
    listing().GetMDI().ShowHistory();
}

void CommandsCls::program_MDIClearHistory()
{
    listing().GetMDI().ClearHistory();
}
