/*
 * Tests the PoLabs drivers against a fake device that they find by its serial number. One
 * direction sets the fake's state, polls and checks the machine status and the values for display;
 * the other gives commands and checks the bytes sent. The last test covers closing, by a wrong
 * model, a silent device or the driver's end.
 */
#include "devices/drivers/ControllerPoLabs.h"
#include "devices/drivers/tests/DriverFixture.h"
#include "devices/pokeys/tests/PkFixture.h"

#include <gtest/gtest.h>
#include <netinet/in.h>

namespace
{
struct PoLabsDriver : testing::Test
{
    PoLabsDriver()
    {
        fake.Use()->discovery = discoveryAnswer (12345, 19);
        services.settings.UpdateDerived();
        // Set after UpdateDerived. Axis 2 alone gets a scale that the tests count on.
        services.settings.motorStepsPerUnit[2] = 400.0;
    }

    /** The only request that the last command has sent, bytes 1 to 5; none: empty. */
    std::vector<int> Sent()
    {
        const auto requests = std::exchange (fake.Use()->requests, {});
        EXPECT_LE (requests.size(), 1u);
        return requests.empty() ? std::vector<int>()
                                : std::vector<int> (requests[0].bytes.begin() + 1, requests[0].bytes.begin() + 6);
    }

    std::vector<int> Values (ControllerCls& driver, int group)
    {
        int32_t values[IONameTable::maxValues], scales[IONameTable::maxValues];
        // The count says how much of the arrays is filled; the rest is not initialised and must
        // not be read.
        const int count = driver.GetIOValues (group, values, scales);
        return {values, values + count};
    }

    PkOnNetwork fake{INADDR_ANY};
    DriverServices services;
    // Refers into services and therefore stands after it.
    MachineStatusStruct& status = services.status;
};
} // namespace

TEST_F (PoLabsDriver, ShowsTheStateOfA57CNC)
{
    ControllerPoLabs57CNC driver (services, 12345);
    ASSERT_TRUE (driver.Open());
    EXPECT_EQ (driver.GetFirmwareVersion(), 503007);
    EXPECT_EQ (driver.GetSerial(), 12345);
    EXPECT_TRUE (status.initialized);
    EXPECT_TRUE (status.versionValid);
    EXPECT_EQ (driver.GetDevice(), nullptr); // it speaks another language
    const auto functions = fake.Get().written[0xC0];
    // The functions of the pins begin at byte 8, so this is pin 16.
    EXPECT_EQ (functions[8 + 16], 9);
    EXPECT_EQ (functions[8 + 44], 132);
    EXPECT_EQ (functions[8 + 40], 8);
    EXPECT_EQ (fake.Get().pwm, (std::array<uint32_t, 7>{0, 0, 0, 0, 0, 0, 1250}));

    {
        const auto state = fake.Use();
        state->position = {1, 2, -800, 4, 5, 6, 7, 8};
        state->axisCount = 3;
        state->switches = {0xFE, 0x7F, 0xFF};
        state->outputs = 0x81;
        state->pins[44 / 8] |= 1 << 44 % 8;
        state->analog = {0x0F, 0xFF};
        state->pwm = {0, 0, 625, 0, 0, 1250, 1250};
    }
    ASSERT_TRUE (driver.Poll (0));
    EXPECT_FALSE (driver.Poll (10000));
    // -800 steps at 400 steps per unit.
    EXPECT_EQ (status.motorPosition[2], -2.0);
    // The fake has 4 there, but with three axes the fourth is not taken over.
    EXPECT_EQ (status.motorSteps[3], 0);
    // Switches are low when active: 0x7F inverted is 0x80.
    EXPECT_EQ (status.limits, 0x80u);
    EXPECT_EQ (status.extIn[0], 1u);
    EXPECT_EQ (status.extIn[1], 0u);
    // 0x0F and 0xFF, high byte first.
    EXPECT_EQ (status.aux[0], 4095);
    EXPECT_EQ (status.bufferAvailable, 100);
    // A period of 1250 at 20 kHz means 25,000,000 ticks a second.
    EXPECT_EQ (status.pwm[0].freq, 20000u);
    // 0x81 from the eight outputs, 0x200 and 0x400 from the two PWM channels that are running. Bit
    // 8 is pin 44, which reads as off when its bit is set.
    EXPECT_EQ (status.outputs, 0x681u);
    // The eight outputs, pin 44, then the duties in thousandths of a percent: 1250 of 1250 and 625
    // of 1250.
    EXPECT_EQ (Values (driver, 101), (std::vector<int>{1, 0, 0, 0, 0, 0, 0, 1, 0, 100000, 50000}));
    EXPECT_EQ (Values (driver, 102).size(), 0u);
    EXPECT_EQ (Values (driver, 107).size(), 4u);

    for (const uint32_t period : {0u, 536870912u}) // no division by zero
    {
        fake.Use()->pwm[6] = period;
        ASSERT_TRUE (driver.Poll (0));
        EXPECT_EQ (status.pwm[0].freq, 0u);
        EXPECT_EQ (status.pwm[0].duty, 0u);
    }
}

TEST_F (PoLabsDriver, SwitchesTheOutputsOfA57CNC)
{
    ControllerPoLabs57CNC driver (services, 12345);
    ASSERT_TRUE (driver.Open());
    fake.Use()->requests.clear();
    using Bytes = std::vector<int>;

    // Output 0 means the whole group, 1 to 8 single bits of it. The commands build on each other:
    // 3, then with bit 7 0x83, then without bit 0 0x82.
    EXPECT_TRUE (driver.CmdOutput (0, 0, 0, 0x103, false));
    EXPECT_EQ (Sent(), (Bytes{0x85, 4, 0, 3, 0}));
    EXPECT_TRUE (driver.CmdOutput (0, 0, 8, 1, false));
    EXPECT_EQ (Sent(), (Bytes{0x85, 4, 0, 0x83, 0}));
    EXPECT_TRUE (driver.CmdOutput (0, 0, 1, 0, false));
    EXPECT_EQ (Sent(), (Bytes{0x85, 4, 0, 0x82, 0}));
    // Any value but 0 switches on, so 5 is sent as 1.
    EXPECT_TRUE (driver.CmdOutput (0, 0, 9, 5, false));
    EXPECT_EQ (Sent(), (Bytes{0x40, 44, 1, 0, 0}));
    EXPECT_TRUE (driver.CmdOutput (0, 0, 10, 1, false));
    EXPECT_EQ (Sent(), (Bytes{0xCB, 1, 1, 0, 0}));
    EXPECT_EQ (fake.Get().pwm[5], 1250u);
    EXPECT_TRUE (driver.CmdOutputPWM (0, 0, 11, false, 0.0, 33.3));
    // 33.3 percent of 1250 is 416.25, cut to 416.
    EXPECT_EQ (fake.Get().pwm[2], 416u);
    Sent();
    EXPECT_FALSE (driver.CmdOutputPWM (0, 0, 11, false, 0.0, std::nan ("")));
    // There is no output 12, and pin 0 below means none. Both commands succeed without sending, as
    // the empty Sent shows.
    EXPECT_TRUE (driver.CmdOutput (0, 0, 12, 1, false));
    services.settings.mistPin = 0;
    services.settings.floodPin = 3;
    EXPECT_TRUE (driver.CmdMist (0, 0, true, false));
    EXPECT_EQ (Sent(), Bytes());
    EXPECT_TRUE (driver.CmdFlood (0, 0, true, false));
    // Output 3 is bit 2: 0x82 | 4.
    EXPECT_EQ (Sent(), (Bytes{0x85, 4, 0, 0x86, 0}));
    EXPECT_FALSE (driver.CmdDelay (0, 0, 1.0)); // it has no motion
}

TEST_F (PoLabsDriver, ClosesWhenTheDeviceGoes)
{
    ControllerPoLabs57CNC other (services, 12345);
    // The type is read when opening, so it may change after the driver is made.
    fake.Use()->type = Pk57CncDb25;
    EXPECT_FALSE (other.Open()); // has no such pins

    {
        ControllerPoLabs57CNCdb25 driver (services, 12345);
        ASSERT_TRUE (driver.Open());
        const auto* event = driver.CreateEvent (10);
        EXPECT_EQ (driver.GetEvent (10), event);
        // Here output 0 with 1 switches on all four pins, so after output 2 goes off the display
        // reads 1, 0, 1, 1.
        EXPECT_TRUE (driver.CmdOutput (0, 0, 0, 1, false));
        for (const uint8_t pin : {0, 13, 15, 16})
            EXPECT_EQ (fake.GetLast (0x40, pin)[3], 1);
        EXPECT_TRUE (driver.CmdOutput (0, 0, 2, 0, false));
        ASSERT_TRUE (driver.Poll (0));
        EXPECT_EQ (Values (driver, 101), (std::vector<int>{1, 0, 1, 1}));

        fake.silent = true;
        // A command without an answer closes the driver. Further ones fail until it is opened
        // again, which works on the same object.
        EXPECT_FALSE (driver.CmdOutput (0, 0, 1, 1, false));
        EXPECT_FALSE (driver.IsOpen());
        EXPECT_FALSE (status.initialized);
        EXPECT_FALSE (driver.CmdOutput (0, 0, 1, 1, false));
        fake.silent = false;
        EXPECT_TRUE (driver.Open());
    }
    // The driver was open at the end of the block, so its destructor has to reset the status.
    EXPECT_FALSE (status.initialized);
}
