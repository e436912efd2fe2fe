/*
 * Carries out the commands that change speed factors, machine switches and the jog speed. Factors
 * and the jog speed are clamped and written live into the settings. Motors and hard limits are
 * queued as motion records first and then mirrored in the program's modal state under its lock, so
 * that both sides agree. Most commands take an optional number: with it they set a value, without
 * it they reset, step or toggle. Switches also refresh the shown commands that depend on them.
 */
#include "app/commands/CommandIds.h"
#include "app/commands/CommandTable.h"
#include "app/core/Globals.h"
#include "core/Live.h"
#include "interpreter/run/Program.h"
#include "motion/engine/MachineState.h"
#include "motion/engine/MotionEngine.h"

namespace
{
MachineStateCls& machine()
{
    return *Globals().machineState;
}

// The argument, or what holds without one. False for an argument that is no number.
bool valueOr (const CommandArgsStruct* args, double without, double& value)
{
    // A null pointer or an argument of another kind counts as none and gives the default. The
    // value is written even when the result is false.
    value = args != nullptr && args->kind == CommandArgsStruct::Value ? args->value : without;
    return std::isfinite (value);
}

// One override as pointers to members of the settings, so that traverse, feed and spindle share
// the same clamping and stepping. The limits and the step are looked up at the call, so a changed
// setting holds from the next command on.
struct Factor
{
    double SettingsStruct::*value;
    double SettingsStruct::*min;
    double SettingsStruct::*max;
    double SettingsStruct::*step;

    // The maximum first: a minimum above it wins.
    bool Set (double wanted) const
    {
        auto& s = Settings();
        // A factor out of range is clamped, not refused: with limits of 0.5 and 2.0, a wanted 2.3
        // is stored as 2.0 and 0.2 as 0.5.
        writeLive (s.*value, std::max (s.*min, std::min (s.*max, wanted)));
        return true;
    }

    bool Reset (const CommandArgsStruct* args) const
    {
        double wanted;
        // With an argument the reset sets the factor to that value. The limits hold here too, so
        // 1.0 is reached only if they allow it.
        return valueOr (args, 1.0, wanted) && Set (wanted);
    }

    bool Change (const CommandArgsStruct* args, double sign) const
    {
        double by;
        // From 1.0 with a step of 0.1, a decrease asks for 1.0 + -1.0 * 0.1 = 0.9. A negative
        // argument turns the direction round. At a limit the factor stays put and the result is
        // still true.
        return valueOr (args, Settings().*step, by) && Set (readLive (Settings().*value) + sign * by);
    }
};

using S = SettingsStruct;
constexpr Factor traverse{&S::speedTraverseOverride, &S::uiSpeedOverrideTraverseMin, &S::uiSpeedOverrideTraverseMax,
                          &S::uiSpeedOverrideTraverseStep};
constexpr Factor feed{&S::speedFeedOverride, &S::uiSpeedOverrideFeedMin, &S::uiSpeedOverrideFeedMax, &S::uiSpeedOverrideFeedStep};
constexpr Factor spindle{&S::speedSpindleOverride, &S::uiSpindleOverrideMin, &S::uiSpindleOverrideMax, &S::uiSpindleOverrideStep};

bool isSet (double value)
{
    // Switch arguments arrive as doubles: whatever is not practically zero means on, so -1 is on
    // as well.
    return std::abs (value) >= 1e-13;
}
}

// clang-format off
bool CommandsCls::machine_OverrideTraverseReset (CommandArgsStruct* args) { return traverse.Reset (args); }
bool CommandsCls::machine_OverrideTraverseIncrease (CommandArgsStruct* args) { return traverse.Change (args, 1.0); }
bool CommandsCls::machine_OverrideTraverseDecrease (CommandArgsStruct* args) { return traverse.Change (args, -1.0); }
bool CommandsCls::machine_OverrideFeedReset (CommandArgsStruct* args) { return feed.Reset (args); }
bool CommandsCls::machine_OverrideFeedIncrease (CommandArgsStruct* args) { return feed.Change (args, 1.0); }
bool CommandsCls::machine_OverrideFeedDecrease (CommandArgsStruct* args) { return feed.Change (args, -1.0); }
// clang-format on

// The turning spindle follows at once.
bool CommandsCls::SpindleFactorChanged (bool changed)
{
    // A refused argument changed nothing, so there is nothing to apply then.
    if (changed)
        machine_ApplySpindleOverride();
    return changed;
}

// clang-format off
bool CommandsCls::machine_OverrideSpindleReset (CommandArgsStruct* args) { return SpindleFactorChanged (spindle.Reset (args)); }
bool CommandsCls::machine_OverrideSpindleIncrease (CommandArgsStruct* args) { return SpindleFactorChanged (spindle.Change (args, 1.0)); }
bool CommandsCls::machine_OverrideSpindleDecrease (CommandArgsStruct* args) { return SpindleFactorChanged (spindle.Change (args, -1.0)); }
// clang-format on

bool CommandsCls::machine_OverrideSpeedEnable (CommandArgsStruct* args)
{
    double on;
    // The default is the opposite of the present state, so a call without an argument toggles: an
    // enabled override gives 0.0, which isSet takes as off.
    if (! valueOr (args, ! machine().IsSpeedOverrideEnabled(), on))
        return false;
    machine().SetSpeedOverrideEnabled (isSet (on));
    RefreshShown ({Command::speedOverride});
    return true;
}

bool CommandsCls::machine_OverrideSpindleEnable (CommandArgsStruct* args)
{
    double on;
    if (! valueOr (args, ! machine().IsSpindleOverrideEnabled(), on))
        return false;
    machine().SetSpindleOverrideEnabled (isSet (on));
    // Must come after the switch, so that the spindle is worked out with the new state.
    machine_ApplySpindleOverride();
    RefreshShown ({Command::spindleOverride});
    return true;
}

bool CommandsCls::machine_PauseEnable (CommandArgsStruct* args)
{
    double on;
    if (IsEditGesture() || ! valueOr (args, ! machine().IsPauseEnabled(), on))
        return false;
    machine().SetPauseEnabled (isSet (on));
    // Two shown commands depend on this switch.
    RefreshShown ({Command::pauseOrGoOn, Command::pauseEnable});
    return true;
}

bool CommandsCls::ToggleSetting (CommandID id, int& setting)
{
    if (IsEditGesture())
        return false;
    // Anything but 0 counts as on, so a stored 2 goes back to 0, not to 1.
    writeLive (setting, setting == 0 ? 1 : 0);
    RefreshShown ({id});
    return true;
}

bool CommandsCls::machine_PauseOptional()
{
    return ToggleSetting (Command::pauseOptional, Settings().pauseOptionalEnabled);
}
bool CommandsCls::machine_SingleStep()
{
    return ToggleSetting (Command::singleStep, Settings().singleStepEnabled);
}

// Motors and hard limits share this path, with the flag given as a pointer to member. The record
// is queued first, and the flag changes only when the queue took it; otherwise the interpreter
// would believe in a switch that never reached the motion side.
bool CommandsCls::SwitchMachine (CommandID id, MotionCmd::Type type, bool on, bool Interpreter::ModalStateCls::*flag)
{
    if (IsEditGesture() || ! AreEnabled ({id}))
        return false;
    const bool taken = QueueRecord (type,
                                    [&] (MotionCmd::Data& record)
                                    {
                                        record.onOff.on = on;
                                        record.onOff.immediate = 1;
                                    });
    if (! taken)
        return false;
    {
        auto& state = Globals().program->state;
        // Held for the flag alone and released before RefreshShown runs.
        const std::lock_guard<Interpreter::StateLock> guard (state.lock);
        state.*flag = on;
    }
    RefreshShown ({id});
    return true;
}

bool CommandsCls::machine_MotorsEnable (bool enable)
{
    return SwitchMachine (Command::motorsEnable, MotionCmd::MotorsEnable, enable, &Interpreter::ModalStateCls::motorsEnabled);
}

int CommandRun::ToggleMotors (CommandsCls& commands, CommandID, CommandArgsStruct*)
{
    // Toggles from what the machine reports, not from the modal flag that SwitchMachine sets.
    return commands.machine_MotorsEnable (! machine().IsMotorsEnabled()) ? 1 : 0;
}

// Returns false even when done, like machine_ProbeTrigger and machine_THC: callers expect that.
bool CommandsCls::machine_HardLimitsEnable (CommandArgsStruct* args)
{
    double on;
    if (valueOr (args, ! machine().IsLimitsEnabled(), on))
        SwitchMachine (Command::hardLimits, MotionCmd::LimitsHardEnable, isSet (on),
                       &Interpreter::ModalStateCls::hardLimitsEnabled);
    return false;
}

// The argument 1 switches the soft limits off: callers rely on that.
bool CommandsCls::machine_SoftLimitsEnable (CommandArgsStruct* args)
{
    constexpr int inForce = 0, ignored = 3;
    auto& setting = Settings().softLimitsIgnore;
    double ignore;
    // The setting says that limits are ignored, so its sense is the reverse of softLimitsEnabled.
    // Without an argument, a stored 0 gives 1.0, which writes 3 and clears the flag; the next call
    // finds 3, gets 0.0 and puts the limits in force again.
    if (IsEditGesture() || ! valueOr (args, setting == inForce, ignore))
        return false;
    // Unlike isSet, a negative argument counts as zero here.
    writeLive (setting, ignore > 0.0 ? ignored : inForce);
    {
        auto& state = Globals().program->state;
        const std::lock_guard<Interpreter::StateLock> guard (state.lock);
        state.softLimitsEnabled = setting == inForce;
    }
    RefreshShown ({Command::softLimits});
    return true;
}

bool CommandsCls::machine_ProbeTrigger()
{
    // The type says it all, so the callback leaves the record as it is.
    if (! IsEditGesture() && AreEnabled ({Command::probeTrigger}))
        QueueRecord (MotionCmd::ProbeTrigger, [] (MotionCmd::Data&) {});
    return false;
}

// The three commands below pass flag 1 with a step of 1, -1 or 0. The flag is narrowed to eight
// bits, so only 0 to 255 pass unchanged.
bool CommandsCls::machine_THC (int flag, int step)
{
    if (! IsEditGesture() && Globals().uiUp)
        QueueRecord (MotionCmd::THCTrigger,
                     [&] (MotionCmd::Data& record)
                     {
                         record.thcTrigger.on = uint8_t (flag);
                         record.thcTrigger.value = step;
                     });
    return false;
}

// clang-format off
bool CommandsCls::machine_THCInc() { return AreEnabled ({Command::thcInc}) && machine_THC (1, 1); }
bool CommandsCls::machine_THCDec() { return AreEnabled ({Command::thcDec}) && machine_THC (1, -1); }
bool CommandsCls::machine_THCStop() { return AreEnabled ({Command::thcStop}) && machine_THC (1, 0); }
// clang-format on

static bool setJogSpeed (double speed)
{
    // The clamp below would turn a NaN into 0.01 and an infinite speed into the maximum instead of
    // refusing them.
    if (! std::isfinite (speed))
        return false;
    // The maximum is applied last and wins if it lies below 0.01.
    writeLive (Settings().jogSpeed, std::min (Settings().motionMaxSpeed, std::max (0.01, speed)));
    return true;
}

bool CommandsCls::jog_JogSpeedSet (CommandArgsStruct* args)
{
    return args != nullptr && args->kind == CommandArgsStruct::Value && setJogSpeed (args->value);
}

bool CommandsCls::jog_JogSpeedIncrease()
{
    // Steps by a factor, not by an amount: 100 becomes 110, and a decrease leads back to 100
    // unless a limit cut in.
    return setJogSpeed (readLive (Settings().jogSpeed) * 1.1);
}
bool CommandsCls::jog_JogSpeedDecrease()
{
    return setJogSpeed (readLive (Settings().jogSpeed) / 1.1);
}
