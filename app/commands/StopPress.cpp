#include "app/commands/StopPress.h"

#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "motion/engine/MotionEngine.h"

void obeyStop (CommandID id, bool late)
{
    constexpr CommandID stop = 351;
    auto& globals = Globals();
    if (globals.motionEngine->IsBusy())
        globals.motionEngine->SendDialogButtonsASync (false, true, nullptr);
    if (id == stop)
        globals.commands->machine_Stop();
    else if (const auto on = globals.commands->PressEStop(); on && (*on || ! late))
        globals.commands->machine_SetEStop (*on);
}
