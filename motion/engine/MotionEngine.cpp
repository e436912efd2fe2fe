#include "motion/engine/MotionEngine.h"

#include "core/Clock.h"
#include "interpreter/run/Program.h"
#include "motion/engine/EngineParts.h"
#include "motion/engine/EngineServices.h"
#include "motion/planner/Interpolator.h"
#include "settings/Settings.h"

using Guard = std::lock_guard<std::recursive_mutex>;

static constexpr int stopTimeout = 15000; // ms
static constexpr int spareRecords = 4;    // free places without which no record is taken

MotionEngineCls::MotionEngineCls (EngineServices& s, MachineStateCls& m, JogDeviceCls& j)
    : juce::Thread ("MotionEngine"), services (s), machine (m), jog (j), consumer (std::make_unique<Consumer> (*this)),
      plannerLink (std::make_unique<PlannerLink> (*this)), planner (std::make_unique<Interpolator_v1> (*plannerLink)),
      dialogs (std::make_shared<DialogLink>())
{
    queue.onWarning = [this] (const std::string& text) { Print (text); };
    machine.SetEngine (this);
    jog.SetEngine (this);
}

MotionEngineCls::~MotionEngineCls()
{
    Stop();
    machine.SetEngine (nullptr);
    jog.SetEngine (nullptr);
}

void MotionEngineCls::Start()
{
    dialogs = std::make_shared<DialogLink>(); // those of an earlier start are gone
    queue.Allocate (services.GetSettings().motionEngineBuffer);
    startThread (juce::Thread::Priority::highest);
}

void MotionEngineCls::Stop()
{
    StopThread();
    CloseLog();
    files.Wait (diskPatience);
    {
        const Guard guard (engineLock);
        runItems.clear();
        prepared.clear();
        runItemCount = 0;
        currentInterp = nullptr;
        runMode = RunIdle;
    }
    DropImmediateCommands();
    queue.Free();
}

void MotionEngineCls::StopThread()
{
    stopThread (stopTimeout);
}

void MotionEngineCls::SetRunMode (int mode)
{
    const Guard guard (engineLock);
    if (mode == runMode)
        return;
    runMode = mode;
    if (mode == ProgramRunning)
        ran = true;
    else if (mode == RunIdle && std::exchange (ran, false) && ! GetPermission().Holds())
        lastRest = Clock::Seconds();
}

void MotionEngineCls::AbortStateChanged()
{
    const int state = GetAbortState();
    if (state == AbortNone)
        spindle.stood = false;
    else if (state == PauseRequested || state == StopRequested)
        spindle.stood = spindle.stood || machine.GetSpindleDir() == 0;
    const bool endsPass = state == PauseRequested && spindle.isThreading;
    if (hasStatus.exchange (endsPass) != endsPass)
        services.SetStatusText (endsPass ? services.Translate ("Pausing after this pass") : juce::String());
    services.RequestRefresh();
}

void MotionEngineCls::Print (const std::string& line)
{
    services.EndLogLine();
    services.GetInterpServices().Print (line, true);
}

bool MotionEngineCls::IsBusy() const
{
    return dialogs->IsOpen();
}

bool MotionEngineCls::RequestResume()
{
    return CanResume() && ! dialogs->IsRunWaiting() && RunStateCls::RequestResume();
}

// ---- Records ----

int MotionEngineCls::Command (MotionCmd::Data* record)
{
    if (record == nullptr || record->type == 0)
        return 1;
    if (record->type == MotionCmd::Comment && currentInterp != nullptr && ! currentInterp->IsLive())
    {
        ShowDialogWnd(); // skipped lines ask the operator, while the machine rests
        return 1;
    }
    if (queue.GetFreeCount() < spareRecords)
        return 0;
    if (work.checkStart && record->IsMove())
        CheckStart (*record);
    queue.Push (*record);
    return 1;
}

bool MotionEngineCls::AddCommand (std::unique_ptr<MotionCmd::Data> record)
{
    const std::lock_guard<std::mutex> guard (pendingLock);
    if (record == nullptr || ! machine.IsVersionValid())
        return false;
    pendingCommands.push_back ({std::move (record), Permission::Current(), Clock::Seconds()});
    pendingCount = (int) pendingCommands.size();
    return true;
}

static bool isImmediateType (int type)
{
    return (type >= MotionCmd::Spindle && type <= MotionCmd::I2C) || type == MotionCmd::Option ||
           type == MotionCmd::ProbeTrigger || type == MotionCmd::THCTrigger;
}

/** While the engine waits for the controller to finish, a queued command would wait behind a dwell or spoil an awaited answer. */
bool MotionEngineCls::MustWait (const MotionCmd::Data& record) const
{
    const bool isQueued = ! record.IsImmediate() && record.type != MotionCmd::THCTrigger;
    return isQueued && work.syncWait;
}

/** The command only switches something off, so it may come late. Outputs don't count, as anything may be connected to them. */
static bool leavesSafe (const MotionCmd::Data& record)
{
    switch (record.type)
    {
        case MotionCmd::Spindle: return record.spindle.direction == 0;
        case MotionCmd::SpindleCmd: return record.spindleCmd.code != MotionCmd::ReverseSpindle; // a tap's, or only the speed
        case MotionCmd::CoolantMist:
        case MotionCmd::CoolantFlood:
        case MotionCmd::MotorsEnable: return record.onOff.on == 0;
        case MotionCmd::LimitsHardEnable: return record.onOff.on != 0;
        case MotionCmd::THCTrigger: return record.thcTrigger.value == 0; // it stops the torch
        default: return false;
    }
}

/** The machine was stopped since the command was given, or the command has waited too long for a silent controller. */
bool MotionEngineCls::HasLapsed (const PendingCommand& command)
{
    constexpr double patience = 1.0; // s
    const bool isLate = Clock::Seconds() - command.time > patience;
    return (isLate || ! command.asked.Holds()) && ! leavesSafe (*command.record);
}

/** The operator's switches go out at once, whatever the program waits for. */
void MotionEngineCls::SendImmediateCommands()
{
    if (pendingCount < 1 || machine.GetConnectTime() != connectTime)
        return;
    // Sent without the lock: the controller may take long, and AddCommand must not wait for it.
    std::vector<PendingCommand> commands, waiting;
    {
        const std::lock_guard<std::mutex> guard (pendingLock);
        commands.swap (pendingCommands);
        pendingCount = 0;
    }
    for (auto& command : commands)
    {
        auto& record = *command.record;
        if (! isImmediateType (record.type))
            continue;
        if (HasLapsed (command))
            switches = unknownSwitches; // the buttons show it as done: refresh them
        else if (MustWait (record))
            waiting.push_back (std::move (command));
        else
        {
            TakeSpindleSpeed (record);
            SendCommand (-1, &record, nullptr, false);
        }
    }
    const std::lock_guard<std::mutex> guard (pendingLock);
    pendingCommands.insert (pendingCommands.begin(), std::make_move_iterator (waiting.begin()),
                            std::make_move_iterator (waiting.end()));
    pendingCount = (int) pendingCommands.size();
}

/** The speed that the program asks for now: it may have changed since the button was pressed. */
void MotionEngineCls::TakeSpindleSpeed (MotionCmd::Data& record) const
{
    if (record.type == MotionCmd::Spindle && record.spindle.direction != 0)
        record.spindle.speed = machine.GetProgrammedSpindleSpeed();
    else if (record.type == MotionCmd::SpindleCmd && record.spindleCmd.code == MotionCmd::SetSpindleSpeed)
        record.spindleCmd.speed = machine.GetProgrammedSpindleSpeed();
}

void MotionEngineCls::DropImmediateCommands()
{
    const std::lock_guard<std::mutex> guard (pendingLock);
    pendingCommands.clear();
    pendingCount = 0;
}

// ---- The planner's view ----

const SettingsStruct& MotionEngineCls::PlannerLink::GetSettings()
{
    return engine.services.GetSettings();
}

bool MotionEngineCls::PlannerLink::IsExactStop()
{
    return engine.services.GetProgram().state.blendMode == 1;
}

double MotionEngineCls::PlannerLink::GetBlendTolerance()
{
    return engine.services.GetProgram().state.blendTolerance;
}
