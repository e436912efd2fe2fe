#include "interpreter/parser/RunOrigin.h"

#include <cmath>

namespace Interpreter
{

namespace
{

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
         &State::cycleReturnMode, &State::polarMode, &State::motionMode);
    all (&State::blendMode, &State::blendTolerance, &State::feedMode, &State::feedPerMinute, &State::feedPerRevolution,
         &State::spindleMode, &State::spindleSpeed, &State::spindleSurfaceSpeed, &State::spindleSpeedLimit);
    all (&State::motorsEnabled, &State::hardLimitsEnabled, &State::softLimitsEnabled, &State::feedOverrideEnabled,
         &State::spindleOverrideEnabled, &State::pauseEnabled, &State::thcOn, &State::thcValue, &State::thcFlag);
    all (&State::metaOn, &State::warpOn, &State::axisSwapOn);
}

/** The tool table is left out: what has been measured since stays measured. */
template <typename Rule, typename... States>
void takeZeros (const Rule& rule, ModalStateCls& state, const States&... others)
{
    using State = ModalStateCls;
    const auto one = [&] (auto field) { take (rule, state.*field, others.*field...); };
    const auto all = [&] (auto... fields) { (one (fields), ...); };
    all (&State::selectedTool, &State::currentTool, &State::toolOffsetOn, &State::toolOffset, &State::toolOffsetForeign,
         &State::toolOffsetSign, &State::toolOffsetTool, &State::coordSys);
    all (&State::workOffset, &State::axisOffset, &State::scaleCentreXYZ, &State::scaleXYZ, &State::scaleCentreUVW,
         &State::scaleUVW, &State::rotationCentreXYZ, &State::rotationAngleXYZ, &State::rotationCentreUVW,
         &State::rotationAngleUVW, &State::home1, &State::home2, &State::transformOn, &State::transform);

    auto place = state.coordSysTable.Begin();
    for (CoordSysTableEntry* entry = nullptr; state.coordSysTable.Next (place, entry);)
    {
        const auto find = [&] (const ModalStateCls& other)
        {
            const auto* found = other.coordSysTable.Find (entry->number);
            return found != nullptr ? *found : CoordSysTableEntry();
        };
        take (rule, entry->offsets, find (others).offsets...);
        take (rule, entry->rotation, find (others).rotation...);
    }
    const auto* system = state.coordSysTable.Find (state.coordSys);
    state.coordSysOffset = system != nullptr ? system->offsets : POSITION();
    state.coordSysRotation = system != nullptr ? system->rotation : 0.0;
}

/** He has changed it at a halt, and no line of the program since. */
template <typename Value>
bool isOperators (const Value& then, const Value& since, const Value& atEnd)
{
    return ! isSame (then, since) && isSame (since, atEnd);
}

std::unique_ptr<ModalStateCls> copyOf (const ModalStateCls& state)
{
    auto copy = std::make_unique<ModalStateCls>();
    copy->CopyFrom (&state, false);
    return copy;
}

} // namespace

void RunOriginCls::Forget()
{
    begin.reset();
    end.reset();
    now.reset();
    ForgetHalts();
}

void RunOriginCls::ForgetHalts()
{
    halted.reset();
    before.reset();
    after.reset();
}

void RunOriginCls::Keep (std::unique_ptr<ModalStateCls> begun, const ModalStateCls& left, const std::wstring& file,
                         bool reachedEnd, bool fromLine)
{
    if (begun == nullptr) // not a line of it was read
        return;
    if (reachedEnd && ! (fromLine && IsOf (file)))
    {
        Forget();
        return;
    }
    program = file;
    begin = std::move (begun);
    end = copyOf (left);
}

void RunOriginCls::GoBack (ModalStateCls& state)
{
    if (begin == nullptr)
        return;
    now = copyOf (state);
    const auto unlessChanged = [] (auto& value, const auto& atBegin, const auto& atEnd)
    {
        if (isSame (value, atEnd))
            value = atBegin;
    };
    takeModes (unlessChanged, state, *begin, *end);
    takeZeros (unlessChanged, state, *begin, *end);
    KeepZeros (state);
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
    if (before == nullptr)
    {
        before = copyOf (*halted);
        after = copyOf (*halted);
    }
    const auto changes = [] (auto& value, const auto& then, const auto& since)
    {
        if (! isSame (then, since))
            value = since;
    };
    takeZeros (changes, *after, *halted, state);
    halted.reset();
}

void RunOriginCls::KeepZeros (ModalStateCls& state) const
{
    if (before == nullptr)
        return;
    takeZeros (
        [] (auto& value, const auto& then, const auto& since, const auto& atEnd, const auto& inForce)
        {
            if (isOperators (then, since, atEnd))
                value = inForce;
        },
        state, *before, *after, *end, *now);
}

bool RunOriginCls::HasKeptZeros (const ModalStateCls& state) const
{
    bool kept = true;
    if (before != nullptr && now != nullptr)
        takeZeros ([&kept] (const auto& value, const auto& then, const auto& since, const auto& atEnd, const auto& inForce)
                   { kept = kept && (! isOperators (then, since, atEnd) || isSame (value, inForce)); },
                   *copyOf (state), *before, *after, *end, *now);
    return kept;
}

bool RunOriginCls::HasNewHeight (const ModalStateCls& state) const
{
    constexpr double same = 0.0005; // mm
    return begin != nullptr &&
           std::abs (state.ToWork (begin->machinePosition).Z - begin->ToWork (begin->machinePosition).Z) > same;
}

} // namespace Interpreter
