/*
 * Measures the time of reading and writing numbers, of named value access and of combining
 * positions. Each function prepares its data before the timed loop and hands results to
 * DoNotOptimize, without which the compiler could drop the work.
 */
#include "core/NamedValues.h"
#include "core/NumberText.h"
#include "core/Position.h"

#include <benchmark/benchmark.h>

static void ParseNumber (benchmark::State& state)
{
    const char* const texts[] = {"12.5", "-103.4472", "0", "8000", ".125", "100.000000"};
    size_t i = 0;
    for (auto _ : state)
    {
        // The index is raised before use, so the first round takes the second text; the remainder
        // wraps it around.
        const char* end;
        benchmark::DoNotOptimize (parseDouble (texts[++i % std::size (texts)], &end));
    }
}
BENCHMARK (ParseNumber);

static void WriteNumber (benchmark::State& state)
{
    const double numbers[] = {12.5, -103.4472, 0, 8000, 0.125, 1.0 / 3.0};
    size_t i = 0;
    for (auto _ : state)
    {
        char text[64];
        benchmark::DoNotOptimize (formatNumber (text, sizeof (text), numbers[++i % std::size (numbers)]));
    }
}
BENCHMARK (WriteNumber);

static void NamedValue (benchmark::State& state)
{
    Kestrovan::NameValueCls table;
    // Filled outside the timed loop, so that access is measured in a table of 1000 names.
    for (int i = 0; i < 1000; ++i)
        table.SetValue ("_parameter_" + std::to_string (i), true, true, -1, false, i);
    const std::string name = "_Parameter_77";
    double sum = 0.0;
    for (auto _ : state)
    {
        sum += table.GetValue (name, true, true, -1);
        table.SetValue (name, true, true, -1, false, 1.0);
    }
    benchmark::DoNotOptimize (sum);
}
BENCHMARK (NamedValue);

static void CombinePositions (benchmark::State& state)
{
    const POSITION offset (1, 2, 3, 4, 5, 6, 7, 8, 9);
    POSITION at = POSITION::One();
    for (auto _ : state)
    {
        // Each result is the next round's input, so the rounds depend on one another.
        at = POSITION::Lerp (at, POSITION::Merge (offset, at) + offset, 0.5);
        benchmark::DoNotOptimize (at);
    }
}
BENCHMARK (CombinePositions);
