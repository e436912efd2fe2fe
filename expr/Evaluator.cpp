/*
 * Runs texts of ";"-separated statements, either parsed on the way or parsed once into a
 * ParsedText for many runs. Both kinds of Execute nest the same two wrappers, RunGuarded around
 * WithScope, and hand each statement to a Run, which evaluates it in the chosen scope and tells
 * the callback. Calls write their text into a string whose address went to the parser, so that
 * string must outlive the terms. During a run, a thread-local pointer tells the function calls
 * which RepeatedText they belong to, if any.
 */
#include "expr/Evaluator.h"

#include "expr/Parser.h"
#include "expr/RepeatedText.h"
#include "expr/Terms.h"

#include "core/Permission.h"
#include "core/StringUtils.h"
#include "core/TextConvert.h"

namespace Kestrovan
{
namespace ExpressionUtils
{

namespace
{
// Ends the text in ";" so that the last statement is closed like the others: "a" becomes "a;",
// "a;" stays as it is, and an empty text becomes ";".
std::string PrepareText (const std::string& text)
{
    std::string prepared = trimCopy (text);
    // The empty test has to come first, since back() must not be called on an empty string.
    if (prepared.empty() || prepared.back() != ';')
        prepared += ';';
    return prepared;
}

/** One run of a text: reports each statement, and stops at the first error. */
struct Run
{
    bool Statement (const TermRef& term, const std::string& statementText, const std::string& parseError)
    {
        // A parse error takes the place of the evaluation; the term is not used in that case.
        errorText = parseError;
        if (errorText.empty())
            result = EvaluateTerm (term, scope, errorText);
        if (! errorText.empty())
        {
            // After a parse error, result would still hold the number of the statement before: in
            // "2; )" the first gives 2, but the failed run must give 0.
            result = 0.0;
            if (callback != nullptr)
                callback->OnError (statementText, errorText);
            return false;
        }
        if (callback != nullptr)
            callback->OnResult (statementText, textResult, result);
        return true;
    }

    Scope& scope;
    Callback* callback;
    const std::string& textResult;
    double& result;
    std::string& errorText;
};

thread_local RepeatedText* textOfThread = nullptr;

/** What a callback throws ends the run without a word. */
template <typename Function>
bool RunGuarded (double& result, std::string& errorText, RepeatedText* repeated, Function function)
{
    errorText.clear();
    // Puts the previous pointer back on leaving, so a text that is run from inside another hides
    // the outer one only while it lasts.
    const juce::ScopedValueSetter<RepeatedText*> setter (textOfThread, repeated);
    bool done = false;
    try
    {
        const Permission::Scope scope (Permission::Share()); // one for the whole text, also after a stop of its own
        done = function();
    }
    catch (...)
    {
    }
    // Reached after a failed statement and after a throw alike. When OnResult throws, result still
    // holds that statement's number and errorText is empty, so callers must go by the return
    // value.
    if (! done)
        result = 0.0;
    return done;
}

/** The scope that a run sees: the evaluator's own, or that of a dry run. */
template <typename Function>
bool WithScope (Scope& scope, const DryRun* dryRun, Function function)
{
    if (dryRun == nullptr)
        return function (scope);
    Scope dryScope (scope, *dryRun);
    return function (dryScope);
}
}

RepeatedText* RepeatedText::Current()
{
    return textOfThread;
}

// Doesn't touch errorText on success, so it must be empty on entry for the caller to tell success
// from failure.
double EvaluateTerm (const TermRef& term, Scope& scope, std::string& errorText)
{
    try
    {
        return term->Evaluate (scope, 0)->GetValue();
    }
    catch (const ErrorException& e)
    {
        errorText = e.message;
    }
    catch (...)
    {
        errorText = "Unknown error!";
    }
    return 0.0;
}

ParsedText::ParsedText (const std::string& text)
{
    // The parser gets the address of a member, so the object must stay in place as long as its
    // terms are used.
    ParseState state (PrepareText (text), &textResult);
    do
    {
        Statement statement;
        statement.term = ParseStatement (state, statement.text, statement.error);
        // A statement that fails to parse is kept as the last one: a run first carries out those
        // before it, then reports the stored error.
        statements.push_back (std::move (statement));
    } while (! state.AtEnd() && statements.back().error.empty());
    waits = state.waits;
    moves = state.moves;
    calls = std::move (state.calls);
}

bool ParsedText::CallsJog() const
{
    return std::any_of (calls.begin(), calls.end(), [] (const TermRef& call) { return compareNoCase (call->GetName(), "jog") == 0; });
}

// One statement that isn't a call which may stop the machine is enough for false, as is a parse
// error.
bool OnlyStops (const std::string& text, ExprServices& services)
{
    ParseState state (PrepareText (text), nullptr);
    do
    {
        std::string statement, error;
        const TermRef term = ParseStatement (state, statement, error);
        const auto* call = term ? dynamic_cast<const FunctionTerm*> (&*term) : nullptr;
        if (call == nullptr || ! error.empty() || ! call->HasPlainArguments() || ! call->MayStop (services))
            return false;
    } while (! state.AtEnd());
    return true;
}

bool Evaluator::Execute (const std::string& text, double& result, std::string& errorText, Callback* receiver,
                         const DryRun* dryRun)
{
    return RunGuarded (result, errorText, nullptr,
                       [&]
                       {
                           return WithScope (
                               scope, dryRun,
                               [&] (Scope& runScope)
                               {
                                   std::string textResult, statementText, parseError;
                                   Run run{runScope, receiver != nullptr ? receiver : callback, textResult, result, errorText};
                                   ParseState state (PrepareText (text), &textResult);
                                   while (! state.AtEnd())
                                   {
                                       // Each statement is parsed just before it runs, so a syntax
                                       // error in the second is found after the first has taken
                                       // effect.
                                       const TermRef term = ParseStatement (state, statementText, parseError);
                                       if (! run.Statement (term, statementText, parseError))
                                           return false;
                                   }
                                   return true;
                               });
                       });
}

bool Evaluator::Execute (ParsedText& text, double& result, std::string& errorText, Callback* receiver, const DryRun* dryRun)
{
    return RunGuarded (
        result, errorText, text.repeated,
        [&]
        {
            return WithScope (
                scope, dryRun,
                [&] (Scope& runScope)
                {
                    // The string belongs to the ParsedText and outlives a run; without this the
                    // text of the previous run would be reported again.
                    text.textResult.clear();
                    Run run{runScope, receiver != nullptr ? receiver : callback, text.textResult, result, errorText};
                    for (const auto& statement : text.statements)
                        if (! run.Statement (statement.term, statement.text, statement.error))
                            return false;
                    return true;
                });
        });
}

bool Evaluator::Evaluate (const std::string& text, double& result, Callback* receiver, const DryRun* dryRun)
{
    // The message is dropped here; only the callback gets to know it.
    std::string errorText;
    return Execute (text, result, errorText, receiver, dryRun);
}

bool Evaluator::Evaluate (ParsedText& text, double& result, Callback* receiver, const DryRun* dryRun)
{
    std::string errorText;
    return Execute (text, result, errorText, receiver, dryRun);
}

bool Evaluator::ExecuteW (const std::wstring& text, double& result, std::string& errorText, Callback* receiver)
{
    return Execute (wideToUtf8 (text), result, errorText, receiver);
}

bool Evaluator::EvaluateW (const std::wstring& text, double& result, Callback* receiver)
{
    return Evaluate (wideToUtf8 (text), result, receiver);
}

bool Evaluator::GetVariable (const std::string& name, double& value)
{
    try
    {
        // When the read throws, the assignment doesn't happen and value keeps what it held.
        value = scope.GetValue (name);
        return true;
    }
    catch (...)
    {
        return false;
    }
}

} // namespace ExpressionUtils
} // namespace Kestrovan
