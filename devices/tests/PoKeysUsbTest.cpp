/*
 * Runs PoKeys code against devices emulated on USB, once over bulk transfers and once over HID
 * reports. Both fakes pass a request to the same Answer and send back what it returns: the bulk
 * one from a callback of its port, the HID one from a thread that polls for reports. The tests
 * then switch silent on and off, to see a lost answer reported and the device usable afterwards.
 */
#include "devices/drivers/ControllerPoLabs.h"
#include "devices/drivers/tests/DriverFixture.h"
#include "devices/pokeys/PkOpen.h"
#include "devices/pokeys/PkRequests.h"
#include "testsupport/FakePoKeys.h"
#include "testsupport/emulation/FakeHid.h"
#include "testsupport/emulation/FakeUsb.h"

#include <gtest/gtest.h>

namespace
{
/** With an interface for bulk transfers. */
struct BulkPoKeys : FakePoKeys
{
    // The callback keeps this, so the object has to stay where it was built.
    explicit BulkPoKeys (const std::string& serialText)
        : usb ({PkUsb::vendorId, PkUsb::productId, serialText, PkUsb::outEndpoint, sizeof (PkFrame), 0xFF},
               [this] (const std::vector<uint8_t>& request) { return Answer (request); })
    {
    }
    // Destroyed before the base, so the port is gone before the state behind Answer is.
    FakeUsb usb;
};

/** With reports. */
struct HidPoKeys : FakePoKeys
{
    ~HidPoKeys()
    {
        // The flag comes before the join, as the loop ends only when it sees it. Without the join,
        // destroying the running thread would end the whole process.
        ending = true;
        thread.join();
    }

    FakeHid hid{PkUsb::vendorId, PkUsb::productId};
    std::atomic<bool> ending{false};
    // Declared last because members are built in this order, and the loop uses hid and ending from
    // its first pass.
    std::thread thread{[this]
                       {
                           while (! ending)
                           {
                               const auto report = hid.Receive (1 + sizeof (PkFrame));
                               if (report.size() != 1 + sizeof (PkFrame)) // nobody has opened it
                               {
                                   std::this_thread::sleep_for (std::chrono::milliseconds (1));
                                   continue;
                               }
                               // The first byte isn't part of the frame and is dropped here. An
                               // empty answer sends no report.
                               if (const auto answer = Answer ({report.begin() + 1, report.end()}); ! answer.empty())
                                   hid.Report (answer);
                           }
                       }};
};
} // namespace

TEST (PoKeysUsb, ADriverRunsOverBulkTransfers)
{
    BulkPoKeys fake ("2.12345");
    EXPECT_EQ (pkCountUsbDevices(), 1);
    // 112345 and 12345 share the five digits that stand in 2.12345; 12346 differs there already.
    EXPECT_EQ (pkOpenBySerial (112345, 0), nullptr); // the text can't tell them apart, the device can
    EXPECT_EQ (pkOpenBySerial (12346, 0), nullptr);

    DriverServices services;
    services.settings.UpdateDerived();
    ControllerPoLabs57CNC driver (services, 12345);
    ASSERT_TRUE (driver.Open());
    EXPECT_TRUE (driver.CmdOutput (0, 0, 2, 1, false));
    EXPECT_EQ (fake.Get().outputs, 2);
    fake.silent = true;
    // The failed Poll also closes the driver. Below, the port is opened a second time without it.
    EXPECT_FALSE (driver.Poll (0));
    EXPECT_FALSE (driver.IsOpen());
    fake.silent = false;

    const auto device = pkOpenUsbByIndex (0);
    ASSERT_NE (device, nullptr);
    device->pe.bufferEntries = 8;
    EXPECT_EQ (pkPulseBufferFillLarge (*device), PkDone);
    EXPECT_EQ (device->pe.position[4], 5);
    EXPECT_EQ (pkOpenUsbByIndex (1), nullptr);
}

TEST (PoKeysUsb, ADeviceAnswersInReports)
{
    HidPoKeys fake;
    fake.Use()->serial = 4711;
    EXPECT_EQ (pkOpenUsbBySerial (4712), nullptr);
    const auto device = pkOpenUsbBySerial (4711);
    ASSERT_NE (device, nullptr);
    EXPECT_EQ (device->connectionType, PkLinkHid);
    EXPECT_EQ (device->deviceType, Pk57Cnc);
    EXPECT_EQ (pkOutputSet (*device, 8, true), PkDone);
    // The fake isn't silent here: over reports this call ends without an answer, while the single
    // requests around it get theirs.
    EXPECT_EQ (pkTransactMulti (*device), PkNoAnswer);

    fake.silent = true;
    EXPECT_EQ (pkDigitalInputsRead (*device), PkNoAnswer);
    fake.silent = false;
    // The same open device goes on after the lost answer.
    EXPECT_EQ (pkDigitalInputsRead (*device), PkDone);
}
