#pragma once

#include "core/Units.h"

#include <cfloat>
#include <cmath>
#include <limits>
#include <string>
#include <type_traits>

/**
    A point or direction in three dimensions. A component without value is NaN; tests for validity count infinities as without
    value too. Arithmetic takes both for plain numbers. Angles are in radians.
*/
class VECTOR
{
public:
    double X, Y, Z;

    VECTOR() : X (0.0), Y (0.0), Z (0.0) {}
    VECTOR (double x, double y, double z) : X (x), Y (y), Z (z) {}
    template <typename Number, typename = std::enable_if_t<std::is_arithmetic_v<Number>>>
    explicit VECTOR (const Number* xyz) : X (xyz[0]), Y (xyz[1]), Z (xyz[2])
    {
    }
    VECTOR (const VECTOR&) = default;
    explicit VECTOR (const VECTOR* other) : VECTOR (other != nullptr ? *other : Invalid()) {}
    virtual ~VECTOR() = default;

    static VECTOR Same (double v) { return {v, v, v}; }
    static VECTOR Invalid() { return Same (std::numeric_limits<double>::quiet_NaN()); }
    static VECTOR Zero() { return {}; }
    static VECTOR One() { return Same (1.0); }
    static VECTOR Highest() { return Same (DBL_MAX); }
    static VECTOR Lowest() { return Same (-DBL_MAX); }
    static constexpr double Tolerance() { return 1e-9; }
    static constexpr double ExactTolerance() { return 1e-100; }

    // Access

    VECTOR& operator= (const VECTOR&) = default;
    VECTOR& Set (const VECTOR& v) { return *this = v; }
    VECTOR& SetFrom (const VECTOR* v) { return v != nullptr ? *this = *v : *this; }
    VECTOR& SetValues (double x, double y, double z)
    {
        X = x;
        Y = y;
        Z = z;
        return *this;
    }
    VECTOR& SetFromArray (const double* xyz) { return SetValues (xyz[0], xyz[1], xyz[2]); }
    void ToArray (double* xyz) const
    {
        xyz[0] = X;
        xyz[1] = Y;
        xyz[2] = Z;
    }
    /** Any index but 0, 1 and 2 gives a spare value that belongs to no vector. */
    double& operator[] (int i) { return i == 0 ? X : i == 1 ? Y : i == 2 ? Z : Spare(); }
    double operator[] (int i) const { return Get (i); }
    double Get (int i) const { return i == 0 ? X : i == 1 ? Y : i == 2 ? Z : 0.0; }

    VECTOR& SetX (double v) { return SetValues (v, Y, Z); }
    VECTOR& SetY (double v) { return SetValues (X, v, Z); }
    VECTOR& SetZ (double v) { return SetValues (X, Y, v); }
    VECTOR& AddX (double v) { return SetX (X + v); }
    VECTOR& AddY (double v) { return SetY (Y + v); }
    VECTOR& AddZ (double v) { return SetZ (Z + v); }
    VECTOR& ScaleX (double v) { return SetX (X * v); }
    VECTOR& ScaleY (double v) { return SetY (Y * v); }
    VECTOR& ScaleZ (double v) { return SetZ (Z * v); }
    VECTOR& SetZero() { return *this = Zero(); }
    VECTOR& SetOne() { return *this = One(); }
    VECTOR& SetInvalid() { return *this = Invalid(); }
    VECTOR& SetLowest() { return *this = Lowest(); }
    VECTOR& SetHighest() { return *this = Highest(); }

    // Arithmetic, component by component

    VECTOR operator-() const { return {-X, -Y, -Z}; }
    VECTOR operator+ (const VECTOR& v) const { return {X + v.X, Y + v.Y, Z + v.Z}; }
    VECTOR operator- (const VECTOR& v) const { return {X - v.X, Y - v.Y, Z - v.Z}; }
    VECTOR operator* (const VECTOR& v) const { return {X * v.X, Y * v.Y, Z * v.Z}; }
    VECTOR operator/ (const VECTOR& v) const { return {X / v.X, Y / v.Y, Z / v.Z}; }
    VECTOR operator+ (double d) const { return {X + d, Y + d, Z + d}; }
    VECTOR operator- (double d) const { return {X - d, Y - d, Z - d}; }
    VECTOR operator* (double d) const { return {X * d, Y * d, Z * d}; }
    VECTOR operator/ (double d) const { return {X / d, Y / d, Z / d}; }
    template <typename Operand>
    VECTOR& operator+= (const Operand& v)
    {
        return *this = *this + v;
    }
    template <typename Operand>
    VECTOR& operator-= (const Operand& v)
    {
        return *this = *this - v;
    }
    template <typename Operand>
    VECTOR& operator*= (const Operand& v)
    {
        return *this = *this * v;
    }
    template <typename Operand>
    VECTOR& operator/= (const Operand& v)
    {
        return *this = *this / v;
    }
    static VECTOR Sum (const VECTOR& a, const VECTOR& b) { return a + b; }
    static VECTOR Difference (const VECTOR& a, const VECTOR& b) { return a - b; }
    static VECTOR SumOrInvalid (const VECTOR* a, const VECTOR* b) { return a != nullptr && b != nullptr ? *a + *b : Invalid(); }
    static VECTOR DifferenceOrInvalid (const VECTOR* a, const VECTOR* b)
    {
        return a != nullptr && b != nullptr ? *a - *b : Invalid();
    }
    VECTOR Abs() const { return {std::fabs (X), std::fabs (Y), std::fabs (Z)}; }
    double MaxValue() const
    {
        const double m = Y > X ? Y : X;
        return Z > m ? Z : m;
    }
    double MinValue() const
    {
        const double m = Y < X ? Y : X;
        return Z < m ? Z : m;
    }
    VECTOR MmToInch (bool convert) const { return convert ? *this / mmPerInch : *this; }
    VECTOR InchToMm (bool convert) const { return convert ? *this * mmPerInch : *this; }

    // Validity and comparison; a component without value on both sides is equal

    bool IsValid() const { return std::isfinite (X) && std::isfinite (Y) && std::isfinite (Z); }
    bool HasAnyValid() const { return std::isfinite (X) || std::isfinite (Y) || std::isfinite (Z); }
    VECTOR ValidOrNaN() const { return Merge (*this, Invalid()); }
    VECTOR ValidOrZero() const { return Merge (*this, Zero()); }
    VECTOR ValidOrOne() const { return Merge (*this, One()); }
    VECTOR ZeroOrNaN() const { return Flags (0.0, std::numeric_limits<double>::quiet_NaN()); }
    VECTOR OneOrNaN() const { return Flags (1.0, std::numeric_limits<double>::quiet_NaN()); }
    VECTOR ValidFlags() const { return Flags (1.0, 0.0); }
    /** The first one's components where they are valid, else the second one's. */
    static VECTOR Merge (const VECTOR& a, const VECTOR& b)
    {
        return {std::isfinite (a.X) ? a.X : b.X, std::isfinite (a.Y) ? a.Y : b.Y, std::isfinite (a.Z) ? a.Z : b.Z};
    }
    bool IsEqualTol (const VECTOR& v, double tolerance) const
    {
        return SameValue (X, v.X, tolerance) && SameValue (Y, v.Y, tolerance) && SameValue (Z, v.Z, tolerance);
    }
    bool IsEqual (const VECTOR& v) const { return IsEqualTol (v, Tolerance()); }
    bool operator== (const VECTOR& v) const { return IsEqualTol (v, ExactTolerance()); }
    bool operator!= (const VECTOR& v) const { return ! (*this == v); }
    /** NaN passes, here and in IsOne. */
    bool IsZero() const { return ! (std::fabs (X) > Tolerance() || std::fabs (Y) > Tolerance() || std::fabs (Z) > Tolerance()); }
    bool IsOne() const { return (*this - 1.0).IsZero(); }
    bool IsUnitLength (double tolerance) const
    {
        const double square = Dot (*this);
        return square >= (1.0 - tolerance) * (1.0 - tolerance) && square <= (1.0 + tolerance) * (1.0 + tolerance);
    }

    // Lengths, products, interpolation

    double Length() const { return std::sqrt (X * X + Y * Y + Z * Z); }
    /** A vector of length 0 stays as it is. */
    VECTOR& Normalize (double length)
    {
        const double now = Length();
        return now == 0.0 ? *this : *this = *this * (length / now);
    }
    VECTOR Normalized (double length) const
    {
        const double now = Length();
        return now == 0.0 ? Zero() : *this * (length / now);
    }
    double Dot (const VECTOR& v) const { return X * v.X + Y * v.Y + Z * v.Z; }
    static VECTOR Cross (const VECTOR& a, const VECTOR& b)
    {
        return {a.Y * b.Z - b.Y * a.Z, a.Z * b.X - b.Z * a.X, a.X * b.Y - a.Y * b.X};
    }
    double Distance (const VECTOR& v) const { return (v - *this).Length(); }
    /** Over the components that are valid on both sides. */
    double DistanceValid (const VECTOR& v) const;
    static VECTOR Lerp (const VECTOR& a, const VECTOR& b, double t) { return a * (1.0 - t) + b * t; }
    /** Where the segment crosses the height z; Z of the result is 0. With b all zeros, as never measured, a counts. */
    static VECTOR AtZ (const VECTOR& a, const VECTOR& b, double z);

    // Angles

    double AngleTo (const VECTOR& v) const;
    /** outOfRange reports a cosine far outside [-1, 1]. */
    double AngleToChecked (const VECTOR& v, bool& outOfRange) const;
    double AngleAt (const VECTOR& other, const VECTOR& vertex) const { return (*this - vertex).AngleTo (other - vertex); }
    double AngleXY() const;
    static VECTOR FromAngle (double a) { return {std::cos (a), std::sin (a), std::numeric_limits<double>::quiet_NaN()}; }

    // Rotations and working planes. A matrix is 4 x 4, row by row; only its upper left 3 x 3 counts.

    VECTOR& RotateXY (double angle) { return *this = RotatedZ (angle); }
    VECTOR RotatedX (double angle) const
    {
        const double c = std::cos (angle), s = std::sin (angle);
        return {X, Y * c - Z * s, Y * s + Z * c};
    }
    VECTOR RotatedY (double angle) const
    {
        const double c = std::cos (angle), s = std::sin (angle);
        return {X * c + Z * s, Y, Z * c - X * s};
    }
    VECTOR RotatedZ (double angle) const
    {
        const double c = std::cos (angle), s = std::sin (angle);
        return {X * c - Y * s, X * s + Y * c, Z};
    }
    /** The rotation about this vector, which has length 1. */
    void RotationMatrix (double angle, double* matrix) const;
    VECTOR Transformed (const double* matrix) const
    {
        return {matrix[0] * X + matrix[1] * Y + matrix[2] * Z, matrix[4] * X + matrix[5] * Y + matrix[6] * Z,
                matrix[8] * X + matrix[9] * Y + matrix[10] * Z};
    }
    /** Plane 1 gives (Y, Z, X), plane 2 (Z, X, Y). */
    VECTOR& RotateToPlane (int plane) { return plane == 0 ? *this : *this = InPlane (plane); }
    VECTOR InPlane (int plane) const { return {GetInPlane (plane, 0), GetInPlane (plane, 1), GetInPlane (plane, 2)}; }
    double GetInPlane (int plane, int index) const { return Get (plane == 0 ? index : (plane + index + 3) % 3); }

    /** The valid components as words: "X1.5 Y-0.25 Z100". */
    std::string ToShortString() const;
    /** The same with six decimals each. */
    std::string ToString() const;

    /** Equal within the tolerance, or both without value. */
    static bool SameValue (double a, double b, double tolerance)
    {
        return std::fabs (a - b) <= tolerance || (! std::isfinite (a) && ! std::isfinite (b));
    }
    /** What a wrong index leads to: one value per thread. */
    static double& Spare();

private:
    VECTOR Flags (double valid, double invalid) const
    {
        return {std::isfinite (X) ? valid : invalid, std::isfinite (Y) ? valid : invalid, std::isfinite (Z) ? valid : invalid};
    }
};

inline VECTOR operator* (double d, const VECTOR& v)
{
    return v * d;
}
inline VECTOR operator+ (double d, const VECTOR& v)
{
    return v + d;
}

// The same on bare triples
double dotPoints (const double* a, const double* b);
VECTOR crossPoints (const double* a, const double* b);
void lerpPoints (const double* a, const double* b, double* out, double t);
void interpolateAtZ (const double* a, const double* b, double* out, double z);

// Direction of (x, y) in [0, 2 pi). Of (0, 0) it is NaN; the float form gives 0 there.
double angleFromXY (double x, double y);
float angleFromXYf (float x, float y);

// Where two lines cross in the XY plane; Z is NaN, and X and Y are not finite for parallel lines.
VECTOR lineIntersection (const VECTOR& p1, const VECTOR& p2, const VECTOR& p3, const VECTOR& p4);
VECTOR lineIntersectionAngles (const VECTOR& p1, const VECTOR& p2, double a1, double a2);
