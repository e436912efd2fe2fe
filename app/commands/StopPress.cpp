#include "app/commands/StopPress.h"

#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "core/Clock.h"
#include "core/MessageThread.h"
#include "motion/engine/MachineState.h"
#include "motion/engine/MotionEngine.h"

void obeyStop (CommandID id, bool late)
{
    auto& globals = Globals();
    if (globals.motionEngine->IsBusy())
        globals.motionEngine->SendDialogButtonsASync (false, true, nullptr);
    if (id == Command::stop)
        globals.commands->machine_Stop();
    else if (const auto on = globals.commands->PressEStop(); on && (*on || ! late))
        globals.commands->machine_SetEStop (*on);
}

std::optional<bool> runAtOnce (CommandID id, CommandArgsStruct* args)
{
    auto& commands = *Globals().commands;
    const auto stopped = commands.RunStop (id, args);
    if (stopped || id != Command::pauseOrGoOn)
        return stopped;
    return Globals().machineState->IsPauseEnabled() && ! MessageThread::MustGiveUp() && commands.machine_Pause (args);
}

// The controller has moves in its buffer and the spindle turns on without the program.
void stopMachine()
{
    constexpr double stopTimeMs = 3000;
    auto& motionEngine = Globals().motionEngine;
    auto& machineState = Globals().machineState;
    if (! motionEngine->IsRunIdle())
    {
        motionEngine->RequestStop();
        for (const auto end = Clock::Milliseconds() + stopTimeMs; ! motionEngine->IsRunIdle() && Clock::Milliseconds() < end;)
            Clock::Sleep (10);
        if (! motionEngine->IsRunIdle())
            machineState->CtrlEStop (true);
    }
    machineState->CtrlSpindleCmd (-1, -1, 1, true, 0);
    machineState->CtrlMist (-1, -1, false, true);
    machineState->CtrlFlood (-1, -1, false, true);
}
