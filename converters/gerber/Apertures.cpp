#include "converters/gerber/Apertures.h"

#include "core/NumberText.h"

namespace Gerber
{
namespace
{
Outline makeRectangle (double width, double height)
{
    const double x = width / 2, y = height / 2;
    return {{-x, -y}, {-x, y}, {x, y}, {x, -y}};
}

// Two half circles and the straight lines between them
Outline makeOval (double width, double height, double tolerance)
{
    const double radius = std::min (width, height) / 2, reach = std::abs (width - height) / 2;
    Outline oval = makeCircle ({}, radius, tolerance);
    if (reach == 0)
        return oval;
    const size_t count = oval.size(), half = count / 2;
    Outline result;
    for (size_t i = 0; i < count + 2; ++i)
    {
        const bool second = i > half;
        const Point p = oval[(second ? i - 1 : i) % count];
        const double along = p.y + (second ? -reach : reach);
        result.push_back (width > height ? Point (along, p.x) : Point (p.x, along));
    }
    return result;
}
}

Outline makeCircle (Point centre, double radius, double tolerance)
{
    constexpr double fewest = 12;
    const double step = std::acos (1 - tolerance / radius);
    const double count = step > 0 ? std::ceil (juce::MathConstants<double>::twoPi / step) : fewest;
    Outline circle (size_t (juce::jlimit (fewest, double (mostPoints), count)));
    for (size_t i = 0; i < circle.size(); ++i)
    {
        const double angle = juce::MathConstants<double>::twoPi * double (i) / double (circle.size());
        circle[i] = centre + Point (radius * std::cos (angle), radius * std::sin (angle));
    }
    return circle;
}

std::optional<Aperture> makeAperture (char shape, const std::vector<double>& modifiers, const Drawing& drawing)
{
    const auto get = [&] (size_t i) { return i < modifiers.size() ? modifiers[i] : 0.0; };
    const auto getLength = [&] (size_t i) { return get (i) * drawing.mmPerUnit; };
    const double t = drawing.tolerance, size = getLength (0);
    Aperture aperture;
    size_t hole = 1; // the first of its modifiers
    double turned = 0;
    switch (shape)
    {
        case 'C':
            aperture.kind = Aperture::Circle;
            aperture.flash.push_back ({makeCircle ({}, size / 2, t)});
            aperture.draw = makeCircle ({}, size / 2, t);
            break;
        case 'R':
        {
            const double height = modifiers.size() > 1 ? getLength (1) : size;
            aperture.kind = Aperture::Rectangle;
            aperture.flash.push_back ({makeRectangle (size, height)});
            if (height > 0)
                aperture.draw = makeRectangle (size, height);
            hole = 2;
            break;
        }
        case 'O':
            if (modifiers.size() < 2)
                return {};
            aperture.kind = Aperture::Oval;
            aperture.flash.push_back ({makeOval (size, getLength (1), t)});
            aperture.draw = makeCircle ({}, size / 2, t);
            hole = 2;
            break;
        case 'P':
        {
            const double corners = get (1);
            if (! (corners >= 3 && corners <= mostPoints))
                return {};
            aperture.kind = Aperture::Polygon;
            turned = juce::degreesToRadians (get (2));
            Outline polygon;
            for (int i = 0; i < int (corners); ++i)
                polygon.push_back (
                    Point (size / 2, 0).rotatedAboutOrigin (juce::MathConstants<double>::twoPi * i / int (corners) + turned));
            aperture.flash.push_back ({polygon});
            aperture.draw = makeCircle ({}, size / 2, t);
            hole = 3;
            break;
        }
        default: return {};
    }
    if (! (size > 0))
        aperture.draw.clear();

    const double width = getLength (hole), height = getLength (hole + 1);
    if (width > 0)
        aperture.hole = height > 0 ? makeRectangle (width, height) : makeCircle ({}, width / 2, t);
    for (auto& point : aperture.hole)
        point = point.rotatedAboutOrigin (turned);
    return aperture;
}

double parseNumber (const std::string& text)
{
    double value = 0;
    return text.empty() || parseDoubleStrict (text, &value) ? value : std::numeric_limits<double>::quiet_NaN();
}
}
