#include "devices/drivers/ControllerKestrovan.h"
#include "devices/drivers/tests/DriverFixture.h"
#include "testsupport/FakeNetwork.h"

#include <benchmark/benchmark.h>

namespace
{
struct Connected
{
    FakeDevice device;
    FakeNetwork network{device};
    DriverServices services;
    ControllerKestrovan_Cirran driver{services, 1234, (int) FakeNetwork::address, network.GetPort()};

    Connected()
    {
        services.settings.UpdateDerived();
        driver.Open();
    }
};
} // namespace

static void Exchanges (benchmark::State& state)
{
    Connected machine;
    for (auto _ : state)
        machine.driver.Poll (0);
    state.SetItemsProcessed (state.iterations());
}
BENCHMARK (Exchanges)->UseRealTime();

// A second of motion, a thousand moves: the CPU time is the share of a processor that it takes, the device's included.
static void SecondOfMotion (benchmark::State& state)
{
    Connected machine;
    int32_t target[9] = {};
    for (auto _ : state)
        for (int i = 0; i < 1000; ++i)
        {
            ++target[0];
            machine.driver.CmdMove (1, 1, target, nullptr, 18, 5.0f, 25.0f);
            while (machine.services.status.bufferAvailable < 1)
            {
                Clock::Sleep (1.0);
                machine.driver.Poll (0);
            }
        }
}
BENCHMARK (SecondOfMotion)->Unit (benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime()->Iterations (5);
