/*
 * Keeps the tool path in GL buffers, one for each block of the vertex store, and draws it with its
 * completed part, selection and hovered line. Upload has to run before there is anything to draw,
 * and again after the store changes. Pick finds the line under a pixel and leaves it in hoverLine,
 * which DrawSelected and DrawHover then use. Line numbers become vertex spans in AddSpans, and
 * SplitByBlock turns these into strips with indices local to each buffer. The store's lock is
 * taken around the searches in it, not around the drawing of highlights.
 */
#include "view3d/render/Toolpath.h"

#include "settings/Settings.h"
#include "view3d/Vertices.h"
#include "view3d/shapes/Strips.h"

using namespace juce::gl;

namespace
{
constexpr int blockSize = GCode_Vertices::blockSize;
constexpr float highlightWidth = 4; // wider than the path

// Keeps the bits of the colour's alpha that the mask has.
uint32_t translucent (uint32_t argb, uint32_t alphaMask)
{
    return toMemoryOrder (argb & (alphaMask << 24 | 0xffffff));
}

VECTOR pointOf (const float* axes)
{
    return {axes[0], axes[1], axes[2]};
}
}

// One enabled axis is enough to show the whole group.
bool isGroupShown (const SettingsStruct& s, int group)
{
    const int* enabled = s.ui3DAxisEnabled + 3 * group;
    return enabled[0] != 0 || enabled[1] != 0 || enabled[2] != 0;
}

ToolpathRendererCls::ToolpathRendererCls (const SettingsStruct& s, const GCode_Vertices& store) : settings (s), vertices (store)
{
}

// The cached strips hold indices into the blocks, so they must go with them. With selectedRows
// empty, the next DrawSelected that has rows and blocks computes them afresh.
void ToolpathRendererCls::Clear()
{
    blocks.clear();
    skins.clear();
    selectedRows.clear();
    selectedStrips.clear();
    selectedHoverStrips.clear();
}

void ToolpathRendererCls::Upload()
{
    Clear();
    for (int i = 0; i < vertices.GetBlockCount(); ++i)
    {
        int count;
        const auto* block = vertices.GetBlock (i, &count);
        blocks.push_back (GLBufferStruct::CreateToolpath (block, count));
        if (settings.ui3DAxisLink != 0 && count > 3)
            BuildSkin (block, count);
    }
}

// False when the link was switched on after an Upload that built no skins, so another Upload is
// needed. A first block of up to 3 vertices counts as complete, because Upload makes no skin for
// that size.
bool ToolpathRendererCls::IsComplete() const
{
    return settings.ui3DAxisLink == 0 || ! skins.empty() || blocks.empty() || blocks.front().GetVertexCount() <= 3;
}

// A strip of triangles between the wire's two ends.
void ToolpathRendererCls::BuildSkin (const GCodeVertexStruct* path, int count)
{
    std::vector<VECTOR> points;
    points.reserve (static_cast<size_t> (count) * 2);
    for (int i = 0; i < count; ++i)
    {
        // Entries 6 to 8 and 0 to 2 of the same vertex are the wire's ends. Alternating them makes
        // each new pair extend the strip by two triangles.
        points.push_back (pointOf (path[i].axis + 6));
        points.push_back (pointOf (path[i].axis));
    }
    std::vector<NormalVertexStruct> skin (points.size());
    for (size_t i = 0; i < points.size(); ++i)
    {
        const auto& p = points[i];
        const float position[] = {static_cast<float> (p.X), static_cast<float> (p.Y), static_cast<float> (p.Z)};
        std::copy (std::begin (position), std::end (position), skin[i].position);
        if (i < 3)
            continue;
        const auto n = VECTOR::Cross (points[i - 1] - p, points[i - 2] - p).Normalized (1);
        // Later triangles overwrite the normals they share with earlier ones, so a vertex keeps
        // that of the last triangle using it: vertex 5 ends with the one from 5, 6 and 7.
        for (size_t k = i - 2; k <= i; ++k)
        {
            skin[k].normal[0] = static_cast<float> (n.X);
            skin[k].normal[1] = static_cast<float> (n.Y);
            skin[k].normal[2] = static_cast<float> (n.Z);
        }
    }
    skins.push_back (GLBufferStruct::CreateLit (GL_TRIANGLE_STRIP, skin, {}));
}

void ToolpathRendererCls::DrawInBlock (size_t block, const StripList& strips, uint32_t colour, float width,
                                       const GroupOffsets& offsets, bool lineNumbers) const
{
    if (blocks[block].GetVertexBuffer() == 0 || strips.first.empty())
        return;
    // The line number is read in place of the colour, from the same buffer, so picking needs no
    // second copy of the path.
    const auto colourOffset = lineNumbers ? offsetof (GCodeVertexStruct, line) : offsetof (GCodeVertexStruct, colour);
    const StripSource source{blocks[block].GetVertexBuffer(), sizeof (GCodeVertexStruct), static_cast<int> (colourOffset)};
    for (int group = 0; group < 3; ++group)
        if (isGroupShown (settings, group))
            DrawStrip (source, group, offsets[static_cast<size_t> (group)], colour, width, strips);
}

void ToolpathRendererCls::Draw (int runningLine, const POSITION& tool, const GroupOffsets& offsets)
{
    // reached is the last completed vertex and persists between calls, so a line that is passed
    // several times is searched from the current progress on. If both searches fail it stays put;
    // with the display off or no running line it returns to -1.
    if (settings.displayCompleted != 0 && runningLine > 0)
    {
        const SpinRWLock::ScopedReadLock guard (&vertices.GetLock());
        int first = vertices.FindPass (runningLine, reached + 1, tool);
        if (first < 0) // after the last pass: the program runs once more
            first = vertices.FindPass (runningLine, 0, tool);
        if (first >= 0)
            reached = first - 1;
    }
    else
        reached = -1;

    const auto width = static_cast<float> (settings.ui3DThickness);
    const uint32_t completed = toMemoryOrder (settings.ui3DColorToolpathCompleted);
    for (size_t i = 0; i < blocks.size(); ++i)
    {
        if (blocks[i].GetVertexBuffer() == 0)
        {
            blocks[i].Draw();
            continue;
        }
        const int last = blocks[i].GetVertexCount() - 1;
        // Progress local to this block: -1 means nothing is done, last means all of it. With
        // reached 9 and 100 vertices in the first block, vertices 0 to 9 are drawn as completed
        // and the other 91 start at 9 again, because sharing that vertex closes the gap between
        // the two strips.
        const int done = juce::jlimit (-1, last, reached - static_cast<int> (i) * blockSize);
        if (done >= 0)
            DrawInBlock (i, {{0}, {done + 1}}, completed, width, offsets);
        if (done < last)
            DrawInBlock (i, {{std::max (0, done)}, {last + 1 - std::max (0, done)}}, 0, width, offsets);
    }
}

/*  A line's piece of the path begins where the one before ends. Between two colours that point comes twice; the strip then
    begins with the first of them, so that the pieces of neighbouring lines touch. The store's lock is held.
*/
void ToolpathRendererCls::AddSpans (int line, std::vector<Span>& spans) const
{
    int first, count;
    const int ranges = vertices.GetLineRange (line, 0, &first, &count);
    for (int i = 0; i < ranges; ++i)
    {
        if (i > 0)
            vertices.GetLineRange (line, i, &first, &count);
        // A range with first 10 and count 3 gives the span 9 to 12, both ends included. If vertex
        // 9 already carries this line's number, it is the repeated point at a colour change, and
        // the span starts at 8.
        int start = std::max (0, first - 1);
        const auto lineOf = [this] (int vertex)
        {
            int unused;
            return vertices.GetBlock (vertex / blockSize, &unused)[vertex % blockSize].line;
        };
        if (start > 0 && lineOf (start) == line)
            --start;
        spans.push_back ({start, first + count - 1});
    }
}

// Joins the pieces that touch: a selection of many lines is a few strips.
ToolpathRendererCls::BlockStrips ToolpathRendererCls::SplitByBlock (std::vector<Span>& spans) const
{
    std::sort (spans.begin(), spans.end(), [] (const Span& a, const Span& b) { return a.first < b.first; });
    std::vector<Span> joined;
    for (const auto& span : spans)
        if (! joined.empty() && span.first <= joined.back().last)
            joined.back().last = std::max (joined.back().last, span.last);
        else
            joined.push_back (span);

    BlockStrips strips (blocks.size());
    for (const auto& span : joined)
        for (int block = span.first / blockSize; block <= span.last / blockSize && block < static_cast<int> (blocks.size());
             ++block)
        {
            const int first = std::max (0, span.first - block * blockSize);
            // Clipped to the vertices in the GL buffer, which is what will be drawn.
            const int last = std::min (blocks[static_cast<size_t> (block)].GetVertexCount() - 1, span.last - block * blockSize);
            // A single vertex makes no line, so it is dropped.
            if (last > first)
                strips[static_cast<size_t> (block)].Add (first, last - first + 1);
        }
    return strips;
}

void ToolpathRendererCls::DrawHighlight (const BlockStrips& strips, uint32_t colour, const GroupOffsets& offsets) const
{
    for (size_t i = 0; i < strips.size(); ++i)
        DrawInBlock (i, strips[i], colour, static_cast<float> (settings.ui3DThickness) + highlightWidth, offsets);
}

void ToolpathRendererCls::DrawSelected (const std::vector<int>& rows, const GroupOffsets& offsets)
{
    if (rows.empty() || blocks.empty())
        return;
    // The hovered row is kept in a list of its own, so a change of hoverLine alone also makes the
    // strips stale. While neither changes, drawing needs neither the lock nor a search.
    if (rows != selectedRows || hoverLine != selectedHover)
    {
        selectedRows = rows;
        selectedHover = hoverLine;
        std::vector<Span> spans, hoverSpans;
        {
            const SpinRWLock::ScopedReadLock guard (&vertices.GetLock());
            for (const int row : rows)
                AddSpans (row, row == hoverLine ? hoverSpans : spans);
        }
        selectedStrips = SplitByBlock (spans);
        selectedHoverStrips = SplitByBlock (hoverSpans);
    }
    DrawHighlight (selectedStrips, translucent (settings.ui3DColorToolpathSelected, 0xa0), offsets);
    // The smaller mask makes the selection fainter on the hovered row, where DrawHover adds its
    // own colour.
    DrawHighlight (selectedHoverStrips, translucent (settings.ui3DColorToolpathSelected, 0x20), offsets);
}

void ToolpathRendererCls::DrawHover (const GroupOffsets& offsets) const
{
    if (hoverLine < 0)
        return;
    std::vector<Span> spans;
    {
        const SpinRWLock::ScopedReadLock guard (&vertices.GetLock());
        AddSpans (hoverLine, spans);
    }
    DrawHighlight (SplitByBlock (spans), translucent (settings.ui3DColorToolpathHover, 0xa0), offsets);
}

// The colour reaches the lit surface through GL_COLOR_MATERIAL, so SetDrawingState must have run.
// Lighting and fill mode stay on afterwards.
void ToolpathRendererCls::DrawLink() const
{
    const juce::Colour colour (settings.ui3DColorWireSkin);
    glEnable (GL_LIGHTING);
    glPolygonMode (GL_FRONT_AND_BACK, GL_FILL);
    glColor4f (colour.getFloatRed(), colour.getFloatGreen(), colour.getFloatBlue(), colour.getFloatAlpha());
    skins.Draw();
}

// Draws the path once with its line numbers as colours and reads the pixel back.
void ToolpathRendererCls::Pick (int x, int y, const GroupOffsets& offsets)
{
    if (x <= 0 || y <= 0)
        return;
    // Blending, lighting, dithering or averaged samples would alter the bytes of a line number.
    // Without the depth test, the piece drawn last wins where several overlap, not the nearest.
    glSwitchOff ({GL_MULTISAMPLE, GL_LIGHTING, GL_TEXTURE_2D, GL_BLEND, GL_DEPTH_TEST, GL_DITHER});
    // Smooth shading would mix the numbers of neighbouring vertices into lines that do not exist.
    glShadeModel (GL_FLAT);
    glEnable (GL_SCISSOR_TEST); // nothing else is looked at
    glScissor (x, y, 1, 1);
    // Four bytes of 255 read back as -1, which DrawHover takes as no line.
    glClearColor (1, 1, 1, 1);
    glClear (GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);

    // As wide as the highlight, so a thin path is easier to hit.
    const float width = static_cast<float> (settings.ui3DThickness) + highlightWidth;
    for (size_t i = 0; i < blocks.size(); ++i)
        DrawInBlock (i, {{0}, {blocks[i].GetVertexCount()}}, 0, width, offsets, true);

    uint8_t pixel[4] = {255, 255, 255, 255};
    glReadPixels (x, y, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, pixel);
    hoverLine = static_cast<int> (pixel[0] | uint32_t (pixel[1]) << 8 | uint32_t (pixel[2]) << 16 | uint32_t (pixel[3]) << 24);

    // Blending, the depth test and the white clear colour are not put back here; later drawing has
    // to set them.
    glDisable (GL_SCISSOR_TEST);
    glShadeModel (GL_SMOOTH);
    glEnable (GL_MULTISAMPLE);
}
