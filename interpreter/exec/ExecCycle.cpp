/*
 * Reads the words of drilling, pocket, facing and threading cycles, checks them, and has a
 * generator write the moves as program text. ExecCycleCode chooses the branch, and QueueCycle
 * hands the text over to be run. For drilling and milling the member cycles lives on from line to
 * line, so a line that names only a new place takes depth, levels and feed from the one before.
 * Threading starts with fresh data each time. Lengths are turned into millimetres before they are
 * kept.
 */
#include "core/NumberText.h"
#include "core/Random.h"
#include "interpreter/exec/CycleText.h"
#include "interpreter/exec/ExecWords.h"
#include "interpreter/exec/LineExec.h"
#include "interpreter/read/CodeTables.h"

// A canned cycle writes a program of its own, which runs before the next line. The line itself moves nothing.

namespace Interpreter
{

int LineExecCls::ExecCycleCode()
{
    // Codes are ten times the G number, so 810 is G81. Whatever lies at 810 or above goes to the
    // drilling branch, and ReadDrillWords refuses a code that has no row in its table.
    const int code = words.gCodes[GroupMotion];
    int failed = 0;
    if (code == 760)
        failed = ExecThreading();
    else if (code == 730 || code == 740 || code >= 810)
        failed = ExecCycle (CycleDrill);
    else if (code == 120 || code == 130 || code == 720)
        failed = ExecCycle (code == 720 ? CycleFacing : CyclePocket);
    else
        return Fail ("ExecCode", "Cycle is not implemented");

    if (failed != 0)
        return Trace ("ExecCode");
    FinishMotion (FindGCode (code)->allowed);
    return 0;
}

// The cycle's feed falls back on the feed per minute, so the other two feed modes are refused. The
// name of the calling method goes into the error report.
int LineExecCls::CheckCycleModes (const char* method)
{
    if (modalState->toolCompMode != 0)
        return Fail (method, "Cycle is invalid with tool compensation");
    if (modalState->feedMode != 0)
        return Fail (method, "Cycle is invalid with feed mode %s", modalState->feedMode == 1 ? "G93" : "G95");
    return 0;
}

/** The cycle's program has plain coordinates and radii, whatever the caller has; M73 gives the caller's modes back. */
std::string LineExecCls::GetCallerModeCodes() const
{
    // With both modes on, the text is G15 G8. The blank after G15 keeps the codes apart, and
    // ExecThreading puts one before the code that it appends.
    std::string codes;
    if (modalState->polarMode == 1)
        codes += "G15 ";
    if (modalState->latheMode == 1)
        codes += "G8";
    return codes;
}

/** A length in millimetres: the word's, or the one that the cycle has kept. */
double LineExecCls::CycleLength (const LineWord& word, double kept) const
{
    // A word whose value is not finite counts as missing. Callers pass unset as the kept value
    // when they want to know if the word gave a length at all.
    const double value = word.present ? modalState->UnitToMM (word.value) : unset;
    return std::isfinite (value) ? value : kept;
}

int LineExecCls::ExecCycle (int cycleKind)
{
    // Only drilling works in other planes, along the axis that stands across them.
    if (cycleKind != CycleDrill && modalState->plane != PlaneXY)
        return Fail ("ExecCycle", "Cycle is invalid in %s plane", planeNames[modalState->plane]);
    if (CheckCycleModes ("ExecCycle") != 0)
        return 1;

    // A row of holes lasts as long as a cycle is the modal motion. Another cycle goes on with it, but needs words of its own.
    const int code = words.gCodes[GroupMotion];
    // QueueCycle stores the cycle's code as the motion mode, so the two are equal only if no other
    // motion code has come in between.
    const bool goesOn = modalState->motionMode == cycles.cycleCode;
    const POSITION rowStart = goesOn ? cycles.rowStart : modalState->workPosition;
    const POSITION machineRowStart = goesOn ? cycles.machineRowStart : modalState->machinePosition;
    // G82 after G81 keeps the start of the row, but R and depth have to be named again. The two
    // start positions are taken out before Reset and put back after it.
    if (! goesOn || code != cycles.cycleCode)
        cycles.Reset();
    cycles.rowStart = rowStart;
    cycles.machineRowStart = machineRowStart;
    cycles.cycleCode = code;
    cycles.cycleKind = cycleKind;
    // The axis across the plane: the drilling direction for holes, the depth for pockets and
    // faces.
    cycles.axisIndex = (modalState->plane + 2) % 3;
    cycles.machineCoords = TakeMachineCoords();
    cycles.callerModes = GetCallerModeCodes();

    // The order is the F word, then the feed kept from an earlier line of this cycle, then the
    // program's current feed. The caller's own feed is not changed here.
    cycles.cycleFeed = CycleLength (words.F, cycles.cycleFeed);
    if (! std::isfinite (cycles.cycleFeed))
        cycles.cycleFeed = modalState->feedPerMinute;
    if (words.S.present && words.S.value > 0.0)
        cycles.cycleSpindleSpeed = words.S.value;
    // L is not kept: a line without it runs once. L0 stays 0, and a negative count becomes 1.
    const int count = words.L.present ? ToInteger (words.L.value) : 1;
    cycles.repeatCount = count >= 0 ? count : 1;

    if (FindCycleLevels() != 0 || (cycleKind == CycleDrill ? ReadDrillWords() : ReadMillWords()) != 0)
        return 1;

    CycleTextCls text (cycles.machineCoords);
    (cycleKind == CycleDrill ? GenDrillCode : cycleKind == CyclePocket ? GenPocketCode : GenFacingCode) (text, cycles);
    // The generated program ends with the spindle stopped although it was turning before the line,
    // so it is started again in its old direction.
    if (cycleKind == CycleDrill && cycles.spindleAfterRetract == SpindleStop && modalState->spindleState != SpindleOff)
        text.Line (modalState->spindleState == SpindleOnCCW ? "M4" : "M3"); // the program cuts on
    return QueueCycle ("mill", cycles.cycleCode, text);
}

/** Where the cycle begins, how deep it goes and where the first hole is. */
int LineExecCls::FindCycleLevels()
{
    const int axis = cycles.axisIndex;
    const std::string letter (1, axisLetters[axis]);
    const bool drills = cycles.cycleKind == CycleDrill, incremental = modalState->distanceMode == 1;
    // start is where the tool stands now, first is where the row began. They differ from the
    // second hole on, and G91 levels count from first.
    const POSITION& start = cycles.machineCoords ? modalState->machinePosition : modalState->workPosition;
    const POSITION first = cycles.machineCoords ? modalState->ToMachine (cycles.rowStart) : cycles.rowStart;

    // A line that names R or the depth sets that level anew, else the level stays. In G91 R counts from where the row began and
    // the depth from R, so a line that only names R moves both.
    const auto findLevel = [&] (const LineWord& word, double from, double kept)
    {
        // In diameter mode an X level is a diameter, so X20 means 10 from the axis. Machine
        // coordinates are taken as they are.
        const bool isDiameter = axis == 0 && modalState->latheMode == 1 && ! cycles.machineCoords;
        const double value = CycleLength (word, unset) * (isDiameter ? 0.5 : 1.0);
        return std::isfinite (value) ? value + (incremental ? from : 0.0) : kept;
    };
    // Has to be taken before rLevel changes. In G91 with the row begun at 50, R-45 gives R 5 and
    // Z-15 gives the depth -10, so this is -15 for the next line. If that line only says R-43, R
    // becomes 7 and the depth 7 - 15 = -8.
    const double depthBelowR = cycles.depthLevel - cycles.rLevel;
    cycles.rLevel = findLevel (words.R, first.values[axis], cycles.rLevel);
    // The check of a program doesn't know a measured R yet, and takes it to be no lower than Z.
    const bool isMeasuredLater = options.tolerateNonFinite && words.R.present && ! std::isfinite (words.R.value);
    if (drills && ! std::isfinite (cycles.rLevel) && ! isMeasuredLater)
        return Fail ("ExecCycle", "Cycle is invalid without %s word", "R");
    // Only milling gets here without R, or a check with an R still to be measured: the current
    // height takes its place.
    if (! std::isfinite (cycles.rLevel))
        cycles.rLevel = start.values[axis];
    cycles.depthLevel =
        findLevel (words.Axis (axis), cycles.rLevel, incremental ? cycles.rLevel + depthBelowR : cycles.depthLevel);
    if ((drills || words.R.present) && ! std::isfinite (cycles.depthLevel))
        return axis == 2
                   ? Fail ("ExecCycle", "Cycle is invalid without %s word", letter.c_str())
                   : Fail ("ExecCycle", "Cycle is invalid without %s word. In %s cycles drill along %s. Write G17 in front.",
                           letter.c_str(), axis == 1 ? "G18" : "G19", letter.c_str());
    // A pocket or face with neither R nor depth stays at the height where the tool is.
    if (! std::isfinite (cycles.depthLevel))
        cycles.depthLevel = cycles.rLevel;
    if (isMeasuredLater)
        cycles.rLevel = std::max (cycles.rLevel, cycles.depthLevel);
    // The generators may rely on a depth that is not above R. Equal levels pass.
    if (cycles.depthLevel > cycles.rLevel)
        return Fail ("ExecCycle", "Cycle is invalid when %s is less than %s", "R", "Z");

    // A and W are words of the pocket here, not axes.
    POSITION axisWords = POSITION::Invalid();
    // The axis across the plane is left out, since its word has already been used as the depth.
    for (int i = 0; i < 3; ++i)
        if (i != axis && words.Axis (i).present)
            axisWords.values[i] = words.Axis (i).value;
    const double angleWord = words.PolarAngle.present ? words.PolarAngle.value : unset;
    const double distanceWord = words.PolarDist.present ? words.PolarDist.value : unset;
    double angle = unset, distance = unset;
    if (modalState->SplitPlaneCoords (axisWords, axisWords, angle, distance, angleWord, distanceWord))
        return Trace ("ExecCycle");
    modalState->CycleValuesToMM (axisWords, axisWords, angle, distance, angle, distance);

    MoveEnd end;
    if (FindEndPos (cycles.machineCoords, true, false, axisWords, end.work, angle, distance, end.machine, end.program) != 0)
        return Trace ("ExecCycle");
    const POSITION& hole = cycles.machineCoords ? end.machine : end.work;

    // Holes that return to R leave the tool low. Where the row began is clear of all that stands between the holes. After a
    // change of zero or tool, the machine's height there and the height over the part differ: the higher one counts.
    POSITION overPart = modalState->ToMachine (cycles.rowStart);
    // Leaving the part's start height unlimited could ask for a level above the highest Z that the
    // machine has.
    overPart.Z = std::min (overPart.Z, modalState->GetHighestZ (services.GetSettings()));
    const auto levelOf = [&] (const POSITION& machine)
    { return (cycles.machineCoords ? machine : modalState->ToWork (machine)).values[axis]; };
    cycles.startsBelowR = start.values[axis] < cycles.rLevel;
    // Suppose the row began at 50 and the last hole left the tool at R 5: the initial level is
    // then 50 and not 5. As rLevel takes part in the maximum, the initial level is never below R.
    cycles.initialLevel = std::max ({start.values[axis], levelOf (cycles.machineRowStart), levelOf (overPart), cycles.rLevel});
    cycles.returnLevel = modalState->cycleReturnMode != 0 ? cycles.initialLevel : cycles.rLevel;

    // G91 X10 from X0 puts the first hole at 10 and makes the step 10. With absolute coordinates
    // the step is zero, so repeats are not shifted.
    cycles.holeStep = incremental ? hole - start : POSITION();
    cycles.holeStep.values[axis] = 0.0;
    cycles.holePosition = hole;
    // The hole's height is left open on purpose, because the R, depth and return levels decide it.
    cycles.holePosition.values[axis] = unset;
    return 0;
}

namespace
{

/** What the spindle does depends on the line and on how it turns. */
enum class CycleSpindle
{
    Keep,
    Stop,
    Clockwise,
    CounterClockwise,
    ClockwiseAtSpeed, // only when the line gives a speed
    StopAtSpeed,
    Restore,
    Reverse
};

// One row holds what sets a drilling code apart: what the spindle does before the hole, after the
// dwell and after the retract, how the tool goes down, if P counts, and if it comes up at feed.
struct DrillCycle
{
    int code;
    CycleSpindle before;
    int mode;
    bool dwells;
    CycleSpindle afterDwell;
    bool retractAtFeed;
    CycleSpindle afterRetract;
};

using Spindle = CycleSpindle;
// Rows are found by their code, so their order is free. G84 turns the spindle clockwise, taps and
// stops it after the retract; G74 does the same counterclockwise.
constexpr DrillCycle drillCycles[] = {
    {730, Spindle::ClockwiseAtSpeed, DrillPeckChipBreak, true, Spindle::Keep, false, Spindle::StopAtSpeed},
    {740, Spindle::CounterClockwise, DrillTapping, false, Spindle::Keep, false, Spindle::Stop},
    {810, Spindle::ClockwiseAtSpeed, DrillStraight, false, Spindle::Keep, false, Spindle::StopAtSpeed},
    {820, Spindle::ClockwiseAtSpeed, DrillStraight, true, Spindle::Keep, false, Spindle::StopAtSpeed},
    {830, Spindle::ClockwiseAtSpeed, DrillPeckRetract, true, Spindle::Keep, false, Spindle::StopAtSpeed},
    {840, Spindle::Clockwise, DrillTapping, false, Spindle::Keep, false, Spindle::Stop},
    {850, Spindle::Keep, DrillStraight, true, Spindle::Keep, true, Spindle::Keep},
    {860, Spindle::Keep, DrillStraight, true, Spindle::Stop, false, Spindle::Restore},
    {870, Spindle::Keep, DrillStraight, true, Spindle::Reverse, false, Spindle::Restore},
    {880, Spindle::Keep, DrillStraight, true, Spindle::Stop, true, Spindle::Restore},
    {890, Spindle::Keep, DrillStraight, true, Spindle::Reverse, true, Spindle::Restore},
};

// Turns an action of the table into a fixed command. Restore and Reverse go by how the spindle
// turns when the line is read: after M4, G87 reverses to clockwise at the bottom and goes back to
// counterclockwise after the retract.
int ResolveSpindle (Spindle action, bool hasSpeed, int spindleState)
{
    switch (action)
    {
        case Spindle::Keep: return SpindleKeep;
        case Spindle::Stop: return SpindleStop;
        case Spindle::Clockwise: return SpindleClockwise;
        case Spindle::CounterClockwise: return SpindleCounterClockwise;
        case Spindle::ClockwiseAtSpeed: return hasSpeed ? SpindleClockwise : SpindleKeep;
        case Spindle::StopAtSpeed: return hasSpeed ? SpindleStop : SpindleKeep;
        case Spindle::Restore: return spindleState == SpindleOnCCW ? SpindleCounterClockwise : SpindleClockwise;
        case Spindle::Reverse: return spindleState == SpindleOnCCW ? SpindleClockwise : SpindleCounterClockwise;
    }
    // Reached only by a value outside the enumeration.
    return SpindleKeep;
}

} // namespace

int LineExecCls::ReadDrillWords()
{
    const auto row = std::find_if (std::begin (drillCycles), std::end (drillCycles),
                                   [this] (const DrillCycle& c) { return c.code == cycles.cycleCode; });
    if (row == std::end (drillCycles))
        return Fail ("ExecCycle", "Unexpected");
    // From 850 on no row starts the spindle before the hole, and Restore and Reverse need a
    // direction to go by, so it has to be turning already.
    if (row->code >= 850 && modalState->spindleState == SpindleOff)
        return Fail ("ExecCycle", "Cycle %s with spindle off is invalid", GCodeText (row->code).c_str());

    // cycleSpindleSpeed is kept with the cycle, so an S from one of its earlier lines counts as a
    // speed as well.
    const auto resolve = [&] (Spindle action)
    { return ResolveSpindle (action, cycles.cycleSpindleSpeed > 0.0, modalState->spindleState); };
    cycles.spindleBefore = resolve (row->before);
    cycles.spindleAfterDwell = resolve (row->afterDwell);
    cycles.spindleAfterRetract = resolve (row->afterRetract);
    cycles.drillMode = row->mode;
    cycles.retractAtFeed = row->retractAtFeed;
    // A code without a dwell clears the time. One with a dwell keeps the earlier time when P is
    // missing.
    if (! row->dwells)
        cycles.dwellTime = 0.0;
    else if (words.P.present)
        cycles.dwellTime = words.P.value;

    const bool taps = row->mode == DrillTapping;
    if (row->mode == DrillStraight)
        return 0;
    // One field serves two purposes: tapping fills it from K, pecking from Q. Either word may come
    // from an earlier line of the same cycle, but has to have been given once.
    cycles.peckDepth = CycleLength (taps ? words.K : words.Q, cycles.peckDepth);
    if (! std::isfinite (cycles.peckDepth))
        return Fail ("ExecCycle", "Cycle is invalid without %s word", taps ? "K" : "Q");
    if (! taps)
    {
        // These words are optional, and without them the kept values stay. E counts for the chip
        // breaking mode only.
        cycles.retractDistance = CycleLength (words.D, cycles.retractDistance);
        cycles.firstPeckOffset = CycleLength (words.H, cycles.firstPeckOffset);
        if (row->mode == DrillPeckChipBreak)
            cycles.fullRetractDepth = CycleLength (words.E, cycles.fullRetractDepth);
    }
    return 0;
}

/** The words of pockets and faces. */
int LineExecCls::ReadMillWords()
{
    const bool facing = cycles.cycleKind == CycleFacing;
    cycles.stepDown = CycleLength (words.K, cycles.stepDown);
    // D is a diameter and the cycle keeps the radius, so D6 is stored as 3. A pocket may do
    // without it, a face may not.
    if (words.D.present)
        cycles.cycleToolRadius = 0.5 * modalState->UnitToMM (words.D.value);
    cycles.stepOver = CycleLength (words.P, cycles.stepOver);
    cycles.finishAllowance = CycleLength (words.Q, cycles.finishAllowance);
    if (cycles.finishAllowance < 0.0)
        return Fail ("ExecCycle", "Cycle is invalid when %s is less than %s", "Q", "0");
    cycles.width = CycleLength (words.W, cycles.width);

    if (! facing)
    {
        cycles.plungeFeed = CycleLength (words.E, cycles.plungeFeed);
        cycles.arcsClockwise = cycles.cycleCode == 120;
        // A pocket without D is computed with a tool radius of 0.
        if (! std::isfinite (cycles.cycleToolRadius))
            cycles.cycleToolRadius = 0.0;
        if (! std::isfinite (cycles.stepOver))
            cycles.stepOver = 0.0;
        if (words.A.present)
            cycles.rampAngle = words.A.value;
        // The pocket has to be wider than the tool: W10 with D10 is refused, W10.1 passes. Written
        // as a negated comparison, the first test also catches a width that was never given.
        if (! (cycles.width > 0.0) || cycles.width <= 2.0 * cycles.cycleToolRadius)
            return Fail ("ExecCycle", "Cycle with invalid value %s", "W");
        return 0;
    }

    if (! std::isfinite (cycles.cycleToolRadius))
        return Fail ("ExecCycle", "Cycle is invalid without %s word", "D");
    if (cycles.cycleToolRadius <= 0.0)
        return Fail ("ExecCycle", "Cycle is invalid when %s is less than %s", "D", "0");
    // Without a usable P the step is 0.8 of the radius, so D10 gives 4 mm.
    if (! (cycles.stepOver > 0.0))
        cycles.stepOver = 0.8 * cycles.cycleToolRadius;
    cycles.height = CycleLength (words.H, cycles.height);
    if (! (cycles.width > 0.0))
        return Fail ("ExecCycle", "Cycle with invalid value %s", "W");
    if (! (cycles.height > 0.0))
        return Fail ("ExecCycle", "Cycle with invalid value %s", "H");
    return 0;
}

/** Threading works between X and Z of a lathe, whatever the plane. */
int LineExecCls::ExecThreading()
{
    if (CheckCycleModes ("ExecCode") != 0)
        return 1;
    ThreadCycleData thread;
    thread.machineCoords = TakeMachineCoords();
    thread.callerModes = GetCallerModeCodes();
    if (modalState->spindleMode == ConstantSurfaceSpeed)
        thread.callerModes += " G97"; // all passes with one speed
    thread.feedOverrideOn = modalState->feedOverrideEnabled;
    thread.threadStart = thread.machineCoords ? modalState->machinePosition : modalState->workPosition;
    if (! words.Z.present)
        return Fail ("ExecCode", "Cycle is invalid without %s word", "Z");

    // A is the angle of the taper here, not an axis.
    const LineWord angleWord = words.A;
    // angleWord has kept the angle. Clearing the flag makes FindLineEnd see no movement of the A
    // axis, and the word stays cleared after this.
    words.A.present = false;
    MoveEnd end;
    if (FindLineEnd (thread.machineCoords, end) != 0)
        return 1;
    thread.threadEnd = thread.machineCoords ? end.machine : end.work;
    // A taper may take up half of the way in Z at most, so one at the entry and one at the exit
    // can't overlap.
    const double halfTravel = 0.5 * std::abs (thread.threadEnd.Z - thread.threadStart.Z);

    // Each row refers straight to its word and to the field that it fills, so the loop below
    // converts, stores and checks in one go.
    const struct
    {
        const char* letter;
        const LineWord& word;
        double& value;
        bool positive;
    } lengths[] = {{"P", words.P, thread.pitch, true},
                   {"I", words.I, thread.peakOffset, false},
                   {"J", words.J, thread.firstCutDepth, true},
                   {"K", words.K, thread.threadDepth, true}};
    for (const auto& length : lengths)
    {
        length.value = CycleLength (length.word, unset);
        if (! std::isfinite (length.value))
            return Fail ("ExecCode", "Cycle is invalid without %s word", length.letter);
        if (length.positive && length.value < 0.0)
            return Fail ("ExecCode", "Cycle is invalid when %s is less than %s", length.letter, "0.0");
    }
    // The check in the loop refuses only values below 0, so a first cut of exactly 0 needs this
    // test.
    if (thread.firstCutDepth == 0.0)
        return Fail ("ExecCode", "Cycle with invalid value %s", "J");
    // In diameter mode these three are given as diameters: K2 means a thread 1 mm deep. The pitch
    // runs along Z and stays as it is.
    if (modalState->latheMode == 1)
        for (double* diameter : {&thread.threadDepth, &thread.peakOffset, &thread.firstCutDepth})
            *diameter *= 0.5;

    if (words.R.present)
        thread.degression = words.R.value;
    if (thread.degression < 1.0)
        return Fail ("ExecCode", "Cycle is invalid when %s is less than %s", "R", "1.0");
    // The angle is programmed in degrees and kept in radians.
    if (words.Q.present)
        thread.compoundAngle = words.Q.value * pi / 180.0;
    if (words.L.present)
    {
        if (words.L.value < 0.0)
            return Fail ("ExecCode", "Cycle is invalid when %s is less than %s", "L", "0");
        if (words.L.value > 3.0)
            return Fail ("ExecCode", "Cycle is invalid when %s is greater than %s", "L", "3");
        // The number is read as two bits: 1 tapers the entry, 2 the exit, 3 both, 0 none.
        const int ends = ToInteger (words.L.value);
        thread.taperEntry = (ends & 1) != 0;
        thread.taperExit = (ends & 2) != 0;
    }

    // Both words lead to the length of the taper, so only one may be given.
    if (words.E.present && angleWord.present)
        return Fail ("ExecCode", "Cycle is invalid with %s word", "E");
    // E is the length itself. A gives it through the depth, which is already halved in diameter
    // mode: A45 with a depth of 1 mm makes a taper 1 mm long.
    if (words.E.present)
        thread.taperLength = modalState->UnitToMM (words.E.value);
    else if (angleWord.present)
        thread.taperLength = std::tan (angleWord.value * pi / 180.0) * thread.threadDepth;
    // The limit is turned back into the program's units for the message, so that it can be
    // compared with the E word.
    if (thread.taperLength > halfTravel)
        return words.E.present ? Fail ("ExecCode", "Cycle is invalid when %s is greater than %s", "E",
                                       formatFixed (modalState->MMToUnit (halfTravel), 6, true).c_str())
                               : Fail ("ExecCode", "Cycle is invalid with %s word", "A");

    if (words.H.present)
        thread.springPasses = ToInteger (words.H.value);
    if (thread.springPasses < 0)
        return Fail ("ExecCode", "Cycle is invalid when %s is less than %s", "H", "0");

    CycleTextCls text (thread.machineCoords);
    GenThreadCode (text, thread);
    // Threading passes 0, which only shows in the name; the record takes its code from the line.
    return QueueCycle ("turn", 0, text);
}

/** The cycle's program runs before the frame's next line. */
int LineExecCls::QueueCycle (const char* family, int code, const CycleTextCls& text)
{
    // A text that has reached its limit may lack moves at its end, so none of it is run.
    if (text.IsFull())
        return Fail ("ExecCycle", "Cycle has more than %d lines", CycleTextCls::maxLines);

    // Makes names such as mill_810_2.14_5731 from family, code, number of frames, line index and a
    // random number. The last part tells runs of the same line apart, as in a loop.
    const std::string name = std::string (family) + "_" + std::to_string (code) + "_" + std::to_string (frames.GetCount()) + "." +
                             std::to_string (lineIndex) + "_" + std::to_string ((int) (randomUniform() * 10000.0));
    SubsCls::Data* record = AddTextProgram (name, text.GetText());
    record->callKind = SubsCls::CalledByCycle;
    record->code = words.gCodes[GroupMotion];
    record->temporary = true;

    QueueBeforeLine (*record, true); // an M5 in the line stops the spindle after the hole
    // Set only after the program is queued, so a line that failed leaves the motion mode alone.
    // ExecCycle compares it with the kept cycle code at the next line.
    modalState->motionMode = words.gCodes[GroupMotion];
    return 0;
}

} // namespace Interpreter
