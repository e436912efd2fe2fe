#include "automation/pipe/PipeServer.h"

#include "app/core/Globals.h"
#include "app/core/Log.h"
#include "automation/api/Operations.h"
#include "core/Clock.h"
#include "core/MessageThread.h"
#include "core/TextConvert.h"
#include "motion/engine/JogDevice.h"

namespace
{
constexpr int readMs = 100, replyMs = 250;
constexpr double patienceMs = 10000; // of who asks
constexpr double longAgo = -std::numeric_limits<double>::infinity();

// Without what follows the last line end.
juce::StringArray linesOf (const std::string& data)
{
    auto lines = juce::StringArray::fromTokens (juceStringFromUtf8 (data.data(), int (data.size())), "\n", "");
    lines.remove (lines.size() - 1);
    return lines;
}

bool isStop (const juce::String& line)
{
    return TextWord::Is (TextWord::Stops, line.trimEnd()); // as some terminals and panels end it
}

bool hasText (const std::string& data)
{
    const auto lines = linesOf (data);
    return std::any_of (lines.begin(), lines.end(), [] (const auto& line) { return TextWord::Is (TextWord::KeepsLines, line); });
}

// A shell names nobody: who writes by one is the same sender as all who do.
TextReply runFor (const std::shared_ptr<TextPipe>& client, const juce::String& text)
{
    const auto process = client != nullptr ? std::to_string (client->GetClient()) : "";
    const JogSender sender ("client " + process, JogSender::Asks, client != nullptr);
    return runTextCommand (text);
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
    pipe.LetWaitApart();
    worker.startThread();
    lastRead = Clock::Milliseconds();
    while (! threadShouldExit())
    {
        const auto data = Read (SendWaiting() ? readMs : 5);
        DropDeserted();
        if (asked > longAgo)
            Receive (data);
        else // nobody knows whether somebody still waits
        {
            ObeyStops (data);
            Drop (data, true);
        }
    }
    worker.stopThread (-1);
    pipe.Close();
    requests.clear();
    replies.clear();
}

// ---- Requests ----

// Who waits apart is served at once, also while another one still writes his text.
std::string NamedPipeReaderCls::Read (int milliseconds)
{
    const double end = Clock::Milliseconds() + milliseconds;
    for (;;)
    {
        pipe.HasText (std::clamp (int (end - Clock::Milliseconds()), 0, readMs));
        NoteMoment();
        auto data = pipe.Read (0);
        std::string request;
        auto client = std::make_shared<TextPipe>();
        for (; client->Accept (data, request); client = std::make_shared<TextPipe>())
        {
            const auto text = juceStringFromUtf8 (request.data(), int (request.size()) - 1);
            auto permission = Permission::For (patienceMs / 1000, asked);
            if (isStop (text))
                Obey (text, client);
            else
                Take (text, false, permission, client);
        }
        if (! data.empty() || Clock::Milliseconds() >= end)
            return data;
    }
}

// What is read now has come since the last time, which is long ago only on a busy computer. A release that is as old undoes no
// stop that has come meanwhile.
void NamedPipeReaderCls::NoteMoment()
{
    constexpr double lateMs = 150, standstillMs = 2000;
    const double now = Clock::Milliseconds(), before = std::exchange (lastRead, now);
    asked = 0.001 * (now - before < lateMs ? now : before);
    if (now - before < standstillMs)
        return;
    asked = longAgo; // the process didn't run: who has let go may not have been heard
    Globals().jogDevice->EndRequests();
}

// A shell writes a text line by line, what is too long arrives in pieces, and some write the end of a line by itself: no part of
// these may run, or be lost, alone.
void NamedPipeReaderCls::Receive (std::string data)
{
    constexpr int pauseMs = 25, urgentMs = 5; // between two pieces
    constexpr int restMs = 500;               // until the end of a line, which a network may hold back
    double since = asked;
    ObeyStops (data);
    const auto isWhole = [&] { return data.empty() || data.back() == '\n'; };
    while (data.size() >= TextPipe::longestText || hasText (data) || ! isWhole())
    {
        if (data.size() > TextPipe::longestText)
            return Drop (data);
        const auto more = Read (! isWhole() ? restMs : hasStop (data) ? urgentMs : pauseMs);
        const bool stops = ObeyStops (data, more);
        if (more.empty())
            break;
        if (! stops && data.size() < TextPipe::longestText && TextWord::Find (linesOf (more)[0]) != nullptr)
        {
            Serve (data, since);
            data = more;
            since = asked;
        }
        else
            data += more;
    }
    Serve (data, since);
}

// Until nothing more comes. What comes late, but as a whole, may still stop.
void NamedPipeReaderCls::Drop (std::string data, bool late)
{
    constexpr int pauseMs = 20;
    const auto nobody = std::make_shared<TextPipe>();
    auto none = Permission::None();
    while (! threadShouldExit())
    {
        for (const auto& line : linesOf (data))
            if (late && TextWord::Is (TextWord::Anything, line))
                Take (line, true, none, nobody);
        const auto more = Read (pauseMs);
        if (more.empty())
            break;
        data = data.substr (data.rfind ('\n') + 1);
        ObeyStops (data, more);
        data += more;
    }
}

void NamedPipeReaderCls::Serve (const std::string& data, double since)
{
    if (data.empty() || data.back() != '\n')
        return;
    const auto lines = linesOf (data);
    auto permission = Permission::For (patienceMs / 1000, since);
    int stopsLeft = int (std::count_if (lines.begin(), lines.end(), isStop));
    for (int i = 0; i < lines.size(); ++i)
    {
        auto text = lines[i];
        if (isStop (text))
        {
            --stopsLeft;
            permission = Permission::For (patienceMs / 1000); // what follows is meant to follow
            continue;
        }
        if (TextWord::Is (TextWord::KeepsLines, text))
            while (i + 1 < lines.size() && ! isStop (lines[i + 1]) && ! TextWord::Is (TextWord::Anything, lines[i + 1]))
                text << "\n" << lines[++i];
        Take (text, stopsLeft > 0, permission);
    }
}

// They come before all else that has arrived. False when there was none. Where a text without an end was read together with an
// emergency stop, that one counts.
bool NamedPipeReaderCls::ObeyStops (const std::string& data)
{
    const juce::String emergency ("estop_enable");
    bool found = false;
    for (const auto& line : linesOf (data))
        if (const bool joined = TextWord::Find (line) == nullptr && line.endsWith (emergency); joined || isStop (line))
        {
            Obey (joined ? emergency : line.trimEnd());
            found = true;
        }
    return found;
}

// The same for what goes on with a line. A stop is one by itself, too: another client has left his text without an end. So is one
// without an end, when the next data are another request or don't come.
bool NamedPipeReaderCls::ObeyStops (std::string& data, const std::string& more)
{
    if (data.empty() || data.back() == '\n')
        return ObeyStops (more);
    const auto rest = data.substr (data.rfind ('\n') + 1);
    const auto next = linesOf (more)[0];
    const bool isOver = more.empty() || TextWord::Find (next) != nullptr;
    const bool isWhole = isStop (next) || (isOver && isStop (juceStringFromUtf8 (rest.data(), int (rest.size()))));
    if (isWhole)
        data += '\n';
    return ObeyStops (rest + (isWhole ? "\n" : "") + more);
}

// However long it takes, who has his reply asks later for what comes next.
void NamedPipeReaderCls::Answer (const juce::String& text, const Client& client)
{
    const auto reply = runFor (client, text);
    if (! pipe.HasText (0))
        lastRead = Clock::Milliseconds();
    Send (reply, client);
}

void NamedPipeReaderCls::Obey (const juce::String& text, const Client& client)
{
    CountRequest();
    CancelStarts();
    Answer (text, client);
}

void NamedPipeReaderCls::CancelStarts()
{
    const std::lock_guard<std::mutex> guard (requestLock);
    for (const auto& request : requests)
        request->cancelled = request->starts;
    if (running != nullptr)
        running->cancelled = running->cancelled || running->starts;
}

int NamedPipeReaderCls::CountRequest()
{
    const std::lock_guard<std::mutex> guard (requestLock);
    return ++requestCount;
}

// Their sender has ended. Who has only given up has waited for longer than his request lives.
void NamedPipeReaderCls::DropDeserted()
{
    const std::lock_guard<std::mutex> guard (requestLock);
    auto all = requests;
    if (running != nullptr)
        all.push_back (running);
    for (const auto& request : all)
        if (request->client != nullptr && ! request->client->HasReader())
        {
            request->deserted = true;
            request->cancelled = request->cancelled || request->starts;
        }
}

// What an instant request stops makes nothing void that its sender asks for behind it.
void NamedPipeReaderCls::Take (const juce::String& text, bool cancelled, Permission& permission, const Client& client)
{
    const int number = CountRequest();
    const bool starts = TextWord::Is (TextWord::Starts, text);
    cancelled = cancelled || (client != nullptr && ! client->HasReader());
    if (cancelled && starts && ! TextWord::Is (TextWord::Anything, text))
        Send (false, client);
    else if (TextWord::IsInstant (text))
    {
        auto none = Permission::None(); // it may stop, and release nothing
        const Permission::Scope scope (cancelled ? none : permission);
        Answer (text, client);
    }
    else
    {
        auto request = std::make_shared<Request>();
        request->text = text;
        request->client = client;
        request->starts = starts;
        request->cancelled = cancelled && starts;
        request->number = number;
        request->time = Clock::Milliseconds();
        request->permission = permission;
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
    DropDeserted();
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
        const auto reply = runs ? runFor (request->client, request->text) : TextReply (false);
        if (owner.End (*request))
            owner.Send (reply, request->client);
    }
}

// ---- Replies ----

void NamedPipeReaderCls::Send (const TextReply& reply, const Client& client)
{
    const auto text = formatReply (reply, true);
    if (text.empty())
        return;
    if (client != nullptr)
    {
        client->Write (text);
        return;
    }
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
