/*
 * Converts between motor values and tool position for four machines whose motors move the tool
 * together. Values of uncoupled axes pass through by index, so both arrays must hold nine. The two
 * delta robots find the tool with findEffector, which gets the upper ends of their rods, and go
 * the other way one arm at a time. They don't test for impossible positions beforehand: roots and
 * divisions turn these into NaN or infinity, and a check for finite results refuses them.
 */
#include "motion/kinematics/ParallelKinematics.h"

#include <cmath>

static constexpr double sqrt3 = 1.7320508075688772;
static constexpr double shortest = 0.001; // of a length that can be entered

using Rows = std::initializer_list<KinematicsPanel::Row>;

// ---- HBot ----

Kinematics_HBot::Kinematics_HBot()
{
    component = std::make_unique<KinematicsPanel> ("", 48);
}

bool Kinematics_HBot::MotorToAxis (const double* motor, double* axis) const
{
    // Sum and difference of the motors are twice the axes, so the opposite conversion does the
    // work and the belt axes are halved: motors 30 and 10 give 40 and 20, hence X 20 and Y 10.
    if (! AxisToMotor (motor, axis))
        return false;
    for (const int i : {0, 1, 6, 7})
        axis[i] *= 0.5;
    return true;
}

bool Kinematics_HBot::AxisToMotor (const double* axis, double* motor) const
{
    const double x = axis[0], y = axis[1], u = axis[6], v = axis[7];
    std::copy_n (axis, 9, motor);
    motor[0] = x + y;
    motor[1] = x - y;
    motor[6] = u + v;
    motor[7] = u - v;
    return true;
}

// ---- Bipod ----

Kinematics_Bipod::Kinematics_Bipod()
{
    component = std::make_unique<KinematicsPanel> (
        "Bipod is a device that consists of two motors placed on a wall. Wires attach each motor to effector and are always "
        "perpendicular to each other.",
        64, Rows{{"Distance between motors", "Distance:", shortest, distance}});
}

void Kinematics_Bipod::SetParameters (const juce::Array<double>& values)
{
    if (values.size() == 1)
        distance = values[0];
}

bool Kinematics_Bipod::MotorToAxis (const double* motor, double* axis) const
{
    const double first = motor[0] * motor[0], second = motor[1] * motor[1];
    // Subtracting the equations of the two wires' circles leaves x. At distance 100 with both
    // wires 70.71, x is 10000 / 200 = 50 and height 5000 - 2500, so Y is 50.
    const double x = (first - second + distance * distance) / (2.0 * distance);
    const double height = first - x * x;
    // The negated comparisons refuse NaN too. Wires too short to meet make the height negative: 10
    // and 10 at distance 100 give 100 - 2500.
    if (! (distance > 0.0) || ! (height >= 0.0) || ! std::isfinite (height))
        return false;
    std::copy_n (motor, 9, axis);
    axis[0] = x;
    // This is the positive root. Y 50 and Y -50 need the same wire lengths, so a negative Y does
    // not come back.
    axis[1] = std::sqrt (height);
    return true;
}

bool Kinematics_Bipod::AxisToMotor (const double* axis, double* motor) const
{
    const double x = axis[0], y = axis[1];
    // The sum can be finite only if both x and y are, so one test covers the two.
    if (! (distance > 0.0) || ! std::isfinite (x + y))
        return false;
    std::copy_n (axis, 9, motor);
    motor[0] = std::hypot (x, y);
    motor[1] = std::hypot (distance - x, y);
    return true;
}

// ---- Both delta robots ----

struct Joint
{
    double x, y, z;
};

/**
    The effector hangs on three rods of one length, so it is where the spheres around their upper joints meet: of the two points
    the lower one. The first joint is at X 0. False where the rods don't meet.
*/
static bool findEffector (const Joint& one, const Joint& two, const Joint& three, double rod, double* point)
{
    // Twice the signed area of the triangle that the joints form seen from above. It is 0 when
    // they stand in one line; the divisions by it then give no finite x and y, and the position is
    // refused.
    const double determinant = (two.y - one.y) * three.x - (three.y - one.y) * two.x;
    // Squared distances from the origin. Taking the first sphere's equation from the other two
    // cancels the squares and leaves two linear equations, which give x and y in terms of z.
    const double w1 = one.y * one.y + one.z * one.z;
    const double w2 = two.x * two.x + two.y * two.y + two.z * two.z;
    const double w3 = three.x * three.x + three.y * three.y + three.z * three.z;

    // x = (a1 z + b1) / determinant, y = (a2 z + b2) / determinant
    const double a1 = (two.z - one.z) * (three.y - one.y) - (three.z - one.z) * (two.y - one.y);
    const double b1 = -((w2 - w1) * (three.y - one.y) - (w3 - w1) * (two.y - one.y)) / 2.0;
    const double a2 = -(two.z - one.z) * three.x + (three.z - one.z) * two.x;
    const double b2 = ((w2 - w1) * three.x - (w3 - w1) * two.x) / 2.0;

    const double fromFirst = b2 - one.y * determinant;
    // Coefficients of the quadratic in z, from the first sphere's equation multiplied by the
    // squared determinant.
    const double a = a1 * a1 + a2 * a2 + determinant * determinant;
    const double b = 2.0 * (a1 * b1 + a2 * fromFirst - one.z * determinant * determinant);
    const double c = fromFirst * fromFirst + b1 * b1 + determinant * determinant * (one.z * one.z - rod * rod);
    // As a is not negative, adding the root inside the brackets picks the lower z. Spheres that
    // don't meet make the root NaN. Joints at height 167.03 and radius 110 with rods of 200 give z
    // = 167.03 - 167.03 = 0.
    const double z = -0.5 * (b + std::sqrt (b * b - 4.0 * a * c)) / a;
    const double x = (a1 * z + b1) / determinant, y = (a2 * z + b2) / determinant;
    if (! std::isfinite (x) || ! std::isfinite (y) || ! std::isfinite (z))
        return false;
    point[0] = x;
    point[1] = y;
    point[2] = z;
    return true;
}

/** The first three values are the solution, the others pass. */
static void takeSolution (const double* solution, const double* from, double* to)
{
    const double values[] = {solution[0], solution[1], solution[2]};
    // This copy must come first, or it would overwrite the solution with the first three inputs.
    std::copy_n (from, 9, to);
    std::copy_n (values, 3, to);
}

// ---- Hinged arms ----

Kinematics_Tripod::Kinematics_Tripod()
{
    component = std::make_unique<KinematicsPanel> (
        "A delta robot with rotational joints is a type of parallel robot. It consists of three arms connected to universal "
        "joints at the base. The key design feature is the use of parallelograms in the arms, which maintains the orientation of "
        "the end effector. This kinematics is often used in pick and place machines, packaging, medical and pharmaceutical "
        "industry.",
        96,
        Rows{{"Length of push rods", "Arm Length:", shortest, armLength},
             {"Distance from effector center to push rods", "Effector Offset:", shortest, effectorOffset},
             {"Distance from center to motor axis", "Fixed Offset:", shortest, fixedOffset},
             {"Motor hinge length", "Hinge Length:", shortest, hingeLength}});
}

void Kinematics_Tripod::SetParameters (const juce::Array<double>& values)
{
    if (values.size() != 4)
        return;
    armLength = values[0];
    effectorOffset = values[1];
    fixedOffset = values[2];
    hingeLength = values[3];
}

void Kinematics_Tripod::GetParameters (juce::Array<double>& values) const
{
    int i = 0;
    for (const double value : {armLength, effectorOffset, fixedOffset, hingeLength})
        values.set (i++, value);
}

bool Kinematics_Tripod::MotorToAxis (const double* motor, double* axis) const
{
    // Taking the effector's size off the base lets the three rods meet in one point. Offsets of
    // 170 and 70 give 28.87; at angle 0 a hinge of 40 makes the reach 68.87, and rods of 150 put Z
    // at -133.26.
    const double inner = (fixedOffset - effectorOffset) / sqrt3 / 2.0;
    double reach[3], height[3];
    for (int i = 0; i < 3; ++i)
    {
        const double angle = juce::degreesToRadians (motor[i]);
        reach[i] = inner + hingeLength * std::cos (angle);
        // A positive angle lowers the end of the hinge.
        height[i] = -hingeLength * std::sin (angle);
    }
    double point[3];
    if (! findEffector ({0.0, -reach[0], height[0]}, {reach[1] * 0.5 * sqrt3, reach[1] * 0.5, height[1]},
                        {-reach[2] * 0.5 * sqrt3, reach[2] * 0.5, height[2]}, armLength, point))
        return false;
    takeSolution (point, motor, axis);
    return true;
}

/** In the plane of the arm, the hinge ends where its circle meets the sphere of the push rod: of two points the outer one. */
bool Kinematics_Tripod::ArmAngle (double x, double y, double z, double& angle) const
{
    constexpr double sideToCentre = 0.288675; // of a triangle with sides of 1
    const double base = -sideToCentre * fixedOffset;
    const double effector = y - sideToCentre * effectorOffset;
    // Subtracting the circle from the sphere leaves the line z = a + b * y through both meeting
    // points. A z of 0 makes the divisions fail, which ends in an angle that is not finite.
    const double a =
        (x * x + effector * effector + z * z + hingeLength * hingeLength - armLength * armLength - base * base) / (2.0 * z);
    const double b = (base - effector) / z;
    const double root = std::sqrt (hingeLength * (b * b * hingeLength + hingeLength) - (a + b * base) * (a + b * base));
    // The arm points towards negative Y, so the smaller solution is the outer one.
    const double jointY = (base - a * b - root) / (b * b + 1.0);
    const double jointZ = a + b * jointY;
    // atan covers -90 to 90 degrees, so a hinge folded inwards past its axis needs half a turn
    // more. At 120 degrees a hinge of 40 reaches -20 and drops 34.64: atan gives -60, and adding
    // 180 gives 120.
    angle = juce::radiansToDegrees (std::atan (-jointZ / (base - jointY))) + (jointY > base ? 180.0 : 0.0);
    return std::isfinite (angle);
}

bool Kinematics_Tripod::AxisToMotor (const double* axis, double* motor) const
{
    const double x = axis[0], y = axis[1], z = axis[2], s = sqrt3 / 2.0;
    double angles[3];
    // ArmAngle solves the arm towards negative Y, so the point is turned by -120 and 120 degrees
    // to bring the other two arms there. This must match the joints in MotorToAxis. A refusal
    // leaves motor untouched, as the angles are still local.
    if (! ArmAngle (x, y, z, angles[0]) || ! ArmAngle (-0.5 * x + s * y, -0.5 * y - s * x, z, angles[1]) ||
        ! ArmAngle (-0.5 * x - s * y, -0.5 * y + s * x, z, angles[2]))
        return false;
    takeSolution (angles, axis, motor);
    return true;
}

// ---- Towers ----

static constexpr double towers[3][2] = {{0.0, 1.0}, {-0.8660254037844386, -0.5}, {0.8660254037844386, -0.5}}; // of radius 1

Kinematics_TripodLinear::Kinematics_TripodLinear()
{
    constexpr double lowest = -1000000.0;
    component = std::make_unique<KinematicsPanel> (
        "A delta robot with linear joints is a type of parallel robot. It consists of three arms connected to universal joints "
        "at the base. The key design feature is the use of parallelograms in the arms, which maintains the orientation of the "
        "end effector.\nThis kinematic is used on Rostock and Kossel type 3D printers.",
        96,
        Rows{{"Length of push rods", "Arm Length:", shortest, 269.0},
             {"Distance from effector center to push rods", "Effector Offset:", shortest, 33.0},
             {"Distance from carriage to effector", "Radius:", shortest, 110.0},
             {"Height of first carriage above table", "Offset 1:", lowest, 0.0},
             {"Height of second carriage above table", "Offset 2:", lowest, 0.0},
             {"Height of third carriage above table", "Offset 3:", lowest, 0.0}});
}

void Kinematics_TripodLinear::SetParameters (const juce::Array<double>& values)
{
    // GetParameters gives three values and the panel six; the first three have the same order in
    // both.
    if (values.size() != 3 && values.size() != 6)
        return;
    armLength = values[0];
    effectorOffset = values[1];
    radius = values[2];
}

void Kinematics_TripodLinear::GetParameters (juce::Array<double>& values) const
{
    int i = 0;
    for (const double value : {armLength, effectorOffset, radius})
        values.set (i++, value);
}

bool Kinematics_TripodLinear::MotorToAxis (const double* motor, double* axis) const
{
    // The first tower stands at X 0, as findEffector requires.
    const auto joint = [&] (int i) { return Joint{radius * towers[i][0], radius * towers[i][1], motor[i]}; };
    double point[3];
    if (! findEffector (joint (0), joint (1), joint (2), armLength, point))
        return false;
    takeSolution (point, motor, axis);
    return true;
}

bool Kinematics_TripodLinear::AxisToMotor (const double* axis, double* motor) const
{
    double heights[3];
    for (int i = 0; i < 3; ++i)
    {
        const double x = radius * towers[i][0] - axis[0], y = radius * towers[i][1] - axis[1];
        // The rod is the long side of a right triangle. For X 10, Y -20, Z 5 the first tower is 10
        // and 130 away: 40000 - 100 - 16900 = 23000, whose root 151.66 plus 5 gives 156.66.
        heights[i] = axis[2] + std::sqrt (armLength * armLength - x * x - y * y);
    }
    takeSolution (heights, axis, motor);
    // The heights are written before this check, so a refusal still changes motor. One NaN among
    // them makes the sum NaN.
    return std::isfinite (heights[0] + heights[1] + heights[2]);
}
