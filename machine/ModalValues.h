#pragma once

#include "core/Position.h"
#include "core/Vector.h"
#include "machine/Transform.h"

#include <array>
#include <cstdint>
#include <limits>

/** How the next words of a program are read. */
struct ReadingModes
{
    int units = 0;              // 0 millimetres (G21), 1 inches
    int plane = 0;              // 0 XY (G17), 1 YZ, 2 ZX
    int distanceMode = 0;       // 0 absolute (G90), 1 incremental
    int arcCentreMode = 1;      // I, J, K: 0 absolute (G90.1), 1 incremental
    int rotaryDistanceMode = 0; // A, B, C: 0 absolute (G90.2), 1 incremental
    int latheMode = 0;          // 0 radius (G8), 1 diameter
    int cycleReturnMode = 0;    // 0 to the R level (G99), 1 to the initial level
    int polarMode = 0;          // 1: G16
    int motionMode = 800;       // G code times ten

    int feedMode = 0;  // 0 per minute (G94), 1 inverse time (G93), 2 per revolution
    int feedUnits = 0; // in which F was written
    double feedPerMinute = 0.0;
    double feedInverseTime = std::numeric_limits<double>::quiet_NaN();
    double feedPerRevolution = 0.0;
};

enum SpindleMode
{
    ConstantRpm = 0,         // G97
    ConstantSurfaceSpeed = 1 // G96
};

/** How fast the spindle turns when the next line switches it on. */
struct SpeedModes
{
    int spindleMode = ConstantRpm;
    double spindleSpeed = 0.0;
    double spindleSurfaceSpeed = 0.0;
    double spindleSpeedLimit = 0.0; // under constant surface speed
};

/** The tool in the spindle, and its length. */
struct ToolValues
{
    int selectedTool = 0;
    int currentTool = 0;
    bool toolUnknown = false; // a tool change has not come to its end: another tool may be in the spindle
    int measuredTool = 0;     // whose length is in force; -1: unknown, as a tool change has not come to its end
    bool toolOffsetOn = false;
    POSITION toolOffset;
    int toolOffsetSign = 1;  // -1 under G44: the table's offset counts negative
    int toolOffsetTool = -1; // the tool that H of G43 or G44 names; -1: the one in the spindle
};

/** Where the part lies on the machine. */
struct ZeroValues
{
    POSITION workOffset;
    int coordSys = 1;
    POSITION coordSysOffset;
    double coordSysRotation = 0.0;
    POSITION home1;
    POSITION home2;
    Interpreter::TransformCls transform;
};

/** What a program does to its own words: G51, G52 and G68. */
struct ScalingValues
{
    POSITION axisOffset;
    VECTOR scaleCentreXYZ;
    VECTOR scaleXYZ = VECTOR::One();
    VECTOR scaleCentreUVW;
    VECTOR scaleUVW = VECTOR::One();
    VECTOR rotationCentreXYZ;
    double rotationAngleXYZ = 0.0;
    VECTOR rotationCentreUVW;
    double rotationAngleUVW = 0.0;
};

/** What the machine heeds while it runs a program. */
struct MachineSwitches
{
    bool motorsEnabled = true;
    bool hardLimitsEnabled = true;
    bool softLimitsEnabled = true;
    bool feedOverrideEnabled = true;
    bool spindleOverrideEnabled = true;
    bool pauseEnabled = true;
    bool thcOn = false;
    double thcValue = 0.0;
    bool thcFlag = false;
};

/** What leads the program's moves to other places on the machine. */
struct WaySwitches
{
    bool transformOn = true;
    bool metaOn = false;
    bool warpOn = true;
    bool axisSwapOn = true;
};

enum SpindleState
{
    SpindleOff = 0,  // M5
    SpindleOnCW = 1, // M3
    SpindleOnCCW = 2 // M4
};

/**
    The modes, offsets and switches that hold from one line to the next, in millimetres, degrees and revolutions per minute. NaN
    means not set. The interpreter is ahead of the machine, so each record of a program carries those that hold for it.
*/
struct ModalValues : ReadingModes, SpeedModes, ToolValues, ZeroValues, ScalingValues, MachineSwitches, WaySwitches
{
    int toolCompMode = 0; // 0 off (G40), 1 left, 2 right
    double toolCompDiameter = 0.0;
    int blendMode = 0; // 0 blending (G64), 1 exact stop
    double blendTolerance = 0.0;

    int spindleState = SpindleOff;
    bool spindleByProgram = false;  // a program line has switched it on, and it wasn't switched since
    double programSpindleRpm = 0.0; // told to the machine last, also under constant surface speed
    bool mistOn = false;
    bool floodOn = false;

    uint32_t outputs = 0; // bit i: output i + 1
    std::array<double, 32> pwmFrequency{};
    std::array<double, 32> pwmDuty{};

    int axisSwapKind = 0; // 0 none, 1 XYZ to UVW, 2 UVW to XYZ, 3 exchanged

    int entriesWritten = 0; // by programs, to the tool table and the coordinate systems

    /** Takes whole groups over. */
    template <typename... Groups>
    void Take (const ModalValues& other)
    {
        ((static_cast<Groups&> (*this) = other), ...);
    }
};
