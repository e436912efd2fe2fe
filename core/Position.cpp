#include "core/Position.h"

#include "core/NumberText.h"

#include <algorithm>
#include <climits>

namespace
{
constexpr double markLimit = DBL_MAX / 10.0;

bool allZero (const double* three)
{
    return VECTOR (three).IsZero();
}
}

const POSITION& POSITION::InvalidRef()
{
    static const POSITION position = Invalid();
    return position;
}

const POSITION& POSITION::ZeroRef()
{
    static const POSITION position = Zero();
    return position;
}

const POSITION& POSITION::OneRef()
{
    static const POSITION position = One();
    return position;
}

// Text

std::string POSITION::ToString() const
{
    std::string text;
    for (int i = 0; i < axisCount; ++i)
    {
        if (! std::isfinite (values[i]))
            continue;
        text += axisLetterFromIndex (i);
        text += formatFixed (values[i], 6, false);
        if (i < axisCount - 1)
            text += ' ';
    }
    return text;
}

POSITION POSITION::Parse (const std::string& text, bool& ok)
{
    ok = false;
    POSITION position = Invalid();
    for (const char* at = text.c_str();;)
    {
        switch (*at)
        {
            case '\0':
            case '\n':
            case '\r':
            case ';':
            case '/': ok = true; return position;
            case ' ':
            case '\t': ++at; continue;
            default: break;
        }

        const int axis = axisIndexFromLetterAnyCase (*at);
        if (axis < 0)
            return position;
        const char* end;
        const double value = parseDecimal (at + 1, &end);
        if (end == at + 1 || ! std::isfinite (value))
            return position;
        position.values[axis] = value;
        at = end;
    }
}

// Merging

POSITION& POSITION::SetValidFromArray (const double* nine)
{
    for (int i = 0; nine != nullptr && i < axisCount; ++i)
        if (std::isfinite (nine[i]))
            values[i] = nine[i];
    return *this;
}

POSITION& POSITION::InvalidateFromArray (const double* nine)
{
    for (int i = 0; nine != nullptr && i < axisCount; ++i)
        if (! std::isfinite (nine[i]))
            values[i] = unset;
    return *this;
}

POSITION& POSITION::FillInvalidFromArray (const double* nine)
{
    for (int i = 0; nine != nullptr && i < axisCount; ++i)
        if (! std::isfinite (values[i]))
            values[i] = nine[i];
    return *this;
}

POSITION& POSITION::ReplaceValidFromArray (const double* nine)
{
    for (int i = 0; nine != nullptr && i < axisCount; ++i)
        if (std::isfinite (values[i]))
            values[i] = nine[i];
    return *this;
}

POSITION& POSITION::SetMasked (const POSITION& p, const bool* mask)
{
    for (int i = 0; mask != nullptr && i < axisCount; ++i)
        if (mask[i])
            values[i] = p.values[i];
    return *this;
}

POSITION& POSITION::FillInvalidMasked (const POSITION& p, const bool* mask)
{
    for (int i = 0; mask != nullptr && i < axisCount; ++i)
        if (mask[i] && ! std::isfinite (values[i]))
            values[i] = p.values[i];
    return *this;
}

POSITION& POSITION::ZeroToInvalid()
{
    for (double& v : values)
        if (std::fabs (v) < 1e-13)
            v = unset;
    return *this;
}

// Marks

POSITION& POSITION::ReplaceMarks (double replacement)
{
    for (double& v : values)
        if (std::fabs (v) > markLimit)
            v = replacement;
    return *this;
}

POSITION& POSITION::ReplaceLimits (const POSITION& low, const POSITION& high)
{
    for (int i = 0; i < axisCount; ++i)
    {
        if (values[i] < -markLimit)
            values[i] = low.values[i];
        if (values[i] > markLimit)
            values[i] = high.values[i];
    }
    return *this;
}

// Minimum and maximum

POSITION& POSITION::SetMin (const POSITION& p)
{
    for (int i = 0; i < axisCount; ++i)
        if (p.values[i] < values[i])
            values[i] = p.values[i];
    return *this;
}

POSITION& POSITION::SetMax (const POSITION& p)
{
    for (int i = 0; i < axisCount; ++i)
        if (p.values[i] > values[i])
            values[i] = p.values[i];
    return *this;
}

POSITION& POSITION::SetMinMasked (const POSITION& p, const bool* mask)
{
    return SetMinMaskedOr (p, mask, InvalidRef());
}

POSITION& POSITION::SetMaxMasked (const POSITION& p, const bool* mask)
{
    return SetMaxMaskedOr (p, mask, InvalidRef());
}

POSITION& POSITION::SetMinMaskedOr (const POSITION& flagged, const bool* mask, const POSITION& others)
{
    return mask != nullptr ? SetMin (ValidOrNaN (others).SetMasked (flagged, mask)) : *this;
}

POSITION& POSITION::SetMaxMaskedOr (const POSITION& flagged, const bool* mask, const POSITION& others)
{
    return mask != nullptr ? SetMax (ValidOrNaN (others).SetMasked (flagged, mask)) : *this;
}

double POSITION::MaxValue() const
{
    return *std::max_element (std::begin (values), std::end (values));
}

double POSITION::MinValue() const
{
    return *std::min_element (std::begin (values), std::end (values));
}

POSITION& POSITION::ClampMagnitude (double limit)
{
    for (double& v : values)
        if (std::fabs (v) > limit)
            v = SignOf (v) * limit;
    return *this;
}

// Masks and arrays

void POSITION::GetValidMask (bool* mask) const
{
    for (int i = 0; i < axisCount; ++i)
        mask[i] = std::isfinite (values[i]);
}

void POSITION::GetNaNMask (bool* mask) const
{
    for (int i = 0; i < axisCount; ++i)
        mask[i] = std::isnan (values[i]);
}

void POSITION::GetNonZeroMask (bool* mask) const
{
    for (int i = 0; i < axisCount; ++i)
        mask[i] = std::fabs (values[i]) > Tolerance();
}

void POSITION::ToArray (double* nine) const
{
    std::copy (std::begin (values), std::end (values), nine);
}

void POSITION::ToIntArray (int* nine) const
{
    for (int i = 0; i < axisCount; ++i)
        nine[i] = std::fabs (values[i]) <= double (INT_MAX) ? int (values[i]) : 0;
}

double POSITION::Distance (const POSITION& a, const POSITION& b)
{
    double sum = 0.0;
    for (int i = 0; i < axisCount; ++i)
        sum += (b.values[i] - a.values[i]) * (b.values[i] - a.values[i]);
    return std::sqrt (sum);
}

bool axesIsZeroXYZ (const double* nine)
{
    return allZero (nine);
}

bool axesIsZeroABC (const double* nine)
{
    return allZero (nine + 3);
}

bool axesIsZeroUVW (const double* nine)
{
    return allZero (nine + 6);
}

void dirMaskToPosition (AxisDirMask dirMask, POSITION& out)
{
    out.SetInvalid();
    for (int i = 0; i < axisCount; ++i)
    {
        if ((dirMask & (1 << (2 * i))) != 0)
            out.values[i] = -1.0;
        if ((dirMask & (2 << (2 * i))) != 0)
            out.values[i] = 1.0;
    }
}
