#include "motion/planner/tests/PlannerRig.cpp" // benchmarks link no test sources

#include <benchmark/benchmark.h>

#include <chrono>
#include <limits>

// Dense 3D programs. Each planned position stands for one millisecond of motion. The slowest single call of the planner counts
// as well, as the controller must not run out of positions meanwhile; and a longer ring must cost nothing.

namespace
{
using Clock = std::chrono::steady_clock;

struct Program
{
    double segment; // mm
    int readAhead;
    int ring;
    bool changesFeed; // the operator keeps changing the override
};

void PlanDenseProgram (benchmark::State& state, Program program)
{
    double slowest = std::numeric_limits<double>::infinity();
    long positions = 0;
    for (auto _ : state)
    {
        state.PauseTiming();
        PlannerRig rig (program.ring);
        rig.keepSent = false;
        rig.settings.softLimitsIgnore = 3;
        rig.settings.readAhead = program.readAhead;
        rig.Start();
        for (int i = 1; i <= 50000; ++i)
        {
            const double angle = i * program.segment / 100.0;
            rig.Line ({100.0 * std::sin (angle), 100.0 * std::cos (angle) - 100.0, 2.0 * std::sin (5.0 * angle)}, 2400);
        }
        rig.Add (MotionCmd::End);
        state.ResumeTiming();

        // The interpreter fills the ring as far as it has room.
        double slowestHere = 0.0;
        while (rig.planner.GetState() <= MotionInterp::StateInterpolating && (rig.fed < rig.program.size() || rig.positions > 0))
        {
            if (rig.queue.GetUnreadCount() == 0 && rig.fed < rig.program.size())
            {
                state.PauseTiming();
                while (rig.queue.GetFreeCount() > 600 && rig.fed < rig.program.size())
                    rig.queue.Push (rig.program[rig.fed++]);
                state.ResumeTiming();
            }
            if (program.changesFeed)
                rig.settings.speedFeedOverride = 0.5 + 0.05 * (double) (rig.positions / 50 % 10);
            const auto start = Clock::now();
            rig.planner.SwitchState();
            slowestHere = std::max (slowestHere, std::chrono::duration<double, std::milli> (Clock::now() - start).count());
        }
        positions += rig.positions;
        slowest = std::min (slowest, slowestHere); // other programs may have interrupted the others
    }
    state.counters["cycles_per_second"] = benchmark::Counter ((double) positions, benchmark::Counter::kIsRate);
    state.counters["slowest_call_ms"] = slowest;
}
} // namespace

BENCHMARK_CAPTURE (PlanDenseProgram, usual, Program{0.1, 500, 32768, false})->Unit (benchmark::kMillisecond)->MinTime (1.0);
BENCHMARK_CAPTURE (PlanDenseProgram, long_ring, Program{0.1, 500, 327680, false})->Unit (benchmark::kMillisecond)->MinTime (1.0);
BENCHMARK_CAPTURE (PlanDenseProgram, largest_read_ahead, Program{0.02, 10000, 32768, false})
    ->Unit (benchmark::kMillisecond)
    ->MinTime (1.0);
BENCHMARK_CAPTURE (PlanDenseProgram, override_changes, Program{0.02, 10000, 32768, true})
    ->Unit (benchmark::kMillisecond)
    ->MinTime (1.0);
