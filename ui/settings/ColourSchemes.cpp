/*
 * Derives the colours of the whole user interface from one main colour. matchSchemeTo sets the
 * basic colours, and the functions for the single panels read these from the same settings, so it
 * has to come first. Panels with many colours take them from tables that give the default on a
 * dark background and, where needed, another colour on a light one. The view and the code can also
 * be matched to a background of their own.
 */
#include "ui/settings/ColourSchemes.h"

#include "ui/widgets/Colours.h"

namespace
{
using S = SettingsStruct;

constexpr uint32_t opaque = 0xff000000, none = 0, orange = 0xffffa500, red = 0xffff0000;

// The defaults are meant for a dark background. On a light one some colours differ.
struct PaletteRow
{
    // Points to a field of the settings rather than to a colour, so one table serves any settings
    // object.
    uint32_t S::*colour;
    uint32_t onLight = 0; // 0: the default, too
};

template <size_t count>
void apply (S& s, const PaletteRow (&rows)[count], juce::Colour background)
{
    // Freshly made settings supply the default colours. What s held before in the listed fields is
    // overwritten, including colours the user had chosen.
    const S defaults;
    const bool dark = isDark (background);
    for (const auto& row : rows)
        s.*row.colour = dark || row.onLight == 0 ? defaults.*row.colour : row.onLight;
}

// clang-format off
constexpr PaletteRow viewPalette[] = {
    {&S::ui3DColorAxes}, {&S::ui3DColorGrid}, {&S::ui3DColorLimits}, {&S::ui3DColorExtents}, {&S::ui3DColorExtentsFeed},
    {&S::ui3DColorGauges}, {&S::ui3DColorToolpathProbe}, {&S::ui3DColorToolpathSelected}, {&S::ui3DColorPositionPos},
    {&S::ui3DColorPositionSim}, {&S::ui3DColorPositionG28}, {&S::ui3DColorPositionG30}, {&S::ui3DColorPositionToolSen},
    {&S::ui3DColorWire}, {&S::ui3DColorWireSkin},
    {&S::ui3DColorToolpathTraverse, 0xff53a9ff},
    {&S::ui3DColorToolpathLine, 0xff0b0b0d},
    {&S::ui3DColorToolpathArc, 0xff0b0b0d},
    {&S::ui3DColorToolpathSync, 0xffff8000},
    {&S::ui3DColorToolpathCompleted, 0xff00c900},
    {&S::ui3DColorToolpathHover, 0xff0000b9},
    {&S::ui3DColorToolpathHistory, 0xffb3b8c4},
};

constexpr PaletteRow codePalette[] = {
    {&S::uiGCodeColorLineNo, 0xff800080},
    {&S::uiGCodeColorGWord, 0xffffa000},
    {&S::uiGCodeColorMWord, 0xff00a6a6},
    {&S::uiGCodeColorAxisWord, 0xff0000ff},
    {&S::uiGCodeColorIJKRWord, 0xff8080ff},
    {&S::uiGCodeColorNWord, 0xff483d8b},
    {&S::uiGCodeColorOWord, 0xffaa6a00},
    {&S::uiGCodeColorSWord, 0xff800000},
    {&S::uiGCodeColorTWord, 0xff0000ff},
    {&S::uiGCodeColorFWord, 0xffff00ff},
    {&S::uiGCodeColorNumber, 0xff008000},
    {&S::uiGCodeColorParam, 0xff008000},
    {&S::uiGCodeColorExpression, 0xff007b80},
    {&S::uiGCodeColorComment, 0xff808080},
    {&S::uiGCodeColorScript, 0xfffd9191},
    {&S::uiGCodeColorOther, 0xff808080},
};

constexpr PaletteRow positionPalette[] = {
    {&S::uiPositionColorOperator}, {&S::uiPositionColorGCode}, {&S::uiPositionColorBtnLimNeg}, {&S::uiPositionColorBtnLimPos},
    {&S::uiPositionColorWork, 0xffa0522d},
    {&S::uiPositionColorMachine, 0xff006400},
};

constexpr PaletteRow ledPalette[] = {
    {&S::uiLEDColorRed}, {&S::uiLEDColorGreen}, {&S::uiLEDColorDarkGreen}, {&S::uiLEDColorOrange}, {&S::uiLEDColorBlue},
};
// clang-format on
}

void matchSchemeTo (S& s, juce::Colour main)
{
    // The one decision that sets the direction of the rest: a dark main colour gets a darker back
    // and a lighter outline, a light one a darker outline.
    const bool dark = isDark (main);
    const auto back =
        dark ? scaleColourLightness (main, 0.6) : scaleColourLightness (scaleColourLightness (main, 4.0 / 3.0), 0.97);
    s.uiColorMain = main.getARGB();
    s.uiColorBack = back.getARGB();
    // Outline and text are made opaque, while main and back keep the alpha they come with.
    s.uiColorOutline = scaleColourLightness (main, dark ? 2.0 : 2.0 / 3.0).getARGB() | opaque;
    s.uiColorText = contrastColourFor (main, 70).getARGB() | opaque;
}

void matchMenus (S& s)
{
    s.uiMenuColorTitleBack = none;
    s.uiMenuColorTitleText = s.uiMenuColorText = s.uiColorText;
    // The main colour may be translucent. The menu's background gets full alpha all the same.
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
    // The main colour has just become this panel's background, so it also decides between dark and
    // light.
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
    // Taken as opaque, so that an alpha in the main colour has no part in the background of the
    // view. A light background is toned down with 20 % grey, a dark one uses the darker back
    // colour.
    const juce::Colour main (s.uiColorMain | opaque);
    s.ui3DColorBack = isDark (main) ? s.uiColorBack | opaque : main.overlaidWith (juce::Colours::grey.withAlpha (0.2f)).getARGB();
    // Has to follow the line above, because it reads the new background from the settings.
    matchViewToBackground (s);
}

void matchViewToBackground (S& s)
{
    // Judges by the view's own background and not by the main colour, so it also suits a
    // background that was set separately.
    apply (s, viewPalette, juce::Colour (s.ui3DColorBack));
}

void matchCode (S& s)
{
    s.uiGCodeColorBack = s.uiColorMain;
    matchCodeToBackground (s);
}

void matchCodeToBackground (S& s)
{
    // The background is read and never changed here, so the code colours can be renewed for any
    // background already in the settings.
    const juce::Colour back (s.uiGCodeColorBack);
    apply (s, codePalette, back);
    s.uiGCodeMDIColorBack = none;
    s.uiGCodeMDIColorFocus = back.contrasting (0.25f).getARGB();
    // The text follows the general text colour, not the background of the code.
    s.uiGCodeMDIColorText = s.uiColorText;
}

void matchAllPanels (S& s)
{
    // The order among these doesn't matter, as each reads only the basic colours and what it has
    // set itself.
    for (auto* match : {matchMenus, matchToolbars, matchPositions, matchSpeeds, matchStates, matchJogPanel, matchUtilities,
                        matchView, matchCode})
        match (s);
    // Must come after the loop, where matchCode has set this colour with a contrast of 0.25. Here
    // the weaker 0.15 replaces it.
    s.uiGCodeMDIColorFocus = juce::Colour (s.uiColorMain).contrasting (0.15f).getARGB();
    // The lamps belong to no single panel function, so their colours are set only here.
    apply (s, ledPalette, juce::Colour (s.uiColorMain));
}
