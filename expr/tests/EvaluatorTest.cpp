/*
 * Pins down the expression language and how the evaluator runs it: operator rules, unset values,
 * error texts, callbacks, symbol providers and dry runs. Texts go in through Execute, which also
 * hands back an error text, or Evaluate, and the tests look at the result, the reported statements
 * and the variables left behind. An evaluator keeps its variables from one call to the next, so
 * table tests make a new one for each case while others rely on the state that stays. Many
 * expected values differ from what C would give, so they document the language as much as they
 * test it.
 */
#include "expr/Evaluator.h"
#include "core/Units.h"
#include "expr/Terms.h"

#include <gtest/gtest.h>

using namespace Kestrovan::ExpressionUtils;

namespace
{
// Keeps one entry for each callback, in order: "->" marks a result and "!!" an error. The text is
// added only when there is one.
struct Report : Callback
{
    std::vector<std::string> lines;

    void OnResult (const std::string& statement, const std::string& text, double number) override
    {
        lines.push_back (statement + " -> " + juce::String (number).toStdString() + (text.empty() ? "" : " " + text));
    }
    void OnError (const std::string& statement, const std::string& message) override
    {
        lines.push_back (statement + " !! " + message);
    }
};

std::string Repeat (const std::string& text, int times)
{
    std::string result;
    while (times-- > 0)
        result += text;
    return result;
}
}

// Powers group from the left and a sign binds tighter: 2^3^2 is 8^2 = 64 and -2^2 is 4. || and &&
// are equally strong, so 1 || 0 && 0 is (1 || 0) && 0 = 0. Both sides of && are run, which is why
// b is 5 after 0 && (b = 5). Function names ignore case, variable names do not.
TEST (Evaluator, ResultsOfTheLanguage)
{
    // An unset left side gives way to the right one unchanged, so (u - 5) is 5, while an unset
    // right side makes (5 - u) unset. Division by zero is unset too, hence (1/0) + 2 = 2. An unset
    // value counts as true, even in if, but equals nothing, itself included. A condition of 1e-7
    // is false and one of 1e-5 true.
    const struct
    {
        const char* text;
        double expected;
    } cases[] = {
        // Operators: strength, direction, prefixes
        {"2^3^2", 64},
        {"-2^2", 4},
        {"2^-1", 0.5},
        {"2 * -3", -6},
        {"5 - -3", 8},
        {"1 + 2 * 3 ^ 2", 19},
        {"1 < 2 < 3", 1},
        {"3 > 2 > 1", 0},
        {"1 || 0 && 0", 0},
        {"1 + 2 == 3", 1},
        {"1 == 1 + 1", 0},
        {"0.1 + 0.2 == 0.3", 1},
        {"1 == 1.000000000001", 0},
        {"!1e-14", 1},
        {"x=7; !!x", 7},
        {"!!5", 1},
        {"0x1F + 0b101", 36},
        {"(1+2 3", 3},
        // Unset values
        {"(u + 5)", 5},
        {"(u - 5)", 5},
        {"(5 - u)", unset},
        {"(1/0) + 2", 2},
        {"(u == u)", 0},
        {"(u != u)", 1},
        {"(u && 1)", 1},
        {"!(u)", 0},
        {"'abc' + 1", 1},
        {"exists(nan())", 0},
        // Names and assignments
        {"x=1; y=x+1", 2},
        {"0 && (b = 5)", 0},
        {"0 && (b = 5); b", 5},
        {"x=3; x == 1 + 2", 1},
        {"x=1; x==1", 1},
        {"x = 1 < 2; x", 1},
        {"-x = 5", -5},
        {"1 + (y = 2)", 3},
        {"A=1; a", unset},
        {"nan = 5; nan", 5},
        {".5", unset},
        {"(.5)", 0.5},
        {"x = nand(12, 10)", 4294967287.0},
        {"x = NAND (0)", 4294967295.0},
        {";;x=1", 1},
        {"", 0},
        {"x=1;;", 0},
        // Calls that choose their arguments
        {"if(1e-7, 1, 2)", 2},
        {"if(1e-5, 1, 2)", 1},
        {"if(0, 5)", 0},
        {"IF(u, 1, 2)", 1},
        {"if(1, 2, x = 5); x", unset},
        {"exec(x = 1, y = x + 1)", 2},
        {"exec()", 0},
        {"for(i = 0, i < 3, i = i + 1, s = s + i)", 3},
        {"for(i=0, i<99, i=i+1, i)", 98},
        {"for(0, 0.49, 0, 1)", 0},
        {"for(0, 3e9, 0, 1)", 0},
    };
    for (const auto& c : cases)
    {
        // A new evaluator for each case, or the x of one case would still be set in the next,
        // where names are expected to be unset.
        Evaluator evaluator;
        // Starts at a value that no case expects, so a call that leaves the result untouched is
        // noticed, even for the empty text, which must give 0.
        double result = -1.0;
        std::string error;
        EXPECT_TRUE (evaluator.Execute (c.text, result, error)) << c.text << ": " << error;
        // NaN is not equal to itself, so an unset value needs its own check.
        if (std::isnan (c.expected))
            EXPECT_TRUE (std::isnan (result)) << c.text << " = " << result;
        else
            EXPECT_DOUBLE_EQ (result, c.expected) << c.text;
    }
}

TEST (Evaluator, Errors)
{
    // A statement that begins with a name or a call cannot go on with arithmetic: x + 1 is
    // refused, while (u + 5) in brackets is accepted. The loop limit lies between the 99 rounds
    // that ResultsOfTheLanguage allows and the 100 refused here. Calls within calls and brackets,
    // signs or assignments within each other have separate limits and messages.
    const std::pair<std::string, std::string> cases[] = {
        {"x + 1", "Syntax error: \"x + 1;\""},
        {"sin(0) + 1", "Syntax error: \"sin(0) + 1;\""},
        {"(1+2", "Syntax error: \"(1+2;\""},
        {"; ;x=1", "Syntax error: \";x=1;\""},
        {"0 + info", "Syntax error: \"0 + info;\""},
        {"1+", "Expected expression after \"+\""},
        {"2 * ", "Expected expression after \"*\""},
        {"2 ^ ", "Expected expression after \"^\""},
        {"2 - !", "Expected expression after \"!\""},
        {"x= =1", "Expected expression after \"=\""},
        {"1 <", "Expected expression after compare operator"},
        {"max(1,", "Expected expression after \",\""},
        {"max(*", "Expected parameters after \"max (\""},
        {"max(1, 2", "Expected \")\""},
        {"print('a", "Expected quote character"},
        {"Foo(1)", "Unknown function 'Foo'."},
        {"if(1)", "Function 'if' expects 2 or 3 parameters."},
        {"for(1)", "Function 'for' expects 4 parameters."},
        {"for(i=0, i<100, i=i+1, i)", "Function 'for' exceeded limit."},
        {Repeat ("exec(", 258) + "1" + Repeat (")", 258), "Recursive symbol references"},
        {Repeat ("exec(", 257) + "x" + Repeat (")", 257), "Recursive symbol references"},
        {Repeat ("(", 5000) + "1" + Repeat (")", 5000), "Expression is nested too deeply"},
        {Repeat ("-!", 5000) + "1", "Expression is nested too deeply"},
        {Repeat ("x=", 5000) + "1", "Expression is nested too deeply"},
    };
    for (const auto& [text, expected] : cases)
    {
        Evaluator evaluator;
        double result = -1.0;
        std::string error;
        EXPECT_FALSE (evaluator.Execute (text, result, error)) << text.substr (0, 40);
        EXPECT_EQ (error, expected) << text.substr (0, 40);
        // A failure sets the result to 0 rather than leaving the -1 from before.
        EXPECT_EQ (result, 0.0);
    }

    Evaluator evaluator;
    double result = 0.0;
    // The deepest nesting that still works: 257 calls around a constant. One more call fails, and
    // so does a name in place of the constant, since looking it up takes a level itself.
    EXPECT_TRUE (evaluator.Evaluate (Repeat ("exec(", 257) + "1" + Repeat (")", 257), result));
    EXPECT_EQ (result, 1.0);
}

TEST (Evaluator, ATermAloneKnowsNoNames)
{
    const TermRef name = new SymbolTerm ("x"), four = MakeConstant (4);
    // Without an evaluator the name is unset, and an unset left side gives way to the right one: x
    // + (-4 / 8) is -0.5.
    EXPECT_EQ (EvaluateConstant (MakeAdd (name, MakeDivide (MakeNegated (four), MakeConstant (8)))), -0.5);
    EXPECT_EQ (EvaluateConstant (MakeSubtract (MakeMultiply (four, four), four)), 12);
}

TEST (Evaluator, LongOperatorChainsNeedNoStack)
{
    Evaluator evaluator;
    double result = 0.0;
    // A chain of equal operators is long but not nested, so the depth limit must not refuse it,
    // and neither parsing nor running may recurse once for each of the million additions.
    EXPECT_TRUE (evaluator.Evaluate ("0" + Repeat ("+1", 1000000), result));
    EXPECT_EQ (result, 1e6);
}

TEST (Evaluator, ReportsEachStatementAndStopsAtTheFirstError)
{
    Evaluator evaluator;
    Report report;
    double result = 0.0;

    // Statements are reported without the spaces around them. The text of md5 stays for the
    // statements after it in the same call, so y=x+1 carries it too; the next call starts without
    // it.
    EXPECT_TRUE (evaluator.Evaluate (" x=1; md5('') ; y=x+1 ;", result, &report));
    // The arguments are run before the unknown name is reported, so z becomes 4, but x=5 after the
    // error is not reached.
    EXPECT_FALSE (evaluator.Evaluate ("x=3; Foo(z = 4); x=5", result, &report));
    // A fault in a later statement does not hold back the ones before it: x=6 is run and reported
    // first.
    EXPECT_FALSE (evaluator.Evaluate ("x=6; 1+", result, &report));
    const std::vector<std::string> expected = {
        "x=1 -> 1",
        "md5('') -> 0 d41d8cd98f00b204e9800998ecf8427e",
        "y=x+1 -> 2 d41d8cd98f00b204e9800998ecf8427e",
        "x=3 -> 3",
        "Foo(z = 4) !! Unknown function 'Foo'.",
        "x=6 -> 6",
        "1+; !! Expected expression after \"+\"",
    };
    EXPECT_EQ (report.lines, expected);

    double value = 0.0;
    EXPECT_TRUE (evaluator.GetVariable ("z", value));
    EXPECT_EQ (value, 4.0);
    // Asking for a name that was never set succeeds and gives an unset value, so the return value
    // does not tell whether a variable exists.
    EXPECT_TRUE (evaluator.GetVariable ("never", value));
    EXPECT_TRUE (std::isnan (value));

    // From here on the report is used without being passed to the call.
    evaluator.SetCallback (&report);
    report.lines.clear();
    EXPECT_TRUE (evaluator.EvaluateW (L"'\u20ac' == 1", result));
    EXPECT_EQ (report.lines.size(), 1u);
}

TEST (Evaluator, AParsedTextRunsLikeTheTextAgainAndAgain)
{
    Evaluator evaluator;
    double result = 0.0;
    // n is unset in the first round, and unset + 1 is 1, so the rounds give 1, 2 and 3. A parsed
    // text must therefore carry nothing over from a run; what counts on is the evaluator's
    // variable.
    ParsedText count ("n = n + 1; md5('a'); n");
    for (int i = 1; i <= 3; ++i)
    {
        EXPECT_TRUE (evaluator.Evaluate (count, result));
        EXPECT_EQ (result, i);
    }

    // The text can be made although its second statement is faulty. The error appears when it is
    // run, after n = 10 has taken effect.
    ParsedText faulty ("n = 10; 1+");
    std::string error;
    EXPECT_FALSE (evaluator.Execute (faulty, result, error));
    EXPECT_EQ (error, "Expected expression after \"+\"");
    EXPECT_TRUE (evaluator.Evaluate ("n", result));
    EXPECT_EQ (result, 10.0);
}

namespace
{
// A provider in memory that claims names of two or more characters beginning with an underscore.
// It counts the writes meant for the machine, so tests can tell them from those of a dry run.
struct State : SymbolProvider
{
    std::map<std::string, double> values;
    int machineWrites = 0;

    bool HasSymbol (const std::string& name) override { return name.size() > 1 && name[0] == '_'; }
    bool GetSymbol (const std::string& name, double& value) override
    {
        const auto found = values.find (name);
        value = found != values.end() ? found->second : unset;
        return found != values.end();
    }
    // Counts first and then stores through SetSymbolDry, so a dry write changes the values but
    // leaves the count alone.
    bool SetSymbol (const std::string& name, double value) override { return ++machineWrites, SetSymbolDry (name, value); }
    bool SetSymbolDry (const std::string& name, double value) override { return values[name] = value, true; }
};
}

TEST (Evaluator, ProvidersOwnTheirNames)
{
    State state;
    Evaluator evaluator;
    evaluator.AddSymbolProvider (&state);
    double result = 0.0;

    // Only _x and _y|1 reach the provider: a lone underscore is too short for it, and ._x does not
    // touch _x either. The sum is 2 + 5 = 7.
    EXPECT_TRUE (evaluator.Evaluate ("_x = 2; _ = 3; ._x = 4; setparam('_y|1', 5); (_x + getparam('_y|1'))", result));
    EXPECT_EQ (result, 7.0);
    EXPECT_EQ (state.values, (std::map<std::string, double>{{"_x", 2.0}, {"_y|1", 5.0}}));

    // Setting a variable under a provider's name does not hide the provider's value, which stays
    // 2.
    evaluator.SetVariable ("_x", false, 9.0);
    EXPECT_TRUE (evaluator.GetVariable ("_x", result));
    EXPECT_EQ (result, 2.0);
    // Clears the evaluator's own variables but not the provider's values: exists(_) turns 0 and _x
    // is still 2.
    evaluator.ClearVariables();
    EXPECT_TRUE (evaluator.Evaluate ("(exists(_) + _x)", result));
    EXPECT_EQ (result, 2.0);
}

TEST (Evaluator, ADryRunWritesItsOwnStateOnly)
{
    State live, copy;
    live.values["_x"] = 1.0;
    copy.values["_x"] = 2.0;
    Evaluator evaluator;
    evaluator.AddSymbolProvider (&live);
    double result = 0.0;

    // Set outside the run first, so that a write that slips through to the real variables would
    // show as 1 instead of 0.
    evaluator.SetVariable ("pedal", false, 0.0);
    Variables ownNames;
    DryRun run;
    run.state = &copy;
    run.variables = &ownNames;
    // Reads come from the copy, so plain is 2, not the live 1. Then _x = 5 goes to the copy, and 5
    // + 2 gives 7.
    EXPECT_TRUE (evaluator.Evaluate ("plain = _x; _x = 5; pedal = 1; (_x + plain)", result, nullptr, &run));
    EXPECT_EQ (result, 7.0);
    EXPECT_TRUE (evaluator.Evaluate ("(plain + pedal)", result, nullptr, &run)) << "they last as long as the run";
    EXPECT_EQ (result, 3.0);
    EXPECT_TRUE (evaluator.GetVariable ("pedal", result));
    EXPECT_EQ (result, 0.0);
    // Either answer will do, no variable or an unset one, since GetVariable also succeeds for
    // names that were never set.
    EXPECT_FALSE (evaluator.GetVariable ("plain", result) && std::isfinite (result));
    EXPECT_EQ (live.values["_x"], 1.0);
    EXPECT_EQ (copy.machineWrites, 0);

    // Without a state of its own the run still reads the live values but drops its writes, whether
    // by assignment or setparam, so _x stays 1.
    const DryRun withoutState;
    EXPECT_TRUE (evaluator.Evaluate ("_x = 8; setparam('_x', 8); _x", result, nullptr, &withoutState));
    EXPECT_EQ (result, 1.0);
    EXPECT_EQ (live.machineWrites, 0);
}
