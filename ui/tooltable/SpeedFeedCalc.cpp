/*
 * Works out spindle speed, feeds, power, torque and deflection for one tool in one material.
 * SetTool and SetMaterial come first, then Calculate, which corrects the table values for the cut
 * and hands them to UpdateSpeedFeed and LimitPower. The methods pass their results on through
 * members, so their order counts. A value marked `fixed` is kept and the others are derived around
 * it; the limits use the same mark to hold what they have cut down. Lengths are in inches, feeds
 * in inches a minute and power in HP.
 */
#include "ui/tooltable/SpeedFeedCalc.h"

#include "core/Units.h"
#include "settings/Settings.h"

namespace
{
constexpr double inchesPerFoot = 12;
// Power is torque times rpm over this: 100 ounce-inches at 10000 rpm is 0.99 HP.
constexpr double torquePerPower = 1008480; // ounce-inches at one HP and one turn a minute
// 1000 kW in HP, used when the settings give no power, so that LimitPower needs no case of its own
// for it.
constexpr double noPowerLimit = 1341.022;
constexpr double leastChipLoad = 0.00001;

double degrees (double radians)
{
    return radians * 180 / pi;
}

double radians (double angle)
{
    return angle * pi / 180;
}

double square (double x)
{
    return x * x;
}

// A straight line from one value to another.
double between (double x, double x0, double x1, double y0, double y1)
{
    // Nothing is clamped, so callers keep x in range themselves, and x0 must differ from x1.
    return y0 + (y1 - y0) * (x - x0) / (x1 - x0);
}
}

// Keeps a copy with the lengths turned from mm into inches, as the tables need them: 12.7 becomes
// 0.5. A further length used in the formulas has to join the list below.
void SpeedFeedCalcCls::SetTool (const ToolTableEntry& newTool)
{
    tool = newTool;
    for (double* length :
         {&tool.diameter, &tool.shankDiameter, &tool.totalLength, &tool.length, &tool.fluteLength, &tool.cornerRadius})
        *length /= mmPerInch;
}

// A group past the end leaves the present material alone, and a hardness that isn't finite leaves
// the default one.
void SpeedFeedCalcCls::SetMaterial (int group, double hardness)
{
    if (group >= materialGroupCount)
        return;
    FillMaterialData (material, group);
    if (! std::isfinite (hardness))
        return;
    // Janka is taken as given, Brinell is held within the range of the material: 300 in low carbon
    // steel becomes 260. GetSurfaceSpeed relies on that for its straight line.
    if (material.jankaDefault >= 0)
        material.janka = hardness;
    else
        material.hardness = std::min (std::max (hardness, material.minBhn), material.maxBhn);
}

SpeedFeedCalcCls::Limits SpeedFeedCalcCls::ReadLimits()
{
    const auto& s = Settings();
    Limits limits{};
    limits.maxRpm = s.fsSpindleMax;
    // With a maximum of 0, which means no limit in UpdateSpeed, the minimum drops out as well.
    limits.minRpm = std::min (s.fsSpindleMin, s.fsSpindleMax);
    limits.power = s.fsSpindlePow > 0 ? s.fsSpindlePow / 0.745699872 : noPowerLimit;
    // From newton metres to ounce-inches: 1 becomes 141.6. 0 stays 0 and means no torque limit.
    limits.torque = s.fsSpindleTor / 0.0070615518333333;
    limits.feed = s.motionMaxSpeed * 60 / mmPerInch;
    // From mm/s² to g, the unit UpdateDerivedFeeds compares in.
    limits.acceleration = s.motionMaxAcceleration * 0.00010197162129779;
    limits.speedAdjust = s.fsSpindleAdj / 100.0;
    limits.chipLoadAdjust = s.fsLoadAdj / 100.0;
    return limits;
}

// Returns false before it touches speeds and feeds when the tool has no rule, no cutting diameter
// or no flutes. Marks such as `fixed`, rpmLimited and feedLimited are set on the way and not
// cleared here, so they last into the next call unless the caller resets them.
bool SpeedFeedCalcCls::Calculate()
{
    PrepareTool();
    cutting = getToolCutting (tool);
    limits = ReadLimits();
    FindEngagement();
    // Written as "not greater than 0" so that NaN is refused too. A ball nose at depth 0 ends
    // here.
    if (cutting.toolClass < 0 || ! (std::min (effDiameter, tool.diameter) > 0) || tool.fluteCount < 1)
        return false;

    if (! surfaceSpeed.fixed)
        surfaceSpeed.value = GetSurfaceSpeed();
    double speed = surfaceSpeed.value * (profile < 100 ? 0.9 : 1) * limits.speedAdjust * GetWidthFactor();
    double load = GetChipLoad();
    if (Is (CenterDrill))
    {
        load /= 1.7;
        speed *= 0.8;
    }
    else if (Is ({SpotDrill, SpadeDrill}))
        load *= LookupChipLoad (2, false) / LookupChipLoad (1, false);
    else if (Is (Reamer))
    {
        load *= 2;
        speed *= 0.5;
    }
    if (! surfaceSpeedAdj.fixed)
        surfaceSpeedAdj.value = speed;
    if (! chipLoadAdj.fixed)
        chipLoadAdj.value = load;

    FindChipThinning();
    // The constant is the formula at a ratio of 1, 1.46 * sqrt (1 / 1.5), so the speed doesn't
    // jump where the cases meet.
    hsmSpeedFactor = ! hsm || ! Is (highSpeedTools) ? 1
                     : engagementRatio > 1          ? 1.46 * std::sqrt (engagementRatio / 1.5)
                                                    : 1.19208500815448;
    UpdateSpeedFeed();
    LimitPower();
    torque = rpm.value > 0 ? power * torquePerPower / rpm.value : 0;
    deflection = GetDeflection();
    return true;
}

// Makes 90 stand for no taper, as later tests ask for less than 90, and overrides the flute count
// where the type decides it. It has to run before FindEngagement reads the angle.
void SpeedFeedCalcCls::PrepareTool()
{
    if (Is (ToolTypes (SlotMill, ThreadMill) | AnnularCutter | drills | turningTools))
        tool.taperAngle = 90;
    else if (tool.taperAngle < 1)
        tool.taperAngle = 90;
    if (Is ({TwistDrill, Reamer}))
        tool.fluteCount = 2;
    else if (Is ({TapCut, TurnThreadInternal}))
        tool.fluteCount = 1;
}

// For taps cutWidth is the pitch, and turning tools take it as their effective diameter.
void SpeedFeedCalcCls::FindEngagement()
{
    if (cutWidth == 0)
        cutWidth = tool.diameter;

    effDiameter = tool.diameter;
    const double radius = tool.diameter / 2;
    // Within its radius a ball cuts on a smaller circle: 0.5 inch wide and 0.1 deep it is 2 * sqrt
    // (0.0625 - 0.0225) = 0.4.
    if (Is (BallNose) && cutDepth <= radius)
        effDiameter = 2 * std::sqrt (square (radius) - square (radius - cutDepth));
    else if (Is (BallNose) && tool.taperAngle < 90)
        effDiameter =
            std::max (0.0, tool.diameter - 2 * std::tan (radians (tool.taperAngle / 2.0)) * (tool.fluteLength - cutDepth));
    else if (Is (turningTools))
        effDiameter = cutWidth;
    if (! Is (turningTools))
        cutWidth = std::min (cutWidth, effDiameter);

    axialEngagement = cutDepth / effDiameter * 100;
    // One over the pitch is threads an inch: 0.05 gives 20.
    if (Is (taps))
        radialEngagement = cutWidth > 0 ? 1 / cutWidth : 0;
    else
        radialEngagement = std::min (100.0, cutWidth / effDiameter * 100);
}

// ---- Speed and chip load of the tables, corrected ----

double SpeedFeedCalcCls::GetSurfaceSpeed() const
{
    const auto [tableSpeed, coolantFactor] = ::getSurfaceSpeed (material.group, cutting.toolClass);
    double speed = tableSpeed;
    if (Is (ToolTypes (SlotMill) | ToolTypes (TurnGrooveExternal, TurnGrooveInternal)))
        speed *= 0.75;
    else if (Is ({TurnThreadExternal, TurnThreadInternal}))
        speed *= 0.6;

    // The softest material gains half the swing, the hardest loses as much, and the middle stays.
    // For an uncoated carbide end mill in low carbon steel, 350 ft/min and a spread of 100 give a
    // swing of 70, so 385 at 90 Brinell and 315 at 260.
    if (HasHardness() && material.hardness != 0)
    {
        const bool hardTool = tool.material == carbide || tool.material == diamond;
        const double spread = hardTool ? material.speedSpreadCarbide : material.speedSpreadHss;
        speed += between (material.hardness, material.minBhn, material.maxBhn, 0.5, -0.5) * std::min (0.7 * spread, 0.4 * speed);
    }
    return tool.coolant == 3 ? speed * coolantFactor : speed;
}

// A wide cut is 5 % slower.
double SpeedFeedCalcCls::GetWidthFactor() const
{
    if (! Is (mills))
        return 1;
    const double free = Is (SlotMill) || (! HasHardness() && ! surfaceSpeed.fixed) ? 1 : 0.65;
    const double excess = cutWidth / tool.diameter - free;
    // With 0.65 free, a full width takes off 0.35 / 0.35 * 0.05, and 0.825 of the diameter half of
    // that.
    return excess < 0 ? 1 : 1 - excess / 0.35 * 0.05;
}

// A fixed chip load skips the table and its corrections, except that for slot mills. With `store`
// the result becomes the base in chipLoad.value, which GetLeastChipLoad reads later; calls that
// just need a ratio pass false so as not to overwrite it.
double SpeedFeedCalcCls::LookupChipLoad (int row, bool store)
{
    double load = chipLoad.value;
    if (! chipLoad.fixed)
    {
        if (row == 18)
            load = tool.diameter <= 1 ? 0.003 : tool.diameter <= 2.5 ? 0.004 : 0.005;
        else
            load = material.group < materialGroupCount ? ::getChipLoad (material.group, row, tool.diameter) : leastChipLoad;

        if (Is (SlotMill))
            load = tool.material <= highSpeedSteel ? 0.0012 : 0.00085;
        else if (Is (ThreadMill))
            load *= 0.6 * material.threadMillFactor;
        else if (Is (SpotDrill))
            load *= 2;
        else if (Is ({TurnGrooveExternal, TurnThreadInternal}))
            load *= 0.35;

        // The pieces meet at their ends: 1.25 near 0, 1 at 1000, 0.75 at 2500 and 0.5 at 5000, so
        // 1750 gives 0.875. 0 means not given and changes nothing.
        const double janka = material.janka;
        if (janka > 5000)
            load *= 0.5;
        else if (janka > 2500)
            load *= between (janka, 2500, 5000, 0.75, 0.5);
        else if (janka >= 1000)
            load *= between (janka, 1000, 2500, 1, 0.75);
        else if (janka > 0)
            load *= between (janka, 0, 1000, 1.25, 1);

        if (store)
            chipLoad.value = load;
        if (Is ({InsertMill, FaceMill}) && tool.cornerRadius > 0.03)
            load *= 1.25;
    }
    return Is (SlotMill) ? GetSlotChipLoad (load) : load;
}

double SpeedFeedCalcCls::GetSlotChipLoad (double base) const
{
    struct Slot
    {
        double width, soft, hard; // up to this width
    };
    // The widths must ascend, as the first one above cutWidth wins. From 4.92 on no row fits, and
    // the factor of 0 leaves the lower bound of 0.0001 below.
    constexpr Slot slots[] = {{0.5, 12, 10},  {0.7, 9.6, 8},  {1, 7.2, 6},   {1.34, 6, 5},
                              {1.85, 4.8, 4}, {3.15, 3.6, 3}, {4.92, 2.4, 2}};
    double factor = 0;
    for (const auto& slot : slots)
        if (cutWidth < slot.width)
        {
            factor = material.maxBhn <= 150 ? slot.soft : slot.hard;
            break;
        }
    const double load = std::max (std::min (1.5, pi * tool.diameter * factor / tool.fluteCount) * base, 0.0001) / 3.25;
    return cutDepth < 0.031 ? load / 2 : load;
}

double SpeedFeedCalcCls::GetChipLoad()
{
    constexpr double smallDiameter = 0.0625;
    const int row = cutting.chipLoadRow;
    if (row < 0)
        return leastChipLoad;

    double load = LookupChipLoad (row, true);
    if (tool.diameter < smallDiameter)
    {
        // Below 0.0625 the table stays at its first column, so the load is scaled with the
        // diameter here. At 0.01 inch in low carbon steel, row 6 has 0.0004 and `relative` is 1,
        // so 0.01 * 0.0201 = 0.0002 wins.
        const double relative = load / LookupChipLoad (6, false);
        load = std::min (load, relative * tool.diameter * (material.maxBhn <= 561 ? 0.0201 : 0.0134));
    }

    const double pcd = material.pcdFactor;
    if (pcd > 0 && cutting.toolClass == 15)
        load *= pcd;
    else if (pcd > 0 && cutting.toolClass == 3)
        load *= pcd * (pcd <= 1 ? 0.84 : 0.5);

    if (Is (SerratedMill))
        load *= 1.38;
    else if (Is (Chamfer))
        load *= 0.8;
    else if (Is (VBit))
        load *= 0.25;
    else if (Is (DoveTail))
        load /= 3;
    load *= GetDepthFactor();

    const double least = GetLeastChipLoad();
    // Profile 1 gives the least load and 100 the full one, so 50.5 is halfway. Raising the upper
    // end to `least` keeps the line from falling when a deep cut has made the load smaller than
    // that.
    if (profile < 1)
        load = least;
    else if (profile > 100)
        load = std::max (load, least);
    else
        load = between (profile, 1, 100, least, std::max (load, least));

    if (Is ({EndMill, ParabolicDrill}) && tool.coolant >= 2)
        load *= 1.15;
    // The floor comes after the adjustment, so turning the load down can't pass it.
    return std::max (load * limits.chipLoadAdjust, least);
}

// A deep cut takes less.
double SpeedFeedCalcCls::GetDepthFactor() const
{
    const double depth = axialEngagement;
    if (Is (TwistDrill))
        return depth < 300    ? 1
               : depth < 500  ? between (depth, 300, 500, 1, 0.9)
               : depth < 700  ? between (depth, 500, 700, 0.9, 0.8)
               : depth < 1500 ? between (depth, 700, 1500, 0.8, 0.1)
                              : 0.1;
    if (Is (ParabolicDrill) || cutWidth / tool.diameter * 100 < 20)
        return 1;

    const double soft = HasHardness() ? 1 : 1.4;
    // From 100 to 200 % the smaller of two lines counts, since 1.4 * 0.9 = 1.26 would raise the
    // load of a deep cut. From 700 % on the 0 leaves the load to the floor in GetChipLoad.
    return depth < 50    ? 1
           : depth < 100 ? between (depth, 50, 100, 1, 0.9)
           : depth < 200 ? std::min (between (depth, 100, 200, 1, 0.9), between (depth, 100, 200, 0.9, 0.5) * soft)
           : depth < 300 ? between (depth, 200, 300, 0.5, 0.4) * soft
           : depth < 400 ? between (depth, 300, 400, 0.4, 0.3) * soft
           : depth < 700 ? between (depth, 400, 700, 0.3, 0.2) * soft
                         : 0;
}

// Below it the tool rubs.
double SpeedFeedCalcCls::GetLeastChipLoad() const
{
    // Needs the base load that LookupChipLoad has stored. With 5 it is 22 % of it, so 0.003 gives
    // 0.00066, and from 0.005 up the cap holds.
    const double part = ! HasHardness() ? 40 : effDiameter >= 0.125 ? 5 : 3;
    return std::min (1.1 * chipLoad.value / part, 0.0011);
}

// Chips get thinner than the feed a tooth where the edge meets the material at an angle.
void SpeedFeedCalcCls::FindChipThinning()
{
    chipThinning = 1;
    // At half the diameter the formula gives 1, so it sets in without a jump. A 0.5 inch tool
    // cutting 0.05 wide gets 0.25 / sqrt (0.45 * 0.05) = 1.67.
    if (cutWidth > 0 && cutWidth < effDiameter / 2)
        chipThinning = effDiameter / 2 / std::sqrt ((effDiameter - cutWidth) * cutWidth);
    if (Is (highSpeedTools))
    {
        const double radius = Is (BallNose) ? effDiameter / 2 : tool.cornerRadius;
        if (cutDepth > 0 && cutDepth <= radius)
        {
            const double thinning = radius / std::sqrt (2 * radius * cutDepth - square (cutDepth));
            chipThinning = std::max (chipThinning, std::isfinite (thinning) ? thinning : 1);
        }
        if (tool.taperAngle < 90)
            chipThinning /= std::sin (radians (tool.taperAngle));
    }

    const auto angle = [this] (double diameter, double extra)
    {
        // The arc of contact in degrees. A NaN from the arc cosine fails the comparison below and
        // becomes 180.
        const double whole = degrees (std::acos ((diameter / 2 - cutWidth) / (diameter / 2))) + extra;
        return whole < 180 ? std::floor (whole) : 180;
    };
    // A 0.5 inch tool cutting 0.05 wide gives 126 / 36 = 3.5, and a full slot 1. An arc rounded
    // down to 0 gives infinity, which the cap turns into 5.
    engagementRatio = std::min (5.0, angle (effDiameter, 90) / angle (tool.diameter, 0));
}

// ---- Speed and feed within the limits ----

void SpeedFeedCalcCls::UpdateSpeedFeed()
{
    // The feed needs the rpm, the removal rate needs the feed, and the power needs the removal
    // rate, so this order must stay.
    UpdateSpeed();
    UpdateFeed();
    UpdateDerivedFeeds();
    removalRate = GetRemovalRate();
    power = GetUnitPower() * removalRate;
}

void SpeedFeedCalcCls::UpdateSpeed()
{
    // 3.82 is about 12 / pi: 350 ft/min at 0.5 inch is 2674 rpm.
    if (! rpm.fixed)
        rpm.value = 3.82 * surfaceSpeedAdj.value / effDiameter * hsmSpeedFactor;

    const bool tooFast = limits.maxRpm > 0 && rpm.value > limits.maxRpm;
    belowMinRpm = rpm.value < limits.minRpm - 1;
    if (! rpm.fixed && (tooFast || belowMinRpm))
    {
        rpm.value = tooFast ? limits.maxRpm : limits.minRpm;
        rpmLimited = true;
    }
    else if (! rpm.fixed)
    {
        // The factor moves into the surface speed and is reset, or it would count again each time
        // LimitPower comes back here.
        if (hsmSpeedFactor != 1 && ! surfaceSpeedAdj.fixed)
        {
            surfaceSpeedAdj.value = rpm.value * effDiameter * pi / inchesPerFoot;
            hsmSpeedFactor = 1;
        }
        return;
    }
    if (! surfaceSpeedAdj.fixed)
    {
        surfaceSpeedAdj.value = effDiameter * pi * rpm.value / inchesPerFoot;
        surfaceSpeedAdjChanged = true;
        hsmSpeedFactor = 1;
    }
}

void SpeedFeedCalcCls::UpdateFeed()
{
    const double teeth = tool.fluteCount;
    if (Is (taps))
    {
        if (! feed.fixed) // what is too fast for the axes can't be tapped: a slower feed would tear the thread
            feed.value = cutWidth * rpm.value <= limits.feed ? cutWidth * rpm.value : 0;
    }
    else if (! feed.fixed)
        feed.value = rpm.value * teeth * chipLoadAdj.value * (Is (highSpeedTools) ? GetFeedFactor() : 1);

    if (limits.feed > 0 && feed.value > limits.feed)
    {
        // Fixed from here on, so later passes keep the feed and derive the chip load from it.
        feed = {limits.feed, true};
        feedLimited = true;
    }

    if (Is (taps))
    {
        if (! chipLoadAdj.fixed)
            chipLoadAdj.value = cutWidth;
        feedPerRev = cutWidth;
        return;
    }
    if (feed.fixed && ! chipLoadAdj.fixed)
    {
        chipLoadAdj.value = feed.value / (rpm.value * teeth) / chipThinning;
        chipLoadAdjChanged = true;
    }
    feedPerRev = chipLoadAdj.value * teeth;
}

// How much further than the thickness of its chip a tooth may go.
double SpeedFeedCalcCls::GetFeedFactor() const
{
    if (! hsm || ! Is (highSpeedTools))
        return chipThinning;
    // 1.22 is again the formula at a ratio of 1, so the cases join.
    return chipThinning * (engagementRatio > 1 ? 1.3 * 1.15 * std::sqrt (engagementRatio / 1.5) : 1.2206623884869503);
}

void SpeedFeedCalcCls::UpdateDerivedFeeds()
{
    const double full = feed.value, teeth = tool.fluteCount;
    plunge = std::min (chipLoadAdj.value * rpm.value, full);
    if (limits.feed > 0)
        plunge = std::min (plunge, limits.feed);

    // The steeper the way down, the closer to the feed of a single tooth.
    const auto onTheWayDown = [&] (double length)
    {
        // 0 is level, 1 straight down. A 0.5 inch tool going 0.5 deep over 1.57 has 17.7 degrees,
        // so 0.196; with 4 teeth a feed of 40 becomes 32.15 + 1.96 = 34.1.
        const double steepness = std::min (1.0, degrees (std::atan (cutDepth / length)) / 90);
        return (1 - steepness) * full + steepness * full / teeth;
    };
    const double around = pi * tool.diameter;
    ramp = onTheWayDown (around);
    const double acceleration = square (ramp) / (tool.diameter / 2) / 1389918.9; // on a circle as wide as the tool
    // Acceleration goes with the square of the feed, so this ends below the limit: at twice the
    // limit the feed is halved and the acceleration quartered.
    if (limits.acceleration > 0 && acceleration > limits.acceleration)
        ramp *= limits.acceleration / acceleration;
    ramp = std::min (ramp, full);
    helix = std::min (full, onTheWayDown (1.5 * around));
}

// ---- Power ----

double SpeedFeedCalcCls::GetRemovalRate() const
{
    const double width = Is (taps) ? tool.diameter : cutWidth, perRev = rpm.value > 0 ? feed.value / rpm.value : 0;
    if (Is ({BallNose, Lollipop}))
    {
        const double radius = tool.diameter / 2, depth = Is (Lollipop) ? std::min (cutDepth, tool.diameter) : cutDepth;
        // The depth within the ball, whose section is a segment of a circle. The rest of the depth
        // counts with straight sides.
        const double round = std::min (radius, depth);
        const double section = square (radius) * std::acos ((radius - round) / radius) -
                               (radius - round) * std::sqrt (2 * radius * round - square (round));
        return feed.value * (width / tool.diameter * section + width * std::max (0.0, depth - radius));
    }
    const double hole = pi / 4 * square (width);
    if (Is (ToolTypes (TwistDrill, InsertDrill) | ToolTypes (SpotDrill, GunDrill)))
        return hole * feed.value;
    if (Is (Reamer))
        return (hole - pi / 4 * square (std::max (0.0, width - 0.008))) * feed.value;
    if (Is (AnnularCutter))
    {
        const double area = getAnnularCutterArea (tool.diameter);
        return (area > 0 ? area : hole) * feed.value;
    }
    // The core of 0.9 of the diameter is taken as already open, so 19 % of the hole is cut.
    if (Is (taps))
        return (hole - pi / 4 * square (0.9 * width)) * feed.value;
    if (Is ({Bore, TurnThreadInternal}))
        return surfaceSpeedAdj.value * inchesPerFoot * perRev * cutDepth;
    return feed.value * cutDepth * width;
}

double SpeedFeedCalcCls::GetUnitPower() const
{
    double unit = material.unitPower;
    if (Is (mills - SlotMill))
    {
        const double engaged = cutDepth > 0 ? cutWidth / tool.diameter : 0;
        unit *= engaged >= 1 ? 1.21 : engaged > 0.66 ? 1.11 : 1;
        unit *= cutting.toolClass == 14 ? 0.9 : 1;
        unit *= Is (SerratedMill) ? 0.9 : 1;
        // Low carbon steel at full width thus needs 1.1 * 1.21 * 0.6 = 0.8 HP for a cubic inch a
        // minute.
        unit *= 0.6;
    }
    else if (Is ({TwistDrill, ParabolicDrill}))
        unit *= material.group == 3 || material.group == 4 ? 1.4 : 0.88;
    return unit;
}

// At the present speed.
double SpeedFeedCalcCls::GetAvailablePower()
{
    // Grows with the rpm: 141.6 ounce-inches give 1.4 HP at 10000.
    const double byTorque = limits.torque * rpm.value / torquePerPower;
    torqueBinding = byTorque > 0 && byTorque < limits.power;
    return torqueBinding ? byTorque : limits.power;
}

// What the spindle can't do is cut slower, then with a smaller feed, then both, and at last not at all.
void SpeedFeedCalcCls::LimitPower()
{
    constexpr int speedSteps = 6;
    // A common budget, so that the loops end even if the power never gets low enough.
    int steps = 100;

    double available = GetAvailablePower();
    const auto markLimited = [this]
    {
        powerLimited = true;
        torqueLimited = torqueBinding;
    };
    const auto slowDown = [&] (double factor)
    {
        // Fixed, so that UpdateSpeed derives the rpm from it and doesn't overwrite it.
        surfaceSpeedAdj = {surfaceSpeedAdj.value * factor, true};
        surfaceSpeedAdjChanged = rpmLimited = true;
        markLimited();
        --steps;
    };

    // Six steps leave 0.735 of the speed. The available power is read again each time, as a torque
    // limit allows less at a lower rpm.
    if (! rpm.fixed)
        for (int step = 0; step < speedSteps && power >= available && ! belowMinRpm; ++step)
        {
            slowDown (0.95);
            UpdateSpeedFeed();
            available = GetAvailablePower();
        }

    const double least = GetLeastChipLoad();
    // Taps are left out because their feed is tied to the pitch. The rpm stays, so the available
    // power does too.
    while (power >= available && steps > 0 && ! Is (taps) && chipLoadAdj.value * GetFeedFactor() > least)
    {
        feed = {feed.value * (feed.fixed ? 0.95 : 0.95 * 0.95), true};
        feedLimited = true;
        markLimited();
        UpdateSpeedFeed();
        --steps;
    }

    while (power >= available && steps > 0 && ! rpm.fixed)
    {
        slowDown (0.9);
        // Matters for a fixed feed, which would load each tooth more as the rpm falls; a free one
        // is worked out anew.
        feed.value *= 0.9;
        UpdateSpeedFeed();
        available = GetAvailablePower();
    }
    if (power >= available)
    {
        markLimited();
        GiveUp();
    }
}

// With rpm and power at 0, Calculate then gets 0 for torque and deflection too.
void SpeedFeedCalcCls::GiveUp()
{
    for (auto* value : {&surfaceSpeedAdj, &chipLoadAdj, &feed, &rpm})
        *value = {0, true};
    feedPerRev = plunge = ramp = helix = removalRate = power = 0;
    surfaceSpeedAdjChanged = true;
}

// The tool as a beam that is held at one end.
double SpeedFeedCalcCls::GetDeflection() const
{
    const double thin = std::min (tool.diameter, tool.shankDiameter);
    // From ounce-inches to pound-inches, then over the radius: 40 with a 0.5 inch tool is a force
    // of 10 pounds.
    double force = torque * 0.0625 / (tool.diameter / 2);
    if (thin < 0.125)
        force *= 2;
    const int toolClass = cutting.toolClass;
    const bool stiff = toolClass == 7 || (toolClass >= 13 && toolClass <= 15);
    const double modulus = stiff ? 90000000 : 30000000;

    const int flutes = tool.fluteCount;
    const double fluteFactor = flutes < 3 ? 11.895 : flutes == 3 ? 12.45 : 13.575;
    const double exponent = flutes == 3 ? 0.965 : flutes == 1 || flutes == 2 ? 0.974 : 0.95;
    const double fluted = std::min (tool.length, tool.fluteLength), shank = std::max (0.0, tool.length - fluted);
    // Half the diameter bends 16 times as much, before the exponent just under 1 softens it.
    // Without length beyond the flutes the shank adds 0.
    const auto bend = [] (double length, double diameter, double power)
    { return std::pow (std::pow (length, 3) / std::pow (diameter, 4), power); };
    return force / modulus * (11.895 * bend (shank, tool.shankDiameter, 0.95) + fluteFactor * bend (fluted, thin, exponent));
}
