#include "automation/pipe/PipeServer.h"

#include "app/core/Globals.h"
#include "app/core/Log.h"
#include "automation/api/Operations.h"
#include "core/Axis.h"
#include "core/Clock.h"
#include "core/MessageThread.h"
#include "core/TextConvert.h"
#include "motion/engine/JogDevice.h"

#include <juce_events/juce_events.h>

namespace
{
constexpr int readMs = 100, replyMs = 250;
constexpr double patienceMs = 10000; // of who asks
constexpr double justNow = std::numeric_limits<double>::infinity(), longAgo = -justNow;

// Without what follows the last line end.
juce::StringArray linesOf (const std::string& data)
{
    auto lines = juce::StringArray::fromTokens (juceStringFromUtf8 (data.data(), int (data.size())), "\n", "");
    lines.remove (lines.size() - 1);
    return lines;
}

bool isStop (const juce::String& line)
{
    return TextWord::Is (TextWord::Stops, line);
}

bool isMoment (const juce::String& line)
{
    return line.startsWith (TextPipe::moment);
}

bool isRequest (const juce::String& line)
{
    return isMoment (line) || TextWord::Find (line) != nullptr;
}

// What counts as text: a request may have its moment in front of it.
size_t textSize (const std::string& data)
{
    return data.size() - (isMoment (linesOf (data)[0]) ? data.find ('\n') + 1 : 0);
}

bool hasText (const std::string& data)
{
    const auto lines = linesOf (data);
    return std::any_of (lines.begin(), lines.end(), [] (const auto& line) { return TextWord::Is (TextWord::KeepsLines, line); });
}

bool mayStop (const std::string& data)
{
    const auto lines = linesOf (data);
    return std::any_of (lines.begin(), lines.end(), TextWord::MayStop);
}
}

NamedPipeReaderCls::NamedPipeReaderCls() : Thread ("NamedPipes") {}

NamedPipeReaderCls::~NamedPipeReaderCls()
{
    Stop();
}

void NamedPipeReaderCls::Restart()
{
    Stop();
    startThread();
}

void NamedPipeReaderCls::Stop()
{
    stopThread (-1);
    EndAside();
}

void NamedPipeReaderCls::RunAside (std::function<void()> work)
{
    const std::lock_guard<std::mutex> guard (asideLock);
    aside.remove_if ([] (const Aside& each) { return ! each.isThreadRunning(); });
    aside.emplace_back (std::move (work)).startThread();
}

void NamedPipeReaderCls::EndAside()
{
    const std::lock_guard<std::mutex> guard (asideLock);
    for (auto& each : aside)
        each.stopThread (-1);
    aside.clear();
}

void NamedPipeReaderCls::run()
{
    if (! pipe.Serve())
    {
        Log().PrintLine ("No text commands from other programs: another instance takes them, or its files can't be made.", true);
        return;
    }
    worker.startThread();
    double lastPass = Clock::Milliseconds();
    while (! threadShouldExit())
    {
        constexpr double standstillMs = 2000;
        const auto data = pipe.Read (SendWaiting() ? readMs : 5);
        const double now = Clock::Milliseconds();
        if (! pipe.IsTurnTaken())
            DropDeserted();
        if (now - std::exchange (lastPass, now) < standstillMs)
            Receive (data);
        else // the process didn't run: nobody knows how long ago this was asked, nor whether somebody still waits
        {
            ObeyStops (data);
            Drop (data, true);
            EndJogs();
        }
    }
    worker.stopThread (-1);
    EndAside();
    pipe.Close();
    requests.clear();
    replies.clear();
}

// ---- Requests ----

// A shell writes a text line by line, and what is too long arrives in pieces: no part of either may run alone.
void NamedPipeReaderCls::Receive (std::string data)
{
    constexpr int pauseMs = 25, urgentMs = 5; // between two pieces
    ObeyStops (data);
    while (data.size() == TextPipe::longestText || hasText (data))
    {
        const auto more = pipe.Read (mayStop (data) ? urgentMs : pauseMs);
        if (more.empty())
            break;
        const bool stops = ObeyStops (data.substr (data.rfind ('\n') + 1) + more);
        if (! stops && data.size() < TextPipe::longestText && isRequest (linesOf (more)[0]))
        {
            Serve (data);
            data = more;
            continue;
        }
        data += more;
        if (textSize (data) > TextPipe::longestText)
            return Drop (data);
    }
    Serve (data);
}

// Who has let go may not have been heard.
void NamedPipeReaderCls::EndJogs()
{
    constexpr double none[axisCount] = {};
    auto& jog = *Globals().jogDevice;
    jog.EndExpressionJog (jog.GetExpressionJog());
    jog.SetExternalJog (false, none);
}

// Until nothing more comes. What comes late, but as a whole, may still stop.
void NamedPipeReaderCls::Drop (std::string data, bool late)
{
    constexpr int pauseMs = 20;
    while (! threadShouldExit())
    {
        for (const auto& line : linesOf (data))
            if (late && TextWord::Is (TextWord::Anything, line))
                Take (line, true, longAgo);
        const auto more = pipe.Read (pauseMs);
        if (more.empty())
            break;
        data = data.substr (data.rfind ('\n') + 1) + more;
        ObeyStops (data);
    }
}

void NamedPipeReaderCls::Serve (const std::string& data)
{
    if (data.empty() || data.back() != '\n')
        return;
    const auto lines = linesOf (data);
    double asked = justNow;
    int stopsLeft = int (std::count_if (lines.begin(), lines.end(), isStop));
    for (int i = 0; i < lines.size(); ++i)
    {
        auto text = lines[i];
        if (isStop (text))
        {
            --stopsLeft;
            continue;
        }
        if (isMoment (text))
        {
            asked = text.fromFirstOccurrenceOf (TextPipe::moment, false, false).getDoubleValue();
            continue;
        }
        if (TextWord::Is (TextWord::KeepsLines, text))
            while (i + 1 < lines.size() && ! isStop (lines[i + 1]) && ! isMoment (lines[i + 1]) &&
                   ! TextWord::MayStop (lines[i + 1]))
                text << "\n" << lines[++i];
        Take (text, stopsLeft > 0, std::exchange (asked, justNow));
    }
}

// They come before all else that has arrived. False when there was none.
bool NamedPipeReaderCls::ObeyStops (const std::string& data)
{
    bool found = false;
    for (const auto& line : linesOf (data))
        if (isStop (line))
        {
            Obey (line);
            found = true;
        }
    return found;
}

void NamedPipeReaderCls::Obey (const juce::String& text)
{
    CountRequest();
    const bool startBegun = CancelStarts();
    Send (runTextCommand (text));
    if (startBegun) // it may be under way on the message thread: the same once more behind it
        juce::MessageManager::callAsync ([text] { runTextCommand (text); });
}

// True when one runs already.
bool NamedPipeReaderCls::CancelStarts()
{
    const std::lock_guard<std::mutex> guard (requestLock);
    for (const auto& request : requests)
        request->cancelled = request->starts;
    bool found = false;
    for (const auto& request : running)
        if (request->starts)
            found = request->cancelled = true;
    return found;
}

int NamedPipeReaderCls::CountRequest()
{
    const std::lock_guard<std::mutex> guard (requestLock);
    return ++requestCount;
}

// Who has the turn asks one thing at a time.
bool NamedPipeReaderCls::HasOneInTurn()
{
    const std::lock_guard<std::mutex> guard (requestLock);
    const auto isInTurn = [] (const auto& request) { return request->inTurn; };
    return std::any_of (running.begin(), running.end(), isInTurn) || std::any_of (requests.begin(), requests.end(), isInTurn);
}

// Their sender has lost his turn: he has ended, or given up.
void NamedPipeReaderCls::DropDeserted()
{
    const std::lock_guard<std::mutex> guard (requestLock);
    auto all = requests;
    all.insert (all.end(), running.begin(), running.end());
    for (const auto& request : all)
        if (request->inTurn)
        {
            request->deserted = true;
            request->cancelled = request->cancelled || request->starts;
        }
}

void NamedPipeReaderCls::Take (const juce::String& text, bool cancelled, double asked)
{
    const bool inTurn = std::isfinite (asked) || (asked != longAgo && pipe.IsTurnTaken() && ! HasOneInTurn());
    if (inTurn)
        DropDeserted();
    const int number = CountRequest();
    const bool starts = TextWord::Is (TextWord::Starts, text);
    if (cancelled && starts && ! TextWord::Is (TextWord::Anything, text))
        Send (false);
    else if (TextWord::Is (TextWord::Instant, text))
    {
        Permission permission;
        const Permission::Scope scope (permission);
        if (cancelled)
            Permission::Lapse(); // it may stop, and release nothing
        const auto reply = runTextCommand (text);
        if (asked != longAgo)
            Send (reply);
    }
    else
    {
        const bool mayStop = TextWord::MayStop (text);
        auto request = std::make_shared<Request>();
        request->text = text;
        request->starts = starts;
        request->cancelled = cancelled && starts;
        request->number = number;
        request->inTurn = inTurn;
        request->deserted = asked == longAgo;
        request->time = Clock::Milliseconds();
        request->permission = Permission::For (patienceMs / 1000, asked);
        request->passes = mayStop && ! inTurn && pipe.IsTurnTaken();
        {
            const std::lock_guard<std::mutex> guard (requestLock);
            if (mayStop)
                running.push_back (request);
            else
                requests.push_back (request);
        }
        if (mayStop)
            RunAside ([this, request] { Execute (request); });
        else
            worker.notify();
    }
}

std::shared_ptr<NamedPipeReaderCls::Request> NamedPipeReaderCls::Next()
{
    const std::lock_guard<std::mutex> guard (requestLock);
    if (requests.empty())
        return nullptr;
    running.push_back (requests.front());
    requests.pop_front();
    return running.back();
}

// Over before its reply goes out: a stop that follows it has nothing to cancel. False when nobody waits for the reply any more,
// and somebody else could take it for his own.
bool NamedPipeReaderCls::End (const std::shared_ptr<Request>& request)
{
    const std::lock_guard<std::mutex> guard (requestLock);
    running.erase (std::find (running.begin(), running.end(), request));
    const double age = Clock::Milliseconds() - request->time;
    if (request->deserted || (request->passes && (request->cancelled || age > TextPipe::passingMs)))
        return false;
    return age < patienceMs || request->number == requestCount;
}

void NamedPipeReaderCls::WorkerCls::run()
{
    while (! threadShouldExit())
    {
        const auto request = owner.Next();
        if (request == nullptr)
        {
            wait (-1);
            continue;
        }
        owner.Execute (request);
    }
}

void NamedPipeReaderCls::Execute (const std::shared_ptr<Request>& request)
{
    const MessageThread::GiveUpWhen cancelled ([request] { return request->cancelled.load(); });
    const Permission::Scope scope (request->permission);
    request->permission.Arrive();
    if (request->cancelled)
        Permission::Lapse();
    // What stops is never lost: it waits for no other thread, and all else that is cancelled can begin nothing.
    const bool runs = ! request->cancelled || TextWord::Is (TextWord::Anything, request->text);
    const auto reply = runs ? runTextCommand (request->text) : TextReply (false);
    if (End (request))
        Send (reply);
}

// ---- Replies ----

void NamedPipeReaderCls::Send (const TextReply& reply)
{
    const auto text = formatReply (reply, true);
    if (text.empty())
        return;
    {
        const std::lock_guard<std::mutex> guard (replyLock);
        replies.push_back ({text, Clock::Milliseconds() + replyMs});
    }
    SendWaiting();
}

// False when some still wait: their client may not have opened the file yet.
bool NamedPipeReaderCls::SendWaiting()
{
    const std::lock_guard<std::mutex> guard (replyLock);
    pipe.DropUnread();
    while (! replies.empty() && (pipe.Write (replies.front().text) || Clock::Milliseconds() > replies.front().end))
        replies.pop_front();
    return replies.empty();
}
