/*
 * Checks which requests a repeatedly evaluated text may make of the application. A start needs a
 * condition that has just become true, while stops, pauses and outputs repeat as long as it holds.
 * Stops from outside, moves by hand and silent devices hold starts back. The tests change
 * variables in the evaluator, evaluate the text again and compare the requests of that one
 * evaluation. A text remembers its earlier evaluations, so the order of the steps within a test
 * matters.
 */
#include "expr/RepeatedText.h"
#include "expr/tests/Recorder.h"

using namespace Kestrovan::ExpressionUtils;

namespace
{
// Adds settable answers to the questions on which a start depends. EStop is the one command name
// that counts as a stop.
struct Application : Recorder
{
    bool IsStop (const std::string& name, bool) override { return name == "EStop"; }
    double GetLastRest() override { return lastRest; }
    bool IsMovedByHand() override { return isMovedByHand; }
    double lastRest = 0.0;
    bool isMovedByHand = false;
};

struct RepeatedTextTest : testing::Test
{
    /** What the text asks of the application. */
    std::vector<std::string> Evaluate (RepeatedText& text, RepeatedText::Cause cause = RepeatedText::Time)
    {
        // Emptied first, so the list returned holds the requests of this evaluation and none from
        // before.
        application.calls.clear();
        // Lets the clock move on, so that a time noted before this call, such as lastRest, lies
        // earlier than the evaluation.
        Clock::Sleep (2);
        text.Evaluate (evaluator, result, cause);
        return application.calls;
    }
    void Set (const char* name, double value, const Silence& silence = {})
    {
        evaluator.SetVariable (name, false, value, silence);
    }

    using List = std::vector<std::string>;
    Application application;
    Evaluator evaluator{&application};
    double result = 0.0;
};
}

TEST_F (RepeatedTextTest, WhatIsHeldStartsOnceAndStopsAllTheTime)
{
    // The three lists belong to three evaluations in a row with the key held. An empty list means
    // that nothing may be asked again.
    const std::pair<const char*, std::vector<List>> cases[] = {
        {"if (key, start ())", {{"start"}, {}, {}}},
        {"if (key, startcode ('M3'))", {{"code M3"}, {}, {}}},
        {"if (key, cmd ('Faster', 2))", {{"cmd Faster 1:0,2,0,"}, {}, {}}},
        {"if (key, stop ())", {{"stop"}, {"stop"}, {"stop"}}},
        {"if (key, pause (1))", {{"pause 1"}, {"pause 1"}, {"pause 1"}}},
        {"if (key, cmd ('EStop'))", {{"cmd EStop 1:0,1,0,"}, {"cmd EStop 1:0,1,0,"}, {"cmd EStop 1:0,1,0,"}}},
        {"if (key, out (3, 1))", {{"out 3 on"}, {"out 3 on"}, {"out 3 on"}}},
    };
    for (const auto& [code, calls] : cases)
    {
        // One evaluation with the key up comes first, because a text starts nothing at its very
        // first evaluation, even if the condition holds.
        RepeatedText text (code);
        Set ("key", 0.0);
        Evaluate (text);
        // The second press shows that letting go makes the text ready to start again.
        for (int press = 0; press < 2; ++press)
        {
            Set ("key", 1.0);
            for (const auto& expected : calls)
                EXPECT_EQ (Evaluate (text), expected) << code;
            Set ("key", 0.0);
            EXPECT_EQ (Evaluate (text), List{}) << code;
        }
    }
}

TEST_F (RepeatedTextTest, AtRestNothingStartsByItself)
{
    RepeatedText text ("if (idle, start ())");
    Set ("idle", 1.0);
    EXPECT_EQ (Evaluate (text), List{}) << "the first evaluation of all";
    // One round of work: idle falls, the text sees it, `end` tells how the work ended, and idle
    // rises. The list returned is from the rise; a further evaluation must stay empty.
    const auto run = [&] (const std::function<void()>& end)
    {
        Set ("idle", 0.0);
        Evaluate (text);
        end();
        Set ("idle", 1.0);
        const auto calls = Evaluate (text);
        EXPECT_EQ (Evaluate (text), List{});
        return calls;
    };
    EXPECT_EQ (run ([] {}), List{"start"}) << "the normal end of a program";
    // A stop, or a rest noted during the round, keeps the rise of idle from starting anything.
    EXPECT_EQ (run ([] { Permission::Stop(); }), List{});
    EXPECT_EQ (run ([&] { application.lastRest = Clock::Seconds(); }), List{});
    // The round after that starts again, so the holding back does not outlast the round it belongs
    // to.
    EXPECT_EQ (run ([] {}), List{"start"});

    // Somebody presses a key: that of a device also takes its stop back
    RepeatedText toggle ("if (idle, cmd ('EStop'))");
    // This is the first evaluation of the text, yet a press acts at once. It passes the command on
    // without an argument, where an evaluation by time sends the value 1.
    EXPECT_EQ (Evaluate (toggle, RepeatedText::Press), List{"cmd EStop 0:0,0,0,"});
    for (const auto cause : {RepeatedText::Press, RepeatedText::LatePress})
    {
        // The condition is still true from the last round, so what differs between the two passes
        // is the cause alone.
        text.PassOver();
        Permission::Stop();
        EXPECT_EQ (Evaluate (text, cause), cause == RepeatedText::Press ? List{"start"} : List{});
    }
}

TEST_F (RepeatedTextTest, AMoveByHandFreesNoClamp)
{
    // Idle falls and rises around a move by hand; during the move nothing may be asked. Returns
    // the requests made at the rise.
    const auto moveByHand = [this] (RepeatedText& text)
    {
        application.isMovedByHand = true;
        Set ("idle", 0.0);
        for (int i = 0; i < 3; ++i)
            EXPECT_EQ (Evaluate (text), List{});
        application.isMovedByHand = false;
        Set ("idle", 1.0);
        return Evaluate (text);
    };
    RepeatedText text ("if (idle && clamped, start ())");
    Set ("idle", 1.0);
    Set ("clamped", 1.0);
    Evaluate (text);
    EXPECT_EQ (moveByHand (text), List{});
    // Releasing and closing the clamp while idle stays 1 is a new reason to start, so the move
    // before no longer holds it back.
    Set ("clamped", 0.0);
    Evaluate (text);
    Set ("clamped", 1.0);
    EXPECT_EQ (Evaluate (text), List{"start"});
    EXPECT_EQ (moveByHand (text), List{"start"}) << "the move that the text has started itself";
}

TEST_F (RepeatedTextTest, NothingMovesByTheValueOfASilentDevice)
{
    // The flag is shared with the variable, so changing it later takes effect without setting the
    // variable again.
    const auto silence = std::make_shared<std::atomic<bool>> (true);
    const std::string all = "start (); jog (0, place, 0, 0); pause (0); stop (); jog (0, 0, 0, 0)";
    // With x at 0, place becomes -128 / 127, about -1.01, which would be a jog at full speed or
    // more. `computed` reads place alone, so the silence of x has to pass through the assignment
    // in `direct`, which is evaluated first.
    RepeatedText direct ("place = (x - 128) / 127; " + all), computed (all), other ("jog (0, y, 0, 0)");
    for (auto* text : {&direct, &computed, &other})
        Evaluate (*text);
    Set ("x", 0.0, silence);
    Set ("y", 1.0);
    // Of the five requests two are left: the stop and the jog with nothing but zeros. The start,
    // the moving jog and the end of the pause are dropped.
    const List stops = {"stop", "jog run 0 0 0 0 0 0 0 0 0 50 0.5"};
    EXPECT_EQ (Evaluate (direct), stops);
    EXPECT_EQ (Evaluate (computed), stops);
    // y came without a silence, so its jog goes through unchanged.
    EXPECT_EQ (Evaluate (other), List{"jog run 1 0 0 0 0 0 0 0 0 50 0.5"});
    application.calls.clear();
    // Evaluated directly and not as a repeated text, the same silent value may start.
    EXPECT_TRUE (evaluator.Evaluate ("if (x == 0, start ())", result));
    EXPECT_EQ (application.calls, List{"start"}) << "a button";

    // What was held before the silence has started already
    *silence = false;
    // Five requests less the start, which counts as made already, leave four.
    EXPECT_EQ (Evaluate (computed).size(), 4u);
}

TEST_F (RepeatedTextTest, AnErrorIsToldOnceAndTheTextRunsOn)
{
    struct Errors : Callback
    {
        int count = 0;
        void OnResult (const std::string&, const std::string&, double) override {}
        void OnError (const std::string&, const std::string&) override { ++count; }
    } errors;
    evaluator.SetCallback (&errors);
    RepeatedText text ("if (key == 1, stop ()); if (key == 2, bad (1))");
    // The key is 2 twice, so the unknown call fails twice but is reported once; the stop at 1
    // shows that the errors have not switched the text off.
    for (const double key : {2, 2, 1})
    {
        Set ("key", key);
        EXPECT_EQ (Evaluate (text), key == 1 ? List{"stop"} : List{});
    }
    EXPECT_EQ (errors.count, 1);
}
