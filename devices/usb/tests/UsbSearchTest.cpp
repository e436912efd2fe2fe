/*
 * Checks which PoKeys devices on an emulated USB port FindPoKeys reports as motion controllers.
 * The fake's callback passes each request to a PoKeys object, which answers with its mark, serial
 * and type and counts the questions. A second search that is given the first result has to return
 * it without asking again.
 */
#include "devices/discovery/UsbEnum.h"
#include "devices/pokeys/PkFrame.h"
#include "devices/usb/tests/FakeUsb.h"

#include <gtest/gtest.h>

namespace
{
/** Who it is, as it answers the first question. */
struct PoKeys
{
    // Empty for a device that doesn't give its mark until it is asked a second time.
    std::string mark;
    int32_t serial;
    uint8_t type;

    std::vector<uint8_t> Answer (const std::vector<uint8_t>& request)
    {
        ++questions;
        PkFrame answer;
        answer[PkFrame::Code] = PkFrame::Answer;
        answer[4] = 0x43;
        answer[5] = 7;
        answer[PkFrame::Id] = request[PkFrame::Id];
        // Covers what is set so far, so bytes ahead of the payload have to be written above this
        // line.
        answer[PkFrame::Checksum] = pkChecksum (answer);
        std::copy (mark.begin(), mark.end(), answer.bytes.begin() + PkFrame::Payload);
        answer.Put (12, serial);
        answer[18] = type;
        mark = "PKEx"; // one that begins to run says so only the second time
        return {answer.bytes.begin(), answer.bytes.end()};
    }
    // Not given in the rows, so it starts at 0 for each of them.
    int questions = 0;
};
}

TEST (UsbSearch, FindsPoKeysMotionControllers)
{
    struct Row
    {
        PoKeys device;
        DeviceModel model; // of one that is found
    };
    // Found are the two types of motion controller. Serial 12346 contradicts the 12345 in the
    // port's text, and type 10 is another kind of device; for both, Simulation stands for nothing
    // found.
    for (auto& [device, model] : {Row{{"PKEx", 12345, Pk57Cnc}, DeviceModel::PoKeys57CNC},
                                  {{"", 12345, Pk57CncDb25}, DeviceModel::PoKeys57CNCdb25},
                                  {{"PKEx", 12346, Pk57Cnc}, DeviceModel::Simulation},
                                  {{"PKEx", 12345, 10}, DeviceModel::Simulation}})
    {
        // Answer changes the object, and the list's elements are const, so a copy is asked.
        auto asked = device;
        const FakeUsb usb ({PkUsb::vendorId, PkUsb::productId, "2.12345", PkUsb::outEndpoint, sizeof (PkFrame)},
                           [&] (const auto& request) { return asked.Answer (request); });
        const auto found = UsbEnumCls::FindPoKeys ({});
        // True counts as 1, so this asks for exactly one controller or none.
        ASSERT_EQ (found.size(), model != DeviceModel::Simulation) << device.serial << " " << int (device.type);
        if (found.empty())
            continue;
        EXPECT_EQ (found[0].connectionType, ConnectionType::PoKeysUsb);
        EXPECT_EQ (found[0].model, model);
        EXPECT_EQ (found[0].serialNumber, 12345);
        EXPECT_EQ (found[0].deviceVersion, 503007u);

        const int questions = asked.questions;
        EXPECT_EQ (UsbEnumCls::FindPoKeys (found).size(), 1u); // it is not disturbed again
        EXPECT_EQ (asked.questions, questions);
    }
}
