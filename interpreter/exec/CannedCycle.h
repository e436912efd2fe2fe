#pragma once

#include "core/Position.h"

#include <string>

namespace Interpreter
{

enum CycleKind
{
    CycleNone,
    CycleDrill,  // drilling, boring and tapping
    CyclePocket, // circular pocket
    CycleFacing
};

enum DrillMode
{
    DrillStraight,
    DrillPeckRetract,   // full retract after each peck
    DrillPeckChipBreak, // short retract after each peck
    DrillTapping
};

enum SpindleAction // not the numbers of SpindleState
{
    SpindleKeep,
    SpindleStop,
    SpindleClockwise,
    SpindleCounterClockwise
};

/**
    The words and levels of the active canned cycle. The programmed words stay until the next Reset, so that a
    following line may leave them out. Lengths are millimetres; NaN is unset.
*/
class CycleCls
{
public:
    virtual ~CycleCls() = default;
    virtual void Reset() { *this = CycleCls(); }

    CycleCls() = default;
    CycleCls (const CycleCls&) = default;
    CycleCls& operator= (const CycleCls&) = default;

    int cycleKind = CycleNone;
    int cycleCode = -1; // motion code, G81 = 810
    double cycleFeed = unset;
    double cycleSpindleSpeed = unset;
    bool machineCoords = false;
    int axisIndex = 2;
    POSITION rowStart, machineRowStart; // of the part and of the machine, before the first of these cycle lines
    double initialLevel = unset;
    double rLevel = unset;
    double depthLevel = unset;
    double returnLevel = unset;
    bool startsBelowR = false; // the tool must rise before it travels
    std::string callerModes;   // codes that keep the caller's polar or diameter mode off the cycle's program
    POSITION holePosition{unset, unset, unset, unset, unset, unset, unset, unset, unset};
    POSITION holeStep;
    int repeatCount = 0;
    int spindleBefore = SpindleKeep;
    int drillMode = DrillStraight;
    double peckDepth = unset; // tapping: the pitch
    double retractDistance = 0.0;
    double fullRetractDepth = 0.0;
    double firstPeckOffset = 0.0;
    double dwellTime = 0.0;
    int spindleAfterDwell = SpindleKeep;
    int retractAtFeed = 0;
    int spindleAfterRetract = SpindleKeep;
    bool arcsClockwise = false;
    double width = unset;  // pocket diameter, or face width along X
    double height = unset; // face height along Y
    double stepDown = 0.0;
    double plungeFeed = 0.0;
    double cycleToolRadius = unset;
    double stepOver = unset;
    double finishAllowance = 0.0;
    double rampAngle = 0.0;
};

} // namespace Interpreter
