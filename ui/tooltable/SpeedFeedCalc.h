#pragma once

#include "ui/tooltable/CuttingData.h"

// Recommends speed and feed for one cut of a tool. It begins with the tables, corrects them for the shape of tool and cut, and
// keeps the result within the spindle and the axes. One object is one calculation, in inches, feet a minute and HP.
class SpeedFeedCalcCls
{
public:
    struct Value
    {
        double value = 0;
        bool fixed = false; // by the user, or by a limit
    };

    void SetTool (const ToolTableEntry& tool); // its lengths are millimetres
    void SetMaterial (int group, double hardness);
    bool Calculate(); // false: nothing can be recommended

    // The cut
    double cutDepth = 0.1;
    double cutWidth = 0.169; // of a tap: the pitch; 0: the tool's diameter
    double profile = 100;    // how much of the possible chip load, 1 to 100 %
    bool hsm = false;        // high-speed machining

    // Wished values go in, the final ones come out
    Value surfaceSpeed, surfaceSpeedAdj; // of the table, and adjusted to the cut
    Value chipLoad, chipLoadAdj;
    Value feed, rpm;

    double axialEngagement = 0, radialEngagement = 0; // % of the diameter; of a tap: threads per inch
    double feedPerRev = 0;
    double plunge = 0, ramp = 0, helix = 0; // feeds
    double removalRate = 0, power = 0, torque = 0, deflection = 0;

    bool surfaceSpeedAdjChanged = false, chipLoadAdjChanged = false;
    bool feedLimited = false, rpmLimited = false, powerLimited = false, torqueLimited = false;

private:
    struct Limits
    {
        double minRpm, maxRpm;              // maximum 0: none, as below
        double power, torque;               // HP, oz-in
        double feed, acceleration;          // in/min, g
        double speedAdjust, chipLoadAdjust; // factors
    };
    static Limits ReadLimits();

    bool Is (ToolTypes types) const { return types.Has (tool.type); }
    bool HasHardness() const { return material.maxBhn > 0; }

    void PrepareTool();
    void FindEngagement();
    double GetSurfaceSpeed() const;
    double GetWidthFactor() const;
    double LookupChipLoad (int row, bool store);
    double GetSlotChipLoad (double base) const;
    double GetChipLoad();
    double GetDepthFactor() const;
    double GetLeastChipLoad() const;
    void FindChipThinning();

    void UpdateSpeedFeed();
    void UpdateSpeed();
    void UpdateFeed();
    double GetFeedFactor() const;
    void UpdateDerivedFeeds();

    double GetRemovalRate() const;
    double GetUnitPower() const;
    double GetAvailablePower();
    void LimitPower();
    void GiveUp();
    double GetDeflection() const;

    ToolTableEntry tool;
    MaterialDataStruct material;
    Limits limits{};
    ToolCutting cutting{-1, -1};
    double effDiameter = 0; // that cuts at this depth
    double chipThinning = 1, engagementRatio = 1;
    double hsmSpeedFactor = 1; // from the adjusted surface speed to the spindle's; 1 once that surface speed contains it
    bool torqueBinding = false, belowMinRpm = false;
};
