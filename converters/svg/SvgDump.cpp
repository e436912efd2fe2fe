#include "converters/svg/SVG2GCode.h"

#include "converters/svg/SvgElement.h"

#include <cstdio>

namespace
{
constexpr int step = 2; // of the indentation

// Those that OutlineOf knows
bool isShape (const juce::String& name)
{
    const char* const shapes[] = {"path", "rect", "circle", "ellipse", "line", "polyline", "polygon"};
    return std::any_of (std::begin (shapes), std::end (shapes), [&] (const char* shape) { return name == shape; });
}

bool isTextPiece (const juce::XmlElement& xml)
{
    return xml.isTextElement() || xml.getTagNameWithoutNamespace() == "tspan";
}

void printBlock (const SvgElement& element, const juce::String& tag, int indent)
{
    const auto yesNo = [] (bool value) { return value ? "true" : "false"; };
    const auto line = [indent] (const char* caption, const char* text) { printf ("%*s%s%s\n", indent, "", caption, text); };
    line ("------------------------------------------------------------", "");
    line ("Tag: ", tag.toRawUTF8());
    line ("|Id: ", element.Xml().getStringAttribute ("id").toRawUTF8());
    line ("|IsVisible: ", yesNo (element.IsDisplayed()));
    line ("|IsHidden: ", yesNo (element.IsHidden()));
    const auto& t = element.Transform();
    if (t.isIdentity())
        line ("|Transform: not set", "");
    else
    {
        printf ("%*s|Transform: [[%.3f, %.3f, %.3f],\n", indent, "", t.mat00, t.mat01, t.mat02);
        printf ("%*s|            [%.3f, %.3f, %.3f]]\n", indent, "", t.mat10, t.mat11, t.mat12);
    }
}
}

void SVG2GCode::Dump()
{
    const auto root = ReadDocument();
    if (root == nullptr)
        return;
    const SvgElement document (*root, nullptr, css, PlaceDocument (*root));
    printBlock (document, document.Name(), 0);
    for (const auto& [scale, unit] : {std::pair{1.0, "px"}, {mmPerPixel, "mm"}})
        printf ("|Size:     [%.3f %.3f]%s\n", page.getWidth() * scale, page.getHeight() * scale, unit);
    for (const auto& [scale, unit] : {std::pair{1.0, "px"}, {mmPerPixel, "mm"}})
        printf ("|ViewBox:  [%.3f %.3f %.3f %.3f]%s\n", viewBox.getX() * scale, viewBox.getY() * scale,
                viewBox.getWidth() * scale, viewBox.getHeight() * scale, unit);
    DumpChildren (document, 0);
}

void SVG2GCode::DumpChildren (const SvgElement& element, int indent)
{
    printf ("%*s|Count: %d\n", indent, "", element.Xml().getNumChildElements());
    for (const auto* child : element.Xml().getChildIterator())
        DumpElement (SvgElement (*child, &element, css), indent + step);
}

void SVG2GCode::DumpElement (const SvgElement& element, int indent)
{
    const auto name = element.Name();
    if (name == "text")
    {
        Pen pen;
        DumpText (element, indent, pen);
        return;
    }
    const bool isGroup = name == "g" || name == "a";
    const bool isKnown = isGroup || isShape (name) || name == "style" || name == "switch" || name == "use";
    printBlock (element, isKnown ? name : name + " (NOT IMPLEMENTED)", indent);
    if (isGroup)
        DumpChildren (element, indent);
    else if (name == "switch")
    {
        if (const auto* chosen = ChooseLanguage (element.Xml()))
            DumpElement (SvgElement (*chosen, &element, css), indent + step);
    }
    else if (isShape (name))
    {
        constexpr int longest = 50;
        auto path = OutlineOf (element);
        path.applyTransform (element.Transform());
        if (! path.isUsingNonZeroWinding())
            printf ("%*s|Style: fill-rule:evenodd\n", indent, "");
        const auto text = path.toString();
        printf ("%*s|Path: %s%s\n", indent, "", text.substring (0, longest).toRawUTF8(), text.length() > longest ? "..." : "");
    }
}

// The pen is that of the text's last letters so far.
void SVG2GCode::DumpText (const SvgElement& element, int indent, Pen& pen)
{
    const auto& xml = element.Xml();
    const bool isLetters = xml.isTextElement(), isRoot = element.Name() == "text";
    printBlock (element, isLetters ? "textelement" : element.Name(), indent);

    const auto isUnset = [&] (const char* attribute) { return ! isRoot && ! xml.hasAttribute (attribute); };
    printf ("%*s|X: %.4f\n", indent, "", isUnset ("x") ? unset : LengthX (element, "x"));
    printf ("%*s|Y: %.4f\n", indent, "", isUnset ("y") ? unset : LengthY (element, "y"));
    printf ("%*s|DX: %.4f\n", indent, "", LengthX (element, "dx"));
    printf ("%*s|DY: %.4f\n", indent, "", LengthY (element, "dy"));

    const auto text = isLetters ? pen.Take (xml.getText()) : juce::String();
    juce::Path outline;
    juce::Rectangle<float> box;
    if (text.isNotEmpty() && LayOut (element, text, outline, box))
        outline.applyTransform (element.Transform());
    printf ("%*s|Text: %s\n", indent, "", text.toRawUTF8());
    printf ("%*s|Path Len: %.4f\n", indent, "", outline.getLength());
    if (isRoot)
    {
        Pen whole;
        printf ("%*s|Full Text: %s\n", indent, "", GetFullText (xml, whole).toRawUTF8());
    }

    std::vector<const juce::XmlElement*> pieces;
    for (const auto* child : xml.getChildIterator())
        if (isTextPiece (*child))
            pieces.push_back (child);
    printf ("%*s|Count: %zu\n", indent, "", pieces.size());
    for (const auto* piece : pieces)
        DumpText (SvgElement (*piece, &element, css), indent + step, pen);
}

juce::String SVG2GCode::GetFullText (const juce::XmlElement& text, Pen& pen)
{
    juce::String all;
    for (const auto* child : text.getChildIterator())
        if (isTextPiece (*child))
            all += child->isTextElement() ? pen.Take (child->getText()) : GetFullText (*child, pen);
    return all;
}
