#pragma once

#include "devices/link/BootProtocol.h"

#include <juce_core/juce_core.h>

/**
    What is written into controllers, as the file beside the program holds it, lowest byte first:

        0        8                       12            524          540...   last 4
        mark     two guard words of 16   16 keys of    four sizes   images   CRC-32 of everything
                 bits                    32 bytes      of 32 bits            before it
*/
struct Firmware
{
    uint16_t guards[2] = {}; // parameters of a restart into the boot loader
    BootProtocol::Keys keys{};
    std::array<std::vector<uint8_t>, 4> images;

    static constexpr uint32_t addresses[4] = {0x1B060000, 0x1A020000, 0x1B000000, 0x1B070000};

    static juce::File GetFile();
    /** False when the file is not whole. */
    bool Read (const juce::File& file);
    juce::MemoryBlock Write() const;
};
