/*
 * Opens the windows for the coordinate systems and the tool table, and keeps their places in the
 * settings. Each command names its four settings as member pointers, so that one template serves
 * both windows. Size and centre are read when a window opens and written back when it closes.
 */
#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "ui/commands/Handlers.h"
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
template <class Panel>
bool openTableDialog (CommandID command, const WindowPlace& place)
{
    if (! Globals().uiUp || ! makeWay (command))
        return false;
    const auto& s = Settings();
    DialogOptions options;
    options.command = command;
    options.width = s.*place.width;
    options.height = s.*place.height;
    options.rememberPosition = false;
    // Holds references to s and place, so it has to run before this function returns. The closing
    // callback runs later and therefore copies place.
    options.beforeShown = [&] (MyDocumentWindow& opened)
    {
        // If either coordinate is negative, the window stays where it was put.
        if (s.*place.x >= 0 && s.*place.y >= 0)
            opened.setBounds (opened.getBounds().withCentre ({s.*place.x, s.*place.y}));
    };
    auto* dialog = new Panel;
    openDialog (
        dialog,
        [place, dialog = juce::Component::SafePointer<Comp_Base> (dialog)] (int)
        {
            // If the dialog or its window is already gone, the settings keep the earlier place.
            const auto* closing = dialog != nullptr ? dialog->GetDocumentWindow() : nullptr;
            if (closing == nullptr)
                return;
            const auto bounds = closing->getBounds();
            auto& places = Settings();
            // The centre is stored, not the corner: a left edge at 100 and a width of 800 give
            // 500.
            places.*place.x = bounds.getCentreX();
            places.*place.y = bounds.getCentreY();
            places.*place.width = bounds.getWidth();
            places.*place.height = bounds.getHeight();
        },
        options);
    return true;
}
}

bool CommandsCls::machine_EditCoordinateSystems()
{
    using S = SettingsStruct;
    return ! IsEditGesture() && openTableDialog<Comp_CoordSys> (Command::editSystems,
                                                                {&S::displayCSX, &S::displayCSY, &S::displayCSW, &S::displayCSH});
}

bool Handlers::editToolTable()
{
    using S = SettingsStruct;
    return openTableDialog<Comp_ToolTable> (Command::editToolTable,
                                            {&S::displayTTX, &S::displayTTY, &S::displayTTW, &S::displayTTH});
}
