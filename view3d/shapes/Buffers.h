#pragma once

#include "core/Vector.h"

#include <juce_opengl/juce_opengl.h>

struct GCodeVertexStruct;

// What the graphics card gets, byte for byte.

struct PointVertexStruct
{
    float position[3];
};
static_assert (sizeof (PointVertexStruct) == 12);

struct NormalVertexStruct
{
    float position[3];
    float normal[3];
};
static_assert (sizeof (NormalVertexStruct) == 24);

struct ColorVertexStruct
{
    ColorVertexStruct() = default;
    ColorVertexStruct (float x, float y, float z, juce::Colour c)
        : position{x, y, z}, colour{c.getRed(), c.getGreen(), c.getBlue(), c.getAlpha()}
    {
    }

    float position[3];
    uint8_t colour[4];
};
static_assert (sizeof (ColorVertexStruct) == 16);

struct ColorNormalVertexStruct
{
    float position[3];
    float normal[3];
    uint8_t colour[4]; // red, green, blue, alpha
};
static_assert (sizeof (ColorNormalVertexStruct) == 28);

struct TexturedVertexStruct
{
    float position[3];
    float normal[3];
    float texture[2]; // the place in the picture, 0 to 1
};
static_assert (sizeof (TexturedVertexStruct) == 32);

// Everything below belongs to the GL thread and to its current context, destructors included.

/** One piece of geometry, sent once and drawn with one call. */
class GLBufferStruct
{
public:
    GLBufferStruct() = default;
    GLBufferStruct (GLBufferStruct&& other) noexcept { Swap (other); }
    GLBufferStruct& operator= (GLBufferStruct&& other) noexcept
    {
        Swap (other);
        return *this;
    }
    ~GLBufferStruct() { Release(); }

    /** Mode is that of the primitives: GL_POINTS, GL_LINES ... */
    static GLBufferStruct Create (GLenum mode, const std::vector<PointVertexStruct>& vertices); // in the current colour
    static GLBufferStruct Create (GLenum mode, const std::vector<ColorVertexStruct>& vertices);
    static GLBufferStruct CreateLit (GLenum mode, const std::vector<NormalVertexStruct>& vertices,
                                     const std::vector<uint32_t>& indices);
    static GLBufferStruct CreateLit (GLenum mode, const std::vector<ColorNormalVertexStruct>& vertices,
                                     const std::vector<uint32_t>& indices);
    /** With the texture that is bound when it is drawn. */
    static GLBufferStruct CreateTextured (GLenum mode, const std::vector<TexturedVertexStruct>& vertices,
                                          const std::vector<uint32_t>& indices);
    static GLBufferStruct CreateToolpath (const GCodeVertexStruct* vertices, int count);

    void Release();
    void Draw() const;

    int GetVertexCount() const { return vertexCount; }
    /** 0 on a context without buffers: then only Draw shows anything. */
    GLuint GetVertexBuffer() const { return vertexBuffer; }

private:
    using SetArrays = void (*) (const char* vertices);

    GLBufferStruct (GLenum mode, SetArrays setArrays, const void* vertices, int vertexCount, int vertexSize,
                    const std::vector<uint32_t>& indices);
    template <typename Vertex>
    GLBufferStruct (GLenum mode, SetArrays setArrays, const std::vector<Vertex>& vertices,
                    const std::vector<uint32_t>& indices = {})
        : GLBufferStruct (mode, setArrays, vertices.data(), static_cast<int> (vertices.size()), sizeof (Vertex), indices)
    {
    }
    void Swap (GLBufferStruct& other) noexcept;
    void DrawArrays (const char* vertices, const uint32_t* indices) const;

    GLenum mode = 0;
    SetArrays setArrays = nullptr;
    int vertexCount = 0, indexCount = 0;
    GLuint vertexBuffer = 0, indexBuffer = 0;
    GLuint displayList = 0;
};

class GLBufferList : public std::vector<GLBufferStruct>
{
public:
    void Draw() const
    {
        for (const auto& buffer : *this)
            buffer.Draw();
    }
};

/** Puts the matrix back at the end of the scope. */
class MatrixScope
{
public:
    MatrixScope() { juce::gl::glPushMatrix(); }
    ~MatrixScope() { juce::gl::glPopMatrix(); }
    MatrixScope (const MatrixScope&) = delete;
    MatrixScope& operator= (const MatrixScope&) = delete;
};

void glTranslate (const VECTOR& v);
/** About X, then Y, then Z in the turned frame; degrees. */
void glRotate (const VECTOR& degrees);
void glSwitch (GLenum capability, bool on);
void glSwitchOff (std::initializer_list<GLenum> capabilities);
/** In pixels of the window, of which the display may have several for one. */
void glLineSize (float width);
void glDotSize (float size);
void glPixelScale (float displayPixels);
