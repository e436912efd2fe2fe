#pragma once

#include "core/Clock.h"

#include <chrono>
#include <thread>

// Time that runs faster, for everything that goes by the program's clock: a simulated machine gets through long programs
// in short tests. To be made before the threads that live in it, and to end after them.
class FastClock : private Clock::Source
{
public:
    explicit FastClock (double timesFaster) : factor (timesFaster), begin (Now()) { Clock::SetSource (this); }
    ~FastClock() override { Clock::SetSource (nullptr); }

private:
    static double Now()
    {
        return std::chrono::duration<double, std::milli> (std::chrono::steady_clock::now().time_since_epoch()).count();
    }

    double Milliseconds() override { return begin + factor * (Now() - begin); }
    void Sleep (double milliseconds) override
    {
        if (milliseconds > 0)
            std::this_thread::sleep_for (std::chrono::duration<double, std::milli> (milliseconds / factor));
    }

    const double factor, begin;
};
