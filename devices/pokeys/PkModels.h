#pragma once

#include <cstdint>
#include <vector>

/** What a type of device has. */
struct PkModel
{
    enum Ability : uint32_t
    {
        CanAnalogRead = 1,
        CanPinTablesC = 2,
        CanPinTablesD7 = 4,
        CanCounters = 8,
        CanWord38 = 16,
        HasNetSettings = 32,
        HasOption8F = 64
    };

    uint8_t deviceType = 0;
    const char* typeName = "";
    uint32_t typeMask = 0;
    uint32_t pinCount = 0, pwmCount = 0, encoderCount = 0, bytesDALength = 0;
    uint32_t abilities = 0;

    bool Can (Ability ability) const { return (abilities & ability) != 0; }
};

/** By the type that the device tells. */
PkModel pkModelOfType (uint8_t type);
/** Older devices tell a short serial number and a version only. */
PkModel pkModelOfSerial (uint32_t serial, uint8_t version, bool onNetwork);

/** The pin of each PWM channel, from 1. */
std::vector<uint8_t> pkPwmPins (const PkModel& model);

// Pins by index, from 0.
bool pkPinCounterCapable (uint32_t typeMask, uint32_t pin);
/** kind: a function of pins, 1 to 18, as the devices number them. */
bool pkPinCapable (uint8_t type, uint32_t pin, int kind);
