#include "expr/Scope.h"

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

bool Computation::IsKnown()
{
    const std::string set = ofThread != nullptr ? ofThread->target : std::string();
    for (const auto* computation = ofThread; computation != nullptr; computation = computation->outer)
        for (const auto& name : computation->unknown)
            if (name != set)
                return false;
    return true;
}

void Computation::ReadUnknown (const std::string& name)
{
    if (ofThread != nullptr)
        ofThread->unknown.insert (name);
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

double Scope::GetValue (const std::string& name)
{
    if (name.empty())
        return 0.0;

    Scope& store = base != nullptr ? *base : *this;
    const std::lock_guard<std::mutex> lock (store.mutex);
    if (look != nullptr)
        if (const auto found = look->variables.find (name); found != look->variables.end())
        {
            if (look->unknown.count (name) != 0)
                Computation::ReadUnknown (name);
            return found->second;
        }
    if (store.unknown.count (name) != 0)
        Computation::ReadUnknown (name);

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

void Scope::SetValue (const std::string& name, bool useProviders, double value, bool isKnown)
{
    if (name.empty())
        return;

    Scope& store = base != nullptr ? *base : *this;
    const std::lock_guard<std::mutex> lock (store.mutex);
    if (look != nullptr)
        return look->Set (name, value, isKnown);
    if (! dry && isKnown)
        unknown.erase (name);
    else if (! dry)
        unknown.insert (name);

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

void Scope::Doubt (const std::string& name)
{
    const std::lock_guard<std::mutex> lock (mutex);
    unknown.insert (name);
}

void Scope::Trust (const std::string& name)
{
    const std::lock_guard<std::mutex> lock (mutex);
    unknown.erase (name);
}

bool Scope::IsKnown (const std::string& name)
{
    const std::lock_guard<std::mutex> lock (mutex);
    return unknown.count (name) == 0;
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
