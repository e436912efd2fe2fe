/*
 * Executes the words of a line that change state instead of moving axes: modes, feed, spindle,
 * coolant, tool, enables and blending. An Exec method takes its code or value from words, passes
 * it to a Set_ or Cmd_ method, and then marks it as used, a code by -1 and a word by clearing
 * present. The Set_ and Cmd_ methods write modalState; those that concern the machine also push a
 * record to cmdQueue, if there is a commandConsumer. A result other than 0 means failure and ends
 * the line's execution here, with the failing word still in place in most cases.
 */
#include "core/Live.h"
#include "interpreter/exec/ExecWords.h"
#include "interpreter/exec/LineExec.h"
#include "interpreter/read/CodeTables.h"
#include "interpreter/state/ProgramModes.h"
#include "settings/Settings.h"

namespace Interpreter
{

// A NaN changes neither bound, because both comparisons with it are false and the old bound is
// kept.
static void Widen (double& lowest, double& highest, double value)
{
    lowest = std::min (lowest, value);
    highest = std::max (highest, value);
}

// Only M3 and M4 count. With M5, or with no code in the group, ExecSpindleSpeed does not hold S
// back.
bool StartsSpindle (const LineWordsStruct& words)
{
    const int code = words.mCodes[MGroupSpindle];
    return code == 3 || code == 4;
}

/** A group whose codes only choose a value of one mode. */
struct LineExecCls::ModeStep
{
    // Index into words.gCodes, where -1 means that the line has no code of this group.
    int group;
    int (LineExecCls::*set) (int);
    struct
    {
        // A code is ten times the G number, so G20 is 200 and G90.1 is 901. Places left out in a
        // table row are filled with zeros and would match code 0, which is G0. A group that can
        // hold code 0 therefore needs all four places filled.
        int code, value;
    } choices[4];
};

// Looks the group's code up in the choices and hands the matching value to the setter. The code
// becomes -1 only after the setter has succeeded; a code that is not in the row is an error and
// stays as it is.
int LineExecCls::ExecModeStep (const ModeStep& step)
{
    int& code = words.gCodes[step.group];
    if (code < 0)
        return 0;

    for (const auto& choice : step.choices)
    {
        if (choice.code != code)
            continue;
        if ((this->*step.set) (choice.value) != 0)
            return Trace ("ExecCode");
        code = -1;
        return 0;
    }
    return Fail ("ExecCode", "Unexpected");
}

// Applies the modes before the numbers that depend on them: F needs units and feed mode, and S
// needs units and spindle mode. The first failure ends the chain, and what was set before it stays
// set.
int LineExecCls::ExecModes()
{
    static const ModeStep modeSteps[] = {
        {GroupUnits, &LineExecCls::Set_Units, {{200, 1}, {700, 1}, {210, 0}, {710, 0}}},
        {GroupPlane, &LineExecCls::Set_Plane, {{170, 0}, {180, 2}, {190, 1}}},
        {GroupDistance, &LineExecCls::Set_DistanceMode, {{900, 0}, {910, 1}}},
        {GroupArcCentre, &LineExecCls::Set_DistanceModeIJK, {{901, 0}, {911, 1}}},
        {GroupRotaryDistance, &LineExecCls::Set_DistanceModeABC, {{902, 0}, {912, 1}}},
    };
    static const ModeStep laterModeSteps[] = {
        {GroupLathe, &LineExecCls::Set_LatheMode, {{70, 1}, {80, 0}}},
        {GroupCycleReturn, &LineExecCls::Set_CycleReturn, {{980, 1}, {990, 0}}},
        {GroupPolar, &LineExecCls::Set_PolarMode, {{150, 0}, {160, 1}}},
        {GroupFeedMode, &LineExecCls::Set_FeedMode, {{940, 0}, {930, 1}, {950, 2}}},
    };

    for (const ModeStep& step : modeSteps)
        if (ExecModeStep (step) != 0)
            return 1;

    // This comes after the G codes of the first table, so on a line with both G90.2 and M83 the M
    // code wins and the rotary axes become incremental.
    if (int& code = words.mCodes[MGroupRotaryDistance]; code >= 0)
    {
        Set_DistanceModeABC (code == 83 ? 1 : 0);
        code = -1;
    }

    for (const ModeStep& step : laterModeSteps)
        if (ExecModeStep (step) != 0)
            return 1;

    return ExecFeed() != 0 || ExecSpindleMode() != 0 || ExecSpindleSpeed() != 0;
}

// The value 1 stands for inches and 0 for millimetres. Lengths already stored are not touched,
// because they are kept in millimetres.
int LineExecCls::Set_Units (int units)
{
    modalState->units = units;
    return 0;
}

int LineExecCls::Set_DistanceMode (int mode)
{
    modalState->distanceMode = mode;
    return 0;
}

int LineExecCls::Set_DistanceModeIJK (int mode)
{
    modalState->arcCentreMode = mode;
    return 0;
}

int LineExecCls::Set_DistanceModeABC (int mode)
{
    modalState->rotaryDistanceMode = mode;
    return 0;
}

int LineExecCls::Set_LatheMode (int mode)
{
    modalState->latheMode = mode;
    return 0;
}

int LineExecCls::Set_CycleReturn (int mode)
{
    modalState->cycleReturnMode = mode;
    return 0;
}

int LineExecCls::Set_PolarMode (int mode)
{
    modalState->polarMode = mode;
    return 0;
}

// Only the mode changes. The three feeds live in separate fields, so a feed given for one mode is
// still there when the program returns to that mode.
int LineExecCls::Set_FeedMode (int mode)
{
    modalState->feedMode = mode;
    return 0;
}

int LineExecCls::Set_SpindleMode (int mode)
{
    modalState->spindleMode = mode;
    return 0;
}

int LineExecCls::ExecFeed()
{
    if (! words.F.present || GCodeUsesLetter (words.gCodes[GroupMotion], 'F')) // a cycle's feed, a thread's pitch
        return 0;
    // F is used up before its value is checked, so a value that is not finite is dropped without
    // an error and the old feed stays.
    words.F.present = false;
    if (! std::isfinite (words.F.value)) // only a preview lets a value through that is not known yet
        return 0;
    if (words.F.value <= 0.0)
        return Fail ("ExecCode", "Feed rate must be positive");

    // Remembers the units in which F was written, since SetMove needs the written number again for
    // moves that only turn. The feed itself is stored in millimetres: F10 in inches becomes 254.
    modalState->feedUnits = modalState->units;
    // An inverse time has no length in it.
    Set_FeedRate (modalState->feedMode == 1 ? words.F.value : modalState->UnitToMM (words.F.value));
    return 0;
}

// Stores the value in the field of the active feed mode, so the mode must be set first. Only a
// feed per minute widens the reported range, and that range is read from realModalState, not from
// modalState.
int LineExecCls::Set_FeedRate (double value)
{
    switch (modalState->feedMode)
    {
        case 0:
            modalState->feedPerMinute = value;
            Widen (progFeedMin, progFeedMax, realModalState->feedPerMinute);
            break;
        case 1: modalState->feedInverseTime = value; break;
        case 2: modalState->feedPerRevolution = value; break;
    }
    return 0;
}

int LineExecCls::ExecSpindleMode()
{
    int& code = words.gCodes[GroupSpindleMode];
    if (code < 0)
        return 0;
    if (code != 960 && code != 970)
        return Fail ("ExecCode", "Unexpected");

    if (code == 960)
    {
        // A missing, zero or negative D leaves the earlier speed limit in force. D is used up in
        // either case, so that no later step takes it for its own.
        if (words.D.present && words.D.value > 0.0)
            modalState->spindleSpeedLimit = words.D.value;
        words.D.present = false;
    }
    if (code == 960)
        Set_SpindleMode (ConstantSurfaceSpeed);
    else
        endSurfaceSpeed (*modalState);
    code = -1;
    return 0;
}

// Reads S in the meaning of the current spindle mode, which is why ExecSpindleMode must run first:
// on a line with G96 S200 the number is already a surface speed. Zero is accepted, a negative
// value is refused.
int LineExecCls::ExecSpindleSpeed()
{
    if (! words.S.present || GCodeUsesLetter (words.gCodes[GroupMotion], 'S')) // S is a word of the cycle
        return 0;
    if (restAfterCalls && StartsSpindle (words)) // S waits for M3 or M4, after the tool change
        return 0;
    words.S.present = false;
    if (! std::isfinite (words.S.value))
        return 0;
    if (words.S.value < 0.0)
        return Fail ("ExecCode", "Spindle speed must be positive");

    // The stored surface speed is in millimetres a minute: S100 in metres becomes 100000, S300 in
    // feet becomes 91440.
    const bool surface = modalState->spindleMode == ConstantSurfaceSpeed;
    // Surface speeds are written in metres or feet a minute.
    const double value = words.S.value * (surface ? (modalState->units == 1 ? 304.8 : 1000.0) : 1.0);

    // Without a spindle code on the line the new speed must be sent at once. With one it is only
    // stored here, because Cmd_Spindle sends the speed together with the direction.
    if (words.mCodes[MGroupSpindle] < 0)
        return Cmd_SpindleSpeed (value) != 0 ? Trace ("ExecCode") : 0;
    (surface ? modalState->spindleSurfaceSpeed : modalState->spindleSpeed) = value;
    return 0;
}

/** At constant surface speed the spindle turns the faster the nearer the tool is to its axis. */
double LineExecCls::GetSpindleRpm (double workX) const
{
    // The sign of the stored speed is dropped, as the direction travels separately in the spindle
    // record.
    if (modalState->spindleMode == ConstantRpm)
        return std::abs (modalState->spindleSpeed);

    const double circumference = 2.0 * pi * std::abs (workX);
    const double limit = modalState->spindleSpeedLimit;
    // For example, 100000 mm/min at X50 gives 100000 / 314.16, about 318 turns a minute. At X0 the
    // division yields infinity, or NaN if the surface speed is zero too, and the last line takes
    // over.
    const double rpm = std::abs (modalState->spindleSurfaceSpeed) / circumference;
    if (std::isfinite (rpm))
        return limit > 0.0 ? std::min (rpm, limit) : rpm;
    // On the axis itself the limit is the speed to turn with. Without a limit there is no sensible
    // number, so the result is 0.
    return modalState->spindleSurfaceSpeed != 0.0 && limit > 0.0 ? limit : 0.0;
}

void LineExecCls::QueueSpindleSpeed (double rpm)
{
    // Kept even when nothing is queued, because FollowSurfaceSpeed compares with it to see whether
    // the speed has changed.
    modalState->programSpindleRpm = rpm;
    if (commandConsumer == nullptr)
        return;
    CmdQueueCls::Record record = MakeRecord (MotionCmd::SpindleCmd);
    record->spindleCmd.code = MotionCmd::SetSpindleSpeed;
    record->spindleCmd.speed = rpm;
    cmdQueue.Push (std::move (record));
}

/** The spindle turns at constant surface speed. */
bool LineExecCls::FollowsRadius() const
{
    return modalState->spindleMode == ConstantSurfaceSpeed && modalState->spindleState != SpindleOff;
}

/** With tool compensation a load splits moves as a run does, because it must find out whether the tool fits. */
bool LineExecCls::SplitsAsOnMachine() const
{
    return commandConsumer != nullptr || modalState->toolCompMode != 0;
}

/** Before a move at constant surface speed: no more than the larger of both radii allows. */
void LineExecCls::FollowSurfaceSpeed (const POSITION& workEnd)
{
    if (! FollowsRadius())
        return;
    // The work position must still be that of the move's start. From X10 to X20 the radius is 20,
    // which gives the lower of the two speeds, so the surface speed is not exceeded anywhere on
    // the way.
    const double radius = std::max (std::abs (workEnd.X), std::abs (modalState->workPosition.X));
    if (const double rpm = GetSpindleRpm (radius); rpm != modalState->programSpindleRpm)
        QueueSpindleSpeed (rpm);
}

// Stores the value as turns a minute or as surface speed, depending on the mode, and sends the
// resulting turns for the present X. Only a directly programmed speed widens the reported range.
int LineExecCls::Cmd_SpindleSpeed (double value)
{
    if (modalState->spindleMode == ConstantRpm)
    {
        modalState->spindleSpeed = value;
        Widen (progSpindleMin, progSpindleMax, realModalState->spindleSpeed);
    }
    else if (modalState->spindleMode == ConstantSurfaceSpeed)
        modalState->spindleSurfaceSpeed = value;
    else
        return Fail ("Cmd_SpindleSpeed", "Unexpected '%s'", "SpindleSpeed");

    QueueSpindleSpeed (GetSpindleRpm (modalState->workPosition.X));
    return 0;
}

int LineExecCls::Cmd_Spindle (int state)
{
    modalState->spindleState = state;
    // Stays false for a spindle started by any run other than that of a program, and becomes false
    // again when the spindle is switched off.
    modalState->spindleByProgram = state != SpindleOff && options.kind == RunKind::Program;
    modalState->programSpindleRpm = GetSpindleRpm (modalState->workPosition.X);
    if (commandConsumer != nullptr)
    {
        CmdQueueCls::Record record = MakeRecord (MotionCmd::Spindle);
        // Clockwise is 1, counterclockwise -1, off 0. The speed is filled in for all three.
        record->spindle.direction = state == SpindleOff ? 0 : state == SpindleOnCW ? 1 : -1;
        record->spindle.speed = modalState->programSpindleRpm;
        cmdQueue.Push (std::move (record));
    }
    return 0;
}

void LineExecCls::CountMachineCommand()
{
    if (commandConsumer != nullptr)
        ++cmdsSincePause;
}

int LineExecCls::ExecSpindle()
{
    int& code = words.mCodes[MGroupSpindle];
    if (code < 0)
        return 0;
    CountMachineCommand();
    // Any code of the group other than 3 and 4 stops the spindle.
    Cmd_Spindle (code == 3 ? SpindleOnCW : code == 4 ? SpindleOnCCW : SpindleOff);
    code = -1;
    return 0;
}

int LineExecCls::ExecCoolant()
{
    int &off = words.mCodes[MGroupCoolantOff], &mist = words.mCodes[MGroupMist], &flood = words.mCodes[MGroupFlood];
    if (off < 0 && mist < 0 && flood < 0)
        return 0;
    CountMachineCommand();

    // Off, mist and flood are separate groups and may share a line. Switching off comes first, so
    // M9 M8 ends with the flood on and the mist off, in whatever order they were written.
    if (off >= 0)
    {
        Cmd_CoolantMist (false);
        Cmd_CoolantFlood (false);
    }
    const bool switchOn = words.P.present && words.P.value > 0.0; // M17 and M18 switch by P
    if (mist >= 0)
        Cmd_CoolantMist (mist == 7 || switchOn);
    if (flood >= 0)
        Cmd_CoolantFlood (flood == 8 || switchOn);
    // P is used up only if M17 or M18 has read it. Beside M7 or M8 it is left for another word of
    // the line.
    if (mist == 17 || flood == 18)
        words.P.present = false;
    off = mist = flood = -1;
    return 0;
}

void LineExecCls::QueueSwitch (int type, bool on)
{
    if (commandConsumer == nullptr)
        return;
    CmdQueueCls::Record record = MakeRecord (type);
    record->onOff.on = on;
    cmdQueue.Push (std::move (record));
}

int LineExecCls::Cmd_CoolantMist (bool on)
{
    modalState->mistOn = on;
    QueueSwitch (MotionCmd::CoolantMist, on);
    return 0;
}

int LineExecCls::Cmd_CoolantFlood (bool on)
{
    modalState->floodOn = on;
    QueueSwitch (MotionCmd::CoolantFlood, on);
    return 0;
}

int LineExecCls::ExecToolSelection()
{
    if (! words.T.present)
        return 0;
    int tool = -1;
    if (! RoundToInt (words.T.value, tool))
        return Fail ("ExecCode", "Tool number is not valid");
    if (Set_ToolSelected (tool) != 0)
        return Trace ("ExecCode");
    words.T.present = false;
    return 0;
}

// M61 only tells which tool is in the spindle, by Q. Any other code of the group puts in the tool
// that T has selected, so ExecToolSelection must run first if a T on the same line is to count.
int LineExecCls::ExecToolChange()
{
    int& code = words.mCodes[MGroupTool];
    if (code < 0)
        return 0;
    CountMachineCommand();

    if (code == 61)
    {
        int tool = -1;
        if (! RoundToInt (words.Q.value, tool))
            return Fail ("ExecCode", "Tool number is not valid");
        if (Set_ToolSet (tool) != 0)
            return Trace ("ExecCode");
        words.Q.present = false;
    }
    else
        Set_ToolChange();

    // Must come after Set_ToolChange, which clears the name outside a tool change program and
    // would wipe out the one taken from this line's comment.
    if (bracketComments.GetCount() > 0)
        modalState->toolChangeName = FirstCommentExpanded();
    code = -1;
    return 0;
}

int LineExecCls::Set_ToolSelected (int tool)
{
    if (tool < 0 || tool > 999)
        return Fail ("Set_ToolSelected", "Tool number is not valid");
    modalState->selectedTool = tool;
    return 0;
}

int LineExecCls::Set_ToolChange()
{
    const auto& settings = services.GetSettings();
    // The change goes through the safe height, so the tip was at least that high: with a height of
    // -5 and a length of 40 it reached -45. This is reckoned before PutTool, with the state of the
    // tool that is being taken out.
    if (settings.tcEnable != 0 && settings.tcSafeHeightEn != 0)
        skippedWay.highestTip = std::max (skippedWay.highestTip, settings.tcSafeHeight - modalState->GetTableLength());
    // Holds until SetMove meets a move with an absolute Z of its own.
    skippedWay.staysUp = true;
    modalState->PutTool (modalState->selectedTool);
    modalState->toolUnknown = false;
    // The tool that BeginToolChange was waiting for is in, so EndToolChange has nothing left to
    // settle. -1 means that none is awaited.
    if (modalState->currentTool == toolToLoad)
        toolToLoad = -1;
    TouchTool();
    if (! IsIn (SubsCls::CalledByMCode, 6)) // in a tool change program it is from the calling line
        modalState->toolChangeName.clear();
    return 0;
}

/** A tool change program begins. */
void LineExecCls::BeginToolChange()
{
    toolToLoad = modalState->selectedTool;
    toolTouched = false;
}

/**
    In a tool change program that has not told yet what it has loaded. Without a tool changer the operator changes the tool,
    unless the program switches an output.
*/
bool LineExecCls::MayChangeTool (const MotionCmd::Data& record) const
{
    // Moves count only with a tool changer enabled. The setting is read anew for each record.
    if (record.IsMove())
        return readLive (services.GetSettings().tcATCEnable) != 0;
    const bool isOutput =
        record.type == MotionCmd::Output || record.type == MotionCmd::OutputPWM || record.type == MotionCmd::ExtOut;
    const auto isIn = [this] (int code) { return IsIn (SubsCls::CalledByMCode, code); };
    return isOutput && ! isIn (3) && ! isIn (4) && ! isIn (5); // these switch the spindle's relay
}

/** In a tool change program: the tool may be another one from now on, so its length isn't known until the program ends. */
void LineExecCls::TouchTool()
{
    if (! IsIn (SubsCls::CalledByMCode, 6))
        return;
    // EndToolChange looks at this flag to decide whether measuredTool must be given the current
    // tool again.
    toolTouched = true;
    modalState->measuredTool = -1;
}

/** The tool change program has come to its end. When it has found the right tool in the spindle, the length stays as it was. */
void LineExecCls::EndToolChange()
{
    // Reads the awaited tool and clears it in one step. A value of 0 or more means that no
    // Set_ToolChange has loaded that tool in the meantime.
    if (std::exchange (toolToLoad, -1) >= 0) // the program may change the tool without an M6 of its own
        modalState->toolUnknown = false;
    if (toolTouched)
        modalState->measuredTool = modalState->currentTool;
}

bool LineExecCls::IsIn (int callKind, int code) const
{
    // Frame 0 is passed over, and all deeper ones are searched, not just the innermost. A
    // subroutine called from a tool change program therefore still counts as being in it.
    for (int i = 1; i < frames.GetCount(); ++i)
        if (const SubsCls::Data* sub = frames.GetItem (i)->subroutine;
            sub != nullptr && sub->callKind == callKind && sub->code == code)
            return true;
    return false;
}

int LineExecCls::Set_ToolSet (int tool)
{
    if (tool < 0 || tool > 999)
        return Fail ("Set_ToolSet", "Tool number is not valid");
    // Unlike Set_ToolChange this leaves skippedWay and toolToLoad alone, as nothing is being
    // exchanged.
    modalState->NameTool (tool);
    modalState->toolUnknown = false;
    TouchTool(); // some tool change programs tell by M61 what they have loaded
    return 0;
}

int LineExecCls::ExecEnables()
{
    int& code = words.mCodes[MGroupEnables];
    if (code < 0)
        return 0;

    const bool on = words.P.value > 0.000001;
    switch (code)
    {
        case 48:
        case 49:
            // M48 and M49 carry their state in the code itself. They return before P is cleared,
            // so that a P on the line stays for its owner.
            Cmd_OverrideEnable (code == 48);
            code = -1;
            return 0;
        case 50: Cmd_FeedOverrideEnable (on); break;
        case 51: Cmd_SpindleOverrideEnable (on); break;
        case 53: Cmd_PauseEnable (on); break;
        case 54:
            // R counts as a flag from 1 upwards in either direction, so R0.5 leaves it off. A
            // missing Q gives 0.
            Cmd_THC (on, words.R.present && std::abs (words.R.value) >= 1.0, words.Q.present ? words.Q.value : 0.0);
            words.Q.present = words.R.present = false;
            break;
        case 55: Cmd_TransformationEnable (on); break;
        case 56: Cmd_WarpEnable (on); break;
        case 57: Cmd_SwapEnable (on); break;
        case 58: Cmd_MetaEnable (on); break;
        default: return Fail ("ExecCode", "Unexpected");
    }
    words.P.present = false;
    code = -1;
    return 0;
}

// Sends one option to the consumer and does nothing without one. The callers write modalState
// first, since the speed queued at the end is reckoned from it.
void LineExecCls::QueueOption (int kind, bool value, double rate, bool flag)
{
    if (commandConsumer == nullptr)
        return;
    CmdQueueCls::Record record = MakeRecord (MotionCmd::Option);
    record->option.option = kind;
    record->option.value = value;
    record->option.rate = rate;
    record->option.flag2 = flag;
    cmdQueue.Push (std::move (record));

    // A spindle that was overridden goes back to its programmed speed.
    if (kind == MotionCmd::OptionOverrides || kind == MotionCmd::OptionSpindleOverride)
        QueueSpindleSpeed (GetSpindleRpm (modalState->workPosition.X));
}

int LineExecCls::Cmd_OverrideEnable (bool on)
{
    modalState->feedOverrideEnabled = modalState->spindleOverrideEnabled = on;
    QueueOption (MotionCmd::OptionOverrides, on);
    return 0;
}

int LineExecCls::Cmd_FeedOverrideEnable (bool on)
{
    modalState->feedOverrideEnabled = on;
    QueueOption (MotionCmd::OptionSpeedOverride, on);
    return 0;
}

int LineExecCls::Cmd_SpindleOverrideEnable (bool on)
{
    modalState->spindleOverrideEnabled = on;
    QueueOption (MotionCmd::OptionSpindleOverride, on);
    return 0;
}

int LineExecCls::Cmd_PauseEnable (bool on)
{
    modalState->pauseEnabled = on;
    QueueOption (MotionCmd::OptionPause, on);
    return 0;
}

int LineExecCls::Cmd_THC (bool on, bool flag, double value)
{
    modalState->thcOn = on;
    modalState->thcValue = value;
    modalState->thcFlag = flag;
    // The state keeps the value as written while the record gets a sixtieth of it: Q600 is sent as
    // 10.
    QueueOption (MotionCmd::OptionDevice, on, value / 60.0, flag);
    return 0;
}

// The machine has nothing to switch for the options 6 to 9. It only stops for them.

int LineExecCls::Cmd_TransformationEnable (bool on)
{
    modalState->transformOn = on;
    // The machine has not moved, but the same machine position now belongs to another work
    // position. Without this the next incremental move would start from the wrong place.
    RecomputeWorkPosition();
    QueueOption (6, on);
    return 0;
}

int LineExecCls::Cmd_MetaEnable (bool on)
{
    modalState->metaOn = on;
    QueueOption (7, on);
    return 0;
}

int LineExecCls::Cmd_WarpEnable (bool on)
{
    modalState->warpOn = on;
    RecomputeWorkPosition();
    QueueOption (8, on);
    return 0;
}

int LineExecCls::Cmd_SwapEnable (bool on)
{
    modalState->axisSwapOn = on;
    QueueOption (9, on);
    return 0;
}

// G61 and G61.1 both end blending. G64 turns it on, with P as the tolerance in the program's
// units: P0.01 in inches becomes 0.254 mm, and no P means 0.
int LineExecCls::ExecBlending()
{
    int& code = words.gCodes[GroupBlending];
    switch (code)
    {
        case -1: return 0;
        case 610:
        case 611: Cmd_MotionMode (1, 0.0); break;
        case 640:
            Cmd_MotionMode (0, words.P.present ? modalState->UnitToMM (words.P.value) : 0.0);
            words.P.present = false;
            break;
        default: return Fail ("ExecCode", "Unexpected");
    }
    code = -1;
    return 0;
}

int LineExecCls::Cmd_MotionMode (int mode, double tolerance)
{
    modalState->blendMode = mode;
    // A tolerance that is negative, infinite or NaN is stored as 0, so later code can rely on a
    // finite number.
    modalState->blendTolerance = std::isfinite (tolerance) && tolerance > 0.0 ? tolerance : 0.0;
    QueueMotionMode (mode == 0, mode == 0 ? modalState->blendTolerance : 0.0);
    return 0;
}

// Leaves modalState alone, which lets PiecesOfMove switch blending for a while without changing
// the program's own mode.
void LineExecCls::QueueMotionMode (bool blend, double tolerance)
{
    if (commandConsumer == nullptr)
        return;
    CmdQueueCls::Record record = MakeRecord (MotionCmd::MotionMode);
    record->motionMode.blend = blend;
    record->motionMode.tolerance = tolerance;
    cmdQueue.Push (std::move (record));
}

} // namespace Interpreter
