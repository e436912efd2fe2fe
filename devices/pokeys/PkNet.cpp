#include "core/Clock.h"
#include "devices/link/Sockets.h"
#include "devices/pokeys/PkIdentity.h"
#include "devices/pokeys/PkOpen.h"

#include <ifaddrs.h>
#include <net/if.h>
#include <sys/socket.h>
#include <unistd.h>

static constexpr int devicePort = 20055;

namespace
{
class NetLink : public PkLink
{
public:
    explicit NetLink (std::unique_ptr<FrameSocket> openSocket) : socket (std::move (openSocket)) {}

    int GetMaxSends (const PkDevice& device) const override { return int (device.sendRetries) + 2; }
    double GetPatience (const PkDevice& device, int send) const override
    {
        return double (device.receiveTimeoutMs) * (send == 0 ? device.receiveRetries + 1.0 : 1.0);
    }
    bool Send (const void* bytes, size_t size) override { return socket->Send (bytes, size); }
    Reception Receive (PkFrame& answer, double waitMs) override { return socket->Receive (&answer, sizeof (answer), waitMs); }

private:
    const std::unique_ptr<FrameSocket> socket;
};

std::vector<sockaddr_in> broadcastAddresses()
{
    std::vector<sockaddr_in> addresses;
    ifaddrs* interfaces = nullptr;
    if (getifaddrs (&interfaces) != 0)
        return addresses;
    for (const auto* i = interfaces; i != nullptr; i = i->ifa_next)
        if (i->ifa_addr != nullptr && i->ifa_addr->sa_family == AF_INET && (i->ifa_flags & IFF_BROADCAST) != 0 &&
            i->ifa_broadaddr != nullptr)
        {
            auto address = *reinterpret_cast<const sockaddr_in*> (i->ifa_broadaddr);
            address.sin_port = htons (devicePort);
            if (address.sin_addr.s_addr != 0)
                addresses.push_back (address);
        }
    freeifaddrs (interfaces);
    return addresses;
}

/** The short form has room for a small serial number only. */
std::optional<PkNetDevice> readDiscovery (const std::array<uint8_t, 20>& answer, ssize_t size)
{
    constexpr ssize_t shortForm = 14, longForm = 19;
    if (size != shortForm && size != longForm)
        return std::nullopt;
    PkNetDevice device;
    device.infoA = answer[3];
    device.infoB = answer[4];
    std::memcpy (&device.address, &answer[5], 4);
    device.infoC = answer[9];
    std::memcpy (&device.address2, &answer[10], 4);
    if (size == shortForm)
        device.serialNumber = answer[1] * 256u + answer[2];
    else
    {
        std::memcpy (&device.serialNumber, &answer[14], 4);
        device.infoD = answer[18];
    }
    return device;
}
} // namespace

std::vector<PkNetDevice> pkDiscoverNet (int timeoutMs, uint32_t serial)
{
    constexpr size_t most = 16;
    std::vector<PkNetDevice> found;
    const int socket = ::socket (AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    const int on = 1;
    if (socket < 0)
        return found;
    setsockopt (socket, SOL_SOCKET, SO_BROADCAST, &on, sizeof (on));
    for (const auto& address : broadcastAddresses()) // a network that can't be reached doesn't hide the others
        sendto (socket, nullptr, 0, MSG_DONTWAIT, reinterpret_cast<const sockaddr*> (&address), sizeof (address));

    const double end = Clock::Milliseconds() + timeoutMs;
    for (double left; found.size() < most && (left = end - Clock::Milliseconds()) > 0.0;)
    {
        std::array<uint8_t, 20> answer{};
        if (! waitReadable (socket, left))
            break;
        const auto size = recv (socket, answer.data(), answer.size(), MSG_DONTWAIT | MSG_TRUNC);
        const auto device = readDiscovery (answer, size);
        if (! device)
            continue;
        found.push_back (*device);
        if (device->serialNumber == serial)
            break;
    }
    close (socket);
    return found;
}

std::unique_ptr<PkDevice> pkOpenNet (const PkNetDevice& found)
{
    auto socket = FrameSocket::Open (found.address, devicePort, found.useUdp);
    if (socket == nullptr)
        return nullptr;
    auto device = std::make_unique<PkDevice>();
    device->link = std::make_unique<NetLink> (std::move (socket));
    device->connectionType = PkLinkNet;
    pkDeviceInit (*device);
    return device;
}

std::unique_ptr<PkDevice> pkOpenNetBySerial (uint32_t serial, int timeoutMs, uint32_t flags)
{
    for (auto& found : pkDiscoverNet (timeoutMs, serial))
    {
        if (found.serialNumber != serial)
            continue;
        found.useUdp = (flags & PkOpenUdp) != 0;
        auto device = pkOpenNet (found);
        // The device at the found address is the right one, even if it doesn't tell its number.
        if (device != nullptr && (device->serialNumber == serial || device->serialNumber == 0))
            return device;
    }
    return nullptr;
}

std::unique_ptr<PkDevice> pkOpenBySerial (uint32_t serial, int timeoutMs, uint32_t flags)
{
    const auto onNetwork = [&] { return timeoutMs > 0 ? pkOpenNetBySerial (serial, timeoutMs, flags) : nullptr; };
    const auto onUsb = [&] { return pkOpenUsbBySerial (serial, flags); };
    const bool netFirst = (flags & PkOpenNetFirst) != 0;
    auto device = netFirst ? onNetwork() : onUsb();
    return device != nullptr ? std::move (device) : netFirst ? onUsb() : onNetwork();
}
