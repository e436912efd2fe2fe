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
    SilentCallback silent;
    const bool works = evaluator.Evaluate (parsed, result, hasFailed ? &silent : nullptr);
    hasFailed = hasFailed || ! works;
    if (silence != nullptr)
        now.calls.insert (before.calls.begin(), before.calls.end()); // the silent device's key may still be held
    return works;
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
    return before.calls.count (call) == 0 && ! OnlyNotes();
}

} // namespace ExpressionUtils
} // namespace Kestrovan
