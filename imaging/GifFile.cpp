/*
 * Decodes the first picture of a GIF. readGif() checks the signature, reads the common palette and
 * walks through the blocks; an extension may name a transparent index, and the first picture block
 * ends the walk. readPixels() then lays the picture's own palette over the common one and places
 * the indexes that Indexes unpacks from LZW codes. If the codes end too early, the result is an
 * empty image, not part of one.
 */
#include "imaging/GifFile.h"

#include "imaging/PictureFile.h"

#include <array>
#include <vector>

namespace
{
constexpr int maxCodes = 4096, none = -1;

// Reads the codes of a picture, which lie in blocks of up to 255 bytes, and gives the colour indexes that they stand for.
class Indexes
{
public:
    Indexes (juce::InputStream& stream, int bits) : in (stream), clear (1 << bits) { Reset(); }

    // none: the picture ends here, or is damaged.
    int Next()
    {
        if (pending.empty() && ! ReadCode())
            return none;
        const int index = pending.back();
        pending.pop_back();
        return index;
    }

private:
    struct Entry
    {
        int before; // the code of all but the last index
        int last;
    };

    // Codes below `clear` are plain indexes, `clear` itself empties the table and clear + 1 ends
    // the picture, so new entries begin at clear + 2: with 2 bits, at 6.
    void Reset()
    {
        entries.resize (size_t (clear + 2));
        previous = none;
    }

    // Each code adds one to the table: what the code before it stands for, and the first index of this one.
    bool ReadCode()
    {
        int code = ReadBits();
        for (; code == clear; code = ReadBits())
            Reset();
        const int known = int (entries.size());
        // A code may at most name the entry that is about to be made, and this only with a code
        // before it. After a reset just plain indexes pass, so the walk below never meets the two
        // reserved entries.
        if (code == none || code == clear + 1 || code > known || (code == known && previous == none))
            return false;

        const bool addsItself = code == known;
        for (int part = addsItself ? previous : code; part != none;)
        {
            const bool single = part < clear;
            pending.push_back (single ? part : entries[size_t (part)].last);
            part = single ? none : entries[size_t (part)].before;
        }
        // The entry about to be made is the previous text and its own first index again: after 1 2
        // it is 1 2 1. `pending` runs backwards, so the addition goes to its front.
        const int first = pending.back();
        if (addsItself)
            pending.insert (pending.begin(), first);
        // A full table stays as it is until the next `clear`.
        if (previous != none && known < maxCodes)
            entries.push_back ({previous, first});
        previous = code;
        return true;
    }

    int ReadBits()
    {
        // Codes are as wide as the number of the next entry needs: 3 bits up to 7 entries, 4 from
        // 8 on, never more than 12.
        int size = 3;
        while (size < 12 && 1 << size <= int (entries.size()))
            ++size;
        for (; bitCount < size; bitCount += 8)
        {
            // Bits left over carry on into the next block. A block of length 0 ends the data.
            if (blockLeft == 0)
                blockLeft = uint8_t (in.readByte());
            if (blockLeft == 0 || in.isExhausted())
                return none;
            bits |= uint32_t (uint8_t (in.readByte())) << bitCount;
            --blockLeft;
        }
        const int code = int (bits & ((1u << size) - 1));
        bits >>= size;
        bitCount -= size;
        return code;
    }

    juce::InputStream& in;
    const int clear;
    std::vector<Entry> entries; // those below `clear` stand for themselves
    int previous = none;
    std::vector<int> pending; // the last one comes first
    uint32_t bits = 0;
    int bitCount = 0, blockLeft = 0;
};

using Palette = std::array<juce::PixelARGB, 256>;

void readPalette (juce::InputStream& in, int flags, Palette& palette)
{
    if ((flags & 0x80) == 0)
        return;
    // 2 to 256 colours; entries beyond them keep what they had.
    for (int i = 0; i < 2 << (flags & 7); ++i)
    {
        uint8_t rgb[3] = {};
        in.read (rgb, 3);
        palette[size_t (i)].setARGB (255, rgb[0], rgb[1], rgb[2]);
    }
}

// Only one kind says something about the picture: which index is transparent.
void readExtension (juce::InputStream& in, int& transparent)
{
    const int kind = uint8_t (in.readByte());
    // Blocks of other kinds are read and ignored. JUCE reads 0 at the end of a stream, so a file
    // that is cut off ends the loop too.
    while (const int size = uint8_t (in.readByte()))
    {
        uint8_t block[255] = {};
        in.read (block, size);
        if (kind == 0xf9 && (block[0] & 1) != 0)
            transparent = block[3];
    }
}

juce::Image readPixels (juce::InputStream& in, Palette& palette, int transparent, double mostPixels)
{
    in.skipNextBytes (4); // its place on the screen
    const int width = uint16_t (in.readShort()), height = uint16_t (in.readShort());
    const int flags = uint8_t (in.readByte());
    readPalette (in, flags, palette);
    // Has to follow readPalette(), which could overwrite this entry.
    if (transparent != none)
        palette[size_t (transparent)].setARGB (0, 0, 0, 0);

    const int bits = uint8_t (in.readByte());
    const auto image = makePicture (transparent != none ? juce::Image::ARGB : juce::Image::RGB, width, height, mostPixels);
    // Up to 8 bits keep each index below 256, the size of the palette.
    if (bits < 2 || bits > 8 || ! image.isValid())
        return {};

    juce::Image::BitmapData bitmap (image, juce::Image::BitmapData::writeOnly);
    Indexes indexes (in, bits);
    struct Rows
    {
        int first, step;
    };
    // Interlaced rows come in four rounds: of 10 rows, 0 and 8, then 4, then 2 and 6, then the odd
    // ones.
    const std::vector<Rows> order =
        (flags & 0x40) != 0 ? std::vector<Rows>{{0, 8}, {4, 8}, {2, 4}, {1, 2}} : std::vector<Rows>{{0, 1}};
    for (const auto& rows : order)
        for (int y = rows.first; y < height; y += rows.step)
            for (int x = 0; x < width; ++x)
            {
                const int index = indexes.Next();
                if (index == none)
                    return {};
                const auto colour = palette[size_t (index)];
                if (transparent != none)
                    reinterpret_cast<juce::PixelARGB*> (bitmap.getPixelPointer (x, y))->set (colour);
                else
                    reinterpret_cast<juce::PixelRGB*> (bitmap.getPixelPointer (x, y))->set (colour);
            }
    return image;
}
}

juce::Image readGif (const juce::MemoryBlock& file, double mostPixels)
{
    juce::MemoryInputStream in (file, false);
    char signature[6] = {};
    in.read (signature, 6);
    if (std::string_view (signature, 3) != "GIF")
        return {};
    in.skipNextBytes (4);
    Palette palette;
    palette.fill (juce::PixelARGB (255, 0, 0, 0));
    const int flags = uint8_t (in.readByte());
    in.skipNextBytes (2);
    readPalette (in, flags, palette);

    for (int transparent = none; ! in.isExhausted();)
        switch (in.readByte())
        {
            case '!': readExtension (in, transparent); break;
            case ',': return readPixels (in, palette, transparent, mostPixels);
            case ';': return {};
            default: break;
        }
    return {};
}
