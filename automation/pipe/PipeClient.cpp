#include "automation/pipe/PipeClient.h"

#include "automation/pipe/TextCommands.h"
#include "automation/pipe/TextPipe.h"
#include "core/Clock.h"
#include "core/NumberText.h"
#include "core/TextConvert.h"

#include <atomic>
#include <mutex>

namespace
{
constexpr int patienceMs = 10000;

std::mutex clientLock; // guards ClientPipe: a reply belongs to the request before it
TextPipe ClientPipe;
std::mutex stopLock; // guards StopPipe, for what stops
TextPipe StopPipe;
std::atomic<int> passes{0};

bool connect (TextPipe& pipe)
{
    return (pipe.IsOpen() && pipe.HasReader()) || pipe.Connect();
}

bool write (TextPipe& pipe, const std::string& request, double end)
{
    for (; pipe.HasReader() && Clock::Milliseconds() < end; Clock::Sleep (2))
        if (pipe.Write (request))
            return true;
    return false;
}

// A stop that passes takes the next reply for itself. Which one belongs to the waiting call is uncertain then: it has failed.
std::string waitForReply (double end)
{
    constexpr int sliceMs = 50;
    const int before = passes;
    bool passed = false;
    while (ClientPipe.HasReader() && Clock::Milliseconds() < end)
    {
        if (! ClientPipe.HasText (sliceMs))
            continue;
        if (! ClientPipe.LockReplies (0))
        {
            passed = true;
            Clock::Sleep (1);
            continue;
        }
        const auto reply = ClientPipe.Read (0);
        ClientPipe.UnlockReplies();
        if (! reply.empty())
            return passed || passes != before ? std::string() : reply;
    }
    return {};
}

// A stop that comes while it waits for its turn ends it, as the server hears how long that was. So does a turn that comes late.
std::string ask (const std::string& request, bool wantReply)
{
    const double start = Clock::Milliseconds(), end = start + patienceMs;
    std::unique_lock<std::mutex> guard (clientLock, std::try_to_lock);
    bool waited = ! guard.owns_lock();
    if (waited)
        guard.lock();
    const int patience = int (end - Clock::Milliseconds());
    if (patience <= 0 || ! connect (ClientPipe))
        return {};
    if (! ClientPipe.LockRequests (0))
    {
        waited = true;
        if (! ClientPipe.LockRequests (patience))
            return {};
    }
    ClientPipe.LockReplies (int (end - Clock::Milliseconds()));
    ClientPipe.Read (0); // a reply that nobody took
    ClientPipe.UnlockReplies();
    const auto moment = waited && wantReply ? TextPipe::moment + formatFixed (0.001 * start, 6, false) + "\n" : std::string();
    const bool written = write (ClientPipe, moment + request, end);
    const auto reply = written && wantReply ? waitForReply (end) : std::string();
    ClientPipe.UnlockRequests();
    if (! written || (wantReply && reply.empty()))
        ClientPipe.Close();
    return reply;
}

// What stops goes out at once, whoever waits for what.
std::string pass (const std::string& request, bool wantReply)
{
    constexpr int longestReadMs = 20; // of one who takes his reply
    const std::lock_guard<std::mutex> guard (stopLock);
    if (! connect (StopPipe))
        return {};
    StopPipe.LockReplies (longestReadMs);
    StopPipe.Read (0);
    ++passes;
    const bool written = write (StopPipe, request, Clock::Milliseconds() + patienceMs);
    const auto reply = written && wantReply ? StopPipe.Read (patienceMs) : std::string();
    StopPipe.UnlockReplies();
    return reply;
}
}

std::string PipeTransact (const std::string& request, bool wantReply)
{
    if (request.size() > TextPipe::longestText)
        return {};
    const auto word = juceStringFromUtf8 (request.data(), int (request.size())).upToLastOccurrenceOf ("\n", false, false);
    const bool passes = TextWord::Is (TextWord::Stops, word) || TextWord::Is (TextWord::Instant, word);
    return passes ? pass (request, wantReply) : ask (request, wantReply);
}
