/*
 * Covers three kinds of machine: a table that turns X and Y, a fourth axis that copies the nine
 * values, and pairs of rotary axes that refuse to convert. The table keeps no settings, and its
 * two directions share one function that differs by the sign of the angle. The fourth axis holds
 * one distance, set by the derived types and handed out by the base. The paired types differ by
 * the id and description they give their common base.
 */
#pragma once

#include "motion/kinematics/KinematicsPanel.h"

// Machines with rotary axes. Only a table around Z has a conversion yet. None of these types is
// registered, so nobody can choose one.

/** A table that turns around the machine's Z axis at X0 Y0. */
class Kinematics_RotaryC : public KinematicsBase
{
public:
    Kinematics_RotaryC();

    int GetId() const override { return 500; }
    void SetParameters (const juce::Array<double>&) override {}
    void GetParameters (juce::Array<double>&) const override {}
    // The motors' X and Y are turned back by the table's angle, which undoes AxisToMotor: at 90
    // degrees motors 0 and 10 give X 10, Y 0.
    bool MotorToAxis (const double* motor, double* axis) const override { return Turn (motor, axis, -1.0); }
    bool AxisToMotor (const double* axis, double* motor) const override { return Turn (axis, motor, 1.0); }

private:
    // Refuses nothing and returns true for whatever angle it gets; both arrays must hold nine
    // values.
    static bool Turn (const double* from, double* to, double direction);
};

/** A fourth axis. Its values pass unchanged. */
class Kinematics_FourthAxis : public KinematicsBase
{
public:
    // SetParameters stays abstract in this class, so a derived type has to decide which values it
    // takes.
    explicit Kinematics_FourthAxis (const char* description);

    // Replaces the first entry and leaves later ones alone; an empty array grows by one.
    void GetParameters (juce::Array<double>& values) const override { values.set (0, distance); }
    bool MotorToAxis (const double* motor, double* axis) const override { return Copy (motor, axis); }
    bool AxisToMotor (const double* axis, double* motor) const override { return Copy (axis, motor); }

protected:
    double distance = 0.0; // from the centre of rotation to the zero height

private:
    static bool Copy (const double* from, double* to)
    {
        std::copy_n (from, 9, to);
        return true;
    }
};

class Kinematics_RotaryA : public Kinematics_FourthAxis
{
public:
    Kinematics_RotaryA() : Kinematics_FourthAxis ("4th axis A rotates around X axis.") {}

    int GetId() const override { return 800; }
    void SetParameters (const juce::Array<double>& values) override
    {
        // Another count, an empty array included, leaves the distance as it was.
        if (values.size() == 1)
            distance = values[0];
    }
};

class Kinematics_RotaryB : public Kinematics_FourthAxis
{
public:
    Kinematics_RotaryB() : Kinematics_FourthAxis ("4th axis B rotates around Y axis.") {}

    int GetId() const override { return 810; }
    void SetParameters (const juce::Array<double>& values) override { distance = values[0]; }
};

/** Two rotary axes: no position can be converted. */
class Kinematics_TwoRotary : public KinematicsBase
{
public:
    int GetId() const override { return id; }
    void SetParameters (const juce::Array<double>&) override {}
    void GetParameters (juce::Array<double>&) const override {}
    // Nothing is written, so after the refusal the caller's array still holds its old values and
    // must not be taken for a position.
    bool MotorToAxis (const double*, double*) const override { return false; }
    bool AxisToMotor (const double*, double*) const override { return false; }

protected:
    // Protected, so an object comes from a derived type, which supplies the id and the text. These
    // panels get no rows and show that there is nothing to configure.
    Kinematics_TwoRotary (int typeId, const char* description) : id (typeId)
    {
        component = std::make_unique<KinematicsPanel> (description, 48);
    }

private:
    const int id;
};

// clang-format off
struct Kinematics_TableAC : Kinematics_TwoRotary { Kinematics_TableAC() : Kinematics_TwoRotary (1000, "Dual rotary table with rotation around axis A and C.") {} };
// The ids go by construction: from 1000 two table axes, from 1100 two head axes, from 1200 a head
// with a table.
struct Kinematics_TableBC : Kinematics_TwoRotary { Kinematics_TableBC() : Kinematics_TwoRotary (1010, "Dual rotary table with rotation around axis B and C.") {} };
struct Kinematics_TableAB : Kinematics_TwoRotary { Kinematics_TableAB() : Kinematics_TwoRotary (1020, "Dual rotary table with rotation around axis A and B.") {} };
struct Kinematics_HeadCA : Kinematics_TwoRotary { Kinematics_HeadCA() : Kinematics_TwoRotary (1100, "Dual rotary head with rotation around axis C and A.") {} };
struct Kinematics_HeadCB : Kinematics_TwoRotary { Kinematics_HeadCB() : Kinematics_TwoRotary (1110, "Dual rotary head with rotation around axis C and B.") {} };
struct Kinematics_HeadBA : Kinematics_TwoRotary { Kinematics_HeadBA() : Kinematics_TwoRotary (1120, "Dual rotary head with rotation around axis B and A.") {} };
struct Kinematics_HeadBTableC : Kinematics_TwoRotary { Kinematics_HeadBTableC() : Kinematics_TwoRotary (1200, "Rotary head B with rotary table C.") {} };
struct Kinematics_HeadBTableA : Kinematics_TwoRotary { Kinematics_HeadBTableA() : Kinematics_TwoRotary (1210, "Rotary head B with rotary table A.") {} };
// clang-format on
