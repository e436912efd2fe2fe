#pragma once

#include "view3d/shapes/Buffers.h"

/** Lines through points of nine axes each: every group of three is drawn as a path of its own. */
struct StripSource
{
    GLuint buffer;
    int stride;           // bytes from one point to the next, the nine floats first
    int colourOffset = 0; // of each point's own colour, 0: none
};

/** Pieces of a buffer, each a line strip: first points and lengths. */
struct StripList
{
    std::vector<GLint> first;
    std::vector<GLsizei> count;

    void Add (int from, int length)
    {
        first.push_back (from);
        count.push_back (length);
    }
};

/** A colour of 0 takes that of the points; else red, green, blue and alpha in memory. Leaves the buffer bound. */
void DrawStrip (const StripSource& source, int group, const VECTOR& groupOffset, uint32_t colour, float width,
                const StripList& strips);

/** 0xAARRGGBB as red, green, blue and alpha in memory. */
constexpr uint32_t toMemoryOrder (uint32_t argb)
{
    return (argb & 0xff00ff00) | (argb & 0xff) << 16 | (argb >> 16 & 0xff);
}
