#pragma once

#include "app/commands/CommandItem.h"

#include <juce_gui_basics/juce_gui_basics.h>

// The menus, built from the command table each time one is opened.
class MenuModel : public juce::MenuBarModel
{
public:
    static void NameUserFiles(); // the operator's own commands, by the names in their files
    juce::StringArray getMenuBarNames() override;
    juce::PopupMenu getMenuForIndex (int index, const juce::String& name) override;
    void menuItemSelected (int id, int index) override;

    // As a choice in a menu or a key runs a command: without arguments, and echoed into the MDI history when the user wants it.
    static bool ExecuteCommand (CommandID id);
};
