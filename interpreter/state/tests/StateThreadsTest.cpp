#include "StateTestServices.h"
#include "expr/Evaluator.h"
#include "interpreter/run/Interpreter.h"

#include <gtest/gtest.h>

using namespace Interpreter;

// One thread plays the program, line after line; the window and an expression read and write meanwhile.

TEST (StateThreads, WindowSeesWholeLines)
{
    StateTestServices services;
    ModalStateCls state (&services);
    state.RegisterSystemParameters();
    Kestrovan::ExpressionUtils::Scope scope;
    scope.AddProvider (&state);

    constexpr int lines = 20000, mostLines = 100 * lines;
    std::atomic<bool> done{false};
    std::atomic<int> reads{0};
    // clang-format off
    std::thread program ([&] {
        // Long enough for the window to look often, however busy the computer is.
        for (int line = 1; line <= lines || (reads <= 10 && line <= mostLines); ++line)
        {
            if (line > lines)
                std::this_thread::yield();
            const std::lock_guard<StateLock> guard (state.lock);
            state.workPosition = POSITION::Same (line);
            state.machinePosition = POSITION::Same (line);
            state.programName = std::string ((size_t) (line % 50), 'x');
            state.toolTable.Remove (line % 7);
            state.toolTable.Add (line % 7)->name = state.programName;
            state.namedValues.SetValue (std::to_string (1000 + line % 500), true, true, -1, true, line);
            if (line % 100 == 0)
            {
                const StateLock::Released released (state.lock); // expressions never run under it
                scope.SetValue ("_measure_y", true, line);
            }
        }
        done = true;
    });

    std::thread expressions ([&] {
        while (! done)
        {
            scope.SetValue ("_measure_x", true, scope.GetValue ("_machine_x"));
            scope.GetValue ("_tool_name|3");
        }
    });
    // clang-format on

    for (double last = 0.0; ! done; ++reads)
    {
        {
            const std::lock_guard<StateLock> guard (state.lock);
            EXPECT_TRUE (state.workPosition.IsEqual (state.machinePosition));
            EXPECT_GE (state.workPosition.W, last);
            last = state.workPosition.W;
        }
        std::string hint = "$<name> $<_tool_name|3>";
        state.ExpandText (hint);
        ModalStateCls copy;
        copy.CopyFrom (&state, true);
        EXPECT_EQ (copy.workPosition.X, copy.machinePosition.W);
    }
    program.join();
    expressions.join();
    EXPECT_GT (reads, 10); // the program lets others have their turn
    EXPECT_GE (state.measurePosition.Y, lines);
}

namespace
{

/** The machine of the program below, which takes every command at once. */
class Consumer : public InterpreterCmdCls, public InterpServices
{
public:
    int Command (MotionCmd::Data*) override { return 1; }
    SettingsStruct& GetSettings() override { return settings; }
    Kestrovan::ExpressionUtils::Evaluator* GetEvaluator() override { return &evaluator; }

    SettingsStruct settings;
    Kestrovan::ExpressionUtils::Evaluator evaluator;
};

} // namespace

TEST (StateThreads, RunningProgram)
{
    StateTestServices services;
    Consumer consumer;
    ModalStateCls state (&services), stored;
    state.RegisterSystemParameters();
    consumer.evaluator.AddSymbolProvider (&state);
    state.SetSymbol ("_own3", 1);

    const std::string text = "#1=0\n"
                             "o1 while [#1 LT 3000]\n"
                             "#1=[#1+1]\n"
                             "G0 X#1 Y#1 Z#1\n"
                             "#<_own>=[#<_own2>+#<_x>]\n"
                             "#<_workoff_a>=expr[0+_x+_own3]\n"
                             "G10 L1 P[#1 MOD 5] Z#1\n"
                             "o1 endwhile\n"
                             "M30\n";
    ErrorListCls errors;
    InterpreterCls interpreter (errors, consumer);
    LineListCls lines;
    lines.LoadText (text.c_str(), text.size(), L"", false);
    interpreter.SetModalState (&state, &stored);
    interpreter.SetOptions (InterpOptions());
    interpreter.SetConsumers (&consumer, nullptr);
    interpreter.SetProgram (&lines);

    std::atomic<bool> done{false};
    // clang-format off
    std::thread program ([&] {
        int status = interpreter.InitInterp (true, nullptr);
        while (status == InterpContinue)
            status = interpreter.NextInterp();
        EXPECT_EQ (status, InterpEnd) << errors.GetText (true);
        done = true;
    });
    // clang-format on
    while (! done)
    {
        {
            const std::lock_guard<StateLock> guard (state.lock);
            EXPECT_EQ (state.workPosition.X, state.workPosition.Z);
        }
        double value = 0.0;
        consumer.evaluator.Evaluate ("_own2 = _x + _tool_off_z_num; _own3 = 1", value, nullptr);
        ModalStateCls copy;
        copy.CopyFrom (&state, true);
        EXPECT_EQ (copy.workPosition.X, copy.workPosition.Y);
    }
    program.join();
    EXPECT_EQ (state.workPosition.X, 3000.0);
    EXPECT_EQ (state.workOffset.A, 3001.0);
}
