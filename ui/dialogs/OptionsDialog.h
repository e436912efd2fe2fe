#pragma once

#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "converters/ImportOptions.h"
#include "ui/widgets/DialogHost.h"

// Asks for the options of an import or export, beginning with those of the last time. OK keeps them and starts what they are for.
// The panel is made from the options and holds what the operator makes of them in a member `options`.
template <typename Dialog, typename Options>
bool askForOptions (Options options, const std::function<void (const Options&)>& start, const DialogOptions& window = {})
{
    auto& globals = Globals();
    if (! globals.uiUp || globals.commands->IsControllerRunning() || ! makeWay())
        return false;
    recallOptions (options, Settings());
    auto* panel = new Dialog (options);
    openDialog (
        panel,
        [panel, start] (int result)
        {
            if (result != DialogOK || ! Globals().uiUp)
                return;
            rememberOptions (panel->options, Settings());
            start (panel->options);
        },
        window);
    return true;
}
