/*
 * Answers yes-or-no questions about the application, the controller, the machine state and what
 * may be done now. State questions read the machine state directly; the enabled questions mostly
 * go through allows, which evaluates the same conditions as the menus. Nothing here changes any
 * state.
 */
#include "app/commands/CommandTable.h"
#include "automation/api/Frame.h"
#include "automation/api/Operations.h"
#include "motion/engine/MachineState.h"
#include "motion/engine/MotionEngine.h"

// An operation a line:
// clang-format off

using OperationFrame::isUp;

namespace
{
    // Dereferences without a check, so callers test isUp first and rely on && to stop there.
    MachineStateCls& machine() { return *Globals().machineState; }

    // What the menus allow, other programs may do too.
    bool allows (bool CommandConditions::*action) { return isUp() && CommandConditions (*Globals().commands).*action; }
}

bool API_IsUIReady() { return isUp() && Globals().IsUIReady(); }
bool API_IsControllerReady() { return isUp() && Globals().commands->IsControllerReady(); }
bool API_IsControllerRunning() { return isUp() && Globals().commands->IsControllerRunning(); }
bool API_IsProgramLoaded() { return isUp() && Globals().IsProgramLoaded(); }

// An end event still pending in the motion engine means not idle, even when the machine state
// already says idle.
bool API_IsIdle() { return isUp() && machine().IsIdle() && ! Globals().motionEngine->HasEndEvent(); }
bool API_IsEStop() { return isUp() && machine().IsEStop(); }
bool API_IsStop() { return isUp() && machine().IsStop(); }
bool API_IsPause() { return isUp() && machine().IsPause(); }
bool API_IsProg() { return isUp() && machine().IsProg(); }
bool API_IsCmd() { return isUp() && machine().IsCmd(); }
bool API_IsJog() { return isUp() && machine().IsJog(); }

// An emergency stop needs only a ready controller, not a ready UI or an idle machine.
bool API_IsEStopEnabled() { return API_IsControllerReady(); }
bool API_IsPauseEnabled()
{
    const int state = Globals().motionEngine->GetAbortState();
    // AbortNone allows a pause and Paused allows its release; in any other abort state the answer
    // is false.
    return API_IsUIReady() && API_IsControllerRunning() && (state == RunStateCls::AbortNone || state == RunStateCls::Paused);
}

// The conditions are built anew for each question, so an answer holds only for the moment of the
// call.
bool API_IsStopEnabled() { return allows (&CommandConditions::stop); }
bool API_IsStartEnabled() { return allows (&CommandConditions::start); }
bool API_IsOutputEnabled() { return allows (&CommandConditions::machine); }
bool API_IsCodeEnabled() { return allows (&CommandConditions::machineCommand); }
bool API_IsCodeExEnabled() { return allows (&CommandConditions::machineIdle); }
bool API_IsOpenEnabled() { return allows (&CommandConditions::uiIdle); }
bool API_IsCloseEnabled() { return allows (&CommandConditions::programIdle); }
