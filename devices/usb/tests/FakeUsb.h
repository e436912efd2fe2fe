#pragma once

#include "testsupport/FakeDevice.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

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
    };
    /** To what it is sent; empty: none. */
    using Answer = std::function<std::vector<uint8_t> (const std::vector<uint8_t>& request)>;

    FakeUsb (const Identity& identity, Answer answer);
    /** The maker's own. serialText begins with its model. */
    FakeUsb (FakeDevice& device, const std::string& serialText);
    ~FakeUsb();

private:
    struct Bed;
    std::unique_ptr<Bed> bed;
};
