/*
 * Finds controllers in the local network by a UDP broadcast and collects their answers. The
 * constructor opens and binds the socket; IsOpen() must be true before Ask() is of use. Ask()
 * builds a request with a new id, sends it by every suitable adapter or the chosen one, and reads
 * datagrams until it gets quiet or time is up. ReadAnswer() turns the datagrams that fit the id
 * into records.
 */
#include "devices/discovery/NetEnum.h"

#include "core/Clock.h"
#include "devices/link/Sockets.h"

#include <ifaddrs.h>
#include <map>
#include <net/if.h>
#include <sys/socket.h>
#include <unistd.h>

namespace
{
sockaddr_in addressOf (uint32_t ip, int port)
{
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons (uint16_t (port));
    address.sin_addr.s_addr = ip; // the first octet lies first in memory, as on the wire
    return address;
}

// Starts with the lowest byte: 0x030201 with a count of 3 and "." gives "1.2.3".
juce::String joinBytes (uint64_t value, int count, const char* separator, bool hexadecimal)
{
    juce::StringArray parts;
    for (int i = 0; i < count; ++i)
    {
        const int byte = int (value >> (8 * i) & 255);
        parts.add (hexadecimal ? juce::String::toHexString (byte).toUpperCase() : juce::String (byte));
    }
    return parts.joinIntoString (separator);
}
}

NetEnumCls::NetEnumCls (int port, uint32_t adapter)
    : port (port), adapter (adapter), socket (::socket (AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0))
{
    const int on = 1;
    const auto local = addressOf (adapter, port);
    // Without SO_BROADCAST Linux refuses to send to the broadcast address. Binding to the port
    // lets answers sent to that port arrive here.
    if (setsockopt (socket, SOL_SOCKET, SO_BROADCAST, &on, sizeof (on)) == 0 &&
        bind (socket, reinterpret_cast<const sockaddr*> (&local), sizeof (local)) == 0)
        return;
    // A failed ::socket() ends here too: setsockopt() fails on -1 and close() just returns an
    // error. The -1 is what IsOpen() and the destructor go by.
    close (socket);
    socket = -1;
}

NetEnumCls::~NetEnumCls()
{
    if (socket >= 0)
        close (socket);
}

CtrlFrame NetEnumCls::MakeRequest (uint8_t id)
{
    CtrlFrame request;
    request.code = CtrlFrame::Request;
    request.command = CtrlCommand::Read;
    request.p2 = CtrlCommand::ReadChipInfo;
    request.id = id;
    // Comes last, so that it is calculated with the command and the id in place.
    request.checksum = request.CalcChecksum();
    return request;
}

std::optional<ControllerInfo> NetEnumCls::ReadAnswer (const CtrlFrame& answer, uint8_t id)
{
    CtrlChipInfo chip;
    std::memcpy (&chip, answer.payload, sizeof (chip));
    // The id ties an answer to the latest question; late answers to an earlier one are dropped.
    // The last condition also guards the model lookup below, which dereferences its result at
    // once: IsCtrlModel() may accept only codes that findDeviceModel() knows.
    if (answer.code != CtrlFrame::Accepted || answer.command != CtrlCommand::Read || answer.id != id ||
        answer.checksum != answer.CalcChecksum() || ! IsCtrlModel (chip.Info.SubType))
        return std::nullopt;

    ControllerInfo info;
    info.found = true;
    info.connectionType = ConnectionType::Net;
    info.model = findDeviceModel ([&] (const DeviceModelInfo& each) { return each.code == chip.Info.SubType; })->model;
    info.serialNumber = int32_t (chip.Info.Serial);
    info.deviceVersion = chip.Info.VersionMain;
    std::copy_n (chip.ChipId, info.uniqueId.size(), info.uniqueId.begin());
    info.dhcp = chip.Info.Dhcp;
    // Goes from the last byte to the first, so that Mac[0] ends up lowest: 01 02 03 04 05 06
    // becomes 0x060504030201.
    for (int i = 6; --i >= 0;)
        info.macAddress = info.macAddress << 8 | chip.Info.Mac[i];
    info.ipAddress = chip.Info.IpAddress;
    info.netMask = chip.Info.IpMask;
    info.port = chip.Info.IpPort;
    info.name = "IP:" + FormatIp (info.ipAddress) + ":" + juce::String (info.port) + " MAC:" + FormatMac (info.macAddress);
    return info;
}

void NetEnumCls::Send (const CtrlFrame& request)
{
    const auto everybody = addressOf (INADDR_BROADCAST, port);
    const auto send = [&]
    {
        sendto (socket, &request, sizeof (request), MSG_DONTWAIT, reinterpret_cast<const sockaddr*> (&everybody),
                sizeof (everybody));
    };
    // The socket is bound to the address of the chosen adapter, so sending once is enough.
    if (adapter != 0)
        return send();

    // Linux sends a broadcast by the adapter of the default route alone, and without such a route not at all.
    ifaddrs* addresses = nullptr;
    // If this fails, addresses stays null and nothing is sent.
    getifaddrs (&addresses);
    for (const auto* each = addresses; each != nullptr; each = each->ifa_next)
    {
        // An adapter without an address has a null ifa_addr, so that is tested first. The loopback
        // can't broadcast and is left out here.
        if (each->ifa_addr == nullptr || each->ifa_addr->sa_family != AF_INET || (each->ifa_flags & IFF_BROADCAST) == 0)
            continue;
        // The option takes the index in network byte order and holds until it is set again, so it
        // is set before each send. An adapter with two IPv4 addresses is listed twice and asks
        // twice; addAnswers() merges the double answers.
        const uint32_t index = htonl (if_nametoindex (each->ifa_name));
        setsockopt (socket, IPPROTO_IP, IP_UNICAST_IF, &index, sizeof (index));
        send();
    }
    freeifaddrs (addresses);
}

// The new id is lastId plus a random step, wrapped into 1 to ctrlLastSearchId. Were that limit 10,
// the step would be 1 to 9: from 3 it leads to 4 to 10, 1 or 2, but never back to 3.
std::vector<ControllerInfo> NetEnumCls::Ask()
{
    constexpr double patience = 100, longest = 1000; // ms; a network full of answers must not hold the search up
    constexpr size_t mostAnswers = 500;
    constexpr int mostOfOne = 10;
    std::vector<ControllerInfo> found;
    // Never the same id twice in a row. It is chosen by chance, as two computers that search would use the same ids in turn.
    lastId = uint8_t (1 + (lastId + juce::Random().nextInt (ctrlLastSearchId - 1)) % ctrlLastSearchId);
    const auto request = MakeRequest (lastId);
    Send (request);
    std::map<uint32_t, int> answersOf; // by sender: one that floods the network hides no other
    // Each datagram starts the 100 ms anew, so the loop ends when it gets quiet. The limit of a
    // second is tested between waits, so the whole may take about 1.1 s.
    for (const double start = Clock::Milliseconds(); Clock::Milliseconds() - start < longest && waitReadable (socket, patience);)
    {
        CtrlFrame answer;
        sockaddr_in sender{};
        socklen_t size = sizeof (sender);
        // With MSG_TRUNC the true length comes back, so a longer datagram is refused and not taken
        // for a frame. The read stands before the limits: a datagram over the limit must still
        // leave the queue, or the socket would stay readable and the loop would spin.
        if (recvfrom (socket, &answer, sizeof (answer), MSG_DONTWAIT | MSG_TRUNC, reinterpret_cast<sockaddr*> (&sender), &size) !=
                sizeof (answer) ||
            found.size() >= mostAnswers || answersOf[sender.sin_addr.s_addr] >= mostOfOne)
            continue;
        // The broadcast may come back to this socket. Its code is Request and not Accepted, so it
        // is dropped here.
        if (const auto info = ReadAnswer (answer, lastId))
        {
            found.push_back (*info);
            ++answersOf[sender.sin_addr.s_addr];
        }
    }
    return found;
}

juce::String NetEnumCls::FormatIp (uint32_t address)
{
    return joinBytes (address, 4, ".", false);
}

juce::String NetEnumCls::FormatMac (uint64_t address)
{
    return joinBytes (address, 6, ":", true);
}
