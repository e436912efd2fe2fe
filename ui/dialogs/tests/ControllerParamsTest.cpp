/*
 * Runs the controller parameter dialog against a fake device on a fake network. SetUp fills in
 * what the device reports and installs a controller that talks to it. Answer then opens the dialog
 * by its command, lets the test change fields, and clicks OK. The tests compare the bytes the
 * device received, or the lines of the system report, with those values.
 */
#include "ui/dialogs/ControllerParamsDialog.h"

#include "app/commands/tests/RunningApplication.h"
#include "app/core/SystemReport.h"
#include "devices/drivers/ControllerKestrovan.h"
#include "testsupport/FakeNetwork.h"
#include "ui/widgets/DialogHost.h"

class ControllerParamsTest : public RunningApplication
{
protected:
    void SetUp() override
    {
        RunningApplication::SetUp();
        device.info.Dhcp = 1;
        device.info.IpAddress = 0x0A00A8C0;
        device.info.IpMask = 0x00FFFFFF;
        device.info.IpPort = 4357;
        const uint8_t mac[] = {0, 0x11, 0x22, 0x33, 0x44, 0x55};
        std::copy_n (mac, 6, device.info.Mac);
        ASSERT_TRUE (machine().InstallController (
            std::make_unique<ControllerKestrovan_Cirran> (machine(), 1234, (int) FakeNetwork::address, network.GetPort())));
    }

    static void Answer (const std::function<void (Comp_ControllerParams&)>& fill)
    {
        ASSERT_TRUE (Until ([] { return commands().GetCommand (977)->enabled; }));
        ASSERT_TRUE (Run (977));
        auto* window = dynamic_cast<MyDocumentWindow*> (juce::Component::getCurrentlyModalComponent());
        ASSERT_NE (window, nullptr);
        auto* panel = dynamic_cast<Form_Comp*> (window->getContentComponent())->GetComponent();
        auto* dialog = dynamic_cast<Comp_ControllerParams*> (panel);
        ASSERT_NE (dialog, nullptr);
        fill (*dialog);
        dialog->okButton.triggerClick();
        // The click is delivered later by the message loop, so what was written can be checked
        // only after the dialog has closed.
        ASSERT_TRUE (Until ([] { return juce::Component::getCurrentlyModalComponent() == nullptr; }));
    }

    FakeDevice device;
    // Must stay below the device it refers to: members are built in this order and destroyed in
    // reverse.
    FakeNetwork network{device};
};

TEST_F (ControllerParamsTest, SendsBackWhatItRead)
{
    Answer ([] (Comp_ControllerParams&) {});
    // DHCP, six bytes of MAC, a zero, address, mask, then the port with its low byte first: 4357
    // is 0x1105, so 5 and 0x11.
    std::vector<uint8_t> expected{1, 0, 0x11, 0x22, 0x33, 0x44, 0x55, 0, 0xC0, 0xA8, 0, 0x0A, 255, 255, 255, 0, 5, 0x11, 0, 0};
    auto written = device.GetWritten (1);
    written.resize (expected.size());
    EXPECT_EQ (written, expected);

    // The dialog must send back the 0 it read, not the nearest port its field could show.
    device.info.IpPort = 0; // outside of the field's range
    Answer ([] (Comp_ControllerParams& dialog) { dialog.dhcp.SetState (0, false); });
    expected[0] = expected[16] = expected[17] = 0;
    written = device.GetWritten (1);
    written.resize (expected.size());
    EXPECT_EQ (written, expected);
}

TEST_F (ControllerParamsTest, ReportTellsOfTheLink)
{
    juce::StringArray lines;
    PrintInfoController (lines);
    ASSERT_EQ (lines.size(), 17);
    EXPECT_EQ (lines[0], "Device: NET IP: 192.168.0.10 MAC: 00:11:22:33:44:55 UDP");
    EXPECT_EQ (lines[1], "  Serial:           1234");
    EXPECT_TRUE (Run (978));
    EXPECT_EQ (device.GetLast (CtrlCommand::CheckMemory).command, CtrlCommand::CheckMemory);
    ASSERT_TRUE (Until ([] { return commands().GetCommand (974)->enabled; }));
}
