#include "app/commands/Commands.h"
#include "app/commands/StopAtOnce.h"
#include "app/core/Globals.h"
#include "app/core/Scripting.h"
#include "app/core/StateManager.h"
#include "automation/pipe/PipeServer.h"
#include "core/Clock.h"
#include "core/MessageThread.h"
#include "core/ThreadHandler.h"
#include "devices/hid/HidManager.h"
#include "interpreter/run/Program.h"
#include "motion/engine/JogDevice.h"
#include "motion/engine/MachineState.h"
#include "motion/engine/MotionEngine.h"
#include "motion/kinematics/Kinematics.h"
#include "sound/Midi.h"
#include "sound/Sound.h"
#include "startup/Services.h"
#include "ui/dialogs/ScriptDialogs.h"
#include "ui/mainwindow/MainWindow.h"
#include "ui/panels/ProgramListing.h"
#include "ui/widgets/DialogHost.h"
#include "ui/widgets/FileDialog.h"
#include "view3d/Vertices.h"
#include "view3d/View.h"

#include <systemd/sd-bus.h>

// The desktop keeps the computer awake while this connection is open: one that sleeps sends the machine no moves.
static sd_bus* sessionBus = nullptr;

static void keepAwake()
{
    constexpr uint32_t noSuspend = 4, noIdle = 8;
    if (sd_bus_open_user (&sessionBus) < 0)
        return;
    // Each desktop knows one of the two. Nobody waits for their answers.
    sd_bus_call_method_async (sessionBus, nullptr, "org.gnome.SessionManager", "/org/gnome/SessionManager",
                              "org.gnome.SessionManager", "Inhibit", nullptr, nullptr, "susu", "Xelto", 0u, "Controls a machine",
                              noSuspend | noIdle);
    sd_bus_call_method_async (sessionBus, nullptr, "org.freedesktop.ScreenSaver", "/org/freedesktop/ScreenSaver",
                              "org.freedesktop.ScreenSaver", "Inhibit", nullptr, nullptr, "ss", "Xelto", "Controls a machine");
    // Both requests are sent when the bus has greeted the program. A broken bus never greets, and must not hold up the start.
    const double end = Clock::Seconds() + 1;
    while (sd_bus_is_ready (sessionBus) == 0 && sd_bus_process (sessionBus, nullptr) >= 0 && Clock::Seconds() < end)
        sd_bus_wait (sessionBus, 100000);
    if (sd_bus_is_ready (sessionBus) > 0)
        sd_bus_flush (sessionBus);
    else
        sessionBus = sd_bus_close_unref (sessionBus);
}

// The order counts: each part finds those that it needs, and a host hears of the start only when everything stands.
void MyGlobalsCls::Init()
{
    MessageThread::SetLeaving (false);
    setThreadName (0, "Kestrovan");
    juce::Desktop::setScreenSaverEnabled (false);
    keepAwake();

    startTime = juce::Time::getCurrentTime();
    SelectProfile (hostedMode ? juce::StringArray() : juce::JUCEApplicationBase::getCommandLineParameterArray());
    LoadSettings();
    Settings().saveDisabled = 0;
    language.GetLanguageList();
    language.Load (juce::String (Settings().lang));

    machineState->InitController();
    auto* kinematics = KinematicsItem::GetCurrent (Settings().motionKinematicsId);
    CurrentKinematics.reset (kinematics->Create());
    CurrentKinematics->SetParameters (kinematics->GetParameters());
    program->state.SetMachineStateProvider (machineState.get());
    commands->BuildCommandTable();
    pipeServer->Restart();
    motionEngine->Start();

    vertices = std::make_shared<GCode_Vertices> (Settings(), program->summary);
    view3D = std::make_shared<Comp_OpenGL> (Settings(), *vertices, links->view);
    listing = std::make_shared<Comp_GCode> (*view3D, *vertices);

    mainWindow = std::make_shared<MainWindow>();
    userInterface = mainWindow.get();
    fileDialog = askForFile;
    listing->GetMDI().LoadHistory();

    commands->SetMainSettings (nullptr);
    mainWindow->Open (startHidden);
    uiUp = true;
    SetLock (false);
    SetProgress (0);
    commands->RequestRefresh();
    RefreshWindow();
    plugins->Load();
    stateManager->Start (Settings().uiRefreshRate);

    if (auto* callback = initialiseCB.load())
        callback (1);
    if (GetSettingsNotice().isNotEmpty())
        PostWarning (GetSettingsNotice());
}

void MyGlobalsCls::Shutdown()
{
    if (auto* callback = initialiseCB.load())
        callback (0);
    const bool wasUp = uiUp.exchange (false);
    MessageThread::SetLeaving (true);

    stopMachine();
    pipeServer->Stop();
    motionEngine->StopThread();
    plugins->Unload();
    if (view3D != nullptr)
        view3D->StopTimer();
    stateManager->Stop();
    stateManager->ClearUIStates();
    jogDevice->ClearBindings();
    midiIn->Close();
    midiOut->Close();
    sound->Shutdown();
    hidManager->CloseAll();
    links->hid.EndKeys();

    // A start that never got so far has nothing worth keeping.
    if (wasUp)
    {
        program->SaveTables();
        listing->GetMDI().SaveHistory();
        mainWindow->SavePlacement();
        SaveSettings();
    }

    motionEngine->Stop();
    python->Close();
    commands->EndWorkers();
    program->ClearAll();
    commands->Clear();
    userInterface = nullptr;
    links->engine.CloseDialogs();
    ScriptDialogs::Get().CloseAll();
    MyDocumentWindow::CloseAll();
    mainWindow = nullptr;
    listing = nullptr;
    view3D = nullptr;
    vertices = nullptr;
    CurrentKinematics = nullptr;
    machineState->DeleteController();
    language.ClearLanguageList();
    sessionBus = sd_bus_flush_close_unref (sessionBus);
}

void MyGlobalsCls::EndWithoutDisplay()
{
    const bool wasUp = uiUp.exchange (false);
    MessageThread::SetLeaving (true);
    stopMachine();
    if (! wasUp)
        return;
    program->SaveTables();
    SaveSettings();
}

void MyGlobalsCls::StopAfterCrash()
{
    constexpr double patienceMs = 300;
    machineState->PostEStop (true); // first: if CtrlEStop hangs, the next thread that talks to the controller sends this
    machineState->CtrlEStop (true);
    Clock::Sleep (patienceMs); // another thread may hold the controller, and sends the stop next
}
