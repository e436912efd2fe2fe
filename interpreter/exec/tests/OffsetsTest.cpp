#include "interpreter/run/tests/RunProgram.h"

#include <complex>
#include <gtest/gtest.h>

// The ways to set an offset, each in every state, against a reckoning that shares nothing with the interpreter's.

namespace
{

void turn (double& a, double& b, double centreA, double centreB, double angle)
{
    const std::complex<double> centre (centreA, centreB);
    const auto p = (std::complex<double> (a, b) - centre) * std::polar (1.0, angle * 3.14159265358979323846 / 180.0) + centre;
    a = p.real();
    b = p.imag();
}

/** X, Y and Z of a work position on their way to the machine. The surface rises 1 mm in 100 along X. */
VECTOR reckon (const Interpreter::ModalStateCls& s, const POSITION& work)
{
    VECTOR p = work.GetXYZ();
    for (unsigned i = 0; i < 3; ++i)
        p[i] = s.scaleCentreXYZ[i] + s.scaleXYZ[i] * (p[i] - s.scaleCentreXYZ[i]);
    const unsigned a = (unsigned) s.plane, b = (a + 1) % 3;
    turn (p[a], p[b], s.rotationCentreXYZ[a], s.rotationCentreXYZ[b], s.rotationAngleXYZ);
    p += (s.workOffset + s.axisOffset).GetXYZ();
    turn (p.X, p.Y, 0.0, 0.0, s.coordSysRotation);
    p += s.coordSysOffset.GetXYZ();

    VECTOR machine = s.toolOffset.GetXYZ();
    for (int row = 0; row < 3; ++row)
        machine[(unsigned) row] += s.transform.GetElement (row, 0) * p.X + s.transform.GetElement (row, 1) * p.Y +
                                   s.transform.GetElement (row, 2) * p.Z + s.transform.GetElement (row, 3);
    if (s.warpPoints.IsValid())
        machine.Z += machine.X / 100.0;
    return machine;
}

const char* const states[] = {
    "",
    "G20",
    "G91",
    "G16",
    "G55", // at X90 Y45, turned by 30 degrees
    "G51 X3 P2",
    "G51 I-1 J3",
    "G68 X10 Y5 R25",
    "G18 G68 X10 Z5 R25",
    "G52 X3 Y-4",
    "G92 X7 Y2",
    "G44 H1",
    "G10 L3 X0 Y1 Z0 A-1 B0 C0 I10 J20 K0", // a matrix that turns by 90 degrees
    "warp",
    "G20 G55 G92 X2\nG51 X1 I2 J-1 K1\nG68 X1 R40\nG52 Y1\nG10 L3 X0 Y1 Z0 A-1 B0 C0 I10 J20 K0\nwarp",
};

/** In that state, with a tool that has an offset on each axis. */
struct Runner : ProgramRunner
{
    explicit Runner (std::string how)
    {
        state.RegisterSystemParameters();
        options.kind = Interpreter::RunKind::Command; // the next lines keep G91
        if (const size_t warp = how.find ("warp"); warp != std::string::npos)
        {
            how.resize (warp);
            for (const double x : {-1e3, 1e3})
                for (const double y : {-1e3, 1e3})
                    state.warpPoints.Add ({x, y, x / 100.0});
        }
        Do ("G10 L2 P2 X90 Y45 R30\nG10 L2 P4 X-7 Y3 R-50\nG10 L1 P1 X2 Y1 Z12\nG53 G0 X100 Y50\nG43 H1\n" + how);
    }

    void Do (const std::string& program) { ASSERT_EQ (Run (program), -1) << program << errors.GetText (true); }

    void Move (const char* distanceMode, const POSITION& to)
    {
        Do (std::string ("G21 G15 G0 ") + distanceMode + to.WithoutABC().WithoutUVW().ToString());
    }
};

} // namespace

TEST (Offsets, SetFromThePositionGiveTheWantedReading)
{
    const double none = Interpreter::ModalStateCls::notSet;
    const struct
    {
        const char* set;
        VECTOR reading;           // in the program's units; unset: as before
        const char* then = "G94"; // puts into force what was set
    } ways[] = {
        {"G92 X0", {0, none, none}},
        {"G92 X1 Y2 Z3", {1, 2, 3}},
        {"G57 G92 X1 Z2", {1, none, 2}, "G57"}, // turned by -50 degrees
        {"G10 L20 P#<_coordsys> X0 Y0", {0, 0, none}},
        {"G10 L20 P#<_coordsys> Y4", {none, 4, none}},
        {"G10 L20 P#<_coordsys> X10 Y5 R30", {10, 5, none}},
        {"G10 L20 P4 X1 Z2", {1, none, 2}, "G57"},
        {"G10 L10 P1 Z1", {none, none, 1}},
        {"G10 L10 P1 X5 Y6", {5, 6, none}},
    };
    for (const char* state : states)
        for (const auto& way : ways)
        {
            SCOPED_TRACE (std::string (state) + " / " + way.set);
            Runner before (state), after (state);
            const auto& s = after.state;
            const POSITION machine = s.machinePosition;
            before.Do (way.then);
            after.Do (std::string (way.set) + "\n" + way.then);

            POSITION reading = before.state.workPosition;
            reading.SetXYZ (VECTOR::Merge (s.VectorToMM (way.reading), reading.GetXYZ()));
            EXPECT_TRUE (s.machinePosition == machine);
            EXPECT_TRUE (s.workPosition.IsEqual (reading)) << s.workPosition.ToString() << "not " << reading.ToString();

            // The move to where it stands moves nothing, the next one goes where it should.
            after.Move ("G90", reading);
            EXPECT_TRUE (s.machinePosition.IsEqualTol (machine, 1e-5)) << s.machinePosition.ToString();
            after.Move ("G90", reading + POSITION (3, 1, -2));
            EXPECT_TRUE (s.machinePosition.GetXYZ().IsEqualTol (reckon (s, reading + POSITION (3, 1, -2)), 1e-5))
                << s.machinePosition.ToString();
        }
}

TEST (Offsets, SetByParametersHoldAtOnce)
{
    for (const char* state : states)
        for (const char* set : {"#<_workoff_x>=5", "#<_axisoff_axis|1>=5", "#<_tooloff_z>=5", "#<_tooloff>=1", "#<_coordsys>=4",
                                "#<_coordsys_y>=5", "#<_coordsys_rot>=20", "#<_axisscale_i>=3", "#<_axisrot_ang>=15",
                                "#<_axisrot_x>=5", "#<_plane>=18", "G10 L2 P#<_coordsys> X5 R10"})
        {
            SCOPED_TRACE (std::string (state) + " / " + set);
            Runner runner (state);
            const auto& s = runner.state;
            const POSITION machine = s.machinePosition;
            // X reads already what the parameter makes of it.
            runner.Do (std::string (set) + "\n#<_error> = [TOWORK[#<_machine_x>,0] - #<_x>]");
            EXPECT_TRUE (s.machinePosition == machine);
            EXPECT_NEAR (s.namedValues.GetValue ("_error", true, true, -1), 0.0, 1e-9);
            EXPECT_TRUE (machine.GetXYZ().IsEqualTol (reckon (s, s.workPosition), 1e-9));

            const POSITION next = s.workPosition + POSITION (1, 0, -2);
            runner.Move ("G91", {1, 0, -2});
            EXPECT_TRUE (s.machinePosition.GetXYZ().IsEqualTol (reckon (s, next), 1e-5)) << s.machinePosition.ToString();
        }
}
