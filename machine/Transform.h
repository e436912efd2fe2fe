#pragma once

#include "core/Position.h"
#include "core/Vector.h"

namespace Interpreter
{

/**
    What a program's transformation does to machine positions: a 4 x 4 matrix and its inverse, for column vectors (X, Y, Z, 1).
    An operation that would make it singular changes nothing and returns false.

    Affine form: rows a, b, c of the matrix, column by column (a0, b0, c0, a1 ... c3); the last three are the shift.
*/
class TransformCls
{
public:
    TransformCls() { SetIdentity(); }

    void SetIdentity();
    /** Not exactly the identity. */
    bool IsActive() const;
    bool IsEqual (const TransformCls& other) const; // in every element

    // Each acts after what the matrix does already. The first three are also false when there is nothing to do.
    bool Translate (double dx, double dy, double dz);
    bool Scale (double sx, double sy, double sz);
    bool Mirror (bool x, bool y, bool z);
    bool Rotate (double ax, double ay, double az); // degrees
    bool MultiplyAffine (const double values[12]);

    bool SetAffine (const double values[12]);
    void GetAffine (double values[12]) const;
    void Set (const double newForward[16], const double newInverse[16]);
    static bool IsInvertible (const double values[12]);

    POSITION Apply (const POSITION& position) const;
    POSITION ApplyInverse (const POSITION& position) const;

    double GetElement (int row, int column) const { return forward[row][column]; }
    double GetInverseElement (int row, int column) const { return inverse[row][column]; }
    double GetShiftX() const { return forward[0][3]; }
    double GetShiftY() const { return forward[1][3]; }
    double GetShiftZ() const { return forward[2][3]; }
    double GetRotX() const; // degrees
    double GetRotY() const;
    double GetRotZ() const;
    double GetScaleX() const { return ColumnLength (0); }
    double GetScaleY() const { return ColumnLength (1); }
    double GetScaleZ() const { return ColumnLength (2); }

    /**
        The least-squares affine map of the XY plane from one list of points to another. out holds three rows of five; columns
        3 and 4 are then (p, q, r) and (s, t, u) of X' = p X + q Y + r, Y' = s X + t Y + u.
    */
    static bool AffineFit (const VECTOR* from, int fromCount, const VECTOR* to, int toCount, double out[15]);

private:
    using Matrix = double[4][4];

    bool Change (const Matrix& newForward);
    bool MultiplyLeft (const Matrix& left);
    double ColumnLength (int column) const;

    Matrix forward;
    Matrix inverse;
};

} // namespace Interpreter
