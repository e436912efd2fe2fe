#include "devices/link/FirmwareUpdate.h"

#include "core/Aes.h"
#include "core/Clock.h"

using namespace BootProtocol;

static juce::String failed (const juce::String& step)
{
    return "Firmware update failed unexpectedly! (" + step + ")\n\nPlease try again.";
}

static const juce::String succeeded = "Firmware update SUCCESS!";

FirmwareUpdate::FirmwareUpdate (Firmware newFirmware, UsbPlace usbPlace, Host updateHost)
    : firmware (std::move (newFirmware)), place (usbPlace), host (std::move (updateHost))
{
    random.setSeedRandomly();
}

FirmwareUpdate::Result FirmwareUpdate::Run()
{
    const auto text = Update();
    device = nullptr;
    return {text == succeeded, text};
}

/** The numbers tell the maker where it ended. */
juce::String FirmwareUpdate::Update()
{
    if (! Reopen())
    {
        if (deviceCode == CtrlFirstGeneration)
            return "Cirra (v1) controller version is incorrect!\n\nUpdate controller to latest version first.";
        return IsCtrlModel (deviceCode) ? "Cirra (v2) controller is unavailable!" : "USB controller not found!";
    }
    if (device->Serial == 0)
        return "Controller with serial 0 is not supported!";
    if (deviceCode != CtrlFirstGeneration && ! IsCtrlModel (deviceCode))
        return "USB controller not valid for update!";
    place.bus = device->UsbBus; // where it comes back after each restart
    place.ports = device->UsbPorts;
    const bool first = deviceCode == CtrlFirstGeneration;
    if (! host.confirm (juce::String ("USB Controller ") + (first ? "v1" : "v2") + " with serial number " +
                        juce::String (device->Serial) + " will be updated.\n\nDo not disconnect power or USB cable."))
        return "Firmware update canceled!";

    if (first)
    {
        if (const int step = UploadFirst())
            return failed ("1." + juce::String (step));
        if (! WaitForDevice())
            return failed ("2");
    }
    if (! IsCtrlModel (deviceCode))
        return failed ("3");

    if (! device->BootLoader)
    {
        if (! Restart (firmware.guards[0], firmware.guards[1]))
            return failed ("5");
        if (! WaitForDevice())
            return failed ("6");
        if (! IsCtrlModel (deviceCode))
            return failed ("7");
        if (! device->BootLoader)
            return failed ("8");
    }
    if (const int step = UploadSecond())
        return failed ("9." + juce::String (step));

    if (! Restart (0, 0))
        return failed ("11");
    if (! WaitForDevice())
        return failed ("12");
    if (! IsCtrlModel (deviceCode))
        return failed ("13");
    if (device->BootLoader)
        return failed ("14");
    return Exchange (CtrlCommand::Read, CtrlCommand::ReadChipInfo, false) ? succeeded : failed ("16");
}

// ---- The device ----

bool FirmwareUpdate::Reopen()
{
    device = nullptr;
    device = host.open (place, deviceCode);
    return device != nullptr;
}

bool FirmwareUpdate::Restart (uint16_t first, uint16_t second)
{
    ctrlRequestInit (*device, CtrlCommand::Restart, first, second);
    return ctrlTransact (*device) == CtrlAccepted;
}

bool FirmwareUpdate::WaitForDevice()
{
    constexpr int attempts = 60;
    device = nullptr;
    for (int i = 1; i <= attempts; ++i)
    {
        host.setProgress (i / double (attempts));
        if (! Pause (1000.0))
            return false;
        if (Reopen())
            return true;
    }
    return false;
}

/** False when the update must end. */
bool FirmwareUpdate::Pause (double milliseconds)
{
    for (const double end = Clock::Milliseconds() + milliseconds; Clock::Milliseconds() < end && ! host.mustStop();)
        Clock::Sleep (std::min (10.0, milliseconds));
    return ! host.mustStop();
}

/** Random bytes before which the request's own are written. */
static void fillRandomly (CtrlFrame& request, juce::Random& random)
{
    random.fillBitsRandomly (request.payload, sizeof (request.payload));
}

bool FirmwareUpdate::Exchange (uint8_t command, uint16_t p2, bool withRandomBytes)
{
    ctrlRequestInit (*device, command, 0, p2);
    if (withRandomBytes)
        fillRandomly (device->Request, random);
    if (ctrlTransact (*device) != CtrlAccepted)
        return false;
    latestAnswer = device->Response;
    return true;
}

/** 0, or the step that failed. */
int FirmwareUpdate::SendChunk (uint16_t number, size_t image, size_t offset, size_t length)
{
    constexpr int refused = 20;
    const bool first = number == firstData;
    std::array<uint8_t, chunkSize> chunk;
    random.fillBitsRandomly (chunk.data(), chunk.size());
    std::copy_n (firmware.images[image].data() + offset, length, chunk.data());

    ctrlRequestInit (*device, first ? CtrlCommand::FirstBootLoader : CtrlCommand::BootLoader, 0, number);
    auto& request = device->Request;
    fillRandomly (request, random);
    ChunkTail tail;
    tail.crc = crc32 (chunk.data(), chunkSize);
    tail.length = uint8_t (length);
    tail.image = uint8_t (image);
    tail.check = checkOf (Firmware::addresses[image] + uint32_t (offset));
    tail.isLast = offset + length == firmware.images[image].size();
    putValue (request, tailPlace, tail);
    aesEncryptBuffer (makeKey (firmware.keys, latestAnswer, opening).data(), chunk.data(), chunkSize,
                      request.payload + chunkPlace (request));
    if (ctrlTransact (*device) != CtrlAccepted)
        return first ? 12 : 13;
    latestAnswer = device->Response;
    return (latestAnswer.payload[flagsPlace] & Acknowledged) != 0 ? 0 : refused;
}

// ---- The first generation gets what makes it one of the second ----

int FirmwareUpdate::OpenFirst()
{
    constexpr double settling = 10.0; // ms; the device wants to be opened anew for each step
    if (! Reopen())
        return 2;
    if (! Exchange (CtrlCommand::FirstBootLoader, firstHello, false))
        return 3;
    if (! Pause (settling) || ! Reopen())
        return 4;
    if (! Exchange (CtrlCommand::FirstBootLoader, firstOpen, false))
        return 5;
    opening = getValue<Opening> (latestAnswer, openingPlace (latestAnswer));
    if (opening.serial != device->Serial)
        return 6;
    if (! Pause (settling) || ! Reopen())
        return 7;
    if (! Exchange (CtrlCommand::FirstBootLoader, firstReady, true))
        return 8;

    const auto answer = getValue<Opening> (latestAnswer, openingPlace (latestAnswer));
    if (answer.ready == 0)
        return 19;
    for (int i = 3; i >= 0; --i)
        if (answer.words[i] != opening.words[i])
            return 15 + i;
    return answer.serial == opening.serial ? 0 : 14;
}

int FirmwareUpdate::UploadFirst()
{
    if (const int step = OpenFirst())
        return step;
    const size_t size = firmware.images[0].size();
    for (size_t offset = 0; offset < size; offset += chunkSize)
    {
        host.setProgress (double (offset) / double (size));
        if (const int step = SendChunk (firstData, 0, offset, std::min (chunkSize, size - offset)))
            return step;
        if ((latestAnswer.payload[flagsPlace] & Finished) != 0)
            return Pause (1000.0) ? 0 : 13;
        if (! Pause (1.0))
            break;
    }
    return 13;
}

// ---- The second generation ----

int FirmwareUpdate::UploadSecond()
{
    device->RequestTimeout = device->ResponseTimeout = 100;
    if (! Exchange (CtrlCommand::Read, CtrlCommand::ReadChipInfo, false))
        return 5;
    const auto chip = getValue<CtrlChipInfo> (latestAnswer, 0);

    // A few requests that mean nothing.
    for (int i = 5 + random.nextInt (5); i > 0; --i)
    {
        const auto number = uint16_t (random.nextInt (256));
        const bool means =
            number == data || number == unknown || number == open || number == CtrlCommand::revertToFirstGeneration;
        if (! means && ! Exchange (CtrlCommand::BootLoader, number, false))
            return 7;
    }

    if (! Exchange (CtrlCommand::BootLoader, open, false))
        return 9;
    opening = getValue<Opening> (latestAnswer, openingPlace (latestAnswer));
    if (! std::equal (opening.words, opening.words + 4, chip.ChipId))
        return 19;
    if (opening.versionMain != device->VersionMain)
        return 18;
    if (opening.versionBoot != device->VersionBoot)
        return 17;
    if (opening.serial != device->Serial)
        return 16;
    if (opening.ready == 0)
        return 15;

    constexpr size_t firstChunk = 16;
    double total = 0.0, sent = 0.0;
    for (const auto& image : firmware.images)
        total += double ((image.size() + chunkSize - 1) / chunkSize * chunkSize);
    for (size_t image = 0; image < firmware.images.size(); ++image)
    {
        const size_t size = firmware.images[image].size();
        for (size_t offset = 0, length = 0; offset < size; offset += length)
        {
            length = std::min (offset == 0 ? firstChunk : chunkSize, size - offset);
            host.setProgress (sent / total);
            if (const int step = SendChunk (data, image, offset, length))
                return step;
            sent += double (length);
            if (! Pause (1.0))
                return 14;
        }
    }
    return 0;
}
