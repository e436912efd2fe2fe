/*
 * Passes records from the interpreter to their consumer under one lock. Push feeds them through
 * the cutter compensation, which may hold some back; Front shows the first that is ready, and Pop
 * takes it off and keeps it for a later Make.
 */
#include "interpreter/exec/CmdQueue.h"

#include "interpreter/exec/MoveGeometry.h"

namespace Interpreter
{

static constexpr size_t maxSpare = 64;

CmdQueueCls::Record CmdQueueCls::Make (int type, int line)
{
    Record record;
    {
        // The lock covers only the spare list; allocating and clearing a record happen outside it.
        const SpinRWLock::ScopedWriteLock hold (&lock);
        if (! spare.empty())
        {
            record = std::move (spare.back());
            spare.pop_back();
        }
    }
    if (record == nullptr)
        record = std::make_unique<MotionCmd::Data>();
    else
        record->Init();
    record->type = type;
    record->line = line;
    return record;
}

void CmdQueueCls::Push (Record record)
{
    const SpinRWLock::ScopedWriteLock hold (&lock);
    compensation.Accept (std::move (record));
}

void CmdQueueCls::Push (const MotionCmd::Data& record)
{
    Push (std::make_unique<MotionCmd::Data> (record));
}

double CmdQueueCls::BeginAt (int axis, double place)
{
    const SpinRWLock::ScopedWriteLock hold (&lock);
    return compensation.BeginAt (axis, place);
}

int CmdQueueCls::GetCount() const
{
    const SpinRWLock::ScopedReadLock hold (&lock);
    // Records still held back by the compensation aren't counted, so 0 doesn't mean that nothing
    // is left.
    return compensation.OutputCount();
}

MotionCmd::Data* CmdQueueCls::Front (const SettingsStruct& settings, MachineStateProviderCls* machine)
{
    const SpinRWLock::ScopedWriteLock hold (&lock);
    MotionCmd::Data* record = compensation.FrontOutput();
    // The same record may be asked for repeatedly before Pop; the flag keeps its geometry from
    // being calculated again.
    if (record != nullptr && ! frontCompleted)
    {
        CalcMoveGeometry (*record, settings, machine);
        frontCompleted = true;
    }
    return record;
}

void CmdQueueCls::Pop()
{
    const SpinRWLock::ScopedWriteLock hold (&lock);
    Record record = compensation.PopOutput();
    // Once 64 are spare, the record is destroyed on return instead.
    if (record != nullptr && spare.size() < maxSpare)
        spare.push_back (std::move (record));
    frontCompleted = false;
}

void CmdQueueCls::Clear()
{
    const SpinRWLock::ScopedWriteLock hold (&lock);
    compensation.ResetCompensation();
    frontCompleted = false;
}

} // namespace Interpreter
