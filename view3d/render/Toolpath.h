#pragma once

#include "view3d/shapes/Strips.h"

class GCode_Vertices;
class POSITION;
struct SettingsStruct;

/** XYZ, ABC or UVW: shown while one of its axes is. */
bool isGroupShown (const SettingsStruct& settings, int group);

/** Draws the program's tool path from one buffer for each block of the vertex store. GL thread only. */
class ToolpathRendererCls
{
public:
    using GroupOffsets = std::array<VECTOR, 3>;

    ToolpathRendererCls (const SettingsStruct& settings, const GCode_Vertices& vertices);

    void Clear();
    /** Takes over all blocks of the store, whose lock the caller holds. */
    void Upload();
    bool HasBlocks() const { return ! blocks.empty(); }
    /** The surfaces between the XYZ and the UVW path exist, if the settings want them. */
    bool IsComplete() const;

    /** The whole path; its part before the running line in the colour of what is done. -1: nothing runs. The tool as drawn. */
    void Draw (int runningLine, const POSITION& tool, const GroupOffsets& offsets);
    void DrawSelected (const std::vector<int>& rows, const GroupOffsets& offsets);
    void DrawHover (const GroupOffsets& offsets) const;
    void DrawLink() const;
    /** Looks for the program line at a pixel, counted from the bottom left, and leaves a used picture behind. */
    void Pick (int x, int y, const GroupOffsets& offsets);

    int GetHoverLine() const { return hoverLine; }

private:
    // First and last vertex of a piece of the path.
    struct Span
    {
        int first, last;
    };

    using BlockStrips = std::vector<StripList>; // for each block

    void AddSpans (int line, std::vector<Span>& spans) const;
    BlockStrips SplitByBlock (std::vector<Span>& spans) const;
    void DrawHighlight (const BlockStrips& strips, uint32_t colour, const GroupOffsets& offsets) const;
    void DrawInBlock (size_t block, const StripList& strips, uint32_t colour, float width, const GroupOffsets& offsets,
                      bool lineNumbers = false) const;
    void BuildSkin (const struct GCodeVertexStruct* vertices, int count);

    const SettingsStruct& settings;
    const GCode_Vertices& vertices;
    GLBufferList blocks;
    GLBufferList skins;
    int hoverLine = -1;
    int reached = -1; // the last vertex that the machine has passed

    // Of the selection as it was last drawn
    std::vector<int> selectedRows;
    int selectedHover = -1;
    BlockStrips selectedStrips, selectedHoverStrips;
};
