#pragma once

#include "automation/pipe/TextCommands.h"
#include "automation/pipe/TextPipe.h"
#include "core/Permission.h"

#include <deque>
#include <juce_core/juce_core.h>
#include <list>
#include <mutex>

// Serves the requests of other programs. This thread reads them and obeys a stop at once; those that may have to wait run on a
// second thread, one after the other. Only what may stop the machine as well, such as an expression, waits for none of them: it
// has a thread of its own.
class NamedPipeReaderCls : private juce::Thread
{
public:
    NamedPipeReaderCls();
    ~NamedPipeReaderCls() override;

    void Restart();
    void Stop(); // with what still runs; the application must be leaving, or nothing waits for the message thread
    void RunAside (std::function<void()> work); // on a thread of its own, at once. Any thread

private:
    struct Request
    {
        juce::String text;
        bool starts;
        int number;            // in the order of their arrival
        bool inTurn;           // its sender waits as long as he has the turn
        double time;           // ms; of its arrival
        Permission permission; // from then on
        bool passes;           // the one who has the turn; its sender waits only for a moment
        std::atomic<bool> cancelled{false};
        bool deserted = false; // nobody waits for the reply
    };

    struct Reply
    {
        std::string text;
        double end; // nobody waits for it any more
    };

    class WorkerCls : public juce::Thread
    {
    public:
        explicit WorkerCls (NamedPipeReaderCls& server) : Thread ("Text commands"), owner (server) {}
        void run() override;

    private:
        NamedPipeReaderCls& owner;
    };

    class Aside : public juce::Thread
    {
    public:
        explicit Aside (std::function<void()> w) : Thread ("Text command that may stop"), work (std::move (w)) {}
        void run() override { work(); }

    private:
        const std::function<void()> work;
    };

    void run() override;
    void EndAside();
    void Receive (std::string data);
    void EndJogs();
    void Drop (std::string data, bool late = false);
    void Serve (const std::string& data);
    bool ObeyStops (const std::string& data);
    void Obey (const juce::String& text);
    bool CancelStarts();
    int CountRequest();
    bool HasOneInTurn();
    void DropDeserted();
    void Take (const juce::String& text, bool cancelled, double asked);
    std::shared_ptr<Request> Next();
    void Execute (const std::shared_ptr<Request>& request);
    bool End (const std::shared_ptr<Request>& request);
    void Send (const TextReply& reply);
    bool SendWaiting();

    TextPipe pipe;
    WorkerCls worker{*this};

    std::mutex requestLock; // guards the next three, and deserted
    std::deque<std::shared_ptr<Request>> requests;
    std::vector<std::shared_ptr<Request>> running;
    int requestCount = 0; // that have arrived, of all kinds

    std::mutex asideLock; // guards the next one
    std::list<Aside> aside;

    std::mutex replyLock; // guards replies and the pipe's output
    std::deque<Reply> replies;
};
