#include "settings/SettingsTable.h"
#include "view3d/render/Camera.h"
#include "view3d/shapes/Dots.h"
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
    const auto p = apply (camera.GetViewMatrix(), 5, 7, 7); // one unit along Y from the centre
    EXPECT_NEAR (p[0], 2 - 1, 1e-4);
    EXPECT_NEAR (p[1], 0, 1e-4);
    EXPECT_TRUE (camera.IsMirrored());
}

TEST (Camera, NoSettingLeavesAnEmptyView)
{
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
    camera.SetViewport (0, 0);
    EXPECT_EQ (camera.GetAspect(), 1);
}

TEST (DottedLine, HasADotAtItsEndAndEveryTenthInTheSecondColour)
{
    const juce::Colour colour (0x80ff0000), second (0xff0000ff);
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
        for (size_t i = 0; i + 1 < dots.size(); ++i)
            ASSERT_EQ (dots[i].colour[2], i % 10 == 0 ? 255 : 0) << c.length << " " << i;
    }
    DotList one;
    AddDottedLine (one, {}, 0, 0, 2, {colour, second});
    ASSERT_EQ (one.size(), 1u);
    const uint8_t bytes[] = {0xff, 0, 0, 0x80};
    EXPECT_EQ (0, std::memcmp (one[0].colour, bytes, 4));
    AddDottedLine (one, {}, 0, std::nan (""), 2, {colour, second});
    EXPECT_EQ (one.size(), 1u);
}

TEST (StrokeFont, DrawsAroundTheAnchor)
{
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
