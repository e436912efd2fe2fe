#include "app/core/Instance.h"
#include "core/TextConvert.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

namespace
{
constexpr int timeoutMs = 2000;
constexpr size_t longestCommandLine = 1 << 20;

sockaddr_un addressOf (const juce::String& path)
{
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    path.copyToUTF8 (address.sun_path, sizeof (address.sun_path));
    return address;
}

// A command line can start the machine, so nobody else may send or take one.
bool isSameUser (int connection)
{
    ucred peer{};
    socklen_t size = sizeof (peer);
    return getsockopt (connection, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == getuid();
}

bool waitFor (int connection, short event, int milliseconds)
{
    pollfd entry{connection, event, 0};
    return poll (&entry, 1, milliseconds) > 0;
}

// Texts, each with its terminating zero, up to the end of the stream.
juce::StringArray receive (int connection)
{
    std::string data;
    char buffer[4096];
    while (data.size() < longestCommandLine && waitFor (connection, POLLIN, timeoutMs))
    {
        const auto count = read (connection, buffer, sizeof (buffer));
        if (count < 0)
            return {};
        if (count == 0)
        {
            juce::StringArray arguments;
            for (size_t start = 0, end; (end = data.find ('\0', start)) != std::string::npos; start = end + 1)
                arguments.add (juceStringFromStdString (data.c_str() + start));
            return arguments;
        }
        data.append (buffer, static_cast<size_t> (count));
    }
    return {};
}
}

// Makes the file if need be. -1: that failed, or another user owns the file.
static int openOwnFile (const juce::String& path)
{
    const int file = open (path.toRawUTF8(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
    struct stat info;
    if (file < 0 || (fstat (file, &info) == 0 && info.st_uid == getuid()))
        return file;
    close (file);
    errno = EACCES;
    return -1;
}

InstanceCls::InstanceCls()
{
    const char* folder = std::getenv ("TMPDIR");
    basePath =
        juceStringFromStdString (folder != nullptr && *folder != 0 ? folder : "/tmp") + "/xelto-" + juce::String (getuid());
}

InstanceCls::~InstanceCls()
{
    StopListening();
    if (socket >= 0)
    {
        close (socket);
        unlink ((basePath + ".socket").toRawUTF8());
    }
    flock (lockFile, LOCK_UN); // else a process that a script has forked would keep the lock
    if (lockFile >= 0)
        close (lockFile);
}

bool InstanceCls::TakeLock()
{
    const auto wanted = basePath;
    constexpr int mostNames = 100; // another user may have taken some
    for (int i = 0; i < mostNames && (lockFile = openOwnFile (basePath + ".lock")) < 0; ++i)
        basePath = wanted + "-" + juce::String (i + 1);
    if (lockFile < 0)
    {
        basePath = wanted;
        std::fprintf (stderr, "No instance lock: %s.lock: %s\n", basePath.toRawUTF8(), std::strerror (errno));
        return true;
    }
    if (flock (lockFile, LOCK_EX | LOCK_NB) != 0)
        return false;

    const auto path = basePath + ".socket";
    const auto address = addressOf (path);
    unlink (path.toRawUTF8());
    socket = ::socket (AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (path != address.sun_path // too long for an address
        || bind (socket, reinterpret_cast<const sockaddr*> (&address), sizeof (address)) != 0 ||
        chmod (path.toRawUTF8(), 0600) != 0 || listen (socket, 16) != 0)
    {
        std::fprintf (stderr, "Later starts won't be heard: no socket %s\n", path.toRawUTF8());
        close (socket);
        socket = -1;
    }
    return true;
}

bool InstanceCls::HandOver (const juce::StringArray& arguments, juce::String& refusal)
{
    const int connection = ::socket (AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const auto address = addressOf (basePath + ".socket");

    std::string data;
    for (const auto& argument : arguments)
        data += argument.toStdString() + '\0';

    // The first instance may have taken the lock only a moment ago.
    bool connected = false;
    for (int tries = 0; tries < 20 && ! connected; ++tries)
    {
        connected = connect (connection, reinterpret_cast<const sockaddr*> (&address), sizeof (address)) == 0;
        if (! connected)
            usleep (50000);
    }
    const bool sent = connected && isSameUser (connection) &&
                      send (connection, data.data(), data.size(), MSG_NOSIGNAL) == static_cast<ssize_t> (data.size());
    shutdown (connection, SHUT_WR); // the arguments end here
    refusal = sent ? receive (connection)[0] : juce::String();
    close (connection);
    return sent;
}

void InstanceCls::Listen (std::function<void (const juce::StringArray&)> received)
{
    if (socket < 0)
        return;
    stopping = false;
    listener = std::thread (
        [this, received = std::move (received)]
        {
            while (! stopping)
            {
                if (! waitFor (socket, POLLIN, 100))
                    continue;
                const int connection = accept4 (socket, nullptr, nullptr, SOCK_CLOEXEC);
                if (connection < 0)
                    continue;
                const auto arguments = isSameUser (connection) ? receive (connection) : juce::StringArray();
                const auto refusal = refuse (arguments).toStdString();
                send (connection, refusal.c_str(), refusal.size() + 1, MSG_NOSIGNAL);
                close (connection);
                if (refusal.empty() && ! arguments.isEmpty())
                    received (arguments);
            }
        });
}

void InstanceCls::StopListening()
{
    stopping = true;
    if (listener.joinable())
        listener.join();
}
