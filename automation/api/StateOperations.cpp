#include "app/core/Scripting.h"
#include "automation/api/Frame.h"
#include "automation/api/Operations.h"
#include "interpreter/parser/Program.h"
#include "motion/engine/MachineState.h"
#include "motion/engine/MotionEngine.h"

// An operation a line:
// clang-format off

using OperationFrame::isUp;

namespace
{
    MachineStateCls& machine() { return *Globals().machineState; }
    int abortState() { return Globals().motionEngine->GetAbortState(); }
}

bool API_IsUIReady() { return isUp() && Globals().IsUIReady(); }
bool API_IsControllerReady() { return isUp() && Globals().commands->IsControllerReady(); }
bool API_IsControllerRunning() { return isUp() && Globals().commands->IsControllerRunning(); }
bool API_IsProgramLoaded() { return isUp() && Globals().IsProgramLoaded(); }

bool API_IsIdle() { return isUp() && machine().IsIdle(); }
bool API_IsEStop() { return isUp() && machine().IsEStop(); }
bool API_IsStop() { return isUp() && machine().IsStop(); }
bool API_IsPause() { return isUp() && machine().IsPause(); }
bool API_IsProg() { return isUp() && machine().IsProg(); }
bool API_IsCmd() { return isUp() && machine().IsCmd(); }
bool API_IsJog() { return isUp() && machine().IsJog(); }

// A stop stays allowed while a box or a dialog is open, and between the moves of a script.
bool API_IsEStopEnabled() { return API_IsControllerReady(); }
bool API_IsStopEnabled()
{
    return API_IsControllerReady() && (API_IsControllerRunning() || Globals().python->IsRunning())
           && abortState() <= RunStateCls::ResumeRequested;
}

bool API_IsPauseEnabled()
{
    const int state = abortState();
    return API_IsUIReady() && API_IsControllerRunning() && (state == RunStateCls::AbortNone || state == RunStateCls::Paused);
}

bool API_IsStartEnabled() { return API_IsCodeExEnabled() && API_IsProgramLoaded(); }
bool API_IsOutputEnabled() { return abortState() <= RunStateCls::Stopped && API_IsUIReady() && API_IsControllerReady(); }

bool API_IsCodeEnabled()
{
    return API_IsOutputEnabled() && (! API_IsControllerRunning() || Globals().motionEngine->IsReadyForCommand());
}

bool API_IsCodeExEnabled()
{
    return abortState() == RunStateCls::AbortNone && API_IsUIReady() && API_IsControllerReady() && ! API_IsControllerRunning();
}

bool API_IsOpenEnabled() { return API_IsUIReady() && ! API_IsControllerRunning() && ! Globals().program->IsLoading(); }
bool API_IsCloseEnabled() { return API_IsUIReady() && ! API_IsControllerRunning() && API_IsProgramLoaded(); }
