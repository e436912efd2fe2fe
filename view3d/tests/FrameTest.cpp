/*
 * Draws small programs in a view window and checks the picture, the line found under the pointer,
 * the number of draw calls and that the machine can be stopped during a frame. The tests load a
 * program, bring it into view with commands and Draw, and then compare single pixels or counters.
 * Settings that would blend with or cross the path are switched off for every test.
 */
#include "view3d/tests/ViewWindow.h"

namespace
{
class FrameTest : public ViewWindow
{
protected:
    void SetUp() override
    {
        ViewWindow::SetUp();
        // Full opacity, without grid and extents, lets a pixel be compared with an exact colour.
        Settings().ui3DAlpha = Settings().ui3DAlphaTrav = 1;
        Settings().displayExtents = Settings().displayGrid = 0;
    }

    // Seen from above, the whole part
    static void ShowPart()
    {
        Run (Command::topView);
        Run (Command::zoomPart);
        Draw();
    }

    static void PointAt (juce::Point<int> p)
    {
        // The pick counts its rows from the bottom, the point from the top. It is only a request,
        // so a frame is drawn before the hover line is read.
        context().RequestHoverPick (p.x, context().GetCamera().viewportHeight - p.y);
        Draw();
    }
};

const char* const square = "G21 G90 F6000\nG0 X20 Y20\nG1 X120\nG1 Y120\nG0 X20\nG1 Y20\nM2\n";
constexpr uint32_t traverse = 0xff008080, feed = 0xfff5deb3;
}

TEST_F (FrameTest, ShowsThePathInItsColoursAndPicksItsLines)
{
    ASSERT_TRUE (Load (square));
    ShowPart();
    const struct
    {
        float x, y;
        uint32_t colour;
        int line;
    } cases[] = {{70, 20, feed, 2}, {120, 70, feed, 3}, {70, 120, traverse, 4}, {20, 70, feed, 5}, {70, 70, 0xff141b21, -1}};
    for (const auto& c : cases)
    {
        const auto at = PixelOf (c.x, c.y, 0);
        EXPECT_TRUE (Shows (juce::Colour (c.colour), at)) << c.line;
        PointAt (at);
        EXPECT_EQ (context().GetHoverLine(), c.line);
    }
}

TEST_F (FrameTest, ScaledDisplaysPickTheSameLine)
{
    juce::Desktop::getInstance().setGlobalScaleFactor (2);
    ASSERT_TRUE (Load (square));
    ShowPart();
    // The window takes its new size in its own time.
    EXPECT_TRUE (Until (
        []
        {
            PointAt (PixelOf (120, 70, 0));
            return PictureScale() == 2 && context().GetHoverLine() == 3;
        }));
    // The scale factor belongs to the whole process and would otherwise carry over into later
    // tests.
    juce::Desktop::getInstance().setGlobalScaleFactor (1);
}

TEST_F (FrameTest, AHiddenViewComesBackWhole)
{
    ASSERT_TRUE (Load (square));
    ShowPart();
    panel->setVisible (false);
    Wait (0.1);
    panel->setVisible (true);
    EXPECT_TRUE (Until (
        []
        {
            Draw();
            return Shows (juce::Colour (feed), PixelOf (70, 20, 0));
        }));
    // Once the program is closed its line has to disappear, which shows that the pixel seen before
    // was not a leftover picture.
    ASSERT_TRUE (Run (Command::closeProgram));
    Draw();
    EXPECT_FALSE (Shows (juce::Colour (feed), PixelOf (70, 20, 0)));
}

TEST_F (FrameTest, WhatTheMachineHasDoneHasItsOwnColour)
{
    ASSERT_TRUE (Load ("G21 G90 F600\nG0 X20 Y20\nG1 X30\nG1 Y120\nG1 X40\nM2\n"));
    ShowPart();
    ASSERT_TRUE (Run (Command::start));
    ASSERT_TRUE (Until ([] { return engine().GetLastLine() == 3; }));
    Draw();
    EXPECT_TRUE (Shows (juce::Colour (Settings().ui3DColorToolpathCompleted), PixelOf (25, 20, 0)));
    EXPECT_TRUE (Shows (juce::Colour (feed), PixelOf (35, 120, 0)));
    commands().machine_Stop();
    EXPECT_TRUE (UntilIdle());
}

TEST_F (FrameTest, AFrameCostsAFixedNumberOfCallsForEachBlock)
{
    Draw (1); // before its first frame the toolkit may not have loaded the functions
    // Buffers are made by a function that each context gives anew.
    static decltype (&*juce::gl::glBufferData) bufferData;
    // The lambda cannot capture anything if it is to become a plain function pointer, so the real
    // function is kept in a static variable and called from there.
    bufferData = std::exchange (
        const_cast<decltype (bufferData)&> (juce::gl::glBufferData),
        +[] (GLenum target, GLsizeiptr size, const void* data, GLenum usage)
        {
            ++WatchedGL::uploads;
            bufferData (target, size, data, usage);
        });
    const auto drawsFor = [] (int lines)
    {
        juce::MemoryOutputStream program;
        program << "G21 G90 F6000\n";
        // The points fill rows of a hundred: i = 12345 gives X45 Y23.
        for (int i = 0; i < lines; ++i)
            program << "G1 X" << i % 100 << " Y" << i / 100 % 100 << "\n";
        EXPECT_TRUE (Load (program.toString()));
        Draw (3);
        EXPECT_EQ (WatchedGL::frameUploads, 0) << lines;
        return WatchedGL::frameDraws.load();
    };
    // The draws may grow with blocks of the path but not with its lines: 60000 lines cost as many
    // calls as 10, and 140000 just two more. Nor may a settled frame upload anything.
    const int small = drawsFor (10);
    EXPECT_EQ (drawsFor (60000), small);
    EXPECT_EQ (drawsFor (140000), small + 2);
}

TEST_F (FrameTest, StopAnswersWhileAFrameDraws)
{
    ASSERT_TRUE (Load ("G21 G90 F100\nG1 X100\nM2\n"));
    ASSERT_TRUE (Run (Command::start));
    ASSERT_TRUE (Until ([] { return commands().IsControllerRunning(); }));

    // Static, so that they outlive the test if an assertion ends it while the frame still waits on
    // them.
    static std::atomic<bool> drawing, stopped;
    drawing = stopped = false;
    WatchedGL::AtFrameEnd (
        []
        {
            drawing = true;
            // At most 10000 sleeps of a millisecond, so a failing test cannot hold the frame for
            // good.
            for (int i = 0; i < 10000 && ! stopped; ++i)
                Clock::Sleep (1);
            drawing = false;
        });
    view().Repaint();
    ASSERT_TRUE (Until ([] { return drawing.load(); }));
    // These calls are made while the frame is held up; none of them may wait for its end.
    view().SetCameraPan (1, 2);
    context().SetSelectionMarker (true, {});
    context().UpdatePositions();
    ASSERT_TRUE (Run (Command::stop));
    EXPECT_TRUE (UntilIdle());
    // Still true only if the frame was held through all of the above, including the stop.
    // Otherwise the test would have proved nothing.
    EXPECT_TRUE (drawing);
    stopped = true;
}
