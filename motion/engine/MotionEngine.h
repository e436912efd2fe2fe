#pragma once

#include "core/Position.h"
#include "motion/engine/EngineDialogs.h"
#include "motion/engine/JogDevice.h"
#include "motion/engine/MotionCmdQueue.h"
#include "motion/engine/RunState.h"

#include <juce_core/juce_core.h>

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

class EngineServices;
class MachineStateCls;
class Interpolator_v1;

namespace Interpreter
{
class InterpreterCls;
class LineListCls;
} // namespace Interpreter

/**
    Everything that moves the machine runs on this object's thread: the loaded program, commands, the MDI line, jogs and the
    immediate commands of the operator. It steps the interpreter, feeds its records to the planner and hands what the planner
    gives back to the controller.

    A command, MDI line or jog also runs while the program is halted at a pause; it is a run item on top of the program, and
    when it ends the program stands at its pause again.
*/
class MotionEngineCls : public juce::Thread, public RunStateCls, public JogStarter
{
public:
    using Callback = std::function<void ()>;
    using RunVars = std::map<std::string, double>;

    MotionEngineCls (EngineServices& services, MachineStateCls& machine, JogDeviceCls& jog);
    ~MotionEngineCls () override;

    void Start ();
    void Stop ();
    void StopThread ();

    // ---- Runs. `done` is called once, on any thread, when the run has ended or could not start. ----

    /** Nothing runs, or the program is halted at a pause. */
    bool IsReadyForCommand () override;
    bool IsIdle ();
    /** Lines count from 0; 0 for both runs the whole program. */
    bool StartProgram (Callback done, int firstLine, int lastLine, int loops);
    bool RunCode (Callback done, const juce::String& text, bool scanSubs = true, const RunVars* vars = nullptr);

    /** The same in three steps: fill the interpreter's program, then StartRun, or EndCommand to give up. Null: not ready. */
    Interpreter::InterpreterCls* BeginCommand (Callback done);
    bool StartRun (bool scanSubs, const RunVars* vars);
    bool EndCommand (Interpreter::InterpreterCls* interp);

    bool StartJogMove () override;
    bool StartJogToTarget (const double* directions, double speed, double step) override;

    /** An immediate machine command. False: no usable controller, and the record is gone. */
    bool AddCommand (std::unique_ptr<MotionCmd::Data> record);

    // ---- State ----

    int GetPlannerState () const { return plannerState; }
    /** The program is halted at a record that needs a stop, or paused: Start goes on from there. */
    bool CanResume () const;
    /** An engine dialog is open. */
    bool IsBusy () const { return openDialogs > 0; }
    /** The last program line that the controller reported in this run, -1 none. */
    int GetLastLine () const { return lastLine; }
    /** Other threads may only ask for its counts. */
    const MotionCmdQueue& GetQueue () const { return queue; }
    /** Seconds since the run started, 0 when none runs. */
    double GetRunTime () const;

    // ---- Dialogs ----

    void ShowDialogAlert (EngineDialogs::Icon icon, const juce::String& title, const juce::String& text);
    /** Presses OK or Cancel of the engine's open dialog, for machine inputs and pendants. */
    void SendDialogButtonsASync (bool ok, bool cancel, juce::WaitableEvent* done);

    // ---- The engine's own side: interpreter, planner and dispatch, on the engine's thread ----

    /** 0: no room now, offer the record again. */
    int Command (MotionCmd::Data* record);
    /** False: the controller is gone, or the thread is to end. position has nine values, or is null. */
    bool SendCommand (int sourceIndex, MotionCmd::Data* record, const double* position, bool backlashOnly);

    void run () override;

private:
    struct RunItem;
    struct DialogLink;
    class Consumer;

    // Lifecycle
    void Reset ();
    void SetRunMode (int mode);
    void EndRun ();
    void FreeRunItems ();
    RunItem* AddRunItem (bool withInterpreter);
    void RemoveNewestItem ();
    Interpreter::InterpreterCls& GetProgramInterpreter ();
    void SetCurrentInterp ();
    void PrepareInterpreter (Interpreter::InterpreterCls& interp, bool program);
    void SendImmediateCommands ();
    void DropImmediateCommands ();
    void FinishCallback (Callback& callback);
    void AbortStateChanged () override;

    // Runs
    bool IsReady (bool idleOnly) const;
    bool CheckStart (bool idleOnly, Callback& done, bool& silent);
    bool Refuse (const char* message, Callback& done);
    bool RunOnJog ();
    void ShowError (const char* message);
    void ShowErrorText (const juce::String& text);

    // The loop
    void CheckConnection (bool& idle);
    void LoseController ();
    void PassJogRequested ();
    void PassRunRequested ();
    void PassJogRunning ();
    void PassProgramRunning ();
    void PassEnding ();
    void PassNestedFinished ();
    void PassIdle ();
    void RunPlanner ();
    void TrackExecution ();
    bool HandleWaits ();
    bool FinishSyncWait ();
    void Replan ();
    void StepInterpreter ();
    void FeedQueue ();
    void FinishInterpreter ();
    bool IsDraining () const;
    void PushBegin (int flags);
    void StartStopScript ();
    void FinishRun ();

    // Planner states
    bool HandleState ();
    void HandleFinished ();
    void EndByState (int state, const char* message);
    bool HandleControllerEvent ();
    int GetPlanner () const;
    void SetPlanner (int state);

    // Dispatch
    bool WaitForBuffer (const MotionCmd::Data& record);
    bool SendMove (int sourceIndex, const MotionCmd::Data& record, const double* position, bool backlashOnly);
    bool SendOther (int sourceIndex, MotionCmd::Data& record, const double* position);
    void ApplyOption (int sourceIndex, const MotionCmd::Data& record);
    bool ToSteps (const double* position, bool withBacklash, int32_t* steps);
    void BacklashSteps (int16_t* steps) const;

    // Comments
    void RunComment (const MotionCmd::Data& record);
    juce::String ExpandText (const char* text);
    void OpenLog (const char* path, bool append);
    juce::File GetProgramFile (const char* path) const;
    void AddPoint (const char* text);
    void RunPython (const char* script, bool threaded);

    // Dialogs
    void ShowDialogWnd ();
    void TakeDialogAnswers ();
    void CancelRun ();

    EngineServices& services;
    MachineStateCls& machine;
    JogDeviceCls& jog;
    std::unique_ptr<Consumer> consumer; // the interpreter's and the evaluator's way back to the engine
    MotionCmdQueue queue;
    std::unique_ptr<Interpolator_v1> planner;
    Live<int> plannerState; // copy for other threads

    std::recursive_mutex engineLock;   // guards readiness checks and run starts
    std::recursive_mutex runItemsLock; // guards the run items and currentInterp; inside engineLock
    std::vector<std::unique_ptr<RunItem>> runItems;
    Interpreter::InterpreterCls* currentInterp = nullptr; // of the newest item, else the program's; null for a jog
    Callback programDone;
    bool scanSubs = false;
    RunVars runVars;

    std::mutex pendingLock; // guards pendingCommands
    std::vector<std::unique_ptr<MotionCmd::Data>> pendingCommands;
    Live<int> pendingCount;

    std::shared_ptr<DialogLink> dialogs;
    Live<int> openDialogs;

    int64_t connectTime = 0;   // of the controller that the loop last saw
    Live<double> runStartTime; // ms, 0 when no program or command runs
    double stopwatchStart = 0.0;
    double finishTime = 0.0; // when the planner finished
    Live<int> lastLine = -1;

    // How the run ended, for the idle pass.
    std::atomic<bool> runEnded{false};
    bool estopEnded = false;
    bool stopEnded = false;
    bool stopScriptRan = false;
    bool plannerReported = false;

    // What the loop waits for.
    int waitInput = 0;
    double waitInputStart = 0.0;
    double delayEnd = 0.0;
    double progressTime = 0.0;
    bool syncWait = false; // until the controller has executed everything
    bool syncReplan = false;
    bool replan = false;
    bool restart = false;
    Live<bool> stopPause; // halted by a Pause record

    int probeMode = 0;
    int eventCode = 0; // event of the current probe move: 0 not taken yet, -1 none came
    bool eventArmed = false;
    int lastSourceIndex = -1;
    int executedIndex = -1;

    std::FILE* logFile = nullptr;
};
