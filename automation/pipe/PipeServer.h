#pragma once

#include "automation/pipe/TextCommands.h"
#include "automation/pipe/TextPipe.h"
#include "core/Permission.h"

#include <deque>
#include <juce_core/juce_core.h>
#include <mutex>

// Serves the requests of other programs. This thread reads them and answers at once what never waits, a stop above all; the
// others run on a second thread, one after the other.
class NamedPipeReaderCls : private juce::Thread
{
public:
    NamedPipeReaderCls();
    ~NamedPipeReaderCls() override;

    void Restart();
    void Stop(); // with what still runs; the application must be leaving, or nothing waits for the message thread

private:
    struct Request
    {
        juce::String text;
        bool starts;
        int number;            // in the order of their arrival
        bool inTurn;           // its sender waits as long as he has the turn
        int holder;            // the process that had it then
        double time;           // ms; of its arrival
        Permission permission; // from then on
        std::atomic<bool> cancelled{false};
        bool deserted = false; // nobody waits for the reply
    };

    struct Reply
    {
        std::string text;
        double end; // nobody waits for it any more
        bool instant;
    };

    class WorkerCls : public juce::Thread
    {
    public:
        explicit WorkerCls (NamedPipeReaderCls& server) : Thread ("Text commands"), owner (server) {}
        void run() override;

    private:
        NamedPipeReaderCls& owner;
    };

    void run() override;
    void Receive (std::string data);
    void EndJogs();
    void Drop (std::string data, bool late = false);
    void Serve (const std::string& data);
    bool ObeyStops (const std::string& data);
    void Obey (const juce::String& text);
    bool CancelStarts();
    int CountRequest();
    bool HasOneInTurn();
    void DropDeserted (int holder);
    void Take (const juce::String& text, bool cancelled, double asked);
    std::shared_ptr<Request> Next();
    bool End (const Request& request);
    void Send (const TextReply& reply, bool instant = false);
    bool SendWaiting();

    TextPipe pipe;
    WorkerCls worker{*this};

    std::mutex requestLock; // guards the next three, inTurn and deserted
    std::deque<std::shared_ptr<Request>> requests;
    std::shared_ptr<Request> running;
    int requestCount = 0; // that have arrived, of all kinds

    std::mutex replyLock; // guards replies and the pipe's output
    std::deque<Reply> replies;
};
