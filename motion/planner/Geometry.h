/*
 * Vector, angle and arc arithmetic on three consecutive values, plus helpers that clear corner
 * pieces and split a record into children. The functions keep no state and write only through
 * their arguments. Plane supplies the axis order that Rotate and SetOnArc depend on, so angles
 * turn the same way in both.
 */
#pragma once

#include "core/Units.h"
#include "machine/MotionCmd.h"

#include <algorithm>
#include <cmath>

/** Small helpers of the geometry pass, on the three values of an axis group. */
namespace PlannerGeometry
{

constexpr double zero = 1e-10;
constexpr double tiny = 1e-11;

inline double Sign (double value)
{
    // Zero counts as positive, so a factor made from this never cancels a step.
    return value < 0.0 ? -1.0 : 1.0;
}

inline double Dot (const double* a, const double* b)
{
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

inline double Norm (const double* v)
{
    return std::sqrt (Dot (v, v));
}

inline double Distance (const double* a, const double* b)
{
    const double way[3] = {b[0] - a[0], b[1] - a[1], b[2] - a[2]};
    return Norm (way);
}

inline void Cross (const double* a, const double* b, double* result)
{
    result[0] = a[1] * b[2] - a[2] * b[1];
    result[1] = a[2] * b[0] - a[0] * b[2];
    result[2] = a[0] * b[1] - a[1] * b[0];
}

/** 0 when one of them has no direction. */
inline double AngleBetween (const double* a, const double* b)
{
    const double lengths = Norm (a) * Norm (b);
    if (lengths <= zero)
        return 0.0;
    double normal[3];
    Cross (a, b, normal);
    // Gives 0 to pi without a turning sense, and stays accurate near both ends, where an arc
    // cosine loses digits.
    return std::atan2 (Norm (normal), Dot (a, b));
}

/** Into (-pi, pi]. */
inline double NormalAngle (double angle)
{
    const double result = std::remainder (angle, 2.0 * pi);
    // The remainder can be -pi itself, which becomes pi; 1.5 pi gives -0.5 pi.
    return result <= -pi ? result + 2.0 * pi : result;
}

/** Axes of an arc in the group XYZ. */
struct Plane
{
    // The axes stay in cyclic order, so first cross second points along +normal: code 0 gives 0,
    // 1, 2; code 1 gives 2, 0, 1; code 2 gives 1, 2, 0.
    explicit Plane (int code) : first ((3 - code) % 3), second ((4 - code) % 3), normal ((5 - code) % 3) {}
    int first;
    int second;
    int normal;
};

inline void Rotate (double* direction, const Plane& plane, double angle)
{
    const double c = std::cos (angle), s = std::sin (angle);
    // Both values are read before either is overwritten.
    const double first = direction[plane.first], second = direction[plane.second];
    direction[plane.first] = c * first - s * second;
    direction[plane.second] = c * second + s * first;
}

/** The point of an arc at an angle, in its plane. */
inline void SetOnArc (double* point, const MotionCmd::MoveData& arc, double angle)
{
    const Plane plane (arc.arcPlane);
    // The coordinate along the normal keeps its value, so the caller has to set the height.
    point[plane.first] = arc.arcCenter[plane.first] + arc.arcRadius * std::cos (angle);
    point[plane.second] = arc.arcCenter[plane.second] + arc.arcRadius * std::sin (angle);
}

inline void ClearPiece (MotionCmd::CornerPiece& piece, int group)
{
    // Group 1 clears elements 3 to 5; the other groups keep their corner.
    for (int k = 3 * group; k < 3 * group + 3; ++k)
        piece.endPoint[k] = piece.centre[k] = piece.normal[k] = piece.direction[k] = 0.0;
    piece.length[group] = piece.radius[group] = piece.sweep[group] = 0.0;
    piece.startAngle[group] = piece.endAngle[group] = 0.0;
}

/** The record's last child, or the record. */
inline MotionCmd::Data& LastPiece (MotionCmd::Data& record)
{
    return record.GetChildCount() > 0 ? *record.GetChild (record.GetChildCount() - 1) : record;
}

/** A new child that runs like the move itself. */
inline MotionCmd::Data& AddPiece (MotionCmd::Data& record)
{
    auto& piece = *record.AddChild();
    piece.line = record.line;
    piece.id = record.id;
    // NextPiece() ends a probe move at the first record without this, so each piece must carry it.
    piece.expectEvent = record.expectEvent;
    piece.move.moveNumber = record.move.moveNumber;
    piece.move.speed = record.move.speed;
    piece.move.speedMode = record.move.speedMode;
    piece.move.feedRate = record.move.feedRate;
    piece.move.spindleSpeed = record.move.spindleSpeed;
    piece.move.probeMode = record.move.probeMode;
    piece.move.limitKind = record.move.limitKind;
    return piece;
}

} // namespace PlannerGeometry
