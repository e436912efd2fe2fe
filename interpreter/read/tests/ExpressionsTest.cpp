/*
 * Runs short programs through ProgramRunner and checks what expressions, parameters and comments
 * yield. Most tests walk a table of cases, put the result into a parameter such as #<_r> and read
 * it back from the state, or compare the error text. Run is expected to give -1 for a program that
 * ends without an error and 1 for one that is refused.
 */
#include "interpreter/run/tests/RunProgram.h"

#include <gtest/gtest.h>

namespace
{

// Takes the name without # and brackets: #<_r> is _r.
double Global (ProgramRunner& runner, const std::string& name)
{
    return runner.state.namedValues.GetValue (name, true, true, -1);
}

} // namespace

// Operators of equal rank go from left to right, so [2 ** 3 ** 2] is 8 ** 2 = 64, and a sign binds
// more tightly than **, so [-8 ** 2] is 64 too. mod gives no negative result here, while div cuts
// towards zero: -7 div 2 is -3. eq and ge forgive a difference of 0.0000005 but lt doesn't, so 1
// is both lt and ge 1.0000005.
TEST (Expressions, Values)
{
    // Whole-number functions work on bits: chr['AB'] is 65 * 256 + 66 = 16706, tou32[1, 2, 3, 4]
    // puts the highest byte first, u8[300] wraps to 44, and shl[1, 33] shifts by 33 - 32 = 1.
    const struct
    {
        const char* text;
        double value;
    } cases[] = {
        {"[1 + 2 * 3]", 7},
        {"[[1+2]*3]", 9},
        {"[10 - 4 - 3]", 3},
        {"[2 ** 3 ** 2]", 64},
        {"[8 / 2 / 2]", 2},
        {"[-7 mod 3]", 2},
        {"[7 MOD -3]", 1},
        {"[-7 div 2]", -3},
        {"[-8 ** 2]", 64},
        {"[1 - - 2]", 3},
        {"--5", 5},
        {"[1 eq 1.0000005]", 1},
        {"[1 lt 1.0000005]", 1},
        {"[1 ge 1.0000005]", 1},
        {"[0.00000000000001 or 0]", 0},
        {"[2 and -3]", 1},
        {"[nan[] ne 1]", 0},
        {"[1 gt 0 and 2 gt 3 or 1]", 1},
        {"[1 + 2 * 2 ** 2 gt 8 xor 0]", 1},
        {"sin[30]", 0.5},
        {"SIN[ 15 + 15 ]", 0.5},
        {"atan2[1; 1]", 45},
        {"[atan[1]/2 + 1]", 23.5},
        {"[[atan[1]]/[2]]", 22.5},
        {"pow[-8, 2]", 64},
        {"exp10[2]", 100},
        {"roundup[-2.1]", -3},
        {"round[-2.5]", -3},
        {"rounddec[3.14159, 2]", 3.14},
        {"ceil[3.0000000000001]", 3},
        {"fix[2.9999999999999999]", 3},
        {"not[0]", 4294967295.0},
        {"and[12, 10]", 8},
        {"shl[1, 33]", 2},
        {"shr[-1, 28]", 15},
        {"land[nan[], 1]", 0},
        {"tos16[255, 255]", -1},
        {"tou32[1, 2, 3, 4]", 16909060},
        {"u8[300]", 44},
        {"s8[200]", -56},
        {"hex[ff]", 255},
        {"bin[101]", 5},
        {"chr['AB']", 16706},
        {"chr[A]", 65},
        {"chr[]", 0},
        {"inc[10, 10, 0]", 0},
        {"inc[nan[], 10, 0]", 1},
        {"def[nan[], 3]", 3},
        {"defnz[0.0000001, 3]", 3},
        {"millisec[2.5]", 500},
        {"exists[#<never>]", 0},
        {"exists[#5]", 1},
        {"fromu16[100, 258]", 258},
        {"#101", 2},
        {"active[]", 1},
        {"max3[1, 5, 2]", 5},
        {".5", 0.5},
        {"-.5", -0.5},
        {"12345678.12345678", 12345678.12345678},
        {"0.1234567890123456789", 0.1234567890123456789},
        {"round[3000000000]", 3e9},
    };
    ProgramRunner runner;
    for (const auto& c : cases)
    {
        EXPECT_EQ (runner.Run (std::string ("fromu16[100, 258]\n#<_r> = ") + c.text), 1); // a function is no word
        // fromu16 also fills #100 and #101, since 258 is 1 * 256 + 2. The case #101 expects that
        // 2.
        EXPECT_EQ (runner.Run (std::string ("#1 = fromu16[100, 258]\n#<_r> = ") + c.text), -1)
            << c.text << ": " << runner.Error();
        // The relative part makes room for large results: at 4294967295 it adds about 4e-6.
        EXPECT_NEAR (Global (runner, "_r"), c.value, 1e-9 + std::abs (c.value) * 1e-15) << c.text;
    }
}

// An ATAN followed directly by a division by a bracket is refused with a hint. The table of values
// shows what remains allowed: [atan[1]/2 + 1] is 45 / 2 + 1 = 23.5, and brackets around the atan
// make [[atan[1]]/[2]] 22.5.
TEST (Expressions, Errors)
{
    const struct
    {
        const char* text;
        const char* message;
    } cases[] = {
        {"[1 / 0]", "Invalid argument for '/'"},
        {"[-8 ** 0.5]", "Invalid argument for '**'"},
        {"min[1, 2, 3]", "Missing right expression bracket"},
        {"[1 + 2", "Missing right expression bracket"},
        {"[1 foo 2]", "Unknown operator 'foo'"},
        {"[1 2]", "Invalid string"},
        {"sqrt[-1]", "Invalid argument for 'SQRT'"},
        {"atan2[0, 0]", "Invalid argument for 'ATAN2'"},
        {"ATAN[1]/[-1]", "For ATAN[y]/[x] write atan2[y, x]"},
        {"[2*atan[1] / [2]]", "For ATAN[y]/[x] write atan2[y, x]"},
        {"log[0]", "Invalid argument for 'LOG'"},
        {"atan2[1]", "Unexpected character ']'"},
        {"pi", "Missing left expression bracket"},
        {"foo", "Unknown function 'foo'"},
        {"tomachine[1, 9]", "Invalid argument for 'ToMachine'"},
        {"", "Unexpected end of line"},
        {"+-.", "Invalid number "},
        {"#-1", "Parameter is out of range '#-1'"},
        {"#<a,2|1>", "Unclosed parameter 'a'"},
        {"#<a|1b>", "Invalid parameter name"},
        {"#<a#<b,0>>", "Parameter does not exist 'b'"},
        {"#<>", "Invalid parameter name"},
        {"1.5e-05", "Invalid number 1.5e-05"},
        {"#99999999999", "Invalid number "},
    };
    ProgramRunner runner;
    for (const auto& c : cases)
    {
        EXPECT_EQ (runner.Run (std::string ("G21\n#<_r> = ") + c.text), 1) << c.text;
        EXPECT_EQ (runner.Error(), c.message) << c.text;
        // Lines count from 0, so the line behind G21 is 1.
        int line = -1;
        EXPECT_EQ (runner.errors.GetLine (line), std::string ("#<_r> = ") + c.text);
        EXPECT_EQ (line, 1);
    }
}

TEST (Expressions, AnExponentIsNoWord)
{
    ProgramRunner runner;
    // With this option on, CheckExponent takes E for an axis when the line has a motion, and the
    // cases below would pass it.
    runner.options.replaceEWord = false;
    for (const char* line : {"G1 F100 X0 Y1E-7", "X1.5E-05", "X1e-3 Y2", "G4 P2.E+1", "G2 X1E-3 R5", "F1E+3"})
    {
        // The first line puts a motion in force, so that a line such as X1.5E-05 is a move of its
        // own.
        EXPECT_EQ (runner.Run (std::string ("G1 F100 X1\n") + line), 1) << line;
        // 14 is the length of the expected text; the number that follows differs from case to
        // case.
        EXPECT_EQ (runner.Error().substr (0, 14), "Invalid number") << line;
    }
    // Here E has a use: beside H, as a word of G13, or as an argument of G65. The lines added
    // behind give G65 its program O7.
    for (const char* line : {"G1 F100 H2E-1.5", "G13 Z-2 R0 W20 D6 P2E+40 F100", "G65 P7A2E-3"})
        EXPECT_EQ (runner.Run (line + std::string ("\nM2\nO7\nM99")), -1) << line << runner.errors.GetText (true);

    runner.options.replaceEWord = true; // of a printer's extruder
    // X1E-2 is now X1 and E-2. ReplaceEWord puts E into A unless tool 2 or 3 is selected, hence
    // the -2 below.
    EXPECT_EQ (runner.Run ("G0 A0 X0\nG1 F100 X1E-2"), -1);
    EXPECT_EQ (runner.state.machinePosition.A, -2.0);
}

TEST (Parameters, NamesAndTables)
{
    ProgramRunner runner;
    runner.state.RegisterSystemParameters();
    // A parameter inside a name is written with three decimals unless told otherwise, so
    // #<probe#1> finds probe2.000, while #<n,0> gives X3, which finds x3 because case doesn't
    // matter. ##1 is #2, which reads as 0 until it is set to 4. The last line but one holds two
    // assignments.
    EXPECT_EQ (runner.Run ("#1 = 2\n#<probe2.000> = 7\n#<_ra> = #<probe#1>\n"
                           "#<n> = 3\n#<x3> = 8\n#<_rb> = #<X#<n,0>>\n"
                           "#1000 = 5\n#<_rc> = #<1000>\n#100 = 1\n#<_rd> = exists[#<100>]\n"
                           "#<_re> = ##1\n#2 = 4\n#<_rf> = ##1\n# 5 = 6 #6 = #5\n#<_rg> = #6"),
               -1)
        << runner.Error();
    const std::pair<const char*, double> expected[] = {{"_ra", 7}, {"_rb", 8}, {"_rc", 5}, {"_rd", 0},
                                                       {"_re", 0}, {"_rf", 4}, {"_rg", 6}};
    for (const auto& [name, value] : expected)
        EXPECT_EQ (Global (runner, name), value) << name;

    // A name without a value reads as NaN. Numbered parameters and _workoff_x refuse it, while an
    // ordinary name such as _plain keeps it.
    const std::pair<const char*, const char*> refused[] = {
        {"#<_x> = 5", "Parameter is read only '_x'"},
        {"#5 6", "Equal sign missing '#5'"},
        {"#<_workoff_x> = #<typo>", "Invalid number _workoff_x"}, // X would never have a position again
        {"#5 = #<typo>", "Invalid number 'NAN'"},
    };
    for (const auto& [line, message] : refused)
    {
        EXPECT_EQ (runner.Run (line), 1) << line;
        EXPECT_EQ (runner.Error(), message);
    }
    EXPECT_EQ (runner.Run ("#<_plain> = #<typo>"), -1);
    // NaN is unequal to itself, so EXPECT_EQ can't be used.
    EXPECT_TRUE (std::isnan (Global (runner, "_plain")));
}

TEST (Parameters, ThatOtherControlsFill)
{
    ProgramRunner runner;
    runner.state.RegisterSystemParameters();
    // #5222 can be read because the program set it before. exists asks about a parameter without
    // causing the refusal, so _re is 0 + 0.
    EXPECT_EQ (runner.Run ("(order #5221)\nG20 G0 X3 Y4\n#<_ra> = #5420\n#<_rb> = #[5420 + 1]\n#5222 = 7\n#<_rc> = #5222\n"
                           "#<_rd> = #5000\n#<_re> = [exists[#<_Metric>] + exists[#4003]]\n#<_metric> = 2\n#<_rf> = #<_METRIC>"),
               -1)
        << runner.Error();
    const std::pair<const char*, double> expected[] = {{"_ra", 3}, {"_rb", 4}, {"_rc", 7}, {"_rd", 0}, {"_re", 0}, {"_rf", 2}};
    for (const auto& [name, value] : expected)
        EXPECT_NEAR (Global (runner, name), value, 1e-9) << name;

    // The message names the number that was worked out, so #[2400 + 7] is reported as #2407.
    // Writing to #3000 or #3006 is refused like reading.
    const std::pair<const char*, std::string> refused[] = {
        {"G10 L2 P1 X[#5221 + 0.01]", "#5221"},
        {"#1 = #4003", "#4003"},
        {"#3000 = 1 (no tool)", "#3000"},
        {"#3006 = 1", "#3006"},
        {"o1 if [#<_Absolute>]", "#<_Absolute>"},
        {"X[def[#<_value>, 1]]", "#<_value>"},
        {"#1 = #[2400 + 7]", "#2407"},
        {"G1 X[10 - #13001]", "#13001"},
    };
    for (const auto& [line, name] : refused)
    {
        EXPECT_EQ (runner.Run (line), 1) << line;
        EXPECT_EQ (runner.Error(), name + " has no value here. Chapter 11 of the manual says what to write.");
    }
}

TEST (Parameters, OfTheCallingProgram)
{
    // A program called by M98 may not move to a value that only its caller has set, not even
    // through a second call. It may once it has set the parameter itself, and it may count one up
    // as in #101 = [#101 + 1]. Behind G65 and an o call, #5 and #2 are accepted but #31 is still
    // refused.
    const struct
    {
        const char* program;
        const char* refused; // the number, or null
    } cases[] = {
        {"#101 = 5\nM98 P2\nM2\nO2\nG0 Z#101\nM99", "#101"},
        {"#101 = 5\nM98 P2\nM2\nO2\nM98 P3\nM99\nO3\nG0 Z#101\nM99", "#101"},
        {"#5 = 5\nM98 P2\nM2\nO2\nG0 Z#5\nM99", "#5"},
        {"#5 = 5 #101 = 5\nM98 P2\nM2\nO2\n#5 = 0 #101 = 1\nG0 X#5 Z#101\nM99", nullptr},
        {"#101 = 0\nM98 P2\nM2\nO2\n#101 = [#101 + 1]\nM99", nullptr},
        {"#5 = 5\nG65 P2 X1\nM2\nO2\nG0 Z#5\nM98 P3\nM99\nO3\nG0 Z#5\nM99", nullptr},
        {"#31 = 5\nG65 P2 X1\nM2\nO2\nG0 Z#31\nM99", "#31"},
        {"o<a> sub\nG0 Z#2\no<a> endsub\n#2 = 5\no<a> call [1]\nM2", nullptr},
        {"o<a> sub\nG0 Z#31\no<a> endsub\n#31 = 5\no<a> call [1]\nM2", "#31"},
    };
    ProgramRunner runner;
    for (const auto& c : cases)
    {
        EXPECT_EQ (runner.Run (c.program), c.refused != nullptr ? 1 : -1) << c.program;
        // Compares the text up to the first blank, which is the parameter. Without an error find
        // gives npos, and the whole empty text is compared.
        EXPECT_EQ (runner.Error().substr (0, runner.Error().find (' ')), c.refused != nullptr ? c.refused : "") << c.program;
    }
    runner.options.tolerateNonFinite = true; // as a check, which doesn't know measured values
    // #<_measured> has no value, so what is assigned from it isn't finite either, and the move
    // uses all of it.
    const char* measured = "#5 = 5\nM98 P2\nM2\nO2\n#5 = #<_measured> #5221 = #5 #<_value> = #5\nG0 X#5221 Y#<_value> Z#5\nM99";
    EXPECT_EQ (runner.Preview (measured), -1) << runner.Error();
}

TEST (Parameters, InsideComments)
{
    ProgramRunner runner;
    auto& parser = runner.interpreter.GetParser();
    // #<x> is 255.6: without decimals it is 256, and as hexadecimal 100. A # stays as text where
    // no value can be read, as in T#4120, and also in #1.5, although #1 has a value.
    const std::pair<const char*, const char*> cases[] = {
        {"(a (b) c)", "a (b) c"}, {"(#1)", "1.25"},           {"(#<x,0>)", "256"},      {"(#<x,X>)", "100"},
        {"(#<unset>)", "######"}, {"(#1[53])", "1.25"},       {"(#1[51])", "1.2"},      {"DPRNT[X#1[53]*Y]", "print,X1.25 Y"},
        {"(a # b)", "a # b"},     {"(REV #1.5)", "REV #1.5"}, {"(#A12 ##)", "#A12 ##"}, {"(color=#123456)", "color=#123456"},
        {"(T#4120)", "T#4120"},   {"(#<_Task>)", "#<_Task>"}, {"(P#5221)", "P#5221"},   {"(#999)", "0"},
    };
    for (const auto& [line, text] : cases)
    {
        ASSERT_EQ (runner.Start (std::string ("#1 = 1.25\n#<x> = 255.6\n") + line), 0);
        // Three lines are read: the two assignments and the case itself.
        for (int i = 0; i < 3; i++)
            ASSERT_EQ (parser.ParseLine(), 0) << line;
        EXPECT_EQ (parser.bracketComments.Get (0), text) << line;
        // The failed attempts to read a parameter must leave no message behind.
        EXPECT_EQ (runner.Error(), "") << line;
    }
    EXPECT_EQ (runner.Run ("(a"), 1);
    EXPECT_EQ (runner.Error(), "Unclosed comment");
}
