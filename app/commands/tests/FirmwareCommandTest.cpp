/*
 * Takes the firmware command through three states of one file on disk: missing, damaged and whole.
 * A missing file disables it, and a damaged one ends in a message box with the controller still
 * connected. Only the whole file lets it run.
 */
#include "app/commands/tests/RunningApplication.h"
#include "devices/link/FirmwareFile.h"

class FirmwareCommandTest : public RunningApplication
{
protected:
    static bool IsEnabled()
    {
        // The flag is as old as the last update, so the range from 975 to 975 is refreshed before
        // it is read.
        commands().UpdateCommandStates (975, 975);
        return commands().GetCommand (975)->enabled;
    }
};

TEST_F (FirmwareCommandTest, TellsWhatIsWrongBeforeItTouchesTheController)
{
    const auto file = Firmware::GetFile();
    file.deleteFile();
    EXPECT_FALSE (IsEnabled());

    file.replaceWithText ("damaged");
    EXPECT_TRUE (IsEnabled());
    BoxCloser closer;
    const auto connected = machine().GetConnectTime();
    EXPECT_FALSE (Run (975));
    EXPECT_TRUE (closer.sawBox);
    EXPECT_EQ (machine().GetConnectTime(), connected);

    // Without a device on USB it ends at once, and the controller is back.
    Firmware firmware;
    for (auto& image : firmware.images)
        image.resize (100);
    const auto whole = firmware.Write();
    file.replaceWithData (whole.getData(), whole.getSize());
    // The flag is still set by the box of the refused run, and the wait below would take that for
    // the new box.
    closer.sawBox = false;
    EXPECT_TRUE (Run (975));
    EXPECT_FALSE (commands().file_Exit());
    EXPECT_TRUE (Until ([&] { return closer.sawBox && commands().IsControllerReady() && Globals().IsUIReady(); }));
    file.deleteFile();
}
