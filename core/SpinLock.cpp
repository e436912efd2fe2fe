/*
 * Lets a thread that has spun too long give up its processor.
 */
#include "core/SpinLock.h"

#include <sched.h>

void SpinRWLock::Yield()
{
    sched_yield();
}
