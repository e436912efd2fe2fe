#include "devices/discovery/NetEnum.h"
#include "devices/pokeys/tests/PkFixture.h"

#include <gtest/gtest.h>
#include <netinet/in.h>

// One serial on two machines that differs in its first digit only: the wrong outputs must not switch.
TEST (PkDiscovery, OpensTheDeviceThatIsMeant)
{
    PkOnNetwork fake (INADDR_ANY);
    fake.Use()->serial = 112345;
    fake.Use()->discovery = discoveryAnswer (112345, 19);
    EXPECT_EQ (pkOpenBySerial (12345, 100), nullptr);
    for (const uint32_t flags : {0, 1})
    {
        const auto device = pkOpenBySerial (112345, 900, flags);
        ASSERT_NE (device, nullptr);
        EXPECT_EQ (device->serialNumber, 112345u);
        EXPECT_EQ (device->deviceType, Pk57Cnc);
    }
    EXPECT_EQ (pkOpenBySerial (112345, 0), nullptr);

    fake.Use()->discovery = discoveryAnswer (12345, 19); // says so, but is another one
    EXPECT_EQ (pkOpenBySerial (12345, 900), nullptr);
}

TEST (PkDiscovery, AnswersHaveTwoForms)
{
    PkOnNetwork fake (INADDR_ANY);
    fake.Use()->discovery = discoveryAnswer (0x12345678, 14);
    auto found = pkDiscoverNet (900, 0x5678);
    ASSERT_EQ (found.size(), 1u);
    EXPECT_EQ (found[0].address, 0x011E140Au);
    fake.Use()->discovery = discoveryAnswer (0x12345678, 19);
    found = pkDiscoverNet (900, 0x12345678);
    ASSERT_EQ (found.size(), 1u);
    EXPECT_EQ (found[0].serialNumber, 0x12345678u);
    fake.Use()->discovery = discoveryAnswer (0x12345678, 15);
    EXPECT_TRUE (pkDiscoverNet (100).empty());
}

// This network has no default route, like a cable between controller and computer. A controller would take a question with the id
// of the one before for a repeated one, and the other ids are those of connected programs.
TEST (NetEnumTest, AsksByEachAdapter)
{
    const int arrived = socket (AF_INET, SOCK_RAW | SOCK_CLOEXEC, IPPROTO_UDP);
    constexpr size_t headers = 20 + 8;
    uint8_t packet[headers + sizeof (CtrlFrame)];
    const auto& id = packet[headers + offsetof (CtrlFrame, id)];
    NetEnumCls search (4357, 0);
    for (int i = 0, lastId = 0; i <= ctrlLastSearchId; ++i)
    {
        search.Ask();
        ASSERT_EQ (recv (arrived, packet, sizeof (packet), MSG_DONTWAIT | MSG_TRUNC), ssize_t (sizeof (packet)));
        EXPECT_NE (std::exchange (lastId, id), id);
        EXPECT_TRUE (id >= 1 && id <= ctrlLastSearchId) << lastId;
    }
    close (arrived);
}
