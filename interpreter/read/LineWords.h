#pragma once

#include "interpreter/read/CodeTables.h"

namespace Interpreter
{

struct LineWord
{
    bool present = false;
    double value = 0.0; // as written, in program units
};

// The letters of call arguments 1 to 26. G, N and O have no word.
constexpr int argumentCount = 26;
constexpr char argumentNames[argumentCount + 1] = "abcijkdefghlmnopqrstuvwxyz";
constexpr char argumentWords[] = "ABCDEFHIJKLMPQRSTUVWXYZ";

// Motion slot of a line with axis words for a tool length offset and no motion code: a rapid move of this line only.
constexpr int toolOffsetRapid = 99430;

// The words of the line being read. Execution clears the slots and words that it uses.
struct LineWordsStruct
{
    LineWordsStruct() { Clear(); }

    int gCount;
    int gCodes[gGroupCount]; // the code times ten of each modal group (G33.1 = 331), -1 = none
    int mCount;
    int mCodes[mGroupCount]; // the M number of each modal group, -1 = none
    bool hasN;
    int n; // nothing uses it
    LineWord F, S, T;
    LineWord X, Y, Z, A, B, C, U, V, W;
    LineWord I, J, K, P, Q, R, D, E, H, L;
    LineWord PolarDist, PolarAngle; // '@' and '^'
    LineWord M;                     // an M word that is an argument, not a code

    void Clear();
    LineWord& Axis (int axis); // 0 X to 8 W
    const LineWord& Axis (int axis) const { return const_cast<LineWordsStruct*> (this)->Axis (axis); }
    LineWord* Find (char letter); // upper case, '@' or '^'; null for G, N, O and the like
    const LineWord* Find (char letter) const { return const_cast<LineWordsStruct*> (this)->Find (letter); }
};

} // namespace Interpreter
