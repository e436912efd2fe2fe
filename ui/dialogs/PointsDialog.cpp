/*
 * Fits a transformation to pairs of points: where the program has them and where they were found
 * on the machine. Both come from the place boxes, typed cells, a file or the clipboard, and all
 * end up in `pairs`, from which the table is refreshed. ShowFit turns the pairs into one affine
 * step after the earlier transformation and hands the result to the preview; OK or Cancel then
 * keeps it or takes it back. Pairs are held in display units, so millimetres from the machine are
 * converted on the way in and the pairs back again before the fit.
 */
#include "ui/dialogs/PointsDialog.h"

#include "app/commands/Commands.h"
#include "app/commands/FileTypes.h"
#include "app/commands/Places.h"
#include "app/core/Globals.h"
#include "core/ReplaceFile.h"
#include "interpreter/run/Program.h"
#include "interpreter/state/TransformStep.h"
#include "motion/engine/MachineState.h"
#include "ui/dialogs/PointTable.h"
#include "ui/widgets/TypedNumber.h"

using Interpreter::TransformCls;

namespace
{
enum PlaceId
{
    Unchanged = 1,
    Zero = 10,
    SelectedLine = 20,
    MachinePosition = 30,
    Camera = 40,
    Rule = 1000, // wanted: it can be chosen, and does what the entry below it does
    MeasuredPoints = 1010
};

juce::File lastFile;

// Maps a table column to its number in the pair. Columns run from 1 to 4 in the order of the
// headers XYXY, so column 3 is DstX; any other column would read outside the array.
double& cell (PointPairStruct& pair, int column)
{
    double* const cells[] = {&pair.SrcX, &pair.SrcY, &pair.DstX, &pair.DstY};
    return *cells[column - 1];
}

// Writes X and Y into two neighbouring columns: 1 and 2 for the source, 3 and 4 for the
// destination. Z is dropped.
void put (PointPairStruct& pair, const Comp_Points::Side& side, const POSITION& place)
{
    cell (pair, side.firstColumn) = place.X;
    cell (pair, side.firstColumn + 1) = place.Y;
}
}

// A cell of the table.
class Comp_Points::EditableTextCustomComponent : public juce::Label
{
public:
    explicit EditableTextCustomComponent (Comp_Points& dialog) : owner (dialog)
    {
        // Editing starts with a double click, so that a single click is left for selecting the
        // row.
        setEditable (false, true, false);
        setJustificationType (juce::Justification::centred);
    }

    // The table reuses cell components for other rows, so position, text and colour are all set
    // anew here. Setting the text sends no notification, since it is no edit by the operator.
    void Show (int newRow, int newColumn, bool selected)
    {
        row = newRow;
        column = newColumn;
        setText (juce::String (cell (owner.pairs[size_t (row)], column), Settings().uiPositionNoOfDecimals),
                 juce::dontSendNotification);
        setColour (textColourId, getPointTextColour (owner.table, selected));
    }

    void mouseDown (const juce::MouseEvent& event) override
    {
        // The label covers the row and receives the click in its place, so the row has to be
        // selected from here.
        owner.table.selectRowsBasedOnModifierKeys (row, event.mods, false);
        juce::Label::mouseDown (event);
    }
    void textWasEdited() override { owner.SetCell (row, column, getText()); }

private:
    Comp_Points& owner;
    int row = 0, column = 1;
};

Comp_Points::Comp_Points() : Comp_Transforming ("Points", false)
{
    for (const auto& [side, heading] : {std::pair (&source, "Source"), {&destination, "Destination"}})
    {
        side->heading.setText (Text (heading), juce::dontSendNotification);
        side->heading.setColour (juce::Label::textColourId, juce::Colour (Settings().uiColorText).withAlpha (0.9f));
        addAndMakeVisible (side->heading);
        auto& place = side->place;
        place.addItem ("---", Unchanged);
        place.addItem (Text ("Zero"), Zero);
        place.addItem (Text ("G-Code Line"), SelectedLine);
        place.addItem (Text ("Position"), MachinePosition);
        place.addItem (Text ("Camera"), Camera);
        place.addItem ("---", Rule);
        place.addItem (Text ("From Points"), MeasuredPoints);
        place.SetSelectedId (Unchanged);
        place.SetListener (this);
        addAndMakeVisible (place);
        AddButton (side->fillButton, {});
        side->fillButton.setButtonText ("V");
    }
    AddButton (addButton, "Add");
    AddButton (updateButton, "Update");
    AddButton (deleteButton, "Delete");
    AddButton (redrawButton, "Redraw");
    AddButton (loadButton, "Load ...");
    AddButton (saveButton, "Save ...");
    GreyWhileRunning (redrawButton);
    setUpPointTable (table, "XYXY");
    table.setModel (this);
    addAndMakeVisible (table);
    setSize (437, 405);
}

// ---- Pairs ----

PointPairStruct* Comp_Points::GetSelected()
{
    const int row = table.getSelectedRow();
    return row >= 0 && row < getNumRows() ? &pairs[size_t (row)] : nullptr;
}

// A place of the machine in the coordinates of that side, as the display shows them.
POSITION Comp_Points::ToSide (const Side& side, const POSITION& onMachine) const
{
    // The source side holds program coordinates, hence the conversion to work coordinates; the
    // destination stays in machine coordinates.
    return (&side == &source ? Globals().program->state.ToWork (onMachine) : onMachine).MmToInch (showsInches());
}

// Takes the place chosen for that side into the pair. With "---" chosen, or a place that can't be
// determined, `place` stays invalid and the numbers in the pair are left alone.
void Comp_Points::Fill (PointPairStruct& pair, const Side& side) const
{
    POSITION place = POSITION::Invalid();
    switch (side.place.GetSelectedId())
    {
        case Zero: place = POSITION::Zero(); break;
        case SelectedLine: place = ToSide (side, selectedLinePosition()); break;
        case MachinePosition: place = ToSide (side, Globals().machineState->GetMotorPosition()); break;
        case Camera: place = ToSide (side, cameraPosition()); break;
        default: break;
    }
    if (place.IsValid())
        put (pair, side, place);
}

// From the selected row on, a point a row.
void Comp_Points::TakePointList (const Side& side)
{
    // Without a selection the row is -1 and filling starts at the first row. With row 2 selected
    // in a table of 4 rows, 5 points go to rows 2 to 6 and the table grows to 7; the other side of
    // the new rows is zero.
    const int selected = table.getSelectedRow();
    size_t row = size_t (juce::jmax (0, selected));
    for (const auto& point : measuredPoints())
    {
        pairs.resize (juce::jmax (pairs.size(), row + 1));
        put (pairs[row++], side, ToSide (side, point));
    }
    Refresh (selected);
}

void Comp_Points::IntValueChanged (MyBaseComp* field, int id)
{
    // The ordinary places are only remembered by the box until a button fills a pair. The rule and
    // the entry below it act at once, then the box returns to "---" so that they can be chosen
    // again.
    if (id < Rule)
        return;
    const auto& side = field == &source.place ? source : destination;
    static_cast<MyComboBox*> (field)->SetSelectedId (Unchanged);
    TakePointList (side);
}

void Comp_Points::Refresh (int selectedRow)
{
    table.updateContent();
    table.selectRow (selectedRow);
    table.repaint();
}

void Comp_Points::SetCell (int row, int column, const juce::String& text)
{
    const double value = typedNumber (text);
    if (std::isfinite (value) && row < getNumRows()) // deleted while it was edited
        cell (pairs[size_t (row)], column) = value;
    // Also after input that is no number: the refresh puts the value still stored back into the
    // cell.
    Refresh (table.getSelectedRow());
}

void Comp_Points::Add()
{
    PointPairStruct pair;
    Fill (pair, source);
    Fill (pair, destination);
    pairs.push_back (pair);
    Refresh (getNumRows() - 1);
}

void Comp_Points::Delete()
{
    const int row = table.getSelectedRow();
    pairs.erase (pairs.begin() + row);
    // The row that moved up is selected, or the new last one: after deleting row 3 of rows 0 to 3
    // that is row 2. With nothing left it is -1, which selects no row.
    Refresh (juce::jmin (row, getNumRows() - 1));
}

// ---- Buttons ----

void Comp_Points::OnButton (juce::Button* button)
{
    // The buttons tested before the null check work without a selected row. Those after it rely on
    // the check, Delete as well, which erases at the selected row without testing it again.
    auto* selected = GetSelected();
    if (button == &addButton)
        Add();
    else if (button == &redrawButton)
    {
        ShowFit();
        Globals().commands->RedrawTransformed();
    }
    else if (button == &loadButton)
    {
        if (const auto points = loadPoints (lastFile, &POSITION::IsValidXYUV))
            SetPairs (*points);
    }
    else if (button == &saveButton)
        Save();
    else if (selected == nullptr)
        return;
    else if (button == &deleteButton)
        Delete();
    else
    {
        // Each "V" button fills its own side; Update is neither of them, so it passes both
        // conditions and fills both sides.
        if (button != &destination.fillButton)
            Fill (*selected, source);
        if (button != &source.fillButton)
            Fill (*selected, destination);
        Refresh (table.getSelectedRow());
    }
}

// Without a fit the dialog stays, since the places that the operator has jogged to would go with it.
bool Comp_Points::CanFinish()
{
    // A failed fit has already put the earlier transformation back into the preview, and the
    // redraw makes the drawing follow.
    const bool fits = ShowFit();
    if (! fits)
        Globals().commands->RedrawTransformed();
    return fits;
}

// The transformation of before is followed by a step that carries where its points came to onto where they were found.
bool Comp_Points::ShowFit()
{
    // Each call starts from the transformation of before, not from the last fit, so repeated
    // redraws don't pile up.
    auto fitted = preview.Before();
    const auto& state = Globals().program->state;
    const POSITION tool = Interpreter::toolOnMachine (state); // no part of what is moved
    std::vector<VECTOR> from, to;
    for (const auto& pair : pairs)
    {
        const POSITION program = POSITION (pair.SrcX, pair.SrcY, 0).InchToMm (showsInches());
        // Where the earlier transformation puts the program point, with the tool taken off first.
        // If that brought a point to X15 and it was found at X17, the step only has to add the
        // missing 2.
        from.push_back (fitted.Apply (state.WorkToMachine (program, false, false, false, 0.0) - tool).GetXYZ());
        to.push_back ((POSITION (pair.DstX, pair.DstY, 0).InchToMm (showsInches()) - tool).GetXYZ());
    }
    double rows[3][5];
    const int count = getNumRows();
    if (TransformCls::AffineFit (from.data(), count, to.data(), count, rows[0]))
    {
        // The last two columns of `rows` hold the fitted X and Y: one row for what X contributes,
        // one for Y, one for the shift. The added zeros and the 1 let Z pass unchanged.
        const double step[12] = {rows[0][3], rows[0][4], 0, rows[1][3], rows[1][4], 0, 0, 0, 1, rows[2][3], rows[2][4], 0};
        if (fitted.MultiplyAffine (step))
        {
            preview.Set (fitted);
            return true;
        }
    }
    // Reached when either the fit or the multiplication fails. An earlier successful fit may still
    // be in the preview, so it is replaced too.
    preview.Set (preview.Before());
    Globals().PostWarning (Translate ("At least three points are needed that don't lie on one line. The transformation was not "
                                      "changed."));
    return false;
}

// ---- Clipboard and files ----

juce::String Comp_Points::GetText() const
{
    juce::StringArray lines;
    for (const auto& pair : pairs)
    {
        // Starts from an invalid point so that only the four axes set here carry values. The
        // destination travels as U and V, which is how SetPairs reads it back.
        POSITION point = POSITION::Invalid();
        point.SetX (pair.SrcX).SetY (pair.SrcY).SetU (pair.DstX).SetV (pair.DstY);
        lines.add (point.ToString());
    }
    return lines.joinIntoString ("\n");
}

void Comp_Points::SetPairs (const std::vector<POSITION>& points)
{
    // Replaces the whole table. The selection is cleared because the old row number would now
    // point at an unrelated pair.
    pairs.clear();
    for (const auto& point : points)
        pairs.push_back ({point.X, point.Y, point.U, point.V});
    Refresh (-1);
}

void Comp_Points::Save() const
{
    juce::String extension, filter;
    const auto path = Globals().commands->ShowFileDialog (FilePoints, lastFile, true, extension, filter);
    if (path.isEmpty())
        return;
    lastFile = juce::File (path);
    if (! replaceFile (path.toStdString(), (GetText() + "\n").toStdString()))
        Globals().PostWarning (Translate ("The points could not be saved!") + "\n" + path);
}

void Comp_Points::Copy() const
{
    juce::SystemClipboard::copyTextToClipboard (GetText());
}

void Comp_Points::Paste()
{
    // Text without usable points leaves the table as it is, without a message.
    if (const auto points = readPoints (juce::SystemClipboard::getTextFromClipboard(), &POSITION::IsValidXYUV))
        SetPairs (*points);
}

void Comp_Points::mouseDown (const juce::MouseEvent& event)
{
    if (! event.mods.isPopupMenu())
        return;
    juce::PopupMenu menu;
    AddMenuItem (menu, "Copy", true, [this] { Copy(); });
    AddMenuItem (menu, "Paste", true, [this] { Paste(); });
    ShowMenu (menu, event);
}

// ---- Table and layout ----

void Comp_Points::paintRowBackground (juce::Graphics& g, int row, int, int, bool selected)
{
    paintPointRow (g, table, row, selected);
}

// JUCE hands over the component that the cell had before and takes ownership of the one returned.
// A component that is not returned must therefore be deleted here, as for rows past the end. The
// cast holds because no other type is ever created for these cells.
juce::Component* Comp_Points::refreshComponentForCell (int row, int column, bool selected, juce::Component* existing)
{
    if (row >= getNumRows())
    {
        delete existing;
        return nullptr;
    }
    auto* editor = static_cast<EditableTextCustomComponent*> (existing);
    if (editor == nullptr)
        editor = new EditableTextCustomComponent (*this);
    editor->Show (row, column, selected);
    return editor;
}

void Comp_Points::ResizedContent (juce::Rectangle<int> area)
{
    area = area.withTrimmedTop (6).reduced (11, 0);
    const int left = area.getX();
    int y = area.getY();
    for (auto* side : {&source, &destination})
    {
        const int x = side == &source ? left : left + 200;
        side->heading.setBounds (x, y, 100, 22);
        side->place.setBounds (x, y + 28, 150, 26);
        side->fillButton.setBounds (x + 155, y + 30, 22, 22);
    }
    constexpr int width = 70, height = 26, step = 80;
    y += 68;
    addButton.setBounds (left, y, width, height);
    updateButton.setBounds (left + step, y, width, height);
    deleteButton.setBounds (left + 2 * step, y, width, height);
    redrawButton.setBounds (area.getRight() - width, y, width, height);
    y += 44;
    table.setBounds (left, y, area.getWidth(), juce::jmin (200, area.getBottom() - y));
    // Load and Save share the line of the OK button, so that button must have its place before
    // this runs.
    loadButton.setBounds (left, okButton.getY(), width, height);
    saveButton.setBounds (left + step, okButton.getY(), width, height);
}
