#pragma once

#include "converters/DrawingConverter.h"
#include "converters/svg/SvgStyles.h"

class SvgElement;

// The shapes and texts of an SVG drawing. Its upper left corner lies at 0, 0.
class SVG2GCode : public DrawingConverter
{
public:
    SVG2GCode (const ImportCADData& chosen, const ConverterHost& application)
        : DrawingConverter (chosen, application, Drawing::Flat)
    {
    }

    void Dump(); // prints the elements, to find a fault in a drawing

private:
    static constexpr double mmPerPixel = mmPerInch / 96;

    // Where the next piece of a text stands, in the units of its text element.
    struct Pen
    {
        double x = 0, y = 0;
        bool isAtStart = true, hasSpace = false;

        // Text after a given place begins there, is centred around it or ends there (text-anchor).
        int firstPoly = -1; // of that text, in the layer
        double start = 0, anchor = 0;

        juce::String Take (const juce::String& content); // what is written of it
    };

    bool Read() override;
    std::unique_ptr<juce::XmlElement> ReadDocument(); // null when it is none
    juce::AffineTransform PlaceDocument (const juce::XmlElement& root);
    juce::AffineTransform FitViewBox (const juce::XmlElement& element, const juce::Rectangle<double>& frame) const;
    bool DrawChildren (const SvgElement& element, const juce::AffineTransform& placement = {});
    bool DrawFramed (const SvgElement& element, const SvgElement& sized);
    bool DrawUsed (const SvgElement& use);
    void CollectNames (const juce::XmlElement& element);
    const juce::XmlElement* FindUsed (const juce::XmlElement& use) const; // null when there is none
    double CountPieces (const juce::XmlElement& element, int depth = 0);
    bool DrawElement (const SvgElement& element);
    const juce::XmlElement* ChooseLanguage (const juce::XmlElement& element) const;
    double LengthX (const SvgElement& element, const char* attribute) const;
    double LengthY (const SvgElement& element, const char* attribute) const;
    juce::Path OutlineOf (const SvgElement& element) const;
    juce::Path PointList (const SvgElement& element) const;
    void AddStyles (const juce::XmlElement& element);
    bool DrawText (const SvgElement& element, Pen& pen);
    bool DrawLetters (const SvgElement& element, const juce::String& content, Pen& pen);
    void EndLine (const SvgElement& element, Pen& pen);
    bool LayOut (const SvgElement& element, const juce::String& text, juce::Path& outline, juce::Rectangle<float>& box);
    bool IsSeen (const juce::Path& path, const SvgElement& element) const;
    bool Add (juce::Path path, const SvgElement& element);

    void DumpChildren (const SvgElement& element, int indent);
    void DumpElement (const SvgElement& element, int indent);
    void DumpText (const SvgElement& element, int indent, Pen& pen);
    static juce::String GetFullText (const juce::XmlElement& text, Pen& pen);

    std::map<juce::String, const juce::XmlElement*> named; // by their ids
    std::map<const juce::XmlElement*, double> pieces;      // elements and, roughly, points, those of what they use included
    int nextArea = 0;                                      // in the layer: its edge may follow as a shape of its own
    bool drawsUnseen = false;                              // shapes without any paint too
    double curvesLength = 0;                               // of all that were added
    SvgStyles css;                                         // of all style elements, which may follow what they style
    juce::Rectangle<double> page, viewBox;                 // in pixels; percentages refer to the view box
};
