/*
 * Remembers the calls that a repeated text makes, so that a call known from the run before gets
 * its earlier permission back instead of a new one. The instances of a thread form a stack through
 * ofThread and outer, so they must end in the reverse order of their creation. BeginStatement and
 * NoteRead gather the variables that FindEarlier then stores with a new call.
 */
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

void Repetition::BeginStatement()
{
    // The unknown names stay for the whole run, since GetHeldCalls needs them at its end.
    if (ofThread != nullptr)
        ofThread->read.clear();
}

void Repetition::NoteRead (const std::string& name, bool isKnown)
{
    if (ofThread != nullptr)
        (isKnown ? ofThread->read : ofThread->unknown).insert (name);
}

Repetition::Calls Repetition::GetHeldCalls() const
{
    const auto isUnknown = [this] (const std::string& name) { return unknown.count (name) != 0; };
    // insert keeps an entry that this run has made itself, so the old one fills gaps only.
    auto held = calls;
    for (const auto& each : last)
        if (std::any_of (each.second.read.begin(), each.second.read.end(), isUnknown))
            held.insert (each);
    return held;
}

std::optional<Repetition::Call> Repetition::FindEarlier (const std::string& name, const std::vector<Value>& args, Effect effect)
{
    if (ofThread == nullptr || ofThread->depth != Permission::CountWaiting() ||
        (effect == RunsScript && ofThread->kind != OfDevice))
        return {};
    // A call f with 1 and 2 becomes "f,1.000000,2.000000"; numbers that agree to six decimals make
    // the same call.
    std::string call = name;
    for (const auto& arg : args)
        call += "," + (arg.kind == Value::String ? arg.text : std::to_string (arg.number));
    const auto& last = ofThread->last;
    // The old entry is copied with its permission, which so passes from run to run without being
    // renewed.
    if (const auto before = last.find (call); before != last.end())
        return ofThread->calls.emplace (call, before->second).first->second;

    const auto isSame = [&] (const auto& each) { return startsWith (each.first, name + ","); };
    const bool isWished = effect == Stops || (effect == Ends && std::any_of (last.begin(), last.end(), isSame));
    // Recorded without permission and returned as if it were an earlier call, so the next run
    // finds it in the same state.
    if (ofThread->kind == AtRest && ! isWished)
        return ofThread->calls.emplace (call, Call{Permission::None(), false, ofThread->read}).first->second;
    ofThread->calls.emplace (call, Call{Permission::Current(), effect == Stops, ofThread->read});
    return {};
}

} // namespace ExpressionUtils
} // namespace Kestrovan
