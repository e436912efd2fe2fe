#include "devices/link/CtrlNet.h"
#include "devices/link/CtrlRequests.h"
#include "testsupport/FakeNetwork.h"

#include <gtest/gtest.h>

namespace
{
struct LinkTest : testing::TestWithParam<int>
{
    FakeDevice device;
    FakeNetwork network{device};

    std::unique_ptr<CtrlContext> Open (uint32_t serial = ctrlAnySerial)
    {
        return ctrlOpen (GetParam(), serial, FakeNetwork::address, network.GetPort());
    }
};
} // namespace

INSTANTIATE_TEST_SUITE_P (Links, LinkTest, testing::Values (CtrlContext::Udp, CtrlContext::Tcp));

TEST_P (LinkTest, OpensOnlyTheDeviceThatIsMeant)
{
    EXPECT_EQ (Open (4321), nullptr);
    const auto context = Open (1234);
    ASSERT_NE (context, nullptr);
    EXPECT_EQ (context->SubType, CtrlCirra);
    EXPECT_EQ (context->VersionMain, 20211115u);
    EXPECT_EQ (context->Status.FreeSlots, 127);
}

// The id is a byte and starts again; an answer to an old request must never pass for a new one.
TEST_P (LinkTest, SurvivesAllIds)
{
    const auto context = Open();
    ASSERT_NE (context, nullptr);
    for (int i = 0; i < 600; ++i)
        ASSERT_EQ (ctrlReadStatus (*context), CtrlAccepted);
    EXPECT_EQ (context->RetriesSendCnt, 0u);
}

TEST_P (LinkTest, RefusalsAreTriedAgain)
{
    const auto context = Open();
    ASSERT_NE (context, nullptr);
    device.SetRefusing (true);
    EXPECT_EQ (ctrlReadStatus (*context), CtrlNoAnswer);
    EXPECT_GT (context->RetriesSendCnt, 10u);
    device.SetRefusing (false);
    EXPECT_EQ (ctrlReadStatus (*context), CtrlAccepted);
}

TEST_P (LinkTest, WaitsEndWhenTheyMust)
{
    const auto context = Open();
    ASSERT_NE (context, nullptr);
    device.SetSilent (true);
    int looks = 0;
    context->MustStop = [&] { return ++looks > 3; };
    EXPECT_EQ (ctrlReadStatus (*context), CtrlGivenUp);
}

TEST_P (LinkTest, SendsNothingThatNoDeviceMayGet)
{
    const auto context = Open();
    ASSERT_NE (context, nullptr);
    EXPECT_EQ (ctrlBegin (*context, 0, 0, 0), CtrlRefused); // no clock yet
    const uint8_t byte = 5;
    EXPECT_EQ (ctrlSerial (*context, 0, 0, 0, {&byte, ctrlMaxData + 1, 0, 0}), CtrlRefused);
    EXPECT_EQ (ctrlRequestInit (*context, 256, 0, 0), CtrlBadRequest);
    EXPECT_EQ (device.GetQueued(), 0);
}

// A laptop has no address for a moment when its lid closes. Who searches for a device needn't wait for that.
TEST (CtrlNetLinkTest, ADatagramThatFindsNoWayIsLostAsOthersAre)
{
    constexpr int nowhere = 0;
    CtrlNetLink link (FrameSocket::Open (FakeNetwork::address, nowhere, true));
    CtrlContext context;
    context.Type = CtrlContext::Udp;
    context.SubType = CtrlUnidentified;
    EXPECT_EQ (link.Send (context), CtrlLink::Sent::Never);
    context.SubType = CtrlCirra;
    EXPECT_EQ (link.Send (context), CtrlLink::Sent::Yes);
    EXPECT_GT (link.GetMaxSends (context) * link.GetPatience (context), 14000.0)
        << "a network that is gone for seconds comes back";
}
