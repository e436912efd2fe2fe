#include "interpreter/exec/CutterComp.h"

#include "core/Vector.h"

#include <algorithm>
#include <limits>
#include <set>

namespace Interpreter
{

static constexpr double pi = 3.14159265358979323846;
static constexpr double noTravel = 1e-6;
static constexpr double noGap = 0.01;
static constexpr double reversal = pi - 0.02;
static constexpr double leftStanding = 0.05; // less of a segment is no fault: rounding, and the pieces of a curve

static constexpr double sameSide = 0.1; // a side that is cut into pieces may bend so far

// How far back a corner may reach: the way round a pocket whose mouth is too narrow.
static constexpr size_t mostHeld = 2000;
static constexpr double besideStart = 10.0; // tool radii

static constexpr double tooNear = 0.009; // of the tool's radius
static constexpr double nearEnough = 0.001;

static PlanePoint EndOf (const MotionCmd::Data& record)
{
    return {record.move.endPosition[0], record.move.endPosition[1]};
}

static void SetEnds (MotionCmd::Data& record, PlanePoint start, PlanePoint end)
{
    record.move.startPosition[0] = start.x;
    record.move.startPosition[1] = start.y;
    record.move.endPosition[0] = end.x;
    record.move.endPosition[1] = end.y;
}

static void MakeStraight (MotionCmd::Data& record)
{
    MotionCmd::MoveData& move = record.move;
    record.type = MotionCmd::MoveLine;
    move.arcPlane = 0;
    move.arcRadius = move.arcSweep = move.arcStartAngle = move.arcEndAngle = 0.0;
    std::fill_n (move.arcHelix, 3, 0.0);
    std::fill_n (move.arcCenter, 3, 0.0);
    std::fill_n (move.arcNormal, 3, 0.0);
}

/** In the plane, as programmed. */
static double GetWay (const MotionCmd::Data& record)
{
    return record.IsMove() ? std::hypot (record.move.endPosition[0] - record.move.startPosition[0],
                                         record.move.endPosition[1] - record.move.startPosition[1])
                           : 0.0;
}

/** Of a way in with all of its pieces. */
static double GetWay (const MotionCmd::Data& last, const std::vector<CutterCompCls::Record>& before)
{
    double way = GetWay (last);
    for (const CutterCompCls::Record& piece : before)
        way += GetWay (*piece);
    return way;
}

/** Between the places at which a way is measured, however small the tool is. */
static double StepAlong (double length, double toolRadius)
{
    return std::max (0.1 * toolRadius, 0.001 * length);
}

/** The difference of two directions, half a turn at most. */
static double TurnBetween (double from, double to)
{
    return std::remainder (to - from, 2.0 * pi);
}

// ---- On and off ----

bool CutterCompCls::StartCompensation (Point start, int newSide, double diameter)
{
    if ((newSide != 1 && newSide != -1) || ! (std::abs (diameter) >= 1e-7) || ! std::isfinite (diameter))
        return false;
    if (diameter < 0.0)
        newSide = -newSide;
    toolRadius = 0.5 * std::abs (diameter);
    if (active && newSide == side)
        return true;

    if (active)
        FinishCompensation();
    else
    {
        lastOut = start;
        missedLines.clear();
    }
    lastIn = lastOut;
    side = newSide;
    leadInDone = false;
    active = true;
    return true;
}

void CutterCompCls::ResetCompensation()
{
    held.clear();
    walls.clear();
    output.clear();
    active = machineMoveComes = false;
}

int CutterCompCls::FinishCompensation()
{
    EndContour();
    active = machineMoveComes = false;
    return OutputCount();
}

CutterCompCls::Record CutterCompCls::PopOutput()
{
    if (output.empty())
        return nullptr;
    Record record = std::move (output.front());
    output.pop_front();
    return record;
}

size_t CutterCompCls::GetHeldCount() const
{
    size_t count = held.size();
    for (const Held& each : held)
        count += each.before.size() + each.behind.size();
    return count;
}

// ---- The machine is elsewhere ----

/** The move begins at that place, and stays there unless it leads the axis to another one. Returns where it ends. */
static double BeginMoveAt (MotionCmd::Data& record, int axis, double place)
{
    if (record.type == MotionCmd::Begin)
        record.begin.startPosition[axis] = place;
    if (! record.IsMove())
        return place;
    MotionCmd::MoveData& move = record.move;
    const double shift = place - move.startPosition[axis], way = move.endPosition[axis] - move.startPosition[axis];
    const bool isInArc = record.IsArc() && axis < 3 && axis != (2 - move.arcPlane) % 3; // which keeps its form
    move.startPosition[axis] = place;
    if (move.axisFollows[axis] != 0 || isInArc)
    {
        move.endPosition[axis] = place + way;
        if (axis < 3)
            move.arcCenter[axis] += shift;
    }
    return move.endPosition[axis];
}

double CutterCompCls::BeginAt (int axis, double place)
{
    for (Record& record : output)
        place = BeginMoveAt (*record, axis, place);
    if (active && axis < 2)
    {
        // What is held lies on its contour, and the tool goes back there.
        const auto coordinate = axis == 0 ? &Point::x : &Point::y;
        lastOut.*coordinate = place;
        if (held.empty())
            lastIn = lastOut;
        return lastIn.*coordinate;
    }
    for (Held& each : held)
    {
        for (Record& record : each.before)
            place = BeginMoveAt (*record, axis, place);
        place = BeginMoveAt (*each.record, axis, place);
        for (Record& record : each.behind)
            place = BeginMoveAt (*record, axis, place);
    }
    return place;
}

// ---- Moves come in ----

void CutterCompCls::JoinMoves (bool join)
{
    movesAreJoined = join;
    leadInGoesOn = false;
    ++moveCount;
}

void CutterCompCls::Accept (Record record)
{
    if (! active)
    {
        output.push_back (std::move (record));
        return;
    }
    const uint8_t* given = record->move.axisGiven;
    if (record->IsMove() && std::exchange (machineMoveComes, false) && (given[0] != 0 || given[1] != 0))
    {
        EndContour();
        const Point end{given[0] != 0 ? EndOf (*record).x : lastOut.x, given[1] != 0 ? EndOf (*record).y : lastOut.y};
        SetEnds (*record, lastOut, end);
        lastIn = lastOut = end;
        output.push_back (std::move (record));
        return;
    }
    if (leadInGoesOn && record->IsMove())
    {
        Held& leadIn = held.back();
        leadIn.before.push_back (std::move (leadIn.record));
        std::move (leadIn.behind.begin(), leadIn.behind.end(), std::back_inserter (leadIn.before));
        leadIn.behind.clear();
        lastIn = EndOf (*record);
        leadIn.path = {leadIn.path.start, lastIn};
        leadIn.record = std::move (record);
        return;
    }
    const bool travels = record->IsMove() && (record->IsArc() || (EndOf (*record) - lastIn).Length() >= noTravel);
    if (travels)
        SeparateContours (*record);
    if (travels && held.empty())
    {
        // The first move leads from the programmed path to the offset one.
        const OffsetPiece path (lastIn, EndOf (*record));
        lastIn = path.end;
        Add (std::move (record), path);
        leadInGoesOn = movesAreJoined;
    }
    else if (travels)
        AddSegment (std::move (record));
    else if (held.empty())
        EmitAside (std::move (record));
    else
        held.back().behind.push_back (std::move (record));
}

/** A move above the part leads from one contour to the next: neither stands in the other's way. */
void CutterCompCls::SeparateContours (const MotionCmd::Data& next)
{
    if (! leadInDone || held.empty())
        return;
    const MotionCmd::Data& last = *held.back().record;
    const double height = next.move.endPosition[2], lastHeight = last.move.endPosition[2];
    const bool rapid = next.type == MotionCmd::MoveTraverse, wasRapid = last.type == MotionCmd::MoveTraverse;
    if (height == lastHeight)
        return;

    // A feed move from the rapid's end to the place where the tool goes down is a lead as well.
    const Held& front = held.front();
    const double turn = side * TurnBetween (lastHeading, MakePath (next).heading);
    const bool isAbove = held.size() == 2 && front.isLeadIn && front.record->type == MotionCmd::MoveTraverse && ! last.IsArc() &&
                         front.record->move.endPosition[2] == lastHeight && height < lastHeight && turn > 0.0 && turn < reversal;
    if (rapid == wasRapid && ! isAbove)
        return;

    if (rapid && ! wasRapid)
    {
        EndContour();
        lastIn = lastOut;
        return;
    }
    while (held.size() > 1)
        EmitFirst();
    walls.clear();
    leadInDone = false;
}

void CutterCompCls::EndContour()
{
    if (leadInDone)
        Shorten (true);
    while (! held.empty())
        EmitFirst();
    walls.clear();
    leadInDone = false;
}

void CutterCompCls::AddSegment (Record record)
{
    OffsetPiece path = MakePath (*record);
    if (path.radius < 0.0 && std::abs (path.sweep) > 2.0 * pi - noTravel) // a hole smaller than the tool
    {
        missedLines.push_back (record->line);
        MakeStraight (*record);
        held.back().behind.push_back (std::move (record));
        return;
    }

    if (! leadInDone)
    {
        const double way = GetWay (*held.back().record, held.back().before);
        if (held.back().record->IsArc() || way > held.back().path.GetLength() + noGap) // an arc, which ends elsewhere now
        {
            Miss (held.back());
            MakeStraight (*held.back().record);
        }
        held.back().path = {held.back().path.start, path.start};
        held.back().isLeadIn = true;
        lastHeading = held.back().path.heading;
    }
    double turn = side * TurnBetween (lastHeading, path.heading);
    if (turn > reversal)
        turn -= 2.0 * pi; // back again, round the tip
    if (leadInDone && turn < 0.0)
    {
        const OffsetPiece corner (lastIn, toolRadius, lastHeading + side * 0.5 * pi, side * turn);
        if (corner.GetLength() > noTravel)
            Add (MakeCornerArc (corner), corner);
    }
    leadInDone = true;
    moveCount += movesAreJoined ? 0 : 1;

    path.heading = lastHeading + side * turn;
    lastHeading = path.heading + path.sweep;
    AddWall (*record, lastIn, path.heading);
    lastIn = EndOf (*record);
    travelled += path.GetLength();
    Add (std::move (record), path);
    const auto isLongAgo = [this] (const Held& first) // its walls would soon be forgotten
    {
        const double begin = first.corner.empty() ? first.from : first.corner.front().from;
        return walls.size() > 2 * mostHeld && begin < walls[walls.size() - 2 * mostHeld].from;
    };
    while (held.size() > mostHeld || (held.size() > 1 && isLongAgo (held.front())))
        EmitFirst();
}

/** The way of the tool's centre beside a move. */
OffsetPiece CutterCompCls::MakePath (const MotionCmd::Data& record) const
{
    const MotionCmd::MoveData& move = record.move;
    if (record.IsArc())
    {
        double radius = move.arcRadius - std::copysign (toolRadius, side * move.arcSweep);
        if (std::abs (radius) < nearEnough) // rounded: the tool just fits
            radius = 0.0;
        return OffsetPiece ({move.arcCenter[0], move.arcCenter[1]}, radius, move.arcStartAngle, move.arcSweep);
    }
    const Point end = EndOf (record), along = end - lastIn;
    const Point offset = Point::AtAngle (along.Angle() + side * 0.5 * pi, toolRadius);
    return {lastIn + offset, end + offset};
}

/** Moves like the segment before the corner, at whose end the other axes stand. */
CutterCompCls::Record CutterCompCls::MakeCornerArc (const OffsetPiece& path) const
{
    const Held& before = held.back();
    auto record = std::make_unique<MotionCmd::Data> (*before.record);
    for (const Record& other : before.behind)
        if (other->IsMove())
            std::copy_n (other->move.endPosition, 9, record->move.endPosition);

    record->type = MotionCmd::MoveArc;
    MotionCmd::MoveData& move = record->move;
    std::copy_n (move.endPosition, 9, move.startPosition);
    std::fill_n (move.axisFollows, 9, (uint8_t) 1);
    if (move.speedMode == MotionCmd::SpeedInverseTime)
        move.feedRate *= std::max (before.path.GetLength(), noTravel) / path.GetLength();
    move.arcPlane = 0;
    VECTOR (0.0, 0.0, 1.0).ToArray (move.arcNormal);
    return record;
}

void CutterCompCls::Add (Record record, const OffsetPiece& path)
{
    held.push_back ({std::move (record), path, travelled, toolRadius, wallStart, programmed, moveCount, {}, {}, {}, false});
    wallStart = programmed;
    JoinLast();
}

/** The tool follows its path up to the first place where the new segment's contour stands in the way. */
void CutterCompCls::JoinLast()
{
    OffsetPiece& last = held.back().path;
    double way = 0.0, lastWay = 0.0;
    // A short first segment may leave no room for its corner. Later the contour may cross the way to its start.
    const Held& front = held.front();
    const bool isAbove = front.isLeadIn && front.record->type == MotionCmd::MoveTraverse && held.size() > 2 &&
                         front.record->move.endPosition[2] != held.back().record->move.endPosition[2];
    const bool startIsFar = isAbove || (front.isLeadIn && travelled - front.travelled > besideStart * toolRadius);
    for (size_t i = startIsFar ? 1 : 0; i + 1 < held.size(); ++i)
    {
        if (! held[i].path.FindTurn (last, side, way, lastWay))
            continue;
        if (i + 2 < held.size()) // what lies between goes, and with it more of these two than a corner takes
        {
            const Point turn = last.At (lastWay);
            if (IsLeftOut (held[i], way, held[i].path.GetLength(), turn))
                Miss (held[i]);
            if (IsLeftOut (held.back(), 0.0, lastWay, turn))
                Miss (held.back());
        }
        held[i].path.CutBehind (way);
        last.CutBefore (lastWay);
        Remove (i + 1, held.size() - 1);
        return;
    }
}

/** Whether the tool would fit on that part of its way, further from the place where it turns than a corner takes. */
bool CutterCompCls::IsLeftOut (const Held& segment, double from, double to, Point turn) const
{
    double step = leftStanding;
    for (double way = from;; way = std::min (to, way + step), step = StepAlong (to - from, segment.toolRadius))
    {
        const Point centre = segment.path.At (way);
        if ((centre - turn).Length() > leftStanding - noTravel && Fits (centre, segment.toolRadius, nearEnough))
            return true;
        if (way >= to)
            return false;
    }
}

/** What the tool reaches of it, it reaches where the next segment begins. */
void CutterCompCls::LeaveOut (Held& segment)
{
    if (segment.record->type != MotionCmd::MoveTraverse && segment.from != segment.to) // the arc round a corner is none
        segment.corner.push_back ({segment.record->line, segment.move, segment.from, segment.to});
}

/**
    Counts what the tool doesn't reach where it turns into the next segment, unless another lap takes it away. An inside corner
    always leaves something of its two sides, into however many pieces they are cut.
*/
void CutterCompCls::MissUntouched (const Held& next)
{
    const bool isTouched = next.path.GetLength() > noTravel; // else the contour begins or ends there
    double begin = -1.0, end = -1.0, judged = -1.0;
    bool wasSide = false, isMissed = false;
    const auto distance = [&] (double way) { return (PlaceAt (way) - next.path.start).Length(); };
    std::set<int> reached{lastMove, isTouched ? next.move : lastMove};
    for (const Touched& each : next.corner)
        if (std::min (distance (each.from), distance (each.to)) <= next.toolRadius + leftStanding)
            reached.insert (each.move);
    for (const Touched& each : next.corner)
    {
        if (reached.count (each.move) != 0)
            continue;
        const double way = distance (each.from) <= distance (each.to) ? each.from : each.to;
        if (isTouched && begin < 0.0)
            FindCorner (next, begin, end);
        const bool isSide = isTouched && (each.to <= begin || each.from >= end);
        if (judged < 0.0 || isSide != wasSide || std::abs (way - judged) >= 0.1 * next.toolRadius) // what is near to it is alike
        {
            judged = way;
            wasSide = isSide;
            const auto wall = FindWall (way);
            const double wallWay = std::max (0.0, way - wall->from);
            const Point beside = Point::AtAngle (wall->piece.HeadingAt (wallWay) + side * 0.5 * pi, next.toolRadius);
            isMissed = (! isSide || Fits (wall->piece.At (wallWay) + beside, next.toolRadius, nearEnough)) &&
                       ! IsCutAway (*wall, wallWay, next.toolRadius);
        }
        if (isMissed)
            Miss (each.line);
    }
}

/** Between which ways the contour before a segment no longer goes on like the two sides that the tool touches. */
void CutterCompCls::FindCorner (const Held& next, double& begin, double& end) const
{
    const auto isBefore = [] (const Touched& a, const Touched& b) { return a.from < b.from; };
    const auto headingBeside = [&next] (const Wall& wall)
    { return wall.piece.HeadingAt (wall.piece.WayToNearest (next.path.start)); };
    const auto isSide = [&next] (const OffsetPiece& piece, double heading)
    {
        const double bend = std::max (std::abs (piece.heading - heading), std::abs (piece.heading + piece.sweep - heading));
        const double length = piece.GetLength();
        return bend < sameSide && length < (length * bend < noGap ? 1.0 : 0.5) * next.toolRadius; // else it is a side of its own
    };

    begin = std::min_element (next.corner.begin(), next.corner.end(), isBefore)->from;
    auto first = FindWall (begin);
    auto last = FindWall (next.from + noTravel);
    const double heading = headingBeside (*first), nextHeading = headingBeside (*last);
    if (first->to <= begin) // else the contour begins here
        while (first != last && isSide ((++first)->piece, heading))
            begin = first->to;
    for (end = next.from; end > begin && isSide ((--last)->piece, nextHeading);)
        end = last->from;
}

/** Takes segments out that the tool can't follow. What they do with the other axes is left to the next move. */
void CutterCompCls::Remove (size_t first, size_t end)
{
    const Point turn = held[end].path.start;
    for (; first < end; --end)
    {
        Held gone = std::move (held[first]);
        const bool isShort = gone.to - gone.from < 0.1 * gone.toolRadius; // its ends tell enough
        if (! isShort && gone.path.radius >= 0.0 && IsLeftOut (gone, 0.0, gone.path.GetLength(), turn))
            Miss (gone);
        else
            LeaveOut (gone);
        held.erase (held.begin() + (std::ptrdiff_t) first);
        auto& corner = held[end - 1].corner;
        corner.insert (corner.end(), gone.corner.begin(), gone.corner.end());
        auto& behind = held[first - 1].behind;
        const auto next = std::find_if (gone.behind.begin(), gone.behind.end(), [] (const Record& r) { return r->IsMove(); });
        MotionCmd::MoveData& move = next != gone.behind.end() ? (*next)->move : held[first].record->move;
        std::copy_n (gone.record->move.startPosition + 2, 7, move.startPosition + 2);
        for (int axis = 2; axis < 9; ++axis)
            move.axisFollows[axis] &= gone.record->move.axisFollows[axis];
        std::move (gone.behind.begin(), gone.behind.end(), std::back_inserter (behind));
    }
}

// ---- The tool's way against the contour ----

void CutterCompCls::Miss (const Held& segment)
{
    if (segment.record->type != MotionCmd::MoveTraverse)
        Miss (segment.record->line);
}

void CutterCompCls::Miss (int line)
{
    if (missedLines.empty() || missedLines.back() != line)
        missedLines.push_back (line);
}

void CutterCompCls::AddWall (const MotionCmd::Data& record, Point start, double heading)
{
    const MotionCmd::MoveData& move = record.move;
    Wall wall;
    if (record.IsArc())
        wall.piece = OffsetPiece ({move.arcCenter[0], move.arcCenter[1]}, move.arcRadius, move.arcStartAngle, move.arcSweep);
    else
        wall.piece = {start, EndOf (record)};
    wall.piece.heading = heading;
    wall.from = programmed;
    wall.to = programmed += wall.piece.GetLength();
    if (record.type == MotionCmd::MoveTraverse || wall.to <= wall.from)
        return;
    if (walls.empty())
    {
        cameBack = std::numeric_limits<double>::infinity();
        joinedAt = wall.from;
    }
    else if (cameBack > wall.from)
    {
        const auto isMet = [&] (const Wall& other)
        {
            const double way = other.piece.WayToNearest (start);
            if (other.to > wall.from - 2.0 * noGap || (other.piece.At (way) - start).Length() >= noGap)
                return false;
            joinedAt = other.from + way;
            return true;
        };
        const Point begin = walls.front().piece.start;
        if (AnyWallNear (start, noGap, isMet) || (wall.piece.At (wall.piece.WayToNearest (begin)) - begin).Length() < noGap)
            cameBack = wall.from;
    }
    walls.push_back (wall);
    // A contour may come back to where it has begun, so its first walls stay.
    if (walls.size() > 4 * mostHeld)
        walls.erase (walls.begin() + mostHeld, walls.begin() + 2 * mostHeld);
}

std::deque<CutterCompCls::Wall>::const_iterator CutterCompCls::FindWall (double way) const
{
    const auto isBefore = [] (const Wall& wall, double place) { return wall.to < place; };
    return std::lower_bound (walls.begin(), std::prev (walls.end()), way, isBefore);
}

CutterCompCls::Point CutterCompCls::PlaceAt (double way) const
{
    const auto wall = FindWall (way);
    return wall->piece.At (std::max (0.0, way - wall->from));
}

/** Whether the check holds for a wall within reach. Far from the contour it goes on by that distance at once. */
template <typename Check>
bool CutterCompCls::AnyWallNear (Point place, double reach, Check&& check) const
{
    for (auto wall = walls.begin(); wall != walls.end();)
    {
        const double next = wall->from + (wall->piece.start - place).Length() - reach - noGap;
        if (next <= wall->to && check (*wall))
            return true;
        wall = std::partition_point (wall + 1, walls.end(), [next] (const Wall& w) { return w.to < next; });
    }
    return false;
}

/**
    Whether another lap of the contour goes behind that place and takes it away: the way in or out, what a pocket leaves that
    grows from its middle, or an earlier lap round a part. That lap sees it from behind, and no other wall in between.
*/
bool CutterCompCls::IsCutAway (const Wall& wall, double way, double radius) const
{
    if (wall.from + way < joinedAt - noGap) // the way in
        return true;
    // One turn round a closed contour: there are no laps.
    const OffsetPiece &begin = walls.front().piece, &end = walls.back().piece;
    const double turned = end.heading + end.sweep - begin.heading;
    if ((begin.start - end.end).Length() < noGap &&
        std::abs (turned - TurnBetween (begin.heading, begin.heading + turned)) < 3.0 * pi)
        return false;

    const auto isBefore = [&] (const Wall& lap)
    {
        if (! TakesAway (lap, wall, way, radius))
            return false;
        lastLap = lap.from;
        return true;
    };
    return isBefore (FindBeside (lastLap, wall.piece.At (way))) || isBefore (walls.front()) || isBefore (walls.back()) ||
           AnyWallNear (wall.piece.At (way), 2.0 * radius, isBefore);
}

/** From a way along the contour on to where it is nearest to that place: a lap goes on beside the one before. */
const CutterCompCls::Wall& CutterCompCls::FindBeside (double from, Point place) const
{
    const auto distance = [&place] (const Wall& wall)
    { return (wall.piece.At (wall.piece.WayToNearest (place)) - place).Length(); };
    auto wall = FindWall (from);
    for (const int step : {1, -1})
        for (double here = distance (*wall); step > 0 ? std::next (wall) != walls.end() : wall != walls.begin();)
        {
            const double there = distance (wall[step]);
            if (there >= here)
                break;
            here = there;
            wall += step;
        }
    return *wall;
}

bool CutterCompCls::TakesAway (const Wall& lap, const Wall& wall, double way, double radius) const
{
    const auto normal = [this] (double heading) { return Point::AtAngle (heading + side * 0.5 * pi, 1.0); };
    const double heading = wall.piece.HeadingAt (way), turnedBy = lap.piece.heading - heading;
    if (std::max (std::abs (turnedBy), std::abs (turnedBy + lap.piece.sweep)) < pi) // the same lap
        return false;
    const Point place = wall.piece.At (way);
    const double length = lap.piece.GetLength(), lapWay = lap.piece.WayToNearest (place),
                 lapHeading = lap.piece.HeadingAt (lapWay);
    const OffsetPiece view (lap.piece.At (lapWay), place);
    const Point away = place - view.start;
    const double distance = away.Length(), aside = Dot (away, normal (lapHeading));
    if (distance <= noGap || aside < 0.1 * distance || std::abs (lapHeading - heading) < pi)
        return false;

    // The ways in and out cross each other, whatever pieces they are cut into.
    const Point along = Point::AtAngle (heading, 1.0), lapAlong = Point::AtAngle (lapHeading, 1.0);
    const double ahead = Dot (away, normal (lapHeading)) / -Dot (along, normal (lapHeading));
    const Point crossing = place + along * ahead;
    const auto passes = [&] (double at)
    { return at > noGap && at < programmed - noGap && (PlaceAt (at) - crossing).Length() < noGap; };
    const bool crosses = passes (wall.from + way + ahead) && passes (lap.from + lapWay + Dot (crossing - view.start, lapAlong));

    // Beyond its end a contour takes nothing away, unless it ends on this wall.
    const bool isStart = lapWay < noGap, isCorner = isStart || lapWay > length - noGap;
    const bool isEnd = isCorner && &lap == (isStart ? &walls.front() : &walls.back());
    const bool touches = isEnd && (wall.piece.At (wall.piece.WayToNearest (view.start)) - view.start).Length() <= noGap;
    const bool isApart = distance >= 2.0 * radius || (isEnd && distance * distance - aside * aside > noGap * noGap);
    const bool isFirst = lap.from < wall.from && wall.from < cameBack; // it takes away only what follows the meeting of both
    if (! touches && ! crosses && (isApart || isFirst))
        return false;
    if (isCorner && ! isEnd) // an inside corner sees less than its walls
    {
        const auto at = FindWall (lap.to);
        const OffsetPiece& next = (isStart ? std::prev (at) : std::next (at))->piece;
        const double nextHeading = next.heading + (isStart ? next.sweep : 0.0);
        if ((next.At (next.WayToNearest (place)) - place).Length() < distance - noGap)
            return false;
        if (side * (isStart ? lapHeading - nextHeading : nextHeading - lapHeading) > 0.0 &&
            Dot (away, normal (nextHeading)) < 0.0)
            return false;
    }

    // How far the later of both has turned towards the tool. Where they are square to each other it comes from behind.
    const double seen = lapHeading + TurnBetween (lapHeading + side * 0.5 * pi, away.Angle());
    const double turn = std::remainder (side * (lap.from < wall.from ? heading - seen : seen - heading), 2.0 * pi);
    double otherWay = 0.0;
    if (turn < -1.2 || (turn > 0.5 * pi + 0.1 && ! crosses))
        return false;

    const auto isBetween = [&] (const Wall& other)
    {
        return view.IsCrossed (other.piece, noGap, otherWay) &&
               Dot (normal (other.piece.HeadingAt (otherWay)), away) < -0.1 * distance;
    };
    return ! AnyWallNear (view.At (0.5 * distance), 0.5 * distance, isBetween);
}

bool CutterCompCls::Fits (Point centre, double radius, double tolerance) const
{
    const auto isCut = [&] (const Wall& wall)
    {
        const double way = wall.piece.WayToNearest (centre);
        return (wall.piece.At (way) - centre).Length() < radius - tolerance && ! IsCutAway (wall, way, radius);
    };
    return ! AnyWallNear (centre, radius, isCut);
}

/**
    Whether the tool cuts into the contour on its way. The wall that it follows is as far away as it should be. Round a corner
    so is a straight wall; a round one may come back, as that of a pocket whose mouth is too narrow.
*/
bool CutterCompCls::IsTooNear (const OffsetPiece& path, double radius, double from, double to) const
{
    const double least = radius - tooNear, length = path.GetLength();
    const auto isCut = [&] (const Wall& wall)
    {
        const bool isAtCorner = from == to && (wall.from == from || wall.to == from);
        const bool isOwn = isAtCorner ? ! wall.piece.isArc : wall.from == from && wall.to == to;
        if (isOwn || path.IsApart (wall.piece, least))
            return false;
        const double step = isAtCorner ? StepAlong (length, radius) : 0.5 * tooNear;
        for (double way = 0.0;;)
        {
            const Point centre = path.At (way);
            const double wallWay = wall.piece.WayToNearest (centre);
            const double spare = (wall.piece.At (wallWay) - centre).Length() - least;
            if (spare < 0.0 && ! IsCutAway (wall, wallWay, radius))
                return true;
            if (way >= length)
                return false;
            way = std::min (length, way + std::max (std::abs (spare), step));
        }
    };
    return AnyWallNear (path.At (0.5 * length), 0.5 * length + radius, isCut);
}

/** A contour that begins or ends beside an inside corner does so where the tool fits between its walls. */
void CutterCompCls::Shorten (bool atEnd)
{
    const size_t first = held.empty() || ! held.front().isLeadIn ? 0 : 1;
    if (held.size() <= first || walls.empty())
        return;
    const Held& outer = atEnd ? held.back() : held[first];
    if (outer.record->type == MotionCmd::MoveTraverse ||
        Fits (atEnd ? outer.path.end : outer.path.start, outer.toolRadius, tooNear))
        return;

    // The part goes on behind the last wall, or before the first one. A contour that closes there has cut that already.
    const OffsetPiece &begin = walls.front().piece, &end = walls.back().piece;
    const Point corner = atEnd ? end.end : begin.start, along = (atEnd ? end : begin).GetDirection (corner);
    const OffsetPiece beyond (corner, corner + along * ((atEnd ? 2.5 : -2.5) * toolRadius));
    const bool closes =
        (begin.start - end.end).Length() < noGap && std::abs (TurnBetween (begin.heading, end.heading + end.sweep)) < 0.02;

    const double step = 0.02 * toolRadius, heading = atEnd ? end.heading + end.sweep : begin.heading;
    double back = 0.0;
    bool turnedBack = false; // the other side of a slot: that wall may end here
    for (size_t gone = 0; gone < held.size() - first && back < besideStart * toolRadius; ++gone)
    {
        Held& segment = held[atEnd ? held.size() - 1 - gone : first + gone];
        const double length = segment.path.GetLength();
        if (segment.path.radius < 0.0)
            continue;
        turnedBack = turnedBack || std::abs (segment.path.heading - heading) > 0.75 * pi;
        double firstLeftOut = length, leftOut = 0.0; // there only the wall's continuation is in the way
        const auto fits = [&] (double cut)
        {
            const Point place = segment.path.At (atEnd ? length - cut : cut), aside = place - corner;
            const bool isBehind = side * (along.x * aside.y - along.y * aside.x) < 0.0;
            const double gap = (beyond.At (beyond.WayToNearest (place)) - place).Length();
            if (! Fits (place, segment.toolRadius, nearEnough))
                return false;
            const bool isFree = closes || gap >= segment.toolRadius - nearEnough || (turnedBack && ! isBehind);
            leftOut = isFree ? leftOut : std::max (leftOut, cut);
            firstLeftOut = isFree ? firstLeftOut : std::min (firstLeftOut, cut);
            return isFree;
        };
        double blocked = 0.0, cut = 0.0;
        bool found = fits (cut);
        while (! found && cut < length && back < besideStart * toolRadius)
        {
            blocked = cut;
            cut = std::min (length, cut + step);
            back += step;
            found = fits (cut);
        }
        if (leftOut - firstLeftOut > (found ? 0.25 * toolRadius : leftStanding))
            Miss (segment);
        if (! found)
            continue;
        for (int i = 0; i < 20; ++i)
        {
            const double middle = 0.5 * (blocked + cut);
            (fits (middle) ? cut : blocked) = middle;
        }

        if (atEnd)
            segment.path.CutBehind (length - cut);
        else
            segment.path.CutBefore (cut);
        const Point place = atEnd ? segment.path.end : segment.path.start;
        for (size_t i = 0; i < gone; ++i)
        {
            Held& other = held[atEnd ? held.size() - 1 - i : first + i];
            if (other.from != other.to && (i > 0 || ! closes))
                LeaveOut (other);
            if (other.record->IsArc())
                MakeStraight (*other.record);
            other.path = {place, place};
        }
        if (! atEnd && first == 1)
            held.front().path = {held.front().path.start, place};
        return;
    }
}

// ---- Records go out ----

void CutterCompCls::EmitFirst()
{
    if (held.front().isLeadIn)
        Shorten (false);
    Held first = std::move (held.front());
    held.pop_front();
    MissUntouched (first);
    if (first.path.GetLength() > noTravel)
        lastMove = first.move;
    if (! first.isLeadIn)
    {
        const OffsetPiece toPath (lastOut, first.path.start);
        const Point start = toPath.GetLength() > noGap ? first.path.start : lastOut;
        const OffsetPiece path = first.path.isArc && first.path.radius >= 0.0 ? first.path : OffsetPiece (start, first.path.end);
        const bool isCut = first.path.radius < 0.0 ? IsTooNear (path, first.toolRadius)
                                                   : IsTooNear (path, first.toolRadius, first.from, first.to);
        if (isCut || (toPath.GetLength() > noGap && IsTooNear (toPath, first.toolRadius)))
            Miss (first);
    }
    else if (! held.empty() && ! first.path.isArc &&
             held.front().record->move.endPosition[2] == first.record->move.endPosition[2])
    {
        // The way in passes the corner that it leads to, and should pass nothing else.
        const OffsetPiece path (lastOut, first.path.end);
        const Point corner{held.front().record->move.startPosition[0], held.front().record->move.startPosition[1]};
        const double length = path.GetLength(), step = StepAlong (length, first.toolRadius);
        for (double way = 0.0; way < length; way += step)
        {
            const Point place = path.At (way);
            if (! Fits (place, std::min (first.toolRadius, (place - corner).Length()), leftStanding))
            {
                Miss (first);
                break;
            }
        }
    }
    EmitPieces (first);
    EmitMove (std::move (first.record), first.path);
    for (Record& record : first.behind)
        EmitAside (std::move (record));
}

/** All of the way in but its last piece. Each keeps its share of the way. */
void CutterCompCls::EmitPieces (Held& leadIn)
{
    const double whole = GetWay (*leadIn.record, leadIn.before);
    const OffsetPiece path = leadIn.path;
    double done = 0.0;
    for (Record& piece : leadIn.before)
    {
        done += GetWay (*piece);
        leadIn.path.start = path.At (path.GetLength() * done / whole);
        if (GetWay (*piece) > 0.0)
            EmitMove (std::move (piece), {lastOut, leadIn.path.start});
        else
            EmitAside (std::move (piece));
    }
}

/** What doesn't move in the plane. */
void CutterCompCls::EmitAside (Record record)
{
    if (record->IsMove()) // up or down where the tool is
        SetEnds (*record, lastOut, lastOut);
    output.push_back (std::move (record));
}

void CutterCompCls::EmitMove (Record record, OffsetPiece path)
{
    MotionCmd::MoveData& move = record->move;
    const bool turnsOnly = std::equal (move.startPosition + 2, move.startPosition + 9, move.endPosition + 2);
    if (path.isArc && path.GetLength() < noGap && turnsOnly) // the corners of a smooth curve: the next move begins here
        return;

    // An arc is turned and stretched a little to begin where the tool is, unless that would move its centre.
    const double gap = (path.start - lastOut).Length(), chord = (path.end - path.start).Length();
    const bool isRound = path.isArc && path.radius >= 0.0, bends = isRound && gap > 0.0 && gap <= noGap && chord >= path.radius;
    if (gap > (isRound && ! bends ? 1e-9 : noGap))
    {
        auto connection = std::make_unique<MotionCmd::Data> (*record);
        MakeStraight (*connection);
        std::copy_n (move.startPosition, 9, connection->move.endPosition);
        SetEnds (*connection, lastOut, path.start);
        connection->move.axisGiven[0] = connection->move.axisGiven[1] = 1;
        connection->move.axisFollows[0] = connection->move.axisFollows[1] = 0;
        std::fill_n (connection->move.axisFollows + 2, 7, (uint8_t) 1);
        if (move.speedMode == MotionCmd::SpeedInverseTime)
            connection->move.feedRate *= std::max (path.GetLength(), noTravel) / gap;
        output.push_back (std::move (connection));
        lastOut = path.start;
    }

    if (record->IsArc() && ! path.isArc) // the only move: it stays as it is
    {
        lastOut = path.end;
        output.push_back (std::move (record));
        return;
    }
    if (bends)
        path.MoveStart (lastOut);
    else if (! isRound)
        path = {lastOut, path.end};
    SetEnds (*record, lastOut, path.end);
    move.axisGiven[0] = path.isArc || std::abs (path.end.x - lastOut.x) > noTravel;
    move.axisGiven[1] = path.isArc || std::abs (path.end.y - lastOut.y) > noTravel;
    move.axisFollows[0] = move.axisFollows[1] = 0; // the contour names both
    const bool stays = path.GetLength() < noTravel;
    if (stays && turnsOnly)
        return;
    lastOut = path.end;
    if (record->IsArc() && (stays || ! path.isArc))
        MakeStraight (*record);
    else if (record->IsArc())
    {
        VECTOR (path.center.x, path.center.y, move.endPosition[2]).ToArray (move.arcCenter);
        VECTOR (0.0, 0.0, move.endPosition[2] - move.startPosition[2]).ToArray (move.arcHelix);
        move.arcRadius = path.radius;
        move.arcSweep = path.sweep;
        move.arcStartAngle = path.startAngle;
        move.arcEndAngle = path.startAngle + path.sweep;
    }
    output.push_back (std::move (record));
}

} // namespace Interpreter
