/*
 * Turns X and Y about the centre of a rotary table by the angle in value 5, and builds the panels
 * of the table and the fourth axis.
 */
#include "motion/kinematics/RotaryKinematics.h"

#include <cmath>

Kinematics_RotaryC::Kinematics_RotaryC()
{
    component =
        std::make_unique<KinematicsPanel> ("Rotary table with rotation around axis Z. Table center is at position X0 Y0.", 48);
}

bool Kinematics_RotaryC::Turn (const double* from, double* to, double direction)
{
    const double angle = direction * juce::degreesToRadians (from[5]);
    const double x = from[0], y = from[1];
    std::copy_n (from, 9, to);
    // At 90 degrees X 10, Y 0 becomes X 0, Y 10. Value 5 itself passes unchanged, so a call with
    // the opposite direction turns the point back.
    to[0] = x * std::cos (angle) - y * std::sin (angle);
    to[1] = x * std::sin (angle) + y * std::cos (angle);
    return true;
}

Kinematics_FourthAxis::Kinematics_FourthAxis (const char* description)
{
    // make_unique cannot deduce a bare braced list, so the type of the row list is spelled out.
    component = std::make_unique<KinematicsPanel> (
        description, 64,
        std::initializer_list<KinematicsPanel::Row>{
            {"Distance from center of rotation to zero height", "Distance:", 0.0, 0.0, 0.0001}});
}
