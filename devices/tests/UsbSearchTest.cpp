/*
 * Searches an emulated USB port for controllers and checks what is reported of each. For PoKeys
 * the fake answers the question of identity and counts how often it is asked, which shows that a
 * controller found before is left alone. The second test goes through serial texts and identity
 * blocks of the maker's models and compares model, serial, version and unique id. Its fake answers
 * no request, so the search has to manage with what the port says of itself.
 */
#include "devices/discovery/UsbEnum.h"
#include "devices/link/CtrlUsb.h"
#include "devices/link/DeviceIdentity.h"
#include "devices/pokeys/PkFrame.h"
#include "testsupport/emulation/FakeUsb.h"

#include <gtest/gtest.h>

namespace
{
/** Who it is, as it answers the first question. */
struct PoKeys
{
    // Text at the start of the payload. When it is empty, the first answer lacks it, and the
    // device is found only if it is asked again.
    std::string mark;
    int32_t serial;
    uint8_t type;

    std::vector<uint8_t> Answer (const std::vector<uint8_t>& request)
    {
        ++questions;
        PkFrame answer;
        answer[PkFrame::Code] = PkFrame::Answer;
        // From this byte and the next the test expects version 503007.
        answer[4] = 0x43;
        answer[5] = 7;
        answer[PkFrame::Id] = request[PkFrame::Id];
        // Taken after the bytes ahead of the payload are set: one that is changed further down
        // would not be counted. The payload isn't in it.
        answer[PkFrame::Checksum] = pkChecksum (answer);
        std::copy (mark.begin(), mark.end(), answer.bytes.begin() + PkFrame::Payload);
        answer.Put (12, serial);
        answer[18] = type;
        mark = "PKEx"; // one that begins to run says so only the second time
        return {answer.bytes.begin(), answer.bytes.end()};
    }
    // Stays out of the rows below, which give the first three members only and so start at 0.
    int questions = 0;
};
}

TEST (UsbSearch, FindsPoKeysMotionControllers)
{
    struct Row
    {
        PoKeys device;
        // Simulation stands for not found here.
        DeviceModel model; // of one that is found
    };
    // The first two are found, the second although it has no mark at first. The third answers with
    // serial 12346 while its text says 12345, and the fourth has a type that is neither of the two
    // motion controllers.
    for (auto& [device, model] : {Row{{"PKEx", 12345, Pk57Cnc}, DeviceModel::PoKeys57CNC},
                                  {{"", 12345, Pk57CncDb25}, DeviceModel::PoKeys57CNCdb25},
                                  {{"PKEx", 12346, Pk57Cnc}, DeviceModel::Simulation},
                                  {{"PKEx", 12345, 10}, DeviceModel::Simulation}})
    {
        // A copy, because Answer changes the mark and the count, and the elements of the list are
        // const.
        auto asked = device;
        const FakeUsb usb ({PkUsb::vendorId, PkUsb::productId, "2.12345", PkUsb::outEndpoint, sizeof (PkFrame)},
                           [&] (const auto& request) { return asked.Answer (request); });
        const auto found = UsbEnumCls::FindControllers ({});
        // The comparison counts as a number: one controller when a model is expected, else none.
        ASSERT_EQ (found.size(), model != DeviceModel::Simulation) << device.serial << " " << int (device.type);
        if (found.empty())
            continue;
        EXPECT_EQ (found[0].connectionType, ConnectionType::PoKeysUsb);
        EXPECT_EQ (found[0].model, model);
        EXPECT_EQ (found[0].serialNumber, 12345);
        EXPECT_EQ (found[0].deviceVersion, 503007u);

        // The second search gets the first one's result and must give the controller back without
        // a single further question.
        const int questions = asked.questions;
        EXPECT_EQ (UsbEnumCls::FindControllers (found).size(), 1u); // it is not disturbed again
        EXPECT_EQ (asked.questions, questions);
    }
}

// Also what the program can't run: its owner sees that it is there, and nothing opens it.
TEST (UsbSearch, ListsEveryModelOfTheMaker)
{
    const struct
    {
        const char* text;
        const char* chip; // the identity ends with it
        // Simulation means listed, but of no known model. The text with 000300E is such a case, as
        // its capital E differs from the 000300e of Elma.
        DeviceModel model;
        // The newer texts carry the serial themselves, as 1234 after the dot; with the older ones
        // the 77 from the block counts. Boot loaders and unknown models report 0.
        int serial;
        uint32_t version;
    } cases[] = {
        {"0003009.00001234", "1234567890123456", DeviceModel::Cirra, 1234, 20211115},
        {"900300d.00001234", "1234567890123456", DeviceModel::FuscaBootloader, 0, 0},
        {"000000030001", "", DeviceModel::CirraV1, 77, 20211115},
        {"900000030001", "", DeviceModel::CirraV1Bootloader, 0, 0},
        {"000000020001", "VER1", DeviceModel::Bexa, 77, 20211115},
        {"000000020001", "VER2", DeviceModel::Bexa2, 77, 20211115},
        {"900000020001", "VER2", DeviceModel::BexaBootloader, 0, 0},
        {"000000010001", "", DeviceModel::Arlo, 77, 20211115},
        {"0003000.00000001", "1234567890123456", DeviceModel::Simulation, 0, 0},
        {"000300E.00001234", "1234567890123456", DeviceModel::Simulation, 0, 0},
    };
    for (const auto& each : cases)
    {
        // The first byte is the block's length: ten bytes and the chip's text, so 26 for sixteen
        // letters and 14 for VER1.
        DeviceIdentity::Block block{uint8_t (10 + std::strlen (each.chip)), 3};
        // 77 is the serial, and 21, 11, 15 come back as version 20211115.
        DeviceIdentity::Mask ({77, 21, 11, 15}, 0x5a, block);
        // Goes in after the masking, so the chip's text stands in the block as it is.
        std::copy_n (each.chip, std::strlen (each.chip), block.begin() + 10);
        const FakeUsb usb ({DeviceIdentity::vendorId,
                            DeviceIdentity::productId,
                            each.text,
                            1,
                            512,
                            0,
                            {block.begin(), block.begin() + block[0]}},
                           [] (const auto&) { return std::vector<uint8_t>(); });
        const auto found = UsbEnumCls::FindControllers ({});
        ASSERT_EQ (found.size(), 1u) << each.text;
        EXPECT_EQ (found[0].connectionType, ConnectionType::Usb);
        EXPECT_EQ (found[0].model, each.model) << each.text << each.chip;
        EXPECT_EQ (found[0].serialNumber, each.serial) << each.text;
        EXPECT_EQ (found[0].deviceVersion, each.version) << each.text;
        // The last four letters of the chip's text, 3456, are the bytes 33 34 35 36 in hex; read
        // with the lowest byte first they give 0x36353433. The comparison relies on the order of
        // DeviceModel.
        EXPECT_EQ (found[0].uniqueId[3], each.model >= DeviceModel::Cirra ? 0x36353433u : 0u) << each.text;
        // Even when any serial will do, the link takes just the Cirra among these rows.
        EXPECT_EQ (ctrlFindUsbDevice (ctrlAnySerial) != nullptr, each.model == DeviceModel::Cirra) << each.text;
    }
}
