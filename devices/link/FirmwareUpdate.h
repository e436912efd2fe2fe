#pragma once

#include "devices/link/CtrlContext.h"
#include "devices/link/FirmwareFile.h"

/** Which of the devices on USB; without ports, the first one with these ids. */
struct UsbPlace
{
    uint16_t vendorId = 0;
    uint16_t productId = 0;
    uint8_t bus = 0;
    std::array<uint8_t, 8> ports{};
};

/**
    Writes new firmware into a controller on USB. A device that was interrupted waits in its boot loader, and the next update
    goes on from there.
*/
class FirmwareUpdate
{
public:
    struct Host
    {
        /** As ctrlOpenUsb. */
        std::function<std::unique_ptr<CtrlContext> (const UsbPlace& place, uint32_t& deviceCode)> open;
        std::function<void (double)> setProgress; // 0 to 1
        std::function<bool (const juce::String& question)> confirm;
        std::function<bool()> mustStop;
    };
    struct Result
    {
        bool success;
        juce::String text;
    };

    FirmwareUpdate (Firmware newFirmware, UsbPlace usbPlace, Host updateHost);
    /** Takes minutes, on a thread of its own. */
    Result Run();

private:
    juce::String Update();
    bool Reopen();
    bool Restart (uint16_t first, uint16_t second);
    bool WaitForDevice();
    bool Pause (double milliseconds);
    int UploadFirst();
    int UploadSecond();
    int OpenFirst();
    int SendChunk (uint16_t request, size_t image, size_t offset, size_t length);
    bool Exchange (uint8_t command, uint16_t p2, bool withRandomBytes);

    const Firmware firmware;
    UsbPlace place;
    const Host host;

    std::unique_ptr<CtrlContext> device;
    uint32_t deviceCode = 0;
    BootProtocol::Opening opening;
    CtrlFrame latestAnswer;
    juce::Random random;
};
