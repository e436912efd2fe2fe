#include "ui/settings/ColourSchemes.h"

#include "ui/widgets/Colours.h"

namespace
{
using S = SettingsStruct;

bool isDark (juce::Colour colour)
{
    return 0.3 * colour.getRed() + 0.59 * colour.getGreen() + 0.11 * colour.getBlue() <= 128;
}

constexpr uint32_t opaque = 0xff000000, none = 0, orange = 0xffffa500, red = 0xffff0000;

// On a dark and on a light background
struct PaletteRow
{
    uint32_t S::*colour;
    uint32_t onDark, onLight;
};

template <size_t count>
void apply (S& s, const PaletteRow (&rows)[count], juce::Colour background)
{
    const bool dark = isDark (background);
    for (const auto& row : rows)
        s.*row.colour = dark ? row.onDark : row.onLight;
}

// clang-format off
constexpr PaletteRow viewPalette[] = {
    {&S::ui3DColorAxes, 0xff8b0000, 0xff8b0000},
    {&S::ui3DColorGrid, 0xffa9a9a9, 0xffa9a9a9},
    {&S::ui3DColorLimits, 0xffff8c00, 0xffff8c00},
    {&S::ui3DColorExtents, 0xff2f4f4f, 0xff2f4f4f},
    {&S::ui3DColorExtentsFeed, 0xff556b2f, 0xff556b2f},
    {&S::ui3DColorGauges, 0xffa4a4a4, 0xffa4a4a4},
    {&S::ui3DColorToolpathTraverse, 0xff008080, 0xff53a9ff},
    {&S::ui3DColorToolpathLine, 0xfff5deb3, 0xff0b0b0d},
    {&S::ui3DColorToolpathArc, 0xfff5deb3, 0xff0b0b0d},
    {&S::ui3DColorToolpathSync, 0xffffff00, 0xffff8000},
    {&S::ui3DColorToolpathProbe, 0xffff00ff, 0xffff00ff},
    {&S::ui3DColorToolpathSelected, 0xffff0000, 0xffff0000},
    {&S::ui3DColorToolpathCompleted, 0xff53cc42, 0xff00c900},
    {&S::ui3DColorToolpathHover, 0xff4781c7, 0xff0000b9},
    {&S::ui3DColorToolpathHistory, 0xff282828, 0xffb3b8c4},
    {&S::ui3DColorPositionPos, 0xe5ffff00, 0xe5ffff00},
    {&S::ui3DColorPositionSim, 0xe5ff4500, 0xe5ff4500},
    {&S::ui3DColorPositionG28, 0xe5556b2f, 0xe5556b2f},
    {&S::ui3DColorPositionG30, 0xe53a4f3f, 0xe53a4f3f},
    {&S::ui3DColorPositionToolSen, 0xe5387e7e, 0xe5387e7e},
    {&S::ui3DColorWire, 0xffff0000, 0xffff0000},
    {&S::ui3DColorWireSkin, 0x80f0e68c, 0x80f0e68c},
};

constexpr PaletteRow codePalette[] = {
    {&S::uiGCodeColorLineNo, 0xffc98cf9, 0xff800080},
    {&S::uiGCodeColorGWord, 0xfff4b472, 0xffffa000},
    {&S::uiGCodeColorMWord, 0xff53d5ee, 0xff00a6a6},
    {&S::uiGCodeColorAxisWord, 0xffbd8cea, 0xff0000ff},
    {&S::uiGCodeColorIJKRWord, 0xffab9abe, 0xff8080ff},
    {&S::uiGCodeColorNWord, 0xff8c9bf2, 0xff483d8b},
    {&S::uiGCodeColorOWord, 0xffcd9456, 0xffaa6a00},
    {&S::uiGCodeColorSWord, 0xfff62646, 0xff800000},
    {&S::uiGCodeColorTWord, 0xffbd8cea, 0xff0000ff},
    {&S::uiGCodeColorFWord, 0xffdc2dcb, 0xffff00ff},
    {&S::uiGCodeColorNumber, 0xffb2cd38, 0xff008000},
    {&S::uiGCodeColorParam, 0xffb2cd38, 0xff008000},
    {&S::uiGCodeColorExpression, 0xff80878b, 0xff007b80},
    {&S::uiGCodeColorComment, 0xff93825e, 0xff808080},
    {&S::uiGCodeColorScript, 0xfff0b7cc, 0xfffd9191},
    {&S::uiGCodeColorOther, 0xff93825e, 0xff808080},
};

constexpr PaletteRow positionPalette[] = {
    {&S::uiPositionColorWork, orange, 0xffa0522d},
    {&S::uiPositionColorMachine, 0xff39ff14, 0xff006400},
    {&S::uiPositionColorOperator, 0xffe84f4f, 0xffe84f4f},
    {&S::uiPositionColorGCode, 0xff3090bb, 0xff3090bb},
    {&S::uiPositionColorBtnLimNeg, red, red},
    {&S::uiPositionColorBtnLimPos, 0xffdc143c, 0xffdc143c},
};
// clang-format on
}

void matchSchemeTo (S& s, juce::Colour main)
{
    const bool dark = isDark (main);
    const auto back =
        dark ? scaleColourLightness (main, 0.6) : scaleColourLightness (scaleColourLightness (main, 4.0 / 3.0), 0.97);
    s.uiColorMain = main.getARGB();
    s.uiColorBack = back.getARGB();
    s.uiColorOutline = scaleColourLightness (main, dark ? 2.0 : 2.0 / 3.0).getARGB() | opaque;
    s.uiColorText = contrastColourFor (main, 70).getARGB() | opaque;
}

void matchMenus (S& s)
{
    s.uiMenuColorTitleBack = none;
    s.uiMenuColorTitleText = s.uiMenuColorText = s.uiColorText;
    s.uiMenuColorBack = s.uiColorMain | opaque;
}

void matchToolbars (S& s)
{
    s.uiToolbarColorBack = s.uiColorMain;
    s.uiToolbarColorBtn = s.uiColorText;
    s.uiToolbarColorBtnActive = orange;
    s.uiToolbarColorBtnAlert = red;
}

void matchPositions (S& s)
{
    s.uiPositionColorBack = s.uiColorMain;
    s.uiPositionColorBtn = s.uiColorText;
    apply (s, positionPalette, juce::Colour (s.uiColorMain));
}

void matchSpeeds (S& s)
{
    s.uiSpeedColorBack = s.uiColorMain;
    s.uiSpeedColorValue = s.uiSpeedColorBtn = s.uiColorText;
    s.uiSpeedColorBtnAct = orange;
    s.uiSpeedColorBtnAlert = red;
}

void matchStates (S& s)
{
    s.uiStateColorBack = s.uiColorMain;
    s.uiStateColorValue = s.uiStateColorLabel = s.uiColorText;
}

void matchJogPanel (S& s)
{
    s.uiJogColorBack = s.uiColorMain;
    s.uiJogColorValue = s.uiJogColorBtn = s.uiJogColorArrows = s.uiColorText;
}

void matchUtilities (S& s)
{
    s.uiMidColorBack = s.uiColorMain;
    s.uiMidColorText = s.uiMidColorBtn = s.uiColorText;
}

void matchView (S& s)
{
    const juce::Colour main (s.uiColorMain | opaque);
    s.ui3DColorBack = isDark (main) ? s.uiColorBack | opaque : main.overlaidWith (juce::Colours::grey.withAlpha (0.2f)).getARGB();
    matchViewToBackground (s);
}

void matchViewToBackground (S& s)
{
    apply (s, viewPalette, juce::Colour (s.ui3DColorBack));
}

void matchCode (S& s)
{
    s.uiGCodeColorBack = s.uiColorMain;
    matchCodeToBackground (s);
}

void matchCodeToBackground (S& s)
{
    const juce::Colour back (s.uiGCodeColorBack);
    apply (s, codePalette, back);
    s.uiGCodeMDIColorBack = none;
    s.uiGCodeMDIColorFocus = back.contrasting (0.25f).getARGB();
    s.uiGCodeMDIColorText = s.uiColorText;
}

void matchAllPanels (S& s)
{
    for (auto* match : {matchMenus, matchToolbars, matchPositions, matchSpeeds, matchStates, matchJogPanel, matchUtilities,
                        matchView, matchCode})
        match (s);
    s.uiGCodeMDIColorFocus = juce::Colour (s.uiColorMain).contrasting (0.15f).getARGB();
    s.uiLEDColorRed = 0xffb22222;
    s.uiLEDColorGreen = 0xff00ff7f;
    s.uiLEDColorDarkGreen = 0xff006400;
    s.uiLEDColorOrange = 0xffff4500;
    s.uiLEDColorBlue = 0xff1e90ff;
}
