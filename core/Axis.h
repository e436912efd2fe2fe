#pragma once

// The nine axes, always in the order X Y Z A B C U V W. An axis index is its place in that order, -1 means no axis.
constexpr int axisCount = 9;

// An axis mask has bit `index` set for each axis that it names. A direction mask has two bits an axis: minus at bit
// 2 * index, plus at bit 2 * index + 1.

constexpr bool isRotaryAxis (int index)
{
    return index >= 3 && index <= 5;
}
constexpr bool isLinearAxis (int index)
{
    return index >= 0 && index < axisCount && ! isRotaryAxis (index);
}

int axisIndexFromLetter (char letter); // upper case only
int axisIndexFromLetterAnyCase (char letter);
int axisBitFromLetter (char letter); // upper case only; 0: no axis
int axisBitFromLetterAnyCase (char letter);
char axisLetterFromIndex (int index); // '-' for no axis, NUL outside

int dirBitFromLetter (char letter, bool positive); // upper case only; 0: no axis
void dirBitToAxis (int dirBit, char& letter, int& sign, int& index);
int dirMaskFromSigns (const double* values);
int dirMaskFromSignsTol (const double* values, double tolerance);
void dirMaskToUnitValues (int dirMask, double* values); // 0 for an axis with both directions
void dirMaskStep (int dirMask, double* values);         // one unit in each direction of the mask
