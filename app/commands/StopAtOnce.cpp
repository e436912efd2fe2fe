#include "app/commands/StopAtOnce.h"

#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "core/Clock.h"
#include "motion/engine/MachineState.h"
#include "motion/engine/MotionEngine.h"

std::optional<bool> runAtOnce (CommandID id, CommandArgsStruct* args)
{
    if (! Command::mayStop (id))
        return {};
    const bool mayPause = Globals().machineState->IsPauseEnabled();
    return (id != Command::pauseOrGoOn || mayPause) && Globals().commands->ExecuteCommand (id, args) != 0;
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
    machineState->CtrlSpindleCmd (-1, -1, MotionCmd::StopSpindle, true, 0);
    machineState->CtrlMist (-1, -1, false, true);
    machineState->CtrlFlood (-1, -1, false, true);
}
