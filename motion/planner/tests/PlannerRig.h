#pragma once

#include "machine/MotionCmdQueue.h"
#include "motion/planner/Interpolator.h"
#include "motion/planner/PositionGuard.h"
#include "settings/Settings.h"

#include <array>
#include <functional>
#include <vector>

using Axes = std::array<double, 9>;

/** Lets tests look into the planner. */
class OpenPlanner : public Interpolator_v1
{
public:
    using Interpolator_v1::Interpolator_v1;

    using Interpolator_v1::backlash;
    using Interpolator_v1::CalcMaxAcceleration;
    using Interpolator_v1::CalcMaxDeceleration;
    using Interpolator_v1::CalcMaxVelocity;
    using Interpolator_v1::CalcMoveLimits;
    using Interpolator_v1::CalcTotalDistance;
    using Interpolator_v1::execPoint;
    using Interpolator_v1::groupCoordinated;
    using Interpolator_v1::jogBlocked;
    using Interpolator_v1::maxSpeedEnabled;
    using Interpolator_v1::pathVelocity;
    using Interpolator_v1::planMode;
    using Interpolator_v1::position;
    using Interpolator_v1::spindleDir;
    using Interpolator_v1::SyncEndStop;
    using Interpolator_v1::SyncForward;
    using Interpolator_v1::syncPhase;
    using Interpolator_v1::SyncReturn;
};

/** Engine, machine and program around a planner. It feeds records as the engine does and keeps everything that is sent. */
class PlannerRig : public PlannerServices
{
public:
    struct Sent
    {
        int index;
        int type;
        int line;
        bool backlashOnly;
        Axes position;
        double velocity;
        Axes tool; // position with the backlash that has been taken up
    };

    explicit PlannerRig (int queueSize = 32768);

    // ---- The program. Positions that a move does not give stay. ----

    void Start (const Axes& position = {}, const Axes& play = {});
    MotionCmd::Data& Line (const Axes& end, double feedPerMinute);
    MotionCmd::Data& Traverse (const Axes& end, double feedPerMinute = 2400.0);
    /** In the plane, with the other axes running evenly. */
    MotionCmd::Data& Arc (double centreFirst, double centreSecond, double sweep, double feedPerMinute, int plane = 0,
                          const Axes* end = nullptr);
    /** To the end and back, at the spindle's speed. */
    MotionCmd::Data& Tap (const Axes& end, double pitch, double pWord = 0.0);
    MotionCmd::Data& Add (MotionCmd::Type type);
    const Axes& GetEnd() const { return end; }

    // ---- Running ----

    /** Until the planner reports an end, halts or pauses. False: it did not within the cycles. */
    bool Run (int maxCycles = 2000000);
    /** One call of the planner. */
    void Cycle();
    /** Positions of moves, in order. */
    std::vector<Sent> GetPositions() const;
    const Sent& GetLast() const { return sent.back(); }

    SettingsStruct settings;
    MotionCmdQueue queue;
    std::vector<MotionCmd::Data> program;
    size_t fed = 0;
    std::vector<Sent> sent;
    bool keepSent = true;
    long positions = 0;
    std::vector<int> spindleCommands;
    std::function<void()> onCycle;
    std::function<bool (const Sent&)> onSend;

    int abortState = 0; // a RunStateCls::AbortState
    int pendingEvent = 0;
    double spindleSpeed = 0.0;
    Axes jog{};
    double jogSpeed = 10.0;
    double jogRound = 0.0;
    bool exactStop = false;
    double blendTolerance = 0.0;

    OpenPlanner planner{*this};
    PositionGuard guard; // every position has to pass it

    // ---- PlannerServices ----

    const SettingsStruct& GetSettings() override { return settings; }
    MotionCmdQueue& GetQueue() override { return queue; }
    bool SendCommand (int sourceIndex, MotionCmd::Data* record, const double* position, bool backlashOnly) override;
    bool AddCommand (std::unique_ptr<MotionCmd::Data> record) override;
    int GetAbortState() override { return abortState; }
    bool SetPaused() override { return Change (1, 2); }
    bool TakeResume() override { return Change (3, 0); }
    bool SetStopped() override { return Change (4, 5); }
    bool SetEStopped() override { return Change (6, 7); }
    int GetPendingEvent() override { return pendingEvent; }
    void GetJogVelocities (double* velocities, bool* blocked) override;
    double GetJogSpeed() override { return jogSpeed; }
    double GetJogRound() override { return jogRound; }
    double GetSpindleSpeed() override { return spindleSpeed; }
    bool IsExactStop() override { return exactStop; }
    double GetBlendTolerance() override { return blendTolerance; }

private:
    bool Change (int highest, int to);
    MotionCmd::Data& AddMove (MotionCmd::Type type, const Axes& newEnd, double feedPerMinute);

    Axes end{};
};
