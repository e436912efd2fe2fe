/*
 * Decodes a BMP held in memory into a picture. The header is read first, because it sets the size,
 * bit depth, palette and start of the pixels that the later steps need. Plain pixels are then
 * taken straight from the bytes, run-length ones through the stream, and both find colours and
 * flip rows the same way. A header or data that doesn't hold up gives an invalid picture.
 */
#include "imaging/BmpFile.h"

#include "core/Files.h"
#include "imaging/PictureFile.h"

using namespace ImgMath;

namespace
{
class Bmp
{
public:
    // The stream reads the caller's block without a copy, so the block must outlive this object.
    explicit Bmp (const juce::MemoryBlock& file) : bytes (static_cast<const uint8_t*> (file.getData())), in (file, false) {}

    ImageCls Read()
    {
        if (! ReadHeader())
            return {};
        // Palette entries that the file leaves out stay black, so they count as grey.
        const bool isGray =
            bits <= 8 && std::all_of (palette.begin(), palette.end(), [] (const RGB& c) { return c[0] == c[1] && c[1] == c[2]; });
        // Two bytes stand for 255 pixels at most.
        const int64_t size = in.getTotalLength();
        // Plain pixels are later read through a bare pointer, so this check is what keeps those
        // reads inside the file.
        if (compression == None ? first + GetRowSize() * height > size : width * height > size * 128)
            return {};
        ImageCls picture (int (width), int (height), isGray ? 1 : 3);
        if (! picture.IsValid() || (compression != None && ! ReadRuns (picture)))
            return {};
        for (int y = 0; compression == None && y < height; ++y)
            for (int x = 0; x < width; ++x)
                Set (picture, x, y, ColourAt (bytes + first + y * GetRowSize(), x));
        return picture;
    }

private:
    enum Compression
    {
        None,
        Runs8, // of pixels with 8 bits
        Runs4
    };

    bool ReadHeader()
    {
        constexpr int coreSize = 12, infoSize = 40, largestInfoSize = 64, fileHeaderSize = 14;
        if (in.readShort() != ('B' | 'M' << 8))
            return false;
        in.setPosition (10);
        first = uint32_t (in.readInt());
        const int headerSize = in.readInt();
        const bool isCore = headerSize == coreSize;
        if (! isCore && (headerSize < infoSize || headerSize > largestInfoSize))
            return false;
        // The short header has unsigned 16-bit sizes, so only the longer one can give a negative
        // height, which means top row first.
        width = isCore ? uint16_t (in.readShort()) : in.readInt();
        height = isCore ? uint16_t (in.readShort()) : in.readInt();
        in.readShort(); // planes
        bits = in.readShort();
        int colours = 0;
        if (! isCore)
        {
            compression = in.readInt();
            in.skipNextBytes (12); // sizes
            colours = in.readInt();
        }
        isTopDown = height < 0;
        // 64 bits hold even the smallest 32-bit height without its sign.
        height = std::abs (height);

        const bool isKnown = compression == None
                                 ? bits == 1 || bits == 4 || bits == 8 || bits == 16 || bits == 24 || bits == 32
                                 : ! isTopDown && ((compression == Runs8 && bits == 8) || (compression == Runs4 && bits == 4));
        if (! isKnown || width <= 0 || height == 0 || double (width) * double (height) > mostPicturePixels)
            return false;
        if (bits > 8)
            return true;
        if (colours < 0 || colours > 256)
            return false;
        in.setPosition (fileHeaderSize + headerSize);
        // No stated count means a full palette, such as 16 entries for 4 bits.
        for (int i = 0; i < (colours > 0 ? colours : 1 << bits); ++i)
        {
            // Entries are stored blue, green, red, and a fourth byte follows except after the
            // short header.
            for (const size_t channel : {2, 1, 0})
                palette[size_t (i)][channel] = uint8_t (in.readByte());
            if (! isCore)
                in.readByte();
        }
        return true;
    }

    // Rows are filled up to four bytes: 5 pixels of 24 bits are 120 bits, so 151 / 32 * 4 gives 16
    // bytes.
    int64_t GetRowSize() const { return (width * bits + 31) / 32 * 4; }

    void Set (ImageCls& picture, int64_t x, int64_t row, const RGB& colour) const
    {
        picture.SetPixelRGB (int (x), int (isTopDown ? row : height - 1 - row), colour);
    }

    RGB ColourAt (const uint8_t* row, int64_t x) const
    {
        // The leftmost pixel has the highest bits. With 4 bits, x = 3 is in byte 1, shifted by 8 -
        // 4 - 4 = 0: the lower half.
        if (bits <= 8)
            return palette[size_t (row[x * bits / 8] >> (8 - bits - x * bits % 8) & ((1 << bits) - 1))];
        const uint8_t* pixel = row + x * bits / 8;
        if (bits > 16)
            return {pixel[2], pixel[1], pixel[0]};
        const int value = pixel[0] | pixel[1] << 8;
        // Stretches 5 bits to the full range: 31 becomes 255, 16 becomes 131. The top bit of the
        // value isn't used.
        const auto channel = [value] (int shift) { return uint8_t ((value >> shift & 31) * 255 / 31); };
        return {channel (10), channel (5), channel (0)};
    }

    // Pairs of a count and what is repeated so often; a count of 0 is a command.
    bool ReadRuns (ImageCls& picture)
    {
        enum
        {
            EndOfRow,
            EndOfPicture,
            Skip
        };
        in.setPosition (first);
        for (int64_t x = 0, y = 0; y < height;)
        {
            if (in.getNumBytesRemaining() < 2)
                return false;
            int count = uint8_t (in.readByte());
            uint8_t indexes[256] = {uint8_t (in.readByte())};
            const int command = indexes[0];
            // With 4 bits the byte holds two indexes that take turns: count 5 and 0x12 give 1, 2,
            // 1, 2, 1.
            if (count > 0)
                std::fill_n (indexes, count, indexes[0]);
            else if (command == EndOfPicture)
                break;
            else if (command == EndOfRow || command == Skip)
            {
                x = command == Skip ? x + uint8_t (in.readByte()) : 0;
                y += command == Skip ? uint8_t (in.readByte()) : 1;
            }
            else // as many different ones, filled up to 16 bits
            {
                count = command;
                // Three pixels of 4 bits take 2 bytes, three of 8 bits take 4. The most, 255 of 8
                // bits, is 256 bytes and just fits the buffer.
                const int size = (count * bits + 15) / 16 * 2;
                if (in.read (indexes, size) != size)
                    return false;
            }
            // Pixels beyond the right edge are dropped, not wrapped into the next row; the outer
            // loop keeps y below the height.
            for (int i = 0; i < count; ++i, ++x)
                if (x < width)
                    Set (picture, x, y, ColourAt (indexes, i));
        }
        return true;
    }

    const uint8_t* bytes;
    juce::MemoryInputStream in;
    int64_t first = 0; // byte of the pixels
    int64_t width = 0, height = 0;
    int bits = 0, compression = None;
    bool isTopDown = false; // else the lowest row comes first
    std::array<RGB, 256> palette{};
};
}

ImageCls readBmp (const juce::File& file)
{
    juce::MemoryBlock bytes;
    return isRegularFile (file) && file.loadFileAsData (bytes) ? Bmp (bytes).Read() : ImageCls();
}
