/*
 * Carries requests to an answerer function and its answers back over real sockets, UDP and TCP on
 * one port. The constructor takes the port and then starts a thread, which polls the sockets,
 * calls the answerer and spoils the traffic as the faults say. Only that thread uses the sockets
 * until the destructor has joined it; the faults are atomic, so a test can change them meanwhile.
 */
#include "testsupport/FakeNetwork.h"

#include <cstring>
#include <netinet/in.h>
#include <poll.h>
#include <stdexcept>
#include <sys/socket.h>
#include <unistd.h>

// The ip is already in network byte order and goes in as it is; only the port is converted.
static sockaddr_in makeAddress (uint32_t ip, int port)
{
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = ip;
    address.sin_port = htons ((uint16_t) port);
    return address;
}

/** -1: somebody else has the port. */
static int bindSocket (int type, uint32_t ip, int port)
{
    const int handle = socket (AF_INET, type | SOCK_CLOEXEC, 0);
    const int reuse = 1;
    setsockopt (handle, SOL_SOCKET, SO_REUSEADDR, &reuse, sizeof (reuse));
    const auto address = makeAddress (ip, port);
    if (bind (handle, reinterpret_cast<const sockaddr*> (&address), sizeof (address)) == 0)
        return handle;
    close (handle);
    return -1;
}

// The device is held by reference and must outlive the result. A request of another size than a
// CtrlFrame gets no answer and never reaches the device.
FrameAnswerer answererOf (FakeDevice& device)
{
    return [&device] (const std::vector<uint8_t>& request) -> std::vector<uint8_t>
    {
        CtrlFrame frame;
        if (request.size() != sizeof (frame))
            return {};
        std::memcpy (&frame, request.data(), sizeof (frame));
        const auto answer = device.Answer (frame);
        if (! answer)
            return {};
        const auto* bytes = reinterpret_cast<const uint8_t*> (&*answer);
        return {bytes, bytes + sizeof (frame)};
    };
}

FakeNetwork::FakeNetwork (FakeDevice& device, int wantedPort)
    : FakeNetwork (sizeof (CtrlFrame), answererOf (device), address, wantedPort)
{
}

FakeNetwork::FakeNetwork (size_t sizeOfFrames, FrameAnswerer answerer, uint32_t ip, int wantedPort)
    : frameSize (sizeOfFrames), answerOf (std::move (answerer))
{
    // Attempts 1 to 99 are each followed by 10 ms of waiting, so a taken port is given up after
    // about a second.
    constexpr int mostAttempts = 100;
    for (int attempt = 1; ! TakePort (ip, wantedPort); ++attempt)
    {
        if (attempt == mostAttempts)
            throw std::runtime_error ("The port is taken");
        std::this_thread::sleep_for (std::chrono::milliseconds (10));
    }
    listen (listener, 1);
    foreigner = bindSocket (SOCK_DGRAM, address + 0x01000000, 0); // 127.0.0.2
    // Started last, since Run polls the sockets that are opened above.
    thread = std::thread ([this] { Run(); });
}

FakeNetwork::~FakeNetwork()
{
    // Run looks at this at least every 20 ms when idle. The handles are closed only after the
    // join, as the thread may still be using them.
    ending = true;
    thread.join();
    for (const int handle : {datagrams, listener, stream, foreigner})
        if (handle >= 0)
            close (handle);
}

/** The one that is free for a stream may be taken for datagrams, by any client of another test. */
bool FakeNetwork::TakePort (uint32_t ip, int wantedPort)
{
    listener = bindSocket (SOCK_STREAM, ip, wantedPort);
    if (listener < 0)
        return false;
    sockaddr_in bound{};
    socklen_t length = sizeof (bound);
    // With wantedPort 0 the kernel has picked the port, which must be known before the datagram
    // socket can ask for the same one.
    getsockname (listener, reinterpret_cast<sockaddr*> (&bound), &length);
    port = ntohs (bound.sin_port);
    datagrams = bindSocket (SOCK_DGRAM, ip, port);
    if (datagrams < 0)
        close (listener);
    return datagrams >= 0;
}

void FakeNetwork::Run()
{
    while (! ending)
    {
        // While there is no stream its handle is -1, which poll skips, leaving its revents 0.
        pollfd items[] = {{datagrams, POLLIN, 0}, {listener, POLLIN, 0}, {stream, POLLIN, 0}};
        if (poll (items, 3, 20) <= 0)
            continue;
        if (items[0].revents != 0)
            AnswerDatagram();
        // A new caller replaces the old one. The stream's revents then belong to the closed
        // connection, hence the else below.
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

// The seed is fixed, so the same sequence of calls gives the same faults. The number moves on even
// for oneIn 0. The first call yields 16838 after the shift: it happens for 1 in 2, but not for 1
// in 3, where 2 remains.
bool FakeNetwork::Happens (int oneIn)
{
    random = random * 1103515245u + 12345u;
    return oneIn > 0 && (random >> 16) % unsigned (oneIn) == 0;
}

void FakeNetwork::AnswerDatagram()
{
    std::vector<uint8_t> request (sizeof (CtrlFrame)); // nobody sends more
    sockaddr_in sender{};
    socklen_t length = sizeof (sender);
    const auto size = recvfrom (datagrams, request.data(), request.size(), 0, reinterpret_cast<sockaddr*> (&sender), &length);
    // The answerer sees the length that really came; a failed receive counts as an empty request.
    request.resize (size_t (std::max<ssize_t> (size, 0)));
    // Lost before the device sees it, whereas an answer lost further down belongs to a request
    // that was carried out.
    if (Happens (faults.lostRequests))
        return;
    auto answer = answerOf (request);
    // The lowest bit is for this answer: 5, binary 101, loses the first and the third and lets the
    // second through. A request without an answer uses up a bit too.
    const unsigned nextLost = faults.nextLost;
    faults.nextLost = nextLost >> 1;
    if (answer.empty() || Happens (faults.lostAnswers) || (nextLost & 1) != 0)
        return;

    const auto send = [&] (int from, size_t bytes)
    { sendto (from, answer.data(), bytes, 0, reinterpret_cast<const sockaddr*> (&sender), sizeof (sender)); };
    if (faults.foreignSender)
    {
        // Apart from bytes 20 to 55 the false frame equals the true one, and it arrives first,
        // from the other address.
        const auto honest = answer;
        std::fill_n (answer.begin() + 20, 36, uint8_t (0x55));
        send (foreigner, answer.size());
        answer = honest;
    }
    if (Happens (faults.shortAnswers))
        send (datagrams, answer.size() / 2);
    if (Happens (faults.damagedAnswers))
    {
        // The damaged copy is an extra: the byte is put back, so that the intact answer can
        // follow.
        constexpr size_t checksum = 7;
        ++answer[checksum];
        send (datagrams, answer.size());
        --answer[checksum];
    }
    if (Happens (faults.lateAnswers))
        std::this_thread::sleep_for (std::chrono::milliseconds (40));
    send (datagrams, answer.size());
    if (Happens (faults.repeatedAnswers))
        send (datagrams, answer.size());
}

// False makes Run close the connection. MSG_WAITALL gathers a whole frame even if it comes in
// pieces; less means that the client hung up or the receive failed. A silent device keeps the
// connection open.
bool FakeNetwork::AnswerStream()
{
    std::vector<uint8_t> request (frameSize);
    if (recv (stream, request.data(), request.size(), MSG_WAITALL) != ssize_t (request.size()))
        return false;
    const auto answer = answerOf (request);
    const auto send = [&] (size_t from, size_t to)
    { return ::send (stream, answer.data() + from, to - from, MSG_NOSIGNAL) == ssize_t (to - from); };
    if (answer.empty())
        return true;
    // Cut in two, 64 bytes go as 32 and 32 with a pause between, so a client can't count on one
    // read for a frame.
    const size_t first = Happens (faults.shortAnswers) ? answer.size() / 2 : 0;
    if (first > 0)
    {
        if (! send (0, first))
            return false;
        std::this_thread::sleep_for (std::chrono::milliseconds (5));
    }
    return send (first, answer.size());
}
