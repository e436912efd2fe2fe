/*
 * Keeps the latest tool positions in a queue of limited length and draws them as lines, once for
 * each axis group. Record and Break only append and mark the buffer as outdated; the next Draw
 * sends all points again, so many positions between two pictures cost one upload.
 */
#include "view3d/shapes/History.h"

#include "settings/Settings.h"

using namespace juce::gl;

// The capacity is fixed here. With 0, or a negative setting, Append removes each point at once.
ToolpathHistoryCls::ToolpathHistoryCls (const SettingsStruct& s)
    : settings (s), capacity (static_cast<size_t> (std::max (0, s.ui3DToolpathHistorySize)))
{
}

ToolpathHistoryCls::~ToolpathHistoryCls()
{
    if (buffer != 0)
        glDeleteBuffers (1, &buffer);
}

void ToolpathHistoryCls::Reset()
{
    points.clear();
    dirty = true;
}

void ToolpathHistoryCls::Append (const HistoryPointStruct& point)
{
    points.push_back (point);
    if (points.size() > capacity)
        points.pop_front();
    dirty = true;
}

void ToolpathHistoryCls::Record (const POSITION& machinePosition)
{
    // Compared with the offset included, so a new tool at an unchanged machine position can still
    // give a point.
    const POSITION position = machinePosition + offset;
    if (position.IsEqual (lastRecorded))
        return;
    lastRecorded = position;
    HistoryPointStruct point{{}, false};
    for (size_t i = 0; i < point.axis.size(); ++i)
        point.axis[i] = static_cast<float> (position.values[i] + settings.ui3DAxisOrigin[i]);
    Append (point);
}

void ToolpathHistoryCls::Break (const VECTOR& toolOffset)
{
    offset.SetXYZ (-toolOffset);
    // A gap has no position of its own but takes a place in the queue.
    Append ({{}, true});
}

void ToolpathHistoryCls::Rebuild()
{
    std::vector<std::array<float, axisCount>> vertices;
    vertices.reserve (points.size());
    strips = {};
    bool joined = false;
    for (const auto& point : points)
    {
        if (! point.gap)
        {
            // A strip opens at the first point after a gap, so gaps in a row leave no empty strip.
            // Two points, a gap and three points become strips of 2 from vertex 0 and 3 from
            // vertex 2.
            if (! joined)
                strips.Add (static_cast<int> (vertices.size()), 0);
            ++strips.count.back();
            vertices.push_back (point.axis);
        }
        joined = ! point.gap;
    }
    if (buffer == 0)
        glGenBuffers (1, &buffer);
    glBindBuffer (GL_ARRAY_BUFFER, buffer);
    glBufferData (GL_ARRAY_BUFFER, static_cast<GLsizeiptr> (vertices.size() * sizeof (vertices[0])), vertices.data(),
                  GL_STATIC_DRAW);
    dirty = false;
}

void ToolpathHistoryCls::Draw (const std::array<VECTOR, 3>& groupOffsets)
{
    if (glBindBuffer == nullptr)
        return;
    if (dirty)
        Rebuild();
    // Rebuild stores the bare axis values without the gap flag, so the stride is the size of that
    // array.
    const StripSource source{buffer, sizeof (HistoryPointStruct::axis)};
    const uint32_t colour = toMemoryOrder (settings.ui3DColorToolpathHistory);
    for (int group = 0; group < 3; ++group)
        DrawStrip (source, group, groupOffsets[static_cast<size_t> (group)], colour, 1, strips);
}
