#include "converters/svg/SvgElement.h"

#include "converters/svg/SvgValues.h"

static bool isZero (const juce::String& opacity)
{
    return opacity.isNotEmpty() && opacity.containsOnly ("0.%");
}

static juce::StringArray findMarks (const juce::XmlElement& element)
{
    juce::StringArray marks (element.getTagNameWithoutNamespace(), "#" + element.getStringAttribute ("id"));
    for (const auto& name : juce::StringArray::fromTokens (element.getStringAttribute ("class"), false))
        marks.add ("." + name);
    return marks;
}

SvgElement::SvgElement (const juce::XmlElement& element, const SvgElement* enclosing, const SvgStyles& css,
                        const juce::AffineTransform& placement)
    : xml (element), parent (enclosing), depth (enclosing != nullptr ? enclosing->depth + 1 : 0), marks (findMarks (element)),
      style (css.Find (*this)),
      transform (svgTransform (element.getStringAttribute ("transform"))
                     .followedBy (placement)
                     .followedBy (enclosing != nullptr ? enclosing->transform : juce::AffineTransform())),
      isDisplayed ((enclosing == nullptr || enclosing->isDisplayed) &&
                   ! GetStyle ("display", {}, false).equalsIgnoreCase ("none") && ! isZero (GetStyle ("opacity", {}, false)))
{
    const auto visibility = GetStyle ("visibility");
    isHidden = visibility.equalsIgnoreCase ("hidden") || visibility.equalsIgnoreCase ("collapse");
}

juce::String SvgElement::OwnStyle (const juce::String& name) const
{
    const auto value = style[name];
    return value.isNotEmpty() ? value : xml.getStringAttribute (name).trim();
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

static bool isSeen (const juce::String& paint)
{
    return ! paint.equalsIgnoreCase ("none") && ! paint.equalsIgnoreCase ("transparent");
}

bool SvgElement::HasFill() const
{
    return isSeen (GetStyle ("fill"));
}

bool SvgElement::HasStroke() const
{
    return isSeen (GetStyle ("stroke", "none"));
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
