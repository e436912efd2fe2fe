#include "app/commands/CommandIds.h"
#include "app/commands/CommandTable.h"
#include "app/commands/MotionCallbacks.h"
#include "app/commands/UserDefined.h"
#include "app/core/Globals.h"
#include "app/core/Scripting.h"
#include "app/macros/DefaultScripts.h"
#include "core/Permission.h"
#include "core/TextConvert.h"
#include "interpreter/run/Program.h"
#include "motion/engine/MachineState.h"
#include "motion/engine/MotionEngine.h"

namespace
{
// The controller may still finish what the engine has already let go.
void whenControllerIdle (std::function<void()> then)
{
    struct Waiter : juce::Timer
    {
        std::function<void()> then;
        int ticks = 0;
        void timerCallback() override
        {
            if (++ticks < 27 && Globals().commands != nullptr && Globals().commands->IsControllerRunning())
                return;
            stopTimer();
            if (Globals().uiUp)
                then();
            delete this;
        }
    };
    juce::MessageManager::callAsync (
        [then = std::move (then)]
        {
            auto* waiter = new Waiter;
            waiter->then = then;
            waiter->startTimer (10);
        });
}
}

// Squaring moves the axis's motors as U and V, and the axis keeps the position that it had.
static std::function<void()> warnOfMovedAxis (std::function<void()> done)
{
    const auto before = Globals().machineState->GetMotorPosition();
    return [before, done = std::move (done)]
    {
        const auto now = Globals().machineState->GetMotorPosition();
        const int axis = Settings().gantrySquareAxis;
        if (axis >= 0 && (now.U != before.U || now.V != before.V))
            Globals().PostWarning (Translate ("The motors of an axis have moved alone. Home it again:") + " " +
                                   juce::String::charToString (juce::juce_wchar (axisLetterFromIndex (axis))));
        done();
    };
}

// Settings are saved when they are changed in their window, and when the application ends. The probe's size can't wait for that:
// a power cut would bring back the old one.
static void saveProbeSize()
{
    whenControllerIdle ([] { Globals().commands->SaveSettings(); });
    _MotionEngine_CB_Reload();
}

void _MotionEngine_CB()
{
    whenControllerIdle ([] { Globals().commands->RequestRefresh(); });
}

void _MotionEngine_CB_Reload()
{
    whenControllerIdle (
        []
        {
            if (Settings().uiAutoRedraw2 != 0)
                Globals().commands->RedrawProgram();
            else
                Globals().commands->RequestRefresh();
        });
}

bool CommandsCls::RunScriptCommand (CommandID id, bool run, bool reload, bool& started)
{
    return RunScriptCommandEx (id, true, run, reload, started);
}

bool CommandsCls::RunScriptCommandEx (CommandID id, bool allowEdit, bool run, bool reload, bool& started)
{
    started = false;
    if (! Globals().uiUp)
        return false;
    RequestRefresh();

    const auto* item = GetCommand (id);
    if (! AreEnabled ({id}) || ! Globals().motionEngine->IsReadyForCommand())
        return false;

    const auto file = GetScriptFile (item);
    bool answered = false;
    auto text = LoadPressedScript (file, answered);
    if (! answered)
        return false;
    const bool isOwn = text.isNotEmpty();
    if (! isOwn)
        text = GetDefaultCommandScript (*item);

    bool shift = false;
    if (allowEdit && ! Globals().hostedMode && IsScriptEditKeyDown (shift))
    {
        if (! shift)
            OpenScriptWindow (item, nullptr);
        else if (isOwn || SaveScriptText (file, text, true))
            OpenScriptInEditor (file);
        return false;
    }
    if (run)
        started = id == Command::gantrySquare       ? StartText (text, warnOfMovedAxis (_MotionEngine_CB_Reload), true)
                  : id == Command::probeCalibration ? StartText (text, saveProbeSize, true)
                                                    : RunText (text, reload, true);
    return true;
}

bool CommandsCls::RunText (const juce::String& text, bool reload, bool scanSubs, const juce::String& file)
{
    return StartText (text, reload ? _MotionEngine_CB_Reload : _MotionEngine_CB, scanSubs, file);
}

bool CommandsCls::StartText (const juce::String& text, std::function<void()> done, bool scanSubs, const juce::String& file)
{
    const bool started = Globals().motionEngine->RunCode (std::move (done), text, scanSubs, nullptr, file);
    if (! started && Permission::Current().Holds()) // else a stop has come before it
        ShowCodeError();
    return started;
}

bool CommandsCls::OpenScriptWindow (const CommandItemStruct* item, const UserDefinedItemStruct* entry)
{
    auto* ui = Globals().userInterface.load();
    return ui != nullptr && ui->OpenScript (item, entry);
}

void CommandsCls::ShowCodeError()
{
    const auto text = juceStringFromStdString (Globals().program->errors.GetText (true));
    Globals().ShowMessage (juce::MessageBoxIconType::WarningIcon, Translate ("Error in G-Code!"),
                           text.isNotEmpty() ? text : Translate ("Unknown error!"));
}

static bool runPython (const UserDefinedItemStruct& entry)
{
    const auto path = entry.file.getFullPathName();
    ScriptResultStruct result;
    if (! Globals().python->Run (entry.exec.isEmpty() ? path : path + "|" + entry.exec, false, &result))
    {
        Globals().PrintError ("Python Failed:", {"|!|i  " + path});
        return false;
    }
    const auto text = result.Describe();
    Globals().PrintNewLine (false);
    if (text.isNotEmpty())
        Globals().Print (text, true);
    return true;
}

bool CommandsCls::machine_UserCommand (int index)
{
    const auto* item = GetCommand (Command::firstUserCommand + index);
    const auto* entry = userCommands->GetItem (index);
    if (item == nullptr || ! item->enabled || entry == nullptr || ! Globals().IsUIReady() ||
        ! Globals().motionEngine->IsReadyForCommand())
        return false;
    bool answered = false;
    const auto text = LoadPressedScript (entry->file, answered);
    if (text.isEmpty())
        return false;

    bool shift = false;
    if (! Globals().hostedMode && IsScriptEditKeyDown (shift))
        return shift ? OpenScriptInEditor (entry->file) : OpenScriptWindow (nullptr, entry);

    return entry->file.hasFileExtension (".py") ? runPython (*entry) : RunText (text, true, true);
}

int CommandRun::RunMember (CommandsCls& commands, CommandID parent, const CommandArgsStruct* args, int firstAxis, int lastAxis,
                           bool reload)
{
    if (args == nullptr || args->kind != CommandArgsStruct::Value || ! std::isfinite (args->value))
        return 0;
    const double axis = std::round (args->value);
    if (axis < firstAxis || axis > lastAxis)
        return 0;
    bool started = false;
    commands.RunScriptCommand (parent + 1 + int (axis) - firstAxis, true, reload, started);
    return started ? 1 : 0;
}

int CommandRun::UnwindScript (CommandsCls& commands, CommandID id, CommandArgsStruct* args)
{
    return RunMember (commands, id, args, 3, 5, true);
}

int CommandRun::Nothing (CommandsCls&, CommandID, CommandArgsStruct*)
{
    return 1;
}

int CommandRun::Passive (CommandsCls&, CommandID, CommandArgsStruct*)
{
    return 0;
}
