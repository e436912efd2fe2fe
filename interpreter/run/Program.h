#pragma once

#include "core/Position.h"
#include "geometry/Poly.h"
#include "interpreter/read/ErrorList.h"
#include "interpreter/read/InterpOptions.h"
#include "interpreter/read/LineList.h"
#include "interpreter/read/MachinePlaces.h"
#include "interpreter/read/Subs.h"
#include "interpreter/run/Interpreter.h"
#include "interpreter/state/ModalState.h"
#include "interpreter/state/ProgramSummary.h"

#include <atomic>
#include <functional>
#include <mutex>
#include <string>
#include <thread>

namespace Kestrovan
{
class ThreadHandler;
class SignalCallback;
} // namespace Kestrovan

namespace Interpreter
{

class StateServices;

/**
    The one program that the operator has opened, with what is needed to verify, preview and run it. Loads work on a
    thread of their own; until their signal the lines, the summary and the load's errors belong to that thread.
*/
class ProgramCls
{
public:
    /** Both outlive the program. */
    explicit ProgramCls (InterpServices& application, StateServices* stateServices = nullptr);
    virtual ~ProgramCls();

    /** Signal values: bit 0 = loaded, and one of these. */
    enum SignalFlags
    {
        SignalLoaded = 1,
        SignalCallback = 0x4000,
        SignalRedraw = 0x8000 // the program was interpreted again, not replaced
    };

    using Handler = Kestrovan::ThreadHandler;
    using Callback = Kestrovan::SignalCallback;

    bool Clear();
    /** End of the application: a load that runs is stopped first. */
    void ClearAll();

    /** False when a load is still running. Handler, signal and consumer may be null and outlive the load. */
    bool Load (Handler* handler, Callback* signal, InterpreterPosCls* consumer, bool fromMachine, bool adoptSubroutines);
    bool LoadFromFile (Handler* handler, Callback* signal, InterpreterPosCls* consumer, bool fromMachine,
                       const std::wstring& path);
    bool LoadFromLineList (Handler* handler, Callback* signal, InterpreterPosCls* consumer, bool fromMachine,
                           const LineListCls* other);
    bool LoadFromLines (Handler* handler, Callback* signal, InterpreterPosCls* consumer, bool fromMachine,
                        const Kestrovan::WStringList& newLines, const std::wstring& newName);
    bool LoadFromText (Handler* handler, Callback* signal, InterpreterPosCls* consumer, bool fromMachine, const char* text,
                       unsigned long length, const std::wstring& newName, bool flag);
    bool LoadFromCallback (Callback* signal, LineCallbackCls* provider);

    // The measured points, for any thread. Files and the output window have them in the units of the display.
    void CopyPointsForDisplay (Kestrovan::Poly& copy);
    int SavePoints (const std::string& path);  // how many
    bool LoadPoints (const std::string& path); // the old points stay when the file holds none
    bool TakePoints (Kestrovan::Poly& fromFile);

    void LoadTables (const std::wstring& profileFolder) { state.LoadTables (profileFolder); }
    void SaveTables() { state.SaveTables(); }

    /** Progress 0 to 1 of a machine run; a negative line means the highest one reached. */
    double GetProgress (int line, double* timeToEnd, int* loop, int* loopCount);

    bool IsLoaded() const { return loaded; }
    /** Called before the lines change: the program must be loaded, and so checked, again. */
    void Unload() { loaded = false; }
    bool IsLoading() const { return loading; }
    int GetStatus() const { return status; }
    std::wstring GetName() const;
    /** What the last pass found out, for any thread; false while there is no loaded program. */
    bool GetResults (ProgramSummary& results, double& textSize, int& linesInText) const;
    /**
        Where the machine stands at the end of a line; an axis that the program has not named yet has no value. False when it
        isn't known, also when offsets have changed since the last load. Any thread.
    */
    bool GetLineEnd (int line, POSITION& end) const;
    /** The machine's place of the program's zero point at its first move, by the offsets of now. */
    POSITION FindZeroPoint();
    /** False when offsets have changed since the last load, so that extents and path are those of another place. */
    bool IsPathCurrent() const;

    ErrorListCls errors;       // of what runs on the machine
    ErrorListCls loadErrors;   // of the last load: a command that ends meanwhile must not wipe them
    ModalStateCls state;       // the current modal state; the program's own interpreter works on it
    ModalStateCls storedState; // saved and restored by M70 to M73
    InterpOptions loadOptions, runOptions, commandOptions;
    SubsPathCls subsPaths;
    InterpreterCls interpreter; // runs the program on the machine
    LineListCls lines;
    std::atomic<int> status{0}; // of the last pass: -1 completed, 1 error, 2 aborted, 0 before any
    std::wstring name;
    long size = 0;
    int lineCount = 0;
    std::atomic<bool> loaded{false};
    ProgramSummary summary;
    bool progressKnown = true;
    Kestrovan::Poly points; // measured by programs, in millimetres
    std::mutex pointsLock;  // guards points

private:
    bool IsFree() const;
    void StopWorker();
    void StartWorker (std::function<int()> work, Handler* handler, Callback* signal);
    void ResetResults();
    void TakeLines();
    void Refuse (const std::string& reason, InterpreterPosCls* consumer);
    void LoadINT (Handler* outerHandler, InterpreterPosCls* consumer, bool fromMachine, bool adoptSubroutines);
    void CopyState (ModalStateCls& copy, bool fromMachine);
    void SetUp (InterpreterCls& reader, ModalStateCls& copy, InterpreterPosCls* consumer);
    MachinePlacesCls FindMachinePlaces (bool fromMachine, Handler& handler);
    void TakeSummary (const LineParseCls& run);

    InterpServices& services;
    mutable std::mutex resultsLock; // guards name, size, lineCount, summary and machinePlaces against threads that don't wait
    MachinePlacesCls machinePlaces;
    std::atomic<bool> loading{false}; // until the worker has signalled
    std::atomic<bool> working{false}; // until its passes are done
    std::atomic<bool> stopping{false};
    std::thread worker;
};

} // namespace Interpreter
