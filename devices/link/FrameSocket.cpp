#include "devices/link/FrameSocket.h"

#include "devices/link/Sockets.h"

#include <cerrno>
#include <sys/socket.h>
#include <unistd.h>

static constexpr double connectPatience = 1000.0; // ms

std::unique_ptr<FrameSocket> FrameSocket::Open (uint32_t address, int port, bool datagrams)
{
    sockaddr_in device{};
    device.sin_family = AF_INET;
    device.sin_addr.s_addr = address;
    device.sin_port = htons ((uint16_t) port);
    const int handle = datagrams ? ::socket (AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0) : connectTcp (device, connectPatience);
    return handle < 0 ? nullptr : std::unique_ptr<FrameSocket> (new FrameSocket (handle, device, datagrams));
}

FrameSocket::FrameSocket (int openSocket, const sockaddr_in& deviceAddress, bool isDatagram)
    : socket (openSocket), address (deviceAddress), datagram (isDatagram)
{
}

FrameSocket::~FrameSocket()
{
    close (socket);
}

bool FrameSocket::Send (const void* frame, size_t size)
{
    const auto sent =
        datagram ? sendto (socket, frame, size, MSG_NOSIGNAL, reinterpret_cast<const sockaddr*> (&address), sizeof (address))
                 : send (socket, frame, size, MSG_NOSIGNAL);
    return sent == (ssize_t) size;
}

Reception FrameSocket::Receive (void* frame, size_t size, double waitMs)
{
    if (! waitReadable (socket, waitMs))
        return Reception::Nothing;

    if (datagram)
    {
        sockaddr_in sender{};
        socklen_t length = sizeof (sender);
        const auto got = recvfrom (socket, frame, size, MSG_DONTWAIT | MSG_TRUNC, reinterpret_cast<sockaddr*> (&sender), &length);
        // Datagrams may come from others than the device.
        return got == (ssize_t) size && sender.sin_addr.s_addr == address.sin_addr.s_addr ? Reception::Frame : Reception::Nothing;
    }

    const auto got = recv (socket, static_cast<char*> (frame) + filled, size - filled, MSG_DONTWAIT);
    if (got == 0 || (got < 0 && errno != EAGAIN && errno != EINTR))
        return Reception::Broken;
    if (got > 0)
        filled += (size_t) got;
    if (filled < size)
        return Reception::Nothing;
    filled = 0;
    return Reception::Frame;
}
