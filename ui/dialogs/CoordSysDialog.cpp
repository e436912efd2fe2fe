/*
 * Edits coordinate systems through a list and one set of fields. Each list item holds its values
 * now and as loaded. A new selection or number leads to ShowItem, which first has Update write the
 * fields back to the item they belong to. OK does that too, then brings the items into the
 * interpreter's table under its lock: numbers in replaced are removed first, then changed items
 * are merged or added. Import and Export go through a table of their own, so the interpreter's
 * stays untouched until OK.
 */
#include "ui/dialogs/CoordSysDialog.h"

#include "app/commands/Commands.h"
#include "app/commands/FileTypes.h"
#include "app/core/Globals.h"
#include "core/TextConvert.h"
#include "interpreter/run/Program.h"
#include "ui/widgets/DialogHost.h"

namespace
{
constexpr int lastNumber = 999;
constexpr int leastWidth = 610, leastHeight = 385;

juce::File lastFile; // of Import and Export

juce::File askForFile (bool save)
{
    // ShowFileDialog requires these two, but their results aren't used. A cancelled dialog gives
    // an empty File, which the callers test for.
    juce::String extension, filter;
    const auto path = Globals().commands->ShowFileDialog (FileCoordinateSystems, lastFile, save, extension, filter);
    return path.isNotEmpty() ? juce::File (path) : juce::File();
}
}

Comp_CoordSys::Comp_CoordSys() : Comp_Transforming ("CoordinateSystems", false)
{
    setName ("Coordinate Systems");
    title = Text ("Coordinate Systems");

    list.setModel (this);
    list.setOutlineThickness (1);
    list.setRowHeight (18);
    const std::pair<MyLabel*, const char*> headings[] = {{&systemHeading, "Coordinate System"}, {&offsetHeading, "Offset"}};
    for (const auto& [heading, key] : headings)
    {
        heading->SetCaption ({});
        heading->SetText (Text (key));
    }
    number.SetCaption (Text ("No") + ":");
    number.SetRange (0, lastNumber, 1, 0, 0, 0);
    number.SetValue (0);
    number.SetListener (this);
    name.SetCaption (Text ("Name") + ":");
    name.setInputRestrictions (63);
    const char* const axes[] = {"XYZ", "ABC", "UVW"};
    for (size_t group = 0; group < offsets.size(); ++group)
    {
        const juce::String letters (axes[group]);
        offsets[group].SetCaptions (letters.substring (0, 1) + ":", letters.substring (1, 2) + ":", letters.substring (2) + ":");
        const bool turning = group == 1;
        // In inches the step of the linear axes is converted. Group 1 holds the rotary axes A, B
        // and C, which keep 0.001 in either unit.
        offsets[group].SetRange (-100000, 100000, showsInches() && ! turning ? intervalInInches (0.001) : 0.001, 0.1, 200, 0);
        offsets[group].SetValues (0, 0, 0);
    }
    rotation.SetCaption (Text ("Rotation") + ":");
    rotation.SetRange (-10000, 10000, 0.001, 0.1, 50, 0);
    rotation.SetValue (0);

    for (juce::Component* part : std::initializer_list<juce::Component*>{
             &list, &systemHeading, &number, &name, &line, &offsetHeading, &offsets[0], &offsets[1], &offsets[2], &rotation})
        addAndMakeVisible (part);
    // clang-format off
    const std::pair<juce::TextButton*, const char*> buttons[] = {
        {&addButton, "Add"}, {&updateButton, "Update"}, {&deleteButton, "Delete"}, {&importButton, "Import ..."}, {&exportButton, "Export ..."}};
    for (const auto& [button, key] : buttons)
    {
        button->setButtonText (Text (key));
        button->addListener (this);
        addAndMakeVisible (button);
    }
    // clang-format on

    auto& state = Globals().program->state;
    // Held while the records are copied, since the interpreter works with the same table.
    // Afterwards the dialog uses its own copies.
    const std::lock_guard<Interpreter::StateLock> guard (state.lock);
    LoadFromTable (state.coordSysTable, false);
    ShowItem (-1);
    setSize (leastWidth, leastHeight);
}

void Comp_CoordSys::LoadFromTable (const CoordSysTable& table, bool imported)
{
    // Everything listed so far makes way for the new contents, so OK has to remove it from the
    // table. On the first load the list is empty and this adds nothing.
    for (const auto& item : items)
        replaced.push_back (item.now.number);
    items.clear();
    // Must be reset before the list reports a changed selection: that calls Update, which would
    // otherwise write the old fields into a new item with the same number.
    shown = -1;
    auto place = table.Begin();
    for (const CoordSysTableEntry* record; table.Next (place, record);)
        if (record->number > 0)
        {
            // An imported item is compared with an empty entry, so it counts as changed and is
            // written on OK. One from the interpreter starts out equal to its earlier state.
            items.push_back ({*record, imported ? CoordSysTableEntry() : *record});
            // Removes a record of the same number first, so the import replaces it instead of
            // being merged. With 3 and 5 listed and 5 and 7 imported, replaced gets 3, 5, 5, 7;
            // numbers may repeat.
            if (imported)
                replaced.push_back (record->number);
        }
    list.deselectAllRows();
    list.updateContent();
    list.repaint();
}

// Takes over only the values that were changed in the window: the others may have been set meanwhile.
static void takeChanges (CoordSysTableEntry& record, const CoordSysTableEntry& now, const CoordSysTableEntry& before)
{
    // Say X was 10 and Y 0 on opening. If a program sets Y to 5 and the user sets X to 12, the
    // record ends with X 12 and Y 5.
    for (int axis = 0; axis < axisCount; ++axis)
        if (now.offsets.values[axis] != before.offsets.values[axis])
            record.offsets.values[axis] = now.offsets.values[axis];
    if (now.rotation != before.rotation)
        record.rotation = now.rotation;
    if (now.name != before.name)
        record.name = now.name;
}

void Comp_CoordSys::ApplyToTable (CoordSysTable& table) const
{
    // Has to come before the items are written. A number that was deleted and made again is then
    // not found below and is added whole, without remains of the old record.
    for (const int number : replaced)
        table.Remove (number);
    for (const auto& [now, before] : items)
    {
        // An untouched item is skipped, so whatever the table holds for it by now stays, even if
        // it was changed or removed meanwhile.
        if (now.FormatLine() == before.FormatLine())
            continue;
        // Not found means that the item is new, was replaced, or that its record has gone since
        // loading. In each case the whole entry is added.
        if (auto* record = table.Find (now.number))
            takeChanges (*record, now, before);
        else
            *table.Add (now.number) = now;
    }
}

void Comp_CoordSys::OnOK()
{
    // Takes edits that are still in the fields. Update covers a listed system. The next step
    // covers a new number for which Add wasn't pressed, provided that an offset or the rotation
    // isn't 0; a name alone isn't enough.
    Update();
    if (addButton.isEnabled() && HoldsNumbers())
        Add();
    auto& state = Globals().program->state;
    bool usedChanged;
    {
        // One lock spans both looks at the system in use and the change between them, so a
        // difference can only come from this dialog.
        const std::lock_guard<Interpreter::StateLock> guard (state.lock);
        auto& table = state.coordSysTable;
        const auto used = [&] // a system without an entry is the machine's own
        {
            // A rotation that isn't finite counts as 0. NaN is unequal to itself and would report
            // a change each time.
            const double rotation = table.GetRotation (state.coordSys);
            return std::pair (table.GetOffsets (state.coordSys).ValidOrZero(), std::isfinite (rotation) ? rotation : 0.0);
        };
        const auto before = used();
        ApplyToTable (table);
        usedChanged = used() != before;
    }
    state.SaveCoordSysTable();
    if (usedChanged)
        Globals().PostWarning (
            Translate ("The coordinate system in use was changed. That takes effect when it is selected again."));
}

// ---- The list ----

int Comp_CoordSys::RowOf (double wantedNumber) const
{
    // The number field delivers a double, so it is rounded before comparing. The list holds only
    // numbers above 0, so a search for -1, the mark for nothing shown, finds no row.
    const int wanted = juce::roundToInt (wantedNumber);
    const auto found =
        std::find_if (items.begin(), items.end(), [wanted] (const ListItem& item) { return item.now.number == wanted; });
    return found != items.end() ? int (found - items.begin()) : -1;
}

void Comp_CoordSys::paintListBoxItem (int row, juce::Graphics& g, int width, int height, bool selected)
{
    const auto textColour = list.findColour (juce::ListBox::textColourId);
    g.setColour (textColour);
    if (selected)
    {
        // The selected row swaps the colours: filled with the text colour and written in the
        // background colour, made opaque to stay readable.
        g.fillRect (juce::Rectangle<int> (width, height).reduced (2));
        g.setColour (list.findColour (juce::ListBox::backgroundColourId).withAlpha (1.0f));
    }
    g.setFont (15.0f);
    const auto* item = row >= 0 && row < getNumRows() ? &items[size_t (row)].now : nullptr;
    g.drawText (item != nullptr ? juce::String (item->number) + " : " + juceStringFromStdString (item->name)
                                : juce::String ("???"),
                6, 0, width - 6, height, juce::Justification::centredLeft);
}

void Comp_CoordSys::selectedRowsChanged (int row)
{
    ShowItem (row);
}

void Comp_CoordSys::DoubleValueChanged (MyBaseComp* field, double value)
{
    if (field != &number)
        return;
    // A number in the list selects its row, and the callback of the list then fills the fields.
    // Any other number clears the selection and prepares the fields for a new system.
    const int row = RowOf (value);
    if (row >= 0)
        list.selectRow (row);
    else
    {
        list.deselectAllRows();
        // Called directly as well, because the list reports a cleared selection only if a row was
        // selected before.
        ShowItem (-1);
    }
}

// ---- The fields ----

MySlider& Comp_CoordSys::OffsetField (int axis)
{
    // Three axes to a group: axis 4 is group 1, second slider, which is B.
    auto& group = offsets[size_t (axis / 3)];
    MySlider* const fields[] = {&group.slider1, &group.slider2, &group.slider3};
    return *fields[axis % 3];
}

void Comp_CoordSys::ShowItem (int row)
{
    // Must come first. The fields still hold edits of the previous item, and the lines below
    // overwrite them.
    Update();
    const bool listed = row >= 0 && row < getNumRows();
    // Copied after Update, so that showing the same row again brings back the values just taken
    // over.
    const auto item = listed ? items[size_t (row)].now : CoordSysTableEntry();
    shown = listed ? item.number : -1;
    // An unlisted number stays as typed, since Add is going to use it.
    if (listed)
        number.SetValue (item.number);
    name.SetText (juceStringFromStdString (item.name));
    for (int axis = 0; axis < axisCount; ++axis)
        OffsetField (axis).SetValue (isLinearAxis (axis) ? mmToDisplayUnits (item.offsets.values[axis])
                                                         : item.offsets.values[axis]);
    rotation.SetValue (item.rotation);
    updateButton.setEnabled (listed);
    deleteButton.setEnabled (listed);
    // Add is for numbers that aren't in the list yet; 0 doesn't name a system that can be added.
    addButton.setEnabled (! listed && number.GetIntValue() > 0);
}

bool Comp_CoordSys::HoldsNumbers()
{
    // Reads into a temporary entry, so the check changes neither the list nor the table.
    CoordSysTableEntry item;
    ReadFields (item);
    const auto& offsets = item.offsets.values;
    return item.rotation != 0 ||
           std::any_of (std::begin (offsets), std::end (offsets), [] (double offset) { return offset != 0; });
}

void Comp_CoordSys::ReadFields (CoordSysTableEntry& item)
{
    // Editors that are still open are closed before any value is read.
    for (int axis = 0; axis < axisCount; ++axis)
        OffsetField (axis).HideEditor (false);
    rotation.HideEditor (false);
    item.name = name.getText().toStdString();
    for (int axis = 0; axis < axisCount; ++axis)
    {
        double& offset = item.offsets.values[axis];
        const double shown = OffsetField (axis).GetExactValue();
        // Converting 10 mm to inches and back may differ in the last digit. If the field still
        // shows what the stored value gives, that value stays exactly as it was; otherwise
        // takeChanges would see an edit that nobody made.
        if (! isLinearAxis (axis))
            offset = shown;
        else if (shown != mmToDisplayUnits (offset)) // there and back is not quite the same
            offset = displayUnitsToMm (shown);
    }
    item.rotation = rotation.GetExactValue();
}

// ---- The buttons ----

void Comp_CoordSys::OnButton (juce::Button* button)
{
    const std::pair<juce::Button*, std::function<void()>> actions[] = {{&addButton, [this] { Add(); }},
                                                                       {&updateButton, [this] { Update(); }},
                                                                       {&deleteButton, [this] { Delete(); }},
                                                                       {&importButton, [this] { Import(); }},
                                                                       {&exportButton, [this] { Export(); }}};
    for (const auto& [of, act] : actions)
        if (of == button)
            act();
}

void Comp_CoordSys::Add()
{
    const int added = number.GetIntValue();
    // Checked again here, although ShowItem already sets the state of the button. A number outside
    // 1 to 999 or one in the list only disables it.
    if (added < 1 || added > lastNumber || RowOf (added) >= 0)
        return addButton.setEnabled (false);
    ListItem item;
    item.now.number = added;
    ReadFields (item.now);
    // Goes in front of the first larger number, which keeps the list ascending: 5 lands between 3
    // and 7.
    items.insert (std::find_if (items.begin(), items.end(), [added] (const ListItem& other) { return other.now.number > added; }),
                  item);
    // If a program creates a system with this number meanwhile, OK removes that one and adds this
    // item whole.
    replaced.push_back (added);
    list.updateContent();
    list.selectRow (RowOf (added));
}

void Comp_CoordSys::Update()
{
    // Goes by the number shown, not by the selected row. When the selection changes, the list is
    // already at the new row while the fields still belong to the old item.
    const int row = RowOf (shown);
    if (row < 0)
        return;
    ReadFields (items[size_t (row)].now);
    list.repaintRow (row);
}

void Comp_CoordSys::Delete()
{
    const int row = list.getSelectedRow();
    if (row < 0 || row >= getNumRows())
        return;
    // The number has to be noted before the item is erased, or OK wouldn't know what to remove
    // from the table.
    replaced.push_back (items[size_t (row)].now.number);
    items.erase (items.begin() + row);
    list.updateContent();
    list.deselectAllRows();
    // The deleted number is still in shown at this point, but RowOf no longer finds it, so Update
    // writes nothing and the fields are cleared.
    ShowItem (-1);
}

void Comp_CoordSys::Import()
{
    const auto file = askForFile (false);
    CoordSysTable table;
    // Also ends the import after a cancelled dialog, because an empty File doesn't exist as a
    // file.
    if (! file.existsAsFile())
        return;
    lastFile = file;
    std::string skipped;
    // The list is replaced only if at least one record was loaded.
    if (table.Load (toWide (file.getFullPathName()), &skipped) > 0)
        LoadFromTable (table, true);
    else // the list stays
        Globals().ShowMessage (juce::MessageBoxIconType::WarningIcon, Translate ("The file holds no coordinate systems!"),
                               file.getFullPathName());
    // Reported apart from the result above: a file can supply some systems and still contain lines
    // that couldn't be read.
    if (! skipped.empty())
        Globals().PrintError (Translate ("These lines were not understood:"),
                              juce::StringArray::fromLines (juceStringFromStdString (skipped)));
}

void Comp_CoordSys::Export()
{
    // Brings pending edits of the shown item into the list, so that the file gets them too.
    Update();
    const auto file = askForFile (true);
    if (file == juce::File())
        return;
    lastFile = file;
    CoordSysTable table;
    // Writes the list as it stands, including changes that OK hasn't passed on yet.
    for (const auto& item : items)
        *table.Add (item.now.number) = item.now;
    table.SetFileName (toWide (file.getFullPathName()));
    if (! table.Save())
        Globals().ShowMessageTranslated (juce::MessageBoxIconType::WarningIcon, {}, "Error saving file.");
}

// ---- Layout ----

void Comp_CoordSys::WindowShown()
{
    if (auto* window = GetDocumentWindow())
    {
        // Done here rather than in the constructor, because it needs the window around the dialog.
        window->setResizable (true, true);
        window->setResizeLimits (leastWidth, leastHeight, 10000, 10000);
    }
}

void Comp_CoordSys::ResizedContent (juce::Rectangle<int> area)
{
    constexpr int buttonWidth = 70, buttonHeight = 26, buttonStep = 80, height = 22;
    // These two share the row of the OK button, so that button must have its position by now.
    importButton.setBounds (area.getX(), okButton.getY(), buttonWidth, buttonHeight);
    exportButton.setBounds (area.getX() + buttonStep, okButton.getY(), buttonWidth, buttonHeight);

    area = area.withTrimmedTop (8).reduced (10, 0);
    // The right-hand part has a fixed width and the list takes the rest. At the least width of 610
    // the list is 180 wide and the fields start at 200.
    list.setBounds (area.getX(), area.getY(), getWidth() - 430, area.getHeight() - 30);

    const int left = getWidth() - 410;
    int y = area.getY();
    const auto place = [&] (juce::Component& part, int x, int width, int partHeight, int gap)
    {
        part.setBounds (left + x, y, width, partHeight);
        y += partHeight + gap;
    };
    place (systemHeading, 0, 390, height, 6);
    place (number, 50, 100, height, 6);
    place (name, 50, 340, height, 8);
    place (line, 0, 400, 2, 6);
    place (offsetHeading, 0, 390, height, 6);
    for (auto& group : offsets)
        place (group, 0, 402, height, 6);
    // 292 + 110 is 402, so the field ends flush with the offset rows above it.
    place (rotation, 292, 110, height, 0);

    int x = left;
    for (auto* button : {&addButton, &updateButton, &deleteButton})
    {
        // Tied to the lower edge of the list, so the buttons move down with it when the window
        // grows.
        button->setBounds (x, list.getBottom() - buttonHeight, buttonWidth, buttonHeight);
        x += buttonStep;
    }
}
