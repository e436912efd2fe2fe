#include "app/commands/Commands.h"
#include "app/commands/Handlers.h"
#include "app/core/Globals.h"
#include "ui/dialogs/CoordSysDialog.h"
#include "ui/tooltable/ToolTableDialog.h"
#include "ui/widgets/DialogHost.h"

// The windows that edit the interpreter's tables.

namespace
{
struct WindowPlace // the middle and the size
{
    int SettingsStruct::*x, SettingsStruct::*y, SettingsStruct::*width, SettingsStruct::*height;
};

// It opens where it was closed the last time.
void openTableDialog (Comp_Base* dialog, const WindowPlace& place)
{
    const auto& s = Settings();
    DialogOptions options;
    options.width = s.*place.width;
    options.height = s.*place.height;
    options.rememberPosition = false;
    options.beforeShown = [&] (MyDocumentWindow& opened)
    {
        if (s.*place.x >= 0 && s.*place.y >= 0)
            opened.setBounds (opened.getBounds().withCentre ({s.*place.x, s.*place.y}));
    };
    openDialog (
        dialog,
        [place, dialog = juce::Component::SafePointer<Comp_Base> (dialog)] (int)
        {
            const auto* closing = dialog != nullptr ? dialog->GetDocumentWindow() : nullptr;
            if (closing == nullptr)
                return;
            const auto bounds = closing->getBounds();
            auto& places = Settings();
            places.*place.x = bounds.getCentreX();
            places.*place.y = bounds.getCentreY();
            places.*place.width = bounds.getWidth();
            places.*place.height = bounds.getHeight();
        },
        options);
}
}

bool CommandsCls::machine_EditCoordinateSystems()
{
    if (IsEditGesture() || ! Globals().uiUp)
        return false;
    using S = SettingsStruct;
    openTableDialog (new Comp_CoordSys, {&S::displayCSX, &S::displayCSY, &S::displayCSW, &S::displayCSH});
    RequestRefresh();
    return true;
}

bool Handlers::editToolTable()
{
    if (! Globals().uiUp)
        return false;
    using S = SettingsStruct;
    openTableDialog (new Comp_ToolTable, {&S::displayTTX, &S::displayTTY, &S::displayTTW, &S::displayTTH});
    return true;
}
