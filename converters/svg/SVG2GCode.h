#pragma once

#include "converters/DrawingConverter.h"

class SvgElement;

// The shapes and texts of an SVG drawing. Its upper left corner lies at 0, 0.
class SVG2GCode : public DrawingConverter
{
public:
    SVG2GCode (const ImportCADData& chosen, const ConverterHost& application)
        : DrawingConverter (chosen, application, Drawing::Flat)
    {
    }

private:
    // Where the next piece of a text stands, in the units of its text element.
    struct Pen
    {
        double x = 0, y = 0;
        bool isAtStart = true, hasSpace = false;
    };

    bool Read() override;
    juce::AffineTransform PlaceDocument (const juce::XmlElement& root);
    bool DrawChildren (const SvgElement& element);
    bool DrawElement (const SvgElement& element);
    const juce::XmlElement* ChooseLanguage (const juce::XmlElement& element) const;
    double Length (const SvgElement& element, const char* attribute, double whole) const;
    juce::Path OutlineOf (const SvgElement& element) const;
    juce::Path PointList (const SvgElement& element) const;
    bool DrawText (const SvgElement& element, Pen& pen);
    bool DrawLetters (const SvgElement& element, const juce::String& content, Pen& pen);
    void Add (juce::Path path, const SvgElement& element);

    juce::String css;                 // of all style elements so far, the last first
    double width = 100, height = 100; // of the view box: what percentages refer to
};
