#pragma once

#include "expr/ExprServices.h"

#include "core/Clock.h"
#include "core/FileWorker.h"
#include "core/Permission.h"

namespace Kestrovan
{
namespace ExpressionUtils
{

/** One wait of a built-in function. It ends early when the machine is stopped, for all waits of the same text, and when the
    application is leaving. */
class Wait
{
public:
    explicit Wait (ExprServices& s, const Permission& p = Permission::Current()) : services (s), permission (p) {}

    /** To be called every 10 ms at most. */
    bool IsOver() { return ! services.WhileWaiting() || ! permission.Holds(); }
    StopWaiting GetStop()
    {
        return [this] { return IsOver(); };
    }

    /** False when the wait ended early. */
    bool For (double milliseconds)
    {
        return Until ([end = Clock::Milliseconds() + milliseconds] { return end - Clock::Milliseconds(); });
    }

    /** False when it ended before the disk had answered. */
    bool For (const FileWorker& reader)
    {
        while (! reader.Wait (sliceMs))
            if (IsOver())
                return false;
        return true;
    }

    /** Waits while the function gives the milliseconds that are left, 0 or less at the end. */
    template <typename Remaining>
    bool Until (Remaining remaining)
    {
        for (double left = remaining(); left > 0.0; left = remaining())
        {
            if (IsOver())
                return false;
            Clock::Sleep (std::min (left, sliceMs));
        }
        return true;
    }

private:
    static constexpr double sliceMs = 10.0;

    ExprServices& services;
    const Permission permission;
};

} // namespace ExpressionUtils
} // namespace Kestrovan
