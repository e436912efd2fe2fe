/*
 * Replaces the clock source and implements the services that drivers ask for, so a test sets time,
 * settings, status and run mode itself. Drivers get references to the public members, and the
 * parameters they set are kept in a map.
 */
#pragma once

#include "core/Clock.h"
#include "machine/Controller.h"
#include "machine/MachineStatus.h"
#include "machine/RunState.h"
#include "settings/Settings.h"

#include <atomic>
#include <thread>

/** Time that only the test moves. */
class ManualClock : public Clock::Source
{
public:
    ManualClock() { Clock::SetSource (this); }
    ~ManualClock() override { Clock::SetSource (nullptr); }

    double Milliseconds() override { return now; }
    /* Waits 0.2 ms of real time whatever is asked and leaves `now` alone: a thread may turn often
       before Advance is called. */
    void Sleep (double) override { std::this_thread::sleep_for (std::chrono::microseconds (200)); }
    void Advance (double milliseconds) { now = now + milliseconds; }

private:
    std::atomic<double> now{1000.0};
};

class RunStateForTests : public RunStateCls
{
public:
    void SetRunMode (int mode) { runMode = mode; }
    using RunStateCls::SettleIdle;
};

class DriverServices : public ControllerServices
{
public:
    SettingsStruct& GetSettings() override { return settings; }
    MachineStatusStruct& GetStatus() override { return status; }
    RunStateCls& GetRunState() override { return run; }

    void SetParameter (int number, double value) override { parameters[number] = value; }

    std::map<int, double> parameters;
    SettingsStruct settings;
    MachineStatusStruct status;
    RunStateForTests run;
};
