#include "devices/link/FirmwareFile.h"

static constexpr char mark[] = "KFWFILE1"; // without its final zero
static constexpr size_t markSize = sizeof (mark) - 1;
static constexpr size_t headSize = markSize + sizeof (Firmware::guards) + sizeof (Firmware::keys) + 4 * sizeof (uint32_t);

juce::File Firmware::GetFile()
{
    return juce::File::getSpecialLocation (juce::File::currentExecutableFile).getSiblingFile ("Controller.firmware");
}

bool Firmware::Read (const juce::File& file)
{
    juce::MemoryBlock block;
    file.loadFileAsData (block);
    const auto* bytes = static_cast<const uint8_t*> (block.getData());
    if (block.getSize() < headSize + sizeof (uint32_t) || std::memcmp (bytes, mark, markSize) != 0 ||
        ! crc32Check (bytes, (uint32_t) block.getSize()))
        return false;

    const auto* next = bytes + markSize;
    const auto take = [&next] (void* target, size_t size)
    {
        std::memcpy (target, next, size);
        next += size;
    };
    uint32_t sizes[4];
    take (guards, sizeof (guards));
    take (keys.data(), sizeof (keys));
    take (sizes, sizeof (sizes));
    uint64_t sum = headSize + sizeof (uint32_t);
    for (const auto size : sizes)
        sum += size;
    if (sum != block.getSize() || std::find (sizes, sizes + 4, 0u) != sizes + 4)
        return false;
    for (size_t i = 0; i < images.size(); ++i)
    {
        images[i].resize (sizes[i]);
        take (images[i].data(), sizes[i]);
    }
    return true;
}

juce::MemoryBlock Firmware::Write() const
{
    juce::MemoryBlock block (mark, markSize);
    block.append (guards, sizeof (guards));
    block.append (keys.data(), sizeof (keys));
    for (const auto& image : images)
    {
        const auto size = (uint32_t) image.size();
        block.append (&size, sizeof (size));
    }
    for (const auto& image : images)
        block.append (image.data(), image.size());
    const uint32_t crc = crc32 (static_cast<const uint8_t*> (block.getData()), (uint32_t) block.getSize());
    block.append (&crc, sizeof (crc));
    return block;
}
