/*
 * Reads the text of SVG attributes into lengths, colours, transforms and paths. The cursor is what
 * most of them share: it steps over separators and moves past a number or flag only when that
 * could be read, so the caller decides what to do about the rest. Path data is run command by
 * command; an arc is first turned into centre and angles, then drawn as Bézier curves by the same
 * function that draws ellipses. The cursor points into the caller's string, which has to stay
 * unchanged until reading is done.
 */
#include "converters/svg/SvgValues.h"

#include "core/NumberText.h"
#include "core/Units.h"

void SvgCursor::SkipSeparators()
{
    // The 0 at the end is no separator, so this can't run past the text.
    while (*at == ' ' || *at == ',' || (*at >= '\t' && *at <= '\r'))
        ++at;
}

char SvgCursor::Peek()
{
    SkipSeparators();
    return *at;
}

bool SvgCursor::Number (double& value)
{
    SkipSeparators();
    const char* end = at;
    // `value` is overwritten even when reading fails, so callers have to go by the result. An
    // infinite number is refused without moving on.
    value = parseDecimal (at, &end);
    if (end == at || ! std::isfinite (value))
        return false;
    at = end;
    return true;
}

bool SvgCursor::Flag (bool& value)
{
    // Arcs may be written without gaps: in "0110" the flags are 0 and 1, and the number 10
    // follows. Number would take all four digits at once.
    const char c = Peek();
    value = c == '1';
    if (c != '0' && c != '1')
        return false;
    ++at;
    return true;
}

bool SvgCursor::Length (double& pixels, double whole)
{
    if (! Number (pixels))
        return false;
    // A unit must follow the number directly. "50%" of 200 gives 50 * 2 = 100 pixels, "25.4mm"
    // gives 96; a number with an unknown unit or none counts as pixels.
    const struct
    {
        const char* name;
        double factor;
    } units[] = {{"in", 96}, {"mm", 96 / 25.4}, {"cm", 96 / 2.54}, {"pt", 96.0 / 72}, {"pc", 16}, {"%", whole / 100}, {"px", 1}};
    for (const auto& unit : units)
    {
        if (std::strncmp (at, unit.name, std::strlen (unit.name)) != 0)
            continue;
        pixels *= unit.factor;
        at += std::strlen (unit.name);
        break;
    }
    return true;
}

bool SvgCursor::Group (double* values, int count)
{
    // Stops at the first failure; the values before it are set and the cursor stays behind them.
    return std::all_of (values, values + count, [this] (double& value) { return Number (value); });
}

double svgLength (const juce::String& text, double whole)
{
    double pixels = 0;
    return SvgCursor (text.toRawUTF8()).Length (pixels, whole) ? pixels : 0;
}

juce::Colour svgColour (const juce::String& text)
{
    if (text.startsWithChar ('#'))
    {
        // Up to three digits are one per channel and times 17: "#f80" gives 255, 136, 0 like
        // "#ff8800". Missing digits are 0, those after the sixth are ignored.
        const auto digits = text.substring (1).initialSectionContainingOnly ("0123456789abcdefABCDEF").substring (0, 6);
        const int perChannel = digits.length() > 3 ? 2 : 1;
        const auto channel = [&] (int index)
        {
            const int value =
                digits.paddedRight ('0', 6).substring (index * perChannel, (index + 1) * perChannel).getHexValue32();
            return juce::uint8 (perChannel == 2 ? value : value * 17);
        };
        return {channel (0), channel (1), channel (2)};
    }
    const int open = text.indexOfChar ('('), close = text.indexOfChar (open + 1, ')');
    if (text.startsWith ("rgb") && open > 2 && close > open)
    {
        auto items = juce::StringArray::fromTokens (text.substring (open + 1, close), ",", {});
        items.trim();
        items.removeEmptyStrings();
        // The first item decides for all three: "20%" gives 51. An item that isn't there reads as
        // 0, and a fourth one, the opacity, is ignored.
        const bool isPercent = items[0].containsChar ('%');
        const auto channel = [&] (int index) {
            return juce::uint8 (isPercent ? juce::roundToInt (items[index].getDoubleValue() * 2.55) : items[index].getIntValue());
        };
        return {channel (0), channel (1), channel (2)};
    }
    return juce::Colours::findColourForName (text, juce::Colour());
}

juce::AffineTransform svgTransform (const juce::String& text)
{
    juce::AffineTransform all;
    for (SvgCursor cursor (text.toRawUTF8()); cursor.Peek() != 0;)
    {
        juce::String name;
        // Peek passes over blanks and commas, so those between two transforms don't get into the
        // name. A name without a bracket ends the list.
        for (; cursor.Peek() != 0 && cursor.Peek() != '('; cursor.Skip())
            name += cursor.Peek();
        if (cursor.Peek() == 0)
            break;
        cursor.Skip();
        float v[6] = {};
        int count = 0;
        for (double value; count < 6 && cursor.Number (value); ++count)
            v[count] = float (value);
        // Leaves out what is no number and any beyond the sixth, so that the next name starts
        // cleanly behind the bracket.
        while (cursor.Peek() != 0 && cursor.Peek() != ')')
            cursor.Skip();
        if (cursor.Peek() == ')')
            cursor.Skip();

        const float angle = juce::degreesToRadians (v[0]);
        juce::AffineTransform one;
        if (name.equalsIgnoreCase ("matrix"))
            one = {v[0], v[2], v[4], v[1], v[3], v[5]};
        else if (name.equalsIgnoreCase ("translate"))
            one = juce::AffineTransform::translation (v[0], v[1]);
        else if (name.equalsIgnoreCase ("scale"))
            one = juce::AffineTransform::scale (v[0], count > 1 ? v[1] : v[0]);
        else if (name.equalsIgnoreCase ("rotate"))
            one = juce::AffineTransform::rotation (angle, v[1], v[2]);
        else if (name.equalsIgnoreCase ("skewX"))
            one = juce::AffineTransform::shear (std::tan (angle), 0);
        else if (name.equalsIgnoreCase ("skewY"))
            one = juce::AffineTransform::shear (0, std::tan (angle));
        // With "translate(10) scale(2)" a point at x = 1 goes to 2 and then to 12. An unknown name
        // leaves `one` without effect.
        all = one.followedBy (all); // the last one acts first
    }
    return all;
}

namespace
{
// Positions stay double while relative commands add up; they become float only on their way into
// the path.
struct Point
{
    double x = 0, y = 0;
    Point operator+ (const Point& p) const { return {x + p.x, y + p.y}; }
    Point MirroredAt (const Point& p) const { return {2 * p.x - x, 2 * p.y - y}; }
    operator juce::Point<float>() const { return {float (x), float (y)}; }
};

// Continues the path to `to`, on an ellipse that is turned by `phi`: from the angle `start` on, over the angle `sweep`. The
// toolkit's own ellipses and arcs are made for the display: they aren't round enough to cut.
void drawRound (juce::Path& path, const Point& centre, double rx, double ry, double phi, double start, double sweep,
                const Point& to)
{
    // In quarters: shorter pieces of a small circle would become straight lines. Rounding may make an arc a little longer.
    const int pieces = std::max (1, int (std::ceil (std::abs (sweep) / (pi / 2) - 0.01)));
    // The handle is the usual length for a Bézier curve along a circle, about 0.5523 radii for a
    // quarter. It takes the sign of the sweep, so the same formula serves both directions.
    const double step = sweep / pieces, handle = 4.0 / 3 * std::tan (step / 4);
    const auto point = [&] (double angle, double along) // along the tangent
    {
        const double x = rx * (std::cos (angle) - along * std::sin (angle)),
                     y = ry * (std::sin (angle) + along * std::cos (angle));
        return centre + Point{x * std::cos (phi) - y * std::sin (phi), x * std::sin (phi) + y * std::cos (phi)};
    };
    for (int i = 1; i <= pieces; ++i)
    {
        const double end = start + i * step;
        // The last piece ends at `to` itself, not at a computed point, so that rounding leaves no
        // gap before the next command.
        path.cubicTo (point (end - step, handle), point (end, -handle), i < pieces ? point (end, 0) : to);
    }
}

// From the end points of an elliptical arc to its centre, as the standard's implementation notes have it.
void addArc (juce::Path& path, const Point& from, const Point& to, double rx, double ry, double degrees, bool isLarge,
             bool isClockwise)
{
    rx = std::abs (rx);
    ry = std::abs (ry);
    // Without a radius or a distance between the ends there is no ellipse to find, and dividing by
    // the radii or by `half` would fail; a line is drawn instead.
    if (rx > 0 && ry > 0 && (from.x != to.x || from.y != to.y))
    {
        const double phi = degrees * pi / 180, c = std::cos (phi), s = std::sin (phi);
        const double hx = (from.x - to.x) / 2, hy = (from.y - to.y) / 2;
        const double x = (c * hx + s * hy) / rx, y = (c * hy - s * hx) / ry; // where the ellipse is a unit circle
        const double half = x * x + y * y;
        // From (0, 0) to (10, 0) with radii of 3, `half` is 25 / 9 and both radii grow to 5. The
        // centre then lies midway; x and y needn't be scaled along, as only their direction counts
        // for the angles below.
        if (half > 1) // too small to reach both ends
        {
            rx *= std::sqrt (half);
            ry *= std::sqrt (half);
        }
        // Two ellipses pass through both ends; the sign picks the one that suits the flags. From
        // (0, 0) to (10, 0) with radii of 7.07, small and clockwise, `half` is 0.5 and `side` 1,
        // so the centre is (5, 5) and the sweep 90 degrees.
        const double side = (isLarge == isClockwise ? -1 : 1) * (half < 1 ? std::sqrt ((1 - half) / half) : 0);
        const double cx = side * y, cy = -side * x;
        const double start = std::atan2 (y - cy, x - cx), end = std::atan2 (-y - cy, -x - cx);
        // The difference of two angles may go the wrong way round; a full turn more or less gives
        // it the sign that the flag asks for. Growing angles are clockwise, since y points down.
        double sweep = end - start;
        if (isClockwise && sweep < 0)
            sweep += 2 * pi;
        else if (! isClockwise && sweep > 0)
            sweep -= 2 * pi;
        const Point centre{(from.x + to.x) / 2 + c * cx * rx - s * cy * ry, (from.y + to.y) / 2 + s * cx * rx + c * cy * ry};
        drawRound (path, centre, rx, ry, phi, start, sweep, to);
    }
    else
        path.lineTo (to);
}

// One path attribute, command by command.
class PathReader
{
public:
    explicit PathReader (const char* data) : cursor (data) {}

    juce::Path Read()
    {
        while (const char c = cursor.Peek())
        {
            if (std::strchr ("MmLlHhVvCcSsQqTtAaZz", c) != nullptr)
            {
                command = char (std::toupper (c));
                isRelative = c != command;
                cursor.Skip();
            }
            else if (command == 0)
            {
                break;
            }
            // Run may already set the command for the numbers to follow, but a smooth curve has to
            // know which one was really drawn.
            const char done = command;
            // A failed command draws nothing; going on by one character gets past what can't be
            // read, where the loop would otherwise stand still.
            if (! Run() && cursor.Peek() != 0)
                cursor.Skip();
            previous = done;
        }
        return path;
    }

private:
    bool Points (Point* points, int count)
    {
        for (int i = 0; i < count; ++i)
        {
            double xy[2];
            if (! cursor.Group (xy, 2))
                return false;
            // `last` changes only after the whole command, so all points of a relative curve count
            // from where it began.
            points[i] = Point{xy[0], xy[1]} + (isRelative ? last : Point());
        }
        return true;
    }

    // strchr also finds the 0 that ends `commands`, so a `previous` of 0 has to be ruled out
    // first.
    bool Follows (const char* commands) const { return previous != 0 && std::strchr (commands, previous) != nullptr; }

    bool Run()
    {
        Point p[3];
        double v[3];
        switch (command)
        {
            case 'M':
                if (! Points (p, 1))
                    return false;
                path.startNewSubPath (p[0]);
                start = last = p[0];
                command = 'L'; // further points are lines
                return true;
            case 'L':
                if (! Points (p, 1))
                    return false;
                path.lineTo (last = p[0]);
                return true;
            case 'H':
            case 'V':
            {
                if (! cursor.Number (v[0]))
                    return false;
                double& moved = command == 'H' ? last.x : last.y;
                moved = v[0] + (isRelative ? moved : 0);
                path.lineTo (last);
                return true;
            }
            case 'C':
            case 'S':
            case 'Q':
            case 'T':
            {
                // The smooth ones leave their first control point out.
                const bool isCubic = command == 'C' || command == 'S', isSmooth = command == 'S' || command == 'T';
                const int count = isCubic ? 3 : 2;
                if (! Points (p + isSmooth, count - isSmooth))
                    return false;
                // After another kind of command there is nothing to mirror, and the control point
                // falls on the current point. Otherwise a control point (2, 3) before (5, 5)
                // continues as (8, 7).
                if (isSmooth)
                    p[0] = Follows (isCubic ? "CS" : "QT") ? control.MirroredAt (last) : last;
                if (isCubic)
                    path.cubicTo (p[0], p[1], p[2]);
                else
                    path.quadraticTo (p[0], p[1]);
                control = p[count - 2];
                last = p[count - 1];
                return true;
            }
            case 'A':
            {
                bool isLarge, isClockwise;
                if (! cursor.Group (v, 3) || ! cursor.Flag (isLarge) || ! cursor.Flag (isClockwise) || ! Points (p, 1))
                    return false;
                addArc (path, last, p[0], v[0], v[1], v[2], isLarge, isClockwise);
                last = p[0];
                return true;
            }
            default: // Z
                path.closeSubPath();
                last = start;
                // Numbers after Z begin a new outline. Z itself reads nothing and always succeeds,
                // so if it stayed the command, a stray character would be met forever.
                command = 'M';
                return true;
        }
    }

    SvgCursor cursor;
    juce::Path path;
    char command = 0, previous = 0;
    bool isRelative = false;
    Point start, last, control;
};
}

juce::Path svgEllipse (double cx, double cy, double rx, double ry)
{
    juce::Path path;
    const Point top{cx, cy - ry};
    path.startNewSubPath (top);
    // Four quarters from the top and back to exactly this point, so closing adds no short line.
    drawRound (path, {cx, cy}, rx, ry, 0, -pi / 2, 2 * pi, top);
    path.closeSubPath();
    return path;
}

juce::Path svgPath (const juce::String& data)
{
    return PathReader (data.toRawUTF8()).Read();
}
