#pragma once

struct SettingsStruct;

using Matrix4 = std::array<float, 16>; // column by column, as OpenGL takes it
using Vector3 = std::array<float, 3>;

Vector3 Cross3 (const Vector3& a, const Vector3& b);

/** b after a. */
Matrix4 MatrixMultiply (const Matrix4& a, const Matrix4& b);
Matrix4 MatrixIdentity();
Matrix4 MatrixTranslation (const Vector3& way);
Matrix4 MatrixScale (const Vector3& factors);
/** Turns about X, then Y, then Z. */
Matrix4 MatrixRotationXYZ (const Vector3& angles);
inline Matrix4 MatrixRotationX (float angle)
{
    return MatrixRotationXYZ ({angle, 0, 0});
}
inline Matrix4 MatrixRotationY (float angle)
{
    return MatrixRotationXYZ ({0, angle, 0});
}
inline Matrix4 MatrixRotationZ (float angle)
{
    return MatrixRotationXYZ ({0, 0, angle});
}
Matrix4 MatrixOrtho (float left, float right, float bottom, float top, float near, float far);
Matrix4 MatrixLookAt (const Vector3& eye, const Vector3& target, const Vector3& up);

/**
    How the 3D view looks at the scene: always orthographic, from a fixed eye. Angles are radians.

    A point of the scene passes through these steps: minus `centre`, scene rotation, scene scale, camera rotation, minus `pan`.
*/
struct CameraStruct
{
    static constexpr float largestFieldOfView = 3.1f; // there is no picture at a half turn

    explicit CameraStruct (const SettingsStruct& settings);

    Matrix4 GetProjectionMatrix() const;
    Matrix4 GetViewMatrix() const;
    float GetAspect() const { return static_cast<float> (viewportWidth) / static_cast<float> (viewportHeight); }
    float GetViewHeight() const { return GetViewHeight (fieldOfView); }
    float GetViewHeight (float angle) const { return static_cast<float> (2.0 * std::tan (0.5 * angle) * eye[2]); }
    float FieldOfViewForHeight (float height) const { return static_cast<float> (2.0 * std::atan (0.5 * height / eye[2])); }
    bool IsMirrored() const { return sceneScale[0] * sceneScale[1] * sceneScale[2] < 0; }

    /** An angle that would show nothing changes nothing. */
    void SetFieldOfView (float angle);
    void SetViewport (int width, int height);

    Vector3 eye{0, 0, 10000};
    Vector3 target{0, 0, 0};
    Vector3 up{0, 1, 0};
    Vector3 pan{0, 0, 0};
    Vector3 rotation;
    float fieldOfView = 0.1f; // the zoom
    int viewportWidth = 640, viewportHeight = 480;
    float nearPlane = 0.1f, farPlane = 20000;
    Vector3 centre{0, 0, 0}; // the view turns around it
    Vector3 sceneRotation;
    Vector3 sceneScale; // a negative one mirrors the axis
};
