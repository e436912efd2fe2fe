/*
 * Turns seeds into random contours, writes them as programs with cutter compensation, runs these
 * and measures the recorded path of the tool against the contour. Points are complex numbers, so
 * multiplying by i turns a direction a quarter to the left, the side on which the tool runs. One
 * check samples the path for places too near the contour, the other samples the contour for places
 * the path leaves out, and a flood fill tells which of those the tool could have reached. The
 * judges answer with an empty text when nothing is wrong, but also when a contour offers no fair
 * start and nothing has run. Random draws share one generator, so adding or moving a draw changes
 * what a seed stands for.
 */
#include "interpreter/run/tests/RunProgram.h"

#include <gtest/gtest.h>

#include <complex>
#include <functional>
#include <random>

// Random closed contours, judged by geometry: the tool never cuts into one, and goes round all of it that it can reach.

namespace
{
using Spot = std::complex<double>;
// How much nearer than its radius the tool may come in judge. Programs carry three decimals, so
// exact distances cannot be expected.
constexpr double tolerance = 0.015;

// Positive when b points to the left of a: for a = 1 and b = i it is 1. Divided by the length of
// a, it is the distance of b from the line along a.
double cross (Spot a, Spot b)
{
    return std::imag (std::conj (a) * b);
}

/** A line, or an arc when there is a sweep. */
struct Piece
{
    Spot start, end;
    // In radians, positive counterclockwise. Exactly zero marks a line, whose centre is then not
    // used; a negated zero still compares equal, so a reversed line stays a line.
    double sweep = 0.0;
    Spot centre{};

    double GetLength() const { return sweep == 0.0 ? std::abs (end - start) : std::abs (sweep * (start - centre)); }
    // part runs from 0 at the start to 1 at the end. For an arc the radius vector is turned: from
    // 1 about 0 with a sweep of pi, part 0.5 gives i.
    Spot At (double part) const
    {
        return sweep == 0.0 ? start + part * (end - start) : centre + (start - centre) * std::polar (1.0, part * sweep);
    }
    Spot DirectionAt (double part) const
    {
        // The tangent of an arc is its radius vector turned a quarter, to the left when
        // counterclockwise and to the right when clockwise. A line needs some length here, as the
        // result is divided by it.
        const Spot along = sweep == 0.0 ? end - start : (At (part) - centre) * Spot (0.0, sweep > 0.0 ? 1.0 : -1.0);
        return along / std::abs (along);
    }
    double DistanceTo (Spot p) const
    {
        const double atEnds = std::min (std::abs (p - start), std::abs (p - end));
        if (sweep == 0.0)
        {
            const Spot along = end - start;
            // Where the foot of the perpendicular from p falls, as a fraction of the line. Outside
            // 0 to 1 the nearer end counts. A line without length gives NaN, both comparisons
            // fail, and the ends are used as well.
            const double part = std::real (std::conj (along) * (p - start)) / std::norm (along);
            return part > 0.0 && part < 1.0 ? std::abs (cross (along, p - start)) / std::abs (along) : atEnds;
        }
        // The angle from the start to p, measured in the direction of the sweep and lifted into 0
        // to 2 pi by the next line. A point a quarter behind the start gets 1.5 pi, which lies
        // beyond a sweep of pi, so the ends decide.
        double angle = std::arg ((p - centre) / (start - centre)) * (sweep > 0.0 ? 1.0 : -1.0);
        angle += angle < 0.0 ? 2.0 * pi : 0.0;
        return angle < std::abs (sweep) ? std::abs (std::abs (p - centre) - std::abs (start - centre)) : atEnds;
    }
};
using Contour = std::vector<Piece>;

double distance (const Contour& contour, Spot p)
{
    // Stays this large for an empty contour, so a tool path without moves counts as far from
    // everything.
    double nearest = 1e9;
    for (const Piece& piece : contour)
        nearest = std::min (nearest, piece.DistanceTo (p));
    return nearest;
}

class ContourMaker
{
public:
    explicit ContourMaker (unsigned seed) : random (seed) {}

    double Number (double from, double to) { return std::uniform_real_distribution<> (from, to) (random); }
    bool Chance (double part) { return Number (0.0, 1.0) < part; }

    /** Counterclockwise; the first piece is a line of some length. */
    Contour Make (double toolRadius)
    {
        // Draws a whole new shape from the same generator until one passes IsSimple.
        for (;;)
        {
            std::vector<Spot> corners = MakeCorners();
            AddNotches (corners);
            const Spot turn = Chance (0.3) ? 1.0 : std::polar (1.0, Number (0.0, 2.0 * pi));
            // Rounding comes after the turn, so that the corners can be written in the program's
            // three decimals without loss.
            for (Spot& corner : corners)
                corner = Rounded (corner * turn);
            Contour contour = RoundCorners (corners, toolRadius);
            if (! IsSimple (contour))
                continue;
            if (Chance (0.3))
                contour = Chop (contour, Number (0.2, 2.0));
            return contour;
        }
    }

private:
    static Spot Rounded (Spot p) { return {std::round (p.real() * 1000.0) / 1000.0, std::round (p.imag() * 1000.0) / 1000.0}; }

    std::vector<Spot> MakeCorners()
    {
        if (Chance (0.3))
        {
            const double x = Number (8.0, 30.0), y = Number (8.0, 30.0);
            return {{-x, -y}, {x, -y}, {x, y}, {-x, y}};
        }
        std::vector<Spot> corners;
        const int count = 3 + (int) Number (0.0, 8.0);
        // Each corner stays in its own sector of the circle, between a tenth and nine tenths of
        // it, so the angles grow from corner to corner.
        for (int i = 0; i < count; ++i)
            corners.push_back (std::polar (Number (8.0, 35.0), (i + Number (0.1, 0.9)) * 2.0 * pi / count));
        return corners;
    }

    /** Slots, steps and wedges, wider and narrower than the tool, some of them wider inside than at their mouth. */
    void AddNotches (std::vector<Spot>& corners)
    {
        std::vector<Spot> notched;
        for (size_t i = 0; i < corners.size(); ++i)
        {
            const Spot from = corners[i], along = corners[(i + 1) % corners.size()] - from;
            const double length = std::abs (along);
            notched.push_back (from);
            // Also keeps the range for a valid: the width takes at most half the side, so at a
            // length of 10 the limit length - width - 1 is still 4 or more, above the lower bound
            // of 1.
            if (length < 10.0 || ! Chance (0.4))
                continue;
            const Spot ahead = along / length, in = ahead * Spot (0.0, Chance (0.5) ? 1.0 : -1.0);
            const double width = Number (0.5, 0.5 * length), depth = Number (0.2, 12.0);
            const Spot a = from + ahead * Number (1.0, length - width - 1.0), b = a + ahead * width;
            // Added to the floor at both sides. A positive value makes the inside wider than the
            // mouth; a negative one takes at most 0.4 of the width per side, so a mouth of 10
            // keeps a floor of 2.
            const double wider = Chance (0.3) ? Number (0.0, 4.0) : Chance (0.3) ? Number (-0.4, 0.4) * width : 0.0;
            for (const Spot corner : {a, a + in * depth - ahead * wider, b + in * depth + ahead * wider, b})
                notched.push_back (corner);
        }
        corners = notched;
    }

    Contour RoundCorners (const std::vector<Spot>& corners, double toolRadius)
    {
        // Three times in ten the usual radius is that of the tool, the limiting case for an inside
        // corner. share is the chance that a corner is rounded at all, and zero leaves them all
        // sharp.
        const double usual = Chance (0.3) ? toolRadius : Number (0.2, 6.0);
        const double share = Chance (0.3) ? 0.0 : Number (0.3, 1.0);
        const size_t count = corners.size();
        Contour contour;
        Spot last = 0.5 * (corners[0] + corners[1]);
        // Both names get the same rounded point in the middle of the first side; the last piece
        // ends on first, which closes the contour exactly.
        const Spot first = last = Rounded (last);
        // Begins at corner 1 and comes to corner 0 last, when i equals count, because the contour
        // starts between the two.
        for (size_t i = 1; i <= count; ++i)
        {
            const Spot corner = corners[i % count], before = corner - corners[i - 1], after = corners[(i + 1) % count] - corner;
            const double turn = std::arg (after / before), radius = Chance (0.7) ? usual : Number (0.2, 6.0);
            // The length that rounding takes from both sides: a quarter turn with radius 2 cuts
            // off 2 * tan(45 degrees) = 2.
            const double cut = radius * std::abs (std::tan (0.5 * turn));
            // With less than 0.45 taken at each end, two arcs on one side cannot meet, and the
            // middle of the first side stays on a line.
            const bool fits = cut < 0.45 * std::min (std::abs (before), std::abs (after));
            if (! fits || std::abs (turn) < 0.05 || ! Chance (share))
            {
                contour.push_back ({last, corner});
                last = corner;
                continue;
            }
            const Spot a = Rounded (corner - before / std::abs (before) * cut),
                       b = Rounded (corner + after / std::abs (after) * cut);
            const Spot centre = a + Rounded (before / std::abs (before) * Spot (0.0, turn > 0.0 ? radius : -radius));
            contour.push_back ({last, a});
            contour.push_back ({a, b, std::arg ((b - centre) / (a - centre)), centre});
            last = b;
        }
        contour.push_back ({last, first});
        return contour;
    }

    /** Into short lines, as from a surface or a CAM system. */
    static Contour Chop (const Contour& contour, double step)
    {
        Contour chopped;
        Spot last = contour.front().start;
        for (const Piece& piece : contour)
        {
            const int count = std::max (1, (int) std::ceil (piece.GetLength() / step));
            for (int i = 1; i <= count; ++i)
            {
                // The last part takes the exact end of the piece, so rounding errors do not add up
                // from piece to piece.
                const Spot end = i == count ? piece.end : Rounded (piece.At ((double) i / count));
                // A point that is too near is skipped without moving last, so the next line begins
                // at the previous point and the chain has no gap.
                if (std::abs (end - last) < 0.01)
                    continue;
                chopped.push_back ({last, end});
                last = end;
            }
        }
        return chopped;
    }

    /** Nothing crosses, and nothing comes near that is far away along the contour. */
    static bool IsSimple (const Contour& contour)
    {
        // Points at most 0.5 apart along the contour; ways holds how far along it each one lies.
        std::vector<Spot> points;
        std::vector<double> ways;
        double way = 0.0;
        for (const Piece& piece : contour)
        {
            const int count = std::max (1, (int) std::ceil (piece.GetLength() / 0.5));
            for (int i = 0; i < count; ++i)
            {
                points.push_back (piece.At ((double) i / count));
                ways.push_back (way + piece.GetLength() * i / count);
            }
            way += piece.GetLength();
        }
        for (size_t i = 0; i < points.size(); ++i)
            for (size_t j = 0; j < i; ++j)
            {
                // The shorter way round the closed contour: with 100 in total, points at 97 and 2
                // are 100 - 97 + 2 = 5 apart.
                const double apart = std::min (ways[i] - ways[j], way - ways[i] + ways[j]);
                // Neighbours within 2 along the contour are naturally close and are left out.
                // Beyond that, 0.2 * apart is over 0.4, so 0.4 is the limit.
                if (apart > 2.0 && std::abs (points[i] - points[j]) < std::min (0.4, 0.2 * apart))
                    return false;
            }
        return true;
    }

    std::mt19937 random;
};

/** Places that the tool's centre can reach for certain, on a grid. */
class ReachableGrid
{
public:
    ReachableGrid (const Contour& walls, double toolRadius, Spot from) : contour (walls), radius (toolRadius)
    {
        // Flood fill with its own stack. In seen, 0 is not visited, 1 is too near a wall and 2 is
        // reached.
        std::vector<int> open{Index (from)};
        while (! open.empty())
        {
            const int place = open.back();
            open.pop_back();
            if (place < 0 || place >= size * size || seen[(size_t) place] != 0)
                continue;
            // From here every neighbour in a row or column is reached without touching.
            seen[(size_t) place] = distance (contour, Centre (place)) > radius + 0.5 * step ? 2 : 1;
            // Two neighbours are 0.8 apart and both keep radius + 0.4 clear. A point between them
            // is within 0.4 of one of them, so the tool's centre keeps more than its radius all
            // the way.
            if (seen[(size_t) place] == 2)
                open.insert (open.end(), {place - 1, place + 1, place - size, place + size});
        }
    }

    bool Reaches (Spot p) const
    {
        // p usually lies just one radius from the contour and so fails the stricter rule of the
        // fill. It counts as reached when a straight free way leads to it from a reached place
        // nearby; in doubt the answer is false, and the judges then ask for nothing there.
        const int place = Index (p);
        for (const int near : {place, place - 1, place + 1, place - size, place + size})
            if (near >= 0 && near < size * size && seen[(size_t) near] == 2 && IsFree (p, Centre (near)))
                return true;
        return false;
    }

private:
    // 140 places of 0.8 cover about 56 to each side of the origin, which is place 70 + 140 * 70 =
    // 9870.
    static constexpr int size = 140;
    static constexpr double step = 0.8;

    static int Index (Spot p)
    {
        return (int) std::lround (p.real() / step + size / 2) + size * (int) std::lround (p.imag() / step + size / 2);
    }
    static Spot Centre (int place) { return {(place % size - size / 2) * step, (place / size - size / 2) * step}; }
    bool IsFree (Spot from, Spot to) const
    {
        // Nine samples along the way. The allowance of 0.001 lets a point pass that is meant to
        // lie exactly one radius away.
        for (int i = 0; i <= 8; ++i)
            if (distance (contour, from + i / 8.0 * (to - from)) < radius - 0.001)
                return false;
        return true;
    }

    // Only a reference: the contour has to outlive the grid and must not change.
    const Contour& contour;
    double radius;
    std::vector<char> seen = std::vector<char> (size * size);
};

std::string word (const char* letter, double value)
{
    char text[40];
    snprintf (text, sizeof (text), "%s%.3f", letter, value);
    return text;
}

std::string code (const Piece& piece)
{
    std::string text = piece.sweep == 0.0 ? "G1" : piece.sweep > 0.0 ? "G3" : "G2";
    text += word (" X", piece.end.real()) + word (" Y", piece.end.imag());
    if (piece.sweep != 0.0)
        text += word (" I", (piece.centre - piece.start).real()) + word (" J", (piece.centre - piece.start).imag());
    return text + "\n";
}

Contour toolPath (const ProgramRunner& runner, int leadMoves)
{
    Contour path;
    for (const MotionCmd::Data& record : runner.machine.records)
    {
        // The count goes down for moves only, because the second test is not evaluated for other
        // records.
        if (! record.IsMove() || leadMoves-- > 0)
            continue;
        const MotionCmd::MoveData& move = record.move;
        const Spot start{move.startPosition[0], move.startPosition[1]}, end{move.endPosition[0], move.endPosition[1]};
        // Arcs are kept even when they end where they start, as full circles do; a straight move
        // in Z alone has no direction in the plane and is dropped.
        if (record.IsArc())
            path.push_back ({start, end, move.arcSweep, {move.arcCenter[0], move.arcCenter[1]}});
        else if (start != end)
            path.push_back ({start, end});
    }
    return path;
}

/** What is wrong; empty when nothing is. */
std::string judge (unsigned seed, std::string& program)
{
    ContourMaker maker (seed);
    const double radius = maker.Chance (0.2) ? 3.0 : maker.Number (0.5, 5.0);
    const bool inside = maker.Chance (0.5);
    Contour contour = maker.Make (radius);
    if (! inside) // the other way round, so that the tool is on the left in both cases
    {
        std::reverse (contour.begin(), contour.end());
        // Reversing the order is not enough: each piece also swaps its ends and turns the other
        // way, while the centre stays.
        for (Piece& piece : contour)
            piece = {piece.end, piece.start, -piece.sweep, piece.centre};
    }

    // It begins where there is room.
    const Piece& first = contour.front();
    const Spot normal = first.DirectionAt (0.0) * Spot (0.0, 1.0);
    // Where the tool's centre has to stand when the contour begins. If other parts of the contour
    // are in the way there, this seed is passed over, since a fault would say nothing about the
    // compensation.
    const Spot centre = first.start + normal * radius;
    if (distance (contour, centre) < radius - 1e-3 || first.GetLength() < 0.1)
        return {};
    const ReachableGrid reachable (contour, radius, first.start + normal * (radius + 1.0));
    if (! reachable.Reaches (centre))
        return {};

    const bool right = maker.Chance (0.5); // the mirror image
    const auto mirrored = [&] (Piece piece) {
        // Conjugating flips Y, which swaps left and right. The program is written mirrored with
        // G42.1 and the path is mirrored back before it is measured, so the checks below know only
        // the left side.
        return right ? Piece{std::conj (piece.start), std::conj (piece.end), -piece.sweep, std::conj (piece.centre)} : piece;
    };
    // Goes to a spot one radius and 1 more beside the start, switches on with the diameter as D,
    // then moves straight to the start. Of the piece passed to code only the end is written, so
    // normal merely fills the place of its start.
    program = word ("F100 G1 X", (first.start + normal * (radius + 1.0)).real()) +
              word (" Y", (right ? -1.0 : 1.0) * (first.start + normal * (radius + 1.0)).imag()) +
              word (right ? "\nG42.1 D" : "\nG41.1 D", 2.0 * radius) + "\n" + code (mirrored ({normal, first.start}));
    // Begins at 0 for two laps or at 1 for a single one; the second lap follows the first without
    // leaving the contour.
    for (int lap = maker.Chance (0.3) ? 0 : 1; lap < 2; ++lap)
    {
        program += lap == 0 ? "G1 Z-1\n" : "G1 Z-2\n";
        for (const Piece& piece : contour)
            program += code (mirrored (piece));
    }
    program += "G40\n";

    ProgramRunner runner;
    if (runner.Run (program) != -1)
        return runner.errors.GetText (true);
    // Leaves out the move to the starting spot and the way in, which do not run beside the
    // contour.
    Contour path = toolPath (runner, 2);
    for (Piece& piece : path)
        piece = mirrored (piece);

    char text[200];
    // First check: samples at most 0.1 apart along the path, compared with the whole contour.
    for (const Piece& piece : path)
        for (int i = 0, count = (int) std::ceil (piece.GetLength() / 0.1); i <= count; ++i)
            if (const Spot p = piece.At ((double) i / std::max (1, count)); distance (contour, p) < radius - tolerance)
            {
                snprintf (text, sizeof (text), "cuts %.3f into the contour at X%.3f Y%.3f", radius - distance (contour, p),
                          p.real(), p.imag());
                return text;
            }
    for (const Piece& piece : contour)
        for (int i = 1, count = 1 + (int) (piece.GetLength() / 2.0); i <= count; ++i)
        {
            // Middle of each of count equal parts: a length of 5 gives three, at 1/6, 1/2 and 5/6.
            // Ends are avoided because the place beside a corner has no single direction.
            const double part = (i - 0.5) / count;
            const Spot p = piece.At (part) + piece.DirectionAt (part) * Spot (0.0, radius);
            // At an inside corner the place beside the contour may be out of reach; only reachable
            // ones have to be on the path.
            if (distance (path, p) > 0.05 && reachable.Reaches (p))
            {
                snprintf (text, sizeof (text), "leaves out X%.3f Y%.3f", p.real(), p.imag());
                return text;
            }
        }
    return {};
}

/** A stretch of the contour, in ways along it. A shorter piece at its ends would lose its direction in the program's digits. */
Contour stretch (const Contour& contour, double from, double length)
{
    constexpr double shortest = 0.1;
    Contour part;
    // Goes round again from the first piece when the stretch passes the contour's start. With
    // pieces of 10, from 12 and length 15, the first is skipped, the second gives its last 8 and
    // the third its first 7.
    for (size_t i = 0; length > shortest; i = (i + 1) % contour.size())
    {
        const Piece& piece = contour[i];
        const double whole = piece.GetLength();
        if (from < shortest)
            from = 0.0;
        // A piece met from its very start is taken even if it is shorter than the limit; one of
        // which less than that would remain is skipped.
        if (from == 0.0 || from < whole - shortest)
        {
            const double a = from / whole, b = std::min (1.0, (from + length) / whole);
            part.push_back ({piece.At (a), piece.At (b), piece.sweep * (b - a), piece.centre});
            length -= (b - a) * whole;
        }
        from = std::max (0.0, from - whole);
    }
    return part;
}

/** A part of a contour or all of it, begun and ended anywhere. */
struct Stretch
{
    // walls is the closed contour and decides what can be reached; pieces is the part that the
    // program follows.
    Contour walls, pieces;
    Spot room;         // beside the contour, where the tool fits
    int firstLine = 0; // of the program
};

/** Cut into, or left out, without a word. Where a contour begins or ends the tool may cut into it, and corners stay. */
std::string judgeStretch (const Stretch& job, double radius, const ProgramRunner& runner, const std::vector<int>& missed)
{
    const auto isMissed = [&] (int line) // or there is no way on to the next one
    { return std::count (missed.begin(), missed.end(), line) + std::count (missed.begin(), missed.end(), line + 1) != 0; };
    // One past the last line. This relies on code writing exactly one line for each piece, which
    // also lets a line number lead back to its piece below.
    const int endLine = job.firstLine + (int) job.pieces.size();
    const ReachableGrid reachable (job.walls, radius, job.room);
    const auto isCut = [&] (Spot p)
    {
        const double nearest = distance (job.pieces, p);
        // A cut is ignored when the nearest spot is an end of the stretch or within 0.1 as near,
        // because nothing leads the tool past these ends.
        const double atEnds = std::min (std::abs (p - job.pieces.front().start), std::abs (p - job.pieces.back().end));
        return nearest < radius - 0.1 && atEnds > nearest + 0.1;
    };
    char text[200];
    Contour path;
    for (const MotionCmd::Data& record : runner.machine.records)
    {
        const MotionCmd::MoveData& move = record.move;
        const Spot start{move.startPosition[0], move.startPosition[1]}, end{move.endPosition[0], move.endPosition[1]};
        if (! record.IsMove() || record.line < job.firstLine || record.line >= endLine || (! record.IsArc() && start == end))
            continue;
        path.push_back ({start, end, record.IsArc() ? move.arcSweep : 0.0, {move.arcCenter[0], move.arcCenter[1]}});
        const int count = std::max (1, (int) std::ceil (path.back().GetLength() / 0.1));
        // A missed line still adds its move to the path but is not searched for cuts.
        for (int i = 0; i <= count && ! isMissed (record.line); ++i)
            if (const Spot p = path.back().At ((double) i / count); isCut (p))
            {
                snprintf (text, sizeof (text), "cuts %.3f into the contour at X%.3f Y%.3f, line %d",
                          radius - distance (job.pieces, p), p.real(), p.imag(), record.line);
                return text;
            }
    }
    for (int line = job.firstLine; line < endLine; ++line)
    {
        const Piece& piece = job.pieces[(size_t) (line - job.firstLine)];
        // Runs only when no line of the program was reported as missed, as whatever is left out
        // then has been announced.
        for (int i = 1, count = 1 + (int) (piece.GetLength() / 2.0); i <= count && missed.empty(); ++i)
        {
            const double part = (i - 0.5) / count;
            const Spot place = piece.At (part), p = place + piece.DirectionAt (part) * Spot (0.0, radius);
            // Measured from the contour itself, where the path normally passes at one radius;
            // twice that leaves room for corners the tool cannot follow.
            if ((path.empty() || distance (path, place) > 2.0 * radius) && reachable.Reaches (p))
            {
                snprintf (text, sizeof (text), "leaves out X%.3f Y%.3f, line %d", p.real(), p.imag(), line);
                return text;
            }
        }
    }
    return {};
}

/** Two contours under one G41, the first one with a short way in, the second one reached by a rapid move above the part. */
std::string judgeStretches (unsigned seed, std::string& program)
{
    ContourMaker maker (seed);
    const double radius = maker.Number (0.5, 5.0);
    std::vector<Stretch> jobs (2);
    for (Stretch& job : jobs)
    {
        job.walls = maker.Make (radius);
        if (maker.Chance (0.5))
        {
            std::reverse (job.walls.begin(), job.walls.end());
            for (Piece& piece : job.walls)
                piece = {piece.end, piece.start, -piece.sweep, piece.centre};
        }
        job.room = job.walls[0].start + job.walls[0].DirectionAt (0.0) * Spot (0.0, radius + 1.0);
        // The spot is radius + 1 from its own side, so a smaller distance means that another part
        // of the contour is close. Such a seed is passed over.
        if (distance (job.walls, job.room) < radius + 0.9)
            return {};
        double round = 0.0;
        for (const Piece& piece : job.walls)
            round += piece.GetLength();
        job.pieces = stretch (job.walls, maker.Number (0.0, round), maker.Chance (0.5) ? round : maker.Number (0.1, 1.0) * round);

        const Piece& first = job.pieces.front();
        // Between 0.1 and 1.5 radii from the start and always to the left, as the angle stays
        // between 0 and pi. The way in can therefore be shorter than the radius.
        const Spot aside = first.DirectionAt (0.0) * std::polar (maker.Number (0.1, 1.5) * radius, maker.Number (0.2, 2.9));
        const auto place = [] (Spot p) { return word (" X", p.real()) + word (" Y", p.imag()) + "\n"; };
        // The first contour starts the program and switches compensation on; the second lifts to
        // Z5, crosses over and goes down while it is still on.
        if (&job == &jobs[0])
            program = "F100 G0" + place (first.start + aside) + word ("G41.1 D", 2.0 * radius) + "\nG1" + place (first.start);
        else
            program += "G0 Z5\nG0" + place (first.start) + "G1 Z-1\n";
        // The line breaks so far give the zero-based number of the next line, the same count that
        // the records carry.
        job.firstLine = (int) std::count (program.begin(), program.end(), '\n');
        for (const Piece& piece : job.pieces)
            program += code (piece);
    }
    program += "G40\n";

    ProgramRunner runner;
    if (runner.Run (program) != -1)
        return runner.errors.GetText (true);
    // Fetched once for the whole program and given to both checks, so a miss in either stretch
    // turns off the search for left-out places in both.
    const std::vector<int> missed = runner.interpreter.GetParser().cmdQueue.GetCompensation().TakeMissedLines();
    const std::string fault = judgeStretch (jobs[0], radius, runner, missed);
    return fault.empty() ? judgeStretch (jobs[1], radius, runner, missed) : fault;
}

/** As many as asked for, and the first. */
void judgeAll (const std::function<std::string (unsigned, std::string&)>& judgeOne)
{
    // "500,20" tries the 500 seeds from 20 to 519; "500" alone changes the count and still begins
    // at 1.
    const char* wanted = std::getenv ("XELTO_CONTOURS");
    int count = 150, first = 1;
    if (wanted != nullptr)
        sscanf (wanted, "%d,%d", &count, &first);
    int wrong = 0;
    for (int seed = first; seed < first + count; ++seed)
    {
        std::string program;
        const std::string fault = judgeOne ((unsigned) seed, program);
        wrong += fault.empty() ? 0 : 1;
        // Goes on after a fault, but prints the program only for the first three.
        EXPECT_EQ (fault, "") << "contour " << seed << "\n" << (wrong <= 3 ? program : "");
    }
}

} // namespace

TEST (Contour, KeepsTheToolBesideIt)
{
    judgeAll (judge);
}

TEST (Contour, BeginsAndEndsAnywhere)
{
    judgeAll (judgeStretches);
}
