#pragma once

#include "core/Position.h"
#include "view3d/shapes/Strips.h"

#include <deque>

struct SettingsStruct;

/** The trail of where the tool has been: the latest positions, broken where the tool was changed. GL thread only. */
class ToolpathHistoryCls
{
public:
    explicit ToolpathHistoryCls (const SettingsStruct& settings);
    ~ToolpathHistoryCls();
    ToolpathHistoryCls (const ToolpathHistoryCls&) = delete;
    ToolpathHistoryCls& operator= (const ToolpathHistoryCls&) = delete;

    void Reset();
    /** Adds a machine position unless it is the last one again. */
    void Record (const POSITION& machinePosition);
    /** The line ends here; positions from now on belong to a tool with this offset. */
    void Break (const VECTOR& toolOffset);
    void Draw (const std::array<VECTOR, 3>& groupOffsets);

private:
    struct HistoryPointStruct
    {
        std::array<float, axisCount> axis;
        bool gap;
    };

    void Append (const HistoryPointStruct& point);
    void Rebuild();

    const SettingsStruct& settings;
    const size_t capacity;
    std::deque<HistoryPointStruct> points;
    POSITION offset, lastRecorded;
    bool dirty = false; // the buffer doesn't hold the points yet
    GLuint buffer = 0;
    StripList strips;
};
