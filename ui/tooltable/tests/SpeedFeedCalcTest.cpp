#include "ui/tooltable/SpeedFeedCalc.h"
#include "settings/Settings.h"

#include <gtest/gtest.h>

namespace
{
constexpr double inch = 25.4, kW = 0.745699872;

class SpeedFeedCalcTest : public testing::Test
{
protected:
    SpeedFeedCalcTest() : before (Settings()) {}
    ~SpeedFeedCalcTest() override { Settings() = before; }

    static ToolTableEntry Tool (int type, double diameter, int material = 3)
    {
        ToolTableEntry tool;
        tool.type = type;
        tool.diameter = tool.shankDiameter = diameter;
        tool.length = 3 * diameter;
        tool.fluteLength = 2 * diameter;
        tool.fluteCount = 2;
        tool.material = material;
        return tool;
    }

    static SpeedFeedCalcCls Calculate (const ToolTableEntry& tool, double depth, double width, int material = 0)
    {
        SpeedFeedCalcCls calc;
        calc.SetTool (tool);
        calc.SetMaterial (material, std::numeric_limits<double>::quiet_NaN());
        calc.cutDepth = depth / inch;
        calc.cutWidth = width / inch;
        calc.Calculate();
        return calc;
    }

    const SettingsStruct before;
};
}

TEST_F (SpeedFeedCalcTest, RecommendsForASideCut)
{
    auto tool = Tool (EndMill, 12.7);
    auto calc = Calculate (tool, 5.08, 2.54);
    EXPECT_NEAR (calc.rpm.value, 6876, 0.1);
    EXPECT_NEAR (calc.feed.value * inch, 1746.5, 0.1);
    EXPECT_NEAR (calc.plunge * inch, 698.6, 0.1);
    EXPECT_NEAR (calc.axialEngagement, 40, 1e-9);
    EXPECT_NEAR (calc.power * kW, 0.1969, 0.0001);
    EXPECT_FALSE (calc.feedLimited);

    tool.fluteCount = 3;
    calc = Calculate (tool, 5.08, 2.54);
    EXPECT_NEAR (calc.feed.value * inch, 2400, 1e-6);
    EXPECT_TRUE (calc.feedLimited);
}

TEST_F (SpeedFeedCalcTest, AWeakSpindleCutsSlowerOrNotAtAll)
{
    const auto tool = Tool (EndMill, 12.7);
    Settings().fsSpindlePow = 0.1;
    auto calc = Calculate (tool, 12.7, 12.7);
    EXPECT_NEAR (calc.rpm.value, 1220, 1);
    EXPECT_NEAR (calc.feed.value * inch, 53, 1);
    EXPECT_NEAR (calc.power * kW, 0.09, 0.005);
    EXPECT_TRUE (calc.powerLimited);

    Settings().fsSpindlePow = 2;
    Settings().fsSpindleTor = 0.3;
    calc = Calculate (tool, 12.7, 12.7);
    for (const double value : {calc.rpm.value, calc.feed.value, calc.plunge, calc.ramp, calc.helix, calc.feedPerRev, calc.power})
        EXPECT_EQ (value, 0);
}

TEST_F (SpeedFeedCalcTest, AWeakSpindleTurnsNoFasterInHighSpeedMachining)
{
    Settings().fsSpindleMin = 6000;
    Settings().motionMaxSpeed = 200; // mm/s
    auto tool = Tool (EndMill, 12);
    tool.fluteCount = 4;
    for (int material = 0; material < materialGroupCount; ++material)
    {
        double rpm[2];
        for (const bool isWeak : {false, true})
        {
            Settings().fsSpindlePow = isWeak ? 2.2 : 0;
            SpeedFeedCalcCls calc;
            calc.SetTool (tool);
            calc.SetMaterial (material, std::numeric_limits<double>::quiet_NaN());
            calc.cutDepth = 12 / inch;
            calc.cutWidth = 4 / inch;
            calc.hsm = true;
            calc.Calculate();
            rpm[isWeak] = calc.rpm.value;
        }
        EXPECT_LE (rpm[1], rpm[0] + 1) << material;
    }
}

TEST_F (SpeedFeedCalcTest, ATapKeepsItsPitch)
{
    Settings().fsSpindleMax = 1000;
    for (const double power : {0.0, 0.05})
    {
        Settings().fsSpindlePow = power;
        const auto calc = Calculate (Tool (TapCut, 12, 1), 20, 1.27, 17);
        EXPECT_NEAR (calc.radialEngagement, 20, 1e-9); // threads per inch
        EXPECT_GT (calc.rpm.value, 0);
        EXPECT_NEAR (calc.feed.value / calc.rpm.value * inch, 1.27, 1e-9);
    }
    Settings().fsSpindlePow = 0;
    EXPECT_NEAR (Calculate (Tool (TapCut, 10, 1), 20, 1.5, 17).torque * 0.00706155, 10.7, 0.1); // Nm
}

TEST_F (SpeedFeedCalcTest, TablesAreReadBetweenTheirDiameters)
{
    EXPECT_NEAR (getChipLoad (0, 6, 0.3), 0.0024, 1e-12);
    EXPECT_NEAR (getChipLoad (17, 6, 0.25), 0.0013, 1e-12);
    EXPECT_NEAR (getChipLoad (30, 6, 6), 0.1, 1e-12);
    EXPECT_EQ (getChipLoad (26, 6, 0.03), getChipLoad (17, 6, 0.0625));
    EXPECT_EQ (getAnnularCutterArea (1.2), 0.818);
    EXPECT_EQ (getAnnularCutterArea (3.2), 0);
    EXPECT_EQ (getSurfaceSpeed (3, 15).speed, 0);
    EXPECT_EQ (getSurfaceSpeed (1, 17).factor, 1.33);
    MaterialDataStruct material;
    EXPECT_FALSE (FillMaterialData (material, 40));
    EXPECT_EQ (material.group, 40);
}

// Whatever is asked for, the machine can do it, or nothing is recommended.
TEST_F (SpeedFeedCalcTest, StaysWithinTheMachine)
{
    struct Spindle
    {
        double minRpm, maxRpm, power, torque;
    };
    int recommended = 0;
    for (const Spindle& spindle : {Spindle{0, 24000, 0, 0}, {0, 24000, 0.1, 0}, {5000, 24000, 0.8, 0.3}, {20, 3000, 15, 100}})
    {
        auto& s = Settings();
        s.fsSpindleMin = spindle.minRpm;
        s.fsSpindleMax = spindle.maxRpm;
        s.fsSpindlePow = spindle.power;
        s.fsSpindleTor = spindle.torque;
        for (int type = 0; type < toolTypeCount; ++type)
            for (int material = 0; material < materialGroupCount; ++material)
                for (const double diameter : {0.0, 0.1, 0.5, 3.0, 12.7, 40.0, 125.0})
                    for (const double depth : {0.0, 0.2, 2.0})
                    {
                        const auto calc = Calculate (Tool (type, diameter), depth * diameter, diameter / 2, material);
                        const double results[] = {calc.rpm.value,  calc.feed.value,           calc.plunge, calc.ramp,
                                                  calc.helix,      calc.removalRate,          calc.power,  calc.torque,
                                                  calc.feedPerRev, calc.surfaceSpeedAdj.value};
                        const auto sound = [] (double value) { return std::isfinite (value) && value >= 0; };
                        const bool fits = std::all_of (std::begin (results), std::end (results), sound) &&
                                          calc.rpm.value <= spindle.maxRpm &&
                                          calc.feed.value * inch <= s.motionMaxSpeed * 60 + 1e-6 &&
                                          (spindle.power == 0 || calc.power * kW <= spindle.power) &&
                                          (calc.rpm.value > 0 || calc.feed.value == 0);
                        ASSERT_TRUE (fits) << type << " in " << material << ", diameter " << diameter << ", depth " << depth
                                           << ", rpm " << calc.rpm.value << ", feed " << calc.feed.value << ", power "
                                           << calc.power << ", removal " << calc.removalRate << ", ramp " << calc.ramp;
                        recommended += calc.feed.value > 0 ? 1 : 0;
                    }
    }
    EXPECT_GT (recommended, 10000);
}
