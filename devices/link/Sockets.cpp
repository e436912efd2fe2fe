#include "devices/link/Sockets.h"

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <fcntl.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

static bool waitFor (int socket, short events, double milliseconds)
{
    pollfd item{socket, events, 0};
    return poll (&item, 1, (int) std::ceil (std::max (0.0, milliseconds))) > 0; // also after an error: reading tells it
}

bool waitReadable (int socket, double milliseconds)
{
    return waitFor (socket, POLLIN, milliseconds);
}

int connectTcp (const sockaddr_in& address, double milliseconds)
{
    const int handle = socket (AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (handle < 0)
        return -1;
    const bool done = connect (handle, reinterpret_cast<const sockaddr*> (&address), sizeof (address)) == 0;
    int error = 0;
    socklen_t size = sizeof (error);
    if (! done && (errno != EINPROGRESS || ! waitFor (handle, POLLOUT, milliseconds) ||
                   getsockopt (handle, SOL_SOCKET, SO_ERROR, &error, &size) != 0 || error != 0))
    {
        close (handle);
        return -1;
    }
    // Requests are short and each waits for its answer.
    const int noDelay = 1;
    setsockopt (handle, IPPROTO_TCP, TCP_NODELAY, &noDelay, sizeof (noDelay));
    fcntl (handle, F_SETFL, fcntl (handle, F_GETFL) & ~O_NONBLOCK);
    return handle;
}
