#pragma once

#include "expr/cube/Cubies.h"

#include <string>
#include <vector>

namespace CubeSolver
{

/** What each move makes of each value of a coordinate. */
class MoveTable
{
public:
    int Get (int value, int move) const { return entries[static_cast<size_t> (value * moveCount + move)]; }

    std::vector<std::int16_t> entries;
};

/** A lower bound for the number of moves that are left, in four bits for each state. */
class PruningTable
{
public:
    static constexpr int unreached = 15;

    int GetPruning (int state) const
    {
        const int pair = entries[static_cast<size_t> (state / 2)];
        return (state & 1) != 0 ? pair >> 4 : pair & 15;
    }
    /** Only for a state that is still unreached. */
    void SetPruning (int state, int distance)
    {
        auto& pair = entries[static_cast<size_t> (state / 2)];
        pair = static_cast<std::uint8_t> (pair & ((state & 1) != 0 ? (distance << 4) | 0x0f : distance | 0xf0));
    }

    std::vector<std::uint8_t> entries;
};

struct Tables
{
    MoveTable twistMove, flipMove, FRtoBRMove, URFtoDLFMove, URtoDFMove, URtoULMove, UBtoDFMove;
    /** URtoDF for each pair of URtoUL and UBtoDF whose edges are in U and D, -1 where the two contradict. */
    std::vector<std::int16_t> merged;
    PruningTable sliceURFtoDLFParity, sliceURtoDFParity, sliceTwist, sliceFlip;

    int Merge (int urToUl, int ubToDf) const { return merged[static_cast<size_t> (urToUl * mergedCount + ubToDf)]; }
    /** Its URtoDF is -1 while one of these edges is between U and D. */
    void Turn (CoordCube& cube, int move) const;

    static constexpr int mergedCount = 336;
};

constexpr int sliceCount = 495;
/** Moves that keep a cube within the second phase: U and D at will, half turns of the others. */
constexpr int phase2Moves[] = {0, 1, 2, 9, 10, 11, 4, 7, 13, 16};

/** The corners' parity after a move: quarter turns change it. */
inline int MoveParity (int parity, int move)
{
    return move % 3 == 1 ? parity : 1 - parity;
}

/** Made at the first call, which others wait for; read from and written to the folder when there is one. */
const Tables& BuildTables (const char* cacheFolder = nullptr);

} // namespace CubeSolver
