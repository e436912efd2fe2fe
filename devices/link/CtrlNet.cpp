#include "devices/link/CtrlNet.h"

#include "devices/link/Sockets.h"

#include <cerrno>
#include <sys/socket.h>
#include <unistd.h>

static constexpr double connectPatience = 1000.0; // ms

std::unique_ptr<CtrlNetLink> ctrlNetLinkOpen (uint32_t address, int port, bool datagram)
{
    sockaddr_in device{};
    device.sin_family = AF_INET;
    device.sin_addr.s_addr = address;
    device.sin_port = htons ((uint16_t) port);
    const int handle = datagram ? socket (AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0) : connectTcp (device, connectPatience);
    return handle < 0 ? nullptr : std::make_unique<CtrlNetLink> (handle, device, datagram);
}

CtrlNetLink::CtrlNetLink (int socketHandle, const sockaddr_in& deviceAddress, bool isDatagram)
    : socket (socketHandle), address (deviceAddress), datagram (isDatagram)
{
}

CtrlNetLink::~CtrlNetLink()
{
    close (socket);
}

/** A lost frame must be repeated before the moves that the device holds have run out. The last send has all the time. */
double CtrlNetLink::GetPatience (const CtrlContext&, int send) const
{
    return send < GetMaxSends() - 1 ? 25.0 : 1200.0;
}

CtrlLink::Sent CtrlNetLink::Send (const CtrlContext& context)
{
    constexpr auto size = sizeof (CtrlFrame);
    const auto sent = datagram ? sendto (socket, &context.Request, size, MSG_NOSIGNAL,
                                         reinterpret_cast<const sockaddr*> (&address), sizeof (address))
                               : send (socket, &context.Request, size, MSG_NOSIGNAL);
    return sent == (ssize_t) size ? Sent::Yes : Sent::Never;
}

CtrlLink::Got CtrlNetLink::Receive (CtrlContext& context, double waitMs)
{
    if (! waitReadable (socket, waitMs))
        return Got::Nothing;

    auto* frame = reinterpret_cast<uint8_t*> (&context.Response);
    if (datagram)
    {
        sockaddr_in sender{};
        socklen_t length = sizeof (sender);
        const auto size = recvfrom (socket, frame, sizeof (CtrlFrame), MSG_DONTWAIT | MSG_TRUNC,
                                    reinterpret_cast<sockaddr*> (&sender), &length);
        // Anybody can send us something.
        return size == sizeof (CtrlFrame) && sender.sin_addr.s_addr == address.sin_addr.s_addr ? Got::Frame : Got::Nothing;
    }

    const auto size = recv (socket, frame + filled, sizeof (CtrlFrame) - filled, MSG_DONTWAIT);
    if (size == 0 || (size < 0 && errno != EAGAIN && errno != EINTR))
        return Got::Broken;
    if (size > 0)
        filled += (size_t) size;
    if (filled < sizeof (CtrlFrame))
        return Got::Nothing;
    filled = 0;
    return Got::Frame;
}
