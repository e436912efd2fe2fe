#pragma once

#include <array>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

namespace Kestrovan
{
namespace ExpressionUtils
{

class ExprServices;

/** Owner of a family of names, such as the interpreter's state for the names that begin with "_".
    Runs while the scope is locked, so it must not call back into the scope. */
class SymbolProvider
{
public:
    virtual bool HasSymbol (const std::string& name) = 0;
    /** Always writes the value: NaN when there is no valid one. */
    virtual bool GetSymbol (const std::string& name, double& value) = 0;
    virtual bool SetSymbol (const std::string& name, double value) = 0;
    /** A write by a run that only reads a program: it may change the provider itself, but no setting and no machine. */
    virtual bool SetSymbolDry (const std::string& /*name*/, double /*value*/) { return false; }

protected:
    ~SymbolProvider() = default;
};

using Variables = std::unordered_map<std::string, double>;
/** What a value goes by that nobody knew when it was set; empty: it is known. */
using Sources = std::set<std::string>;

struct JogWish
{
    bool step;
    std::array<double, 9> axes; // no number: it isn't known
    double speed, stepOrRound;
};

/** What a text would ask for now. It begins with these variables in place of those of the same name, and leaves its own here. */
struct Look
{
    void Set (const std::string& name, double value, const Sources& sources = {})
    {
        variables[name] = value;
        unknown[name] = sources;
    }

    Variables variables;
    std::unordered_map<std::string, Sources> unknown;
    std::vector<JogWish> jogs;
    bool stops = false; // the machine, or a jog by a command
    bool moves = false; // the machine, other than by a jog
};

/**
    A run that only reads a program (preview, verification, conversion), or looks what a text would ask for: built-in functions
    change nothing outside.
*/
struct DryRun
{
    /** Takes the place of the scope's providers; without it their names can be read, not written. */
    SymbolProvider* state = nullptr;
    /** Answers for units and positions in place of the evaluator's services. */
    ExprServices* services = nullptr;
    /** The names that the run has set: others see them no more than the machine does. Without it they end with the text. */
    Variables* variables = nullptr;
    Look* look = nullptr;
};

/** What a thread computes may go by values that nobody knows. One for each statement, and for each name that it sets. */
class Computation
{
public:
    /** What the name was before casts no doubt on what it becomes, once all that it went by is known again. */
    explicit Computation (std::string name = {});
    ~Computation();
    Computation (const Computation&) = delete;
    Computation& operator= (const Computation&) = delete;

    /** What this thread has gone by so far that isn't known, but for what it sets now. */
    static Sources GetUnknown();
    /** The same of this one alone. */
    bool IsItselfKnown() const { return unknown.empty(); }
    /** isPast: all its sources are known again. */
    static void ReadUnknown (const std::string& name, const Sources& sources, bool isPast);

private:
    struct Doubt
    {
        Sources sources;
        bool isPast;
    };
    const std::string target;
    Computation* const outer;
    std::map<std::string, Doubt> unknown; // that it has gone by
};

/** The variables of an evaluator. Names are case-sensitive; a variable that was never set reads as NaN. */
class Scope
{
public:
    Scope() = default;
    /** The variables of another scope as a dry run sees them; both must outlive this one. */
    Scope (Scope& variablesOf, const DryRun& run);
    virtual ~Scope() = default;

    Scope (const Scope&) = delete;
    Scope& operator= (const Scope&) = delete;

    double GetValue (const std::string& name);
    void SetValue (const std::string& name, bool useProviders, double value, const Sources& sources = {});
    /** What this thread has computed. Once all is known again that wasn't then, the variable is as it was before. */
    void Assign (const std::string& name, double value);
    /** Its value stays, but nobody knows it until it is set again: no axis moves by it. */
    void Doubt (const std::string& name, const Sources& sources);
    void Trust (const std::string& name);
    Sources GetSources (const std::string& name);
    /** What a variable was before its device fell silent: that reads as 0 now, and what is computed from it follows. */
    void Keep (const std::string& name, double value);
    Variables GetKept();
    void Clear();

    /** Only while the scope is set up, before other threads use it. The provider must outlive the scope's use. */
    void AddProvider (SymbolProvider* provider);

    /** What built-in functions reach outside the language; null: nothing. */
    void SetServices (ExprServices* newServices) { services = newServices; }
    ExprServices* GetServices() const { return services; }

    bool IsDry() const { return dry; }
    Look* GetLook() const { return look; }

private:
    SymbolProvider* FindProvider (const std::string& name) const;
    const Sources& FindSources (const std::string& name) const;

    std::mutex mutex;
    Variables variables;
    std::unordered_map<std::string, Sources> unknown;
    Variables kept;
    std::vector<SymbolProvider*> providers;

    ExprServices* services = nullptr;
    Scope* base = nullptr;
    Variables* own = &variables; // where this scope writes
    SymbolProvider* state = nullptr;
    Look* look = nullptr;
    bool dry = false;
};

} // namespace ExpressionUtils
} // namespace Kestrovan
