#include "app/commands/StopPress.h"

#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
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
