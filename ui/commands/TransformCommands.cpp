/*
 * Opens the windows of the commands that transform the program. show() makes the common checks and
 * returns the window or null, and the handlers answer whether there is one.
 */
#include "app/commands/CommandIds.h"
#include "app/commands/CommandTable.h"
#include "app/core/Globals.h"
#include "ui/commands/Handlers.h"
#include "ui/dialogs/MatrixDialog.h"
#include "ui/dialogs/PointsDialog.h"
#include "ui/dialogs/StepDialogs.h"
#include "ui/dialogs/WarpDialog.h"
#include "ui/widgets/DialogHost.h"

namespace
{
template <class Panel>
MyDocumentWindow* show (CommandID command)
{
    // The conditions are built after makeWay, so they describe the state that it leaves behind.
    if (! makeWay (command) || ! CommandConditions (*Globals().commands).uiIdle)
        return nullptr;
    DialogOptions options;
    options.command = command;
    // The panel is created after both checks, so a refusal leaves nothing to delete.
    return openWindow (new Panel, options);
}
}

bool Handlers::transformProgram()
{
    return show<Comp_Trans> (Command::transformProgram) != nullptr;
}
bool Handlers::shiftProgram()
{
    return show<Comp_Shift> (Command::shiftProgram) != nullptr;
}
bool Handlers::scaleProgram()
{
    return show<Comp_Scale> (Command::scaleProgram) != nullptr;
}
bool Handlers::rotateProgram()
{
    return show<Comp_Rotate> (Command::rotateProgram) != nullptr;
}
bool Handlers::mirrorProgram()
{
    return show<Comp_Mirror> (Command::mirrorProgram) != nullptr;
}
bool Handlers::fitProgram()
{
    return show<Comp_Points> (Command::fitProgram) != nullptr;
}
bool Handlers::warpProgram()
{
    auto* window = show<Comp_Warp> (Command::warpProgram);
    // This handler alone makes its window modal, which keeps input from the program's other
    // windows meanwhile.
    if (window != nullptr)
        window->enterModalState (true);
    return window != nullptr;
}
