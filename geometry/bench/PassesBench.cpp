#include "geometry/PolyList.h"

#include <benchmark/benchmark.h>

using namespace Kestrovan;

namespace
{
// Short lines all over a sheet, each starting where no other ends.
void scatter (PolyList& list, int count)
{
    juce::Random random (1);
    for (int i = 0; i < count; ++i)
    {
        const double x = random.nextDouble() * 1000, y = random.nextDouble() * 1000;
        list.AddPoint (x, y, 0);
        list.GetLast()->AddVertex (new Vertex (x + 1, y, 0));
        list.Add (new Poly);
    }
}

void order (benchmark::State& state)
{
    for (auto _ : state)
    {
        state.PauseTiming();
        PolyList list;
        scatter (list, 100000);
        state.ResumeTiming();
        list.Order (true);
        list.Join (5e-4);
    }
}

void offset (benchmark::State& state)
{
    for (auto _ : state)
    {
        state.PauseTiming();
        PolyList list;
        scatter (list, 100000);
        state.ResumeTiming();
        list.Process (true, false, false, false, true, 0.1);
    }
}
}

BENCHMARK (order)->Unit (benchmark::kMillisecond)->Name ("order and join 100000 lines");
BENCHMARK (offset)->Unit (benchmark::kMillisecond)->Name ("offset 100000 lines");
