#include "devices/link/FirmwareUpdate.h"

#include "testsupport/FastClock.h"
#include "testsupport/TempFolder.h"
#include "testsupport/UpdatableDevice.h"

#include <gtest/gtest.h>

namespace
{
struct DirectLink : CtrlLink
{
    explicit DirectLink (UpdatableDevice& d) : device (d) {}
    int GetMaxSends (const CtrlContext&) const override { return 4; }
    double GetPatience (const CtrlContext&) const override { return 10.0; }
    Sent Send (const CtrlContext& context) override
    {
        answered = device.Answer (context.Request, answer);
        return Sent::Yes;
    }
    Got Receive (CtrlContext& context, double waitMs) override
    {
        if (! std::exchange (answered, false))
            return Clock::Sleep (waitMs), Got::Nothing;
        context.Response = answer;
        return Got::Frame;
    }

    UpdatableDevice& device;
    CtrlFrame answer;
    bool answered = false;
};

struct FirmwareUpdateTest : testing::Test
{
    FastClock clock{100};
    UpdatableDevice device;
    bool confirmed = true;
    int questions = 0;

    FirmwareUpdate::Result Run()
    {
        FirmwareUpdate::Host host;
        host.setProgress = [] (double progress) { EXPECT_TRUE (progress >= 0.0 && progress <= 1.0); };
        host.confirm = [this] (const juce::String&)
        {
            ++questions;
            return confirmed;
        };
        host.mustStop = [] { return false; };
        host.open = [this] (const UsbPlace&, uint32_t& code)
        {
            std::unique_ptr<CtrlContext> context;
            code = 0;
            if (device.absent > 0)
                return --device.absent, std::move (context);
            context = std::make_unique<CtrlContext>();
            context->Type = CtrlContext::Usb;
            code = device.mode == UpdatableDevice::FirstGeneration ? uint32_t (CtrlFirstGeneration) : uint32_t (CtrlCirra);
            context->SubType = code;
            context->Serial = device.chip.Info.Serial;
            context->VersionMain = device.chip.VersionMain;
            context->VersionBoot = device.chip.VersionBoot;
            context->BootLoader = device.mode == UpdatableDevice::Booting;
            context->Link = std::make_unique<DirectLink> (device);
            return context;
        };
        return FirmwareUpdate (device.firmware, {}, host).Run();
    }
};
} // namespace

TEST_F (FirmwareUpdateTest, WritesEveryImage)
{
    for (const auto mode : {UpdatableDevice::Running, UpdatableDevice::FirstGeneration})
    {
        device.mode = mode;
        device.received = {};
        const auto result = Run();
        EXPECT_TRUE (result.success);
        EXPECT_EQ (result.text, "Firmware update SUCCESS!");
        EXPECT_EQ (device.received, device.firmware.images);
        EXPECT_EQ (device.mode, UpdatableDevice::Running);
    }
}

TEST_F (FirmwareUpdateTest, CancelSendsNothing)
{
    confirmed = false;
    EXPECT_EQ (Run().text, "Firmware update canceled!");
    EXPECT_EQ (device.latest.command, 0);
    device.chip.Info.Serial = 0;
    EXPECT_EQ (Run().text, "Controller with serial 0 is not supported!");
    EXPECT_EQ (questions, 1);
    device.absent = 1;
    EXPECT_EQ (Run().text, "USB controller not found!");
}

TEST_F (FirmwareUpdateTest, UnpluggedInTheMiddleItIsFinishedByTheNextOne)
{
    device.chunksLeft = 3;
    EXPECT_EQ (Run().text, "Firmware update failed unexpectedly! (9.13)\n\nPlease try again.");
    EXPECT_EQ (device.mode, UpdatableDevice::Booting);
    device.chunksLeft = 1000;
    device.received = {};
    EXPECT_TRUE (Run().success);
    EXPECT_EQ (device.received, device.firmware.images);
}

TEST_F (FirmwareUpdateTest, AnotherDeviceGetsNoData)
{
    device.openingSerial = 78;
    EXPECT_EQ (Run().text, "Firmware update failed unexpectedly! (9.16)\n\nPlease try again.");
    EXPECT_TRUE (device.received[0].empty());
}

TEST_F (FirmwareUpdateTest, DamagedFilesAreRefused)
{
    const TempFolder folder;
    const juce::File file (folder.file ("firmware"));
    const auto whole = makeFirmware().Write();
    Firmware read;
    file.replaceWithData (whole.getData(), whole.getSize());
    ASSERT_TRUE (read.Read (file));
    EXPECT_EQ (read.images, makeFirmware().images);
    EXPECT_EQ (read.keys, makeFirmware().keys);
    EXPECT_FALSE (read.Read (juce::File (folder.file ("nothing"))));
    file.replaceWithData (whole.getData(), whole.getSize() - 1);
    EXPECT_FALSE (read.Read (file));
    auto damaged = whole;
    damaged[600] ^= 1;
    file.replaceWithData (damaged.getData(), damaged.getSize());
    EXPECT_FALSE (read.Read (file));
}
