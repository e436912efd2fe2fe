#pragma once

#include <exception>
#include <limits>
#include <string>
#include <utility>

namespace Kestrovan
{

/** The one exception of the expression language; the evaluator turns it into error text. */
class ErrorException : public std::exception
{
public:
    explicit ErrorException (std::string text) : message (std::move (text)) {}
    const char* what() const noexcept override { return message.c_str(); }

    std::string message;
};

/** Counts its handles. A term tree belongs to one thread, so the count is a plain integer. */
class RefCnt
{
public:
    virtual ~RefCnt() = default;

    int count = 0;
};

namespace ExpressionUtils
{

class Scope;
class Term;

/** A term's result as a built-in function receives it. An unset number is NaN. */
struct Value
{
    enum Kind
    {
        Number = 1,
        String = 2
    };

    int kind = Number;
    double number = std::numeric_limits<double>::quiet_NaN();
    std::string text;
};

/** Owning handle of a term. */
class TermRef
{
public:
    TermRef() = default;
    TermRef (Term* newTerm);
    TermRef (const TermRef& other);
    TermRef (TermRef&& other) noexcept : term (std::exchange (other.term, nullptr)) {}
    ~TermRef();

    TermRef& operator= (TermRef other) noexcept
    {
        swap (other);
        return *this;
    }

    void swap (TermRef& other) noexcept { std::swap (term, other.term); }

    Term* get() const { return term; }
    Term* operator->() const { return term; }
    Term& operator*() const { return *term; }
    explicit operator bool() const { return term != nullptr; }

private:
    Term* term = nullptr;
};

/** One node of a parsed statement; immutable once built. The concrete terms are in Terms.h. */
class Term : public RefCnt
{
public:
    virtual TermRef Evaluate (Scope& scope, int depth) = 0;
    virtual double GetValue() { return 0.0; }
    virtual std::string GetString();
    virtual Value GetResult();
    /** Binding strength of an operator, 1 the tightest; 0 for everything else. */
    virtual int GetPrecedence() { return 0; }
    virtual TermRef Negated();
    virtual TermRef LogicalNot();
    virtual std::string GetName() { return {}; }
};

inline TermRef::TermRef (Term* newTerm) : term (newTerm)
{
    if (term != nullptr)
        ++term->count;
}

inline TermRef::TermRef (const TermRef& other) : TermRef (other.term) {}

inline TermRef::~TermRef()
{
    if (term != nullptr && --term->count == 0)
        delete term;
}

} // namespace ExpressionUtils
} // namespace Kestrovan
