/*
 * Looks for moves that solve a cube given as sticker text, or that turn it into a target. Solve
 * answers trivial input itself and makes a target into an ordinary solving task through
 * RelativeCube. Search checks text and cubies, then hands the cube to a SearchState that lives for
 * one search. There, Phase1 writes its moves into a shared array, Phase2Search replays them on the
 * start coordinates and Phase2 appends its own, so SolutionText can read the whole path once Run
 * has succeeded.
 */
#include "expr/cube/CubeSolver.h"

#include "expr/cube/Tables.h"

#include "core/Clock.h"

namespace CubeSolver
{

namespace
{
constexpr int maxMoves = 24;
constexpr std::int64_t timeoutInSeconds = 1000;
const std::string faces = "URFDLB";
const std::string solved = "UUUUUUUUURRRRRRRRRFFFFFFFFFDDDDDDDDDLLLLLLLLLBBBBBBBBB";

/** Two phases, each a depth-first search of growing depth: the first turns all cubies the right way and brings the four
    edges between U and D there; the second solves the rest with U and D turns and half turns. The first solution counts,
    not the shortest. */
class SearchState
{
public:
    SearchState (const CubieCube& cube, int depthLimit, std::int64_t timeoutSeconds)
        : tables (BuildTables()), start (CoordCubeFromCubies (cube)), maxDepth (depthLimit),
          endSeconds (Clock::Seconds() + static_cast<double> (timeoutSeconds))
    {
    }

    /** The number of moves, or -1. */
    int Run()
    {
        for (depth1 = 1; depth1 <= maxDepth && ! timeIsOver; ++depth1)
            if (Phase1 (0, start.flip, start.twist, start.FRtoBR / 24))
                return total;
        return -1;
    }

    std::string SolutionText (int count, int separatorAfter) const
    {
        std::string text;
        for (int i = 0; i < count; ++i)
        {
            text += faces[static_cast<size_t> (moves[i] / 3)];
            text += moves[i] % 3 == 0 ? " " : moves[i] % 3 == 1 ? "2 " : "' ";
            if (i + 1 == separatorAfter)
                text += ". ";
        }
        return text;
    }

    int GetPhase1Depth() const { return depth1; }

private:
    /** A face never follows itself, and of two opposite faces, which may change places, U, R or F comes first. */
    static bool IsRepeated (int face, int previousMove)
    {
        // After D (3) a turn of U (0) is refused, as 0 == 3 - 3, while D after U is allowed, so
        // such a pair is searched in one order only.
        const int previous = previousMove / 3;
        return face == previous || face == previous - 3;
    }

    bool Phase1 (int n, int flipped, int twisted, int slice)
    {
        for (int move = 0; move < moveCount && ! timeIsOver; ++move)
        {
            if (n > 0 && IsRepeated (move / 3, moves[n - 1]))
                continue;
            moves[n] = move;
            const int newFlip = tables.flipMove.Get (flipped, move);
            const int newTwist = tables.twistMove.Get (twisted, move);
            // The first phase cares for the places of the four edges, not their order, so order 0
            // stands for all 24.
            const int newSlice = tables.FRtoBRMove.Get (24 * slice, move) / 24;
            const int bound = std::max (tables.sliceFlip.GetPruning (sliceCount * newFlip + newSlice),
                                        tables.sliceTwist.GetPruning (sliceCount * newTwist + newSlice));

            // Near the end of the phase, moves after a state that the second phase can take over are its business.
            if (bound == 0 && n >= depth1 - 5)
            {
                if (n == depth1 - 1 && Phase2Search())
                    return true;
            }
            else if (depth1 - n > bound && n < depth1 - 1)
            {
                // After this move depth1 - n - 1 moves are left, which must be at least the bound:
                // with depth1 9 and n 3, a bound of 5 goes on and 6 is cut off.
                if (Phase1 (n + 1, newFlip, newTwist, newSlice))
                    return true;
            }
        }
        // The clock is read only with more than six moves to go, where nodes are few; a depth1 of
        // 6 or less never reads it.
        timeIsOver = timeIsOver || (n < depth1 - 6 && Clock::Seconds() > endSeconds);
        return false;
    }

    struct Phase2State
    {
        int corners, slice, parity, edges;
    };

    int Bound (const Phase2State& s) const
    {
        // Corners 1, slice 5 and parity 1 give (24 * 1 + 5) * 2 + 1 = 59. The slice must be below
        // 24, which holds once the first phase has brought its four edges between U and D.
        return std::max (tables.sliceURFtoDLFParity.GetPruning ((24 * s.corners + s.slice) * 2 + s.parity),
                         tables.sliceURtoDFParity.GetPruning ((24 * s.edges + s.slice) * 2 + s.parity));
    }

    bool Phase2Search()
    {
        const int limit = std::min (10, maxDepth - depth1);
        Phase2State state{start.URFtoDLF, start.FRtoBR, start.parity, 0};
        for (int i = 0; i < depth1; ++i)
        {
            state.corners = tables.URFtoDLFMove.Get (state.corners, moves[i]);
            state.slice = tables.FRtoBRMove.Get (state.slice, moves[i]);
            state.parity = MoveParity (state.parity, moves[i]);
        }
        if (tables.sliceURFtoDLFParity.GetPruning ((24 * state.corners + state.slice) * 2 + state.parity) > limit)
            return false;

        // The six edges are followed as two groups of three, because the move table for all six
        // covers only states in which they lie in U and D. That is certain only after the last
        // move of the first phase, when the groups can be merged.
        int first = start.URtoUL, last = start.UBtoDF;
        for (int i = 0; i < depth1; ++i)
        {
            first = tables.URtoULMove.Get (first, moves[i]);
            last = tables.UBtoDFMove.Get (last, moves[i]);
        }
        state.edges = tables.Merge (first, last);
        const int bound = Bound (state);
        if (bound > limit)
            return false;
        total = depth1;
        // Both tables stand at state 0 here. With six corners and ten edges in place, parity 0
        // settles the last two corners, and in a legal cube the last two edges are then right as
        // well.
        if (bound == 0)
            return true;

        for (int depth2 = 1; depth2 <= limit; ++depth2)
        {
            if (! Phase2 (depth1, depth1 + depth2, state))
                continue;
            // A turn of the same or the opposite face on both sides of the border is a detour.
            total = depth1 + depth2;
            const int before = moves[depth1 - 1] / 3, after = moves[depth1] / 3;
            return before != after && before != after + 3;
        }
        return false;
    }

    bool Phase2 (int n, int end, const Phase2State& state)
    {
        for (int move = 0; move < moveCount; ++move)
        {
            const int face = move / 3;
            if ((face % 3 != 0 && move % 3 != 1) || (n > depth1 && IsRepeated (face, moves[n - 1])))
                continue;
            moves[n] = move;
            const Phase2State next{tables.URFtoDLFMove.Get (state.corners, move), tables.FRtoBRMove.Get (state.slice, move),
                                   MoveParity (state.parity, move), tables.URtoDFMove.Get (state.edges, move)};
            const int bound = Bound (next);
            // At the last move end - n is 1, so only bound 0 succeeds and the recursion never
            // passes end. A solution with moves to spare would have been found with a smaller
            // depth2, so total is exact.
            if (bound == 0 || (end - n > bound && Phase2 (n + 1, end, next)))
                return true;
        }
        return false;
    }

    const Tables& tables;
    const CoordCube start;
    const int maxDepth;
    const double endSeconds;
    // Filled up to index maxDepth - 1 at most, so maxDepth must not exceed 31.
    int moves[31] = {};
    int depth1 = 1;
    int total = 0;
    bool timeIsOver = false;
};

bool HasNineOfEach (const std::string& facelets)
{
    return std::all_of (faces.begin(), faces.end(),
                        [&] (char face) { return std::count (facelets.begin(), facelets.end(), face) == 9; });
}
}

std::string NormalizeFacelets (const std::string& text)
{
    std::string letters;
    for (char c : text)
    {
        if (std::isspace (static_cast<unsigned char> (c)))
            continue;
        c = static_cast<char> (std::toupper (static_cast<unsigned char> (c)));
        letters += c == 'W' ? 'U' : c == 'G' ? 'F' : c == 'Y' ? 'D' : c == 'O' ? 'L' : c;
    }
    if (letters.size() != solved.size())
        return {};

    // The centre tells which face a group of nine is.
    std::string ordered = letters;
    for (size_t group = 0; group < faceCount; ++group)
    {
        // A group with centre F (2) goes to position 18. The copy is taken from the untouched
        // letters, so groups already placed cannot spoil it.
        const size_t face = faces.find (letters[9 * group + 4]);
        if (face != std::string::npos)
            ordered.replace (9 * face, 9, letters, 9 * group, 9);
    }
    return ordered;
}

std::string Solve (const std::string& facelets, const std::string* target)
{
    if (facelets.size() != solved.size() || (target != nullptr && target->size() != solved.size()))
        return {};
    // Run makes at least one move, so a cube that is already done has to be answered here.
    if (facelets == (target != nullptr ? *target : solved))
        return {};
    const std::string cube = target != nullptr ? RelativeCube (facelets, *target) : facelets;
    return Search (cube, maxMoves, timeoutInSeconds, false).value_or ("");
}

std::string RelativeCube (const std::string& facelets, const std::string& target)
{
    // The result is the inverse target times the cube. Moves multiply on the right, so those that
    // bring this product to solved bring the cube itself to the target.
    CubieCube cube = Invert (FaceletsToCubies (FaceletsFromText (target)));
    Multiply (cube, FaceletsToCubies (FaceletsFromText (facelets)));
    return FaceletsToText (CubiesToFacelets (cube));
}

std::optional<std::string> Search (const std::string& facelets, int maxDepth, std::int64_t timeoutSeconds, bool separator,
                                   const char* cacheFolder)
{
    // The first call in the process decides the cache folder, so this must come before
    // SearchState, whose constructor asks for the tables without one.
    BuildTables (cacheFolder);
    if (! HasNineOfEach (facelets))
        return {};
    const CubieCube cube = FaceletsToCubies (FaceletsFromText (facelets));
    if (Verify (cube) != 0)
        return {};

    SearchState state (cube, maxDepth, timeoutSeconds);
    const int count = state.Run();
    if (count < 0)
        return {};
    return state.SolutionText (count, separator ? state.GetPhase1Depth() : -1);
}

} // namespace CubeSolver
