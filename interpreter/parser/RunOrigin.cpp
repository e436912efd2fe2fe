/*
 * Tells what the operator has set by hand apart from what a program has set, by keeping copies of
 * the modal state. Halt and GoOn enclose a time that belongs to him, and what differs between them
 * goes into a pair of states, before and after. GoBack treats the time since the last run as one
 * more such time, then puts a state back to where that run began, except for those values.
 * FindUndone asks whether skipped lines would leave one of them otherwise. The take functions walk
 * the fields for all this, and the rule passed in either writes or compares.
 */
#include "interpreter/parser/RunOrigin.h"

#include "interpreter/state/TransformStep.h"

#include <cmath>

namespace Interpreter
{

namespace
{

// Two NaN count as the same here; by == alone such a value would look changed at each comparison.
bool isSame (double a, double b)
{
    return a == b || (std::isnan (a) && std::isnan (b));
}

template <typename Value>
bool isSame (const Value& a, const Value& b)
{
    return a == b;
}

bool isSame (const TransformCls& a, const TransformCls& b)
{
    return a.IsEqual (b);
}

// The rule may write to value; the others come from further states, in the order in which the rule
// names its parameters.
template <typename Rule, typename Value, typename... Others>
void take (const Rule& rule, Value& value, const Others&... others)
{
    rule (value, others...);
}

/** Each axis for itself: a new zero in Z leaves X and Y to the run. */
template <typename Rule, typename... Others>
void take (const Rule& rule, POSITION& position, const Others&... others)
{
    for (int axis = 0; axis < axisCount; ++axis)
        rule (position.values[axis], others.values[axis]...);
}

template <typename Rule, typename... States>
void takeModes (const Rule& rule, ModalStateCls& state, const States&... others)
{
    using State = ModalStateCls;
    const auto one = [&] (auto field) { take (rule, state.*field, others.*field...); };
    const auto all = [&] (auto... fields) { (one (fields), ...); };
    all (&State::units, &State::plane, &State::distanceMode, &State::arcCentreMode, &State::rotaryDistanceMode, &State::latheMode,
         &State::cycleReturnMode, &State::polarMode, &State::motionMode, &State::selectedTool);
    all (&State::blendMode, &State::blendTolerance, &State::feedMode, &State::feedPerMinute, &State::feedPerRevolution,
         &State::spindleMode, &State::spindleSpeed, &State::spindleSurfaceSpeed, &State::spindleSpeedLimit);
    all (&State::motorsEnabled, &State::hardLimitsEnabled, &State::softLimitsEnabled, &State::feedOverrideEnabled,
         &State::spindleOverrideEnabled, &State::pauseEnabled, &State::thcOn, &State::thcValue, &State::thcFlag);
    all (&State::metaOn, &State::warpOn, &State::axisSwapOn);
}

// A number that is missing from the table gives a default entry, so an entry that is new in one
// state is compared with that instead of being passed over.
template <typename Table, typename Entry>
Entry entryOf (const Table& table, const Entry& other)
{
    const auto* found = table.Find (other.number);
    return found != nullptr ? *found : Entry();
}

template <typename Rule, typename... States>
void takeLengths (const Rule& rule, ModalStateCls& state, const States&... others)
{
    // The entries of state lead: a tool that stands only in one of the others is not visited.
    auto place = state.toolTable.First();
    for (ToolTableEntry* entry = nullptr; state.toolTable.Next (place, entry);)
        take (rule, entry->offset, entryOf (others.toolTable, *entry).offset...);
}

template <typename Rule, typename... States>
void takeTool (const Rule& rule, ModalStateCls& state, const States&... others)
{
    using State = ModalStateCls;
    const auto one = [&] (auto field) { take (rule, state.*field, others.*field...); };
    const auto all = [&] (auto... fields) { (one (fields), ...); };
    all (&State::currentTool, &State::toolOffsetOn, &State::toolOffset, &State::toolOffsetForeign, &State::toolOffsetSign,
         &State::toolOffsetTool, &State::toolOffsetProgrammed);
}

template <typename Rule, typename... States>
void takeZeros (const Rule& rule, ModalStateCls& state, const States&... others)
{
    using State = ModalStateCls;
    const auto one = [&] (auto field) { take (rule, state.*field, others.*field...); };
    const auto all = [&] (auto... fields) { (one (fields), ...); };
    all (&State::coordSys, &State::workOffset, &State::axisOffset, &State::scaleCentreXYZ, &State::scaleXYZ,
         &State::scaleCentreUVW, &State::scaleUVW, &State::rotationCentreXYZ, &State::rotationAngleXYZ, &State::rotationCentreUVW,
         &State::rotationAngleUVW, &State::home1, &State::home2, &State::transformOn, &State::transform);

    auto place = state.coordSysTable.Begin();
    for (CoordSysTableEntry* entry = nullptr; state.coordSysTable.Next (place, entry);)
    {
        take (rule, entry->offsets, entryOf (others.coordSysTable, *entry).offsets...);
        take (rule, entry->rotation, entryOf (others.coordSysTable, *entry).rotation...);
    }
    // These two follow from the table, so they come last, when coordSys and the entries may just
    // have been replaced. They are written even if the rule only compares.
    const auto* system = state.coordSysTable.Find (state.coordSys);
    state.coordSysOffset = system != nullptr ? system->offsets : POSITION();
    state.coordSysRotation = system != nullptr ? system->rotation : 0.0;
}

std::unique_ptr<ModalStateCls> copyOf (const ModalStateCls& state)
{
    auto copy = std::make_unique<ModalStateCls>();
    copy->CopyFrom (&state, false);
    return copy;
}

} // namespace

void RunOriginCls::Keep (std::unique_ptr<ModalStateCls> begun, const ModalStateCls& left, const std::wstring& file,
                         bool reachedEnd, bool fromLine)
{
    if (begun == nullptr) // not a line of it was read
        return;
    // Also for a run from a line, since GoBack needs the latest end to see what was set between
    // the runs.
    end = copyOf (left);
    // begin stays that of the run before, even if this one has reached the end.
    if (fromLine && IsOf (file))
        return;
    program = file;
    const POSITION way = left.machinePosition - begun->machinePosition;
    // Settings from before this start are dropped once the program has finished or stands
    // elsewhere in X or Y. Z alone doesn't count: a tool that was merely raised from 5 to 50
    // leaves them kept.
    if (earlier.program == file && (reachedEnd || way.X != 0.0 || way.Y != 0.0))
        earlier = {};
    begin = reachedEnd ? nullptr : std::move (begun);
}

void RunOriginCls::GoBack (ModalStateCls& state)
{
    if (end == nullptr)
        return;
    // With a zero of 0 at the end of the run and 5 now, GoOn notes 5 as set by hand. It also fills
    // both states of hands, which are dereferenced below.
    Halt (*end);
    GoOn (state);
    end = copyOf (state); // what is put back behind a start that was refused is another change
    if (begin == nullptr)
        return;
    // A typed G91, to raise the tool, is not for the program.
    takeModes ([] (auto& value, const auto& atBegin) { value = atBegin; }, state, *begin);
    // A value stays only where a hand has changed it and it still stands. Changed from 0 to 5, a 5
    // in the state stays, but a 7 goes back to what it was at the begin.
    const auto unlessByHand = [] (auto& value, const auto& atBegin, const auto& then, const auto& since)
    {
        if (isSame (then, since) || ! isSame (since, value)) // or a line of the program has set it behind him
            value = atBegin;
    };
    takeTool (unlessByHand, state, *begin, *hands.before, *hands.after); // what has been measured into the table stays there
    takeZeros (unlessByHand, state, *begin, *hands.before, *hands.after);
    state.machinePosition = begin->machinePosition;
    state.wayIn.BeginInTheOpen();
    state.MachineToWork();
}

void RunOriginCls::Halt (const ModalStateCls& state)
{
    halted = copyOf (state);
}

void RunOriginCls::GoOn (const ModalStateCls& state)
{
    if (halted == nullptr)
        return;
    // Where both sides of this halt agree, nobody has touched the value now, and the earlier note
    // of it holds.
    const auto unlessSet = [] (auto& value, const auto& other, const auto& earlier)
    {
        if (isSame (value, other))
            value = earlier;
    };
    const auto merge = [&] (const ModalStateCls& own, const ModalStateCls& other, std::unique_ptr<ModalStateCls>& earlier)
    {
        auto merged = copyOf (own);
        if (earlier != nullptr)
        {
            takeLengths (unlessSet, *merged, other, *earlier);
            takeTool (unlessSet, *merged, other, *earlier);
            takeZeros (unlessSet, *merged, other, *earlier);
        }
        earlier = std::move (merged);
    };
    // A zero set from 0 to 5 gives before 0 and after 5. If the program has it at 7 at the next
    // halt and it is left alone, the pair remains 0 and 5; set from 7 to 8 there, it becomes 7 and
    // 8.
    merge (*halted, state, hands.before);
    merge (state, *halted, hands.after);
    halted.reset();
}

void RunOriginCls::BeginAnew (const std::wstring& file)
{
    halted.reset();
    // Hands that hold no change don't push out the earlier ones, which still count if the same
    // program is started once more.
    if (hands.before != nullptr && ! hands.FindUndone (*hands.before, *hands.after).empty())
        earlier = std::move (hands);
    hands = {};
    hands.program = file;
}

std::string RunOriginCls::FindUndone (const std::wstring& file, const ModalStateCls& skipped, const ModalStateCls& shown) const
{
    const auto undone = hands.FindUndone (skipped, shown);
    return undone.empty() && earlier.program == file ? earlier.FindUndone (skipped, shown) : undone;
}

std::string RunOriginCls::Hands::FindUndone (const ModalStateCls& skipped, const ModalStateCls& shown) const
{
    if (before == nullptr)
        return {};
    bool undone = false;
    // Set from 0 to 5 by hand and 5 in force: skipped lines that leave 5 undo nothing, those that
    // leave 0 do. Once true, it stays true over the remaining fields.
    const auto compare = [&undone] (const auto& value, const auto& inForce, const auto& then, const auto& since)
    { undone = undone || (! isSame (then, since) && ! isSame (value, inForce)); };
    // A copy, because takeZeros writes the offset of the coordinate system into its state.
    const auto state = copyOf (skipped);

    // System 1 is named G54 and system 6 G59; above that the answer is a general one.
    compare (state->coordSys, shown.coordSys, before->coordSys, after->coordSys);
    if (undone)
        return state->coordSys <= 6 ? "G" + std::to_string (53 + state->coordSys) : "another coordinate system";
    const auto inForce = copyOf (shown);
    for (const auto offset : {&ModalStateCls::workOffset, &ModalStateCls::axisOffset})
        if ((shown.*offset).ValidOrZero().IsZero()) // the program may have switched it off
            (*inForce).*offset = (*after).*offset;
    takeZeros (compare, *state, *inForce, *before, *after);
    if (undone)
        return "another zero";
    takeLengths (compare, *state, shown, *before, *after);
    if (! shown.toolOffsetForeign) // else that is the length of another tool
    {
        // Not const, or the overload for POSITION wouldn't match and the axes would be compared as
        // one value.
        POSITION length = toolOnMachine (skipped);
        const POSITION byHand = toolOnMachine (*after); // which the program may have switched off
        take (compare, length, shown.toolOffsetOn ? toolOnMachine (shown) : byHand, toolOnMachine (*before), byHand);
    }
    return undone ? "another tool length" : "";
}

bool RunOriginCls::HasNewHeight (const ModalStateCls& state) const
{
    constexpr double same = 0.0005; // mm
    // Both states convert the same machine place, so the difference comes from what they convert
    // with and not from where the tool stands now.
    return begin != nullptr &&
           std::abs (state.ToWork (begin->machinePosition).Z - begin->ToWork (begin->machinePosition).Z) > same;
}

} // namespace Interpreter
