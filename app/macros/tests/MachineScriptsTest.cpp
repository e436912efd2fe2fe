/*
 * Runs the built-in commands and subprograms from start to end and judges them by where the
 * simulated motors stand, what parameters they leave and what lines they log. The first test only
 * has the texts checked by the interpreter. Tests that need switches, a workpiece or a sensor call
 * Connect with them, set the matching parameters, start a command, answer its box if it has one,
 * and look at the outcome once the engine is idle. Obstacles that always return false serve as
 * counters of positions where the machine should not have been.
 */
#include "app/macros/tests/MachineScripts.h"

#include "app/commands/CommandIds.h"
#include "app/macros/DefaultScripts.h"
#include "app/macros/ProbeLibrary.h"

// Nothing moves here, so no machine is furnished. The texts are only handed to the interpreter,
// and a failure names the command and the line.
TEST_F (MachineScripts, EveryTextPassesTheInterpreter)
{
    int count = 0, line = 0;
    std::string error;
    for (CommandID id = 0; id < commandCount; ++id)
    {
        const auto text = GetDefaultCommandScript (*commands().GetCommand (id));
        if (text.isEmpty())
            continue;
        ++count;
        EXPECT_TRUE (Globals().TestCode (text.toStdString(), line, error)) << id << " line " << line << ": " << error;
    }
    // A command whose text went missing is skipped above and would fail nothing, so the total
    // guards against that. Whoever adds or removes a built-in script has to change this number,
    // and likewise the one for subprograms below.
    EXPECT_EQ (count, 150);

    count = 0;
    juce::String name;
    for (int number = 0; number <= 1000; ++number)
        if (GetDefaultSubprogramName (number, name))
        {
            ++count;
            EXPECT_TRUE (Globals().TestCode ("G65 P" + std::to_string (number) + " H0 E1 D10 I10 J10 Q100\nM2\n", line, error))
                << number << ": " << error;
        }
    EXPECT_EQ (count, 22);
}

TEST_F (MachineScripts, HomeInItsOrder)
{
    // Each switch is given by axis, direction, place and input pin. The pins 1, 2 and 3 have to
    // agree with the _limitpin parameters set below.
    Connect (
        [] (SimMachine& sim)
        {
            sim.AddLimitSwitch (0, -1, -3, 1);
            sim.AddLimitSwitch (1, -1, -4, 2);
            sim.AddLimitSwitch (2, 1, 2, 3);
        });
    Settings().softLimitsIgnore = 3;
    Set ("_limitpin_xn = 1; _limitpin_yn = 2; _limitpin_zp = 3; _home_speed = 1500; _home_speed_low = 300; _home_swdist = 1");
    // Z has order 1 and goes first, X and Y share order 2, and the axes without a switch get 0.
    for (int axis = 0; axis < 9; ++axis)
        Settings().homeOrder[axis] = axis == 2 ? 1 : axis < 2 ? 2 : 0;
    Settings().homeDir[0] = Settings().homeDir[1] = -1;
    Settings().homeDir[2] = 1;
    // The places deliberately differ from those on the simulated machine, -3, -4 and 2. Only a
    // homing that redefines the position at the switch, and then moves on to 1, 2 and 0, can pass.
    const double places[] = {-10, -20, 5}, moveTo[] = {1, 2, 0};
    std::copy_n (places, 3, Settings().homeSwPos);
    std::copy_n (moveTo, 3, Settings().homeMoveTo);

    ASSERT_TRUE (Run (Command::home));
    ASSERT_TRUE (UntilIdle (60));
    const auto position = machine().GetMotorPosition();
    EXPECT_NEAR (position.X, 1, 1e-3) << Log();
    EXPECT_NEAR (position.Y, 2, 1e-3);
    EXPECT_NEAR (position.Z, 0, 1e-3);

    // The switches lie where the settings say now.
    ASSERT_TRUE (RunCode ("M11P0\nG53 G38.1 X-1 F1500\nM11P1"));
    // This switch stood at -3 when the machine was connected. Homing declared that place to be
    // -10, so touching it again must show -10.
    EXPECT_NEAR (machine().GetMotorPosition().X, -10, 0.1);
}

// The limits lie where the axes are to go, and with a backlash the motors would have to go beyond them.
TEST_F (MachineScripts, HomeGoesAsFarAsTheLimitsAllow)
{
    Connect (
        [] (SimMachine& sim)
        {
            sim.AddLimitSwitch (0, -1, -3, 1);
            sim.AddLimitSwitch (1, -1, -4, 2);
        });
    Set ("_limitpin_xn = 1; _limitpin_yn = 2; _home_speed = 1500; _home_speed_low = 300; _home_swdist = 1");
    auto& s = Settings();
    for (int axis = 0; axis < 9; ++axis)
    {
        // X is homed before Y here, by orders 1 and 2, and the other axes have 0.
        s.homeOrder[axis] = axis < 2 ? axis + 1 : 0;
        s.homeDir[axis] = -1;
        // Switch, target and both negative limits all lie at 0, which leaves no room at all beyond
        // the switch.
        s.homeSwPos[axis] = s.homeMoveTo[axis] = s.motorLimitNeg[axis] = s.motionLimitNeg[axis] = 0.0;
        s.motorBacklash[axis] = s.motorBacklashRounded[axis] = axis < 2 ? 0.1 : 0.0;
    }
    for (const int type : {1, 2}) // external, internal
    {
        s.motorBacklashType = type;
        ASSERT_TRUE (Run (Command::home));
        ASSERT_TRUE (UntilIdle (60));
        // The target is 0, but taking up a backlash of 0.1 there would send the motor past its
        // limit. The axis therefore ends at 0 + 0.1, with either type of backlash.
        EXPECT_NEAR (Get ("_machine_x"), 0.1, 1e-3) << type << Log();
        EXPECT_NEAR (Get ("_machine_y"), 0.1, 1e-3) << type;
    }
}

// Two motors drive X, and each has a switch of its own.
TEST_F (MachineScripts, SquareAGantry)
{
    Connect (
        [] (SimMachine& sim)
        {
            sim.AddLimitSwitch (6, -1, -3, 1);
            sim.AddLimitSwitch (7, -1, -4, 2);
        });
    auto& s = Settings();
    s.softLimitsIgnore = 3;
    // Entry 3 holds 0 like entry 0, so that output follows X as well. Entries 6 and 7 are -1,
    // which leaves U and V free for the script to move the two motors apart.
    const int motors[9] = {0, 1, 2, 0, 4, 5, -1, -1, 8};
    std::copy_n (motors, 9, s.motorOutputOrder);
    s.gantrySquareAxis = 0;
    s.gantrySquareDir = -1;
    Set ("_limitpin_un = 1; _limitpin_vn = 2; _gantrysquare_speed = 600");
    ASSERT_TRUE (RunCode ("G10 L2 P1 R30")); // a part that lay askew

    // The second pass stops the script halfway, since the order of the outputs has to come back
    // after a stop just as after a full run.
    for (const bool stopped : {false, true})
    {
        BoxCloser warning;
        ASSERT_TRUE (Run (Command::gantrySquare));
        if (stopped)
        {
            // The stop waits until the script has changed entry 3. Any earlier, the order would
            // still be intact and its restoring would not be tested.
            ASSERT_TRUE (Until ([&] { return s.motorOutputOrder[3] != 0; }));
            ASSERT_TRUE (Run (Command::stop));
        }
        ASSERT_TRUE (UntilIdle (60));
        EXPECT_TRUE (Until ([&] { return std::equal (motors, motors + 9, s.motorOutputOrder); }, 5)) << stopped;
        EXPECT_TRUE (Log().contains ("Gantry is square, V axis difference was 1")) << Log();
        // Only a run to the end has to show the box; a stopped one may go without it.
        EXPECT_TRUE (stopped || Until ([&] { return warning.sawBox; })) << "X stands elsewhere than it says";
        // The switches lie at -3 and -4, so U and V differ by -3 - (-4) = 1 when both have
        // touched, and going back by equal ways keeps that difference.
        EXPECT_NEAR (machine().GetMotorPosition().U - machine().GetMotorPosition().V, 1, 0.01) << "both motors go back as far";
        ASSERT_TRUE (Until ([] { return Globals().IsUIReady(); }));
    }
}

TEST_F (MachineScripts, ComposeACycle)
{
    // clang-format off
    const std::pair<CommandID, const char*> cycles[] = {
        {792, "G98 G72 X1 Y0 R0 Z-5 K1 W125 H75 D40 P16 Q0.1 F2100"},
        {795, "G98 G12 X1 Y0 R0 Z-5 K1 W25 D6 P2.4 Q0.1 F2100 E210"},
        {796, "G98 G73 X1 Y0 R1 H1 Z-15 Q2 P0.5 E6 D0.5 F2100 S24000"},
        {797, "G98 G84 X1 Y0 R1 Z-15 K1 S24000"}};
    // The composed lines start at the current place, hence X1 Y0 in each of them.
    ASSERT_TRUE (RunCode ("G0 X1"));
    for (const auto& [id, line] : cycles)
    {
        ASSERT_TRUE (Run (id));
        ASSERT_TRUE (AnswerOk());
        ASSERT_TRUE (UntilIdle());
        EXPECT_TRUE (Log().contains (line)) << id << "\n" << Log();
    }
    // clang-format on
    EXPECT_NEAR (WorkPosition().X, 1, 1e-6); // nothing was to be done with them

    // The cutter of the table, turning.
    ASSERT_TRUE (RunCode ("G10 L1 P3 D10\nM61 Q3"));
    // This stored answer makes the command carry out the cycle, whereas the rounds above only
    // wrote the line to the log. Only its beginning is awaited: the tool has gone below Z-0.5 with
    // the spindle turning.
    Globals().program->state.SetNumber ("Cycle Mill Circular Pocket,option", 2);
    ASSERT_TRUE (Run (795));
    ASSERT_TRUE (AnswerOk());
    ASSERT_TRUE (Until ([] { return WorkPosition().Z < -0.5; })) << Log();
    EXPECT_EQ (machine().GetSpindleDir(), 1);
    // D10 comes from tool 3 of the table and replaces the D6 of the first round.
    EXPECT_TRUE (Log().contains ("W25 D10 P4")) << Log();
}

TEST_F (MachineScripts, MoveToWhatTheOperatorReads)
{
    // Four corners of equal height raise the whole area by 0.7 without tilting it, so a move that
    // forgets this correction shows in Z alone.
    auto& state = Globals().program->state;
    for (const double x : {-100, 100})
        for (const double y : {-100, 100})
            state.warpPoints.Add ({x, y, 0.7});
    ASSERT_TRUE (RunCode ("G10 L2 P2 X2 Y1 R30\nG55\nG10 L3 X0 Y1 Z0 A-1 B0 C0 I1 J2 K0\nG53 G0 X5 Y6 Z3"));

    // The camera keeps its distance on the machine, however the workpiece lies.
    Settings().cameraOffset1[0] = Settings().cameraOffset2[0] = 3;
    // The offset of 3 is added to machine X5 by 663, giving 8, and taken off by 664, giving 5
    // again. Y6 and Z3 must not change, although G55 is turned by 30 degrees.
    for (const auto& [command, x] : {std::pair<CommandID, double> (663, 8), {664, 5}})
    {
        ASSERT_TRUE (Run (command));
        ASSERT_TRUE (UntilIdle());
        EXPECT_TRUE (machine().GetMotorPosition().IsEqualTol ({x, 6, 3}, 1e-6)) << command;
    }

    // The position is compared only after both commands have run, as it takes the two together to
    // reach the work zero in all three axes.
    for (const CommandID command : {650, 657})
    {
        ASSERT_TRUE (Run (command));
        ASSERT_TRUE (UntilIdle());
    }
    EXPECT_TRUE (WorkPosition().IsEqualTol ({0, 0, 0}, 1e-3)) << WorkPosition().ToString();
    // The points lie in the global program and not in the fixture, so the test takes them out
    // itself.
    state.warpPoints.Clear();
}

TEST_F (MachineScripts, MoveToZeroBesideThePart)
{
    static std::atomic<int> inPart{0}; // positions on the way across that are too low
    static std::atomic<double> height{0};
    Connect (
        [] (SimMachine& sim)
        {
            // The comma operator makes this return false each time, so nothing is ever touched. It
            // only counts positions strictly between the start at X3 and the goal at X0; the
            // vertical moves at both ends are left out by the margins of 0.01.
            sim.AddObstacle ([] (const POSITION& tip)
                             { return inPart += tip.X > 0.01 && tip.X < 2.99 && tip.Z < height - 0.01, false; });
        });
    for (const double start : {-4.0, 4.0})
    {
        // With a height of -100 nothing counts while the machine goes to its start.
        height = -100;
        ASSERT_TRUE (RunCode ("G0 Z5\nG0 X3 Y2\nG0 Z" + std::to_string (start)));
        // From Z-4 the tool has to rise to 0 before it crosses, and from Z4 it has to stay at 4
        // until it is across.
        height = std::max (start, 0.0);
        ASSERT_TRUE (Run (Command::moveToZero));
        ASSERT_TRUE (UntilIdle());
        EXPECT_TRUE (machine().GetMotorPosition().IsEqualTol ({0, 0, 0}, 1e-6)) << start;
        // The count is not reset between the starts, so a fault in the first one also shows in the
        // second.
        EXPECT_EQ (inPart, 0) << start;
    }
}

TEST_F (MachineScripts, UnwindARotaryAxis)
{
    ASSERT_TRUE (Run (Command::machinePositionToValue, CommandArgsStruct::WithIndex (3, 725)));
    ASSERT_TRUE (UntilIdle());
    EXPECT_NEAR (machine().GetMotorPosition().A, 725, 1e-6);
    // Index 2 is Z, which does not rotate, so the command has to be refused. Index 3 is A.
    EXPECT_FALSE (Run (682, CommandArgsStruct::WithValue (2)));
    ASSERT_TRUE (Run (682, CommandArgsStruct::WithValue (3)));
    ASSERT_TRUE (UntilIdle());
    // Two full turns come off without the axis turning back through them: 725 - 2 * 360 = 5.
    EXPECT_NEAR (machine().GetMotorPosition().A, 5, 1e-6);
}

TEST_F (MachineScripts, MeasureAHole)
{
    Connect (
        [] (SimMachine& sim)
        {
            sim.AddObstacle ([] (const POSITION& tip)
                             { return std::hypot (tip.X - 2, tip.Y + 1) > 6; }); // of diameter 12 around X2 Y-1
        });
    PrepareProbe();
    ASSERT_TRUE (Run (809));
    ASSERT_TRUE (AnswerOk()); // its dialog
    ASSERT_TRUE (UntilIdle (60));
    EXPECT_NEAR (Get ("_measure_x"), 2, 0.05) << Log();
    EXPECT_NEAR (Get ("_measure_y"), -1, 0.05);
    EXPECT_NEAR (Get ("_measure_sizex"), 14, 0.1); // the tip's radius on both sides
    EXPECT_NEAR (machine().GetMotorPosition().X, 2, 0.05);

    // A cycle is offered there, wherever the machine is by then.
    Set ("_measure_x = 2; _measure_y = -1");
    // Turned work axes, another position and inches all try to mislead the cycle that is offered.
    ASSERT_TRUE (RunCode ("G10 L2 P2 R90\nG55\nG53 G0 X5 Y4\nG20"));
    ASSERT_TRUE (Run (795));
    ASSERT_TRUE (AnswerOk());
    ASSERT_TRUE (UntilIdle());
    // In axes turned by 90 degrees, machine X2 Y-1 becomes X-1 Y-2. Divided by 25.4 this gives
    // -0.03937 and -0.07874, and the Q of 0.1 mm becomes 0.003937.
    EXPECT_TRUE (Log().contains ("G12 X-0.03937 Y-0.07874 ") && Log().contains (" Q0.003937 ")) << Log();
}

TEST_F (MachineScripts, MeasureTheAngleOfAnEdge)
{
    Connect (
        [] (SimMachine& sim)
        {
            sim.AddObstacle ([] (const POSITION& tip) { return tip.X + 0.1 * tip.Y >= 4; }); // 5.7 degrees askew
        });
    PrepareProbe();
    ASSERT_TRUE (Run (806));
    ASSERT_TRUE (AnswerOk());
    ASSERT_TRUE (UntilIdle (60));
    // The angle is read from the last logged R after two spaces. A lean of 0.1 per unit is atan
    // 0.1, about 5.71 degrees.
    EXPECT_NEAR (Log().fromLastOccurrenceOf ("  R", false, false).getDoubleValue(), 5.7, 0.3) << Log();
}

TEST_F (MachineScripts, MeasureHeightsWhateverTheCallersModes)
{
    Connect ([] (SimMachine& sim) { sim.SetSurface (-3.5); });
    PrepareProbe();
    Set ("_workoff_useprobe = 1");
    // Incremental modes are switched on before the call. A subprogram that took them over from its
    // caller would read its own absolute targets as distances.
    ASSERT_TRUE (RunCode ("G91 G91.2\nG65 P120 R1\n"));
    EXPECT_NEAR (Get ("_workoff_z"), -3.5, 0.02) << Log();
    // The work zero lies at -3.5, so a work Z of 3.5 means that the machine is back at machine Z0.
    EXPECT_NEAR (WorkPosition().Z, 3.5, 0.02);
}

// Machine zero, where the settings stand as delivered, may be below the table.
TEST_F (MachineScripts, MeasureNoToolBeforeTheSensorHasAPlace)
{
    Connect ([] (SimMachine& sim) { sim.SetToolSensor (0, 0, 2, -6); });
    PrepareProbe();
    ASSERT_TRUE (RunCode ("G0 X3 Y2 Z4"));
    // The _tooloff_sensor parameters are left unset on purpose, although the simulated sensor
    // would answer at X0 Y0.
    Set ("_tc_enable = 1; _tc_safeheight_en = 0; _tc_action = 0; _tc_toolmeasure = 2");
    const std::function<bool()> ways[] = {[] { return Run (641); }, [] { return Run (642); },
                                          [] { return Run (Command::measureToolLength); },
                                          [] { return Run (Command::startCode, CommandArgsStruct::WithText ("T1 M6")); }};
    // Each way has to raise a box and then leave the machine exactly where it stood, at X3 Y2 Z4.
    // The pointer difference in the message is the index of the way that failed.
    for (const auto& start : ways)
    {
        ASSERT_TRUE (start());
        ASSERT_TRUE (AnswerOk()) << Log();
        ASSERT_TRUE (UntilIdle (60));
        EXPECT_TRUE (machine().GetMotorPosition().IsEqualTol ({3, 2, 4}, 1e-6)) << &start - ways << "\n" << Log();
    }
}

TEST_F (MachineScripts, MeasureTheToolOnItsSensor)
{
    static std::atomic<int> turning{0}; // the machine lives on for a moment
    Connect (
        [] (SimMachine& sim)
        {
            sim.SetToolSensor (5, 5, 2, -6);
            // Touches nothing, but counts positions below Z0 at which the spindle is still
            // turning.
            sim.AddObstacle ([] (const POSITION& tip) { return turning += tip.Z < 0 && machine().GetSpindleDir() != 0, false; });
        });
    PrepareProbe();
    Set ("_tooloff_safeheight = 0; _tooloff_rapidheight = -1; _tooloff_sensorx = 5; _tooloff_sensory = 5; _tooloff_sensorz = -10;"
         "_tooloff_speed = 1500; _tooloff_speed_low = 300; _tooloff_swdist = 0.5");
    // The M0 gives the second pass a halt in which a program can still be resumed while the typed
    // line measures the tool.
    ASSERT_TRUE (Load ("M0\nM2\n"));
    for (const bool isHalted : {false, true}) // the operator has switched the spindle on
    {
        const auto isReady = [] { return engine().IsReadyForCommand(); };
        if (isHalted)
            ASSERT_TRUE (Run (Command::start) && Until ([&] { return engine().CanResume() && isReady(); }));
        ASSERT_TRUE (Run (Command::spindle));
        ASSERT_TRUE (Until ([] { return machine().GetSpindleDir() != 0; }));
        ASSERT_TRUE (Run (Command::startCode, CommandArgsStruct::WithText ("G65 P122 R1\n")));
        // The machine is ready also before the line has begun, so the descent below -1.5 is
        // awaited first and readiness only after it.
        ASSERT_TRUE (Until ([] { return machine().GetMotorPosition().Z < -1.5; }) && Until (isReady, 60));
        // The sensor gives contact at Z-6 and its place is set to Z-10, so the length is -6 -
        // (-10) = 4.
        EXPECT_NEAR (Get ("_tooloff_z"), 4, 0.02) << Log();
        EXPECT_NEAR (machine().GetMotorPosition().X, 0, 1e-3); // back where it was
        EXPECT_EQ (turning, 0) << isHalted;
        EXPECT_EQ (machine().GetSpindleDir(), 0);
    }
}
