#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "core/NumberText.h"
#include "core/TextConvert.h"
#include "interpreter/run/Program.h"
#include "motion/engine/MachineState.h"
#include "motion/engine/MotionEngine.h"
#include "ui/mainwindow/DisplayEvents.h"
#include "ui/mainwindow/MainForm.h"
#include "ui/panels/ProgramListing.h"
#include "view3d/render/Context.h"

namespace
{
template <size_t size>
void store (wchar_t (&field)[size], const juce::String& text)
{
    utf8ToWideBuffer (text.toRawUTF8(), field, int (size));
}
}

void MainForm::UpdateState()
{
    juce::MessageManager::callAsync (handleWaitingDisplayEvents); // a box that they open must not hold up the timers
    if (ticksToCheck > 0 && --ticksToCheck > 0)
        return;
    if (ticksToCheck == 0)
    {
        ticksToCheck = -1;
        CheckComputer();
    }
    ShowLink();
    stateLeds.UpdateState();
    FollowLine();
    ShowRunProgress();
    TellPrograms();
    if (auto* callback = Globals().refreshCB.load())
        callback();
}

void MainForm::TellPrograms()
{
    auto& globals = Globals();
    const auto* window = getTopLevelComponent();
    const std::lock_guard<std::mutex> guard (globals.windowValuesLock);
    auto& values = globals.windowValues;
    values.progress = progress;
    values.timeToEnd = estimate.timeToEnd;
    values.loop = estimate.loop;
    values.loopCount = estimate.loopCount;
    values.width = window->getWidth();
    values.height = window->getHeight();
}

void MainForm::CheckComputer()
{
    using Stats = juce::SystemStats;
    auto& globals = Globals();
    if (! globals.settingsWritable)
        globals.PostWarning (Translate ("There is a problem accessing settings file."));
    if (Stats::getNumCpus() < 2)
        globals.PostWarning (Translate ("Computer with at least dual core CPU is recommended for this software!"));
    if (Stats::getMemorySizeInMegabytes() <= 999)
        globals.PostWarning (Translate ("Computer with at least 1GB memory is recommended for this software!"));

    auto& s = Settings();
    store (s.os, Stats::getOperatingSystemName() + (Stats::isOperatingSystem64Bit() ? " (64 bit)" : " (32 bit)"));
    store (s.cpu, Stats::getCpuVendor() + " (" + juce::String (Stats::getNumCpus()) + ")");
    s.mem = Stats::getMemorySizeInMegabytes();
    const auto gl = globals.view3D->GetContext().GetInformation();
    if (gl.vendor.isNotEmpty())
        store (s.gfx, gl.vendor.substring (0, 30) + ";" + gl.renderer.substring (0, 30) + ";" + gl.version.substring (0, 30));

    if (globals.machineState->IsInitialized() && ! globals.machineState->IsVersionValid())
        globals.PostWarning (Translate ("Firmware version is not correct!"));
}

void MainForm::ShowLink()
{
    auto& machine = *Globals().machineState;
    const bool connected = machine.IsInitialized();
    const double use = connected ? machine.GetBufferUtilization() : 0;
    if (! lockOverlay.isVisible())
        bufferUse = use > 0 ? juce::jlimit (0.01, 0.9999, use) : 0;

    const auto link = ! connected ? Link::None : bufferUse > 0 ? Link::Moving : Link::Idle;
    const bool valid = machine.IsVersionValid();
    const int kind = machine.GetControllerKind();
    const uint32_t outputs = machine.GetOutputs();
    if (link == shownLink && valid == shownValid && kind == shownKind && outputs == shownOutputs)
        return;
    shownLink = link;
    shownValid = valid;
    shownKind = kind;
    shownOutputs = outputs;

    led.SetText (kind <= ControllerCls::KindSimulator ? "S" : "");
    if (link == Link::None)
        led.SetUndefined();
    else if (link == Link::Idle && ! valid)
        led.SetError();
    else
        led.SetState (link == Link::Idle);
    Globals().commands->RequestRefresh(); // what is enabled depends on the controller
}

void MainForm::FollowLine()
{
    auto& globals = Globals();
    if (globals.motionEngine->GetRunItemCount() != 0)
        return; // a command runs: its lines are not those of the program
    const int line = globals.machineState->GetCurrentLine();
    if (line == reportedLine)
        return;
    reportedLine = line;
    if (line < 0)
        return;
    highestLine = std::max (highestLine, line);
    showsRun = true;
    globals.listing->SelectRowNoSimUpdate (line);
    if (auto* callback = globals.lineNumCB.load())
        callback (line + 1);
}

void MainForm::ProgramCompleted()
{
    FollowLine(); // or the next tick would select the last line again
    Globals().listing->SelectRowNoSimUpdate (-1);
}

void MainForm::ShowRunProgress()
{
    auto& globals = Globals();
    if (globals.motionEngine->GetRunItemCount() != 0)
        return; // a command says nothing of the program's time
    if (globals.motionEngine->GetRunMode() == RunStateCls::ProgramRunning && globals.commands->IsControllerRunning())
    {
        showsRun = true;
        if (progressTextShown)
            return;
        constexpr double begun = 0.001; // an empty bar doesn't show its text either
        progress = std::max (
            begun, globals.program->GetProgress (highestLine, &estimate.timeToEnd, &estimate.loop, &estimate.loopCount));
        juce::String text;
        if (estimate.timeToEnd > 0)
            text = formatDuration (juce::RelativeTime (estimate.timeToEnd));
        if (estimate.timeToEnd > 0 && estimate.loopCount >= 2)
            text << " " << estimate.loop << "/" << estimate.loopCount;
        progressBar.setTextToDisplay (text);
        return;
    }
    if (! showsRun)
        return;

    showsRun = progressTextShown = false;
    progress = 0;
    progressBar.setPercentageDisplay (true);
    estimate = {};
    highestLine = -1;
    if (auto* callback = globals.lineNumCB.load())
        callback (-1);
}
