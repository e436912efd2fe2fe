/*
 * Draws pieces of a path as line strips straight from a buffer filled elsewhere, for one group of
 * three axes at a time. The colour is either one for all strips or read from each point.
 */
#include "view3d/shapes/Strips.h"

using namespace juce::gl;

void DrawStrip (const StripSource& source, int group, const VECTOR& groupOffset, uint32_t colour, float width,
                const StripList& strips)
{
    const auto address = [] (int offset) { return reinterpret_cast<const void*> (static_cast<intptr_t> (offset)); };
    const MatrixScope matrix;
    glDisable (GL_LIGHTING);
    glPolygonMode (GL_FRONT_AND_BACK, GL_LINE);
    glLineSize (width);
    glBindBuffer (GL_ARRAY_BUFFER, source.buffer);
    glEnableClientState (GL_VERTEX_ARRAY);
    glDisableClientState (GL_NORMAL_ARRAY);
    // With a buffer bound, the pointer is an offset in bytes into it, so the binding has to come
    // first. Group 1 begins after three floats, at byte 12.
    glVertexPointer (3, GL_FLOAT, source.stride, address (3 * group * static_cast<int> (sizeof (float))));
    if (colour != 0)
    {
        glDisableClientState (GL_COLOR_ARRAY);
        glColor4ub (colour & 0xff, colour >> 8 & 0xff, colour >> 16 & 0xff, colour >> 24 & 0xff);
    }
    else
    {
        glEnableClientState (GL_COLOR_ARRAY);
        glColorPointer (4, GL_UNSIGNED_BYTE, source.stride, address (source.colourOffset));
    }
    glTranslate (groupOffset);
    // One call draws all strips where the driver offers it; otherwise each strip takes a call of
    // its own.
    if (strips.first.size() > 1 && glMultiDrawArrays != nullptr)
        glMultiDrawArrays (GL_LINE_STRIP, strips.first.data(), strips.count.data(), static_cast<GLsizei> (strips.first.size()));
    else
        for (size_t i = 0; i < strips.first.size(); ++i)
            glDrawArrays (GL_LINE_STRIP, strips.first[i], strips.count[i]);
}
