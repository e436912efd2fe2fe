#include "core/ArcStepper.h"

int ArcStepperCls::Init (const POSITION& start, const VECTOR& c, const POSITION& travel, const VECTOR& a, double sweepAngle,
                         double radius, double tolerance)
{
    relativeStart = start - c;
    centre = c;
    axis = a;
    direction = sweepAngle < 0.0 ? -1 : 1;
    sweep = std::fabs (sweepAngle);
    travelPerRadian = travel / sweep;
    angle = 0.0;
    stepsTaken = 0;
    stepCount = 0;
    angleStep = sweep;
    if (radius > tolerance)
    {
        const double steps = std::ceil (sweep / std::acos (1.0 - tolerance / radius));
        stepCount = int (steps);
        angleStep = sweep / steps;
    }
    return stepCount;
}

bool ArcStepperCls::Next (POSITION& out)
{
    angle += angleStep;
    ++stepsTaken;
    const bool last = stepsTaken >= stepCount;
    if (last)
        angle = sweep;

    double matrix[16];
    axis.RotationMatrix (direction * angle, matrix);
    out = relativeStart + travelPerRadian * angle;
    out.SetXYZ (out.GetXYZ().Transformed (matrix) + centre);
    return last;
}
