#pragma once

#include "testsupport/FakeDevice.h"

#include <atomic>
#include <thread>

/** What a network does to answers. Each is 1 in so many, 0 never. */
struct NetworkFaults
{
    std::atomic<int> lostRequests{0}, lostAnswers{0}, lateAnswers{0}, repeatedAnswers{0}, shortAnswers{0}, damagedAnswers{0};
    /** Before each answer, another computer sends one with a false position. */
    std::atomic<bool> foreignSender{false};
};

/** Puts a device on 127.0.0.1: UDP and TCP on the same port. */
class FakeNetwork
{
public:
    /** Port 0: any free one. */
    explicit FakeNetwork (FakeDevice& fakeDevice, int wantedPort = 0);
    ~FakeNetwork();

    static constexpr uint32_t address = 0x0100007F; // 127.0.0.1, first octet in the lowest byte
    int GetPort() const { return port; }

    NetworkFaults faults;

private:
    void Run();
    void AnswerDatagram();
    bool AnswerStream();
    bool Happens (int oneIn);

    FakeDevice& device;
    int datagrams = -1, listener = -1, stream = -1, foreigner = -1;
    int port = 0;
    unsigned random = 1;
    std::atomic<bool> ending{false};
    std::thread thread;
};
