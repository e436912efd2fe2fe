/*
 * Builds one popup menu item from a command, with the state the command has at the time of the
 * call.
 */
#include "ui/commands/CommandMenu.h"

#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/core/Globals.h"

void addCommandItem (CommandID id, juce::PopupMenu& menu, const juce::String& prefix)
{
    const auto* command = Globals().commands->GetCommand (id);
    // An unknown id adds nothing, and the caller isn't told.
    if (command == nullptr)
        return;
    juce::PopupMenu::Item item (prefix + command->displayName);
    item.itemID = id;
    item.isEnabled = command->enabled || Command::isStop (id); // the menu may still be open when a run begins
    item.isTicked = command->checked;
    item.shortcutKeyDescription = command->shortcutText;
    menu.addItem (item);
}
