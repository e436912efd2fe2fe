/*
 * Answers questions about a path that has already been stored: which vertices belong to a program
 * line, which pass of a repeated line is nearest to the tool, and which point lies at a given
 * share of the path. Lines lead to vertices through an index of ranges, lengths through a binary
 * search over the length kept in each vertex. The functions for fractions, total length and line
 * ends take the read lock themselves. The others don't, so their callers must keep the path from
 * changing while they use the result.
 */
#include "view3d/Vertices.h"

#include "settings/Settings.h"

#include <numeric>

namespace
{
constexpr int searchedLines = 50; // after a line that doesn't move

POSITION pointOf (const GCodeVertexStruct& vertex)
{
    return POSITION (vertex.axis);
}

double distanceToPiece (const POSITION& p, const POSITION& start, const POSITION& end)
{
    double along = 0.0, square = 0.0;
    for (int i = 0; i < axisCount; ++i)
    {
        const double way = end.values[i] - start.values[i];
        along += way * (p.values[i] - start.values[i]);
        square += way * way;
    }
    const double share = square > 0.0 ? juce::jlimit (0.0, 1.0, along / square) : 0.0;
    const POSITION off = p - (start * (1.0 - share) + end * share);
    return std::sqrt (std::inner_product (off.values, off.values + axisCount, off.values, 0.0));
}

double distanceOf (const POSITION& a, const GCodeVertexStruct& b)
{
    double sum = 0.0;
    for (int i = 0; i < axisCount; ++i)
        sum += (a.values[i] - b.axis[i]) * (a.values[i] - b.axis[i]);
    return std::sqrt (sum);
}
}

// The last block may be partly filled, so count can be less than blockSize. The block must exist;
// its number isn't checked.
const GCodeVertexStruct* GCode_Vertices::GetBlock (int block, int* count) const
{
    *count = std::min (blockSize, vertexCount - block * blockSize);
    return blocks[static_cast<size_t> (block)].get();
}

// Returns how many ranges the line has and gives the one with number n. Range 0 is in the index
// itself, the later ones in moreRanges, so n = 2 is found at position 1 there. With n out of range
// the number is still returned, but first and count stay 0.
int GCode_Vertices::GetLineRange (int line, int n, int* first, int* count) const
{
    *first = *count = 0;
    if (line < 0 || static_cast<size_t> (line) >= lineIndex.size())
        return 0;
    const auto* range = &lineIndex[static_cast<size_t> (line)];
    if (range->count == 0)
        return 0;
    int ranges = 1;
    if (range->more)
    {
        const auto& more = moreRanges.at (line);
        ranges += static_cast<int> (more.size());
        if (n > 0 && n < ranges)
            range = &more[static_cast<size_t> (n - 1)];
    }
    if (n >= 0 && n < ranges)
    {
        *first = static_cast<int> (range->first);
        *count = static_cast<int> (range->count);
    }
    return ranges;
}

// Returns the first vertex of the nearest pass that doesn't begin before from, or -1. A later pass
// must be nearer by more than 0.001 to win: with distances 2, 1.9995 and 1.5 the first holds
// against the second and loses to the third.
int GCode_Vertices::FindPass (int line, int from, const POSITION& tool) const
{
    constexpr int mostVertices = 20000; // looked at in one frame
    constexpr double alike = 0.001;     // the first of equal passes
    int best = -1, looked = 0, first, count;
    double nearest = std::numeric_limits<double>::max();
    const int ranges = GetLineRange (line, 0, &first, &count);
    for (int n = 0; n < ranges && looked < mostVertices; ++n)
    {
        GetLineRange (line, n, &first, &count);
        if (first < from)
            continue;
        // A piece runs from the vertex before to this one, so vertex 0 has none.
        for (int i = std::max (1, first); i < first + count && looked < mostVertices; ++i, ++looked)
            if (const double distance = distanceToPiece (tool, pointOf (At (i - 1)), pointOf (At (i)));
                distance < nearest - alike)
            {
                nearest = distance;
                best = first;
            }
    }
    return best;
}

// Lengths never fall along the path.
int GCode_Vertices::FindByPathLength (float length) const
{
    if (vertexCount == 0)
        return 0;
    int low = 0, high = vertexCount - 1;
    while (low < high)
    {
        const int middle = low + (high - low) / 2;
        if (At (middle).length < length)
            low = middle + 1;
        else
            high = middle;
    }
    return low;
}

bool GCode_Vertices::GetPositionAtFraction (POSITION* position, int* line, double fraction) const
{
    position->SetInvalid();
    *line = -1;
    const SpinRWLock::ScopedReadLock guard (&lock);
    // Written as a negation so that a length that is NaN is turned away too.
    if (! (pathLength > 0) || lineIndex.empty() || vertexCount == 0 || ! std::isfinite (fraction))
        return false;

    const double wanted = pathLength * fraction;
    const int index = FindByPathLength (static_cast<float> (wanted));
    const auto& end = At (index);
    *line = end.line;
    *position = pointOf (end);
    if (index == 0 || wanted >= end.length)
        return true;
    const auto& start = At (index - 1);
    const double piece = distanceOf (*position, start);
    if (piece > 0)
    {
        // The start of the piece is counted back from its end: with an end at 20, a piece of 4 and
        // 17 wanted, the share is (17 - 16) / 4 = 0.25. Rounding may lead slightly outside, hence
        // the limit.
        const double share = juce::jlimit (0.0, 1.0, (wanted - (end.length - piece)) / piece);
        // Where a rotary axis turns the workpiece, the straight way between the drawn points would lead through it.
        RotateForDisplay (position, POSITION::Lerp (FromDisplay (pointOf (start)), FromDisplay (*position), share));
        *position += POSITION (settings.ui3DAxisOrigin);
    }
    return true;
}

double GCode_Vertices::GetPathLength() const
{
    const SpinRWLock::ScopedReadLock guard (&lock);
    return pathLength;
}

bool GCode_Vertices::GetLineEndPosition (int line, POSITION* position, double* length) const
{
    position->SetInvalid();
    *length = -1.0;
    const SpinRWLock::ScopedReadLock guard (&lock);
    if (line < 0 || vertexCount == 0 || lineIndex.empty()) // a single move has an end but no length
        return false;

    // A line without a move ends where the last move before it ended, so the search goes
    // backwards. A repeated line counts with its last pass.
    for (int i = line; i >= 0; --i)
    {
        int first, count;
        if (const int ranges = GetLineRange (i, 0, &first, &count); ranges > 0)
        {
            GetLineRange (i, ranges - 1, &first, &count);
            const auto& end = At (first + count - 1);
            *position = pointOf (end);
            *length = end.length;
            return true;
        }
        if (i == line - searchedLines)
        {
            *length = static_cast<float> (pathLength) * (static_cast<float> (line + 1) / static_cast<float> (lineCount));
            return false;
        }
    }
    return false;
}
