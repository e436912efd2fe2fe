/*
 * Turns the moves of an interpreted program into coloured vertices for drawing, kept in blocks of
 * fixed size, and records which vertices each line made. Begin sets the start, Move adds to the
 * path and End either finishes it or throws it away. While the path grows, a vertex carries a code
 * for its colour; the final colours need the depth range of the whole program and are set at the
 * end. The public steps that change the path take the write lock, while the helpers they call
 * expect it to be held.
 */
#include "view3d/Vertices.h"

#include "interpreter/run/Program.h"
#include "settings/Settings.h"

namespace
{
constexpr double largestTurn = 15.0; // degrees that a displayed rotary axis may turn in one straight piece

double distanceOf (const POSITION& a, const POSITION& b)
{
    double sum = 0.0;
    for (int i = 0; i < axisCount; ++i)
        sum += (b.values[i] - a.values[i]) * (b.values[i] - a.values[i]);
    return std::sqrt (sum);
}

// The fraction is cut off, so 0.5 gives 127; shares outside 0 to 1 end at 0 or 255.
uint32_t alphaByte (double share)
{
    return static_cast<uint32_t> (juce::jlimit (0, 255, static_cast<int> (share * 255.0)));
}

// Exchanges red and blue and replaces the alpha that argb had: 0x00112233 with alpha 0x80 becomes
// 0x80332211.
uint32_t withAlpha (uint32_t argb, uint32_t alpha)
{
    return alpha << 24 | (argb & 0xff) << 16 | (argb & 0xff00) | (argb >> 16 & 0xff);
}
}

GCode_Vertices::GCode_Vertices (const SettingsStruct& s, const Interpreter::ProgramSummary& summary)
    : settings (s), program (summary)
{
}

GCode_Vertices::~GCode_Vertices() = default;

// Keeps the vertices, the index and lastKind. As lastKind still tells that a path exists, the next
// move isn't taken for the very first one, and the cleared lastColour makes it begin a strip of
// its own.
void GCode_Vertices::ResetRun()
{
    lineCount = 0;
    currentLine = -1;
    lastPosition.SetZero();
    lastDisplayPosition.SetZero();
    lastColour = 0;
    pathLength = 0;
    firstValues.SetInvalid();
    std::fill (std::begin (firstIndex), std::end (firstIndex), 0);
}

// Unlike ResetRun alone, this clears lastKind as well, so the next vertex is the first of a new
// path.
void GCode_Vertices::Empty()
{
    blocks.clear();
    lineIndex = std::vector<Range>(); // gives its memory back
    moreRanges.clear();
    vertexCount = 0;
    lastKind = 0;
    ResetRun();
}

void GCode_Vertices::Reset()
{
    const SpinRWLock::ScopedWriteLock guard (&lock);
    ResetRun();
}

void GCode_Vertices::Clear()
{
    const SpinRWLock::ScopedWriteLock guard (&lock);
    Empty();
    dataReady = false;
    dataCleared = true;
}

// Doesn't remove what an earlier run left; Clear or Reset does that. The start is kept twice, as
// the machine has it for dividing moves and as it is drawn for lengths and strips.
void GCode_Vertices::Begin (int lines, const POSITION& start)
{
    const SpinRWLock::ScopedWriteLock guard (&lock);
    lineCount = lines;
    lineIndex.resize (static_cast<size_t> (std::max (0, lines)));
    lastPosition = start;
    RotateForDisplay (&lastDisplayPosition, start);
}

// Turns the point about a centre given by the offset, in the order X, Y, Z. The rotary values
// themselves are passed on unchanged, and FromDisplay needs them to undo the turn. The axis origin
// isn't added here but when a vertex is stored.
void GCode_Vertices::RotateForDisplay (POSITION* out, const POSITION& in) const
{
    *out = in;
    const auto& turns = settings.ui3DAxisRotation;
    if (turns[0] == 0 && turns[1] == 0 && turns[2] == 0)
        return;
    const VECTOR offset (settings.ui3DAxisRotationOff[0], settings.ui3DAxisRotationOff[1], settings.ui3DAxisRotationOff[2]);
    auto point = in.GetXYZ() + offset;
    if (turns[0] != 0)
        point = point.RotatedX (juce::degreesToRadians (in.A));
    if (turns[1] != 0)
        point = point.RotatedY (juce::degreesToRadians (in.B));
    if (turns[2] != 0)
        point = point.RotatedZ (juce::degreesToRadians (in.C));
    out->SetXYZ (point - offset);
}

// Undoes RotateForDisplay for a stored vertex. The origin has to come off first, because it is
// part of the stored angles too. Then the turns go backwards, Z before Y before X, since turns
// about different axes can't be exchanged.
POSITION GCode_Vertices::FromDisplay (const POSITION& point) const
{
    POSITION machine = point - POSITION (settings.ui3DAxisOrigin);
    const auto& turns = settings.ui3DAxisRotation;
    const VECTOR offset (settings.ui3DAxisRotationOff[0], settings.ui3DAxisRotationOff[1], settings.ui3DAxisRotationOff[2]);
    auto turned = machine.GetXYZ() + offset;
    if (turns[2] != 0)
        turned = turned.RotatedZ (juce::degreesToRadians (-machine.C));
    if (turns[1] != 0)
        turned = turned.RotatedY (juce::degreesToRadians (-machine.B));
    if (turns[0] != 0)
        turned = turned.RotatedX (juce::degreesToRadians (-machine.A));
    machine.SetXYZ (turned - offset);
    return machine;
}

bool GCode_Vertices::Move (int line, const POSITION& end, int kind, int, const char* axisGiven, int colour)
{
    const SpinRWLock::ScopedWriteLock guard (&lock);
    return AppendMove (line, end, kind, axisGiven, colour);
}

// A turn of the workpiece bends the path: it is drawn in straight pieces.
bool GCode_Vertices::AppendMove (int line, const POSITION& target, int kind, const char* axisGiven, int colour)
{
    const POSITION start = lastPosition;
    const POSITION end = POSITION (target).FillInvalid (start); // one point without value would spoil the length of all the rest
    const auto turn = [&] (int i) { return std::fabs (end.values[3 + i] - start.values[3 + i]); };
    // Only a rotary axis that the view displays can bend the path; for the others the straight
    // line is right.
    const auto bends = [&] (int i) { return settings.ui3DAxisRotation[i] != 0 && turn (i) > largestTurn; };

    int pieces = 1;
    // The largest turn decides, so 40 degrees give 3 pieces of about 13. The first move of a path
    // stays whole, as it has no drawn start. The limit of 1e6 keeps the number within an int.
    if (settings.ui3DAxisRotationInterpolation != 0 && lastKind != 0 && (bends (0) || bends (1) || bends (2)))
        pieces = static_cast<int> (std::min (std::ceil (std::max ({turn (0), turn (1), turn (2)}) / largestTurn), 1e6));

    POSITION point;
    const POSITION step = (end - start) / pieces;
    for (int i = 1; i < pieces; ++i)
    {
        // Divided in machine coordinates and turned afterwards; dividing between the turned ends
        // would give the straight line again.
        RotateForDisplay (&point, start + step * i);
        if (! AppendVertex (line, point, kind, axisGiven, colour))
            return false;
    }
    // The last piece uses the end itself, so rounding in the steps doesn't add up from move to
    // move.
    lastPosition = end;
    RotateForDisplay (&point, end);
    return AppendVertex (line, point, kind, axisGiven, colour);
}

/*  The path is one line strip a block. Where the colour changes and where a block begins, the shared point comes twice:

        colour a   0---1---2            the line from 2 to 3 has no length
        colour b           3---4---5
*/
bool GCode_Vertices::AppendVertex (int line, const POSITION& point, int kind, const char* axisGiven, int colour)
{
    // A colour given with the move goes before its kind. FinishPath tells them apart by the top
    // byte, so a colour needs one that isn't 0.
    const int code = colour != 0 ? colour : kind;
    const bool first = lastKind == 0;
    const bool startStrip = first ? kind == Interpreter::MoveKindArc : code != lastColour || vertexCount % blockSize == 0;
    const double length = first ? pathLength : pathLength + distanceOf (lastDisplayPosition, point);

    if (startStrip)
    {
        // A strip can't go on from one block into the next. If its start fell into the last slot,
        // its second point would be in another block. So the slot is filled with the old point in
        // the old colour: with blocks of 8 and 7 slots used, the filler takes slot 7, the start 8
        // and the new point 9.
        const bool oneSlotLeft = vertexCount % blockSize == blockSize - 1;
        if (oneSlotLeft && ! Store (lastDisplayPosition, lastColour, currentLine, pathLength))
            return false;
        if (! Store (lastDisplayPosition, code, line, pathLength))
            return false;
    }
    // Must come before the state below is updated, since it compares the line and kind with those
    // of the previous vertex.
    IndexVertex (line, kind, startStrip);
    if (! Store (point, code, line, length))
        return false;

    currentLine = line;
    lastDisplayPosition = point;
    lastColour = code;
    lastKind = kind;
    pathLength = length;

    // Remembers where each axis is first named, for FinishPath. The index is taken after storing
    // and so lies one past the vertex: an axis named at vertex 5 gets 6, and 0 means not named
    // yet.
    if (axisGiven != nullptr)
        for (int i = 0; i < axisCount; ++i)
            if (axisGiven[i] != 0)
            {
                if (! std::isfinite (firstValues.values[i]))
                    firstValues.values[i] = point.values[i];
                if (firstIndex[i] == 0)
                    firstIndex[i] = vertexCount;
            }
    return true;
}

bool GCode_Vertices::Store (const POSITION& point, int code, int line, double length)
{
    // A block is added just when the next vertex needs it. Full blocks are never copied, so a long
    // path grows without moving its vertices. If there is no memory or the count would overflow,
    // nothing is changed and the caller gets false.
    if (static_cast<size_t> (vertexCount / blockSize) == blocks.size())
    {
        Block block (new (std::nothrow) GCodeVertexStruct[blockSize]());
        if (block == nullptr || vertexCount > std::numeric_limits<int>::max() - blockSize)
            return false;
        blocks.push_back (std::move (block));
    }
    auto& vertex = At (vertexCount);
    for (int i = 0; i < axisCount; ++i)
        vertex.axis[i] = static_cast<float> (point.values[i] + settings.ui3DAxisOrigin[i]);
    vertex.colour = static_cast<uint32_t> (code);
    vertex.line = line;
    vertex.length = static_cast<float> (length);
    ++vertexCount;
    return true;
}

// Before the vertex is stored; the point that starts its strip already is.
void GCode_Vertices::IndexVertex (int line, int kind, bool stripStarted)
{
    if (line < 0)
        return;
    const auto row = static_cast<size_t> (line);
    if (row >= lineIndex.size())
        lineIndex.resize (row + 1);
    auto& range = lineIndex[row];
    if (range.count == 0)
    {
        range = Range (vertexCount, 1);
        return;
    }
    // The same line goes on with the same kind: the range is stretched to the new vertex,
    // including strip starts in between. With first at 10 and the new vertex at 14 the count is 5.
    if (line == currentLine && kind == lastKind)
    {
        auto& last = range.more ? moreRanges[line].back() : range;
        last.count = (static_cast<uint32_t> (vertexCount) + 1 - last.first) & 0x7fffffff;
        return;
    }
    range.more = 1;
    // If the line goes on with another kind, its new range also takes in the start of the strip.
    // Coming back from another line begins a further pass with the new vertex alone.
    const bool fromStrip = line == currentLine && stripStarted;
    moreRanges[line].push_back (fromStrip ? Range (vertexCount - 1, 2) : Range (vertexCount, 1));
}

// A run that was broken off leaves no half path behind; only a completed one gets its colours.
void GCode_Vertices::End (int status)
{
    const bool completed = status == Interpreter::InterpEnd || status == Interpreter::InterpContinue;
    const SpinRWLock::ScopedWriteLock guard (&lock);
    if (completed)
        FinishPath();
    else
        Empty();
    dataReady = vertexCount > 0;
    dataCleared = vertexCount <= 0;
}

void GCode_Vertices::FinishPath()
{
    lineIndex.shrink_to_fit();

    const double low = program.minCut.Z, high = program.maxCut.Z;
    const double range = high - low;
    const double lowest = settings.ui3DAlpha;
    // In the order of MoveKind
    const uint32_t kindColours[] = {settings.ui3DColorToolpathTraverse, settings.ui3DColorToolpathLine,
                                    settings.ui3DColorToolpathArc, settings.ui3DColorToolpathSync,
                                    settings.ui3DColorToolpathProbe};

    // Before the program first names an axis, the axis already stands where that move will take it.
    const auto backfill = [this] (GCodeVertexStruct& vertex, int index)
    {
        bool filled = false;
        for (int i = 0; i < axisCount; ++i)
            if (index < firstIndex[i] && std::isfinite (firstValues.values[i]))
            {
                vertex.axis[i] = static_cast<float> (firstValues.values[i] + settings.ui3DAxisOrigin[i]);
                filled = true;
            }
        return filled;
    };

    // An axis is filled only below its firstIndex, so once a vertex needs nothing, no later one
    // does and the check can stop.
    bool filling = true;
    for (int index = 0; index < vertexCount; ++index)
    {
        auto& vertex = At (index);
        filling = filling && backfill (vertex, index);

        uint32_t depthAlpha = 255;
        if (range > 0)
        {
            // Deeper points are fainter. With ui3DAlpha at 0.5 the lowest cut gets half, the
            // highest full strength, and one midway 0.75, which is 191. Z is read after the
            // filling above, as that may change it. Without a depth range everything stays opaque.
            const double z = std::min (std::max (static_cast<double> (vertex.axis[2]), low), high);
            depthAlpha = alphaByte ((z - low) / range * (1.0 - lowest) + lowest);
        }
        const uint32_t code = vertex.colour;
        if (code >> 24 != 0)
            vertex.colour = withAlpha (code, depthAlpha);
        else if (code == Interpreter::MoveKindRapid)
            vertex.colour = withAlpha (kindColours[0], alphaByte (settings.ui3DAlphaTrav));
        else if (code > Interpreter::MoveKindRapid && code <= Interpreter::MoveKindArrow)
            vertex.colour = withAlpha (kindColours[code - Interpreter::MoveKindRapid], depthAlpha);
        else
            vertex.colour = 0xffffffff;
    }
}
