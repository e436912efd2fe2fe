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

bool hasStop (const std::string& data)
{
    const auto lines = linesOf (data);
    return std::any_of (lines.begin(), lines.end(), TextWord::OnlyStops);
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
        DropDeserted (pipe.GetTurnHolder());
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
        const auto more = pipe.Read (hasStop (data) ? urgentMs : pauseMs);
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
                   ! TextWord::Is (TextWord::Anything, lines[i + 1]))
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
    Send (runTextCommand (text), true);
    if (startBegun) // it may be under way on the message thread: the same once more behind it
        juce::MessageManager::callAsync ([text] { runTextCommand (text); });
}

// True when one runs already.
bool NamedPipeReaderCls::CancelStarts()
{
    const std::lock_guard<std::mutex> guard (requestLock);
    for (const auto& request : requests)
        request->cancelled = request->starts;
    if (running == nullptr || ! running->starts)
        return false;
    running->cancelled = true;
    return true;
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
    return (running != nullptr && running->inTurn) ||
           std::any_of (requests.begin(), requests.end(), [] (const auto& request) { return request->inTurn; });
}

// Their sender has lost his turn to this one, or to nobody: he has ended, or given up.
void NamedPipeReaderCls::DropDeserted (int holder)
{
    const std::lock_guard<std::mutex> guard (requestLock);
    auto all = requests;
    if (running != nullptr)
        all.push_back (running);
    const auto isAnother = [holder] (int before)
    { return holder != before && holder != TextPipe::unknownHolder && before != TextPipe::unknownHolder; };
    for (const auto& request : all)
        if (request->inTurn && (holder == 0 || isAnother (request->holder)))
        {
            request->inTurn = false;
            request->deserted = true;
            request->cancelled = request->cancelled || request->starts;
        }
}

void NamedPipeReaderCls::Take (const juce::String& text, bool cancelled, double asked)
{
    const int holder = pipe.GetTurnHolder();
    const bool inTurn = std::isfinite (asked) || (asked != longAgo && holder != 0 && ! HasOneInTurn());
    if (inTurn)
        DropDeserted (0);
    const int number = CountRequest();
    const bool starts = TextWord::Is (TextWord::Starts, text);
    if (cancelled && starts && ! TextWord::Is (TextWord::Anything, text))
        Send (false);
    else if (TextWord::IsInstant (text))
    {
        Permission permission;
        const Permission::Scope scope (permission);
        if (cancelled)
            Permission::Lapse(); // it may stop, and release nothing
        const auto reply = runTextCommand (text);
        if (asked != longAgo)
            Send (reply, true);
    }
    else
    {
        auto request = std::make_shared<Request>();
        request->text = text;
        request->starts = starts;
        request->cancelled = cancelled && starts;
        request->number = number;
        request->inTurn = inTurn;
        request->holder = holder;
        request->deserted = asked == longAgo;
        request->time = Clock::Milliseconds();
        request->permission = Permission::For (patienceMs / 1000, asked);
        {
            const std::lock_guard<std::mutex> guard (requestLock);
            requests.push_back (request);
        }
        worker.notify();
    }
}

std::shared_ptr<NamedPipeReaderCls::Request> NamedPipeReaderCls::Next()
{
    const std::lock_guard<std::mutex> guard (requestLock);
    running = nullptr;
    if (! requests.empty())
    {
        running = requests.front();
        requests.pop_front();
    }
    return running;
}

// Over before its reply goes out: a stop that follows it has nothing to cancel. False when nobody waits for the reply any more,
// and somebody else could take it for his own.
bool NamedPipeReaderCls::End (const Request& request)
{
    DropDeserted (pipe.GetTurnHolder());
    const std::lock_guard<std::mutex> guard (requestLock);
    running = nullptr;
    return ! request.deserted && (Clock::Milliseconds() - request.time < patienceMs || request.number == requestCount);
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
        const MessageThread::GiveUpWhen cancelled ([request] { return request->cancelled.load(); });
        const Permission::Scope scope (request->permission);
        request->permission.Arrive();
        if (request->cancelled)
            Permission::Lapse();
        // What stops is never lost: it waits for no other thread, and all else that is cancelled can begin nothing.
        const bool runs = ! request->cancelled || TextWord::Is (TextWord::Anything, request->text);
        const auto reply = runs ? runTextCommand (request->text) : TextReply (false);
        if (owner.End (*request))
            owner.Send (reply);
    }
}

// ---- Replies ----

void NamedPipeReaderCls::Send (const TextReply& reply, bool instant)
{
    const auto text = formatReply (reply, true);
    if (text.empty())
        return;
    {
        const std::lock_guard<std::mutex> guard (replyLock);
        replies.push_back ({text, Clock::Milliseconds() + replyMs, instant});
    }
    SendWaiting();
}

// False when some still wait: their client may not have opened the file yet, or somebody has passed him and takes the next one.
bool NamedPipeReaderCls::SendWaiting()
{
    constexpr int readMs = 5;
    const std::lock_guard<std::mutex> guard (replyLock);
    pipe.DropUnread();
    if (replies.empty())
        return true;
    const bool all = pipe.LockReplies (replies.front().instant ? 0 : readMs);
    for (auto next = replies.begin(); next != replies.end();)
        if (! all && ! next->instant)
            ++next;
        else if (pipe.Write (next->text) || Clock::Milliseconds() > next->end)
            next = replies.erase (next);
        else
            break;
    pipe.UnlockReplies();
    return replies.empty();
}
