#pragma once

#include "expr/ExprServices.h"

#include "core/Clock.h"

namespace Kestrovan
{
namespace ExpressionUtils
{

/** One wait of a built-in function. It ends early on a stop or emergency stop that arrives meanwhile, and when the
    application is leaving. */
class Wait
{
public:
    explicit Wait (ExprServices& s) : services (s), stopsBefore (s.StopCount()) {}

    /** To be called every 10 ms at most. */
    bool IsOver() { return ! services.WhileWaiting() || services.StopCount() != stopsBefore; }
    StopWaiting GetStop()
    {
        return [this] { return IsOver(); };
    }

    /** False when the wait ended early. */
    bool For (double milliseconds)
    {
        return Until ([end = Clock::Milliseconds() + milliseconds] { return end - Clock::Milliseconds(); });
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
    const int stopsBefore;
};

} // namespace ExpressionUtils
} // namespace Kestrovan
