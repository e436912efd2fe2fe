#include "devices/discovery/NetEnum.h"
#include "settings/Settings.h"
#include "testsupport/FakeDevice.h"

#include <future>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

TEST (NetEnumTest, APortThatIsTakenIsTold)
{
    const int taken = socket (AF_INET, SOCK_DGRAM, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    socklen_t size = sizeof (address);
    ASSERT_EQ (bind (taken, reinterpret_cast<sockaddr*> (&address), size), 0);
    getsockname (taken, reinterpret_cast<sockaddr*> (&address), &size);

    SettingsStruct settings;
    settings.connectionTypeUSB = 0;
    settings.connectionTypeNetwork = 1;
    settings.connectionPort = ntohs (address.sin_port);
    std::promise<juce::String> told;
    ControllerListCls list ([&] (const juce::String& text) { told.set_value (text); });
    list.Start (settings);
    EXPECT_TRUE (told.get_future().get().contains (juce::String (settings.connectionPort)));
    close (taken);
}

TEST (NetEnumTest, AControllerTellsWhoItIs)
{
    FakeDevice device;
    const auto request = NetEnumCls::MakeRequest (1);
    EXPECT_EQ (request.checksum, 0xbc);
    EXPECT_EQ (NetEnumCls::MakeRequest (0).checksum, 0xbb);
    auto answer = *device.Answer (request);
    answer.payload[48 + 12] = 9; // of its chip's number
    const auto found = NetEnumCls::ReadAnswer (answer, 1);
    ASSERT_TRUE (found.has_value());
    EXPECT_EQ (found->connectionType, ConnectionType::Net);
    EXPECT_EQ (found->model, DeviceModel::Cirra);
    EXPECT_EQ (found->uniqueId[3], 9u);

    EXPECT_FALSE (NetEnumCls::ReadAnswer (answer, 2));  // an earlier question
    EXPECT_FALSE (NetEnumCls::ReadAnswer (request, 1)); // its own broadcast
    answer.payload[0] = 10;                             // no model that is known
    EXPECT_FALSE (NetEnumCls::ReadAnswer (answer, 1));
    EXPECT_EQ (NetEnumCls::FormatIp (0x0a01a8c0), "192.168.1.10");
    EXPECT_EQ (NetEnumCls::FormatMac (0x5e4d0c2b1a00), "0:1A:2B:C:4D:5E");
}
