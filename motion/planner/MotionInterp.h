#pragma once

#include "machine/MotionCmd.h"

#include <memory>

struct SettingsStruct;
class MotionCmdQueue;

/** What the planner needs of the engine and the machine around it. Only the engine's thread calls. */
class PlannerServices
{
public:
    virtual ~PlannerServices() = default;

    virtual const SettingsStruct& GetSettings() = 0;
    virtual MotionCmdQueue& GetQueue() = 0;

    /**
        Takes a planned position (nine axes), or with backlashOnly just the changed backlash vector, or a record that does
        not move in its turn. False: the controller is gone.
    */
    virtual bool SendCommand (int sourceIndex, MotionCmd::Data* record, const double* position, bool backlashOnly) = 0;
    /** An immediate command of the planner's own (spindle stop and reversal). */
    virtual bool AddCommand (std::unique_ptr<MotionCmd::Data> record) = 0;

    // Pause, stop and controller events, as the engine's run state has them.
    virtual int GetAbortState() = 0;
    virtual bool SetPaused() = 0;
    virtual bool TakeResume() = 0;
    virtual bool SetStopped() = 0;
    virtual bool SetEStopped() = 0;
    virtual int GetPendingEvent() = 0;

    // The jog in work. Speed and rounding step belong to the velocities last taken.
    virtual void GetJogVelocities (double* /*velocities*/, bool* /*blocked*/) {}
    virtual double GetJogSpeed() { return 0.0; }
    virtual double GetJogRound() { return 0.0; }

    // The machine.
    virtual bool IsSpeedOverrideEnabled() { return true; }
    virtual bool IsSpindleOverrideEnabled() { return true; }
    virtual double GetSpindleSpeed() { return 0.0; }
    virtual double GetSpindleIdxSpeed() { return 0.0; }
    virtual double GetSpindleEncSpeed() { return 0.0; }
    /** As it is switched, whether it turns already or not: 1 clockwise, -1 counter-clockwise, 0 off. */
    virtual int GetSpindleDir() { return 0; }
    /** The spindle really turns this way, no longer the old one. 0: the way that the program has told it last. */
    virtual bool IsSpindleTurning (int /*direction*/) { return true; }
    /** Lowers the operator's override if the spindle would outrun the thread that begins. False: the thread can't be cut. */
    virtual bool LimitSpindle() { return true; }

    // Path control of the program's modal state when a run starts.
    virtual bool IsExactStop() { return false; }
    /** 0: none given. */
    virtual double GetBlendTolerance() { return 0.0; }
};

/** The operator's factors, and what they make of the speed of a move. */
struct SpeedOverrides
{
    static SpeedOverrides Read (PlannerServices& services);

    double GetFactor (const SettingsStruct& settings, const MotionCmd::Data& record) const;
    bool operator!= (const SpeedOverrides& other) const;

    double feed = 1.0;
    double traverse = 1.0;
    double spindle = 1.0;
};

/**
    What the motion engine sees of the planner (Interpolator_v1 in Interpolator.h): one call a cycle, the state that came of
    it, and the values that belong to the position being sent.
*/
class MotionInterp
{
public:
    enum StateEnum : int
    {
        StateIdle = 0,          // waits for a Begin record
        StateAnalysing = 1,     // reads and plans records
        StateInterpolating = 2, // a position each cycle
        StateUnexpectedEvent = 3,
        StateExpectedEvent = 4, // a probe tripped, or the move that should have tripped it ended without
        StateHalted = 5,        // at a Pause record
        StatePaused = 6,
        StateStopped = 7,
        StateEStopped = 8,
        StateFinished = 9,
        StateProgramEnd2 = 10, // 10, 11 and 17 are the engine's
        StateProgramEnd1 = 11,
        StateZeroSpeed = 12,       // "Can not move with zero speed."
        StateLimitReached = 13,    // "Machine limit reached."
        StateSyncFailed = 14,      // "Synchronization failed."
        StateConnectionLost = 15,  // "Connection with controller failed."
        StateUnknownPosition = 16, // "Can not move from unknown position."
        StateProbeNotTripped = 17  // "Probe was expected to trip."
    };

    virtual ~MotionInterp() = default;

    /** One cycle. */
    virtual void SwitchState() = 0;

    StateEnum GetState() const { return state; }
    void SetState (StateEnum newState) { state = newState; }

    /** Units per second: that of the fastest of the groups XYZ, ABC and UVW, or of one of them. */
    double GetVelocity() const { return LargestGroup (axisVelocity); }
    double GetVelocity (int group) const { return GroupNorm (axisVelocity, group); }
    double GetAcceleration() const { return LargestGroup (axisAcceleration); }
    double GetAcceleration (int group) const { return GroupNorm (axisAcceleration, group); }

    /** The play of an axis as the controller's moves carry it. */
    double GetBacklash (int axis) const;
    /** What has to be added to the planned position of an axis. */
    double GetBacklashValue (int axis) const;

protected:
    explicit MotionInterp (PlannerServices& plannerServices) : services (plannerServices) {}

    static double GroupNorm (const double* values, int group);
    static double LargestGroup (const double* values);

    StateEnum state = StateIdle;
    PlannerServices& services;

    double axisVelocity[9] = {}; // of the last cycle
    double axisAcceleration[9] = {};
    double backlashCur[9] = {};    // play in effect for the record in work
    double backlashOffset[9] = {}; // how far it has been taken up
};
