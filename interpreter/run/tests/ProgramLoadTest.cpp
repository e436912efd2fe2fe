/*
 * Loads programs on another thread, as a check and a drawing without a machine, and looks at the
 * summary, the errors and the calls that the path received. Fixture starts a load and waits for
 * its signal: 1 means loaded, 0 failed or given up, and 0x8001 that a loaded program was drawn
 * again. The results are read after that signal, since the loading thread writes them until then.
 * Later tests ask whether a finished load still fits the tools, offsets and parameters of the
 * present state.
 */
#include "core/ThreadHandler.h"
#include "expr/Evaluator.h"
#include "expr/ExprServices.h"
#include "interpreter/run/Program.h"
#include "interpreter/run/tests/ScriptRunner.h"
#include "interpreter/state/tests/StateTestServices.h"
#include "testsupport/HangingFile.h"
#include "testsupport/StubMachine.h"

#include <condition_variable>
#include <gtest/gtest.h>

using Interpreter::ProgramCls;

namespace
{

// Carries the results from the loading thread to the test. They are queued, so a signal that comes
// before Next is called isn't lost, and two signals are handed out one after the other.
class WaitForSignal : public Kestrovan::SignalCallback
{
public:
    void Signal (int value) override
    {
        std::lock_guard guard (mutex);
        values.push_back (value);
        changed.notify_all();
    }

    int Next()
    {
        std::unique_lock guard (mutex);
        // The condition is checked under the lock, which covers early signals and false wake-ups
        // alike. After 20 seconds the result is -1, so a load that never answers fails the test
        // instead of blocking it.
        if (! changed.wait_for (guard, std::chrono::seconds (20), [this] { return taken < values.size(); }))
            return -1;
        return values[taken++];
    }

private:
    std::mutex mutex;
    std::condition_variable changed;
    std::vector<int> values;
    size_t taken = 0;
};

// Writes down the order of the calls: "RBE-1" is a reset, a beginning and an end with status -1,
// which stands for a program that was read to its end. With full set, Begin behaves as if no
// memory were left.
class CountingPath : public RecordingPath
{
public:
    void Reset() override { calls += "R"; }
    void Begin (int, const POSITION&) override
    {
        if (full)
            throw std::bad_alloc();
        calls += "B";
    }
    void End (int status) override { calls += "E" + std::to_string (status); }

    std::string calls;
    bool full = false;
};

struct Fixture
{
    int LoadText (const std::string& text)
    {
        EXPECT_TRUE (program.LoadFromText (nullptr, &signal, &path, false, text.c_str(), text.size(), L"text", false));
        return signal.Next();
    }

    int LoadFile (const std::string& file)
    {
        EXPECT_TRUE (program.LoadFromFile (nullptr, &signal, &path, false, std::wstring (file.begin(), file.end())));
        return signal.Next();
    }

    ScriptServices services;
    WaitForSignal signal;
    CountingPath path;
    // Declared last, so it is destroyed first, while the services, the signal and the path that it
    // works with still exist.
    ProgramCls program{services};
};

} // namespace

TEST (ProgramLoad, VerifiesDrawsAndMeasures)
{
    TempFolder folder;
    Fixture f;
    const std::string text = "O5 sub\nG0 X#1\nO5 endsub\nG1 F600 X10\nO5 call [30]\nG0 X0\n";
    EXPECT_EQ (f.LoadFile (folder.write ("a.gcode", text)), 1);
    EXPECT_EQ (f.path.calls, "RBE-1");
    EXPECT_EQ (f.program.lineCount, 6);
    EXPECT_EQ (f.program.status, -1);
    // From X10 it is 20 to X30 and 30 back to X0.
    EXPECT_NEAR (f.program.summary.totalLength, 50, 1e-9); // the way to the first point apart
    EXPECT_EQ (f.program.summary.maxAll.X, 30);
    // X30 is reached in rapid motion, so it counts for maxAll but not for maxFeed.
    EXPECT_EQ (f.program.summary.maxFeed.X, 10);
    EXPECT_EQ (f.program.summary.maxSpeed, 600);
    EXPECT_EQ (f.program.interpreter.GetSubs().GetCount(), 1);

    f.path.calls.clear();
    // Draws the loaded program again without being given its text or file. The path gets the same
    // calls as before, and the higher bit in the signal tells a redraw from a load.
    EXPECT_TRUE (f.program.Load (nullptr, &f.signal, &f.path, false, false));
    EXPECT_EQ (f.signal.Next(), 0x8001);
    EXPECT_EQ (f.path.calls, "RBE-1");
}

TEST (ProgramLoad, AFileThatDoesNotAnswerCanBeGivenUp)
{
    TempFolder folder;
    Fixture f;
    const auto path = folder.write ("a.gcode", "G0 X1\n");
    Kestrovan::ThreadHandler handler;
    {
        const HangingFile hanging (path);
        ASSERT_TRUE (f.program.LoadFromFile (&handler, &f.signal, &f.path, false, std::wstring (path.begin(), path.end())));
        // The abort has to meet a thread that is already at work, so the test waits until the
        // handler knows of one.
        while (handler.GetThreadCount() == 0)
            std::this_thread::yield();
        handler.Abort();
        EXPECT_EQ (f.signal.Next(), 0);
        EXPECT_EQ (f.program.status, 2);
        // A new load must work while the old thread still hangs in its file.
        EXPECT_EQ (f.LoadText ("G0 X2\nX3\n"), 1);
    }
    std::this_thread::sleep_for (std::chrono::milliseconds (100)); // now it answers
    // The late answer has one line and the loaded text has two, so a 1 here would mean that the
    // abandoned load has overwritten the newer one.
    EXPECT_EQ (f.program.lines.GetLineCount(), 2);
}

TEST (ProgramLoad, ARedrawFollowsSubprogramFilesAsTheLoadDid)
{
    TempFolder folder;
    Fixture f;
    folder.write ("side.sub", "O<side> sub\nG1 X10 F600\nO<side> endsub\n");
    f.program.subsPaths.AddLines (L".");
    // The entry "." is relative to this folder, so side.sub is found only with both values set.
    // The redraw has to use them again: without the G1 from the file, X30 would be no feed move.
    f.program.subsPaths.baseFolder = std::wstring (folder.path().begin(), folder.path().end());
    EXPECT_EQ (f.LoadText ("G0 X0\nO<side> call\nX30\nM2\n"), 1);
    EXPECT_EQ (f.program.summary.maxFeed.X, 30); // the feed move's mode stays after the call
    EXPECT_TRUE (f.program.Load (nullptr, &f.signal, &f.path, false, false));
    EXPECT_EQ (f.signal.Next(), 0x8001);
    EXPECT_EQ (f.program.summary.maxFeed.X, 30);
}

TEST (ProgramLoad, TellsWhyItFailed)
{
    TempFolder folder;
    Fixture f;
    // The calls tell how far a load came. Without usable text there is no beginning, hence "RE1".
    // Once the lines are interpreted it is "RBE1", and this includes the doubled name that
    // ScanSubs reports.
    const std::tuple<std::string, std::string, const char*> cases[] = {
        {folder.write ("empty", ""), "RE1", "Program is empty"},
        {folder.file ("missing"), "RE1", "Unable to open file"},
        {folder.write ("long", "G0\n" + std::string (600, 'X')), "RE1", "Line 2 is longer than 512 characters"},
        {folder.write ("bad", "G0 X1\nG0 G1\n"), "RBE1", "Commands 'G0' and 'G1' can not be used in same line"},
        {folder.write ("twice", "O1 sub\nO1 endsub\nO1 sub\n"), "RBE1", "O-word with same name exists ('o1')"},
    };
    for (const auto& [file, calls, message] : cases)
    {
        f.path.calls.clear();
        EXPECT_EQ (f.LoadFile (file), 0) << message;
        EXPECT_EQ (f.program.loadErrors.GetMessage(), message);
        EXPECT_EQ (f.path.calls, calls) << message;
        EXPECT_EQ (f.program.status, 1);
    }
}

TEST (ProgramLoad, WithoutMemoryItFailsAndTheNextOneLoads)
{
    Fixture f;
    // The exception is thrown on the loading thread, where it would end the whole process if
    // nothing caught it. It has to arrive as an ordinary failure with a signal, and the next load
    // must not suffer from it.
    f.path.full = true;
    EXPECT_EQ (f.LoadText ("G0 X1\n"), 0);
    EXPECT_EQ (f.program.status, 1);
    EXPECT_EQ (f.program.loadErrors.GetMessage(), "Out of memory");
    f.path.full = false;
    EXPECT_EQ (f.LoadText ("G0 X1\n"), 1);
}

TEST (ProgramLoad, LimitsScaleTheTotals)
{
    Fixture f;
    std::string text = "G91 G1 F100\n";
    for (int i = 0; i < 99; i++)
        text += "X1\n";
    // The text has 100 lines and the load stops after 50 of them, so the totals are the measured
    // values times 100 / 50 = 2.
    f.program.loadOptions.lineLimit = 49;
    EXPECT_EQ (f.LoadText (text), 1);
    EXPECT_EQ (f.program.summary.lineLimitCount, 50);
    EXPECT_NEAR (f.program.summary.totalLength, 2 * f.program.summary.runLength, 1e-9);
    f.program.loadOptions.lineLimit = 0;
    f.program.loadOptions.loopLimit = 5;
    EXPECT_EQ (f.LoadText ("G91 G1 F100\no1 while [1]\nX1\no1 endwhile"), 1);
    EXPECT_EQ (f.program.summary.loopLimitCount, 1);
    // How often an endless loop would run can't be estimated, so no total time is given.
    EXPECT_EQ (f.program.summary.totalTime, 0);
}

TEST (ProgramLoad, EndsWithTheApplication)
{
    Fixture f;
    const std::string endless = "o1 while [1]\n#1 = [#1 + 1]\no1 endwhile\n";
    // The loop has no end of its own, which keeps the load busy while a second one is refused.
    ASSERT_TRUE (f.program.LoadFromText (nullptr, &f.signal, &f.path, false, endless.c_str(), endless.size(), L"", false));
    EXPECT_FALSE (f.program.Load (nullptr, &f.signal, &f.path, false, false)); // one at a time
    EXPECT_TRUE (f.program.IsLoading());
    // Clearing has to stop the load that is under way, and its signal still comes, with 0, so that
    // nobody waits in vain.
    f.program.ClearAll();
    EXPECT_EQ (f.signal.Next(), 0);
    EXPECT_FALSE (f.program.IsLoading());
    EXPECT_EQ (f.LoadText ("G0 X1"), 1);
}

TEST (ProgramLoad, ProgressEndsWithTheLastCommand)
{
    class Machine : public StubMachine
    {
    public:
        bool IsBufferEmpty() override { return empty; }
        bool empty = false;
    } machine;
    // The machine is declared above the fixture, so it outlives the program whose state points to
    // it.
    Fixture f;
    f.program.state.SetMachineStateProvider (&machine);
    f.LoadText ("G1 F60 X1\nX2\nX3\nX4");
    // Pretends that the last of the four lines, counted from 0, has been read. The progress stays
    // at 0.99 while the machine still holds commands, because reading the last line isn't
    // finishing it.
    f.program.interpreter.GetParser().highestMainLine = 3;
    double timeToEnd = 0;
    int loop = 0, loops = 0;
    EXPECT_EQ (f.program.GetProgress (-1, &timeToEnd, &loop, &loops), 0.99);
    machine.empty = true;
    EXPECT_EQ (f.program.GetProgress (-1, &timeToEnd, &loop, &loops), 1.0);
    EXPECT_EQ (f.program.GetProgress (2, &timeToEnd, &loop, &loops), 0.5);
    EXPECT_NEAR (timeToEnd, f.program.summary.totalTime / 2, 1e-9);

    // The second of two passes has begun, and the highest line is still that of the first one.
    auto& run = f.program.interpreter.GetParser();
    run.passCount = run.pass = 2;
    run.highestMainLine = 0;
    EXPECT_EQ (f.program.GetProgress (3, &timeToEnd, &loop, &loops), 0.625);
}

// Opening a program is not running it.
TEST (ProgramLoad, ExpressionsReachNothingOutside)
{
    // Counts what expressions do to the world outside. Loading evaluates the same line as running,
    // and X12 proves that the value 3 * 4 was still computed, but none of the four calls may get
    // through. The run afterwards makes all four.
    class Outside : public Kestrovan::ExpressionUtils::ExprServices
    {
    public:
        bool SetOutput (int, bool) override { return ++calls > 0; }
        bool Start() override { return ++calls > 0; }
        double RunPython (const std::string&, bool) override { return ++calls; }
        void Print (const std::string&, bool) override { ++calls; }
        int calls = 0;
    } outside;
    Kestrovan::ExpressionUtils::Evaluator evaluator (&outside);
    const std::string text = "#1 = expr[out(0, 1); start(); py('x'); print('a'); 3 * 4]\nG0 X#1";

    Fixture f;
    f.services.evaluator = &evaluator;
    EXPECT_EQ (f.LoadText (text), 1) << f.program.loadErrors.GetMessage();
    EXPECT_EQ (f.program.summary.maxAll.X, 12);
    EXPECT_EQ (outside.calls, 0);

    ScriptRunner runner;
    runner.services.evaluator = &evaluator;
    EXPECT_EQ (runner.Run (text), "X12 Y0;");
    EXPECT_EQ (outside.calls, 4);
}

TEST (ProgramLoad, ExpressionsFindTheFilesThatTheRunFinds)
{
    class Outside : public Kestrovan::ExpressionUtils::ExprServices
    {
    public:
        juce::File GetProfileFile (const std::string& name) override { return juce::File (folder.file (name)); }
        TempFolder folder;
    } outside;
    // Unlike outputs, files may be reached during a load. Both functions find this one through
    // GetProfileFile and have to come to 12 with it.
    outside.folder.write ("part.txt", "12 letters..");
    Kestrovan::ExpressionUtils::Evaluator evaluator (&outside);
    Fixture f;
    f.services.evaluator = &evaluator;
    EXPECT_EQ (f.LoadText ("G0 X[expr[sha256_f('part.txt')]] Y[expr[md5_f('part.txt')]]"), 1)
        << f.program.loadErrors.GetMessage();
    EXPECT_EQ (f.program.summary.maxAll.X, 12);
    EXPECT_EQ (f.program.summary.maxAll.Y, 12);
}

TEST (ProgramLoad, KnowsWhereTheMachineStandsAfterEachLine)
{
    // Whether the tool is drawn must not change where the machine stands, so everything is checked
    // with both settings.
    for (int drawnWithoutTool : {0, 1})
    {
        Fixture f;
        f.services.settings.ui3DToolOff = drawnWithoutTool;
        auto& state = f.program.state;
        state.toolTable.Add (2)->offset.Z = 20;
        ASSERT_EQ (f.LoadText ("G0 X50 Y40\n(a comment)\nG43 H2\nG0 Z5\no1 repeat [2]\nG91 G0 X1\no1 endrepeat\n"
                               "G90 G41.1 D2\nG1 F100 X60\nF200\nY50\nG40\nM2\nX9"),
                   1);

        constexpr double none = std::numeric_limits<double>::quiet_NaN();
        const struct
        {
            int line;
            double x, y, z;
        } cases[] = {{0, 50, 40, none}, {1, 50, 40, none}, {3, 50, 40, 25},  {5, 52, 40, 25},
                     {6, 52, 40, 25},   {8, 59, 40, 25},   {10, 59, 50, 25}, {11, 59, 50, 25}};
        POSITION end;
        for (const auto& c : cases)
        {
            EXPECT_TRUE (f.program.GetLineEnd (c.line, end)) << c.line;
            EXPECT_TRUE (end.GetXYZ().IsEqualTol ({c.x, c.y, c.z}, 0.001)) << c.line << " " << end.ToString();
            EXPECT_TRUE (std::isnan (end.A));
        }
        for (int line : {-1, 9, 13, 14}) // F200 below a contour: the tool waits for the next corner
            EXPECT_FALSE (f.program.GetLineEnd (line, end)) << line;

        // Another tool length counts up to where the program sets its own.
        state.toolOffsetOn = true;
        state.toolOffset.Z = 7;
        EXPECT_FALSE (f.program.GetLineEnd (1, end));
        EXPECT_TRUE (f.program.GetLineEnd (3, end));
        EXPECT_TRUE (f.program.IsPathCurrent());
        state.toolOffset.X = 7;
        EXPECT_FALSE (f.program.GetLineEnd (3, end)) << "X stands where the one before has put it";
        // Each change is taken back before the next one, so that one cause at a time makes the
        // answer false.
        state.toolOffset.X = 0;
        state.workOffset.X = 1;
        EXPECT_FALSE (f.program.GetLineEnd (3, end));
        EXPECT_FALSE (f.program.IsPathCurrent());
        state.workOffset.X = 0;
        state.toolTable.Find (2)->offset.Z = 21;
        EXPECT_FALSE (f.program.GetLineEnd (3, end));
    }

    // Parameters count that the program reads before it sets them itself.
    Fixture f;
    auto& named = f.program.state.namedValues;
    named.SetValue (std::string ("_depth"), true, true, -1, true, 5);
    // The program sets _own before it reads it, so a change from outside doesn't matter. It reads
    // _depth, written there as _Depth, and #1000 before setting them, so their values at the start
    // shape the path.
    ASSERT_EQ (f.LoadText ("#<_own>=1\nG0 X#<_own> Z#<_Depth>\n#1000=[#1000+1]\nM2"), 1);
    EXPECT_TRUE (f.program.IsPathCurrent());
    named.SetValue (std::string ("_own"), true, true, -1, true, 7);
    named.SetValue (std::string ("_other"), true, true, -1, true, 7);
    EXPECT_TRUE (f.program.IsPathCurrent());
    for (const char* used : {"_depth", "1000"})
    {
        const double before = named.GetValue (std::string (used), true, true, -1);
        named.SetValue (std::string (used), true, true, -1, true, 7);
        EXPECT_FALSE (f.program.IsPathCurrent()) << used;
        // Values are compared, not changes: with the old value back, the path counts as current
        // again.
        named.SetValue (std::string (used), true, true, -1, true, before);
        EXPECT_TRUE (f.program.IsPathCurrent()) << used;
    }
}

TEST (ProgramLoad, NamesTheLineOfAToolWithoutLength)
{
    StateTestServices application;
    Fixture f;
    // Gives the index of the first line that uses a tool without a known length, or -1 if there is
    // none to report.
    const auto load = [&] (const std::string& text = "G43 H2\nG43 H11\nG1 F600 Z1\n")
    {
        f.LoadText (text);
        EXPECT_TRUE (f.program.IsLoaded());
        return f.program.summary.unknownLengthLine;
    };
    f.program.state.toolTable.Add (2);
    EXPECT_EQ (load(), -1); // nobody measures tools here
    f.program.state.toolTable.Find (2)->offset.Z = 30.0;
    EXPECT_EQ (load(), 1);

    f.program.state.SetServices (&application); // a change that measures a tool brings its length
    application.settings.tcEnable = 1;
    f.program.state.toolTable.Find (2)->offset.Z = 0.0;
    for (const int measure : {1, 2})
    {
        application.settings.tcToolMeasure = measure;
        // With the setting 2 the change to T11 measures it, so G43 may use its length. With 1
        // nothing is measured and the line is reported.
        EXPECT_EQ (load ("T11 M6\nG43\n"), measure == 2 ? -1 : 1);
        // The change measures T11, but G43 asks for the length of 12, so this line is reported
        // with both settings.
        EXPECT_EQ (load ("T11 M6\nG43 H12\n"), 1);
        EXPECT_EQ (load ("T2 M6\nG43 H2\n"), measure == 2 ? -1 : 1); // its entry has a diameter only
    }
}
