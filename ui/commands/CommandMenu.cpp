#include "ui/commands/CommandMenu.h"

#include "app/commands/Commands.h"
#include "app/core/Globals.h"

void addCommandItem (CommandID id, juce::PopupMenu& menu, const juce::String& prefix)
{
    const auto* command = Globals().commands->GetCommand (id);
    if (command == nullptr)
        return;
    juce::PopupMenu::Item item (prefix + command->displayName);
    item.itemID = id;
    item.isEnabled = command->enabled;
    item.isTicked = command->checked;
    item.shortcutKeyDescription = command->shortcutText;
    menu.addItem (item);
}
