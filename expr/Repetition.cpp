#include "expr/Repetition.h"

#include <utility>

namespace Kestrovan
{
namespace ExpressionUtils
{

static thread_local Repetition* ofThread = nullptr;

Repetition::Repetition (Calls before) : last (std::move (before)), outer (std::exchange (ofThread, this)) {}

Repetition::~Repetition()
{
    ofThread = outer;
}

std::optional<Permission> Repetition::FindEarlier (const std::string& name, const std::vector<Value>& args)
{
    if (ofThread == nullptr)
        return {};
    std::string call = name;
    for (const auto& arg : args)
        call += "," + (arg.kind == Value::String ? arg.text : std::to_string (arg.number));
    const auto before = ofThread->last.find (call);
    const bool isNew = before == ofThread->last.end();
    ofThread->calls.emplace (call, isNew ? Permission::Current() : before->second);
    return isNew ? std::optional<Permission>() : before->second;
}

} // namespace ExpressionUtils
} // namespace Kestrovan
