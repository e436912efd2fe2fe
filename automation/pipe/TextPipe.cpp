#include "automation/pipe/TextPipe.h"

#include "core/TextConvert.h"

#include <atomic>
#include <csignal>
#include <fcntl.h>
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
std::string replyPath (int process, int number)
{
    return replyPath() + std::to_string (process) + "-" + std::to_string (number);
}

// Whoever can open the files can drive the machine, so they belong to this user alone.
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

// The instance that serves holds a lock on the file. Others may have it open for reading, too.
bool isServed (const std::string& path)
{
    const int file = openFifo (path, O_WRONLY);
    const bool isLocked = file >= 0 && flock (file, LOCK_SH | LOCK_NB) != 0 && errno == EWOULDBLOCK;
    if (file >= 0)
        close (file);
    return isLocked;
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

// Reply files of clients that were killed while no instance served them.
static void removeLeftFiles()
{
    const juce::File common (juceStringFromStdString (replyPath()));
    for (const auto& file :
         common.getParentDirectory().findChildFiles (juce::File::findFiles, false, common.getFileName() + "*-*"))
        if (const int process = file.getFileName().substring (common.getFileName().length()).getIntValue();
            process > 0 && kill (process, 0) != 0 && errno == ESRCH)
            file.deleteFile();
}

bool TextPipe::Serve (bool apart)
{
    Close();
    removeLeftFiles();
    const auto path = requestPath(), unlocked = path + "-" + std::to_string (getpid());
    if (isServed (path) || ! makeFifo (unlocked) || ! makeFifo (replyPath()))
        return false;
    serves = true;
    input = openFifo (unlocked, O_RDWR); // stays open when a client leaves
    if (apart)
        flock (input, LOCK_EX | LOCK_NB); // before any client, which would hold the lock until it has its answer
    std::rename (unlocked.c_str(), path.c_str());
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
    if (! ownPath.empty())
        unlink (std::exchange (ownPath, {}).c_str());
    if (std::exchange (serves, false))
    {
        unlink (requestPath().c_str());
        unlink (replyPath().c_str());
    }
}

void TextPipe::WaitForText (int milliseconds) const
{
    pollfd entry{input, POLLIN, 0};
    poll (&entry, 1, milliseconds);
}

bool TextPipe::MayWaitApart() const
{
    return flock (output, LOCK_SH | LOCK_NB) != 0 && errno == EWOULDBLOCK;
}

// A request whose reply goes to a file of its own begins with this mark, the file's process and number, and the request's length.
static constexpr char apartMark = '\2';

std::string TextPipe::WaitApart (const std::string& request)
{
    static std::atomic<int> count{0};
    const int process = getpid(), number = ++count;
    ownPath = replyPath (process, number);
    close (input);
    input = makeFifo (ownPath) ? openFifo (ownPath, O_RDWR) : -1;
    return apartMark + std::to_string (process) + "-" + std::to_string (number) + " " + std::to_string (request.size()) + " " +
           request;
}

bool TextPipe::Accept (std::string& data, std::string& request)
{
    for (auto begin = data.find (apartMark); begin != std::string::npos; begin = data.find (apartMark, begin + 1))
    {
        int process = 0, number = 0, length = 0;
        size_t size = 0;
        if (std::sscanf (data.c_str() + begin + 1, "%d-%d %zu%n", &process, &number, &size, &length) != 3)
            continue;
        const auto text = begin + 1 + size_t (length) + 1;
        if (size == 0 || size > longestText || text + size > data.size())
            continue;
        request = data.substr (text, size);
        client = process;
        data.erase (begin, text + size - begin);
        const auto path = replyPath (process, number);
        output = openFifo (path, O_WRONLY); // fails when the client has gone
        unlink (path.c_str());
        return true;
    }
    return false;
}

std::string TextPipe::Read (int milliseconds)
{
    constexpr size_t room = 65536; // of the system's pipes
    WaitForText (milliseconds);
    std::string text (room, 0); // also after a wait that a signal has ended
    const auto size = read (input, text.data(), text.size());
    text.resize (size > 0 ? size_t (size) : 0);
    return text;
}

bool TextPipe::Write (const std::string& text)
{
    const NoPipeSignal guard;
    return write (output, text.data(), text.size()) == ssize_t (text.size());
}

bool TextPipe::HasReader() const
{
    pollfd entry{output, 0, 0};
    return output >= 0 && poll (&entry, 1, 0) == 0;
}

void TextPipe::DropUnread()
{
    int unread = 0;
    if (HasReader())
        return;
    if (ioctl (output, FIONREAD, &unread) != 0 || unread == 0)
        return;
    close (output); // closing the last handle discards what nobody has read
    output = OpenOutput();
}
