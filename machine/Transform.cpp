#include "machine/Transform.h"

namespace Interpreter
{

namespace
{

using Matrix = double[4][4];

constexpr Matrix identity = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

void copy (Matrix& to, const Matrix& from)
{
    std::memcpy (to, from, sizeof (Matrix));
}

void fromAffine (const double values[12], Matrix& m)
{
    copy (m, identity);
    for (int i = 0; i < 12; ++i)
        m[i % 3][i / 3] = values[i];
}

/** By the 2 x 2 minors of the upper two rows (s) and the lower two (c). False for a singular matrix. */
bool invert (const Matrix& m, Matrix& out)
{
    const auto minor = [&m] (int row, int i, int j) { return m[row][i] * m[row + 1][j] - m[row + 1][i] * m[row][j]; };
    const double s0 = minor (0, 0, 1), s1 = minor (0, 0, 2), s2 = minor (0, 0, 3);
    const double s3 = minor (0, 1, 2), s4 = minor (0, 1, 3), s5 = minor (0, 2, 3);
    const double c0 = minor (2, 0, 1), c1 = minor (2, 0, 2), c2 = minor (2, 0, 3);
    const double c3 = minor (2, 1, 2), c4 = minor (2, 1, 3), c5 = minor (2, 2, 3);

    const double determinant = s0 * c5 - s1 * c4 + s2 * c3 + s3 * c2 - s4 * c1 + s5 * c0;
    if (! (std::fabs (determinant) >= POSITION::Tolerance()) || ! std::isfinite (determinant))
        return false;

    // clang-format off
    const Matrix adjugate = {
        { m[1][1] * c5 - m[1][2] * c4 + m[1][3] * c3, -m[0][1] * c5 + m[0][2] * c4 - m[0][3] * c3,
          m[3][1] * s5 - m[3][2] * s4 + m[3][3] * s3, -m[2][1] * s5 + m[2][2] * s4 - m[2][3] * s3 },
        { -m[1][0] * c5 + m[1][2] * c2 - m[1][3] * c1, m[0][0] * c5 - m[0][2] * c2 + m[0][3] * c1,
          -m[3][0] * s5 + m[3][2] * s2 - m[3][3] * s1, m[2][0] * s5 - m[2][2] * s2 + m[2][3] * s1 },
        { m[1][0] * c4 - m[1][1] * c2 + m[1][3] * c0, -m[0][0] * c4 + m[0][1] * c2 - m[0][3] * c0,
          m[3][0] * s4 - m[3][1] * s2 + m[3][3] * s0, -m[2][0] * s4 + m[2][1] * s2 - m[2][3] * s0 },
        { -m[1][0] * c3 + m[1][1] * c1 - m[1][2] * c0, m[0][0] * c3 - m[0][1] * c1 + m[0][2] * c0,
          -m[3][0] * s3 + m[3][1] * s1 - m[3][2] * s0, m[2][0] * s3 - m[2][1] * s1 + m[2][2] * s0 }
    };
    // clang-format on
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            out[row][column] = adjugate[row][column] / determinant;
    return true;
}

POSITION apply (const Matrix& m, const POSITION& p)
{
    const auto row = [&] (int r) { return m[r][0] * p.X + m[r][1] * p.Y + m[r][2] * p.Z + m[r][3]; };
    return p.WithXYZ ({row (0), row (1), row (2)});
}

double toDegrees (double radians)
{
    return radians * 180.0 / pi;
}

} // namespace

void TransformCls::SetIdentity()
{
    copy (forward, identity);
    copy (inverse, identity);
}

bool TransformCls::IsActive() const
{
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            if (forward[row][column] != identity[row][column])
                return true;
    return false;
}

bool TransformCls::IsEqual (const TransformCls& other) const
{
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            if (forward[row][column] != other.forward[row][column] || inverse[row][column] != other.inverse[row][column])
                return false;
    return true;
}

bool TransformCls::Change (const Matrix& newForward)
{
    Matrix newInverse;
    if (! invert (newForward, newInverse))
        return false;
    copy (forward, newForward);
    copy (inverse, newInverse);
    return true;
}

bool TransformCls::MultiplyLeft (const Matrix& left)
{
    Matrix product = {};
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            for (int i = 0; i < 4; ++i)
                product[row][column] += left[row][i] * forward[i][column];
    return Change (product);
}

bool TransformCls::Translate (double dx, double dy, double dz)
{
    if (dx == 0.0 && dy == 0.0 && dz == 0.0)
        return false;
    Matrix moved;
    copy (moved, forward);
    moved[0][3] += dx;
    moved[1][3] += dy;
    moved[2][3] += dz;
    return Change (moved);
}

bool TransformCls::Scale (double sx, double sy, double sz)
{
    const Matrix scale = {{sx, 0, 0, 0}, {0, sy, 0, 0}, {0, 0, sz, 0}, {0, 0, 0, 1}};
    return (sx != 1.0 || sy != 1.0 || sz != 1.0) && MultiplyLeft (scale);
}

bool TransformCls::Mirror (bool x, bool y, bool z)
{
    return Scale (x ? -1.0 : 1.0, y ? -1.0 : 1.0, z ? -1.0 : 1.0);
}

bool TransformCls::Rotate (double ax, double ay, double az)
{
    const double x = ax * pi / 180.0, y = ay * pi / 180.0, z = az * pi / 180.0;
    const double c1 = std::cos (x), s1 = std::sin (x), c2 = std::cos (y), s2 = std::sin (y), c3 = std::cos (z), s3 = std::sin (z);
    const Matrix rotation = {{c2 * c3, -c2 * s3, s2, 0},
                             {c1 * s3 + s1 * s2 * c3, c1 * c3 - s1 * s2 * s3, -s1 * c2, 0},
                             {s1 * s3 - c1 * s2 * c3, s1 * c3 + c1 * s2 * s3, c1 * c2, 0},
                             {0, 0, 0, 1}};
    return MultiplyLeft (rotation);
}

bool TransformCls::MultiplyAffine (const double values[12])
{
    Matrix left;
    fromAffine (values, left);
    return MultiplyLeft (left);
}

bool TransformCls::SetAffine (const double values[12])
{
    Matrix m;
    fromAffine (values, m);
    return Change (m);
}

void TransformCls::GetAffine (double values[12]) const
{
    for (int i = 0; i < 12; ++i)
        values[i] = forward[i % 3][i / 3];
}

void TransformCls::Set (const double newForward[16], const double newInverse[16])
{
    std::memcpy (forward, newForward, sizeof (Matrix));
    std::memcpy (inverse, newInverse, sizeof (Matrix));
}

bool TransformCls::IsInvertible (const double values[12])
{
    Matrix m, unused;
    fromAffine (values, m);
    return invert (m, unused);
}

POSITION TransformCls::Apply (const POSITION& position) const
{
    return apply (forward, position);
}

POSITION TransformCls::ApplyInverse (const POSITION& position) const
{
    return apply (inverse, position);
}

double TransformCls::ColumnLength (int column) const
{
    return VECTOR (forward[0][column], forward[1][column], forward[2][column]).Length();
}

double TransformCls::GetRotX() const
{
    const double length = ColumnLength (2);
    return -toDegrees (std::atan2 (forward[1][2] / length, forward[2][2] / length));
}

double TransformCls::GetRotY() const
{
    return toDegrees (std::asin (forward[0][2] / ColumnLength (2)));
}

double TransformCls::GetRotZ() const
{
    return -toDegrees (std::atan2 (forward[0][1] / ColumnLength (1), forward[0][0] / ColumnLength (0)));
}

bool TransformCls::AffineFit (const VECTOR* from, int fromCount, const VECTOR* to, int toCount, double out[15])
{
    if (fromCount != toCount || fromCount < 1)
        return false;

    // Normal equations: the same matrix for both right-hand sides. Counted from the first point, as the squares of places far
    // from zero would leave nothing of the distances between them.
    const VECTOR& origin = from[0];
    double rows[3][5] = {}, squares = 0.0;
    for (int n = 0; n < fromCount; ++n)
    {
        const double v[3] = {from[n].X - origin.X, from[n].Y - origin.Y, 1.0};
        squares += v[0] * v[0] + v[1] * v[1];
        for (int row = 0; row < 3; ++row)
        {
            for (int column = 0; column < 3; ++column)
                rows[row][column] += v[row] * v[column];
            rows[row][3] += v[row] * to[n].X;
            rows[row][4] += v[row] * to[n].Y;
        }
    }

    bool solved = true;
    for (int column = 0; column < 3 && solved; ++column)
    {
        int pivot = column;
        for (int row = column + 1; row < 3; ++row)
            if (std::fabs (rows[row][column]) > std::fabs (rows[pivot][column]))
                pivot = row;
        std::swap (rows[pivot], rows[column]);
        solved = std::fabs (rows[column][column]) > std::max (1e-10, 1e-12 * squares);
        for (int row = 0; row < 3 && solved; ++row)
        {
            const double factor = rows[row][column] / rows[column][column];
            for (int i = column; i < 5 && row != column; ++i)
                rows[row][i] -= factor * rows[column][i];
        }
    }
    for (int row = 0; row < 3 && solved; ++row)
    {
        const double pivot = rows[row][row];
        for (double& value : rows[row])
            value /= pivot;
    }
    for (int side = 3; side < 5; ++side)
        rows[2][side] -= rows[0][side] * origin.X + rows[1][side] * origin.Y;
    std::memcpy (out, rows, sizeof rows);
    return solved;
}

} // namespace Interpreter
