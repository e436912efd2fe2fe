/*
 * Does the matrix arithmetic of the 3D view and turns the settings into a camera. Matrices lie
 * column by column, so a translation sits in elements 12 to 14. GetViewMatrix chains the steps
 * that bring a point of the scene before the eye, and GetProjectionMatrix then fits the visible
 * box, sized by field of view and viewport, to the picture.
 */
#include "view3d/render/Camera.h"

#include "core/Vector.h"
#include "settings/Settings.h"

namespace
{
Vector3 negative (const Vector3& v)
{
    return {-v[0], -v[1], -v[2]};
}

float dot (const Vector3& a, const Vector3& b)
{
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

Vector3 normalised (const Vector3& v)
{
    // The vector must have a length; a zero vector would give values that are no numbers.
    const float length = std::sqrt (dot (v, v));
    return {v[0] / length, v[1] / length, v[2] / length};
}

// One value that is no number would leave the view empty for good.
Vector3 floats (double x, double y, double z)
{
    const auto valid = VECTOR (x, y, z).ValidOrZero();
    return {static_cast<float> (valid.X), static_cast<float> (valid.Y), static_cast<float> (valid.Z)};
}
}

Vector3 Cross3 (const Vector3& a, const Vector3& b)
{
    return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}

Matrix4 MatrixIdentity()
{
    return MatrixScale ({1, 1, 1});
}

Matrix4 MatrixTranslation (const Vector3& way)
{
    return {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, way[0], way[1], way[2], 1};
}

Matrix4 MatrixScale (const Vector3& factors)
{
    return {factors[0], 0, 0, 0, 0, factors[1], 0, 0, 0, 0, factors[2], 0, 0, 0, 0, 1};
}

Matrix4 MatrixMultiply (const Matrix4& a, const Matrix4& b)
{
    Matrix4 out{};
    for (size_t column = 0; column < 4; ++column)
        for (size_t row = 0; row < 4; ++row)
            for (size_t k = 0; k < 4; ++k)
                out[4 * column + row] += b[4 * k + row] * a[4 * column + k];
    // This is the product b * a in the usual notation, so a point meets a first and b second.
    return out;
}

Matrix4 MatrixRotationXYZ (const Vector3& angles)
{
    const float cx = std::cos (angles[0]), sx = std::sin (angles[0]);
    const float cy = std::cos (angles[1]), sy = std::sin (angles[1]);
    const float cz = std::cos (angles[2]), sz = std::sin (angles[2]);
    // The product Z * Y * X. A quarter turn about Z alone makes the first column (0, 1, 0): X goes
    // to Y.
    return {cy * cz,
            cy * sz,
            -sy,
            0,
            sx * sy * cz - cx * sz,
            sx * sy * sz + cx * cz,
            sx * cy,
            0,
            cx * sy * cz + sx * sz,
            cx * sy * sz - sx * cz,
            cx * cy,
            0,
            0,
            0,
            0,
            1};
}

Matrix4 MatrixLookAt (const Vector3& eye, const Vector3& target, const Vector3& up)
{
    // f points from the target back to the eye, because the view looks along -Z. The eye must not
    // lie on the target, nor up run along f, or a length of zero results.
    const auto f = normalised ({eye[0] - target[0], eye[1] - target[1], eye[2] - target[2]});
    const auto s = normalised (Cross3 (up, f));
    const auto u = normalised (Cross3 (f, s));
    return {s[0], u[0], f[0], 0, s[1], u[1], f[1], 0, s[2], u[2], f[2], 0, -dot (s, eye), -dot (u, eye), -dot (f, eye), 1};
}

Matrix4 MatrixOrtho (float left, float right, float bottom, float top, float near, float far)
{
    const float width = right - left, height = top - bottom, depth = far - near;
    return {2 / width,
            0,
            0,
            0,
            0,
            2 / height,
            0,
            0,
            0,
            0,
            -2 / depth,
            0,
            -(right + left) / width,
            -(top + bottom) / height,
            -(far + near) / depth,
            1};
}

CameraStruct::CameraStruct (const SettingsStruct& s)
    : pan (floats (s.display3DPanX, s.display3DPanY, 0)),
      rotation (floats (s.display3DAngleX, s.display3DAngleY, s.display3DAngleZ)),
      sceneRotation (floats (s.ui3DRotationX, s.ui3DRotationY, s.ui3DRotationZ)),
      sceneScale (floats (s.ui3DScaleX, s.ui3DScaleY, s.ui3DScaleZ))
{
    // A setting above the limit keeps the default of 0.1, whereas SetFieldOfView would cut it down
    // to the limit.
    if (s.display3DFieldOfView <= largestFieldOfView)
        SetFieldOfView (static_cast<float> (s.display3DFieldOfView));
}

void CameraStruct::SetFieldOfView (float angle)
{
    // Zero, negative angles and NaN all fail this test and leave the old angle.
    if (angle > 0)
        fieldOfView = std::min (angle, largestFieldOfView);
}

void CameraStruct::SetViewport (int width, int height)
{
    // At least 1, since GetAspect divides by the height.
    viewportWidth = std::max (1, width);
    viewportHeight = std::max (1, height);
}

Matrix4 CameraStruct::GetProjectionMatrix() const
{
    // With an angle of 0.1 and the eye at 10000 the height is about 1000.8; at 640 by 480 that
    // gives top 500.4 and right 667.2.
    const float top = GetViewHeight() / 2, right = GetAspect() * top;
    return MatrixOrtho (-right, right, -top, top, nearPlane, farPlane);
}

Matrix4 CameraStruct::GetViewMatrix() const
{
    // The centre goes to the origin first, so that both rotations turn about it. The pan follows
    // the rotations and therefore shifts the picture along the screen, however the scene is
    // turned.
    auto m = MatrixTranslation (negative (centre));
    m = MatrixMultiply (m, MatrixRotationXYZ (sceneRotation));
    m = MatrixMultiply (m, MatrixScale (sceneScale));
    m = MatrixMultiply (m, MatrixRotationXYZ (rotation));
    m = MatrixMultiply (m, MatrixTranslation (negative (pan)));
    return MatrixMultiply (m, MatrixLookAt (eye, target, up));
}
