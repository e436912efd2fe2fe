/*
 * Finds English names for colours in two ways. hueToName and colourToName use fixed limits for
 * hue, saturation and brightness and give a coarse name such as "Red" or "Gray".
 * colourToNearestName compares the colour with a table of named colours, in RGB and HSB at once,
 * and gives the closest row's name and group. None of them keeps any state.
 */
#include "ui/widgets/Colours.h"

namespace
{
struct NamedColour
{
    // 0xRRGGBB without alpha.
    uint32_t rgb;
    const char* name;
    // The coarse family of the colour, reported next to the exact name. Several names serve as
    // both: "Pink" is a row and a group.
    const char* group;
};

// For equal distances the first row counts.
// clang-format off
const NamedColour namedColours[] = {
    {0xffc0cb, "Pink", "Pink"}, {0xffb6c1, "LightPink", "Pink"}, {0xff69b4, "HotPink", "Pink"},
    {0xff1493, "DeepPink", "Pink"}, {0xdb7093, "PaleVioletRed", "Pink"}, {0xc71585, "MediumVioletRed", "Pink"},
    {0xffa07a, "LightSalmon", "Red"}, {0xfa8072, "Salmon", "Red"}, {0xe9967a, "DarkSalmon", "Red"},
    {0xf08080, "LightCoral", "Red"}, {0xcd5c5c, "IndianRed", "Red"}, {0xdc143c, "Crimson", "Red"},
    {0xb22222, "FireBrick", "Red"}, {0x8b0000, "DarkRed", "Red"}, {0xff0000, "Red", "Red"},
    {0xff4500, "OrangeRed", "Orange"}, {0xff6347, "Tomato", "Orange"}, {0xff7f50, "Coral", "Orange"},
    {0xff8c00, "DarkOrange", "Orange"}, {0xffa500, "Orange", "Orange"}, {0xffff00, "Yellow", "Yellow"},
    {0xffffe0, "LightYellow", "Yellow"}, {0xfffacd, "LemonChiffon", "Yellow"},
    {0xfafad2, "LightGoldenrodYellow", "Yellow"}, {0xffefd5, "PapayaWhip", "Yellow"}, {0xffe4b5, "Moccasin", "Yellow"},
    {0xffdab9, "PeachPuff", "Yellow"}, {0xeee8aa, "PaleGoldenrod", "Yellow"}, {0xf0e68c, "Khaki", "Yellow"},
    {0xbdb76b, "DarkKhaki", "Yellow"}, {0xffd700, "Gold", "Yellow"}, {0xfff8dc, "Cornsilk", "Brown"},
    {0xffebcd, "BlanchedAlmond", "Brown"}, {0xffe4c4, "Bisque", "Brown"}, {0xffdead, "NavajoWhite", "Brown"},
    {0xf5deb3, "Wheat", "Brown"}, {0xdeb887, "BurlyWood", "Brown"}, {0xd2b48c, "Tan", "Brown"},
    {0xbc8f8f, "RosyBrown", "Brown"}, {0xf4a460, "SandyBrown", "Brown"}, {0xdaa520, "Goldenrod", "Brown"},
    {0xb8860b, "DarkGoldenrod", "Brown"}, {0xcd853f, "Peru", "Brown"}, {0xd2691e, "Chocolate", "Brown"},
    {0x8b4513, "SaddleBrown", "Brown"}, {0xa0522d, "Sienna", "Brown"}, {0xa52a2a, "Brown", "Brown"},
    {0x800000, "Maroon", "Brown"}, {0x556b2f, "DarkOliveGreen", "Green"}, {0x808000, "Olive", "Green"},
    {0x6b8e23, "OliveDrab", "Green"}, {0x9acd32, "YellowGreen", "Green"}, {0x32cd32, "LimeGreen", "Green"},
    {0x00ff00, "Lime", "Green"}, {0x7cfc00, "LawnGreen", "Green"}, {0x7fff00, "Chartreuse", "Green"},
    {0xadff2f, "GreenYellow", "Green"}, {0x00ff7f, "SpringGreen", "Green"}, {0x00fa9a, "MediumSpringGreen", "Green"},
    {0x90ee90, "LightGreen", "Green"}, {0x98fb98, "PaleGreen", "Green"}, {0x8fbc8f, "DarkSeaGreen", "Green"},
    {0x66cdaa, "MediumAquamarine", "Green"}, {0x3cb371, "MediumSeaGreen", "Green"}, {0x2e8b57, "SeaGreen", "Green"},
    {0x228b22, "ForestGreen", "Green"}, {0x008000, "Green", "Green"}, {0x006400, "DarkGreen", "Green"},
    {0x00ffff, "Aqua", "Cyan"}, {0x00ffff, "Cyan", "Cyan"}, {0xe0ffff, "LightCyan", "Cyan"},
    {0xafeeee, "PaleTurquoise", "Cyan"}, {0x7fffd4, "Aquamarine", "Cyan"}, {0x40e0d0, "Turquoise", "Cyan"},
    {0x48d1cc, "MediumTurquoise", "Cyan"}, {0x00ced1, "DarkTurquoise", "Cyan"}, {0x20b2aa, "LightSeaGreen", "Cyan"},
    {0x5f9ea0, "CadetBlue", "Cyan"}, {0x008b8b, "DarkCyan", "Cyan"}, {0x008080, "Teal", "Cyan"},
    {0xb0c4de, "LightSteelBlue", "Blue"}, {0xb0e0e6, "PowderBlue", "Blue"}, {0xadd8e6, "LightBlue", "Blue"},
    {0x87ceeb, "SkyBlue", "Blue"}, {0x87cefa, "LightSkyBlue", "Blue"}, {0x00bfff, "DeepSkyBlue", "Blue"},
    {0x1e90ff, "DodgerBlue", "Blue"}, {0x6495ed, "CornflowerBlue", "Blue"}, {0x4682b4, "SteelBlue", "Blue"},
    {0x4169e1, "RoyalBlue", "Blue"}, {0x0000ff, "Blue", "Blue"}, {0x0000cd, "MediumBlue", "Blue"},
    {0x00008b, "DarkBlue", "Blue"}, {0x000080, "Navy", "Blue"}, {0x191970, "MidnightBlue", "Blue"},
    {0xe6e6fa, "Lavender", "Magenta"}, {0xd8bfd8, "Thistle", "Magenta"}, {0xdda0dd, "Plum", "Magenta"},
    {0xee82ee, "Violet", "Magenta"}, {0xda70d6, "Orchid", "Magenta"}, {0xff00ff, "Fuchsia", "Magenta"},
    {0xff00ff, "Magenta", "Magenta"}, {0xba55d3, "MediumOrchid", "Magenta"}, {0x9370db, "MediumPurple", "Magenta"},
    {0x8a2be2, "BlueViolet", "Magenta"}, {0x9400d3, "DarkViolet", "Magenta"}, {0x9932cc, "DarkOrchid", "Magenta"},
    {0x8b008b, "DarkMagenta", "Magenta"}, {0x800080, "Purple", "Magenta"}, {0x4b0082, "Indigo", "Magenta"},
    {0x483d8b, "DarkSlateBlue", "Magenta"}, {0x6a5acd, "SlateBlue", "Magenta"}, {0x7b68ee, "MediumSlateBlue", "Magenta"},
    {0xffffff, "White", "White"}, {0xfffafa, "Snow", "White"}, {0xf0fff0, "Honeydew", "White"},
    {0xf5fffa, "MintCream", "White"}, {0xf0ffff, "Azure", "White"}, {0xf0f8ff, "AliceBlue", "White"},
    {0xf8f8ff, "GhostWhite", "White"}, {0xf5f5f5, "WhiteSmoke", "White"}, {0xfff5ee, "Seashell", "White"},
    {0xf5f5dc, "Beige", "White"}, {0xfdf5e6, "OldLace", "White"}, {0xfffaf0, "FloralWhite", "White"},
    {0xfffff0, "Ivory", "White"}, {0xfaebd7, "AntiqueWhite", "White"}, {0xfaf0e6, "Linen", "White"},
    {0xfff0f5, "LavenderBlush", "White"}, {0xffe4e1, "MistyRose", "White"}, {0xdcdcdc, "Gainsboro", "Gray"},
    {0xd3d3d3, "LightGray", "Gray"}, {0xc0c0c0, "Silver", "Gray"}, {0xa9a9a9, "DarkGray", "Gray"},
    {0x808080, "Gray", "Gray"}, {0x696969, "DimGray", "Gray"}, {0x778899, "LightSlateGray", "Gray"},
    {0x708090, "SlateGray", "Gray"}, {0x2f4f4f, "DarkSlateGray", "Black"}, {0x000000, "Black", "Black"},
};
// clang-format on

struct HueRange
{
    // Inclusive: 12 is still "Red", 13 is "Orange".
    int last; // degrees
    const char* name;
};

// Must stay in ascending order, since hueToName takes the first range that reaches the hue. Red is
// there twice because it lies on both sides of 0 degrees: up to 12 and from 345 on.
const HueRange hueRanges[] = {{12, "Red"},     {45, "Orange"},  {120, "Yellow"}, {163, "Green"},   {193, "Cyan"}, {240, "Blue"},
                              {260, "Indigo"}, {270, "Violet"}, {291, "Purple"}, {327, "Magenta"}, {344, "Rose"}, {360, "Red"}};

// A colour in both systems, with hue, saturation and brightness scaled to 0 to 255 like the RGB
// values, so that differences in either have a similar size. Pure red is {255, 0, 0} and {0, 255,
// 255}.
struct Channels
{
    explicit Channels (const juce::Colour& colour)
    {
        float h, s, b;
        colour.getHSB (h, s, b);
        rgb = {colour.getRed(), colour.getGreen(), colour.getBlue()};
        hsb = {juce::roundToInt (h * 255), juce::roundToInt (s * 255), juce::roundToInt (b * 255)};
    }

    std::array<int, 3> rgb, hsb;
};

// The square of the distance. The root isn't needed, because the results are only compared. The
// largest possible sum is 3 * 255 * 255 = 195075, so even the weighted score of
// colourToNearestName, at most three times that, fits an int.
int distance (const std::array<int, 3>& a, const std::array<int, 3>& b)
{
    int sum = 0;
    for (size_t i = 0; i < 3; ++i)
        sum += (a[i] - b[i]) * (a[i] - b[i]);
    return sum;
}
}

// Takes the hue as JUCE gives it, from 0 to 1. A hue of 0.5 is 180 degrees, beyond "Green" with
// 163 and within "Cyan" with 193.
juce::String hueToName (float hue)
{
    const int degrees = juce::roundToInt (hue * 360.0f);
    for (const auto& range : hueRanges)
        if (degrees <= range.last)
            return range.name;
    // Reached only above 360 degrees.
    return "Red";
}

juce::String colourToName (const juce::Colour& colour)
{
    float hue, saturation, brightness;
    colour.getHSB (hue, saturation, brightness);
    // Comes before the test of saturation, because a nearly black colour can still be fully
    // saturated: RGB 10, 0, 0 has saturation 1 but brightness 0.04, and is "Black".
    if (brightness < 0.1f)
        return "Black";
    // From here on the hue decides, however dark or light the colour is: RGB 40, 0, 0 is "Red".
    if (saturation >= 0.1f)
        return hueToName (hue);
    // Hardly any saturation, so brightness alone decides. Of the equal RGB values, 200 (0.78) is
    // "White", 128 (0.50) is "Gray" and 40 (0.16) is "Black".
    if (brightness > 0.6f)
        return "White";
    return brightness < 0.2f ? "Black" : "Gray";
}

// Returns true only if the RGB values are exactly those of a row. On false, name and group are
// filled as well, with the closest row. The alpha of the colour plays no part.
bool colourToNearestName (const juce::Colour& colour, juce::String& name, juce::String& group)
{
    const Channels wanted (colour);
    // Higher than any score, so the first row is taken in any case and name and group are set on
    // return.
    int best = std::numeric_limits<int>::max();
    for (const auto& row : namedColours)
    {
        const Channels candidate (juce::Colour (row.rgb).withAlpha (1.0f));
        // HSB counts double. For RGB 254, 0, 0 the row "Red" differs by 1 in red and by 1 in
        // brightness, which makes 1 + 2 * 1 = 3; it wins, and the result is false.
        const int score = distance (wanted.rgb, candidate.rgb) + 2 * distance (wanted.hsb, candidate.hsb);
        // A row has to be strictly better to replace an earlier one, but equal RGB values pass in
        // any case and end the search below. Of two rows with the same RGB the second is therefore
        // never reported: 0x00ffff gives "Aqua" and 0xff00ff gives "Fuchsia".
        if (score >= best && candidate.rgb != wanted.rgb)
            continue;
        best = score;
        name = row.name;
        group = row.group;
        if (candidate.rgb == wanted.rgb)
            return true;
    }
    return false;
}
