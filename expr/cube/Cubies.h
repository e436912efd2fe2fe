#pragma once

#include <array>
#include <cstdint>
#include <string>

// Three views of a 3x3x3 cube: its 54 stickers, the places and twists of its 20 cubies, and a few numbers ("coordinates")
// that each tell one aspect of the cubies and index the solver's tables.
namespace CubeSolver
{

/** Faces, and the colours that their centres have. */
enum Face
{
    U,
    R,
    F,
    D,
    L,
    B,
    faceCount
};

constexpr int cornerCount = 8, edgeCount = 12;

enum Corner
{
    URF,
    UFL,
    ULB,
    UBR,
    DFR,
    DLF,
    DBL,
    DRB
};

enum Edge
{
    UR,
    UF,
    UL,
    UB,
    DR,
    DF,
    DL,
    DB,
    FR,
    FL,
    BL,
    BR
};

/** Moves count 3 * face + quarter turns - 1. */
constexpr int moveCount = 18;

/** Colours of the stickers, nine a face, row by row as the face is seen from outside; faces in the order U R F D L B. */
using Facelets = std::array<int, 54>;

Facelets FaceletsFromText (const std::string& text);
std::string FaceletsToText (const Facelets& facelets);

/** Which corner and edge sits at each place, and how it is turned there. As made it is the solved cube. */
struct CubieCube
{
    std::array<int, cornerCount> cp{URF, UFL, ULB, UBR, DFR, DLF, DBL, DRB};
    std::array<std::int8_t, cornerCount> co{};
    std::array<int, edgeCount> ep{UR, UF, UL, UB, DR, DF, DL, DB, FR, FL, BL, BR};
    std::array<std::int8_t, edgeCount> eo{};
};

CubieCube FaceletsToCubies (const Facelets& facelets);
Facelets CubiesToFacelets (const CubieCube& cube);

/** The clockwise quarter turn of a face; a cube times a turn is the cube after it. */
const CubieCube& GetTurn (int face);

void MultiplyCorners (CubieCube& a, const CubieCube& b);
void MultiplyEdges (CubieCube& a, const CubieCube& b);
void Multiply (CubieCube& a, const CubieCube& b);
CubieCube Invert (const CubieCube& cube);

/** 0 for a cube that turns can solve, else a negative code. */
int Verify (const CubieCube& cube);

/** One coordinate: how to read it from a cube and how to set a cube to a value of it. */
struct Coordinate
{
    int count;
    int (*get) (const CubieCube&);
    void (*set) (CubieCube&, int value);
};

extern const Coordinate twist;         // turns of the corners
extern const Coordinate flip;          // turns of the edges
extern const Coordinate FRtoBR;        // places and order of the four edges between U and D; 24 times the places plus the order
extern const Coordinate URFtoDLF;      // places and order of six corners
extern const Coordinate URtoDF;        // places and order of six edges of U and D
extern const Coordinate URtoUL;        // the first three of these; places of other edges are marked with BR
extern const Coordinate UBtoDF;        // the last three
extern const Coordinate URFtoDRB;      // order of all corners
extern const Coordinate URtoBR;        // order of all edges
int GetParity (const CubieCube& cube); // 1 when an odd number of exchanges solves the corners

struct CoordCube
{
    int twist, flip, parity, FRtoBR, URFtoDLF, URtoUL, UBtoDF, URtoDF;
};

CoordCube CoordCubeFromCubies (const CubieCube& cube);

} // namespace CubeSolver
