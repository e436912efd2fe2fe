#include "interpreter/parser/RunOrigin.h"

#include <cmath>

namespace Interpreter
{

namespace
{

template <typename Value>
void GoBackUnlessChanged (Value& now, const Value& end, const Value& begin)
{
    if (now == end)
        now = begin;
}

/** Each axis for itself: a new zero in Z leaves X and Y to the run. */
void GoBackUnlessChanged (POSITION& now, const POSITION& end, const POSITION& begin)
{
    for (int axis = 0; axis < axisCount; ++axis)
        if (now.values[axis] == end.values[axis] || (std::isnan (now.values[axis]) && std::isnan (end.values[axis])))
            now.values[axis] = begin.values[axis];
}

/** The tool table is left out: what has been measured since stays measured. */
void GoBackUnlessChanged (ModalStateCls& now, const ModalStateCls& end, const ModalStateCls& begin)
{
    using State = ModalStateCls;
    const auto goBack = [&] (auto... fields)
    {
        const auto one = [&] (auto field) { GoBackUnlessChanged (now.*field, end.*field, begin.*field); };
        (one (fields), ...);
    };
    goBack (&State::units, &State::plane, &State::distanceMode, &State::arcCentreMode, &State::rotaryDistanceMode,
            &State::latheMode, &State::cycleReturnMode, &State::polarMode, &State::motionMode);
    goBack (&State::selectedTool, &State::currentTool, &State::toolOffsetOn, &State::toolOffset, &State::toolOffsetForeign,
            &State::toolOffsetSign, &State::toolOffsetTool, &State::coordSys);
    goBack (&State::workOffset, &State::axisOffset, &State::scaleCentreXYZ, &State::scaleXYZ, &State::scaleCentreUVW,
            &State::scaleUVW, &State::rotationCentreXYZ, &State::rotationAngleXYZ, &State::rotationCentreUVW,
            &State::rotationAngleUVW, &State::home1, &State::home2);
    goBack (&State::blendMode, &State::blendTolerance, &State::feedMode, &State::feedPerMinute, &State::feedPerRevolution,
            &State::spindleMode, &State::spindleSpeed, &State::spindleSurfaceSpeed, &State::spindleSpeedLimit);
    goBack (&State::motorsEnabled, &State::hardLimitsEnabled, &State::softLimitsEnabled, &State::feedOverrideEnabled,
            &State::spindleOverrideEnabled, &State::pauseEnabled, &State::thcOn, &State::thcValue, &State::thcFlag);
    goBack (&State::transformOn, &State::metaOn, &State::warpOn, &State::axisSwapOn);
    if (now.transform.IsEqual (end.transform))
        now.transform = begin.transform;
}

void GoBackUnlessChanged (CoordSysTable& now, const CoordSysTable& end, const CoordSysTable& begin)
{
    auto place = end.Begin();
    for (const CoordSysTableEntry* left = nullptr; end.Next (place, left);)
    {
        auto* entry = now.Find (left->number);
        const auto* old = begin.Find (left->number);
        if (entry != nullptr && old != nullptr)
        {
            GoBackUnlessChanged (entry->offsets, left->offsets, old->offsets);
            GoBackUnlessChanged (entry->rotation, left->rotation, old->rotation);
        }
        else if (entry != nullptr && entry->offsets == left->offsets && entry->rotation == left->rotation)
            now.Remove (left->number); // the run has made it
    }
}

} // namespace

void RunOriginCls::Forget()
{
    begin.reset();
    end.reset();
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
    end = std::make_unique<ModalStateCls>();
    end->CopyFrom (&left, false);
}

void RunOriginCls::GoBack (ModalStateCls& state) const
{
    if (begin == nullptr)
        return;
    GoBackUnlessChanged (state, *end, *begin);
    GoBackUnlessChanged (state.coordSysTable, end->coordSysTable, begin->coordSysTable);
    const auto* system = state.coordSysTable.Find (state.coordSys);
    state.coordSysOffset = system != nullptr ? system->offsets : POSITION();
    state.coordSysRotation = system != nullptr ? system->rotation : 0.0;
    state.machinePosition = begin->machinePosition;
    state.wayIn.BeginInTheOpen();
    state.MachineToWork();
}

} // namespace Interpreter
