/*
 * Feeds randomly damaged programs to the interpreter for four seconds and checks that each run
 * ends, either with a result or with an error that has a message. Mutator joins valid lines and
 * damages them, and the test runs each text in a new ScriptRunner, with the evaluator as the one
 * object shared by the rounds. The seed is fixed, so the texts come in the same order each time,
 * but their number depends on the speed of the computer.
 */
#include "expr/Evaluator.h"
#include "interpreter/run/tests/ScriptRunner.h"

#include <gtest/gtest.h>
#include <random>

namespace
{

// Lines of valid programs, cut, joined and sprinkled with the pieces that the readers look for.
class Mutator
{
public:
    explicit Mutator (unsigned seed) : random (seed) {}

    std::string Next()
    {
        std::string text;
        for (size_t lines = 1 + random() % 12; lines > 0; --lines)
            text += Pick (seeds) + "\n";
        for (size_t i = random() % 6; i > 0; --i)
        {
            // The position may equal the size, which insert and erase both accept: the text then
            // grows at its end or stays as it is.
            const size_t at = random() % (text.size() + 1);
            switch (random() % 5)
            {
                case 0: text.insert (at, Pick (pieces)); break;
                case 1: text.erase (at, random() % 6); break;
                case 2: text.insert (at, Pick (seeds)); break;
                case 3: text.insert (at, 1, (char) random()); break;
                default:
                    const std::string piece = Pick (pieces);
                    // Up to 299 copies at one place make deep nesting or overlong lines: 299 times
                    // '[[' is 598 characters.
                    for (size_t n = random() % 300; n > 0; --n)
                        text.insert (at, piece);
            }
        }
        return text;
    }

private:
    template <size_t size>
    std::string Pick (const char* const (&list)[size])
    {
        return list[random() % size];
    }

    // Several lines share a label, such as o1 or N10, so that random joins also give blocks and
    // jumps that fit together.
    static constexpr const char* seeds[] = {
        "%",
        "o1 sub",
        "o1 endsub",
        "o1 return [5]",
        "o1 call [1] [#2 + 1]",
        "o<a#1> while [#1 lt 5]",
        "o<a#1> endwhile",
        "o2 do",
        "o2 while [#2 ne 3]",
        "o3 repeat [3]",
        "o3 endrepeat",
        "o3 break",
        "o2 continue",
        "o4 if [#1 gt 2]",
        "o4 elseif [1]",
        "o4 else",
        "o4 endif",
        "O100",
        "M99",
        "M98 P100 L2",
        "G65 P100 A1 B2",
        "M2",
        "M30",
        "M73",
        "M72",
        "M70 G91",
        "N10 G1 X#1 F100",
        "GOTO 10",
        "IF [#1 EQ 3] GOTO 20",
        "N20 #1 = [#1 + 1]",
        "IF [1] THEN #2 = 4",
        "M6 T2 G43 H2 G0 Z5",
        "M3 S100 G1 X1",
        "M5 X2",
        "M123 P5",
        "#<_x1|2,3> = sin[#1 ** 2 mod 7]",
        "(text #1[53] #<a,X>)",
        "DPRNT[X#1[53]*Y]",
        "!{",
        "!}",
        "!one line",
        "/G0 X1",
        "G6.2 H1 P100",
        "G0 X[expr[out(0, 1); #1 + 2]]",
        "#1000 = fromu32[998, hex[ffff]]",
        "#<name> = chr['a']",
        "$<text>",
        "G90.1 G17 X1e3",
        "o1 exec",
        "m1 (a) ; b",
    };
    static constexpr const char* pieces[] = {"[",          "]", "#", "<",   ">",     "#<", "[[",    "-", "--",
                                             "(",          ")", "o", "O1 ", "|",     ",",  "1e-05", "%", "\r",
                                             "9999999999", ".", "/", " ",   "expr[", "^",  "@"};

    std::mt19937 random;
};

} // namespace

TEST (ParserFuzz, AnyTextEndsWithAResultOrAnError)
{
    Kestrovan::ExpressionUtils::Evaluator evaluator;
    Mutator mutator (11);
    int ended = 0, failed = 0;
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds (4);
    for (int round = 0; std::chrono::steady_clock::now() < end; round++)
    {
        const std::string text = mutator.Next();
        ScriptRunner runner;
        runner.services.evaluator = &evaluator;
        // Joined lines can loop for ever, as an N10 line with GOTO 10 below it does, so two limits
        // keep a round short.
        runner.options.loopLimit = 20;
        runner.options.lineLimit = 3000;
        // With the remainders of 2 and of 3, six rounds in a row go through all pairs of this
        // option and the number of passes.
        runner.options.tolerateNonFinite = round % 2 == 0;
        const bool fails = runner.Run (text, round % 3, 0, 0).substr (0, 6) == "error:";
        ended += fails ? 0 : 1;
        failed += fails ? 1 : 0;
        EXPECT_FALSE (runner.interpreter.IsRunning()) << text;
        EXPECT_EQ (fails, runner.errors.HasError()) << text;
        if (fails && runner.errors.GetMessage().empty())
            ADD_FAILURE() << "no reason: " << text;
        if (testing::Test::HasFailure())
            break;
    }
    // A run of the test in which nearly all texts fail, or nearly none, would prove little, so
    // both outcomes must turn up.
    EXPECT_GT (ended, 10);
    EXPECT_GT (failed, 10);
}
