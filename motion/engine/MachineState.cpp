#include "motion/engine/MachineState.h"

#include "interpreter/run/Program.h"
#include "motion/engine/EngineServices.h"
#include "settings/Settings.h"

#include <limits>

MachineStateCls::MachineStateCls (EngineServices& engineServices) : services (engineServices), runState (&noEngine) {}

// ---- Services for the drivers ----

SettingsStruct& MachineStateCls::GetSettings()
{
    return services.GetSettings();
}

void MachineStateCls::Print (const juce::String& text, bool newLine)
{
    services.GetInterpServices().Print (text.toStdString(), newLine);
}

void MachineStateCls::PrintNewLine (bool)
{
    services.EndLogLine();
}

void MachineStateCls::SetParameter (int number, double value)
{
    services.GetProgram().state.namedValues.SetKeyValue (std::to_string (number), true, true, -1, true, value);
}

// ---- What the machine is doing ----

bool MachineStateCls::IsIdle()
{
    return status.bufferEmpty && runState.load()->IsRunIdle();
}

bool MachineStateCls::IsEStop()
{
    return runState.load()->GetAbortState() >= RunStateCls::EStopRequested;
}

bool MachineStateCls::IsPause()
{
    const int abort = runState.load()->GetAbortState();
    return abort == RunStateCls::PauseRequested || abort == RunStateCls::Paused;
}

bool MachineStateCls::IsStop()
{
    if (IsIdle())
    {
        stopLatch = false;
        return true;
    }
    const int abort = runState.load()->GetAbortState();
    if (abort == RunStateCls::StopRequested || abort == RunStateCls::Stopped)
        stopLatch = true;
    return stopLatch;
}

bool MachineStateCls::IsProg()
{
    const auto& run = *runState.load();
    return ! IsIdle() && run.GetRunMode() == RunStateCls::ProgramRunning && run.GetRunItemCount() == 0;
}

bool MachineStateCls::IsCmd()
{
    const auto& run = *runState.load();
    return ! IsIdle() && run.GetRunMode() == RunStateCls::ProgramRunning && run.GetRunItemCount() > 0;
}

bool MachineStateCls::IsJog()
{
    const int mode = runState.load()->GetRunMode();
    return ! IsIdle() && (mode == RunStateCls::JogRequested || mode == RunStateCls::JogRunning);
}

// ---- Values ----

int MachineStateCls::GetSwVersion()
{
    return softwareVersion;
}

static POSITION readPosition (const Live<double>* values)
{
    POSITION position;
    for (int i = 0; i < axisCount; ++i)
        position.values[i] = values[i];
    return position;
}

POSITION MachineStateCls::GetMotorPosition()
{
    return readPosition (status.motorPosition);
}

POSITION MachineStateCls::GetMotorBacklash()
{
    return readPosition (status.backlash);
}

POSITION MachineStateCls::GetProbePosition()
{
    return readPosition (status.probePosition);
}

void MachineStateCls::ResetProbe()
{
    status.probeValid = false;
    for (auto& value : status.probePosition)
        value = std::numeric_limits<double>::quiet_NaN();
}

double MachineStateCls::GetSpindleUISpeed()
{
    switch (services.GetSettings().uiSpindleRPM)
    {
        case 1: return GetSpindleIdxSpeed();
        case 2: return GetSpindleEncSpeed();
        default: return GetSpindleSpeed();
    }
}

uint32_t MachineStateCls::GetOutputFreq (int channel)
{
    return channel >= 0 && channel < GetPwmMax() ? status.pwm[channel].freq.Get() : 0;
}

uint32_t MachineStateCls::GetOutputDuty (int channel)
{
    return channel >= 0 && channel < GetPwmMax() ? status.pwm[channel].duty.Get() : 0;
}

int MachineStateCls::GetAux (int channel)
{
    return channel >= 0 && channel < GetAuxMax() ? status.aux[channel].Get() : 0;
}

uint32_t MachineStateCls::GetExtIn (int word)
{
    return word >= 0 && word < GetExtInMax() ? status.extIn[word].Get() : 0;
}

uint32_t MachineStateCls::GetExtOut (int word)
{
    return word >= 0 && word < GetExtOutMax() ? status.extOut[word].Get() : 0;
}
