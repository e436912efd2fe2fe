#include "app/commands/tests/RunningApplication.h"

#include "interpreter/run/Program.h"

// The modal state and the system parameters as the application provides them.

class StateTest : public RunningApplication
{
protected:
    static double Value (const std::string& expression)
    {
        double value = 0;
        EXPECT_TRUE (Globals().evaluator->Evaluate (expression, value)) << expression;
        return value;
    }

    static bool RunCode (const std::string& code)
    {
        return Until ([&] { return Run (Command::startCode, CommandArgsStruct::WithText (code)); }) && UntilIdle();
    }
};

TEST_F (StateTest, ParametersReachTheApplication)
{
    EXPECT_EQ (Value ("_hw_isinit"), 1);
    EXPECT_EQ (Value ("_isuiready"), 1);
    EXPECT_EQ (Value ("_hw_returnparam = -2.7; _hw_returnparam"), -2);
    EXPECT_EQ (Value ("_jog_speed = 7; _jog_speed"), 7);
    EXPECT_EQ (Settings().jogSpeed, 7);
}

// The program sets its new zero while it is read, long before the machine has come to that line.
TEST_F (StateTest, TheWorkPositionInAProgramIsTheOneThatTheOperatorSees)
{
    ASSERT_TRUE (Run (Command::startCode, CommandArgsStruct::WithText ("G21 G90 G1 X10 F1200\nG52 X500")));
    ASSERT_TRUE (Until ([] { return Globals().program->state.axisOffset.X != 0 && machine().GetMotorPosition().X > 1; }));
    EXPECT_NEAR (Value ("_hw_work_x"), WorkPosition().X, 5);
    EXPECT_TRUE (UntilIdle());
}

TEST_F (StateTest, NewStepsPerUnitMoveNoMotor)
{
    ASSERT_TRUE (RunCode ("G21 G90 G0 X10"));
    const int steps = machine().GetStatus().motorSteps[0];
    const double before = Settings().motorStepsPerUnit[0];

    // While the program runs the axis keeps its scale; else the second move would begin with a jump.
    ASSERT_TRUE (RunCode ("#<_motorspu_x>=" + std::to_string (before * 2) + "\nG0 X20\nG0 X10"));
    EXPECT_TRUE (Until ([] { return Value ("_machine_x") == 5; }, 5)) << Value ("_machine_x");
    EXPECT_EQ (Settings().motorStepsPerUnit[0], before * 2);
    EXPECT_EQ (machine().GetStatus().motorSteps[0], steps);

    Value ("_motorspu_x = " + std::to_string (before));
    EXPECT_EQ (Settings().motorStepsPerUnit[0], before);
    EXPECT_DOUBLE_EQ (Value ("_machine_x"), 10);
    EXPECT_EQ (machine().GetStatus().motorSteps[0], steps);
}

// Otherwise the operator would see a line that does nothing, and the next one would start from the wrong place.
TEST_F (StateTest, AMoveNeedsTheOffsetsOfItsAxes)
{
    ASSERT_TRUE (RunCode ("G21 G90 G0 X1 Y1"));
    Globals().program->state.workOffset.X = std::numeric_limits<double>::quiet_NaN();
    EXPECT_TRUE (RunCode ("G91 G0 Y2"));
    EXPECT_TRUE (RunCode ("G91 G0 X2"));
    EXPECT_TRUE (Globals().GetLogText().contains ("Invalid number X")) << Globals().GetLogText();
    EXPECT_TRUE (machine().GetMotorPosition().IsEqual (POSITION (1, 3, 0))) << machine().GetMotorPosition().ToString();
}
