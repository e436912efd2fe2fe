#include "automation/pipe/PipeClient.h"

#include "automation/pipe/TextPipe.h"
#include "core/Clock.h"
#include "core/NumberText.h"
#include "core/TextConvert.h"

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

int toInt (const std::string& reply)
{
    int value = 0;
    stringToInt (reply, &value);
    return value;
}

double toDouble (const std::string& reply)
{
    double value = std::numeric_limits<double>::quiet_NaN();
    stringToDouble (reply, &value);
    return value;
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
    ClientPipe.Read (1); // a reply that nobody took
    const bool written = write (request);
    if (written && ! wantReply)
        return {};
    auto reply = written ? ClientPipe.Read (patienceMs) : std::string();
    if (reply.empty())
        ClientPipe.Close();
    return reply;
}

int PipeGetInt (const std::string& word, bool wantReply)
{
    return toInt (PipeTransact (word + "\n", wantReply));
}

int PipeGetIntArg (const std::string& word, const std::string& text, bool wantReply)
{
    return toInt (PipeGetTextArg (word, text, wantReply));
}

int PipeGetIntArgW (const std::string& word, const std::wstring& text, bool wantReply)
{
    return PipeGetIntArg (word, wideToUtf8 (text), wantReply);
}

double PipeGetDouble (const std::string& word, bool wantReply)
{
    return toDouble (PipeTransact (word + "\n", wantReply));
}

double PipeGetDoubleArg (const std::string& word, const std::string& text, bool wantReply)
{
    return toDouble (PipeGetTextArg (word, text, wantReply));
}

double PipeGetDoubleArgW (const std::string& word, const std::wstring& text, bool wantReply)
{
    return PipeGetDoubleArg (word, wideToUtf8 (text), wantReply);
}

std::string PipeGetTextArg (const std::string& word, const std::string& text, bool wantReply)
{
    return PipeTransact (word + " " + text + "\n", wantReply);
}

std::string PipeGetTextArgW (const std::string& word, const std::wstring& text, bool wantReply)
{
    return PipeGetTextArg (word, wideToUtf8 (text), wantReply);
}

std::string PipeGetTextInt (const std::string& word, int number, bool wantReply)
{
    return PipeGetTextArg (word, std::to_string (number), wantReply);
}

std::string PipeGetTextDouble (const std::string& word, double number, bool wantReply)
{
    return PipeGetTextArg (word, formatFixed (number, 6, false), wantReply);
}
