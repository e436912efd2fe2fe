/*
 * Measures the memory and time it takes to store a path of a million lines, and the time to draw
 * it in a real window. Both benchmarks fill the store with the same surface. The drawing one never
 * starts the view's timer: after the first frame it asks for each further one itself and runs the
 * message loop until the frame counter moves.
 */
#include "core/Clock.h"
#include "interpreter/run/Program.h"
#include "settings/SettingsTable.h"
#include "testsupport/Display.h"
#include "view3d/Vertices.h"
#include "view3d/View.h"
#include "view3d/render/Context.h"

#include <benchmark/benchmark.h>
#include <malloc.h>

namespace
{
constexpr int lineCount = 1000000;

SettingsStruct defaults()
{
    SettingsStruct s{};
    for (const auto& row : SettingsTable())
        row.SetDefault (s);
    return s;
}

size_t allocatedBytes()
{
    const auto info = mallinfo2();
    // glibc maps large requests separately and doesn't count them in uordblks. A vertex block
    // takes 65535 * 48 bytes, about 3 MB, so both numbers are needed.
    return info.uordblks + info.hblkhd;
}

// A surface in short moves, as a program for a mould has them.
void fill (GCode_Vertices& store)
{
    const char given[] = "\1\1\1\0\0\0\0\0\0";
    store.Clear();
    store.Reset();
    store.Begin (lineCount, {});
    for (int i = 0; i < lineCount; ++i)
    {
        const double x = i % 1000 * 0.15, y = i / 1000 * 0.15;
        store.Move (i, {x, y, 5 * std::sin (x / 10) * std::cos (y / 10)}, 3, i + 1, given, 0);
    }
    store.End (-1);
}

class StandingMachine : public ViewSource
{
    void Read (ViewValues&) override {}
    bool GetExtents (ViewExtents&) override { return true; }
    int GetRunningLine() override { return lineCount / 2; }
    juce::File GetModelFile() override { return {}; }
    POSITION GetMachinePosition() override { return {}; }
    POSITION GetWorkPosition() override { return {}; }
    void CenterView() override {}
    void FocusWindow() override {}
};

// As an application of its own the toolkit survives errors of the display server.
struct Application : juce::JUCEApplication
{
    Application()
    {
        // JUCE takes a set createInstance as the sign of a standalone application, so it has to be
        // set before the toolkit starts.
        createInstance = []() -> juce::JUCEApplicationBase* { return nullptr; };
    }
    const juce::String getApplicationName() override { return "Bench"; }
    const juce::String getApplicationVersion() override { return "1"; }
    void initialise (const juce::String&) override {}
    void shutdown() override {}
};

// The goal is at most 60 bytes a vertex.
void StorePath (benchmark::State& state)
{
    const auto settings = defaults();
    const Interpreter::ProgramSummary summary;
    for (auto _ : state)
    {
        const auto before = allocatedBytes();
        GCode_Vertices store (settings, summary);
        fill (store);
        state.counters["bytes_per_vertex"] = double (allocatedBytes() - before) / store.GetVertexCount();
    }
}

// Also shows how long the first frame takes, which sends the path to the graphics card.
void DrawFrame (benchmark::State& state)
{
    const TestDisplay display;
    const Application application;
    const juce::ScopedJuceInitialiser_GUI gui;
    auto settings = defaults();
    const Interpreter::ProgramSummary summary;
    GCode_Vertices store (settings, summary);
    fill (store);
    StandingMachine machine;
    Comp_OpenGL view (settings, store, machine);
    view.setSize (1200, 800);
    view.SetFieldOfView (0.025f);
    // The middle of the surface, which reaches from 0 to 149.85 both ways.
    view.SetCameraPan (75, 75);

    const auto draw = [&]
    {
        auto& context = view.GetContext();
        const double begin = Clock::Milliseconds();
        for (const auto last = context.GetFrameCount(); context.GetFrameCount() == last;)
            juce::MessageManager::getInstance()->runDispatchLoopUntil (1);
        return Clock::Milliseconds() - begin;
    };
    view.addToDesktop (0);
    view.setVisible (true);
    state.counters["first_frame_ms"] = draw();
    for (auto _ : state)
    {
        // Slept outside the measured time, since only what SetIterationTime gets, in seconds,
        // counts.
        Clock::Sleep (view.GetContext().GetRenderMicroseconds() / 1000 + 1); // the pause that each frame keeps
        view.Repaint();
        state.SetIterationTime (draw() / 1000);
    }
}
}

BENCHMARK (StorePath)->Unit (benchmark::kMillisecond);
BENCHMARK (DrawFrame)->Unit (benchmark::kMillisecond)->UseManualTime()->Iterations (30);
