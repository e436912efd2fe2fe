#include "motion/engine/tests/EngineFixture.h"

#include "core/Live.h"

// Everybody at once, as in the running application. Meant for the thread sanitizer.
TEST (ConcurrencyTest, WindowsJogsAndStopsDuringRuns)
{
    EngineWorld world;
    world.ConnectSimulator();
    world.Load ("G21 G90 G1 X4 F6000\n(print,here)\nM0\nG2 X6 I1\nM3 S1000\nG4 P0.12\nG0 X0\nM2\n");

    std::atomic<bool> leave{false};
    std::vector<std::thread> threads;
    const auto repeat = [&] (int pauseMs, std::function<void (int)> work)
    {
        threads.emplace_back (
            [&leave, pauseMs, work]
            {
                for (int i = 0; ! leave; ++i)
                {
                    work (i);
                    std::this_thread::sleep_for (std::chrono::milliseconds (pauseMs));
                }
            });
    };

    repeat (1,
            [&] (int)
            {
                world.machine.UpdatePositions();
                world.machine.GetDistanceLengths();
                world.machine.IsStop();
                int32_t values[32], scales[32];
                world.machine.CtrlGetIOValues (101, values, scales);
                world.engine.GetQueue().GetUsedCount();
                world.engine.IsBusy();
            });
    repeat (3,
            [&] (int i)
            {
                if (i % 10 == 0)
                    world.Start();
                world.engine.RequestResume();
                writeLive (world.settings.speedFeedOverride, i % 2 == 0 ? 1.0 : 0.8);
            });
    repeat (7,
            [&] (int i)
            {
                const double right[9] = {i % 3 == 0 ? 0.0 : 1.0};
                world.jog.SetExternalJog (false, right);
                if (i % 4 == 0)
                    world.jog.SetJog (right, i % 8 == 0, JogDeviceCls::SourceButtons);
            });
    repeat (40, [&] (int i) { i % 3 == 0 ? world.engine.RequestStop() : world.engine.RequestPause(); });
    repeat (11,
            [&] (int i)
            {
                auto record = std::make_unique<MotionCmd::Data> (MotionCmd::CoolantMist);
                record->onOff = {i % 2, 1};
                world.engine.AddCommand (std::move (record));
                if (i % 5 == 0)
                    world.Run ("G91 G0 Y0.1\nM2");
            });
    repeat (300,
            [&] (int)
            {
                world.machine.CtrlEStop (true);
                world.machine.CtrlEStop (false);
            });

    std::this_thread::sleep_for (std::chrono::seconds (2));
    leave = true;
    for (auto& thread : threads)
        thread.join();

    const double none[9] = {};
    world.jog.SetExternalJog (false, none);
    world.jog.SetJog (none, false, JogDeviceCls::SourceButtons);
    EXPECT_TRUE (EngineWorld::WaitFor (
        [&]
        {
            world.engine.RequestResume();
            return world.engine.IsIdle();
        }));
    EXPECT_TRUE (EngineWorld::WaitFor ([&] { return world.engine.GetAbortState() == 0; }));
    EXPECT_TRUE (world.Run ("G90 G0 X0 Y0\nM2"));
    EXPECT_TRUE (world.WaitForEnd());
    EXPECT_NEAR (world.X(), 0.0, 0.011);
}
