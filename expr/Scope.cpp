/*
 * Reads and writes variables by name, for ordinary runs and for dry ones that look through to
 * another scope. Where providers are asked, the first that claims a name handles it and the maps
 * stay untouched. A dry scope locks the mutex of its base, not its own, because it reads the
 * base's maps while other threads may change them.
 */
#include "expr/Scope.h"

#include "expr/RepeatedText.h"

namespace Kestrovan
{
namespace ExpressionUtils
{

Scope::Scope (Scope& variablesOf, const DryRun& run)
    : providers (variablesOf.providers), services (run.services != nullptr ? run.services : variablesOf.services),
      base (&variablesOf), own (run.variables != nullptr ? run.variables : &variables), state (run.state), dry (true)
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
    // Reading a value marked with an active silence passes that silence to the running text, and
    // Assign hands the text's silence on to what it computes.
    if (auto* text = RepeatedText::Current())
        if (const auto found = store.silences.find (name); found != store.silences.end() && *found->second)
            text->GoBy (found->second);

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

    // The run's own map comes first: if it holds x = 5 and the base x = 2, a dry run reads 5. In
    // an ordinary scope both pointers name the same map.
    for (const auto* names : {own, &store.variables})
        if (const auto found = names->find (name); found != names->end())
            return found->second;
    return std::numeric_limits<double>::quiet_NaN();
}

void Scope::SetValue (const std::string& name, bool useProviders, double value, const Silence& silence)
{
    if (name.empty())
        return;

    Scope& store = base != nullptr ? *base : *this;
    const std::lock_guard<std::mutex> lock (store.mutex);
    // A write without a silence must remove the old mark, or the new value would still count as
    // one from a silent device.
    if (! dry && silence != nullptr)
        silences[name] = silence;
    else if (! dry)
        silences.erase (name);

    if (useProviders)
    {
        if (auto* provider = FindProvider (name))
        {
            if (! dry)
                provider->SetSymbol (name, value);
            else if (state != nullptr)
                state->SetSymbolDry (name, value);
            // Also reached by a dry run without a state: the write is dropped instead of landing
            // in a map under a name that a provider owns.
            return;
        }
    }
    (*own)[name] = value;
}

void Scope::Assign (const std::string& name, double value)
{
    const auto* text = RepeatedText::Current();
    SetValue (name, true, value, text != nullptr ? text->GetSilence() : nullptr);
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
