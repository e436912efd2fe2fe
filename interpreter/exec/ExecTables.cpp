/*
 * Carries out the commands that write tables and positions instead of moving: home positions, the
 * G10 family and G9. ExecTables and ExecPositionDeclaration each handle their own codes, then
 * clear the letters they used and set the code to -1. Tool and coordinate system entries are
 * either stored as given or first worked out from the current position, and both ways end in the
 * same write method. The machine position is the reference: after a change to the transformation
 * or to the active system, the work position is derived from it again.
 */
#include "interpreter/exec/ExecWords.h"
#include "interpreter/exec/LineExec.h"
#include "interpreter/read/CodeTables.h"
#include "interpreter/state/TransformStep.h"
#include "interpreter/state/WorkFrame.h"
#include "settings/Settings.h"

namespace Interpreter
{

/** H names an axis by its number and E gives its value, as if the axis word had been written. */
int LineExecCls::UseAxisByIndex()
{
    if (! words.H.present)
        return 0;
    // Checked before E is copied, since the copy would itself count as an axis word.
    if (HasAxisWords())
        return Fail ("ExecCode", "Words '%s' and '%s' can not be used at same time", "H", "AXIS");
    if (! words.E.present)
        return Fail ("ExecCode", "Word '%s' without required '%s' word", "H", "E");

    // The axes count from 0 in the order XYZABCUVW, so H2 E5 acts like Z5. A number outside 0 to 8
    // leaves the axis words as they are.
    const int axis = ToInteger (words.H.value);
    if (axis >= 0 && axis <= 8)
        words.Axis (axis) = words.E;
    return 0;
}

/** The axis words in millimetres and degrees, unset where not written. */
POSITION LineExecCls::AxisWordsInMM() const
{
    return modalState->PositionToMM (AxisWordsPosition (unset));
}

std::string LineExecCls::FirstCommentExpanded() const
{
    // Stays empty if the line has no comment, and WriteToolEntry then keeps the tool's name.
    std::string comment;
    if (bracketComments.GetCount() > 0)
    {
        comment = bracketComments.Get (0);
        modalState->ExpandText (comment);
    }
    return comment;
}

int LineExecCls::ExecTables()
{
    // Codes are held times ten: 281 is G28.1, 301 is G30.1 and 100 is G10. This is a reference, so
    // the -1 below marks the command in the line itself as done.
    int& code = words.gCodes[GroupNonModal];
    if (code == 281 || code == 301)
    {
        Set_HomePosition (code == 281 ? 1 : 2, AxisWordsInMM());
        // Cleared because these axis words gave a position to store, and must not be left over as
        // the target of a move.
        ClearLetters ("XYZABCUVW");
        code = -1;
    }
    else if (code == 100)
    {
        if (ExecG10() != 0)
            return 1;
        ClearLetters ("LPXYZABCUVWDRIJKQHE");
        code = -1;
    }
    return 0;
}

// L selects what is written. Each value goes through a Set_ method, and the result of that method
// is the result of the line.
int LineExecCls::ExecG10()
{
    static const char* const together = "Words '%s' and '%s' can not be used at same time";
    static const char* const missing = "Command '%s' without required '%s' word";

    if (RefuseWithToolComp ("G10") != 0)
        return 1;

    const int kind = ToInteger (words.L.value);
    // Comes before the axis words are read: here they are plain matrix numbers that must not be
    // converted to millimetres, and H and E are refused.
    if (kind == 3)
        return ExecG10Transformation();
    if (UseAxisByIndex() != 0)
        return 1;
    const POSITION values = AxisWordsInMM();

    switch (kind)
    {
        case 1:
        case 10:
        {
            if (! words.P.present)
                return Fail ("ExecCode", missing, "G10 L1", "P");
            const int tool = ToInteger (words.P.value);
            if (tool < 0 || tool > 999)
                return Fail ("ExecCode", "Tool number is not valid");

            // D wins over R, and R is a radius: R3 gives a diameter of 6. With neither, the value
            // stays unset and the entry keeps its diameter.
            const double diameter = words.D.present ? words.D.value : words.R.present ? 2.0 * words.R.value : unset;
            // Both methods take the same arguments: L1 stores the values as offsets, L10 works the
            // offsets out from the current position.
            const auto write = kind == 1 ? &LineExecCls::Set_ToolTableEntry : &LineExecCls::Set_ToolTableEntryFromPosition;
            return (this->*write) (tool, values, FirstCommentExpanded(), modalState->UnitToMM (diameter));
        }
        case 2:
        case 20:
        {
            if (! words.P.present)
                return Fail ("ExecCode", missing, "G10 L2", "P");
            const int number = ToInteger (words.P.value);
            if (number < 1 || number > 999)
                return Fail ("ExecCode", "Coordinate system number is not valid");

            if (std::abs (words.R.value) > farthestPosition)
                return Fail ("ExecCode", "Invalid number %s", "R");

            const auto write =
                kind == 2 ? &LineExecCls::Set_CoordinateSystemEntry : &LineExecCls::Set_CoordinateSystemEntryFromPosition;
            // Without R the rotation is passed as unset, which leaves the one in the entry alone.
            return (this->*write) (number, values, words.R.present ? words.R.value : unset);
        }
        case 9:
            if (words.P.present)
                return Fail ("ExecCode", together, "G10 L9", "P");
            if (words.R.present)
                return Fail ("ExecCode", together, "G10 L9", "R");
            // Axes that aren't written stay unset in values and keep their machine position.
            return Set_MachinePosition (values);
        default: return Fail ("ExecCode", "Settings number is not valid");
    }
}

int LineExecCls::ExecG10Transformation()
{
    // These nine numbers have no default. U, V and W may be left out and then count as 0, 0 and 1.
    for (const char* letter = "XYZABCIJK"; *letter != 0; ++letter)
        if (! words.Find (*letter)->present)
            return Fail ("ExecCode", "Command '%s' without required '%s' word", "G10 L3", std::string (1, *letter).c_str());
    for (const char* letter = "PRHE"; *letter != 0; ++letter)
        if (words.Find (*letter)->present)
            return Fail ("ExecCode", "Words '%s' and '%s' can not be used at same time", "G10 L3",
                         std::string (1, *letter).c_str());

    // With X1 Y0 Z0 A0 B1 C0 and no U, V or W, the first nine numbers form the identity matrix.
    const auto value = [] (const LineWord& word, double absent) { return word.present ? word.value : absent; };
    const int result = Set_Transformation (words.X.value, words.Y.value, words.Z.value, words.A.value, words.B.value,
                                           words.C.value, value (words.U, 0.0), value (words.V, 0.0), value (words.W, 1.0),
                                           words.I.value, words.J.value, words.K.value);
    return result != 0 ? Trace ("ExecCode") : 0;
}

int LineExecCls::Set_Transformation (double x, double y, double z, double a, double b, double c, double u, double v, double w,
                                     double i, double j, double k)
{
    const double matrix[12] = {x, y, z, a, b, c, u, v, w, i, j, k};
    const bool finite = std::all_of (matrix, matrix + 12, [] (double value) { return std::isfinite (value); });
    // Numbers that aren't finite never reach SetAffine. A failure of either test ends the method
    // before the work position is touched.
    if (! finite || ! modalState->transform.SetAffine (matrix))
        return Fail ("Set_Transformation", "Transformation is not valid");
    // The same place on the machine reads differently under the new matrix.
    RecomputeWorkPosition();
    return 0;
}

int LineExecCls::Set_HomePosition (int which, const POSITION& values)
{
    POSITION& home = which == 1 ? modalState->home1 : modalState->home2;
    // Without axis words the current machine position becomes the home position. Otherwise only
    // the given axes change, so Z5 alone leaves the stored X and Y.
    if (values.HasAnyValid())
        home.SetValid (values);
    else
        home = modalState->machinePosition;
    return 0;
}

// To be called after any change to what lies between machine and work coordinates; the machine
// itself stays where it is.
void LineExecCls::RecomputeWorkPosition()
{
    modalState->workPosition = modalState->ToWork (modalState->machinePosition);
}

/** Declares where the machine is; unset axes keep their position. */
int LineExecCls::Set_MachinePosition (const POSITION& position)
{
    // Works on a copy, so that the whole position is complete before it goes to the queue and into
    // the state.
    POSITION machine = position;
    machine.FillInvalid (modalState->machinePosition);

    if (commandConsumer != nullptr)
    {
        CmdQueueCls::Record record = MakeRecord (MotionCmd::SetPosition);
        // Nine bits, one for each axis. All of them can be set because the gaps were filled from
        // the current position above.
        record->setPosition.axisMask = 0x1ff;
        machine.ToArray (record->setPosition.position);
        cmdQueue.Push (std::move (record));
    }
    modalState->workPosition = modalState->ToWork (machine);
    modalState->machinePosition = machine;
    return 0;
}

/** G9: a position to declare, or a stop after which the position is read from the machine. */
int LineExecCls::ExecPositionDeclaration()
{
    int& code = words.gCodes[GroupNonModal];
    if (code != 90)
        return 0;
    if (UseAxisByIndex() != 0)
        return 1;

    // Asked after UseAxisByIndex, so a position given by H and E counts as axis words here.
    if (HasAxisWords())
    {
        if (RefuseWithToolComp ("G9") != 0)
            return 1;
        Set_MachinePosition (AxisWordsInMM());
    }
    else
        Cmd_Synchronize (true);
    ClearLetters ("XYZABCUVWEH");
    code = -1;
    return 0;
}

/** Previews can be told to draw without tool lengths. */
bool LineExecCls::IsToolOffsetFrozen() const
{
    return positionConsumer != nullptr && services.GetSettings().ui3DToolOff > 0;
}

int LineExecCls::Set_ToolTableEntry (int tool, const POSITION& values, const std::string& name, double diameter)
{
    // Axes not set in values keep what the entry has.
    return WriteToolEntry (tool, values, name, diameter);
}

/** With the tool's offset in force the current position then reads the given values, and what it reads before on other axes. */
int LineExecCls::Set_ToolTableEntryFromPosition (int tool, const POSITION& values, const std::string& name, double diameter)
{
    // While lines are being skipped the tool's real place isn't known here. A line that gives only
    // a diameter or a name needs no place and passes. The message counts lines from 1.
    if (! live && values.HasAnyValid())
        return Fail ("ExecCode", "The tool length that line %d sets from the tool's place can not be skipped", mainLine + 1);
    const ModalStateCls& state = *modalState;
    const ToolTableEntry* entry = state.toolTable.Find (tool);
    // Stored offsets have no sign applied; it is multiplied in here and, being 1 or -1, taken out
    // again by the same factor in the last line. A tool without an entry starts from zero.
    const double sign = state.toolOffsetOn ? state.toolOffsetSign : 1.0;
    const POSITION offset = entry != nullptr ? entry->offset.ValidOrZero() * sign : POSITION();

    // The tool's offset is added after the matrix, so it changes by the distance between two places on the machine.
    const auto place = [&state] (const POSITION& work) { return state.WorkToMachine (work, true, true, false, 0.0); };
    // What the position would read with this tool's own offset: the offset in force is put back
    // and that of the written tool taken off.
    const POSITION now =
        state.MachineToWork (place (state.workPosition) + toolOnMachine (state) - offset, true, true, false, 0.0);
    // Say Z reads 50 with an offset of 20, without any turn or scale. If it is to read 0 at the
    // same place, the offset has to take over the 50 and becomes 70.
    const POSITION change = offsetChange (place (now), place (POSITION (now).SetValid (values)), values);
    return WriteToolEntry (tool, (offset + change) * sign, name, diameter);
}

int LineExecCls::WriteToolEntry (int tool, const POSITION& offsets, const std::string& name, double diameter)
{
    ToolTable& table = modalState->toolTable;
    // Called before the entry is added or changed, so that it finds the table as it was.
    modalState->KeepToolEntry (tool);
    ToolTableEntry* entry = table.Find (tool);
    if (entry == nullptr)
        entry = table.Add (tool);

    // Only what is given is replaced: unset axes, a diameter that isn't finite and an empty name
    // leave the stored values.
    entry->offset.SetValid (offsets);
    if (std::isfinite (diameter))
        entry->diameter = diameter;
    if (! name.empty())
        entry->name = name;
    // Flagged only for a table that belongs to a file.
    modalState->toolTableChanged = table.HasFileName();
    table.SetChanged (true);

    // In a preview without tool lengths the entry is still written, but the state doesn't follow
    // it.
    if (! IsToolOffsetFrozen())
        modalState->FollowToolTable (tool, offsets);
    return 0;
}

int LineExecCls::Set_CoordinateSystemEntry (int number, const POSITION& values, double rotation)
{
    // The offsets are stored as given, with no regard to where the machine stands.
    return WriteCoordSysEntry (number, values, rotation);
}

/**
    In that system the current position then reads the given values, and on the other axes what it reads there before. Without
    values a rotation turns the system about its zero.
*/
int LineExecCls::Set_CoordinateSystemEntryFromPosition (int number, const POSITION& values, double rotation)
{
    if (SkipsZero (values))
        return SkipZero (values, number);
    // What Z reads depends on the tool's length, so a Z value is refused unless that requirement
    // is met.
    if (std::isfinite (values.Z) && RequireToolLength() != 0)
        return 1;
    const CoordSysTableEntry* entry = modalState->coordSysTable.Find (number);
    WorkFrame frame (*modalState);
    // The place must be worked out while the frame still holds the system in force; only then do
    // the offsets and the rotation of the written system replace it. A system without an entry
    // counts as zero in both.
    const POSITION place = frame.ToPlace (modalState->workPosition);
    frame.coordSysOffset = entry != nullptr ? entry->offsets.ValidOrZero() : POSITION();
    frame.coordSysRotation = entry != nullptr && std::isfinite (entry->rotation) ? entry->rotation : 0.0;

    // The reading in the written system before the change. Its place is taken with the old
    // rotation, before the next step may replace it.
    const POSITION now = frame.ToWork (place), from = frame.ToPlace (now);
    // With values the new rotation takes part in the calculation, so the offsets make up for it.
    // Without values it is only stored, and the offsets stay as they were.
    if (std::isfinite (rotation) && values.HasAnyValid())
        frame.coordSysRotation = rotation;
    // With an offset of 100 and no rotation, a tool at place 130 reads X30. For X0 the place is
    // 100, so the offset must grow by 30 to 130.
    const POSITION to = frame.ToPlace (POSITION (now).SetValid (values));
    return WriteCoordSysEntry (number, frame.coordSysOffset + offsetChange (from, to, values), rotation);
}

int LineExecCls::WriteCoordSysEntry (int number, const POSITION& offsets, double rotation)
{
    CoordSysTable& table = modalState->coordSysTable;
    // As with tools, this has to come before the entry is added or changed.
    modalState->KeepCoordSysEntry (number);
    CoordSysTableEntry* entry = table.Find (number);
    if (entry == nullptr)
        entry = table.Add (number);

    // Kept to find out by how much the entry changes, since begun gets the same change and not the
    // same value.
    const POSITION before = entry->offsets.ValidOrZero();
    entry->offsets.SetValid (offsets);
    if (begun != nullptr) // as in Set_WorkOffset
    {
        begun->coordSysTable.Add (number); // unless it is there
        POSITION& noted = begun->coordSysTable.Find (number)->offsets;
        // If the entry goes from 10 to 15 and begun holds 12, begun ends up with 17.
        noted = noted.ValidOrZero() + entry->offsets.ValidOrZero() - before;
    }
    if (std::isfinite (rotation))
        entry->rotation = rotation;
    modalState->coordSysTableChanged = table.HasFileName();

    // The state holds its own copy of the active system, which would otherwise keep the old
    // values. Writing to another system doesn't change what the current position reads.
    if (number == modalState->coordSys)
    {
        modalState->coordSysOffset = entry->offsets;
        modalState->coordSysRotation = entry->rotation;
        RecomputeWorkPosition();
    }
    return 0;
}

} // namespace Interpreter
