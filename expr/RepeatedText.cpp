#include "expr/RepeatedText.h"

#include "expr/ExprServices.h"

#include <utility>

namespace Kestrovan
{
namespace ExpressionUtils
{

bool RepeatedText::Evaluate (Evaluator& evaluator, double& result, Cause why)
{
    before = std::exchange (now, {});
    cause = why;
    silence = nullptr;
    services = evaluator.GetServices();
    const bool wasByHand = IsMovedByHand();
    SilentCallback silent;
    const bool works = evaluator.Evaluate (parsed, result, hasFailed ? &silent : nullptr);
    hasFailed = hasFailed || ! works;
    // What was held before may still be held: the key of a silent device, or a clamp while a jog makes _hw_idle 0.
    if (silence != nullptr || (! before.hasStarted && (wasByHand || IsMovedByHand())))
        now.calls.insert (before.calls.begin(), before.calls.end());
    return works;
}

/** For an evaluation by the clock. */
bool RepeatedText::IsMovedByHand() const
{
    return GoesByClock() && services != nullptr && services->IsMovedByHand();
}

bool RepeatedText::OnlyNotes() const
{
    if (cause != Time)
        return cause == LatePress;
    return ! before.permission.Holds() || (services != nullptr && services->GetLastRest() >= before.begin);
}

bool RepeatedText::MayCall (const std::string& call)
{
    now.calls.insert (call);
    const bool mayCall = before.calls.count (call) == 0 && ! OnlyNotes();
    now.hasStarted = now.hasStarted || mayCall;
    return mayCall;
}

} // namespace ExpressionUtils
} // namespace Kestrovan
