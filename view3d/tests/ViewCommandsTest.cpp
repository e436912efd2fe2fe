/*
 * Runs the view's commands in the whole application and checks where known points land in the
 * window. Points are given in the work's coordinates, moved by the axis origins and measured from
 * the middle of the view, so a centring command is right when its point comes out near zero.
 * Origins, scene turns and a mirrored, uneven scale are set beforehand, so a command that leaves
 * one of them out misses the middle.
 */
#include "view3d/tests/ViewWindow.h"

namespace
{
class ViewCommandsTest : public ViewWindow
{
protected:
    void SetUp() override
    {
        ViewWindow::SetUp();
        auto& s = Settings();
        s.ui3DAxisOrigin[0] = 30;
        s.ui3DAxisOrigin[2] = -8;
        view().SetSceneOffset (0.1f, 0.2f, 0.3f);
        view().SetSceneScale (1, 2, -1);
        ASSERT_TRUE (Load ("G21 G90 F6000\nG0 X20 Y20\nG1 Z-4\nG1 X120\nG1 Y60\nM2\n"));
        // Away from the work's zero
        ASSERT_TRUE (Run (Command::startCode, CommandArgsStruct::WithText ("G0 X40 Y50 Z6")));
        ASSERT_TRUE (UntilIdle());
    }

    // A point of the machine, from the middle of the view
    static juce::Point<int> FromMiddle (float x, float y, float z)
    {
        // Brought up to date before the camera is copied, since these tests draw no frame of their
        // own after a command.
        context().UpdatePositions();
        const auto& origin = Settings().ui3DAxisOrigin;
        const auto camera = context().GetCamera();
        return PixelOf (x + float (origin[0]), y + float (origin[1]), z + float (origin[2])) -
               juce::Point<int> (camera.viewportWidth / 2, camera.viewportHeight / 2);
    }

    // One pixel is allowed for rounding and for viewports of odd size.
    static bool IsMiddle (juce::Point<int> p) { return std::abs (p.x) <= 1 && std::abs (p.y) <= 1; }
};
}

TEST_F (ViewCommandsTest, BringTheirPointIntoTheMiddle)
{
    for (const CommandID direction : {Command::topView, Command::sideView, Command::frontView, Command::perspectiveView})
    {
        ASSERT_TRUE (Run (direction));
        ASSERT_TRUE (Run (Command::zoomPosition));
        EXPECT_TRUE (IsMiddle (FromMiddle (40, 50, 6))) << "position, " << direction;
        ASSERT_TRUE (Run (Command::zoomPart));
        // The feed moves end between X 20 and 120 and Y 20 and 60, at Z -4, so the middle is (70,
        // 40, -4).
        EXPECT_TRUE (IsMiddle (FromMiddle (70, 40, -4))) << "part, " << direction;
        ASSERT_TRUE (Run (273));
        EXPECT_TRUE (IsMiddle (FromMiddle (0, 0, 0))) << "work zero, " << direction;
    }
}

TEST_F (ViewCommandsTest, ZoomPartShowsALathesPart)
{
    constexpr float half = juce::MathConstants<float>::pi;
    view().SetSceneOffset (half / 2, half, half / 2);
    view().SetSceneScale (1, 1, 1);
    ASSERT_TRUE (Load ("G21 G90 F6000\nG1 X0 Z0\nX20 Z-100\nM2\n"));
    ASSERT_TRUE (Run (Command::topView));
    ASSERT_TRUE (Run (Command::zoomPart));
    // The part is 100 long in Z with its middle at -50. Its end is 50 away, which takes a quarter
    // of the height.
    EXPECT_NEAR (std::abs (FromMiddle (20, 0, -100).x), context().GetCamera().viewportHeight / 4, 2); // it fills half of the view
}

TEST_F (ViewCommandsTest, FollowingThePositionKeepsThePicture)
{
    ASSERT_TRUE (Run (Command::perspectiveView));
    ASSERT_TRUE (Run (Command::zoomPart));
    const auto before = FromMiddle (100, 20, 0);
    // Switched on, then off again; neither change may make the picture jump.
    for (const int following : {1, 0})
    {
        ASSERT_TRUE (Run (Command::followPosition));
        EXPECT_EQ (Settings().displayFollowPosition, following);
        EXPECT_EQ (commands().GetCommand (Command::followPosition)->checked, following != 0);
        const auto moved = FromMiddle (100, 20, 0) - before;
        EXPECT_TRUE (IsMiddle (moved)) << moved.toString();
    }
}

TEST_F (ViewCommandsTest, ShowSwitchesTheirSettings)
{
    ASSERT_TRUE (Run (Command::showGauges));
    // Off is stored as the negative, so the value 7 survives being hidden.
    EXPECT_EQ (Settings().displayGauges, -7);
    EXPECT_FALSE (commands().GetCommand (Command::showGauges)->checked);
    ASSERT_TRUE (Run (Command::showGauges));
    EXPECT_EQ (Settings().displayGauges, 7);
    ASSERT_TRUE (Run (Command::showStoredPositions));
    // One command switches both settings on.
    EXPECT_EQ (Settings().displayG28 + Settings().displayG30, 2);
}
