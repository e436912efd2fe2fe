#include "ui/mainwindow/ToolbarItems.h"

#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "app/core/StateManager.h"
#include "core/TextConvert.h"
#include "ui/widgets/Icons.h"

namespace
{
constexpr int separator = ToolbarButtonStruct::separatorBar;
constexpr int entryShift = 16; // ids of entries lie above those of commands

std::vector<int> topButtons()
{
    using namespace Command;
    return {emergencyStop, separator, openProgram, separator,       start,     stop,   pauseOrGoOn, separator,
            topView,       sideView,  frontView,   perspectiveView, separator, zoomIn, zoomOut,     zoomPosition,
            zoomPart,      separator, mist,        flood,           spindle};
}

std::vector<int> leftButtons()
{
    using namespace Command;
    std::vector<int> ids = {moveToZero, moveXYToZero, moveToG28, moveToG30, separator};
    const int mode = Settings().uiPositionWorkBtnMode;
    if (mode == 1)
        ids.insert (ids.end(), {workOffsetToZero, workXYToZero, workZToZero, measureWorkHeight});
    else if (mode == 2)
        ids.insert (ids.end(), {systemOffsetToZero, systemXYToZero, systemZToZero, measureSystemHeight});
    ids.insert (ids.end(), {measureToolLength, separator, home});
    return ids;
}

const ToolbarPlace places[] = {{"BtnTop.txt", ToolbarPlace::Top, &SettingsStruct::uiToolbarSizeTop, topButtons},
                               {"BtnLeft.txt", ToolbarPlace::Left, &SettingsStruct::uiToolbarSizeLeft, leftButtons},
                               {"BtnBottom.txt", ToolbarPlace::Bottom, &SettingsStruct::uiToolbarSizeBottom, nullptr},
                               {"BtnRight.txt", ToolbarPlace::Right, &SettingsStruct::uiToolbarSizeRight, nullptr},
                               {"BtnBottom2.txt", ToolbarPlace::Bottom, &SettingsStruct::uiToolbarSizeBottom, nullptr}};

juce::String pathText (int command)
{
    return command >= 1 && command <= Command::last ? Globals().commands->GetCommandPathText (command, "/") : juce::String();
}

juce::String labelOf (const ToolbarButtonStruct& entry, const juce::String& path)
{
    if (! entry.name.empty() || ! entry.image.empty())
        return juceStringFromStdString (entry.name);
    return path.fromLastOccurrenceOf ("/", false, false).trimCharactersAtEnd (" _.").replaceCharacter ('_', ' ');
}
}

const ToolbarPlace& toolbarPlace (int index)
{
    return places[index];
}

MyToolbarItemFactory::MyToolbarItemFactory (const ToolbarPlace& toolbar, juce::Button::Listener& owner)
    : place (toolbar), listener (owner)
{
}

void MyToolbarItemFactory::ReadFile()
{
    entries.clear();
    loadToolbarFile (Globals().GetProfileFolder().getChildFile (place.file), entries);
}

bool MyToolbarItemFactory::IsShown() const
{
    return HasEntries() || (place.builtIn != nullptr && Settings().uiToolbarButtons != 0);
}

void MyToolbarItemFactory::getAllToolbarItemIds (juce::Array<int>& ids)
{
    if (place.builtIn != nullptr)
        for (const int id : place.builtIn())
            ids.addIfNotAlreadyThere (id);
    for (const int space : {separator, ToolbarButtonStruct::spacer, ToolbarButtonStruct::flexibleSpacer})
        ids.addIfNotAlreadyThere (space);
    for (size_t i = 0; i < entries.size(); ++i)
        if (entries[i]->kind != ToolbarSpace)
            ids.add (int (i + 1) << entryShift);
}

void MyToolbarItemFactory::getDefaultItemSet (juce::Array<int>& ids)
{
    if (place.builtIn != nullptr && Settings().uiToolbarButtons != 0)
    {
        for (const int id : place.builtIn())
            ids.add (id);
        if (HasEntries())
            ids.add (separator);
    }
    for (size_t i = 0; i < entries.size(); ++i)
        ids.add (entries[i]->kind == ToolbarSpace ? entries[i]->id : int (i + 1) << entryShift);
}

juce::ToolbarItemComponent* MyToolbarItemFactory::createItem (int id)
{
    const size_t index = size_t (id >> entryShift);
    if (id <= 0 || index > entries.size())
        return nullptr;
    auto button = index == 0 ? CreateBuiltIn (id) : CreateEntry (*entries[index - 1]);
    if (button != nullptr)
    {
        button->addListener (&listener);
        button->setEnabled (false); // until its owner has refreshed it
    }
    return button.release();
}

std::unique_ptr<MyToolbarButton> MyToolbarItemFactory::CreateBuiltIn (int id) const
{
    const auto icon = getCommandIcon (id);
    if (icon.data == nullptr)
        return nullptr;

    // The emergency stop keeps its own red.
    const bool restyle = id != Command::emergencyStop;
    const auto colour = restyle ? juce::Colour (Settings().uiToolbarColorBtn) : juce::Colours::red;
    const auto text = pathText (id);
    auto button = std::make_unique<MyToolbarButton> (
        id, text,
        createToolbarButtonImage ({}, icon.data, icon.bytes, restyle, colour, {}, 10, 50, restyle ? 1.1f : -1.0f, 1, 0, false));
    button->setTooltip (text);
    if (id >= Command::mist && id <= Command::spindle)
        Globals().stateManager->AddUIState (button.get()); // their state follows the machine
    return button;
}

std::unique_ptr<MyToolbarButton> MyToolbarItemFactory::CreateEntry (const ToolbarButtonStruct& entry) const
{
    const auto path = entry.kind == ToolbarCommand ? pathText (entry.id) : juce::String();
    const auto label = labelOf (entry, path);
    const auto image =
        entry.image.empty() ? juce::File() : Globals().GetProfileFolder().getChildFile (juceStringFromStdString (entry.image));
    const auto colour = entry.color.isTransparent() ? juce::Colour (Settings().uiToolbarColorBtn) : entry.color;
    const bool horizontal = place.edge == ToolbarPlace::Top || place.edge == ToolbarPlace::Bottom;
    const float width = horizontal ? float (entry.size) * 80.0f / float (GetThickness()) : 0.0f;
    auto drawable = createToolbarButtonImage (image, nullptr, 0, entry.imagechange, colour, label, 10, 50, entry.stroke, 1, width,
                                              entry.typ == 1);

    const auto name = path.isNotEmpty() ? path : label;
    std::unique_ptr<MyToolbarButton> button;
    if (entry.typ == 1)
        button = std::make_unique<MyToolbarButtonMenu> (entry.id, name, std::move (drawable));
    else
        button = std::make_unique<MyToolbarButton> (entry.id, name, std::move (drawable));

    const auto tooltip = juceStringFromStdString (entry.tooltip).trim();
    button->setTooltip (tooltip.isNotEmpty() ? tooltip : name);
    button->SetKind (entry.kind);
    button->SetCode (entry.code);
    button->SetSize (entry.size);
    button->SetUpdownExpr (entry.updown);
    button->SetEnableExpr (entry.enable);
    button->SetValueText (entry.val);
    button->SetParam (entry.param);
    if (entry.update && ! (entry.updown.empty() && entry.enable.empty()))
        Globals().stateManager->AddUIState (button.get());
    return button;
}
