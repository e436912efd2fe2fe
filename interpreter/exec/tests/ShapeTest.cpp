/*
 * Runs short programs through ProgramRunner and checks what G6.2 records as shapes and what G6
 * makes of them. Describe flattens the recorded list into one string, so that a whole contour is
 * compared at once. Run gives -1 when a program reaches its end and 1 on an error, whose text the
 * runner keeps.
 */
#include "interpreter/run/tests/RunProgram.h"

#include <gtest/gtest.h>

// A vertex ends with ", " and a shape with "; ", so a full shape closes with ", ; ". The sign of
// dir picks the prefix: negative is cw, positive ccw, zero none.
static std::string Describe (const Kestrovan::PolyList& shapes)
{
    std::string text;
    for (int s = 0; s < shapes.GetCount(); ++s)
    {
        for (int i = 0; i < shapes.GetAt (s)->GetCount(); ++i)
        {
            const Kestrovan::Vertex& vertex = *shapes.GetAt (s)->GetVertex (i);
            text += vertex.dir < 0 ? "cw " : vertex.dir > 0 ? "ccw " : "";
            text += vertex.position.GetXYZ().ToShortString() + (vertex.IsArc() ? " about " + vertex.centre.ToShortString() : "") +
                    ", ";
        }
        text += "; ";
    }
    return text;
}

TEST (Shapes, RecordTheMovesOfAProgram)
{
    const struct
    {
        const char* lines;
        const char* shapes;
    } cases[] = {
        {"G1 X10 Y0\nX10 Y10\nG0 X20 Y0\nG1 X30", "X10 Y0 Z0, X10 Y10 Z0, ; X20 Y0 Z0, X30 Y0 Z0, ; "},
        {"G20 G1 X1", "X25.4 Y0 Z0, ; "},
        {"G91 G1 X5\nX5", "X5 Y0 Z0, X10 Y0 Z0, ; "},
        {"G52 X100\nG1 X1", "X101 Y0 Z0, ; "},
        {"G0 X10\nG3 X0 Y10 I-10\nG2 X10 Y0 R10", "X10 Y0 Z0, ccw X0 Y10 Z0 about X0 Y0 Z0, cw X10 Y0 Z0 about X0 Y0 Z0, ; "},
    };
    for (const auto& c : cases)
    {
        ProgramRunner runner;
        // The lines of a case stand behind M2 as program O100, so they are reached through the
        // G6.2 call and not by the main program running into them.
        ASSERT_EQ (runner.Run (std::string ("G6.2 H1 P100\nM2\nO100\n") + c.lines + "\nM99"), -1) << c.lines << "\n"
                                                                                                  << runner.errors.GetText (true);
        EXPECT_EQ (Describe (runner.state.shapes), c.shapes) << c.lines;
        // Recording must leave the machine and the caller's modes alone: the position stays at
        // zero and the units stay 0, even after the case with G20.
        EXPECT_TRUE (runner.state.machinePosition == POSITION());
        EXPECT_EQ (runner.state.units, 0);
        for (const auto& record : runner.machine.records)
            EXPECT_FALSE (record.IsMove());
    }

    ProgramRunner runner;
    EXPECT_EQ (runner.Run ("G6.2 H1 P100\nM2\nO100\nG1 X1 F100\nM99"), 1);
    EXPECT_EQ (runner.Error(), "Word 'F' without command that uses it");
}

TEST (Shapes, NestedProgramsRecordToo)
{
    ProgramRunner runner;
    // X2 comes from o200, called between X1 and X3, and joins the same shape. The G1 X7 after G6.2
    // moves the machine again, so one MoveLine is expected.
    ASSERT_EQ (runner.Run ("G6.2 H1 P100\nF100 G1 X7\nM2\nO100\nG1 X1\no200 call\nG1 X3\nM99\no200 sub\nG1 X2\no200 endsub"), -1)
        << runner.errors.GetText (true);
    EXPECT_EQ (runner.machine.OfType (MotionCmd::MoveLine).size(), 1u);
    EXPECT_EQ (runner.state.machinePosition.X, 7.0);
    EXPECT_EQ (Describe (runner.state.shapes), "X1 Y0 Z0, X2 Y0 Z0, X3 Y0 Z0, ; ");
}

TEST (Shapes, TheirProgramHasAMotionModeOfItsOwn)
{
    ProgramRunner runner;
    ASSERT_EQ (runner.Run ("G0 X5\nG6.2 H1 P100\nM2\nO100\nG1 X1\nX2\nM99"), -1) << runner.errors.GetText (true);
    EXPECT_EQ (Describe (runner.state.shapes), "X1 Y0 Z0, X2 Y0 Z0, ; ");
}

TEST (Shapes, RunAsMoves)
{
    ProgramRunner runner;
    const std::string contour = "\nM2\nO100\nG0 X10\nG3 X0 Y10 I-10\nG1 X-5\nM99";
    ASSERT_EQ (runner.Run ("G6.2 H1 P100\nF100 G91 G0 X50\nG6 X100" + contour), -1) << runner.errors.GetText (true);
    EXPECT_EQ (runner.RecordTypes(),
               (std::vector<int>{MotionCmd::Begin, MotionCmd::Synchronize, MotionCmd::MoveTraverse, MotionCmd::MoveTraverse,
                                 MotionCmd::MoveArc, MotionCmd::MoveLine, MotionCmd::End}));
    // The contour is shifted by the X100 of G6, not by the position X50, although G91 is on: 10 +
    // 100 = 110. The arc centre is 110 - 10 = 100, and the last line ends at -5 + 100 = 95.
    EXPECT_EQ (runner.machine.records[3].move.endPosition[0], 110.0);
    EXPECT_EQ (runner.machine.records[4].move.arcCenter[0], 100.0);
    EXPECT_EQ (runner.state.machinePosition.GetXYZ(), VECTOR (95, 10, 0));

    ASSERT_EQ (runner.Run ("G6.2 H1 P100\nG6.1\nG6" + contour), -1) << runner.errors.GetText (true);
    EXPECT_TRUE (runner.machine.OfType (MotionCmd::MoveLine).empty());
    EXPECT_EQ (runner.Run ("G6.3"), 1);
    EXPECT_EQ (runner.Run ("G6.2 H3 P1"), 1);
    EXPECT_EQ (runner.Error(), "Invalid number H");
}

TEST (Shapes, TextsBecomeOutlines)
{
    const juce::ScopedJuceInitialiser_GUI toolkit; // this is the message thread
    ProgramRunner runner;
    ASSERT_EQ (runner.Run ("(arrchr,1050,ü)\nG6.2 H2 P1050 Q20 X100"), -1) << runner.errors.GetText (true);
    ASSERT_EQ (runner.state.shapes.GetCount(), 3); // the u and two dots
    // The bounds start inside out, so the first vertex sets both corners.
    POSITION low = POSITION::Same (1e9), high = POSITION::Same (-1e9);
    runner.state.shapes.ExtendBounds (low, high);
    EXPECT_GT (low.X, 99.0);
    EXPECT_GT (high.Y - low.Y, 10.0);
    EXPECT_LT (high.Y - low.Y, 25.0);
    EXPECT_EQ (low.Z, 1.0); // above the work
    EXPECT_EQ (high.Z, 1.0);
    ASSERT_EQ (runner.Run ("G6.1\nG6.2 H2 P0"), -1);
    EXPECT_EQ (runner.state.shapes.GetCount(), 0);
}
