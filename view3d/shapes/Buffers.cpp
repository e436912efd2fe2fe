/*
 * Holds geometry for the graphics card and wraps a few GL calls. A Create function pairs the
 * vertices with the function that describes their layout to GL, and the constructor copies them
 * into a vertex buffer, plus an index buffer if there are indices, or into a display list. Draw
 * binds what exists, lets the layout function set the pointers and issues a single draw call. Line
 * widths and dot sizes go through one shared scale, which has to be set before them.
 */
#include "view3d/shapes/Buffers.h"

#include "view3d/Vertices.h"

using namespace juce::gl;

namespace
{
// Client state outlives a draw, so each layout sets all of these arrays on or off. One left on by
// an earlier layout would make GL read through a stale pointer. Texturing follows the texture
// array, so a plain shape drawn after a textured one stays plain.
void enableArrays (bool normals, bool colours, bool texture = false)
{
    const auto set = [] (GLenum array, bool on) { on ? glEnableClientState (array) : glDisableClientState (array); };
    set (GL_VERTEX_ARRAY, true);
    set (GL_NORMAL_ARRAY, normals);
    set (GL_COLOR_ARRAY, colours);
    set (GL_INDEX_ARRAY, false);
    set (GL_TEXTURE_COORD_ARRAY, texture);
    glSwitch (GL_TEXTURE_2D, texture);
}

// Like the other layout functions, takes a real address or, while a buffer is bound, null, which
// turns each pointer into an offset in that buffer. The position must stay the first member of
// each vertex struct, since its pointer gets no offset.
void setPointArrays (const char* vertices)
{
    enableArrays (false, false);
    glVertexPointer (3, GL_FLOAT, sizeof (PointVertexStruct), vertices);
}

void setColorArrays (const char* vertices)
{
    enableArrays (false, true);
    glVertexPointer (3, GL_FLOAT, sizeof (ColorVertexStruct), vertices);
    glColorPointer (4, GL_UNSIGNED_BYTE, sizeof (ColorVertexStruct), vertices + offsetof (ColorVertexStruct, colour));
}

void setNormalArrays (const char* vertices)
{
    enableArrays (true, false);
    glVertexPointer (3, GL_FLOAT, sizeof (NormalVertexStruct), vertices);
    glNormalPointer (GL_FLOAT, sizeof (NormalVertexStruct), vertices + offsetof (NormalVertexStruct, normal));
}

// Position at byte 0, normal at 12 and colour at 24, with 28 bytes from one vertex to the next.
void setColorNormalArrays (const char* vertices)
{
    using V = ColorNormalVertexStruct;
    enableArrays (true, true);
    glVertexPointer (3, GL_FLOAT, sizeof (V), vertices);
    glNormalPointer (GL_FLOAT, sizeof (V), vertices + offsetof (V, normal));
    glColorPointer (4, GL_UNSIGNED_BYTE, sizeof (V), vertices + offsetof (V, colour));
}

void setTexturedArrays (const char* vertices)
{
    using V = TexturedVertexStruct;
    enableArrays (true, false, true);
    glVertexPointer (3, GL_FLOAT, sizeof (V), vertices);
    glNormalPointer (GL_FLOAT, sizeof (V), vertices + offsetof (V, normal));
    glTexCoordPointer (2, GL_FLOAT, sizeof (V), vertices + offsetof (V, texture));
}

void setToolpathArrays (const char* vertices)
{
    enableArrays (false, true);
    glVertexPointer (3, GL_FLOAT, sizeof (GCodeVertexStruct), vertices);
    glColorPointer (4, GL_UNSIGNED_BYTE, sizeof (GCodeVertexStruct), vertices + offsetof (GCodeVertexStruct, colour));
}

// GL copies the data, so the caller's memory may go afterwards. The new buffer stays bound to the
// target.
GLuint makeBuffer (GLenum target, const void* data, size_t size)
{
    GLuint buffer = 0;
    glGenBuffers (1, &buffer);
    glBindBuffer (target, buffer);
    glBufferData (target, static_cast<GLsizeiptr> (size), data, GL_STATIC_DRAW);
    return buffer;
}
}

GLBufferStruct GLBufferStruct::Create (GLenum mode, const std::vector<PointVertexStruct>& vertices)
{
    return {mode, setPointArrays, vertices};
}

GLBufferStruct GLBufferStruct::Create (GLenum mode, const std::vector<ColorVertexStruct>& vertices)
{
    return {mode, setColorArrays, vertices};
}

GLBufferStruct GLBufferStruct::CreateLit (GLenum mode, const std::vector<NormalVertexStruct>& vertices,
                                          const std::vector<uint32_t>& indices)
{
    return {mode, setNormalArrays, vertices, indices};
}

GLBufferStruct GLBufferStruct::CreateLit (GLenum mode, const std::vector<ColorNormalVertexStruct>& vertices,
                                          const std::vector<uint32_t>& indices)
{
    return {mode, setColorNormalArrays, vertices, indices};
}

GLBufferStruct GLBufferStruct::CreateTextured (GLenum mode, const std::vector<TexturedVertexStruct>& vertices,
                                               const std::vector<uint32_t>& indices)
{
    return {mode, setTexturedArrays, vertices, indices};
}

GLBufferStruct GLBufferStruct::CreateToolpath (const GCodeVertexStruct* vertices, int count)
{
    return {GL_LINE_STRIP, setToolpathArrays, vertices, count, sizeof (GCodeVertexStruct), {}};
}

// Old contexts without buffers keep the geometry in a display list.
GLBufferStruct::GLBufferStruct (GLenum primitives, SetArrays arrays, const void* vertices, int count, int vertexSize,
                                const std::vector<uint32_t>& indices)
    : mode (primitives), setArrays (arrays), vertexCount (count), indexCount (static_cast<int> (indices.size()))
{
    // An empty shape keeps its handles at 0, with which Draw and Release do nothing.
    if (vertexCount == 0)
        return;
    if (glBindBuffer == nullptr)
    {
        displayList = glGenLists (1);
        glNewList (displayList, GL_COMPILE);
        // GL reads the arrays while it compiles the list, so the vectors needn't outlive this
        // call.
        DrawArrays (static_cast<const char*> (vertices), indices.data());
        glEndList();
        return;
    }
    // Widened before the product: 100 million vertices of 28 bytes would overflow an int.
    vertexBuffer = makeBuffer (GL_ARRAY_BUFFER, vertices, static_cast<size_t> (vertexCount) * static_cast<size_t> (vertexSize));
    if (indexCount > 0)
        indexBuffer = makeBuffer (GL_ELEMENT_ARRAY_BUFFER, indices.data(), indices.size() * sizeof (uint32_t));
}

// Both moves rest on this. The move constructor leaves empty defaults in the source; the
// assignment hands it the old handles, which its destructor deletes. A member left out would stay
// behind and no longer match the rest.
void GLBufferStruct::Swap (GLBufferStruct& other) noexcept
{
    std::swap (mode, other.mode);
    std::swap (setArrays, other.setArrays);
    std::swap (vertexCount, other.vertexCount);
    std::swap (indexCount, other.indexCount);
    std::swap (vertexBuffer, other.vertexBuffer);
    std::swap (indexBuffer, other.indexBuffer);
    std::swap (displayList, other.displayList);
}

void GLBufferStruct::Release()
{
    if (vertexBuffer != 0)
        glDeleteBuffers (1, &vertexBuffer);
    if (indexBuffer != 0)
        glDeleteBuffers (1, &indexBuffer);
    if (displayList != 0)
        glDeleteLists (displayList, 1);
    // With the handles at 0, the destructor deletes nothing again after an explicit call.
    vertexBuffer = indexBuffer = displayList = 0;
    vertexCount = indexCount = 0;
}

void GLBufferStruct::Draw() const
{
    if (displayList != 0)
        glCallList (displayList);
    // A display list comes without a vertex buffer, so that way ends here.
    if (vertexBuffer == 0)
        return;
    glBindBuffer (GL_ARRAY_BUFFER, vertexBuffer);
    if (indexCount > 0)
        glBindBuffer (GL_ELEMENT_ARRAY_BUFFER, indexBuffer);
    // The buffers hold the data from their first byte, so both offsets are null. They stay bound
    // afterwards.
    DrawArrays (nullptr, nullptr);
}

// Both are addresses, or null when the buffers are bound.
void GLBufferStruct::DrawArrays (const char* vertices, const uint32_t* indices) const
{
    setArrays (vertices);
    if (indexCount > 0)
        glDrawElements (mode, indexCount, GL_UNSIGNED_INT, indices);
    else
        glDrawArrays (mode, 0, vertexCount);
}

void glTranslate (const VECTOR& v)
{
    glTranslated (v.X, v.Y, v.Z);
}

// GL multiplies from the right, so a vertex is turned about Z first and about X last: with 90, 0,
// 90 the point (1, 0, 0) goes to (0, 1, 0) and then to (0, 0, 1).
void glRotate (const VECTOR& degrees)
{
    glRotated (degrees.X, 1, 0, 0);
    glRotated (degrees.Y, 0, 1, 0);
    glRotated (degrees.Z, 0, 0, 1);
}

void glSwitch (GLenum capability, bool on)
{
    on ? glEnable (capability) : glDisable (capability);
}

void glSwitchOff (std::initializer_list<GLenum> capabilities)
{
    for (const GLenum capability : capabilities)
        glDisable (capability);
}

// Read when a width or size is set, so a new scale leaves the current GL state as it is.
static float pixelScale = 1;

void glPixelScale (float displayPixels)
{
    pixelScale = displayPixels;
}

void glLineSize (float width)
{
    glLineWidth (width * pixelScale);
}

void glDotSize (float size)
{
    glPointSize (size * pixelScale);
}
