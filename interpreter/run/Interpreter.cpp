/*
 * Runs a G-code program line by line through the parser, for a machine, for a drawing or for
 * loading. The setters only store what a run will need; InitInterp hands it to the parser and
 * starts the run. From there either NextInterp is called step after step and offers queued
 * commands to the consumer, or Run loops to the end and drains the records into the statistics and
 * the drawing. Both read lines through ExecuteNextLine, which holds the lock of the modal state
 * for one line. The loading passes drive the same parser but leave running and status alone.
 */
#include "interpreter/run/Interpreter.h"

#include "core/Clock.h"
#include "core/Live.h"
#include "core/ThreadHandler.h"
#include "interpreter/read/MachinePlaces.h"
#include "interpreter/state/ProgramModes.h"
#include "settings/Settings.h"

namespace Interpreter
{

// The parser is given subs, so subs has to stay declared ahead of it in the class: members are
// constructed in that order.
InterpreterCls::InterpreterCls (ErrorListCls& errorList, InterpServices& application)
    : errors (errorList), services (application), parser (errorList, subs, application)
{
}

InterpreterCls::~InterpreterCls() = default;

void InterpreterCls::Reset()
{
    subs.Clear();
    parser.Reset (true);
    if (parser.brokenRun.program.empty())
        parser.brokenRun = {}; // the next text without a name is another program
    // Must come along with the reset, because subs.fileReader captures the old consumer's pointer.
    SetConsumers (nullptr, nullptr);
}

void InterpreterCls::SetSubsPaths (const SubsPathCls& paths)
{
    subs.paths = paths;
}

void InterpreterCls::SetModalState (ModalStateCls* state, ModalStateCls* stored)
{
    modalState = state;
    storedState = stored;
}

void InterpreterCls::SetOptions (const InterpOptions& options)
{
    parser.options = options;
    // Because of this, SetStartRange has to come after SetOptions, or its range is lost.
    parser.repeatCount = parser.runStartLine = parser.runEndLine = 0;
}

InterpOptions* InterpreterCls::GetOptions()
{
    return &parser.options;
}

void InterpreterCls::SetStartRange (int loops, int firstLine, int lastLine)
{
    const bool once = loops < 2;
    parser.repeatCount = loops;
    parser.runStartLine = once ? firstLine : 0;
    parser.runEndLine = once ? lastLine : 0;
}

void InterpreterCls::SetConsumers (InterpreterCmdCls* cmd, InterpreterPosCls* pos)
{
    cmdConsumer = cmd;
    posConsumer = pos;
    subs.fileReader = nullptr;
    if (cmd != nullptr)
        subs.fileReader = [this, cmd] (const std::function<void()>& read)
        {
            // The reader is called from inside a line, while ExecuteNextLine holds this lock; it
            // is given up for as long as the consumer reads.
            const StateLock::Released released (parser.realModalState->lock);
            return cmd->ReadFiles (read);
        };
}

void InterpreterCls::SetProgram (LineListCls* program)
{
    parser.program = program;
}

LineListCls* InterpreterCls::GetProgram()
{
    return parser.program;
}

bool InterpreterCls::IsLive() const
{
    return parser.live;
}

DlgDataCls& InterpreterCls::GetDialog()
{
    return parser.dialog;
}

Kestrovan::NameValueCls* InterpreterCls::GetParams (bool global)
{
    // Asks the parser's state, not the one from SetModalState, since the two differ while lines
    // are skipped.
    if (global)
        return parser.modalState != nullptr ? &parser.modalState->namedValues : nullptr;
    ContextCls::Data* frame = parser.frames.GetCurrent();
    return frame != nullptr ? &frame->locals : nullptr;
}

/** An error that concerns no line of the program. */
int InterpreterCls::Refuse (const char* method, const char* message)
{
    errors.Report (method, nullptr, 0, {}, "%s", message);
    running = false;
    return status = InterpError;
}

// ---- A run ----

int InterpreterCls::InitInterp (bool scanSubs, const std::map<std::string, double>* initialParams)
{
    // Cleared first, so that each early return below leaves a run that NextInterp refuses. Modes
    // kept in a halt of an earlier run are dropped, too, or a later RestoreModes would bring them
    // into this one.
    running = false;
    ownModes.reset();
    LineListCls* program = parser.program;
    if (program == nullptr)
        return status = InterpError;
    if (posConsumer != nullptr)
        posConsumer->Reset();

    const int lineCount = program->GetLineCount();
    if (lineCount == 0)
        return Refuse ("InitInterp", "Program is empty");
    if (lineCount < 0)
        return Refuse ("InitInterp", "Unable to open file");
    if (posConsumer != nullptr)
        posConsumer->Begin (lineCount, modalState != nullptr ? modalState->machinePosition : POSITION::Invalid());

    status = InterpContinue;
    if (scanSubs)
    {
        int result = parser.StartScan();
        while (result == 0)
            result = parser.ParseSubsLine();
        // Only -1 means that the scan has reached its end; another nonzero result becomes the
        // status and the run isn't started.
        if (result != -1)
            return status = result;
    }

    // Empty when there is no state to lock; StartRun then makes a private one.
    std::unique_lock<StateLock> hold;
    if (modalState != nullptr)
        hold = std::unique_lock<StateLock> (modalState->lock);
    status = parser.StartRun (modalState, cmdConsumer, posConsumer, storedState, initialParams);
    running = status == InterpContinue;
    return status;
}

/** Parses, executes and checks one line. A window sees the modal state before or after it, never in between. */
int InterpreterCls::ExecuteNextLine()
{
    // Locks the real state, as the parser may be working on a copy. It exists only once StartRun
    // has been called.
    const std::lock_guard<StateLock> hold (parser.realModalState->lock);
    int result = parser.ParseLine();
    if (result == 0)
        result = parser.ExecCode();
    if (result == 0)
        result = parser.ExecCheck();
    parser.SetRecordModes();
    return result;
}

int InterpreterCls::NextInterp()
{
    if (! running)
        return Refuse ("NextInterp", "Program is not running");
    // Asked before the status, so that commands still waiting after the last line go out before
    // InterpEnd is returned.
    if (parser.OfferQueuedCommand())
        return InterpContinue;
    if (status == InterpEnd)
        return InterpEnd;
    if ((parser.live ? parser.commandConsumer : parser.savedCommandConsumer) == nullptr)
        return Refuse ("NextInterp", "Unexpected");

    // A program that computes for long without a command comes back now and then: its caller must hear of stops.
    const double start = Clock::Milliseconds();
    while (status == InterpContinue)
    {
        status = ExecuteNextLine();
        if (status == InterpContinue && (parser.OfferQueuedCommand() || Clock::Milliseconds() - start >= 1.0))
            return InterpContinue;
    }

    if (status == InterpEnd)
    {
        CutterCompCls& compensation = parser.cmdQueue.GetCompensation();
        if (! compensation.IsActive())
            return InterpEnd;
        // Releases the moves held back. The step counts as unfinished, so the next call can offer
        // them; status stays InterpEnd, which keeps that call from reading another line.
        compensation.FinishCompensation();
        return InterpContinue;
    }

    // An error or an early end finishes the run here. Finish comes first because it still reports
    // to posConsumer; afterwards a new run needs SetConsumers again.
    Finish();
    SetConsumers (nullptr, nullptr);
    return status;
}

/** Takes the ready records of a run without a machine: into the statistics, and onto the drawing when there is one. */
int InterpreterCls::DrawReadyRecords (int result, bool draw, MachinePlacesCls* machinePlaces)
{
    if (result == InterpEnd)
        parser.cmdQueue.GetCompensation().FinishCompensation();
    // After a failure the records stay in the queue; Finish or LoadPass clears them.
    if (result != InterpContinue && result != InterpEnd)
        return result;
    for (const int line : parser.cmdQueue.GetCompensation().TakeMissedLines())
        if (parser.toolCompErrors++ == 0)
            parser.toolCompErrorLine = line;

    while (const MotionCmd::Data* record = parser.FrontCommand())
    {
        parser.UpdateStatistics (record);
        if (draw)
            parser.DrawCmd (record);
        if (machinePlaces != nullptr)
            machinePlaces->AddMove (*record);
        // Popped last, since record points into the queue until then.
        parser.cmdQueue.Pop();
    }
    return result;
}

int InterpreterCls::Run (bool scanSubs)
{
    if (InitInterp (scanSubs, nullptr) != InterpContinue)
        return status;

    const InterpOptions& options = parser.options;
    const bool draw = options.drawArrows || options.drawExtraMoves;
    while (status == InterpContinue)
        status = DrawReadyRecords (ExecuteNextLine(), draw);
    return Finish();
}

int InterpreterCls::Finish()
{
    // Has to precede Clear, which would drop the waiting switches.
    if (parser.commandConsumer != nullptr)
        ApplySwitchesAtOnce();
    parser.cmdQueue.Clear();
    parser.EndRun (status);
    if (posConsumer != nullptr)
        posConsumer->End (status);
    running = false;
    return status;
}

/** Switches that the program has set outlive a run that ends before they were sent; everything else is dropped. */
void InterpreterCls::ApplySwitchesAtOnce()
{
    parser.cmdQueue.GetCompensation().FinishCompensation(); // the compensation holds switches back, too
    while (MotionCmd::Data* record = parser.FrontCommand())
    {
        record->line = -1;
        switch (record->type)
        {
            case MotionCmd::MotorsEnable:
            case MotionCmd::LimitsHardEnable:
                record->onOff.immediate = 1;
                parser.commandConsumer->CommandAtOnce (*record);
                break;
            case MotionCmd::LimitsSoftEnable:
                // The setting says what to ignore, so the sense is reversed: switching the limits
                // on writes 0, switching them off writes 3.
                writeLive (services.GetSettings().softLimitsIgnore, record->onOff.on != 0 ? 0 : 3);
                break;
            case MotionCmd::Option:
                if (record->option.option <= MotionCmd::OptionPause)
                    parser.commandConsumer->CommandAtOnce (*record);
                break;
            default: break;
        }
        parser.cmdQueue.Pop();
    }
}

void InterpreterCls::Abort()
{
    parser.cmdQueue.Clear();
    if (parser.modalState == nullptr)
        return;
    parser.QueueBegin();
}

void InterpreterCls::KeepPlace()
{
    // Needs a state from SetModalState. There is one place only, so a second call overwrites the
    // first.
    const std::lock_guard<StateLock> hold (modalState->lock);
    place = {modalState->machinePosition, modalState->toolCompMode, modalState->toolCompDiameter};
}

void InterpreterCls::RestorePlace()
{
    const std::lock_guard<StateLock> hold (modalState->lock);
    modalState->machinePosition = place.machinePosition;
    modalState->toolCompMode = place.toolCompMode;
    modalState->toolCompDiameter = place.toolCompDiameter;
    // Computed anew instead of kept, so that it fits the restored position and the state as the
    // command in the pause has left it.
    modalState->workPosition = modalState->ToWork (modalState->machinePosition);
}

void InterpreterCls::BeginAt (int axis, double place)
{
    const std::lock_guard<StateLock> hold (modalState->lock);
    // Takes the value that the queue returns, which need not be the place passed in.
    modalState->machinePosition.values[axis] = parser.cmdQueue.BeginAt (axis, place);
    modalState->workPosition = modalState->ToWork (modalState->machinePosition);
}

void InterpreterCls::KeepModes()
{
    const std::lock_guard<StateLock> hold (modalState->lock);
    // A second call within the same halt must not replace the program's modes with the operator's.
    if (ownModes != nullptr)
        return;
    ownModes = std::make_unique<const ModalValues> (*modalState);
    modalState->feedMode = 0;
}

void InterpreterCls::RestoreModes()
{
    const std::lock_guard<StateLock> hold (modalState->lock);
    // Moving the pointer out ends the halt, so a second call does nothing. Only the reading and
    // speed modes return; the rest stays as the operator's commands have left it.
    if (const auto own = std::move (ownModes))
        modalState->Take<ReadingModes, SpeedModes> (*own);
}

void InterpreterCls::UnwindFrames()
{
    if (! running)
        return;
    // running and status stay as they are; ending the run is left to Finish.
    parser.cutShort = true;
    parser.cmdQueue.Clear();
    parser.LeaveFrames();
}

// ---- Loading ----

/** Reports what is done, never less than before; false: stop. */
class LoadProgress
{
public:
    explicit LoadProgress (Kestrovan::ThreadHandler* threadHandler) : handler (threadHandler) {}

    // After 0.5 has been reported, 0.5004 is passed over and 0.502 goes out. The thousandth such
    // small step in a row is reported all the same, so that a program that loops in place can
    // still be cancelled.
    bool Report (double part)
    {
        // A tenth of a percent is enough; a call for each line would cost more than reading it.
        if (handler == nullptr || (part < reported + 0.001 && ++skipped < 1000))
            return true;
        skipped = 0;
        // Kept between the last report and 1: 0.4 after 0.6 is reported as 0.6, and 1.2 as 1.
        reported = std::max (reported, std::min (part, 1.0));
        return handler->ThreadProgress (std::this_thread::get_id(), reported);
    }

private:
    Kestrovan::ThreadHandler* handler;
    double reported = 0.0;
    int skipped = 0;
};

int InterpreterCls::ScanSubroutines (Kestrovan::ThreadHandler* handler)
{
    LineListCls* program = parser.program;
    const int lineCount = program != nullptr ? program->GetLineCount() : 0;
    if (lineCount <= 0)
        return InterpError;

    LoadProgress progress (handler);
    int result = parser.StartScan();
    while (result == 0)
    {
        result = parser.ParseSubsLine();
        if (const ContextCls::Data* main = parser.frames.GetFirst(); main != nullptr && result == 0)
            if (! progress.Report ((double) main->currentLine / lineCount))
                result = InterpEndedEarly;
    }
    parser.Reset (false);
    return result;
}

int InterpreterCls::LoadPass (Kestrovan::ThreadHandler* handler, MachinePlacesCls* machinePlaces)
{
    LineListCls* program = parser.program;
    const int lineCount = program != nullptr ? program->GetLineCount() : 0;
    if (lineCount <= 0)
        return InterpError;

    LoadProgress progress (handler);
    int result = parser.StartRun (modalState, cmdConsumer, posConsumer, storedState, nullptr);
    parser.machinePlaces = machinePlaces;
    while (result == InterpContinue)
    {
        result = DrawReadyRecords (ExecuteNextLine(), true, machinePlaces);
        // With tool compensation on, moves of this line may still be held back, so the line isn't
        // closed yet.
        if (machinePlaces != nullptr && parser.modalState->toolCompMode == 0)
            machinePlaces->EndLine (parser.currentMainLine, *parser.modalState);
        const double linesDone = parser.highestMainLine + (double) lineCount * (parser.pass - 1) + 1.0;
        if (result == InterpContinue && ! progress.Report (linesDone / ((double) lineCount * parser.passCount)))
            result = InterpEndedEarly;
    }
    // The places belong to the caller, so the parser must not keep the pointer after the pass.
    parser.machinePlaces = nullptr;
    parser.cmdQueue.Clear();
    parser.EndRun (result);
    return result;
}

} // namespace Interpreter
