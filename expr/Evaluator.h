#pragma once

#include "expr/Scope.h"
#include "expr/Value.h"

#include <memory>
#include <string>
#include <vector>

namespace Kestrovan
{
namespace ExpressionUtils
{

/** Is told the result of every statement, on the thread that runs the text. */
class Callback
{
public:
    /** After each statement that succeeded. The text result is that of the last text-producing function of the run so far. */
    virtual void OnResult (const std::string& statementText, const std::string& textResult, double number) = 0;
    /** Once, for the statement that failed. */
    virtual void OnError (const std::string& statementText, const std::string& message) = 0;

protected:
    ~Callback() = default;
};

/** Reports nothing. */
struct SilentCallback : Callback
{
    void OnResult (const std::string&, const std::string&, double) override {}
    void OnError (const std::string&, const std::string&) override {}
};

class RepeatedText;

/** A text parsed once, for callers that run the same text again and again. One thread at a time may run it. */
class ParsedText
{
public:
    explicit ParsedText (const std::string& text);

    ParsedText (const ParsedText&) = delete;
    ParsedText& operator= (const ParsedText&) = delete;

    /** Running it may take longer than a machine in motion can go on without new positions. */
    bool MayWait() const { return waits; }
    bool CallsJog() const { return jogs; }

private:
    friend class Evaluator;
    friend class RepeatedText;

    struct Statement
    {
        TermRef term;
        std::string text;
        std::string error;
    };

    std::vector<Statement> statements;
    bool waits = false;
    bool jogs = false;
    RepeatedText* repeated = nullptr; // the one that holds this text, if any
    /** The calls in the statements write their text here. */
    std::string textResult;
};

/** Runs texts of statements separated by ";". Several threads may use one evaluator at once. */
class Evaluator
{
public:
    /** Without services the built-in functions reach nothing outside; the display unit is then the millimetre. */
    explicit Evaluator (ExprServices* services = nullptr) { scope.SetServices (services); }

    /** False at the first error; the result is then 0. Without a callback, that of SetCallback is told. */
    bool Execute (const std::string& text, double& result, std::string& errorText, Callback* callback = nullptr,
                  const DryRun* dryRun = nullptr);
    bool Evaluate (const std::string& text, double& result, Callback* callback = nullptr, const DryRun* dryRun = nullptr);

    bool ExecuteW (const std::wstring& text, double& result, std::string& errorText, Callback* callback = nullptr);
    bool EvaluateW (const std::wstring& text, double& result, Callback* callback = nullptr);

    bool Execute (ParsedText& text, double& result, std::string& errorText, Callback* callback = nullptr,
                  const DryRun* dryRun = nullptr);
    bool Evaluate (ParsedText& text, double& result, Callback* callback = nullptr, const DryRun* dryRun = nullptr);

    /** NaN for a name without a value; false only when reading fails. */
    bool GetVariable (const std::string& name, double& value);
    /** With useProviders a provider that owns the name takes the value, else the evaluator's own variable. */
    void SetVariable (const std::string& name, bool useProviders, double value, const Silence& silence = {})
    {
        scope.SetValue (name, useProviders, value, silence);
    }
    void ClearVariables() { scope.Clear(); }

    /** These three only while the evaluator is set up, before other threads use it. */
    void AddSymbolProvider (SymbolProvider* provider) { scope.AddProvider (provider); }
    void SetCallback (Callback* newCallback) { callback = newCallback; }
    void SetServices (ExprServices* services) { scope.SetServices (services); }
    ExprServices* GetServices() const { return scope.GetServices(); }

private:
    Scope scope;
    Callback* callback = nullptr;
};

/** Runs one parsed statement; a failure gives 0 and an error text. */
double EvaluateTerm (const TermRef& term, Scope& scope, std::string& errorText);

} // namespace ExpressionUtils
} // namespace Kestrovan
