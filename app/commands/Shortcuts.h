#pragma once

#include "app/commands/CommandItem.h"

// What the operator has bound to a command, as the settings window edits it.
struct ShortcutItemStruct
{
    CommandID id = 0;
    juce::String name;
    int level = 0; // 0 a command, 1 a sub-menu, 2 a menu
    int depth = 1; // in the menus
    uint64_t key = 0;
    juce::String mdiText;
    uint32_t pin = 0;
    // Another command has the same binding, so this one is not saved.
    bool keyConflict = false, mdiConflict = false, pinConflict = false;
};

// All commands that can have shortcuts, in the order of the menus.
std::vector<ShortcutItemStruct> listShortcuts();

// Writes the key file when something has changed, and puts the bindings in force. False when the file can't be written. Commands
// that the list leaves out keep theirs.
bool saveShortcuts (const std::vector<ShortcutItemStruct>& shortcuts);
