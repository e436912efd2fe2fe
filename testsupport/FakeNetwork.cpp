#include "testsupport/FakeNetwork.h"

#include "devices/link/Payload.h"

#include <netinet/in.h>
#include <poll.h>
#include <stdexcept>
#include <sys/socket.h>
#include <unistd.h>

static sockaddr_in makeAddress (uint32_t ip, int port)
{
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = ip;
    address.sin_port = htons ((uint16_t) port);
    return address;
}

static int bindSocket (int type, uint32_t ip, int port)
{
    const int handle = socket (AF_INET, type | SOCK_CLOEXEC, 0);
    const int reuse = 1;
    setsockopt (handle, SOL_SOCKET, SO_REUSEADDR, &reuse, sizeof (reuse));
    const auto address = makeAddress (ip, port);
    if (bind (handle, reinterpret_cast<const sockaddr*> (&address), sizeof (address)) != 0)
        throw std::runtime_error ("The port is taken");
    return handle;
}

FakeNetwork::FakeNetwork (FakeDevice& fakeDevice, int wantedPort) : device (fakeDevice)
{
    listener = bindSocket (SOCK_STREAM, address, wantedPort);
    sockaddr_in bound{};
    socklen_t length = sizeof (bound);
    getsockname (listener, reinterpret_cast<sockaddr*> (&bound), &length);
    port = ntohs (bound.sin_port);
    listen (listener, 1);
    datagrams = bindSocket (SOCK_DGRAM, address, port);
    foreigner = bindSocket (SOCK_DGRAM, address + 0x01000000, 0); // 127.0.0.2
    thread = std::thread ([this] { Run(); });
}

FakeNetwork::~FakeNetwork()
{
    ending = true;
    thread.join();
    for (const int handle : {datagrams, listener, stream, foreigner})
        if (handle >= 0)
            close (handle);
}

void FakeNetwork::Run()
{
    while (! ending)
    {
        pollfd items[] = {{datagrams, POLLIN, 0}, {listener, POLLIN, 0}, {stream, POLLIN, 0}};
        if (poll (items, 3, 20) <= 0)
            continue;
        if (items[0].revents != 0)
            AnswerDatagram();
        if (items[1].revents != 0)
        {
            if (stream >= 0)
                close (stream);
            stream = accept (listener, nullptr, nullptr);
        }
        else if (items[2].revents != 0 && ! AnswerStream())
        {
            close (stream);
            stream = -1;
        }
    }
}

bool FakeNetwork::Happens (int oneIn)
{
    random = random * 1103515245u + 12345u;
    return oneIn > 0 && (random >> 16) % unsigned (oneIn) == 0;
}

void FakeNetwork::AnswerDatagram()
{
    CtrlFrame request;
    sockaddr_in sender{};
    socklen_t length = sizeof (sender);
    const auto size = recvfrom (datagrams, &request, sizeof (request), 0, reinterpret_cast<sockaddr*> (&sender), &length);
    if (size != sizeof (request) || Happens (faults.lostRequests))
        return;
    auto answer = device.Answer (request);
    if (! answer || Happens (faults.lostAnswers))
        return;

    const auto send = [&] (int from, size_t bytes)
    { sendto (from, &*answer, bytes, 0, reinterpret_cast<const sockaddr*> (&sender), sizeof (sender)); };
    if (faults.foreignSender)
    {
        const auto honest = *answer;
        std::fill_n (answer->payload + 12, 36, uint8_t (0x55));
        send (foreigner, sizeof (CtrlFrame));
        answer = honest;
    }
    if (Happens (faults.shortAnswers))
        send (datagrams, 100);
    if (Happens (faults.damagedAnswers))
    {
        ++answer->checksum;
        send (datagrams, sizeof (CtrlFrame));
        --answer->checksum;
    }
    if (Happens (faults.lateAnswers))
        std::this_thread::sleep_for (std::chrono::milliseconds (40));
    send (datagrams, sizeof (CtrlFrame));
    if (Happens (faults.repeatedAnswers))
        send (datagrams, sizeof (CtrlFrame));
}

bool FakeNetwork::AnswerStream()
{
    CtrlFrame request;
    if (recv (stream, &request, sizeof (request), MSG_WAITALL) != sizeof (request))
        return false;
    const auto answer = device.Answer (request);
    return ! answer || send (stream, &*answer, sizeof (*answer), MSG_NOSIGNAL) == sizeof (*answer);
}
