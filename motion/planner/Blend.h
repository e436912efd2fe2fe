#pragma once

#include "motion/planner/MotionInterp.h"

/**
    Rounds the corner between two moves with an arc that stays within a tolerance of the corner point. The first half of the
    arc becomes the first move's end piece, the second half the second move's start piece; both moves are shortened. Each axis
    group is blended by itself; arcs can only be blended in the group XYZ.

         a ------P1_  corner     P1, P2  where the blend leaves a and joins b
                    `M           M       its middle, the border between the two records
                 C    \          C       its centre
                      P2
                      |
                      b
*/
class BlendCls
{
public:
    explicit BlendCls (PlannerServices& plannerServices) : services (plannerServices) {}

    void Init() { std::fill_n (groupBlend, 3, false); }
    /** Three values, one for each axis group; null: exact stop. */
    void SetTolerance (const double* newTolerance);
    double GetTolerance (int group) const { return tolerance[group]; }

    /** Blends the corner between a and b when its angle and the tolerance allow it. */
    void AnalyzePoints (MotionCmd::Data& a, MotionCmd::Data& b);

private:
    struct Arc
    {
        double radius;
        double centre[3];
        double start[3]; // P1
        double middle[3];
        double end[3];     // P2
        double takenFromA; // length, or angle of an arc
        double takenFromB;
    };

    bool _StartBlend (MotionCmd::Data& a, MotionCmd::Data& b, int group);
    double _CalcBlendingArc (const MotionCmd::Data& a, const MotionCmd::Data& b, int group) const;
    double GetPassingAcceleration (const MotionCmd::Data& a, const MotionCmd::Data& b, int group) const;
    double GetRoom (const MotionCmd::Data& move, int group, bool atEnd) const;
    double GetArcRoom (const MotionCmd::MoveData& arc, bool atEnd) const;

    bool PlaceBetweenLines (const MotionCmd::Data& a, const MotionCmd::Data& b, int group, Arc& arc) const;
    bool PlaceAtArcs (const MotionCmd::Data& a, const MotionCmd::Data& b, Arc& arc) const;
    void TrimEnd (MotionCmd::Data& a, int group, const Arc& arc) const;
    void TrimStart (MotionCmd::Data& b, int group, const Arc& arc) const;
    void WritePieces (MotionCmd::Data& a, MotionCmd::Data& b, int group, const Arc& arc) const;

    PlannerServices& services;
    double tolerance[3] = {}; // 0: exact stop
    bool groupBlend[3] = {};
};
