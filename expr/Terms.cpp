/*
 * Evaluates trees of terms against a Scope and builds their nodes. Evaluate returns a term that
 * holds the result, from which the caller takes the number with GetValue. Operators pass the depth
 * on unchanged, while names and assignments check it first. Chains of operators that lean to the
 * left are both evaluated and released in loops.
 */
#include "expr/Terms.h"

#include "expr/Scope.h"

namespace Kestrovan
{
namespace ExpressionUtils
{

std::string Term::GetString()
{
    return std::to_string (GetValue());
}

Value Term::GetResult()
{
    return {Value::Number, GetValue(), {}};
}

TermRef Term::Negated()
{
    // The count lives in the term itself, so a new handle can be made from this. The term must
    // already be held by a handle, or it would be deleted together with the new node.
    return new Negate (this);
}

TermRef Term::LogicalNot()
{
    return new LogicNot (this);
}

TermRef MakeConstant (double value)
{
    return new ConstantTerm (value);
}

TermRef MakeAdd (const TermRef& left, const TermRef& right)
{
    return new Add (left, right);
}

TermRef MakeSubtract (const TermRef& left, const TermRef& right)
{
    return new Subtract (left, right);
}

TermRef MakeMultiply (const TermRef& left, const TermRef& right)
{
    return new Multiply (left, right);
}

TermRef MakeDivide (const TermRef& left, const TermRef& right)
{
    return new Divide (left, right);
}

TermRef MakeNegated (const TermRef& term)
{
    return term->Negated();
}

double EvaluateConstant (const TermRef& term)
{
    Scope empty;
    return term->Evaluate (empty, 0)->GetValue();
}

void CheckDepth (int depth)
{
    if (depth > maxCallDepth)
        throw ErrorException ("Recursive symbol references");
}

TermRef SymbolTerm::Evaluate (Scope& scope, int depth)
{
    CheckDepth (depth);
    return MakeConstant (scope.GetValue (name));
}

TermRef Negate::Evaluate (Scope& scope, int depth)
{
    return MakeConstant (-operand->Evaluate (scope, depth)->GetValue());
}

TermRef LogicNot::Evaluate (Scope& scope, int depth)
{
    // NaN is not below the limit, so the negation of an unset variable is 0.
    return MakeConstant (IsFalse (operand->Evaluate (scope, depth)->GetValue()) ? 1.0 : 0.0);
}

BinaryTerm* BinaryTerm::LeftOperator() const
{
    // The cast relies on 1 to 6 being the precedence of binary operators alone. Assign, with 10,
    // stays out, since its work is done in Evaluate and not in Apply.
    const int precedence = left ? left->GetPrecedence() : 0;
    return precedence >= 1 && precedence <= 6 ? static_cast<BinaryTerm*> (left.get()) : nullptr;
}

// A long chain such as a + b + c + ... leans to the left, one level for each operand. Evaluating and releasing it in a loop
// keeps the stack flat.
TermRef BinaryTerm::Evaluate (Scope& scope, int depth)
{
    double rightValue = right->Evaluate (scope, depth)->GetValue();
    BinaryTerm* node = LeftOperator();
    if (node == nullptr)
        return MakeConstant (Apply (left->Evaluate (scope, depth)->GetValue(), rightValue));

    std::vector<std::pair<BinaryTerm*, double>> chain{{this, rightValue}};
    for (BinaryTerm* next = node; next != nullptr; next = next->LeftOperator())
    {
        node = next;
        chain.emplace_back (node, node->right->Evaluate (scope, depth)->GetValue());
    }

    double value = node->left->Evaluate (scope, depth)->GetValue();
    // For 10 - 3 - 2 the chain holds 2, then 3. Walked backwards it gives 10 - 3 = 7, then 7 - 2 =
    // 5.
    for (auto i = chain.rbegin(); i != chain.rend(); ++i)
        value = i->first->Apply (value, i->second);
    return MakeConstant (value);
}

BinaryTerm::~BinaryTerm()
{
    // A count of 1 means that nobody else holds the node, so it may be taken apart. Once its left
    // side is moved out, deleting it no longer recurses down the chain.
    while (left && left->count == 1)
    {
        BinaryTerm* node = LeftOperator();
        if (node == nullptr)
            break;
        TermRef next = std::move (node->left);
        left = std::move (next);
    }
}

TermRef Assign::Evaluate (Scope& scope, int depth)
{
    CheckDepth (depth);
    const double value = right->Evaluate (scope, depth)->GetValue();
    // The left side gives its name and is not evaluated, so a variable without a value can be
    // assigned.
    scope.Assign (left->GetName(), value);
    return MakeConstant (value);
}

} // namespace ExpressionUtils
} // namespace Kestrovan
