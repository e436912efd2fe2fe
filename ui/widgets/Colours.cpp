/*
 * Converts colours between screen RGB and HSLuv, HPLuv or HSB, and derives new colours by changing
 * hue, saturation or lightness. fromScreen goes from RGB through linear light and XYZ to
 * lightness, hue and chroma, and toScreen takes the same steps backwards; in both, saturation is
 * chroma as a percentage of what chromaLimit allows. The functions that derive a colour go through
 * adjust, which converts, lets a callback change the three values and converts back. No state is
 * kept between calls.
 */
#include "ui/widgets/Colours.h"

// The conversions follow the reference implementation of HSLuv, whose constants and edge rules these are.
namespace
{
// kappa times epsilon is 8, the lightness where the straight and the cubic part of the curve meet,
// so lightnessToY compares with 8 where yToLightness compares with epsilon.
constexpr double kappa = 903.2962962962963;
constexpr double epsilon = 0.008856451679035631;
// The u and v of white, which fromScreen subtracts and toScreen adds back. They belong to toXyz:
// its rows add up to about 0.9505, 1 and 1.0891, and 4 * 0.9505 / (0.9505 + 15 + 3 * 1.0891) is
// 0.1978.
constexpr double refU = 0.19783000664283681;
constexpr double refV = 0.468319994938791;
constexpr double almostWhite = 99.9999999;
constexpr double almostNothing = 1e-8;

struct Triple
{
    double a, b, c;
};

// One row for each channel, red first. This is the inverse of toXyz: change one without the other
// and colours drift on the way there and back.
constexpr Triple toRgb[] = {{3.2409699419045226, -1.5373831775700939, -0.49861076029300340},
                            {-0.96924363628087960, 1.8759675015077202, 0.041555057407175590},
                            {0.055630079696993660, -0.20397695888897652, 1.0569715142428786}};
constexpr Triple toXyz[] = {{0.41239079926595934, 0.35758433938387800, 0.18048078840183430},
                            {0.21263900587151027, 0.71516867876775600, 0.072192315360733710},
                            {0.019330818715591820, 0.11919477979462598, 0.95053215224966070}};

Triple transform (const Triple (&matrix)[3], const Triple& v)
{
    const auto row = [&v] (const Triple& m) { return m.a * v.a + m.b * v.b + m.c * v.c; };
    return {row (matrix[0]), row (matrix[1]), row (matrix[2])};
}

// Undoes the sRGB curve, because the matrices hold only for linear light: 0.5 becomes about 0.214.
double toLinear (double c)
{
    return c > 0.04045 ? std::pow ((c + 0.055) / 1.055, 2.4) : c / 12.92;
}

double fromLinear (double c)
{
    return c <= 0.0031308 ? 12.92 * c : 1.055 * std::pow (c, 1.0 / 2.4) - 0.055;
}

// Continues the example of a grey of 0.5: its Y of 0.214 gives a lightness of about 53.4.
double yToLightness (double y)
{
    return y <= epsilon ? y * kappa : 116.0 * std::cbrt (y) - 16.0;
}

double lightnessToY (double l)
{
    return l <= 8.0 ? l / kappa : std::pow ((l + 16.0) / 116.0, 3.0);
}

struct Line
{
    double slope, intercept;
};

// The edges of what a screen can show at a lightness.
std::array<Line, 6> hsluvGetBounds (double lightness)
{
    // 1560896 is 116 cubed, so sub2 is the Y of this lightness, the same value that lightnessToY
    // gives.
    const double sub1 = std::pow (lightness + 16.0, 3.0) / 1560896.0;
    const double sub2 = sub1 > epsilon ? sub1 : lightness / kappa;
    std::array<Line, 6> bounds{};
    for (size_t channel = 0; channel < 3; ++channel)
    {
        const auto& m = toRgb[channel];
        // Two lines for a channel: t = 0 where it reaches 0, t = 1 where it reaches 1. Between
        // them the channel can be shown.
        for (size_t t = 0; t < 2; ++t)
        {
            const double top1 = (284517.0 * m.a - 94839.0 * m.c) * sub2;
            const double top2 =
                (838422.0 * m.c + 769860.0 * m.b + 731718.0 * m.a) * lightness * sub2 - 769860.0 * double (t) * lightness;
            const double bottom = (632260.0 * m.c - 126452.0 * m.b) * sub2 + 126452.0 * double (t);
            // At lightness 0 sub2 is 0, and with t = 0 this divides 0 by 0. Callers must keep such
            // lightness away, as toScreen and fromScreen do with almostNothing.
            bounds[channel * 2 + t] = {top1 / bottom, top2 / bottom};
        }
    }
    return bounds;
}

double maxChroma (double lightness, double hue)
{
    const double angle = juce::degreesToRadians (hue);
    double nearest = std::numeric_limits<double>::max();
    for (const auto& line : hsluvGetBounds (lightness))
    {
        // Distance from grey, the origin, to the line in the direction of the hue. With slope 1
        // and intercept 20 it is 20 at hue 90, but -20 at hue 270: there the line lies behind and
        // doesn't limit anything.
        const double length = line.intercept / (std::sin (angle) - line.slope * std::cos (angle));
        if (length >= 0)
            nearest = std::min (nearest, length);
    }
    return nearest;
}

// For every hue.
double maxPastelChroma (double lightness)
{
    // The shortest perpendicular distance to a line is the radius of the largest circle inside the
    // bounds. That chroma can be shown whatever the hue, at the price of strong colours.
    double nearest = std::numeric_limits<double>::max();
    for (const auto& line : hsluvGetBounds (lightness))
        nearest = std::min (nearest, std::abs (line.intercept) / std::hypot (line.slope, 1.0));
    return nearest;
}

double chromaLimit (double lightness, double hue, bool pastel)
{
    return pastel ? maxPastelChroma (lightness) : maxChroma (lightness, hue);
}

void toScreen (double hue, double saturation, double lightness, bool pastel, double* red, double* green, double* blue)
{
    // At white and black the chroma stays 0, as no colour fits there and the bounds are of no use.
    // A lightness pushed above 100 or below 0 by a caller therefore ends as white or black.
    double chroma = 0;
    if (lightness <= almostWhite && lightness >= almostNothing)
        chroma = chromaLimit (lightness, hue, pastel) / 100.0 * saturation;
    if (saturation < almostNothing)
        hue = 0;

    // Stays 0 for black, where the lines below would divide by a lightness of 0.
    Triple xyz{0, 0, 0};
    if (lightness > almostNothing)
    {
        const double angle = juce::degreesToRadians (hue);
        const double u = chroma * std::cos (angle) / (13.0 * lightness) + refU;
        const double v = chroma * std::sin (angle) / (13.0 * lightness) + refV;
        xyz.b = lightnessToY (lightness);
        xyz.a = 9.0 * xyz.b * u / (4.0 * v);
        xyz.c = (9.0 * xyz.b - 15.0 * v * xyz.b - v * xyz.a) / (3.0 * v);
    }
    const auto linear = transform (toRgb, xyz);
    *red = fromLinear (linear.a);
    *green = fromLinear (linear.b);
    *blue = fromLinear (linear.c);
}

void fromScreen (double red, double green, double blue, bool pastel, double* hue, double* saturation, double* lightness)
{
    const auto xyz = transform (toXyz, {toLinear (red), toLinear (green), toLinear (blue)});
    const double l = yToLightness (xyz.b);
    double h = 0, chroma = 0;
    // For black, sum is 0 and u and v would be undefined, so hue and chroma keep their 0.
    if (l >= almostNothing)
    {
        const double sum = xyz.a + 15.0 * xyz.b + 3.0 * xyz.c;
        const double u = 13.0 * l * (4.0 * xyz.a / sum - refU);
        const double v = 13.0 * l * (9.0 * xyz.b / sum - refV);
        chroma = std::hypot (u, v);
        // The angle of a grey would be mere rounding noise, so its hue stays 0.
        if (chroma >= almostNothing)
            h = juce::radiansToDegrees (std::atan2 (v, u));
        // atan2 gives -180 to 180; -90 becomes 270.
        if (h < 0)
            h += 360.0;
    }
    *saturation = l > almostWhite || l < almostNothing ? 0.0 : chroma / chromaLimit (l, h, pastel) * 100.0;
    *hue = h;
    *lightness = l;
}

// The callback changes the values in place and needn't keep them in range: what leaves 0 to 1 in
// RGB is cut off when the Colour is made. Transparency is carried over unchanged.
juce::Colour adjust (const juce::Colour& colour,
                     const std::function<void (double& hue, double& saturation, double& lightness)>& change)
{
    double h, s, l, red, green, blue;
    rgbToHsluv (colour.getFloatRed(), colour.getFloatGreen(), colour.getFloatBlue(), &h, &s, &l);
    change (h, s, l);
    hsluvToRgb (h, s, l, &red, &green, &blue);
    return juce::Colour::fromFloatRGBA (float (red), float (green), float (blue), colour.getFloatAlpha());
}

juce::Colour contrast (const juce::Colour& background, double amount, double saturationFactor)
{
    // Judged on the untouched background, before the callback alters anything.
    const bool dark = isDark (background);
    return adjust (background,
                   [&] (double& hue, double& saturation, double& lightness)
                   {
                       // The opposite hue: 250 becomes 430, then 70. One subtraction is enough,
                       // since fromScreen gives less than 360 or so.
                       hue += 180.0;
                       if (hue > 360.0)
                           hue -= 360.0;
                       saturation *= saturationFactor;
                       // Moves away from the background and stops at the end of the scale: on a
                       // dark one of lightness 50, an amount of 60 gives 100, not 110.
                       lightness = dark ? std::min (lightness + amount, 100.0) : std::max (lightness - amount, 0.0);
                   });
}
}

void hsluvToRgb (double hue, double saturation, double lightness, double* red, double* green, double* blue)
{
    toScreen (hue, saturation, lightness, false, red, green, blue);
}

void rgbToHsluv (double red, double green, double blue, double* hue, double* saturation, double* lightness)
{
    fromScreen (red, green, blue, false, hue, saturation, lightness);
}

void hpluvToRgb (double hue, double saturation, double lightness, double* red, double* green, double* blue)
{
    toScreen (hue, saturation, lightness, true, red, green, blue);
}

void rgbToHpluv (double red, double green, double blue, double* hue, double* saturation, double* lightness)
{
    fromScreen (red, green, blue, true, hue, saturation, lightness);
}

void colourToHSB (const juce::Colour& colour, double* hue, double* saturation, double* brightness)
{
    float h, s, b;
    colour.getHSB (h, s, b);
    *hue = double (h) * 360.0;
    *saturation = double (s) * 100.0;
    *brightness = double (b) * 100.0;
}

void colourToHsluv (const juce::Colour& colour, double* hue, double* saturation, double* lightness)
{
    rgbToHsluv (colour.getRed() / 255.0, colour.getGreen() / 255.0, colour.getBlue() / 255.0, hue, saturation, lightness);
}

juce::Colour colourFromHSB (double hue, double saturation, double brightness)
{
    // The result is opaque, as in colourFromHsluv; a transparency from before has to be put back
    // by the caller.
    return juce::Colour::fromHSV (float (hue / 360.0), float (saturation / 100.0), float (brightness / 100.0), 1.0f);
}

juce::Colour colourFromHsluv (double hue, double saturation, double lightness)
{
    double red, green, blue;
    hsluvToRgb (hue, saturation, lightness, &red, &green, &blue);
    return juce::Colour::fromFloatRGBA (float (red), float (green), float (blue), 1.0f);
}

juce::Colour rotateColourHue (const juce::Colour& colour, double degrees)
{
    return adjust (colour,
                   [degrees] (double& hue, double&, double&)
                   {
                       // fmod keeps the sign: 30 turned by -90 gives -60, which becomes 300.
                       hue = std::fmod (hue + degrees, 360.0);
                       if (hue < 0)
                           hue += 360.0;
                   });
}

juce::Colour scaleColourSaturation (const juce::Colour& colour, double factor)
{
    return adjust (colour, [factor] (double&, double& saturation, double&) { saturation *= factor; });
}

juce::Colour scaleColourLightness (const juce::Colour& colour, double factor)
{
    return adjust (colour, [factor] (double&, double&, double& lightness) { lightness *= factor; });
}

// Weighs the channels by how bright they look, on a scale of 0 to 255: pure red gives 76.5 and is
// dark, pure green gives 150.45 and isn't. Transparency doesn't count.
bool isDark (const juce::Colour& background)
{
    return 0.3 * background.getRed() + 0.59 * background.getGreen() + 0.11 * background.getBlue() <= 128;
}

juce::Colour contrastColourFor (const juce::Colour& background, double amount)
{
    // Half the saturation keeps text calmer than contrastColourForSettings, which passes 1.
    return contrast (background, amount, 0.5);
}

juce::Colour contrastColourForSettings (const juce::Colour& background, double amount)
{
    return contrast (background, amount, 1.0);
}
