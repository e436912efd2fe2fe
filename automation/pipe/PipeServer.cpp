#include "automation/pipe/PipeServer.h"

#include "app/core/Log.h"
#include "automation/pipe/TextCommands.h"
#include "core/TextConvert.h"
#include "motion/engine/DeadMansHandle.h"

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
    constexpr int idleMs = 100, busyMs = 5;
    constexpr double togetherMs = 25; // plain writers send texts of several lines, and lines in pieces
    if (! pipe.Serve())
    {
        Log().PrintLine ("No text commands from other programs: another instance takes them, or its files can't be made.", true);
        return;
    }
    auto& plainWriters = GetThread (ClientThread::plainWriters);
    double lastPiece = 0; // ms
    while (! threadShouldExit())
    {
        // The permission is older than any request read below: a release must not undo an emergency stop that came while it
        // waited.
        const Permission::Scope scope{Permission()};
        const double now = Clock::Milliseconds();
        const bool works = plainWriters.GetDelay() > 0, isAnswered = SendWaiting();
        auto data = pipe.Read (works || ! isAnswered || text || ! unfinished.empty() ? busyMs : idleMs);
        TakeOwnFiles (data);
        if (! data.empty())
        {
            Receive (data);
            lastPiece = Clock::Milliseconds();
        }
        else if (now - lastPiece >= togetherMs)
            EndText();

        if (plainWriters.GetDelay() > DeadMansHandle::longestSilence)
            plainWriters.EndJog(); // the request that ends the jog would wait, too
        for (auto client = clients.begin(); client != clients.end();)
            client = client->second->isThreadRunning() ? std::next (client) : clients.erase (client);
    }
    for (auto& [process, client] : clients)
        client->signalThreadShouldExit();
    clients.clear();
    pipe.Close();
    replies.clear();
}

// ---- Requests ----

void NamedPipeReaderCls::TakeOwnFiles (std::string& data)
{
    std::string request;
    for (auto file = std::make_shared<TextPipe>(); file->Accept (data, request); file = std::make_shared<TextPipe>())
        Take ({juceStringFromUtf8 (request.data(), int (request.size()) - 1), file}, file->GetClient());
}

void NamedPipeReaderCls::Receive (const std::string& data)
{
    if (! pipe.HasReader())
    {
        const std::lock_guard<std::mutex> guard (replyLock);
        replies.clear(); // nobody has read them, and the next client would take them for its own
    }
    size_t begin = 0;
    for (auto end = data.find ('\n'); end != std::string::npos; begin = end + 1, end = data.find ('\n', begin))
        AddLine (juceStringFromStdString (std::exchange (unfinished, {}) + data.substr (begin, end - begin)));
    unfinished += data.substr (begin);
}

// A line that is no request belongs to the text before it.
void NamedPipeReaderCls::AddLine (const juce::String& line)
{
    const auto stop = line.trimEnd(); // some terminals end a line with one more character
    const bool stops = TextWord::OnlyStops (stop), isRequest = stops || TextWord::Find (line) != nullptr;
    if (text && ! isRequest)
    {
        if (! IsTooLong (*text))
            text->text << "\n" << line;
        return;
    }
    TakeText();
    text = PipeRequest{stops ? stop : line};
    if (isRequest && (stops || ! TextWord::KeepsLines (line)))
        TakeText();
}

// Nothing has come for a while. If the last line has no end, the text may be cut off and is dropped, but a stop always counts.
void NamedPipeReaderCls::EndText()
{
    const auto rest = juceStringFromStdString (std::exchange (unfinished, {}));
    if (rest.isNotEmpty())
        text.reset();
    if (TextWord::OnlyStops (rest))
        AddLine (rest);
    TakeText();
}

bool NamedPipeReaderCls::IsTooLong (const PipeRequest& request)
{
    return request.text.getNumBytesAsUTF8() >= TextPipe::longestText;
}

void NamedPipeReaderCls::TakeText()
{
    if (const auto whole = std::exchange (text, {}); whole && ! IsTooLong (*whole))
        Take (*whole, ClientThread::plainWriters);
}

void NamedPipeReaderCls::Take (const PipeRequest& request, int process)
{
    if (TextWord::OnlyStops (request.text))
        Answer (request);
    else
        GetThread (process).Add (request);
}

ClientThread& NamedPipeReaderCls::GetThread (int process)
{
    auto& client = clients[process];
    if (client == nullptr)
        client = std::make_unique<ClientThread> (process, [this] (const PipeRequest& request) { Answer (request); });
    return *client;
}

// ---- Replies ----

void NamedPipeReaderCls::Answer (const PipeRequest& request)
{
    const auto reply = formatReply (runTextCommand (request.text), true);
    if (request.replyFile != nullptr)
        request.replyFile->Write (reply);
    else if (! reply.empty())
    {
        const std::lock_guard<std::mutex> guard (replyLock);
        replies.push_back ({reply, Clock::Seconds() + PipeRequest::patience});
    }
}

// False when replies still wait: their client may not have opened the file yet.
bool NamedPipeReaderCls::SendWaiting()
{
    const std::lock_guard<std::mutex> guard (replyLock);
    pipe.DropUnread();
    while (! replies.empty() && (pipe.Write (replies.front().text) || Clock::Seconds() > replies.front().end))
        replies.pop_front();
    return replies.empty();
}
