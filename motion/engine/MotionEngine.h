#pragma once

#include "core/FileWorker.h"
#include "core/Position.h"
#include "machine/ModalValues.h"
#include "machine/MotionCmdQueue.h"
#include "machine/RunState.h"
#include "motion/engine/EngineDialogs.h"
#include "motion/engine/JogDevice.h"
#include "motion/engine/RunWork.h"
#include "motion/planner/PositionGuard.h"

#include <juce_core/juce_core.h>

#include <array>
#include <fstream>
#include <functional>
#include <limits>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <tuple>
#include <vector>

class EngineServices;
class MachineStateCls;
class Interpolator_v1;

namespace Interpreter
{
class InterpreterCls;
struct InterpOptions;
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
    using Callback = std::function<void()>;
    using RunVars = std::map<std::string, double>;
    using MotorOutputs = std::array<int, 9>; // of each axis

    MotionEngineCls (EngineServices& services, MachineStateCls& machine, JogDeviceCls& jog);
    ~MotionEngineCls() override;

    // The engine's thread, from the start of the application to its end. A motion is stopped by RequestStop.
    void Start();
    void Stop();
    void StopThread();
    bool IsThisThread() const { return getThreadId() == juce::Thread::getCurrentThreadId(); }

    // ---- Runs. `done` is called once, on any thread, when the run has ended or could not start. ----

    /** Nothing runs, or the program is halted at a pause. */
    bool IsReadyForCommand() override;
    bool IsIdle();
    /** Lines count from 0; 0 for both runs the whole program. */
    bool StartProgram (Callback done, int firstLine, int lastLine, int loops);
    /** Runs G-code: as a program if it comes from a file, else as a command of the operator. */
    bool RunCode (Callback done, const juce::String& text, bool scanSubs = true, const RunVars* vars = nullptr,
                  const juce::String& file = {});

    /** The same in three steps: fill the interpreter's program, then StartRun, or EndCommand to give up. Null: not ready. */
    Interpreter::InterpreterCls* BeginCommand (Callback done);
    bool StartRun (Interpreter::InterpreterCls* interp, bool scanSubs, const RunVars* vars);
    bool EndCommand (Interpreter::InterpreterCls* interp);

    bool StartJogMove() override;
    bool StartJogToTarget (const double* directions, double speed, double step) override;

    /** An immediate machine command. False: no usable controller, and the record is gone. */
    bool AddCommand (std::unique_ptr<MotionCmd::Data> record);

    // ---- State ----

    int GetPlannerState() const { return plannerState; }
    /** The operator may switch the spindle on, or reverse it. In a tap he is told how to go on. */
    bool MaySwitchSpindleOn();
    /** The program is paused, or halted at a record that needs a stop, and the axes rest: Start goes on from there. */
    bool CanResume() const { return work.resting && GetAbortState() == Paused; }
    /** When a run has last come to rest by a stop or an error, in a pause or at a halt. In seconds of the clock. */
    double GetLastRest() const { return lastRest; }
    /** False while the axes still move, and while the run waits for an answer. */
    bool RequestResume();
    /** The last run is over, but the owner's event for its end hasn't run yet: no other run can begin. */
    bool HasEndEvent() const { return endEvent != RunWork::Goes; }
    /** An engine dialog is open. */
    bool IsBusy() const;
    /** The last program line that the controller has begun in this run, -1 none. */
    int GetLastLine() const { return lastLine; }
    /** Other threads may only ask for its counts. */
    const MotionCmdQueue& GetQueue() const { return queue; }

    // ---- Dialogs ----

    void ShowDialogAlert (EngineDialogs::Icon icon, const juce::String& title, const juce::String& text);
    /** Presses OK or Cancel of the engine's open dialog, for machine inputs and pendants. */
    void SendDialogButtonsASync (bool ok, bool cancel, juce::WaitableEvent* done);

    // ---- The engine's own side: interpreter, planner and dispatch, on the engine's thread ----

    /** 0: no room now, offer the record again. */
    int Command (MotionCmd::Data* record);
    /** False: the controller is gone, or the thread is to end. position has nine values, or is null. */
    bool SendCommand (int sourceIndex, MotionCmd::Data* record, const double* position, bool backlashOnly);

    /** Called again and again while an expression waits on this thread. */
    void WhileWaiting();

    void run() override;

private:
    struct RunItem;
    struct ScriptAnswer;
    class Consumer;
    class PlannerLink;
    class DialogLink;

    // Lifecycle (MotionEngine.cpp)
    void SetRunMode (int mode);
    struct PendingCommand
    {
        std::unique_ptr<MotionCmd::Data> record;
        Permission asked;
        double time; // s, of the request
    };
    static bool HasLapsed (const PendingCommand& command);
    bool MustWait (const MotionCmd::Data& record) const;
    void SendImmediateCommands();
    void TakeSpindleSpeed (MotionCmd::Data& record) const;
    void DropImmediateCommands();
    void AbortStateChanged() override;
    void Print (const std::string& line);

    // Runs (EngineRuns.cpp)
    bool Refuse (const char* message, const Callback& done);
    bool StartItem (std::unique_ptr<RunItem>& item, int mode);
    void PrepareInterpreter (Interpreter::InterpreterCls& interp, const Interpreter::InterpOptions& options);
    bool AllowJog();

    // Begin and end of a run (RunBeginEnd.cpp)
    bool Admit (int mode, const Permission& asked);
    void BeginRun();
    void BeginWork();
    void PushBegin (int flags);
    void LeaveRun();
    double GetStillness();
    bool IsDraining();
    void ReturnToPause();
    void EndRun();
    void FinishInterpreters();
    void SettleBrokenRun();
    void RestoreModes (const std::vector<RecordModes>& runs);
    MotorOutputs GetMotorOutputs() const;
    void PutMotorOutputsBack (const MotorOutputs& outputs);
    bool IsToolLost();
    void TellUnknownTool();
    void TellMissingLength (Interpreter::InterpreterCls* command);
    void TellUnwrittenFiles();
    bool IsToolSaved (const ModalValues& values) const;
    void SaveState (const ModalValues& reached);
    void StopHeightControl();
    void ShowGCodeError();
    void Reset();

    // The loop (EngineLoop.cpp)
    void Pass();
    void Poll();
    void TellOfLimitSwitch();
    bool HandleNewConnection();
    void PassJogRunning();
    void PassProgramRunning();
    void PassIdle();
    bool WaitsForDialog() const;
    void RunPlanner();
    bool CyclePlanner();
    void TrackExecution();
    void TrackSwitches();
    bool HandleWaits();
    void ShowWait (double seconds);
    void WaitForInput (int input);
    void EndWait();
    bool IsControllerDone();
    bool HandleSyncWait();
    bool HasWaitingRecords() const;
    void Replan();
    void StepInterpreter();
    bool ReadFiles (const std::function<void()>& read);
    void PassInLine();
    int GetHeldCommands();
    void ComeToRest();
    bool StopBeforeMotion();
    void EndByInterpreter (int status);
    void FeedQueue();
    void StartStopScript();
    void RunEndEvent (int end);
    void ReportRunEnd();

    // Planner states (EngineStates.cpp)
    bool HandleState();
    void TellGap();
    void ReportEnd (const char* message);
    void GoOn();
    void RestInPause();
    void IgnoreTouch();
    void TakeEvent();
    void PauseAfterEvent();
    void HandleFinished();
    bool HandleControllerEvent();
    int GetPlanner() const;
    void SetPlanner (int state);

    // The spindle (EngineSpindle.cpp)
    void TurnSpindle();
    bool IsSpindleReady();
    void StopUnseenSpindle();
    void TrackSpindle (const MotionCmd::Data& record);
    double MeasureSpindle();
    void TrackTurning();
    bool IsSpindleTurning (int direction);
    void LimitSpindleFactor (double speed);
    bool LimitSpindle();
    void NoteSpindle (int sourceIndex, double speed);
    void TrackSpindleFactor (int index);

    // Dispatch to the controller (EngineDispatch.cpp)
    enum class Room
    {
        Free,
        Dropped, // the e-stop has made the command pointless
        Gone     // no controller any more, or the thread is to end
    };
    Room WaitForRoom();
    Room WaitForChange();
    bool SendMove (int sourceIndex, const MotionCmd::Data& record, const double* position, bool backlashOnly);
    bool PassGuard (const MotionCmd::Data& record, const double* position);
    bool SendSteps (int sourceIndex, const MotionCmd::Data& record, const int32_t* steps, const int16_t* backlash);
    void EndUnasked();
    void EndMotion();
    void LoseThread();
    bool GoOnAfterGap (int sourceIndex, const MotionCmd::Data& record, const int32_t* steps, const int16_t* backlash);
    bool EndMoveAfterGap (int sourceIndex, const MotionCmd::Data& record);
    bool CatchUp (int sourceIndex, const MotionCmd::Data& record, const int32_t* steps, const int16_t* backlash);
    void SendSpindle (int source, const MotionCmd::Data& record);
    void SendOther (int sourceIndex, const MotionCmd::Data& record, const double* position);
    void SendBegin (int sourceIndex, const MotionCmd::Data& record, const double* position);
    void SendSetPosition (int sourceIndex, const MotionCmd::Data& record, const double* position);
    void ApplyOption (int sourceIndex, const MotionCmd::Data& record);
    void SyncForReply (int sourceIndex, const MotionCmd::Data& record);
    bool ToSteps (const double* position, bool withBacklash, int32_t* steps);
    void BacklashSteps (int16_t* steps) const;
    void ApplyAtOnce (const MotionCmd::Data& record);
    bool FollowHeightControl();
    void CheckStart (const MotionCmd::Data& record);

    // Comments (EngineComments.cpp)
    void RunComment (const MotionCmd::Data& record);
    void ShowMessage (const juce::String& text);
    juce::String ExpandText (const char* text);
    void AfterFiles (std::function<void()> action);
    void OpenLog (const char* path, bool append);
    void CloseLog();
    juce::File GetOutputFile (const char* path);
    static POSITION parsePoint (const char* text);
    void AddPoint (const POSITION& position);
    void ChangePoints (int kind, const char* text);
    void RunPython (const char* script, bool threaded);
    void Evaluate (const std::string& statements);
    void StopIfStoppedSince (const Permission& begin);

    // Dialogs (EngineScriptDialog.cpp)
    void ShowError (const juce::String& message);
    void ShowDialogWnd();
    void TakeDialogAnswers();
    void TakeScriptAnswer (const ScriptAnswer& answer);

    EngineServices& services;
    MachineStateCls& machine;
    JogDeviceCls& jog;
    MotionCmdQueue queue;
    std::unique_ptr<Consumer> consumer;
    std::unique_ptr<PlannerLink> plannerLink;
    std::unique_ptr<Interpolator_v1> planner;
    PositionGuard guard;
    Live<int> plannerState; // for other threads

    // Taken for readiness checks and every start of a run; and by the engine's thread when it ends a run or lets a halted
    // program go on. Guards the next three.
    std::recursive_mutex engineLock;
    std::vector<std::unique_ptr<RunItem>> runItems; // newest last
    std::vector<std::unique_ptr<RunItem>> prepared; // by BeginCommand, not started yet
    Callback programDone;
    Interpreter::InterpreterCls* currentInterp = nullptr; // of the run in work, null for a jog; only the engine's thread

    std::mutex pendingLock; // guards pendingCommands
    std::vector<PendingCommand> pendingCommands;
    Live<int> pendingCount;

    std::shared_ptr<DialogLink> dialogs;
    bool dialogWait = false; // a dialog of the run in work was open when this pass began
    bool pauseTaken = false; // by M53 P0, not by the operator

    Live<int64_t> connectTime; // of the controller that the loop last saw
    bool ran = false;          // a program or command has run since the engine was last idle
    Live<double> lastRest;
    Live<int> lastLine = -1;

    /** The part of Spindle that a halted program gets back after a command. */
    struct SpindleOfProgram
    {
        Live<int> direction;
        double speed = 0.0; // set last, by the program or the operator
    };
    /** The spindle as the current run has switched it. The operator's buttons may have switched it otherwise since. */
    struct Spindle : SpindleOfProgram
    {
        int lastDirection = 1;
        Live<bool> stood; // when Pause or Stop was pressed, or switched off by hand since
        Live<bool> isTapping;
        Live<bool> isThreading;
        Live<double> offTime = -1e9; // ms, when StopUnseenSpindle last stopped it
        int told = 0;                // the direction in which it is switched on
        double startTime = 0.0;      // ms, when that last changed
        double steadySpeed = 0.0;    // rpm, that it has kept since steadyStart while the program waits for it
        double steadyStart = 0.0;    // ms
        int turning = 0;             // the direction in which it really turns
        double measured = 0.0;       // rpm
        double highest = 0.0;        // since it was told another direction
        double lowest = 0.0;
    };
    Spindle spindle;
    std::atomic<bool> hasStatus{false}; // the status line tells something about pausing
    bool toldOfLimitSwitch = false;     // the status line names a limit switch, until the next run

    RecordModes recordModes; // of the run in work
    ModalValues savedTool;
    std::vector<RecordModes> haltedModes; // of the programs that are halted below it

    RunWork work;                // of the run in work
    MotorOutputs motorOutputs{}; // as they were when the run began
    bool toldUnknownTool = false;
    Live<int> endEvent;  // how the last program has ended, until its events have been run
    Live<bool> runEnded; // ReportRunEnd hasn't told it yet

    std::vector<MotionCmd::Data> unsentSwitches; // for the next controller, of runs that ended as theirs was lost
    int lastSourceIndex = -1;                    // of the record that was sent last; the operator's commands have none
    int executedIndex = -1;                      // of the record that the controller has reported last
    int foreignIndex = -1;                       // reported before anything was sent on this connection: none of our records
    int switches = 0;                            // spindle and coolant, as the buttons last knew them
    static constexpr int unknownSwitches = std::numeric_limits<int>::min();
    bool toldOfBacklash = false;
    POSITION stepEnd; // where the last jog step was to end: the motor rests on the whole step next to it

    FileWorker saves;                              // tables and parameters of the profile
    FileWorker files;                              // of the comments of programs
    static constexpr double diskPatience = 5000.0; // ms for one of its jobs, at the end of a run
    std::shared_ptr<std::ofstream> logFile;        // only `files` touches what is in it
    juce::StringArray writtenFiles;                // by the comments of programs: these may be overwritten
};
