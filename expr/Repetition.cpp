#include "expr/Repetition.h"

#include "core/StringUtils.h"

#include <algorithm>
#include <utility>

namespace Kestrovan
{
namespace ExpressionUtils
{

static thread_local Repetition* ofThread = nullptr;

Repetition::Repetition (Calls before, Kind k)
    : last (std::move (before)), kind (k), depth (Permission::CountWaiting()), outer (std::exchange (ofThread, this))
{
}

Repetition::~Repetition()
{
    ofThread = outer;
}

std::optional<Permission> Repetition::FindEarlier (const std::string& name, const std::vector<Value>& args, bool runsScript,
                                                   bool endsEarlier)
{
    if (ofThread == nullptr || ofThread->depth != Permission::CountWaiting() || (runsScript && ofThread->kind != OfDevice))
        return {};
    std::string call = name;
    for (const auto& arg : args)
        call += "," + (arg.kind == Value::String ? arg.text : std::to_string (arg.number));
    const auto before = ofThread->last.find (call);
    const bool isNew = before == ofThread->last.end();
    const auto isSame = [&] (const auto& each) { return startsWith (each.first, name + ","); };
    const bool isUndone = endsEarlier && std::any_of (ofThread->last.begin(), ofThread->last.end(), isSame);
    if (isNew && (ofThread->kind != AtRest || isUndone))
    {
        ofThread->calls.emplace (call, Permission::Current());
        return {};
    }
    return ofThread->calls.emplace (call, isNew ? Permission::None() : before->second).first->second;
}

} // namespace ExpressionUtils
} // namespace Kestrovan
