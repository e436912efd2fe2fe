/*
 * Holds the longer parts of the vector arithmetic: angles, rotation matrices, text, interpolation
 * at a height and the crossing of lines. The functions on bare triples wrap them in vectors and
 * use the class, while AtZ and AngleXY go the other way and call the free functions. Components
 * without value pass through most formulas as NaN; the distance over valid components and the text
 * leave them out.
 */
#include "core/Vector.h"

#include "core/NumberText.h"

#include <algorithm>

double& VECTOR::Spare()
{
    // A value written through a wrong index stays here until the same thread writes again. Being
    // thread-local, it causes no data race between threads.
    static thread_local double spare = 0.0;
    return spare;
}

double VECTOR::DistanceValid (const VECTOR& v) const
{
    const VECTOR difference = v - *this;
    // An axis that lacks a value on either side counts as 0, so two vectors with no valid axis in
    // common have distance 0.
    return VECTOR (std::isfinite (X) && std::isfinite (v.X) ? difference.X : 0.0,
                   std::isfinite (Y) && std::isfinite (v.Y) ? difference.Y : 0.0,
                   std::isfinite (Z) && std::isfinite (v.Z) ? difference.Z : 0.0)
        .Length();
}

VECTOR VECTOR::AtZ (const VECTOR& a, const VECTOR& b, double z)
{
    const double from[] = {a.X, a.Y, a.Z};
    const double to[] = {b.X, b.Y, b.Z};
    double out[3];
    interpolateAtZ (from, to, out, z);
    // When interpolateAtZ really interpolates, out[2] is the height z, so the 0 is set here.
    return {out[0], out[1], 0.0};
}

double VECTOR::AngleTo (const VECTOR& v) const
{
    bool outOfRange;
    return AngleToChecked (v, outOfRange);
}

double VECTOR::AngleToChecked (const VECTOR& v, bool& outOfRange) const
{
    const double cosine = Dot (v) / (Length() * v.Length());
    outOfRange = cosine > 1.00001 || cosine < -1.00001;
    // Rounding can lift the cosine of parallel vectors just above 1, where acos gives NaN, hence
    // the clamping. A vector of length 0 makes the cosine NaN, which passes through with
    // outOfRange false.
    return std::acos (cosine > 1.0 ? 1.0 : cosine < -1.0 ? -1.0 : cosine);
}

double VECTOR::AngleXY() const
{
    return angleFromXY (X, Y);
}

void VECTOR::RotationMatrix (double angle, double* m) const
{
    const double c = std::cos (angle), s = std::sin (angle), t = 1.0 - c;
    // clang-format off
    const double matrix[] = { t * X * X + c,     t * X * Y - Z * s, t * X * Z + Y * s, 0.0,
                              t * X * Y + Z * s, t * Y * Y + c,     t * Y * Z - X * s, 0.0,
                              t * X * Z - Y * s, t * Y * Z + X * s, t * Z * Z + c,     0.0,
                              0.0,               0.0,               0.0,               1.0 };
    // clang-format on
    std::copy (std::begin (matrix), std::end (matrix), m);
}

namespace
{
std::string axisWords (const VECTOR& v, bool trimZeros)
{
    std::string text;
    for (int i = 0; i < 3; ++i)
    {
        if (! std::isfinite (v.Get (i)))
            continue;
        text += "XYZ"[i];
        text += formatFixed (v.Get (i), 6, trimZeros);
        if (i < 2)
            text += ' ';
    }
    return text;
}
}

std::string VECTOR::ToShortString() const
{
    return axisWords (*this, true);
}

std::string VECTOR::ToString() const
{
    return axisWords (*this, false);
}

double dotPoints (const double* a, const double* b)
{
    return VECTOR (a).Dot (VECTOR (b));
}

VECTOR crossPoints (const double* a, const double* b)
{
    return VECTOR::Cross (VECTOR (a), VECTOR (b));
}

void lerpPoints (const double* a, const double* b, double* out, double t)
{
    VECTOR::Lerp (VECTOR (a), VECTOR (b), t).ToArray (out);
}

void interpolateAtZ (const double* a, const double* b, double* out, double z)
{
    // The cases with equal heights must come before the division, which would be by zero. From (0,
    // 0, 10) to (10, 0, 0) at z = 4, t is (4 - 10) / (0 - 10) = 0.6 and X becomes 6. As t is not
    // limited, a z beyond both points extrapolates.
    if (VECTOR (b).IsZero()) // the second point was never measured
        VECTOR (a[0], a[1], 0.0).ToArray (out);
    else if (a[2] == b[2])
        VECTOR ((a[0] + b[0]) * 0.5, (a[1] + b[1]) * 0.5, 0.0).ToArray (out);
    else if (a[2] == z)
        VECTOR (a[0], a[1], 0.0).ToArray (out);
    else if (b[2] == z)
        VECTOR (b[0], b[1], 0.0).ToArray (out);
    else
        lerpPoints (a, b, out, (z - a[2]) / (b[2] - a[2]));
}

double angleFromXY (double x, double y)
{
    if (std::isnan (x) || std::isnan (y) || (x == 0.0 && y == 0.0))
        return std::numeric_limits<double>::quiet_NaN();
    if (x == 0.0)
        return y > 0.0 ? pi / 2.0 : 3.0 * pi / 2.0;
    if (y == 0.0)
        return x > 0.0 ? 0.0 : pi;
    // atan covers only the right half plane, so the others are shifted: (-1, -1) gives pi/4 + pi,
    // and (1, -1) gives -pi/4 + 2 pi.
    return std::atan (y / x) + (x < 0.0 ? pi : y < 0.0 ? 2.0 * pi : 0.0);
}

float angleFromXYf (float x, float y)
{
    // Unlike the double form, a NaN input gives 0 here as well.
    if (std::isnan (x) || std::isnan (y) || (x == 0.0f && y == 0.0f))
        return 0.0f;
    if (x == 0.0f)
        return float (y > 0.0f ? pi / 2.0 : 3.0 * pi / 2.0);
    if (y == 0.0f)
        return x > 0.0f ? 0.0f : float (pi);
    return std::atan (y / x) + float (x < 0.0f ? pi : y < 0.0f ? 2.0 * pi : 0.0);
}

VECTOR lineIntersection (const VECTOR& p1, const VECTOR& p2, const VECTOR& p3, const VECTOR& p4)
{
    const double dx12 = p1.X - p2.X, dy12 = p1.Y - p2.Y;
    const double dx34 = p3.X - p4.X, dy34 = p3.Y - p4.Y;
    // The divisor is 0 for parallel lines. For (0, 0)-(2, 2) and (0, 2)-(2, 0) it is -8, a is 0
    // and b is -4, which gives (1, 1). The lines have no ends, so the crossing may lie outside
    // both pairs of points.
    const double divisor = dx12 * dy34 - dy12 * dx34;
    const double a = p1.X * p2.Y - p1.Y * p2.X;
    const double b = p3.X * p4.Y - p3.Y * p4.X;
    return {(a * dx34 - dx12 * b) / divisor, (a * dy34 - dy12 * b) / divisor, std::numeric_limits<double>::quiet_NaN()};
}

VECTOR lineIntersectionAngles (const VECTOR& p1, const VECTOR& p2, double a1, double a2)
{
    return lineIntersection (p1, p1 + VECTOR::FromAngle (a1), p2, p2 + VECTOR::FromAngle (a2));
}
