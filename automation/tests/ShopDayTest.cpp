/*
 * Drives a machine control program from outside, as an operator or another program would, and
 * checks what it reports. Requests go over a pipe as single lines of text and come back as short
 * strings, which are polled until they fit because the program works at its own pace. The first
 * fixture owns the started program and wraps the pipe; the second adds a window manager and
 * xdotool for mouse and keys, and uses the pipe mainly to see their effect. Within a test, state
 * carries from step to step: offsets, overrides and positions set early are counted on later, so
 * steps can't be reordered freely.
 */
#include "automation/pipe/PipeClient.h"
#include "core/NumberText.h"
#include "testsupport/StartedProgram.h"

#include <cmath>
#include <gtest/gtest.h>

// One day at a machine, driven by another program.
class ShopDay : public testing::Test
{
protected:
    explicit ShopDay (const juce::String& settings = {}) : program (settings)
    {
        // The member is built before this body runs, so its folder already exists. The variable
        // holds for the whole test process, and commands run through std::system inherit it.
        setenv ("TMPDIR", program.folder.path().c_str(), 1);
    }
    ~ShopDay() override { unsetenv ("TMPDIR"); }

    // clang-format off
    static std::string Ask (const std::string& request) { return PipeTransact (request + "\n", true); }
    static double Number (const std::string& word) { return parseDouble (Ask (word).c_str()); }
    static bool Until (const std::string& request, const std::string& reply = "1") { return waitUntil ([&] { return Ask (request) == reply; }); }
    static bool UntilBeyond (const std::string& word, double value) { return waitUntil ([&] { return Number (word) > value; }); }
    // clang-format on
    static bool UntilNear (const std::string& word, double value, double tolerance = 0.001)
    {
        // The bound itself is excluded: 1200 with a tolerance of 20 accepts readings above 1180
        // and below 1220.
        return waitUntil ([&] { return std::abs (Number (word) - value) < tolerance; });
    }

    // A failed assertion in here only returns from this helper. A caller that must not go on
    // without the program wraps the call in ASSERT_NO_FATAL_FAILURE.
    static void Open (const std::string& code)
    {
        ASSERT_TRUE (Until ("isopenenabled"));
        ASSERT_EQ (Ask ("opencode " + code), "1");
        ASSERT_TRUE (Until ("isstartenabled"));
    }

    // Moves as the operator types them, to their end.
    static void Move (const std::string& code)
    {
        // The same word is asked twice: first for being ready to take a command, then, once the
        // command is accepted, for its end.
        ASSERT_TRUE (Until ("iscodeexenabled"));
        ASSERT_EQ (Ask ("startcode " + code), "1") << code;
        ASSERT_TRUE (Until ("iscodeexenabled")) << code;
    }

    // Waits for rest first, then sends the request without looking at a reply, and takes an exit
    // code of 0 as the proof of an orderly end.
    void Exit()
    {
        ASSERT_TRUE (Until ("isidle"));
        PipeTransact ("exit\n", false);
        ASSERT_EQ (program.End (0), 0) << program.Output();
    }

    StartedProgram program;
};

TEST_F (ShopDay, IsDrivenFromOutside)
{
    // The first part: watched, slowed down, halted, stopped in the middle of a cut.
    const auto file = program.folder.write ("first part.nc", "G21 G90\nG1 X30 F1200\nG1 X300\nM30\n");
    ASSERT_TRUE (Until ("isopenenabled"));
    ASSERT_EQ (Ask ("openfile \"" + file + "\""), "1");
    ASSERT_TRUE (Until ("isstartenabled"));
    EXPECT_EQ (Ask ("filename"), file);
    EXPECT_EQ (Ask ("linecount"), "4");
    ASSERT_EQ (Ask ("start"), "1");
    EXPECT_TRUE (UntilNear ("speed", 1200, 20));
    EXPECT_EQ (Ask ("param _ovrd_speedfeed=0.5"), "0.500000");
    EXPECT_TRUE (UntilNear ("speed", 600, 10));
    EXPECT_TRUE (UntilBeyond ("posworkx", 10));

    ASSERT_EQ (Ask ("pause"), "1");
    EXPECT_TRUE (Until ("ispause"));
    // Being paused and standing still are checked apart: the axis counts as halted when two
    // readings 200 ms apart are exactly equal.
    EXPECT_TRUE (waitUntil (
        []
        {
            const double position = Number ("posworkx");
            Clock::Sleep (200);
            return Number ("posworkx") == position;
        }));
    EXPECT_EQ (Ask ("isidle"), "0");
    EXPECT_EQ (Ask ("param _ovrd_speedfeed=2"), "2.000000");
    // The same request again releases the pause. The override of 2 was set during the halt.
    ASSERT_EQ (Ask ("pause"), "1");
    EXPECT_TRUE (UntilBeyond ("posworkx", 35));
    // Lines count from 0: past X30 the third line of the file, G1 X300, is running, and that is
    // number 2.
    EXPECT_EQ (Ask ("linenum"), "2");
    ASSERT_EQ (Ask ("stop"), "1");
    EXPECT_TRUE (Until ("isidle"));
    // Well short of X300, so it was the stop that ended the cut and not the end of the program.
    EXPECT_LT (Number ("posworkx"), 290);

    // An emergency stop in a move; nothing runs before its release.
    ASSERT_TRUE (Until ("iscodeexenabled"));
    ASSERT_EQ (Ask ("startcode G1 X300 F600"), "1");
    EXPECT_TRUE (UntilBeyond ("speed", 500));
    ASSERT_EQ (Ask ("estop_enable"), "1");
    EXPECT_TRUE (Until ("isestop"));
    EXPECT_EQ (Ask ("startcode G0 X0"), "0");
    ASSERT_EQ (Ask ("estop_disable"), "1");

    Move ("G0 X12.5 Y-2");
    EXPECT_TRUE (UntilNear ("posworkx", 12.5));
    EXPECT_TRUE (UntilNear ("posworky", -2));
    // The first line gives tool 2 a length offset of -12.5, which is used only after the restart.
    // The second puts the origin of the first work system at X5, so the axis stays where it is and
    // reads 12.5 - 5 = 7.5.
    Move ("G10 L1 P2 Z-12.5\nG10 L2 P1 X5");
    EXPECT_TRUE (UntilNear ("posworkx", 7.5));

    // A tool change: the operator answers the box.
    ASSERT_EQ (Ask ("param _tc_enable=1") + Ask ("param _tc_action=1"), "1.0000001.000000");
    Open ("G21 G90\nG1 X5 F3000\nT2 M6\nG1 X9\nM30");
    ASSERT_EQ (Ask ("start"), "1");
    // Number 2 is the line T2 M6. Still not idle a second later means that the program waits there
    // instead of running on to X9.
    EXPECT_TRUE (Until ("linenum", "2"));
    Clock::Sleep (1000);
    EXPECT_EQ (Ask ("isidle"), "0");
    // Return is pressed again until the program has ended, as one press may come before the box
    // can take it.
    EXPECT_TRUE (waitUntil ([] { return std::system ("xdotool key Return sleep 1") == 0 && Ask ("isidle") == "1"; }));
    EXPECT_TRUE (UntilNear ("posworkx", 9));
    EXPECT_EQ (Number ("param _current_tool"), 2);

    // The last part runs to its end.
    Open ("G21 G90\nG2 X9 Y8 I0 J5 F3000\nG1 X3 Y4 Z-1\nM30");
    ASSERT_EQ (Ask ("start"), "1");
    EXPECT_TRUE (UntilNear ("posworkz", -1) && Until ("isidle"));

    // The next morning.
    const double machineX = Number ("posmotorx");
    Exit();
    program.Start ({});
    ASSERT_TRUE (Until ("iscodeexenabled")) << program.Output();
    EXPECT_TRUE (UntilNear ("posmotorx", machineX));
    EXPECT_TRUE (UntilNear ("posworkx", machineX - 5));
    // The tool change action of 1 and the override of 2, both set before the restart, add up to 3.
    EXPECT_EQ (Number ("param _tc_action") + Number ("param _ovrd_speedfeed"), 3);
    const double tip = Number ("posworkz");
    Move ("G43 H2");
    // The offset of -12.5 is taken off the position, so the reading rises by 12.5 though nothing
    // moves.
    EXPECT_TRUE (UntilNear ("posworkz", tip + 12.5));
    Exit();
}

// The same machine by mouse and keys alone; the other program only looks on.
class Operator : public ShopDay
{
protected:
    struct Place
    {
        int x, y;
    };
    // In the window below, which has no title bar of its own.
    static constexpr Place emergencyStop{28, 49}, open{79, 49}, start{122, 49}, stop{163, 49}, pause{204, 49}, setXYZero{29, 309},
        secondLine{1150, 103}, programMenu{182, 14}, edit{195, 74}, editorText{800, 500}, upload{578, 383};

    // Clicks go to fixed screen pixels, so the window has to sit at 0,0 with exactly this size.
    // Another size or toolbar layout means measuring the places anew.
    Operator() : ShopDay ("<displayX>0</displayX><displayY>0</displayY><displayW>1280</displayW><displayH>800</displayH>")
    {
        Run ("openbox >/dev/null 2>&1 &");
    }

    static bool Run (const std::string& command) { return std::system (command.c_str()) == 0; }
    static bool Keys (const std::string& keys) { return Run ("xdotool " + keys); }
    // A moment between two clicks, or they are a double click.
    static bool Click (Place place)
    {
        // The pauses put at least 0.7 seconds between two clicks: 0.2 after one and 0.5 before the
        // next.
        return Keys ("mousemove " + std::to_string (place.x) + ' ' + std::to_string (place.y) + " sleep 0.5 click 1 sleep 0.2");
    }
    // Again until it had its effect: a window that has just come up can miss a click.
    static bool ClickUntil (Place place, const std::string& request, const std::string& reply = "1")
    {
        // The inner wait gives a click time to show its effect before the next one. That matters
        // for the pause button, where a second click would undo the first.
        return waitUntil ([&] { return Click (place) && waitUntil ([&] { return Ask (request) == reply; }, 3); });
    }
};

TEST_F (Operator, OpensJogsRunsHaltsStopsAndEdits)
{
    const auto file = program.folder.write ("part.nc", "G21 G90\nG1 X5 F3000\n(msg,Clamp it)\nG1 X10\nM0\nG1 X300 F600\nM30\n");
    ASSERT_TRUE (Until ("isopenenabled"));
    ASSERT_TRUE (waitUntil ([] { return Click (open) && Keys ("sleep 1 search --onlyvisible --name '^Open$' >/dev/null"); }));
    // The first Return takes the name, the second one the file.
    ASSERT_TRUE (Keys ("type " + file));
    ASSERT_TRUE (waitUntil ([] { return Keys ("key Return sleep 0.5") && Ask ("linecount") == "7"; }));
    ASSERT_TRUE (Until ("isstartenabled"));

    // Jogs with the listing selected, and takes the place as zero.
    ASSERT_TRUE (Click (secondLine));
    // Each try holds the keys for 0.4 seconds, and it is repeated until the axis has really moved.
    EXPECT_TRUE (waitUntil (
        [] { return Keys ("keydown ctrl keydown Right sleep 0.4 keyup Right keyup ctrl") && Number ("posmotorx") > 0.1; }));
    ASSERT_TRUE (Until ("isidle"));
    const double place = Number ("posmotorx");
    // Only the origin may move: the work position reads zero while the motor position stays the
    // same.
    EXPECT_TRUE (ClickUntil (setXYZero, "posworkx", "0.000000"));
    EXPECT_EQ (Number ("posmotorx"), place);

    // Runs: a message, a halt, a pause in a cut, a stop.
    ASSERT_TRUE (ClickUntil (start, "isidle", "0"));
    ASSERT_TRUE (Until ("linenum", "2"));
    ASSERT_TRUE (waitUntil ([] { return Keys ("key Return sleep 1") && Ask ("linenum") == "4"; }));
    EXPECT_TRUE (UntilNear ("posworkx", 10) && Until ("ispause"));
    ASSERT_TRUE (ClickUntil (start, "ispause", "0"));
    EXPECT_TRUE (UntilBeyond ("posworkx", 12));
    ASSERT_TRUE (ClickUntil (pause, "ispause"));
    const double halted = Number ("posworkx");
    ASSERT_TRUE (ClickUntil (pause, "ispause", "0"));
    EXPECT_TRUE (UntilBeyond ("posworkx", halted + 2));
    ASSERT_TRUE (Click (stop));
    EXPECT_TRUE (Until ("isidle"));
    EXPECT_LT (Number ("posworkx"), 290);

    // Writes another program and runs that.
    ASSERT_TRUE (Click (programMenu) && Click (edit) && Click (editorText));
    // Selecting everything first makes the typed line replace the old program.
    ASSERT_TRUE (Keys ("key ctrl+a") && Keys ("type 'G90 G1 X7 F3000'"));
    // The default reply "1" is a count here: the new program has one line where the old one had
    // seven.
    EXPECT_TRUE (ClickUntil (upload, "linecount"));
    ASSERT_TRUE (Until ("isstartenabled"));
    ASSERT_TRUE (Click (start));
    EXPECT_TRUE (UntilNear ("posworkx", 7));
}

// Whatever the machine is busy with or waits for as one of the two buttons is clicked.
TEST_F (Operator, StopsWithAClickFromEveryState)
{
    // The expression file is written between the two runs, so that the new one finds it. From then
    // on a start first shows a box.
    Exit();
    program.folder.write ("profiles/Test/Expr.txt", "#OnStart\nmsg('Close the door')\n");
    program.Start ({});
    // 300 units at 60 a minute last five minutes, so a cut can't end by itself before the click.
    // The jog step first releases keys left down by an earlier try, then leaves them held.
    const std::string cut = "G91 G1 X300 F60", startCut = "startcode " + cut, closeDoor = "xdotool sleep 1 key Return sleep 0.3",
                      holdJogKey = "xdotool keyup Right keyup ctrl mousemove 1150 103 click 1 sleep 0.3 "
                                   "keydown ctrl keydown Right sleep 0.5";
    ASSERT_NO_FATAL_FAILURE (Open ("M0\n" + cut));
    // Steps run in order and build on each other: a start opens the box, closing it leads to the
    // M0, and a command can then be given at that halt. Where a cut follows a wait, a stop that
    // ended only the wait would show as movement.
    const struct
    {
        const char* state;
        std::vector<std::string> steps; // requests, and what the operator does
    } cases[] = {
        {"a cut", {startCut}},
        {"a cut, and a menu is open", {startCut, "xdotool mousemove 333 14 click 1"}},
        {"a cut, and a box is open", {startCut, "msg Look"}},
        {"a cut, and the focus is in the MDI line", {startCut, "xdotool mousemove 1150 765 click 1"}},
        {"a pause", {startCut, "pause_enable"}},
        {"a dwell", {"startcode G4 P600\n" + cut}},
        {"an input that doesn't come", {"startcode M59 P1\n" + cut}},
        {"a loop without moves", {"startcode o1 while [1]\n#1=1\no1 endwhile"}},
        {"an expression that waits", {"startcode (expr,sleep(600))\n" + cut}},
        {"a message of the program", {"startcode (msg,Look)\n" + cut}},
        {"a dialog of the program", {"startcode #<a>=1\n(dlgname,T)\n(dlg,A,param=a)\n(dlgshow)\n" + cut}},
        {"a jog by an expression", {"evaluate jog(0,1,0,0)"}},
        {"a jog key that is held", {holdJogKey}},
        {"a start that asks first", {"start"}},
        {"a halt", {"start", closeDoor}},
        {"a command at a halt", {"start", closeDoor, startCut}},
    };
    // Tells whether a step took effect, so that the caller can repeat it. Text that begins with
    // xdotool is run in the shell; anything else goes over the pipe, where every reply but "0"
    // counts as accepted.
    const auto take = [&] (const std::string& step)
    {
        if (step.rfind ("xdotool", 0) != 0)
            return Ask (step) != "0";
        return Run (step) && (step != closeDoor || Ask ("ispause") == "1") && // a box that has only just opened stays
               (step != holdJogKey || Ask ("isidle") == "0");                 // held-up windows ignore the press
    };
    // All rounds share one run of the program, so each has to leave it fit for the next.
    for (const Place button : {stop, emergencyStop})
        for (const auto& entry : cases)
        {
            SCOPED_TRACE (std::string (entry.state) + ", click at " + std::to_string (button.x));
            // Boxes may still be open.
            ASSERT_TRUE (waitUntil ([] { return Ask ("iscodeexenabled") == "1" || (Keys ("key Return sleep 1"), false); }));
            for (const auto& step : entry.steps)
                ASSERT_TRUE (waitUntil ([&] { return take (step); })) << step;
            // Without this the click could meet a machine at rest, and the check for idle would
            // prove nothing.
            ASSERT_TRUE (Until ("isidle", "0"));
            ASSERT_TRUE (Click (button));
            EXPECT_TRUE (Until ("isidle"));
            EXPECT_EQ (Ask ("isestop"), button.x == stop.x ? "0" : "1");
            const double place = Number ("posmotorx");
            Clock::Sleep (300);
            // At F60 a cut that went on would cover 0.3 units in these 300 ms. The jog key is
            // still held here and is released only afterwards.
            EXPECT_EQ (Number ("posmotorx"), place);
            Keys ("keyup Right keyup ctrl");
            Ask ("estop_disable");
        }
    Exit();
}

// Escape is the emergency stop of a machine that moves. At rest it closes menus and boxes.
TEST_F (Operator, TheStopKeyMeansTheMachineWhileItMoves)
{
    // The M0 comes first so that a start halts at once, as the last row below needs.
    ASSERT_NO_FATAL_FAILURE (Open ("M0\nG91 G1 X300 F60"));
    const std::string menu = "mousemove 333 14 click 1 sleep 0.5 ",
                      jog = "mousemove 1150 103 click 1 sleep 0.3 keydown ctrl keydown Right";
    // The request must answer "1", then the keys in before set the scene, press holds the Escape
    // and after tidies up. In the jog row the request starts nothing; the keys do.
    const struct
    {
        const char *state, *request;
        std::string before, press, after;
        bool stops;
    } cases[] = {
        {"a cut, Shift held", "startcode G91 G1 X300 F60", "sleep 0.3", "keydown shift key Escape", "keyup shift", true},
        {"a cut, a menu open", "startcode G91 G1 X300 F60", menu, "key Escape", "key Escape", true},
        {"a jog", "isrunning", jog, "key Escape", "keyup Right keyup ctrl", true},
        {"a halt, a menu open", "start", "sleep 0.5 " + menu, "key Escape", "sleep 0.1", false},
    };
    for (const auto& entry : cases)
    {
        SCOPED_TRACE (entry.state);
        ASSERT_TRUE (waitUntil (
            []
            {
                Ask ("estop_disable"); // on a busy computer an Escape can find its menu closed, and stops the machine at rest
                return Ask ("iscodeexenabled") == "1";
            }));
        ASSERT_EQ (Ask (entry.request), "1");
        ASSERT_TRUE (Keys (entry.before));
        ASSERT_TRUE (Until ("isidle", "0"));
        ASSERT_TRUE (Keys (entry.press));
        if (entry.stops)
        {
            EXPECT_TRUE (Until ("isestop"));
            EXPECT_TRUE (Until ("isidle"));
            Ask ("estop_disable"); // what is still held moves nothing
            const double place = Number ("posmotorx");
            Clock::Sleep (700);
            EXPECT_EQ (Number ("posmotorx"), place);
        }
        else
        {
            Clock::Sleep (500);
            // No emergency stop, but still paused: "0" and "1" joined. The Escape was for the menu
            // alone.
            EXPECT_EQ (Ask ("isestop") + Ask ("ispause"), "01");
        }
        Keys (entry.after);
    }
    // The last row leaves the program at its M0, so there is still something to stop.
    EXPECT_EQ (Ask ("stop"), "1");
}
