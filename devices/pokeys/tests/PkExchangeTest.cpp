/*
 * Tests the exchange of requests and answers under faults, each test once over UDP and once
 * without. The fake device on the network loses, damages or repeats answers, and the tests look at
 * what arrives in the PkDevice and at the requests the fake has recorded.
 */
#include "core/Clock.h"
#include "devices/pokeys/PkRequests.h"
#include "devices/pokeys/tests/PkFixture.h"

#include <gtest/gtest.h>

namespace
{
struct PkExchange : testing::TestWithParam<bool> // whether over UDP
{
    // Must stand before the device, which is opened through it and has to go first.
    PkOnNetwork fake;
    std::unique_ptr<PkDevice> device = fake.Open (GetParam());
};
} // namespace

INSTANTIATE_TEST_SUITE_P (Links, PkExchange, testing::Bool());

TEST_P (PkExchange, LostAndDamagedAnswersCostARepetitionOnly)
{
    auto& faults = fake.network.faults;
    faults.repeatedAnswers = 3; // each comes before the answer to the next request
    faults.shortAnswers = 5;
    faults.damagedAnswers = 7;
    faults.foreignSender = true;
    device->receiveRetries = 2;
    for (int i = 0; i < 300; ++i)
    {
        // A new value in each round, so an answer left over from an earlier round would show as a
        // wrong position.
        fake.Use()->position[7] = i;
        ASSERT_EQ (pkPulseStatusRead (*device), PkDone);
        ASSERT_EQ (device->pe.position[7], i);
    }
    faults.lostAnswers = 10;
    for (int i = 0; i < 20; ++i)
        ASSERT_EQ (pkPulseStatus2Read (*device), PkDone);
}

TEST_P (PkExchange, ASilentDeviceIsGivenUp)
{
    fake.silent = true;
    // Drops what opening the device has sent, so only the repetitions are counted.
    fake.Use()->requests.clear();
    const double start = Clock::Milliseconds();
    EXPECT_EQ (pkDigitalInputsRead (*device), PkNoAnswer);
    EXPECT_GE (Clock::Milliseconds() - start, 1500.0);
    const auto requests = fake.Get().requests;
    ASSERT_EQ (requests.size(), 5u);
    // Each repetition has a new id, one higher; the cast allows for the step from 255 to 0.
    for (size_t i = 1; i < requests.size(); ++i)
        EXPECT_EQ (requests[i][PkFrame::Id], uint8_t (requests[i - 1][PkFrame::Id] + 1));
    fake.silent = false;
    EXPECT_EQ (pkDigitalInputsRead (*device), PkDone);
}

TEST_P (PkExchange, ALargeRequestIsEightFrames)
{
    // Fills each run of 56 bytes with its number from 1, so the first and last payload bytes of a
    // part, 8 and 63, show which run it carries.
    for (size_t i = 0; i < device->pe.buffer.size(); ++i)
        device->pe.buffer[i] = uint8_t (i / 56 + 1);
    device->pe.bufferEntries = 9;
    fake.Use()->requests.clear();
    ASSERT_EQ (pkPulseBufferFillLarge (*device), PkDone);
    const auto parts = fake.Get().requests;
    ASSERT_EQ (parts.size(), 8u);
    const uint8_t numbers[] = {0x08, 1, 2, 3, 4, 5, 6, 0x17};
    for (size_t i = 0; i < 8; ++i)
    {
        EXPECT_EQ (parts[i][1], 0xB0);
        EXPECT_EQ (parts[i][2], numbers[i]);
        EXPECT_EQ (parts[i][3], 0xFF);
        EXPECT_EQ (parts[i][4], 9);
        EXPECT_EQ (parts[i][7], pkChecksum (parts[i]));
        EXPECT_EQ (parts[i][8], i + 1);
        EXPECT_EQ (parts[i][63], i + 1);
    }
}

TEST_P (PkExchange, AnOldAnswerIsNoStatus)
{
    for (const auto& [id, echo] : {std::pair (5, 21), std::pair (200, 17)})
    {
        device->requestId = uint8_t (id);
        EXPECT_EQ (pkPulseStatusRead (*device), PkDone);
        EXPECT_EQ (fake.GetLast (0x85, 0)[3], echo);
        EXPECT_EQ (device->reply[63], echo + 90);
    }
    // A stale status must fail and leave the record alone: the position stays 0, not 77.
    fake.staleStatus = true;
    fake.Use()->position[0] = 77;
    EXPECT_EQ (pkPulseStatusRead (*device), PkFailed);
    EXPECT_EQ (device->pe.position[0], 0);
}
