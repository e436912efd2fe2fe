/*
 * Finds out over USB whether an opened PoKeys device is a motion controller, and which.
 * probePoKeys() claims an interface, asks for the identity, compares it with the serial text read
 * before and then asks for the id of the chip. All questions go through ask(), which numbers them,
 * so that an answer can be matched to its question. The record's serialText must be filled in
 * before the call.
 */
#include "devices/discovery/PoKeysProbe.h"

#include "core/Clock.h"
#include "devices/pokeys/PkFrame.h"

#include <libusb-1.0/libusb.h>

namespace
{
constexpr unsigned patience = 10; // ms

bool claim (libusb_device_handle* handle)
{
    constexpr int fullSpeedInterface = 3;
    const int speed = libusb_get_device_speed (libusb_get_device (handle));
    if (speed != LIBUSB_SPEED_FULL && speed != LIBUSB_SPEED_HIGH)
        return false;
    // At full speed interface 3 is tried first, and interface 0 only if there is no 3. High speed
    // starts as "not found" and so goes straight to 0. An interface that is busy gives another
    // error and ends the attempt.
    int result = speed == LIBUSB_SPEED_FULL ? libusb_claim_interface (handle, fullSpeedInterface) : LIBUSB_ERROR_NOT_FOUND;
    if (result == LIBUSB_ERROR_NOT_FOUND)
        result = libusb_claim_interface (handle, 0);
    return result == 0;
}

bool transfer (libusb_device_handle* handle, uint8_t endpoint, PkFrame& frame, int& result)
{
    int length = 0;
    result = libusb_bulk_transfer (handle, endpoint, frame.bytes.data(), int (frame.bytes.size()), &length, patience);
    // Only a whole frame counts. A short one returns false with result 0, which lets ask() read
    // on.
    return result == 0 && length == int (frame.bytes.size());
}

// The caller keeps id from one question to the next. It also rises with each repeat, so a late
// answer to an earlier question doesn't match.
bool ask (libusb_device_handle* handle, uint8_t& id, uint8_t command, PkFrame& answer)
{
    constexpr int sends = 2, reads = 10;
    for (int send = 0; send < sends; ++send)
    {
        PkFrame request;
        request[PkFrame::Command] = command;
        int result = 0;
        pkSeal (request, ++id);
        if (! transfer (handle, PkUsb::outEndpoint, request, result))
            return false;
        // A timeout or a frame that doesn't fit leads to another read, any other error to the next
        // send. A silent device costs about 2 * 10 * 10 ms = 200 ms.
        for (int read = 0; read < reads && (result == 0 || result == LIBUSB_ERROR_TIMEOUT); ++read)
            if (transfer (handle, PkUsb::inEndpoint, answer, result) && pkIsAnswer (answer, id))
                return true;
    }
    return false;
}

bool askForIdentity (libusb_device_handle* handle, uint8_t& id, PkFrame& answer)
{
    constexpr int attempts = 2;
    constexpr double pause = 100; // ms
    for (int i = 0; i < attempts; ++i)
    {
        if (i > 0)
            Clock::Sleep (pause);
        // No answer at all ends the matter. Only an answer without the "PKEx" mark is worth a
        // second attempt after a pause.
        if (! ask (handle, id, 0x00, answer))
            return false;
        if (std::memcmp (answer.bytes.data() + PkFrame::Payload, "PKEx", 4) == 0)
            return true;
    }
    return false;
}
}

bool probePoKeys (libusb_device_handle* handle, ControllerInfo& record)
{
    constexpr size_t serialPlace = 12, typePlace = 18;
    uint8_t id = 0;
    PkFrame answer;
    if (! claim (handle) || ! askForIdentity (handle, id, answer))
        return false;

    const juce::String text (record.serialText);
    // The number behind the last dot, or 0 if there is none. It is written before the checks, so
    // the record is partly changed even when the probe fails.
    record.serialNumber = text.fromLastOccurrenceOf (".", false, false).getIntValue();
    int32_t serial;
    answer.Get (serialPlace, serial);
    const auto type = answer[typePlace];
    // The descriptor text and the device's own answer must name the same serial number.
    if (serial != record.serialNumber || (type != Pk57Cnc && type != Pk57CncDb25))
        return false;
    record.model = type == Pk57Cnc ? DeviceModel::PoKeys57CNC : DeviceModel::PoKeys57CNCdb25;
    record.deviceVersion = pkVersion (answer[PkFrame::Parameters + 2], answer[PkFrame::Parameters + 3]);
    // Overwrites answer, so type and version have to be taken from the first one before this.
    if (! ask (handle, id, 0x04, answer))
        return false;
    answer.Get (PkFrame::Payload, record.uniqueId);
    return true;
}
