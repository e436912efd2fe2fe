#include "converters/gerber/Gerber2GCode.h"
#include "converters/tests/ConverterApplication.h"
#include "testsupport/TempFolder.h"

#include <benchmark/benchmark.h>
#include <sys/resource.h>

// A large board, insulated in three passes
static void insulate (benchmark::State& state)
{
    constexpr int columns = 250;
    const auto tracks = int (state.range (0));
    std::string board = "%FSLAX34Y34*MOMM*ADD10C,0.2*%D10*\n";
    for (int i = 0; i < tracks; ++i)
    {
        const int x = i % columns * 12000, y = i / columns * 8000;
        board += "X" + std::to_string (x) + "Y" + std::to_string (y) + "D02*X" + std::to_string (x + 7000) + "Y" +
                 std::to_string (y + 2000) + "D01*\n";
    }
    const TempFolder folder;
    ImportGerberData options;
    options.File = juce::File (folder.write ("board.gbr", board));
    options.CutModeToolDiameter = 0.2;
    options.CutModePasses = 3;
    options.FeedSpeed = options.PlungeSpeed = 100;
    for (auto _ : state)
    {
        ConverterApplication application;
        Gerber2GCode (options, application.host).Run (nullptr);
        state.counters["lines"] = application.program.lines.GetLineCount();
    }
    rusage usage{};
    getrusage (RUSAGE_SELF, &usage);
    state.counters["MB"] = double (usage.ru_maxrss) / 1024;
}
BENCHMARK (insulate)->Arg (100000)->Arg (200000)->UseRealTime()->Unit (benchmark::kSecond)->Iterations (1);
