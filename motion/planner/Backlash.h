#pragma once

#include "motion/planner/Blend.h"

/**
    The geometry pass over every record that the planner reads, before any speed is planned: soft limits, backlash at
    reversals, and the corners that can be rounded. It reports up to which record the geometry is final.
*/
class BacklashCls
{
public:
    explicit BacklashCls (PlannerServices& plannerServices) : services (plannerServices), blend (plannerServices) {}

    /** Start of a run; the planner then sets the positions it starts from. */
    void Init();
    /** After a pause. */
    void InitPause() { blend.Init(); }
    /** Returns the ring index up to which records are final. */
    int Analyze (MotionCmd::Data& record);
    /** The tolerance for the corners of an axis group; 0: exact stop. */
    double GetTolerance (int group) const { return blend.GetTolerance (group); }

    enum Range
    {
        MotionRange = 0, // on programmed positions
        MotorLimits = 1  // on motor positions
    };

    /** Cuts a move that leaves the range, cancels one that goes on further outside. True when it did. */
    bool CheckMotionLimits (MotionCmd::Data& record, Range range);

    /** The soft limits that a move ignores: 0 none, 1 motor limits, 2 motion range, 3 both. */
    static int GetIgnoredLimits (int setting, int ofRecord);
    static bool IsInForce (Range range, int ignored) { return ignored == 0 || ignored == (range == MotionRange ? 1 : 2); }

    int analyzeIndex = 0;
    double lastEndPoint[9] = {};
    double backlashState[9] = {};     // the axis's play if its last motion was in minus, else 0
    double prevBacklashState[9] = {}; // the same before the record in work
    bool limitReached = false;
    int limitIndex = 0; // where motion has to stop
    int limitChild = 0;
    enum LimitRow
    {
        MotionNeg,
        MotionPos,
        MotorNeg,
        MotorPos
    };
    bool limitFlags[4][9] = {}; // the axis stands beyond that limit
    bool maxSpeedEnabled = false;

private:
    struct AxisRange;

    bool HasBacklash() const;
    bool HasDelta() const;
    void SetTolerance (double deviation);
    bool EndsChain (const MotionCmd::Data& record) const;
    MotionCmd::Data* GetPreviousMove() const;
    void Advance (const MotionCmd::Data& record);

    // Corners (Backlash.cpp)
    void CalcAngleToNext (const MotionCmd::Data& record);
    void CalcBacklashArray (MotionCmd::Data& record);
    void UpdateState (const double* direction, int firstAxis, int endAxis);
    void DeltaBacklash();
    void MovePoint (MotionCmd::Data& record, double factor) const;
    void AnalyzeCornerBacklash (MotionCmd::Data& record);
    void AnalyzeCornerBacklashExternal (MotionCmd::Data& record);
    bool TakesUpPlay (const MotionCmd::Data& record) const;
    void AddCornerBacklash (MotionCmd::Data& record);
    void FillCorrection (MotionCmd::Data& correction) const;
    MotionCmd::Data& AppendCornerBacklash (MotionCmd::Data& previous, MotionCmd::Data& last, const MotionCmd::Data& record);
    bool FindIntersection (MotionCmd::Data& last, MotionCmd::Data& record);
    void AnalyzeBlend (MotionCmd::Data& record);
    bool AnalyzePlane (const MotionCmd::Data& a, const MotionCmd::Data& b) const;
    void Blend (MotionCmd::Data& a, MotionCmd::Data& b);

    // Arcs, cut where an axis turns round (ArcBacklash.cpp)
    void AnalyzeArcBacklash (MotionCmd::Data& record);
    void CalcBacklashArrayArc (const MotionCmd::Data& arc, double angle);
    void SplitArc (MotionCmd::MoveData& arc, MotionCmd::Data& remainder, double angle) const;
    bool AddArcBacklash (MotionCmd::Data& record, MotionCmd::Data& arc, double angle);
    void AddArcBacklashExternal (MotionCmd::Data& record, MotionCmd::Data& arc, double angle);

    // Soft limits (Limits.cpp)
    bool CheckLimits (MotionCmd::Data& record);
    bool CheckLimitsExternal (MotionCmd::Data& record);
    AxisRange GetRange (Range range);
    void CheckBegin (const MotionCmd::Data& record, Range range);
    bool CheckLine (MotionCmd::Data& record, const AxisRange& range);
    bool CheckArc (MotionCmd::Data& record, const AxisRange& range);
    bool StartsOutside (const MotionCmd::Data& record, const AxisRange& range) const;
    static double FindCrossing (const MotionCmd::MoveData& move, const AxisRange& range);

    PlannerServices& services;
    BlendCls blend;
    int prevMoveIndex = -1; // move whose end is a corner for the next one
    double backlashDelta[9] = {};
    bool groupDeltaFlag[3] = {};
    bool initialised = false;
};

/** The next multiple of a quarter turn, in the sense of the sweep. */
double nextQuadrantAngle (double angle, double sweep);
