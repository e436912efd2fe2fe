#pragma once

#include "core/Vector.h"

#include <string>

namespace Interpreter
{

/** What a line says about the centre of its arc; lengths in millimetres, NaN for words that are not written. */
struct ArcCentreWords
{
    int plane = 0;      // 0 XY, 1 YZ, 2 ZX
    int centreMode = 1; // I, J, K: 0 absolute, 1 from the start
    VECTOR programEnd;
    VECTOR start;
    VECTOR end;
    double radius = 0.0; // negative: the longer way round
    int turns = 1;       // negative: clockwise
    VECTOR ijk;
};

/** Empty when the centre was found, else the reason for the operator. */
std::string FindArcCentre (const ArcCentreWords& words, VECTOR& centre);

} // namespace Interpreter
