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

std::timed_mutex clientLock; // guards ClientPipe: a reply belongs to the request before it
TextPipe ClientPipe;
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

// What stops goes out at once, whoever waits for what.
std::string pass (const std::string& request, bool wantReply, int milliseconds)
{
    constexpr int longestReadMs = 20; // of one who takes his reply
    TextPipe pipe;
    if (! pipe.Connect())
        return {};
    pipe.LockReplies (longestReadMs);
    pipe.Read (0);
    ++passes;
    const bool written = write (pipe, request, Clock::Milliseconds() + patienceMs);
    return written && wantReply ? pipe.Read (milliseconds) : std::string();
}

// A stop that comes while it waits for its turn ends it, as the server hears how long that was. So does a turn that comes late.
// What may itself stop the machine passes when it doesn't get its turn within a moment.
std::string ask (const std::string& request, bool wantReply, bool mayStop)
{
    constexpr int momentMs = 10;
    const double start = Clock::Milliseconds(), end = start + patienceMs, endOfTurn = mayStop ? start + momentMs : end;
    const auto patience = [endOfTurn] { return std::max (0, int (endOfTurn - Clock::Milliseconds())); };
    const auto giveUp = [&] { return mayStop ? pass (request, wantReply, TextPipe::passingMs) : std::string(); };

    std::unique_lock<std::timed_mutex> guard (clientLock, std::try_to_lock);
    bool waited = ! guard.owns_lock();
    if (waited && ! guard.try_lock_for (std::chrono::milliseconds (patience())))
        return giveUp();
    if (! connect (ClientPipe))
        return {};
    if (! ClientPipe.LockRequests (0))
    {
        waited = true;
        if (! ClientPipe.LockRequests (patience()))
            return giveUp();
    }
    ClientPipe.LockReplies (patience());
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
}

std::string PipeTransact (const std::string& request, bool wantReply)
{
    if (request.size() > TextPipe::longestText)
        return {};
    const auto word = juceStringFromUtf8 (request.data(), int (request.size())).upToLastOccurrenceOf ("\n", false, false);
    const bool passes = TextWord::Is (TextWord::Stops, word) || TextWord::Is (TextWord::Instant, word);
    return passes ? pass (request, wantReply, patienceMs) : ask (request, wantReply, TextWord::MayStop (word));
}
