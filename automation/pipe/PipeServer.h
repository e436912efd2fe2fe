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
    using Client = std::shared_ptr<TextPipe>; // who waits in a file of his own; null: in the common one

    struct Request
    {
        juce::String text;
        Client client;
        bool starts;
        int number;            // in the order of their arrival
        double time;           // ms; of its arrival
        Permission permission; // from then on
        std::atomic<bool> cancelled{false};
        std::atomic<bool> deserted{false}; // nobody waits for the reply
        bool isHeldUp = false;
    };

    // A request of a plain client, which may have further lines.
    struct Text
    {
        juce::String text;
        size_t size;
        double time; // ms; of its last line
        Permission permission;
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

    void run() override;
    std::string Read (int milliseconds);
    void NoteMoment();
    void Receive (const std::string& data);
    void AddLine (const juce::String& line, size_t readWith, Permission& permission);
    Text* FindText();
    void TakeTexts();
    void Obey (const juce::String& text, const Client& client = {});
    void Answer (const juce::String& text, const Client& client);
    void CancelStarts();
    int CountRequest();
    void DropDeserted();
    void EndUnheardJogs();
    bool HasLedHere (const Request& request) const;
    void Take (const juce::String& text, Permission& permission, const Client& client = {});
    std::shared_ptr<Request> Next();
    bool End (const Request& request);
    void Send (const TextReply& reply, const Client& client = {});
    bool SendWaiting();

    TextPipe pipe;
    WorkerCls worker{*this};

    double lastRead = 0; // ms
    double asked = 0;    // s; nothing that it has brought is older
    bool isLate = false; // it has come while the process stood still

    std::deque<Text> texts;                        // which may go on, and those that wait behind them
    std::string unfinished;                        // a line
    double unfinishedTime = 0;                     // ms; of its last piece
    std::pair<juce::String, juce::String> doubted; // a line's begin, and the request that was taken for its end

    std::mutex requestLock; // guards the next three
    std::deque<std::shared_ptr<Request>> requests;
    std::shared_ptr<Request> running;
    int requestCount = 0; // that have arrived, of all kinds

    double acted = 0.0; // s, when the last request began that has moved the machine; the worker's

    std::mutex replyLock; // guards replies and the pipe's output
    std::deque<Reply> replies;
};
