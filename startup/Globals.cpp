#include "app/core/Globals.h"

#include "app/commands/Commands.h"
#include "app/core/StateManager.h"
#include "automation/pipe/PipeServer.h"
#include "automation/plugins/Plugins.h"
#include "automation/python/PythonHost.h"
#include "core/TextConvert.h"
#include "devices/hid/HidManager.h"
#include "interpreter/run/Program.h"
#include "motion/engine/JogDevice.h"
#include "motion/engine/MachineState.h"
#include "motion/engine/MotionEngine.h"
#include "sound/Midi.h"
#include "sound/Sound.h"
#include "startup/Services.h"
#include "ui/commands/Tables.h"
#include "view3d/Vertices.h"

MyGlobalsCls& Globals()
{
    static auto* const globals = new MyGlobalsCls;
    return *globals;
}

LogCls& Log()
{
    return Globals();
}

MessagesCls& Messages()
{
    return Globals();
}

LanguageCls& Language()
{
    return Globals().language;
}

MyGlobalsCls::MyGlobalsCls() : ProfileCls (Settings()), links (std::make_shared<ServiceLinks> (*this))
{
    setCommandRows (commandTable());
    setFormats (importTable(), exportTable());

    machineState = std::make_shared<MachineStateCls> (links->engine);
    program = std::make_shared<Interpreter::ProgramCls> (links->interp);
    jogDevice = std::make_shared<JogDeviceCls> (links->engine, *machineState);
    motionEngine = std::make_shared<MotionEngineCls> (links->engine, *machineState, *jogDevice);
    sound = std::make_shared<SoundCls>();
    midiIn = std::make_shared<MidiInDeviceCls> (
        [this] (const juce::String& text)
        {
            PrintNewLine (false);
            Print (text, true);
        });
    midiOut = std::make_shared<MidiOutDeviceCls>();
    evaluator = std::make_shared<Kestrovan::ExpressionUtils::Evaluator> (&links->expr);

    python = std::make_shared<Kestrovan::PythonCls> (links->expr);
    hidManager = std::make_shared<HidManager> (links->hid);

    commands = std::make_shared<CommandsCls>();
    pipeServer = std::make_shared<NamedPipeReaderCls>();
    plugins = std::make_shared<PluginManagerCls>();
    stateManager = std::make_shared<StateManagerCls>();

    program->state.SetServices (&links->state);
    program->storedState.SetServices (&links->state);
    evaluator->AddSymbolProvider (&program->state);
    evaluator->SetCallback (this);

    language.onFont = [this] (const juce::String& name) { SetFontName (name); };
    onLogChanged = [this]
    {
        if (auto* ui = userInterface.load(); ui != nullptr && uiUp)
            ui->UpdateLogPane();
    };
}

bool MyGlobalsCls::IsEngineBusy() const
{
    return motionEngine->IsBusy();
}

bool MyGlobalsCls::IsProgramLoading() const
{
    return program->IsLoading();
}

bool MyGlobalsCls::IsProgramLoaded() const
{
    return userInterface != nullptr && ! program->IsLoading() && program->lineCount > 0 && program->IsLoaded();
}

bool MyGlobalsCls::HasProgramLines() const
{
    return userInterface != nullptr && ! program->IsLoading() && program->lines.GetLineCount() > 0;
}

Interpreter::InterpServices& MyGlobalsCls::GetInterpServices() const
{
    return links->interp;
}

Interpreter::InterpreterPosCls* MyGlobalsCls::GetToolPath() const
{
    return vertices.get();
}

void MyGlobalsCls::SetLanguage (int index)
{
    const auto* entry = language.GetLanguage (index);
    if (entry == nullptr)
        return;
    language.Load (entry->file);
    auto& stored = Settings().lang;
    std::fill (std::begin (stored), std::end (stored), L'\0');
    toWide (entry->file).copy (stored, std::size (stored) - 1);
    for (CommandID id = 1; id < commandCount; ++id)
        commands->SetCommandText (id, {});
    if (auto* ui = userInterface.load())
        ui->UpdateTexts();
    RefreshWindow();
}

void MyGlobalsCls::PrintExpressionError (const std::string& statement, const std::string& message)
{
    PrintError ("Expression Error:",
                {"|!  " + juceStringFromStdString (statement), "|!|i  " + juceStringFromStdString (message)});
}

std::string MyGlobalsCls::PrintGCodeError (const Interpreter::ErrorListCls& errors)
{
    const auto text = errors.GetText (true);
    if (text.empty())
        return text;

    int index = -1;
    const auto line = errors.GetLine (index);
    juce::StringArray lines;
    if (! line.empty())
        lines.add ("|!  Line:" + juce::String (index + 1) + " " + juceStringFromStdString (line));
    if (! errors.GetFileName().empty())
        lines.add ("|!  " + juceStringFromStdString (errors.GetFileName()));
    if (! errors.GetMessage().empty())
        lines.add ("|!|i  " + juceStringFromStdString (errors.GetMessage()));
    PrintError ("GCode Error:", lines);
    PrintNewLine (true);
    return text;
}
