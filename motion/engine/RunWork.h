#pragma once

#include "core/Live.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <functional>
#include <limits>
#include <memory>
#include <optional>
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
    bool hasMoved = false; // its first position was sent
    Live<bool> stopPause;  // halted by a Pause record: a command or a jog may run on top of it
    Live<bool> resting;    // in a pause or at a halt: the axes have come to rest
    bool resumed = false;  // its pause is over, and nothing has moved since

    // The last spindle speed that was sent, while it waits in the controller. Index of its record, -1: none waits.
    int spindleIndex = -1;
    double spindleSpeed = 0.0;
    double spindleFactor = 1.0; // the operator's override when it was sent

    // The controller has run out of moves in mid-motion.
    enum Gap
    {
        GapNone,
        GapFound,    // the axes have stopped without a ramp
        GapInThread, // the same in the middle of a thread
        GapHalted    // the planned motion has stopped, too
    };
    Gap gap = GapNone;
    std::array<int32_t, 9> gapSteps{}; // the planned position at that moment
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
    double waitInputStart = 0.0;
    double delayEnd = 0.0;
    bool waitSpindle = false;         // the spindle was switched on again and isn't up to speed yet
    bool dwelling = false;            // the program's last record that was sent is a dwell, texts not counted
    std::function<void()> afterFiles; // to be done when the program's files are read and written
    bool inLine = false;              // the interpreter is reading a line
    bool reading = false;             // and waits in the middle of it, for a file or an expression
    std::optional<int> heldAtFirst;   // commands in the controller when the interpreter began to read on without giving one
    int emptyRoom = 0;                // free places in the controller when it holds no command
    double progressTime = 0.0;

    /*
        syncWait ── all is executed ─┬─ the machine is where the last line ended ── the next line
                                     └─ it isn't, or syncReplan ── replan ── restart ── syncWait

        If records of a line still wait, replan lets them begin where the machine is, without restart.
        A jog, and the return to a halted program, begin with restart.
    */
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
