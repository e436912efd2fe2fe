#pragma once

#include <atomic>
#include <memory>
#include <mutex>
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
/**
    True while a device doesn't answer, so that its values read 0. A RepeatedText sets nothing in motion by such a value, nor by
    what it has computed from one.
*/
using Silence = std::shared_ptr<const std::atomic<bool>>;

/**
    A run that only reads a program (preview, verification, conversion): built-in functions change nothing outside.
*/
struct DryRun
{
    /** Takes the place of the scope's providers; without it their names can be read, not written. */
    SymbolProvider* state = nullptr;
    /** Answers for units and positions in place of the evaluator's services. */
    ExprServices* services = nullptr;
    /** The variables that the run has set, which only the run sees. When null, they are dropped after each text. */
    Variables* variables = nullptr;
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
    void SetValue (const std::string& name, bool useProviders, double value, const Silence& silence = {});
    /** Sets a variable to a value that the text of this thread has computed. */
    void Assign (const std::string& name, double value);
    void Clear();

    /** Only while the scope is set up, before other threads use it. The provider must outlive the scope's use. */
    void AddProvider (SymbolProvider* provider);

    /** What built-in functions reach outside the language; null: nothing. */
    void SetServices (ExprServices* newServices) { services = newServices; }
    ExprServices* GetServices() const { return services; }

    bool IsDry() const { return dry; }

private:
    SymbolProvider* FindProvider (const std::string& name) const;

    std::mutex mutex;
    Variables variables;
    std::unordered_map<std::string, Silence> silences;
    std::vector<SymbolProvider*> providers;

    ExprServices* services = nullptr;
    Scope* base = nullptr;
    Variables* own = &variables; // where this scope writes
    SymbolProvider* state = nullptr;
    bool dry = false;
};

} // namespace ExpressionUtils
} // namespace Kestrovan
