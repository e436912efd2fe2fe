/*
 * Times the interpreter on a made-up program of a million lines, once for drawing and once for a
 * machine. Both benchmarks build the text before the timed loop; each round then sets up fresh
 * objects, loads the text and runs it. The consumers do little more than count, so that their own
 * share of the time stays small, and the count shows afterwards whether the program ran through.
 */
#include "interpreter/exec/Interpreter.h"
#include "settings/Settings.h"

#include <benchmark/benchmark.h>

namespace
{

class CountingPath : public Interpreter::InterpreterPosCls
{
public:
    bool Move (int, const POSITION& end, int, int, const char*, int) override
    {
        ++count;
        sum += end.X;
        return true;
    }

    long count = 0;
    double sum = 0.0;
};

// Holds default settings, new for each round, so that no round can change the next.
class Services : public Interpreter::InterpServices
{
public:
    SettingsStruct& GetSettings() override { return settings; }
    SettingsStruct settings;
};

std::string ShortMoves (int lines)
{
    std::string text = "G21 G90 G1 F1000\n";
    char line[64];
    // Starts at 1 because the line with the modes counts too. The three periods differ, so
    // positions hardly repeat: at 997 X is back at 50.000, but Y is 49.910 and Z is -0.997.
    for (int i = 1; i < lines; ++i)
    {
        std::snprintf (line, sizeof (line), "X%.3f Y%.3f Z%.3f\n", 50.0 + 0.05 * (i % 997), 20.0 + 0.03 * (i % 1009),
                       -0.001 * (i % 1000));
        text += line;
    }
    return text;
}

/** From the text to the points of its drawing, on one core; the goal for a million lines is below 3 seconds. */
void DrawShortMoves (benchmark::State& state)
{
    const int lineCount = 1000000;
    const std::string text = ShortMoves (lineCount);

    for (auto _ : state)
    {
        Services services;
        Interpreter::ErrorListCls errors;
        Interpreter::ModalStateCls modalState;
        Interpreter::InterpreterCls interpreter (errors, services);
        Interpreter::LineListCls lines;
        CountingPath path;

        lines.LoadText (text.c_str(), text.size(), L"", false);
        Interpreter::InterpOptions options;
        options.runEvents = false;
        options.drawArrows = options.collectStatistics = true;
        interpreter.SetModalState (&modalState, nullptr);
        interpreter.SetOptions (options);
        interpreter.SetConsumers (nullptr, &path);
        interpreter.SetProgram (&lines);
        // The text has lineCount - 1 moves, as its first line has no axis words; the path is
        // expected to get one call more than that.
        if (interpreter.Run (true) != -1 || path.count != lineCount)
            state.SkipWithError (errors.GetText (true).c_str());
    }
    state.SetItemsProcessed (state.iterations() * lineCount);
}
BENCHMARK (DrawShortMoves)->Unit (benchmark::kSecond);

class CountingMachine : public Interpreter::InterpreterCmdCls
{
public:
    int Command (MotionCmd::Data* record) override
    {
        count += record->IsMove();
        return 1;
    }
    long count = 0;
};

/** From the text to the records for a machine that takes them at once. */
void RunShortMoves (benchmark::State& state)
{
    const int lineCount = 1000000;
    const std::string text = ShortMoves (lineCount);
    for (auto _ : state)
    {
        Services services;
        Interpreter::ErrorListCls errors;
        Interpreter::ModalStateCls modalState;
        Interpreter::InterpreterCls interpreter (errors, services);
        Interpreter::LineListCls lines;
        CountingMachine machine;

        lines.LoadText (text.c_str(), text.size(), L"", false);
        Interpreter::InterpOptions options;
        options.runEvents = false;
        interpreter.SetModalState (&modalState, nullptr);
        interpreter.SetOptions (options);
        interpreter.SetConsumers (&machine, nullptr);
        interpreter.SetProgram (&lines);
        int status = interpreter.InitInterp (true, nullptr);
        // Any status but 0 ends the loop, whatever its reason, so the count below must tell
        // whether all moves arrived.
        while (status == 0)
            status = interpreter.NextInterp();
        // More move records than the text has moves are accepted, fewer are not.
        if (machine.count < lineCount - 1)
            state.SkipWithError (errors.GetText (true).c_str());
    }
    state.SetItemsProcessed (state.iterations() * lineCount);
}
BENCHMARK (RunShortMoves)->Unit (benchmark::kSecond);

} // namespace
