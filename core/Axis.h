#pragma once

// The nine axes, always in the order X Y Z A B C U V W.
constexpr int axisCount = 9;
constexpr char axisLetters[] = "XYZABCUVW";

using AxisIndex = int;   // the place in that order; -1 means no axis
using AxisBit = int;     // a mask with bit `index` for each axis that it names
using AxisDirMask = int; // two bits an axis: minus at bit 2 * index, plus at bit 2 * index + 1

constexpr bool isRotaryAxis (AxisIndex index)
{
    return index >= 3 && index <= 5;
}
constexpr bool isLinearAxis (AxisIndex index)
{
    return index >= 0 && index < axisCount && ! isRotaryAxis (index);
}

AxisIndex axisIndexFromLetter (char letter); // upper case only
AxisIndex axisIndexFromLetterAnyCase (char letter);
AxisBit axisBitFromLetter (char letter); // upper case only; 0: no axis
AxisBit axisBitFromLetterAnyCase (char letter);
char axisLetterFromIndex (AxisIndex index); // '-' for no axis, NUL outside

AxisDirMask dirBitFromLetter (char letter, bool positive); // upper case only; 0: no axis
void dirBitToAxis (AxisDirMask dirBit, char& letter, int& sign, AxisIndex& index);
AxisDirMask dirMaskFromSigns (const double* values);
AxisDirMask dirMaskFromSignsTol (const double* values, double tolerance);
void dirMaskToUnitValues (AxisDirMask dirMask, double* values); // 0 for an axis with both directions
void dirMaskStep (AxisDirMask dirMask, double* values);         // one unit in each direction of the mask
AxisDirMask jogDirections (int commandId);                      // of the jog commands 1001 to 1052; 0 for others
