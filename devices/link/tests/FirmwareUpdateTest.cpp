#include "devices/link/FirmwareUpdate.h"

#include "core/Aes.h"
#include "testsupport/FastClock.h"
#include "testsupport/TempFolder.h"

#include <gtest/gtest.h>

using namespace BootProtocol;

namespace
{
Firmware makeFirmware()
{
    Firmware firmware;
    firmware.guards[0] = 0x1234;
    firmware.guards[1] = 0x4321;
    uint8_t next = 0;
    for (auto& key : firmware.keys)
        for (auto& byte : key)
            byte = next += 7;
    size_t size = 300;
    for (auto& image : firmware.images)
    {
        image.resize (size);
        for (auto& byte : image)
            byte = next += 3;
        size += 256;
    }
    return firmware;
}

/** A device that can be written to, with the other side of the boot loader's protocol. */
struct Updatable
{
    enum Mode
    {
        FirstGeneration,
        Running,
        Booting
    };

    Firmware firmware = makeFirmware();
    Mode mode = Running;
    CtrlChipInfo chip;
    uint32_t openingSerial = 77;
    int absent = 0;          // openings that fail after a restart
    int chunksLeft = 100000; // then it is unplugged
    std::array<std::vector<uint8_t>, 4> received;
    CtrlFrame latest;
    juce::Random random{1};

    Updatable()
    {
        chip.Info.SubType = CtrlCirra;
        chip.Info.Serial = 77;
        chip.Info.VersionMain = chip.VersionMain = 20200101;
        chip.VersionBoot = 5;
        for (uint32_t i = 0; i < 4; ++i)
            chip.ChipId[i] = 0x1111 * (i + 1);
    }

    bool Answer (const CtrlFrame& request, CtrlFrame& answer)
    {
        if (chunksLeft <= 0)
            return false;
        answer = {};
        answer.code = CtrlFrame::Accepted;
        answer.command = request.command;
        answer.id = request.id;
        answer.checksum = answer.CalcChecksum();
        random.fillBitsRandomly (answer.payload, sizeof (answer.payload));
        answer.payload[flagsPlace] = 0;
        Opening opening;
        std::copy_n (chip.ChipId, 4, opening.words);
        opening.versionMain = chip.VersionMain;
        opening.versionBoot = chip.VersionBoot;
        opening.serial = openingSerial;
        opening.ready = 1;

        if (request.command == CtrlCommand::Read)
            putValue (answer, 0, chip);
        else if (request.command == CtrlCommand::Restart)
        {
            mode = request.p1 == firmware.guards[0] && request.p2 == firmware.guards[1] ? Booting : Running;
            absent = 2;
        }
        else if (request.p2 == data || request.p2 == firstData)
        {
            --chunksLeft;
            answer.payload[flagsPlace] = Take (request, opening);
        }
        else
            putValue (answer, openingPlace (answer), opening);
        latest = answer;
        return true;
    }

    uint8_t Take (const CtrlFrame& request, const Opening& opening)
    {
        const auto tail = getValue<ChunkTail> (request, tailPlace);
        uint8_t chunk[chunkSize];
        aesDecryptBuffer (makeKey (firmware.keys, latest, opening).data(), request.payload + chunkPlace (request), chunkSize,
                          chunk);
        auto& image = received[tail.image & 3];
        if (crc32 (chunk, chunkSize) != tail.crc ||
            tail.check != checkOf (Firmware::addresses[tail.image] + uint32_t (image.size())))
            return 0;
        image.insert (image.end(), chunk, chunk + (tail.length == 0 ? chunkSize : tail.length));
        if (request.p2 != firstData || tail.isLast == 0)
            return Acknowledged;
        mode = Booting;
        absent = 2;
        received = {};
        return Acknowledged | Finished;
    }
};

struct DirectLink : CtrlLink
{
    explicit DirectLink (Updatable& d) : device (d) {}
    int GetMaxSends() const override { return 4; }
    double GetPatience (const CtrlContext&, int) const override { return 10.0; }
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

    Updatable& device;
    CtrlFrame answer;
    bool answered = false;
};

struct FirmwareUpdateTest : testing::Test
{
    FastClock clock{100};
    Updatable device;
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
            code = device.mode == Updatable::FirstGeneration ? uint32_t (CtrlFirstGeneration) : uint32_t (CtrlCirra);
            context->SubType = code;
            context->Serial = device.chip.Info.Serial;
            context->VersionMain = device.chip.VersionMain;
            context->VersionBoot = device.chip.VersionBoot;
            context->BootLoader = device.mode == Updatable::Booting;
            context->Link = std::make_unique<DirectLink> (device);
            return context;
        };
        return FirmwareUpdate (device.firmware, {}, host).Run();
    }
};
} // namespace

TEST_F (FirmwareUpdateTest, WritesEveryImage)
{
    for (const auto mode : {Updatable::Running, Updatable::FirstGeneration})
    {
        device.mode = mode;
        device.received = {};
        const auto result = Run();
        EXPECT_TRUE (result.success);
        EXPECT_EQ (result.text, "Firmware update SUCCESS!");
        EXPECT_EQ (device.received, device.firmware.images);
        EXPECT_EQ (device.mode, Updatable::Running);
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
    EXPECT_EQ (device.mode, Updatable::Booting);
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
