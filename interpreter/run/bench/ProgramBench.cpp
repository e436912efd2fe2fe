/*
 * Measures how fast the interpreter gets through a million lines of short moves, once towards a
 * drawing and once towards a machine. InterpretShortMoves builds the text once, but in every
 * iteration a new interpreter with its own errors, modal state and lines. The function passed as
 * run then attaches one consumer, drives the interpreter and checks the count that this consumer
 * kept. Building the objects and loading the text fall within the measured time.
 */
#include "interpreter/run/Interpreter.h"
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

class Services : public Interpreter::InterpServices
{
public:
    SettingsStruct& GetSettings() override { return settings; }
    SettingsStruct settings;
};

// The first line sets only modes and the feed, so the text has one move less than it has lines.
// With i = 1 the first move is X50.050 Y20.030 Z-0.001. The divisors 997, 1009 and 1000 share no
// factor, so no point repeats within a million lines.
std::string ShortMoves (int lines)
{
    std::string text = "G21 G90 G1 F1000\n";
    char line[64];
    for (int i = 1; i < lines; ++i)
    {
        std::snprintf (line, sizeof (line), "X%.3f Y%.3f Z%.3f\n", 50.0 + 0.05 * (i % 997), 20.0 + 0.03 * (i % 1009),
                       -0.001 * (i % 1000));
        text += line;
    }
    return text;
}

constexpr int lineCount = 1000000;

/** Interprets a million short moves from their text on; `run` gets the interpreter and tells whether all came. */
template <typename Run>
void InterpretShortMoves (benchmark::State& state, Interpreter::InterpOptions options, Run run)
{
    const std::string text = ShortMoves (lineCount);
    options.runEvents = false;
    for (auto _ : state)
    {
        Services services;
        Interpreter::ErrorListCls errors;
        Interpreter::ModalStateCls modalState;
        Interpreter::InterpreterCls interpreter (errors, services);
        Interpreter::LineListCls lines;

        lines.LoadText (text.c_str(), text.size(), L"", false);
        interpreter.SetModalState (&modalState, nullptr);
        interpreter.SetOptions (options);
        interpreter.SetProgram (&lines);
        // A run that falls short marks the benchmark as failed, so that its time isn't taken for a
        // result.
        if (! run (interpreter))
            state.SkipWithError (errors.GetText (true).c_str());
    }
    state.SetItemsProcessed (state.iterations() * lineCount);
}

/** To the points of its drawing, on one core; the goal is below 3 seconds. */
void DrawShortMoves (benchmark::State& state)
{
    Interpreter::InterpOptions options;
    options.drawArrows = options.collectStatistics = true;
    InterpretShortMoves (state, options,
                         [] (auto& interpreter)
                         {
                             CountingPath path;
                             interpreter.SetConsumers (nullptr, &path);
                             return interpreter.Run (true) == -1 && path.count == lineCount;
                         });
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

/** To the records for a machine that takes them at once. */
void RunShortMoves (benchmark::State& state)
{
    InterpretShortMoves (state, {},
                         [] (auto& interpreter)
                         {
                             CountingMachine machine;
                             interpreter.SetConsumers (&machine, nullptr);
                             int status = interpreter.InitInterp (true, nullptr);
                             // The loop ends at the first status other than 0, be it the end or an
                             // error. The count decides whether the run passes: 999999 moves for
                             // the million lines.
                             while (status == 0)
                                 status = interpreter.NextInterp();
                             return machine.count >= lineCount - 1;
                         });
}
BENCHMARK (RunShortMoves)->Unit (benchmark::kSecond);

} // namespace
