/*
 * Makes an aperture from the statements of a macro. One Macro object runs them in order: an
 * assignment changes a numbered variable for the statements after it, while a shape works out its
 * fields and appends outlines to parts. A part either adds or takes away, and rings and gaps are
 * made by laying one over another, so their order must be kept. As soon as a statement returns
 * false the whole aperture is given up.
 */
#include "converters/gerber/Apertures.h"
#include "core/StringUtils.h"
#include "expr/Evaluator.h"

namespace Gerber
{
namespace
{
// Without a limit, a single assignment to a huge variable number would claim the memory for all
// those below it.
constexpr int mostValues = 1000; // variables, and rings of a target

Outline makeBar (Point from, Point size)
{
    return {from, from + Point (size.x, 0), from + size, from + Point (0, size.y)};
}

class Macro
{
public:
    Macro (std::vector<double> modifiers, const Drawing& fileDrawing) : variables (std::move (modifiers)), drawing (fileDrawing)
    {
    }

    bool Run (const std::string& statement); // false: it makes no sense, and the aperture can't be used

    std::vector<Aperture::Part> parts;

private:
    // Ties a code to the method that draws it and to the number of fields it accepts.
    struct Shape
    {
        int code;
        size_t fewest, most; // fields, with the code
        bool (Macro::*draw)();
    };
    static const Shape shapes[];

    bool Assign (const std::string& statement)
    {
        std::vector<std::string> sides;
        splitString (statement, '=', sides, false);
        const int number = juce::String (sides[0]).substring (1).getIntValue();
        if (sides.size() != 2 || number < 1 || number > mostValues)
            return false;
        // Worked out before the variable is set, so "$1=$1+1" uses the old value. Variables
        // skipped when the list grows are 0.
        const double value = Evaluate (sides[1]);
        variables.resize (std::max (variables.size(), size_t (number)));
        variables[size_t (number) - 1] = value;
        return true;
    }

    // Arithmetic only: a drawing must not start anything.
    double Evaluate (const std::string& text) const
    {
        if (const double plain = parseNumber (text); ! std::isnan (plain))
            return plain;
        // Variables are called p1, p2 and so on in the evaluator: "$1X2" becomes "p1*2". Text with
        // other characters counts as 0 and doesn't fail the macro.
        const auto sum = juce::String (text).toLowerCase().replaceCharacter ('x', '*').replaceCharacter ('$', 'p');
        if (! sum.containsOnly ("0123456789.+-*/() p"))
            return 0;
        Kestrovan::ExpressionUtils::Evaluator evaluator;
        for (size_t i = 0; i < variables.size(); ++i)
            if (! std::isnan (variables[i]))
                evaluator.SetVariable ("p" + std::to_string (i + 1), false, variables[i]);
        double result = 0;
        evaluator.Evaluate ("(" + sum.toStdString() + ")", result); // a statement that begins with a name sets it
        return std::round (result * 1e9) / 1e9;                     // 0.3 - 0.2 - 0.1 is 0
    }

    // Field 0 is the code. A field that is left out reads as 0. Lengths go through GetLength to
    // become mm; angles, counts and switches must not.
    double Get (size_t field) const { return field < fields.size() ? fields[field] : 0.0; }
    double GetLength (size_t field) const { return Get (field) * drawing.mmPerUnit; }
    Point GetPoint (size_t field) const { return {GetLength (field), GetLength (field + 1)}; }
    int GetCount (size_t field, int most) const { return int (juce::jlimit (0.0, double (most), Get (field))); }

    // Turns the outline counter-clockwise or clockwise by the sign of the degrees, about the
    // origin unless a centre is given. The part is stored even if it reaches too far; the false
    // then discards the aperture with it.
    bool Add (Outline outline, bool adds, double degrees = 0, Point centre = {})
    {
        if (degrees != 0)
            for (auto& point : outline)
                point = centre + (point - centre).rotatedAboutOrigin (juce::degreesToRadians (degrees));
        const bool fits = std::all_of (outline.begin(), outline.end(), [] (Point p) { return std::hypot (p.x, p.y) < largest; });
        parts.push_back ({std::move (outline), adds});
        return fits;
    }
    Outline MakeCircle (Point centre, double radius) const { return makeCircle (centre, radius, drawing.tolerance); }

    bool DrawCircle() { return Add (MakeCircle (GetPoint (3), GetLength (2) / 2), Get (1) != 0); }
    bool DrawVectorLine()
    {
        const Point from = GetPoint (3), to = GetPoint (5);
        if (from == to)
            return true; // it has no direction
        // The way turned by 90 degrees and scaled to half the width. From (0,0) to (4,0) with
        // width 2 the factor is 2 / 2 / 4 = 0.25, so the corners lie 1 to either side. Equal ends
        // would divide by 0.
        const Point side = (to - from).rotatedAboutOrigin (juce::MathConstants<double>::halfPi) *
                           (GetLength (2) / 2 / from.getDistanceFrom (to));
        return Add ({from - side, to - side, to + side, from + side}, Get (1) != 0, Get (7));
    }
    bool DrawCenterLine()
    {
        const Point size = GetPoint (2), centre = GetPoint (4);
        return Add (makeBar (centre - size / 2.0, size), Get (1) != 0, Get (6), centre);
    }
    bool DrawLowerLeftLine() { return Add (makeBar (GetPoint (4), GetPoint (2)), Get (1) != 0, Get (6), GetPoint (4)); }
    bool DrawOutline()
    {
        // The count leaves out the starting point. With 4, the five points fill fields 3 to 12 and
        // the rotation is field 13, so 14 fields are needed. Comparing as double rules out
        // negative and oversized counts before the conversion to size_t.
        const double count = Get (2);
        if (! (count >= 0 && 2 * count + 5 < double (fields.size())))
            return false;
        Outline outline;
        for (size_t i = 0; i <= size_t (count); ++i)
            outline.push_back (GetPoint (3 + 2 * i));
        return Add (outline, Get (1) != 0, Get (2 * size_t (count) + 5));
    }
    bool DrawPolygon()
    {
        Outline outline;
        // The first corner lies to the right of the centre at half the diameter, the others follow
        // at equal angles.
        const int count = GetCount (2, mostPoints);
        for (int i = 0; i < count; ++i)
            outline.push_back (GetPoint (3) +
                               Point (GetLength (5) / 2, 0).rotatedAboutOrigin (juce::MathConstants<double>::twoPi * i / count));
        return Add (outline, Get (1) != 0, Get (6), GetPoint (3));
    }
    bool DrawCross (Point centre, double width, double length, bool adds, double degrees)
    {
        const Point upright (width, length), level (length, width);
        return Add (makeBar (centre - upright / 2.0, upright), adds, degrees, centre) &&
               Add (makeBar (centre - level / 2.0, level), adds, degrees, centre);
    }
    bool DrawTarget()
    {
        const Point centre = GetPoint (1);
        const double thickness = GetLength (4), gap = GetLength (5), degrees = Get (9);
        double radius = GetLength (3) / 2;
        // Each ring is a circle that adds and a smaller one that takes away. Diameter 10,
        // thickness 1, gap 1 and 2 rings give the radii 5, 4, 3 and 2. It ends early when the
        // radius is used up.
        if (thickness > 0 && gap > 0)
            for (int i = 0; i < 2 * GetCount (6, mostValues) && radius > 0; ++i)
            {
                if (! Add (MakeCircle (centre, radius), i % 2 == 0, degrees, centre))
                    return false;
                radius -= i % 2 == 0 ? thickness : gap;
            }
        // The cross hair is optional: without a width or a length the rings alone are enough.
        return ! (Get (7) > 0 && Get (8) > 0) || DrawCross (centre, GetLength (7), GetLength (8), true, degrees);
    }
    bool DrawThermal()
    {
        constexpr double overlap = 0.05; // mm by which the gaps reach over the ring
        const Point centre = GetPoint (1);
        const double outer = GetLength (3), inner = GetLength (4), gap = GetLength (5), degrees = Get (6);
        const double root = std::sqrt (2.0);
        // At a gap of outer / root the corners between the gaps reach the outer circle and no
        // copper is left; for an outer diameter of 10 that is about 7.07. Such a shape draws
        // nothing but isn't an error.
        if (! (inner > 0 && outer > inner && gap < outer / root))
            return true;
        // Where the gaps meet in the middle, they cover the inner circle.
        return Add (MakeCircle (centre, outer / 2), true, degrees, centre) &&
               (gap >= inner / root || Add (MakeCircle (centre, inner / 2), false, degrees, centre)) &&
               (gap <= 0 || DrawCross (centre, gap, outer + overlap, false, degrees));
    }

    // variables[0] is $1 and starts as the first modifier. The fields are those of the statement
    // being run.
    std::vector<double> variables, fields;
    const Drawing& drawing;
};

constexpr size_t any = std::numeric_limits<size_t>::max();
// Targets and thermals have no lower limit, since fields they lack read as 0.
const Macro::Shape Macro::shapes[] = {
    {1, 5, 6, &Macro::DrawCircle},      {2, 8, 8, &Macro::DrawVectorLine},     {20, 8, 8, &Macro::DrawVectorLine},
    {21, 7, 7, &Macro::DrawCenterLine}, {22, 7, 7, &Macro::DrawLowerLeftLine}, {4, 6, any, &Macro::DrawOutline},
    {5, 7, 7, &Macro::DrawPolygon},     {6, 0, any, &Macro::DrawTarget},       {7, 0, any, &Macro::DrawThermal},
};

bool Macro::Run (const std::string& statement)
{
    if (statement.empty() || statement[0] == '0') // a comment
        return ! statement.empty();
    if (statement[0] == '$')
        return Assign (statement);

    std::vector<std::string> texts;
    splitString (statement, ',', texts, false);
    fields.clear();
    fields.push_back (parseNumber (texts[0]));
    for (size_t i = 1; i < texts.size(); ++i)
        fields.push_back (Evaluate (texts[i]));
    const double code = fields[0];
    if (std::isnan (code))
        return false;
    // A known code with the wrong number of fields finds no match and is skipped like an unknown
    // one. With a match, an infinite or NaN field fails the macro before a shape is computed from
    // it.
    for (const auto& shape : shapes)
        if (shape.code == code && fields.size() >= shape.fewest && fields.size() <= shape.most)
            return std::all_of (fields.begin(), fields.end(), [] (double v) { return std::isfinite (v); }) &&
                   (this->*shape.draw)();
    return true;
}
}

std::optional<Aperture> makeMacroAperture (const std::vector<std::string>& statements, std::vector<double> modifiers,
                                           const Drawing& drawing)
{
    // One object for all statements, so that variables last from one to the next. The caller sets
    // the code of the aperture.
    Macro macro (std::move (modifiers), drawing);
    for (const auto& statement : statements)
        if (! macro.Run (statement))
            return {};
    Aperture aperture;
    aperture.kind = Aperture::Macro;
    aperture.flash = std::move (macro.parts);
    return aperture;
}
}
