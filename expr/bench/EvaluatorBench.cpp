/*
 * Compares two ways of evaluating the same expression: from its text in every round, and from a
 * ParsedText made once before the loop. Both prepare their evaluator alike and outside the timed
 * loop, so the difference between them shows what the reuse saves.
 */
#include "expr/Evaluator.h"

#include <benchmark/benchmark.h>

using namespace Kestrovan::ExpressionUtils;

namespace
{
const char panelExpression[] = "speed = defnz(feed, 100) * override / 100; if(speed > limit, limit, speed)";

void SetUp (Evaluator& evaluator)
{
    // The expression also reads feed, which is not set here.
    evaluator.SetVariable ("override", false, 80.0);
    evaluator.SetVariable ("limit", false, 3000.0);
}
}

static void PanelExpressionText (benchmark::State& state)
{
    Evaluator evaluator;
    SetUp (evaluator);
    double result = 0.0;
    // DoNotOptimize keeps the compiler from dropping a result that nobody uses.
    for (auto _ : state)
        benchmark::DoNotOptimize (evaluator.Evaluate (panelExpression, result));
    state.counters["evaluations"] = benchmark::Counter (static_cast<double> (state.iterations()), benchmark::Counter::kIsRate);
}
BENCHMARK (PanelExpressionText);

static void PanelExpressionParsedOnce (benchmark::State& state)
{
    Evaluator evaluator;
    SetUp (evaluator);
    ParsedText text (panelExpression);
    double result = 0.0;
    for (auto _ : state)
        benchmark::DoNotOptimize (evaluator.Evaluate (text, result));
    // kIsRate divides the count by the elapsed time, giving evaluations per second.
    state.counters["evaluations"] = benchmark::Counter (static_cast<double> (state.iterations()), benchmark::Counter::kIsRate);
}
BENCHMARK (PanelExpressionParsedOnce);
