#include "motion/planner/tests/PlannerRig.cpp" // benchmarks link no test sources

#include <benchmark/benchmark.h>

#include <chrono>

// A dense 3D program of 0.1 mm segments. Each planned position stands for one millisecond of motion. The longest single call
// of the planner counts as well, and a longer ring must cost nothing.

static void PlanDenseProgram (benchmark::State& state)
{
    using Clock = std::chrono::steady_clock;
    double longest = 0.0;
    long positions = 0;
    for (auto _ : state)
    {
        state.PauseTiming();
        PlannerRig rig ((int) state.range (0));
        rig.keepSent = false;
        rig.settings.softLimitsIgnore = 3;
        rig.Start();
        for (int i = 1; i <= 50000; ++i)
            rig.Line ({30.0 * std::sin (i / 300.0), 30.0 * std::cos (i / 300.0) - 30.0, 2.0 * std::sin (i / 50.0)}, 1200);
        rig.Add (MotionCmd::End);
        state.ResumeTiming();

        // The interpreter fills the ring as far as it has room.
        while (rig.planner.GetState() <= MotionInterp::StateInterpolating && (rig.fed < rig.program.size() || rig.positions > 0))
        {
            if (rig.queue.GetUnreadCount() == 0 && rig.fed < rig.program.size())
            {
                state.PauseTiming();
                while (rig.queue.GetFreeCount() > 600 && rig.fed < rig.program.size())
                    rig.queue.Push (rig.program[rig.fed++]);
                state.ResumeTiming();
            }
            const auto start = Clock::now();
            rig.planner.SwitchState();
            longest = std::max (longest, std::chrono::duration<double, std::milli> (Clock::now() - start).count());
        }
        positions += rig.positions;
    }
    state.counters["cycles_per_second"] = benchmark::Counter ((double) positions, benchmark::Counter::kIsRate);
    state.counters["longest_cycle_ms"] = longest;
}
BENCHMARK (PlanDenseProgram)->Arg (32768)->Arg (327680)->Unit (benchmark::kMillisecond)->MinTime (1.0);
