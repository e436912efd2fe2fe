/*
 * Looks after what is left of a line and after the return to a saved modal state. ExecCheck comes
 * after the commands and fails on codes and words that are still there. Restoring has two parts:
 * RestoreModalStateSet puts back modes, feed and spindle speed, and RestoreModalStateCmd puts back
 * the switches, in one call or step by step. Both compare the live state with the saved one, so
 * that equal switches and modes cause no command.
 */
#include "interpreter/exec/LineExec.h"
#include "interpreter/read/Numbers.h"

namespace Interpreter
{

/** Reports the words of the line that were not used. */
int LineExecCls::ExecCheck()
{
    // A negative entry means that the group holds no code to be done. The first code found ends
    // the check, so one message names one command.
    for (int code : words.gCodes)
        if (code >= 0)
            return Fail ("ExecCheck", "Command '%s' is not implemented", GCodeText (code).c_str());
    for (int code : words.mCodes)
        if (code >= 0)
            return Fail ("ExecCheck", "Command '%s' is not implemented", MCodeText (code).c_str());
    if (const std::string letters = WordLetters(); ! letters.empty())
        return Fail ("ExecCheck", "Word '%s' without command that uses it", letters.c_str());
    return 0;
}

std::string LineExecCls::WordLetters() const
{
    std::string letters;
    if (words.hasN)
        letters += 'N';
    // Each letter here has to be one that Find knows, since its result is used at once. N is
    // handled apart because it has a flag of its own.
    for (const char* letter = "FSTXYZABCUVWIJKPQRDEHL@^M"; *letter != 0; ++letter)
        if (words.Find (*letter)->present)
            letters += *letter;
    return letters;
}

bool LineExecCls::HasAxisWords() const
{
    for (int axis = 0; axis < axisCount; ++axis)
        if (words.Axis (axis).present)
            return true;
    return false;
}

bool LineExecCls::HasOtherWords() const
{
    return words.H.present || words.L.present || words.PolarDist.present || words.PolarAngle.present || words.M.present;
}

// The caller chooses what an axis without a word reads as: 0, or a value that marks it as not
// given.
POSITION LineExecCls::AxisWordsPosition (double absent) const
{
    POSITION axes = POSITION::Same (absent);
    for (int axis = 0; axis < axisCount; ++axis)
        if (const LineWord& word = words.Axis (axis); word.present)
            axes.values[axis] = word.value;
    return axes;
}

// ---- Back to a saved state ----

/** Each difference is set by its own operation, so that everything that hangs on it happens too. */
int LineExecCls::RestoreModalStateSet (const ModalValues& saved)
{
    ModalStateCls& state = *modalState;
    // Equal values count as done without calling the setter. Setters return 0 when they succeed.
    const auto restore = [this] (auto now, auto wanted, auto set) { return now == wanted || (this->*set) (wanted) == 0; };

    const auto restoreCompensation = [&]
    {
        return (state.toolCompMode == saved.toolCompMode && state.toolCompDiameter == saved.toolCompDiameter) ||
               Cmd_ToolCompensation (saved.toolCompMode, saved.toolCompDiameter) == 0;
    };
    // The other planes refuse to be set while a compensation runs.
    const bool compensationFirst = saved.toolCompMode == 0;

    // The chain runs in this order and stops at the first failure; what was set before it stays
    // set. A compensation that has to end does so ahead of the plane, one that has to run is
    // started after plane and tool offset.
    const bool good =
        restore (state.units, saved.units, &LineExecCls::Set_Units) && (! compensationFirst || restoreCompensation()) &&
        restore (state.plane, saved.plane, &LineExecCls::Set_Plane) &&
        restore (state.distanceMode, saved.distanceMode, &LineExecCls::Set_DistanceMode) &&
        restore (state.arcCentreMode, saved.arcCentreMode, &LineExecCls::Set_DistanceModeIJK) &&
        restore (state.rotaryDistanceMode, saved.rotaryDistanceMode, &LineExecCls::Set_DistanceModeABC) &&
        restore (state.latheMode, saved.latheMode, &LineExecCls::Set_LatheMode) &&
        restore (state.cycleReturnMode, saved.cycleReturnMode, &LineExecCls::Set_CycleReturn) &&
        restore (state.polarMode, saved.polarMode, &LineExecCls::Set_PolarMode) &&
        restore (state.toolOffsetOn, saved.toolOffsetOn, &LineExecCls::Set_ToolOffsetEnabled) &&
        (compensationFirst || restoreCompensation()) &&
        restore ((unsigned) state.coordSys, (unsigned) saved.coordSys, &LineExecCls::Set_CoordinateSystemSelected) &&
        ((state.blendMode == saved.blendMode && state.blendTolerance == saved.blendTolerance) ||
         Cmd_MotionMode (saved.blendMode, saved.blendTolerance) == 0);
    if (! good)
        return Trace ("RestoreModalStateSet");

    RestoreFeed (saved);
    return RestoreSpindleSpeed (saved) ? 0 : Trace ("RestoreModalStateSet");
}

void LineExecCls::RestoreFeed (const ModalValues& saved)
{
    ModalStateCls& state = *modalState;
    const auto feedOf = [] (const ModalValues& s) {
        return s.feedMode == 0 ? s.feedPerMinute : s.feedMode == 1 ? s.feedInverseTime : s.feedPerRevolution;
    };

    // The mode comes first, so that feedOf reads the same field from both states. Otherwise a feed
    // per minute could be compared with an inverse time.
    state.feedMode = saved.feedMode;
    if (feedOf (state) != feedOf (saved))
        Set_FeedRate (feedOf (saved));
    // Set_FeedRate is given the active feed only. The direct copy also brings back the feeds of
    // the other two modes and has the last word on the active one.
    state.feedPerMinute = saved.feedPerMinute;
    state.feedInverseTime = saved.feedInverseTime;
    state.feedPerRevolution = saved.feedPerRevolution;
    state.feedUnits = saved.feedUnits;
}

bool LineExecCls::RestoreSpindleSpeed (const ModalValues& saved)
{
    ModalStateCls& state = *modalState;
    const auto speedOf = [] (const ModalValues& s)
    { return s.spindleMode == ConstantRpm ? s.spindleSpeed : s.spindleSurfaceSpeed; };

    // The mode has to be in place before the comparison, because speedOf picks the rpm or the
    // surface speed by it.
    state.spindleMode = saved.spindleMode;
    state.spindleSpeedLimit = saved.spindleSpeedLimit;
    // The command goes out only while the spindle is in the same state as when the values were
    // saved. Otherwise the numbers are taken over without a command.
    if (state.spindleState == saved.spindleState && speedOf (state) != speedOf (saved) && Cmd_SpindleSpeed (speedOf (saved)) != 0)
        return false;
    state.spindleSpeed = saved.spindleSpeed;
    state.spindleSurfaceSpeed = saved.spindleSurfaceSpeed;
    return true;
}

// Ties a flag to the command that sets it, so that one loop can compare and restore a whole table.
// A new switch needs only a new row.
struct StateSwitch
{
    bool ModalValues::*value;
    int (LineExecCls::*command) (bool);
};

/** What leads the program's moves to other places on the machine. True when something was switched. */
bool LineExecCls::RestoreWaySwitches (const ModalValues& saved, bool all)
{
    static const StateSwitch switches[] = {
        {&ModalValues::transformOn, &LineExecCls::Cmd_TransformationEnable},
        {&ModalValues::metaOn, &LineExecCls::Cmd_MetaEnable},
        {&ModalValues::warpOn, &LineExecCls::Cmd_WarpEnable},
        {&ModalValues::axisSwapOn, &LineExecCls::Cmd_SwapEnable},
    };
    bool switched = false;
    // Without all, the first difference is the only one handled in this call, and later rows wait
    // for the next.
    for (const StateSwitch& item : switches)
        if ((all || ! switched) && modalState->*item.value != saved.*item.value)
        {
            (this->*item.command) (saved.*item.value);
            switched = true;
        }
    return switched;
}

/** The switches of the machine, all at once or, for a machine that stops at each, one a call until done. */
int LineExecCls::RestoreModalStateCmd (const ModalValues& saved, bool all, bool& done)
{
    const ModalStateCls& state = *modalState;
    // done stays false in a call that returns early. Without all, two switches that differ take
    // three calls: one for each switch, and a third that finds nothing left and reports done.
    done = false;

    static const StateSwitch switches[] = {
        {&ModalValues::motorsEnabled, &LineExecCls::Cmd_MotorsEnable},
        {&ModalValues::hardLimitsEnabled, &LineExecCls::Cmd_LimitsHardEnable},
        {&ModalValues::softLimitsEnabled, &LineExecCls::Cmd_LimitsSoftEnable},
        {&ModalValues::feedOverrideEnabled, &LineExecCls::Cmd_FeedOverrideEnable},
        {&ModalValues::spindleOverrideEnabled, &LineExecCls::Cmd_SpindleOverrideEnable},
        {&ModalValues::pauseEnabled, &LineExecCls::Cmd_PauseEnable},
    };

    for (const StateSwitch& item : switches)
        if (state.*item.value != saved.*item.value)
        {
            if ((this->*item.command) (saved.*item.value) != 0)
                return Trace ("RestoreModalStateCmd");
            if (! all)
                return 0;
        }
    // One command sets all three values, so a difference in any of them sends the three together.
    if (state.thcOn != saved.thcOn || state.thcValue != saved.thcValue || state.thcFlag != saved.thcFlag)
    {
        Cmd_THC (saved.thcOn, saved.thcFlag, saved.thcValue);
        if (! all)
            return 0;
    }
    // The call stands first in the condition because it has to run whatever all says.
    if (RestoreWaySwitches (saved, all) && ! all)
        return 0;
    done = true;
    return 0;
}

} // namespace Interpreter
