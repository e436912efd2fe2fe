#include "automation/pipe/TextPipe.h"

#include "core/Clock.h"

#include <csignal>
#include <fcntl.h>
#include <fstream>
#include <juce_core/juce_core.h>
#include <poll.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{
std::string pathOf (const char* name)
{
    return juce::File::getSpecialLocation (juce::File::tempDirectory).getChildFile (name).getFullPathName().toStdString();
}

std::string requestPath()
{
    return pathOf ("Kestrovan_in");
}
std::string replyPath()
{
    return pathOf ("Kestrovan_out");
}

// Who can open the files drives the machine, so they belong to this user alone.
int openFifo (const std::string& path, int mode)
{
    const int file = open (path.c_str(), mode | O_NONBLOCK | O_NOFOLLOW | O_CLOEXEC);
    struct stat info
    {
    };
    if (file < 0 || (fstat (file, &info) == 0 && S_ISFIFO (info.st_mode) && info.st_uid == getuid()))
        return file;
    close (file);
    return -1;
}

bool isServed (const std::string& path)
{
    const int file = openFifo (path, O_WRONLY);
    if (file >= 0)
        close (file);
    return file >= 0;
}

// A crash leaves the files behind.
bool makeFifo (const std::string& path)
{
    struct stat old
    {
    };
    if (lstat (path.c_str(), &old) == 0 && S_ISFIFO (old.st_mode) && old.st_uid == getuid())
        unlink (path.c_str());
    return mkfifo (path.c_str(), 0600) == 0;
}

// Writing where nobody reads any more must not end the process, which may be a host's.
class NoPipeSignal
{
public:
    NoPipeSignal()
    {
        sigemptyset (&signals);
        sigaddset (&signals, SIGPIPE);
        sigset_t pending;
        sigpending (&pending);
        waitsAlready = sigismember (&pending, SIGPIPE) == 1;
        pthread_sigmask (SIG_BLOCK, &signals, &before);
    }

    ~NoPipeSignal()
    {
        constexpr timespec noTime{};
        if (! waitsAlready)
            sigtimedwait (&signals, nullptr, &noTime);
        pthread_sigmask (SIG_SETMASK, &before, nullptr);
    }

private:
    sigset_t signals, before;
    bool waitsAlready;
};
}

bool TextPipe::Serve()
{
    Close();
    if (isServed (requestPath()) || ! makeFifo (requestPath()) || ! makeFifo (replyPath()))
        return false;
    serves = true;
    input = openFifo (requestPath(), O_RDWR); // stays open when a client leaves
    output = OpenOutput();
    return IsOpen();
}

// Held open from the start, so that a client can open the file before it asks. Without a reader it can't be opened.
int TextPipe::OpenOutput()
{
    const int reader = openFifo (replyPath(), O_RDONLY);
    const int file = openFifo (replyPath(), O_WRONLY);
    if (reader >= 0)
        close (reader);
    return file;
}

bool TextPipe::Connect()
{
    Close();
    output = openFifo (requestPath(), O_WRONLY);
    input = openFifo (replyPath(), O_RDWR);
    if (! IsOpen())
        Close();
    return IsOpen();
}

void TextPipe::Close()
{
    for (int* file : {&input, &output})
        if (*file >= 0)
            close (std::exchange (*file, -1));
    if (std::exchange (serves, false))
    {
        unlink (requestPath().c_str());
        unlink (replyPath().c_str());
    }
}

bool TextPipe::HasText (int milliseconds) const
{
    pollfd entry{input, POLLIN, 0};
    return poll (&entry, 1, milliseconds) > 0;
}

bool TextPipe::Lock (int file, int milliseconds)
{
    const double end = Clock::Milliseconds() + milliseconds;
    while (flock (file, LOCK_EX | LOCK_NB) != 0)
    {
        if (errno != EWOULDBLOCK || Clock::Milliseconds() >= end)
            return false;
        Clock::Sleep (1);
    }
    return true;
}

int TextPipe::GetTurnHolder() const
{
    struct stat info
    {
    };
    if (Lock (input, 0) || fstat (input, &info) != 0)
    {
        Unlock (input);
        return 0;
    }
    std::ifstream locks ("/proc/locks");
    unsigned long file = 0;
    int process = 0;
    for (std::string line; std::getline (locks, line);)
        if (std::sscanf (line.c_str(), "%*d: FLOCK %*s %*s %d %*x:%*x:%lu", &process, &file) == 2 && file == info.st_ino)
            return process;
    return unknownHolder;
}

void TextPipe::Unlock (int file)
{
    flock (file, LOCK_UN);
}

std::string TextPipe::Read (int milliseconds)
{
    char text[longestText];
    const auto size = HasText (milliseconds) ? read (input, text, sizeof (text)) : 0;
    return {text, size > 0 ? size_t (size) : 0};
}

bool TextPipe::Write (const std::string& text)
{
    const NoPipeSignal guard;
    return write (output, text.data(), text.size()) == ssize_t (text.size());
}

void TextPipe::PutBack (const std::string& reply) const
{
    [[maybe_unused]] const auto size = reply.empty() ? 0 : write (input, reply.data(), reply.size());
}

bool TextPipe::HasReader() const
{
    pollfd entry{output, 0, 0};
    return poll (&entry, 1, 0) == 0;
}

void TextPipe::DropUnread()
{
    int unread = 0;
    if (HasReader() || ioctl (output, FIONREAD, &unread) != 0 || unread == 0)
        return;
    close (output); // the last one who holds the file takes its content away
    output = OpenOutput();
}
