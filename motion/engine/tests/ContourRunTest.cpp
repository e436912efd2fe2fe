#include "motion/engine/tests/EngineFixture.h"
#include "motion/engine/tests/ScriptedController.h"

// Programs whose moves wait inside the interpreter: beside a contour, or in a canned cycle.

namespace
{
double distanceToSquare (const std::array<double, 3>& p) // from 10 to 30
{
    const double dx = std::max ({10.0 - p[0], 0.0, p[0] - 30.0}), dy = std::max ({10.0 - p[1], 0.0, p[1] - 30.0});
    return std::hypot (dx, dy);
}

struct ContourRunTest : testing::Test
{
    ContourRunTest()
    {
        auto controller = std::make_unique<ScriptedController> (world.machine);
        machine = controller.get();
        world.Connect (std::move (controller));
    }

    std::vector<std::array<double, 3>> GetPath()
    {
        std::vector<std::array<double, 3>> path;
        for (const auto& call : machine->GetCalls ("Move"))
        {
            std::array<double, 3> point{};
            for (size_t i = 0; i < 3; ++i)
                point[i] = call.steps[i] / world.settings.motorStepsPerUnit[i];
            path.push_back (point);
        }
        return path;
    }

    bool WaitForPause()
    {
        return EngineWorld::WaitFor ([&] { return world.engine.CanResume() && world.engine.IsReadyForCommand(); });
    }

    /** With a tool of 4 mm, and back to X0. */
    void ExpectRoundTheSquare()
    {
        const auto path = GetPath();
        ASSERT_FALSE (path.empty());
        const std::array<double, 3> sides[] = {{8, 25, 0}, {20, 32, 0}, {32, 20, 0}, {20, 8, 0}, {8, 15, 0}};
        for (const auto& side : sides)
            EXPECT_TRUE (std::any_of (path.begin(), path.end(),
                                      [&] (const auto& p) { return std::hypot (p[0] - side[0], p[1] - side[1]) < 0.5; }))
                << side[0] << " " << side[1];
        for (size_t i = 0; i < path.size(); ++i)
        {
            EXPECT_GT (distanceToSquare (path[i]), 1.95);
            if (i > 0)
                EXPECT_LT (std::hypot (path[i][0] - path[i - 1][0], path[i][1] - path[i - 1][1]), 3.0) << "a jump at " << i;
        }
        EXPECT_NEAR (world.X(), 0.0, 0.01);
    }

    EngineWorld world;
    ScriptedController* machine;
};
} // namespace

TEST_F (ContourRunTest, StopsInsideAContourLeaveItWhole)
{
    world.Load ("G21 G90 G61 F6000\nG41.1 D4\nG1 X10 Y20\nY30\nM0\nX30\no100 call\n(msg,Half) X10\nM62 P1 Q1\nG9\nY20\nG40\n"
                "G0 X0 Y0\nM2\no100 sub\nG1 Y10\no100 endsub\n");
    ASSERT_TRUE (world.Start());
    ASSERT_TRUE (WaitForPause());
    EXPECT_TRUE (world.engine.RequestResume());
    ASSERT_TRUE (world.WaitForEnd());
    EXPECT_EQ (world.dialogs.GetTexts().joinIntoString ("; "), "Half");
    EXPECT_EQ (machine->GetCalls ("Output").size(), 1u);

    ExpectRoundTheSquare();
}

TEST_F (ContourRunTest, ACommandAtAPauseLeavesTheContourAlone)
{
    world.Load ("G21 G90 G61 F6000\nG41.1 D4\nG1 X10 Y20\nY30\nM0\nX30\nY10\nX10\nY20\nG40\nG0 X0 Y0\nM2\n");
    ASSERT_TRUE (world.Start());
    ASSERT_TRUE (WaitForPause());
    ASSERT_TRUE (world.Run ("G40 M62 P1 Q1"));
    ASSERT_TRUE (EngineWorld::WaitFor ([&] { return world.done == 1; }));
    ASSERT_TRUE (WaitForPause());
    EXPECT_TRUE (world.engine.RequestResume());
    ASSERT_TRUE (world.WaitForEnd());
    ExpectRoundTheSquare();
}

TEST_F (ContourRunTest, SingleStepStopsAfterEachHole)
{
    world.settings.singleStepEnabled = 1;
    world.Load ("G21 G90 G98 F6000\nG0 Z5\nG81 X10 Z-2 R1\nX20\nM2\n");
    ASSERT_TRUE (world.Start());
    std::vector<double> stops;
    for (int i = 0; i < 10 && WaitForPause(); ++i)
    {
        stops.push_back (world.X());
        stops.push_back (world.Z());
        EXPECT_TRUE (world.engine.RequestResume());
        if (EngineWorld::WaitFor ([&] { return world.engine.IsIdle(); }, 0.5))
            break;
    }
    ASSERT_TRUE (world.WaitForEnd());
    EXPECT_EQ (stops, (std::vector<double>{0, 5, 10, 5, 20, 5}));
}
