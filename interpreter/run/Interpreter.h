#pragma once

#include "interpreter/exec/Consumers.h"
#include "interpreter/read/ErrorList.h"
#include "interpreter/read/InterpServices.h"
#include "interpreter/read/Subs.h"
#include "interpreter/run/LineParse.h"

#include <map>
#include <memory>
#include <string>

namespace Kestrovan
{
class ThreadHandler;
}

namespace Interpreter
{

class MachinePlacesCls;

enum InterpStatus
{
    InterpContinue = 0,
    InterpEnd = -1,      // the program has ended normally
    InterpError = 1,     // see the error record
    InterpEndedEarly = 2 // refused by the start event, or a load was cancelled
};

/**
    Runs a G-code program. Order of calls: SetSubsPaths, SetModalState, SetOptions (then single fields through
    GetOptions, and SetStartRange), SetConsumers, SetProgram; then Run, or InitInterp and one NextInterp a step until
    it returns nonzero. One thread at a time.
*/
class InterpreterCls
{
public:
    /** Both arguments outlive the interpreter. */
    InterpreterCls (ErrorListCls& errors, InterpServices& services);
    ~InterpreterCls();

    void Reset();
    void SetSubsPaths (const SubsPathCls& paths);
    SubsCls& GetSubs() { return subs; }
    /** Null: the run makes a private state. stored outlives the runs (M70 to M73). */
    void SetModalState (ModalStateCls* state, ModalStateCls* stored);
    ModalStateCls* GetModalState() const { return modalState; }
    /** What the lines work on: a copy while they are skipped. */
    ModalStateCls* GetLineState() const { return parser.modalState != nullptr ? parser.modalState : modalState; }
    /** Also clears the start range. */
    void SetOptions (const InterpOptions& options);
    InterpOptions* GetOptions();
    void SetStartRange (int loops, int firstLine, int lastLine);
    void SetConsumers (InterpreterCmdCls* cmd, InterpreterPosCls* pos);
    void SetProgram (LineListCls* program);
    LineListCls* GetProgram();

    int InitInterp (bool scanSubs, const std::map<std::string, double>* initialParams);
    int NextInterp();
    int Run (bool scanSubs);
    int Finish();
    /** Drops what is queued and goes on from the machine's real position. */
    void Abort();
    /** Breaks a run off: leaves its subprograms and drops what it has queued. */
    void UnwindFrames();
    /**
        Called before and after a command that runs in a pause: the program's next lines need the position and the tool
        compensation that the lines read so far have left.
    */
    void KeepPlace();
    void RestorePlace();
    /** The machine has moved an axis while records of earlier lines wait: as CutterCompCls::BeginAt. */
    void BeginAt (int axis, double place);
    /**
        Called at the beginning of a halt and at the resume. The operator's commands in between begin with F per minute (G94), and
        modes that they set don't hold for the program.
    */
    void KeepModes();
    void RestoreModes();

    bool IsRunning() const { return running; }
    bool IsLive() const;
    int GetStatus() const { return status; }
    DlgDataCls& GetDialog();
    /** The global parameters, or the locals of the innermost frame; null when there are none. */
    Kestrovan::NameValueCls* GetParams (bool global);
    LineParseCls& GetParser() { return parser; }

    /** The two passes of program loading; the handler may be null and can cancel (2). */
    int ScanSubroutines (Kestrovan::ThreadHandler* handler);
    int LoadPass (Kestrovan::ThreadHandler* handler, MachinePlacesCls* machinePlaces = nullptr);

private:
    int ExecuteNextLine();
    int DrawReadyRecords (int result, bool draw, MachinePlacesCls* machinePlaces = nullptr);
    int Refuse (const char* method, const char* message);
    void ApplySwitchesAtOnce();

    ErrorListCls& errors;
    InterpServices& services;
    SubsCls subs;
    ModalStateCls* modalState = nullptr;
    ModalStateCls* storedState = nullptr;
    InterpreterCmdCls* cmdConsumer = nullptr;
    InterpreterPosCls* posConsumer = nullptr;
    LineParseCls parser;
    struct
    {
        POSITION machinePosition;
        int toolCompMode = 0;
        double toolCompDiameter = 0.0;
    } place;
    std::unique_ptr<const ModalValues> ownModes; // null: not halted
    bool running = false;
    int status = InterpError;
};

} // namespace Interpreter
