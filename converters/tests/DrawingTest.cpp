/*
 * Checks the G-code that DrawingConverter and Shapes write for drawings made up in the tests. Draw
 * collects shapes, and Convert lets a small converter put them into layers instead of reading a
 * file, runs it and returns the program's lines. Most expectations are on those lines; some tests
 * run the program in the interpreter and look at where it goes. Options and shapes stay from one
 * conversion to the next within a test, so tests with several cases replace or clear what must not
 * carry over.
 */
#include "converters/DrawingConverter.h"
#include "converters/tests/ConverterApplication.h"
#include "interpreter/read/LineList.h"

#include <gmock/gmock.h>

using Kestrovan::Vertex;
using testing::ElementsAre;
using testing::HasSubstr;

namespace
{
using Points = std::vector<Vertex>;

// Closed, since the last point repeats the first.
const Points square = {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {0, 0, 0}};

/** Options without feed-ins from the settings, and a drawing that a test makes up. */
class DrawingTest : public testing::Test
{
protected:
    DrawingTest()
    {
        // These numbers come back in the expected lines: F1000.0 for cutting, F100.0 for plunging,
        // Z20.0 for travelling and Z-3.0 for the depth.
        options.FeedSpeed = 1000;
        options.PlungeSpeed = 100;
        options.SafeHeight = 20;
        options.CutHeight = -3;
        options.Mode = 0;
    }

    // Tool 0 stands for a layer without a number.
    void Draw (const juce::String& layer, const Points& points, int tool = 0) { drawn.push_back ({layer, points, tool}); }

    std::vector<std::string> Convert (Kestrovan::ThreadHandler* handler = nullptr)
    {
        // Stands in for the converter of a file format: only Read is replaced, all that follows is
        // the real conversion.
        struct Sketch : DrawingConverter
        {
            Sketch (DrawingTest& owner)
                : DrawingConverter (owner.options, owner.application.host, owner.isDxf ? Drawing::Spatial : Drawing::Flat),
                  test (owner)
            {
            }
            bool Read() override
            {
                for (const auto& [name, points, tool] : test.drawn)
                {
                    auto poly = std::make_unique<Kestrovan::Poly>();
                    for (const auto& point : points)
                        poly->AddVertexCopy (&point);
                    auto& layer = shapes.GetLayer (name);
                    layer.SetTool (tool, 0);
                    layer.AddPoly (std::move (poly));
                }
                return true;
            }
            DrawingTest& test;
        };
        result = Sketch (*this).Run (handler);
        return application.Lines();
    }

    /** Without comments. */
    std::string Program()
    {
        // Each line ends with a bar, so a match such as "|M5|%|" also proves that the lines follow
        // each other directly. The very first line has no bar before it.
        std::string text;
        for (const auto& line : Convert())
            if (line[0] != ';')
                text += line + "|";
        return text;
    }

    struct Shape
    {
        // Draw and the tests fill these by position, and Read takes them apart in the same order.
        juce::String layer;
        Points points;
        int tool;
    };
    ImportCADData options;
    // Chooses between a spatial and a flat drawing.
    bool isDxf = true;
    std::vector<Shape> drawn;
    ConverterApplication application;
    // Set by Convert; -1 until then.
    int result = -1;
};
}

TEST_F (DrawingTest, ASquareIsCutOnce)
{
    Draw ("L", square);
    options.UseToolChangeOffset = true; // counts with Tool Change only, which counts only when a layer has a number
    for (const bool toolChange : {false, true})
    {
        options.UseToolChange = toolChange;
        application.program.lines.Clear();
        // Both rounds expect the same text, so Tool Change must write no T line for a layer
        // without a number. Axes and feeds that don't change are left out: "G01 Y10.0" has neither
        // X nor F.
        EXPECT_THAT (Convert(),
                     ElementsAre ("%", "G17", "G21", "G90", "G00 Z20.0", "M3 S24000.0", ";  Layer: L",
                                  ";  Feed Speed: 1000.0000 mm/min", ";  Plunge Speed: 100.0000 mm/min",
                                  ";  Safe Height: 20.0000 mm", ";  Start Height: 0.0000 mm", ";  Cut Height: -3.0000 mm",
                                  "G00 X0.0 Y0.0", "G00 Z0.0", "G01 Z-3.0 F100.0", "G01 X10.0 F1000.0", "G01 Y10.0", "G01 X0.0",
                                  "G01 Y0.0", "G01 Z0.0", "G00 Z20.0", "M5", "%"));
    }
}

// Else the second pass would cut the outline with the engraver.
TEST_F (DrawingTest, ALayerWithoutNumberGetsItsToolBackInEachPass)
{
    Draw ("Outline", square);
    Draw ("Engraving", square, 1);
    options.UseToolChange = true;
    // With a depth of 3 this makes two passes, so each tool is called twice.
    options.StepDown = 2;
    std::string tools;
    for (const auto& line : Convert())
        if (line[0] == 'T')
            tools += line + "|";
    EXPECT_EQ (tools, "T0 M06|T1 M06|T0 M06|T1 M06|");
}

TEST_F (DrawingTest, AnOutlineOfSingleLinesIsCutOnOneSideWhateverTheirDirection)
{
    options.SortShapes = false;
    options.ProcessShapes = true;
    options.ShapeOffset = 1;
    for (const double x : {40.0, 20.0}) // closed shapes keep the drawing's order
        Draw ("A", {{x, 0, 0}, {x + 10, 0, 0}, {x + 10, 10, 0}, {x, 10, 0}, {x, 0, 0}});
    // The second line runs from corner 2 back to corner 1. The four make a closed outline only if
    // joining turns it round.
    for (const auto& [from, to] : {std::pair (0, 1), {2, 1}, {2, 3}, {3, 4}})
        Draw ("B", {square[size_t (from)], square[size_t (to)]});
    std::string starts;
    for (const auto& line : Convert())
        if (line.rfind ("G00 X", 0) == 0)
            starts += line.substr (4) + "|";
    // Offset to the outside, the first square begins at 40 + 10 + 1 = 51; on the inside it would
    // be 49. The joined lines end up on the same side, at 10 + 1 = 11.
    EXPECT_EQ (starts, "X51.0 Y11.0|X31.0|X11.0 Y11.0|");
}

TEST_F (DrawingTest, AnEmptyDrawingSaysSo)
{
    EXPECT_THAT (Convert(), ElementsAre ("%", "(no elements)", "%"));
    EXPECT_EQ (result, Converter::Done);
}

TEST_F (DrawingTest, LayersGoByToolThenNameInEveryLoopOfEveryPass)
{
    Draw ("B", square, 2);
    Draw ("Layer2", square, 1);
    Draw ("Layer10", square, 1);
    options.Loops = 2;
    // The sign doesn't matter: passes go to -2 and then to -3, the last one shortened to the cut
    // height.
    options.StepDown = -2;
    std::string order;
    for (const auto& line : Convert())
        for (const char* caption : {";  Loop: ", ";  Layer: ", ";  Cut Height: "})
            if (line.rfind (caption, 0) == 0)
                order += line.substr (strlen (caption)) + " ";
    // Passes are outermost, then loops, then layers. B comes last for its higher tool number, and
    // Layer10 stands before Layer2 because names are compared by character, not by number.
    const auto pass = [] (const std::string& depth)
    {
        std::string text;
        for (const char* loop : {"1 ", "2 "})
            for (const char* layer : {"Layer10 ", "Layer2 ", "B "})
                text += loop + std::string (layer) + depth + " mm ";
        return text;
    };
    EXPECT_EQ (order, pass ("-2.0000") + pass ("-3.0000"));
}

// The tips of both tools are at heights that nobody has chosen until Z has moved.
TEST_F (DrawingTest, AToolWithItsOwnLengthRisesBeforeItTravels)
{
    Draw ("A", {{5, 5, 0}, {6, 5, 0}}, 1);
    Draw ("B", {{50, 5, 0}, {60, 5, 0}}, 2);
    options.UseToolChange = options.UseToolChangeOffset = true;
    const auto program = Program();
    EXPECT_THAT (program, HasSubstr ("|T1 M06|G43 H1|M3 S24000.0|G00 Z20.0|G00 X5.0 Y5.0|"));
    // The old length is taken back before the change, and the new one holds before Z moves; only
    // then does the tool travel to X50.
    EXPECT_THAT (program, HasSubstr ("|M5|G49|T2 M06|G43 H2|M3|G00 Z20.0|G00 X50.0 Y5.0|"));
    EXPECT_THAT (program, HasSubstr ("|M5|%|")); // else the next start would go to Safe Height without the length

    options.UseToolChangePause = true; // at which the operator may already change the tool
    // The pause comes after the spindle has stopped and before the length is taken back.
    EXPECT_THAT (Program(), HasSubstr ("|M5|M0|G49|T2 M06|G43 H2|M3|G00 Z20.0|G00 X50.0 Y5.0|"));
}

// The operator may have changed the tool and set Z anew. After M6 the tool may stand at a place of its own.
TEST_F (DrawingTest, AHaltStopsTheSpindleAndTheToolRisesAfterIt)
{
    Draw ("A", {{5, 5, 0}, {6, 5, 0}}, 1);
    Draw ("B", {{50, 5, 0}, {60, 5, 0}}, 2);
    // Each case holds pause, tool change, then the lines expected before the first and the second
    // layer. S is written only with the first M3. When both are on, Z rises between the halt and
    // the tool change.
    const std::tuple<bool, bool, const char*, const char*> cases[] = {
        {false, false, "|G00 Z20.0|M3 S24000.0|G00 X5.0 Y5.0|", "|G00 Z20.0|G00 X50.0 Y5.0|"},
        {true, false, "|G00 Z20.0|M0|M3 S24000.0|G00 Z20.0|G00 X5.0 Y5.0|", "|G00 Z20.0|M5|M0|M3|G00 Z20.0|G00 X50.0 Y5.0|"},
        {false, true, "|G00 Z20.0|T1 M06|M3 S24000.0|G00 X5.0 Y5.0|", "|G00 Z20.0|M5|T2 M06|M3|G00 X50.0 Y5.0|"},
        {true, true, "|G00 Z20.0|M0|G00 Z20.0|T1 M06|M3 S24000.0|G00 X5.0 Y5.0|",
         "|G00 Z20.0|M5|M0|G00 Z20.0|T2 M06|M3|G00 X50.0 Y5.0|"},
    };
    for (const auto& [pause, toolChange, first, second] : cases)
    {
        options.UseToolChangePause = pause;
        options.UseToolChange = toolChange;
        // Otherwise lines from the case before could satisfy the match.
        application.program.lines.Clear();
        EXPECT_THAT (Program(), AllOf (HasSubstr (first), HasSubstr (second)));
    }
}

TEST_F (DrawingTest, ThePlaneChangesLettersOnly)
{
    Draw ("L", {{1, 2, 3}, {4, 2, 3}});
    options.Mode = 1;
    options.Plane = 2;
    options.ProcessShapes = options.TabEnabled = options.TangKnifeEnabled = true; // count in 2D only
    options.ShapeOffset = options.TabDistance = 1;
    // The drawing's X, Y and Z become Y, Z and X, so the point (1, 2, 3) is reached by Y1.0 Z2.0
    // and then X3.0. Safe Height and the plunge feed go with the tool's axis, here X.
    EXPECT_THAT (Program(), HasSubstr ("|G19|G21|G90|G00 X20.0|M3 S24000.0|G00 Y1.0 Z2.0|G01 X3.0 F100.0|G01 Y4.0 F1000.0|"
                                       "G00 X20.0|"));
}

TEST_F (DrawingTest, BothEndsOfAHotWireCutTheSame)
{
    isDxf = false; // a DXF is smoothed in 2D only
    options.Mode = 1;
    options.UseUVW = options.Smooth = true;
    options.SafeHeightEnabled = false;
    options.Origin = 3;
    Draw ("L", square);
    // The text after the letter up to the next blank, or nothing if the letter is missing; a line
    // with X but without U therefore fails.
    const auto number = [] (const std::string& line, char letter)
    {
        const size_t place = line.find (letter);
        return place == std::string::npos ? "" : line.substr (place + 1, line.find (' ', place) - place - 1);
    };
    int moves = 0;
    for (const auto& line : Convert())
    {
        moves += line.find ('U') != std::string::npos;
        EXPECT_EQ (number (line, 'X'), number (line, 'U')) << line;
        EXPECT_EQ (number (line, 'Y'), number (line, 'V')) << line;
    }
    // Without this the comparisons above would also pass on a program that has no U at all, as
    // nothing equals nothing.
    EXPECT_GT (moves, 1);
}

TEST_F (DrawingTest, AMillimetreIsOneOnTheMachineWhateverTheUnits)
{
    for (const int drawingUnits : {0, 1})
        for (const int machineUnits : {0, 1})
            for (const double scale : {1.0, 2.0})
            {
                // The side is chosen so that the scaled drawing measures 100 mm each time: in
                // inches at a scale of 2 it is 100 / 25.4 / 2, about 1.97.
                const double side = 100 / (drawingUnits == 1 ? 25.4 : 1) / scale;
                // Replaces the square of the round before; Draw would add to it.
                drawn = {{"L", {{0, 0, 0}, {side, 0, 0}, {side, side, 0}, {0, side, 0}, {0, 0, 0}}, 0}};
                options.Units = drawingUnits;
                options.Scale = scale;
                options.ProcessShapes = true;
                options.ShapeOffset = 3;
                application.services.settings.units = machineUnits;

                // The interpreter gets the same units as the converter, so the path shows what the
                // machine would do, not merely how the numbers are written.
                ProgramRunner runner;
                runner.services.settings = application.services.settings;
                application.program.lines.Clear();
                Convert();
                ASSERT_EQ (runner.Preview (application.Text()), -1) << runner.Error();
                double low = 0, high = 0;
                for (const auto& point : runner.path.points)
                {
                    low = std::min (low, point.end.X);
                    high = std::max (high, point.end.X);
                }
                // An offset of 3 to the outside makes 0 to 100 into -3 to 103. It is the same in
                // all cases, so neither the scale nor the drawing's units act on the offset.
                EXPECT_NEAR (low, -3, 1e-4) << drawingUnits << machineUnits << scale;
                EXPECT_NEAR (high, 103, 1e-4) << drawingUnits << machineUnits << scale;
            }
}

TEST_F (DrawingTest, ALayersNameStaysAComment)
{
    Draw ("Cut\r\nM3 S9000\t" + juce::String::repeatedString ("x", 600), square);
    const auto lines = Convert();
    EXPECT_EQ (lines[6].size(), 511u);
    // Carriage return, line feed and tab each become a blank. With a real line break, M3 S9000
    // would be a command.
    EXPECT_EQ (lines[6].rfind (";  Layer: Cut  M3 S9000 xxx", 0), 0u);
}

TEST_F (DrawingTest, WhatNoMachineReachesIsLeftOut)
{
    constexpr double none = std::numeric_limits<double>::quiet_NaN(), endless = std::numeric_limits<double>::infinity();
    // One shape for each reason: no number, endless in Y, endless in Z and too far away. A single
    // one that got through would replace the "(no elements)" line.
    for (const Points& points : {Points{{none, 0, 0}}, Points{{0, endless, 0}}, Points{{0, 0, -endless}}, Points{{1.1e7, 0, 0}}})
        Draw ("L", points);
    EXPECT_THAT (Convert(), ElementsAre ("%", "(no elements)", "%"));
    // A height that is no number doesn't matter in 2D, where the depth comes from the options.
    Draw ("L", {{1, 2, none}});
    EXPECT_THAT (Program(), HasSubstr ("|G00 X1.0 Y2.0|"));
}

TEST_F (DrawingTest, AFeedOfZeroIsSaidNotInherited)
{
    Draw ("L", square);
    options.PlungeSpeed = 0;
    // If a feed of 0 were left out like an unchanged word, the move would use whatever feed was
    // set before.
    EXPECT_THAT (Program(), HasSubstr ("|G01 Z-3.0 F0.0|"));
}

TEST_F (DrawingTest, TheKnifeFollowsTheCut)
{
    options.TangKnifeEnabled = true;
    // The centre is 5 above the start, which is also the end. This gives J5.0 and a whole turn of
    // C from 0 to 360.
    const VECTOR centre (0, 5, 0);
    // A full circle from its lowest point on, then a corner to the left.
    Draw ("L", {{0, 0, 0}, {VECTOR (0, 0, 0), centre, 1}, {10, 0, 0}, {10, 10, 0}});
    // The line to X10 leaves the circle in the knife's direction, so it follows without lifting
    // and without a new C.
    const auto program = Program();
    EXPECT_THAT (program, HasSubstr ("|G10 L9 C[#<_machine_c> MOD 360]|G00 C0.0|G00 Z0.0|G01 Z-3.0 F100.0|"
                                     "G03 X0.0 Y0.0 J5.0 C360.0 F1000.0|G01 X10.0|"));
    // The corner turns by 90 degrees, so the knife is lifted, turned and lowered again. C goes on
    // to 450 instead of back to 90, which would unwind the whole turn.
    EXPECT_THAT (program, HasSubstr ("|G01 X10.0|G01 Z0.0|G00 Z20.0|G00 C450.0|G00 Z0.0|G01 Z-3.0 F100.0|G01 Y10.0 F1000.0|"));
}

TEST_F (DrawingTest, ArcsAreReadAsWrittenWhereProgramsBeginWithAbsoluteCentres)
{
    application.services.settings.programDistanceModeIJK = 0;
    // Half a circle around x = 11. Its centre is 1 from the start; read as an absolute place this
    // would be x = 1, which is 9 from one end and 11 from the other, so no arc would fit.
    Draw ("L", {{10, 0, 0}, {VECTOR (12, 0, 0), VECTOR (11, 0, 0), 1}});
    Convert();
    ProgramRunner runner;
    runner.services.settings = application.services.settings;
    EXPECT_EQ (runner.Preview (application.Text()), -1) << runner.Error();
}

TEST (ShapesTest, AllLayersMoveAsOne)
{
    Shapes shapes (0);
    for (const char* name : {"A", "B"})
    {
        auto arc = std::make_unique<Kestrovan::Poly>();
        arc->AddVertex (new Vertex (1, 0, 0));
        arc->AddVertex (new Vertex (VECTOR (0, 1, 0), VECTOR(), 1));
        shapes.GetLayer (name).AddPoly (std::move (arc));
    }
    // The start (1, 0) goes to (2, 0), (4, 0), (0, 4) and (0, -4), the end (0, 1) to (1, 1), (2,
    // 2), (-2, 2) and (-2, -2); the centre ends at (0, -2). Reversing then swaps the ends.
    shapes.Translate ({1, 0, 0});
    shapes.ScaleXY (2);
    shapes.RotateXY (juce::MathConstants<double>::halfPi);
    shapes.MirrorY (0);
    shapes.ReverseAll();
    for (const auto* layer : shapes.GetLayers())
    {
        const auto& poly = *layer->GetPoly (0);
        EXPECT_TRUE (poly.GetFirstVertex()->position.GetXYZ().IsEqualTol ({-2, -2, 0}, 1e-9));
        EXPECT_TRUE (poly.GetLastVertex()->position.GetXYZ().IsEqualTol ({0, -4, 0}, 1e-9));
        EXPECT_TRUE (poly.GetLastVertex()->centre.IsEqualTol ({0, -2, 0}, 1e-9));
        // Mirroring and reversing each change the direction of an arc, so together they leave it
        // as it was.
        EXPECT_EQ (poly.GetLastVertex()->dir, 1);
    }
}

TEST (ShapesTest, SingleLinesAreWrittenWhereTheyChangeAnything)
{
    Shapes shapes (0);
    Interpreter::LineListCls program;
    shapes.SetOutput (&program);
    shapes.options.UseFlood = true;
    shapes.options.FeedSpeed = 500;
    shapes.WriteToolLengthOn(); // there is no tool yet
    // Tool 3 is written once for two calls, but T0 with each call. The length is written once per
    // tool, and the old one is taken back before H0.
    for (const int tool : {3, 0})
    {
        for (int twice = 0; twice < 2; ++twice)
            shapes.WriteToolChange (tool);
        for (int twice = 0; twice < 2; ++twice)
            shapes.WriteToolLengthOn();
    }
    for (int twice = 0; twice < 2; ++twice)
        shapes.WriteSpindleOn();
    shapes.WriteMove (true, {1, 2, 0});
    shapes.WriteArc (true, {1, 6, 0}, 0, 2, std::nan (""));
    for (int twice = 0; twice < 2; ++twice)
        shapes.WriteSpindleOff();
    for (int twice = 0; twice < 2; ++twice)
        shapes.WriteToolLengthOff();

    std::vector<std::string> lines;
    for (int i = 0; i < program.GetLineCount(); ++i)
        lines.push_back (program.GetLine (i));
    // Coolant goes on before the spindle and off after it. Second calls to switch either one on or
    // off write nothing.
    EXPECT_THAT (lines, ElementsAre ("T3 M06", "G43 H3", "T0 M06", "T0 M06", "G49", "G43 H0", "M8", "M3 S24000.0",
                                     "G00 X1.0 Y2.0 Z0.0", "G03 X1.0 Y6.0 J2.0 F500.0", "M5", "M9", "G49"));
}

TEST_F (DrawingTest, AnAbortedImportLeavesNoProgram)
{
    for (int i = 0; i < 50; ++i)
        Draw ("L", {{double (i), 0, 0}, {i + 0.5, 1, 0}});
    options.TabEnabled = true;
    options.TabDistance = 0.3;
    options.TabSize = 0.1;
    int reports = 0;
    // Each round allows seven more reports before it asks for an end, so the conversion is stopped
    // at ever later points until one run gets through.
    for (;; reports += 7)
    {
        ImpatientHandler handler (reports);
        const bool empty = Convert (&handler).empty();
        // Lines must be there exactly when the run wasn't aborted; a half-written program would
        // fail here.
        ASSERT_EQ (empty, result == Converter::Aborted) << reports;
        if (! empty)
            break;
    }
    EXPECT_GT (reports, 200); // ordering, joining, cutting tabs and writing were ended in turn
    EXPECT_EQ (result, Converter::Done);
}
