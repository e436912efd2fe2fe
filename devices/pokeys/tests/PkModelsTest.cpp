/*
 * Tests how a device's model is determined and what follows from it: pins, PWM channels, names and
 * abilities. The first tests ask the tables directly; the last opens a fake device and checks the
 * record that opening has filled in.
 */
#include "devices/pokeys/PkIdentity.h"
#include "devices/pokeys/tests/PkFixture.h"

#include <gtest/gtest.h>

// The cases sit on both sides of the limits: 10112 and 10113, 11499 and 11500, 19999 and 20000.
// From 20000 on, the version and the kind of connection decide as well: version 0 gives type 10,
// or 11 on the network.
TEST (PkModels, OlderDevicesAreKnownByTheirSerial)
{
    const struct
    {
        uint32_t serial;
        uint8_t version;
        bool onNetwork;
        uint8_t type;
        uint32_t pins;
    } cases[] = {
        {10112, 0, false, 0, 55},    {10113, 0, false, 1, 55},    {11499, 0, false, 1, 55},   {11500, 0, false, 2, 55},
        {19999, 0, false, 2, 55},    {20000, 0, false, 10, 55},   {20000, 0, true, 11, 55},   {20000, 0x40, false, 20, 55},
        {20000, 0x40, true, 21, 55}, {20000, 0x80, false, 15, 0}, {20000, 0xC0, true, 16, 0}, {0xFFFF, 0x40, true, 3, 0},
    };
    for (const auto& c : cases)
    {
        const auto model = pkModelOfSerial (c.serial, c.version, c.onNetwork);
        EXPECT_EQ (model.deviceType, c.type) << c.serial;
        EXPECT_EQ (model.pinCount, c.pins) << c.serial;
    }
}

TEST (PkModels, PinsDifferByType)
{
    EXPECT_EQ (pkPwmPins (pkModelOfType (Pk57CncDb25)), (std::vector<uint8_t>{17, 1, 14, 2, 3, 16}));
    EXPECT_EQ (pkPwmPins (pkModelOfType (101)), (std::vector<uint8_t>{22, 21, 20}));
    // An unknown type has no PWM pins and a general name, but is no error.
    EXPECT_TRUE (pkPwmPins (pkModelOfType (77)).empty());
    EXPECT_STREQ (pkModelOfType (77).typeName, "PoKeys");

    EXPECT_TRUE (pkPinCounterCapable (0x4100000, 32));
    EXPECT_FALSE (pkPinCounterCapable (0x1100000, 32));
    EXPECT_FALSE (pkPinCounterCapable (0x8100000, 0));
    EXPECT_FALSE (pkPinCounterCapable (0x4100000, 64));

    // Several pairs mark a limit: type 10 has kind 8 on pin 27 but not on 28, type 50 has kind 4
    // on pin 7 but not on 8.
    const struct
    {
        uint8_t type;
        uint32_t pin; // from 0
        int kind;
        bool can;
    } cases[] = {
        {Pk57Cnc, 19, 9, true}, {Pk57Cnc, 19, 8, false}, {Pk57Cnc, 6, 1, false}, {Pk57CncDb25, 13, 2, true}, {100, 13, 1, false},
        {1, 42, 5, true},       {1, 3, 14, false},       {10, 5, 14, true},      {10, 28, 8, false},         {10, 27, 8, true},
        {50, 7, 4, true},       {50, 8, 4, false},       {77, 0, 1, false},
    };
    for (const auto& c : cases)
        EXPECT_EQ (pkPinCapable (c.type, c.pin, c.kind), c.can) << int (c.type) << " " << c.pin << " " << c.kind;
}

TEST (PkModels, ADeviceTellsWhoItIs)
{
    PkOnNetwork fake;
    fake.Use()->name = "Router";
    auto device = fake.Open();
    ASSERT_NE (device, nullptr);
    EXPECT_EQ (device->serialNumber, 12345u);
    EXPECT_EQ (pkVersion (device->firmwareVersion, device->firmwareRevision), 503007u);
    EXPECT_EQ (device->deviceName, "Router");
    EXPECT_EQ (device->buildDate, "May 05 2021");
    EXPECT_EQ (device->pins.size(), 55u);
    EXPECT_TRUE (device->netSettings.has_value());
    EXPECT_EQ (device->encoders.size(), 26u);

    PkDevice copy;
    // Set beforehand to show that copying leaves the target's own pulse engine record as it is.
    copy.pe.axisCount = 3;
    pkDeviceCopy (*device, copy);
    // The original goes first, so the request below proves that the copy can use the link without
    // it.
    device = nullptr;
    EXPECT_EQ (copy.deviceName, "Router");
    EXPECT_EQ (copy.pe.axisCount, 3);
    EXPECT_EQ (pkWriteOption8F (copy), PkDone) << "its link lives on";

    // An older device is known by its serial: 20000 on the network gives type 11. Having no name
    // of its own, it gets that of its model.
    fake.Use()->older = true;
    fake.Use()->serial = 20000;
    fake.Use()->name.clear();
    device = fake.Open();
    EXPECT_EQ (device->deviceType, 11);
    EXPECT_EQ (device->deviceName, "PoKeys56E");
    EXPECT_EQ (device->buildDate, "May 05 2021");

    // Nothing may be asked of pins that it doesn't have.
    fake.silent = true;
    device = fake.Open();
    ASSERT_NE (device, nullptr);
    EXPECT_TRUE (device->pins.empty());
}
