#include "app/commands/tests/RunningApplication.h"
#include "testsupport/FastClock.h"

#include <filesystem>
#include <malloc.h>

namespace
{
// What a long day must not use up.
struct Usage
{
    Usage() : megabytes (MegabytesInUse()), threads (Count ("/proc/self/task")), files (Count ("/proc/self/fd")) {}

    static double MegabytesInUse()
    {
        const auto heap = mallinfo2();
        return static_cast<double> (heap.uordblks + heap.hblkhd) / 1e6;
    }
    static long Count (const char* folder) { return std::distance (std::filesystem::directory_iterator (folder), {}); }

    double megabytes;
    long threads, files;
};

std::ostream& operator<< (std::ostream& out, const Usage& usage)
{
    return out << usage.megabytes << " MB, " << usage.threads << " threads, " << usage.files << " files";
}
}

class EnduranceTest : public RunningApplication
{
protected:
    static constexpr double timesFaster = 20;
    static bool Soon (const std::function<bool()>& condition) { return Until (condition, 60 * timesFaster); }

    void Open (const char* name)
    {
        ASSERT_TRUE (Soon ([] { return Globals().IsUIReady() && engine().IsIdle(); }));
        ASSERT_TRUE (commands().OpenFile (juce::File (folder.file (name))));
        ASSERT_TRUE (
            Soon ([] { return Globals().IsProgramLoaded() && Globals().IsUIReady() && commands().IsControllerReady(); }));
    }

    // This fast a busy computer is soon too late for a press, and then the operator presses Start again.
    static bool RunsUntil (const std::function<bool()>& condition)
    {
        return Soon (
            [&]
            {
                if (engine().IsIdle() || engine().CanResume())
                    Run (Command::start);
                return condition();
            });
    }

    // A part to its end with a pause in it, a second one that is stopped, and back by hand.
    void MakeParts()
    {
        Open ("part.nc");
        ASSERT_TRUE (RunsUntil ([] { return WorkPosition().X > 20; }));
        ASSERT_TRUE (Run (Command::pauseOrGoOn));
        ASSERT_TRUE (Soon ([] { return engine().CanResume(); }));
        ASSERT_TRUE (Soon (
            []
            {
                if (engine().CanResume())
                    Run (Command::start);
                return ! commands().IsControllerRunning() && engine().IsRunIdle();
            }));

        Open ("long.nc");
        ASSERT_TRUE (RunsUntil ([] { return WorkPosition().X > 20; }));
        ASSERT_TRUE (Run (Command::stop));
        ASSERT_TRUE (Soon ([] { return ! commands().IsControllerRunning() && engine().IsRunIdle(); }));

        ASSERT_TRUE (Soon ([] { return Run (Command::startCode, CommandArgsStruct::WithText ("G90 G0 X0 Y0 Z5")); }));
        ASSERT_TRUE (Soon ([] { return ! commands().IsControllerRunning() && engine().IsRunIdle(); }));
        Globals().ClearLog();
    }

    FastClock clock{timesFaster};
};

// Ten minutes of the machine's time, or as many as XELTO_MINUTES says.
TEST_F (EnduranceTest, ALongDayUsesNothingUp)
{
    folder.write (
        "part.nc",
        "G21 G90 G64 P0.1\nM3 S5000\n#1 = 0\no1 while [#1 LT 5]\nG0 X0 Y0 Z5\nG1 Z[0 - #1] F600\nG1 X40 F2400\nG2 X40 Y30 J15\n"
        "G1 X0\nG81 X10 Y10 Z-5 R2\nG80\n#1 = [#1 + 1]\no1 endwhile\nM5\nM2\n");
    folder.write ("long.nc", "G21 G90\nG0 X0 Y0 Z5\nG1 X400 F1200\nM2\n");
    const char* wanted = std::getenv ("XELTO_MINUTES");
    const double minutes = wanted != nullptr ? std::atof (wanted) : 10;

    const double begin = Clock::Seconds(), end = begin + 60 * minutes;
    int rounds = 0;
    for (; rounds < 2 || Clock::Seconds() < begin + 0.2 * (end - begin); ++rounds)
        ASSERT_NO_FATAL_FAILURE (MakeParts());
    const Usage early;
    for (; Clock::Seconds() < end; ++rounds)
        ASSERT_NO_FATAL_FAILURE (MakeParts());
    const Usage late;
    std::cout << early << " after a while, " << late << " after " << rounds << " rounds\n";
    EXPECT_LT (late.megabytes, early.megabytes + 2);
    EXPECT_LE (late.threads, early.threads);
    EXPECT_LE (late.files, early.files);
}
