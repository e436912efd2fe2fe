/*
 * Supplies the fonts in two ways. makeFont and makeFontBold only name a font, taken from the
 * globals, and getTypefaceForFont later turns that name into a typeface, either embedded or
 * installed. The display, LED and code fonts carry their embedded typeface with them, so the
 * chosen font name has no effect on them.
 */
#include "ui/widgets/LookAndFeel.h"

#include "app/core/Globals.h"

#include <EmbeddedFonts.h>

namespace
{
// Display and LED load the same font data but are separate values, so each gets a typeface object
// of its own from embedded().
enum class Face
{
    Sans,
    SansBold,
    Display,
    DisplayBold,
    LED,
    Code,
    CodeBold,
    CodeItalic,
    CodeBoldItalic
};

juce::Typeface::Ptr load (Face face)
{
    using namespace EmbeddedFonts;
    const auto make = [] (const char* data, int size) { return juce::Typeface::createSystemTypefaceFor (data, size_t (size)); };
    switch (face)
    {
        case Face::Sans: return make (DejaVuSans_ttf, DejaVuSans_ttfSize);
        case Face::SansBold: return make (DejaVuSansBold_ttf, DejaVuSansBold_ttfSize);
        case Face::Display:
        case Face::LED: return make (HackRegular_ttf, HackRegular_ttfSize);
        case Face::DisplayBold: return make (HackBold_ttf, HackBold_ttfSize);
        case Face::Code: return make (DejaVuSansMono_ttf, DejaVuSansMono_ttfSize);
        case Face::CodeBold: return make (DejaVuSansMonoBold_ttf, DejaVuSansMonoBold_ttfSize);
        case Face::CodeItalic: return make (DejaVuSansMonoOblique_ttf, DejaVuSansMonoOblique_ttfSize);
        case Face::CodeBoldItalic: return make (DejaVuSansMonoBoldOblique_ttf, DejaVuSansMonoBoldOblique_ttfSize);
    }
    // Reached only with a value outside the enumeration.
    return nullptr;
}

// Loaded at its first use and kept.
template <Face face>
const juce::Typeface::Ptr& embedded()
{
    // Every Face has its own instance of this function and so its own static. The language
    // guarantees that it is initialised once, even if threads meet here.
    static const juce::Typeface::Ptr typeface = load (face);
    return typeface;
}

template <Face face>
juce::Font fontOf (float height)
{
    // A font built from a typeface starts with a default height, so the wanted one is set
    // afterwards.
    return juce::Font (embedded<face>()).withHeight (height);
}
}

MyLookAndFeel::MyLookAndFeel()
{
    // Typefaces cached before this object existed would otherwise still be found under their
    // names, and getTypefaceForFont wouldn't be asked for them.
    juce::Typeface::clearTypefaceCache();
}

juce::Typeface::Ptr MyLookAndFeel::getTypefaceForFont (const juce::Font& font)
{
    const auto name = font.getTypefaceName();
    // The toolkit's two generic names lead to the embedded fonts. Only bold is looked at, so an
    // italic font with the generic monospaced name comes out upright; the slanted faces are
    // reached through makeCodeFontItalic and makeCodeFontBoldItalic.
    if (name == juce::Font::getDefaultSansSerifFontName())
        return font.isBold() ? embedded<Face::SansBold>() : embedded<Face::Sans>();
    if (name == juce::Font::getDefaultMonospacedFontName())
        return font.isBold() ? embedded<Face::CodeBold>() : embedded<Face::Code>();
    // When a font lacks the wanted style, the toolkit takes the one called "Regular", else any, perhaps a bold one. DejaVu calls
    // its plain style "Book".
    auto existing = font;
    // The style is compared without regard to case. A plain font asks for "Regular"; if the family
    // lists only "Book" and "Bold", the request is changed to "Book" and doesn't end up bold.
    if (! juce::Font::findAllTypefaceStyles (name).contains (font.getTypefaceStyle(), true))
        existing.setTypefaceStyle ("Book");
    const auto installed = juce::LookAndFeel_V3::getTypefaceForFont (existing);
    // If the toolkit finds nothing, the plain embedded face is used, even for a bold request.
    return installed != nullptr ? installed : embedded<Face::Sans>();
}

juce::Font makeFont (float height)
{
    // The name is read at each call, so a change of the global reaches fonts made afterwards, not
    // those already held by a control.
    return {Globals().fontName, height, juce::Font::plain};
}

juce::Font makeFontBold (float height)
{
    return {Globals().fontName, height, juce::Font::bold};
}

juce::Font makeMenuBarFont (float height)
{
    return makeFont (height);
}

juce::Font makeTitleFont()
{
    return makeFontBold (20.0f);
}

juce::Font makeDisplayFont (float height)
{
    return fontOf<Face::Display> (height);
}

juce::Font makeDisplayFontBold (float height)
{
    return fontOf<Face::DisplayBold> (height);
}

juce::Font makeLEDFont (float height)
{
    return fontOf<Face::LED> (height);
}

juce::Font makeCodeFont (float height)
{
    return fontOf<Face::Code> (height);
}

juce::Font makeCodeFontBold (float height)
{
    return fontOf<Face::CodeBold> (height);
}

juce::Font makeCodeFontItalic (float height)
{
    return fontOf<Face::CodeItalic> (height);
}

juce::Font makeCodeFontBoldItalic (float height)
{
    return fontOf<Face::CodeBoldItalic> (height);
}
