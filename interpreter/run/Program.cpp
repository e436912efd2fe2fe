/*
 * Holds a loaded program with its lines, drawn points, errors and summary, and loads it on a
 * worker thread. Every load first asks IsFree and clears the old results; the worker then runs
 * LoadINT, which scans for subroutines and passes through the program on a copy of the modal
 * state. What comes out is put under resultsLock, where the getters read it, while the drawn
 * points have pointsLock. The member interpreter, meant for real runs, gets its subroutines from a
 * load that succeeds. StopWorker joins the worker and must come before anything the worker uses is
 * changed.
 */
#include "interpreter/run/Program.h"

#include "core/Clock.h"
#include "core/FileWorker.h"
#include "core/ThreadHandler.h"
#include "interpreter/state/StateServices.h"
#include "machine/MachineStateProvider.h"
#include "settings/Settings.h"

namespace Interpreter
{

namespace
{

// Passes progress on until the application ends the load.
class LoadHandler : public Kestrovan::ThreadHandler
{
public:
    LoadHandler (Kestrovan::ThreadHandler* outer, const std::atomic<bool>& stop) : handler (outer), stopping (stop) {}

    bool ThreadProgress (std::thread::id thread, double progress) override
    {
        // Without an outer handler only the stopping flag can end the load.
        return ! stopping && (handler == nullptr || handler->ThreadProgress (thread, progress));
    }

private:
    Kestrovan::ThreadHandler* handler;
    const std::atomic<bool>& stopping;
};

} // namespace

ProgramCls::ProgramCls (InterpServices& application, StateServices* stateServices)
    : state (stateServices), storedState (stateServices), interpreter (errors, application), services (application)
{
    // There is nothing for M72 to restore until a run has stored a state.
    storedState.valid = false;
}

ProgramCls::~ProgramCls()
{
    // The worker uses this object, so it has to be joined before the members are destroyed.
    StopWorker();
}

void ProgramCls::ResetResults()
{
    errors.Clear();
    loadErrors.Clear();
    status = 0;
    loaded = false;
    progressKnown = true;
    // From here on come the fields that getters on other threads read under the same lock.
    std::lock_guard guard (resultsLock);
    name.clear();
    size = 0;
    lineCount = 0;
    summary = ProgramSummary();
    machinePlaces = MachinePlacesCls();
}

std::wstring ProgramCls::GetName() const
{
    std::lock_guard guard (resultsLock);
    return name;
}

bool ProgramCls::GetResults (ProgramSummary& results, double& textSize, int& linesInText) const
{
    std::lock_guard guard (resultsLock);
    results = summary;
    textSize = (double) size;
    linesInText = lineCount;
    return loaded;
}

bool ProgramCls::GetLineEnd (int line, POSITION& end) const
{
    // Where both locks are needed, the one of the state is taken first, as in IsPathCurrent. The
    // opposite order in a new method could deadlock with these two.
    const std::lock_guard stateGuard (state.lock);
    const std::lock_guard guard (resultsLock);
    return machinePlaces.Get (line, state, end);
}

bool ProgramCls::IsPathCurrent() const
{
    const std::lock_guard stateGuard (state.lock);
    const std::lock_guard guard (resultsLock);
    return machinePlaces.Holds (state);
}

void ProgramCls::CopyPointsForDisplay (Kestrovan::Poly& copy)
{
    {
        const std::lock_guard guard (pointsLock);
        points.CopyTo (copy);
    }
    // The points are kept in millimetres. Scaling works on the copy, after pointsLock is released,
    // so the stored points stay as they are.
    copy.MultiplyAxes (POSITION::One().MmToInch (services.GetSettings().units == 1), 0.0);
}

int ProgramCls::SavePoints (const std::string& path)
{
    Kestrovan::Poly copy;
    // The file gets the units of the current setting, and TakePoints converts with the setting at
    // the time of loading. The two must agree for the points to come back in the same size.
    CopyPointsForDisplay (copy);
    return copy.SaveToFile (path);
}

bool ProgramCls::LoadPoints (const std::string& path)
{
    Kestrovan::Poly loaded;
    loaded.LoadFromFile (path);
    return TakePoints (loaded);
}

bool ProgramCls::TakePoints (Kestrovan::Poly& fromFile)
{
    // An empty file leaves the present points in place.
    if (fromFile.GetCount() == 0)
        return false;
    // This converts the caller's object itself, before the lock is taken.
    fromFile.MultiplyAxes (POSITION::One().InchToMm (services.GetSettings().units == 1), 0.0);
    const std::lock_guard guard (pointsLock);
    points.Clear();
    fromFile.CopyTo (points);
    return true;
}

bool ProgramCls::Clear()
{
    if (! IsFree())
        return false;
    StopWorker();
    ResetResults();
    lines.Clear();
    // Reset comes before the setters, so that the interpreter starts again with this program's
    // lines, paths, states and options, and without consumers.
    interpreter.Reset();
    interpreter.SetProgram (&lines);
    interpreter.SetSubsPaths (subsPaths);
    interpreter.SetModalState (&state, &storedState);
    interpreter.SetOptions (runOptions);
    interpreter.SetConsumers (nullptr, nullptr);
    return state.UpdateFromMachine();
}

void ProgramCls::ClearAll()
{
    // Unlike Clear, this doesn't ask IsFree: a load that is still going is told to stop and waited
    // for. The worker itself must not call it, as a thread can't join itself.
    StopWorker();
    ResetResults();
    lines.Clear();
    interpreter.Reset();
    state.UnloadTables();
    storedState.UnloadTables();
    std::lock_guard guard (pointsLock);
    points.Clear();
}

// ---- Loads ----

// From the end of its passes on a worker only has to signal: then the next load may wait for it.
bool ProgramCls::IsFree() const
{
    // The second test refuses a new load from a callback on the worker's own thread, where
    // StopWorker would have to join itself.
    return ! working && worker.get_id() != std::this_thread::get_id();
}

void ProgramCls::StopWorker()
{
    // LoadHandler sees the flag at its next progress call and ends the work. It is taken back
    // after the join, or the next load would stop at once.
    stopping = true;
    if (worker.joinable())
        worker.join();
    stopping = false;
}

void ProgramCls::StartWorker (std::function<int()> work, Handler* handler, Callback* signal)
{
    StopWorker();
    // Both flags are set before the thread exists, so IsFree can't report a free program in
    // between.
    loading = working = true;
    worker = std::thread (
        [this, work = std::move (work), handler, signal]
        {
            Kestrovan::RunWorker (
                handler, signal,
                [this, &work]
                {
                    int result = work();
                    // The work is over here, while loading stays set until RunWorker has returned.
                    working = false;
                    return result;
                },
                0);
            loading = working = false;
        });
}

void ProgramCls::TakeLines()
{
    std::lock_guard guard (resultsLock);
    // The results are copied out of lines, so that a getter needn't touch the list itself.
    name = lines.GetName();
    size = lines.GetSize();
    lineCount = lines.GetLineCount();
}

bool ProgramCls::Load (Handler* handler, Callback* signal, InterpreterPosCls* consumer, bool fromMachine, bool adoptSubroutines)
{
    if (! IsFree())
        return false;
    // A worker that has finished its work may still be signalling; it is joined before its results
    // are cleared.
    StopWorker();
    ResetResults();
    state.UpdateFromMachine();
    // This must follow ResetResults, which empties the name and the counts.
    TakeLines();
    // The return value true only means that the load has begun; the outcome comes with the signal.
    // The pointers are captured as they are, so handler, signal and consumer must outlive the
    // worker.
    StartWorker (
        [=]
        {
            LoadINT (handler, consumer, fromMachine, adoptSubroutines);
            // A reload that doesn't adopt its subroutines asks for a redraw, even when it fails.
            return (loaded ? SignalLoaded : 0) | (adoptSubroutines ? 0 : SignalRedraw);
        },
        handler, signal);
    return true;
}

bool ProgramCls::LoadFromFile (Handler* handler, Callback* signal, InterpreterPosCls* consumer, bool fromMachine,
                               const std::wstring& path)
{
    if (! IsFree())
        return false;
    Clear();
    StartWorker (
        [=]
        {
            // A file on a computer that sleeps may never answer. Another thread reads it, so that the load can be given up.
            const auto file = std::make_shared<LineListCls>();
            const auto result = std::make_shared<int> (0);
            FileWorker reader;
            reader.Add ([=] { *result = file->LoadFile (path); });
            LoadHandler load (handler, stopping);
            // Each time the wait runs out, the handler is asked whether to go on.
            while (! reader.Wait (10.0))
                if (! load.ThreadProgress (std::this_thread::get_id(), Handler::onlyAsk))
                {
                    // Clear has emptied the program already, so giving up leaves it empty.
                    status = InterpEndedEarly;
                    return 0;
                }
            lines.TakeFrom (*file);
            TakeLines();
            // A negative result means that the file could not be read; the reason is reported in
            // place of a pass.
            if (*result < 0)
                Refuse (lines.GetLoadError(), consumer);
            else
                LoadINT (handler, consumer, fromMachine, true);
            return loaded ? SignalLoaded : 0;
        },
        handler, signal);
    return true;
}

bool ProgramCls::LoadFromLineList (Handler* handler, Callback* signal, InterpreterPosCls* consumer, bool fromMachine,
                                   const LineListCls* other)
{
    if (! IsFree())
        return false;
    Clear();
    lines.CopyFrom (other);
    return Load (handler, signal, consumer, fromMachine, true);
}

bool ProgramCls::LoadFromLines (Handler* handler, Callback* signal, InterpreterPosCls* consumer, bool fromMachine,
                                const Kestrovan::WStringList& newLines, const std::wstring& newName)
{
    if (! IsFree())
        return false;
    Clear();
    lines.LoadLines (newLines, newName);
    return Load (handler, signal, consumer, fromMachine, true);
}

bool ProgramCls::LoadFromText (Handler* handler, Callback* signal, InterpreterPosCls* consumer, bool fromMachine,
                               const char* text, unsigned long length, const std::wstring& newName, bool flag)
{
    if (! IsFree())
        return false;
    Clear();
    lines.LoadText (text, length, newName, flag);
    return Load (handler, signal, consumer, fromMachine, true);
}

bool ProgramCls::LoadFromCallback (Callback* signal, LineCallbackCls* provider)
{
    if (! IsFree())
        return false;
    Clear();
    loaded = lines.LoadCallback (provider) != 0;
    TakeLines();
    // This load makes no pass and uses no worker, so there is no total to measure against, and
    // GetProgress returns 0. The signal comes from the calling thread.
    progressKnown = false;
    if (signal != nullptr)
        signal->Signal ((loaded ? SignalLoaded : 0) | SignalCallback);
    return true;
}

void ProgramCls::Refuse (const std::string& reason, InterpreterPosCls* consumer)
{
    loaded = false;
    // A consumer gets its Reset and its End also when no pass was made, so it isn't left waiting
    // for more.
    if (consumer != nullptr)
        consumer->Reset();
    loadErrors.Report ("LoadINT", nullptr, 0, {}, "%s", reason.c_str());
    status = InterpError;
    if (consumer != nullptr)
        consumer->End (status);
}

// Runs the whole program on a copy of the state, without a machine: verifies, draws and measures it.
void ProgramCls::LoadINT (Handler* outerHandler, InterpreterPosCls* consumer, bool fromMachine, bool adoptSubroutines)
try
{
    // A negative count stands for a file that could not be opened, 0 for one without lines.
    if (lineCount <= 0)
        return Refuse (lineCount < 0 ? "Unable to open file" : "Program is empty", consumer);
    loaded = false;
    if (consumer != nullptr)
        consumer->Reset();

    ModalStateCls copy;
    CopyState (copy, fromMachine);
    MachinePlacesCls places (lineCount, copy);
    const bool drawsWithoutTool = consumer != nullptr && services.GetSettings().ui3DToolOff != 0;
    // The drawing then shows the path without the tool offset. Machine places taken from such a
    // pass would be off by that offset, so places isn't handed to it.
    if (drawsWithoutTool)
        copy.toolOffset.SetZero();
    InterpreterCls reader (loadErrors, services);
    SetUp (reader, copy, consumer);
    if (consumer != nullptr)
        consumer->Begin (lineCount, copy.machinePosition);

    LoadHandler handler (outerHandler, stopping);
    // The scan has to come first, because the pass may call a subroutine that is defined further
    // down.
    status = reader.ScanSubroutines (&handler);
    if (status == InterpEnd)
    {
        // A reload that leaves the interpreter's subroutines alone works with a copy of those that
        // came from files.
        if (! adoptSubroutines)
            reader.GetSubs().CopyFilesFrom (interpreter.GetSubs());
        status = reader.LoadPass (&handler, drawsWithoutTool ? nullptr : &places);
        TakeSummary (reader.GetParser());
        // A pass that ended early or failed still leaves its summary, but doesn't count as loaded.
        loaded = status == InterpEnd || status == InterpContinue;
        // The interpreter's subroutines are replaced only after success, so a failed load keeps
        // the old ones.
        if (loaded && adoptSubroutines)
            interpreter.GetSubs().MoveFrom (&reader.GetSubs());
        if (loaded && drawsWithoutTool) // no run goes along the drawn path
            places = FindMachinePlaces (fromMachine, handler);
        const std::lock_guard guard (resultsLock);
        machinePlaces = std::move (places);
    }
    if (consumer != nullptr)
        consumer->End (status);
}
catch (const std::exception&)
{
    // The locals of LoadINT are already destroyed here, so its locks are released. The consumer
    // still gets an End.
    Refuse ("Out of memory", consumer);
}

void ProgramCls::SetUp (InterpreterCls& reader, ModalStateCls& copy, InterpreterPosCls* consumer)
{
    reader.SetSubsPaths (subsPaths);
    // Without a stored state, an M70 or M73 in the program can't change what real runs restore.
    reader.SetModalState (&copy, nullptr);
    reader.SetOptions (loadOptions);
    reader.SetConsumers (nullptr, consumer);
    reader.SetProgram (&lines);
}

MachinePlacesCls ProgramCls::FindMachinePlaces (bool fromMachine, Handler& handler)
{
    ModalStateCls copy;
    CopyState (copy, fromMachine);
    MachinePlacesCls places (lineCount, copy);
    // This pass repeats one that has already reported its errors, so they go to a list that is
    // thrown away.
    ErrorListCls knownErrors;
    InterpreterCls reader (knownErrors, services);
    SetUp (reader, copy, nullptr);
    if (reader.ScanSubroutines (&handler) == InterpEnd)
    {
        // LoadINT has moved adopted subroutines to the interpreter by now, so they are found there
        // in either case.
        reader.GetSubs().CopyFilesFrom (interpreter.GetSubs());
        reader.LoadPass (&handler, &places);
    }
    return places;
}

namespace
{

/** Ends a pass after the first move that tells the zero point. */
class ZeroPointHandler : public Kestrovan::ThreadHandler
{
public:
    explicit ZeroPointHandler (const LineParseCls& run) : parser (run) {}
    // The zero point is NaN until a move sets it, and false then ends the pass.
    bool ThreadProgress (std::thread::id, double) override { return std::isnan (parser.progZero.X); }

private:
    const LineParseCls& parser;
};

} // namespace

POSITION ProgramCls::FindZeroPoint()
{
    ModalStateCls copy;
    CopyState (copy, true);
    double angleXYZ, angleUVW;
    const POSITION active = copy.GetProgramOrigin (angleXYZ, angleUVW);
    // Without a loaded program, or while a load is going, the origin that is active now is the
    // answer.
    if (! loaded || ! IsFree())
        return active;

    ErrorListCls knownErrors;
    InterpreterCls reader (knownErrors, services);
    SetUp (reader, copy, nullptr);
    const LineParseCls& run = reader.GetParser();
    ZeroPointHandler handler (run);
    // This runs on the calling thread, which waits until the first telling move or the end of the
    // program.
    if (reader.ScanSubroutines (nullptr) == InterpEnd)
        reader.LoadPass (&handler);
    return std::isnan (run.progZero.X) ? active : run.progZero;
}

void ProgramCls::CopyState (ModalStateCls& copy, bool fromMachine)
{
    {
        std::lock_guard guard (state.lock);
        copy.CopyFrom (&state, false);
    }
    copy.namedValues.CopyFrom (&state.namedValues);
    // The names must be looked up in the copy, not in the state it came from.
    copy.namedValues.SetLookup (&copy, &copy);

    auto* machine = state.GetMachineStateProvider();
    // The machine's values are written over those of the copy, so they must come after it.
    if (fromMachine && machine != nullptr)
        machine->UpdateModalState (&copy);
    // Without a position from the machine the pass starts at an unknown place, not at an outdated
    // one.
    if (! fromMachine || machine == nullptr || ! copy.HasPosition())
        copy.ClearPositions();
}

void ProgramCls::TakeSummary (const LineParseCls& run)
{
    ProgramSummary s;
    const double weight = loadOptions.runTimeCorrection;
    s.runLength = run.statPathLength;
    // The correction blends two estimates: with 0.25, a blend time of 100 and a stop time of 140
    // give 25 + 105 = 130.
    s.runTime = weight * run.statTimeBlend + (1.0 - weight) * run.statTimeStops;
    s.minAll = run.statExtentMin;
    s.maxAll = run.statExtentMax;
    s.minFeed = run.statFeedMin;
    s.maxFeed = run.statFeedMax;
    s.minTraverse = run.statRapidMin;
    s.maxTraverse = run.statRapidMax;
    s.minCut = run.statCutMin;
    s.maxCut = run.statCutMax;
    s.minSpeed = run.progFeedMin;
    s.maxSpeed = run.progFeedMax;
    s.minSpindle = run.progSpindleMin;
    s.maxSpindle = run.progSpindleMax;
    // This stays 0 unless a limit ended the pass, and so also tells whether the totals below are
    // extrapolated.
    s.lineLimitCount = run.limitReached ? run.linesRead : 0;
    s.loopLimitCount = run.loopLimitHits;
    s.toolCompErrors = run.toolCompErrors;
    s.toolCompErrorLine = run.toolCompErrorLine;
    s.unknownLengthLine = run.unknownLengthLine;
    s.loadSeconds = (Clock::Milliseconds() - run.startTimeMs) / 1000.0;

    // The whole program's share of what was run; unknown when a loop was cut short.
    const double scale = s.loopLimitCount > 0 ? 0.0 : s.lineLimitCount > 0 ? (double) lineCount / s.lineLimitCount : 1.0;
    // If a limit ended the pass after 250 lines of a text with 1000, the scale is 4, and a length
    // of 50 becomes 200. After a loop limit both totals are 0, which means unknown.
    s.totalLength = s.runLength * scale;
    s.totalTime = s.runTime * scale;
    std::lock_guard guard (resultsLock);
    summary = s;
}

double ProgramCls::GetProgress (int line, double* timeToEnd, int* loop, int* loopCount)
{
    const auto& run = interpreter.GetParser();
    *timeToEnd = 0.0;
    *loop = *loopCount = 0;
    // This also keeps the division below from having a zero divisor.
    if (! progressKnown || lineCount <= 0 || run.passCount <= 0)
        return 0.0;
    // The line after the highest one reached stands in: with 40 as the highest, 41 is used.
    if (line < 0 || line > run.highestMainLine) // none, or one of the pass before
        line = run.highestMainLine + 1;
    *loop = run.pass;
    *loopCount = run.passCount;
    const double all = (double) lineCount * run.passCount;
    double progress = std::min (1.0, (line + (run.pass - 1.0) * lineCount) / all);
    *timeToEnd = run.passCount * (1.0 - progress) * summary.totalTime;
    // 1 only when the last command has been carried out.
    auto* machine = state.GetMachineStateProvider();
    // While the machine still has commands in its buffer, 0.01 is taken off, so a finished text
    // shows 0.99 at most.
    return machine != nullptr && ! machine->IsBufferEmpty() ? std::max (0.0, progress - 0.01) : progress;
}

} // namespace Interpreter
