/*
 * Evaluates bracketed expressions straight from the text of a line, reads lists of bracketed
 * arguments and swaps a line for a stored text. The methods share text and position: each goes on
 * where the one before stopped. ReadExpression takes operands from ReadNumberValue and operators
 * from ReadBinaryOperator in turn and lets ExecBinary join two values as soon as the precedences
 * allow it. A result other than 0 means failure, and each caller passes it up through Trace.
 */
#include "core/StringUtils.h"
#include "interpreter/read/Characters.h"
#include "interpreter/read/LineReader.h"
#include "interpreter/read/Numbers.h"

namespace Interpreter
{

namespace
{

// The values are indexes into precedences, so a new operator needs its place in both. The
// static_assert compares only the sizes, not the order.
enum BinaryOperatorCode
{
    OperatorNone,
    OperatorAdd,
    OperatorSubtract,
    OperatorMultiply,
    OperatorDivide,
    OperatorMod,
    OperatorDiv,
    OperatorPower,
    OperatorEqual,
    OperatorNotEqual,
    OperatorGreater,
    OperatorLess,
    OperatorGreaterEqual,
    OperatorLessEqual,
    OperatorAnd,
    OperatorOr,
    OperatorXor,
    OperatorNand,
    OperatorNor,
    OperatorXnor,
    OperatorEnd // the closing bracket
};

struct OperatorRow
{
    const char* written;
    BinaryOperatorCode code;
};

// In the order of comparison: the first one that the text begins with is meant.
constexpr OperatorRow operators[] = {
    {"]", OperatorEnd},           {"+", OperatorAdd},      {"-", OperatorSubtract},   {"**", OperatorPower},
    {"*", OperatorMultiply},      {"/", OperatorDivide},   {"mod", OperatorMod},      {"div", OperatorDiv},
    {"and", OperatorAnd},         {"or", OperatorOr},      {"xor", OperatorXor},      {"nand", OperatorNand},
    {"nor", OperatorNor},         {"xnor", OperatorXnor},  {"eq", OperatorEqual},     {"ne", OperatorNotEqual},
    {"ge", OperatorGreaterEqual}, {"gt", OperatorGreater}, {"le", OperatorLessEqual}, {"lt", OperatorLess},
};

// By BinaryOperatorCode, from 7, which binds tightest, to 1.
constexpr int precedences[] = {1, 5, 5, 6, 6, 6, 6, 7, 3, 3, 4, 4, 4, 4, 2, 2, 2, 2, 2, 2, 1};
static_assert (std::size (precedences) == OperatorEnd + 1);

constexpr int mostArguments = 31;
constexpr int mostTextReplacements = 32;

} // namespace

int LineReaderCls::ReadBinaryOperator (int& code)
{
    SkipBlanks();
    if (text[position] == 0)
        return Fail ("ReadBinaryOperator", "Missing right expression bracket");
    for (const auto& row : operators)
        if (size_t length = strlen (row.written); strncmpNoCase (text + position, row.written, length) == 0)
        {
            // The closing bracket is taken like an operator, so position then stands behind it and
            // ReadExpression needn't look for it.
            code = row.code;
            position += (int) length;
            return 0;
        }
    // The word is read just for the message; code stays as it was.
    std::string word;
    if (ReadString (word, ' ', true, false, false, false) != 0)
        return Trace ("ReadBinaryOperator");
    return Fail ("ReadBinaryOperator", "Unknown operator '%s'", word.c_str());
}

int LineReaderCls::ExecBinary (double& left, int code, double right)
{
    const double a = left, b = right;
    // Equality allows for rounding: 0.1 + 0.2 EQ 0.3 is true, and so is 0.9999995 GE 1. GT and LT
    // compare exactly. With NAN on one side, EQ and NE both give 0, as neither comparison of the
    // difference holds.
    const bool truthA = IsTrueValue (a), truthB = IsTrueValue (b), same = std::abs (a - b) < 1e-6;
    switch (code)
    {
        case OperatorAdd: left = a + b; return 0;
        case OperatorSubtract: left = a - b; return 0;
        case OperatorMultiply: left = a * b; return 0;
        case OperatorDivide:
        case OperatorDiv:
            if (std::abs (b) < 1e-13)
                return Fail ("ExecBinary", "Invalid argument for '%s'", "/");
            // DIV cuts towards zero: -7 DIV 2 is -3.
            left = code == OperatorDivide ? a / b : std::trunc (a / b);
            return 0;
        case OperatorMod:
            // fmod takes the sign of the dividend. Adding the size of the divisor makes a negative
            // rest positive: -7 MOD 3 goes from -1 to 2.
            left = std::fmod (a, b);
            if (left < 0.0)
                left += std::abs (b);
            return 0;
        case OperatorPower:
            // A negative base has a real power for whole exponents only: -2 with 3 gives -8, but
            // with 0.5 pow would return NAN.
            if (a < 0.0 && std::floor (b) != b)
                return Fail ("ExecBinary", "Invalid argument for '%s'", "**");
            left = std::pow (a, b);
            return 0;
        case OperatorEqual: left = same; return 0;
        case OperatorNotEqual: left = std::abs (a - b) >= 1e-6; return 0;
        case OperatorGreater: left = a > b; return 0;
        case OperatorLess: left = a < b; return 0;
        case OperatorGreaterEqual: left = same || a >= b; return 0;
        case OperatorLessEqual: left = same || a <= b; return 0;
        case OperatorAnd: left = truthA && truthB; return 0;
        case OperatorOr: left = truthA || truthB; return 0;
        case OperatorXor: left = truthA != truthB; return 0;
        case OperatorNand: left = ! (truthA && truthB); return 0;
        case OperatorNor: left = ! (truthA || truthB); return 0;
        case OperatorXnor: left = truthA == truthB; return 0;
        // ReadExpression doesn't come here with OperatorEnd: the bracket binds loosest, so it
        // works off all that waits and ends the loop before it could stand on the left.
        default: return Fail ("ExecBinary", "Unexpected");
    }
}

/*
    One pass from left to right without a tree. A value waits together with the operator after it until an operator comes
    that binds no tighter. So precedences rise strictly among those that wait, and seven places are enough.
*/
int LineReaderCls::ReadExpression (double& value, bool checkFinite, bool nonFiniteToZero)
{
    struct
    {
        double value;
        int code;
    } waiting[8];

    if (text[position] != '[')
        return Fail ("ReadExpression", "Unexpected character '%.1s'", text + position);
    position++;
    int top = -1;
    do
    {
        top++;
        if (ReadNumberValue (waiting[top].value, checkFinite, nonFiniteToZero) != 0 ||
            ReadBinaryOperator (waiting[top].code) != 0)
            return Trace ("ReadExpression");
        // For [1 + 2 * 3 ** 2 - 4], the minus first joins 3 ** 2 to 9, then 2 * 9 to 18, then 1 +
        // 18 to 19, and waits with 19. The bracket then gives 15. Because equal precedence joins
        // too, operators of one rank run from the left: [8 - 3 - 2] is 3 and [2 ** 3 ** 2] is 64.
        for (; top > 0 && precedences[waiting[top].code] <= precedences[waiting[top - 1].code]; top--)
        {
            if (ExecBinary (waiting[top - 1].value, waiting[top - 1].code, waiting[top].value) != 0)
                return Trace ("ReadExpression");
            // The joined value takes over the operator that followed its right operand.
            waiting[top - 1].code = waiting[top].code;
        }
    } while (waiting[0].code != OperatorEnd);
    value = waiting[0].value;
    return 0;
}

// Appends to the list, so values already in it count towards the limit. At the limit reading stops
// without an error and position stays before the rest of the line.
int LineReaderCls::ReadArguments (std::vector<double>& arguments)
{
    while (text[position] != 0 && arguments.size() < mostArguments)
    {
        const char c = text[position];
        if (StartsComment (c))
        {
            if (ReadComment (0) != 0)
                return Trace ("ReadArguments");
        }
        else if (c == '[')
        {
            double value = 0.0;
            if (ReadNumberValue (value, false, false) != 0)
                return Trace ("ReadArguments");
            // ReadNumberValue is told not to check, so that the message here can name the kind of
            // number.
            if (! options.tolerateNonFinite && ! std::isfinite (value))
                return Fail ("ReadArguments", "Invalid number %s", std::isnan (value) ? "'NAN'" : "'INF'");
            arguments.push_back (value);
        }
        else
            return Fail ("ReadArguments", "Unknown character '%c'", c);
        SkipBlanks();
    }
    return 0;
}

// $<name>: a text stored under that name takes the place of the whole line.
int LineReaderCls::ReadLookupValue()
{
    // Without a consumer the stored text isn't looked up; the rest of the line counts as read.
    if (commandConsumer == nullptr)
    {
        position = textLength;
        return 0;
    }
    const std::string rest = text + position;
    // For $<abc>, start is 0 and end is 5, and the three characters from 2 on are the name. A
    // missing bracket leaves end at npos, which fails below like an unknown name.
    const size_t start = rest.find ("$<"), end = start != std::string::npos ? rest.find ('>', start) : start;
    auto found = end != std::string::npos ? modalState->namedTexts.find (rest.substr (start + 2, end - start - 2))
                                          : modalState->namedTexts.end();
    // A stored text may itself begin with a lookup, even of its own name. The count ends such a
    // circle at the 33rd replacement.
    if (found == modalState->namedTexts.end() || found->second.size() > (size_t) maxLineLength ||
        ++textReplacements > mostTextReplacements)
        return Fail ("ReadLookupValue", "Invalid string");
    // The size was checked above, so nothing is cut. The buffer needs one place more than
    // maxLineLength for the null.
    textLength = (int) found->second.copy (text, maxLineLength);
    text[textLength] = 0;
    // Reading starts again at the front of the new text.
    position = 0;
    return 0;
}

} // namespace Interpreter
