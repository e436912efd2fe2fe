/*
 * Drives controllers on an emulated USB port through the driver that BuildController gives: open,
 * queue moves, flush them, poll until the buffer is empty, then compare the device's position. In
 * the test with parameters a row sets up both sides, code and serial text for the fake and the
 * model for the driver. After that the device refuses or falls silent, to see how driver and link
 * report it. The last test disturbs the transfers and expects a move and an emergency stop to get
 * through.
 */
#include "devices/discovery/ControllerList.h"
#include "devices/drivers/DriverFactory.h"
#include "devices/drivers/tests/DriverFixture.h"
#include "devices/link/CtrlContext.h"
#include "devices/link/DeviceIdentity.h"
#include "testsupport/emulation/FakeUsb.h"

#include <gtest/gtest.h>

namespace
{
// The code is what the device must report as its SubType, and groups what the driver must count
// for this model.
struct Model
{
    DeviceModel model;
    uint32_t code;
    const char* serialText;
    int groups;
};

// The name of the case.
void PrintTo (const Model& model, std::ostream* out)
{
    *out << model.serialText;
}

struct UsbController : testing::TestWithParam<Model>
{
};
} // namespace

INSTANTIATE_TEST_SUITE_P (Models, UsbController,
                          testing::Values (Model{DeviceModel::Cirra, CtrlCirra, "0003009.00001234", 12},
                                           Model{DeviceModel::Dovra, CtrlDovra, "0003004.00001234", 11},
                                           Model{DeviceModel::Elma, CtrlElma, "000300e.00001234", 6},
                                           Model{DeviceModel::Fusca, CtrlFusca, "000300d.00001234", 8}));

TEST_P (UsbController, RunsMoves)
{
    FakeDevice device (GetParam().code);
    FakeUsb usb (device, GetParam().serialText);
    DriverServices services;
    services.settings.UpdateDerived();
    services.settings.motorMaxDeceleration[0] = 50000.0; // the first move may have its full speed
    // The text ends with serial 1234, so 4321 must not open. The driver is built all the same;
    // only Open fails.
    EXPECT_FALSE (BuildController (services, ConnectionType::Usb, GetParam().model, 4321, 0, 0)->Open());
    const auto driver = BuildController (services, ConnectionType::Usb, GetParam().model, 1234, 0, 0);
    ASSERT_TRUE (driver->Open());
    EXPECT_EQ (driver->GetIOGroupCount(), GetParam().groups);
    EXPECT_EQ (driver->GetDevice()->SubType, GetParam().code);

    int32_t target[9] = {};
    for (int i = 1; i <= 100; ++i)
    {
        // Targets are absolute: the hundredth is 3 * 100 = 300, the position expected below.
        target[0] = 3 * i;
        ASSERT_TRUE (driver->CmdMove (1, 1, target, nullptr, 18, 5.0f, 25.0f));
    }
    driver->FlushMoves();
    // The position is final only once the buffer is reported empty. A failed Poll ends the loop
    // too, so a lost device can't make it endless.
    while (driver->Poll (0) && ! services.status.bufferEmpty)
    {
    }
    EXPECT_EQ (device.GetPosition()[0], 300);

    device.SetRefusing (true);
    EXPECT_FALSE (driver->Poll (0));
    EXPECT_FALSE (driver->IsOpen());
    device.SetRefusing (false);
    uint32_t code = 0;
    // The driver has closed, so the port can be opened directly; this shows the link's own result
    // instead of a plain false.
    const auto context = ctrlOpenUsb (DeviceIdentity::vendorId, DeviceIdentity::productId, 0, {}, code);
    ASSERT_NE (context, nullptr);
    EXPECT_EQ (code, GetParam().code);
    device.SetSilent (true);
    EXPECT_EQ (ctrlTransact (*context), CtrlNoAnswer);
}

// A spindle's inverter disturbs the cable, and transfers fail at once.
TEST (UsbControllerTest, OutlastsADisturbanceOnTheCable)
{
    FakeDevice device (CtrlCirra);
    FakeUsb usb (device, "0003009.00001234");
    DriverServices services;
    services.settings.UpdateDerived();
    services.settings.motorMaxDeceleration[0] = 50000.0; // the first move may have its full speed
    const auto driver = BuildController (services, ConnectionType::Usb, DeviceModel::Cirra, 1234, 0, 0);
    ASSERT_TRUE (driver->Open());

    // The first axis goes to 3, the other eight stay at 0.
    const int32_t target[9] = {3};
    usb.Disturb (30.0);
    EXPECT_TRUE (driver->CmdMove (1, 1, target, nullptr, 18, 5.0f, 25.0f) && driver->FlushMoves());
    // Disturbed anew, since the first disturbance may be over when the move has gone out.
    usb.Disturb (30.0);
    EXPECT_TRUE (driver->CmdEStop (true));
    // Shows that the stop has reached the device, not just that the call returned true.
    EXPECT_GT (device.GetEStopTime(), 0.0);
}
