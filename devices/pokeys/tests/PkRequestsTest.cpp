/*
 * Tests which bytes the requests send and where answers end up in the device's record. Each test
 * changes the record, calls a request and compares the frames that the fake has received; payloads
 * begin at byte 8. Calls with a bad index must be refused before anything is sent.
 */
#include "devices/pokeys/PkRequests.h"
#include "devices/pokeys/tests/PkFixture.h"

#include <gtest/gtest.h>

namespace
{
struct PkRequests : testing::Test
{
    PkOnNetwork fake;
    std::unique_ptr<PkDevice> device = fake.Open();

    // Also empties the list, so the next call returns only what was sent in between.
    std::vector<PkFrame> TakeRequests() { return std::exchange (fake.Use()->requests, {}); }
    // As int, because gtest would print bytes as characters.
    static std::vector<int> Payload (const PkFrame& frame, size_t begin, size_t count)
    {
        return {frame.bytes.begin() + long (begin), frame.bytes.begin() + long (begin + count)};
    }
};
} // namespace

TEST_F (PkRequests, CountersAreReadThirteenAtATime)
{
    TakeRequests();
    ASSERT_EQ (pkCountersRead (*device), PkDone);
    const auto requests = TakeRequests();
    // 23 pins make two requests, 13 and 10. Each names its pins by index, and the values must come
    // back to those pins.
    ASSERT_EQ (requests.size(), 2u);
    EXPECT_EQ (Payload (requests[0], 8, 13), (std::vector<int>{0, 1, 2, 3, 4, 5, 8, 9, 10, 14, 15, 18, 19}));
    EXPECT_EQ (Payload (requests[1], 8, 10), (std::vector<int>{32, 33, 34, 35, 36, 37, 40, 41, 42, 43}));
    EXPECT_EQ (device->pins[43].counterValue, 143);
}

TEST_F (PkRequests, OptionsGoToPinsWithTheirFunctionOnly)
{
    device->pins[3].function = 0x02;
    device->pins[4].function = 0x20;
    // All pins get options, but only pin 3 has the function for the first and pin 4 that for the
    // second.
    for (auto& pin : device->pins)
    {
        pin.optionC1 = 7;
        pin.optionD7[3] = 9;
    }
    TakeRequests();
    ASSERT_EQ (pkPinConfigWrite (*device), PkDone);
    std::vector<int> commands;
    for (const auto& request : TakeRequests())
        commands.push_back (request[1]);
    EXPECT_EQ (commands, (std::vector<int>{0xC0, 0xC0, 0xC1, 0xC2, 0xC3, 0xD7, 0xD7, 0xD7, 0xD7}));
    ASSERT_EQ (pkPinConfigWrite (*device), PkDone);
    // Byte 8 belongs to pin 0, so these four are pins 2 to 5 and the 7 is at pin 3.
    EXPECT_EQ (Payload (fake.GetLast (0xC1, 1), 10, 4), (std::vector<int>{0, 7, 0, 0}));
    EXPECT_EQ (Payload (fake.GetLast (0xD7, 4), 10, 4), (std::vector<int>{0, 0, 9, 0}));

    ASSERT_EQ (pkPinConfigRead (*device), PkDone);
    EXPECT_EQ (device->pins[3].function, 0x02);
    // Was 7 in the record but never sent, so reading brings back 0.
    EXPECT_EQ (device->pins[5].optionC1, 0);
}

TEST_F (PkRequests, InputsAndOutputs)
{
    // With 55 pins the last index is 54.
    EXPECT_EQ (pkOutputSet (*device, 55, true), PkBadIndex);
    fake.refusing = true;
    EXPECT_EQ (pkOutputSet (*device, 44, true), PkFailed);

    fake.Use()->analog = {1, 2};
    std::array<int32_t, 7> analog;
    ASSERT_EQ (pkAnalogInputsReadTo (*device, analog), PkDone);
    // The high byte comes first: 1 * 256 + 2.
    EXPECT_EQ (analog[0], 258);
    EXPECT_EQ (device->pins[40].analogValue, 258);

    device->pins[9].outputValue = 1;
    device->pins[10].outputValue = 1;
    // Moves pin 10 to the second field. Pin 9 is bit 1 of the second byte, so 2; pin 10 is bit 2,
    // so 4 in the field at byte 20.
    device->pins[10].outputAlternate = true;
    ASSERT_EQ (pkDigitalOutputsWrite (*device), PkDone);
    EXPECT_EQ (Payload (fake.GetLast (0xCC, 1), 8, 2), (std::vector<int>{0, 2}));
    EXPECT_EQ (Payload (fake.GetLast (0xCC, 1), 20, 2), (std::vector<int>{0, 4}));
}

TEST_F (PkRequests, PwmAlwaysHasSixChannels)
{
    fake.Use()->type = 101; // with three
    device = fake.Open();
    device->pwmDuty = {1, 2, 0x01020304};
    device->pwmEnabled = {0, 1, 1};
    device->pwmPeriod = 500;
    ASSERT_EQ (pkPwmConfigWrite (*device), PkDone);
    const auto request = fake.GetLast (0xCB, 1);
    // 6 has the bits of channels 1 and 2. The duties follow with the low byte first, and the
    // fourth channel, which the device lacks, is sent as 0. Six duties of four bytes put the
    // period at byte 33: 500 is 0x1F4.
    EXPECT_EQ (Payload (request, 8, 17), (std::vector<int>{6, 1, 0, 0, 0, 2, 0, 0, 0, 4, 3, 2, 1, 0, 0, 0, 0}));
    EXPECT_EQ (Payload (request, 33, 4), (std::vector<int>{0xF4, 1, 0, 0}));

    TakeRequests();
    EXPECT_EQ (pkPwmSetChannel (*device, 3, 7), PkBadIndex);
    // Only changes the record; the 7 goes out with the next call, which also adds bit 0 to the
    // switches, 6 | 1 = 7.
    EXPECT_EQ (pkPwmSetChannel (*device, 2, 7), PkDone);
    EXPECT_TRUE (TakeRequests().empty());
    EXPECT_EQ (pkPwmSetChannel (*device, 0, true, 5), PkDone);
    EXPECT_EQ (Payload (fake.GetLast (0xCB, 1), 8, 13), (std::vector<int>{7, 5, 0, 0, 0, 2, 0, 0, 0, 7, 0, 0, 0}));
    EXPECT_EQ (pkPwmSetDuties (*device, {9, 8, 7, 6, 5, 4}), PkDone);
    EXPECT_EQ (Payload (fake.GetLast (0xCB, 1), 8, 13), (std::vector<int>{7, 9, 0, 0, 0, 8, 0, 0, 0, 7, 0, 0, 0}));
    EXPECT_EQ (fake.GetLast (0xCB, 1)[3], 1) << "duties only";
}

TEST_F (PkRequests, PulseEngineRefusesWhatItHasNot)
{
    TakeRequests();
    device->pe.axisIndex = 8;
    EXPECT_EQ (pkPulseAxisConfigRead (*device), PkBadIndex);
    EXPECT_EQ (pkPulseSub03Write (*device), PkBadIndex);
    EXPECT_TRUE (TakeRequests().empty());
    // Doesn't depend on the axis index, so it is sent in spite of the 8.
    EXPECT_EQ (pkPulseSub0BWrite (*device), PkDone);
    EXPECT_EQ (Payload (TakeRequests().at (0), 2, 3), (std::vector<int>{0x0B, 0, 255}));

    // Each place holds its own number, so the frames show where it went. With six bytes a record
    // from byte 8 on, record 1 begins at byte 14.
    for (size_t place = 0; place < 18; ++place)
        device->pe.axisRecords50[1][place] = uint8_t (place);
    EXPECT_EQ (pkPulseSub52Write (*device), PkDone);
    const auto requests = TakeRequests();
    ASSERT_EQ (requests.size(), 2u);
    EXPECT_EQ (Payload (requests[0], 14, 6), (std::vector<int>{8, 9, 10, 11, 12, 13}));
    EXPECT_EQ (Payload (requests[1], 14, 6), (std::vector<int>{6, 7, 14, 0, 0, 0}));
}
