#include "converters/gerber/Gerber2GCode.h"
#include "converters/tests/ConverterApplication.h"
#include "testsupport/TempFolder.h"

#include <gmock/gmock.h>

using namespace Gerber;
using testing::ElementsAre;
using testing::HasSubstr;

namespace
{
constexpr double tolerance = 0.05;

Board read (const std::string& text)
{
    Board board;
    EXPECT_TRUE (readBoard (text, tolerance, board, [] (double) { return true; }));
    return board;
}
const std::string mm = "%FSLAX24Y24*MOMM*%";

double getArea (const ClipperLib::Paths& paths)
{
    double area = 0;
    for (const auto& path : paths)
        area += ClipperLib::Area (path) / 1e12;
    return area;
}

double getCopper (const std::string& text, double offset = 0)
{
    const auto go = [] (double) { return true; };
    Areas copper;
    ClipperLib::Paths outlines;
    const Board board = read (text);
    EXPECT_FALSE (board.failed) << text;
    EXPECT_TRUE (mergeCopper (board, {}, copper, go));
    EXPECT_TRUE (growCopper (copper, offset, tolerance, outlines, go));
    return getArea (outlines);
}
}

TEST (GerberFile, ReadsCoordinatesInEveryForm)
{
    const std::tuple<const char*, std::string, Point> cases[] = {
        {"inches", "%FSLAX24Y24*%%MOIN*%X10000Y-5000D03*", {25.4, -12.7}},
        {"no format", "X1000D03*", {25.4, 0}},
        {"two parameters in a block", "%FSLAX24Y24*MOMM*%X10000D03*", {1, 0}},
        {"zeros left out at the end", "%FSTAX24Y24*MOMM*%X15Y-15D03*", {15, -15}},
        {"incremental", "%FSLIX24Y24*MOMM*%X10000D02*X10000D03*", {2, 0}},
        {"over several lines", "%FSLAX24Y24*\r\nMOMM*\r\n%\r\nG01*\r\nX10000\r\nD03*\r\n", {1, 0}},
        {"several codes in a command", mm + "G75G01X10000D03*", {1, 0}},
        {"a percent sign in a comment", mm + "G04 fill 50%*X10000D03*", {1, 0}},
        {"modal", mm + "X10000Y20000D02*Y30000D03*", {1, 3}},
    };
    for (const auto& [what, text, expected] : cases)
    {
        const Board board = read (text);
        ASSERT_EQ (board.elements.size(), 1u) << what;
        EXPECT_NEAR (board.elements[0].points[0].x, expected.x, 1e-9) << what;
        EXPECT_NEAR (board.elements[0].points[0].y, expected.y, 1e-9) << what;
    }
}

TEST (GerberFile, DrawsArcs)
{
    const auto circle = read (mm + "G75*G03*X0Y0I-10000J0D01*").elements[0].points;
    EXPECT_EQ (circle.size(), 36u);
    for (const auto& point : circle)
        EXPECT_NEAR (std::hypot (point.x + 1, point.y), 1, 1e-9);
    EXPECT_EQ (read (mm + "G74*G03*X0Y0I10000J0D01*").elements[0].points.size(), 1u);

    // Wherever a circle begins
    for (int degrees = 0; degrees < 360; ++degrees)
        for (const char* code : {"G02", "G03"})
        {
            const int x = juce::roundToInt (5e6 * std::cos (degrees * juce::MathConstants<double>::pi / 180)),
                      y = juce::roundToInt (5e6 * std::sin (degrees * juce::MathConstants<double>::pi / 180));
            const auto at = "X" + std::to_string (10000000 + x) + "Y" + std::to_string (y),
                       back = "I" + std::to_string (-x) + "J" + std::to_string (-y);
            EXPECT_GE (read ("%FSLAX46Y46*MOMM*%G75*" + at + "D02*" + code + at + back + "D01*").elements[0].points.size(), 36u)
                << code << " " << degrees;
        }

    // Quarters have no signs: each lies around the origin.
    const std::tuple<const char*, const char*, const char*> quarters[] = {
        {"G03", "X10000Y0", "X0Y10000"},   {"G03", "X0Y10000", "X-10000Y0"}, {"G03", "X-10000Y0", "X0Y-10000"},
        {"G03", "X0Y-10000", "X10000Y0"},  {"G02", "X0Y10000", "X10000Y0"},  {"G02", "X10000Y0", "X0Y-10000"},
        {"G02", "X0Y-10000", "X-10000Y0"}, {"G02", "X-10000Y0", "X0Y10000"},
    };
    for (const auto& [code, from, to] : quarters)
    {
        const std::string offset = std::strchr (from, 'X')[1] == '0' ? "I0J10000" : "I10000J0";
        const auto arc = read (mm + "G74*" + from + "D02*" + code + to + offset + "D01*").elements[0].points;
        EXPECT_GT (arc.size(), 5u);
        for (const auto& point : arc)
            EXPECT_NEAR (std::hypot (point.x, point.y), 1, 1e-9) << code << from;
    }
}

TEST (GerberFile, NoArcLeadsIntoItsOwnCentre)
{
    EXPECT_EQ (read (mm + "G75*G03X10000Y0I10000J0D01*").elements[0].points.size(), 2u);
}

TEST (GerberFile, SaysWhatItLeavesOut)
{
    const std::tuple<std::string, std::vector<std::string>, bool> cases[] = {
        {"%SRX2Y1*%\n%TFPart*%\nM02*", {";Unsupported code SR; line:1", ";Unsupported & deprecated code TF; line:2"}, false},
        {"%ASAXBY*%%IPPOS*%%IR0*%%OFA0B0*%%SFA1B1*%%LNx*%", {}, false},
        {"G05*", {";ERROR: G; line:1"}, true},
        {"%MOXX*%", {";ERROR: MO; line:1"}, true},
        {"%ADD10Rabbit*%", {";ERROR: Macro missing; line:1", ";ERROR: AD; line:1"}, true},
        {"%ADD11O,0.5*%", {";ERROR: AD; line:1"}, true},
        {"%ADD12P,1X2*%", {";ERROR: AD; line:1"}, true},
    };
    for (const auto& [text, remarks, failed] : cases)
    {
        const Board board = read (text);
        EXPECT_EQ (board.remarks, remarks) << text;
        EXPECT_EQ (board.failed, failed) << text;
    }
}

TEST (GerberFile, RefusesWhatWouldTakeForEverToFill)
{
    std::string loops, comb;
    for (int i = 0; i < 1000; ++i)
    {
        loops += "X10000Y3000D01*X3000Y10000*X9000Y9000*X0Y0*";
        const auto x = std::to_string (i * 20), next = std::to_string (i * 20 + 10);
        comb += "X" + x + "Y90000D01*X" + next + "Y90000*X" + next + "Y100*X" + std::to_string (i * 20 + 20) + "Y100*";
    }
    const auto board = read (mm + "G36*X0Y0D02*" + loops + "G37*M02*");
    EXPECT_TRUE (board.failed);
    EXPECT_THAT (board.remarks, ElementsAre (HasSubstr ("crosses itself")));
    EXPECT_FALSE (read (mm + "G36*X0Y0D02*" + comb + "X20000Y0*X0Y0*G37*M02*").failed);
}

TEST (GerberAperture, CirclesAreAsFineAsNeeded)
{
    const std::pair<double, size_t> cases[] = {{0.2, 12}, {1, 14}, {2, 20}, {10, 45}, {100, 141}, {0, 12}};
    for (const auto& [diameter, count] : cases)
        EXPECT_EQ (makeCircle ({}, diameter / 2, tolerance).size(), count) << diameter;
    const auto oval = makeAperture ('O', {2, 1}, {})->flash[0].outline;
    EXPECT_EQ (oval.size(), 16u);
    EXPECT_EQ (oval.front(), Point (0.5, 0.5));
}

TEST (GerberAperture, MacrosDescribeTheirShape)
{
    struct Case
    {
        const char* statement;
        size_t parts;
        double x, y; // the first point of the first part
    };
    const Case cases[] = {
        {"1,1,$1,0,0", 1, 1, 0},
        {"1,1,$1x$2,0,0", 1, 0.5, 0},
        {"1,1,$1-0.3-0.2-0.1-1.4,1,0", 1, 1, 0},
        {"20,1,0.2,0,0,1,0,0", 1, 0, -0.1},
        {"20,1,0.2,1,1,1,1,0", 0, 0, 0},
        {"21,1,2,1,5,5,90", 1, 5.5, 4},
        {"22,1,2,1,5,5,90", 1, 5, 5},
        {"4,1,3,0,0,1,0,1,1,0,0,0", 1, 0, 0},
        {"5,1,6,0,0,2,0", 1, 1, 0},
        {"6,0,0,2,0.2,0.3,2,0.05,2.2,0", 6, 1, 0},
        {"7,0,0,2,1.5,0.2,0", 4, 1, 0},
        {"7,0,0,2,1.5,1.5,0", 0, 0, 0},
        {"1,1,1,0", 0, 0, 0},
        {"0 a comment", 0, 0, 0},
        {"1,1,start()+2,0,0", 1, 0, 0}, // only arithmetic counts
    };
    for (const auto& c : cases)
    {
        const auto aperture = makeMacroAperture ({c.statement}, {2, 0.5}, {});
        ASSERT_TRUE (aperture.has_value()) << c.statement;
        ASSERT_EQ (aperture->flash.size(), c.parts) << c.statement;
        if (c.parts == 0)
            continue;
        EXPECT_NEAR (aperture->flash[0].outline[0].x, c.x, 1e-9) << c.statement;
        EXPECT_NEAR (aperture->flash[0].outline[0].y, c.y, 1e-9) << c.statement;
    }
    for (const char* wrong : {"", "$999999999=1", "$1", "nonsense", "4,1,99999999,0,0,0", "4,1,3,0,0,1,0,1,1,0,0"})
        EXPECT_FALSE (makeMacroAperture ({wrong}, {}, {})) << wrong;
}

TEST (GerberCopper, IsWhatTheBoardDraws)
{
    const std::string wide = mm + "%ADD10R,1X2*%D10*X0Y0D02*", square = mm + "%ADD10R,20*%%ADD11R,10*%D10*X0Y0D03*";
    const std::tuple<const char*, std::string, double> cases[] = {
        {"along", wide + "X100000Y0D01*", 22},
        {"across", wide + "X0Y100000D01*", 12},
        {"a dot", wide + "X0Y0D01*", 2},
        {"crosswise", wide + "X100000Y0D01*X50000Y-50000D02*Y50000D01*", 22 + 12 - 2},
        {"cleared", square + "%LPC*%D11*X0Y0D03*", 300},
        {"cleared and drawn again", square + "%LPC*%D11*X0Y0D03*%LPD*%%ADD12R,2*%D12*X0Y0D03*", 304},
        {"a hole in a pad", mm + "%ADD10R,2X2X1X1*%D10*X0Y0D03*", 3},
        {"a region, whichever way round", mm + "G36*X0Y0D02*Y10000D01*X10000D01*Y0D01*X0D01*G37*", 1},
        {"two that touch each other", mm + "%ADD10R,2*%D10*X0Y0D03*X20000D03*", 8},
    };
    for (const auto& [what, text, area] : cases)
        EXPECT_NEAR (getCopper (text), area, 1e-3) << what;

    // The tool keeps its distance from both edges.
    EXPECT_NEAR (getCopper (square + "%LPC*%D11*X0Y0D03*", 0.1), 20.2 * 20.2 - 9.8 * 9.8, 0.02);
}

TEST (GerberCopper, TheToolKeepsItsDistance)
{
    const auto go = [] (double) { return true; };
    const double radius = 0.3;
    Areas copper;
    ClipperLib::Paths outlines;
    ASSERT_TRUE (mergeCopper (read (mm + "%ADD10C,8*%%ADD11R,3X1*%D10*X0Y0D03*D11*X0Y0D02*X80000Y50000D01*%LPC*%X0Y0D03*"), {},
                              copper, go));
    ASSERT_TRUE (growCopper (copper, radius, tolerance, outlines, go));
    EXPECT_GT (outlines.size(), 1u);

    const auto toPoint = [] (const ClipperLib::IntPoint& p) { return Point (double (p.X) / 1e6, double (p.Y) / 1e6); };
    for (const auto& outline : outlines)
        for (const auto& place : outline)
        {
            double nearest = 1e9;
            for (const auto& area : copper)
                for (const auto& path : area.paths)
                    for (size_t i = 0; i < path.size(); ++i)
                    {
                        Point foot;
                        const juce::Line<double> edge (toPoint (path[i]), toPoint (path[(i + 1) % path.size()]));
                        nearest = std::min (nearest, edge.getDistanceFromPoint (toPoint (place), foot));
                    }
            EXPECT_NEAR (nearest, radius, tolerance);
        }
}

// Thousands of pieces are united in portions, with the same result.
TEST (GerberCopper, PortionsMeet)
{
    std::string grid = mm + "%ADD10C,0.2*%D10*";
    for (int i = 0; i <= 40; ++i)
    {
        const auto at = std::to_string (i * 10000);
        grid += "X" + at + "Y0D02*Y400000D01*X0Y" + at + "D02*X400000D01*";
    }
    // Where lines cross, they count once.
    const double expected = 82 * 40 * 0.2 - 39 * 39 * 0.04 - 4 * 39 * 0.02 - 4 * 0.01;
    EXPECT_NEAR (getCopper (grid), expected, 0.1);
    std::string shuffled = mm + "%ADD10C,0.2*%D10*";
    for (int i = 40; i >= 0; --i)
    {
        const auto at = std::to_string (i * 10000);
        for (int j = 0; j < 40; ++j)
            shuffled += "X" + at + "Y" + std::to_string (j * 10000) + "D02*Y" + std::to_string ((j + 1) * 10000) + "D01*X" +
                        std::to_string (j * 10000) + "Y" + at + "D02*X" + std::to_string ((j + 1) * 10000) + "D01*";
    }
    EXPECT_NEAR (getCopper (shuffled), getCopper (grid), 0.01);
}

namespace
{
class GerberImportTest : public testing::Test
{
protected:
    GerberImportTest()
    {
        options.CutModeToolDiameter = 0.2;
        options.CutModeCutHeight = -0.1;
        options.SafeHeight = 5;
        options.FeedSpeed = options.PlungeSpeed = 100;
    }
    std::string Import (const std::string& text, Kestrovan::ThreadHandler* handler = nullptr)
    {
        application.program.lines.Clear();
        options.File = juce::File (folder.write (std::to_string (++files) + ".gbr", text));
        result = Gerber2GCode (options, application.host).Run (handler);
        return application.Text();
    }
    double GetCutLength (const std::string& text)
    {
        ProgramRunner runner;
        runner.Preview (Import (text));
        double length = 0;
        POSITION from;
        for (const auto& point : runner.path.points)
        {
            const POSITION start = std::exchange (from, point.end);
            if (start.Z < 0 && from.Z < 0)
                length += std::hypot (from.X - start.X, from.Y - start.Y);
        }
        return length;
    }

    TempFolder folder;
    ConverterApplication application;
    ImportGerberData options;
    Converter::Result result = Converter::Done;
    int files = 0;
};
const std::string board = mm + "%ADD10R,2*%%ADD11C,0.5*%D10*X0Y0D03*X100000D03*D11*X0D02*X100000D01*M02*";
}

TEST_F (GerberImportTest, WritesAnOperationForEachTool)
{
    options.DrillPadsRectangle = options.ClearCopperEnabled = true;
    options.DrillPadsToolNumber = 2;
    options.CutModeToolNumber = 3;
    options.ClearCopperToolNumber = 4;
    options.ClearCopperToolDiameter = 1;
    const auto program = Import (board);
    EXPECT_EQ (result, Converter::Done);
    EXPECT_THAT (program, HasSubstr (";  DrillPads   : Tool: 2\n"));
    EXPECT_THAT (program, HasSubstr (";  Isolation   : Tool: 3; Dia: 0.2000 mm\n"));
    EXPECT_THAT (program, HasSubstr (";  ClearCopper : Tool: 4; Dia: 1.0000 mm\n"));

    ProgramRunner runner;
    runner.Preview (program);
    EXPECT_EQ (runner.Error(), "");
    EXPECT_GT (runner.path.points.size(), 50u);
}

TEST_F (GerberImportTest, NamesToolsInTheUnitsOfTheProgram)
{
    application.services.settings.units = 1;
    EXPECT_THAT (Import (board), HasSubstr (";  Tool Diameter: 0.0079 in\n"));
}

TEST_F (GerberImportTest, ClearingKeepsOffTheCopper)
{
    options.CutModeIsolation = false;
    options.ClearCopperEnabled = options.ClearCopperOutline = true;
    options.ClearCopperToolDiameter = 1;
    options.ClearCopperCutHeight = -0.1;
    options.ClearCopperBorder = 0;
    // Copper from edge to edge, between two pads
    const juce::Rectangle<double> copper[] = {{0, 8, 20, 4}, {0, 0, 4, 2}, {0, 18, 4, 2}};
    for (const bool mirrored : {false, true})
    {
        options.Mirror = mirrored;
        options.PCBSizeX = 20;
        ProgramRunner runner;
        runner.Preview (Import (mm + "%ADD10R,4X2*%D10*X20000Y10000D03*Y190000D03*"
                                     "G36*X0Y80000D02*X200000D01*Y120000D01*X0D01*Y80000D01*G37*"));
        ASSERT_GT (runner.path.points.size(), 100u);
        POSITION from;
        for (const auto& point : runner.path.points)
        {
            const POSITION start = std::exchange (from, point.end);
            if (start.Z >= 0 || from.Z >= 0)
                continue;
            for (int i = 0; i <= 200; ++i)
            {
                const POSITION tool = start + (from - start) * (i / 200.0);
                for (const auto& piece : copper)
                {
                    const Point place (mirrored ? 20 - tool.X : tool.X, tool.Y);
                    ASSERT_GT (piece.getConstrainedPoint (place).getDistanceFrom (place), 0.49) << tool.X << " " << tool.Y;
                }
            }
        }
    }
}

// Lines as CAD programs write them, in any order and direction: one twice, one with its end beside the corner
TEST_F (GerberImportTest, AnOutlineOfSingleLinesIsCutAsOneAndItsHoleFromInside)
{
    options.CutModeIsolation = false;
    options.CutModeOutline = true;
    options.ClearCopperEnabled = true; // still ticked from the copper file
    options.ClearCopperToolDiameter = 1;
    options.ClearCopperCutHeight = -0.1;
    EXPECT_NEAR (GetCutLength (mm +
                               "%ADD10C,0.1*%D10*X0Y0D02*X200000D01*Y100000D02*X0D01*X200000D02*Y0D01*X1000Y98900D02*X0Y0D01*"
                               "Y100000D02*X200000D01*X50000Y30000D02*X90000D01*Y70000*X50000*Y30000*"),
                 60 + 0.2 * juce::MathConstants<double>::pi + 4 * 3.8, 0.1);
}

TEST_F (GerberImportTest, CutsAGapAsWideAsTheTool)
{
    EXPECT_NEAR (GetCutLength (mm + "%ADD10R,2*%D10*X0Y0D03*X22000D03*"), 2 * 8.5, 0.2); // around each pad
}

TEST_F (GerberImportTest, MirrorsAtTheSizeGivenOrFound)
{
    options.Mirror = true;
    const auto found = Import (board);
    options.PCBSizeX = 12.19; // of the insulation
    EXPECT_EQ (Import (board), found);
    ProgramRunner runner;
    runner.Preview (found);
    double left = 1e9, right = -1e9;
    for (const auto& point : runner.path.points)
        if (point.end.Z < 0)
        {
            left = std::min (left, point.end.X);
            right = std::max (right, point.end.X);
        }
    EXPECT_NEAR (left, 1.095, 1e-6);
    EXPECT_NEAR (right, 13.285, 1e-6);
}

TEST_F (GerberImportTest, OtherEnds)
{
    EXPECT_EQ (Import ("M02*"), "%\n(no elements)\n%\n");
    EXPECT_EQ (Import (board + "G05*"), "%\n;ERROR: G; line:1\n%\n");
    for (int reports = 1; reports < 8; ++reports)
    {
        ImpatientHandler handler (reports);
        EXPECT_EQ (Import (board, &handler), "");
        EXPECT_EQ (result, Converter::Aborted) << reports;
    }
    options.File = juce::File ("/nowhere");
    EXPECT_EQ (Gerber2GCode (options, application.host).Run (nullptr), Converter::Failed);
}

TEST_F (GerberImportTest, DamagedFilesDoNoHarm)
{
    const std::string whole = board + "%AMX*1,1,$1,0,0*4,1,3,0,0,1,0,1,1,0,0,0*%%ADD12X,2*%D12*X0Y0D03*G75*G03*I5000D01*";
    juce::Random random (1);
    for (int i = 0; i < 300; ++i)
    {
        auto altered = whole.substr (0, size_t (random.nextInt (int (whole.size()))));
        for (int changes = 0; changes < 3 && ! altered.empty(); ++changes)
            altered[size_t (random.nextInt (int (altered.size())))] = whole[size_t (random.nextInt (int (whole.size())))];
        Import (altered);
    }
}
