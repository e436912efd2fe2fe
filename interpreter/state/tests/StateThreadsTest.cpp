#include "StateTestServices.h"
#include "expr/Scope.h"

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

    constexpr int lines = 20000;
    std::atomic<bool> done { false };
    std::thread program ([&] {
        for (int line = 1; line <= lines; ++line)
        {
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
                scope.SetValue ("_workoff_y", true, line);
            }
        }
        done = true;
    });

    std::thread expressions ([&] {
        while (! done)
        {
            scope.SetValue ("_workoff_x", true, scope.GetValue ("_machine_x"));
            scope.GetValue ("_tool_name|3");
        }
    });

    int reads = 0;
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
    EXPECT_EQ (state.workOffset.Y, lines);
}
