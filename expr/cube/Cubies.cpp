/*
 * Translates a cube between stickers, cubies and coordinates, and multiplies, inverts and checks
 * cubies. Constant tables link stickers and cubies: for each place the positions of its stickers,
 * and for each cubie its colours in the same order, so both directions use the same rows. Turns
 * are stored as cubies too, which makes a move a multiplication. FaceletsToCubies accepts any
 * colours, so it takes Verify to tell whether the result is legal.
 */
#include "expr/cube/Cubies.h"

namespace CubeSolver
{

namespace
{
const char faceLetters[] = "URFDLB";

constexpr int Sticker (Face face, int number)
{
    return 9 * face + number - 1;
}

// Rows follow Corner. The U or D sticker comes first and the others follow clockwise, as a twist
// counts steps along this row.
const int cornerStickers[cornerCount][3] = {
    {Sticker (U, 9), Sticker (R, 1), Sticker (F, 3)}, {Sticker (U, 7), Sticker (F, 1), Sticker (L, 3)},
    {Sticker (U, 1), Sticker (L, 1), Sticker (B, 3)}, {Sticker (U, 3), Sticker (B, 1), Sticker (R, 3)},
    {Sticker (D, 3), Sticker (F, 9), Sticker (R, 7)}, {Sticker (D, 1), Sticker (L, 9), Sticker (F, 7)},
    {Sticker (D, 7), Sticker (B, 9), Sticker (L, 7)}, {Sticker (D, 9), Sticker (R, 9), Sticker (B, 7)},
};
const int cornerColours[cornerCount][3] = {
    {U, R, F}, {U, F, L}, {U, L, B}, {U, B, R}, {D, F, R}, {D, L, F}, {D, B, L}, {D, R, B},
};
// The first sticker is the one in U or D, or in F or B for the four middle edges; a flip is
// counted against it.
const int edgeStickers[edgeCount][2] = {
    {Sticker (U, 6), Sticker (R, 2)}, {Sticker (U, 8), Sticker (F, 2)}, {Sticker (U, 4), Sticker (L, 2)},
    {Sticker (U, 2), Sticker (B, 2)}, {Sticker (D, 6), Sticker (R, 8)}, {Sticker (D, 2), Sticker (F, 8)},
    {Sticker (D, 4), Sticker (L, 8)}, {Sticker (D, 8), Sticker (B, 8)}, {Sticker (F, 6), Sticker (R, 4)},
    {Sticker (F, 4), Sticker (L, 6)}, {Sticker (B, 6), Sticker (L, 4)}, {Sticker (B, 4), Sticker (R, 6)},
};
const int edgeColours[edgeCount][2] = {
    {U, R}, {U, F}, {U, L}, {U, B}, {D, R}, {D, F}, {D, L}, {D, B}, {F, R}, {F, L}, {B, L}, {B, R},
};

// Each entry names the cubie that comes to that place: after U, the place URF holds UBR. Only F
// and B flip edges, and U and D twist no corners.
const CubieCube turns[faceCount] = {
    {{UBR, URF, UFL, ULB, DFR, DLF, DBL, DRB}, {}, {UB, UR, UF, UL, DR, DF, DL, DB, FR, FL, BL, BR}, {}},
    {{DFR, UFL, ULB, URF, DRB, DLF, DBL, UBR}, {2, 0, 0, 1, 1, 0, 0, 2}, {FR, UF, UL, UB, BR, DF, DL, DB, DR, FL, BL, UR}, {}},
    {{UFL, DLF, ULB, UBR, URF, DFR, DBL, DRB},
     {1, 2, 0, 0, 2, 1, 0, 0},
     {UR, FL, UL, UB, DR, FR, DL, DB, UF, DF, BL, BR},
     {0, 1, 0, 0, 0, 1, 0, 0, 1, 1, 0, 0}},
    {{URF, UFL, ULB, UBR, DLF, DBL, DRB, DFR}, {}, {UR, UF, UL, UB, DF, DL, DB, DR, FR, FL, BL, BR}, {}},
    {{URF, ULB, DBL, UBR, DFR, UFL, DLF, DRB}, {0, 1, 2, 0, 0, 2, 1, 0}, {UR, UF, BL, UB, DR, DF, FL, DB, FR, UL, DL, BR}, {}},
    {{URF, UFL, UBR, DRB, DFR, DLF, ULB, DBL},
     {0, 0, 1, 2, 0, 0, 2, 1},
     {UR, UF, UL, BR, DR, DF, DL, BL, FR, FL, UB, DB},
     {0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 1, 1}},
};

template <typename Array>
int CountInversions (const Array& permutation)
{
    int count = 0;
    for (size_t i = 1; i < permutation.size(); ++i)
        for (size_t j = 0; j < i; ++j)
            count += permutation[j] > permutation[i] ? 1 : 0;
    return count;
}

template <typename Array>
bool IsPermutation (const Array& permutation)
{
    // With as many entries as bits, a repeated cubie leaves a gap: 0, 0, 2 gives 5 instead of 7.
    unsigned int seen = 0;
    for (int cubie : permutation)
        seen |= 1u << cubie;
    return seen == (1u << permutation.size()) - 1;
}
}

Facelets FaceletsFromText (const std::string& text)
{
    Facelets facelets{};
    for (size_t i = 0; i < facelets.size() && i < text.size(); ++i)
    {
        const char* letter = std::strchr (faceLetters, text[i]);
        // strchr also finds the closing zero, so a zero character needs the second test. Unknown
        // letters, like the rest of a short text, count as U.
        facelets[i] = letter != nullptr && *letter != 0 ? static_cast<int> (letter - faceLetters) : U;
    }
    return facelets;
}

std::string FaceletsToText (const Facelets& facelets)
{
    std::string text;
    for (int colour : facelets)
        text += faceLetters[colour];
    return text;
}

// A corner is told by the two colours that follow its U or D sticker clockwise.
CubieCube FaceletsToCubies (const Facelets& facelets)
{
    CubieCube cube;
    // A place whose colours fit no cubie keeps URF or UR; if that cubie also turns up elsewhere,
    // Verify finds the duplicate.
    cube.cp.fill (URF);
    cube.ep.fill (UR);

    for (size_t i = 0; i < cornerCount; ++i)
    {
        const auto& stickers = cornerStickers[i];
        // Stickers F, U, R at URF give turn 1; the next two, R and F, name the corner URF, twisted
        // by 1. Without U or D, turn ends at 3 and the remainders bring it back to 0.
        int turn = 0;
        while (turn < 3 && facelets[(size_t) stickers[turn]] != U && facelets[(size_t) stickers[turn]] != D)
            ++turn;
        const int second = facelets[(size_t) stickers[(turn + 1) % 3]];
        const int third = facelets[(size_t) stickers[(turn + 2) % 3]];
        for (int j = 0; j < cornerCount; ++j)
        {
            if (cornerColours[j][1] != second || cornerColours[j][2] != third)
                continue;
            cube.cp[i] = j;
            cube.co[i] = static_cast<std::int8_t> (turn % 3);
            break;
        }
    }

    for (size_t i = 0; i < edgeCount; ++i)
    {
        const int first = facelets[(size_t) edgeStickers[i][0]], second = facelets[(size_t) edgeStickers[i][1]];
        for (int j = 0; j < edgeCount; ++j)
        {
            const bool same = edgeColours[j][0] == first && edgeColours[j][1] == second;
            const bool flipped = edgeColours[j][0] == second && edgeColours[j][1] == first;
            if (! same && ! flipped)
                continue;
            cube.ep[i] = j;
            cube.eo[i] = flipped ? 1 : 0;
            break;
        }
    }
    return cube;
}

Facelets CubiesToFacelets (const CubieCube& cube)
{
    Facelets facelets;
    // Every sticker first gets the colour of its own face. The centres keep it, as no cubie covers
    // them.
    for (size_t i = 0; i < facelets.size(); ++i)
        facelets[i] = static_cast<int> (i / 9);

    for (size_t i = 0; i < cornerCount; ++i)
        for (int k = 0; k < 3; ++k)
            facelets[(size_t) cornerStickers[i][(k + cube.co[i]) % 3]] = cornerColours[cube.cp[i]][k];
    for (size_t i = 0; i < edgeCount; ++i)
        for (int k = 0; k < 2; ++k)
            facelets[(size_t) edgeStickers[i][(k + cube.eo[i]) % 2]] = edgeColours[cube.ep[i]][k];
    return facelets;
}

const CubieCube& GetTurn (int face)
{
    return turns[face];
}

void MultiplyCorners (CubieCube& a, const CubieCube& b)
{
    // The copy keeps the old places readable while a is overwritten. b is read in the same loop,
    // so it must not be the same cube as a.
    const CubieCube old = a;
    for (size_t i = 0; i < cornerCount; ++i)
    {
        const auto from = static_cast<size_t> (b.cp[i]);
        a.cp[i] = old.cp[from];
        a.co[i] = static_cast<std::int8_t> ((old.co[from] + b.co[i]) % 3);
    }
}

void MultiplyEdges (CubieCube& a, const CubieCube& b)
{
    const CubieCube old = a;
    for (size_t i = 0; i < edgeCount; ++i)
    {
        const auto from = static_cast<size_t> (b.ep[i]);
        a.ep[i] = old.ep[from];
        a.eo[i] = static_cast<std::int8_t> ((old.eo[from] + b.eo[i]) % 2);
    }
}

void Multiply (CubieCube& a, const CubieCube& b)
{
    MultiplyCorners (a, b);
    MultiplyEdges (a, b);
}

CubieCube Invert (const CubieCube& cube)
{
    // The cubies must be a permutation; a place that no cubie names would stay as in the solved
    // cube.
    CubieCube inverse;
    for (size_t i = 0; i < edgeCount; ++i)
    {
        const auto from = static_cast<size_t> (cube.ep[i]);
        inverse.ep[from] = static_cast<int> (i);
        inverse.eo[from] = cube.eo[i];
    }
    for (size_t i = 0; i < cornerCount; ++i)
    {
        const auto from = static_cast<size_t> (cube.cp[i]);
        inverse.cp[from] = static_cast<int> (i);
        // A flip undoes itself, but a twist of 1 needs a twist of 2 to undo it.
        inverse.co[from] = static_cast<std::int8_t> ((3 - cube.co[i]) % 3);
    }
    return inverse;
}

int Verify (const CubieCube& cube)
{
    int flips = 0, turned = 0;
    for (int f : cube.eo)
        flips += f;
    for (int t : cube.co)
        turned += t;

    if (! IsPermutation (cube.ep))
        return -2;
    // F and B flip four edges each and the other turns none, so the sum stays even. In the same
    // way the twists of a turn, such as 1 + 2 + 2 + 1 for F, add a multiple of 3.
    if (flips % 2 != 0)
        return -3;
    if (! IsPermutation (cube.cp))
        return -4;
    if (turned % 3 != 0)
        return -5;
    // A quarter turn moves four corners and four edges in a ring, an odd permutation of both, so
    // the two parities agree on every cube that turns can reach.
    return CountInversions (cube.ep) % 2 == GetParity (cube) ? 0 : -6;
}

int GetParity (const CubieCube& cube)
{
    return CountInversions (cube.cp) % 2;
}

CoordCube CoordCubeFromCubies (const CubieCube& cube)
{
    // The order must match the fields of CoordCube.
    return {twist.get (cube),    flip.get (cube),   GetParity (cube),  FRtoBR.get (cube),
            URFtoDLF.get (cube), URtoUL.get (cube), UBtoDF.get (cube), URtoDF.get (cube)};
}

} // namespace CubeSolver
