#pragma once

#include "core/SpinLock.h"
#include "interpreter/exec/CutterComp.h"

#include <vector>

namespace Interpreter
{

/** The records of the lines executed so far that nobody has taken yet, behind the cutter compensation stage. */
class CmdQueueCls
{
public:
    /** Stores a full copy. */
    void Push (const MotionCmd::Data& record);
    int GetCount () const;
    /** The first ready record, its move geometry completed once; null when there is none. */
    MotionCmd::Data* Front ();
    void Pop ();
    /** Destroys every record, those held back included, and switches the compensation off. */
    void Clear ();

    /** Only the interpreter's thread uses it, without the lock. */
    CutterCompCls& GetCompensation () { return compensation; }

private:
    mutable SpinRWLock lock;
    CutterCompCls compensation;
    const MotionCmd::Data* completed = nullptr; // the front record whose geometry is done
    std::vector<CutterCompCls::Record> spare;   // records to use again
};

} // namespace Interpreter
