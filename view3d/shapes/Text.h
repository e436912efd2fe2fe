#pragma once

#include "view3d/shapes/Buffers.h"

/** A short text of single strokes that moves and turns with the scene. */
class GLTextCls
{
public:
    /** Centred on the anchor. The size is that of a character, and their distance. */
    void SetText (const juce::String& text, const VECTOR& anchor, juce::Colour colour, float size, float lineWidth);
    void Draw() const;

    /** Adds the strokes of one character as pairs of points; it only knows capitals, digits, "*" and "+". */
    static void AddGlyph (std::vector<ColorVertexStruct>& lines, char code, const VECTOR& anchor, juce::Colour colour,
                          float size);

private:
    GLBufferList buffers;
    float width = 1;
};
