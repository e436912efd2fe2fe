#include "interpreter/run/tests/RunProgram.h"

#include <gtest/gtest.h>

#include <random>

struct Spot
{
    double x, y;
};

static double Distance (Spot a, Spot b)
{
    return std::hypot (a.x - b.x, a.y - b.y);
}

static double DistanceToSegment (Spot p, Spot a, Spot b)
{
    const double dx = b.x - a.x, dy = b.y - a.y, length = dx * dx + dy * dy;
    const double t = length > 0.0 ? std::clamp (((p.x - a.x) * dx + (p.y - a.y) * dy) / length, 0.0, 1.0) : 0.0;
    return Distance (p, {a.x + t * dx, a.y + t * dy});
}

/** Every move begins where the one before has ended, and arcs lie on their own circle. */
static void ExpectContinuous (const ProgramRunner& runner, const std::string& program)
{
    const double* last = nullptr;
    for (const MotionCmd::Data& record : runner.machine.records)
    {
        if (! record.IsMove())
            continue;
        const MotionCmd::MoveData& move = record.move;
        for (int axis = 0; axis < 3; ++axis)
        {
            ASSERT_TRUE (std::isfinite (move.endPosition[axis])) << program;
            if (last != nullptr)
                ASSERT_NEAR (move.startPosition[axis], last[axis], 1e-9) << program;
        }
        if (record.IsArc())
            for (const auto& [angle, point] : {std::pair (move.arcStartAngle, move.startPosition),
                                               std::pair (move.arcStartAngle + move.arcSweep, move.endPosition)})
            {
                ASSERT_NEAR (move.arcCenter[0] + move.arcRadius * std::cos (angle), point[0], 1e-5) << program;
                ASSERT_NEAR (move.arcCenter[1] + move.arcRadius * std::sin (angle), point[1], 1e-5) << program;
            }
        last = move.endPosition;
    }
}

/** Points along the path of the tool's centre after its first move. */
static std::vector<Spot> ToolPath (const ProgramRunner& runner, int leadMoves = 1)
{
    std::vector<Spot> path;
    for (const MotionCmd::Data& record : runner.machine.records)
    {
        if (! record.IsMove() || leadMoves-- > 0)
            continue;
        const MotionCmd::MoveData& move = record.move;
        for (int i = 0; i <= 50; ++i)
        {
            const double part = i / 50.0, angle = move.arcStartAngle + part * move.arcSweep;
            if (record.IsArc())
                path.push_back ({move.arcCenter[0] + move.arcRadius * std::cos (angle),
                                 move.arcCenter[1] + move.arcRadius * std::sin (angle)});
            else
                path.push_back ({move.startPosition[0] + part * (move.endPosition[0] - move.startPosition[0]),
                                 move.startPosition[1] + part * (move.endPosition[1] - move.startPosition[1])});
        }
    }
    return path;
}

static std::string Ends (const ProgramRunner& runner)
{
    std::string text;
    for (const MotionCmd::Data& record : runner.machine.records)
        if (record.IsMove())
        {
            text += record.IsArc() ? "arc " : "";
            for (int axis = 0; axis < 3; ++axis)
                if (std::abs (record.move.startPosition[axis] - record.move.endPosition[axis]) > 1e-9)
                    text += "XYZ"[axis] + std::to_string ((int) std::lround (record.move.endPosition[axis] * 100.0)) + " ";
            text.back() = ',';
        }
    return text;
}

TEST (CutterComp, RunsBesideThePath)
{
    // Ends in hundredths of a millimetre; the tool's radius is 1 mm.
    const struct
    {
        const char* program;
        const char* ends;
    } cases[] = {
        // Clockwise round a square: arcs round its corners.
        {"G41.1 D2\nG1 X10 Y10\nY20\nX20\nY10\nX10\nG40",
         "X900 Y1000,Y2000,arc X1000 Y2100,X2000,arc X2100 Y2000,Y1000,arc X2000 Y900,X1000,"},
        // Inside: the offset lines meet.
        {"G42.1 D2\nG1 X10 Y10\nY20\nX20\nY10\nG40", "X1100 Y1000,Y1900,X1900,Y1000,"},
        // Straight on.
        {"G41.1 D2\nG1 X10\nX20\nX30\nG40\nY5", "X1000 Y100,X2000,X3000,Y500,"},
        // Too few moves.
        {"G41.1 D2\nG1 X10\nG40", "X1000,"},
        {"G41.1 D2\nG1 X10\nX20\nG40", "X1000 Y100,X2000,"},
        // Down beside the contour, up at its end.
        {"G0 Z5\nG41.1 D2\nG0 X10 Y10\nG1 Z-1\nY20\nX20\nG0 Z5\nG40", "Z500,X900 Y1000,Z-100,Y2000,arc X1000 Y2100,X2000,Z500,"},
        // There and back: round the tip.
        {"G41.1 D2\nG1 X10\nX20\nX10\nG40", "X1000 Y100,X2000,arc Y-100,X1000,"},
        // A hole, with straight and with round lead-in.
        {"G41.1 D2\nG1 X10\nG3 I-10\nG40 G1 X0", "X900,arc,X0,"},
        {"G41.1 D2\nG1 X5 Y-5\nG3 X10 Y0 I0 J5\nG3 I-10\nG3 X5 Y5 I-5\nG40 G1 X0 Y0",
         "X500 Y-400,arc X900 Y0,arc,arc X500 Y400,X0 Y0,"},
        // Another side in the middle.
        {"G41.1 D2\nG1 X10\nX20\nX30\nG42.1 D2\nX40 Y0\nX50\nG40", "X1000 Y100,X2000,X3000,X4000 Y-100,X5000,"},
        // Another diameter in the middle.
        {"G41.1 D6\nG1 X10\nX20\nG41.1 D6.2\nX30\nY10\nG40", "X1000 Y300,X2000,Y310,X2690,Y1000,"},
        // Straight down before the contour.
        {"G0 Z5\nG41.1 D2\nG1 Z-1\nX10 Y10\nY20\nG40", "Z500,Z-100,X900 Y1000,Y2000,"},
        // Mirrored: the tool stays on its side of the part.
        {"G51 I-1\nG41.1 D2\nG1 X10 Y10\nY20\nX20\nG40", "X-900 Y1000,Y2000,arc X-1000 Y2100,X-2000,"},
        // Above the part to the next contour, whose way back crosses that line.
        {"G0 Z5\nG42.1 D2\nG0 X10 Y0\nG1 Z-1\nY9\nG0 Z5\nG0 X20 Y0\nG1 Z-1\nY9\nX30\nY0\nX20\nG0 Z5\nG0 X15 Y-9\nG40",
         "Z500,X1100,Z-100,Y900,Z500,X2100 Y100,Z-100,Y800,X2900,Y100,X2100,Z500,X1500 Y-900,"},
        {"G0 Z5\nG41.1 D2\nG0 X50 Y0\nG1 Z-1\nY20\nX40\nY-20\nX20\nY20\nG40",
         "Z500,X4900,Z-100,Y1900,X4100,Y-2000,arc X4000 Y-2100,X2000,arc X1900 Y-2000,Y2000,"},
        // Ends and begins beside an inside corner: only as far as the tool fits.
        {"G0 Y20\nG41.1 D10\nG1 X0 Y0\nX40\nY3\nG40", "Y2000,Y500,X3500,"},
        {"G0 X20 Y20\nG41.1 D10\nG1 X3 Y0\nX40\nY30\nX0\nY0\nX3\nG40", "X2000 Y2000,X500 Y500,X3500,Y2500,X500,Y500,"},
        // The way there lies above the part: all of the contour is cut.
        {"G0 Y5 Z5\nG41.1 D6\nG0 X40 Y-10\nG1 Y0\nZ-1\nX20\nY40\nX60\nY0\nX40\nG0 Z5\nG40",
         "Y500 Z500,X3700 Y-1000,X4000 Y-300,Z-100,X2000,arc X1700 Y0,Y4000,arc X2000 Y4300,X6000,arc X6300 Y4000,Y0,"
         "arc X6000 Y-300,X4000,Z500,"},
        // A place of the machine is where it is.
        {"G41.1 D2\nG1 X10\nX20\nG53 G0 X20 Y0\nG53 G0 X30\nG1 X40\nX50\nG40", "X1000 Y100,X2000,Y0,X3000,X4000 Y100,X5000,"},
        // A slot narrower than the tool stays closed.
        {"G42.1 D4\nG1 X10 Y0\nX20\nY-5\nX21\nY0\nX30\nG40",
         "X1000 Y-200,X1800,Y-500,arc X2000 Y-700,X2100,arc X2300 Y-500,Y-200,X3000,"},
    };
    for (const auto& c : cases)
    {
        ProgramRunner runner;
        ASSERT_EQ (runner.Run (std::string ("F100 ") + c.program), -1) << c.program << runner.errors.GetText (true);
        EXPECT_EQ (Ends (runner), c.ends) << c.program;
        ExpectContinuous (runner, c.program);
    }
}

TEST (CutterComp, EndsWithTheLinesThatRun)
{
    ProgramRunner runner;
    ASSERT_EQ (runner.Start ("F100 G41.1 D2\nG1 X10\nX20\nX30\nX40\nG40", 0, 3), 0);
    runner.RunToEnd();
    EXPECT_EQ (Ends (runner), "X1000 Y100,X2000,X3000,");

    EXPECT_EQ (runner.Start ("F100 G41.1 D2\nG1 X10\nX20\nX30\nX40\nG40", 3), 0);
    EXPECT_EQ (runner.RunToEnd(), 1);
    EXPECT_EQ (runner.Error(), "Tool compensation can not be used with start from line. Choose line 1, where it begins");
}

TEST (CutterComp, EndsWithItsRun)
{
    for (const char* program :
         {"F100 G41.1 D2\nG1 X10\nX20", "F100 G41.1 D2\nG1 X10\nX20\nM2", "F100 G41.1 D2\nG1 X10\nX20\nG99999"})
    {
        ProgramRunner runner;
        runner.Run (program);
        EXPECT_EQ (runner.state.toolCompMode, 0);
        EXPECT_EQ (runner.Run ("G18 G28"), -1) << program << runner.Error();
    }
}

/** Moves wait for the next corner: nothing may ask the machine for a value before they are done, or send it elsewhere. */
TEST (CutterComp, RefusesWhatNeedsTheMachine)
{
    for (const auto& [line, code] : {std::pair ("T2 M6", "M6"),
                                     {"G28", "G28"},
                                     {"G38.2 X30", "G38.2"},
                                     {"G10 L2 P1 X1", "G10"},
                                     {"G9 X0", "G9"},
                                     {"G33.1 Z-5 K1", "G33.1"},
                                     {"M65 Q1 E1 R10 D1", "M65"},
                                     {"(dlgname,A)(dlg,b)(dlgshow)", "DLGSHOW"}})
    {
        ProgramRunner runner;
        runner.services.mCodeScripts[6] = "G53 G0 X100";
        EXPECT_EQ (runner.Run (std::string ("F100 G41.1 D2\nG1 X10\nX20\n") + line + "\nG1 X30\nG40"), 1) << line;
        EXPECT_EQ (runner.Error(), std::string ("Tool compensation can not be used with ") + code);
    }
}

TEST (CutterComp, NamesWhatTheToolIsTooLargeFor)
{
    const struct
    {
        const char* program;
        int count, line;
    } cases[] = {
        {"G42.1 D4\nG1 X10 Y10\nY20\nX20\nY10\nG40", 0, -1},              // sharp corners
        {"G42.1 D4\nG1 X10 Y10\nY20\nG2 X12 Y22 R2\nG1 X20\nG40", 0, -1}, // a fillet of the tool's radius
        {"G42.1 D4\nG1 X10 Y10\nY20\nG2 X11 Y21 R1\nG1 X20\nG40", 0, -1}, // in a smaller one only material stays
        {"G51 I-1\nG42.1 D4\nG1 X10 Y10\nY20\nG2 X11 Y21 R1\nG1 X20\nG40", 0, -1},
        {"G42.1 D4\nG1 X10 Y10\nY20\nG2 X11 Y21 R1\nG2 X12 Y20 R1\nG1 Y10\nG40", 2, 3}, // the end of a slot
        {"G42.1 D4\nG1 X10 Y0\nX20\nY-5\nX21\nY0\nX30\nG40", 0, -1},                    // round a rib
        {"G41.1 D4\nG1 X10 Y0\nX20\nY-5\nX21\nY0\nX30\nG40", 1, 4},                     // a slot narrower than the tool
        {"G41.1 D4\nG1 X10 Y0\nX20\nY-10\nX23.9\nY0\nX30\nG40", 1, 4},                  // hardly narrower
        {"G41.1 D4\nG1 X10 Y0\nG3 I-1\nG40", 1, 2},                                     // a hole
        {"G41.1 D4\nG3 X10 Y0 R5\nG1 X20\nX30\nG40", 1, 1},                             // the way in is no arc any more
        {"G41.1 D4\nG1 X10 Y0\nX50\nY20\nX30\nY3\nX27\nY20\nX10\nG40", 3, 3},           // the half of a pocket beyond a neck
        // A slot as wide as the tool, turned by 30 degrees
        {"G41.1 D4\nG1 X8.660 Y5\nX17.321 Y10\nX22.321 Y1.340\nX25.785 Y3.340\nX20.785 Y12\nX25.981 Y15\nG40", 0, -1},
        // Round ways in and out, however they are turned, and a pocket that grows from its middle.
        {"G41.1 D2\nG1 X5 Y-5\nG3 X10 Y0 I0 J5\nG3 I-10\nG3 X5 Y5 I-5\nG40", 0, -1},
        {"G68 X50 Y50 R5\nG0 X50 Y50\nG41.1 D10\nG1 X57 Y42\nG3 X65 Y50 J8\nG3 X65 Y50 I-15\nG3 X57 Y58 I-8\nG40", 0, -1},
        {"G41.1 D4\nG1 X0 Y-5\nX5\nY5\nX-5\nY-8\nX8\nY8\nX-8\nY-11\nX11\nY11\nX-11\nY-11\nG40", 0, -1},
        // Ways in and out along the first and the last side, and two laps round a part.
        {"G0 X-8 Y9\nG41.1 D6\nG1 X-5 Y0\nX40\nX20 Y-35\nX-2.5 Y4.375\nG40", 0, -1},
        {"G0 X-30 Y30\nG41.1 D6\nG1 X-22 Y22\nX22\nY-22\nX-22\nY22\nX-20 Y20\nX20\nY-20\nX-20\nY20\nG40", 0, -1},
        // With a constant surface speed each move is several; the way in stays one.
        {"M3 G96 D3000 S100\nG0 X3.677 Y-1.302\nG41.1 D5.16\nG1 X0 Y0\nX-0.284 Y-14.157\nG40", 0, -1},
    };
    for (const auto& c : cases)
    {
        ProgramRunner runner;
        ASSERT_EQ (runner.Preview (std::string ("F100 ") + c.program), -1) << c.program;
        EXPECT_EQ (runner.interpreter.GetParser().toolCompErrors, c.count) << c.program;
        EXPECT_EQ (runner.interpreter.GetParser().toolCompErrorLine, c.line) << c.program;

        ProgramRunner run;
        ASSERT_EQ (run.Run (std::string ("F100 ") + c.program), -1) << c.program;
        const std::vector<int> missed = run.interpreter.GetParser().cmdQueue.GetCompensation().TakeMissedLines();
        EXPECT_EQ (missed.empty(), c.count == 0) << c.program;
        ExpectContinuous (run, c.program);
    }
}

TEST (CutterComp, ALoopBetweenTwoMovesDoesNotFillTheMemory)
{
    ProgramRunner runner;
    EXPECT_EQ (runner.Run ("F100 G41.1 D2\nG1 X10\nX20\no1 while [1]\nM62 P1 Q1\no1 endwhile"), 1);
    EXPECT_EQ (runner.Error(), "Tool compensation can not be used with that many commands between two moves");
}

TEST (CutterComp, ASubroutineGivesThePlaneBack)
{
    ProgramRunner runner;
    ASSERT_EQ (runner.Run ("F100 G18 G90\no100 call\nX1\nM2\no100 sub\nM73\nG17 G91 G41.1 D2\nG1 X10\nX10\no100 endsub"), -1)
        << runner.errors.GetText (true);
    EXPECT_EQ (runner.state.plane, 2);
    EXPECT_EQ (runner.state.toolCompMode, 0);
    EXPECT_EQ (runner.state.distanceMode, 0);
    EXPECT_EQ (runner.state.machinePosition.X, 1.0);
}

TEST (CutterComp, KeepsItsDistance)
{
    const std::vector<std::vector<Spot>> shapes = {
        {{0, 0}, {0, 20}, {20, 20}, {20, 0}},                                         // square
        {{0, 0}, {0, 30}, {10, 30}, {10, 10}, {30, 10}, {30, 0}},                     // L
        {{0, 0}, {5, 20}, {0, 40}, {20, 35}, {40, 40}, {35, 20}, {40, 0}, {20, 5}},   // star
        {{0, 0}, {0, 20}, {10, 20}, {10, 19}, {20, 19}, {20, 20}, {30, 20}, {30, 0}}, // steps smaller than the tool
        {{0, 0}, {0, 20}, {6, 20}, {6.2, 19.6}, {6.5, 19.4}, {7, 19.3}, {14, 19.3}, {14, 22}, {20, 22}, {20, 0}},
        {{0, 0}, {0, 20}, {10, 20}, {10, 11}, {10.1, 10.6}, {10.3, 10.3}, {10.6, 10.1}, {11, 10}, {30, 10}, {30, 0}}, // fillet
    };
    const double radius = 1.5;
    for (size_t shape = 0; shape < shapes.size(); ++shape)
        for (const bool left : {true, false}) // clockwise: outside, inside
        {
            const auto& corners = shapes[shape];
            const size_t count = corners.size();
            // From the middle of the first side once round and a little further.
            const Spot start{0.5 * (corners[0].x + corners[1].x), 0.5 * (corners[0].y + corners[1].y)};
            std::string program = left ? "F100 G41.1 D3\n" : "F100 G42.1 D3\n";
            const auto go = [&] (Spot to) { program += "G1 X" + std::to_string (to.x) + " Y" + std::to_string (to.y) + "\n"; };
            go (start);
            for (size_t i = 1; i <= count; ++i)
                go (corners[i % count]);
            go (start);
            program += "G40";

            ProgramRunner runner;
            ASSERT_EQ (runner.Run (program), -1) << runner.errors.GetText (true);
            ExpectContinuous (runner, program);
            double nearest = 1e9, farthest = 0.0;
            for (const Spot p : ToolPath (runner))
            {
                double distance = 1e9;
                for (size_t i = 0; i < count; ++i)
                    distance = std::min (distance, DistanceToSegment (p, corners[i], corners[(i + 1) % count]));
                nearest = std::min (nearest, distance);
                farthest = std::max (farthest, distance);
            }
            EXPECT_GE (nearest, radius - 0.011) << shape << left << "\n" << Ends (runner);
            EXPECT_LE (farthest, radius + 1.0) << shape << left << "\n" << Ends (runner);
        }
}

/** Whatever the contour: no jumps, no lost records, and the other axes arrive. */
TEST (CutterComp, HasNoJumps)
{
    std::mt19937 random (1);
    const auto number = [&] (double from, double to)
    { return std::to_string (std::uniform_real_distribution<> (from, to) (random)); };
    for (int run = 0; run < 3000; ++run)
    {
        std::string program = run % 2 == 0 ? "F100 G91 G41.1 D3\n" : "F100 G91 G42.1 D3\n";
        int outputs = 0;
        const int lines = 2 + (int) (random() % 12);
        for (int i = 0; i < lines; ++i)
            switch (random() % 6)
            {
                case 0: program += "G1 Z" + number (-1, 1) + "\n"; break;
                case 1:
                    program += "M62 P1 Q" + std::to_string (i % 2) + "\n";
                    ++outputs;
                    break;
                case 2: program += (random() % 2 == 0 ? "G2 I" : "G3 I") + number (-8, 8) + " J" + number (-8, 8) + "\n"; break;
                case 3:
                {
                    // A part of a circle.
                    const double x = std::uniform_real_distribution<> (-6, 6) (random),
                                 r = std::abs (x) * 0.5 + (double) (random() % 5);
                    program += (random() % 2 == 0 ? "G2 X" : "G3 X") + std::to_string (x) + " Z" + number (-1, 1) + " R" +
                               (random() % 2 == 0 ? "-" : "") + std::to_string (r + 0.01) + "\n";
                    break;
                }
                default: program += "G1 X" + number (-6, 6) + " Y" + number (-6, 6) + " Z" + number (-1, 1) + "\n";
            }
        program += "G40";

        ProgramRunner runner;
        ASSERT_EQ (runner.Run (program), -1) << program << runner.errors.GetText (true);
        ASSERT_NO_FATAL_FAILURE (ExpectContinuous (runner, program));
        EXPECT_EQ (runner.machine.OfType (MotionCmd::Output).size(), (size_t) outputs) << program;
        for (auto record = runner.machine.records.rbegin(); record != runner.machine.records.rend(); ++record)
            if (record->IsMove())
            {
                for (int axis = 0; axis < 3; ++axis)
                    ASSERT_NEAR (record->move.endPosition[axis], runner.state.machinePosition.values[axis], 1e-9) << program;
                break;
            }
    }
}
