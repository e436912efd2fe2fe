/*
 * Keeps the machine position reached at each line while a program is run through once, and later
 * tells whether these positions still hold. AddMove and EndLine must come in the order of the run:
 * they share a step counter that EndLine advances, and comparing steps shows whether an axis moved
 * before or after an offset changed. UseParameter and SetParameter collect the values that the run
 * depended on. Get compares the present state with the snapshots from the start before it gives
 * out a place.
 */
#include "interpreter/read/MachinePlaces.h"

#include "core/StringUtils.h"
#include "interpreter/state/ModalState.h"

namespace Interpreter
{

// Larger than the steps it is compared with. In ownSince it means that the program has left the
// offset alone; in placedBy, that the axis had no place yet, which lets it pass the comparison in
// IsOwn.
static constexpr int never = std::numeric_limits<int>::max();

// NaN differs even from itself, so without the second test a value that is NaN both times would
// count as changed.
static bool IsSame (double a, double b)
{
    return std::abs (a - b) < 1e-9 || (std::isnan (a) && std::isnan (b));
}

/**
    All that turns a program's words into machine positions. The switches of matrix and swap don't count: macros that ask for
    places have them off.
*/
static MachinePlacesCls::Offsets GetOffsets (const ModalStateCls& state)
{
    MachinePlacesCls::Offsets offsets;
    double* next = offsets.data();
    // While the tool offset is off, its stored values must not count as a change.
    const POSITION tool = state.toolOffsetOn ? state.toolOffset : POSITION();
    for (const POSITION* position : {&state.coordSysOffset, &state.workOffset, &state.axisOffset, &tool})
        next = std::copy_n (position->values, axisCount, next);
    for (const VECTOR* v : {&state.scaleCentreXYZ, &state.scaleXYZ, &state.scaleCentreUVW, &state.scaleUVW,
                            &state.rotationCentreXYZ, &state.rotationCentreUVW})
        for (double value : {v->X, v->Y, v->Z})
            *next++ = value;
    for (double value : {state.coordSysRotation, state.rotationAngleXYZ, state.rotationAngleUVW, (double) state.axisSwapKind})
        *next++ = value;
    state.transform.GetAffine (next); // 12 values
    return offsets;
}

/** The offsets that the program may still select. */
static std::vector<double> GetTables (const ModalStateCls& state)
{
    std::vector<double> values;
    const auto add = [&values] (int number, const POSITION& offset, double last)
    {
        // The number goes in too, so that equal offsets under another number are noticed.
        values.push_back (number);
        values.insert (values.end(), offset.values, offset.values + axisCount);
        values.push_back (last);
    };
    const CoordSysTableEntry* system;
    for (auto place = state.coordSysTable.Begin(); state.coordSysTable.Next (place, system);)
        add (system->number, system->offsets, system->rotation);
    const ToolTableEntry* tool;
    for (auto place = state.toolTable.First(); state.toolTable.Next (place, tool);)
        add (tool->number, tool->offset, tool->diameter);
    return values;
}

MachinePlacesCls::MachinePlacesCls (int lineCount, const ModalStateCls& atStart)
    : reached ((size_t) std::max (0, lineCount)), offsets (GetOffsets (atStart)), tables (GetTables (atStart))
{
    // The array starts with zeros, which would read as changed before the first step.
    ownSince.fill (never);
}

void MachinePlacesCls::Set (int line, const POSITION& machine)
{
    if (line < 0 || line >= (int) reached.size())
        return;
    // A line that runs again, as in a loop, keeps only its last pass.
    reached[(size_t) line] = step;
    for (int axis = 0; axis < axisCount; ++axis)
        if (named[axis])
        {
            // Columns are made when an axis is first named, and the lines passed before that keep
            // `unset` and `never`.
            if (axes[axis].empty())
            {
                axes[axis].assign (reached.size(), unset);
                placedBy[axis].assign (reached.size(), never);
            }
            axes[axis][(size_t) line] = machine.values[axis];
            placedBy[axis][(size_t) line] = lastGiven[axis];
        }
}

void MachinePlacesCls::AddMove (const MotionCmd::Data& record)
{
    if (! record.IsMove())
        return;
    const MotionCmd::MoveData& move = record.move;
    if (move.probeMode > 0 || move.speedMode == MotionCmd::SpeedTapping)
        return; // the end of a probe move isn't known, and tapping ends where it began
    for (int axis = 0; axis < axisCount; ++axis)
    {
        // An axis that moves without being given is named too, but keeps its older step in
        // lastGiven.
        named[axis] = named[axis] || move.axisGiven[axis] != 0 || move.endPosition[axis] != move.startPosition[axis];
        if (move.axisGiven[axis] != 0)
            lastGiven[axis] = step;
    }
    Set (record.line, POSITION (move.endPosition));
}

void MachinePlacesCls::EndLine (int line, const ModalStateCls& state)
{
    Set (line, state.machinePosition);
    const Offsets now = GetOffsets (state);
    // Only the first change is kept: an offset altered in step 5 and again in step 9 stays at 5.
    for (size_t i = 0; i < now.size(); ++i)
        if (ownSince[i] == never && ! IsSame (now[i], offsets[i]))
            ownSince[i] = step;
    // Must come last, so that a line's moves and its offset changes share one step. Steps begin at
    // 1, which leaves 0 in `reached` for lines not run.
    ++step;
}

/**
    Whether the place at this line goes by an offset that the program has set itself. Such an offset counts only for axes that
    have moved since; one of the workpiece may be turned, so its neighbours must have moved as well.
*/
bool MachinePlacesCls::IsOwn (size_t offset, int line) const
{
    // This also returns for wholeProgram, whose -1 must not be used as an index below.
    if (ownSince[offset] == never || line == wholeProgram)
        return ownSince[offset] != never;
    if (reached[(size_t) line] < ownSince[offset])
        return false;
    // With nine axes, offset 13 is axis 4 of the second position, so axes 3 to 5 must have moved.
    // The fourth position, the tool's, needs its own axis only; everything behind the positions
    // needs all axes.
    const size_t axis = offset % axisCount, kind = offset / axisCount;
    const size_t first = kind < 3 ? axis / 3 * 3 : kind == 3 ? axis : 0;
    const size_t end = kind < 3 ? first + 3 : kind == 3 ? axis + 1 : axisCount;
    return std::all_of (placedBy + first, placedBy + end,
                        [&] (const auto& steps) { return steps.empty() || steps[(size_t) line] >= ownSince[offset]; });
}

void MachinePlacesCls::UseParameter (const std::string& name, const Kestrovan::NameValueCls& table)
{
    const auto entry = table.Find (name);
    // try_emplace keeps the first entry: a parameter that the program set before reading it stays
    // without a value, and a later read doesn't replace the first value.
    if (! entry.has_value() || entry->bindingIndex == 0) // the others are the state's
        parameters.try_emplace (toLowerCopy (name), entry.has_value() ? entry->value : unset);
}

void MachinePlacesCls::SetParameter (const std::string& name)
{
    parameters.try_emplace (toLowerCopy (name), std::nullopt);
}

bool MachinePlacesCls::Holds (int line, const ModalStateCls& now) const
{
    for (const auto& [name, value] : parameters)
        if (value.has_value() && ! IsSame (now.namedValues.GetKeyValue (name, true, true, -1), *value))
            return false;
    const Offsets newOffsets = GetOffsets (now);
    const std::vector<double> newTables = GetTables (now);
    for (size_t i = 0; i < offsets.size(); ++i)
        if (! IsSame (newOffsets[i], offsets[i]) && ! IsOwn (i, line))
            return false;
    // Tables of different length are unequal, so an added or removed entry counts as a change.
    return std::equal (newTables.begin(), newTables.end(), tables.begin(), tables.end(), IsSame);
}

bool MachinePlacesCls::Get (int line, const ModalStateCls& now, POSITION& end) const
{
    // Done first, so that a caller finds no old place after false, and axes without a column stay
    // invalid.
    end.SetInvalid();
    if (line < 0 || line >= (int) reached.size() || reached[(size_t) line] == 0 || ! now.IsTipKnown() || ! Holds (line, now))
        return false;
    for (int axis = 0; axis < axisCount; ++axis)
        if (! axes[axis].empty())
            end.values[axis] = axes[axis][(size_t) line];
    return end.HasAnyValid();
}

} // namespace Interpreter
