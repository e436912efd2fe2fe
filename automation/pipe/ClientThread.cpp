/*
 * Runs the queued requests of one client process on a thread of its own. Add appends under the
 * lock and wakes the thread; RunNext answers the first request and removes it only afterwards. The
 * thread ends when told to or when the process is gone, and then ends the jog that it started.
 */
#include "automation/pipe/ClientThread.h"

#include "app/core/Globals.h"
#include "core/MessageThread.h"
#include "motion/engine/JogDevice.h"

#include <poll.h>
#include <sys/syscall.h>
#include <unistd.h>

// Without a reply file only the 10 s of patience count; with one, the client must also still have
// it open.
bool PipeRequest::IsAwaited() const
{
    return Clock::Seconds() - time < patience && (replyFile == nullptr || replyFile->HasReader());
}

ClientThread::ClientThread (int newProcess, std::function<void (const PipeRequest&)> newAnswer)
    : Thread ("Client"), process (newProcess),
      processFile (newProcess != plainWriters ? int (syscall (SYS_pidfd_open, newProcess, 0)) : -1),
      answer (std::move (newAnswer))
{
    startThread();
}

// The thread must have stopped before the file is closed, since HasEnded polls it.
ClientThread::~ClientThread()
{
    stopThread (-1);
    if (processFile >= 0)
        close (processFile);
}

void ClientThread::Add (PipeRequest request)
{
    {
        const std::lock_guard<std::mutex> guard (lock);
        requests.push_back (std::move (request));
    }
    notify();
}

// The first request stays queued while it runs, so its running time counts, too.
double ClientThread::GetDelay()
{
    const std::lock_guard<std::mutex> guard (lock);
    return requests.empty() ? 0.0 : Clock::Seconds() - requests.front().time;
}

void ClientThread::EndJog()
{
    Globals().jogDevice->EndJogOf (id);
}

bool ClientThread::HasEnded() const
{
    // A timeout of 0 only looks. A process file that couldn't be opened counts as an ended
    // process.
    pollfd entry{processFile, POLLIN, 0};
    return process != plainWriters && (processFile < 0 || poll (&entry, 1, 0) != 0);
}

void ClientThread::run()
{
    constexpr int lookMs = 100;
    id = std::this_thread::get_id();
    // An idle thread looks for the end of its process every 100 ms; notify in Add cuts the wait
    // short.
    while (! threadShouldExit() && ! HasEnded())
        if (! RunNext())
            wait (lookMs);
    EndJog();
}

// False when there is no request.
bool ClientThread::RunNext()
{
    PipeRequest request;
    {
        const std::lock_guard<std::mutex> guard (lock);
        if (requests.empty())
            return false;
        request = requests.front(); // it stays there until it is done
    }
    if (request.IsAwaited())
    {
        const MessageThread::GiveUpWhen clientIsGone ([file = request.replyFile]
                                                      { return file != nullptr && ! file->HasReader(); });
        // The request runs with the permission it came with, not with one taken now, after it may
        // have waited.
        const Permission::Scope scope (request.permission);
        answer (request);
    }
    const std::lock_guard<std::mutex> guard (lock);
    // Only this thread removes requests and Add appends at the end, so the first one is still the
    // one just handled.
    requests.pop_front();
    return true;
}
