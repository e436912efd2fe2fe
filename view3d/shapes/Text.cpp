/*
 * Turns short texts into line segments and draws them from one buffer. SetText spreads the
 * characters about the anchor and lets AddGlyph append the strokes of each to a common list, which
 * then replaces the old buffer. AddGlyph reads the strokes from a table of strings, and Draw shows
 * the result with the line width stored by SetText.
 */
#include "view3d/shapes/Text.h"

using namespace juce::gl;

namespace
{
// Strokes through points in steps of a sixth of the size around the middle: x from -2 to 2, y from -3 to 3.
struct Glyph
{
    char code;
    const char* strokes;
};

// A space between two points draws on to the next, a semicolon lifts the pen. The reader skips
// exactly one character between points, so a second space or a trailing one would upset it. 'T'
// has two strokes of one segment each and so gives four vertices.
const Glyph glyphs[] = {
    {'*', "-1,-1 1,1;1,-1 -1,1"},
    {'0', "-2,-2 -1,-3 1,-3 2,-2 2,2 1,3 -1,3 -2,2 -2,-2"},
    {'1', "-1,2 0,3 0,-3;-1,-3 1,-3"},
    {'2', "-2,2 -1,3 1,3 2,2 2,1 -2,-3 2,-3"},
    {'3', "-2,2 -1,3 1,3 2,2 2,1 1,0 0,0;1,0 2,-1 2,-2 1,-3 -1,-3 -2,-2"},
    {'4', "2,0 -2,0 1,3 1,-3"},
    {'5', "2,3 -2,3 -2,0 0,1 1,1 2,0 2,-2 1,-3 -1,-3 -2,-2"},
    {'6', "-2,0 1,0 2,-1 2,-2 1,-3 -1,-3 -2,-2 -2,0 0,2 2,3"},
    {'7', "-2,3 2,3 2,2 -2,-2 -2,-3"},
    {'8', "-2,2 -1,3 1,3 2,2 2,1 1,0 -1,0;1,0 2,-1 2,-2 1,-3 -1,-3 -2,-2 -2,-1 -1,0 -2,1 -2,2"},
    {'9', "-2,-2 -1,-3 1,-3 2,-2 2,2 1,3 -1,3 -2,2 -2,1 -1,0 2,0"},
    {'A', "-2,-3 -2,2 -1,3 1,3 2,2 2,-3;-2,0 2,0"},
    {'B', "-2,3 1,3 2,2 2,1 1,0 -2,0;1,0 2,-1 2,-2 1,-3 -2,-3 -2,3"},
    {'C', "2,2 1,3 -1,3 -2,2 -2,-2 -1,-3 1,-3 2,-2"},
    {'G', "2,2 1,3 -1,3 -2,2 -2,-2 -1,-3 1,-3 2,-2 2,0 0,0"},
    {'L', "-2,3 -2,-3 2,-3"},
    {'P', "-2,-3 -2,3 1,3 2,2 2,0 1,-1 -2,-1"},
    {'S', "-2,-2 -1,-3 1,-3 2,-2 2,-1 1,0 -1,0 -2,1 -2,2 -1,3 1,3 2,2"},
    {'T', "0,3 0,-3;-2,3 2,3"},
    {'U', "-2,3 -2,-2 -1,-3 1,-3 2,-2 2,3"},
    {'V', "-2,3 -2,0 0,-3 2,0 2,3"},
    {'W', "-2,3 -2,0 -1,-3 0,0 1,-3 2,0 2,3"},
    {'X', "-2,-3 2,3;2,-3 -2,3"},
    {'Y', "0,-3 0,0 -2,2 -2,3;0,0 2,2 2,3"},
    {'Z', "-2,3 2,3 2,2 -2,-2 -2,-3 2,-3"},
};
// Stands for every character the table lacks, a space or a small letter included.
const char* const box = "-1,-1 1,-1 1,1 -1,1 -1,-1";

const char* strokesOf (char code)
{
    const auto* found = std::find_if (std::begin (glyphs), std::end (glyphs), [code] (const Glyph& g) { return g.code == code; });
    return found != std::end (glyphs) ? found->strokes : box;
}
}

void GLTextCls::AddGlyph (std::vector<ColorVertexStruct>& lines, char code, const VECTOR& anchor, juce::Colour colour, float size)
{
    const double step = size / 6.0;
    const auto add = [&] (double x, double y)
    {
        lines.emplace_back (static_cast<float> (anchor.X + x), static_cast<float> (anchor.Y + y), static_cast<float> (anchor.Z),
                            colour);
    };
    if (code == '+')
    {
        // The plus is made of two lines a third of the size long. The level one lies 0.01 above
        // the middle, whatever the size.
        constexpr double aboveMiddle = 0.01;
        add (-step, aboveMiddle);
        add (step, aboveMiddle);
        add (0, -step);
        add (0, step);
        return;
    }

    const char* next = strokesOf (code);
    const auto readPoint = [&next]
    {
        char* end;
        // The first strtol stops at the comma, and end + 1 steps over it. The declarators are
        // evaluated from left to right, so y may use the end that x has set. Afterwards next
        // stands on the separator or on the final zero, which ends the loop below.
        const auto x = std::strtol (next, &end, 10), y = std::strtol (end + 1, &end, 10);
        next = end;
        return std::pair{static_cast<double> (x), static_cast<double> (y)};
    };
    for (auto from = readPoint(); *next != 0;)
    {
        const bool newStroke = *next++ == ';';
        const auto to = readPoint();
        if (! newStroke)
        {
            // GL_LINES takes its vertices in pairs, so a point inside a stroke is added twice, as
            // the end of one segment and the start of the next.
            add (from.first * step, from.second * step);
            add (to.first * step, to.second * step);
        }
        from = to;
    }
}

void GLTextCls::SetText (const juce::String& text, const VECTOR& anchor, juce::Colour colour, float size, float lineWidth)
{
    std::vector<ColorVertexStruct> lines;
    for (int i = 0; i < text.length(); ++i)
    {
        // Keeps the middle of the text on the anchor: at size 6, three characters stand at -6, 0
        // and 6, two at -3 and 3.
        const double offset = (i - (text.length() - 1) * 0.5) * size;
        AddGlyph (lines, static_cast<char> (text[i]), anchor + VECTOR (offset, 0.0, 0.0), colour, size);
    }
    buffers.clear();
    // An empty text leaves no buffer, so nothing of the earlier text stays.
    if (! lines.empty())
        buffers.push_back (GLBufferStruct::Create (GL_LINES, lines));
    width = lineWidth;
}

void GLTextCls::Draw() const
{
    glDisable (GL_LIGHTING);
    glPolygonMode (GL_FRONT_AND_BACK, GL_LINE);
    glLineSize (width);
    buffers.Draw();
}
