/*
 * Covers the output pane, the tabs opened beside it, the report pane and the texts the report is
 * built from. The tests of marks, USB lines and network card makers call plain functions or a
 * constructor and need no application. The pane tests run inside it, because closing a tab,
 * listing HID devices and saving a report finish only later, through the message loop.
 */
#include "app/commands/FileTypes.h"
#include "app/commands/tests/RunningApplication.h"
#include "app/core/SystemReport.h"
#include "devices/discovery/ControllerList.h"
#include "ui/mainwindow/MainWindow.h"
#include "ui/panels/OutputPane.h"
#include "ui/panels/ReportPane.h"

TEST (OutputPaneTest, MarksAtTheBeginOfALineAreNotShown)
{
    struct Case
    {
        const char *stored, *text;
        bool bold, italic, error;
    };
    // Marks may follow one another, as in "|!|bword", which is both an error and bold. Reading
    // stops at the first bar without a known mark, so "|i|x" keeps "|x". A lone bar and a bar
    // further inside the line are plain text.
    for (const auto& c : {Case{"|!|bword", "word", true, false, true}, Case{"|i|x", "|x", false, true, false},
                          Case{"|", "|", false, false, false}, Case{"a|b", "a|b", false, false, false}})
    {
        const Comp_Output::Line line (c.stored);
        EXPECT_EQ (line.text, c.text);
        EXPECT_EQ (line.bold, c.bold);
        EXPECT_EQ (line.italic, c.italic);
        EXPECT_EQ (line.error, c.error);
    }
}

class PanesTest : public RunningApplication
{
protected:
    static Comp_MidTab& tabs() { return Globals().mainWindow->GetMainForm().GetLayout().GetMid().GetMidTab(); }
};

TEST_F (PanesTest, PanesComeAndGoBesideTheOutput)
{
    // The least a pane needs: its name is what FindPane looks for.
    struct Pane : Comp_Base
    {
        explicit Pane (const char* name) : Comp_Base (FrameNone) { setName (name); }
        int GetPreferredHeight() const override { return -1; }
    };
    int index = 0;
    EXPECT_EQ (tabs().FindPane ("Output", index), nullptr);
    tabs().AddPane (std::make_unique<Pane> ("A"));
    // AddPane returns the index of the new tab. The output holds tab 0 and A has 1, so B gets 2.
    EXPECT_EQ (tabs().AddPane (std::make_unique<Pane> ("B")), 2);

    // A safe pointer turns null when its component is deleted, so it can show that the pane
    // outlives the call to ClosePane and goes soon after.
    const juce::Component::SafePointer<juce::Component> b (tabs().FindPane ("B", index));
    tabs().ClosePane (b);
    EXPECT_NE (b, nullptr) << "a button of the pane may still be running";
    EXPECT_TRUE (Until ([&] { return b == nullptr; }));
    EXPECT_EQ (tabs().getCurrentTabIndex(), 1);
    EXPECT_EQ (tabs().getNumTabs(), 2);
}

TEST_F (PanesTest, TheReportIsSavedWithAllItsSections)
{
    Comp_Log pane (true);
    pane.UpdateSettings();
    EXPECT_TRUE (pane.GetText().startsWith ("Files:"));
    // Calls the handler with the toolbar's own button, as a click would, but without a mouse.
    const auto click = [&] (int item)
    { pane.ToolbarButtonClicked (dynamic_cast<MyToolbarButton*> (pane.GetToolbar().getItemComponent (item))); };
    click (6);
    EXPECT_EQ (pane.GetText(), "Device not connected!");
    // The list of HID devices arrives later, unlike the answer about the missing device above.
    click (5);
    EXPECT_TRUE (Until ([&] { return pane.GetText().startsWith ("HID devices:"); }));

    const auto section = folder.file ("section.txt");
    FILE* file = fopen (section.c_str(), "wb");
    // With a file given, a section is written there and the pane keeps its text, which is why the
    // HID list is still shown afterwards. Without a device the two sections together leave a
    // single line.
    pane.BuildReport (13, file);
    pane.BuildReport (14, file);
    fclose (file);
    EXPECT_EQ (TempFolder::read (section), "Device not connected!\n");
    EXPECT_TRUE (pane.GetText().startsWith ("HID devices:"));

    const auto target = folder.file ("report.txt");
    // Replaces the file dialog for the whole application, so the old one is kept to be put back.
    // The replacement refers to local variables and must not outlive this test.
    const auto ask = std::exchange (fileDialog, [&] (const FileQuestion&) { return juce::File (target); });
    click (1);
    EXPECT_TRUE (Until ([&] { return juce::File (target).existsAsFile(); }));
    juce::StringArray titles;
    // A heading is a line of 64 characters filled up with dashes. The last one consists of dashes
    // alone and gives an empty title, hence the comma at the end of the expected text.
    for (const auto& line : juce::StringArray::fromLines (TempFolder::read (target)))
        if (line.endsWith ("----") && line.length() == 64)
            titles.add (line.upToFirstOccurrenceOf (" ", false, false).trimCharactersAtEnd ("-"));
    EXPECT_EQ (titles.joinIntoString (","), "SystemInfo,USBInfo,HIDInfo,DeviceInfo,");

    // The folder "none" doesn't exist, so the report can't be written and a message box must say
    // so.
    fileDialog = [&] (const FileQuestion&) { return juce::File (folder.file ("none/report.txt")); };
    BoxCloser closer;
    click (1);
    EXPECT_TRUE (Until ([&] { return closer.sawBox; }));
    fileDialog = ask;
}

TEST (UsbReportTest, ALineTellsWhatAndWhereADeviceIs)
{
    ControllerInfo device;
    device.vendorId = 0x1dc3;
    device.productId = 0x1001;
    device.usbPath = "3.1.4";
    device.usbSpeed = "12 Mbit/s (USB FullSpeed)";
    device.hasHidInterface = true;
    device.connectionType = ConnectionType::PoKeysUsb;
    EXPECT_EQ (describeUsbDevice (device),
               "  VID: 0x1dc3 PID: 0x1001 (3.1.4) Speed:12 Mbit/s (USB FullSpeed), HID (0) - CONTROLLER NOT AVAILABLE (17)");
    // A device that was found is marked with "!" and loses the remark about its availability. The
    // protocols are bits: 3 is 1 + 2 and reads as keyboard and mouse.
    device.found = true;
    device.hidProtocols = 3;
    device.product = "P";
    EXPECT_EQ (describeUsbDevice (device),
               "! VID: 0x1dc3 PID: 0x1001 (3.1.4) Speed:12 Mbit/s (USB FullSpeed), HID (keyboard+mouse), Product:P");
}

TEST (SystemReportTest, ANetworkCardIsNamedAfterItsMaker)
{
    // The seven-digit entry covers only part of an address block and is passed over, although
    // 3c:4d:5e:60 would match it. The six-digit entry after it counts, even at the end of the list
    // without a line break.
    const std::string_view list =
        "# Makers\n\nOUI:001A2B*\n ID_OUI_FROM_DATABASE=Größe & Co.\n\n"
        "OUI:3C4D5E6*\n ID_OUI_FROM_DATABASE=Part of a block\n\nOUI:3C4D5E*\n ID_OUI_FROM_DATABASE=Last";
    const auto maker = [&] (const juce::String& address) { return findMacVendor (list, juce::MACAddress (address)); };
    EXPECT_EQ (maker ("00:1a:2b:00:00:01"), juce::String::fromUTF8 ("Größe & Co."));
    EXPECT_EQ (maker ("3c:4d:5e:60:00:01"), "Last");
    EXPECT_EQ (maker ("02:42:00:00:00:01"), "");
    EXPECT_EQ (findMacVendor ({}, juce::MACAddress ("00:1a:2b:00:00:01")), "");
}
