/*
 * Checks the type registry, the units of the panels, and the machines' conversions against worked
 * values. The tests share one registry, which holds the direct mapping from its static
 * registration. Items that a test adds leave it at the end of their scope, so the tests don't
 * depend on their order. expectPair checks a position in both directions.
 */
#include "motion/kinematics/Kinematics_Trivial.h"
#include "motion/kinematics/ParallelKinematics.h"
#include "motion/kinematics/RotaryKinematics.h"

#include <gtest/gtest.h>

TEST (Kinematics, DirectMappingIsRegistered)
{
    auto* item = KinematicsItem::Find (1);
    ASSERT_NE (item, nullptr);
    EXPECT_EQ (KinematicsItem::FindByName ("TRIVIAL"), item);
    EXPECT_EQ (KinematicsItem::FindByName (""), nullptr);
    EXPECT_EQ (KinematicsItem::GetCurrent (7), item);
    // The type has no parameters, so this write is dropped, and the reads past the end below give
    // 0 and an empty string.
    item->SetParameter (0, 5.0);
    EXPECT_EQ (item->GetParameters().size(), 0);
    EXPECT_EQ (item->GetParameter (0), 0.0);
    EXPECT_TRUE (item->GetParameterName (0).isEmpty());
}

TEST (Kinematics, RegistryKeepsItsOrder)
{
    using Item = KinematicsItemStore<Kinematics_Trivial>;
    const auto ids = []
    {
        std::vector<int> result;
        for (auto* item : KinematicsItem::GetRegistry())
            result.push_back (item->id);
        return result;
    };
    // Registered before the smaller ids, to show that the list sorts on insertion. It lives on the
    // heap so that the test can remove it while the others remain.
    auto fifty = std::make_unique<Item> (50, "a", "", "Arm", "Base");
    Item thirty (30, "b", ""), second (30, "c", "");
    EXPECT_EQ (ids(), (std::vector<int>{1, 30, 30, 50}));
    // Of the two items with id 30, the one registered first is found.
    EXPECT_EQ (KinematicsItem::Find (30), &thirty);
    EXPECT_EQ (fifty->GetParameterCount(), 2);
    fifty->SetParameter (1, 2.5);
    EXPECT_EQ (fifty->GetParameter (1), 2.5);
    fifty.reset();
    EXPECT_EQ (ids(), (std::vector<int>{1, 30, 30}));
}

TEST (Kinematics, PanelConvertsUnits)
{
    Kinematics_TrivialComp panel;
    panel.SetUnits (1);
    EXPECT_EQ (panel.MmToUnit (25.4), 1.0);
    EXPECT_EQ (panel.GetUnitsText(), "in");
    // Only 1 means inches; 2 falls back to millimetres and leaves the value alone.
    panel.SetUnits (2);
    EXPECT_EQ (panel.UnitToMm (25.4), 25.4);
    EXPECT_EQ (panel.GetUnitsText(), "mm");
}

namespace
{
using Values = std::array<double, 9>;

// Values left out of a list are 0. A failed ASSERT leaves this helper alone, so the caller goes on
// with its next pair.
void expectPair (const KinematicsBase& kinematics, const Values& axis, const Values& motor, double tolerance = 1e-9)
{
    Values result{};
    ASSERT_TRUE (kinematics.AxisToMotor (axis.data(), result.data()));
    for (size_t i = 0; i < 9; ++i)
        EXPECT_NEAR (result[i], motor[i], tolerance) << i;
    ASSERT_TRUE (kinematics.MotorToAxis (motor.data(), result.data()));
    for (size_t i = 0; i < 9; ++i)
        EXPECT_NEAR (result[i], axis[i], tolerance) << i;
}
} // namespace

TEST (Kinematics, ConvertsThereAndBack)
{
    expectPair (Kinematics_RotaryC(), {10, 0, 3, 0, 0, 90, 0, 0, 9}, {0, 10, 3, 0, 0, 90, 0, 0, 9});
    expectPair (Kinematics_HBot(), {20, 10, 3, 0, 0, 0, 2, 1}, {30, 10, 3, 0, 0, 0, 3, 1});
    expectPair (Kinematics_Bipod(), {50, 50, 3}, {70.71067811865476, 70.71067811865476, 3});
    // The tolerance is wider because ArmAngle uses a triangle constant rounded to six digits,
    // while MotorToAxis works with the full root of 3.
    expectPair (Kinematics_Tripod(), {0, 0, -133.25639042803226, 7}, {0, 0, 0, 7}, 1e-4);
    expectPair (Kinematics_TripodLinear(), {0, 0, 0, 7}, {167.03293088490065, 167.03293088490065, 167.03293088490065, 7});
    expectPair (Kinematics_TripodLinear(), {10, -20, 5}, {156.6575, 171.4174, 182.4972}, 1e-4);

    // Three different angles would reveal arms that are swapped or turned the wrong way between
    // the two directions; equal angles would not.
    const Kinematics_Tripod tripod;
    const Values angles{10, 20, 30};
    Values point, back;
    ASSERT_TRUE (tripod.MotorToAxis (angles.data(), point.data()));
    ASSERT_TRUE (tripod.AxisToMotor (point.data(), back.data()));
    for (size_t i = 0; i < 3; ++i)
        EXPECT_NEAR (back[i], angles[i], 1e-4);
}

TEST (Kinematics, PositionsOutOfReachAreRefused)
{
    Kinematics_Bipod bipod, flat;
    flat.SetParameters ({0.0});
    const Values shortWires{10, 10}, zero{}, far{500, 0, -100};
    Values result;
    // A marker value: it is still there after the five refusals, so they left the first output
    // alone.
    result.fill (1.5);
    EXPECT_FALSE (bipod.MotorToAxis (shortWires.data(), result.data()));
    EXPECT_FALSE (flat.AxisToMotor (far.data(), result.data()));
    EXPECT_FALSE (Kinematics_Tripod().AxisToMotor (zero.data(), result.data()));
    EXPECT_FALSE (Kinematics_Tripod().AxisToMotor (far.data(), result.data()));
    EXPECT_FALSE (Kinematics_TableAB().AxisToMotor (zero.data(), result.data()));
    EXPECT_EQ (result[0], 1.5);

    // The first tower is 140 away and within the rod of 200. The other two stand at Y -55, at
    // least 305 away, so their heights are NaN, while the fourth value still passes.
    const Values besideTower{0, 250, 5, 7};
    EXPECT_FALSE (Kinematics_TripodLinear().AxisToMotor (besideTower.data(), result.data()));
    EXPECT_TRUE (std::isfinite (result[0]) && std::isnan (result[1]) && std::isnan (result[2]));
    EXPECT_EQ (result[3], 7);
}

TEST (Kinematics, ParametersPassThroughThePanel)
{
    Kinematics_TripodLinear tripod;
    juce::Array<double> values;
    auto* panel = tripod.GetComponent();
    panel->SetUnits (1);
    // In inches these are 10, 1 and 4, which fit the sliders' steps. The three rows without a
    // value show 0, and reading back gives six values.
    panel->SetParameters ({254.0, 25.4, 101.6});
    panel->GetParameters (values);
    ASSERT_EQ (values.size(), 6);
    tripod.SetParameters (values);
    values.clear();
    tripod.GetParameters (values);
    ASSERT_EQ (values.size(), 3);
    EXPECT_NEAR (values[2], 101.6, 1e-9);

    Kinematics_RotaryA a;
    // The type takes one value, so two change nothing and the distance stays 0. The array still
    // held 254 in front, so the 0 read below was written by GetParameters.
    a.SetParameters ({5.0, 6.0});
    a.GetParameters (values);
    EXPECT_EQ (values[0], 0.0);
}
