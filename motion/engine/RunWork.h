#pragma once

#include "core/Live.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <functional>
#include <limits>
#include <memory>
#include <string>

struct ModalValues;

/** The modes of the record that the machine is on, and those that its subprogram gives back to the caller (M73); or null. */
struct RecordModes
{
    std::shared_ptr<const ModalValues> values;
    std::shared_ptr<const ModalValues> callerValues;
};

/**
    What a run is doing. Every begin of a run, and every return to a halted program, starts with a new record, so that nothing is
    left of what was before. Only the engine's thread writes.
*/
struct RunWork
{
    bool hasMoved = false; // the first position is out
    Live<bool> stopPause;  // halted by a Pause record: a command or a jog may run on top of it
    Live<bool> resting;    // in a pause or at a halt: the axes have come to rest
    bool resumed = false;  // its pause is over, and nothing has moved since

    // The spindle's speed that was sent last, until the machine has come to it. -1: none is on its way.
    int spindleIndex = -1;
    double spindleSpeed = 0.0;
    double spindleFactor = 1.0; // the operator's, with which it was sent

    // When the controller has run empty in mid-motion.
    int emptyRoom = 0;      // its room when it holds nothing
    int mostHeld = 0;       // commands of the motion in work
    double busyTime = 0.0;  // ms, when it last had more to do than the last of them
    double reportAge = 0.0; // ms, at most, of what it has reported of that
    double cyclesEnd = 0.0; // ms, when it will have carried out what it got of a motion that follows the spindle
    double threadSpeed = 0.0;   // mm/s, of its last cycle
    double behindSpindle = 0.0; // turns of the spindle by which that was late
    enum Gap
    {
        GapNone,
        GapFound, // its axes have stopped without a ramp
        GapHalted // and so has the planned motion
    };
    Gap gap = GapNone;
    std::array<int32_t, 9> gapSteps{}; // where it was planned to be then
    bool tellGap = false;

    /** How the run ends; it only ever rises. */
    enum End
    {
        Goes,
        Reached, // its end
        Failed,
        Stopped, // by the operator
        EStopped
    };
    End end = Goes;
    void EndBy (End reason) { end = std::max (end, reason); }
    std::string dispatchError; // why a command could not be sent, when the connection stands
    double drainTime = 0.0;    // last sign of life from the controller's buffer
    double drainMark = std::numeric_limits<double>::quiet_NaN();

    // What the loop waits for.
    int waitInput = 0;
    int inputBehindPause = 0; // for which it still waits when it goes on
    double waitInputStart = 0.0;
    double delayEnd = 0.0;
    bool waitSpindle = false;         // that was switched on again, until it is up to speed
    bool dwelling = false;            // the last that was sent is a dwell
    std::function<void()> afterFiles; // what comes when the program's files are read and written
    bool inLine = false;              // the interpreter reads one
    bool reading = false;             // and waits in the middle of it
    int heldWhenReading = 0;          // by the controller, when that began
    double progressTime = 0.0;
    bool syncWait = false; // until the controller has executed everything
    bool syncReplan = false;
    bool replan = false;      // go on from the machine's position
    bool restart = false;     // the planner begins anew
    bool newPosition = false; // the machine's position was declared anew
    bool checkStart = false;  // the next move must start where the machine stands
    bool thcMoved = false;    // height control may have moved its axis since the last wait

    int probeMode = 0;
    int eventCode = 0; // event of the current probe move: 0 not taken yet, -1 none came
    bool eventArmed = false;
};
