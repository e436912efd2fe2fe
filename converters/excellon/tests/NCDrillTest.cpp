/*
 * Tests the drill converter from file to motion. Write stores a text as a file and returns options
 * for it, and Drill converts that file, runs the resulting program and collects the places where
 * the tool reaches the cutting height. The expected values are therefore places in millimetres and
 * not lines of G-code. Tests of the number format call Detect in between; the others rely on the
 * options alone.
 */
#include "converters/excellon/NCDrill2GCode.h"
#include "converters/tests/ConverterApplication.h"
#include "testsupport/TempFolder.h"

#include <gtest/gtest.h>

namespace
{
class NCDrillTest : public testing::Test
{
protected:
    ImportNCDrillData Write (const std::string& text)
    {
        ImportNCDrillData options;
        // A new name for each call keeps earlier files intact.
        options.File = juce::File (folder.write (std::to_string (++files) + ".drl", text));
        options.SafeHeight = 5;
        options.CutHeight = -1;
        options.FeedSpeed = options.PlungeSpeed = 100;
        return options;
    }

    // The places at which something is drilled
    std::vector<std::pair<double, double>> Drill (const ImportNCDrillData& options)
    {
        // The output is shared by all runs of a test, so what the last one wrote has to go first.
        application.program.lines.Clear();
        EXPECT_EQ (NCDrill2GCode (options, application.host).Run (nullptr), Converter::Done);
        ProgramRunner runner;
        runner.Preview (application.Text());
        EXPECT_EQ (runner.Error(), "");
        std::vector<std::pair<double, double>> holes;
        // CutHeight is -1, so a hole shows as a point at Z -1. Several points in a row at the same
        // place count as one hole.
        for (const auto& point : runner.path.points)
            if (std::abs (point.end.Z + 1) < 1e-6 && (holes.empty() || holes.back() != std::pair{point.end.X, point.end.Y}))
                holes.emplace_back (point.end.X, point.end.Y);
        return holes;
    }

    TempFolder folder;
    ConverterApplication application;
    int files = 0;
};
}

TEST_F (NCDrillTest, FindsTheHolesOfEveryForm)
{
    // What Detect has to conclude differs from case to case. "X3937" in inches without leading
    // zeros has four decimals: 0.3937 inches are 10 mm. "X002250" keeps all zeros, and its six
    // digits also mean four decimals: 0.2250 inches are 5.715 mm.
    const std::tuple<const char*, const char*, double, double> cases[] = {
        {"points", "M48\nMETRIC\nT1C0.8\n%\nT1\nX12.5Y8.0\n", 12.5, 8},
        {"points here and there", "METRIC\nT1\nX12Y8.5\n", 12, 8.5},
        {"inches, trailing zeros kept", "M48\nINCH,TZ\nT11C0.024\n%\nT11\nX3937Y11811\n", 10, 30},
        {"inches, leading zeros kept", "M48\nINCH,LZ\nT1C0.024\n%\nT1\nX01Y0225\n", 25.4, 57.15},
        {"declared", "METRIC,TZ\n;FILE_FORMAT=3:3\nT1C0.8000\nT1\nX12500Y8000\n", 12.5, 8},
        {"leading zeros kept, mm", "METRIC,LZ\nT1C0.800\nT1\nX0125Y008\n", 12.5, 8},
        {"as fine as the diameters", "METRIC\nT1C0.800\nT1\nX012500Y008000\n", 12.5, 8},
        {"inches are finer", "INCH\nT1C0.028\nT1\nX002250Y-010000\n", 5.715, -25.4},
        {"no zero anywhere", "M72\nT01C0.0236\nT01\nX4921Y3151\n", 12.49934, 8.00354},
        {"declared with the units", "METRIC,TZ,000.00\nT1C0.8\nT1\nX1250Y800\n", 12.5, 8},
        {"behind a tool", "METRIC,TZ\nT1C0.8\nT1X12500Y8000\n", 12.5, 8},
        {"behind a mode", "METRIC,TZ\nT1C0.8\nT1\nG05X12500Y8000\n", 12.5, 8},
        {"a slot begins with a hole", "METRIC\nT1\nX1.0Y2.0G85X3.0Y4.0\n", 1, 2},
    };
    for (const auto& [what, text, x, y] : cases)
    {
        auto options = Write (text);
        NCDrill2GCode::Detect (options);
        const auto holes = Drill (options);
        // Exactly one: the far end of the slot in the last case must not be drilled.
        ASSERT_EQ (holes.size(), 1u) << what;
        EXPECT_NEAR (holes[0].first, x, 1e-3) << what;
        EXPECT_NEAR (holes[0].second, y, 1e-3) << what;
    }
}

TEST_F (NCDrillTest, LosesNoHoleWithoutAWord)
{
    using Holes = std::vector<std::pair<double, double>>;
    // Each case lists its holes and the number of places left out. In the third one G85 moves X to
    // 3 without drilling, which counts as one, and the following "Y4.0" is drilled at (3, 4). In
    // the fifth the place behind M02 is counted but not drilled.
    const std::tuple<const char*, Holes, int> cases[] = {
        {"X1.0Y2.0\nR3X2.5\nY4.0\n", {{1, 2}, {3.5, 2}, {6, 2}, {8.5, 2}, {8.5, 4}}, 0},
        {"G90\nX1.0Y2.0\nG91\nX1.0\nG90\nX1.5\n", {{1, 2}, {2, 2}, {1.5, 2}}, 0},
        {"X1.0Y2.0G85X3.0\nY4.0\n", {{1, 2}, {3, 4}}, 1},
        {"G00X1.0Y2.0\nM15\nG01X3.0\nX4.0\nM16\nG05\nX5.0Y5.0\n", {{5, 5}}, 3},
        {"X1.0Y2.0\nM02X5.0Y5.0\nM30\n", {{1, 2}}, 1},
        {"ICI,ON\nX1.0Y2.0\nX1.0\n", {{1, 2}, {2, 2}}, 0},
        {"R,T\nVER,1\n;T1 of X5.0\nX1.0Y2.0\n", {{1, 2}}, 0},
    };
    for (const auto& [text, holes, leftOut] : cases)
    {
        // Detect is not called, so the METRIC line has no effect and millimetres come from the
        // default options. Sorting makes the comparison independent of the order in which the
        // converter drills.
        auto found = Drill (Write (std::string ("METRIC\nT1C0.8\n%\nT1\n") + text));
        std::sort (found.begin(), found.end());
        auto expected = holes;
        std::sort (expected.begin(), expected.end());
        EXPECT_EQ (found, expected) << text;
        const auto remark = ";Unsupported slots, routes or patterns: " + std::to_string (leftOut) + " places\n";
        // The remark has to be absent when nothing was left out.
        EXPECT_EQ (application.Text().find (remark) != std::string::npos, leftOut > 0) << text << application.Text();
    }
}

// The chosen digits apply without Detect: with four decimals "015" is 0.0015 inches or 0.0381 mm.
// "Y0450" keeps the X of the hole before it.
TEST_F (NCDrillTest, ReadsWithTheChosenDigits)
{
    auto options = Write ("T1C0.8F200S55\nX015Y0225\nY0450\nT1\nX030\n");
    options.Metric = false;
    options.IntegerDigits = 2;
    options.DecimalDigits = 4;
    const auto holes = Drill (options);
    ASSERT_EQ (holes.size(), 3u);
    EXPECT_NEAR (holes[0].first, 0.0381, 1e-4);
    EXPECT_NEAR (holes[0].second, 0.5715, 1e-4);
    EXPECT_NEAR (holes[1].first, 0.0381, 1e-4);
    EXPECT_NEAR (holes[2].second, 1.143, 1e-4);
    // 0.8 inches are 20.32 mm. Feed and speed behind the diameter don't disturb it, nor does the
    // later "T1" without one.
    EXPECT_NE (application.Text().find (";  Tool: 1; Dia: 20.3mm\n"), std::string::npos);
}

TEST_F (NCDrillTest, MirrorsWithinTheBoard)
{
    auto options = Write ("T1\nX2.0Y1.0\nX5.0Y1.0\n");
    options.Mirror = true;
    for (const double width : {0.0, 20.0}) // 0: that of the holes
    {
        options.SizeX = width;
        auto holes = Drill (options);
        std::sort (holes.begin(), holes.end());
        ASSERT_EQ (holes.size(), 2u);
        // X becomes the width minus X. Without a width the holes' own extent counts, 5 - 2 = 3, so
        // 5 goes to -2 and 2 goes to 1.
        EXPECT_NEAR (holes[0].first, (width > 0 ? width : 3) - 5, 1e-6);
        EXPECT_NEAR (holes[1].first, (width > 0 ? width : 3) - 2, 1e-6);
    }
}

// Covers a missing file, a file without holes, which gives a program without the header, and a run
// that is stopped and must leave no output.
TEST_F (NCDrillTest, OtherEnds)
{
    ImportNCDrillData missing;
    missing.File = juce::File ("/nowhere");
    EXPECT_EQ (NCDrill2GCode (missing, application.host).Run (nullptr), Converter::Failed);
    EXPECT_TRUE (Drill (Write ("M48\nM30\n")).empty());
    EXPECT_EQ (application.Text(), "%\n(no elements)\n%\n");
    application.program.lines.Clear();
    ImpatientHandler handler (2);
    EXPECT_EQ (NCDrill2GCode (Write ("T1\nX1.0Y1.0\nX2.0Y1.0\n"), application.host).Run (&handler), Converter::Aborted);
    EXPECT_EQ (application.Text(), "");

    // Damaged files may give any result; the test only asks that reading them comes to an end. The
    // fixed seed repeats the same damage in each run.
    juce::Random random (1);
    const std::string whole = "M48\nMETRIC,TZ\n;FILE_FORMAT=3:3\nT1C0.8\n%\nT1\nX12500Y8000\nX1Y2G85X3Y4\nM30\n";
    for (int i = 0; i < 200; ++i)
    {
        auto altered = whole;
        for (int changes = 0; changes < 3; ++changes)
            altered[size_t (random.nextInt (int (whole.size())))] = char (random.nextInt (256));
        auto options = Write (altered);
        NCDrill2GCode::Detect (options);
        NCDrill2GCode (options, application.host).Run (nullptr);
    }
}
