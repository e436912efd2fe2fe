#include "interpreter/run/tests/RunProgram.h"
#include "motion/engine/tests/EngineFixture.h"
#include "motion/planner/tests/PathDistance.h"
#include "testsupport/FastClock.h"

// Programs as they come from a CAM system or a shop's own library, run to their end on the simulated machine: what the motors
// are told follows the moves that the interpreter makes of the program.

namespace
{
using Steps = std::array<int32_t, 9>;
constexpr double blendTolerance = 0.2;

/** Keeps every position it is sent. */
class RecordingSim : public ControllerSim
{
public:
    using ControllerSim::ControllerSim;
    ~RecordingSim() override { Close(); }

    bool CmdMove (int source, int line, const int32_t* steps, const int16_t* backlash, uint8_t flags, float velocity,
                  float acceleration) override
    {
        if (! ControllerSim::CmdMove (source, line, steps, backlash, flags, velocity, acceleration))
            return false;
        sent.emplace_back();
        std::copy_n (steps, 9, sent.back().begin());
        return true;
    }

    std::vector<Steps> sent; // by the engine's thread; read when it is idle
};

std::string Surface()
{
    std::string text = "G0 X0 Y0 Z5\nG1 Z0 F600\nF2400\n";
    char line[64];
    for (int row = 0; row < 6; ++row)
        for (int i = 0; i <= 100; ++i)
        {
            const double x = 0.3 * (row % 2 == 0 ? i : 100 - i), y = 0.5 * row;
            std::snprintf (line, sizeof line, "X%.3f Y%.3f Z%.3f\n", x, y, -1.5 + 1.5 * std::cos (x / 4) * std::cos (y / 3));
            text += line;
        }
    return text + "G0 Z5\n";
}

// clang-format off
const std::pair<const char*, std::string> programs[] = {
    {"Profile", "G0 X-5 Y10 Z5\nG1 Z-2 F1200\nF2400 X0\nG1 Y30\nG2 X10 Y40 I10 J0\nG1 X30\nG2 X40 Y30 R10\nG1 Y10\nG3 X30 Y0 I-10\n"
                "G1 X10\nG2 X0 Y10 J10\nG3 X0 Y10 Z-3 I4 J0\nG0 Z5\nX0 Y0\n"},
    {"Surface", Surface ()},
    {"Drilling", "F1200\nG0 Z10\nG98 G81 X5 Y5 Z-4 R1\nX15\nY15\nG99 G82 X5 Z-3 R2 P0.05\nG83 X10 Y10 Z-6 R1 Q2\nG91 G81 X3 Y0 Z-4 R0 L3\nG90 "
                 "G80\nG0 X0 Y0\n"},
    {"Macros", "o<pocket> sub\n#<i> = 0\no10 while [#<i> LT #3]\nG1 X[#1 + #<i>] Y#2 F2400\nG1 Y[#2 + 8]\nG2 X[#1 + #<i> + 1] I0.5 J0\nG1 Y#2\n"
               "#<i> = [#<i> + 2]\no10 endwhile\no<pocket> endsub\no20 repeat [2]\n#<z> = [#<z> - 1]\nG0 Z1\nG0 X5 Y5\nG1 Z[#<z>] F600\n"
               "o<pocket> call [5] [5] [6]\no20 endrepeat\nG0 Z5\n"},
    {"Thread", "M3 S600\nG0 X12 Z2\nG76 Z-15 P1.5 I-1 J0.4 K0.9 R1.5 H1 Q29.5\nG0 X20 Z5\nM5\n"},
    {"Inches", "G20\nG0 X-0.5 Y-0.5 Z0.2\nG41.1 D0.25\nG1 X0 Y0 F80\nG1 Z-0.1\nY1\nX0.5\nG2 X1 Y0.5 J-0.5\nG1 Y0\nX0\nG40\nG0 Z0.2\nX-0.5 "
               "Y-0.5\nG21\n"},
};
// clang-format on
/** The moves that the interpreter makes of the loaded program, without those that go nowhere. */
std::vector<MotionCmd::Data> Interpret (EngineWorld& world)
{
    Interpreter::ErrorListCls errors;
    Interpreter::ModalStateCls state;
    state.CopyFrom (&world.program.state, true);
    RecordingMachine machine;
    Interpreter::InterpreterCls interpreter (errors, world);
    interpreter.SetModalState (&state, nullptr);
    interpreter.SetOptions (world.program.runOptions);
    interpreter.SetConsumers (&machine, nullptr);
    interpreter.SetProgram (&world.program.lines);
    int status = interpreter.InitInterp (true, nullptr);
    while (status == Interpreter::InterpContinue)
        status = interpreter.NextInterp();
    EXPECT_EQ (status, Interpreter::InterpEnd) << errors.GetText (true);

    std::vector<MotionCmd::Data> moves;
    for (const auto& record : machine.records)
        if (record.IsMove() && record.GetMaxGroupDistance() > 0.0)
            moves.push_back (record);
    return moves;
}

/** Whether the motion has to come to the very end of the move: it goes back from there, or turns a corner it must not cut. */
bool EndsExactly (const MotionCmd::Data& move, const MotionCmd::Data& next, bool blend)
{
    const double cosine = PlannerGeometry::Dot (move.GetEndDir(), next.GetStartDir());
    return cosine < (blend ? -0.9999 : 0.99);
}

void Check (const std::vector<MotionCmd::Data>& moves, const std::vector<Steps>& sent, const double* stepsPerUnit, bool blend)
{
    ASSERT_FALSE (moves.empty() || sent.empty());
    const double tolerance = (blend ? blendTolerance : 0.0) + 1.0 / stepsPerUnit[0];
    size_t at = 0;
    std::vector<bool> reached (moves.size());
    for (const auto& steps : sent)
    {
        double position[9];
        for (size_t i = 0; i < 9; ++i)
            position[i] = steps[i] / stepsPerUnit[i];
        // A position belongs to the first move that it can belong to; several may lie on one line.
        const size_t end = std::min (moves.size(), at + 6);
        size_t next = at;
        while (next < end && DistanceToPath (moves[next], position, 0) > tolerance)
            ++next;
        ASSERT_LT (next, end) << "off the path behind line " << moves[at].line + 1;
        at = next;

        for (size_t i = at; i < end; ++i)
        {
            constexpr double halfStep = 0.5 + 1e-5;
            bool exact = true;
            for (size_t k = 0; k < 9; ++k)
                exact = exact && std::abs (steps[k] - moves[i].move.endPosition[k] * stepsPerUnit[k]) <= halfStep;
            reached[i] = reached[i] || exact;
        }
    }
    EXPECT_TRUE (reached.back());
    for (size_t i = 0; i + 1 < moves.size(); ++i)
        if (EndsExactly (moves[i], moves[i + 1], blend))
            EXPECT_TRUE (reached[i]) << "the end of line " << moves[i].line + 1;
}
} // namespace

TEST (EverydayProgramsTest, MotorsFollowTheInterpretersMoves)
{
    for (const bool blend : {false, true})
        for (const auto& [name, text] : programs)
        {
            SCOPED_TRACE (name + std::string (blend ? " with blended corners" : " on the exact path"));
            const FastClock clock (20);
            EngineWorld world;
            auto controller = std::make_unique<RecordingSim> (world.machine);
            const auto& sent = controller->sent;
            world.Connect (std::move (controller));
            world.Load ("G21 G90 G17\n" + (blend ? "G64 P" + std::to_string (blendTolerance) : "G61") + "\n" + text + "M2\n");
            const auto moves = Interpret (world);

            ASSERT_TRUE (world.Start());
            ASSERT_TRUE (world.WaitForEnd (60.0));
            EXPECT_EQ (world.dialogs.GetTexts().joinIntoString ("; "), "");
            Check (moves, sent, world.settings.motorStepsPerUnit, blend);
        }
}

TEST (EverydayProgramsTest, AfterATapTheNextMoveBeginsWhereTheToolIs)
{
    for (const std::string tap : {"G33.1 Z-5 K1\n", "G33.1 Z-5 K1 P1\n", "G99 G84 X2 Y3 Z-5 R1 K1\nG80\n"})
    {
        SCOPED_TRACE (tap);
        const FastClock clock (20);
        EngineWorld world;
        for (double& deceleration : world.settings.motorMaxDeceleration)
            deceleration = 50.0; // it runs on a little when the spindle stands
        auto controller = std::make_unique<RecordingSim> (world.machine);
        const auto& sent = controller->sent;
        world.Connect (std::move (controller));
        world.Load ("G21 G90 G17\nM3 S600\nG0 Z2\n" + tap + "G1 X10 F1200\nG0 Z2\nM2\n");
        ASSERT_TRUE (world.Start());
        ASSERT_TRUE (world.WaitForEnd (60.0));
        EXPECT_EQ (world.dialogs.GetTexts().joinIntoString ("; "), "");
        ASSERT_FALSE (sent.empty());
        const double stepsPerUnit = world.settings.motorStepsPerUnit[2];
        EXPECT_EQ (sent.back()[0], 10 * stepsPerUnit);
        EXPECT_EQ (sent.back()[2], 2 * stepsPerUnit);
        for (size_t i = 1; i < sent.size(); ++i)
            ASSERT_LE (std::abs (sent[i][2] - sent[i - 1][2]), 0.2 * stepsPerUnit + 1) << i;
    }
}

TEST (EverydayProgramsTest, MotionStopsWhereAnExpressionMayWait)
{
    for (const auto& [statement, stops] :
         {std::pair{"a = sleepy + max(1, 2)", false}, {"sleep(0.3)", true}, {"a = 1; if(a, exec(Sleep (0.3)))", true}})
    {
        const FastClock clock (20);
        EngineWorld world;
        auto controller = std::make_unique<RecordingSim> (world.machine);
        const auto& sent = controller->sent;
        world.Connect (std::move (controller));
        world.Load ("G21 G90 G1 X10 F6000\n(expr," + std::string (statement) + ")\nG1 X20\nM2\n");
        ASSERT_TRUE (world.Start());
        ASSERT_TRUE (world.WaitForEnd (60.0));
        const int place = (int) (10 * world.settings.motorStepsPerUnit[0]);
        int slowest = 1000;
        for (size_t i = 1; i < sent.size(); ++i)
            if (std::abs (sent[i][0] - place) < 20)
                slowest = std::min (slowest, sent[i][0] - sent[i - 1][0]);
        EXPECT_EQ (slowest < 2, stops) << statement << slowest;
    }
}
