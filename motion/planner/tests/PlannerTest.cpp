#include "motion/planner/tests/PlannerRig.h"

#include <gtest/gtest.h>

TEST (Planner, RunsALineWithARampOnEachSide)
{
    PlannerRig rig;
    rig.Start ();
    rig.Line ({10}, 600);
    rig.Add (MotionCmd::End);
    ASSERT_TRUE (rig.Run ());
    EXPECT_EQ (rig.planner.GetState (), MotionInterp::StateFinished);

    const auto positions = rig.GetPositions ();
    EXPECT_NEAR ((double)positions.size (), 1400.0, 1.0);
    double top = 0.0;
    for (const auto& p : positions)
        top = std::max (top, p.velocity);
    EXPECT_NEAR (top, 10.0, 1e-9);
    EXPECT_EQ (positions.back ().position[0], 10.0);
}
