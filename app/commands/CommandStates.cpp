/*
 * Works out which commands are enabled and which carry a check mark. UpdateCommandStates takes one
 * CommandConditions snapshot and passes it to the state function of each table row in the range;
 * that function writes to the command's record. Functions that need more than the snapshot ask the
 * machine, the settings, the interpreter or the window. Check marks of plain switches come from
 * the setting they stand for, through switchedSetting. Interpreter state is read under its lock.
 */
#include "app/commands/CommandIds.h"
#include "app/commands/CommandTable.h"
#include "app/commands/ImportFormats.h"
#include "app/core/Globals.h"
#include "app/core/Scripting.h"
#include "devices/link/FirmwareFile.h"
#include "interpreter/run/Program.h"
#include "motion/engine/MachineState.h"
#include "motion/engine/MotionEngine.h"

namespace
{
MachineStateCls& machine()
{
    return *Globals().machineState;
}
Interpreter::ModalStateCls& modal()
{
    return Globals().program->state;
}

// The mode at the machine's position, not at the line that was read last.
template <typename Member>
auto modalValue (Member member)
{
    // Returned by value: auto drops the reference, so the caller keeps nothing that belongs to the
    // object read here.
    return machine().GetModalValues().get()->*member;
}
}

// ---- Check marks ----

int* switchedSetting (CommandID id)
{
    using namespace Command;
    using S = SettingsStruct;
    // Pairs each command with an int member of the settings. A switch with a type other than int
    // does not fit in here.
    static constexpr std::pair<CommandID, int S::*> switches[] = {
        {followPosition, &S::displayFollowPosition},
        {showPosition, &S::displayPosition},
        {showGrid, &S::displayGrid},
        {showAxesLines, &S::displayAxesLines},
        {showAxesCenter, &S::displayAxesCenter},
        {showLimits, &S::displayLimits},
        {showExtents, &S::displayExtents},
        {showStoredPositions, &S::displayG28}, // and displayG30
        {showToolSensor, &S::displayToolSen},
        {showHistory, &S::displayToolpathHistory},
        {showGauges, &S::displayGauges}, // negative: hidden, and which ones they were
        {showHover, &S::displayHover},
        {showCompleted, &S::displayCompleted},
        {showDepthTest, &S::displayDepthTest},
        {showMultisample, &S::displayMultisample},
        {showObjects, &S::displayObjects},
        {panelLeft, &S::displayPanelLeft},
        {panel3D, &S::displayPanel3D},
        {panelUtilities, &S::displayPanelMid},
        {panelRight, &S::displayPanelRight},
        {optionalBlocks, &S::gcodeOptionalBlock},
        {pauseOptional, &S::pauseOptionalEnabled},
        {singleStep, &S::singleStepEnabled},
    };
    // The pointer leads into the shared settings, so a caller can change the switch as well as
    // read it. Commands that are not in the table give null.
    for (const auto& [command, setting] : switches)
        if (command == id)
            return &(Settings().*setting);
    return nullptr;
}

bool isMarked (CommandID id)
{
    const auto& s = Settings();
    // These cases come before the table because "not zero" would be wrong or too little for them.
    // A displayGauges of -3 means hidden and must not be marked, and softLimits is marked when the
    // ignore setting is 0.
    switch (id)
    {
        case Command::showStoredPositions: return s.displayG28 != 0 || s.displayG30 != 0;
        case Command::showGauges: return s.displayGauges > 0;
        case Command::softLimits: return s.softLimitsIgnore == 0;
        case Command::speedOverride: return machine().IsSpeedOverrideEnabled();
        case Command::spindleOverride: return machine().IsSpindleOverrideEnabled();
        case Command::pauseEnable: return machine().IsPauseEnabled();
        case Command::motorsEnable: return machine().IsMotorsEnabled();
        case Command::hardLimits: return machine().IsLimitsEnabled();
        default: break;
    }
    const int* setting = switchedSetting (id);
    return setting != nullptr && *setting != 0;
}

// ---- Rules ----

CommandConditions::CommandConditions (CommandsCls& owner) : commands (owner)
{
    auto& globals = Globals();
    const auto& engine = *globals.motionEngine;
    // The values are read once here, so the rows of one pass are judged by the same run mode and
    // abort state.
    const int mode = engine.GetRunMode();

    const bool ready = globals.IsUIReady();
    programLoaded = globals.IsProgramLoaded();
    connected = Globals().machineState->IsInitialized();
    controllerReady = connected && Globals().machineState->IsVersionValid();
    // Without a connected controller of a valid version this is false, whatever the engine says.
    busy = controllerReady && (mode != 0 || ! Globals().machineState->IsBufferEmpty());
    jogging = mode == RunStateCls::JogRequested || mode == RunStateCls::JogRunning;
    commandReady = globals.motionEngine->IsReadyForCommand();
    abortState = engine.GetAbortState();

    // From here on conditions build on earlier ones, so their order has to be kept.
    ui = ready;
    uiIdle = ui && ! busy;
    program = ui && programLoaded;
    programIdle = program && ! busy;
    machine = ui && controllerReady && abortState <= RunStateCls::Stopped;
    // While the machine is busy, a command is let through only if the engine says it is ready for
    // one; an idle machine needs no such word.
    machineCommand = machine && (commandReady || ! busy);
    machineIdle = ui && controllerReady && abortState == RunStateCls::AbortNone && ! busy && ! engine.HasEndEvent();
    start = machineIdle && programLoaded;
    // Also while the program stands at a pause: Start goes on from there.
    startOrGoOn = start || (ui && controllerReady && engine.CanResume() && abortState <= RunStateCls::Paused);
    // A jog keeps the machine busy but is not a run, so Pause stays disabled during it.
    running = ui && controllerReady && busy && ! jogging;
    // No dialog, box or lock may stand between the operator and a stop, and a script may start the machine at any moment.
    stop = controllerReady && (busy || globals.python->IsRunning()) && abortState <= RunStateCls::ResumeRequested;
}

namespace CommandState
{
using Now = const CommandConditions&;
using Item = CommandItemStruct&;

void Window (Now now, Item item)
{
    auto* ui = Globals().userInterface.load();
    item.enabled = now.uiIdle && ui != nullptr && ui->MayOpenWindow (item.id);
}

void Import (Now now, Item item)
{
    // The result is used without a check, so the table may give this function only to commands
    // that have an import format. The same holds for Export.
    const auto* format = findImportFormat (item.id);
    const bool ready = format->fileType != FilePython || Globals().python->IsAvailable();
    // Window assigns enabled anew and therefore has to come before the line that narrows it.
    Window (now, item);
    item.enabled = item.enabled && format->open != nullptr && ready;
}
void Export (Now now, Item item)
{
    Window (now, item);
    item.enabled = item.enabled && now.program && findExportFormat (item.id)->save != nullptr;
}
void RunPython (Now now, Item item)
{
    item.enabled = now.ui && Globals().python->IsAvailable();
}

void Settings (Now now, Item item)
{
    auto* ui = Globals().userInterface.load();
    item.enabled = now.uiIdle && ui != nullptr && ! ui->AnyToolWindowOpen();
}

void Redraw (Now now, Item item)
{
    // Looks at the lock instead of the general ui condition, and allows a redraw during a run if
    // the engine can take a command.
    item.enabled = Globals().HasProgramLines() && ! Globals().IsLocked() && (! now.busy || now.commandReady);
}

void Transformation (Now now, Item item)
{
    Window (now, item);
    // The lock keeps the switch and the transformation from changing between the two reads. Window
    // has been asked before it is taken.
    const std::lock_guard<Interpreter::StateLock> guard (modal().lock);
    item.checked = modal().transformOn && modal().transform.IsActive();
}

void Undo (Now now, Item item)
{
    item.enabled = now.uiIdle && now.commands.GetTransformUndoCount() > 0;
}

void Warp (Now now, Item item)
{
    Window (now, item);
    const std::lock_guard<Interpreter::StateLock> guard (modal().lock);
    item.checked = modal().warpOn && modal().warpPoints.IsValid();
}

void AxisCopy (Now now, Item item)
{
    item.enabled = now.uiIdle;
    const std::lock_guard<Interpreter::StateLock> guard (modal().lock);
    // Command 342 is marked when the swap is on and its kind is 2, since 342 - 341 + 1 = 2.
    item.checked = modal().axisSwapOn && modal().axisSwapKind == item.id - Command::firstAxisCopy + 1;
}

void CopyLine (Now now, Item item)
{
    auto* ui = Globals().userInterface.load();
    item.enabled = now.programIdle && ui != nullptr && ui->GetSelectedRowCount() > 0;
}

void EStop (Now now, Item item)
{
    // A connection is all it takes: neither a valid version nor a ready user interface is asked
    // for.
    item.enabled = now.connected;
    item.checked = now.abortState >= RunStateCls::EStopRequested;
}

void Pause (Now now, Item item)
{
    // Stays enabled while paused, since the same command goes on from there. A request that is
    // still pending disables it but already shows the mark.
    item.enabled = now.running && (now.abortState == RunStateCls::AbortNone || now.abortState == RunStateCls::Paused) &&
                   machine().IsPauseEnabled();
    item.checked = now.abortState == RunStateCls::PauseRequested || now.abortState == RunStateCls::Paused;
}

void HardLimits (Now now, Item item)
{
    item.enabled = now.ui && machine().GetControllerKind() != ControllerCls::KindSimulator;
    item.checked = machine().IsLimitsEnabled();
}

static bool coolantEnabled (Now now)
{
    // With a setting of 1 the button is blocked while the machine is busy. The leading :: is
    // needed because this namespace has a function named Settings of its own.
    return now.machine && ! (::Settings().uiCoolantCmd == 1 && now.busy);
}
static bool spindleEnabled (Now now)
{
    return now.machine && ! (::Settings().uiSpindleCmd == 1 && now.busy);
}

void Mist (Now now, Item item)
{
    item.enabled = coolantEnabled (now);
    item.checked = machine().IsMistOn();
}

void Flood (Now now, Item item)
{
    item.enabled = coolantEnabled (now);
    item.checked = machine().IsFloodOn();
}

void Spindle (Now now, Item item)
{
    // Set first, because mayStop below reads it.
    item.checked = machine().GetSpindleDir() != 0;
    // No box or window may stand between the operator and a spindle that he wants to stop.
    const bool mayStop = item.checked && now.controllerReady && ::Settings().uiSpindleCmd == 0;
    item.enabled = spindleEnabled (now) || (mayStop && now.abortState <= RunStateCls::Stopped);
}

// The last direction stays marked while the spindle stands.
void SpindleDirection (Now now, Item item)
{
    item.enabled = spindleEnabled (now);
    // If the state is off, the mark is left as it was. Otherwise the two comparisons must agree:
    // with the spindle set to counterclockwise both are false for spindleCCW, which marks it, and
    // they differ for spindleCW.
    if (const int state = modalValue (&ModalValues::spindleState); state != SpindleOff)
        item.checked = (state == SpindleOnCW) == (item.id == Command::spindleCW);
}

void Output (Now now, Item item)
{
    item.enabled = now.machine;
    // Shifts the command's bit to the lowest place. For command 405 that is bit 2; with outputs of
    // 6, binary 110, it is set and the mark appears.
    item.checked = (machine().GetOutputs() >> (item.id - Command::firstOutput) & 1) != 0;
}

void SelectedLine (Now now, Item item)
{
    item.enabled = now.machineCommand && Globals().program->state.GetServices()->GetWindowValues().selectedPosition.HasAnyValid();
}

void CoordinateSystem (Now now, Item item)
{
    item.enabled = now.machineCommand;
    // Command 731 is marked when system 3 is active at the machine's position.
    item.checked = modalValue (&ModalValues::coordSys) == item.id - Command::firstSystem + 1;
}

void ToolOffset (Now now, Item item)
{
    item.enabled = now.machineCommand;
    item.checked = modalValue (&ModalValues::toolOffsetOn);
}

void Measure (Now now, Item item)
{
    // One of the two probe inputs is enough; a pin number of 0 or less does not count as one.
    item.enabled = now.machineIdle && (::Settings().probePin[0] > 0 || ::Settings().probePin[1] > 0);
}

void GantrySquare (Now now, Item item)
{
    // Needs both an axis, where 0 is a valid one, and a direction other than 0.
    item.enabled = now.machineIdle && ::Settings().gantrySquareAxis >= 0 && ::Settings().gantrySquareDir != 0;
}

void FirmwareUpdate (Now now, Item item)
{
    item.enabled = now.uiIdle && Firmware::GetFile().existsAsFile();
}

void Advanced (Now now, Item item)
{
    item.enabled = now.ui && now.connected && now.abortState == 0 && ! now.busy &&
                   machine().GetControllerKind() == ControllerCls::KindKestrovan;
}
}

int CommandsCls::UpdateCommandStates (int first, int last)
{
    const CommandConditions now (*this);
    // 0 leaves an end open: (0, 0) covers 1 to Command::last, and (5, 5) covers command 5 alone.
    if (first == 0)
        first = 1;
    if (last == 0)
        last = Command::last;
    for (int id = first; id <= last; ++id)
    {
        auto* item = GetCommand (id);
        const auto* row = findCommandRow (id);
        // The numbers have gaps, and rows without a state function keep the flags they have.
        if (item == nullptr || row == nullptr || row->state == nullptr)
            continue;
        row->state (now, *item);
        // A sub-menu has no function to run, yet has to stay usable to be opened. Other rows
        // without a function are disabled, whatever their state function said.
        const bool isSubMenu = row->path[0] == '@';
        if (row->run == nullptr && ! isSubMenu)
            item->enabled = false;
    }
    // Differs from the 0 that RefreshCommands returns when the user interface is not up and
    // nothing was evaluated.
    return 1;
}
