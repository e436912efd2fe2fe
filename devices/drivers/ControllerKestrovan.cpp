#include "devices/drivers/ControllerKestrovan.h"

#include "core/Clock.h"
#include "machine/MachineStatus.h"
#include "machine/RunState.h"
#include "settings/Settings.h"

#include <thread>

ControllerKestrovan::ControllerKestrovan (ControllerServices& s, IOGroupList groups, int serialNumber, int deviceAddress,
                                          int devicePort)
    : ControllerWithIO (s, std::move (groups)), deviceSerial (serialNumber), address (deviceAddress), port (devicePort)
{
    kind = KindKestrovan;
    requiredVersion = softwareVersion;
}

ControllerKestrovan::~ControllerKestrovan()
{
    ControllerKestrovan::Close();
}

// ---- Connection ----

bool ControllerKestrovan::Open()
{
    Close();
    const int type = address != 0 && port != 0 ? CtrlContext::Udp : CtrlContext::Usb;
    link = ctrlOpen (type, (uint32_t) deviceSerial, (uint32_t) address, port);
    if (link != nullptr)
        link->MustStop = [this] { return services.IsCloseWanted() || (services.IsEStopPosted() && IsEStopInForce()); };
    if (link == nullptr || ! IsCtrlModel (link->SubType) || IsInUse() || ! StopDevice() || ctrlReadConfig (*link) < 0 ||
        ! Configure())
    {
        link = nullptr;
        return false;
    }

    serial = (int) link->Serial;
    firmwareVersion = (int) link->VersionMain;
    auto& status = services.GetStatus();
    status.controllerKind = kind;
    status.serial = serial;
    status.hwVersion = firmwareVersion;
    status.versionValid = firmwareVersion == requiredVersion;
    status.outputCount = 8;
    status.pwmCount = 3;
    status.pwmKind = 100000;
    status.inputCount = 8;
    status.limitCount = 9;
    status.jogCount = 11;
    status.ctrlCount = 14;
    status.auxCount = 4;
    status.auxKind = 1023;
    status.extInCount = 32;
    status.extOutCount = 32;
    status.connectTime = juce::Time::currentTimeMillis();
    if (! Poll (0))
        return false;
    status.initialized = true; // only now does the status hold what the device says
    return true;
}

static bool isEmpty (const CtrlContext& link)
{
    return link.Status.FreeSlots + 1u >= link.Info.BufferSize;
}

/** Another program is connected, or moves the machine still. */
bool ControllerKestrovan::IsInUse()
{
    if (IsEStopInForce() || ctrlReadStatus (*link) < 0 || ! (IsMovedByOthers() || IsHeldByOthers()))
        return false;
    services.Print ("Another program uses the machine: the controller is left to it.", true);
    return true;
}

/**
    What a connection that has ended has left behind only gets less, until nothing is left, or a dwell holds it up; a program that
    is about to switch something goes on behind that. Each look may take the number of a request of that program, so there are
   few.
*/
bool ControllerKestrovan::IsMovedByOthers()
{
    constexpr double shortest = 100.0; // ms
    constexpr int mostPacked = 20;
    if (services.HasJustLeft ((int) link->Serial, Clock::Milliseconds()))
        return false;
    const auto& settings = services.GetSettings();
    const double longestCommand = 1000.0 * settings.cycleTime * juce::jlimit (1, mostPacked, settings.deviceMaxPacket);
    const double time = std::max (shortest, 4.0 * longestCommand);
    if (isEmpty (*link))
        return false;
    const auto before = link->Status;
    Clock::Sleep (time);
    if (ctrlReadStatus (*link) < 0 || isEmpty (*link))
        return false;
    const auto& now = link->Status;
    if (std::equal (std::begin (now.Position), std::end (now.Position), std::begin (before.Position)))
        return false;
    if ((now.FreeSlots - before.FreeSlots) * longestCommand > 0.5 * time)
    {
        Clock::Sleep ((link->Info.BufferSize - now.FreeSlots) * longestCommand + time);
        if (ctrlReadStatus (*link) < 0 || isEmpty (*link))
            return false;
    }
    return true;
}

/**
    Two that ask at a time take each other's requests for repeated ones, so moves are lost or made twice. The device knows a
    request that is repeated, unless it has had another one in between. Who is connected asks all the time, who looks for
    controllers only now and then.
*/
bool ControllerKestrovan::IsHeldByOthers()
{
    constexpr int mostTries = 5, heardOften = 3, silentOften = 2; // he may be held up for a moment
    constexpr double interval = 100.0; // ms
    int result = ctrlReadInfo (*link);
    for (int i = 0; i < mostTries && result == CtrlAccepted; ++i)
        result = ctrlReadAgain (*link);
    if (result != CtrlDuplicate)
        return false; // it doesn't tell
    int heard = 0, silent = 0;
    while (heard < heardOften && silent < silentOften && result >= 0)
    {
        Clock::Sleep (interval);
        result = ctrlReadAgain (*link);
        ++(result == CtrlAccepted ? heard : silent);
    }
    return heard == heardOften;
}

/**
    Whatever another connection has left behind in it: moves, and limit switches that a run had switched off. An e-stop that was
    pressed then stays in force until it is released.
*/
bool ControllerKestrovan::StopDevice()
{
    return (! IsEStopInForce() || CmdEStop (true)) && Finish (ctrlAbort (*link)) &&
           Finish (ctrlLimitsHardEnable (*link, true, -1, -1, true));
}

void ControllerKestrovan::Close()
{
    if (serial != 0)
        services.LeaveDevice (serial, lastStatusTime);
    services.GetStatus().Reset();
    link = nullptr;
    serial = 0;
    firmwareVersion = 0;
    lastStatusTime = 0.0;
    lastSteps.fill (0);
    lastBacklash.fill (0);
    isDoubtful = false;
    estopActive = estopSent = false;
    toldOfSlowness = false;
    DiscardMoves();
}

bool ControllerKestrovan::Poll (int minIntervalMs)
{
    constexpr double longestHold = 30.0; // ms; in motion, the next move comes long before
    constexpr double longestGap = 250.0;
    constexpr int firstLooks = 3;
    const double now = Clock::Milliseconds();
    if (link == nullptr || (minIntervalMs > 0 && now - lastStatusTime <= minIntervalMs))
        return false;
    const double lastLook = lastStatusTime;
    if (! Finish (ReadStatus()))
        return false;
    // Behind a gap, who moves the machine must have a look first; the report that he waited for is as old as the gap.
    if (lastStatusTime - lastLook > longestGap)
        looksSince = 0;
    const bool isHolding = heldMoves.count > 0 || waiting;
    if (isHolding && lastLook - lastMoveTime > longestHold && ++looksSince > firstLooks && link->Status.FreeSlots > 0)
        FlushMoves();
    return link != nullptr;
}

// ---- Exchanges ----

bool ControllerKestrovan::IsEStopInForce() const
{
    return services.GetRunState().GetAbortState() >= RunStateCls::EStopRequested;
}

void ControllerKestrovan::SendPostedEStop()
{
    const auto request = services.TakeEStop();
    if (request != ControllerServices::EStopNone)
        CmdEStop (request == ControllerServices::EStopOn);
}

/** A question may be asked as often as one likes: who waits for the link behind a gap has it back at once. */
int ControllerKestrovan::ReadStatus()
{
    const bool urgent = std::exchange (link->Urgent, true);
    const int result = ctrlReadStatus (*link);
    link->Urgent = urgent;
    return result;
}

/** Ends every exchange: takes what the device has told, or closes a link that has failed. */
bool ControllerKestrovan::Finish (int result)
{
    while (result == CtrlDuplicate) // carried out, but the answer is lost, and with it how much room there is, or a contact
        result = ReadStatus();
    if (result == CtrlRefused)
        return false;
    if (result == CtrlGivenUp)
    {
        SendPostedEStop();
        return false;
    }
    if (result < 0 || HasRestarted() || IsTaken())
    {
        Close();
        return false;
    }
    ProcessStatus();
    return true;
}

static constexpr auto isAtZero = [] (const auto& position)
{ return std::all_of (std::begin (position), std::end (position), [] (int32_t steps) { return steps == 0; }); };

/**
    A device that was without power has lost its place, its queue and its settings: it must be opened anew. Only its clock proves
    that, which is another one than it was given. It is asked for when an answer has been missing, as a restart takes some time,
    and when all axes have come to 0, where moves may have sent them too.
*/
bool ControllerKestrovan::HasRestarted()
{
    constexpr double longGap = 500.0; // ms
    const auto& status = services.GetStatus();
    if (! status.initialized)
        return false;
    isDoubtful = isDoubtful || link->RetriesSendCnt != sendsChecked || Clock::Milliseconds() - lastStatusTime > longGap ||
                 (isAtZero (link->Status.Position) && ! isAtZero (status.motorSteps));
    if (! isDoubtful)
        return false;
    const auto clock = link->Config.Clock;
    int result = CtrlDuplicate;
    while (result == CtrlDuplicate)
        result = ctrlReadConfig (*link);
    if (result == CtrlGivenUp)
        return false; // the next exchange tells
    isDoubtful = false;
    sendsChecked = link->RetriesSendCnt;
    lastCheck = Clock::Milliseconds();
    return result < 0 || link->Config.Clock != clock;
}

/**
    Another program has, and stops the spindle, as each does when it connects or ends. No cut may go on then, nor with moves that
    were dropped.
*/
bool ControllerKestrovan::IsTaken()
{
    const auto& device = link->Status;
    const auto& status = services.GetStatus();
    const auto& run = services.GetRunState();
    const bool isEStop = (device.Flags & CtrlStatus::EStop) != 0 || device.ErrorEStopCnt != status.errorEStopEvents;
    if (! status.spindleRunning || device.SpindleDir != 0 || mayStopSpindle || isEStop ||
        run.GetRunMode() == RunStateCls::RunIdle || run.GetAbortState() != RunStateCls::AbortNone)
        return false;
    services.Print ("Another program has stopped the spindle.", true);
    ctrlAbort (*link);
    return true;
}

/** Before axes that rest move again, and before settings are written, which would hide a restart. */
bool ControllerKestrovan::MakeSure()
{
    isDoubtful = true;
    return Finish (ReadStatus());
}

/**
    Until more than `taken` slots of the device are free. In an emergency stop it may never free one: then urgent commands go out
    all the same, and others don't.
*/
bool ControllerKestrovan::WaitForSlots (int taken, bool urgent)
{
    constexpr double estopPatience = 100.0; // ms
    const double start = Clock::Milliseconds();
    while (link != nullptr && link->Status.FreeSlots <= taken)
    {
        if (IsEStopInForce())
        {
            if (! urgent)
                return false;
            if (Clock::Milliseconds() - start > estopPatience)
                return true;
        }
        std::this_thread::yield();
        if (! Finish (ReadStatus()))
            return false;
    }
    return link != nullptr;
}

bool ControllerKestrovan::Transact (const void* request, void* reply)
{
    if (request == nullptr || link == nullptr)
        return false;
    std::memcpy (&link->Request, request, sizeof (link->Request));
    const int result = ctrlTransact (*link);
    if (result == CtrlAccepted && reply != nullptr)
        std::memcpy (reply, &link->Response, sizeof (link->Response));
    if (result == CtrlGivenUp)
        SendPostedEStop();
    else if (result < 0)
        Close();
    return result >= 0;
}

// ---- Settings ----

/** The answers carry no status. */
bool ControllerKestrovan::Write (ConfigWrites writes)
{
    for (const auto& write : writes)
    {
        const int result = write (*link, services.GetSettings());
        if (result >= 0)
            continue;
        if (result == CtrlGivenUp)
            SendPostedEStop();
        else
            Close();
        return false;
    }
    return true;
}

/** When the device doesn't know the settings of the torch height control yet. */
bool ControllerKestrovan::WriteThc()
{
    const auto& s = services.GetSettings();
    const bool hasAxis = s.thcAxis >= 0 && s.thcAxis < 9;
    const std::array<double, 8> current{
        double (s.thcAxis), double (s.thcPin[0]), double (s.thcPin[1]), double (s.thcPin[2]),
        s.thcRangeMin,      s.thcRangeMax,        s.thcSpeed,           hasAxis ? s.motorStepsPerUnit[s.thcAxis] : 0.0};
    if (current == thcWritten)
        return true;
    if (! Write ({ctrlWriteThc}))
        return false;
    thcWritten = current;
    return true;
}

bool ControllerKestrovan::Configure()
{
    const auto stopOutputs = [this] { return link != nullptr && Finish (ctrlSpindleCmd (*link, true, -1, -1, 1, {})); };
    thcWritten.fill (std::numeric_limits<double>::quiet_NaN());
    isDoubtful = true;
    mayStopSpindle = true;
    return stopOutputs() &&
           Write ({ctrlWriteConfig, ctrlWriteLimitInvert, ctrlWriteLimitPins, ctrlWriteOutputInvert, ctrlWriteInputInvert,
                   ctrlWriteJogInvert, ctrlWriteIoConfig, ctrlWriteConfig8, ctrlWriteExtConfig, ctrlWriteSpindlePins}) &&
           WriteThc() && Write ({ctrlWriteDriver}) && stopOutputs() && Finish (ctrlMist (*link, true, -1, -1, false)) &&
           Finish (ctrlFlood (*link, true, -1, -1, false));
}
