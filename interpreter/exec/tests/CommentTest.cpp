/*
 * Runs short programs with bracketed comments and checks what these leave behind: records at the
 * machine, numbered and named parameters, answers of dialogs and the colour of the drawing. Run
 * brings a program to the recording machine, whereas Preview only reads it, and some tests compare
 * the two. Both are expected to give -1 when nothing goes wrong. Where one runner serves several
 * programs, the later expectations build on what the earlier programs stored, so their order
 * matters.
 */
#include "expr/ExprServices.h"
#include "interpreter/run/tests/RunProgram.h"

#include <gtest/gtest.h>

using Texts = std::vector<std::pair<int, std::string>>;

static Texts Comments (const ProgramRunner& runner)
{
    Texts texts;
    for (const auto& record : runner.machine.OfType (MotionCmd::Comment))
        texts.push_back ({record.comment.commentKind, record.comment.text});
    return texts;
}

TEST (Comments, ReachTheMachineInTheirOrder)
{
    // The text is what follows the first comma, blanks included. Most words must match as a whole:
    // (clearance check) and (logclosed) leave no record, nor does (status x) without its comma.
    // Words that begin with "point" are looser, as (Pointed end) and (pointsfoo) both arrive as
    // kind 15.
    const struct
    {
        const char* program;
        Texts texts;
    } cases[] = {
        {"(MSG,Hello) (print, b)", {{4, "Hello"}, {2, " b"}}},
        {"(msgdlg,Hello)", {{4, "Hello"}}},
        {"(status) (status x) (status,x)", {{3, ""}, {3, "x"}}},
        {"(clear) (clearance check) (logclose) (logclosed)", {{1, ""}, {11, ""}}},
        {"(Pointed end) (pointsfoo) (point,X1) (pointpos) (pointsclear)", {{15, ""}, {15, ""}, {13, "X1"}, {14, ""}, {16, ""}}},
        {"(name,Part A) (dlg,a) (dlgshow) (dlgshow,x)", {{22, ""}}},
    };
    for (const auto& c : cases)
    {
        ProgramRunner runner;
        ASSERT_EQ (runner.Run (c.program), -1) << runner.errors.GetText (true);
        EXPECT_EQ (Comments (runner), c.texts) << c.program;
    }

    ProgramRunner runner;
    // Within one block the order of execution counts, not that of writing: M3 stands last but its
    // record comes first, and the message comes before the move.
    ASSERT_EQ (runner.Run ("(msg,a) G1 F100 X1 M3"), -1);
    EXPECT_EQ (runner.RecordTypes(),
               (std::vector<int>{MotionCmd::Begin, MotionCmd::Spindle, MotionCmd::Comment, MotionCmd::MoveLine, MotionCmd::End}));
}

TEST (Comments, ThoseThatReadPositionsWaitForTheMachine)
{
    // The word alone does not decide: (expr) waits for sleep(1) but not for a plain assignment.
    for (const auto& [comment, waits] : {std::pair{"(pointpos)", true},
                                         {"(py,x)", true},
                                         {"(pythr,x)", true},
                                         {"(expr,sleep(1))", true},
                                         {"(expr,a = 1)", false},
                                         {"(print,x)", false},
                                         {"(point,X1)", false}})
    {
        ProgramRunner runner;
        ASSERT_EQ (runner.Run (comment), -1) << comment;
        std::vector<int> types{MotionCmd::Begin, MotionCmd::Comment, MotionCmd::End};
        // The wait belongs in front of the comment, directly after Begin; behind it, it would come
        // too late for the position that is read.
        if (waits)
            types.insert (types.begin() + 1, MotionCmd::Synchronize);
        EXPECT_EQ (runner.RecordTypes(), types) << comment;
    }
}

TEST (Comments, ABlockPausesAtItsEndOnly)
{
    ProgramRunner runner;
    // Two M0 give a single Pause, and it follows the move although the first M0 stands before it.
    ASSERT_EQ (runner.Run ("(block_begin)\nM0\nG1 F100 X1\n(block_end) M0"), -1) << runner.errors.GetText (true);
    EXPECT_EQ (runner.RecordTypes(), (std::vector<int>{MotionCmd::Begin, MotionCmd::MoveLine, MotionCmd::Pause, MotionCmd::End}));
}

TEST (Comments, WriteListsIntoParameters)
{
    // The first parameter holds the count and the values follow, rounded: 5, 6.6, 7 become 3, 5,
    // 7, 7. Escapes have a fixed width, so \x4Z gives only 4 and \65a only 65, and text ends at a
    // comma. A checksum adds two values and raises the count from 2 to 4; with a count of 5000 the
    // list stays as it is.
    const struct
    {
        const char* program;
        int first;
        std::vector<double> values;
    } cases[] = {
        {"(array,1100,5,6.6,7)", 1100, {3, 5, 7, 7}},
        {"(arrchr,1050,AB\\n)", 1050, {3, 65, 66, 10}},
        {"(arrchr,1050,\\x41Z)", 1050, {2, 65, 90}},
        {"(arrchr,1050,\\x4Z)", 1050, {1, 4}},
        {"(arrchr,1050,\\65a\\999\\\\\\x4)", 1050, {3, 65, 999, 92}},
        {"(arrchr,1050,a,b)", 1050, {1, 97}},
        {"(array,1200,1,2)\n(crc16,1200)", 1200, {4, 1, 2, 129, 225}},
        {"(array,1200,0)\n#1200=5000\n(crc16,1200)", 1200, {5000, 0}},
    };
    for (const auto& c : cases)
    {
        ProgramRunner runner;
        ASSERT_EQ (runner.Preview (c.program), -1) << c.program << runner.errors.GetText (true);
        std::vector<double> values;
        // Reads one parameter more than expected; it has to be unset, which shows that the list is
        // not longer.
        for (int i = 0; i <= (int) c.values.size(); ++i)
            values.push_back (runner.state.namedValues.GetValue (std::to_string (c.first + i), true, true, -1));
        EXPECT_TRUE (std::isnan (values.back())) << c.program;
        values.pop_back();
        EXPECT_EQ (values, c.values) << c.program;
    }

    ProgramRunner runner;
    EXPECT_EQ (runner.Run ("(array,1100,5,x,7)"), 1);
    EXPECT_EQ (runner.Error(), "Invalid argument for '(array)'");
}

TEST (Comments, AProgramThatIsOnlyReadAnswersItsDialogItself)
{
    // Shared by the runs below on purpose, since stored answers have to outlive the program that
    // gave them.
    ProgramRunner runner;
    const auto run = [&] (const std::string& program, const char* parameter)
    {
        // The added line copies the named parameter into #1500, which can be looked up by number
        // after the run.
        EXPECT_EQ (runner.Preview (program + "\n#1500 = #<" + parameter + ">"), -1) << runner.errors.GetText (true);
        return runner.state.namedValues.GetValue ("1500", true, true, -1);
    };

    // The label "Feed Rate" names the parameter feed_rate, and the default is an expression: 2*50
    // gives 100.
    EXPECT_EQ (run ("(name,Hole)\n(dlg,Feed Rate,def='2*50',dec=0)\n(dlgshow)", "feed_rate"), 100.0);
    // A value the parameter already has wins over the default. The next run no longer sets it and
    // still gets 7, from the store of dialog D; dialog E has nothing stored and falls back to 1.
    EXPECT_EQ (run ("#<depth> = 7\n(dlgname,D)\n(dlg,Depth,store,def=1)\n(dlgshow)", "depth"), 7.0);
    EXPECT_EQ (run ("(dlgname,D)\n(dlg,Depth,store,def=1)\n(dlgshow)", "depth"), 7.0);
    EXPECT_EQ (run ("(dlgname,E)\n(dlg,Depth,store,def=1)\n(dlgshow)", "depth"), 1.0);
    // Answers belong to the program that asked.
    EXPECT_EQ (run ("#<depth> = 7\n(name,Slot)\n(dlgname)\n(dlg,Depth,store,def=1)\n(dlgshow)", "depth"), 7.0);
    EXPECT_EQ (run ("(name,Groove)\n(dlgname)\n(dlg,Depth,store,def=1)\n(dlgshow)", "depth"), 1.0);
    // A default is in the units of the display, a parameter in those of the program.
    EXPECT_EQ (run ("G20\n(dlgname,E)\n(dlg,Width,setunits,def=50.8)\n(dlgshow)", "width"), 2.0);
}

TEST (Comments, ADialogOfAProgramThatIsOnlyReadChangesNothingOutside)
{
    struct Log : Kestrovan::ExpressionUtils::ExprServices
    {
        void Print (const std::string&, bool) override { ++prints; }
        int prints = 0;
    } log;
    ProgramRunner runner;
    // log is declared before runner and so is destroyed after it, which keeps this pointer valid
    // for as long as runner exists.
    runner.services.evaluator.SetServices (&log);
    ASSERT_EQ (runner.Preview ("(dlg,a,def=print(5))"), -1);
    EXPECT_EQ (log.prints, 0);
    ASSERT_EQ (runner.Run ("(dlg,a,def=print(5))"), -1);
    EXPECT_EQ (log.prints, 1);
}

TEST (Comments, ColourTheDrawing)
{
    ProgramRunner runner;
    const auto colour = [&] (const std::string& program)
    {
        EXPECT_EQ (runner.Preview (program), -1) << runner.errors.GetText (true);
        return (unsigned) runner.path.colour;
    };
    EXPECT_EQ (colour ("(color=0xFF0000)\nG0 X1"), 0xffff0000u);
    // 255 is set first so that the expected 0 proves a reset, by an unreadable colour here and by
    // a missing one below, and not just an untouched start value.
    EXPECT_EQ (colour ("(color=255)\n(color=red)\nG0 X1"), 0u);
    EXPECT_EQ (colour ("(color=255)\n(color)\nG0 X1"), 0u);
}
