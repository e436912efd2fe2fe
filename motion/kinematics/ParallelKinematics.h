#pragma once

#include "motion/kinematics/KinematicsPanel.h"

// Machines whose motors move the tool jointly. None of these types is registered, so nobody can choose one.

/** Two belts: motors X and Y (and U and V) turn together for one axis, against each other for the other one. */
class Kinematics_HBot : public KinematicsBase
{
public:
    Kinematics_HBot();

    int GetId() const override { return 100; }
    void SetParameters (const juce::Array<double>&) override {}
    void GetParameters (juce::Array<double>&) const override {}
    bool MotorToAxis (const double* motor, double* axis) const override;
    bool AxisToMotor (const double* axis, double* motor) const override;
};

/** Hangs on two wires from a wall; the motors' values are their lengths. The first one is at X0 Y0, the second beside it. */
class Kinematics_Bipod : public KinematicsBase
{
public:
    Kinematics_Bipod();

    int GetId() const override { return 200; }
    void SetParameters (const juce::Array<double>& values) override;
    void GetParameters (juce::Array<double>& values) const override { values.set (0, distance); }
    bool MotorToAxis (const double* motor, double* axis) const override;
    bool AxisToMotor (const double* axis, double* motor) const override;

private:
    double distance = 100.0;
};

/** A delta robot with three hinged arms; the motors' values are their angles in degrees, 0 level. */
class Kinematics_Tripod : public KinematicsBase
{
public:
    Kinematics_Tripod();

    int GetId() const override { return 300; }
    void SetParameters (const juce::Array<double>& values) override;
    void GetParameters (juce::Array<double>& values) const override;
    bool MotorToAxis (const double* motor, double* axis) const override;
    bool AxisToMotor (const double* axis, double* motor) const override;

private:
    bool ArmAngle (double x, double y, double z, double& angle) const;

    double armLength = 150.0, effectorOffset = 70.0, fixedOffset = 170.0, hingeLength = 40.0;
};

/** A delta robot with carriages on three towers; the motors' values are their heights, not a number for one out of reach. */
class Kinematics_TripodLinear : public KinematicsBase
{
public:
    Kinematics_TripodLinear();

    int GetId() const override { return 310; }
    /** The heights of the carriages, which the panel adds, don't count yet. */
    void SetParameters (const juce::Array<double>& values) override;
    void GetParameters (juce::Array<double>& values) const override;
    bool MotorToAxis (const double* motor, double* axis) const override;
    bool AxisToMotor (const double* axis, double* motor) const override;

private:
    double armLength = 200.0, effectorOffset = 20.0, radius = 110.0;
};
