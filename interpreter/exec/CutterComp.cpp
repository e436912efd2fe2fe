#include "interpreter/exec/CutterComp.h"

#include "core/Vector.h"

#include <algorithm>

namespace Interpreter
{

static constexpr double pi = 3.14159265358979323846;
static constexpr double noTravel = 1e-6;
static constexpr double noGap = 0.01;
static constexpr double reversal = pi - 0.02;
static constexpr double leftStanding = 0.05; // less of a segment is no fault: rounding, and the pieces of a curve

// How far back a corner may reach: the way round a pocket whose mouth is too narrow.
static constexpr size_t mostHeld = 2000;
static constexpr double besideStart = 10.0; // tool radii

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
        lastOut = start;
    lastIn = lastOut;
    side = newSide;
    leadInDone = false;
    active = true;
    return true;
}

void CutterCompCls::ResetCompensation()
{
    held.clear();
    output.clear();
    active = false;
}

int CutterCompCls::FinishCompensation()
{
    while (! held.empty())
        EmitFirst();
    active = false;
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
        count += each.behind.size();
    return count;
}

// ---- Moves come in ----

void CutterCompCls::Accept (Record record)
{
    if (! active)
    {
        output.push_back (std::move (record));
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
    }
    else if (travels)
        AddSegment (std::move (record));
    else if (held.empty())
        EmitAside (std::move (record));
    else
        held.back().behind.push_back (std::move (record));
}

/** A rapid move at another height leads from one contour to the next: neither stands in the other's way. */
void CutterCompCls::SeparateContours (const MotionCmd::Data& next)
{
    if (! leadInDone || held.empty())
        return;
    const MotionCmd::Data& last = *held.back().record;
    const bool rapid = next.type == MotionCmd::MoveTraverse, wasRapid = last.type == MotionCmd::MoveTraverse;
    if (rapid == wasRapid || next.move.endPosition[2] == last.move.endPosition[2])
        return;

    while (held.size() > (wasRapid ? 1 : 0))
        EmitFirst();
    if (rapid)
        lastIn = lastOut;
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
        if (held.back().record->IsArc()) // it ends elsewhere now
            MakeStraight (*held.back().record);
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
        const double radius = move.arcRadius - std::copysign (toolRadius, side * move.arcSweep);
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
    if (move.speedMode == MotionCmd::SpeedInverseTime)
        move.feedRate *= std::max (before.path.GetLength(), noTravel) / path.GetLength();
    move.arcPlane = 0;
    VECTOR (0.0, 0.0, 1.0).ToArray (move.arcNormal);
    return record;
}

void CutterCompCls::Add (Record record, const OffsetPiece& path)
{
    held.push_back ({std::move (record), path, travelled, {}, false});
    JoinLast();
}

/** The tool follows its path up to the first place where the new segment's contour stands in the way. */
void CutterCompCls::JoinLast()
{
    OffsetPiece& last = held.back().path;
    double way = 0.0, lastWay = 0.0;
    // A short first segment may leave no room for its corner. Later the contour may cross the way to its start.
    const Held& front = held.front();
    const bool startIsFar = front.isLeadIn && travelled - front.travelled > besideStart * toolRadius;
    for (size_t i = startIsFar ? 1 : 0; i + 1 < held.size(); ++i)
    {
        if (! held[i].path.FindTurn (last, side, way, lastWay))
            continue;
        held[i].path.CutBehind (way);
        last.CutBefore (lastWay);
        Remove (i + 1, held.size() - 1);
        return;
    }
}

/** Whether the tool comes up to the programmed segment there. */
bool CutterCompCls::Reaches (const Held& segment, Point centre) const
{
    const MotionCmd::MoveData& move = segment.record->move;
    const Point start{move.startPosition[0], move.startPosition[1]};
    return std::min ((start - centre).Length(), (EndOf (*segment.record) - centre).Length()) < toolRadius + leftStanding;
}

/** Takes segments out that the tool can't follow. What they do with the other axes is left to the next move. */
void CutterCompCls::Remove (size_t first, size_t end)
{
    const Point turn = held[end].path.start;
    for (; first < end; --end)
    {
        Held gone = std::move (held[first]);
        if (gone.record->type != MotionCmd::MoveTraverse && ! Reaches (gone, turn))
            missedLines.push_back (gone.record->line);
        held.erase (held.begin() + (std::ptrdiff_t) first);
        auto& behind = held[first - 1].behind;
        const auto next = std::find_if (gone.behind.begin(), gone.behind.end(), [] (const Record& r) { return r->IsMove(); });
        MotionCmd::MoveData& move = next != gone.behind.end() ? (*next)->move : held[first].record->move;
        std::copy_n (gone.record->move.startPosition + 2, 7, move.startPosition + 2);
        std::move (gone.behind.begin(), gone.behind.end(), std::back_inserter (behind));
    }
}

// ---- Records go out ----

void CutterCompCls::EmitFirst()
{
    Held first = std::move (held.front());
    held.pop_front();
    EmitMove (std::move (first.record), first.path);
    for (Record& record : first.behind)
        EmitAside (std::move (record));
}

/** What doesn't move in the plane. */
void CutterCompCls::EmitAside (Record record)
{
    if (record->IsMove()) // up or down where the tool is
        SetEnds (*record, lastOut, lastOut);
    output.push_back (std::move (record));
}

void CutterCompCls::EmitMove (Record record, const OffsetPiece& path)
{
    MotionCmd::MoveData& move = record->move;
    if (record->IsArc() && ! path.isArc) // the only move: it stays as it is
    {
        lastOut = path.end;
        output.push_back (std::move (record));
        return;
    }

    const bool turnsOnly = std::equal (move.startPosition + 2, move.startPosition + 9, move.endPosition + 2);
    if (path.isArc && path.GetLength() < noGap && turnsOnly) // the corners of a smooth curve: the next move begins here
        return;

    const double gap = (path.start - lastOut).Length();
    if (gap > noGap)
    {
        auto connection = std::make_unique<MotionCmd::Data> (*record);
        MakeStraight (*connection);
        std::copy_n (move.startPosition, 9, connection->move.endPosition);
        SetEnds (*connection, lastOut, path.start);
        connection->move.axisGiven[0] = connection->move.axisGiven[1] = 1;
        if (move.speedMode == MotionCmd::SpeedInverseTime)
            connection->move.feedRate *= std::max (path.GetLength(), noTravel) / gap;
        output.push_back (std::move (connection));
        lastOut = path.start;
    }

    SetEnds (*record, lastOut, path.end);
    move.axisGiven[0] = path.isArc || std::abs (path.end.x - lastOut.x) > noTravel;
    move.axisGiven[1] = path.isArc || std::abs (path.end.y - lastOut.y) > noTravel;
    lastOut = path.end;
    if (path.GetLength() < noTravel)
    {
        if (turnsOnly)
            return;
        MakeStraight (*record);
    }
    else if (path.radius < 0.0)
        MakeStraight (*record);
    else if (path.isArc)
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
