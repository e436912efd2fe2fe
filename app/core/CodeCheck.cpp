/*
 * Loads a program on the caller's thread, checks it on a worker and posts the error text to the
 * message thread, where `done` gets it. The worker and the posted call share ownership of the Job,
 * so it outlives an Abort that comes before the call is delivered. Of its two flags, stop is the
 * one that crosses threads; finished stays on the message thread.
 */
#include "app/core/CodeCheck.h"

#include "app/core/Language.h"
#include "app/core/ProgramCheck.h"
#include "core/TextConvert.h"
#include "core/ThreadHandler.h"

struct CodeCheck::Job : Kestrovan::ThreadHandler
{
    explicit Job (bool fromMachine) : check (fromMachine) {}

    bool ThreadProgress (std::thread::id, double) override { return ! stop; }

    juce::String Run()
    {
        // Zero lines mean an empty program; a negative count means that loading failed, and
        // GetLoadError has the text.
        if (const int count = lines.GetLineCount(); count <= 0)
            return count == 0 ? Translate ("Program is empty") : juceStringFromStdString (lines.GetLoadError());
        if (check.Run (lines, *this) != Interpreter::InterpError)
            return {};
        const auto text = juceStringFromStdString (check.errors.GetText (true));
        return text.isNotEmpty() ? text : Translate ("Unknown error!");
    }

    ProgramCheck check;
    Interpreter::LineListCls lines;
    std::function<void (const juce::String&)> done;
    std::atomic<bool> stop{false};
    bool finished = false;
    std::thread worker;
};

CodeCheck::CodeCheck() = default;

CodeCheck::~CodeCheck()
{
    Abort();
}

void CodeCheck::Start (const std::string& program, bool fromMachine, std::function<void (const juce::String&)> done)
{
    Abort();
    job = std::make_shared<Job> (fromMachine);
    job->lines.LoadText (program.data(), program.size(), L"", true);
    job->done = std::move (done);
    job->worker = std::thread (
        [shared = job]
        {
            juce::String error = "Unknown error!";
            Kestrovan::RunWorker (nullptr, nullptr,
                                  [&]
                                  {
                                      error = shared->Run();
                                      return 0;
                                  });
            juce::MessageManager::callAsync (
                [shared, error]
                {
                    // Abort runs on this thread too, so a call that was already queued sees stop
                    // here and drops its result.
                    if (shared->stop)
                        return;
                    shared->finished = true;
                    shared->done (error);
                });
        });
}

void CodeCheck::Abort()
{
    if (job == nullptr)
        return;
    job->stop = true;
    // A std::thread must be joined before it is destroyed, also when the check ended long ago.
    job->worker.join();
    job = nullptr;
}

bool CodeCheck::IsRunning() const
{
    return job != nullptr && ! job->finished;
}
