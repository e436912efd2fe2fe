#include "converters/svg/SvgElement.h"

#include "converters/svg/SvgValues.h"

namespace
{
// The value in "name: value; other: value". Other names may end or begin with this one.
juce::String findProperty (const juce::String& style, const juce::String& name)
{
    const auto continuesName = [] (juce::juce_wchar c) { return c == '-' || juce::CharacterFunctions::isLetter (c); };
    for (int at = style.indexOf (name); at >= 0; at = style.indexOf (at + 1, name))
    {
        const int end = at + name.length();
        if ((at > 0 && continuesName (style[at - 1])) || continuesName (style[end]))
            continue;
        const int colon = style.indexOfChar (end, ':');
        return colon >= 0 ? style.substring (colon + 1).upToFirstOccurrenceOf (";", false, false).trim() : juce::String();
    }
    return {};
}

// From the first rule for the class that has the property.
juce::String findInClass (const juce::String& css, const juce::String& className, const juce::String& name)
{
    const auto selector = "." + className;
    for (int at = css.indexOfIgnoreCase (selector); at >= 0; at = css.indexOfIgnoreCase (at + 1, selector))
    {
        const auto rest = css.substring (at + selector.length()).trimStart();
        if (! rest.startsWithChar ('{') && ! rest.startsWithChar (','))
            continue;
        const auto value =
            findProperty (rest.fromFirstOccurrenceOf ("{", false, false).upToFirstOccurrenceOf ("}", false, false), name);
        if (value.isNotEmpty())
            return value;
    }
    return {};
}
}

SvgElement::SvgElement (const juce::XmlElement& element, const SvgElement* enclosing, const juce::String& styleSheets,
                        const juce::AffineTransform& placement)
    : xml (element), parent (enclosing), depth (enclosing != nullptr ? enclosing->depth + 1 : 0), css (styleSheets),
      transform (svgTransform (element.getStringAttribute ("transform"))
                     .followedBy (placement)
                     .followedBy (enclosing != nullptr ? enclosing->transform : juce::AffineTransform())),
      isDisplayed ((enclosing == nullptr || enclosing->isDisplayed) &&
                   ! GetStyle ("display", {}, false).equalsIgnoreCase ("none"))
{
    const auto visibility = GetStyle ("visibility");
    isHidden = visibility.equalsIgnoreCase ("hidden") || visibility.equalsIgnoreCase ("collapse");
}

juce::String SvgElement::OwnStyle (const juce::String& name) const
{
    const auto style = xml.getStringAttribute ("style");
    return xml.hasAttribute (name)      ? xml.getStringAttribute (name).trim()
           : style.isNotEmpty()         ? findProperty (style, name)
           : xml.hasAttribute ("class") ? findInClass (css, xml.getStringAttribute ("class"), name)
                                        : juce::String();
}

juce::String SvgElement::GetStyle (const juce::String& name, const juce::String& preset, bool inherits) const
{
    for (const auto* element = this; element != nullptr; element = inherits ? element->parent : nullptr)
        if (const auto value = element->OwnStyle (name); value.isNotEmpty() && ! (inherits && value.equalsIgnoreCase ("inherit")))
            return value;
    return preset;
}

// With its own and the element's opacity; no colour for "none".
juce::Colour SvgElement::GetColour (const juce::String& name) const
{
    const auto opacity = [this] (const juce::String& of)
    { return juce::jlimit (0.0f, 1.0f, GetStyle (of, "1").getFloatValue()); };
    const auto text = GetStyle (name);
    return text.isEmpty() || text.equalsIgnoreCase ("none")
               ? juce::Colour()
               : svgColour (text).withMultipliedAlpha (opacity ("opacity") * opacity (name + "-opacity"));
}

bool SvgElement::IsFilled() const
{
    return GetColour ("fill") != juce::Colour();
}

double SvgElement::GetStrokeWidth (double diagonal) const
{
    const double scale = std::sqrt (std::abs (double (transform.getDeterminant())));
    return GetColour ("stroke") != juce::Colour() ? svgLength (GetStyle ("stroke-width"), diagonal) * scale : 0;
}
