/*
 * Keeps the shortcuts of the commands (key, alias and flags) in Keys.txt in the profile folder and
 * in the command records. BuildCommandTable creates the records and then fills them from the file.
 * IndexShortcuts turns the records into the lookup maps and passes the flags on to the jog device
 * and the state manager; ReadKeyFile does not do this itself, so it has to be called afterwards.
 * For editing, listShortcuts hands out copies, and saveShortcuts writes the file first, then the
 * records, then rebuilds the indexes.
 */
#include "app/commands/CommandIds.h"
#include "app/commands/CommandTable.h"
#include "app/commands/KeyText.h"
#include "app/commands/Shortcuts.h"
#include "app/commands/UserDefined.h"
#include "app/core/Globals.h"
#include "app/core/StateManager.h"
#include "core/ReplaceFile.h"
#include "core/TextConvert.h"
#include "motion/engine/JogDevice.h"

namespace
{
// One command's binding. A default entry, with key 0, no alias and no flags, means unbound.
struct KeyEntry
{
    uint64_t key = 0;
    juce::String alias;
    uint32_t flags = 0;
    bool operator== (const KeyEntry& other) const { return key == other.key && alias == other.alias && flags == other.flags; }

    // Of the key file; empty for no binding.
    juce::String Line (const juce::String& path) const
    {
        if (*this == KeyEntry())
            return {};
        juce::String line = path + "=" + juce::String (int64_t (key));
        // Fields are told apart by position, so flags without an alias still need the empty
        // quotes: key 65 with flags 0x103 becomes path=65/""/103.
        if (alias.isNotEmpty() || flags != 0)
            line << "/\"" << alias << "\"";
        if (flags != 0)
            line << "/" << juce::String::toHexString (int (flags));
        return line + "\n";
    }
};

std::map<juce::String, KeyEntry> readKeys (const juce::StringArray& lines, bool& damaged)
{
    std::map<juce::String, KeyEntry> entries;
    for (const auto& line : lines)
    {
        // Quotes keep an = inside an alias from splitting the line. A line that starts with "Jog "
        // is filed under "Jog/", so "Jog X=65" becomes the entry "Jog/Jog X".
        const auto parts = juce::StringArray::fromTokens (line.startsWith ("Jog ") ? "Jog/" + line : line, "=", "\"");
        // An odd number of quotes gives an even number of pieces: 1/"G0 splits into two, so its
        // closing quote is gone.
        const bool isQuoteLost = juce::StringArray::fromTokens (line, "\"", {}).size() % 2 == 0;
        const bool understood = parts.size() == 2 && parts[1].isNotEmpty() && ! isQuoteLost;
        if (! understood && line.isNotEmpty())
        {
            damaged = true;
            Log().PrintLine ("|!Keys.txt: this line was not understood: " + line, true);
        }
        if (! understood)
            continue;
        const auto values = juce::StringArray::fromTokens (parts[1], "/", "\"");
        const auto flags = uint32_t (values[2].getHexValue64());
        // Missing fields read as empty strings, so path=65 gives key 65 with no alias and no
        // flags. When a path occurs twice, the later line wins.
        entries[parts[0]] = {uint64_t (values[0].getLargeIntValue()), values[1].trim().unquoted().toUpperCase(),
                             flags == 0xffffffff ? 0 : flags};
    }
    return entries;
}

// The defaults, as a new key file holds them.
juce::String defaultKeyFile()
{
    juce::String text;
    for (const auto& row : commandRows())
        text << KeyEntry{row.key, {}, row.flags}.Line (row.PathOf (row.first));
    return text;
}

// A command that the operator has added is named by its file, as its place in the menu changes with the other files. A place
// without a file has no path.
juce::String pathInKeyFile (const CommandItemStruct& item)
{
    using namespace Command;
    const bool isGenerator = item.id >= firstGenerator && item.id <= lastGenerator;
    if (! isGenerator && (item.id < firstUserCommand || item.id > lastUserCommand))
        return item.path;
    const auto& commands = *Globals().commands;
    const auto* own = isGenerator ? commands.userGenerators->GetItem (item.id - firstGenerator)
                                  : commands.userCommands->GetItem (item.id - firstUserCommand);
    if (own == nullptr)
        return {};
    // The menu part of the path stays and the last part becomes the file name: "Menu/Item 3" with
    // probe.nc is "Menu/probe.nc". The characters = and " would break the line when it is read
    // back.
    return item.path.upToLastOccurrenceOf ("/", true, false) + own->file.getFileName().removeCharacters ("=\"");
}

KeyEntry entryOf (const CommandItemStruct& item)
{
    return {item.key, item.mdiText, item.flags};
}

// The whole file as text, with the changed entries in place of those in the records. Unbound
// commands leave no line, and reading takes a missing line as unbound, not as the default.
juce::String keyFileText (const std::map<CommandID, KeyEntry>& changed)
{
    juce::String text;
    for (CommandID id = 1; id < commandCount; ++id)
    {
        const auto& item = *Globals().commands->GetCommand (id);
        const auto found = changed.find (id);
        text << (found != changed.end() ? found->second : entryOf (item)).Line (pathInKeyFile (item));
    }
    return text;
}

juce::File keyFile()
{
    return Globals().GetProfileFolder().getChildFile ("Keys.txt");
}

// A number that was cut off is another key, but hardly ever one that a keyboard has.
bool isWholeKey (const juce::String& line)
{
    // Only the lower 32 bits count, so modifiers don't matter here. 268435472 (0x10000010) passes,
    // but cut off to 26843547 it fits neither range.
    const auto code = uint32_t (line.fromFirstOccurrenceOf ("=", false, false).getLargeIntValue());
    return (code >= 13 && code <= 127) || code >> 8 == 0x100000; // Return and what follows it, arrows and function keys
}

// Damaged: the file holds something that its next save would lose.
std::map<juce::String, KeyEntry> readKeyFile (bool& damaged)
{
    const auto& emergencyStop = *findCommandRow (Command::emergencyStop);
    juce::StringArray lines;
    damaged = ! readProfileFile (keyFile(), lines);
    // An empty file, or one of which nothing could be read, stands for the defaults.
    if (lines.joinIntoString ({}).isEmpty())
        lines = juce::StringArray::fromLines (defaultKeyFile());
    else if (const auto last = lines[lines.size() - 1]; last.isNotEmpty())
    {
        damaged = true;
        Log().PrintLine ("|!Keys.txt ends in the middle of a line, as if it had been cut off: " + last, true);
        // Line ends each entry with a line break, so a whole file has an empty last element. The
        // cut line is dropped only for the stop command, which then gets its default key back
        // below.
        if (last.startsWith (emergencyStop.path) && ! isWholeKey (last))
            lines.remove (lines.size() - 1);
    }
    auto entries = readKeys (lines, damaged);
    if (damaged) // the operator's key to stop must not get lost, nor taken by a command that he gave it to
    {
        const KeyEntry byDefault{emergencyStop.key, {}, emergencyStop.flags};
        // emplace adds the default only if the stop command has no entry. Only then do others lose
        // that key; their aliases and flags stay.
        if (entries.emplace (emergencyStop.path, byDefault).second)
            for (auto& [path, entry] : entries)
                if (entry.key == byDefault.key && path != emergencyStop.path)
                    entry.key = 0;
    }
    return entries;
}
}

void CommandsCls::BuildCommandTable()
{
    // Starts at 0, so that a record's index is its command's id.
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
    // Both scans come first, because pathInKeyFile asks these lists for the files behind the
    // operator's own commands.
    userCommands->Scan();
    userGenerators->Scan();
    if (! keyFile().existsAsFile())
        replaceFile (keyFile().getFullPathName().toStdString(), defaultKeyFile().toStdString());
    bool damaged = false;
    const auto entries = readKeyFile (damaged);
    bool countsPlaces = false;
    for (const auto& item : records)
    {
        const auto path = pathInKeyFile (*item);
        // Such an entry is filed under the menu place instead of the file name. Finding one causes
        // the file to be rewritten below with file names.
        const bool byPlace = path != item->path && entries.count (item->path) != 0; // in older key files
        countsPlaces = countsPlaces || byPlace;
        const auto found = entries.find (byPlace ? item->path : path);
        const auto entry = found != entries.end() && path.isNotEmpty() ? found->second : KeyEntry();
        item->key = entry.key;
        item->mdiText = entry.alias;
        item->flags = entry.flags;
        CommandItemStruct::UpdateTexts (item.get());
    }
    // A damaged file is not rewritten, as the lines that were not understood would be lost.
    if (countsPlaces && ! damaged)
        replaceFile (keyFile().getFullPathName().toStdString(), keyFileText ({}).toStdString());
}

// Rebuilds everything from the records under the write lock. If two commands share a key or an
// alias, the one with the higher id wins.
void CommandsCls::IndexShortcuts()
{
    const juce::ScopedWriteLock guard (indexLock);
    keyIndex.clear();
    mdiIndex.clear();
    auto& globals = Globals();
    globals.jogDevice->ClearBindings();
    globals.stateManager->ClearInputCommands();

    for (size_t i = 1; i < records.size(); ++i)
    {
        const auto& item = *records[i];
        if (item.key != 0)
            keyIndex[withoutCase (item.key)] = item.id;
        if (item.mdiText.isNotEmpty())
            mdiIndex[toWide (item.mdiText.toUpperCase())] = item.id;
        if (item.flags == 0)
            continue;
        if (item.id >= Command::firstJog && item.id <= Command::lastJog)
        {
            globals.jogDevice->AddBinding (item.id, int (item.flags & 0xffff));
            continue;
        }
        // The low byte is the pin, counted from 1, and the bits from 0x100 up choose the input
        // words. Flags 0x103 give pin mask 4 in word 0, 0x203 the same mask in word 1, and 0x303
        // both.
        const uint32_t pin = uint32_t (1) << (((item.flags & 0xff) - 1) & 31);
        for (int word = 0; word < StateManagerCls::inputWords; ++word)
            if ((item.flags & (0x100u << word)) != 0)
                globals.stateManager->SetInputCommand (word, pin, item.id);
    }
}

// ---- What the operator edits ----

namespace
{
// Menus that the program fills, and what only makes sense with a value
constexpr std::pair<CommandID, CommandID> withoutShortcut[] = {
    {8, 108},   {227, 260}, {366, 366}, {371, 371}, {377, 377}, {438, 639}, {646, 646},
    {669, 669}, {693, 693}, {710, 710}, {757, 757}, {775, 775}, {975, 982}, {996, 996},
};

bool canHaveShortcut (const CommandItemStruct& item)
{
    const auto isIn = [&] (const auto& range) { return item.id >= range.first && item.id <= range.second; };
    return pathInKeyFile (item).isNotEmpty() && ! item.path.startsWithChar ('/') &&
           std::none_of (std::begin (withoutShortcut), std::end (withoutShortcut), isIn);
}
}

std::vector<ShortcutItemStruct> listShortcuts()
{
    std::vector<ShortcutItemStruct> list;
    for (CommandID id = 1; id <= Command::lastJog; ++id)
    {
        const auto* item = Globals().commands->GetCommand (id);
        if (item == nullptr || ! canHaveShortcut (*item))
            continue;
        ShortcutItemStruct shortcut;
        shortcut.id = id;
        shortcut.name = item->displayName;
        // The level is the number of @ at the start of the path, the depth the number of its
        // parts: "File/Open" has level 0 and depth 2.
        shortcut.level = item->path.length() - item->path.trimCharactersAtStart ("@").length();
        shortcut.depth = juce::StringArray::fromTokens (item->path, "/", {}).size();
        shortcut.key = item->key;
        shortcut.mdiText = item->mdiText;
        shortcut.pin = item->flags;
        list.push_back (shortcut);
    }
    return list;
}

// Saves what was edited. Nothing in memory changes unless the file was written, so a false result
// leaves the old shortcuts in force.
bool saveShortcuts (const std::vector<ShortcutItemStruct>& shortcuts)
{
    auto& commands = *Globals().commands;
    std::map<CommandID, KeyEntry> changed;
    for (const auto& shortcut : shortcuts)
    {
        KeyEntry entry;
        // A field in conflict is saved as empty, so the command loses just that part of its
        // binding.
        if (! shortcut.keyConflict)
            entry.key = shortcut.key;
        if (! shortcut.mdiConflict)
            entry.alias = shortcut.mdiText.removeCharacters ("\"").trim().toUpperCase(); // the file has no way to write a quote
        if (! shortcut.pinConflict)
            entry.flags = shortcut.pin;
        if (! (entry == entryOf (*commands.GetCommand (shortcut.id))))
            changed[shortcut.id] = entry;
    }
    if (changed.empty())
        return true;

    const auto path = keyFile().getFullPathName().toStdString();
    bool damaged = false;
    readKeyFile (damaged);
    // The file is read again only to learn whether it is damaged. If so, it must be kept aside
    // before it is replaced; without that copy nothing is saved.
    if ((keyFile().existsAsFile() && damaged && keepUnreadableFile (path).empty()) ||
        ! replaceFile (path, keyFileText (changed).toStdString()))
        return false;

    for (const auto& [id, entry] : changed)
    {
        auto& item = *commands.GetCommand (id);
        item.key = entry.key;
        item.mdiText = entry.alias;
        item.flags = entry.flags;
        CommandItemStruct::UpdateTexts (&item);
    }
    commands.IndexShortcuts();
    if (auto* ui = Globals().userInterface.load())
        ui->UpdateTexts();
    return true;
}
