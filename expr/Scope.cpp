#include "expr/Scope.h"

#include "expr/Repetition.h"

#include <algorithm>
#include <utility>

namespace Kestrovan
{
namespace ExpressionUtils
{

static thread_local Computation* ofThread = nullptr;

Computation::Computation (std::string name) : target (std::move (name)), outer (std::exchange (ofThread, this)) {}

Computation::~Computation()
{
    ofThread = outer;
    if (outer != nullptr)
        outer->unknown.merge (unknown);
}

Sources Computation::GetUnknown()
{
    Sources all;
    for (const auto* computation = ofThread; computation != nullptr; computation = computation->outer)
        for (const auto& [name, doubt] : computation->unknown)
            if (name != ofThread->target || ! doubt.isPast)
                all.insert (doubt.sources.begin(), doubt.sources.end());
    return all;
}

void Computation::ReadUnknown (const std::string& name, const Sources& sources, bool isPast)
{
    if (ofThread != nullptr)
        ofThread->unknown[name] = {sources, isPast};
}

Scope::Scope (Scope& variablesOf, const DryRun& run)
    : providers (variablesOf.providers), services (run.services != nullptr ? run.services : variablesOf.services),
      base (&variablesOf), own (run.variables != nullptr ? run.variables : &variables), state (run.state), look (run.look),
      dry (true)
{
    if (state != nullptr)
        providers = {state};
}

SymbolProvider* Scope::FindProvider (const std::string& name) const
{
    for (auto* provider : providers)
        if (provider->HasSymbol (name))
            return provider;
    return nullptr;
}

/** As this scope sees them; its store is locked. */
const Sources& Scope::FindSources (const std::string& name) const
{
    static const Sources none;
    const auto& store = base != nullptr ? *base : *this;
    const auto& all = look != nullptr && look->variables.count (name) != 0 ? look->unknown : store.unknown;
    const auto found = all.find (name);
    const auto isKnown = [&] (const auto& source) { return source != name && FindSources (source).empty(); };
    if (found == all.end() || (&all == &store.unknown && store.kept.count (name) != 0 &&
                               std::all_of (found->second.begin(), found->second.end(), isKnown)))
        return none;
    return found->second;
}

double Scope::GetValue (const std::string& name)
{
    if (name.empty())
        return 0.0;

    Scope& store = base != nullptr ? *base : *this;
    const std::lock_guard<std::mutex> lock (store.mutex);
    const auto& sources = FindSources (name);
    const bool isPast =
        std::all_of (sources.begin(), sources.end(), [this] (const auto& source) { return FindSources (source).empty(); });
    Repetition::NoteRead (name, isPast);
    if (! sources.empty())
        Computation::ReadUnknown (name, sources, isPast);
    else if ((look == nullptr || look->variables.count (name) == 0) && store.unknown.count (name) != 0)
        return store.kept[name]; // all that it went by is known again: it is as it was before
    if (look != nullptr)
        if (const auto found = look->variables.find (name); found != look->variables.end())
            return found->second;

    // Names that begin with "." are the scope's own.
    if (name.front() != '.')
    {
        if (auto* provider = FindProvider (name))
        {
            double value = std::numeric_limits<double>::quiet_NaN();
            provider->GetSymbol (name, value);
            return value;
        }
    }

    for (const auto* names : {own, &store.variables})
        if (const auto found = names->find (name); found != names->end())
            return found->second;
    return std::numeric_limits<double>::quiet_NaN();
}

void Scope::SetValue (const std::string& name, bool useProviders, double value, const Sources& sources)
{
    if (name.empty())
        return;

    Scope& store = base != nullptr ? *base : *this;
    const std::lock_guard<std::mutex> lock (store.mutex);
    if (look != nullptr)
        return look->Set (name, value, sources);
    if (! dry && ! sources.empty())
        unknown[name] = sources;
    else if (! dry && unknown.erase (name) != 0)
        kept.erase (name);

    if (useProviders)
    {
        if (auto* provider = FindProvider (name))
        {
            if (! dry)
                provider->SetSymbol (name, value);
            else if (state != nullptr)
                state->SetSymbolDry (name, value);
            return;
        }
    }
    (*own)[name] = value;
}

void Scope::Assign (const std::string& name, double value)
{
    const auto sources = Computation::GetUnknown();
    if (! sources.empty() && GetSources (name).empty())
        Keep (name, GetValue (name));
    SetValue (name, true, value, sources);
}

void Scope::Doubt (const std::string& name, const Sources& sources)
{
    const std::lock_guard<std::mutex> lock (mutex);
    unknown[name] = sources;
    kept.erase (name);
}

void Scope::Trust (const std::string& name)
{
    const std::lock_guard<std::mutex> lock (mutex);
    unknown.erase (name);
}

Sources Scope::GetSources (const std::string& name)
{
    const std::lock_guard<std::mutex> lock (base != nullptr ? base->mutex : mutex);
    return FindSources (name);
}

void Scope::Keep (const std::string& name, double value)
{
    const std::lock_guard<std::mutex> lock (mutex);
    kept[name] = value;
}

Variables Scope::GetKept()
{
    const std::lock_guard<std::mutex> lock (mutex);
    return kept;
}

void Scope::Clear()
{
    const std::lock_guard<std::mutex> lock (mutex);
    variables.clear();
}

void Scope::AddProvider (SymbolProvider* provider)
{
    providers.push_back (provider);
}

} // namespace ExpressionUtils
} // namespace Kestrovan
