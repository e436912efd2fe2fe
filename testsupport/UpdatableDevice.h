/*
 * Plays the device's side of a firmware update in memory. Answer takes a request frame and fills
 * in the reply: chip data for a read, a mode change for a restart, an opening for other requests,
 * and for data chunks the verdict of Take. Take decrypts a chunk with a key that depends on the
 * reply before it, so requests have to come in the order of the protocol. Accepted bytes gather in
 * received, one vector for an image.
 */
#pragma once

#include "core/Aes.h"
#include "devices/link/FirmwareFile.h"

inline Firmware makeFirmware()
{
    Firmware firmware;
    firmware.guards[0] = 0x1234;
    firmware.guards[1] = 0x4321;
    // One running counter fills keys and images, so the content is the same in each run. Key bytes
    // begin 7, 14, 21 and wrap at 256: 252 is followed by 3.
    uint8_t next = 0;
    for (auto& key : firmware.keys)
        for (auto& byte : key)
            byte = next += 7;
    // The images differ in length: 300, 556, 812 bytes and so on.
    size_t size = 300;
    for (auto& image : firmware.images)
    {
        image.resize (size);
        for (auto& byte : image)
            byte = next += 3;
        size += 256;
    }
    return firmware;
}

/** A device that can be written to, with the other side of the boot loader's protocol. */
struct UpdatableDevice
{
    enum Mode
    {
        FirstGeneration,
        Running,
        Booting
    };

    Firmware firmware = makeFirmware();
    Mode mode = Running;
    CtrlChipInfo chip;
    // Told in the opening, apart from the serial in chip, so a test can make the two disagree.
    uint32_t openingSerial = 77;
    int absent = 0;          // openings that fail after a restart
    int chunksLeft = 100000; // then it is unplugged
    std::array<std::vector<uint8_t>, 4> received;
    CtrlFrame latest;
    // The fixed seed makes the filler bytes in the answers repeatable.
    juce::Random random{1};

    UpdatableDevice()
    {
        chip.Info.SubType = CtrlCirra;
        chip.Info.Serial = 77;
        chip.Info.VersionMain = chip.VersionMain = 20200101;
        chip.VersionBoot = 5;
        for (uint32_t i = 0; i < 4; ++i)
            chip.ChipId[i] = 0x1111 * (i + 1);
    }

    bool Answer (const CtrlFrame& request, CtrlFrame& answer)
    {
        if (chunksLeft <= 0)
            return false;
        answer = {};
        answer.code = CtrlFrame::Accepted;
        answer.command = request.command;
        answer.id = request.id;
        answer.checksum = answer.CalcChecksum();
        random.fillBitsRandomly (answer.payload, sizeof (answer.payload));
        // Clears the random byte put there just before, which could otherwise pass for an
        // acknowledgement.
        answer.payload[BootProtocol::flagsPlace] = 0;
        BootProtocol::Opening opening;
        std::copy_n (chip.ChipId, 4, opening.words);
        opening.versionMain = chip.VersionMain;
        opening.versionBoot = chip.VersionBoot;
        opening.serial = openingSerial;
        opening.ready = 1;

        if (request.command == CtrlCommand::Read)
            putValue (answer, 0, chip);
        else if (request.command == CtrlCommand::Restart)
        {
            // Both guards have to match for the boot loader; any other restart leads back to
            // Running.
            mode = request.p1 == firmware.guards[0] && request.p2 == firmware.guards[1] ? Booting : Running;
            absent = 2;
        }
        else if (request.p2 == BootProtocol::data || request.p2 == BootProtocol::firstData)
        {
            --chunksLeft;
            answer.payload[BootProtocol::flagsPlace] = Take (request, opening);
        }
        else
            putValue (answer, BootProtocol::openingPlace (answer), opening);
        // Stored only now, because Take needs the previous answer for its key.
        latest = answer;
        return true;
    }

    uint8_t Take (const CtrlFrame& request, const BootProtocol::Opening& opening)
    {
        const auto tail = getValue<BootProtocol::ChunkTail> (request, BootProtocol::tailPlace);
        uint8_t chunk[BootProtocol::chunkSize];
        aesDecryptBuffer (BootProtocol::makeKey (firmware.keys, latest, opening).data(),
                          request.payload + BootProtocol::chunkPlace (request), BootProtocol::chunkSize, chunk);
        auto& image = received[tail.image & 3];
        // The check covers the address where the next byte belongs. After 512 accepted bytes that
        // is the image's start plus 512, so a repeated or skipped chunk does not match and is
        // refused with 0.
        if (crc32 (chunk, BootProtocol::chunkSize) != tail.crc ||
            tail.check != BootProtocol::checkOf (Firmware::addresses[tail.image] + uint32_t (image.size())))
            return 0;
        // A length of 0 stands for a full chunk.
        image.insert (image.end(), chunk, chunk + (tail.length == 0 ? BootProtocol::chunkSize : tail.length));
        if (request.p2 != BootProtocol::firstData || tail.isLast == 0)
            return BootProtocol::Acknowledged;
        mode = Booting;
        absent = 2;
        // Empties all four images, so a test must compare them before the final chunk.
        received = {};
        return BootProtocol::Acknowledged | BootProtocol::Finished;
    }
};
