/*
 * Keeps nine axis values in one block of storage, reachable by name or by index, and offers
 * comparison, unit change, arithmetic and merging on them. Arithmetic between positions builds a
 * new object through Make, while the setters change the object and return it, so that calls can be
 * chained. Merging into a new object goes through Choose, which lets the finite axes of one
 * position decide between two others. Tests over all nine axes run through AllAxes. Work on three
 * axes at a time is handed to VECTOR by GetXYZ, GetABC and GetUVW and written back by SetGroup.
 */
#pragma once

#include "core/Axis.h"
#include "core/Units.h"
#include "core/Vector.h"

/**
    One number for each of the nine axes: a point in machine space, offsets, limits, rates, factors.

    An axis without value is NaN; tests for validity count infinities as without value too. -DBL_MAX and +DBL_MAX mark "below" and
    "above every limit"; everything beyond a tenth of them counts as such a mark. Arithmetic takes all of these for plain numbers.
    Axes fall into the groups XYZ (0), ABC (1, rotary) and UVW (2).
*/
class POSITION
{
public:
    // The names and the array share the same storage, so a write through one is seen through the
    // other. The order of the names is therefore fixed: group g starts at values + 3 * g, for
    // example A, B and C at index 3, 4 and 5.
    union
    {
        struct
        {
            double X, Y, Z, A, B, C, U, V, W;
        };
        double values[axisCount]; // the same by axis index
    };

    // All nine axes start at zero, not as NaN. A position that is to collect values by validity
    // has to start from Invalid() instead, since zeros count as valid.
    POSITION() : POSITION (0.0, 0.0, 0.0) {}
    // The six axes not given become 0, which is a valid value, not "no value".
    POSITION (double x, double y, double z) : POSITION (x, y, z, 0.0, 0.0, 0.0, 0.0, 0.0, 0.0) {}
    POSITION (double x, double y, double z, double a, double b, double c, double u, double v, double w)
        : X (x), Y (y), Z (z), A (a), B (b), C (c), U (u), V (v), W (w)
    {
    }
    /** Nine numbers or flags (1 and 0). */
    template <typename Number, typename = std::enable_if_t<std::is_arithmetic_v<Number>>>
    explicit POSITION (const Number* nine)
    {
        // Reads exactly nine elements, so the pointer must not be null and the array not shorter.
        // A bool becomes 1.0 or 0.0, which lets a mask serve as factors.
        for (int i = 0; i < axisCount; ++i)
            values[i] = static_cast<double> (nine[i]);
    }
    // Explicit, so that a vector doesn't silently become a position with zeros on the rotary and
    // UVW axes. Adding a vector thus picks the operator that leaves those axes alone.
    explicit POSITION (const VECTOR& xyz) : POSITION (xyz.X, xyz.Y, xyz.Z) {}
    POSITION (const VECTOR& xyz, const VECTOR& abc, const VECTOR& uvw)
        : POSITION (xyz.X, xyz.Y, xyz.Z, abc.X, abc.Y, abc.Z, uvw.X, uvw.Y, uvw.Z)
    {
    }
    POSITION (const POSITION&) = default;
    // Being virtual, it gives each object a hidden pointer besides the nine numbers. Copy through
    // ToArray or values, not by the bytes of the object.
    virtual ~POSITION() = default;

    static POSITION Same (double v) { return {v, v, v, v, v, v, v, v, v}; }
    static POSITION Invalid() { return Same (unset); }
    static POSITION Zero() { return {}; }
    static POSITION One() { return Same (1.0); }
    static const POSITION& InvalidRef();
    static const POSITION& ZeroRef();
    static const POSITION& OneRef();
    static constexpr double Tolerance() { return 1e-9; }
    // Far below the gap between neighbouring doubles of everyday size, so there it amounts to an
    // exact comparison. Only values extremely close to zero can differ and still be within it.
    static constexpr double ExactTolerance() { return 1e-100; }

    // Access

    POSITION& operator= (const POSITION&) = default;
    POSITION& Set (const POSITION& p) { return *this = p; }
    // A null pointer leaves all axes as they are, unlike SetFromArray below, which reads its
    // pointer without a check.
    POSITION& SetFrom (const POSITION* p) { return p != nullptr ? *this = *p : *this; }
    POSITION& SetFromArray (const double* nine) { return *this = POSITION (nine); }
    POSITION& SetFromIntArray (const int* nine) { return *this = POSITION (nine); }
    // Changes three axes and keeps the other six, whereas the constructor with three numbers sets
    // those six to 0.
    POSITION& SetXYZValues (double x, double y, double z) { return SetXYZ ({x, y, z}); }
    POSITION& SetAllValues (double x, double y, double z, double a, double b, double c, double u, double v, double w)
    {
        return *this = POSITION (x, y, z, a, b, c, u, v, w);
    }
    /** Any index but 0 to 8 gives a spare value that belongs to no position. */
    double& operator[] (unsigned int i) { return i < (unsigned int) axisCount ? values[i] : VECTOR::Spare(); }
    // Reading with an index outside 0 to 8 gives 0.0 and not the spare value, so nothing written
    // there by the other operator comes back here.
    double operator[] (unsigned int i) const { return Get (i); }
    // The index is unsigned, so a negative one arrives as a huge number and fails the same single
    // test: -1 becomes 4294967295 and gives 0.0.
    double Get (unsigned int i) const { return i < (unsigned int) axisCount ? values[i] : 0.0; }

    POSITION& SetX (double v) { return Put (X, v); }
    POSITION& SetY (double v) { return Put (Y, v); }
    POSITION& SetZ (double v) { return Put (Z, v); }
    POSITION& SetA (double v) { return Put (A, v); }
    POSITION& SetB (double v) { return Put (B, v); }
    POSITION& SetC (double v) { return Put (C, v); }
    POSITION& SetU (double v) { return Put (U, v); }
    POSITION& SetV (double v) { return Put (V, v); }
    POSITION& SetW (double v) { return Put (W, v); }
    // The sum is computed before Put stores it. An axis that is NaN stays NaN whatever is added,
    // so an axis without value must be given one by SetX or a merge first.
    POSITION& AddX (double v) { return Put (X, X + v); }
    POSITION& AddY (double v) { return Put (Y, Y + v); }
    POSITION& AddZ (double v) { return Put (Z, Z + v); }
    POSITION& AddA (double v) { return Put (A, A + v); }
    POSITION& AddB (double v) { return Put (B, B + v); }
    POSITION& AddC (double v) { return Put (C, C + v); }
    POSITION& AddU (double v) { return Put (U, U + v); }
    POSITION& AddV (double v) { return Put (V, V + v); }
    POSITION& AddW (double v) { return Put (W, W + v); }
    // A factor above 1 drives a mark of DBL_MAX to infinity, which then counts as without value.
    // Replace the marks before scaling if they are still needed.
    POSITION& ScaleX (double v) { return Put (X, X * v); }
    POSITION& ScaleY (double v) { return Put (Y, Y * v); }
    POSITION& ScaleZ (double v) { return Put (Z, Z * v); }
    POSITION& ScaleA (double v) { return Put (A, A * v); }
    POSITION& ScaleB (double v) { return Put (B, B * v); }
    POSITION& ScaleC (double v) { return Put (C, C * v); }
    POSITION& ScaleU (double v) { return Put (U, U * v); }
    POSITION& ScaleV (double v) { return Put (V, V * v); }
    POSITION& ScaleW (double v) { return Put (W, W * v); }

    POSITION& SetZero() { return *this = Zero(); }
    POSITION& SetOne() { return *this = One(); }
    POSITION& SetInvalid() { return *this = Invalid(); }
    POSITION& SetLowest() { return *this = Same (-DBL_MAX); }
    POSITION& SetHighest() { return *this = Same (DBL_MAX); }

    // Comparison; an axis without value on both sides is equal

    bool IsEqualTol (const POSITION& p, double tolerance) const
    {
        // Stops at the first axis that differs. The tolerance applies to each axis by itself, not
        // to the distance between the two points.
        return AllAxes ([&] (int i) { return VECTOR::SameValue (values[i], p.values[i], tolerance); });
    }
    bool IsEqual (const POSITION& p) const { return IsEqualTol (p, Tolerance()); }
    // Uses the tiny tolerance, so results that took different roads of computation may be unequal
    // here and still pass IsEqual, which allows 1e-9.
    bool operator== (const POSITION& p) const { return IsEqualTol (p, ExactTolerance()); }
    bool operator!= (const POSITION& p) const { return ! (*this == p); }

    // Units: rotary axes stay as they are

    POSITION MmToInch (bool convert) const
    {
        // With convert false the result is an unchanged copy, so a caller can pass its unit
        // setting straight in without a branch. A, B and C are angles and have no length unit to
        // convert.
        return convert
                   ? POSITION (X / mmPerInch, Y / mmPerInch, Z / mmPerInch, A, B, C, U / mmPerInch, V / mmPerInch, W / mmPerInch)
                   : *this;
    }
    POSITION InchToMm (bool convert) const
    {
        return convert
                   ? POSITION (X * mmPerInch, Y * mmPerInch, Z * mmPerInch, A, B, C, U * mmPerInch, V * mmPerInch, W * mmPerInch)
                   : *this;
    }

    /** The valid axes as words: "X1.500000 A-0.250000 ". */
    std::string ToString() const;
    /** Reads axis words up to the line's end or a comment. ok false: something else was met. */
    static POSITION Parse (const std::string& text, bool& ok);

    // Arithmetic, axis by axis. A number goes to all axes, a vector to X, Y and Z only.

    POSITION operator+ (const POSITION& p) const
    {
        // NaN on either side makes the axis NaN in the result, so an offset without value wipes
        // out the axis it is added to. Pass the offset through ValidOrZero to avoid that, and a
        // factor through ValidOrOne.
        return Make ([&] (int i) { return values[i] + p.values[i]; });
    }
    POSITION operator- (const POSITION& p) const
    {
        return Make ([&] (int i) { return values[i] - p.values[i]; });
    }
    POSITION operator* (const POSITION& p) const
    {
        return Make ([&] (int i) { return values[i] * p.values[i]; });
    }
    POSITION operator/ (const POSITION& p) const
    {
        // Dividing by zero doesn't stop the program: 5 / 0 gives infinity and 0 / 0 gives NaN, and
        // the validity tests count both as without value.
        return Make ([&] (int i) { return values[i] / p.values[i]; });
    }
    POSITION operator+ (double d) const { return *this + Same (d); }
    POSITION operator- (double d) const { return *this - Same (d); }
    POSITION operator* (double d) const { return *this * Same (d); }
    POSITION operator/ (double d) const { return *this / Same (d); }
    // WithXYZ works on a copy, so A to W come through unchanged while the vector acts on X, Y and
    // Z.
    POSITION operator+ (const VECTOR& v) const { return WithXYZ (GetXYZ() + v); }
    POSITION operator- (const VECTOR& v) const { return WithXYZ (GetXYZ() - v); }
    POSITION operator* (const VECTOR& v) const { return WithXYZ (GetXYZ() * v); }
    POSITION operator/ (const VECTOR& v) const { return WithXYZ (GetXYZ() / v); }
    // One template serves positions, numbers and vectors, by way of the binary operator that fits
    // the operand. The right side is finished before anything is stored, so the operand may be
    // part of this position: p /= p.X divides all nine axes by the old X.
    template <typename Operand>
    POSITION& operator+= (const Operand& p)
    {
        return *this = *this + p;
    }
    template <typename Operand>
    POSITION& operator-= (const Operand& p)
    {
        return *this = *this - p;
    }
    template <typename Operand>
    POSITION& operator*= (const Operand& p)
    {
        return *this = *this * p;
    }
    template <typename Operand>
    POSITION& operator/= (const Operand& p)
    {
        return *this = *this / p;
    }
    // Negating swaps the two marks, as -DBL_MAX becomes +DBL_MAX and the reverse. Limits turned
    // round this way have to change places too: the range 2 to 5 becomes -5 to -2, with the old
    // high as the new low.
    POSITION operator-() const
    {
        return Make ([&] (int i) { return -values[i]; });
    }
    POSITION Negated() const { return -*this; }
    static POSITION OffsetBy (const POSITION& p, double d) { return p + d; }
    static POSITION ScaleBy (const POSITION& p, double d) { return p * d; }
    static POSITION ScaleByArray (const double* nine, const POSITION& p) { return p * POSITION (nine); }

    // Groups of three axes

    VECTOR GetXYZ() const { return {X, Y, Z}; }
    VECTOR GetABC() const { return {A, B, C}; }
    VECTOR GetUVW() const { return {U, V, W}; }
    /** Other groups than 0, 1 and 2 give no values. */
    VECTOR GetGroup (int group) const { return IsGroup (group) ? VECTOR (values + 3 * group) : VECTOR::Invalid(); }
    // An unknown group leaves the position as it is. The check also keeps ToArray from writing
    // beyond the nine values.
    POSITION& SetGroup (int group, const VECTOR& v)
    {
        if (IsGroup (group))
            v.ToArray (values + 3 * group);
        return *this;
    }
    POSITION& SetXYZ (const VECTOR& v) { return SetGroup (0, v); }
    POSITION& SetABC (const VECTOR& v) { return SetGroup (1, v); }
    POSITION& SetUVW (const VECTOR& v) { return SetGroup (2, v); }
    // Reads the three axes, adds, and writes them back, so NaN in the vector leaves NaN in the
    // position.
    POSITION& AddXYZ (const VECTOR& v) { return SetXYZ (GetXYZ() + v); }
    POSITION& AddABC (const VECTOR& v) { return SetABC (GetABC() + v); }
    POSITION& AddUVW (const VECTOR& v) { return SetUVW (GetUVW() + v); }
    // Sets the three axes on a temporary copy and returns that by value, so the original can be
    // const and stays untouched.
    POSITION WithXYZ (const VECTOR& v) const { return POSITION (*this).SetXYZ (v); }
    POSITION WithABC (const VECTOR& v) const { return POSITION (*this).SetABC (v); }
    POSITION WithUVW (const VECTOR& v) const { return POSITION (*this).SetUVW (v); }
    POSITION WithoutXYZ() const { return WithXYZ (VECTOR::Invalid()); }
    POSITION WithoutABC() const { return WithABC (VECTOR::Invalid()); }
    POSITION WithoutUVW() const { return WithUVW (VECTOR::Invalid()); }
    // Clearing sets valid zeros. To mark the axes as having no value use InvalidateXYZ, since a
    // later FillInvalid wouldn't touch a zero.
    POSITION& ClearXYZ() { return SetXYZ (VECTOR::Zero()); }
    POSITION& ClearABC() { return SetABC (VECTOR::Zero()); }
    POSITION& ClearUVW() { return SetUVW (VECTOR::Zero()); }
    POSITION& SetXYZOne() { return SetXYZ (VECTOR::One()); }
    POSITION& SetABCOne() { return SetABC (VECTOR::One()); }
    POSITION& SetUVWOne() { return SetUVW (VECTOR::One()); }
    POSITION& InvalidateXYZ() { return SetXYZ (VECTOR::Invalid()); }
    POSITION& InvalidateABC() { return SetABC (VECTOR::Invalid()); }
    POSITION& InvalidateUVW() { return SetUVW (VECTOR::Invalid()); }

    // Merging by validity, in place. A null pointer changes nothing.

    /** Takes the other's valid values. */
    POSITION& SetValid (const POSITION& p) { return SetValidFromArray (p.values); }
    // Array turns a null position into a null array and so hands the case on to the array form.
    POSITION& SetValidFrom (const POSITION* p) { return SetValidFromArray (Array (p)); }
    POSITION& SetValidFromArray (const double* nine);
    /** Drops the values that the other doesn't have. */
    POSITION& InvalidateWhere (const POSITION& p) { return InvalidateFromArray (p.values); }
    POSITION& InvalidateWhereFrom (const POSITION* p) { return InvalidateFromArray (Array (p)); }
    POSITION& InvalidateFromArray (const double* nine);
    /** Takes the other's value where it has none itself. */
    POSITION& FillInvalid (const POSITION& p) { return FillInvalidFromArray (p.values); }
    POSITION& FillInvalidFrom (const POSITION* p) { return FillInvalidFromArray (Array (p)); }
    POSITION& FillInvalidFromArray (const double* nine);
    /** Takes the other's value, even none, where it has one itself. */
    POSITION& ReplaceValid (const POSITION& p) { return ReplaceValidFromArray (p.values); }
    POSITION& ReplaceValidFrom (const POSITION* p) { return ReplaceValidFromArray (Array (p)); }
    POSITION& ReplaceValidFromArray (const double* nine);
    POSITION& SetMasked (const POSITION& p, const bool* mask);
    POSITION& FillInvalidMasked (const POSITION& p, const bool* mask);
    POSITION& InvalidToZero() { return FillInvalid (Zero()); }
    /** Below 1e-13. */
    POSITION& ZeroToInvalid();

    // New positions by validity

    static POSITION ValidOrNaN (const POSITION& p) { return Merge (p, Invalid()); }
    // Suits offsets, as adding 0 changes nothing; ValidOrOne does the same for factors.
    static POSITION ValidOrZero (const POSITION& p) { return Merge (p, Zero()); }
    static POSITION ValidOrOne (const POSITION& p) { return Merge (p, One()); }
    // Here only the validity of p counts, not its values. With X = 5 and Y = NaN, ZeroOrNaN gives
    // 0 and NaN, OneOrNaN gives 1 and NaN, and ValidFlags gives 1 and 0.
    static POSITION ZeroOrNaN (const POSITION& p) { return Choose (p, Zero(), Invalid()); }
    static POSITION OneOrNaN (const POSITION& p) { return Choose (p, One(), Invalid()); }
    static POSITION ValidFlags (const POSITION& p) { return Choose (p, One(), Zero()); }
    // Not a plain copy: Choose tests with isfinite, so infinities come out as NaN, while finite
    // values, the marks of DBL_MAX among them, pass unchanged.
    POSITION ValidOrNaN() const { return ValidOrNaN (*this); }
    POSITION ValidOrZero() const { return ValidOrZero (*this); }
    POSITION ValidOrOne() const { return ValidOrOne (*this); }
    POSITION ZeroOrNaN() const { return ZeroOrNaN (*this); }
    POSITION OneOrNaN() const { return OneOrNaN (*this); }
    POSITION ValidFlags() const { return ValidFlags (*this); }
    /** The first one's values where they are valid, else the second one's. */
    static POSITION Merge (const POSITION& a, const POSITION& b) { return Choose (a, a, b); }
    // The mask decides by being valid, not by being nonzero: an axis that is 0 in the mask is
    // selected, one that is NaN is not. Flags from ValidFlags therefore don't work as a mask here,
    // as both 0 and 1 are valid.
    static POSITION SelectWhereValid (const POSITION& p, const POSITION& mask) { return Choose (mask, p, Invalid()); }
    static POSITION SelectWhereValidOrZero (const POSITION& p, const POSITION& mask) { return Choose (mask, p, Zero()); }
    static POSITION SelectWhereValidOrOne (const POSITION& p, const POSITION& mask) { return Choose (mask, p, One()); }
    // The reverse choice: p comes through where the mask has no value. With p X1 Y2 and a mask
    // that has only X, the result has no X and Y = 2.
    static POSITION SelectWhereInvalid (const POSITION& p, const POSITION& mask) { return Choose (mask, Invalid(), p); }
    static POSITION SelectWhereInvalidOrZero (const POSITION& p, const POSITION& mask) { return Choose (mask, Zero(), p); }
    static POSITION SelectWhereInvalidOrOne (const POSITION& p, const POSITION& mask) { return Choose (mask, One(), p); }

    // Marks of lowest and highest

    POSITION& LimitsToInvalid() { return ReplaceMarks (unset); }
    POSITION& LimitsToZero() { return ReplaceMarks (0.0); }
    POSITION& ReplaceLimits (const POSITION& low, const POSITION& high);

    // Minimum and maximum, in place: an axis without value on either side stays as it is. A null mask changes nothing.

    POSITION& SetMin (const POSITION& p);
    POSITION& SetMax (const POSITION& p);
    POSITION& SetMinMasked (const POSITION& p, const bool* mask);
    POSITION& SetMaxMasked (const POSITION& p, const bool* mask);
    /** Combines the flagged axes with the first position, the others with the second. */
    POSITION& SetMinMaskedOr (const POSITION& flagged, const bool* mask, const POSITION& others);
    POSITION& SetMaxMaskedOr (const POSITION& flagged, const bool* mask, const POSITION& others);
    double MaxValue() const;
    double MinValue() const;
    POSITION& ClampMagnitude (double limit);

    // Tests. An axis that is NaN passes the tests for zero and one.

    bool IsValid() const
    {
        // The marks of DBL_MAX are finite, so a position full of them is valid. Infinity fails
        // like NaN.
        return AllAxes ([&] (int i) { return std::isfinite (values[i]); });
    }
    bool IsValidXYZ() const { return GetXYZ().IsValid(); }
    bool IsValidABC() const { return GetABC().IsValid(); }
    bool IsValidUVW() const { return GetUVW().IsValid(); }
    bool IsValidXY() const { return std::isfinite (X) && std::isfinite (Y); }
    bool IsValidUV() const { return std::isfinite (U) && std::isfinite (V); }
    bool IsValidXYUV() const { return IsValidXY() && IsValidUV(); }
    bool HasAnyValid() const
    {
        // "Any" is written as "not all of the opposite", which lets the loop in AllAxes stop at
        // the first valid axis.
        return ! AllAxes ([&] (int i) { return ! std::isfinite (values[i]); });
    }
    bool IsAllNaN() const
    {
        // Narrower than "no valid axis": a position with nine infinities has nothing valid, yet
        // this is false.
        return AllAxes ([&] (int i) { return std::isnan (values[i]); });
    }
    bool HasAnyNaN() const
    {
        return ! AllAxes ([&] (int i) { return ! std::isnan (values[i]); });
    }
    bool HasHighest() const
    {
        // Compares exactly with DBL_MAX, so a mark that has been scaled or converted is no longer
        // found.
        return ! AllAxes ([&] (int i) { return values[i] != DBL_MAX; });
    }
    bool HasLowest() const
    {
        return ! AllAxes ([&] (int i) { return values[i] != -DBL_MAX; });
    }
    bool IsZero() const
    {
        // Written as "not greater" because comparisons with NaN are false: this lets NaN pass,
        // where "less or equal" would refuse it. Infinity fails.
        return AllAxes ([&] (int i) { return ! (std::fabs (values[i]) > Tolerance()); });
    }
    // NaN minus 1 is still NaN and so passes here too. An axis may be off by 1e-9 at most.
    bool IsOne() const { return (*this - 1.0).IsZero(); }
    bool IsZeroXYZ() const { return GetXYZ().IsZero(); }
    bool IsZeroABC() const { return GetABC().IsZero(); }
    bool IsZeroUVW() const { return GetUVW().IsZero(); }
    void GetValidMask (bool* mask) const;
    void GetNaNMask (bool* mask) const;
    void GetNonZeroMask (bool* mask) const;
    void ToArray (double* nine) const;
    /** Cut towards zero; 0 for what an int can't hold. */
    void ToIntArray (int* nine) const;

    // Lengths, distances, copies

    double Length() const { return Distance (Zero(), *this); }
    double LengthXYZ() const { return GetXYZ().Length(); }
    double LengthABC() const { return GetABC().Length(); }
    double LengthUVW() const { return GetUVW().Length(); }
    static double Distance (const POSITION& a, const POSITION& b);
    // Looks at X and Y only, so a difference in Z or a rotary axis doesn't count. From X1 Y2 to X4
    // Y6 it is the root of 16 + 9, that is 5. NaN in any of the four numbers makes the result NaN.
    double DistanceXY (const POSITION& p) const { return std::sqrt ((p.Y - Y) * (p.Y - Y) + (p.X - X) * (p.X - X)); }
    static VECTOR GroupDistances (const POSITION& a, const POSITION& b)
    {
        // Taking the difference first lets each group be measured by itself, so rotary and linear
        // travel are never added into one length.
        const POSITION d = b - a;
        return {d.LengthXYZ(), d.LengthABC(), d.LengthUVW()};
    }
    // Linear on each axis, from a at t = 0 to b at t = 1: from X10 to X20 with t = 0.25 it is 7.5
    // + 5 = 12.5. Values of t outside 0 to 1 extend the line. An axis that is NaN at either end is
    // NaN for every t, even at the other end.
    static POSITION Lerp (const POSITION& a, const POSITION& b, double t) { return a * (1.0 - t) + b * t; }
    POSITION SwapXYZandUVW() const { return {GetUVW(), GetABC(), GetXYZ()}; }
    // Copies X, Y and Z onto U, V and W and keeps the originals, unlike SwapXYZandUVW, which
    // exchanges the groups.
    POSITION XYZToUVW() const { return WithUVW (GetXYZ()); }
    POSITION UVWToXYZ() const { return WithXYZ (GetUVW()); }
    POSITION Abs() const
    {
        // Turns the mark for lowest into the one for highest, so it is not meant for positions
        // that hold lower limits.
        return Make ([&] (int i) { return std::fabs (values[i]); });
    }
    POSITION Sign() const
    {
        // An axis without value gives 0 and not NaN, so the result no longer shows which axes were
        // valid.
        return Make ([&] (int i) { return SignOf (values[i]); });
    }
    // An axis of 0 becomes infinite and so counts as without value from then on.
    POSITION Reciprocal() const { return One() / *this; }
    POSITION& NormalizeXYZ (double length) { return SetXYZ (GetXYZ().Normalize (length)); }
    POSITION& NormalizeABC (double length) { return SetABC (GetABC().Normalize (length)); }
    POSITION& NormalizeUVW (double length) { return SetUVW (GetUVW().Normalize (length)); }
    /** Reorders X, Y and Z only: plane 1 gives Y, Z, X and plane 2 Z, X, Y. */
    POSITION& RotateToPlane (int plane) { return SetXYZ (GetXYZ().RotateToPlane (plane)); }
    // Plane 0 needs no reordering and reads by axis index, so index 3 gives A there. In the other
    // planes the index goes to VECTOR and can reach X, Y and Z only.
    double GetInPlane (int plane, int index) const
    {
        return plane == 0 ? Get ((unsigned int) index) : GetXYZ().GetInPlane (plane, index);
    }

private:
    // Calls the function once for each axis index in rising order and builds the result from the
    // nine returned values. The operands stay untouched until it is complete.
    template <typename Function>
    static POSITION Make (Function value)
    {
        return {value (0), value (1), value (2), value (3), value (4), value (5), value (6), value (7), value (8)};
    }
    // Runs the test by axis index and stops at the first failure, so a test must not rely on being
    // called for all nine axes.
    template <typename Function>
    bool AllAxes (Function test) const
    {
        for (int i = 0; i < axisCount; ++i)
            if (! test (i))
                return false;
        return true;
    }
    // Works axis by axis: a finite mask value takes the axis from valid, NaN or infinity takes it
    // from invalid. The mask may be one of the sources as well, which is how Merge uses it.
    // Merging X5 and no Y with X1 Y2 gives X5 Y2.
    static POSITION Choose (const POSITION& mask, const POSITION& valid, const POSITION& invalid)
    {
        return Make ([&] (int i) { return std::isfinite (mask.values[i]) ? valid.values[i] : invalid.values[i]; });
    }
    // The axis must be one of this object's own, as the returned reference is to this object. The
    // value comes by copy, so an expression on the same axis, such as X + v, uses the old value.
    POSITION& Put (double& axis, double v)
    {
        axis = v;
        return *this;
    }
    static bool IsGroup (int group) { return group >= 0 && group < 3; }
    static const double* Array (const POSITION* p) { return p != nullptr ? p->values : nullptr; }
    // Both comparisons are false for NaN, which therefore ends up at 0.0 together with the two
    // zeros.
    static double SignOf (double v) { return v > 0.0 ? 1.0 : v < 0.0 ? -1.0 : 0.0; }
    POSITION& ReplaceMarks (double v);
};

// On nine numbers
bool axesIsZeroXYZ (const double* nine);
bool axesIsZeroABC (const double* nine);
bool axesIsZeroUVW (const double* nine);

/** -1 or +1 on each axis of a direction mask, no value on the others. */
void dirMaskToPosition (AxisDirMask dirMask, POSITION& out);
