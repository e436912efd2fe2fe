#pragma once

#include "testsupport/FakeNetwork.h"

#include <memory>
#include <string>

/** Puts a device on an emulated USB port, below the real USB library. */
class FakeUsb
{
public:
    /** What it says of itself. */
    struct Identity
    {
        uint16_t vendorId, productId;
        std::string serialText;
        uint8_t endpoint = 1; // for both directions
        uint16_t packetSize = 512;
        uint8_t subclass = 0;
        std::vector<uint8_t> configuration = {}; // its text, as it is; none: the serial text
    };

    FakeUsb (const Identity& identity, FrameAnswerer answer);
    /** The maker's own. serialText begins with its model. */
    FakeUsb (FakeDevice& device, const std::string& serialText);
    ~FakeUsb();
    /** It comes back as something else. */
    void SetSerialText (const std::string& serialText);
    /** From now on, no frame gets through in either direction for this time. */
    void Disturb (double milliseconds);

private:
    struct Bed;
    std::unique_ptr<Bed> bed;
};
