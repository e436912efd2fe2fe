/*
 * Resets and looks up the words of one line. Clear gives the record its empty state, and the
 * constructor relies on it for the plain numbers, which have no initial values of their own. The
 * two lookups hand out the members themselves, so a caller reads, sets or drops a word in place.
 */
#include "interpreter/read/LineWords.h"

#include <algorithm>
#include <iterator>

namespace Interpreter
{

// Empty groups hold -1 because 0 is a real code, that of G0 and M0.
void LineWordsStruct::Clear()
{
    gCount = mCount = n = 0;
    hasN = false;
    std::fill (std::begin (gCodes), std::end (gCodes), -1);
    std::fill (std::begin (mCodes), std::end (mCodes), -1);
    for (LineWord* word :
         {&F, &S, &T, &X, &Y, &Z, &A, &B, &C, &U, &V, &W, &I, &J, &K, &P, &Q, &R, &D, &E, &H, &L, &PolarDist, &PolarAngle, &M})
        *word = LineWord();
}

// The axis must be 0 to 8, which is not checked here: 4 gives B.
LineWord& LineWordsStruct::Axis (int axis)
{
    static constexpr LineWord LineWordsStruct::*axes[] = {&LineWordsStruct::X, &LineWordsStruct::Y, &LineWordsStruct::Z,
                                                          &LineWordsStruct::A, &LineWordsStruct::B, &LineWordsStruct::C,
                                                          &LineWordsStruct::U, &LineWordsStruct::V, &LineWordsStruct::W};
    return this->*axes[axis];
}

// Lower case letters end in null as well, so convert the letter first.
LineWord* LineWordsStruct::Find (char letter)
{
    switch (letter)
    {
        case 'A': return &A;
        case 'B': return &B;
        case 'C': return &C;
        case 'D': return &D;
        case 'E': return &E;
        case 'F': return &F;
        case 'H': return &H;
        case 'I': return &I;
        case 'J': return &J;
        case 'K': return &K;
        case 'L': return &L;
        case 'M': return &M;
        case 'P': return &P;
        case 'Q': return &Q;
        case 'R': return &R;
        case 'S': return &S;
        case 'T': return &T;
        case 'U': return &U;
        case 'V': return &V;
        case 'W': return &W;
        case 'X': return &X;
        case 'Y': return &Y;
        case 'Z': return &Z;
        case '@': return &PolarDist;
        case '^': return &PolarAngle;
        default: return nullptr;
    }
}

} // namespace Interpreter
