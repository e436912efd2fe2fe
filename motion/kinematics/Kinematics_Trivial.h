/*
 * Passes nine values through unchanged in both directions; the type has no parameters, and its
 * panel shows a fixed text.
 */
#pragma once

#include "motion/kinematics/Kinematics.h"

class Kinematics_TrivialComp : public KinematicsBaseComp
{
public:
    Kinematics_TrivialComp();

    void SetParameters (const juce::Array<double>&) override {}
    /* With no fields to read, the caller's array keeps what it held. */
    void GetParameters (juce::Array<double>&) override {}

private:
    juce::Label text;
};

/** Each motor moves the axis of its name. */
class Kinematics_Trivial : public KinematicsBase
{
public:
    Kinematics_Trivial() { component = std::make_unique<Kinematics_TrivialComp>(); }

    int GetId() const override { return 1; }
    void SetParameters (const juce::Array<double>&) override {}
    void GetParameters (juce::Array<double>&) const override {}
    bool MotorToAxis (const double* motor, double* axis) const override { return Copy (motor, axis); }
    bool AxisToMotor (const double* axis, double* motor) const override { return Copy (axis, motor); }

private:
    static bool Copy (const double* from, double* to)
    {
        /* Both arrays must hold nine values: the count is fixed and neither pointer is checked. */
        std::copy_n (from, 9, to);
        return true;
    }
};
