#include "app/commands/CommandIds.h"
#include "app/commands/CommandTable.h"
#include "app/commands/KeyText.h"
#include "app/commands/UserDefined.h"
#include "app/core/Globals.h"
#include "core/TextConvert.h"
#include "machine/Transform.h"
#include "motion/engine/MachineState.h"

namespace
{
const std::vector<CommandRow>* table = nullptr;
constexpr const char* axisNames[] = {"X", "Y", "Z", "A", "B", "C", "U", "V", "W", "XY", "UV"};
}

juce::String CommandRow::PathOf (CommandID id) const
{
    const juce::String text = juceStringFromStdString (path);
    if (first == last)
        return text;
    return text + (text.endsWith ("/") ? juce::String (axisNames[id - first]) : juce::String (id - first + 1));
}

void setCommandRows (const std::vector<CommandRow>& rows)
{
    table = &rows;
}

const std::vector<CommandRow>& commandRows()
{
    return *table;
}

const CommandRow* findCommandRow (CommandID id)
{
    static const auto index = []
    {
        std::vector<const CommandRow*> byId (commandCount);
        for (const auto& row : commandRows())
            for (CommandID i = row.first; i <= row.last; ++i)
                byId[size_t (i)] = &row;
        return byId;
    }();
    return id >= 0 && id < commandCount ? index[size_t (id)] : nullptr;
}

std::unique_ptr<CommandItemStruct> CommandsCls::CreateCommand (CommandID id)
{
    // A sub-menu is the entry "@path" of what lies below it.
    static const auto subMenus = []
    {
        std::map<juce::String, CommandID> found;
        for (const auto& row : commandRows())
            if (const juce::String path (row.path); path.startsWith ("@") && ! path.startsWith ("@@"))
                found[path.substring (1)] = row.first;
        return found;
    }();

    auto item = std::make_unique<CommandItemStruct>();
    item->id = id;
    item->path = "/Not Implemented";
    if (const auto* row = findCommandRow (id))
    {
        item->path = row->PathOf (id);
        item->parentId = row->parent;
        if (row->parent < 0)
        {
            const auto parent = subMenus.find (item->path.upToLastOccurrenceOf ("/", false, false).trimCharactersAtStart ("@/"));
            item->parentId = parent != subMenus.end() ? parent->second : 0;
        }
    }
    item->checked = id == Command::spindleCW || isMarked (id); // the spindle starts clockwise
    return item;
}

CommandItemStruct* CommandsCls::GetCommand (CommandID id) const
{
    return id >= 0 && size_t (id) < records.size() ? records[size_t (id)].get() : nullptr;
}

CommandID CommandsCls::GetCommandIdFromName (const std::wstring& name) const
{
    const auto found = nameIndex.find (name);
    return found != nameIndex.end() ? found->second : 0;
}

CommandID CommandsCls::GetCommandIdFromName (const std::string& name) const
{
    return GetCommandIdFromName (utf8ToWide (name));
}

CommandID CommandsCls::GetCommandIdFromMdi (const std::wstring& text) const
{
    const juce::ScopedReadLock guard (indexLock);
    const auto found = mdiIndex.find (text);
    return found != mdiIndex.end() ? found->second : 0;
}

CommandID CommandsCls::GetCommandIdFromMdi (const std::string& text) const
{
    return GetCommandIdFromMdi (utf8ToWide (text));
}

CommandID CommandsCls::GetCommandIdFromKey (uint64_t key) const
{
    const juce::ScopedReadLock guard (indexLock);
    const auto found = keyIndex.find (withoutCase (key));
    return found != keyIndex.end() ? found->second : 0;
}

bool CommandsCls::UpdateCommandTexts (CommandItemStruct* item)
{
    return CommandItemStruct::UpdateTexts (item);
}

void CommandsCls::SetCommandText (CommandID id, const juce::String& text)
{
    auto* item = GetCommand (id);
    if (item == nullptr)
        return;
    if (text.isNotEmpty())
        item->displayName = text;
    else
        CommandItemStruct::UpdateTexts (item);
}

juce::String CommandsCls::GetCommandPathText (CommandID id, const juce::String& separator) const
{
    const auto* item = GetCommand (id);
    if (item == nullptr)
        return {};
    auto text = item->displayName.trimCharactersAtStart ("*");
    for (const auto* parent = GetCommand (item->parentId); parent != nullptr && parent->id != 0;
         parent = GetCommand (parent->parentId))
        text = parent->displayName + separator + text;
    return text;
}

void CommandsCls::SetToolMenuEntry (int row, int tool)
{
    const juce::ScopedWriteLock guard (toolMenuLock);
    toolMenuMap[row] = tool;
}

int CommandsCls::GetToolMenuEntry (int row) const
{
    const juce::ScopedReadLock guard (toolMenuLock);
    const auto found = toolMenuMap.find (row);
    return found != toolMenuMap.end() ? found->second : -1;
}

void CommandsCls::ClearToolMenuMap()
{
    const juce::ScopedWriteLock guard (toolMenuLock);
    toolMenuMap.clear();
}

int CommandsCls::GetTransformUndoCount() const
{
    return int (transformUndo.size());
}

void CommandsCls::Clear()
{
    CancelRefresh();
    threadHandler.Abort();
    {
        const juce::ScopedWriteLock guard (indexLock);
        keyIndex.clear();
        mdiIndex.clear();
    }
    nameIndex.clear();
    userCommands->Clear();
    userGenerators->Clear();
    transformUndo.clear();
    records.clear();
}
