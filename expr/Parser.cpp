/*
 * Turns the text of a ParseState into trees of terms, one statement for each call of
 * ParseStatement. The Parser works by recursive descent: loose operators call the functions for
 * tighter ones, and the shared position moves on as characters are consumed. A step that finds
 * nothing returns an empty term, and the caller decides whether that is an error. The first
 * message stored in the state wins, so the innermost cause is the one reported.
 */
#include "expr/Parser.h"

#include "expr/Functions.h"
#include "expr/Terms.h"

#include "core/NumberText.h"
#include "core/StringUtils.h"

namespace Kestrovan
{
namespace ExpressionUtils
{

namespace
{
/** Deeper than calls can be evaluated, and shallow enough for the stack of any thread. */
constexpr int maxNesting = 1000;

// clang-format off
bool IsSpace (char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }
bool IsDigit (char c) { return c >= '0' && c <= '9'; }
bool IsLetter (char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
bool IsNameStart (char c) { return IsLetter (c) || c == '_' || c == '.'; }
// A "|" may stand inside a name, so "a || b" needs the space before its operator. A dot may only
// begin a name.
bool IsNamePart (char c) { return IsLetter (c) || IsDigit (c) || c == '_' || c == '|'; }
bool IsQuote (char c) { return c == '"' || c == '\'' || c == '`'; }
// clang-format on

std::string Quoted (const std::string& text)
{
    return '"' + text + '"';
}

/** One level of the grammar is one function, from the loosest (Expression) to the tightest (Primary):

        Expression  sum  { ==, !=, <, <=, >, >=, &&, ||  sum }
        Sum         product  { +, -  product }
        Product     power  { *, /  power }
        PowerChain  unary  { ^  unary }
        Unary       +, -, ! unary | primary
        Primary     ( expression ) | "text" | number | name | name = expression | name (expression, ...)

    All chains lean to the left. A failed step returns no term and leaves the input where it stopped. */
class Parser
{
public:
    // The parser holds a reference, so the state must outlive it; position and flags stay in the
    // state for the next statement.
    explicit Parser (ParseState& s) : state (s) {}

    TermRef Expression() { return CompareChain (Sum()); }

    /** What may follow a statement's leading name: comparisons only. */
    TermRef CompareChain (TermRef left);
    TermRef ParseName();

    void SkipSpace();
    bool Consume (char c);
    // Past the end this gives '\0', which matches no operator, name or space, so callers may look
    // ahead without testing the length.
    char Peek (size_t offset = 0) const
    {
        const size_t i = state.position + offset;
        return i < state.input.size() ? state.input[i] : '\0';
    }
    TermRef Fail (const std::string& message);

private:
    enum class Compare
    {
        None,
        Equal,
        NotEqual,
        Less,
        LessOrEqual,
        Greater,
        GreaterOrEqual,
        And,
        Or
    };

    Compare ConsumeCompare();
    static TermRef MakeCompare (Compare compare, TermRef left, TermRef right);

    TermRef Sum();
    TermRef Product();
    TermRef PowerChain();
    TermRef Unary();
    TermRef Primary();
    TermRef Parenthesis();
    TermRef Text();
    TermRef Number();
    TermRef Call (const std::string& name);

    bool ConsumeName (std::string& name);
    bool IsNandCall() const;

    ParseState& state;
};

void Parser::SkipSpace()
{
    while (! state.AtEnd() && IsSpace (Peek()))
        ++state.position;
}

// Leading spaces are skipped even when the character doesn't match, so a failed try may still move
// the position.
bool Parser::Consume (char c)
{
    SkipSpace();
    if (state.AtEnd() || Peek() != c)
        return false;
    ++state.position;
    return true;
}

// Callers add a general message while the failure travels upwards; it is ignored when a deeper
// step has already given a more exact one.
TermRef Parser::Fail (const std::string& message)
{
    if (state.error.empty())
        state.error = message;
    return {};
}

// Two-character operators are tested along with their first character, so "<=" isn't read as "<"
// with a stray "=". A single "=", "!", "&" or "|" is left unread.
Parser::Compare Parser::ConsumeCompare()
{
    SkipSpace();
    const char first = Peek(), second = Peek (1);
    auto take = [this] (Compare compare, size_t length)
    {
        state.position += length;
        return compare;
    };

    if (first == '=' && second == '=')
        return take (Compare::Equal, 2);
    if (first == '!' && second == '=')
        return take (Compare::NotEqual, 2);
    if (first == '<')
        return second == '=' ? take (Compare::LessOrEqual, 2) : take (Compare::Less, 1);
    if (first == '>')
        return second == '=' ? take (Compare::GreaterOrEqual, 2) : take (Compare::Greater, 1);
    if (first == '&' && second == '&')
        return take (Compare::And, 2);
    if (first == '|' && second == '|')
        return take (Compare::Or, 2);
    return Compare::None;
}

TermRef Parser::MakeCompare (Compare compare, TermRef left, TermRef right)
{
    switch (compare)
    {
        case Compare::Equal: return new Equal (left, right);
        case Compare::NotEqual: return new NotEqual (left, right);
        case Compare::Less: return new LessThan (left, right);
        case Compare::LessOrEqual: return new LessThanOrEqual (left, right);
        case Compare::Greater: return new GreaterThan (left, right);
        case Compare::GreaterOrEqual: return new GreaterThanOrEqual (left, right);
        case Compare::And: return new LogicAnd (left, right);
        case Compare::Or: return new LogicOr (left, right);
        // CompareChain leaves its loop before it would pass None.
        case Compare::None: break;
    }
    return left;
}

// Comparisons and logic share one level, so "a == 1 && b == 2" is read as ((a == 1) && b) == 2;
// parentheses are needed to compare first. An empty left term is passed back without an error, so
// that the caller can report it.
TermRef Parser::CompareChain (TermRef left)
{
    while (left)
    {
        const Compare compare = ConsumeCompare();
        if (compare == Compare::None)
            break;
        TermRef right = Sum();
        if (! right)
            return Fail ("Expected expression after compare operator");
        left = MakeCompare (compare, std::move (left), std::move (right));
    }
    return left;
}

TermRef Parser::Sum()
{
    TermRef left = Product();
    while (left)
    {
        // A sign after a complete term is taken as an operator here before Unary can see it: "1
        // -2" is a subtraction, while in "1 - -2" the second sign goes to Unary.
        const bool add = Consume ('+');
        if (! add && ! Consume ('-'))
            break;
        TermRef right = Product();
        if (! right)
            return Fail (add ? "Expected expression after \"+\"" : "Expected expression after \"-\"");
        left = add ? MakeAdd (left, right) : MakeSubtract (left, right);
    }
    return left;
}

TermRef Parser::Product()
{
    TermRef left = PowerChain();
    while (left)
    {
        const bool multiply = Consume ('*');
        if (! multiply && ! Consume ('/'))
            break;
        TermRef right = PowerChain();
        if (! right)
            return Fail (multiply ? "Expected expression after \"*\"" : "Expected expression after \"/\"");
        left = multiply ? MakeMultiply (left, right) : MakeDivide (left, right);
    }
    return left;
}

// Both sides are Unary, so a sign binds tighter than the power: "-2^2" gives 4, and "2^-1" is
// allowed. Leaning to the left, "2^3^2" gives 64.
TermRef Parser::PowerChain()
{
    TermRef left = Unary();
    while (left && Consume ('^'))
    {
        TermRef right = Unary();
        if (! right)
            return Fail ("Expected expression after \"^\"");
        left = new Power (left, right);
    }
    return left;
}

TermRef Parser::Unary()
{
    // Every way to nest passes through here.
    if (state.nesting >= maxNesting)
        return Fail ("Expression is nested too deeply");
    // The old depth comes back on every return, failed ones included. Only real nesting adds up; a
    // long sum such as "1 + 1 + 1" stays at the same depth.
    const juce::ScopedValueSetter<int> deeper (state.nesting, state.nesting + 1);

    for (char prefix : {'+', '-', '!'})
    {
        if (! Consume (prefix))
            continue;
        // Calling itself again allows several prefixes in a row, such as "-!x".
        TermRef operand = Unary();
        if (! operand)
            return Fail ("Expected expression after " + Quoted ({prefix}));
        return prefix == '+' ? operand : prefix == '-' ? MakeNegated (operand) : operand->LogicalNot();
    }
    return Primary();
}

TermRef Parser::Primary()
{
    if (TermRef term = Parenthesis())
        return term;
    SkipSpace();
    if (IsQuote (Peek()))
        return Text();
    if (TermRef number = Number())
        return number;
    return ParseName();
}

// Without its closing parenthesis the term is dropped and reading goes on after it.
TermRef Parser::Parenthesis()
{
    if (! Consume ('('))
        return {};
    TermRef inner = Expression();
    return inner && Consume (')') ? inner : TermRef();
}

// Must be called with the position on the opening quote. The same character closes the text, so
// the other two kinds may stand inside it. There are no escapes: "ab" at position 0 gives start 1,
// end 3 and the next position 4.
TermRef Parser::Text()
{
    const size_t start = state.position + 1;
    const size_t end = state.input.find (Peek(), start);
    if (end == std::string::npos)
        return Fail ("Expected quote character");
    state.position = end + 1;
    return new StringTerm (state.input.substr (start, end - start));
}

// A number is tried before a name, so names that begin with "inf" or "nan" can't be read inside an expression; the
// function "nand" can.
TermRef Parser::Number()
{
    if (state.AtEnd() || IsNandCall())
        return {};
    // The pointer looks straight into the input, so the distance to the end pointer is the number
    // of characters read; if it is 0, there was no number.
    const char* start = state.input.c_str() + state.position;
    const char* end = start;
    const double value = strToDouble (start, &end);
    if (end == start)
        return {};
    state.position += static_cast<size_t> (end - start);
    return MakeConstant (value);
}

// Looks ahead without moving the position. Upper and lower case are equal and spaces may precede
// the parenthesis, but "nand" without one is left to the number reader.
bool Parser::IsNandCall() const
{
    static const char name[] = "nand";
    size_t i = 0;
    for (; i < 4; ++i)
        if (std::tolower (static_cast<unsigned char> (Peek (i))) != name[i])
            return false;
    while (IsSpace (Peek (i)))
        ++i;
    return Peek (i) == '(';
}

bool Parser::ConsumeName (std::string& name)
{
    SkipSpace();
    if (! IsNameStart (Peek()))
        return false;
    // The first character is taken without a further test, because a leading dot would not pass as
    // a name part.
    const size_t start = state.position++;
    while (IsNamePart (Peek()))
        ++state.position;
    name = state.input.substr (start, state.position - start);
    return true;
}

TermRef Parser::ParseName()
{
    std::string name;
    if (! ConsumeName (name))
        return {};
    if (Consume ('('))
        return Call (name);

    // Here the second character decides: "x == 1" and "x <= 1" read x, "x = 1" sets it.
    SkipSpace();
    if (Peek (1) == '=' || ! Consume ('='))
        return new SymbolTerm (name);

    // The value takes in the whole rest of the expression: "a = b = 1" sets both, and "2 * x = 1 +
    // 1" sets x to 2 and gives 4.
    TermRef value = Expression();
    if (! value)
        return Fail ("Expected expression after \"=\"");
    return new Assign (new SymbolTerm (name), value);
}

TermRef Parser::Call (const std::string& name)
{
    // ParseStatement doesn't reset this flag, so once set it stays set for the statements that
    // follow in the same state.
    state.waits = state.waits || FunctionWaits (name);
    state.jogs = state.jogs || compareNoCase (name, "jog") == 0;
    auto* function = new FunctionTerm (name, state.context);
    // From here on the reference owns the term, and a failure below releases it. The plain pointer
    // just serves to add arguments.
    TermRef call = function;
    if (Consume (')'))
        return call;

    TermRef argument = Expression();
    if (! argument)
        return Fail ("Expected parameters after " + Quoted (name + " ("));
    function->AddArgument (std::move (argument));

    while (Consume (','))
    {
        argument = Expression();
        if (! argument)
            return Fail ("Expected expression after \",\"");
        function->AddArgument (std::move (argument));
    }
    return Consume (')') ? call : Fail ("Expected \")\"");
}

std::string StatementText (const std::string& consumed)
{
    std::string text = trimCopy (consumed);
    trimRightChar (text, ';');
    // The second trim removes the space that stood before the semicolon: "x = 1 ;" becomes "x =
    // 1".
    trimRight (text);
    return text;
}
}

TermRef ParseStatement (ParseState& state, std::string& statementText, std::string& errorText)
{
    Parser parser (state);
    // The error belongs to one statement and must be cleared first, since Fail would otherwise
    // keep the old message.
    state.error.clear();
    parser.SkipSpace();
    while (parser.Peek() == ';')
        ++state.position;
    parser.SkipSpace();

    statementText.clear();
    errorText.clear();
    if (state.AtEnd())
        return MakeConstant (0.0);

    const size_t start = state.position;
    TermRef term = parser.ParseName();
    // A leading name is tried before a number, so "info = 1" works at the start of a statement.
    // Only comparisons may follow such a name or call: "x + 1" stops at the "+" and ends as a
    // syntax error.
    term = term ? parser.CompareChain (std::move (term)) : parser.Expression();

    if (term)
    {
        const bool ended = parser.Consume (';');
        // Consume has skipped trailing spaces, so the last statement may end without a semicolon.
        if (ended || state.AtEnd())
        {
            statementText = StatementText (state.input.substr (start, state.position - start));
            // A term can come with an error. In "f (1 2" the call fails for want of ")", then
            // Expression reads the 2 up to the end; the message tells that the statement failed.
            errorText = state.error;
            return term;
        }
    }

    statementText = state.input.substr (start);
    // This general message is used only if no step has left a more exact one. The position stays
    // where reading stopped, not at the start of the statement.
    parser.Fail ("Syntax error: " + Quoted (statementText));
    errorText = state.error;
    return {};
}

} // namespace ExpressionUtils
} // namespace Kestrovan
