#pragma once

#include "app/commands/CommandItem.h"

#include <juce_gui_basics/juce_gui_basics.h>

// A command as menus show it: name behind the prefix, mark, shortcut.
void addCommandItem (CommandID id, juce::PopupMenu& menu, const juce::String& prefix = {});
