/*
 * Turns the motion code of a line into move records. ExecMotion picks the method for the code;
 * that method finds the end point from the axis words, and a Cmd_ method maps it to the machine,
 * splits it where needed and queues the pieces, with SetMove filling in axes and feed. Work and
 * machine position in modalState are the start of the next move, so they change only as moves are
 * queued. The words must stay marked as present until then, because SetMove reads them, and are
 * cleared afterwards.
 */
#include "interpreter/exec/ArcCentre.h"
#include "interpreter/exec/ExecWords.h"
#include "interpreter/exec/LineExec.h"
#include "interpreter/exec/MoveGeometry.h"
#include "interpreter/read/CodeTables.h"
#include "interpreter/state/TransformStep.h"
#include "settings/Settings.h"

namespace Interpreter
{

// Bounds the memory and time of one long move: where the resolution would give more pieces than
// this, the pieces get longer.
static constexpr double maxWarpPieces = 100000.0;
static constexpr double radiusStep = 0.5; // between two speeds of the spindle at constant surface speed
// With steps of 0.5 the cap is reached at a radius change of 5000; beyond it the steps grow.
static constexpr double maxRadiusSteps = 10000.0;

// Expects a code in the motion group: -1 would end in the error below. G80 is not counted as a
// motion line, and its only effect here is to become the modal motion, which ends a cycle.
int LineExecCls::ExecMotion()
{
    int& code = words.gCodes[GroupMotion];
    if (code != 800)
        ++modalState->motionLineCount;
    if (code == toolOffsetRapid)
        return ExecToolOffsetRapid();

    if (code == 0 || code == 10)
        return ExecStraight();
    if (code == 20 || code == 30)
        return ExecArc();
    if (code == 280 || code == 300)
        return ExecReference();
    if (code == 310 || (code >= 381 && code <= 385))
        return ExecProbe();
    if (code == 320 || code == 330 || code == 331)
        return ExecSynchronised();
    if (code >= 50 && code <= 53)
        return ExecSpline();
    if (code >= 60 && code <= 63)
        return ExecShape();
    if (IsCycleCode (code))
        return ExecCycleCode();
    if (code != 800)
        return Fail ("ExecCode", "Unexpected");

    FinishMotion ("");
    return 0;
}

/** The axis words beside G43 are a rapid move of this line; the lines that follow go on with the motion before it. */
int LineExecCls::ExecToolOffsetRapid()
{
    const int modalMotion = modalState->motionMode;
    // Posing as G0 lets ExecStraight do all the work, but FinishMotion then makes G0 the modal
    // motion. That is why the former one was saved above.
    words.gCodes[GroupMotion] = 0;
    if (ExecStraight() != 0)
        return 1;
    // Only G0 to G3 come back. After a cycle, a thread or a spline the modal motion stays G0.
    if (modalMotion <= 30)
        modalState->motionMode = modalMotion;
    return 0;
}

// Codes are ten times the G number. 800 lies between the two ranges on purpose, as G80 ends a
// cycle and is handled by ExecMotion itself.
bool LineExecCls::IsCycleCode (int motion)
{
    return motion == 120 || motion == 130 || (motion >= 720 && motion <= 790) || (motion >= 810 && motion <= 890);
}

/** The motion is done: its code becomes the modal one, its words are used up. */
void LineExecCls::FinishMotion (const char* usedLetters)
{
    int& code = words.gCodes[GroupMotion];
    // Must be read before the last line, since code is a reference and becomes -1 there.
    modalState->motionMode = code;
    ClearLetters (usedLetters);
    code = -1;
}

// G53 holds for one line and is used up here. A second call on the same line would return false,
// so callers keep the result.
bool LineExecCls::TakeMachineCoords()
{
    const bool machineCoords = words.gCodes[GroupNonModal] == 530;
    if (machineCoords)
        words.gCodes[GroupNonModal] = -1;
    return machineCoords;
}

/** Where the axis and polar words of the line lead. */
int LineExecCls::FindLineEnd (bool machineCoords, MoveEnd& end)
{
    const double angleWord = words.PolarAngle.present ? words.PolarAngle.value : unset;
    const double distanceWord = words.PolarDist.present ? words.PolarDist.value : unset;

    // Axes that the line doesn't name hold unset instead of 0, so that FindEndPos can tell X0 from
    // no X.
    POSITION axisWords;
    double angle = unset, distance = unset;
    if (modalState->SplitPlaneCoords (AxisWordsPosition (unset), axisWords, angle, distance, angleWord, distanceWord))
        return Trace ("ExecCode");
    // Outputs are the inputs themselves: from here on the values are in millimetres.
    modalState->CycleValuesToMM (axisWords, axisWords, angle, distance, angle, distance);

    if (FindEndPos (machineCoords, true, true, axisWords, end.work, angle, distance, end.machine, end.program) != 0)
        return Trace ("ExecCode");
    return 0;
}

// ---- G0, G1 ----

int LineExecCls::ExecStraight()
{
    CountMachineCommand();
    const bool machineCoords = TakeMachineCoords();
    if (UseAxisByIndex() != 0)
        return 1;

    MoveEnd end;
    if (FindLineEnd (machineCoords, end) != 0)
        return 1;
    if (Cmd_MotionStraight (machineCoords, words.gCodes[GroupMotion] == 0, end.work, end.machine) != 0)
        return Trace ("ExecCode");
    // Not before the move is queued, because SetMove asks the words which axes the line has named.
    FinishMotion ("XYZABCUVW@^EH");
    return 0;
}

// Fills a record that already has its type and, for a probe, its probeMode. For a synchronised
// move feedRate must hold the pitch beforehand. Lengths are in millimetres, and speed is a
// sixtieth of the feed per minute.
int LineExecCls::SetMove (MotionCmd::Data& record, const POSITION& start, const POSITION& end, double inverseTimeFactor,
                          bool spindleSynchronised)
{
    MotionCmd::MoveData& move = record.move;
    start.ToArray (move.startPosition);
    end.ToArray (move.endPosition);

    const bool polar = words.PolarAngle.present || words.PolarDist.present;
    const int motion = words.gCodes[GroupMotion];
    const bool isReference = motion == 280 || motion == 300;
    // Only the second leg of G28 and G30 is a traverse; the first one is queued as a line.
    const bool isWayHome = record.type == MotionCmd::MoveTraverse && isReference;
    const bool homesAll = isWayHome && ! polar && ! HasAxisWords();
    const bool isShape = motion == 53 || motion == 60; // G5.3 and G6 also move axes that their lines don't name
    for (int axis = 0; axis < axisCount; ++axis)
    {
        const int mode = axis >= 3 && axis <= 5 ? modalState->rotaryDistanceMode : modalState->distanceMode;
        // A polar word names both axes of the plane, as each of them depends on angle and
        // distance.
        const bool isNamed = words.Axis (axis).present || (polar && axis < 2);
        const bool isMoved = axis < 2 || end.values[axis] != start.values[axis];
        move.axisGiven[axis] = isNamed || (isShape && isMoved);
        // Marks the axes whose end depends on where the move starts. G90 X5 gives false for X and
        // true for the others; with G91 X is true as well. On the way home named axes have a fixed
        // end, and without axis words all have.
        move.axisFollows[axis] = isNamed ? mode == 1 && ! isWayHome : ! homesAll;
    }
    // An absolute Z fixes the height anew, so the tool can no longer be taken to be up from the
    // tool change.
    if (move.axisGiven[2] != 0 && move.axisFollows[2] == 0)
        skippedWay.staysUp = false;

    if (record.type == MotionCmd::MoveTraverse)
    {
        move.speedMode = MotionCmd::SpeedPerMinute;
        move.feedRate = services.GetSettings().speedTraverse;
        move.speed = move.feedRate / 60.0;
        return 0;
    }
    if (spindleSynchronised)
    {
        // The pitch times the turns a minute, by 60: 600 turns with a pitch of 1.5 give 15 mm a
        // second.
        move.speed = GetMeasuredSpindleSpeed (services.GetSettings(), realModalState->machineState) * move.feedRate / 60.0;
        return 0;
    }

    // F of a move that only turns counts degrees, also when it was written in inches. Old homing scripts reckon otherwise.
    const POSITION way = end - start;
    const bool onlyTurns = axesIsZeroXYZ (way.values) && axesIsZeroUVW (way.values) && ! axesIsZeroABC (way.values);
    // The stored feed is in millimetres, so F100 written in inches is held as 2540 and is turned
    // back into 100 for a move that only turns. All other moves take the stored number as it is.
    const int writtenIn = onlyTurns && move.probeMode != 1 ? modalState->feedUnits : UnitsMillimetres;

    move.speedMode = modalState->feedMode;
    switch (modalState->feedMode)
    {
        case MotionCmd::SpeedPerMinute:
            move.feedRate = mmToUnit (writtenIn, modalState->feedPerMinute);
            move.speed = move.feedRate / 60.0;
            break;
        case MotionCmd::SpeedInverseTime:
            // The factor is the number of pieces. F2 means half a minute for the whole move, so
            // each of four pieces gets 8 and an eighth of a minute.
            move.feedRate = modalState->feedInverseTime * inverseTimeFactor;
            if (! std::isfinite (move.feedRate) || move.feedRate <= 0.0)
                return Fail ("SetMove", "Inverse time move without %s word is not valid", "F");
            break;
        case MotionCmd::SpeedPerRevolution:
            // At constant surface speed the turns come from programSpindleRpm, so
            // FollowSurfaceSpeed must have run for this piece before.
            move.feedRate = mmToUnit (writtenIn, modalState->feedPerRevolution);
            // The move geometry makes a path speed of both.
            move.spindleSpeed =
                modalState->spindleMode == ConstantSurfaceSpeed ? modalState->programSpindleRpm : modalState->spindleSpeed;
            break;
    }
    return 0;
}

int LineExecCls::QueueStraight (const char* method, int type, const POSITION& start, const POSITION& end,
                                double inverseTimeFactor)
{
    CmdQueueCls::Record record = MakeRecord (type);
    record->move.moveNumber = moveCounter;
    if (SetMove (*record, start, end, inverseTimeFactor, false) != 0)
        return Trace (method);
    cmdQueue.Push (std::move (record));
    return 0;
}

// Lives as long as the pieces of one move are being queued. The depth counter makes only the
// outermost object act. In exact stop mode the machine would halt at each joint, so blending is
// lent to the pieces with the curve tolerance.
LineExecCls::PiecesOfMove::PiecesOfMove (LineExecCls& lineParser) : parser (lineParser)
{
    if (parser.piecesDepth++ != 0)
        return;
    if (parser.modalState->blendMode == 1)
        parser.QueueMotionMode (true, parser.services.GetSettings().curveTolerance);
    parser.cmdQueue.GetCompensation().JoinMoves (true);
}

// Runs on error returns too, so compensation and exact stop are restored even when a piece fails.
// blendMode must not change in between, or the switch would not be undone.
LineExecCls::PiecesOfMove::~PiecesOfMove()
{
    if (--parser.piecesDepth != 0)
        return;
    parser.cmdQueue.GetCompensation().JoinMoves (false);
    if (parser.modalState->blendMode == 1)
        parser.QueueMotionMode (false, 0.0);
}

int LineExecCls::Cmd_MotionStraight (bool machineCoords, bool rapid, const POSITION& workEnd, const POSITION& machineEnd,
                                     double inverseTimeFactor)
{
    const MotionCmd::Type type = rapid ? MotionCmd::MoveTraverse : MotionCmd::MoveLine;
    // A reference, not a copy: machinePosition must not be written before the loop below is done
    // with it.
    const POSITION& start = modalState->machinePosition;

    POSITION flatEnd;
    ApplyTransform (machineCoords, machineEnd, flatEnd);
    ApplyMeta (machineCoords, flatEnd, flatEnd);
    if (machineCoords)
        cmdQueue.GetCompensation().ExpectMachineMove();

    // This one is a copy, because the loop moves workPosition on with each piece and still needs
    // the original start.
    const POSITION workStart = modalState->workPosition;
    std::vector<POSITION> points{start};
    double highest = std::numeric_limits<double>::infinity();
    if (machineCoords || ! modalState->warpOn || ! modalState->warpPoints.IsValid())
    {
        // A cut that changes the radius is divided so that the spindle speed can follow it: X0 to
        // X10 gives 20 pieces. A rapid, or a cut at fixed speed, gives 0 steps, and only the end
        // point is added.
        const double radiusChange = ! rapid && SplitsAsOnMachine() && FollowsRadius() ? std::abs (workEnd.X - workStart.X) : 0.0;
        const double steps = std::min (std::ceil (radiusChange / radiusStep), maxRadiusSteps);
        for (double i = 1.0; i < steps; ++i)
            points.push_back (start + (flatEnd - start) * (i / steps));
        points.push_back (flatEnd);
    }
    else
    {
        // Short pieces follow the measured surface.
        POSITION flatStart = start;
        // Takes the surface height off the start, since machinePosition already contains it and
        // SplitMove works with flat points.
        flatStart.Z -= warpAt (*modalState, start);
        const SettingsStruct& settings = services.GetSettings();
        const double resolution = settings.warpResolution;
        // With a resolution of 0.001 a way of 1000 mm would need a million pieces; the step
        // becomes 0.01 instead.
        const double step = resolution > 0.0 ? std::max (resolution, flatStart.DistanceXY (flatEnd) / maxWarpPieces) : 0.0;
        double endHeight = 0.0;
        modalState->warpPoints.SplitMove (points, flatStart, flatEnd, ! rapid, endHeight, step);
        if (std::abs (flatEnd.Z - flatStart.Z) < POSITION::Tolerance())
            highest = modalState->GetHighestZ (settings); // one that its program keeps level is not lifted past the limit
    }
    // Must be found out before the loop below cuts the points down to the limit.
    const bool lowered = points.back().Z > highest;
    for (POSITION& point : points)
        point.Z = std::min (point.Z, highest);

    // Near the axis the speed would go to its limit, so a rapid to X0 takes the speed for a radius
    // of 0.5.
    if (rapid && FollowsRadius()) // it gets the speed for the end of the way now, so that it has it when the cut begins
        if (const double rpm = GetSpindleRpm (std::max (std::abs (workEnd.X), radiusStep)); rpm != modalState->programSpindleRpm)
            QueueSpindleSpeed (rpm);
    std::optional<PiecesOfMove> pieces;
    // The list includes the start, so three points are the first case with more than one piece.
    // The optional object lives to the end of the method.
    if (points.size() > 2)
        pieces.emplace (*this);
    const auto count = (double) (points.size() - 1);
    for (size_t i = 1; i < points.size(); ++i)
    {
        // The last piece gets the exact end, free of the rounding of the interpolation.
        const POSITION work = i + 1 == points.size() ? workEnd : workStart + (workEnd - workStart) * ((double) i / count);
        if (! rapid)
            FollowSurfaceSpeed (work);
        // Earlier pieces still carry the previous number, so the new one appears only with the
        // piece that completes the move.
        if (i + 1 == points.size())
            ++moveCounter;
        if (QueueStraight ("Cmd_MotionStraight", type, points[i - 1], points[i], inverseTimeFactor * count) != 0)
            return 1;
        // FollowSurfaceSpeed takes this as the start of the next piece.
        modalState->workPosition = work;
        if (! rapid && FollowsRadius())
            SetRecordModes(); // each piece has a speed of its own
    }

    modalState->machinePosition = points.back();
    // The point was cut down to the limit, so workEnd no longer describes where the tool is.
    if (lowered)
        RecomputeWorkPosition();
    return 0;
}

// ---- G28, G30 ----

int LineExecCls::ExecReference()
{
    const bool first = words.gCodes[GroupMotion] == 280;
    if (RefuseWithToolComp (first ? "G28" : "G30") != 0)
        return 1;
    CountMachineCommand();
    const bool machineCoords = TakeMachineCoords();

    MoveEnd end;
    if (FindLineEnd (machineCoords, end) != 0)
        return 1;

    // Without axis words every axis goes home.
    const POSITION& named = end.program.HasAnyValid() ? end.program : end.work;
    POSITION home = POSITION::SelectWhereValid (first ? modalState->home1 : modalState->home2, named);

    if (Cmd_MotionStraight (machineCoords, false, end.work, end.machine) != 0)
        return Trace ("ExecCode");
    // Must follow the first move: axes without a home value stay where that move has taken them.
    home.FillInvalid (modalState->machinePosition);
    if (Cmd_MotionStraight (true, true, modalState->ToWork (home), home) != 0)
        return Trace ("ExecCode");
    ClearLetters ("XYZABCUVW@^");
    words.gCodes[GroupMotion] = -1; // the lines that follow go on with the motion before
    return 0;
}

// ---- G31, G38.x ----

int LineExecCls::ExecProbe()
{
    // G38.1 to G38.5 give the modes 1 to 5, and G31 shares mode 2 with G38.2.
    const int code = words.gCodes[GroupMotion], probeMode = code == 310 ? 2 : code - 380;
    if (RefuseWithToolComp (code == 310 ? "G31" : ("G38." + std::to_string (probeMode)).c_str()) != 0)
        return 1;
    CountMachineCommand();
    if (! live) // offsets and parameters may depend on what it would have found
        return Fail ("ExecProbe", "The probe move of line %d can not be skipped", mainLine + 1);
    bool machineCoords = TakeMachineCoords();
    if (UseAxisByIndex() != 0)
        return 1;

    MoveEnd end;
    if (probeMode == 1)
    {
        // A search: the words only tell the directions.
        machineCoords = true;
        POSITION target = POSITION::Invalid();
        // Only the sign counts: X1 and X20 both aim 100000 in the positive direction, X-1 in the
        // negative one, and X0 stays in place.
        for (int axis = 0; axis < axisCount; ++axis)
            if (const LineWord& word = words.Axis (axis); word.present)
                target.values[axis] = modalState->machinePosition.values[axis] + (word.value > 0.0   ? 1e5
                                                                                  : word.value < 0.0 ? -1e5
                                                                                                     : 0.0);
        if (FindEndPos (true, false, true, target, end.work, unset, unset, end.machine, end.program) != 0)
            return Trace ("ExecCode");
    }
    else if (FindLineEnd (machineCoords, end) != 0)
        return 1;

    if (Cmd_MotionProbe (machineCoords, end.work, end.machine, probeMode) != 0)
        return Trace ("ExecCode");
    ClearLetters ("XYZABCUVW@^HE");
    words.gCodes[GroupMotion] = -1;
    return 0;
}

/** The interpreter's position stays at the start: the machine tells where the probe has tripped. */
int LineExecCls::Cmd_MotionProbe (bool machineCoords, const POSITION&, const POSITION& machineEnd, int probeMode)
{
    if (commandConsumer != nullptr)
    {
        CmdQueueCls::Record probe = MakeRecord (MotionCmd::Probe);
        probe->probe.probeMode = probeMode;
        cmdQueue.Push (std::move (probe));
    }

    POSITION end;
    ApplyTransform (machineCoords, machineEnd, end);
    ApplyMeta (machineCoords, end, end);
    // The offset is applied to the end point only; the way isn't split along the surface as in
    // Cmd_MotionStraight.
    ApplyWarpOffset (machineCoords, end, end);

    CmdQueueCls::Record record = MakeRecord (MotionCmd::MoveLine);
    record->needsStop = 1;
    record->move.moveNumber = ++moveCounter;
    // Set before SetMove, which reads it to choose the units of the feed.
    record->move.probeMode = probeMode;
    if (SetMove (*record, modalState->machinePosition, end, 1.0, false) != 0)
        return Trace ("Cmd_MotionProbe");
    record->expectEvent = 1;
    record->move.limitKind = 3;
    cmdQueue.Push (std::move (record));

    // The lines that follow depend on the position found, so interpretation must not run ahead of
    // the machine here.
    return Cmd_Synchronize (true);
}

// ---- G32, G33, G33.1 ----

int LineExecCls::ExecSynchronised()
{
    const int code = words.gCodes[GroupMotion];
    CountMachineCommand();
    const bool machineCoords = TakeMachineCoords(), tapping = code == 331;
    if ((tapping && RefuseWithToolComp ("G33.1") != 0) || UseAxisByIndex() != 0)
        return 1;

    MoveEnd end;
    if (FindLineEnd (machineCoords, end) != 0)
        return 1;

    // G32 has its pitch in F, G33 and G33.1 have it in K. The reference lets the word be used up
    // below, whichever it is.
    LineWord& pitchWord = code == 320 ? words.F : words.K;
    if (! pitchWord.present)
        return Fail ("ExecCode", "Command '%s' without required '%s' word",
                     code == 320 ? "G32"
                     : tapping   ? "G33.1"
                                 : "G33",
                     code == 320 ? "F" : "K");
    const double pitch = modalState->UnitToMM (pitchWord.value);
    // P is cut, not rounded: P2.9 counts as 2. It matters for G33.1 only.
    const int value = tapping && words.P.present ? ToInteger (std::trunc (words.P.value)) : 0;
    pitchWord.present = false;
    if (tapping)
        words.P.present = false;
    // Written as a negation so that NaN, for which every comparison is false, is refused as well.
    if (! (pitch > 0.0) || ! std::isfinite (pitch))
        return Fail ("ExecCode", "Feed rate must be positive");

    if (Cmd_MotionSync (machineCoords, end.work, end.machine, tapping, value, pitch) != 0)
        return Trace ("ExecCode");
    FinishMotion ("XYZABCUVW@^EH");
    return 0;
}

int LineExecCls::Cmd_MotionSync (bool machineCoords, const POSITION& workEnd, const POSITION& machineEnd, bool tapping, int value,
                                 double pitch)
{
    POSITION end;
    ApplyTransform (machineCoords, machineEnd, end);
    ApplyMeta (machineCoords, end, end);
    ApplyWarpOffset (machineCoords, end, end);
    // motionMode is still that of the previous line, as FinishMotion runs later. So the first
    // thread line sets the speed, and those that follow G32 or G33 leave it.
    if (modalState->motionMode != 320 && modalState->motionMode != 330) // a thread keeps the speed with which it began
        FollowSurfaceSpeed (workEnd);

    CmdQueueCls::Record record = MakeRecord (MotionCmd::MoveLine);
    record->move.moveNumber = ++moveCounter;
    // Pitch, speed mode and P go in before SetMove, which needs the pitch and returns early for
    // synchronised moves without overwriting them.
    record->move.feedRate = pitch;
    record->move.speedMode = tapping ? MotionCmd::SpeedTapping : MotionCmd::SpeedSynchronised;
    record->move.spindleSpeed = value;
    if (SetMove (*record, modalState->machinePosition, end, 1.0, true) != 0)
        return Trace ("Cmd_MotionSync");
    cmdQueue.Push (std::move (record));

    // Neither position is changed for a tap. With P above 0 the machine's real position must be
    // fetched before the next line.
    if (tapping) // the tap returns to about its start: it stays where the spindle comes to rest
        return value > 0 ? Cmd_Synchronize (true) : 0;

    modalState->workPosition = workEnd;
    modalState->machinePosition = end;
    return 0;
}

} // namespace Interpreter
