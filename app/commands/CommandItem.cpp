/*
 * Derives texts from a command's menu path: a name that can be used for a file, and the display
 * and shortcut texts.
 */
#include "app/commands/CommandItem.h"

#include "app/commands/KeyText.h"
#include "app/core/Language.h"

juce::String MakeLegalFileName (const CommandItemStruct& item)
{
    // Leading slashes go first, or they would turn into dots at the start of the name.
    return item.path.trimCharactersAtStart ("/").replaceCharacters ("/ ", "._").removeCharacters ("\\:*?\"<>|[]()^#%&!@+={}'~");
}

bool CommandItemStruct::UpdateTexts (CommandItemStruct* item)
{
    if (item == nullptr)
        return false;
    if (item->path.startsWith ("/"))
    {
        // Such a path is not translated, and its shortcut text is left as it was.
        item->displayName = item->path.fromLastOccurrenceOf ("/", false, false);
        return false;
    }

    // A translation may hold a "/" of its own; of a path without one the last part comes back.
    const auto translated = Translate (item->path.trimCharactersAtStart ("@/"));
    if (translated.isNotEmpty())
        item->displayName = translated;

    const auto keyText = item->key != 0 ? keyPressToText (item->key) : juce::String();
    item->shortcutText = keyText + (keyText.isNotEmpty() && item->mdiText.isNotEmpty() ? "   /" : "") + item->mdiText;
    return true;
}
