#pragma once

#include "core/Position.h"

#include <juce_core/juce_core.h>

/** Copies of what the view shows of the machine and of the loaded program. An axis without value stands at 0. */
struct ViewValues
{
    POSITION machinePosition;
    POSITION workOrigin;
    double workOriginAngleXY = 0, workOriginAngleUV = 0; // degrees
    POSITION coordSysOrigin;
    double coordSysAngle = 0; // degrees
    POSITION home1, home2;    // G28 and G30

    int toolNumber = 0;
    double toolDiameter = 0; // 0 and no offset for a tool that the table lacks
    VECTOR toolOffset;
};

struct ViewExtents
{
    POSITION low, high;         // of the program
    POSITION feedLow, feedHigh; // of its feed moves
};

/** What the 3D view asks of the application. */
class ViewSource
{
public:
    virtual ~ViewSource() = default;

    // Any thread; none of them waits for the message thread.
    virtual void Read (ViewValues& values) = 0;
    /** False while no program is loaded. */
    virtual bool GetExtents (ViewExtents& extents) = 0;
    /** Of the program that the machine carries out; -1 when there is none, and during commands. */
    virtual int GetRunningLine() = 0;
    /** What describes the machine itself. */
    virtual juce::File GetModelFile() = 0;

    // Message thread
    virtual POSITION GetMachinePosition() = 0; // as it is, axes without value included
    virtual POSITION GetWorkPosition() = 0;
    virtual void CenterView() = 0; // on the selected line or on the machine's position
    virtual void FocusWindow() = 0;
};
