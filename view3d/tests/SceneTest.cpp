/*
 * Checks the arithmetic behind the scene without a window or a GL context: the camera's matrices
 * and limits, dotted lines, solid meshes and stroke letters. The camera tests start from the
 * default settings, change a few fields and build a camera from them; points are then sent through
 * its matrix by hand. The shape tests have a builder fill a list and compare its size, its end
 * points and, for solids, its volume with values worked out beforehand.
 */
#include "settings/SettingsTable.h"
#include "view3d/render/Camera.h"
#include "view3d/shapes/Dots.h"
#include "view3d/shapes/Solids.h"
#include "view3d/shapes/Text.h"

#include <gtest/gtest.h>

namespace
{
SettingsStruct defaults()
{
    SettingsStruct s{};
    for (const auto& row : SettingsTable())
        row.SetDefault (s);
    return s;
}

// Matrices are stored column by column, so the shift is in elements 12 to 14. The fourth row is
// left out, which is right only for matrices without perspective.
std::array<float, 3> apply (const Matrix4& m, float x, float y, float z)
{
    return {m[0] * x + m[4] * y + m[8] * z + m[12], m[1] * x + m[5] * y + m[9] * z + m[13],
            m[2] * x + m[6] * y + m[10] * z + m[14]};
}
}

TEST (Camera, ShowsAThousandUnitsAtFirst)
{
    const CameraStruct camera (defaults());
    EXPECT_NEAR (camera.GetViewHeight(), 1000.83, 0.01);
    EXPECT_NEAR (camera.GetViewHeight() * camera.GetAspect(), 1334.4, 0.1);
}

TEST (Camera, SceneStepsComeInTheirOrder)
{
    auto s = defaults();
    s.display3DAngleX = s.display3DAngleY = 0;
    s.ui3DRotationZ = juce::MathConstants<double>::halfPi;
    s.ui3DScaleX = -2; // after the scene's rotation
    CameraStruct camera (s);
    camera.centre = {5, 6, 7};
    camera.pan = {1, 0, 0};
    // Less the centre this is (0, 1, 0). The quarter turn makes it (-1, 0, 0), the scale of -2
    // makes it (2, 0, 0), and the pan takes off 1. Scaling before turning would give -2 instead of
    // 1.
    const auto p = apply (camera.GetViewMatrix(), 5, 7, 7); // one unit along Y from the centre
    EXPECT_NEAR (p[0], 2 - 1, 1e-4);
    EXPECT_NEAR (p[1], 0, 1e-4);
    EXPECT_TRUE (camera.IsMirrored());
}

TEST (Camera, MatricesTurnToTheLeftAndFillTheView)
{
    constexpr float quarter = juce::MathConstants<float>::halfPi;
    // A quarter turn about X takes Y to Z, about Y takes Z to X, and about Z takes X to Y. The
    // orthographic cases send opposite corners of the box to -1 and 1; the view looks along
    // negative Z, so the far plane at 10 is Z -10.
    const struct
    {
        Matrix4 matrix;
        std::array<float, 3> from, to;
    } cases[] = {
        {MatrixRotationX (quarter), {0, 1, 0}, {0, 0, 1}},
        {MatrixRotationY (quarter), {0, 0, 1}, {1, 0, 0}},
        {MatrixRotationZ (quarter), {1, 0, 0}, {0, 1, 0}},
        {MatrixMultiply (MatrixIdentity(), MatrixTranslation ({1, 2, 3})), {4, 5, 6}, {5, 7, 9}},
        {MatrixOrtho (-2, 4, 1, 3, 0, 10), {-2, 1, 0}, {-1, -1, -1}},
        {MatrixOrtho (-2, 4, 1, 3, 0, 10), {4, 3, -10}, {1, 1, 1}},
    };
    for (const auto& c : cases)
    {
        const auto p = apply (c.matrix, c.from[0], c.from[1], c.from[2]);
        for (size_t i = 0; i < 3; ++i)
            EXPECT_NEAR (p[i], c.to[i], 1e-6) << &c - cases << " " << i;
    }
    const CameraStruct camera (defaults());
    // The two functions must undo each other: the height for 0.3 has to lead back to 0.3.
    EXPECT_NEAR (camera.FieldOfViewForHeight (camera.GetViewHeight (0.3f)), 0.3f, 1e-6);
}

TEST (Camera, NoSettingLeavesAnEmptyView)
{
    // A setting out of range is replaced by 0.1, even 3.2, which is too large. The setter below
    // behaves differently and holds 4 at its upper limit of 3.1.
    for (const double angle : {0.0, -1.0, 3.2, std::nan ("")})
    {
        auto s = defaults();
        s.display3DFieldOfView = angle;
        s.display3DPanX = std::nan ("");
        EXPECT_EQ (CameraStruct (s).fieldOfView, 0.1f) << angle;
        EXPECT_EQ (CameraStruct (s).pan[0], 0);
    }
    CameraStruct camera (defaults());
    camera.SetFieldOfView (4);
    EXPECT_EQ (camera.fieldOfView, 3.1f);
    // An empty viewport must not lead to a division by zero, so its aspect is 1.
    camera.SetViewport (0, 0);
    EXPECT_EQ (camera.GetAspect(), 1);
}

TEST (DottedLine, HasADotAtItsEndAndEveryTenthInTheSecondColour)
{
    const juce::Colour colour (0x80ff0000), second (0xff0000ff);
    // Length 9 at spacing 2 gives dots at 0, 2, 4, 6, 8 and one more at the end, 9. For 1e8 the
    // number of steps is held at 20000, so the spacing grows to 5000.
    const struct
    {
        double length, spacing;
        size_t dots;
        float last, beforeLast;
    } cases[] = {
        {10, 2, 6, 10, 8}, {9, 2, 6, 9, 8}, {-4, 2, 3, -4, -2}, {220, 2.5, 89, 220, 217.5f}, {1e8, 2, 20001, 1e8f, 1e8f - 5000}};
    for (const auto& c : cases)
    {
        DotList dots;
        AddDottedLine (dots, {}, 0, c.length, c.spacing, {colour, second});
        ASSERT_EQ (dots.size(), c.dots) << c.length;
        EXPECT_FLOAT_EQ (dots.back().position[0], c.last);
        EXPECT_FLOAT_EQ (dots[dots.size() - 2].position[0], c.beforeLast);
        // The last dot is left out here, since it marks the end and need not fall on the spacing.
        for (size_t i = 0; i + 1 < dots.size(); ++i)
            ASSERT_EQ (dots[i].colour[2], i % 10 == 0 ? 255 : 0) << c.length << " " << i;
    }
    DotList one;
    // A line without length is one end dot in the first colour, though its index is 0. The bytes
    // lie in the order red, green, blue, alpha.
    AddDottedLine (one, {}, 0, 0, 2, {colour, second});
    ASSERT_EQ (one.size(), 1u);
    const uint8_t bytes[] = {0xff, 0, 0, 0x80};
    EXPECT_EQ (0, std::memcmp (one[0].colour, bytes, 4));
    AddDottedLine (one, {}, 0, std::nan (""), 2, {colour, second});
    EXPECT_EQ (one.size(), 1u);
}

TEST (DottedLine, RunsEvenlyBetweenTwoPoints)
{
    const juce::Colour colour (0xffff0000), second (0xff0000ff);
    // The points are 5 apart and the number of gaps is rounded: 5 / 0.9 gives 6 gaps and 7 dots, 5
    // / 4 gives 1 gap and 2 dots. With no gap left, the single dot is at the end point.
    const struct
    {
        double spacing;
        size_t dots;
    } cases[] = {{1, 6}, {0.9, 7}, {4, 2}, {100, 1}, {0, 20001}};
    for (const auto& c : cases)
    {
        DotList dots;
        AddDottedSegment (dots, {1, 1, 1}, {4, 5, 1}, c.spacing, {colour, second});
        ASSERT_EQ (dots.size(), c.dots) << c.spacing;
        EXPECT_EQ (dots.back().position[1], 5);
        EXPECT_TRUE (c.dots == 1 || (dots[0].position[0] == 1 && dots[0].colour[2] == 255));
        // Neither a segment without length nor one with an invalid end adds a dot.
        AddDottedSegment (dots, {1, 1, 1}, {1, 1, 1}, c.spacing, {colour, second});
        AddDottedSegment (dots, {1, 1, 1}, VECTOR::Invalid(), c.spacing, {colour, second});
        EXPECT_EQ (dots.size(), c.dots);
    }
}

TEST (PrimitiveMeshes, AreClosedAndFaceOutwards)
{
    // A cylinder with 100 sides has two rings and two cap centres, 202 vertices, and 200 side plus
    // 200 cap triangles. The slot's volume is its height 3 times a circle of radius 1 and a 5 by 2
    // rectangle.
    const struct
    {
        PrimitiveMeshStruct mesh;
        size_t vertices, triangles;
        double volume;
    } cases[] = {
        {BuildCylinderMesh (100, 1, 4, 2, 2), 202, 400, 3 * pi},
        {BuildCylinderMesh (100, 0, 3, 2, 0), 202, 400, pi},
        {BuildSlotMesh (100, {5, 5, 1}, {8, 9, 1}, 3, 2), 204, 404, 3 * (pi + 5 * 2)},
        {BuildSlotMesh (101, {5, 5, 1}, {5, 5, 1}, 3, 2), 206, 408, 3 * pi},
        {BuildSlotMesh (2, {}, {1, 0, 0}, 3, 2), 0, 0, 0},
    };
    for (const auto& c : cases)
    {
        EXPECT_EQ (c.mesh.vertices.size(), c.vertices);
        EXPECT_EQ (c.mesh.triangles.size(), c.triangles);
        // Directed edges: in a closed mesh with one sense of winding, an edge is used once each
        // way. A repeated edge means a flipped or doubled triangle.
        std::set<std::pair<size_t, size_t>> edges;
        double volume = 0;
        for (const auto& t : c.mesh.triangles)
        {
            for (size_t i = 0; i < 3; ++i)
                EXPECT_TRUE (edges.emplace (t[i], t[(i + 1) % 3]).second);
            // Adds signed tetrahedra from the origin. The sum is positive only if the faces point
            // outwards, and for a closed mesh it does not depend on where the mesh lies.
            volume += c.mesh.vertices[t[0]].Dot (VECTOR::Cross (c.mesh.vertices[t[1]], c.mesh.vertices[t[2]])) / 6;
        }
        for (const auto& [from, to] : edges)
            EXPECT_EQ (edges.count ({to, from}), 1u);
        EXPECT_NEAR (volume, c.volume, 0.05);
    }
}

TEST (StrokeFont, DrawsAroundTheAnchor)
{
    // Offsets are from the anchor at size 6, so a letter reaches 3 above and below it. A stroke is
    // two vertices.
    const struct
    {
        char code;
        size_t strokes;
        float x, y; // of the last point
    } cases[] = {{'X', 2, -2, 3}, {'+', 2, 0, 1}, {'8', 15, -2, 2}, {'3', 11, -2, -2}, {'Z', 5, 2, -3}, {'q', 4, -1, -1}};
    for (const auto& c : cases)
    {
        std::vector<ColorVertexStruct> lines;
        GLTextCls::AddGlyph (lines, c.code, {100.0, -50.0, 7.0}, juce::Colours::red, 6);
        ASSERT_EQ (lines.size(), 2 * c.strokes) << c.code;
        EXPECT_FLOAT_EQ (lines.back().position[0], 100 + c.x) << c.code;
        EXPECT_FLOAT_EQ (lines.back().position[1], -50 + c.y) << c.code;
        EXPECT_EQ (lines.back().position[2], 7) << c.code;
    }
}
