#include "devices/discovery/NetEnum.h"
#include "testsupport/FakeDevice.h"

#include <gtest/gtest.h>

TEST (NetEnumTest, AControllerTellsWhoItIs)
{
    FakeDevice device;
    const auto request = NetEnumCls::MakeRequest (1);
    EXPECT_EQ (request.checksum, 0xbc);
    EXPECT_EQ (NetEnumCls::MakeRequest (0).checksum, 0xbb);
    auto answer = *device.Answer (request);
    const auto found = NetEnumCls::ReadAnswer (answer, 1);
    ASSERT_TRUE (found.has_value());
    EXPECT_EQ (found->connectionType, ConnectionType::Net);
    EXPECT_EQ (found->model, DeviceModel::Cirra);

    EXPECT_FALSE (NetEnumCls::ReadAnswer (answer, 2));  // an earlier question
    EXPECT_FALSE (NetEnumCls::ReadAnswer (request, 1)); // its own broadcast
    answer.payload[0] = 10;                             // no model that is known
    EXPECT_FALSE (NetEnumCls::ReadAnswer (answer, 1));
    EXPECT_EQ (NetEnumCls::FormatIp (0x0a01a8c0), "192.168.1.10");
    EXPECT_EQ (NetEnumCls::FormatMac (0x5e4d0c2b1a00), "0:1A:2B:C:4D:5E");
}
