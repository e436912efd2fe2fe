/*
 * Feeds the evaluator 20000 damaged expression texts and checks that it survives them and that an
 * error comes with a result of 0. A mutator starts from a valid text and changes it at random
 * places; the test runs each text in a fresh evaluator. The random numbers start from a fixed
 * seed, so a text that fails comes again at the next run.
 */
#include "expr/Evaluator.h"

#include <gtest/gtest.h>
#include <random>

using namespace Kestrovan::ExpressionUtils;

namespace
{
/** Valid texts cut, joined and sprinkled with the pieces that the parser looks for. */
class Mutator
{
public:
    std::string Next()
    {
        std::string text = Pick (seeds);
        // Zero to seven changes. With zero the valid text goes through untouched, which helps the
        // count of successes.
        for (size_t i = random() % 8; i > 0; --i)
        {
            // The + 1 lets a change fall at the very end: insert and erase accept a position equal
            // to the size and throw beyond it.
            const size_t at = random() % (text.size() + 1);
            switch (random() % 5)
            {
                case 0: text.insert (at, Pick (pieces)); break;
                case 1: text.erase (at, random() % 6); break;
                case 2: text.insert (at, Pick (seeds)); break;
                case 3: text.insert (at, 1, static_cast<char> (random())); break;
                default:
                    const std::string piece = Pick (pieces);
                    // Up to 2999 copies at one place: "((" taken 2000 times opens 4000 brackets,
                    // so the parser meets deep nesting.
                    for (size_t n = random() % 3000; n > 0; --n)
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

    static constexpr const char* seeds[] = {
        "x = 1; y = x + 2 * -3 ^ 2",
        "for(i = 0, i < 5, i = i + 1, s = s + i)",
        "if(a > 1 && b <= 2 || !c, max(1, 2, 3), min(4))",
        "print('a;b', \"c\", `d`); setparam('_x|1', .5)",
        "0x1F + 0b101 - inf * nan(1) / 1e-5",
        "centerex(x, 0.1, 100, 25) == defnz(u, 0, 5)",
        "rubik('UUFUUFUUFRRRRRRRRRFFDFFDFFDDDBDDBDDBLLLLLLLLLUBBUBBUBB')",
        "jog(0, 1, 2, 3); usb('a', 'b', 1); midi_noteOff(1, 2, 3); year(1e9); round(1e300, 400)",
    };
    static constexpr const char* pieces[] = {"(", ")", "((", "x(", "-",  "!", "-!",   "x=", "+1",    "^2",
                                             ",", ";", "'",  "\"", "==", "|", "nan(", ".",  "1e999", " "};

    std::mt19937 random{7};
};
}

TEST (EvaluatorFuzz, AnyTextGivesAResultOrAnError)
{
    Mutator mutator;
    int failures = 0, successes = 0;
    for (int i = 0; i < 20000; ++i)
    {
        const std::string text = mutator.Next();
        Evaluator evaluator;
        double result = 0.0;
        std::string error;
        // A refusal without a message counts on neither side.
        if (evaluator.Execute (text, result, error))
            ++successes;
        else
            failures += error.empty() ? 0 : 1;
        // NaN differs from 0.0 too, so an error that leaves NaN behind fails here.
        EXPECT_FALSE (! error.empty() && result != 0.0) << text;
    }
    // Without both outcomes the loop would prove little.
    EXPECT_GT (failures, 10);
    EXPECT_GT (successes, 10);
}
