#include "app/commands/CommandItem.h"

juce::String MakeLegalFileName (const CommandItemStruct& item)
{
    return item.path.trimCharactersAtStart ("/").replaceCharacters ("/ ", "._").removeCharacters ("\\:*?\"<>|[]()^#%&!@+={}'~");
}
