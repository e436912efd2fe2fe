#include "interpreter/exec/CutterComp.h"

#include "core/Vector.h"

#include <algorithm>

namespace Interpreter
{

static constexpr double noTravel = 1e-6;
static constexpr double noGap = 0.01;
static constexpr double reversal = pi - 0.02;
static constexpr double taper = 0.3; // of a slot whose sides face each other

// How far back a corner may reach: the way round a pocket whose mouth is too narrow.
static constexpr size_t mostHeld = 2000;
static constexpr double besideStart = 10.0; // tool radii

// The tool's radius counts this much less: rounded numbers make some slots a little narrower than the tool they are meant for.
static constexpr double rounding = 0.0004; // mm

static constexpr double tooNear = 0.009; // mm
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

/** The difference of two directions, half a turn at most. */
static double TurnBetween (double from, double to)
{
    return std::remainder (to - from, 2.0 * pi);
}

// ---- On and off ----

bool CutterCompCls::StartCompensation (Point start, int newSide, double diameter)
{
    if ((newSide != 1 && newSide != -1) || ! (std::abs (diameter) > 2.0 * rounding) || ! std::isfinite (diameter))
        return false;
    if (diameter < 0.0)
        newSide = -newSide;
    toolRadius = 0.5 * std::abs (diameter) - rounding;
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
        count += each.before.size() + each.after.size();
    return count;
}

// ---- The machine is elsewhere ----

/** Makes the move begin at `place`. Its end moves along, unless the move names one for the axis. Returns that end. */
static double BeginMoveAt (MotionCmd::Data& record, int axis, double place)
{
    if (record.type == MotionCmd::Begin)
        record.begin.startPosition[axis] = place;
    if (! record.IsMove())
        return place;
    MotionCmd::MoveData& move = record.move;
    const double shift = place - move.startPosition[axis], way = move.endPosition[axis] - move.startPosition[axis];
    const bool isInArc = record.IsArc() && axis < 3 && axis != (2 - move.arcPlane) % 3; // the arc keeps its form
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
        // The moves that are held lie on their contour, and the tool returns to it.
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
        for (Record& record : each.after)
            place = BeginMoveAt (*record, axis, place);
    }
    return place;
}

// ---- Moves come in ----

void CutterCompCls::JoinMoves (bool join)
{
    movesAreJoined = join;
    leadInGoesOn = false;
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
        std::move (leadIn.after.begin(), leadIn.after.end(), std::back_inserter (leadIn.before));
        leadIn.after.clear();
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
        held.back().after.push_back (std::move (record));
}

/** A move above the part ends one contour and begins the next: the tool needn't fit between the walls of both. */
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
        held.back().after.push_back (std::move (record));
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

    path.heading = lastHeading + side * turn;
    lastHeading = path.heading + path.sweep;
    AddWall (*record, lastIn, path.heading);
    lastIn = EndOf (*record);
    travelled += path.GetLength();
    Add (std::move (record), path);
    while (held.size() > mostHeld)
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
    for (const Record& other : before.after)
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
    held.push_back ({std::move (record), path, travelled, toolRadius, {}, {}, false});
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
        held[i].path.CutAfter (way);
        last.CutBefore (lastWay);
        Remove (i + 1, held.size() - 1);
        return;
    }
}

/** Takes segments out that the tool can't follow. What they do with the other axes is left to the next move. */
void CutterCompCls::Remove (size_t first, size_t end)
{
    const Point turn = held[end].path.start;
    for (; first < end; --end)
    {
        Held gone = std::move (held[first]);
        MissIfFar (gone, turn);
        held.erase (held.begin() + (std::ptrdiff_t) first);
        auto& after = held[first - 1].after;
        const auto next = std::find_if (gone.after.begin(), gone.after.end(), [] (const Record& r) { return r->IsMove(); });
        MotionCmd::MoveData& move = next != gone.after.end() ? (*next)->move : held[first].record->move;
        std::copy_n (gone.record->move.startPosition + 2, 7, move.startPosition + 2);
        for (int axis = 2; axis < 9; ++axis)
            move.axisFollows[axis] &= gone.record->move.axisFollows[axis];
        std::move (gone.after.begin(), gone.after.end(), std::back_inserter (after));
    }
}

// ---- The tool's way against the contour ----

void CutterCompCls::Miss (const Held& segment)
{
    const int line = segment.record->line;
    if (segment.record->type != MotionCmd::MoveTraverse && (missedLines.empty() || missedLines.back() != line))
        missedLines.push_back (line);
}

/**
    The tool turns at that point instead of going along the segment. Near one of the segment's ends only the material of a corner
    stays, which is no fault.
*/
void CutterCompCls::MissIfFar (const Held& segment, Point turn)
{
    const auto isFar = [&] (const double* end) { return (Point{end[0], end[1]} - turn).Length() > 2.0 * segment.toolRadius; };
    if (isFar (segment.record->move.startPosition) && isFar (segment.record->move.endPosition))
        Miss (segment);
}

/** Whether the tool cuts into the part before or on that segment: an arc turned inside out, or no way round an inside corner. */
bool CutterCompCls::CutsIn (const Held& segment) const
{
    const double* start = segment.record->move.startPosition;
    const Point corner{start[0], start[1]};
    const OffsetPiece connection (lastOut, segment.path.start);
    const double nearest = (connection.At (connection.WayToNearest (corner)) - corner).Length();
    return segment.path.radius < 0.0 ||
           (connection.GetLength() > noGap &&
            nearest < std::min ((connection.start - corner).Length(), (connection.end - corner).Length()) - tooNear);
}

void CutterCompCls::AddWall (const MotionCmd::Data& record, Point start, double heading)
{
    const MotionCmd::MoveData& move = record.move;
    OffsetPiece wall (start, EndOf (record));
    if (record.IsArc())
        wall = OffsetPiece ({move.arcCenter[0], move.arcCenter[1]}, move.arcRadius, move.arcStartAngle, move.arcSweep);
    wall.heading = heading;
    if (record.type == MotionCmd::MoveTraverse || wall.GetLength() <= 0.0)
        return;
    walls.push_back (wall);
    // A contour may come back to where it has begun, so its first walls stay.
    if (walls.size() > 4 * mostHeld)
        walls.erase (walls.begin() + mostHeld, walls.begin() + 2 * mostHeld);
}

/**
    Whether the tool fits between the walls where the contour begins or ends. Those of other laps don't count, nor those of the
    ways in and out, which cross each other outside a corner.
*/
bool CutterCompCls::Fits (Point centre, double radius, double tolerance, bool atEnd) const
{
    // The headings count full turns, so they tell which walls belong to another lap.
    const OffsetPiece &begin = walls.front(), &end = walls.back();
    const double endHeading = end.heading + end.sweep, heading = atEnd ? endHeading : begin.heading;
    const bool isOneRound = (begin.start - end.end).Length() < noGap && std::abs (endHeading - begin.heading) < 3.0 * pi;
    const auto isInTheWay = [&] (const OffsetPiece& wall)
    {
        const double way = wall.WayToNearest (centre);
        if ((wall.At (way) - centre).Length() >= radius - tolerance)
            return false;
        double turned = side * (wall.HeadingAt (way) - heading) * (atEnd ? -1.0 : 1.0);
        if (turned < -2.0 * pi - taper) // once round the part, and the contour closes at an inside corner
            turned += 2.0 * pi;
        return isOneRound || (turned > -pi - taper && turned < 2.0 * pi - taper);
    };
    return std::none_of (walls.begin(), walls.end(), isInTheWay);
}

/** A contour that begins or ends beside an inside corner does so where the tool fits between its walls. */
void CutterCompCls::Shorten (bool atEnd)
{
    const size_t first = held.empty() || ! held.front().isLeadIn ? 0 : 1;
    if (held.size() <= first || walls.empty())
        return;
    const Held& outer = atEnd ? held.back() : held[first];
    if (outer.record->type == MotionCmd::MoveTraverse ||
        Fits (atEnd ? outer.path.end : outer.path.start, outer.toolRadius, tooNear, atEnd))
        return;

    // The part goes on beyond the last wall, or before the first one. A contour that closes there has cut that already.
    const OffsetPiece &begin = walls.front(), &end = walls.back();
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
        const auto fits = [&] (double cut)
        {
            const Point place = segment.path.At (atEnd ? length - cut : cut), aside = place - corner;
            const bool isBehind = side * (along.x * aside.y - along.y * aside.x) < 0.0;
            const double gap = (beyond.At (beyond.WayToNearest (place)) - place).Length();
            return Fits (place, segment.toolRadius, nearEnough, atEnd) &&
                   (closes || gap >= segment.toolRadius - nearEnough || (turnedBack && ! isBehind));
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
        if (! found)
            continue;
        for (int i = 0; i < 20; ++i)
        {
            const double middle = 0.5 * (blocked + cut);
            (fits (middle) ? cut : blocked) = middle;
        }

        if (atEnd)
            segment.path.CutAfter (length - cut);
        else
            segment.path.CutBefore (cut);
        const Point place = atEnd ? segment.path.end : segment.path.start;
        for (size_t i = 0; i < gone; ++i)
        {
            Held& other = held[atEnd ? held.size() - 1 - i : first + i];
            MissIfFar (other, place);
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
    if (! first.isLeadIn && CutsIn (first))
        Miss (first);
    EmitPieces (first);
    EmitMove (std::move (first.record), first.path);
    for (Record& record : first.after)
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
    const bool otherAxesStand = std::equal (move.startPosition + 2, move.startPosition + 9, move.endPosition + 2);
    if (path.isArc && path.GetLength() < noGap && otherAxesStand) // the corners of a smooth curve: the next move begins here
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
    if (stays && otherAxesStand)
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
