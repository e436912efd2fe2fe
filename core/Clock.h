#pragma once

// Monotonic time for every interval, time-out and sleep. Wall-clock time is only for texts that a person reads.
namespace Clock
{
// Milliseconds since some fixed moment; never runs backwards.
double Milliseconds();
inline double Seconds()
{
    return Milliseconds() * 0.001;
}

// Since the computer was started. Unlike Milliseconds(), this goes on while the computer sleeps.
double MillisecondsWithSleep();

void Sleep (double milliseconds);

// What tests put in place of the system's clock.
class Source
{
public:
    virtual ~Source() = default;
    virtual double Milliseconds() = 0;
    virtual void Sleep (double milliseconds) = 0;
};

// Null restores the system's clock. The source must outlive its use by every thread.
void SetSource (Source* source);
}
