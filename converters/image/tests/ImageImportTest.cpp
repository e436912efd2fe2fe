/*
 * Checks the way from a picture to a program, then the tracing and the conversion of segments by
 * themselves. The fixture saves a drawn picture as a PNG, imports it with the options a test has
 * set, and lets the test read the program's text. One test also has the interpreter run the
 * program, to see that the machine would follow the drawn curve.
 */
#include "converters/image/Image2GCode.h"
#include "converters/image/TracePicture.h"
#include "converters/tests/ConverterApplication.h"
#include "imaging/tests/Pictures.h"
#include "testsupport/TempFolder.h"

#include <gtest/gtest.h>

namespace
{
class ImageImportTest : public testing::Test
{
protected:
    Converter::Result Import (const juce::Image& picture, Kestrovan::ThreadHandler* handler = nullptr)
    {
        options.File = juce::File (folder.file ("picture.png"));
        // The stream would append to an existing file, and a second import in the same test would
        // then read the first picture again.
        options.File.deleteFile();
        juce::FileOutputStream stream (options.File);
        juce::PNGImageFormat().writeImageToStream (picture, stream);
        // The stream is still open when the converter reads the file, so what it has buffered must
        // be written out first.
        stream.flush();
        return Image2GCode (options, application.host).Run (handler);
    }

    TempFolder folder;
    ConverterApplication application;
    ImportImageData options;
};

const auto square = [] (juce::Graphics& g) { g.fillRect (10, 10, 20, 20); };
}

TEST_F (ImageImportTest, WritesTheOutlines)
{
    options.EdgeDetection = 1;
    EXPECT_EQ (Import (drawn (40, 40, square)), Converter::Done);
    // The square begins at 10 and is 20 wide, so its borders are at 10 and 30. The fourth G01
    // returns to the start and closes the outline.
    EXPECT_EQ (application.Text(), "%\n"
                                   "G00 X10.000000 Y30.000000\n"
                                   "G01 X10.000000 Y10.000000\n"
                                   "G01 X30.000000 Y10.000000\n"
                                   "G01 X30.000000 Y30.000000\n"
                                   "G01 X10.000000 Y30.000000\n"
                                   "%\n");
}

TEST_F (ImageImportTest, TheMachineFollowsTheCurves)
{
    options.EdgeDetection = 2;
    EXPECT_EQ (Import (drawn (300, 300, [] (auto& g) { g.drawEllipse (50, 50, 200, 200, 8); })), Converter::Done);

    ProgramRunner runner;
    runner.Preview (application.Text());
    EXPECT_EQ (runner.Error(), "");
    EXPECT_GT (runner.path.points.size(), 20u);
    // The circle's middle is at 150 between pixel borders, which is 149.5 when pixels are counted
    // by their centres. The stroke is 8 wide, so its borders have radii of 96 and 104; a tolerance
    // of 3 accepts the centre line and rejects either border.
    for (const auto& point : runner.path.points)
        EXPECT_NEAR (std::hypot (point.end.X - 149.5, point.end.Y - 149.5), 100, 3);
}

TEST_F (ImageImportTest, PaperThatIsNotQuiteWhiteIsNoLine)
{
    options.EdgeDetection = 2;
    const auto onPaper = [] (juce::Colour paper)
    {
        return drawn (100, 100,
                      [paper] (auto& g)
                      {
                          g.fillAll (paper);
                          g.fillRect (20, 48, 60, 4);
                      });
    };
    EXPECT_EQ (Import (onPaper (juce::Colours::white)), Converter::Done);
    const auto line = application.Text();
    // A program without lines has just the 4 characters of "%\n%\n", so this proves that the bar
    // was traced before the two programs are compared.
    EXPECT_GT (line.size(), 10u);
    application.program.lines.Clear();
    EXPECT_EQ (Import (onPaper (juce::Colour (240, 238, 230))), Converter::Done);
    EXPECT_EQ (application.Text(), line);
}

TEST_F (ImageImportTest, OtherEndsLeaveNoProgram)
{
    EXPECT_EQ (Import (drawn (40, 40, square)), Converter::Done);
    EXPECT_EQ (application.Text(), "%\n%\n"); // nothing was to be traced

    options.EdgeDetection = 1;
    // The handler gets a different limit each time, 1, 8, 15 and so on up to 197, so that the stop
    // is tried at many places.
    for (int reports = 1; reports < 200; reports += 7)
    {
        ImpatientHandler handler (reports);
        EXPECT_EQ (Import (drawn (40, 40, square), &handler), Converter::Aborted) << reports;
        // The two % lines of the import above must be gone as well.
        EXPECT_EQ (application.Text(), "");
    }

    // The file has no more than the first four bytes of a PNG signature. It is run directly,
    // because Import would put a proper picture in its place.
    options.File = juce::File (folder.write ("broken.png", "\x89PNG"));
    EXPECT_EQ (Image2GCode (options, application.host).Run (nullptr), Converter::Failed);
    EXPECT_EQ (application.Text(), "");
}

TEST (TracePicture, ReportsEachStep)
{
    ImportImageData options;
    options.Quantize = options.Despeckle = false;
    options.EdgeDetection = 1;
    auto picture = toBuffer (drawn (40, 40, square));
    std::vector<ImgMath::SplineListCls> splines;
    std::map<std::string, double> begins;
    EXPECT_TRUE (tracePicture (picture, options, splines,
                               [&] (const char* step, double done)
                               {
                                   // A step reports many times under one name; emplace keeps the
                                   // first value, the one with which the step begins.
                                   begins.emplace (step, done);
                                   return true;
                               }));
    EXPECT_EQ (begins, (std::map<std::string, double>{
                           {"EdgeDetection Outline", 0}, {"EdgeDetection Split", 1 / 3.0}, {"EdgeDetection Fit", 2 / 3.0}}));

    // With the filters off as well, the list of steps is empty: tracing succeeds at once and must
    // leave the pixels alone.
    options.EdgeDetection = 0;
    const auto before = ImgMath::packPixels (picture);
    EXPECT_TRUE (tracePicture (picture, options, splines, [] (const char*, double) { return true; }));
    EXPECT_EQ (ImgMath::packPixels (picture), before);
}

TEST (TracedSegments, BecomeLinesAndArcs)
{
    ImgMath::SplineSegmentStruct segment;
    segment.p3 = {100, 0, 0};
    std::vector<std::unique_ptr<Kestrovan::Vertex>> vertices;
    EXPECT_TRUE (toVertices (segment, vertices));
    ASSERT_EQ (vertices.size(), 2u);
    EXPECT_EQ (vertices[1]->position.X, 100);

    // A quarter of a circle about 0, 0
    constexpr double handle = 55.228475;
    // The handles are 4/3 · (√2 − 1) ≈ 0.5523 of the radius, the usual choice for a quarter
    // circle. Such a cubic strays from the circle by less than 0.03 at radius 100, well within the
    // 0.1 allowed below.
    segment = {{100, 0, 0}, {100, handle, 0}, {handle, 100, 0}, {0, 100, 0}, ImgMath::SplineSegmentStruct::Cubic, 0};
    EXPECT_TRUE (toVertices (segment, vertices));
    // Two vertices are still there from the line, so more than two shows that the curve gave its
    // own.
    ASSERT_GT (vertices.size(), 2u);
    EXPECT_TRUE (vertices.back()->position.GetXYZ().IsEqualTol (segment.p3, 1e-6));
    for (const auto& vertex : vertices)
        EXPECT_NEAR (vertex->position.GetXYZ().Length(), 100, 0.1);
    EXPECT_TRUE (std::any_of (vertices.begin(), vertices.end(), [] (const auto& vertex) { return vertex->dir == 1; }));
}
