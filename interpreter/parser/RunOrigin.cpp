#include "interpreter/parser/RunOrigin.h"

#include <cmath>

namespace Interpreter
{

namespace
{

enum Rule
{
    GoesBack,   // to the begin, what is still as the end has left it
    IsRepeated, // what has been changed from the begin to the end
};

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

template <Rule rule, typename Value>
void take (Value& now, const Value& begin, const Value& end)
{
    if (rule == GoesBack && isSame (now, end))
        now = begin;
    else if (rule == IsRepeated && ! isSame (begin, end))
        now = end;
}

/** Each axis for itself: a new zero in Z leaves X and Y to the run. */
template <Rule rule>
void take (POSITION& now, const POSITION& begin, const POSITION& end)
{
    for (int axis = 0; axis < axisCount; ++axis)
        take<rule> (now.values[axis], begin.values[axis], end.values[axis]);
}

/** The tool table is left out: what has been measured since stays measured. */
template <Rule rule>
void take (ModalStateCls& now, const ModalStateCls& begin, const ModalStateCls& end)
{
    using State = ModalStateCls;
    const auto all = [&] (auto... fields) { (take<rule> (now.*fields, begin.*fields, end.*fields), ...); };
    all (&State::units, &State::plane, &State::distanceMode, &State::arcCentreMode, &State::rotaryDistanceMode, &State::latheMode,
         &State::cycleReturnMode, &State::polarMode, &State::motionMode);
    all (&State::selectedTool, &State::currentTool, &State::toolOffsetOn, &State::toolOffset, &State::toolOffsetForeign,
         &State::toolOffsetSign, &State::toolOffsetTool, &State::coordSys);
    all (&State::workOffset, &State::axisOffset, &State::scaleCentreXYZ, &State::scaleXYZ, &State::scaleCentreUVW,
         &State::scaleUVW, &State::rotationCentreXYZ, &State::rotationAngleXYZ, &State::rotationCentreUVW,
         &State::rotationAngleUVW, &State::home1, &State::home2);
    all (&State::blendMode, &State::blendTolerance, &State::feedMode, &State::feedPerMinute, &State::feedPerRevolution,
         &State::spindleMode, &State::spindleSpeed, &State::spindleSurfaceSpeed, &State::spindleSpeedLimit);
    all (&State::motorsEnabled, &State::hardLimitsEnabled, &State::softLimitsEnabled, &State::feedOverrideEnabled,
         &State::spindleOverrideEnabled, &State::pauseEnabled, &State::thcOn, &State::thcValue, &State::thcFlag);
    all (&State::transformOn, &State::metaOn, &State::warpOn, &State::axisSwapOn, &State::transform);

    auto place = end.coordSysTable.Begin();
    for (const CoordSysTableEntry* left = nullptr; end.coordSysTable.Next (place, left);)
    {
        auto* entry = now.coordSysTable.Find (left->number);
        const auto* old = begin.coordSysTable.Find (left->number);
        if (entry != nullptr && old != nullptr)
        {
            take<rule> (entry->offsets, old->offsets, left->offsets);
            take<rule> (entry->rotation, old->rotation, left->rotation);
        }
        else if (rule == IsRepeated)
            now.coordSysTable.Store (*left);
        else if (entry != nullptr && entry->offsets == left->offsets && entry->rotation == left->rotation)
            now.coordSysTable.Remove (left->number); // the run has made it
    }
    const auto* system = now.coordSysTable.Find (now.coordSys);
    now.coordSysOffset = system != nullptr ? system->offsets : POSITION();
    now.coordSysRotation = system != nullptr ? system->rotation : 0.0;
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
    halts.clear();
    halted = nullptr;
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

void RunOriginCls::GoBack (ModalStateCls& state, const LineListCls& lines)
{
    if (begin == nullptr || ! FindHalts (lines))
    {
        Forget();
        return;
    }
    now = copyOf (state);
    const double limit = state.GetHighestZ (state.GetSettings()), here = state.machinePosition.Z;
    take<GoesBack> (state, *begin, *end);
    // With a longer tool, and a zero for it, the place lies higher; but not above the machine.
    auto& place = state.machinePosition;
    place = begin->machinePosition;
    const double room = std::isfinite (limit) ? limit : std::max (here, place.Z);
    place.Z = std::max (place.Z, std::min (room, state.ToMachine (begin->ToWork (place)).Z));
    state.wayIn.BeginInTheOpen();
    state.MachineToWork();
}

/** The program may have been changed in between. False when a halt isn't there any more. */
bool RunOriginCls::FindHalts (const LineListCls& lines)
{
    std::map<int, HaltStates> found;
    for (auto& [line, halt] : halts)
    {
        const int count = lines.GetLineCount();
        int distance = 0;
        const auto isThere = [&, text = halt.text] (int at) { return at >= 0 && at < count && lines.GetLine (at) == text; };
        while (distance < count && ! isThere (line - distance) && ! isThere (line + distance))
            ++distance;
        if (distance == count)
            return false;
        found[isThere (line - distance) ? line - distance : line + distance] = std::move (halt);
    }
    halts = std::move (found);
    return true;
}

void RunOriginCls::Halt (int line, const LineListCls& lines, const ModalStateCls& state)
{
    halted = &halts[line];
    *halted = {line >= 0 && line < lines.GetLineCount() ? lines.GetLine (line) : "", copyOf (state), nullptr};
}

void RunOriginCls::GoOn (const ModalStateCls& state)
{
    if (auto* halt = std::exchange (halted, nullptr))
        halt->end = copyOf (state);
}

void RunOriginCls::PassHalt (int line, ModalStateCls& state) const
{
    const auto halt = halts.find (line);
    if (halt == halts.end() || halt->second.end == nullptr || now == nullptr)
        return;
    take<IsRepeated> (state, *halt->second.begin, *halt->second.end);
    take<IsRepeated> (state, *end, *now); // what has been changed since the run holds everywhere
    state.MachineToWork();
}

} // namespace Interpreter
