#include "ui/tooltable/ToolPictures.h"

#include "settings/Settings.h"
#include "ui/tooltable/ToolFields.h"
#include "ui/widgets/LookAndFeel.h"

#include <juce_gui_basics/juce_gui_basics.h>

// A tool hangs from y = 0, its axis at x = 0, and ends at y = 200. The shank is a rectangle, below it the shape begins.
namespace
{
constexpr float tip = 200, holder = 30; // the end of the tool, and that of what holds it

enum class Edges
{
    None,
    Straight,
    Twisted,
    Thread
};

struct Shape
{
    int type;
    float shank, cutter; // half widths
    float top;           // of the cutting part
    const char* body;    // SVG paths
    const char* inserts;
    Edges edges;
};

// clang-format off
constexpr Shape shapes[] = {
    {EndMill, 16, 16, 110, "M-16 110H16V200H-16Z", "", Edges::Twisted},
    {SerratedMill, 16, 16, 110, "M-16 110H16L14 114 16 118 14 122 16 126 14 130 16 134 14 138 16 142 14 146 16 150 14 154 16 158 14 162 16 166 14 170 16 174 14 178 16 182 14 186 16 190V200H-16V190L-14 186-16 182-14 178-16 174-14 170-16 166-14 162-16 158-14 154-16 150-14 146-16 142-14 138-16 134-14 130-16 126-14 122-16 118-14 114Z", "", Edges::Twisted},
    {BullNose, 16, 16, 110, "M-16 110H16V190A10 10 0 0 1 6 200H-6A10 10 0 0 1-16 190Z", "", Edges::Twisted},
    {BallNose, 16, 16, 110, "M-16 110H16V184A16 16 0 0 1-16 184Z", "", Edges::Twisted},
    {Lollipop, 16, 16, 168, "M-16 110L-6 122V169A16 16 0 1 0 6 169V122L16 110Z", "", Edges::Straight},
    {Chamfer, 16, 16, 120, "M-16 120H16V150L4 200H-4L-16 150Z", "", Edges::Straight},
    {VBit, 16, 16, 120, "M-16 120H16V145L0 200-16 145Z", "", Edges::Straight},
    {DoveTail, 16, 24, 160, "M-16 110L-9 120V160L-24 200H24L9 160V120L16 110Z", "", Edges::Straight},
    {SlotMill, 16, 34, 184, "M-16 110L-8 120V184H-34V200H34V184H8V120L16 110Z", "", Edges::Straight},
    {ThreadMill, 16, 16, 140, "M-16 110L-9 120V140H-16V200H16V140H9V120L16 110Z", "", Edges::Thread},
    {InsertMill, 16, 24, 172, "M-16 100L-22 112V196H22V112L16 100Z", "M-24 176H-11V200H-24ZM24 176H11V200H24Z", Edges::None},
    {FaceMill, 16, 40, 178, "M-16 130V148H-36L-38 196H38L36 148H16V130Z", "M-40 182H-27V200H-40ZM40 182H27V200H40ZM-7 182H7V200H-7Z", Edges::None},
    {TwistDrill, 14, 14, 80, "M-14 80H14V192L0 200-14 192Z", "", Edges::Twisted},
    {InsertDrill, 20, 17, 90, "M-20 80L-16 90V194H16V90L20 80Z", "M-17 185H-2V197H-17ZM17 188H0V200H17Z", Edges::Straight},
    {CenterDrill, 14, 14, 130, "M-14 130H14V164L5 182V195L0 200-5 195V182L-14 164Z", "", Edges::Straight},
    {SpotDrill, 14, 14, 120, "M-14 120H14V186L0 200-14 186Z", "", Edges::Twisted},
    {SpadeDrill, 14, 20, 150, "M-14 110L-9 118V150H-20V188L0 200 20 188V150H9V118L14 110Z", "M-20 158V188L0 200 20 188V158Z", Edges::None},
    {GunDrill, 16, 9, 50, "M-16 44L-9 50V190L3 200 9 194V50L16 44Z", "", Edges::Straight},
    {Reamer, 13, 13, 110, "M-13 110H13V194L9 200H-9L-13 194Z", "", Edges::Straight},
    {TapCut, 13, 13, 120, "M-13 120H13V182L8 200H-8L-13 182Z", "", Edges::Thread},
    {Bore, 14, 22, 180, "M-14 60H14V198H-14Z", "M6 184H22V197H6Z", Edges::None},
    {TurnExternal, 16, 16, 180, "M-16 60H16V186H-8L-16 176Z", "M-24 184L-4 176 6 192-18 200Z", Edges::None},
    {TurnInternal, 10, 10, 180, "M-10 60H10V196H-10Z", "M2 180L22 186 18 200 0 196Z", Edges::None},
    {TurnGrooveExternal, 16, 16, 180, "M-16 60H16V182H-16Z", "M-14 174H-5V200H-14Z", Edges::None},
    {TurnGrooveInternal, 10, 10, 180, "M-10 60H10V200H-10Z", "M4 186H26V194H4Z", Edges::None},
    {TurnThreadExternal, 16, 16, 180, "M-16 60H16V182H-16Z", "M-18 174H6L-6 200Z", Edges::None},
    {TurnThreadInternal, 10, 10, 180, "M-10 60H10V200H-10Z", "M4 176V200L26 188Z", Edges::None},
    {ToolProbe, 10, 8, 60, "M-22 50H22V116L8 128H3V190H-3V128H-8L-22 116Z", "M-8 192A8 8 0 1 0 8 192A8 8 0 1 0-8 192Z", Edges::None},
};
// clang-format on

const Shape* shapeOf (int type)
{
    const int drawn = type == ParabolicDrill ? TwistDrill : type == AnnularCutter ? Reamer : type == TapForm ? TapCut : type;
    const auto found =
        std::find_if (std::begin (shapes), std::end (shapes), [drawn] (const Shape& s) { return s.type == drawn; });
    return found != std::end (shapes) ? found : nullptr;
}

void drawEdges (juce::Graphics& g, const Shape& shape, const juce::Path& body, const juce::AffineTransform& place)
{
    const juce::Graphics::ScopedSaveState state (g);
    g.reduceClipRegion (body, place);
    const float side = shape.cutter, step = shape.edges == Edges::Thread ? 8.0f : 24.0f;
    const float rise = shape.edges == Edges::Thread ? 2.0f : 30.0f;
    juce::Path edges;
    if (shape.edges == Edges::Straight)
        for (const float x : {-0.4f, 0.3f})
            edges.addLineSegment ({x * side, shape.top, x * side, tip}, 1.5f);
    else
        for (float y = shape.top; y < tip + rise; y += step)
            edges.addLineSegment ({-side, y, side, y - rise}, 2.0f);
    g.setColour (juce::Colour (0xff505860));
    g.fillPath (edges, place);
}

void drawTool (juce::Graphics& g, const Shape& shape, const juce::AffineTransform& place)
{
    const auto across = [&] (juce::Colour edge, juce::Colour middle)
    {
        juce::ColourGradient round (edge, juce::Point<float> (-30, 0).transformedBy (place), edge,
                                    juce::Point<float> (30, 0).transformedBy (place), false);
        round.addColour (0.4, middle);
        g.setGradientFill (round);
    };
    const auto body = juce::Drawable::parseSVGPath (shape.body), inserts = juce::Drawable::parseSVGPath (shape.inserts);
    juce::Path shank;
    shank.addRectangle (-shape.shank, 0, 2 * shape.shank, body.getBounds().getY());

    across (juce::Colour (0xff606870), juce::Colour (0xffc0c8d0));
    g.fillPath (shank, place);
    across (juce::Colour (0xff8890a0), juce::Colour (0xfff0f4f8));
    g.fillPath (body, place);
    if (shape.edges != Edges::None)
        drawEdges (g, shape, body, place);
    g.setColour (juce::Colour (0xffe0b040));
    g.fillPath (inserts, place);
}

// ---- Dimensions ----

struct Dimension
{
    const char* letters; // as behind the units of the field
    void (*draw) (juce::Graphics&, const Shape&, const juce::String& letters);
};

constexpr float scale = 1.15f, axis = 102, top = 34;

float toX (float x)
{
    return axis + x * scale;
}

float toY (float y)
{
    return top + y * scale;
}

void drawArrow (juce::Graphics& g, juce::Point<float> from, juce::Point<float> to)
{
    juce::Path arrow;
    arrow.addArrow ({from, to}, 1.0f, 6.0f, 7.0f);
    g.fillPath (arrow);
}

void drawLetters (juce::Graphics& g, const juce::String& letters, float x, float y)
{
    g.drawText (letters, juce::Rectangle<float> (30, 16).withCentre ({x, y}), juce::Justification::centred, false);
}

void drawHeight (juce::Graphics& g, const juce::String& letters, float x, float side, float from, float to)
{
    const float y1 = toY (from), y2 = toY (to), middle = (y1 + y2) / 2;
    for (const float y : {y1, y2})
        g.drawLine (toX (side), y, x + (x > axis ? 4.0f : -4.0f), y, 0.6f);
    drawArrow (g, {x, middle - 9}, {x, y1});
    drawArrow (g, {x, middle + 9}, {x, y2});
    drawLetters (g, letters, x, middle);
}

// Between two arrows from outside
void drawWidth (juce::Graphics& g, const juce::String& letters, float y, float half, float from)
{
    for (const float side : {-1.0f, 1.0f})
    {
        const float x = toX (side * half);
        g.drawLine (x, toY (from), x, y + 4, 0.6f);
        drawArrow (g, {x + side * 16, y}, {x, y});
    }
    drawLetters (g, letters, toX (half) + 28, y);
}

const Dimension dimensions[] = {
    {"TL", [] (auto& g, const Shape& s, auto& letters) { drawHeight (g, letters, 187, s.shank, 0, tip); }},
    {"SL", [] (auto& g, const Shape& s, auto& letters) { drawHeight (g, letters, 28, -s.shank, holder, tip); }},
    {"SD", [] (auto& g, const Shape& s, auto& letters) { drawWidth (g, letters, 18, s.shank, 0); }},
    {"FL", [] (auto& g, const Shape& s, auto& letters) { drawHeight (g, letters, 164, s.cutter, s.top, tip); }},
    {"D", [] (auto& g, const Shape& s, auto& letters) { drawWidth (g, letters, 284, s.cutter, tip); }},
    {"R",
     [] (auto& g, const Shape& s, auto& letters)
     {
         const juce::Point<float> corner (toX (-s.cutter), toY (tip));
         drawArrow (g, corner.translated (-16, 16), corner.translated (2, -2));
         drawLetters (g, letters, corner.x - 22, corner.y + 22);
     }},
    {"Z", [] (auto& g, const Shape& s, auto& letters) { drawHeight (g, letters, 140, s.cutter, tip - 2 * s.cutter, tip); }},
};
}

juce::Image getToolPicture (int toolType)
{
    constexpr int size = 80;
    const auto* shape = shapeOf (toolType);
    if (shape == nullptr)
        return {};
    juce::Image image (juce::Image::ARGB, size, size, true);
    juce::Graphics g (image);
    constexpr float zoom = 0.62f;
    drawTool (g, *shape, juce::AffineTransform::scale (zoom).translated (size / 2, size - 3 - tip * zoom));
    return image;
}

juce::Image getToolDrawing (int toolType)
{
    const auto* shape = shapeOf (toolType == SerratedMill ? EndMill : toolType);
    if (shape == nullptr || turningTools.Has (toolType))
        return {};
    juce::Image image (juce::Image::ARGB, 200, 300, true);
    juce::Graphics g (image);
    drawTool (g, *shape, juce::AffineTransform::scale (scale).translated (axis, top));

    g.setColour (juce::Colour (Settings().uiColorText));
    g.setFont (makeFont (13.0f));
    for (const auto& field : parameterFields())
        for (const auto& dimension : dimensions)
            if (field.IsShownFor (toolType) &&
                juce::String::fromUTF8 (field.units).endsWith ("(" + juce::String (dimension.letters) + ")"))
                dimension.draw (g, *shape, dimension.letters);
    return image;
}
