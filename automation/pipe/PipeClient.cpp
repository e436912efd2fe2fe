#include "automation/pipe/PipeClient.h"

#include "automation/pipe/TextPipe.h"
#include "core/Clock.h"

#include <mutex>

namespace
{
constexpr int patienceMs = 10000;

std::mutex clientLock; // guards ClientPipe: a reply belongs to the request before it
TextPipe ClientPipe;

bool write (const std::string& request)
{
    for (const double end = Clock::Milliseconds() + patienceMs; ClientPipe.HasReader() && Clock::Milliseconds() < end;
         Clock::Sleep (2))
        if (ClientPipe.Write (request))
            return true;
    return false;
}
}

std::string PipeTransact (const std::string& request, bool wantReply)
{
    if (request.size() > TextPipe::longestText)
        return {};
    const std::lock_guard<std::mutex> guard (clientLock);
    const bool served = ClientPipe.IsOpen() && ClientPipe.HasReader();
    if (! served && ! ClientPipe.Connect())
        return {};
    ClientPipe.Read (0); // a reply that nobody took
    const bool written = write (request);
    if (written && ! wantReply)
        return {};
    auto reply = written ? ClientPipe.Read (patienceMs) : std::string();
    if (reply.empty())
        ClientPipe.Close();
    return reply;
}
