/*
 * Starts the program against an emulated controller, moves an axis, replaces the controller's
 * firmware by the program's own command and moves again. What the program sends arrives in
 * ControllerOnUsb, which passes it to the running device or to the updatable one. The test steers
 * the program through a pipe and watches the device's position and the images received. Each step
 * first waits until the program reports that it is ready for it, so the order can't be changed
 * freely.
 */
#include "automation/pipe/PipeClient.h"
#include "devices/discovery/ControllerList.h"
#include "devices/link/DeviceIdentity.h"
#include "testsupport/Paths.h"
#include "testsupport/StartedProgram.h"
#include "testsupport/UpdatableDevice.h"
#include "testsupport/emulation/FakeUsb.h"

#include <filesystem>
#include <gtest/gtest.h>

namespace
{
/** A controller whose firmware can be replaced. */
struct ControllerOnUsb
{
    ControllerOnUsb()
    {
        device.slowness = 5.0;
        // Both sides have to pass for one controller, so the updatable one takes over version and
        // serial of the running one.
        updatable.chip.Info = device.info;
        updatable.chip.VersionMain = device.info.VersionMain;
        updatable.openingSerial = device.info.Serial;
    }

    // Serves one request. While the controller runs, requests go to device, except Restart and
    // BootLoader; those two, and whatever comes in another mode, go to updatable. No answer from
    // there gives an empty result.
    std::vector<uint8_t> Answer (const std::vector<uint8_t>& bytes)
    {
        CtrlFrame request, answer;
        // The smaller size counts, so that neither the request is read nor the frame written past
        // its end.
        std::memcpy (&request, bytes.data(), std::min (bytes.size(), sizeof (request)));
        const bool update = request.command == CtrlCommand::Restart || request.command == CtrlCommand::BootLoader;
        // Held to the end, because the test compares the received images while requests may still
        // come in.
        const std::lock_guard<std::mutex> guard (lock);
        if (updatable.mode == UpdatableDevice::Running && ! update)
            return answererOf (device) (bytes);
        if (! updatable.Answer (request, answer))
            return {};
        // The request just answered may have changed the mode, so the text is set anew each time:
        // it begins with 9 in the boot loader, else with 0.
        usb.SetSerialText (updatable.mode == UpdatableDevice::Booting ? "9003009.00001234" : "0003009.00001234");
        const auto* begin = reinterpret_cast<const uint8_t*> (&answer);
        return {begin, begin + sizeof (answer)};
    }

    FakeDevice device;
    std::mutex lock; // guards the next one
    UpdatableDevice updatable;
    // Last, so that it is built after and destroyed before the members that its callback uses.
    FakeUsb usb{{DeviceIdentity::vendorId, DeviceIdentity::productId, "0003009.00001234"},
                [this] (const std::vector<uint8_t>& request) { return Answer (request); }};
};

/** The program in a folder of its own, with firmware beside it. */
std::string install (const Firmware& firmware)
{
    // The process number keeps runs at the same time apart. A folder left under the same number is
    // removed first, as create_hard_link throws when a name is taken.
    const std::string from = inBuild ("bin/"), to = inBuild ("with-firmware-" + std::to_string (getpid()) + "/");
    std::filesystem::remove_all (to);
    std::filesystem::create_directory (to);
    for (const char* file : {"xelto", "libxelto.so", "libnosound.so"})
        std::filesystem::create_hard_link (from + file, to + file);
    const auto images = firmware.Write();
    juce::File (to + "Controller.firmware").replaceWithData (images.getData(), images.getSize());
    return to + "xelto";
}

std::string ask (const std::string& request)
{
    return PipeTransact (request + "\n", true);
}
} // namespace

TEST (ProgramOnUsb, RunsAndUpdatesTheController)
{
    ControllerOnUsb controller;
    const std::string emulation = std::getenv ("LD_PRELOAD");
    // The dynamic linker puts the program's folder in place of $ORIGIN, so this finds the library
    // that install links there. The USB emulation that was preloaded already has to stay in the
    // list.
    setenv ("LD_PRELOAD", ("$ORIGIN/libnosound.so:" + emulation).c_str(), 1);
    StartedProgram program ("<connectionPrimaryDevice>" +
                                juce::String (CombinedDeviceCode (ConnectionType::Usb, DeviceModel::Cirra)) +
                                "</connectionPrimaryDevice><connectionPrimarySerial>1234</connectionPrimarySerial>",
                            install (controller.updatable.firmware));
    setenv ("TMPDIR", program.folder.path().c_str(), 1);
    // True once the answer is exactly 1, false when the limit passes without it.
    const auto until = [] (const std::string& request) { return waitUntil ([&] { return ask (request) == "1"; }, 60); };
    // The key goes to the window that has the focus. The pause of a second is part of the command,
    // so repeated calls are spaced too.
    const auto pressReturn = [] { return std::system ("xdotool key Return sleep 1") == 0; }; // a question has to be read first

    // Should the link be too late all the same, even for the last piece, the move halts and says so.
    const auto reaches = [&] (int steps)
    {
        // Stays true after the first pause seen: Return is then pressed at each pass, since a
        // message may still be open when the pause is over. The pause itself is lifted only while
        // it is reported.
        bool halted = false;
        return waitUntil (
            [&]
            {
                const bool paused = ask ("ispause") == "1";
                halted = halted || paused;
                if (halted && pressReturn() && paused)
                    ask ("pause_disable");
                // The position alone isn't enough: the next code can start only when the program
                // accepts one again.
                return controller.device.GetPosition()[0] == steps && ask ("iscodeexenabled") == "1";
            },
            60);
    };

    ASSERT_TRUE (until ("iscontrollerready")) << program.Output();
    ASSERT_TRUE (until ("iscodeexenabled"));
    ASSERT_EQ (ask ("startcode G1 X5 F3000"), "1");
    // 500 steps for X5 are 100 for each unit, as are the 600 for X6 below.
    ASSERT_TRUE (reaches (500)) << controller.device.GetPosition()[0] << "\n" << program.Output();

    // The question, then the success.
    ASSERT_TRUE (until ("iscmdenabled 975"));
    ASSERT_EQ (ask ("cmdexec 975"), "1");
    ASSERT_TRUE (waitUntil (
        [&]
        {
            if (! pressReturn())
                return false;
            // Held for the comparison only. Answer needs the same lock for each request, so
            // holding it while waiting would stall the update.
            const std::lock_guard<std::mutex> guard (controller.lock);
            return controller.updatable.received == controller.updatable.firmware.images;
        },
        60));
    // Return comes before each question to the program, so that a message still open is closed
    // while waiting.
    ASSERT_TRUE (waitUntil ([&] { return pressReturn() && ask ("iscontrollerready") == "1"; }, 60));
    ASSERT_TRUE (until ("iscodeexenabled"));
    ASSERT_EQ (ask ("startcode G1 X6 F3000"), "1");
    ASSERT_TRUE (reaches (600)) << controller.device.GetPosition()[0];

    ASSERT_TRUE (until ("iscmdenabled 261"));
    PipeTransact ("exit\n", false);
    EXPECT_EQ (program.End (0), 0) << program.Output();
    // The folder that install made, found through the path of the program in it.
    std::filesystem::remove_all (std::filesystem::path (program.program).parent_path());
}
