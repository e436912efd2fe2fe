#pragma once

#include "core/Position.h"
#include "core/SpinLock.h"
#include "interpreter/run/Interpreter.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

struct SettingsStruct;
namespace Interpreter
{
struct ProgramSummary;
}

// Goes to the graphics card as it is.
struct GCodeVertexStruct
{
    float axis[axisCount]; // with the axis' display origin, turned for display
    uint32_t colour;       // red, green, blue and alpha in memory; while the program loads a move kind or 0xAARRGGBB
    int32_t line;
    float length; // of the path up to here
};
static_assert (sizeof (GCodeVertexStruct) == 48);

/**
    The tool path of the loaded program as the 3D view draws it: one line strip, cut where the colour changes.

    A load fills it on its own thread. Readers take the lock, after the listing's selection lock if they need both.
*/
class GCode_Vertices : public Interpreter::InterpreterPosCls
{
public:
    static constexpr int blockSize = 65535;

    /** Both outlive the store. The summary is that of the program whose path this is, finished before End. */
    GCode_Vertices (const SettingsStruct& settings, const Interpreter::ProgramSummary& program);
    ~GCode_Vertices() override;

    // The load

    void Reset() override;
    void Begin (int lineCount, const POSITION& start) override;
    bool Move (int line, const POSITION& end, int kind, int moveNumber, const char* axisGiven, int colour) override;
    void End (int status) override;
    void Clear(); // before each load, and when the program is closed; any thread

    // Lookups that take the lock themselves

    /** The point at a share (0 to 1) of the path and its program line, -1 without a path. */
    bool GetPositionAtFraction (POSITION* position, int* line, double fraction) const;
    /** End of a line, or of the nearest one before it that moves. False: no position; length may hold an estimate, or -1. */
    bool GetLineEndPosition (int line, POSITION* position, double* length) const;
    double GetPathLength() const;

    // The caller holds the lock

    SpinRWLock& GetLock() const { return lock; }
    int GetVertexCount() const { return vertexCount; }
    int GetBlockCount() const { return static_cast<int> (blocks.size()); }
    const GCodeVertexStruct* GetBlock (int block, int* count) const;
    /** How many runs of vertices a line has, and the n-th of them. */
    int GetLineRange (int line, int n, int* first, int* count) const;
    /**
        The first vertex of the pass of a line that the tool is in, of those from a vertex on. Loops run a line many times; the
        pass nearest to the tool counts. -1: none. The tool in the vertices' coordinates.
    */
    int FindPass (int line, int from, const POSITION& tool) const;
    /** The first vertex at this length of the path or beyond; the last one when the path is shorter. */
    int FindByPathLength (float length) const;

    void RotateForDisplay (POSITION* out, const POSITION& in) const;
    /** Where the machine stands at a point of the path. */
    POSITION FromDisplay (const POSITION& point) const;

    // What the next frame has to take over; it resets them under the lock.
    std::atomic<bool> dataReady{false};
    std::atomic<bool> dataCleared{false};

private:
    struct Range
    {
        uint32_t first = 0;
        uint32_t count : 31;
        uint32_t more : 1; // further runs of this line stand in moreRanges
        Range() : count (0), more (0) {}
        Range (int f, int n) : first (static_cast<uint32_t> (f)), count (static_cast<uint32_t> (n) & 0x7fffffff), more (0) {}
    };
    using Block = std::unique_ptr<GCodeVertexStruct[]>;

    bool AppendMove (int line, const POSITION& target, int kind, const char* axisGiven, int colour);
    bool AppendVertex (int line, const POSITION& point, int kind, const char* axisGiven, int colour);
    bool Store (const POSITION& point, int code, int line, double length);
    void IndexVertex (int line, int kind, bool stripStarted);
    void FinishPath();
    GCodeVertexStruct& At (int index) const { return blocks[static_cast<size_t> (index / blockSize)][index % blockSize]; }
    void Empty();
    void ResetRun();

    const SettingsStruct& settings;
    const Interpreter::ProgramSummary& program;

    mutable SpinRWLock lock; // guards everything below
    std::vector<Block> blocks;
    int vertexCount = 0;
    std::vector<Range> lineIndex;                           // each line's first run; most lines have only one
    std::unordered_map<int, std::vector<Range>> moreRanges; // lines that loops and subprograms run again
    int lineCount = 0;
    int currentLine = -1;
    POSITION lastPosition, lastDisplayPosition;
    int lastKind = 0;
    int lastColour = 0;
    double pathLength = 0;
    POSITION firstValues = POSITION::Invalid(); // that the program gave each axis
    int firstIndex[axisCount] = {};             // vertex count just after that, 0: never given
};
