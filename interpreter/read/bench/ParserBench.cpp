/*
 * Measures how fast LineParseCls reads plain moves and how much heap the loaded program takes. The
 * text is made once, outside the timed loop. Each pass then builds new lists and a new parser,
 * loads the text, starts a run and calls ParseLine until lineCount lines are read or a call
 * returns non-zero.
 */
#include "interpreter/run/Interpreter.h"
#include "settings/Settings.h"

#include <benchmark/benchmark.h>
#include <malloc.h>

namespace
{

constexpr int lineCount = 1000000;

class Services : public Interpreter::InterpServices
{
public:
    SettingsStruct& GetSettings() override { return settings; }
    SettingsStruct settings;
};

// Moves as a CAM system writes them, with or without line numbers.
std::string ShortLines (bool numbered)
{
    std::string text = "G21 G90 G1 F1000\n";
    char line[64];
    // Starts at 1 because the line with G21 is the first of the million.
    for (int i = 1; i < lineCount; i++)
    {
        if (numbered)
            text += "N" + std::to_string (i * 10) + " ";
        // X runs from 50 to 99.8 and starts again. The three different periods keep the lines from
        // repeating early.
        snprintf (line, sizeof (line), "G1 X%.3f Y%.3f Z%.3f\n", 50 + 0.05 * (i % 997), 20 + 0.03 * (i % 1009),
                  -0.001 * (i % 1000));
        text += line;
    }
    return text;
}

// Loads and parses a million lines on one core. The goals: 500,000 lines a second, and below 100 bytes a line beyond the text.
void ParseShortLines (benchmark::State& state)
{
    const std::string text = ShortLines (state.range (0) != 0);
    double bytesPerLine = 0;
    for (auto _ : state)
    {
        const auto before = mallinfo2();
        Services services;
        Interpreter::ErrorListCls errors;
        Interpreter::SubsCls subs;
        Interpreter::LineParseCls parser (errors, subs, services);
        Interpreter::LineListCls lines;
        lines.LoadText (text.data(), text.size(), L"", false);
        parser.options.runEvents = false;
        parser.program = &lines;
        int status = parser.StartRun (nullptr, nullptr, nullptr, nullptr, nullptr);
        while (status == 0 && parser.linesRead < lineCount)
            status = parser.ParseLine();
        const auto after = mallinfo2();
        // Large blocks are mapped separately and appear only in hblkhd, so both fields are added.
        // The lists are still alive at this point.
        bytesPerLine = (double) (after.uordblks + after.hblkhd - before.uordblks - before.hblkhd - text.size()) / lineCount;
        if (status != 0)
            state.SkipWithError (errors.GetText (true).c_str());
    }
    state.SetItemsProcessed (state.iterations() * lineCount);
    state.counters["bytes_per_line"] = bytesPerLine;
}
BENCHMARK (ParseShortLines)->ArgName ("numbered")->Arg (0)->Arg (1)->Unit (benchmark::kMillisecond);

} // namespace
