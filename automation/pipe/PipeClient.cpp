#include "automation/pipe/PipeClient.h"

#include "automation/pipe/TextPipe.h"
#include "core/Clock.h"

// A request is sent at once, even while other clients wait: a stop must act now, and a release that waited could undo a later
// stop.
std::string PipeTransact (const std::string& request, bool wantReply)
{
    constexpr int patienceMs = 10000, sliceMs = 50;
    const double end = Clock::Milliseconds() + patienceMs;
    const auto waits = [&] (const TextPipe& pipe) { return pipe.HasReader() && Clock::Milliseconds() < end; };
    TextPipe pipe;
    if (request.size() > TextPipe::longestText || ! pipe.Connect())
        return {};
    const auto text = wantReply && pipe.MayWaitApart() ? pipe.WaitApart (request) : request;
    while (! pipe.Write (text))
    {
        if (! waits (pipe))
            return {};
        Clock::Sleep (2);
    }
    std::string reply;
    while (wantReply && reply.empty() && waits (pipe))
        reply = pipe.Read (sliceMs);
    return reply;
}
