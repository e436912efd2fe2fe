/*
 * Defines the nodes from which a statement's tree is built, and the rules by which they compute.
 * Only constants and texts carry a result of their own; the GetValue of an operator or a name is
 * the inherited 0, so a node has to be evaluated before its number is read. Binary operators
 * supply Apply, and BinaryTerm does the walking for them. An unset number travels through the tree
 * as NaN, and each operator decides what becomes of it.
 */
#pragma once

#include "expr/Value.h"

#include <vector>

// The nodes of a statement. Every result is a new constant, or the text term itself.
namespace Kestrovan
{
namespace ExpressionUtils
{

class ExprServices;

/** Numbers nearer to zero than this are false. */
constexpr double falseLimit = 1e-13;

// The sign doesn't matter: -1e-14 is false as well. NaN fails the comparison and so counts as
// true.
inline bool IsFalse (double value)
{
    return std::abs (value) < falseLimit;
}

/** The deepest nesting of calls that is evaluated. */
constexpr int maxCallDepth = 256;
// Depth 256 still passes; 257 throws an ErrorException.
void CheckDepth (int depth);

TermRef MakeConstant (double value = 0.0);
TermRef MakeAdd (const TermRef& left, const TermRef& right);
TermRef MakeSubtract (const TermRef& left, const TermRef& right);
TermRef MakeMultiply (const TermRef& left, const TermRef& right);
TermRef MakeDivide (const TermRef& left, const TermRef& right);
// Needs a term, not an empty handle. The term itself chooses the form: the constant 3 becomes the
// constant -3, a Negate gives back its operand, and a name is wrapped in a new Negate.
TermRef MakeNegated (const TermRef& term);

/** A term by itself: no name in it has a value. Throws what the term does. */
double EvaluateConstant (const TermRef& term);

// A number that is its own result. Its negations are computed at once, so no Negate or LogicNot
// node is put around a constant.
class ConstantTerm : public Term
{
public:
    explicit ConstantTerm (double v) : value (v) {}

    // The value never changes, so a further handle to the same term is enough and nothing is
    // allocated.
    TermRef Evaluate (Scope&, int) override { return this; }
    double GetValue() override { return value; }
    TermRef Negated() override { return MakeConstant (-value); }
    TermRef LogicalNot() override { return MakeConstant (IsFalse (value) ? 1.0 : 0.0); }

private:
    double value;
};

// A text that is its own result. Where a number is wanted it acts like an unset variable, with NaN
// as its value, so adding 5 to it gives 5.
class StringTerm : public Term
{
public:
    explicit StringTerm (std::string t) : text (std::move (t)) {}

    TermRef Evaluate (Scope&, int) override { return this; }
    double GetValue() override { return std::numeric_limits<double>::quiet_NaN(); }
    std::string GetString() override { return text; }
    Value GetResult() override { return {Value::String, GetValue(), text}; }
    // A text has no sign, so its negation is a new term with the same text.
    TermRef Negated() override { return new StringTerm (text); }

private:
    std::string text;
};

// A variable by name, looked up anew at each evaluation, so one tree gives different results as
// the scope changes. Assign uses GetName to learn where to write.
class SymbolTerm : public Term
{
public:
    explicit SymbolTerm (std::string n) : name (std::move (n)) {}

    TermRef Evaluate (Scope& scope, int depth) override;
    std::string GetName() override { return name; }

private:
    std::string name;
};

// A call with its arguments kept as terms, in the order in which they were added. Its precedence
// is the inherited 0, so a call at the left end of a chain of operators ends that chain.
class FunctionTerm : public Term
{
public:
    /** The context is the text result of the run, where text-producing functions write. */
    FunctionTerm (std::string n, void* c) : name (std::move (n)), context (c) {}

    // For the time of building; once a tree is in use, its terms are not to change.
    void AddArgument (TermRef argument) { args.push_back (std::move (argument)); }
    /** As far as its arguments tell before it runs. */
    bool MayStop (ExprServices& services) const;
    /** Numbers and texts: there is nothing to compute. */
    bool HasPlainArguments() const;

    TermRef Evaluate (Scope& scope, int depth) override;
    std::string GetName() override { return name; }

private:
    double If (Scope& scope, int depth);
    double For (Scope& scope, int depth);
    double Exec (Scope& scope, int depth);
    double Call (Scope& scope, int depth);

    std::string name;
    std::vector<TermRef> args;
    // A bare pointer that the term does not own: what it points to must outlive the evaluations
    // that use it.
    void* context;
};

// A sign in front of something that is not constant. Its name is the same as that of Subtract, but
// its precedence of 0 keeps it from being taken for a binary operator.
class Negate : public Term
{
public:
    explicit Negate (TermRef o) : operand (std::move (o)) {}

    TermRef Evaluate (Scope& scope, int depth) override;
    TermRef Negated() override { return operand; }
    std::string GetName() override { return "-"; }

private:
    TermRef operand;
};

class LogicNot : public Term
{
public:
    explicit LogicNot (TermRef o) : operand (std::move (o)) {}

    TermRef Evaluate (Scope& scope, int depth) override;
    // Negating twice gives back the operand with its own number: for x = 5 the result is 5, not 1,
    // which is equally true.
    TermRef LogicalNot() override { return operand; }
    std::string GetName() override { return "!"; }

private:
    TermRef operand;
};

/** An operator between two terms. Both sides are always evaluated, the right one first. */
class BinaryTerm : public Term
{
public:
    BinaryTerm (TermRef l, TermRef r) : left (std::move (l)), right (std::move (r)) {}
    ~BinaryTerm() override;

    TermRef Evaluate (Scope& scope, int depth) override;
    virtual double Apply (double leftValue, double rightValue) = 0;

protected:
    // The destructor empties left step by step, so a long chain should grow on that side; one on
    // the right is released recursively.
    TermRef left, right;

private:
    /** The left side when it is an operator of this kind too, as in a + b + c. */
    BinaryTerm* LeftOperator() const;
};

// In a tree that leans to the left, 2 ^ 3 ^ 2 is computed as (2 ^ 3) ^ 2 = 64.
class Power : public BinaryTerm
{
public:
    using BinaryTerm::BinaryTerm;
    int GetPrecedence() override { return 1; }
    std::string GetName() override { return "^"; }
    double Apply (double a, double b) override { return std::pow (a, b); }
};

class Multiply : public BinaryTerm
{
public:
    using BinaryTerm::BinaryTerm;
    int GetPrecedence() override { return 2; }
    std::string GetName() override { return "*"; }
    double Apply (double a, double b) override { return a * b; }
};

// Division by zero throws nothing: 1 / 0 is infinite and 0 / 0 is NaN. As the left side of an Add,
// either one is then left out like an unset variable.
class Divide : public BinaryTerm
{
public:
    using BinaryTerm::BinaryTerm;
    int GetPrecedence() override { return 2; }
    std::string GetName() override { return "/"; }
    double Apply (double a, double b) override { return a / b; }
};

/** A left side without value is left out: so counters and sums start by themselves. */
class Add : public BinaryTerm
{
public:
    using BinaryTerm::BinaryTerm;
    int GetPrecedence() override { return 3; }
    std::string GetName() override { return "+"; }
    // With x unset, x + 1 is 1, and the next round gives 2. A right side that is NaN still makes
    // the sum NaN.
    double Apply (double a, double b) override { return std::isfinite (a) ? a + b : b; }
};

class Subtract : public BinaryTerm
{
public:
    using BinaryTerm::BinaryTerm;
    int GetPrecedence() override { return 3; }
    std::string GetName() override { return "-"; }
    double Apply (double a, double b) override { return std::isfinite (a) ? a - b : b; }
};

// Compares exactly, without the tolerance of IsEqual. With NaN on either side the result is 0, as
// for the other three order comparisons.
class GreaterThan : public BinaryTerm
{
public:
    using BinaryTerm::BinaryTerm;
    int GetPrecedence() override { return 4; }
    std::string GetName() override { return ">"; }
    double Apply (double a, double b) override { return a > b ? 1.0 : 0.0; }
};

class GreaterThanOrEqual : public BinaryTerm
{
public:
    using BinaryTerm::BinaryTerm;
    int GetPrecedence() override { return 4; }
    std::string GetName() override { return ">="; }
    double Apply (double a, double b) override { return a >= b ? 1.0 : 0.0; }
};

class LessThan : public BinaryTerm
{
public:
    using BinaryTerm::BinaryTerm;
    int GetPrecedence() override { return 4; }
    std::string GetName() override { return "<"; }
    double Apply (double a, double b) override { return a < b ? 1.0 : 0.0; }
};

class LessThanOrEqual : public BinaryTerm
{
public:
    using BinaryTerm::BinaryTerm;
    int GetPrecedence() override { return 4; }
    std::string GetName() override { return "<="; }
    double Apply (double a, double b) override { return a <= b ? 1.0 : 0.0; }
};

// The first test is needed for infinities, whose difference is NaN and would fail the second. NaN
// equals nothing, itself included.
inline bool IsEqual (double a, double b)
{
    return a == b || std::abs (b - a) < falseLimit;
}

class Equal : public BinaryTerm
{
public:
    using BinaryTerm::BinaryTerm;
    int GetPrecedence() override { return 5; }
    std::string GetName() override { return "=="; }
    double Apply (double a, double b) override { return IsEqual (a, b) ? 1.0 : 0.0; }
};

// The exact opposite of Equal, so an unset variable differs from every number and the result is 1.
class NotEqual : public BinaryTerm
{
public:
    using BinaryTerm::BinaryTerm;
    int GetPrecedence() override { return 5; }
    std::string GetName() override { return "!="; }
    double Apply (double a, double b) override { return IsEqual (a, b) ? 0.0 : 1.0; }
};

// NaN counts as true here, so an unset variable together with 1 gives 1. It shares precedence 6
// with LogicOr, so neither of them binds tighter than the other.
class LogicAnd : public BinaryTerm
{
public:
    using BinaryTerm::BinaryTerm;
    int GetPrecedence() override { return 6; }
    std::string GetName() override { return "&&"; }
    double Apply (double a, double b) override { return IsFalse (a) || IsFalse (b) ? 0.0 : 1.0; }
};

class LogicOr : public BinaryTerm
{
public:
    using BinaryTerm::BinaryTerm;
    int GetPrecedence() override { return 6; }
    std::string GetName() override { return "||"; }
    double Apply (double a, double b) override { return IsFalse (a) && IsFalse (b) ? 0.0 : 1.0; }
};

/** name = value, itself a term with that value. */
class Assign : public BinaryTerm
{
public:
    using BinaryTerm::BinaryTerm;
    TermRef Evaluate (Scope& scope, int depth) override;
    // Must stay outside 1 to 6, or LeftOperator would draw an assignment into a chain and call the
    // Apply below, which writes no variable.
    int GetPrecedence() override { return 10; }
    std::string GetName() override { return "="; }
    double Apply (double, double) override { return 0.0; }
};

} // namespace ExpressionUtils
} // namespace Kestrovan
