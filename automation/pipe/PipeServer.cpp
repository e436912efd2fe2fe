#include "automation/pipe/PipeServer.h"

#include "app/core/Globals.h"
#include "app/core/Log.h"
#include "automation/api/Operations.h"
#include "core/Clock.h"
#include "core/MessageThread.h"
#include "core/TextConvert.h"
#include "motion/engine/JogDevice.h"
#include "motion/engine/MotionEngine.h"

namespace
{
constexpr int readMs = 100, replyMs = 250;
constexpr double atOnce = 250.0; // ms: what waits longer is held up
constexpr double longAgo = -std::numeric_limits<double>::infinity();
const std::string clientName = "client ";

// The stop that a line asks for, or nothing. Behind what somebody has left without an end, an emergency stop counts as well.
juce::String stopIn (const juce::String& line)
{
    const juce::String emergency ("estop_enable");
    const auto text = line.trimEnd(); // as some terminals and panels end it
    if (TextWord::Is (TextWord::Stops, text))
        return text;
    return TextWord::Find (line) == nullptr && text.endsWith (emergency) ? emergency : juce::String();
}

bool isRequest (const juce::String& line)
{
    return TextWord::Find (line) != nullptr || TextWord::Is (TextWord::Stops, line.trimEnd());
}

// How much of a line somebody has typed of a stop, when another one's request was read behind it.
int lengthOfBegunStop (const juce::String& line)
{
    if (! isRequest (line))
        for (const juce::String stop : {"estop_enable", "stop", "pause_enable"})
            for (int length = 1; stop.startsWith (line.substring (0, length)) && length < line.length(); ++length)
                if (isRequest (line.substring (length)))
                    return length;
    return 0;
}

int processOf (const std::shared_ptr<TextPipe>& client)
{
    return client != nullptr ? client->GetClient() : 0;
}

// A shell names nobody: who writes by one is the same sender as all who do.
TextReply runFor (const std::shared_ptr<TextPipe>& client, const juce::String& text)
{
    const int process = processOf (client);
    const JogSender sender (clientName + std::to_string (process), JogSender::Asks, process != 0);
    return runTextCommand (text);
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
    lastRead = Clock::Milliseconds();
    while (! threadShouldExit())
    {
        const auto data = Read (isLate ? 1 : SendWaiting() && texts.empty() ? readMs : 5);
        DropDeserted();
        EndUnheardJogs();
        isLate = ! data.empty() && (isLate || asked == longAgo);
        if (! data.empty())
            Receive (data);
        TakeTexts();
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
            auto permission = Permission::For (Permission::patience, asked);
            if (const auto stop = stopIn (text); stop.isNotEmpty())
                Obey (stop, client);
            else
                Take (text, permission, client);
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

/*
    Plain clients write into one file. Nothing tells their lines apart, and a line may come in pieces. What is a request by itself
    counts as one wherever it stands, and leaves alone what somebody else has begun. All the rest goes on with that:

        esto      | isidle\n    | p_enable\n         a line without its end
        es        | toisidle\n  | p_enable\n         the same, when a piece of a stop and the request are read together
        startcode G91\n | posmotorx\n | G0 X1\n     a text of several lines

    Some requests are also the end of another one. Then they release and start nothing:

        is        | estop\n                         a question
        is        | estop\n     | idle\n             an emergency stop between the pieces of one

    A text is over when nothing has come for it for a while. Until then the requests behind it wait, as they may be its own
    client's. What never waits passes it, and a stop comes before all else that was read with it. No part of a text runs alone:
    when it is too long, or its last line has no end, all of it is dropped, and nothing else.
*/
void NamedPipeReaderCls::Receive (const std::string& data)
{
    std::vector<std::pair<juce::String, bool>> lines; // and whether it may start something
    size_t begin = 0;
    for (auto end = data.find ('\n'); end != std::string::npos; begin = end + 1, end = data.find ('\n', begin))
    {
        const auto text = data.substr (begin, end - begin);
        const auto line = juceStringFromStdString (text);
        auto whole = juceStringFromStdString (unfinished + text);
        if (! isRequest (whole))
            if (const auto [begin, request] = std::exchange (doubted, {}); request.isNotEmpty() && isRequest (begin + whole))
            {
                lines.emplace_back (request, false);
                whole = begin + whole;
            }

        const bool isBegun = ! unfinished.empty(), isEither = isBegun && isRequest (line) && isRequest (whole);
        if (isBegun && isRequest (line) && (! isEither || whole.containsChar (' ')))
            lines.emplace_back (line, ! isEither || line.containsChar (' '));
        else if (const int length = lengthOfBegunStop (whole); length > 0)
        {
            lines.emplace_back (whole.substring (length), false);
            unfinished = whole.substring (0, length).toStdString();
            unfinishedTime = Clock::Milliseconds();
        }
        else
        {
            lines.emplace_back (whole, ! isEither);
            if (isEither)
                doubted = {juceStringFromStdString (unfinished), line};
            unfinished.clear();
        }
    }
    if (begin < data.size())
        unfinished += data.substr (begin);
    if (constexpr size_t most = 2 * TextPipe::longestText; unfinished.size() > most) // it stays too long
        unfinished.erase (0, unfinished.size() - most);

    for (const auto& [line, mayStart] : lines)
        if (const auto stop = stopIn (line); stop.isNotEmpty())
            Obey (stop);
    if (const auto stop = stopIn (juceStringFromStdString (unfinished)); stop.isNotEmpty()) // its end may never come
    {
        unfinished.clear();
        Obey (stop);
    }

    double moment = asked;
    for (const auto& [line, mayStart] : lines)
    {
        moment = std::nextafter (moment, Clock::Seconds()); // who lets go does so behind what stands in front
        auto permission = mayStart ? Permission::For (Permission::patience, moment) : Permission::None();
        const bool stops = stopIn (line).isNotEmpty();
        if (! stops)
            AddLine (line, data.size(), permission);
        if (stops || (permission.MayMove() && ! Permission::For (Permission::patience, moment).MayMove()))
            moment = Clock::Seconds(); // what follows a stop is meant to follow it
    }
    if (begin < data.size())
        unfinishedTime = Clock::Milliseconds();
}

void NamedPipeReaderCls::AddLine (const juce::String& line, size_t readWith, Permission& permission)
{
    const size_t size = line.getNumBytesAsUTF8() + 1;
    const bool mayBePart = TextWord::Is (TextWord::KeepsLines, line) && readWith > TextPipe::longestText; // of a longer one
    auto* text = isRequest (line) ? nullptr : FindText();
    if (isLate) // nobody knows whether somebody still waits, but it may stop
    {
        if (TextWord::Is (TextWord::Anything, line))
            Take (line, permission, std::make_shared<TextPipe>());
    }
    else if (TextWord::IsInstant (line))
        Take (line, permission);
    else if (text != nullptr)
    {
        text->time = Clock::Milliseconds();
        text->size += size;
        if (text->size <= TextPipe::longestText)
            text->text << "\n" << line;
    }
    else if (line.trim().isNotEmpty() && (isRequest (line) || readWith <= TextPipe::longestText)) // else it is no text for this
        texts.push_back ({line, mayBePart ? readWith : size, Clock::Milliseconds(), permission});
}

// The one that goes on: the last program, as others hardly have several lines.
NamedPipeReaderCls::Text* NamedPipeReaderCls::FindText()
{
    for (const auto trait : {TextWord::IsProgram, TextWord::KeepsLines})
        for (auto text = texts.rbegin(); text != texts.rend(); ++text)
            if (TextWord::Is (trait, text->text))
                return &*text;
    return nullptr;
}

void NamedPipeReaderCls::TakeTexts()
{
    constexpr int pauseMs = 25;                                 // between two lines
    constexpr int restMs = 500;                                 // until the end of a line, which a network may hold back
    const bool isGivenUp = lastRead - unfinishedTime >= restMs; // what has come since may go on with it
    for (auto text = texts.begin(); text != texts.end();)
    {
        const bool isTooLong = text->size > TextPipe::longestText;
        const bool isUnfinished = ! unfinished.empty() && unfinishedTime >= text->time && &*text == FindText();
        const bool isOpen =
            isUnfinished ? ! isGivenUp : TextWord::Is (TextWord::KeepsLines, text->text) && lastRead - text->time < pauseMs;
        if (isOpen && ! isTooLong)
            break;
        if (! isOpen && ! isTooLong && ! isUnfinished)
            Take (text->text, text->permission);
        text = isOpen ? text + 1 : texts.erase (text);
    }
    if (isGivenUp)
        unfinished.clear();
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

// Their sender has ended. Who has only given up has waited for longer than his request lives. Nobody waits apart for what was
// read late: all of it runs, in its order, though it may start nothing.
void NamedPipeReaderCls::DropDeserted()
{
    const std::lock_guard<std::mutex> guard (requestLock);
    auto all = requests;
    if (running != nullptr)
        all.push_back (running);
    for (const auto& request : all)
        if (request->client != nullptr && request->client->GetClient() != 0 && ! request->client->HasReader())
        {
            request->deserted = true;
            request->cancelled = request->cancelled || request->starts;
        }
}

// Requests come one by one. While one waits for its turn, nobody hears who lets go, nor what #Loop would read of him.
void NamedPipeReaderCls::EndUnheardJogs()
{
    bool isHeldUp = false;
    {
        const std::lock_guard<std::mutex> guard (requestLock);
        for (const auto& request : requests)
            if (Clock::Milliseconds() - request->time > atOnce && ! std::exchange (request->isHeldUp, true))
                isHeldUp = true;
    }
    if (isHeldUp)
        for (const auto& name : {clientName, std::string ("#Loop"), std::string ("others")})
            Globals().jogDevice->EndRequests (name);
}

// Whether the requests that its client has made with this one have led to the halt at which the machine is now. Nobody else can
// have meant that one.
bool NamedPipeReaderCls::HasLedHere (const Request& request) const
{
    return request.permission.MayMove() && acted >= request.permission.GetMoment() &&
           Globals().motionEngine->GetLastClient() == request.permission.GetClient();
}

// What an instant request stops makes nothing void that its sender asks for behind it.
void NamedPipeReaderCls::Take (const juce::String& text, Permission& permission, const Client& client)
{
    const int number = CountRequest();
    const bool isNobodys = client == nullptr && TextWord::IsInstant (text); // it has overtaken whatever a sequence consists of
    permission.SetClient (isNobodys ? Permission::noClient : processOf (client));
    const bool starts = TextWord::Is (TextWord::Starts, text);
    const bool cancelled = ! permission.MayMove() || (client != nullptr && ! client->HasReader());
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
        constexpr size_t mostWaiting = 100; // a file that somebody has written into the pipe makes nobody else wait
        if (const std::lock_guard<std::mutex> guard (requestLock); client == nullptr && requests.size() >= mostWaiting)
            return;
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
    return ! request.deserted &&
           (Clock::Milliseconds() - request.time < 1000.0 * Permission::patience || request.number == requestCount);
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
        const double begun = Clock::Seconds();
        const bool isOutdated = Clock::Milliseconds() - request->time > atOnce &&
                                Globals().motionEngine->GetLastRest() > request->permission.GetMoment();
        if (request->cancelled || (isOutdated && ! owner.HasLedHere (*request)))
            Permission::Lapse();
        else if (isOutdated)
            Permission::Act();
        // What stops is never lost: it waits for no other thread, and all else that is cancelled can begin nothing.
        const bool runs = request->deserted ? TextWord::AlsoStops (request->text)
                                            : ! request->cancelled || TextWord::Is (TextWord::Anything, request->text);
        const auto reply = runs ? runFor (request->client, request->text) : TextReply (false);
        if (request->permission.HasActed() && ! isOutdated)
            owner.acted = begun;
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
