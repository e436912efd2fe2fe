#include "app/commands/Commands.h"
#include "app/commands/UserDefined.h"
#include "app/core/Globals.h"
#include "app/core/Scripting.h"
#include "app/macros/DefaultScripts.h"
#include "app/macros/MCodeScripts.h"
#include "app/macros/ProbeLibrary.h"
#include "core/Files.h"
#include "ui/mainwindow/MainWindow.h"
#include "ui/settings/pages/ProgramPages.h"
#include "ui/settings/pages/SettingsRows.h"

namespace
{
// With Shift or Ctrl held a script opens in the desktop's editor.
bool wantsDesktop()
{
    const auto keys = juce::ModifierKeys::getCurrentModifiersRealtime();
    return keys.isShiftDown() || keys.isCtrlDown();
}

// False, and told, when the file is missing and can't be made.
bool makeScript (const juce::File& file, const juce::String& text)
{
    if (file.getSize() > 0 || CommandsCls::SaveScriptText (file, text, true))
        return true;
    Globals().PostWarning (Translate ("The script can't be written:") + "\n" + file.getFullPathName());
    return false;
}

ToolWindows& toolWindows()
{
    return Globals().mainWindow->GetMainForm().GetToolWindows();
}
}

// ---- Paths ----

// Asks the library itself: a script that runs keeps its interpreter.
static void checkPython (const juce::String& name)
{
    using Icon = juce::MessageBoxIconType;
    auto& globals = Globals();
    const auto path = FindPythonLibrary (name);
    if (globals.hostedMode)
        return globals.ShowMessageTranslated (Icon::WarningIcon, {}, "Python is disabled.");
    if (juce::File::isAbsolutePath (path) && ! juce::File (path).existsAsFile())
        return globals.ShowMessageTranslated (Icon::WarningIcon, {}, "File is not available.");
    const auto version = globals.python->GetVersionOf (path);
    if (version.isEmpty())
        return globals.ShowMessageTranslated (Icon::WarningIcon, {}, "Python is not available");
    globals.ShowMessage (Icon::InfoIcon, {}, Translate ("Python version: ") + version);
}

void SettingsRows::Paths()
{
    constexpr int mostFolders = 260;
    auto& folders = Lines ("G-Code Folders", &S::gcodeSubprocedureFolders, 128);
    dynamic_cast<MyTextMulti&> (*folders.control).SetMaxLines (mostFolders);
    Separator();
    Heading ("Python");
    Text ("Python Library", &S::pythonLib).Width (325);
    Button ("Check", [this] { checkPython (juce::String (settings.pythonLib)); }).Size (75).Beside (330);
}

// ---- Events ----

static void editEventScript (const juce::String& name)
{
    if (name.isEmpty())
        return;
    const auto file = fileInside (Globals().GetProfileFolder().getChildFile ("Scripts"), name);
    if (file == juce::File())
        return Globals().PostWarning (Translate ("Scripts of events lie in the folder Scripts of the profile."));
    if (! file.existsAsFile() &&
        ! makeScript (file, "(print," + file.getFileNameWithoutExtension() + " script @ Line: #<line,0>)"))
        return;
    if (wantsDesktop())
    {
        CommandsCls::OpenScriptInEditor (file);
        return;
    }
    UserDefinedItemStruct script;
    script.name = name;
    script.file = file;
    toolWindows().OpenScript (nullptr, -1, 0, &script);
}

void SettingsRows::Events()
{
    Heading ("Start From Line");
    Toggle ("Restore State", &S::eventStartFromState, "@Enable");
    Toggle ("Restore Mist", &S::eventStartFromMist, "@Enable");
    Toggle ("Restore Flood", &S::eventStartFromFlood, "@Enable");
    Toggle ("Restore Spindle", &S::eventStartFromSpindle, "@Enable");
    Toggle ("Restore Position", &S::eventStartFromPosition, "@Enable");
    Separator();
    Heading ("EStop");
    Toggle ("Outputs Off", &S::eventEStopOutputs, "@Enable");
    Toggle ("Stop Mist", &S::eventEStopMist, "@Enable");
    Toggle ("Stop Flood", &S::eventEStopFlood, "@Enable");
    Toggle ("Stop Spindle", &S::eventEStopSpindle, "@Enable");

    const std::pair<const char*, SettingField> scripts[] = {
        {"OnStart", &S::eventOnStart}, {"OnEnd", &S::eventOnEnd}, {"OnStop", &S::eventOnStop}};
    for (const auto& [event, field] : scripts)
    {
        Separator();
        Heading (event);
        Text ("Script", field).Width (325);
        Button ("Edit Script", [this, field = field] { editEventScript (field.row->GetText (settings)); }).Size (75).Beside (330);
    }
}

// ---- Scripts of codes, subprograms and commands ----

namespace
{
// The commands of a section, by the menus that name it.
struct CommandSection
{
    std::vector<CommandID> menus;
    const char* joint;
    std::vector<std::pair<CommandID, CommandID>> commands; // first and last
};

const std::vector<CommandSection>& commandSections()
{
    static const std::vector<CommandSection> sections = {
        {{436}, "", {{438, 438}, {539, 539}}},
        {{643}, "", {{644, 645}, {648, 665}}},
        {{666}, "", {{667, 668}, {671, 679}, {683, 686}, {680, 681}, {687, 689}}},
        {{690}, "", {{691, 692}, {695, 706}, {723, 725}}},
        {{690, 707}, " - ", {{708, 709}, {712, 722}}},
        {{726}, "", {{729, 739}, {742, 753}}},
        {{726, 754}, " - ", {{755, 756}, {759, 769}}},
        {{771}, "", {{773, 774}, {777, 789}}},
        {{790, 802}, " & ", {{790, 790}, {792, 801}, {804, 816}}},
    };
    return sections;
}
}

Form_Settings_ProgramOptionsScripts::Form_Settings_ProgramOptionsScripts (Form_Settings& window, const char* path)
    : Form_SettingsBase (window, path)
{
    auto& commands = *Globals().commands;
    Choices codes;
    for (int code = 2; code <= 9; ++code)
        codes.emplace_back ("M" + juce::String (code), code);
    AddSection (Translated ("M-Code"), codes,
                [] (int code) {
                    return Script{nullptr, code, 0, CommandsCls::GetScriptFileM (code), GetDefaultMCodeScriptText (code)};
                });

    Choices subprograms;
    juce::String name;
    for (int number = 100; number <= 999; ++number)
        if (GetDefaultSubprogramName (number, name))
            subprograms.emplace_back ("o" + juce::String (number) + " ;" + name, number);
    AddSection (Translated ("O-Macro"), subprograms,
                [] (int number) {
                    return Script{nullptr, -1, number, CommandsCls::GetScriptFileO (number), GetDefaultSubprogramText (number)};
                });

    for (const auto& section : commandSections())
    {
        juce::StringArray menus;
        for (const auto menu : section.menus)
            menus.add (commands.GetCommand (menu)->displayName);
        Choices items;
        for (const auto& [first, last] : section.commands)
            for (CommandID id = first; id <= last; ++id)
                items.emplace_back (commands.GetCommandPathText (id, "/"), id);
        AddSection (menus.joinIntoString (section.joint), items,
                    [&commands] (int id)
                    {
                        const auto* command = commands.GetCommand (id);
                        return Script{command, -1, 0, CommandsCls::GetScriptFile (command), GetDefaultCommandScript (*command)};
                    });
    }
}

void Form_Settings_ProgramOptionsScripts::AddSection (const juce::String& heading, const Choices& items,
                                                      std::function<Script (int id)> find)
{
    // Outlives the page, so that the last one is at hand.
    static std::pair<int, int> chosen{-1, 0}; // section and item
    const int section = int (lists.size());
    if (section > 0)
        Separator();
    Label (heading);

    auto owned = std::make_unique<MyComboBox>();
    auto& list = *owned;
    lists.push_back (&list);
    list.addItem ("---", -1);
    for (const auto& [text, id] : items)
        list.addItem (text, id);
    list.SetSelectedId (chosen.first == section ? chosen.second : -1);
    Add ("Command", std::move (owned))
        .Width (200)
        .OnChange (
            [this, section, &list]
            {
                chosen = {section, list.GetSelectedId()};
                for (auto* other : lists)
                    if (other != &list && chosen.second > 0)
                        other->SetSelectedId (-1);
            });
    Button ("Edit Script",
            [&list, find]
            {
                if (list.GetSelectedId() <= 0)
                    return;
                const auto script = find (list.GetSelectedId());
                if (! wantsDesktop())
                    toolWindows().OpenScript (script.command, script.mCode, script.subprogram, nullptr);
                else if (makeScript (script.file, script.builtIn))
                    CommandsCls::OpenScriptInEditor (script.file);
            })
        .Size (180)
        .Beside (220);
}
