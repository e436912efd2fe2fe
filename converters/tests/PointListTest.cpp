#include "converters/csv/CSV2GCode.h"
#include "converters/dxf/Dxf2GCode.h"
#include "converters/excellon/NCDrill2GCode.h"
#include "converters/export/GCode2CSV.h"
#include "converters/export/GCode2Dxf.h"
#include "converters/gerber/Gerber2GCode.h"
#include "converters/hpgl/HPGL2GCode.h"
#include "converters/tests/PlainDrawing.h"

#include <gtest/gtest.h>
#include <sstream>

namespace
{
std::string imported (const std::string& content, Converter::Result result = Converter::Done)
{
    const juce::TemporaryFile file;
    std::ofstream (file.getFile().getFullPathName().toStdString(), std::ios::binary) << content;
    ConverterApplication application;
    EXPECT_EQ (CSV2GCode (file.getFile(), application.host).Run (nullptr), result) << content;
    EXPECT_EQ (application.program.loadErrors.HasError(), result == Converter::Failed) << content;
    return application.Text();
}

template <typename Format, typename Options>
struct Exported
{
    Exported (const std::string& code, Options options, Kestrovan::ThreadHandler* handler = nullptr)
    {
        const juce::TemporaryFile file;
        file.getFile().replaceWithText ("old");
        options.File = file.getFile();
        ConverterApplication application;
        auto& settings = application.services.settings; // of the 3D view alone
        settings.ui3DHideSubLevel = settings.ui3DHideExternalSubs = settings.ui3DHideExternalMCode = 1;
        application.program.lines.LoadText (code.data(), code.size(), L"", false);
        result = Format (options, application.host).Run (handler);
        content = file.getFile().loadFileAsString().toStdString();
    }
    int result;
    std::string content;
};
using CSV = Exported<GCode2CSV, ExportCSVData>;
using DXF = Exported<GCode2Dxf, ExportDXFData>;
}

TEST (PointListTest, LinesBecomeMoves)
{
    const struct
    {
        std::string list, moves;
    } cases[] = {
        {"", ""},
        {"0;0;0\n10;0;0\n10;5;0\n10;5;0\nX20", "G01 X0.0 Y0.0 Z0.0\nG01 X10.0\nG01 Y5.0\nG01 X20.0\n"},
        {"X, Y, Z\r\n# 7,5\r\n\r\n;1.5 -2 .5\r\n", "G01 X1.5 Y-2.0 Z0.5\n"},
        {"y20 10\nX 4\nF100 -inf +nan 1e300 3", "G01 Y10.0\nG01 Y4.0\nG01 B3.0\n"},
        {"1 2 3 4 5 6 7 8 9 10", "G01 X1.0 Y2.0 Z3.0 A4.0 B5.0 C6.0 U7.0 V8.0 W9.0\n"},
        {"\xEF\xBB\xBFX1 2\r3 4\r\r5", "G01 X1.0 Y2.0\nG01 X3.0 Y4.0\nG01 X5.0\n"},
        {std::string (600, ' ') + "1\n2", "G01 X1.0\nG01 X2.0\n"},
        {"10, 20, 5\n10.5,-2,\t.5,", "G01 X10.0 Y20.0 Z5.0\nG01 X10.5 Y-2.0 Z0.5\n"},
    };
    for (const auto& c : cases)
        EXPECT_EQ (imported (c.list), "%\n" + c.moves + "%\n") << c.list;

    // A comma that may be a decimal point, and values that would go to other axes.
    for (const auto* list : {"X;Y\n10,25;10,5", "1,2,3", ",5;,7", "(10, 20, 5)", "X 10, Y 20"})
        EXPECT_EQ (imported (list, Converter::Failed), "") << list;
}

TEST (PointListTest, MovesBecomeRows)
{
    const std::string code = "G00 X0 Y0 Z0\nG01 X10 Y5 F100\nG01 X10 Y6\n";
    ExportCSVData options;
    options.SkipSameValue = false;
    EXPECT_EQ (CSV (code, options).content, "X0.0\tY0.0\tZ0.0\nX10.0\tY5.0\nX10.0\tY6.0\n");
    options.SkipSameValue = true;
    options.Separator = ';';
    EXPECT_EQ (CSV (code, options).content, "X0.0;Y0.0;Z0.0\nX10.0;Y5.0\nY6.0\n");
    options.UseAxisNames = false;
    EXPECT_EQ (CSV ("G00 X1\n", options).content, "1.0;0.0;0.0;0.0;0.0;0.0;0.0;0.0;0.0\n");
}

TEST (PointListTest, RowsHoldWhatMovesWithoutAWord)
{
    const auto rows = CSV ("G00 X0 Y0\nG02 I5\nG02 X10 I5\nG10 L2 P1 R90\nG54 G00 X20 Y0\nG01 X30 F100\n", {}).content;
    POSITION at;
    double furthest = 0;
    std::istringstream words (rows);
    for (std::string word; words >> word;)
    {
        at[word[0] == 'X' ? 0u : 1u] = std::stod (word.substr (1));
        furthest = std::max (furthest, at.Y);
    }
    EXPECT_EQ (rows.rfind ("X0.0\tY0.0\n", 0), 0u) << rows;
    EXPECT_NEAR (furthest, 30, 1e-6) << rows; // along the turned X
    EXPECT_NEAR (at.X, 0, 1e-6);
}

TEST (PointListTest, ExportsAreWholeOrLeaveTheOldFile)
{
    const auto rows = CSV ("o1 repeat [500]\nG91 G00 X1\no1 endrepeat\n", {}).content;
    EXPECT_EQ (std::count (rows.begin(), rows.end(), '\n'), 500);

    const CSV broken ("G00 X1\nG01 X[1/]\n", {});
    EXPECT_EQ (broken.result, Converter::Failed);
    EXPECT_EQ (broken.content, "old");

    for (const char* code : {"o1 while [1]\nG91 G00 X1\no1 endwhile\n", "o1 while [1]\no1 endwhile\n"})
    {
        ImpatientHandler first (20), second (20);
        const CSV points (code, {}, &first);
        const DXF drawing (code, {}, &second);
        EXPECT_EQ (points.result, Converter::Aborted);
        EXPECT_EQ (drawing.result, Converter::Aborted);
        EXPECT_EQ (points.content + drawing.content, "oldold");
    }
}

TEST (PointListTest, ADrawingThatComesBackCutsTheSamePath)
{
    const struct
    {
        const char *code, *moves;
    } cases[] = {
        {"G00 X0 Y0\nG01 X10 F100\nG01 Y10\nG00 X20\n", "G00 X0.0 Y0.0 Z0.0|G01 X10.0 F1000.0|G01 Y10.0|"},
        {"G00 X0 Y0 Z1\nG01 Z-1 F100\nG03 X10 I5\nG03 X10 I-5\nG01 Y10 Z0\n",
         "G00 X0.0 Y0.0 Z1.0|G01 Z-1.0 F1000.0|G03 X10.0 Y0.0 I5.0|G03 X0.0 Y0.0 I-5.0|G03 X10.0 Y0.0 I5.0|G01 Y10.0 Z0.0|"},
        {"o1 sub\nG01 X5 Y5\no1 endsub\nG00 X0 Y0\nG01 X1 F100\no1 call\nG01 X9\n",
         "G00 X0.0 Y0.0 Z0.0|G01 X1.0 F1000.0|G01 X5.0 Y5.0|G01 X9.0|"},
        {"G01 X1 F100\nG01 X2\nG00 Y1\n", "G00 X1.0 Y0.0 Z0.0|G01 X2.0 F1000.0|"},
    };
    for (const auto& c : cases)
    {
        ExportDXFData options;
        options.Force2D = false;
        const DXF drawing (c.code, options);
        EXPECT_EQ (drawing.result, Converter::Done);
        EXPECT_EQ (PlainDrawing<Dxf2GCode> (drawing.content).moves, c.moves) << c.code;
    }
}

namespace
{
template <typename Format, typename Options>
void refuseDamaged (const std::string& begin, const std::string& end)
{
    const juce::TemporaryFile file;
    for (const auto& [gap, expected] : {std::pair (std::string(), Converter::Done), {std::string (9, '\0'), Converter::Failed}})
    {
        std::ofstream (file.getFile().getFullPathName().toStdString(), std::ios::binary) << begin << gap << end;
        Options options{};
        if constexpr (std::is_same_v<Options, juce::File>)
            options = file.getFile();
        else
            options.File = file.getFile();
        ConverterApplication application;
        EXPECT_EQ (Format (options, application.host).Run (nullptr), expected) << begin;
        EXPECT_EQ (application.Lines().empty(), expected == Converter::Failed) << begin;
    }
}
}

// A power cut leaves zeros: what stood there is missing, and a number before them may be another one.
TEST (DamagedDrawing, IsNotImported)
{
    refuseDamaged<NCDrill2GCode, ImportNCDrillData> ("T1\nX1.0Y1.0\nX2", ".0Y1.0\n");
    refuseDamaged<Gerber2GCode, ImportGerberData> ("%FSLAX24Y24*MOMM*%%ADD10C,0.2*%D10*X100", "00Y0D03*M02*");
    refuseDamaged<HPGL2GCode, ImportCADData> ("IN;PD100,1", "00;");
    refuseDamaged<Dxf2GCode, ImportCADData> ("0\nLINE\n10\n0\n20\n0\n11\n1", "0\n21\n0\n0\nEOF\n");
    refuseDamaged<CSV2GCode, juce::File> ("X1 Y1\nX1", "2 Y3\n");
}
