#pragma once

#include "testsupport/FakeDevice.h"

#include <memory>
#include <string>

/** Puts a device on an emulated USB port, below the real USB library. */
class FakeUsb
{
public:
    /** serialText: how the device names itself, its model in front. */
    FakeUsb (FakeDevice& device, const std::string& serialText);
    ~FakeUsb();

private:
    struct Bed;
    std::unique_ptr<Bed> bed;
};
