#include "app/commands/CommandTable.h"
#include "app/commands/UserDefined.h"
#include "app/core/Globals.h"
#include "core/TextConvert.h"
#include "core/Utf8.h"
#include "machine/Transform.h"
#include "motion/engine/MachineState.h"

namespace
{
const std::vector<CommandRow>* table = nullptr;
constexpr const char* axisNames[] = {"X", "Y", "Z", "A", "B", "C", "U", "V", "W", "XY", "UV"};
}

bool initiallyChecked (CommandID id)
{
    const auto& s = Settings();
    switch (id)
    {
        case 272: return s.displayFollowPosition != 0;
        case 275: return s.displayPosition != 0;
        case 276: return s.displayGrid != 0;
        case 277: return s.displayAxesLines != 0;
        case 278: return s.displayAxesCenter != 0;
        case 279: return s.displayLimits != 0;
        case 280: return s.displayExtents != 0;
        case 281: return s.displayG28 != 0 || s.displayG30 != 0;
        case 282: return s.displayToolSen != 0;
        case 283: return s.displayToolpathHistory != 0;
        case 284: return s.displayGauges > 0;
        case 285: return s.displayHover != 0;
        case 286: return s.displayCompleted != 0;
        case 287: return s.displayDepthTest != 0;
        case 288: return s.displayMultisample != 0;
        case 289: return s.displayObjects != 0;
        case 291: return s.displayPanelLeft != 0;
        case 292: return s.displayPanel3D != 0;
        case 293: return s.displayPanelMid != 0;
        case 294: return s.displayPanelRight != 0;
        case 318: return s.gcodeOptionalBlock != 0;
        case 384: return s.pauseOptionalEnabled != 0;
        case 385: return s.singleStepEnabled != 0;
        case 388: return s.softLimitsIgnore == 0;
        case 397: return true;
        default: break;
    }
    const auto machine = Globals().machineState;
    if (machine == nullptr)
        return false;
    switch (id)
    {
        case 364: return machine->IsSpeedOverrideEnabled();
        case 375: return machine->IsSpindleOverrideEnabled();
        case 383: return machine->IsPauseEnabled();
        case 387: return machine->IsMotorsEnabled();
        case 389: return machine->IsLimitsEnabled();
        default: return false;
    }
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
    item->checked = initiallyChecked (id);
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
    const auto found = keyIndex.find (key);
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
