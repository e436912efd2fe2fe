#pragma once

#include "automation/pipe/TextPipe.h"
#include "core/Clock.h"
#include "core/Permission.h"

#include <deque>
#include <juce_core/juce_core.h>
#include <mutex>
#include <thread>

struct PipeRequest
{
    static constexpr double patience = 10.0; // s

    juce::String text;
    std::shared_ptr<TextPipe> replyFile = {}; // null: the common one
    Permission permission = Permission::Current();
    double time = Clock::Seconds();

    // False: its client has ended or given up.
    bool IsAwaited() const;
};

// Carries out the requests of one program, one after the other, and ends with the program. Plain writers, such as shells, share
// one thread: nothing tells them apart.
class ClientThread : public juce::Thread
{
public:
    static constexpr int plainWriters = 0;

    ClientThread (int process, std::function<void (const PipeRequest&)> answer);
    ~ClientThread() override;

    void Add (PipeRequest request);
    // In s, how long the first request has been waiting for its answer. 0: none waits.
    double GetDelay();
    void EndJog();

private:
    void run() override;
    bool HasEnded() const;
    bool RunNext();

    const int process;
    const int processFile; // can be read when the process has ended
    const std::function<void (const PipeRequest&)> answer;
    std::atomic<std::thread::id> id;

    std::mutex lock; // guards requests
    std::deque<PipeRequest> requests;
};
