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
juce::Component::SafePointer<MyDocumentWindow> openOne; // of all of them

template <class Panel>
bool show()
{
    if (openOne != nullptr || ! CommandConditions (*Globals().commands).uiIdle)
        return false;
    openOne = openWindow (new Panel);
    return true;
}
}

bool Handlers::transformProgram()
{
    return show<Comp_Trans>();
}
bool Handlers::shiftProgram()
{
    return show<Comp_Shift>();
}
bool Handlers::scaleProgram()
{
    return show<Comp_Scale>();
}
bool Handlers::rotateProgram()
{
    return show<Comp_Rotate>();
}
bool Handlers::mirrorProgram()
{
    return show<Comp_Mirror>();
}
bool Handlers::fitProgram()
{
    return show<Comp_Points>();
}
bool Handlers::warpProgram()
{
    if (! show<Comp_Warp>())
        return false;
    openOne->enterModalState (true);
    return true;
}
