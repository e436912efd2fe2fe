#include "core/MessageThread.h"
#include "view3d/tests/ViewWindow.h"

#include <fstream>

namespace
{
class LargeProgramRealTime : public ViewWindow
{
protected:
    // A surface as a CAM system writes it: lines to and fro across a mould.
    std::string WriteSurface (int lines) const
    {
        const auto path = folder.file ("surface.nc");
        std::ofstream out (path);
        out << "G21 G90 G17 G64\nT1 M6\nS12000 M3\nG0 X0 Y0 Z5\nG1 Z0 F300\nF3000\n";
        char text[64];
        for (int i = 0; i < lines; ++i)
        {
            const int row = i / 1000, column = row % 2 == 0 ? i % 1000 : 999 - i % 1000;
            const double x = 0.1 * column, y = 0.1 * row;
            snprintf (text, sizeof text, "X%.3f Y%.3f Z%.3f\n", x, y, -5 + 3 * std::sin (x / 7) * std::cos (y / 9));
            out << text;
        }
        out << "G0 Z5\nM5\nM2\n";
        return path;
    }

    static double MegabytesInUse (const char* field)
    {
        std::ifstream status ("/proc/self/status");
        for (std::string word; status >> word;)
            if (word == field)
            {
                double kilobytes = 0;
                status >> kilobytes;
                return kilobytes / 1024;
            }
        return 0;
    }
};
}

// A million lines: 8 seconds, less than 1 GB, and whoever wants to stop meanwhile is heard within 100 ms. On a quiet computer it
// takes a quarter of that. Where other programs work too, a thread that only sleeps shows how long everybody waits.
TEST_F (LargeProgramRealTime, IsReadAndDrawnInSecondsWhileStopAnswers)
{
    constexpr int lines = 1000000;
    const auto path = WriteSurface (lines);
    std::atomic<bool> watching{true};
    double slowestStop = 0, slowestWake = 0;
    std::thread sleeper (
        [&]
        {
            constexpr double pause = 10;
            while (watching)
            {
                const double begin = Clock::Milliseconds();
                Clock::Sleep (pause);
                slowestWake = std::max (slowestWake, Clock::Milliseconds() - begin - pause);
            }
        });
    std::thread operatorAtStop (
        [&]
        {
            for (; watching; Clock::Sleep (10))
            {
                const double begin = Clock::Milliseconds();
                MessageThread::Ask ([] { return Run (Command::stop); }, [&] { return ! watching; });
                slowestStop = std::max (slowestStop, Clock::Milliseconds() - begin);
            }
        });

    const double begin = Clock::Seconds();
    const auto work = [processorTime = std::clock()] { return double (std::clock() - processorTime) / CLOCKS_PER_SEC; };
    EXPECT_TRUE (commands().OpenFile (juce::File (path)));
    EXPECT_TRUE (Until ([] { return Globals().IsProgramLoaded(); }, 100));
    const double loaded = Clock::Seconds() - begin;
    EXPECT_TRUE (Until ([] { return ! context().HasNews(); }, 100));
    Draw();
    const double drawn = Clock::Seconds() - begin, worked = work();
    watching = false;
    operatorAtStop.join();
    sleeper.join();

    const double memory = MegabytesInUse ("VmHWM:");
    std::cout << "read in " << loaded << " s, drawn in " << drawn << " s, slowest stop " << slowestStop << " ms, slowest wake "
              << slowestWake << " ms, " << worked << " s of work, " << memory << " MB\n";
    EXPECT_GT (Globals().vertices->GetVertexCount(), lines);
    EXPECT_LT (std::min (drawn, worked), 8);
    const double slowness = std::max (1.0, worked / 2);        // of the processor
    EXPECT_LT (slowestStop, 100 * slowness + 3 * slowestWake); // to the message thread, to the command and back
    EXPECT_LT (memory, 1000);
}
