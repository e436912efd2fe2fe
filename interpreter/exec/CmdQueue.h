#pragma once

#include "core/SpinLock.h"
#include "interpreter/exec/CutterComp.h"

#include <vector>

struct SettingsStruct;

namespace Interpreter
{

class MachineStateProviderCls;

/** The records of the executed lines, until they are taken. Each passes through the cutter compensation first. */
class CmdQueueCls
{
public:
    using Record = CutterCompCls::Record;

    /** An empty record to fill and push; records that have been used come back. */
    Record Make (int type, int line);
    void Push (Record record);
    /** Stores a full copy. */
    void Push (const MotionCmd::Data& record);

    /** As CutterCompCls::BeginAt. None of them has been offered yet. */
    double BeginAt (int axis, double place);
    int GetCount() const;
    /** The first ready record, its move geometry completed once; null when there is none. */
    MotionCmd::Data* Front (const SettingsStruct& settings, MachineStateProviderCls* machine);
    void Pop();
    /** Destroys every record, those held back included, and switches the compensation off. */
    void Clear();

    /** Only the interpreter's thread uses it, without the lock. */
    CutterCompCls& GetCompensation() { return compensation; }

private:
    mutable SpinRWLock lock;
    CutterCompCls compensation;
    bool frontCompleted = false; // the geometry of the front record is done
    std::vector<Record> spare;   // records to use again
};

} // namespace Interpreter
