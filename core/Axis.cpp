#include "core/Axis.h"

AxisIndex axisIndexFromLetter (char letter)
{
    for (int i = 0; i < axisCount; ++i)
        if (axisLetters[i] == letter)
            return i;
    return -1;
}

AxisIndex axisIndexFromLetterAnyCase (char letter)
{
    return axisIndexFromLetter (letter >= 'a' && letter <= 'z' ? char (letter - 'a' + 'A') : letter);
}

AxisBit axisBitFromLetter (char letter)
{
    const AxisIndex index = axisIndexFromLetter (letter);
    return index >= 0 ? 1 << index : 0;
}

AxisBit axisBitFromLetterAnyCase (char letter)
{
    const AxisIndex index = axisIndexFromLetterAnyCase (letter);
    return index >= 0 ? 1 << index : 0;
}

char axisLetterFromIndex (AxisIndex index)
{
    return index == -1 ? '-' : index >= 0 && index < axisCount ? axisLetters[index] : '\0';
}

AxisDirMask dirBitFromLetter (char letter, bool positive)
{
    const AxisIndex index = axisIndexFromLetter (letter);
    return index >= 0 ? 1 << (2 * index + (positive ? 1 : 0)) : 0;
}

void dirBitToAxis (AxisDirMask dirBit, char& letter, int& sign, AxisIndex& index)
{
    for (int bit = 0; bit < 2 * axisCount; ++bit)
    {
        if (dirBit == 1 << bit)
        {
            index = bit / 2;
            sign = bit % 2 == 0 ? -1 : 1;
            letter = axisLetterFromIndex (index);
            return;
        }
    }
    index = -1;
    sign = 0;
    letter = '?';
}

AxisDirMask dirMaskFromSigns (const double* values)
{
    return dirMaskFromSignsTol (values, 0.0);
}

AxisDirMask dirMaskFromSignsTol (const double* values, double tolerance)
{
    AxisDirMask mask = 0;
    for (int i = 0; i < axisCount; ++i)
    {
        if (values[i] > tolerance)
            mask |= 2 << (2 * i);
        if (values[i] < -tolerance)
            mask |= 1 << (2 * i);
    }
    return mask;
}

void dirMaskToUnitValues (AxisDirMask dirMask, double* values)
{
    for (int i = 0; i < axisCount; ++i)
        values[i] = 0.0;
    dirMaskStep (dirMask, values);
}

void dirMaskStep (AxisDirMask dirMask, double* values)
{
    for (int i = 0; i < axisCount; ++i)
    {
        if ((dirMask & (2 << (2 * i))) != 0)
            values[i] += 1.0;
        if ((dirMask & (1 << (2 * i))) != 0)
            values[i] -= 1.0;
    }
}

AxisDirMask jogDirections (int commandId)
{
    // X-, X+, Y- ... W+, then two axes at once, X with Y and U with V; the steps are in the same order.
    constexpr int firstJog = 1001, firstStep = 1027;
    constexpr AxisDirMask pairs[] = {0x5, 0x9, 0x6, 0xa, 0x5000, 0x9000, 0x6000, 0xa000};
    const int member = commandId - (commandId < firstStep ? firstJog : firstStep);
    if (member < 0 || member >= firstStep - firstJog)
        return 0;
    return member < 2 * axisCount ? 1 << member : pairs[member - 2 * axisCount];
}
