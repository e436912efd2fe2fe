/*
 * Checks the cube solver by closing the loop: a solved cube is scrambled through the cubie model,
 * solved as facelet text, and the answer is turned back onto the scramble, which has to end at the
 * solved text or at a given target. Because answers are replayed rather than compared letter by
 * letter, most tests accept any sequence that works. Others feed in malformed or impossible cubes
 * and loosely typed input. The last two compare the coordinates and the move tables with turns of
 * the cubie model, which serves as the reference.
 */
#include "expr/cube/CubeSolver.h"
#include "expr/cube/Cubies.h"
#include "expr/cube/Tables.h"

#include <filesystem>
#include <gtest/gtest.h>
#include <random>

using namespace CubeSolver;

namespace
{
const std::string solvedCube = "UUUUUUUUURRRRRRRRRFFFFFFFFFDDDDDDDDDLLLLLLLLLBBBBBBBBB";

// Every move is made of clockwise quarter turns: "R" is one, "R2" two, and anything else after the
// letter, such as "R'", three. The letter's place in "URFDLB" is the face number that GetTurn
// takes, so R is 1.
std::string Turn (const std::string& facelets, const std::string& moves)
{
    CubieCube cube = FaceletsToCubies (FaceletsFromText (facelets));
    std::istringstream stream (moves);
    for (std::string move; stream >> move;)
        for (int i = move.size() == 1 ? 1 : move[1] == '2' ? 2 : 3; i > 0; --i)
            Multiply (cube, GetTurn (static_cast<int> (std::string ("URFDLB").find (move[0]))));
    return FaceletsToText (CubiesToFacelets (cube));
}
}

TEST (CubeSolver, OneTurn)
{
    // Empty text also stands for a cube that cannot be solved, as TellsWhatIsNoCube shows, so an
    // empty answer alone does not tell the two apart.
    EXPECT_EQ (Solve (solvedCube), "");
    // This is the solved cube after one R. The answer ends with a space, as each move of it does.
    EXPECT_EQ (Solve ("UUFUUFUUFRRRRRRRRRFFDFFDFFDDDBDDBDDBLLLLLLLLLUBBUBBUBB"), "R' ");
    EXPECT_EQ (Solve (Turn (solvedCube, "U")), "U' ");
}

TEST (CubeSolver, SolvesAnyCube)
{
    // A fixed seed gives the same scrambles in each run, so a failure can be repeated; the
    // scramble is printed with it.
    std::mt19937 random (1);
    const char* moves[] = {"U ", "R2 ", "F' ", "D ", "L' ", "B2 ", "R ", "F ", "L ", "B ", "U' ", "D' "};
    for (int i = 0; i < 50; ++i)
    {
        std::string scramble;
        for (int j = 0; j < 40; ++j)
            scramble += moves[random() % 12];
        const std::string cube = Turn (solvedCube, scramble);
        EXPECT_EQ (Turn (cube, Solve (cube)), solvedCube) << scramble;
    }
}

// With all edges flipped a cube needs 20 moves, the most there are; a solver works longest on its kin.
TEST (CubeSolver, HardestCubesInAFewSecondsRealTime)
{
    const std::string flipAllEdges = "U R2 F B R B2 R U2 L B2 R U' D' R2 F R' L B2 U2 F2 ";
    const std::string scrambles[] = {
        flipAllEdges,
        flipAllEdges + "F2 B2 U D' R2 L2 U D'",
        flipAllEdges + "R2 L2 F2 B2 U2 D2",
        flipAllEdges + "U",
    };
    const auto start = std::clock(); // of this process, whatever else the computer does
    for (const auto& scramble : scrambles)
    {
        const std::string cube = Turn (solvedCube, scramble);
        EXPECT_EQ (Turn (cube, Solve (cube)), solvedCube) << scramble;
    }
    EXPECT_LT (double (std::clock() - start) / CLOCKS_PER_SEC, 10.0);
}

TEST (CubeSolver, TurnsACubeIntoATarget)
{
    const std::string cube = Turn (solvedCube, "R U F2 L' D B"), target = Turn (solvedCube, "F' L2 U' R B2 D2");
    // The answer leads from the cube to the target, so turning the cube by it must give the
    // target's facelets.
    EXPECT_EQ (Turn (cube, Solve (cube, &target)), target);
    EXPECT_EQ (Solve (cube, &cube), "");
}

TEST (CubeSolver, TellsWhatIsNoCube)
{
    // The text is taken by value, so the swap leaves solvedCube as it is.
    auto replaced = [] (std::string text, size_t a, size_t b) { return std::swap (text[a], text[b]), text; };
    std::string twisted = solvedCube; // the corner URF turned in its place
    // The three stickers only change places, so each colour still occurs nine times and counting
    // colours cannot reject the cube. What fails is the corner's twist, which Verify reports as -5
    // below.
    twisted[8] = 'F', twisted[9] = 'U', twisted[20] = 'R';
    std::string tenUp = solvedCube;
    // Place 30 is on the D face, which leaves ten U and eight D.
    tenUp[30] = 'U';

    EXPECT_EQ (Solve (twisted), "");
    EXPECT_EQ (Solve (tenUp), "");
    EXPECT_EQ (Solve (replaced (solvedCube, 10, 19)), ""); // two edges exchanged
    EXPECT_EQ (Solve (solvedCube.substr (1)), "");
    EXPECT_EQ (Solve (std::string (54, 'x')), "");
    EXPECT_EQ (Verify (FaceletsToCubies (FaceletsFromText (twisted))), -5);
}

TEST (CubeSolver, NormalizesWhatPeopleType)
{
    const std::string cube = Turn (solvedCube, "R U F2 L' D B");
    std::string spaced;
    // Writes U as 'w', L as 'O' and the other letters in lower case, with a line break and a space
    // before each nine, so colour names, case and spacing are tried together.
    for (size_t i = 0; i < cube.size(); ++i)
        spaced += (i % 9 == 0 ? "\n " : "") + std::string (1, cube[i] == 'U'   ? 'w'
                                                              : cube[i] == 'L' ? 'O'
                                                                               : static_cast<char> (std::tolower (cube[i])));
    EXPECT_EQ (NormalizeFacelets (spaced), cube);

    auto face = [&] (size_t index) { return cube.substr (9 * index, 9); };
    // The faces come in the order U, L, F, R, B, D and must be put back into U, R, F, D, L, B.
    EXPECT_EQ (NormalizeFacelets (face (0) + face (4) + face (2) + face (1) + face (5) + face (3)), cube);
    EXPECT_EQ (NormalizeFacelets (cube.substr (1)), "");
}

TEST (CubeSolver, CoordinatesReadWhatTheySet)
{
    const CoordCube solvedCoordinates = CoordCubeFromCubies ({});
    EXPECT_EQ (solvedCoordinates.UBtoDF, 114);
    EXPECT_EQ (solvedCoordinates.URtoDF, 0);
    for (const Coordinate* coordinate : {&twist, &flip, &FRtoBR, &URFtoDLF, &URtoDF, &URtoUL, &UBtoDF, &URFtoDRB, &URtoBR})
    {
        // Steps through large coordinates in about a thousand samples and small ones completely: a
        // count of 20160 gives a step of 21, one below 1000 a step of 1.
        for (int value = 0; value < coordinate->count; value += 1 + coordinate->count / 1000)
        {
            // A new cube for each value, so that nothing set for the last one can hide what set
            // leaves out.
            CubieCube cube;
            coordinate->set (cube, value);
            ASSERT_EQ (coordinate->get (cube), value);
        }
    }
    // 114 is UBtoDF of the solved cube, as checked above, so this pair fits together and gives the
    // solved URtoDF, 0. The pair 0 and 0 contradicts itself.
    EXPECT_EQ (BuildTables().Merge (0, 114), 0);
    EXPECT_EQ (BuildTables().Merge (0, 0), -1);
}

TEST (CubeSolver, CoordinatesTurnAsTheCubeDoes)
{
    std::mt19937 random (1);
    CubieCube cube;
    CoordCube byTable = CoordCubeFromCubies (cube);
    for (int i = 0; i < 200; ++i)
    {
        const int move = int (random() % moveCount);
        // A move is three times the face plus the quarter turns less one: move 5 is face 1 turned
        // three times.
        for (int turn = 0; turn <= move % 3; ++turn)
            Multiply (cube, GetTurn (move / 3));
        BuildTables().Turn (byTable, move);
        auto expected = CoordCubeFromCubies (cube);
        // From 20160 on, one of the edges lies between U and D. The table then holds -1, while the
        // cubies still give a number.
        if (expected.URtoDF >= 20160)
            expected.URtoDF = -1;
        // Compares the structs byte for byte, so a new member of CoordCube is covered without a
        // change here.
        ASSERT_EQ (std::memcmp (&byTable, &expected, sizeof (expected)), 0) << i;
    }
}
