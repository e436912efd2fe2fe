/*
 * Builds splines from control points and runs them as short arcs and straight moves. G5 and G5.1
 * fill the spline and run it on the same line, while G5.2 adds points over several lines and G5.3
 * runs what they gathered. Both ways end in GenSplineCode, which reads the members spline,
 * splinePlane, splineMachineCoords and splineEnd, so these must be set before it is called.
 * Control points are kept in the order of the working plane and turned back to X, Y, Z only when
 * the moves are made.
 */
#include "interpreter/exec/ExecWords.h"
#include "interpreter/exec/LineExec.h"
#include "interpreter/read/CodeTables.h"

// Curves through control points: G5 and G5.1 on one line, G5.2 point by point until G5.3.

namespace Interpreter
{

// A P below this counts as no weight at all, which includes zero and negative values.
static constexpr double smallestWeight = 0.1;
static constexpr double shortestArc = 1e-3; // shorter pieces are straight

/** A letter of a group such as "XYZ", "IJK" or "PQR", in the order of the working plane. */
static std::string LetterInPlane (const char* letters, int plane, int index)
{
    // The plane shifts the start and the index wraps round: in plane 1, index 2 of "XYZ" is (1 +
    // 2) % 3 = 0, so X is the axis across the plane.
    return std::string (1, letters[(plane + index) % 3]);
}

// Returns 0 when the line is done and another value after a failure. G5.3 leaves early because it
// has no end point to work out.
int LineExecCls::ExecSpline()
{
    const int code = words.gCodes[GroupMotion];
    // G5.2 only gathers points; its block is counted once, at the G5.3 that runs it.
    if (code != 52)
        CountMachineCommand();
    const bool machineCoords = TakeMachineCoords();
    if (code == 53)
        return EndSplineBlock();

    MoveEnd end;
    if (FindLineEnd (machineCoords, end) != 0)
        return 1;
    const int plane = modalState->plane;
    // Coordinates that the line doesn't give are not finite here, which tells written axes from
    // missing ones. A finite third one would lead out of the working plane.
    const VECTOR given = GetWorkTriple (! machineCoords, end.program).InPlane (plane);
    if (std::isfinite (given.Z))
        return Fail ("ExecCode", "%s is invalid in %s plane", LetterInPlane ("XYZ", plane, 2).c_str(), planeNames[plane]);

    // Start and end are read in the same system, machine or work, so that offsets added to them
    // mean the same at both ends.
    const VECTOR from = GetWorkTriple (! machineCoords, machineCoords ? modalState->machinePosition : modalState->workPosition);
    const VECTOR to = GetWorkTriple (! machineCoords, machineCoords ? end.machine : end.work);
    if (code == 52)
        return AddSplinePoint (machineCoords, from.InPlane (plane), to.InPlane (plane), given);

    VECTOR first, second;
    // For G5, PQR leads from the end of the curve to its control point and IJK from the start.
    // G5.1 has a single control point, given by IJK from the start, and leaves first unused.
    if (code == 50 ? ReadSplineOffset ("PQR", second) != 0 || ReadSplineOffset ("IJK", first) != 0
                   : ReadSplineOffset ("IJK", second) != 0)
        return 1;

    spline.Clear();
    spline.degree = code == 50 ? 3 : 2;
    splinePlane = plane;
    splineMachineCoords = machineCoords;
    // Its third value is the height across the plane, which GenSplineCode gives to the vertices.
    splineEnd = POSITION (to.InPlane (plane));
    const VECTOR start = from.InPlane (plane), target = to.InPlane (plane);
    const auto add = [this] (const VECTOR& point) { *spline.AddPoint() = {point.X, point.Y, 1.0}; };
    add (start);
    // G5 from (0, 0) to (10, 0) with I0 J5 P0 Q5 gives the points (0, 0), (0, 5), (10, 5) and (10,
    // 0). G5.1 with I5 J5 gives (0, 0), (5, 5) and (10, 0).
    if (code == 50)
        add (start + first);
    add ((code == 50 ? target : start) + second);
    add (target);

    splineContinuation = VECTOR::Zero() - second.InPlane (-plane);
    if (GenSplineCode() != 0)
        return Trace ("ExecCode");
    FinishMotion ("XYZIJKPQR");
    return 0;
}

/**
    The way from an end of the curve to its control point, in the plane's order. The first one of G5 may be left out: the
    curve then goes on smoothly from the one before.
*/
int LineExecCls::ReadSplineOffset (const char* letters, VECTOR& offset)
{
    const int plane = modalState->plane;
    const auto word = [&] (int index) -> const LineWord& { return *words.Find (letters[(plane + index) % 3]); };
    // Only when both letters are missing. If just one is written, the loop below reports the
    // other.
    if (words.gCodes[GroupMotion] == 50 && letters[0] == 'I' && ! word (0).present && ! word (1).present)
    {
        offset = splineContinuation.InPlane (plane);
        // After a change of plane the stored way can have a part across the new plane, which is
        // dropped.
        offset.Z = 0.0;
        return 0;
    }
    for (int index = 0; index < 2; ++index)
    {
        if (! word (index).present)
            return Fail ("ExecCode", "Spline move without %s value is not valid", LetterInPlane (letters, plane, index).c_str());
        // The limit is compared with the number as written, before the conversion to millimetres;
        // the negation also refuses what isn't a number.
        if (! (std::abs (word (index).value) <= farthestPosition))
            return Fail ("ExecCode", "Invalid number %s", LetterInPlane (letters, plane, index).c_str());
    }
    offset = {modalState->UnitToMM (word (0).value), modalState->UnitToMM (word (1).value), 0.0};
    return 0;
}

/** G5.2. The first line of a block also adds the point where the tool stands. */
int LineExecCls::AddSplinePoint (bool machineCoords, const VECTOR& start, const VECTOR& end, const VECTOR& given)
{
    const int plane = modalState->plane;
    const bool hasFirst = std::isfinite (given.X), hasSecond = std::isfinite (given.Y), hasPoint = hasFirst && hasSecond;
    const std::string first = LetterInPlane ("XYZ", plane, 0), second = LetterInPlane ("XYZ", plane, 1);
    const bool hasWeight = words.P.present && words.P.value >= smallestWeight;
    // Any other motion mode since the last G5.2 means that a new block starts, so points left from
    // an earlier one are dropped.
    if (modalState->motionMode != 52)
        spline.Clear();
    const bool begins = spline.GetCount() == 0;

    if (words.P.present && ! (words.P.value <= farthestPosition))
        return Fail ("ExecCode", "Invalid number %s", "P");
    // A point needs both axes of the plane; the message names the one that is missing.
    if (hasFirst != hasSecond)
        return Fail ("ExecCode", "Spline move without %s value is not valid", (hasFirst ? second : first).c_str());
    // A weight without a point makes sense only on the first line, where it belongs to the start
    // point. Each later line needs both a point and a weight.
    if (! hasPoint && hasWeight && ! begins)
        return Fail ("ExecCode", "Spline move without %s value is not valid", (first + ", " + second).c_str());
    if (! hasWeight && ! begins)
        return Fail ("ExecCode", "Spline move with negative or zero weight is not valid");

    // G5.2 P2 as first line stores just the start point, with weight 2. G5.2 X10 Y0 P2 stores the
    // start with weight 1 and then (10, 0) with weight 2.
    if (begins)
    {
        *spline.AddPoint() = {start.X, start.Y, ! hasPoint && hasWeight ? words.P.value : 1.0};
        spline.degree = 2;
        splinePlane = plane;
        splineMachineCoords = machineCoords;
    }
    // L is the order, one more than the degree: L3 gives degree 2. The limit just below 3 allows
    // for rounding, and a smaller L leaves the degree as it is.
    if (words.L.present && words.L.value > 2.999999)
        spline.degree = ToInteger (words.L.value) - 1;
    // The first line has just set both values itself, so these two checks can fail only on later
    // lines, before their point is added.
    if (plane != splinePlane)
        return Fail ("ExecCode", "Spline move is not valid (%s)", planeNames[plane]);
    if (machineCoords != splineMachineCoords)
        return Fail ("ExecCode", "Spline move is not valid (%s)", "G53");

    if (hasPoint)
        *spline.AddPoint() = {end.X, end.Y, hasWeight ? words.P.value : 1.0};
    splineEnd = POSITION (end);
    FinishMotion ("XYZPL");
    return 0;
}

// Runs the gathered points as one curve and empties the list.
int LineExecCls::EndSplineBlock()
{
    if (modalState->motionMode != 52)
        return Fail ("ExecCode", "Cannot use G5.3 without G5.2 first");
    // Set before the checks, so that a block that fails is closed as well: the next G5.2 then
    // starts with an empty list.
    modalState->motionMode = 53;
    // Degree 2 needs at least 3 points, degree 3 at least 4.
    if (spline.GetCount() < spline.degree + 1)
        return Fail ("ExecCode", "Spline move number of control points must be at least equal to the order");
    if (GenSplineCode() != 0)
        return Trace ("ExecCode");
    spline.Clear();
    FinishMotion ("");
    return 0;
}

/** The curve as arcs and straight moves. */
int LineExecCls::GenSplineCode()
{
    std::vector<std::unique_ptr<Kestrovan::Vertex>> pieces;
    if (! spline.ToVertices (spline.GetSegmentCount (4, 1.0, 25.0), pieces, splineEnd.Z))
        return 0;
    double length = 0.0;
    for (size_t i = 1; i < pieces.size(); ++i)
        length += Kestrovan::segmentLength (*pieces[i - 1], *pieces[i]);

    // Must live until the loop has ended, since it marks all the moves made there as pieces of
    // one.
    const PiecesOfMove oneMove (*this);
    for (size_t i = 1; i < pieces.size(); ++i)
    {
        const Kestrovan::Vertex& piece = *pieces[i];
        const double pieceLength = Kestrovan::segmentLength (*pieces[i - 1], piece);
        // Pieces without length make no move, and the division for part below would fail on them.
        if (pieceLength <= 0.0)
            continue;

        // The axes that the curve doesn't name stay.
        MoveEnd end;
        // Back from plane order to X, Y, Z; the arc's centre gets the same turn further down.
        const VECTOR point = piece.position.GetXYZ().InPlane (-splinePlane);
        if (splineMachineCoords)
        {
            end.machine = modalState->machinePosition;
            end.machine.SetGroup (0, point);
            end.work = modalState->ToWork (end.machine);
        }
        else
        {
            // The point counts in redirected axes, so the current position is redirected, gets the
            // new X, Y and Z, and is redirected again to give the work position.
            POSITION axes = modalState->RedirectPosition (modalState->workPosition);
            axes.SetGroup (0, point);
            end.work = modalState->RedirectPosition (axes);
            end.machine = modalState->WorkToMachine (end.work, false, false, false, 0.0);
        }

        // Read anew for each piece, because it has to be the place where the move before ended.
        const POSITION start = splineMachineCoords ? modalState->machinePosition : modalState->workPosition;
        // An arc needs a direction of 1 or -1 and enough length. Under axis swap kind 2 work
        // coordinates allow straight moves only, as in RunShapes.
        const bool turns = std::abs (piece.dir) == 1 && pieceLength >= shortestArc &&
                           ! (modalState->axisSwapOn && modalState->axisSwapKind == 2 && ! splineMachineCoords);
        const double part = length / pieceLength; // of the time that the whole curve may take
        const int failed = turns ? Cmd_MotionArc (splineMachineCoords, splinePlane, piece.dir, start,
                                                  splineMachineCoords ? end.machine : end.work,
                                                  piece.centre.InPlane (-splinePlane), end.work, end.machine, part)
                                 : Cmd_MotionStraight (splineMachineCoords, false, end.work, end.machine, part);
        if (failed != 0)
            return Trace ("GenSplineCode");
    }
    return 0;
}

} // namespace Interpreter
