#include "app/commands/Commands.h"
#include "app/commands/MotionCallbacks.h"
#include "app/core/Globals.h"
#include "interpreter/parser/Program.h"
#include "motion/engine/MotionEngine.h"
#include "ui/dialogs/FindDialog.h"
#include "ui/panels/ProgramListing.h"
#include "ui/widgets/DialogHost.h"
#include "view3d/Vertices.h"

namespace
{
constexpr CommandID optionalBlock = 318, firstAxisCopy = 341;

Interpreter::ProgramCls& program()
{
    return *Globals().program;
}
Comp_GCode& listing()
{
    return *Globals().listing;
}

// One unit of length along the tool path.
void moveSimulation (double units)
{
    if (const double length = Globals().vertices->GetPathLength(); length > 0)
        listing().MoveSimulation (units / length);
}
}

void CommandsCls::program_Redraw()
{
    RedrawProgram();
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
    if (Globals().uiUp)
        openDialog (new Comp_FindString, [this] (int result) { OnFindDialogClosed (result); });
}

void CommandsCls::OnFindDialogClosed (int result)
{
    if (result == DialogOK)
        listing().FindNext (true);
    RequestRefresh();
}

void CommandsCls::program_OptionalBlockEnabled()
{
    int& enabled = Settings().gcodeOptionalBlock;
    enabled = enabled == 0;
    program().loadOptions.runOptionalBlocks = program().runOptions.runOptionalBlocks = enabled != 0;
    GetCommand (optionalBlock)->checked = enabled != 0;
    RedrawProgram();
}

// ---- Bookmarks ----

// clang-format off
void CommandsCls::program_BookmarksSelectNext() { listing().SelectNextBookmark(); }
void CommandsCls::program_BookmarksSelectPrevious() { listing().SelectPreviousBookmark(); }
void CommandsCls::program_BookmarksSelectAll() { listing().SelectAllBookmarks(); }
void CommandsCls::program_BookmarksToggle() { listing().ToggleBookmark(); }
void CommandsCls::program_BookmarksClear() { listing().ClearBookmarks(); }
// clang-format on

// From the selected tool's line to the one before the next tool.
void CommandsCls::program_BookmarksToolBlock()
{
    auto& lines = listing();
    lines.ClearBookmarks();
    const int row = lines.GetSelectedRow(), next = lines.FindToolChangeAfter (row, false);
    lines.AddBookmarks (std::max (lines.FindPreviousToolChange (row) - 1, 0), next < 0 ? lines.GetRowCount() : next);
}

// From where the spindle was switched last to where it is switched next.
void CommandsCls::program_BookmarksSpindleBlock()
{
    auto& lines = listing();
    lines.ClearBookmarks();
    const int row = lines.GetSelectedRow(), next = lines.FindSpindleStop (row, false);
    lines.AddBookmarks (std::max (lines.FindPreviousSpindleStart (row) - 1, 0), next < 0 ? lines.GetRowCount() : next + 1);
}

// ---- Transformation ----

void CommandsCls::PushTransformUndo (const Interpreter::TransformCls* transform)
{
    Interpreter::TransformCls copy;
    if (transform != nullptr)
        copy = *transform;
    else
    {
        const std::lock_guard<Interpreter::StateLock> guard (program().state.lock);
        copy = program().state.transform;
    }
    if (transformUndo.empty() || ! transformUndo.back()->IsEqual (copy))
        transformUndo.push_back (std::make_unique<Interpreter::TransformCls> (copy));
}

bool CommandsCls::PopTransformUndo()
{
    if (transformUndo.empty())
        return false;
    {
        const std::lock_guard<Interpreter::StateLock> guard (program().state.lock);
        program().state.transform = *transformUndo.back();
    }
    transformUndo.pop_back();
    return true;
}

void CommandsCls::RedrawTransformed()
{
    if (Settings().uiAutoRedraw1 != 0)
        RedrawProgram();
}

void CommandsCls::program_Clear()
{
    if (IsControllerRunning())
        return;
    PushTransformUndo();
    {
        const std::lock_guard<Interpreter::StateLock> guard (program().state.lock);
        program().state.transform.SetIdentity();
    }
    RedrawTransformed();
}

void CommandsCls::program_Undo()
{
    if (! IsControllerRunning() && PopTransformUndo())
        RedrawTransformed();
}

// A second time ends it.
void CommandsCls::CopyAxes (int wanted)
{
    if (IsControllerRunning() || ! GetCommand (firstAxisCopy - 1 + wanted)->enabled)
        return;
    int kind;
    {
        const std::lock_guard<Interpreter::StateLock> guard (program().state.lock);
        kind = program().state.axisSwapKind = program().state.axisSwapKind == wanted ? 0 : wanted;
    }
    for (const int i : {1, 2, 3})
        GetCommand (firstAxisCopy - 1 + i)->checked = i == kind;
    RedrawTransformed();
}

// clang-format off
void CommandsCls::program_CopyXYZtoUVW() { CopyAxes (1); }
void CommandsCls::program_CopyUVWtoXYZ() { CopyAxes (2); }
void CommandsCls::program_SwapXYZUVW() { CopyAxes (3); }
// clang-format on

// ---- Clipboard ----

void CommandsCls::program_CopyToClipboard()
{
    constexpr int mostBytes = 48 << 20;
    juce::SystemClipboard::copyTextToClipboard (juce::String::fromUTF8 (program().lines.GetText (mostBytes).c_str()));
}

void CommandsCls::program_CopyLineToClipboard()
{
    if (const int row = listing().GetSelectedRowAt (0); row >= 0)
        juce::SystemClipboard::copyTextToClipboard (juce::String::fromUTF8 (program().lines.GetLine (row).c_str()));
}

void CommandsCls::program_PasteFromClipboard()
{
    if (IsControllerRunning())
        return;
    const auto text = juce::SystemClipboard::getTextFromClipboard();
    if (const auto path = text.trim(); juce::File::isAbsolutePath (path) && juce::File (path).existsAsFile())
        OpenForOperator (juce::File (path));
    else if (text.isNotEmpty())
        OpenCode (text);
}

// ---- Starts in the middle of the program ----

// Rows count from 0. A last row of 0 is the end of the program.
bool CommandsCls::StartRange (int first, int last)
{
    if (! IsControllerReady() || IsControllerRunning())
        return false;
    if (Globals().IsProgramLoaded())
        return Globals().motionEngine->StartProgram (_MotionEngine_CB, first, last, 1);
    RequestRefresh();
    return false;
}

bool CommandsCls::machine_StartFromSelectedLine()
{
    return StartRange (listing().GetSelectedRow(), 0);
}

bool CommandsCls::machine_StartFromBookmarkToBookmark()
{
    return listing().GetLastBookmark() > 0 && StartRange (listing().GetFirstBookmark(), listing().GetLastBookmark());
}

bool CommandsCls::machine_StartFromBeginningToBookmark()
{
    return listing().GetLastBookmark() > 0 && StartRange (0, listing().GetLastBookmark());
}

bool CommandsCls::machine_StartFromBookmarkToEnd()
{
    return listing().HasBookmarks() && StartRange (listing().GetFirstBookmark(), 0);
}

// ---- The MDI line ----

void CommandsCls::program_MDISelect()
{
    listing().GetMDI().grabKeyboardFocus();
}

void CommandsCls::program_MDIShowHistory()
{
    program_MDISelect();
    listing().GetMDI().ShowHistory();
}

void CommandsCls::program_MDIClearHistory()
{
    listing().GetMDI().ClearHistory();
}
