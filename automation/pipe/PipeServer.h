#pragma once

#include "automation/pipe/ClientThread.h"
#include "automation/pipe/TextPipe.h"

#include <deque>
#include <map>
#include <mutex>
#include <optional>

// Serves the requests of other programs. This thread reads them, and answers at once what only stops the machine. All else runs
// on the thread of its client, so that nobody waits for another one.
class NamedPipeReaderCls : private juce::Thread
{
public:
    NamedPipeReaderCls();
    ~NamedPipeReaderCls() override;

    void Restart();
    void Stop(); // with what still runs; the application must be leaving, or nothing waits for the message thread

private:
    struct Reply
    {
        std::string text;
        double end; // s; nobody waits for it any more
    };

    void run() override;
    void TakeOwnFiles (std::string& data);
    void Receive (const std::string& data);
    void AddLine (const juce::String& line);
    void EndText();
    static bool IsTooLong (const PipeRequest& request);
    void TakeText();
    void Take (const PipeRequest& request, int process);
    ClientThread& GetThread (int process);
    void Answer (const PipeRequest& request);
    bool SendWaiting();

    TextPipe pipe;
    std::map<int, std::unique_ptr<ClientThread>> clients; // by their process

    // Of the plain writers.
    std::string unfinished;          // a line
    std::optional<PipeRequest> text; // which may have further lines
    std::mutex replyLock;            // guards replies
    std::deque<Reply> replies;
};
