/*
 * Measures how fast three typical API calls are answered, once through a separately started
 * program and once with the application on a thread of this process. Both cases set TMPDIR first,
 * then share callAll.
 */
#include "automation/api/Api.h"
#include "testsupport/StartedProgram.h"

#include <benchmark/benchmark.h>

// Calls a second, as "items": in the process that runs the application, and from outside through the pipe.

static void callAll (benchmark::State& state)
{
    if (! waitUntil (IsUIReady))
        state.SkipWithError ("The application doesn't answer.");
    for (auto _ : state)
    {
        benchmark::DoNotOptimize (IsIdle());
        benchmark::DoNotOptimize (InfoWorkPosition (0));
        benchmark::DoNotOptimize (GetParam ("_x"));
    }
    // Three calls an iteration: 3000 iterations count as 9000 items.
    state.SetItemsProcessed (3 * state.iterations());
}

static void forwardedCalls (benchmark::State& state)
{
    StartedProgram program;
    setenv ("TMPDIR", program.folder.path().c_str(), 1);
    callAll (state);
    program.End (SIGTERM);
    unsetenv ("TMPDIR");
}
// Real time, because the CPU time of this process leaves out the work of the other one.
BENCHMARK (forwardedCalls)->UseRealTime()->Iterations (3000);

static void directCalls (benchmark::State& state)
{
    const TestDisplay display;
    const TempFolder folder;
    setenv ("TMPDIR", folder.path().c_str(), 1);
    std::thread host ([&] { RunProfile (true, folder.file ("Test").c_str()); });
    waitUntil (IsInitialized);
    callAll (state);
    ExitForce();
    // The host thread uses folder by reference, so it must end before folder goes out of scope and
    // before the environment changes again.
    host.join();
    unsetenv ("TMPDIR");
}
BENCHMARK (directCalls)->UseRealTime()->Iterations (100000);
