#include "core/TextConvert.h"
#include "testsupport/TempFolder.h"
#include "ui/tooltable/ToolList.h"
#include "ui/tooltable/ToolTypes.h"

#include <benchmark/benchmark.h>

// A full tool table. What the operator waits for stays below a tenth of a second.
namespace
{
void fill (ToolTable& table)
{
    for (int number = 1; number <= ToolList::lastNumber; ++number)
    {
        auto* tool = table.Add (number);
        tool->name = "End mill " + std::to_string (number);
        tool->type = EndMill;
        tool->diameter = tool->shankDiameter = 0.01 * number;
        tool->fluteCount = 2;
    }
}

void openWindow (benchmark::State& state)
{
    ToolTable table;
    fill (table);
    for ([[maybe_unused]] auto _ : state)
        benchmark::DoNotOptimize (ToolList (table).GetTools().data());
}
BENCHMARK (openWindow)->Unit (benchmark::kMillisecond);

void importTable (benchmark::State& state)
{
    const TempFolder folder;
    const auto path = toWide (folder.file ("tools.txt"));
    ToolTable table;
    fill (table);
    table.SaveAs (path);
    for ([[maybe_unused]] auto _ : state)
    {
        ToolList tools (table);
        ToolTable imported;
        imported.Load (path);
        tools.Merge (imported, true);
    }
}
BENCHMARK (importTable)->Unit (benchmark::kMillisecond);

void saveTable (benchmark::State& state)
{
    const TempFolder folder;
    ToolTable table;
    fill (table);
    const ToolList tools (table);
    for ([[maybe_unused]] auto _ : state)
    {
        tools.ApplyTo (table);
        table.SaveAs (toWide (folder.file ("tools.txt")));
    }
}
BENCHMARK (saveTable)->Unit (benchmark::kMillisecond);
}
