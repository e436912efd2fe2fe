/*
 * Measures how long a round of Process takes over five devices, one pendant and four generic ones
 * with eight values and a statement each. The devices are built once, and every iteration feeds
 * each of them a fresh report while the clock is paused.
 */
#include "devices/hid/HidGeneric.h"
#include "devices/hid/Pendant.h"
#include "devices/hid/tests/HidFixture.h"

#include <benchmark/benchmark.h>

// One pass of the manager's thread in which the pendant and four devices have reported something.
static void pass (benchmark::State& state)
{
    constexpr int vendor = 0x1234, patience = 1000;
    // Declared first and so destroyed last: the devices go before the fakes that stand for their
    // hardware, and both before the world the devices were given.
    HidWorld hid;
    FakeHid pendant (0x10ce, 0xeb91, FakeHid::WithDisplay);
    std::vector<std::unique_ptr<FakeHid>> fakes;
    std::vector<std::unique_ptr<HidDeviceCls>> devices;
    devices.push_back (HidMpg_HB04B::Create (hid));
    for (int product = 1; product <= 4; ++product)
    {
        fakes.push_back (std::make_unique<FakeHid> (vendor, product));
        auto device = std::make_unique<HidGenericDevice> (hid);
        device->Open (vendor, product, 0);
        for (int i = 0; i < 8; ++i)
            device->values.push_back ({"value" + std::to_string (i), i, HidValueFormat::Find ("U1")});
        device->readStatements.emplace_back ("sum = value1 + value2");
        devices.push_back (std::move (device));
    }
    for (auto _ : state)
    {
        state.PauseTiming();
        pendant.Report ({4, 0, 0, 0, 0x0e, 0x12, 1});
        for (auto& fake : fakes)
            fake->Report ({1, 2, 3, 4});
        state.ResumeTiming();
        for (auto& device : devices)
            device->Process (patience, {});
    }
}
BENCHMARK (pass)->Unit (benchmark::kMicrosecond);
