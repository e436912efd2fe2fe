#pragma once

#include "testsupport/FakeDevice.h"

#include <atomic>
#include <functional>
#include <thread>

/** What a device answers to a frame; nothing: it is silent. */
using FrameAnswerer = std::function<std::vector<uint8_t> (const std::vector<uint8_t>& request)>;
FrameAnswerer answererOf (FakeDevice& device);

/** What a network does to answers. Each is 1 in so many, 0 never. */
struct NetworkFaults
{
    std::atomic<int> lostRequests{0}, lostAnswers{0}, lateAnswers{0}, repeatedAnswers{0}, damagedAnswers{0};
    /** Cut off, or in two parts on a stream, which loses nothing. */
    std::atomic<int> shortAnswers{0};
    /** Which of the next answers are lost: a bit for each. */
    std::atomic<unsigned> nextLost{0};
    /** Before each answer, another computer sends one with a false position. */
    std::atomic<bool> foreignSender{false};
};

/** Puts a device on 127.0.0.1, or elsewhere in this computer: UDP and TCP on the same port. */
class FakeNetwork
{
public:
    /** Port 0: any free one. */
    explicit FakeNetwork (FakeDevice& fakeDevice, int wantedPort = 0);
    FakeNetwork (size_t sizeOfFrames, FrameAnswerer answerer, uint32_t ip, int wantedPort);
    ~FakeNetwork();

    static constexpr uint32_t address = 0x0100007F; // 127.0.0.1, first octet in the lowest byte
    int GetPort() const { return port; }

    NetworkFaults faults;

private:
    bool TakePort (uint32_t ip, int wantedPort);
    void Run();
    void AnswerDatagram();
    bool AnswerStream();
    bool Happens (int oneIn);

    const size_t frameSize;
    const FrameAnswerer answerOf;
    int datagrams = -1, listener = -1, stream = -1, foreigner = -1;
    int port = 0;
    unsigned random = 1;
    std::atomic<bool> ending{false};
    std::thread thread;
};
