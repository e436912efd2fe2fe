/*
 * Owns the current controller and lets one thread at a time use it, under a recursive lock.
 * Commands and queries pass through a few templates that take the lock, make the call if the
 * controller is open, and report to the services after letting go. Commands of a run also need the
 * connection that the run belongs to. An e-stop is posted without waiting for the lock, and goes
 * out through whichever thread gets or holds it. Opening and closing take the same lock, so a
 * controller can't vanish during a call.
 */
#include "core/Clock.h"
#include "machine/ControllerDummy.h"
#include "motion/engine/EngineServices.h"
#include "motion/engine/MachineState.h"
#include "settings/Settings.h"

using Guard = std::lock_guard<std::recursive_mutex>;

// ---- The lock ----

template <typename Call>
auto MachineStateCls::WithController (Call call) -> decltype (call (std::declval<ControllerCls&>()))
{
    // Value-initialised, so without an open controller the caller gets false, 0 or a null pointer,
    // and can't tell that from the same answer given by the driver.
    decltype (call (std::declval<ControllerCls&>())) result{};
    {
        const Guard guard (controllerLock);
        // A posted e-stop goes out ahead of the call, not behind it.
        SendPostedEStop();
        if (controller != nullptr && controller->IsOpen())
            result = call (*controller);
    }
    // Here the guard is gone, unless an outer call on this thread still holds the lock. An e-stop
    // posted during the call found the lock taken and was left for this thread to send.
    SendLateEStop();
    services.ControllerReported();
    return result;
}

template <typename Call>
bool MachineStateCls::WithRunController (Call call)
{
    // The connection is compared under the lock, so the controller can't be exchanged between the
    // check and the call. After a reconnect, what is left of an old run gets false and doesn't
    // reach the new controller.
    return WithController ([&] (ControllerCls& c) { return status.connectTime == runConnection && call (c); });
}

/** Immediate commands come from the operator, and go to any connection. */
template <typename Call>
bool MachineStateCls::WithRunController (bool immediate, Call call)
{
    return immediate ? WithController (call) : WithRunController (call);
}

template <typename Call>
auto MachineStateCls::TryWithController (int waitMs, Call call) -> decltype (call (std::declval<ControllerCls&>()))
{
    // Also the answer when the lock stays busy; the driver isn't called then, and the services get
    // no report.
    decltype (call (std::declval<ControllerCls&>())) result{};
    {
        const auto guard = TryLock (waitMs);
        if (! guard.owns_lock())
            return result;
        if (controller != nullptr && controller->IsOpen())
            result = call (*controller);
    }
    SendLateEStop();
    services.ControllerReported();
    return result;
}

// The result may not own the lock, so the caller has to ask owns_lock(). The time is counted in
// sleeps: 100 means up to 101 tries with 100 sleeps between them, 0 means a single try without a
// sleep. As a sleep may last longer than its millisecond, so may the whole wait.
std::unique_lock<std::recursive_mutex> MachineStateCls::TryLock (int waitMs)
{
    std::unique_lock<std::recursive_mutex> guard (controllerLock, std::defer_lock);
    while (! guard.try_lock() && --waitMs >= 0)
        Clock::Sleep (1.0);
    return guard;
}

std::unique_lock<std::recursive_mutex> MachineStateCls::LockToClose()
{
    // Counted just while this thread waits; by the time the guard is returned the count is down
    // again. A thread that holds the lock already gets through at once, which lets the functions
    // below call each other.
    ++closersWaiting;
    std::unique_lock<std::recursive_mutex> guard (controllerLock);
    --closersWaiting;
    return guard;
}

/** Under the lock. */
void MachineStateCls::SendPostedEStop()
{
    // Taken before the controller is looked at: a request that finds none open is used up, and the
    // loop in SendLateEStop can end.
    const auto request = TakeEStop();
    if (request != EStopNone && controller != nullptr && controller->IsOpen())
        controller->CmdEStop (request == EStopOn);
}

/** Sends an e-stop that was posted after the holder of the lock had last looked for one. */
void MachineStateCls::SendLateEStop()
{
    // Asked again after each pass has let go of the lock. A request posted just before that moment
    // failed to get the lock on its own thread, and would otherwise lie there until the next call.
    while (IsEStopPosted())
    {
        const std::unique_lock<std::recursive_mutex> guard (controllerLock, std::try_to_lock);
        if (! guard.owns_lock())
            return; // the thread that holds the lock now sends it
        SendPostedEStop();
    }
}

// True means that the request was posted, not that the device has received it. It never waits for
// the lock, so a long call on another thread can't hold up the button. Letting go (on = false)
// leaves the run state alone here.
bool MachineStateCls::CtrlEStop (bool on)
{
    if (! status.initialized)
        return false;
    // The engine must not wait for the device's own report.
    if (on)
        GetRunState().RequestEStop();
    // Posted before the lock is tried: if the lock is busy, the request is already there for its
    // holder to find.
    PostEStop (on);
    SendLateEStop();
    return true;
}

// ---- The current controller ----

MachineStateCls::~MachineStateCls()
{
    DeleteController();
}

// Leaves the dummy in place, so that calls have something to go to.
void MachineStateCls::InitController()
{
    CloseController (true);
}

// Leaves no controller at all; calls then return their empty results.
void MachineStateCls::DeleteController()
{
    CloseController (false);
}

void MachineStateCls::CloseController (bool installDummy)
{
    const auto guard = LockToClose();
    // Close comes before the assignment below, which destroys the driver.
    if (controller != nullptr)
        controller->Close();
    controller = nullptr;
    if (installDummy)
    {
        // The status is reset just when the dummy takes over. Without it, the status stays as it
        // was for whoever installs the next driver.
        status.Reset();
        controller = std::make_unique<ControllerDummy>();
    }
}

void MachineStateCls::CreateController (const DriverBuilder& build)
{
    {
        // Held from closing the old driver to installing the new one, so no other thread's call
        // gets in between. The block ends before ControllerChanged, which therefore doesn't run
        // under this guard.
        const auto guard = LockToClose();
        // The old driver is gone before build makes the next, so the two never exist side by side.
        // If build returns null or the driver doesn't open, InstallController puts the dummy in,
        // and the change is still announced.
        CloseController (false);
        InstallController (build (*this));
    }
    services.ControllerChanged();
}

// Takes over the driver and opens it. While Open runs, controller is null: a call from the same
// thread passes the recursive lock but gets an empty result, and other threads wait.
bool MachineStateCls::InstallController (std::unique_ptr<ControllerCls> driver)
{
    const auto guard = LockToClose();
    CloseController (false);
    // What was posted until now was meant for the previous controller. A request that arrives
    // during Open stays posted, and the next call sends it.
    DropEStop();
    if (driver == nullptr || ! driver->Open())
    {
        // The driver that failed is destroyed before the dummy is made; it never became the
        // current controller.
        driver = nullptr;
        CloseController (true);
        return false;
    }
    // Reached after a successful Open only, so a failed attempt doesn't overwrite the firmware and
    // serial in the settings. They are read before the move, which leaves driver empty.
    auto& settings = services.GetSettings();
    settings.firmware = driver->GetFirmwareVersion();
    settings.serial = driver->GetSerial();
    controller = std::move (driver);
    return true;
}

// Keeps the lock for as long as the loan lives, so the device can't be closed under its user. The
// driver comes by reference and is looked at only if the lock is owned. Ownership is asked of the
// member, since held has been moved from; lock must therefore be declared before device.
MachineStateCls::DeviceLoan::DeviceLoan (std::unique_lock<std::recursive_mutex> held,
                                         const std::unique_ptr<ControllerCls>& driver)
    : lock (std::move (held)), device (lock.owns_lock() && driver != nullptr ? driver->GetDevice() : nullptr)
{
}

// The caller has to check for a null device: the lock may have stayed busy, or there is no driver.
// Other threads' calls are shut out until the loan ends, and it must end on the thread that took
// it, as a mutex demands.
MachineStateCls::DeviceLoan MachineStateCls::CtrlGetDevice()
{
    constexpr int patience = 300; // ms
    return DeviceLoan (TryLock (patience), controller);
}

// ---- Calls into it ----

juce::WaitableEvent* MachineStateCls::CtrlCreateEvent (int key)
{
    return WithController ([=] (ControllerCls& c) { return c.CreateEvent (key); });
}

bool MachineStateCls::CtrlPoll()
{
    return WithController ([] (ControllerCls& c) { return c.Poll (10); });
}

// The 0 concerns the poll alone; this still waits for the lock, however long another thread holds
// it.
bool MachineStateCls::CtrlPollNow()
{
    return WithController ([] (ControllerCls& c) { return c.Poll (0); });
}

// Gives up at once when another thread is using the controller, so false may also mean that
// nothing was polled.
bool MachineStateCls::CtrlPollIfFree()
{
    return TryWithController (0, [] (ControllerCls& c) { return c.Poll (0); });
}

bool MachineStateCls::CtrlHasSourceIndex()
{
    return WithController ([] (ControllerCls& c) { return c.HasSourceIndex(); });
}

bool MachineStateCls::CtrlConfigure()
{
    return WithController ([] (ControllerCls& c) { return c.Configure(); });
}

// Not tied to a run: it goes to whatever controller is open.
bool MachineStateCls::CtrlTransact (const void* request, void* reply)
{
    return WithController ([=] (ControllerCls& c) { return c.Transact (request, reply); });
}

bool MachineStateCls::CtrlMarker (int sourceIndex, int line)
{
    return WithRunController ([=] (ControllerCls& c) { return c.CmdMarker (sourceIndex, line); });
}

bool MachineStateCls::CtrlBegin (int sourceIndex, int line, int flags, const int32_t* steps)
{
    return WithRunController ([=] (ControllerCls& c) { return c.CmdBegin (sourceIndex, line, flags, steps); });
}

// Tied to the run's connection, unlike the e-stop: an abort that comes after a reconnect returns
// false and leaves the new controller alone.
bool MachineStateCls::CtrlAbort()
{
    return WithRunController ([] (ControllerCls& c) { return c.CmdAbort(); });
}

bool MachineStateCls::CtrlFlushMoves()
{
    return WithRunController ([] (ControllerCls& c) { return c.FlushMoves(); });
}

bool MachineStateCls::CtrlDiscardMoves()
{
    return WithRunController ([] (ControllerCls& c) { return c.DiscardMoves(); });
}

bool MachineStateCls::CtrlMove (int sourceIndex, int line, const int32_t* steps, const int16_t* backlash, uint8_t flags,
                                float velocity, float acceleration)
{
    return WithRunController ([=] (ControllerCls& c)
                              { return c.CmdMove (sourceIndex, line, steps, backlash, flags, velocity, acceleration); });
}

bool MachineStateCls::CtrlBacklash (int sourceIndex, int line, const int16_t* backlash)
{
    return WithRunController ([=] (ControllerCls& c) { return c.CmdBacklash (sourceIndex, line, backlash); });
}

bool MachineStateCls::CtrlSetPosition (int sourceIndex, int line, int axisMask, const int32_t* steps)
{
    return WithRunController ([=] (ControllerCls& c) { return c.CmdSetPosition (sourceIndex, line, axisMask, steps); });
}

bool MachineStateCls::CtrlProbe (int sourceIndex, int line, int probeMode)
{
    return WithRunController ([=] (ControllerCls& c) { return c.CmdProbe (sourceIndex, line, probeMode); });
}

bool MachineStateCls::CtrlDelay (int sourceIndex, int line, double seconds)
{
    return WithRunController ([=] (ControllerCls& c) { return c.CmdDelay (sourceIndex, line, seconds); });
}

// The immediate flag counts twice: it selects whether the run's connection is checked, and it is
// handed on to the driver. After a reconnect, a spindle command with immediate = true still goes
// out, and one with false is dropped. The other commands with this flag work alike.
bool MachineStateCls::CtrlSpindle (int sourceIndex, int line, int direction, bool immediate, float speed)
{
    return WithRunController (immediate,
                              [=] (ControllerCls& c) { return c.CmdSpindle (sourceIndex, line, direction, immediate, speed); });
}

bool MachineStateCls::CtrlSpindleCmd (int sourceIndex, int line, int code, bool immediate, float speed)
{
    return WithRunController (immediate,
                              [=] (ControllerCls& c) { return c.CmdSpindleCmd (sourceIndex, line, code, immediate, speed); });
}

bool MachineStateCls::CtrlMist (int sourceIndex, int line, bool on, bool immediate)
{
    return WithRunController (immediate, [=] (ControllerCls& c) { return c.CmdMist (sourceIndex, line, on, immediate); });
}

bool MachineStateCls::CtrlFlood (int sourceIndex, int line, bool on, bool immediate)
{
    return WithRunController (immediate, [=] (ControllerCls& c) { return c.CmdFlood (sourceIndex, line, on, immediate); });
}

bool MachineStateCls::CtrlOutput (int sourceIndex, int line, int pin, int value, bool immediate)
{
    return WithRunController (immediate,
                              [=] (ControllerCls& c) { return c.CmdOutput (sourceIndex, line, pin, value, immediate); });
}

bool MachineStateCls::CtrlOutputPWM (int sourceIndex, int line, int channel, bool immediate, double frequency, double duty)
{
    return WithRunController (immediate, [=] (ControllerCls& c)
                              { return c.CmdOutputPWM (sourceIndex, line, channel, immediate, frequency, duty); });
}

bool MachineStateCls::CtrlMotorsEnable (int sourceIndex, int line, bool on, bool immediate)
{
    return WithRunController (immediate, [=] (ControllerCls& c) { return c.CmdMotorsEnable (sourceIndex, line, on, immediate); });
}

bool MachineStateCls::CtrlLimitsHardEnable (int sourceIndex, int line, bool on, bool immediate)
{
    return WithRunController (immediate,
                              [=] (ControllerCls& c) { return c.CmdLimitsHardEnable (sourceIndex, line, on, immediate); });
}

// Without an immediate flag, this and the other sending commands below always need the run's
// connection.
bool MachineStateCls::CtrlExtOut (int sourceIndex, int line, int channel, int value, const uint8_t* data, int length,
                                  int replyParam, int replyCount)
{
    return WithRunController ([=] (ControllerCls& c)
                              { return c.CmdExtOut (sourceIndex, line, channel, value, data, length, replyParam, replyCount); });
}

bool MachineStateCls::CtrlSerial (int sourceIndex, int line, int port, const uint8_t* data, int length, int replyParam,
                                  int replyCount)
{
    return WithRunController ([=] (ControllerCls& c)
                              { return c.CmdSerial (sourceIndex, line, port, data, length, replyParam, replyCount); });
}

bool MachineStateCls::CtrlI2C (int sourceIndex, int line, int address, const uint8_t* data, int length, int replyParam,
                               int replyCount)
{
    return WithRunController ([=] (ControllerCls& c)
                              { return c.CmdI2C (sourceIndex, line, address, data, length, replyParam, replyCount); });
}

bool MachineStateCls::CtrlOption (int sourceIndex, int line, bool enable, bool flag, double value)
{
    return WithRunController ([=] (ControllerCls& c) { return c.CmdOption (sourceIndex, line, enable, flag, value); });
}

bool MachineStateCls::CtrlTHCTrigger (bool on, int value)
{
    return WithRunController ([=] (ControllerCls& c) { return c.CmdTHCTrigger (on, value); });
}

bool MachineStateCls::CtrlProbeTrigger()
{
    return WithRunController ([] (ControllerCls& c) { return c.CmdProbeTrigger(); });
}

// ---- For the windows ----

static constexpr int layoutWait = 100; // ms: without an answer the panel would stay empty

// 0 may also mean that the lock stayed busy throughout the wait, not that there are no groups.
int MachineStateCls::CtrlGetIOGroupCount()
{
    return TryWithController (layoutWait, [] (ControllerCls& c) { return c.GetIOGroupCount(); });
}

bool MachineStateCls::CtrlGetIONames (int group, IONameTable* table)
{
    return TryWithController (layoutWait, [=] (ControllerCls& c) { return c.GetIONames (group, table); });
}

// Doesn't wait at all, so a window that asks often isn't held up. If the lock is busy, the result
// is 0 and both arrays stay untouched; the caller must not take them as filled.
int MachineStateCls::CtrlGetIOValues (int groupId, int32_t* values, int32_t* scales)
{
    return TryWithController (0, [=] (ControllerCls& c) { return c.GetIOValues (groupId, values, scales); });
}
