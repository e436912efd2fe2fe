#pragma once

#include "converters/svg/SvgStyles.h"

#include <juce_graphics/juce_graphics.h>

// An element with what it has from those around it, which outlive it.
class SvgElement
{
public:
    SvgElement (const juce::XmlElement& element, const SvgElement* enclosing, const SvgStyles& css,
                const juce::AffineTransform& placement = {}); // in the enclosing one

    const juce::XmlElement& Xml() const { return xml; }
    const SvgElement* Parent() const { return parent; }
    int Depth() const { return depth; }
    const juce::StringArray& Marks() const { return marks; } // what selectors call it: rect, #frame, .thin
    juce::String Name() const { return xml.getTagNameWithoutNamespace(); }
    const juce::AffineTransform& Transform() const { return transform; } // from its own units to the document's pixels
    bool IsDisplayed() const { return isDisplayed; }
    bool IsHidden() const { return isHidden; }
    bool IsVisible() const { return isDisplayed && ! isHidden; }

    // From its style, its attribute or the element around it, in this order.
    juce::String GetStyle (const juce::String& name, const juce::String& preset = {}, bool inherits = true) const;

    // Whether there may be something to see; shapes are black when nothing is said about their fill.
    bool HasFill() const;
    bool HasStroke() const;

    bool IsFilled() const;                         // with a colour of its own
    double GetStrokeWidth (double diagonal) const; // in the document's pixels, 0 without a stroke

private:
    juce::String OwnStyle (const juce::String& name) const;
    juce::Colour GetColour (const juce::String& name) const;

    const juce::XmlElement& xml;
    const SvgElement* const parent;
    const int depth;
    const juce::StringArray marks;
    const juce::StringPairArray style; // its own, without the attributes
    const juce::AffineTransform transform;
    bool isDisplayed, isHidden;
};
