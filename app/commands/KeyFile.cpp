#include "app/commands/CommandTable.h"
#include "app/core/Globals.h"
#include "app/core/StateManager.h"
#include "core/ReplaceFile.h"
#include "core/TextConvert.h"
#include "motion/engine/JogDevice.h"

namespace
{
struct KeyEntry
{
    uint64_t key = 0;
    juce::String alias;
    uint32_t flags = 0;
};

// Splits at a character outside double quotes.
juce::StringArray split (const juce::String& text, juce::juce_wchar separator)
{
    juce::StringArray parts{juce::String()};
    bool quoted = false;
    for (auto c = text.getCharPointer(); ! c.isEmpty(); ++c)
    {
        quoted = quoted != (*c == '"');
        if (*c == separator && ! quoted)
            parts.add ({});
        else
            parts.getReference (parts.size() - 1) += *c;
    }
    return parts;
}

std::map<juce::String, KeyEntry> readKeys (const juce::StringArray& lines, bool& damaged)
{
    std::map<juce::String, KeyEntry> entries;
    for (const auto& line : lines)
    {
        const auto parts = split (line.startsWith ("Jog ") ? "Jog/" + line : line, '=');
        const bool understood = parts.size() == 2 && parts[1].isNotEmpty();
        if (! understood && line.isNotEmpty())
        {
            damaged = true;
            Log().PrintLine ("|!Keys.txt: this line was not understood: " + line, true);
        }
        if (! understood)
            continue;
        const auto values = split (parts[1], '/');
        const auto flags = uint32_t (values[2].getHexValue64());
        entries[parts[0]] = {uint64_t (values[0].getLargeIntValue()), values[1].unquoted().toUpperCase(),
                             flags == 0xffffffff ? 0 : flags};
    }
    return entries;
}

// The defaults, as a new key file holds them.
juce::String defaultKeyFile()
{
    juce::String text;
    for (const auto& row : commandRows())
        if (row.key != 0 || row.flags != 0)
        {
            text << row.PathOf (row.first) << "=" << juce::String (row.key);
            if (row.flags != 0)
                text << "/\"\"/" << juce::String::toHexString (int (row.flags));
            text << "\n";
        }
    return text;
}
}

void CommandsCls::BuildCommandTable()
{
    for (CommandID id = 0; id < commandCount; ++id)
    {
        auto item = CreateCommand (id);
        nameIndex[toWide (MakeLegalFileName (*item))] = id;
        records.push_back (std::move (item));
    }
    ReadKeyFile();
}

void CommandsCls::ReadKeyFile()
{
    const auto& emergencyStop = *findCommandRow (349);
    const auto file = Globals().GetProfileFolder().getChildFile ("Keys.txt");
    if (! file.existsAsFile())
        replaceFile (file.getFullPathName().toStdString(), defaultKeyFile().toStdString());

    // The operator's key to stop must not get lost with a damaged file.
    juce::StringArray lines;
    if (! readProfileFile (file, lines) || lines.joinIntoString ({}).isEmpty())
        lines = juce::StringArray::fromLines (defaultKeyFile());
    bool damaged = false;
    auto entries = readKeys (lines, damaged);
    if (damaged)
        entries.emplace (emergencyStop.path, KeyEntry{emergencyStop.key, {}, emergencyStop.flags});
    for (const auto& item : records)
    {
        const auto found = entries.find (item->path);
        const auto entry = found != entries.end() ? found->second : KeyEntry();
        item->key = entry.key;
        item->mdiText = entry.alias;
        item->flags = entry.flags;
        CommandItemStruct::UpdateTexts (item.get());
    }
}

void CommandsCls::IndexShortcuts()
{
    constexpr CommandID firstJog = 1001, lastJog = 1052;
    const juce::ScopedWriteLock guard (indexLock);
    keyIndex.clear();
    mdiIndex.clear();
    auto& globals = Globals();
    globals.jogDevice->ClearBindings();
    globals.stateManager->ClearInputCommands();

    for (size_t i = 1; i < records.size() && i <= 1056; ++i)
    {
        const auto& item = *records[i];
        if (item.key != 0)
            keyIndex[item.key] = item.id;
        if (item.mdiText.isNotEmpty())
            mdiIndex[toWide (item.mdiText.toUpperCase())] = item.id;
        if (item.flags == 0)
            continue;
        if (item.id >= firstJog && item.id <= lastJog)
        {
            globals.jogDevice->AddBinding (item.id, int (item.flags & 0xffff));
            continue;
        }
        const uint32_t pin = uint32_t (1) << (((item.flags & 0xff) - 1) & 31);
        for (int word = 0; word < StateManagerCls::inputWords; ++word)
            if ((item.flags & (0x100u << word)) != 0)
                globals.stateManager->SetInputCommand (word, pin, item.id);
    }
}
