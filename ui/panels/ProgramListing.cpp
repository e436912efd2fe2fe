/*
 * Lists the loaded program with line numbers and coloured code, and ties the selected row to a
 * point on the drawn tool path. Selecting a row leads through selectedRowsChanged, which copies
 * the selection for the GL thread, to the end of that line and moves the slider there. The slider
 * works the other way: ShowSimulation finds the point and its line, and selects the row without
 * moving the slider. Both ways end in SetSelectedPosition, which marks the point in the view and
 * publishes it as machine position in the shared window values.
 */
#include "ui/panels/ProgramListing.h"

#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "core/TextConvert.h"
#include "interpreter/run/Program.h"
#include "ui/commands/CommandMenu.h"
#include "ui/panels/GCodeColours.h"
#include "ui/widgets/Drawing.h"
#include "ui/widgets/LookAndFeel.h"
#include "view3d/Vertices.h"

namespace
{
constexpr int border = 4, gap = 2, sliderHeight = 15;
using namespace Command;

Interpreter::ProgramCls& program()
{
    return *Globals().program;
}

// The average of the ten digits. Drawing takes it as the width of every character, so the layout
// relies on a font of fixed pitch.
float digitWidth (const juce::Font& font)
{
    return font.getStringWidthFloat ("0123456789") / 10;
}

void addCommands (juce::PopupMenu& menu, std::initializer_list<CommandID> ids, const juce::String& group = {})
{
    if (menu.getNumItems() > 0)
        menu.addSeparator();
    for (const CommandID id : ids)
    {
        Globals().commands->RefreshCommand (id);
        addCommandItem (id, menu, group);
    }
}
}

Comp_GCode::Comp_GCode (Comp_OpenGL& shownIn, const GCode_Vertices& path)
    : juce::Component ("GCode"), view (shownIn), vertices (path)
{
    listBox.setMultipleSelectionEnabled (true);
    listBox.setOutlineThickness (1);
    // False leaves out clicks on nested components, so a right click on a row opens only the menu
    // of listBoxItemClicked, not that of mouseDown as well.
    listBox.addMouseListener (this, false);
    listBox.addKeyListener (this);
    UpdateColours();
    listBox.setModel (this);
    addAndMakeVisible (listBox);
    addAndMakeVisible (sim);
    addAndMakeVisible (mdi);
    view.SetListing (this);
}

Comp_GCode::~Comp_GCode()
{
    // The view outlives the listing and would keep a dangling pointer.
    view.SetListing (nullptr);
    listBox.setModel (nullptr);
}

void Comp_GCode::UpdateFonts()
{
    constexpr int leastHeight = 15;
    // A setting of 10 still gives rows of 15, with font heights of 9.35 for the numbers and 11.9
    // for the code.
    const int height = std::max (Settings().uiGCodeTextSize, leastHeight);
    numberFont = makeCodeFont (float (height - 4) * 0.85f);
    codeFont = makeCodeFont (float (height - 1) * 0.85f).withHorizontalScale (1.05f);
    numberDigitWidth = digitWidth (numberFont);
    codeDigitWidth = digitWidth (codeFont);
    if (listBox.getRowHeight() != height)
        listBox.setRowHeight (height);
    UpdateNumberColumn();
}

void Comp_GCode::UpdateNumberColumn()
{
    // Room for the longest number, its colon and one digit to spare: 1200 lines need 4 digits, so
    // the column is 6 digits wide.
    const int count = GetRowCount(), digits = count > 0 ? juce::String (count).length() : 0;
    numberColumnWidth = numberDigitWidth * float (2 + digits);
}

void Comp_GCode::UpdateColours()
{
    listBox.setColour (juce::ListBox::textColourId, juce::Colour (Settings().uiColorText));
    // The list stays transparent so that the box drawn by paint() shows behind it.
    listBox.setColour (juce::ListBox::backgroundColourId, juce::Colours::transparentBlack);
    listBox.setColour (juce::ListBox::outlineColourId, juce::Colours::transparentBlack);
    UpdateFonts();
    mdi.UpdateSettings();
    repaint();
}

// From the bottom the MDI panel, the slider and the lines.
void Comp_GCode::resized()
{
    auto area = getLocalBounds().reduced (border).withTrimmedBottom (gap);
    mdi.setBounds (area.removeFromBottom (mdi.GetPreferredHeight()).withTrimmedLeft (1));
    area.removeFromBottom (gap);
    sim.setBounds (area.removeFromBottom (sliderHeight).withTrimmedLeft (1));
    listBox.setBounds (area.withTrimmedBottom (gap));
}

// ---- The program ----

int Comp_GCode::GetRowCount() const
{
    // A hidden program counts as empty, which also makes every row number fail the range checks
    // below.
    return showProgram && program().IsLoaded() ? program().lines.GetLineCount() : 0;
}

void Comp_GCode::UpdateProgram (bool show)
{
    showProgram = show;
    const int count = GetRowCount();
    const auto name = program().GetName();
    // The same name and line count pass for the same program, even if the text of its lines has
    // changed. An empty or hidden listing never does, so hiding the program loses the bookmarks.
    const bool isDrawnAnew = count != 0 && count == shownLines && name == shownName;
    if (! isDrawnAnew)
        bookmarks.clear();
    shownLines = count;
    shownName = name;

    UpdateNumberColumn();
    // Read before the rows are deselected. Selecting the row again later, instead of keeping it,
    // makes selectedRowsChanged look up the line's end in the path as it is now.
    const int selected = GetSelectedRow();
    sim.Reset (count != 0);
    listBox.deselectAllRows();
    RefreshContent();
    SetSelectedPosition (POSITION::Invalid());
    if (isDrawnAnew && selected >= 0) // the operator may be about to start there
        SelectRow (selected);
    else
        listBox.scrollToEnsureRowIsOnscreen (0);
}

void Comp_GCode::RefreshContent()
{
    listBox.updateContent();
    listBox.repaint(); // the rows don't know that their text is another one
}

// ---- Drawing ----

void Comp_GCode::paint (juce::Graphics& g)
{
    const auto& s = Settings();
    drawRoundedBox (g, getLocalBounds(), juce::Colour (s.uiColorOutline), juce::Colour (s.uiGCodeColorBack),
                    juce::jlimit (0.0f, 6.0f, s.uiOutlineRadius), s.uiOutlineThick);
}

void Comp_GCode::paintListBoxItem (int row, juce::Graphics& g, int width, int height, bool selected)
{
    const auto& s = Settings();
    if (selected)
        g.fillAll (juce::Colour (s.uiGCodeColorBack).contrasting (0.15f));
    juce::Rectangle<float> area (0, 0, float (width), float (height));
    const auto number = area.removeFromLeft (numberColumnWidth);
    g.setColour ((bookmarks.contains (row) ? juce::Colours::red : juce::Colours::grey).withAlpha (0.2f));
    g.fillRect (number);
    // The list may ask for rows beyond the last one. They get the backgrounds only.
    if (row < 0 || row >= GetRowCount())
        return;

    g.setFont (numberFont);
    g.setColour (juce::Colour (s.uiGCodeColorLineNo));
    g.drawText (juce::String (row + 1) + ":", number, juce::Justification::centredRight, false);
    area.removeFromLeft (numberDigitWidth);

    g.setFont (codeFont);
    // Each run is placed by its character count, not by measuring: at 8 pixels a character, a run
    // of 3 moves the next one 24 to the right.
    for (const auto& run : colourGCode (CodeAt (row), area.getWidth() / codeDigitWidth))
    {
        g.setColour (juce::Colour (run.colour));
        g.drawText (juce::String (run.text.c_str()), area, juce::Justification::centredLeft, false);
        area.removeFromLeft (float (run.text.size()) * codeDigitWidth);
    }
}

std::wstring Comp_GCode::CodeAt (int row) const
{
    auto line = utf8ToWide (program().lines.GetLine (row));
    // Cuts the white space at the end; a line of nothing else becomes empty. Otherwise invisible
    // characters could make a line seem too long for its row and bring up a tooltip.
    line.erase (std::find_if (line.rbegin(), line.rend(), [] (wchar_t c) { return ! std::iswspace (wint_t (c)); }).base(),
                line.end());
    return line;
}

juce::String Comp_GCode::getTooltipForRow (int row)
{
    const auto line = row >= 0 && row < GetRowCount() ? CodeAt (row) : std::wstring();
    const float width = float (listBox.getVisibleRowWidth()) - numberColumnWidth - numberDigitWidth;
    // The width is what paintListBoxItem leaves for the code, after the number column and a gap of
    // one digit. The empty string means no tooltip.
    return float (line.size()) * codeDigitWidth > width ? juce::String (line.c_str()) : juce::String();
}

// ---- Selection ----

int Comp_GCode::GetSelectedRowAt (int n) const
{
    // Takes no lock itself. Another thread has to hold the selection lock from asking for the
    // count until its last read.
    return n >= 0 && n < GetSelectedRowCount() ? selectionCopy[size_t (n)] : -1;
}

void Comp_GCode::CentreRow (int row)
{
    // Showing the row half a page below and then the one half a page above leaves the wanted row
    // in the middle, from whichever side the list comes. With 21 rows on screen, half is 10, and
    // row 100 ends up between 90 and 110.
    const int half = std::max (0, listBox.getNumRowsOnScreen() - 1) / 2;
    listBox.scrollToEnsureRowIsOnscreen (row + half);
    listBox.scrollToEnsureRowIsOnscreen (std::max (0, row - half));
}

void Comp_GCode::SelectAlone (int row)
{
    // True keeps the list from scrolling by itself, since CentreRow does it.
    listBox.selectRow (row, true);
    CentreRow (row);
}

void Comp_GCode::SelectRow (int row)
{
    if (row < 0 || row >= GetRowCount())
        return;
    SelectAlone (row);
    // The list calls selectedRowsChanged only when its selection changes, so a position that
    // SelectRowNoSimUpdate had cleared would stay invalid.
    if (! selectedPosition.IsValid())
        ShowEndOfSelectedLine(); // it was selected already
}

void Comp_GCode::SelectRowASync (int row)
{
    const auto select = [row]
    {
        // The listing is looked up when the call runs, not when it is posted, as it may be gone by
        // then.
        if (Globals().listing != nullptr)
            Globals().listing->SelectRow (row);
    };
    if (juce::MessageManager::existsAndIsCurrentThread())
        select();
    else
        juce::MessageManager::callAsync (select);
}

void Comp_GCode::SelectRowNoSimUpdate (int row)
{
    // This works because the list calls selectedRowsChanged before selectRow returns, while the
    // flag is still false. The flag gets its former value back on leaving.
    const juce::ScopedValueSetter<bool> still (followSelection, false);
    if (row >= 0 && row < GetRowCount())
        SelectAlone (row);
    else
        listBox.deselectAllRows();
}

void Comp_GCode::selectedRowsChanged (int)
{
    const auto rows = listBox.getSelectedRows();
    {
        // Held only while copying, so the GL thread isn't kept waiting during the position update
        // below. The end of a range is exclusive: 2 to 5 and 8 to 9 give 2, 3, 4, 8.
        const juce::ScopedWriteLock guard (selectionLock);
        selectionCopy.clear();
        selectionCopy.reserve (size_t (rows.size()));
        for (int i = 0; i < rows.getNumRanges(); ++i)
            for (int row = rows.getRange (i).getStart(); row < rows.getRange (i).getEnd(); ++row)
                selectionCopy.push_back (row);
    }
    if (followSelection)
        ShowEndOfSelectedLine();
    else
        SetSelectedPosition (POSITION::Invalid()); // that of another line would send the machine there
    view.RequestRepaint();
}

void Comp_GCode::ShowEndOfSelectedLine()
{
    POSITION end;
    double length;
    vertices.GetLineEndPosition (GetSelectedRow(), &end, &length);
    SetSelectedPosition (end);
    // A negative length or an empty path leaves the slider where it is. A line ending at 30 of 120
    // puts it at 0.25.
    if (const double total = vertices.GetPathLength(); length >= 0 && total > 0)
        sim.SetValueNoUpdate (length / total);
}

void Comp_GCode::ShowSimulation (double fraction)
{
    POSITION point;
    int line;
    vertices.GetPositionAtFraction (&point, &line, fraction);
    if (line > 0)
        SelectRowNoSimUpdate (line);
    // Has to follow the selecting, which clears the position in selectedRowsChanged. The distance
    // to the line's end is also measured from the row selected by then.
    SetSelectedPosition (point);
    view.RequestRepaint();
}

void Comp_GCode::SetSelectedPosition (const POSITION& displayed)
{
    const bool known = displayed.IsValid();
    selectedPosition = known ? vertices.FromDisplay (displayed) : POSITION::Invalid();
    view.SetSelectionMarker (known, known ? displayed : POSITION::Zero());

    POSITION lineEnd;
    double length;
    vertices.GetLineEndPosition (GetSelectedRow(), &lineEnd, &length);
    // Zero when the point is the line's end itself. If the line ends at X 50 and the slider stands
    // at X 30, this is -20 in X.
    POSITION fromLineEnd = selectedPosition - vertices.FromDisplay (lineEnd);
    if (Settings().ui3DToolOff != 0 && ! fromLineEnd.IsZero())
        fromLineEnd.SetInvalid(); // the path is drawn without tool lengths, and these may change in the line

    auto& globals = Globals();
    bool changed;
    {
        // The three values are written under one lock, so a reader holding it never sees the line
        // of one selection with the position of another.
        const std::lock_guard<std::mutex> guard (globals.windowValuesLock);
        changed = fromLineEnd.IsValid() != globals.windowValues.fromLineEnd.IsValid();
        globals.windowValues.selectedLine = GetSelectedRow();
        globals.windowValues.selectedPosition = selectedPosition;
        globals.windowValues.fromLineEnd = fromLineEnd;
    }
    // Only a change between valid and invalid counts. Moving the slider along a line would
    // otherwise ask for a refresh at every step.
    if (changed)
        globals.commands->RequestRefresh(); // some go to this position
}

void Comp_GCode::CopySelectedPosition (POSITION& out, bool& valid) const
{
    // Without a valid position, out keeps what the caller had in it.
    valid = selectedPosition.IsValid();
    if (valid)
        out = selectedPosition;
}

// ---- Mouse and keys ----

void Comp_GCode::ShowMenu (juce::PopupMenu& menu, const juce::MouseEvent& event)
{
    const auto point = event.getMouseDownScreenPosition();
    // The empty target area opens the menu at the mouse. The listing may be deleted while the menu
    // is open, hence the safe pointer; id 0 means that nothing was chosen.
    menu.showMenuAsync (juce::PopupMenu::Options().withTargetComponent (this).withTargetScreenArea ({point.x, point.y, 0, 0}),
                        [listing = juce::Component::SafePointer<Comp_GCode> (this)] (int id)
                        {
                            if (id != 0 && listing != nullptr)
                                Globals().commands->ExecutePressed (id);
                        });
}

void Comp_GCode::mouseDown (const juce::MouseEvent& event)
{
    if (! event.mods.isRightButtonDown())
        return;
    juce::PopupMenu menu;
    addCommands (menu, {copyProgram, paste});
    addCommands (menu, {openProgram, closeProgram});
    ShowMenu (menu, event);
}

void Comp_GCode::listBoxItemClicked (int, const juce::MouseEvent& event)
{
    if (! selectedPosition.IsValid())
        ShowEndOfSelectedLine(); // a run had selected the line
    if (! event.mods.isRightButtonDown())
    {
        view.Repaint();
        return;
    }
    juce::PopupMenu menu;
    addCommands (menu, {startFromLine});
    addCommands (menu, {moveToLine, moveToLineXY, moveCameraToLineXY},
                 Globals().commands->GetCommand (moveMenu)->displayName + "/");
    addCommands (menu, {copyProgram, copyLine, paste});
    addCommands (menu, {openProgram, closeProgram});
    ShowMenu (menu, event);
}

void Comp_GCode::listBoxItemDoubleClicked (int, const juce::MouseEvent& event)
{
    if (event.mods.isRightButtonDown())
        return;
    // With Ctrl the point is dropped and its marker in the view goes out, although the clicks
    // before may have set one.
    if (event.mods.isCtrlDown())
        SetSelectedPosition (POSITION::Invalid());
    else
        Globals().commands->CenterViewOnPosition();
    view.Repaint();
}

// The list keeps the cursor keys. All others mean what they mean in the main window.
bool Comp_GCode::keyPressed (const juce::KeyPress& key, juce::Component*)
{
    // Equal only without modifiers, so Shift with a cursor key goes to the main window too.
    // Listeners are asked before the list itself: false lets it move the selection, while true
    // below keeps it from acting on keys such as page down.
    if (key == juce::KeyPress (juce::KeyPress::upKey) || key == juce::KeyPress (juce::KeyPress::downKey))
        return false;
    if (auto* ui = Globals().userInterface.load())
        ui->PressKey (key);
    return true;
}
