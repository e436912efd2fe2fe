/*
 * Brings a parser from one run to the next: StartRun and StartScan share PrepareRun, which clears
 * the old records, chooses the modal state and pushes the frame of the main program. StartRun then
 * sets the modes and the values of that frame, and goes either to StartFromLine or, with a start
 * line, to SkipToStartLine. EndRun settles what outlives the run, such as the broken run and the
 * machine's modes, before Reset drops the records. The tally is kept apart, so it can still be
 * read after the end.
 */
#include "interpreter/run/LineParse.h"

#include "core/Clock.h"
#include "interpreter/state/ProgramModes.h"
#include "settings/Settings.h"

namespace Interpreter
{

LineParseCls::LineParseCls (ErrorListCls& errorList, SubsCls& subroutines, InterpServices& application)
    : LineExecCls (errorList, subroutines, application)
{
}

LineParseCls::~LineParseCls()
{
    Reset (true);
}

// ---- A run ----

int LineParseCls::StartRun (ModalStateCls* state, InterpreterCmdCls* cmd, InterpreterPosCls* pos, ModalStateCls* stored,
                            const StartValues* startValues)
{
    subs.RemoveForNextRun();
    PrepareRun (state, stored);
    // Both are set after PrepareRun, because its Reset replaces the whole RunRecord and would put
    // savedPositionConsumer back to null.
    savedCommandConsumer = cmd;
    savedPositionConsumer = pos;
    if (options.kind == RunKind::Program) // typed lines keep the modes
    {
        realModalState->distanceMode = services.GetSettings().programDistanceMode;
        realModalState->arcCentreMode = services.GetSettings().programDistanceModeIJK;
        realModalState->rotaryDistanceMode = services.GetSettings().programDistanceModeABC;
        realModalState->feedMode = 0;
        endSurfaceSpeed (*realModalState);
    }

    auto& frame = *frames.GetFirst();
    auto& globals = realModalState->namedValues;
    globals.SetKeyValue ("_return", true, true, -1, false, ModalStateCls::notSet);
    // The global values "0" to "30" become locals of the main program. One that isn't finite
    // counts as not set and is left out.
    for (int i = 0; i <= 30; i++)
    {
        auto name = std::to_string (i);
        double value = globals.GetKeyValue (name, true, true, -1);
        if (std::isfinite (value))
            frame.locals.SetKeyValue (name, true, true, -1, false, value);
    }
    // These come after the globals, so a start value named "5" replaces the copied one.
    if (startValues != nullptr)
        for (const auto& [name, value] : *startValues)
            if (! name.empty())
                frame.locals.SetValue (name, true, true, -1, false, value);

    if (runStartLine > 0)
    {
        SkipToStartLine();
        return 0;
    }
    bool stop = false;
    if (StartFromLine (true, stop) != 0)
        return 1;
    return stop ? 2 : 0;
}

int LineParseCls::StartScan()
{
    subs.Clear(); // the definitions of an earlier scan
    PrepareRun (nullptr, nullptr);
    bool stop = false;
    return StartFromLine (false, stop);
}

void LineParseCls::PrepareRun (ModalStateCls* state, ModalStateCls* stored)
{
    // Reset must come first: it replaces the records that hold ownedState and storedModalState,
    // which are filled below.
    Reset (true);
    startTimeMs = Clock::Milliseconds();
    // A repeatCount of 0 still gives one pass.
    passCount = std::max (1, repeatCount);
    if (state == nullptr)
        ownedState = std::make_unique<ModalStateCls>();
    realModalState = state != nullptr ? state : ownedState.get();
    endRunModes (*realModalState);
    realModalState->ForgetKeptEntries();
    realModalState->motionLineCount = 0;
    realModalState->inBlock = false;
    storedModalState = stored;
    if (options.collectStatistics)
        BeginStatistics();
    frames.Push ({}, nullptr, nullptr, 0);
}

void LineParseCls::EndRun (int status)
{
    const bool isProgram = commandConsumer != nullptr && ownedState == nullptr && options.kind == RunKind::Program;
    // Status -1 alone is not enough, since a run that was cut short can end with it too.
    const bool reachedEnd = status == -1 && ! cutShort;
    if (options.collectStatistics)
        FinishStatistics (status == 0 || status == -1);
    if (isProgram && reachedEnd)
        realModalState->spindleByProgram = false; // a spindle that it leaves on is meant for the next program
    if (modalState != nullptr && modalState == realModalState)
        modalState->UpdateFromMachine();
    if (isProgram && reachedEnd && IsBrokenRun())
        brokenRun = {};
    else if (isProgram && ! reachedEnd && begun != nullptr)
        brokenRun = {std::move (begun), program->GetName()};
    // This comes last because everything above reads the records that it replaces.
    Reset (false);
}

/** The tally stays until the next run begins. */
void LineParseCls::Reset (bool withTally)
{
    // The state is put right before RunRecord is replaced, as ownedState is destroyed with it and
    // the pointer would dangle.
    if (realModalState != nullptr) // which the record may own
    {
        const std::lock_guard<StateLock> hold (realModalState->lock);
        endRunModes (*realModalState);
    }
    subs.RemoveTemporary();
    static_cast<ReadRecord&> (*this) = ReadRecord();
    static_cast<ExecRecord&> (*this) = ExecRecord();
    static_cast<RunRecord&> (*this) = RunRecord();
    dialog.Reset();
    dialog.SetTitle ({});
    cmdQueue.Clear();
    if (withTally)
    {
        static_cast<ExecTally&> (*this) = ExecTally();
        static_cast<RunTally&> (*this) = RunTally();
    }
}

// ---- The line ----

void LineParseCls::ClearLine()
{
    LineReaderCls::ClearLine();
    stopKind = -1;
    endRequested = false;
    mainLine = -1;
    oWordKind = OWordKind::None;
    restAfterCalls = false;
}

} // namespace Interpreter
