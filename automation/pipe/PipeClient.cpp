#include "automation/pipe/PipeClient.h"

#include "automation/pipe/TextCommands.h"
#include "automation/pipe/TextPipe.h"
#include "core/Clock.h"
#include "core/NumberText.h"
#include "core/TextConvert.h"

#include <mutex>

namespace
{
constexpr int patienceMs = 10000;

std::timed_mutex clientLock; // guards ClientPipe: a reply belongs to the request before it
TextPipe ClientPipe;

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

// While the replies are locked, the next one is for who has passed.
std::string waitForReply (double end)
{
    constexpr int sliceMs = 50;
    std::string reply;
    while (reply.empty() && ClientPipe.HasReader() && Clock::Milliseconds() < end)
    {
        if (! ClientPipe.HasText (sliceMs))
            continue;
        if (ClientPipe.LockReplies (0))
            reply = ClientPipe.Read (0);
        ClientPipe.UnlockReplies();
        if (reply.empty())
            Clock::Sleep (1);
    }
    return reply;
}

// What is answered at once goes out at once, whoever waits for what. Others who pass have their reply in a moment.
// Nothing is released late: an emergency stop may have come since.
std::string pass (const std::string& request, bool wantReply, bool mayStop)
{
    constexpr int momentMs = 500;
    const double end = Clock::Milliseconds() + patienceMs;
    TextPipe pipe;
    if (! pipe.Connect())
        return {};
    const bool locked = pipe.LockReplies (momentMs);
    if (! locked && ! mayStop)
        return {};
    const auto waiting = locked ? pipe.Read (0) : std::string(); // for somebody else
    const bool written = write (pipe, request, end);
    const auto reply = written && wantReply && pipe.LockReplies (patienceMs) ? pipe.Read (patienceMs) : std::string();
    pipe.PutBack (waiting);
    return reply;
}

// A stop that comes while it waits for its turn ends it, as the server hears how long that was. So does a turn that comes late.
std::string ask (const std::string& request, bool wantReply)
{
    const double start = Clock::Milliseconds(), end = start + patienceMs;
    const auto patience = [end] { return std::max (0, int (end - Clock::Milliseconds())); };
    std::unique_lock<std::timed_mutex> guard (clientLock, std::try_to_lock);
    bool waited = ! guard.owns_lock();
    if ((waited && ! guard.try_lock_for (std::chrono::milliseconds (patience()))) || ! connect (ClientPipe))
        return {};
    if (! ClientPipe.LockRequests (0))
    {
        waited = true;
        if (! ClientPipe.LockRequests (patience()))
            return {};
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
    const bool passes = TextWord::Is (TextWord::Stops, word) || TextWord::IsInstant (word);
    const bool mayStop = TextWord::Is (TextWord::Stops, word) || TextWord::Is (TextWord::Anything, word);
    return passes ? pass (request, wantReply, mayStop) : ask (request, wantReply);
}
