#pragma once

#include "core/Position.h"
#include "core/Vector.h"

namespace Interpreter
{

enum UnitsMode
{
    UnitsMillimetres = 0, // G21
    UnitsInches = 1       // G20
};

enum PlaneSelect
{
    PlaneXY = 0, // G17
    PlaneYZ = 1, // G19
    PlaneZX = 2  // G18
};
constexpr const char* planeNames[] = {"XY", "YZ", "ZX"};

// Numbers that differ by less than 1e-13 are taken as one.
bool isNearEqual (double a, double b);
bool isNearZero (double value);

// Program values to millimetres and back; they change only when the program works in inches.
double unitToMM (int units, double value);
double mmToUnit (int units, double value);
POSITION PositionToMM (int units, const POSITION& position);
VECTOR VectorToMM (int units, const VECTOR& vector);
void cycleValuesToMM (int units, const POSITION& in, POSITION& out, double& plain, double& length, double plainValue,
                      double lengthValue);

void rotatePointDeg (double& a, double& b, double angle);
void rotateInPlaneDeg (int plane, VECTOR& vector, const VECTOR& centre, double angle);

/**
    In polar mode the words of the plane's axes are not coordinates: the first one is the distance, the second one the angle.
    True when polar words are given beside a coordinate of the plane.
*/
bool splitPlaneCoords (int polarMode, int plane, const POSITION& in, POSITION& out, double& angle, double& distance,
                       double angleWord, double distanceWord);

} // namespace Interpreter
