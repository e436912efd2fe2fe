#pragma once

#include "motion/planner/Backlash.h"
#include "motion/planner/MotionInterp.h"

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

    void SwitchState () override;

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
        PlanSyncTooFast = 12,
        PlanReadAhead = 13,
        PlanMaxSpeed = 14,
        PlanMaxSpeedStop = 15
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
    void Init ();
    void ReadRecord ();
    void ReleaseWhenFull ();
    void ForceStopOnLongRun ();
    void ProcessNewPoint ();
    void FinishWithError (StateEnum error);
    void CheckEndPoint ();
    bool AnalyzeNextPoint ();
    int ReadNextPoint (MotionCmd::Data*& record, PlannerPoint& point, int& childCount);
    MotionCmd::Data* GetRecord (const PlannerPoint& point) const;
    int GetChildCount (int index) const;
    PlannerPoint GetPrevious (PlannerPoint point) const;
    bool NeedsStop (const MotionCmd::Data& record) const;
    bool Send (MotionCmd::Data* record, int index, bool backlashOnly = false);
    void ReadOverrides (double& feed, double& traverse) const;

    // Requests of the engine (Requests.cpp)
    bool CheckCtrl ();
    bool CheckCtrlAbort ();
    void InitPause ();
    void AnalyzePause ();
    void AnalyzeSpeedOverride ();
    void CalcSpeedPause ();
    void StartRamp (PlanMode mode);
    void StartJogRamp (PlanMode mode);
    void CutExecutedMove ();
    bool CheckInterpolating ();
    bool CheckWaiting ();

    // Horizons and speeds (Analyze.cpp, Speed.cpp)
    void Analyze ();
    void ClassifyRecord ();
    void CheckReadAhead ();
    void CalcSpeed (PlannerPoint from, PlannerPoint to);
    void PlanMove (MotionCmd::Data& record, const MotionCmd::Data* next);
    double JunctionVelocity (const MotionCmd::Data& record, const MotionCmd::Data& next) const;
    void CalcTimes (const MotionCmd::Data& record);
    void CalcTotalDistance (const MotionCmd::Data& record, double* distance) const;
    void CalcMinDistance (const MotionCmd::Data& record, double* distance) const;
    double GetLengthMax (const MotionCmd::Data& record) const;
    double GetOverride (const MotionCmd::Data& record) const;
    void GetDataBacklash ();

    // Limits of one move (MoveLimits.cpp)
    void CalcRegions (MotionCmd::Data& record) const;
    void CalcMaxAcceleration (const MotionCmd::Data& record, double* limits) const;
    void CalcMaxDeceleration (const MotionCmd::Data& record, double* limits) const;
    void CalcMaxVelocity (const MotionCmd::Data& record, double* limits) const;
    void CalcMaxAccelerationRegions (MotionCmd::Data& record) const;
    void CalcMaxDecelerationRegions (MotionCmd::Data& record);
    void CalcMaxVelocityRegions (MotionCmd::Data& record) const;
    void CalcMoveLimits (MotionCmd::Data& record);

    // One cycle of motion (Interpolate.cpp)
    void Interpolate ();
    bool NextPiece ();
    bool PassRecord (PlannerPoint started);
    void StartMove ();
    void PrepareRegion ();
    void CompletePause ();
    void InterpolateNextRegion ();
    void PositionUpdate (bool snap);
    void MotionUpdate (const double* previous);
    void CalcRatio (MotionCmd::Data& record) const;

    // Jogging (Jog.cpp)
    void StartJog ();
    void ReadJogDevice ();
    void GetJogDirection ();
    void CheckJogSpeed ();
    double CalcJogAcc (int axis) const;
    double CalcJogDec (int axis) const;
    static double CalcJogStopDist (double deceleration, double velocity);
    void CheckJogLimits (const double* previousPosition, const double* previousVelocity);
    void UpdateJogLimits ();
    void InterpolateJog ();

    // Spindle-synchronised moves (SpeedMode.cpp)
    double _GetSpindleRPM () const;
    bool CheckSpeedMode (MotionCmd::Data& record);
    void AnalyzeSpeedMode4 ();
    bool CheckSpeedMode4LimitsBegin (MotionCmd::Data& record);
    void InterpolateSpeedMode4 ();
    bool CheckSpeedMode4Limits (const double* previousPosition, double previousVelocity);
    void UpdatePointSpindleTurn ();
    void UpdatePointSampPosSpindleTurn ();
    bool _SpindleStop ();
    bool _SpindleReverse ();
    bool IsFasterThanMachine (const MotionCmd::Data& record) const;

    // Moves at maximum speed, without path (MaxSpeed.cpp)
    bool CalcTurningPoint ();
    bool CalcTurningPointToNext ();
    void CalMaxSpeedAcceleration (double fromSpeed, double toSpeed, const double* fromDir, const double* toDir,
                                  double* acceleration) const;
    double GetMaxSpeedDir ();
    void InterpolateMaxSpeed ();
    void TakeMaxSpeedTargets ();
    void EnterMaxSpeed ();
    void EndMaxSpeed ();

    BacklashCls backlash;

    // The plan
    int planMode = PlanGathering;
    int execMode = PlanGathering; // with which the plan in work was made
    PlannerPoint planStart;
    PlannerPoint planEnd; // where execution of the plan ends
    PlannerPoint analysePoint { 0, 0 };
    int readyIndex = 0; // up to here the geometry is final
    MotionCmd::Data* analyseRec = nullptr;
    int analyseChildCount = 0;
    double gatheredDist[3] = {}; // path since the last horizon

    // The move in work
    PlannerPoint execPoint;
    MotionCmd::Data* execRec = nullptr;
    int execChildCount = 0;
    int execRegion = 0; // 0 to 6; 7 before the first
    bool regionStart = true;
    double regionTime = 0.0;
    double regionT1 = 0.0; // ends of the region's three phases, in seconds from its start
    double regionT2 = 0.0;
    double regionT3 = 0.0;
    int regionAccelSign = 1; // -1: the region starts above its cruise speed
    double pathVelocity = 0.0;
    double pathAcceleration = 0.0;
    double position[9] = {};
    double timeStep = 0.0; // time left in this cycle
    double prevTimeStep = 0.0;
    double blendFrame[3][9] = {}; // turns the frame of a corner arc onto the group's axes
    double arcAngle[3][3] = {};   // reached on the start piece, the main arc and the end piece
    bool eventExpected = false;
    bool canRamp = true; // false: a pause or stop takes effect at once

    double feedOverride = 1.0;
    double traverseOverride = 1.0;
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

    // Synchronised move
    int syncPhase = SyncForward;
    int syncPhaseSaved = SyncForward;
    double syncTravel = 0.0; // of the current pass
    int spindleDir = 1;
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

/** For each of three unit normals the rotation (row by row) that turns it onto +Z. */
void PlaneRotationMatrices (const double* normals, double (*matrices)[9]);
