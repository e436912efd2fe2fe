#pragma once

#include "motion/planner/MotionInterp.h"

/**
    Rounds the corner between two moves with an arc that stays within a tolerance of the corner point. The first half of the
    arc becomes the first move's end piece, the second half the second move's start piece; both moves are shortened. Each axis
    group is blended by itself; arcs can only be blended in the group XYZ.

              corner
       A ----P1. x           P1, P2  where the arc leaves A and joins B
                `M           M       its middle, the border between the two records
                  \          C       its centre, on the bisector
            C      P2
                   |
                   B
*/
class BlendCls
{
public:
    explicit BlendCls (PlannerServices& plannerServices) : services (plannerServices) {}

    void Init ();
    /** Three values, one for each axis group; null: exact stop. */
    void SetTolerance (const double* newTolerance);
    double GetTolerance (int group) const { return tolerance[group]; }

    /** Blends the corner between a and b when its angle and the tolerance allow it. */
    void AnalyzePoints (MotionCmd::Data& a, MotionCmd::Data& b);

private:
    struct Corner;

    void _StartBlend (MotionCmd::Data& a, MotionCmd::Data& b);
    void _DetermineType (const MotionCmd::Data& a, const MotionCmd::Data& b);
    void _GetDirVectors (const MotionCmd::Data& a, const MotionCmd::Data& b);
    void _CalcBlendingArc (const MotionCmd::Data& a, const MotionCmd::Data& b);

    double FirstSpan (const MotionCmd::Data& a, const MotionCmd::Data& b, double reference, double half) const;
    double SecondSpan (const MotionCmd::Data& a, const MotionCmd::Data& b, double reference, double half) const;
    double GetPassingAcceleration (const MotionCmd::Data& a, const MotionCmd::Data& b, int group) const;
    bool CirclesMeet (const MotionCmd::Data& a, const MotionCmd::Data& b) const;

    void BlendLines (const MotionCmd::Data& a, const MotionCmd::Data& b, int group, Corner& corner) const;
    bool BlendLineArc (const MotionCmd::Data& a, const MotionCmd::Data& b, Corner& corner) const;
    bool BlendArcLine (const MotionCmd::Data& a, const MotionCmd::Data& b, Corner& corner) const;
    void BlendArcs (const MotionCmd::Data& a, const MotionCmd::Data& b, Corner& corner) const;
    void WritePieces (MotionCmd::Data& a, MotionCmd::Data& b, int group, const Corner& corner) const;

    PlannerServices& services;
    double tolerance[3] = {}; // 0: exact stop
    bool groupBlend[3] = {};

    // Scratch for the corner in work
    int firstArcSense = 0; // 0 line, else an arc that curves towards (-1) or away from (1) the blend
    int secondArcSense = 0;
    double firstLeg[9] = {}; // unit vectors from the corner along the two moves
    double secondLeg[9] = {};
    double firstArcSpan = 0.0; // how much of the arc the blend may take
    double secondArcSpan = 0.0;
    double blendRadius[3] = {};
    double tangentLength[3] = {};
    double turnSide = 1.0;
    bool backlashActive = false;
};
