/*
 * Runs the built-in functions through an evaluator whose services are a Recorder, so what a
 * function asks of the application becomes a list of strings that tests can compare. The fixture's
 * helpers separate the three outcomes: a number with an optional text, an error message, and the
 * calls made. On top of plain results the tests hold the limits on machine requests, the silence
 * of dry runs and the way waiting functions end when a stop comes. The evaluator and its services
 * last for a whole test, so variables, settings and slice counts carry over between runs within
 * it.
 */
#include "expr/Functions.h"
#include "core/Permission.h"
#include "expr/Evaluator.h"
#include "expr/tests/Recorder.h"
#include "testsupport/TempFolder.h"

#include <ctime>
#include <set>

using namespace Kestrovan::ExpressionUtils;

namespace
{
// Keeps the text of the last statement that succeeded. Errors are ignored because Execute hands
// them back itself.
struct TextResult : Callback
{
    std::string text;
    void OnResult (const std::string&, const std::string& textResult, double) override { text = textResult; }
    void OnError (const std::string&, const std::string&) override {}
};

class Functions : public testing::Test
{
protected:
    // Expects success. The text is set to "none" first, so that an empty text reported by a
    // function can be told from no report at all.
    double Run (const std::string& text)
    {
        double result = 0.0;
        std::string error;
        textResult.text = "none";
        EXPECT_TRUE (evaluator.Execute (text, result, error, &textResult)) << text << ": " << error;
        return result;
    }

    std::string Error (const std::string& text)
    {
        double result = 0.0;
        std::string error;
        EXPECT_FALSE (evaluator.Execute (text, result, error)) << text;
        return error;
    }

    /** What the text asked of the application. */
    std::vector<std::string> Calls (const std::string& text)
    {
        // Drops the calls of earlier texts, so the list holds what this text alone has caused.
        services.calls.clear();
        Run (text);
        return services.calls;
    }

    using List = std::vector<std::string>;

    // Declared before the evaluator, which keeps its address: members are made in this order and
    // destroyed in reverse, so the services outlive their user.
    Recorder services;
    Evaluator evaluator{&services};
    TextResult textResult;
};
}

TEST_F (Functions, AreAllThereUnderOneNameEach)
{
    std::set<std::string> names;
    for (const auto& function : GetFunctionHelp())
        names.insert (function.name);
    // A set drops duplicates, so equal sizes prove that no name occurs twice. Adding or removing a
    // function means changing both numbers.
    EXPECT_EQ (names.size(), 134u);
    EXPECT_EQ (GetFunctionHelp().size(), 134u);
}

// Rounding goes away from zero: round(-2.5) is -3 and roundup(-1.2) is -2. Tiny errors are
// forgiven, so floor(2.99999999999999) is 3, but floor(2.9999) is 2. Bit functions round their
// arguments first: and(1.6, 3) is 2 & 3 = 2. chr packs the last four characters: 'ABCDE' gives the
// bytes of BCDE, 0x42434445 = 1111704645.
TEST_F (Functions, Results)
{
    // def takes the first value that is set, even 0, while defnz also passes over zeros and what
    // is nearly zero. inc and dec wrap at their limit: inc(9, 9, 0) is 0 and dec(0, 0, 10) is 10;
    // an unset value counts on from the start, so inc(unset, 9, 3) is 4. The digits 1 to 9 are the
    // customary check input for CRCs.
    const struct
    {
        const char* text;
        double expected;
    } cases[] = {
        {"ABS(-2)", 2},
        {"atan2(1, 0)", 1.5707963267948966},
        {"sqrt(-1)", unset},
        {"log(nan())", unset},
        {"min(3, nan(), 1)", 1},
        {"max(4)", 4},
        {"round(2.5)", 3},
        {"round(-2.5)", -3},
        {"round(1.23456, 2)", 1.23},
        {"round(1234, -2)", 1200},
        {"exists(round(unset))", 0},
        {"round(1e12 + 0.4)", 1e12},
        {"roundup(1.2)", 2},
        {"roundup(-1.2)", -2},
        {"roundup(0.00000000000001)", 0},
        {"floor(2.99999999999999)", 3},
        {"floor(2.9999)", 2},
        {"ceil(3.00000000000001)", 3},
        {"ceil(3.0001)", 4},
        {"trunc(-1.7)", -1},

        {"def(unset, 0, 5)", 0},
        {"defnz(unset, 0, 5)", 5},
        {"defnz(unset, 1e-7, 0)", 0},
        {"defnz(3, 'text')", 3},
        {"inc(9, 9, 0)", 0},
        {"inc(8, 9, 0)", 9},
        {"inc(unset, 9, 3)", 4},
        {"dec(0, 0, 10)", 10},
        {"center(-0.5, 1)", 0},
        {"center(-2, 1)", -2},
        {"centerex(0.05, 0.1, 100, 25)", 0},
        {"centerex(25, 0, 100, 25)", 0.5},
        {"centerex(100, 0, 100, 25)", 1},
        {"centerex(-100, 0, 100, 25)", -1},
        {"centerex(30, 0, 100, 50)", 30},
        {"rand(0)", 0},
        {"rand(1.2, 1.4)", 1},

        {"hex('1FFFFFFFF')", 4294967295.0},
        {"hex('')", 0},
        {"bin('1010')", 10},
        {"chr('ABCDE')", 1111704645},
        {"not(0)", 4294967295.0},
        {"and(-1, 255)", 255},
        {"and(1.6, 3)", 2},
        {"xor(12, 10, 1)", 7},
        {"nor(0)", 4294967295.0},
        {"shl(1, 4)", 4294967279.0},
        {"shl(1, 32)", 4294967294.0},
        {"shr(256, 4)", 16},
        {"shr(1, 32)", 1},
        {"lnot(1e-14)", 1},
        {"land(1, 1e-12)", 1},
        {"lxor(2, 3)", 0},
        {"eq(0.1 + 0.2, 0.3)", 1},
        {"gt(nan(), 0)", 0},

        {"date('1970-01-02T00:00:00Z')", 86400},
        {"date('abc')", 0},
        {"second(59.999)", 59},
        {"millisec(59.999)", 999},
        {"millisec(-1.25)", -250},
        {"exists(year(nan()))", 0},

        {"rgb2hue(4294901760)", 0},
        {"rgb2hue(65280)", 120},
        {"rgb2sat(8421504)", 0},
        {"rgb2lum(16777215)", 100},
        {"cam_grab() + cam_color(1, 2)", 0},
        {"crc16('')", 65535},
        {"crc16('123456789')", 0x4B37},
        {"crc32('123456789')", 0xCBF43926},
        {"setunit(75, 3)", 75},
        {"midiin_channel('a', 'b')", 0},
        {"midiin_note(60.2)", 99},
    };
    for (const auto& c : cases)
    {
        // A statement that begins with a call cannot go on with an operator, which the case with
        // two added calls needs. Adding to 0 changes no result, and an unset one stays unset.
        const double result = Run (std::string ("0 + ") + c.text);
        if (std::isnan (c.expected))
            EXPECT_TRUE (std::isnan (result)) << c.text << " = " << result;
        else
            EXPECT_NEAR (result, c.expected, 1e-9) << c.text;
    }
}

TEST_F (Functions, Messages)
{
    // Messages use the function's own spelling whatever was typed, as with ABS and MIDI_NOTEON.
    // The number of parameters is checked before their kinds: pow(1) complains about the count,
    // pow('a', 'b') about parameter 1.
    const std::pair<const char*, const char*> cases[] = {
        {"ABS()", "Function 'abs' expects 1 parameters."},
        {"abs('2')", "Function 'abs' expects 'Value' parameter 1."},
        {"pi(1)", "Function 'pi' expects 0 parameters."},
        {"pow(1)", "Function 'pow' expects 2 parameters."},
        {"pow('a', 'b')", "Function 'pow' expects 'Value' parameter 1."},
        {"max()", "Function 'max' expects 1 or more parameters."},
        {"max('a')", "Function 'max' expects 'Value' parameter 1."},
        {"max(1, 'a', 3)", "Function 'max' expects 'Value' parameter."},
        {"exists()", "Function 'exists' expects 1 parameter."},
        {"notexists('a')", "Function 'notexists' expects number parameter."},
        {"round()", "Function 'round' expects 1 or more parameters."},
        {"round(1, 2, 3)", "Function 'round' expects 2 or less parameters."},
        {"rand(1, 2, 3)", "Function 'rand' expects 2 or less parameters."},
        {"rand(2, 2)", "Function 'rand' expects first parameter smaller than second."},
        {"log(0)", "Function 'log' expects parameter larger than zero."},
        {"def(1)", "Function 'def' expects 2 or more parameters."},
        {"defnz('a', 1)", "Function 'defnz' expects 'Value' parameter."},
        {"hex('0x10')", "Function 'hex' has invalid characters."},
        {"bin('102')", "Function 'bin' has invalid characters."},
        {"setparam('a', 'b')", "Function 'setparam' expects 'Value' parameter 2."},
        {"cmd()", "Function 'cmd' expects 1 or more parameters."},
        {"cmd('a', 1, 2, 3, 4)", "Function 'cmd' expects 4 or less parameters."},
        {"cmd('a', 'b', 3)", "Function 'cmd' expects 'Value' parameter 2."},
        {"jog(1, 2, 3)", "Function 'jog' expects 4 or 10 parameters."},
        {"jog('a', 'b', 0, 0)", "Function 'jog' expects 'Value' parameter."},
        {"jog('a', 0, 0, 0)", "Function 'jog' expects 'Value' parameter 1."},
        {"outpwm(1, 2)", "Function 'outpwm' expects 3 parameters."},
        {"outpwm(1, 2, 3)", "Function 'outpwm' expects 2 parameters."},
        {"usb('a')", "Function 'usb' expects 2 or more parameters."},
        {"usb('a', 'b', 'c')", "Function 'usb' expects 'Value' parameter."},
        {"MIDI_NOTEON(1)", "Function 'midi_noteOn' expects 3 parameters."},
        {"midi_noteOff(1, 2, 'a')", "Function 'midi_noteOff' expects 'Value' parameter 3."},
        {"rubik('a', 2)", "Function 'rubik' expects 'String' parameter 2."},
        {"sound_load(1, 2)", "Function 'sound_load' expects 'String' parameter 2."},
    };
    for (const auto& [text, message] : cases)
        EXPECT_EQ (Error (text), message) << text;
    // Parameters are checked before anything is asked of the application, so a faulty call has no
    // effect there.
    EXPECT_TRUE (services.calls.empty());
}

TEST_F (Functions, RandomNumbersStayInTheirRange)
{
    std::set<double> seen;
    // The upper bound is left out, so four numbers are possible. That 500 draws miss one of them
    // is practically impossible, and the test may demand the exact set.
    for (int i = 0; i < 500; ++i)
        seen.insert (Run ("rand(-2, 2)"));
    EXPECT_EQ (seen, (std::set<double>{-2, -1, 0, 1}));
}

TEST_F (Functions, LocalTime)
{
    // In TZ the sign counts west of Greenwich, so XXX-1 is one hour ahead of UTC and time 0 falls
    // at one o'clock. Each change of the variable needs tzset to take effect.
    setenv ("TZ", "XXX-1", 1);
    tzset();
    EXPECT_EQ (Run ("0 + year(0) * 10000 + month(0) * 100 + day(0)"), 19700101);
    EXPECT_EQ (Run ("hour(0)"), 1);
    unsetenv ("TZ");
    tzset();
}

TEST_F (Functions, TextForTheUser)
{
    // Each argument is a separate print between two line breaks. Numbers get at most six decimals
    // without trailing zeros, so 1e-7 prints as 0 and -1e-7 as -0.
    EXPECT_EQ (Calls ("print(1, 'text', 2.25)"), (List{"newline 0", "print 1", "print text", "print 2.25", "newline 0"}));
    EXPECT_EQ (Calls ("print(100, 1e-7, -1e-7, 0.1234567)"),
               (List{"newline 0", "print 100", "print 0", "print -0", "print 0.123457", "newline 0"}));
    // msg puts its parts on separate lines, while status joins them with nothing between.
    EXPECT_EQ (Calls ("msg('a', 'b', 3)"), (List{"message a\nb\n3"}));
    EXPECT_EQ (Calls ("status('Z=', 12.5)"), (List{"status Z=12.5"}));
    EXPECT_EQ (Calls ("clear()"), (List{"clear"}));
}

TEST_F (Functions, CommandsAndPrograms)
{
    // The number before the colon tells what was given: 0 nothing, 1 to 3 so many numbers, 4 a
    // text. A single number goes to the second place. With two or more the first is rounded to a
    // whole number, so 2.6 arrives as 3, and the others keep their fractions. An unset first
    // number becomes 0.
    EXPECT_EQ (Calls ("cmd('Stop')"), (List{"cmd Stop 0:0,0,0,"}));
    EXPECT_EQ (Calls ("cmd('Open', 'x')"), (List{"cmd Open 4:0,0,0,x"}));
    EXPECT_EQ (Calls ("cmd('Speed', 2.5)"), (List{"cmd Speed 1:0,2.5,0,"}));
    EXPECT_EQ (Calls ("mdi('A', 2.6, 1.5)"), (List{"mdi A 2:3,1.5,0,"}));
    EXPECT_EQ (Calls ("cmd('A', u, 1.5, 3)"), (List{"cmd A 3:0,1.5,3,"}));
    // The doubled backslash leaves \n in the expression, which the language itself turns into a
    // line break.
    EXPECT_EQ (Calls ("startcode('G0X10\\nG0X0')"), (List{"code G0X10\nG0X0"}));
    EXPECT_EQ (Calls ("pythr('a\\nb')"), (List{"python a\nb thread"}));
    EXPECT_EQ (Run ("py('a')"), 7.0);

    EXPECT_EQ (Calls ("cmdlist()"), (List{"print Machine.Start\n", "print Last\n"}));
    // The result is the number of names printed.
    EXPECT_EQ (Run ("cmdlist()"), 2.0);
    EXPECT_EQ (Calls ("mdilist()"), (List{"print ESTOP\n"}));
}

TEST_F (Functions, MachineRequestsNeedSoundNumbers)
{
    // A first argument of 0 runs and 1 makes a step. The speed of 0.01 is raised to 0.025, while 0
    // stays 0 so that an axis at rest does not start to move. Axes that are not given are 0 as
    // well.
    EXPECT_EQ (Calls ("jog(0, 0.01, 0, -1)"), (List{"jog run 0.025 0 -1 0 0 0 0 0 0 50 0.5"}));
    EXPECT_EQ (Calls ("jog(1, 0, 0, 0, 0, 0, 0, 0, 0, 1)"), (List{"jog step 0 0 0 0 0 0 0 0 1 50 0.1"}));
    // An unset speed counts as 0, but if it is unset whether to run or to step, nothing is asked
    // at all.
    EXPECT_EQ (Calls ("jog(0, u, 0, -1)"), (List{"jog run 0 0 -1 0 0 0 0 0 0 50 0.5"}));
    EXPECT_EQ (Calls ("jog(u, 1, 0, 0)"), List{});

    // A value near zero counts as zero here, while an unset one makes no request.
    EXPECT_EQ (Calls ("pause(1); pause(1e-7)"), (List{"pause 1", "pause 0"}));
    EXPECT_EQ (Calls ("pause(u)"), List{});

    EXPECT_EQ (Calls ("out(0, 1); out(31, 0.4)"), (List{"out 0 on", "out 31 off"}));
    // Outputs go from 0 to 31, and anything else is dropped without an error. 4294967296 is here
    // because cut to 32 bits it would become output 0, so the range has to be checked before the
    // conversion.
    for (const char* text : {"out(-4, 1)", "out(-1, 1)", "out(32, 1)", "out(u, 1)", "out(1, u)", "out(4294967296, 1)"})
        EXPECT_EQ (Calls (text), List{}) << text;

    EXPECT_EQ (Calls ("usb('pendant', 'led', 1, 2.5)"), (List{"usb pendant:led,1.000000,2.500000"}));
}

TEST_F (Functions, SoundAndMidi)
{
    // The duration is the last argument but comes first in the request.
    EXPECT_EQ (Calls ("beep(440, 50, 200)"), (List{"beep 200 440 50"}));
    EXPECT_EQ (Run ("siren(440, 50, 200)"), 440.0);
    EXPECT_EQ (Run ("sound_play(7)"), 1.0);
    // The slots end at 7, which the line above still accepts.
    for (const char* text : {"sound_play(8)", "sound_play(-1)", "sound_play(u)"})
        EXPECT_EQ (Run (text), 0.0) << text;

    TempFolder folder;
    folder.write ("bell.wav", "x");
    // Sounds are looked up in the profile folder, so a bare file name is enough. A missing file
    // gives 0.
    services.profileFolder = folder.path();
    EXPECT_EQ (Calls ("sound_load(2, 'bell.wav')"), (List{"load 2 bell.wav"}));
    EXPECT_EQ (Run ("sound_load(2, 'none.wav')"), 0.0);

    // Channel 1 is sent as 0 in the low half of the status byte, hence 90. Note 60 is 3c, and the
    // strength 0.5 of 127 is 63.5, rounded to 64, which is 40 in hexadecimal.
    EXPECT_EQ (Calls ("midi_noteOn(1, 60, 0.5)"), (List{"midi 90 3c 40"}));
    EXPECT_EQ (Calls ("midi_noteOff(1, 60, 0.5)"), (List{"midi 80 3c 40"}));
    EXPECT_EQ (Calls ("midi_noteOff(1, 60, 0.5, 9)"), (List{"midi 80 3c 00"}));
    EXPECT_EQ (Run ("midi_prog(1, 5)"), 2.0);
}

TEST_F (Functions, UnitsAndAxes)
{
    EXPECT_EQ (Run ("tomachine(5, 0)"), 107.0); // with the present Y of 2
    EXPECT_TRUE (std::isnan (Run ("tomachine(5, 9)")));
    EXPECT_TRUE (std::isnan (Run ("towork(5, -1)")));

    services.displayInch = true;
    // One inch is 25.4 mm; with the offset of 100 mm that is 125.4 mm, given back in inches.
    EXPECT_NEAR (Run ("tomachine(1, 2)"), 125.4 / 25.4, 1e-12);
    EXPECT_EQ (Run ("tomachine(5, 3)"), 105.0); // degrees have no inches
    // Gives the second argument while inches are displayed and the first otherwise, as the 75 in
    // Results shows.
    EXPECT_EQ (Run ("setunit(75, 3)"), 3.0);
    EXPECT_EQ (Run ("mmtosetunit(25.4)"), 1.0);
    // Still millimetres, because mmtounit and unittomm go by the program's unit, which is set to
    // inches only below, and not by the displayed one.
    EXPECT_EQ (Run ("mmtounit(25.4)"), 25.4);
    services.programInch = true;
    EXPECT_EQ (Run ("unittomm(1)"), 25.4);
}

TEST_F (Functions, DigestsGiveAText)
{
    // The number is the length of the data in bytes; the digest itself is the text.
    EXPECT_EQ (Run ("sha256('abc')"), 3.0);
    EXPECT_EQ (textResult.text, "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");

    TempFolder folder;
    folder.write ("a.txt", "abc");
    services.profileFolder = folder.path();
    EXPECT_EQ (Run ("md5_f('a.txt')"), 3.0);
    EXPECT_EQ (textResult.text, "900150983cd24fb0d6963f7d28e17f72");
    // A file that cannot be read gives 0 and an empty text. The md5 before it shows that the old
    // digest is replaced, since a text otherwise stays for later statements.
    EXPECT_EQ (Run ("md5('a'); sha256_f('none')"), 0.0);
    EXPECT_EQ (textResult.text, "");
}

TEST_F (Functions, ADryRunTouchesNothingOutside)
{
    services.profileFolder = "/nowhere";
    const DryRun run;
    // Functions that reach outside succeed with 0 and make no call. That includes waiting:
    // sleep(100) comes back at once.
    for (const char* text : {"out(0, 1)",        "start()",
                             "stop()",           "pause(0)",
                             "jog(0, 1, 0, 0)",  "usb('a', 'b')",
                             "cmd('a')",         "mdi('a')",
                             "startfn('a')",     "startcode('a')",
                             "py('a')",          "pythr('a')",
                             "cmdlist()",        "mdilist()",
                             "print('a')",       "clear()",
                             "msg('a')",         "status('a')",
                             "beep(440, 50, 1)", "siren(440, 50, 1)",
                             "sound_play(0)",    "midi_noteOn(1, 60, 1)",
                             "sleep(100)",       "url('http://localhost/')"})
    {
        double result = -1.0;
        EXPECT_TRUE (evaluator.Evaluate (text, result, nullptr, &run)) << text;
        EXPECT_EQ (result, 0.0) << text;
    }
    EXPECT_EQ (services.calls, List{});

    double result = 0.0;
    // Functions that only compute work as usual, and x can be read again within the run although
    // no variables were supplied for it.
    EXPECT_TRUE (evaluator.Evaluate ("x = max(2, 3); setunit(x, 0)", result, nullptr, &run));
    EXPECT_EQ (result, 3.0);
    std::string error;
    // Parameters are checked in a dry run too, so it finds the same mistakes as a real one.
    EXPECT_FALSE (evaluator.Execute ("out(1)", result, error, nullptr, &run));
    EXPECT_EQ (error, "Function 'out' expects 2 parameters.");
}

TEST_F (Functions, SleepEndsOnANewStopOnly)
{
    // A stop that was in force before the text began must not cut its sleep short, so the next
    // sleep has to last its full time.
    Permission::Stop(); // in force already
    const auto start = std::chrono::steady_clock::now();
    auto elapsed = [start] { return std::chrono::duration<double> (std::chrono::steady_clock::now() - start).count(); };

    EXPECT_EQ (Run ("sleep(0.05)"), 1.0);
    EXPECT_GE (elapsed(), 0.05);
    EXPECT_GE (services.slices, 1);

    // Called while a function waits, which lets the test act in the middle of a sleep without a
    // second thread.
    services.onSlice = [this]
    {
        // Takes a new permission in every slice, as when something else is started during the
        // sleep. The waiting text must still notice the stop.
        const Permission::Scope newForEachPress;
        if (services.slices == 10)
            Permission::Stop();
        return true;
    };
    // The stop comes once, in slice 10, and has to end both sleeps: it holds for the rest of the
    // text.
    Run ("sleep(1000); sleep(1000)");
    EXPECT_EQ (Run ("startcode('G0 X1'); start(); cmd('Start'); out(1, 0)"), 1.0); // a new text, a new permission
    EXPECT_EQ (services.calls.size(), 4u);
    services.calls.clear();
    // Counting starts again so that slice 10, and with it the stop, comes once more.
    services.slices = 0;
    // The stop ends the sleep but not the text: all seven requests after it still reach the
    // services.
    Run ("sleep(1000); startcode('G0 X1'); startfn('a'); start(); cmd('Start'); mdi('start'); jog(0, 1, 0, 0); out(1, 0)");
    // Who starts the machine looks at the permission.
    EXPECT_EQ (services.calls.size(), 7u);
    services.onSlice = [] { return false; }; // the application is leaving
    Run ("sleep(1000)");
    // Far below the 1000 seconds of a single sleep, so none of them can have run to its end.
    EXPECT_LT (elapsed(), 100.0);
}

TEST_F (Functions, AStopEndsTheWaitForASound)
{
    TempFolder folder;
    folder.write ("a.wav", "x");
    services.profileFolder = folder.path();
    // Shared with the loader, which may still be waiting when sound_load has given up; its own
    // copy keeps the event alive even after the test has ended.
    const auto release = std::make_shared<juce::WaitableEvent>();
    // Waits without a time limit, so only the stop can bring sound_load back.
    services.soundLoader = [release] { return release->wait (-1); };
    services.onSlice = [this]
    {
        const Permission::Scope newForEachPress;
        if (services.slices == 5)
            Permission::Stop();
        return true;
    };
    EXPECT_EQ (Run ("sound_load(1, 'a.wav')"), 0.0);
    // Lets the abandoned loader finish instead of waiting for ever.
    release->signal();
}

TEST_F (Functions, NoFileWithoutAnEndIsRead)
{
    // The device delivers zeros without end, so reading on until the end of the file would never
    // return. It has to be refused like a missing file, with 0.
    EXPECT_EQ (Run ("md5_f('/dev/zero')"), 0.0);
    EXPECT_EQ (Run ("sha256_f('/dev/zero')"), 0.0);
}
