#include "interpreter/state/Conversions.h"

#include "core/Units.h"

namespace Interpreter
{

bool isNearEqual (double a, double b)
{
    return a == b || std::fabs (b - a) < 1e-13;
}

bool isNearZero (double value)
{
    return std::fabs (value) < 1e-13;
}

double unitToMM (int units, double value)
{
    return units == UnitsInches ? value * mmPerInch : value;
}

double mmToUnit (int units, double value)
{
    return units == UnitsInches ? value / mmPerInch : value;
}

POSITION PositionToMM (int units, const POSITION& position)
{
    return position.InchToMm (units == UnitsInches);
}

VECTOR VectorToMM (int units, const VECTOR& vector)
{
    return vector.InchToMm (units == UnitsInches);
}

void cycleValuesToMM (int units, const POSITION& in, POSITION& out, double& plain, double& length, double plainValue,
                      double lengthValue)
{
    out = PositionToMM (units, in);
    plain = plainValue;
    length = unitToMM (units, lengthValue);
}

void rotatePointDeg (double& a, double& b, double angle)
{
    const double radians = angle * pi / 180.0;
    const double c = std::cos (radians), s = std::sin (radians);
    const double first = a * c - b * s;
    b = a * s + b * c;
    a = first;
}

void rotateInPlaneDeg (int plane, VECTOR& vector, const VECTOR& centre, double angle)
{
    if (plane < PlaneXY || plane > PlaneZX)
        return;
    const int first = plane, second = (plane + 1) % 3;
    double a = vector[first] - centre[first], b = vector[second] - centre[second];
    rotatePointDeg (a, b, angle);
    vector[first] = a + centre[first];
    vector[second] = b + centre[second];
}

bool splitPlaneCoords (int polarMode, int plane, const POSITION& in, POSITION& out, double& angle, double& distance,
                       double angleWord, double distanceWord)
{
    out = in;
    angle = angleWord;
    distance = distanceWord;
    if (plane < PlaneXY || plane > PlaneZX)
        return false;

    double& c1 = out.values[plane];
    double& c2 = out.values[(plane + 1) % 3];
    if (std::isfinite (angle) || std::isfinite (distance))
        return std::isfinite (c1) || std::isfinite (c2);
    if (polarMode == 1)
    {
        distance = c1;
        angle = c2;
        c1 = c2 = std::numeric_limits<double>::quiet_NaN();
    }
    return false;
}

} // namespace Interpreter
