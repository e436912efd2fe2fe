/*
 * Turns an arc line into motion. ExecArc finds the end point, the turns and the centre, and
 * Cmd_MotionArc checks the radii and works out the signed sweep. If the way to the machine keeps
 * circles round, one arc record is queued; otherwise QueueArcPieces cuts the arc up and sends the
 * pieces through Cmd_MotionStraight. Angles are positive counterclockwise and negative clockwise
 * throughout, and the sign of the turns carries the direction.
 */
#include "geometry/ArcStepping.h"
#include "interpreter/exec/ArcCentre.h"
#include "interpreter/exec/ExecWords.h"
#include "interpreter/exec/LineExec.h"
#include "interpreter/read/CodeTables.h"
#include "settings/Settings.h"

namespace Interpreter
{

// Pieces of an arc whose chords are 0.05 mm off. More make no sense on any machine and would fill the memory.
static constexpr double maxPieces = 200000.0;

// An axis swap of kind 2 or higher puts the arc's coordinates into U, V and W. Callers pass false
// for machine coordinates, which are not redirected.
VECTOR LineExecCls::GetWorkTriple (bool useRedirection, const POSITION& from) const
{
    const bool second = useRedirection && modalState->axisSwapOn && modalState->axisSwapKind >= 2;
    return second ? from.GetUVW() : from.GetXYZ();
}

int LineExecCls::CalculateArcCenter (int plane, int arcCentreMode, const VECTOR& programEnd, const VECTOR& start,
                                     const VECTOR& end, double r, int turns, const VECTOR& ijk, VECTOR& centre)
{
    const std::string error = FindArcCentre ({plane, arcCentreMode, programEnd, start, end, r, turns, ijk}, centre);
    // The error text goes in as an argument and not as the format, so a percent sign in it does no
    // harm. An empty text means that the centre was found.
    return error.empty() ? 0 : Fail ("CalculateArcCenter", "%s", error.c_str());
}

int LineExecCls::ExecArc()
{
    CountMachineCommand();
    // Codes are held as ten times the G number, so 20 is G2, the clockwise arc.
    const bool clockwise = words.gCodes[GroupMotion] == 20, machineCoords = TakeMachineCoords();
    MoveEnd end;
    if (FindLineEnd (machineCoords, end) != 0)
        return 1;

    if (! machineCoords && modalState->axisSwapOn && modalState->axisSwapKind == 2)
    {
        // X, Y and Z take their places from axes that the arc does not move.
        if (Cmd_MotionStraight (false, false, end.work, end.machine) != 0)
            return Trace ("ExecCode");
        FinishMotion ("XYZABCUVW@^IJKRP");
        return 0;
    }

    // At least one turn, negative when clockwise: G2 with P3 gives -3, and P0 still gives one
    // turn.
    int turns = words.P.present ? std::max (1, ToInteger (words.P.value)) : 1;
    if (clockwise)
        turns = -turns;

    // A missing word is handed on as unset and not as 0, because 0 is a valid offset of the
    // centre.
    const auto word = [] (const LineWord& w) { return w.present ? w.value : unset; };
    const VECTOR ijk = modalState->VectorToMM ({word (words.I), word (words.J), word (words.K)});
    const POSITION& start = machineCoords ? modalState->machinePosition : modalState->workPosition;
    const POSITION& target = machineCoords ? end.machine : end.work;

    VECTOR centre;
    if (CalculateArcCenter (modalState->plane, modalState->arcCentreMode, GetWorkTriple (! machineCoords, end.program),
                            GetWorkTriple (! machineCoords, start), GetWorkTriple (! machineCoords, target),
                            modalState->UnitToMM (word (words.R)), turns, ijk, centre) != 0 ||
        Cmd_MotionArc (machineCoords, modalState->plane, turns, start, target, centre, end.work, end.machine) != 0)
        return Trace ("ExecCode");
    FinishMotion ("XYZABCUVW@^IJKRP");
    return 0;
}

/** Whether the way to the machine leaves arcs of this plane as arcs. */
bool LineExecCls::KeepsArcs (bool machineCoords, int plane) const
{
    const ModalStateCls& state = *modalState;
    if (machineCoords)
        return true;
    // Each of these may move points in a way that no longer leaves a circle, so a single arc
    // record could not describe the path.
    if ((state.axisSwapOn && state.axisSwapKind != 0) || (state.transformOn && state.transform.IsActive()) ||
        (state.warpOn && state.warpPoints.IsValid()))
        return false;

    // Unequal scales along the plane's two axes would make an ellipse.
    const double first = state.scaleXYZ.GetInPlane (plane, 0), second = state.scaleXYZ.GetInPlane (plane, 1);
    if (std::abs (first - second) >= 1e-13)
        return false;
    // In XY a rotation keeps the arc whole as long as its centre is zero. In the other planes
    // either of the two rotation angles is enough to split the arc.
    if (plane == PlaneXY)
        return isNearZero (state.rotationAngleXYZ) || state.rotationCentreXYZ.IsZero();
    return isNearZero (state.rotationAngleXYZ) && isNearZero (state.coordSysRotation);
}

/**
    The signed angle about the centre, in the plane's coordinates: up to one full turn, which equal points make. Sums of
    incremental moves are not exact, so points count as equal when the way between them is below 1e-6 mm.
*/
static double AngleWithinTurn (const VECTOR& fromCentre, const VECTOR& toCentre, double radius, bool clockwise)
{
    // From 90 to 0 degrees the difference is -90. Counterclockwise it is raised to 270; clockwise
    // the sign flips first, so the result is -90.
    double angle = angleFromXY (toCentre.X, toCentre.Y) - angleFromXY (fromCentre.X, fromCentre.Y);
    if (clockwise)
        angle = -angle;
    // With a radius of 0 this loop would not end, which is why Cmd_MotionArc refuses radii below
    // 0.0001 before it calls.
    while (angle * radius < 1e-6)
        angle += 2.0 * pi;
    return clockwise ? -angle : angle;
}

int LineExecCls::Cmd_MotionArc (bool machineCoords, int plane, int turns, const POSITION& start, const POSITION& end,
                                const VECTOR& centre, const POSITION& workEnd, const POSITION& machineEnd,
                                double inverseTimeFactor)
{
    const VECTOR startPoint = GetWorkTriple (! machineCoords, start), endPoint = GetWorkTriple (! machineCoords, end);
    const VECTOR fromCentre = (startPoint - centre).InPlane (plane), toCentre = (endPoint - centre).InPlane (plane);

    const double startRadius = std::hypot (fromCentre.X, fromCentre.Y), endRadius = std::hypot (toCentre.X, toCentre.Y);
    // Comparisons with NaN are false, so a radius that is not a number would pass the checks
    // below.
    if (! std::isfinite (startRadius) || ! std::isfinite (endRadius))
        return Fail ("Cmd_MotionArc", "Unexpected");
    // Differences up to about 0.028 mm always pass. Above that they must stay below 2.83 mm and
    // 2.8 percent of the larger radius: 10 and 10.1 mm pass with 1 percent, 1 and 1.1 mm fail with
    // 9 percent.
    if (const double difference = std::abs (startRadius - endRadius); difference > 0.02 * std::sqrt (2.0))
        if (difference > 2.0 * std::sqrt (2.0) || difference / std::max (startRadius, endRadius) > 0.02 * std::sqrt (2.0))
            return Fail ("Cmd_MotionArc",
                         "Arc radius to end point and arc radius to start point are different \n\n    Start:    %s From Start To "
                         "Center: %f\n    Center:  %s\n    End:      %s From End To Center: %f",
                         startPoint.ToShortString().c_str(), startRadius, centre.ToShortString().c_str(),
                         endPoint.ToShortString().c_str(), endRadius);
    if (startRadius < 0.0001 || endRadius < 0.0001)
        return Fail ("Cmd_MotionArc", "Arc with zero radius is invalid");

    const double partTurn = AngleWithinTurn (fromCentre, toCentre, startRadius, turns < 0);
    // Turns beyond the first add full circles in the same direction: a quarter turn with P3 makes
    // 90 + 720 = 810 degrees, and -810 when clockwise.
    const double sweep = partTurn + 2.0 * pi * (turns < 0 ? turns + 1 : std::max (0, turns - 1));
    // One full turn with a radius of 10 mm counts 6.28 * 10, about 63 pieces. The limit holds for
    // arcs that stay whole as well.
    if (std::abs (sweep) * std::sqrt (10.0 * startRadius) > maxPieces)
        return Fail ("Cmd_MotionArc", "Invalid number %s", std::abs (turns) > 1 ? "P" : "R");
    // One arc record can't carry a speed that changes along the way, so such an arc is cut up even
    // if its shape would survive.
    const bool changesSpeed = SplitsAsOnMachine() && FollowsRadius() && ! machineCoords;
    if (changesSpeed || ! KeepsArcs (machineCoords, plane))
        return QueueArcPieces (plane, start, end, centre, sweep, 0.5 * (startRadius + endRadius), workEnd, machineEnd,
                               inverseTimeFactor);

    // On the machine the arc has its own radius and angles: scaling and rotation have moved its points.
    VECTOR machineCentre =
        machineCoords ? centre : modalState->WorkToMachine (POSITION (centre), false, false, false, 0.0).GetXYZ();
    // Across the plane the centre takes the height of the end point. So last.Z becomes 0, and
    // last.Z - first.Z below is the rise of a helix from start to end.
    machineCentre[(plane + 2) % 3] = machineEnd.values[(plane + 2) % 3];
    const VECTOR first = (modalState->machinePosition.GetXYZ() - machineCentre).InPlane (plane);
    const VECTOR last = (machineEnd.GetXYZ() - machineCentre).InPlane (plane);

    FollowSurfaceSpeed (workEnd);

    CmdQueueCls::Record record = MakeRecord (MotionCmd::MoveArc);
    if (SetMove (*record, modalState->machinePosition, machineEnd, inverseTimeFactor, false) != 0)
        return Trace ("Cmd_MotionArc");

    MotionCmd::MoveData& move = record->move;
    move.arcPlane = -plane;
    // The mean of both radii shares out the small difference that the check above lets through.
    move.arcRadius = 0.5 * (std::hypot (first.X, first.Y) + std::hypot (last.X, last.Y));
    // InPlane with the negative plane turns the plane's coordinates back into X, Y and Z.
    VECTOR (0.0, 0.0, last.Z - first.Z).InPlane (-plane).ToArray (move.arcHelix);
    VECTOR (0.0, 0.0, 1.0).InPlane (-plane).ToArray (move.arcNormal);
    machineCentre.ToArray (move.arcCenter);
    move.arcSweep = sweep;
    move.arcStartAngle = angleFromXY (first.X, first.Y);
    // The end angle leaves out full circles, which only arcSweep holds: with 810 degrees from 0,
    // the end angle is 90.
    move.arcEndAngle = move.arcStartAngle + partTurn;
    cmdQueue.Push (std::move (record));

    // The positions change last, because SetMove and the vector first need the old machine
    // position as the start. A failure further up returns before they are touched.
    modalState->workPosition = workEnd;
    modalState->machinePosition = machineEnd;
    return 0;
}

/** The arc as straight moves, each with its own way to the machine. */
int LineExecCls::QueueArcPieces (int plane, const POSITION& start, const POSITION& end, const VECTOR& centre, double sweep,
                                 double radius, const POSITION& workEnd, const POSITION& machineEnd, double inverseTimeFactor)
{
    const SettingsStruct& settings = services.GetSettings();
    // The machine's own splitting uses the curve tolerance, everything else the resolution of the
    // display.
    const double tolerance = SplitsAsOnMachine() ? settings.curveTolerance : settings.ui3DResolution;
    const double rise = GetWorkTriple (true, end).GetInPlane (plane, 2) - GetWorkTriple (true, start).GetInPlane (plane, 2);

    ArcIteratorCls pieces;
    const int count =
        pieces.Init (modalState->RedirectPosition (start), modalState->RedirectPosition (end), centre,
                     VECTOR (0.0, 0.0, rise).InPlane (-plane), VECTOR (0.0, 0.0, 1.0).InPlane (-plane), sweep, radius, tolerance);
    // Without a single piece the arc becomes one straight move to its end, so the end position is
    // still reached.
    if (count < 1)
        return Cmd_MotionStraight (false, false, workEnd, machineEnd, inverseTimeFactor);

    const PiecesOfMove oneMove (*this);
    POSITION point;
    for (bool last = false; ! last;)
    {
        last = pieces.Next (point);
        // The iterator works in redirected axes, so redirecting its point once more brings it back
        // to work axes. The last piece takes the exact end given by the caller, which keeps
        // rounding out of the following moves.
        const POSITION work = last ? workEnd : modalState->RedirectPosition (point);
        const POSITION machine = last ? machineEnd : modalState->WorkToMachine (work, false, false, false, 0.0);
        // Inverse time feed is one over the duration. Each of 10 pieces has a tenth of the time,
        // so its factor is 10 times as large.
        if (Cmd_MotionStraight (false, false, work, machine, inverseTimeFactor * count) != 0)
            return 1;
    }
    return 0;
}

} // namespace Interpreter
