#include "app/commands/CommandTable.h"
#include "app/commands/Handlers.h"
#include "app/core/Globals.h"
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
    if (! makeWay (command) || ! CommandConditions (*Globals().commands).uiIdle)
        return nullptr;
    DialogOptions options;
    options.command = command;
    return openWindow (new Panel, options);
}
}

bool Handlers::transformProgram()
{
    return show<Comp_Trans> (332) != nullptr;
}
bool Handlers::shiftProgram()
{
    return show<Comp_Shift> (333) != nullptr;
}
bool Handlers::scaleProgram()
{
    return show<Comp_Scale> (334) != nullptr;
}
bool Handlers::rotateProgram()
{
    return show<Comp_Rotate> (335) != nullptr;
}
bool Handlers::mirrorProgram()
{
    return show<Comp_Mirror> (336) != nullptr;
}
bool Handlers::fitProgram()
{
    return show<Comp_Points> (337) != nullptr;
}
bool Handlers::warpProgram()
{
    auto* window = show<Comp_Warp> (340);
    if (window != nullptr)
        window->enterModalState (true);
    return window != nullptr;
}
