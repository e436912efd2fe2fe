/*
 * Runs imports, exports and scripts as worker threads inside a running application and checks what
 * becomes of the loaded program. Import() hands a converter to commands(); its worker writes into
 * the line list of the global program and answers with a result code that decides whether the
 * lines are kept. Because the outcome shows later than the call that started the worker, the tests
 * wait with Until() for the UI, the thread count or the title of a box. What a test replaces in
 * Globals() it sets back at its end.
 */
#include "app/commands/tests/RunningApplication.h"

#include "app/core/Scripting.h"
#include "core/TextConvert.h"
#include "view3d/Vertices.h"

#include <future>

namespace
{
class ConversionTest : public RunningApplication
{
protected:
    using Worker = std::function<int (Interpreter::LineListCls&, Kestrovan::ThreadHandler&)>;

    // A converter that does what the test wants.
    static bool Import (const Worker& work)
    {
        // True tells only that the worker was started. The failing converters below also get true,
        // and their failure shows later in a box.
        return commands().ImportProgram (
            [work] (Kestrovan::ThreadHandler* handler, Kestrovan::SignalCallback* signal)
            {
                // The converter and the handler pointer are captured by value, because the worker
                // still runs after this function has returned.
                return Kestrovan::StartWorker (handler, signal, "Test",
                                               [work, handler] { return work (Globals().program->lines, *handler); });
            });
    }

    static void Write (Interpreter::LineListCls& lines, const std::string& text)
    {
        lines.LoadText (text.data(), text.size(), L"", true);
    }

    // Waits for both conditions: no worker thread is left and the UI is ready again.
    static bool IsFree()
    {
        return Until ([] { return commands().threadHandler.GetThreadCount() == 0 && Globals().IsUIReady(); });
    }

    BoxCloser closer;
};
}

TEST_F (ConversionTest, WhatAConverterWritesBecomesTheProgram)
{
    // The converter uses only the path; the content of the file is never read here.
    const auto drawing = folder.write ("part.drawing", "...");
    ASSERT_TRUE (Import (
        [drawing] (auto& lines, auto&)
        {
            Write (lines, "G1 X1 F100\nM30\n");
            lines.SetName (utf8ToWide (drawing));
            return 0;
        }));
    // Import() returns before the lines have become the program, so the checks below must wait for
    // it.
    ASSERT_TRUE (Until ([] { return Globals().IsProgramLoaded() && Globals().IsUIReady(); }));
    EXPECT_EQ (Globals().program->GetName(), utf8ToWide (drawing));
    EXPECT_GT (Globals().vertices->GetVertexCount(), 0);
}

// Neither the program that was open before nor the lines of the failed import may remain.
TEST_F (ConversionTest, NoPartOfAProgramIsLeft)
{
    // Static, so that the callback below reaches it without a capture.
    static std::atomic<int> hostHeard;
    Globals().openCB = [] (int lines) { hostHeard = lines; };
    // Result 1 and an exception give the same message, 2 means aborted, and 0 lets the lines be
    // checked, which is why wrong code fails although its converter returns 0. An empty last text
    // means that no box is expected.
    const std::tuple<const char*, Worker, const char*> cases[] = {
        {"an error", [] (auto&, auto&) { return 1; }, "Error in import!"},
        {"an exception", [] (auto&, auto&) -> int { throw std::runtime_error ("x"); }, "Error in import!"},
        {"an abort", [] (auto&, auto&) { return 2; }, "Operation is aborted!"},
        {"wrong code",
         [] (auto& lines, auto&)
         {
             Write (lines, "G1 Xq\n");
             return 0;
         },
         "Error in G-Code!"},
        {"nothing",
         [] (auto& lines, auto&)
         {
             lines.Clear();
             return 0;
         },
         ""}};
    for (const auto& [name, work, told] : cases)
    {
        ASSERT_TRUE (Until ([] { return Load ("G1 X1 F100\nM30\n"); })) << name;
        // Cleared in each round, since the first two cases expect the same title and the second
        // would otherwise pass on the box of the first.
        closer.title.clear();
        // A number that no case expects, so a count left by the load above or by an earlier round
        // can't satisfy the check.
        hostHeard = 99;
        ASSERT_TRUE (Import (
            [work = work] (auto& lines, auto& handler)
            {
                // Valid lines go in before the case does its own work, so there is something to
                // remove when it fails.
                Write (lines, "G1 X5 F100\nM30\n");
                return work (lines, handler);
            }))
            << name;
        EXPECT_TRUE (Until ([&] { return closer.title == told; })) << name << ": " << closer.title;
        EXPECT_TRUE (IsFree()) << name;
        EXPECT_FALSE (Globals().HasProgramLines()) << name;
        // The host hears -1 when the import failed with a message and 0 when it simply brought no
        // lines.
        EXPECT_TRUE (Until ([&] { return hostHeard == (*told != 0 ? -1 : 0); })) << name << ": " << hostHeard;
    }
    Globals().openCB = nullptr;
}

TEST_F (ConversionTest, ALongImportHoldsNothingUpAndCanBeStopped)
{
    // Never ends by itself: it reports the same progress until ThreadProgress() answers false,
    // then returns 2, the code for an abort.
    const auto work = [] (auto& lines, Kestrovan::ThreadHandler& handler)
    {
        Write (lines, "G1 X5 F100\nM30\n");
        while (handler.ThreadProgress (std::this_thread::get_id(), 0.5))
            Clock::Sleep (5);
        return 2;
    };
    ASSERT_TRUE (Import (work));
    ASSERT_TRUE (Until ([] { return Globals().IsLocked(); })); // its progress is shown
    // While the first import holds the lock, a second one, opening code and starting the machine
    // are all refused.
    EXPECT_FALSE (Import (work));
    EXPECT_FALSE (Run (Command::openCode, CommandArgsStruct::WithText ("G0 X1")));
    EXPECT_FALSE (Run (Command::start));
    ASSERT_TRUE (Run (Command::emergencyStop)); // also the emergency stop ends it
    EXPECT_TRUE (Until ([&] { return closer.title == "Operation is aborted!"; }));
    EXPECT_TRUE (IsFree());
    EXPECT_FALSE (Globals().HasProgramLines());
    ASSERT_TRUE (Run (Command::emergencyStop));

    // The end of the application waits for it: it writes into the program.
    std::atomic<bool> ended{false};
    // Tried again until it is accepted. The worker keeps a reference to the local flag, so it must
    // be over before this test returns.
    ASSERT_TRUE (Until (
        [&]
        {
            return Import (
                [&] (auto& lines, auto& handler)
                {
                    const int result = work (lines, handler);
                    ended = true;
                    return result;
                });
        }));
    commands().EndWorkers();
    // Checked without waiting: it holds only if EndWorkers() both made the loop end and stayed
    // until the worker was through.
    EXPECT_TRUE (ended);
}

TEST_F (ConversionTest, TheMachineIsNotDisturbedByAnImportThatEnds)
{
    // Holds the worker back until the axis moves, so that the import surely ends in the middle of
    // the motion.
    std::promise<void> moving;
    ASSERT_TRUE (Import (
        [&] (auto& lines, auto&)
        {
            Write (lines, "G1 X5 F100\nM30\n");
            moving.get_future().wait();
            return 0;
        }));
    // A distance of 400 at a feed of 300 per minute takes 80 seconds, long enough to be still
    // under way when the import ends.
    ASSERT_TRUE (engine().RunCode ({}, "G91 G1 X400 F300", false));
    ASSERT_TRUE (Until ([] { return WorkPosition().X > 0.1; }));
    moving.set_value();
    EXPECT_TRUE (Until ([] { return commands().threadHandler.GetThreadCount() == 0; }));
    // The axis must get another 0.5 beyond this point, which it would not if the end of the import
    // had stopped it.
    const double ended = WorkPosition().X;
    EXPECT_TRUE (Until ([&] { return WorkPosition().X > ended + 0.5; }));
    ASSERT_TRUE (Run (Command::stop));
    ASSERT_TRUE (UntilIdle());
    EXPECT_TRUE (IsFree());
    // The converter returned 0 with valid code, yet its lines are not kept because the machine was
    // moving.
    EXPECT_FALSE (Globals().HasProgramLines());
}

TEST_F (ConversionTest, AnExportThatFailsIsTold)
{
    // The return value tells whether the export was started; the result is what its worker answers
    // later.
    const auto save = [] (const juce::File& target, int result)
    {
        return commands().ExportProgram (target,
                                         [result] (Kestrovan::ThreadHandler* handler, Kestrovan::SignalCallback* signal) {
                                             return Kestrovan::StartWorker (handler, signal, "Test", [result] { return result; });
                                         });
    };
    const juce::File target (folder.file ("out.csv"));
    EXPECT_FALSE (save (target, 0)); // nothing is open
    ASSERT_TRUE (Load ("G1 X1 F100\nM30\n"));
    EXPECT_TRUE (save ({}, 1));
    EXPECT_TRUE (save (target, 2));
    // Pending messages are handled too, so a box that came late would be seen by the next check.
    // Neither a failure without a target nor an abort shows one.
    ASSERT_TRUE (IsFree() && UntilHandled());
    EXPECT_FALSE (closer.sawBox);
    EXPECT_TRUE (save (target, 1));
    EXPECT_TRUE (Until ([&] { return closer.sawBox; }));
    EXPECT_TRUE (Globals().IsProgramLoaded());
}

// Scripts write the program line by line.
TEST_F (ConversionTest, AScriptBuildsTheProgram)
{
    // Stands in for Python. Both thread methods start a worker that writes one line, holding
    // either the file name or the code, so the test can tell which way was taken.
    struct Scripts : PythonServices
    {
        bool Initialise (const juce::String&) override { return true; }
        void Close() override {}
        bool IsAvailable() const override { return available; }
        bool IsDisabled() const override { return false; }
        bool IsRunning() const override { return false; }
        juce::String GetVersion() const override { return {}; }
        juce::String GetVersionOf (const juce::String&) const override { return {}; }
        juce::String GetPath() const override { return {}; }
        bool Run (const juce::String&, bool, ScriptResultStruct*) override { return false; }
        bool RunFromFileThread (const juce::File& script, const juce::StringArray&, Kestrovan::ThreadHandler* handler,
                                Kestrovan::SignalCallback* signal) override
        {
            return Start ("G1 X1 F100 (" + script.getFileName() + ")", handler, signal);
        }
        bool RunFromStringThread (const juce::String& code, const juce::File&, Kestrovan::ThreadHandler* handler,
                                  Kestrovan::SignalCallback* signal) override
        {
            return Start ("G1 X1 F100 (" + code + ")", handler, signal);
        }
        static bool Start (const juce::String& line, Kestrovan::ThreadHandler* handler, Kestrovan::SignalCallback* signal)
        {
            return Kestrovan::StartWorker (handler, signal, "Script",
                                           [line]
                                           {
                                               Write (Globals().program->lines, line.toStdString() + "\n");
                                               return 0;
                                           });
        }
        bool available = true;
    };
    // Shared, so the test can still switch availability off after handing the object to Globals().
    const auto scripts = std::make_shared<Scripts>();
    const auto before = std::exchange (Globals().python, scripts);

    const juce::File script (folder.write ("make.py", "pass"));
    // Waits only if the call was accepted, then compares the first line.
    const auto opens = [] (bool opened, const std::string& line)
    {
        return opened && Until ([] { return Globals().IsProgramLoaded() && Globals().IsUIReady(); }) &&
               Globals().program->lines.GetLine (0) == line;
    };
    EXPECT_TRUE (opens (commands().OpenFile (script), "G1 X1 F100 (make.py)"));
    // With code given along, that code is run and not the file, so the line holds the call instead
    // of the file name.
    EXPECT_TRUE (opens (commands().OpenFileByExtension (script, "square(5)"), "G1 X1 F100 (square(5))"));

    // Without Python the old program stays.
    scripts->available = false;
    EXPECT_FALSE (commands().OpenFile (script));
    EXPECT_FALSE (Run (118));
    EXPECT_TRUE (Globals().IsProgramLoaded());
    Globals().python = before;
}
