/*
 * Translates the motor position into work and operator coordinates, for the interpreter on one
 * side and the operator's display on the other. UpdateModalState polls the controller and writes
 * place, limits and outputs into an interpreter state. UpdatePositions fills a copy of the views
 * and publishes it under viewsLock, from where GetViews hands out copies. Its work position
 * follows the values given to SetModalValues, as the program's own state may be ahead of the
 * motion. The pendant's latest report is kept under a lock of its own and goes stale with age.
 */
#include "motion/engine/MachineState.h"

#include "core/Clock.h"
#include "core/Live.h"
#include "interpreter/run/Program.h"
#include "interpreter/state/ProgramModes.h"
#include "motion/engine/EngineServices.h"
#include "motion/engine/MotorSteps.h"
#include "settings/Settings.h"

#include <juce_events/juce_events.h>

static constexpr double warpInterval = 250.0;  // ms: the correction is a search over all measured points
static constexpr double quietInterval = 100.0; // ms of motion before the distance to go is shown

// ---- The interpreter's view ----

/** The Z correction at a machine position; false when warping is off or has no value there. */
static bool findWarpZ (const Interpreter::ModalStateCls& state, bool warpOn, const POSITION& machine, double& z)
{
    z = 0.0;
    return warpOn && state.warpPoints.IsValid() && state.warpPoints.GetZOffset (VECTOR (machine.X, machine.Y, machine.Z), z);
}

// Motors rest on whole steps, so a programmed value seldom reads back exactly. Where a limit or
// the known place falls on the same motor step as the measured value, that exact number replaces
// it, so repeated reads add no drift.
POSITION MachineStateCls::GetPlace (const POSITION& known)
{
    const auto& settings = services.GetSettings();
    POSITION place = GetMotorPosition();
    for (int i = 0; i < axisCount; ++i)
    {
        const double perUnit = settings.motorStepsPerUnit[i];
        // The known place comes last, as it counts more than a limit.
        for (const double exact : {settings.motorLimitNeg[i], settings.motorLimitPos[i], known.values[i]})
            if (getMotorStep (exact, perUnit) == getMotorStep (place.values[i], perUnit))
                place.values[i] = exact;
    }
    return place;
}

// Returns true when the machine position differs from the one the state held. GetPlace keeps the
// old number while an axis stays on its motor step, so differences below a step don't count as
// movement. A null state gives false.
bool MachineStateCls::UpdateModalState (Interpreter::ModalStateCls* state)
{
    if (state == nullptr)
        return false;
    const auto* manager = juce::MessageManager::getInstanceWithoutCreating();
    if (manager != nullptr && manager->isThisTheMessageThread())
        CtrlPollIfFree(); // the engine may be waiting for a device that is gone
    else
        CtrlPollNow();

    // Taken after the poll, so that a slow controller doesn't keep others waiting for the state.
    const std::lock_guard<Interpreter::StateLock> guard (state->lock);
    const POSITION old = state->machinePosition;
    state->machinePosition = GetPlace (old);
    double warpZ = 0.0;
    findWarpZ (*state, state->warpOn, state->machinePosition, warpZ);
    state->workPosition = state->MachineToWork (state->machinePosition, true, true, true, warpZ);

    state->motorsEnabled = IsMotorsEnabled();
    state->hardLimitsEnabled = IsLimitsEnabled();
    state->softLimitsEnabled = readLive (services.GetSettings().softLimitsIgnore) == 0;
    state->outputs = GetOutputs();
    for (int i = 0; i < GetPwmMax(); ++i)
    {
        state->pwmFrequency[(size_t) i] = GetOutputFreq (i);
        state->pwmDuty[(size_t) i] = GetOutputDuty (i);
    }
    // While a program runs, its own modes tell what it has switched.
    const int mode = runState.load()->GetRunMode();
    if (IsInitialized() && (mode == RunStateCls::RunIdle || mode == RunStateCls::RunRequested))
        Interpreter::takeSwitches (*state, *this);
    return ! state->machinePosition.IsEqual (old);
}

double MachineStateCls::GetProgrammedSpindleSpeed() const
{
    const auto values = GetModalValues();
    return std::abs (values->spindleMode == ConstantSurfaceSpeed ? values->programSpindleRpm : values->spindleSpeed);
}

// Gives the published snapshot or, while there is none, a fresh copy of the program's values.
// viewsLock is released before state.lock is taken, so the two are not nested here. A caller's
// snapshot stays valid when SetModalValues replaces it.
std::shared_ptr<const ModalValues> MachineStateCls::GetModalValues() const
{
    {
        const std::lock_guard<std::mutex> guard (viewsLock);
        if (modalValues != nullptr)
            return modalValues;
    }
    const auto& state = services.GetProgram().state;
    const std::lock_guard<Interpreter::StateLock> guard (state.lock);
    return std::make_shared<const ModalValues> (state);
}

void MachineStateCls::SetModalValues (std::shared_ptr<const ModalValues> values)
{
    const std::lock_guard<std::mutex> guard (viewsLock);
    modalValues = std::move (values);
}

static POSITION toWork (const ModalValues& values, const POSITION& place, double warpZ)
{
    Interpreter::ModalStateCls state; // the program's own is ahead
    static_cast<ModalValues&> (state) = values;
    return state.MachineToWork (place, true, true, true, warpZ);
}

POSITION MachineStateCls::ToWork (const POSITION& place) const
{
    // Fetched before state.lock is taken below, as GetModalValues may take that lock itself.
    const auto values = GetModalValues();
    double warpZ = 0.0;
    {
        auto& state = services.GetProgram().state;
        const std::lock_guard<Interpreter::StateLock> guard (state.lock);
        findWarpZ (state, values->warpOn, place, warpZ);
    }
    return toWork (*values, place, warpZ);
}

// ---- The operator's views ----

void MachineStateCls::UpdatePositions()
{
    const POSITION motor = GetMotorPosition();
    const bool inches = services.GetSettings().units == 1;
    const auto values = GetModalValues();
    // Starting from the last views keeps distanceToGo as it was when UpdateDistanceToGo neither
    // clears nor recomputes it.
    Views next = GetViews();
    double warpZ = 0.0;
    {
        auto& state = services.GetProgram().state;
        const std::lock_guard<Interpreter::StateLock> guard (state.lock);
        warpZ = GetWarpZ (motor, values->warpOn);
        next.operatorPos = state.ToOperator (motor);
    }
    next.work = toWork (*values, motor, warpZ);
    next.motorUnits = motor.MmToInch (inches);
    next.workUnits = next.work.MmToInch (inches);
    next.operatorUnits = next.operatorPos.MmToInch (inches);
    UpdateDistanceToGo (next);

    const std::lock_guard<std::mutex> guard (viewsLock);
    views = next;
}

// The caller holds the program's state lock, as the search reads its warp points. The first call
// only starts both timers: with calls at 0, 100, 200 and 300 ms, the first search runs at 300.
// Switching warping on or off therefore shows with the same delay.
double MachineStateCls::GetWarpZ (const POSITION& motor, bool warpOn)
{
    const double now = Clock::Milliseconds();
    if (lastWarpTime < 0.0)
        lastWarpTime = lastQuietTime = now;
    if (now - lastWarpTime > warpInterval)
    {
        if (! findWarpZ (services.GetProgram().state, warpOn, motor, cachedWarpZ))
            cachedWarpZ = 0.0;
        lastWarpTime = now;
    }
    return cachedWarpZ;
}

/** Zero while idle, jogging, in the first moment of a motion, and from a stop on until the machine rests. */
void MachineStateCls::UpdateDistanceToGo (Views& next)
{
    const double now = Clock::Milliseconds();
    const auto& run = *runState.load();
    const int abort = run.GetAbortState();
    const int mode = run.GetRunMode();
    const bool idle = IsIdle();
    // Latched, because the abort state may change again before the machine rests; only idle clears
    // it.
    stopSeen = ! idle && (stopSeen || abort == RunStateCls::StopRequested || abort == RunStateCls::Stopped);

    if (idle || stopSeen || mode == RunStateCls::JogRequested || mode == RunStateCls::JogRunning)
    {
        lastQuietTime = now;
        next.distanceToGo.SetZero();
    }
    else if (now - lastQuietTime > quietInterval)
    {
        // Reached only after more than quietInterval without a reset: if the last one was at 1000
        // ms, the distance is still unchanged at 1100 and is computed at 1120.
        for (int i = 0; i < axisCount; ++i)
            next.distanceToGo.values[i] = targetPosition[i] - status.motorPosition[i];
    }
}

void MachineStateCls::SetTargetPosition (const POSITION* position)
{
    // A null position leaves the previous target in place.
    if (position != nullptr)
        for (int i = 0; i < axisCount; ++i)
            targetPosition[i] = position->values[i];
}

MachineStateCls::Views MachineStateCls::GetViews() const
{
    const std::lock_guard<std::mutex> guard (viewsLock);
    return views;
}

VECTOR MachineStateCls::GetDistanceLengths() const
{
    const POSITION d = GetDistanceToGo();
    return {d.GetGroup (0).Length(), d.GetGroup (1).Length(), d.GetGroup (2).Length()};
}

// ---- The USB pendant ----

void MachineStateCls::SetPendantState (const PendantState& state)
{
    const std::lock_guard<std::mutex> guard (pendantLock);
    pendant = state;
    // A report that claims release but still carries a velocity, say 0.5, is stored as not
    // released.
    pendant.released = state.released && state.velocity == 0.0;
    pendantTime = Clock::Seconds();
}

// A report older than patience, say 0.3 s, loses its velocity, so it asks for no motion. It also
// reads as not released, so JogDeviceCls::ReadController goes on counting the pendant as held:
// silence is not taken for letting go.
MachineStateCls::PendantState MachineStateCls::GetPendantState() const
{
    constexpr double patience = 0.25; // s; a driver that is held up must not keep the axis going
    const std::lock_guard<std::mutex> guard (pendantLock);
    auto state = pendant;
    if (Clock::Seconds() - pendantTime > patience)
    {
        state.velocity = 0.0;
        state.released = false; // unknown
    }
    return state;
}
