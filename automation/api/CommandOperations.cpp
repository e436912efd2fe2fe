#include "app/commands/CommandIds.h"
#include "automation/api/Frame.h"
#include "automation/api/Operations.h"
#include "core/NumberText.h"
#include "core/TextConvert.h"
#include "interpreter/run/Program.h"
#include "motion/engine/MachineState.h"

// An operation a line:
// clang-format off

using namespace OperationFrame;

// ---- The machine ----

namespace
{
    CommandsCls& commands() { return *Globals().commands; }
}

bool API_EStop (bool on) { return isUp() && commands().machine_SetEStop (on); }
bool API_EStopToggle() { return isUp() && commands().machine_EStop (nullptr); }
bool API_Stop() { return isUp() && commands().machine_Stop(); }
bool API_Pause (bool pause) { return isUp() && commands().machine_SetPause (pause); }
bool API_PauseToggle() { return isUp() && commands().machine_Pause (nullptr); }

bool API_Start()
{
    return isUp() && Globals().program->IsLoaded() && commands().IsControllerReady() && ! commands().IsControllerRunning()
           && run (Command::start);
}

bool API_Open() { return run (Command::openProgram); }
bool API_Close() { return run (Command::closeProgram); }

// ---- The table ----

namespace
{
    bool isSet (int id, const bool CommandItemStruct::*flag)
    {
        return ask (false, [id, flag]
        {
            const auto* item = commands().GetCommand (id);
            if (item != nullptr)
                commands().RefreshCommand (id);
            return item != nullptr && item->*flag;
        });
    }

    // The operator's language may change the names at any time. Null without such a command.
    template <typename Char>
    Char* textOf (int id, Char* (*copy) (const juce::String&), juce::String (*text) (const CommandItemStruct&))
    {
        return ask (static_cast<Char*> (nullptr), [id, copy, text]
        {
            const auto* item = commands().GetCommand (id);
            return item != nullptr ? copy (text (*item)) : nullptr;
        });
    }

    juce::String displayName (const CommandItemStruct& item) { return item.displayName; }
    juce::String menuPath (const CommandItemStruct& item) { return item.path.trimCharactersAtStart ("/").trimCharactersAtStart ("@"); }
}

int API_GetCmdCount() { return isUp() ? commandCount - 1 : 0; }
int API_GetCmdId (const char* name) { return isUp() ? commands().GetCommandIdFromName (std::string (name)) : 0; }
int API_GetCmdIdW (const wchar_t* name) { return isUp() ? commands().GetCommandIdFromName (std::wstring (name)) : 0; }
int API_GetCmdIdFromMdi (const char* text) { return isUp() ? commands().GetCommandIdFromMdi (std::string (text)) : 0; }
int API_GetCmdIdFromMdiW (const wchar_t* text) { return isUp() ? commands().GetCommandIdFromMdi (std::wstring (text)) : 0; }
bool API_IsCmdEnabled (int id) { return isSet (id, &CommandItemStruct::enabled); }
bool API_IsCmdChecked (int id) { return isSet (id, &CommandItemStruct::checked); }

char* API_GetCmdName (int id) { return textOf (id, newText, MakeLegalFileName); }
wchar_t* API_GetCmdNameW (int id) { return textOf (id, newTextW, MakeLegalFileName); }
char* API_GetCmdDisplayName (int id) { return textOf (id, newText, displayName); }
wchar_t* API_GetCmdDisplayNameW (int id) { return textOf (id, newTextW, displayName); }
char* API_GetCmdDisplayNameWithPath (int id) { return textOf (id, newText, menuPath); }
wchar_t* API_GetCmdDisplayNameWithPathW (int id) { return textOf (id, newTextW, menuPath); }

// ---- Execution ----

bool API_CmdExec (int id) { return run (id); }
bool API_CmdExecStr (int id, const char* text) { return run (id, CommandArgsStruct::WithText (text)); }
bool API_CmdExecStrW (int id, const wchar_t* text) { return run (id, CommandArgsStruct::WithText (wideToUtf8 (text))); }
bool API_CmdExecVal (int id, double value) { return run (id, CommandArgsStruct::WithValue (value)); }
bool API_CmdExecIntVal (int id, int number, double value) { return run (id, CommandArgsStruct::WithIndex (number, value)); }

bool API_OutputPWM (int id, int output, double duty, double frequency)
{
    return run (id, CommandArgsStruct::WithIndex (output, duty, frequency));
}

bool API_CmdExecArgs (int id, const juce::StringArray& pieces)
{
    double value = 0;
    int number = 0;
    switch (pieces.size())
    {
        case 1: return API_CmdExec (id);
        case 2:
            return wstringToDouble (toWide (pieces[1]), &value) ? API_CmdExecVal (id, value) : API_CmdExecStr (id, pieces[1].toRawUTF8());
        case 3:
            return wstringToInt (toWide (pieces[1]), &number) && wstringToDouble (toWide (pieces[2]), &value)
                   && API_CmdExecIntVal (id, number, value);
        default: return false;
    }
}

namespace
{
    bool runText (const juce::String& text, CommandID (CommandsCls::*find) (const std::wstring&) const)
    {
        const auto pieces = juce::StringArray::fromTokens (text, "|", "\"'");
        if (! isUp() || pieces.isEmpty())
            return false;
        const CommandID id = (commands().*find) (toWide (pieces[0]));
        return id != 0 && API_CmdExecArgs (id, pieces);
    }
}

bool API_Cmd (const char* text) { return runText (decodeStart (text), &CommandsCls::GetCommandIdFromName); }
bool API_CmdW (const wchar_t* text) { return runText (text, &CommandsCls::GetCommandIdFromName); }
bool API_Mdi (const char* text) { return runText (decodeStart (text), &CommandsCls::GetCommandIdFromMdi); }
bool API_MdiW (const wchar_t* text) { return runText (text, &CommandsCls::GetCommandIdFromMdi); }
