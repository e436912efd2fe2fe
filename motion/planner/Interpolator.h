#pragma once

#include "motion/planner/Backlash.h"
#include "motion/planner/MotionInterp.h"
#include "motion/planner/Smoothing.h"

/** A place in the stream of records: a record, then its children from 1, then the next record. */
struct PlannerPoint
{
    int index = -1;
    int child = 0;

    bool operator== (const PlannerPoint& other) const { return index == other.index && child == other.child; }
    bool operator!= (const PlannerPoint& other) const { return ! (*this == other); }
};

/**
    The look-ahead planner. It reads records, plans the speed over a stretch of them and then interpolates a position for
    each cycle.

    A stretch is planned to its second horizon, the point where the machine could have stopped twice, but run only to the
    first. So there is always a full stopping distance planned ahead, and short segments run without stops.

        planStart ........ planEnd ........ analysePoint .... readyIndex .... read index
                    run               planned             geometry final
*/
class Interpolator_v1 : public MotionInterp
{
public:
    explicit Interpolator_v1 (PlannerServices& plannerServices);

    void SwitchState() override;

    /** The axes are in motion: without further cycles they would stop dead. */
    bool IsMoving() const;
    /** A tap is in work, at any speed of its spindle. */
    bool IsTapping() const { return planMode == PlanSynchronised; }
    /** The tool cuts a thread, or a rapid takes it out: a pause takes effect at the next halt or move. */
    bool IsThreading() const;
    /** How the spindle has to turn for the pass of a tap; 0: the tap switches it itself. */
    int GetAwaitedSpindleDir() const { return awaitedSpindleDir; }
    /** In rpm: the axes can't follow the spindle above it. Infinite while they don't have to. */
    double GetHighestSpindleSpeed() const;
    /** Turns by which a tap or thread may fall behind the spindle: the holder of the tap gives way so far. */
    static constexpr double mostTurnsBehind = 0.5;
    /** The axes have stopped without a ramp: the next motion begins from rest. */
    void LoseSpeed();
    /** Records were read but not planned yet, such as those after a pause. One of them may halt the program. */
    bool HasRecordsToPlan() const { return state == StateAnalysing && (walk.active || analysePoint.index != readyIndex); }
    /** The planner doesn't run the last records yet: how fast they may end depends on what follows. */
    bool HoldsRecords() const;
    /** A pause has ended a jog. Unlike a step, it can't be resumed. */
    bool HasPausedJog() const { return jogEnd == PlanPauseRamp; }

protected:
    /** How the stretch in work ends. */
    enum PlanMode
    {
        PlanGathering = 0,
        PlanFirstHorizon = 1,
        PlanStop = 2,
        PlanSecondHorizon = 3,
        PlanPauseRamp = 4,
        PlanStopRamp = 5,
        PlanEndRecord = 6,
        PlanLimit = 7,
        PlanZeroSpeed = 8,
        PlanJog = 10,
        PlanSynchronised = 11,
        PlanReadAhead = 13,
        PlanMaxSpeed = 14,
        PlanMaxSpeedStop = 15
    };

    /** What an axis group runs on within a move. */
    enum Piece
    {
        PieceStart = 0,
        PieceMain = 1,
        PieceEnd = 2
    };

    enum SyncPhase
    {
        SyncForward = 0,
        SyncEndStop = 1,
        SyncReturn = 2,
        SyncStartStop = 3,
        SyncPauseRequested = 4,
        SyncStopRequested = 5,
        SyncPaused = 6
    };

    // Cycle and reading (Interpolator.cpp)
    void Init();
    bool ReadRecord();
    void ForceStopOnLongRun();
    void SettleOptionalPause (MotionCmd::Data& record) const;
    void ProcessNewPoint();
    void FinishWithError (PlanMode mode, StateEnum error, PlannerPoint end);
    void CheckEndPoint();
    bool AnalyzeNextPoint();
    int ReadNextPoint (MotionCmd::Data*& record, PlannerPoint& point, int& childCount);
    MotionCmd::Data* GetRecord (PlannerPoint point) const;
    int GetChildCount (int index) const;
    PlannerPoint GetPrevious (PlannerPoint point) const;
    bool NeedsStop (const MotionCmd::Data& record) const;
    bool Send (MotionCmd::Data* record, int index, bool backlashOnly = false);

    // Requests of the engine (Requests.cpp)
    bool CheckCtrl();
    bool CheckCtrlAbort();
    bool CheckSpeedChange();
    void DropRecordsAfter (int index);
    void BrakeToRest (PlanMode ramp);
    void AnalyzePause();
    bool CutExecutedMove();
    void CutMainSegment (int group);
    void CutProportions (const double* distance, const double* previousDistance);
    void CalcSpeedPause (PlanMode ramp);
    void AnalyzeSpeedOverride();
    void InitPause();
    StateEnum GetStopState() const { return threadLost ? StateSyncFailed : StateStopped; }
    bool IsRamp() const { return planMode == PlanPauseRamp || planMode == PlanStopRamp; }

    // How far a plan reaches (Analyze.cpp)
    void Analyze();
    void ClassifyRecord();
    void FindHorizon();
    void CheckReadAhead();
    void GetDataBacklash();
    bool SendBacklashChange();

    // Speeds along the plan (Speed.cpp)
    double GetOverride (const MotionCmd::Data& record) const;
    void CalcMinDistance (const MotionCmd::Data& record, double* distance) const;
    void CalcSpeed (PlannerPoint from, PlannerPoint to);
    void ContinueWalk();
    void StartPlan (PlannerPoint from);
    static bool StraightPieceEnds (const MotionCmd::MoveData& move, const double* distance, double at);
    void PlanMove (MotionCmd::Data& record, const MotionCmd::Data* next);
    double JunctionVelocity (const MotionCmd::Data& record, const double* distance, double length,
                             const MotionCmd::Data& next) const;
    double GroupDeceleration (const MotionCmd::Data& record, int group, Piece piece) const;
    void CalcTimes (MotionCmd::Data& record);
    void CalcRampTimes (double length, double deceleration, bool stopsAtEnd);

    // Groups that change their proportion (Proportion.cpp). path, covered: parts of the move, 0 to 1.
    static double GetGroupProgress (const MotionCmd::MoveData& move, int group, double path);
    static double GetPathProgress (const MotionCmd::MoveData& move, int group, double covered);
    static double GetGroupRate (const MotionCmd::MoveData& move, int group, double path);
    static double GetPeakRate (const MotionCmd::MoveData& move, int group);
    static double GetLargestSpeed (const MotionCmd::MoveData& move, int group, double share, double length, double acceleration);
    static double GetStartBorder (const MotionCmd::MoveData& move, int group, double distance);
    static double GetEndBorder (const MotionCmd::MoveData& move, int group, double distance);
    double GetEveningSpeed (const MotionCmd::Data& record, const double* distance, int leader, int group, double rate) const;
    double GetStopTime (const MotionCmd::Data& record, const MotionCmd::Data& next) const;
    void EvenOutProportions (MotionCmd::Data& record, MotionCmd::Data& next) const;

    // Limits of one move (MoveLimits.cpp). distance: path of each group; length: path of the move.
    static void CalcTotalDistance (const MotionCmd::Data& record, double* distance);
    double GetLengthMax (const MotionCmd::Data& record, const double* distance) const;
    int GetPathGroup (const MotionCmd::Data& record, const double* distance) const;
    static Piece GetPiece (const MotionCmd::Data& record, double distance, int group, int region);
    static void CalcRegions (MotionCmd::Data& record, const double* distance);
    void CalcPieceLimits (const MotionCmd::Data& record, const double* distance, double pathLimit, const double* axisLimits,
                          double* limits) const;
    void CalcMaxAcceleration (const MotionCmd::Data& record, const double* distance, double* limits) const;
    void CalcMaxDeceleration (const MotionCmd::Data& record, const double* distance, double* limits) const;
    void CalcMaxVelocity (const MotionCmd::Data& record, const double* distance, const double* acceleration,
                          const double* deceleration, double* limits) const;
    void CalcMoveLimits (MotionCmd::Data& record, const double* distance, double length) const;

    // One cycle of motion (Interpolate.cpp)
    void Interpolate();
    static int SkipEmptyRegions (const MotionCmd::MoveData& move, int region);
    bool NextPiece();
    bool PassRecord (PlannerPoint started);
    void HaltAtRecord();
    void EndPlan();
    void StartMove();
    void PrepareRegion();
    void SetBlendFrame (int group, const double* normal);
    void CalcRatio (MotionCmd::Data& record) const;
    void InterpolateNextRegion();
    bool RunPhase (double end, double acceleration);
    void EndCycle();
    void PositionUpdate (bool snap);
    void MoveOnMain (int group, double step, bool atEnd);
    void MoveOnCorner (const MotionCmd::CornerPiece& corner, Piece piece, int group, double step, bool atEnd);
    void MotionUpdate (const double* previous);
    void CompleteRamp();
    bool HaltAtNextRecord();

    // Jogging (Jog.cpp)
    void StartJog();
    void ReadJogDevice();
    void GetJogDirection();
    void CheckJogSpeed();
    double CalcJogAcc (int axis) const;
    double CalcJogDec (int axis) const;
    static double CalcJogStopDist (double deceleration, double velocity);
    void MoveJogAxis (int axis);
    void FinishJog();
    void CheckJogLimits (const double* previousPosition, const double* previousVelocity);
    void CheckJogLimit (int axis, double side, double limit, bool beyond, double previousPosition, double previousVelocity);
    void UpdateJogLimits();
    void InterpolateJog();

    // Spindle-synchronised moves (SpeedMode.cpp). SpeedMode4 is tapping.
    double _GetSpindleRPM() const;
    bool CheckSpeedMode (MotionCmd::Data& record);
    void RenewSpindleFeed (MotionCmd::MoveData& move) const;
    void CheckThread (const MotionCmd::MoveData& move);
    void CheckReversal();
    double FollowSpindle (const MotionCmd::MoveData& move, double feed);
    double GetHighestSpeed (const MotionCmd::MoveData& move) const;
    void AnalyzeSpeedMode4();
    void StartSynchronised (const MotionCmd::Data& record);
    bool CheckSpeedMode4LimitsBegin (MotionCmd::Data& record);
    void InterpolateSpeedMode4();
    bool IsAwaitingSpindle() const;
    bool IsStoppingSpindle() const;
    void NextSyncPhase();
    void FinishSynchronised();
    bool CheckSpeedMode4Limits (const double* previousPosition, double previousVelocity);
    void StopSynchronisedAtLimit();
    void UpdatePointSpindleTurn();
    void UpdatePointSampPosSpindleTurn();
    void ReplanSynchronised();
    void BrakeSynchronised (PlanMode ramp);
    bool ResumeSynchronised();
    bool _SpindleStop();
    bool _SpindleReverse();
    bool SendSpindleCommand (int code);

    // Moves at maximum speed, without path (MaxSpeed.cpp)
    void EnterMaxSpeed();
    void TakeMaxSpeedTargets();
    void EndMaxSpeed();
    void GetRemaining (const MotionCmd::Data& record, double* way) const;
    bool CalcTurningPoint();
    bool CalcTurningPointToNext();
    double GetMaxSpeedRate (int axis, double direction, double from, double to) const;
    void CalMaxSpeedAcceleration (double fromSpeed, double toSpeed, const double* fromDir, const double* toDir,
                                  double* acceleration) const;
    double GetMaxSpeedDir();
    double GetMaxSpeedVelocity (double distance) const;
    void InterpolateMaxSpeed();

    BacklashCls backlash;
    SmoothingCls smoothing;

    // The plan
    int planMode = PlanGathering;
    int execMode = PlanGathering; // with which the plan in work was made
    PlannerPoint planStart;
    PlannerPoint planEnd; // where execution of the plan ends
    PlannerPoint analysePoint{0, 0};
    int readyIndex = 0; // up to here the geometry is final
    MotionCmd::Data* analyseRec = nullptr;
    double gatheredDist[3] = {}; // path since the last horizon

    /** The way back from the end of a stretch, on which its speeds are found. */
    struct Walk
    {
        bool active = false;
        PlannerPoint from;
        PlannerPoint at;
        MotionCmd::Data* move = nullptr; // waits for the one before it
        MotionCmd::Data* next = nullptr; // planned
    };
    Walk walk;

    // The problem at which the run has to end, also after a pause
    PlanMode errorMode = PlanGathering;
    StateEnum errorState = StateIdle;
    PlannerPoint errorPoint;

    // Of the move planned last, which is the next one on the path
    double startVelocity = 0.0; // with which it may begin
    double nextDistance[3] = {};
    double nextLength = 0.0;

    // The move in work
    PlannerPoint execPoint;
    MotionCmd::Data* execRec = nullptr;
    int execChildCount = 0;
    int execRegion = 0; // 0 to 6; 7 before the first
    bool regionStart = true;
    double regionTime = 0.0;
    double pathTravel = 0.0; // since the move's start
    bool moveCut = false;    // the move is the rest of one that was interrupted, and has not begun again
    double regionT1 = 0.0;   // ends of the region's three phases, in seconds from its start
    double regionT2 = 0.0;
    double regionT3 = 0.0;
    int regionAccelSign = 1; // -1: the region starts above its cruise speed
    double regionEndSpeed = 0.0;
    bool regionCompletes = true; // false: a ramp comes to rest inside of it
    double pathVelocity = 0.0;
    double pathAcceleration = 0.0;
    double position[9] = {};
    double timeStep = 0.0; // time left in this cycle
    double prevTimeStep = 0.0;
    double blendFrame[3][9] = {}; // turns the frame of a corner arc onto the group's axes
    double arcAngle[3][3] = {};   // reached on the start piece, the main arc and the end piece
    bool eventExpected = false;

    SpeedOverrides overrides;      // with which the plan in work was made
    bool groupCoordinated[3] = {}; // the group's length counts as path length

    double backlashPrev[9] = {};
    double backlashStart[9] = {}; // what backlashOffset builds up to
    bool skipBacklashUpdate = false;
    int recordsWithoutStop = 0;

    // Jog
    double jogDir[9] = {};
    bool jogBlocked[9] = {};
    double jogSpeed = 0.0;
    double jogRound = 0.0;
    double jogVel[9] = {};
    int jogEnd = PlanGathering; // the ramp's mode when a pause or stop ends the jog

    // Synchronised move
    bool isInThread = false;      // else the axes wait for a spindle that they can follow
    bool isLeavingThread = false; // by the rapid that follows it, until the next move
    double turnsBehind = 0.0;     // since the thread began; waiting for the spindle and its reversal also count as turns
    bool threadLost = false;      // these were too many
    int syncPhase = SyncForward;
    int syncPhaseSaved = SyncForward;
    double syncTravel = 0.0; // of the current pass
    int spindleDir = 1;
    int forwardSpindleDir = 0; // as it was switched when the thread began
    int awaitedSpindleDir = 0;
    bool spindleStopped = false;
    double syncStart[9] = {};

    // Maximum speed: off, and nothing switches it on
    bool maxSpeedEnabled = false;
    double maxSpeedTarget = 0.0;
    double maxSpeedVel = 0.0;
    double maxSpeedAxisVel[9] = {};
    double maxSpeedDir[9] = {};
    double turnTravel[9] = {};
    double turnDist[9] = {};
    PlannerPoint targetPoint;
};
