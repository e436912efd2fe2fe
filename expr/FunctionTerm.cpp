/*
 * Evaluates a function call inside an expression. The three forms "if", "for" and "exec" are
 * matched first, in any letter case, and evaluate their own argument terms, so a branch not taken
 * has no side effects. Any other name goes to the table of built-in functions with its arguments
 * already computed. Each level of calls passes depth + 1 on, which lets the depth check see how
 * far calls are nested.
 */
#include "expr/Functions.h"
#include "expr/Terms.h"

#include "core/StringUtils.h"

namespace Kestrovan
{
namespace ExpressionUtils
{

namespace
{
constexpr double conditionLimit = 1e-6;
constexpr int maxLoopPasses = 100;

double EvaluateNumber (const TermRef& term, Scope& scope, int depth)
{
    return term->Evaluate (scope, depth)->GetValue();
}
}

// The arguments of these three are evaluated selectively or repeatedly; every other function gets its arguments' values.
TermRef FunctionTerm::Evaluate (Scope& scope, int depth)
{
    CheckDepth (depth);
    if (compareNoCase (name, "if") == 0)
        return MakeConstant (If (scope, depth + 1));
    if (compareNoCase (name, "for") == 0)
        return MakeConstant (For (scope, depth + 1));
    if (compareNoCase (name, "exec") == 0)
        return MakeConstant (Exec (scope, depth + 1));
    return MakeConstant (Call (scope, depth + 1));
}

// Computes nothing: an argument with a name gets a default Value in its place, which keeps the
// count and positions of the others as in the call.
bool FunctionTerm::MayStop (ExprServices& services) const
{
    std::vector<Value> values; // without a number where it has to be computed
    for (const auto& argument : args)
        values.push_back (argument->GetName().empty() ? argument->GetResult() : Value());
    return FunctionStops (name, values, services);
}

bool FunctionTerm::HasPlainArguments() const
{
    return std::all_of (args.begin(), args.end(),
                        [] (const TermRef& argument) {
                            return dynamic_cast<const ConstantTerm*> (&*argument) != nullptr ||
                                   dynamic_cast<const StringTerm*> (&*argument) != nullptr;
                        });
}

double FunctionTerm::If (Scope& scope, int depth)
{
    if (args.size() != 2 && args.size() != 3)
        throw ErrorException ("Function 'if' expects 2 or 3 parameters.");

    const double condition = EvaluateNumber (args[0], scope, depth);
    // NaN counts as true, as does -1; 0.0000005 is below the limit and counts as false.
    if (std::abs (condition) >= conditionLimit || std::isnan (condition))
        return EvaluateNumber (args[1], scope, depth);
    return args.size() == 3 ? EvaluateNumber (args[2], scope, depth) : 0.0;
}

double FunctionTerm::For (Scope& scope, int depth)
{
    if (args.size() != 4)
        throw ErrorException ("Function 'for' expects 4 parameters.");

    EvaluateNumber (args[0], scope, depth);
    double result = 0.0;
    // The condition is rounded, so 0.5 goes on and 0.4 ends the loop. Each pass runs the body,
    // args[3], before the step, args[2].
    for (int pass = 1; RoundToInt (EvaluateNumber (args[1], scope, depth)) >= 1; ++pass)
    {
        result = EvaluateNumber (args[3], scope, depth);
        EvaluateNumber (args[2], scope, depth);
        if (pass == maxLoopPasses)
            throw ErrorException ("Function 'for' exceeded limit.");
    }
    return result;
}

double FunctionTerm::Exec (Scope& scope, int depth)
{
    double result = 0.0;
    for (const auto& argument : args)
        result = EvaluateNumber (argument, scope, depth);
    return result;
}

double FunctionTerm::Call (Scope& scope, int depth)
{
    std::vector<Value> values;
    values.reserve (args.size());
    for (const auto& argument : args)
        values.push_back (argument->Evaluate (scope, depth)->GetResult());
    // The cast is unchecked, so a context that is set must point to a std::string.
    return CallFunction (*this, scope, name, values, static_cast<std::string*> (context));
}

} // namespace ExpressionUtils
} // namespace Kestrovan
