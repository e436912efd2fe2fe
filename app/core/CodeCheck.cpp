#include "app/core/CodeCheck.h"

#include "app/core/Globals.h"
#include "core/ThreadHandler.h"
#include "interpreter/parser/Program.h"
#include "motion/engine/MachineState.h"

struct CodeCheck::Job : Kestrovan::ThreadHandler
{
    bool ThreadProgress (std::thread::id, double) override { return ! stop; }

    juce::String Run()
    {
        Interpreter::ErrorListCls errors;
        Interpreter::InterpreterCls interpreter (errors, Globals().GetInterpServices());
        interpreter.SetSubsPaths (folders);
        interpreter.SetModalState (&state, nullptr);
        interpreter.SetOptions (options);
        interpreter.SetConsumers (nullptr, nullptr);
        interpreter.SetProgram (&lines);
        if (const int count = lines.GetLineCount(); count <= 0)
            return count == 0 ? Translate ("Program is empty") : juce::String::fromUTF8 (lines.GetLoadError().c_str());

        int status = interpreter.ScanSubroutines (this);
        if (status == Interpreter::InterpEnd)
            status = interpreter.LoadPass (this);
        if (status != Interpreter::InterpError)
            return {};
        const auto text = juce::String::fromUTF8 (errors.GetText (true).c_str());
        return text.isNotEmpty() ? text : Translate ("Unknown error!");
    }

    Interpreter::LineListCls lines;
    Interpreter::ModalStateCls state;
    Interpreter::SubsPathCls folders;
    Interpreter::InterpOptions options;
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
    auto& loaded = *Globals().program;
    job = std::make_shared<Job>();
    job->lines.LoadText (program.data(), program.size(), L"", true);
    job->state.CopyFrom (&loaded.state, true);
    job->state.ClearPositions();
    job->state.toolOffset = POSITION();
    if (fromMachine)
        Globals().machineState->UpdateModalState (&job->state);
    job->folders = loaded.subsPaths;
    job->options = loaded.loadOptions;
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
    job->worker.join();
    job = nullptr;
}

bool CodeCheck::IsRunning() const
{
    return job != nullptr && ! job->finished;
}
