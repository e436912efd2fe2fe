/*
 * Opens a sound file for the toolkit through a stream that leaves out what playing doesn't need.
 * FindSamples walks the chunks once and gathers the file's head, the format and the header of the
 * samples in memory; read then serves that head first and the samples straight from the disk
 * behind it. openSound picks the format by the file's extension and checks the finished reader's
 * figures once more.
 */
#include "sound/SoundFile.h"

namespace
{
// A WAV or AIFF file as the toolkit's readers get to see it: what its samples are, then the samples. They believe whatever
// markers, texts and the like claim to hold. Other formats as they are.
class SoundStream : public juce::InputStream
{
public:
    explicit SoundStream (const juce::File& path) : file (path) { isSound = file.openedOk() && FindSamples(); }
    bool IsSound() const { return isSound; }

    juce::int64 getTotalLength() override { return HeadLength() + length; }
    bool isExhausted() override { return position >= getTotalLength(); }
    juce::int64 getPosition() override { return position; }
    bool setPosition (juce::int64 place) override
    {
        position = std::max<juce::int64> (0, place);
        return true;
    }
    int read (void* target, int bytes) override
    {
        // A read stops at the border between head and samples. With a head of 44 bytes, 100 bytes
        // asked for at position 40 give 4, and the next read begins with the first sample byte.
        // Beyond the end the count is 0.
        int count =
            int (juce::jlimit<juce::int64> (0, bytes, (position < HeadLength() ? HeadLength() : getTotalLength()) - position));
        if (position < HeadLength())
            head.copyTo (target, int (position), size_t (count));
        else
            count = file.setPosition (samples + position - HeadLength()) ? file.read (target, count) : 0;
        position += count;
        return count;
    }

private:
    juce::int64 HeadLength() const { return juce::int64 (head.getSize()); }
    static std::string_view NameOf (const juce::MemoryBlock& chunk)
    {
        return {chunk.begin(), std::min<size_t> (4, chunk.getSize())};
    }

    bool FindSamples()
    {
        constexpr int fileHead = 12, chunkHead = 8, mostChunks = 1000;
        constexpr juce::int64 longestFormat = 1000;
        length = file.getTotalLength();
        file.readIntoMemoryBlock (head, fileHead);
        const bool isAiff = NameOf (head) == "FORM";
        if (! isAiff && NameOf (head) != "RIFF" && NameOf (head) != "RF64")
        {
            // With an empty head and samples at 0, positions in the stream are positions in the
            // file, which passes through unchanged.
            head.reset();
            return true;
        }

        juce::MemoryBlock samplesHead;
        juce::int64 longSize = 0; // of samples that a usual header has no room for
        bool hasFormat = false;
        // Format and samples may come in either order. A place of 0 means that no samples were
        // found, since a chunk's content can't begin before byte 20.
        for (int i = 0; i < mostChunks && ! (hasFormat && samples > 0); ++i)
        {
            juce::MemoryBlock chunk;
            if (file.readIntoMemoryBlock (chunk, chunkHead) < chunkHead)
                return false;
            // A copy, because reading the content below appends to the chunk and may move the
            // memory that NameOf points into.
            const std::string name (NameOf (chunk));
            const auto* sizeField = chunk.begin() + 4;
            const juce::int64 size =
                isAiff ? juce::ByteOrder::bigEndianInt (sizeField) : juce::ByteOrder::littleEndianInt (sizeField);
            // Chunks are padded to an even length: a size of 5 puts the next one 6 bytes on.
            const auto begin = file.getPosition(), next = begin + size + (size & 1);
            if (name == (isAiff ? "SSND" : "data"))
            {
                samplesHead = chunk;
                samples = begin;
                // Never more than the file holds: a size of 1000 with 600 bytes left gives 600. A
                // size from a ds64 chunk counts only if that chunk came first.
                length = juce::jlimit<juce::int64> (0, file.getTotalLength() - begin, longSize > 0 ? longSize : size);
            }
            else if (name == (isAiff ? "COMM" : "fmt ") || name == "ds64")
            {
                // The size is tested before reading, so a false one can't claim much memory. The
                // padding byte is read and kept too, so that the next header in the head stays in
                // its place.
                if (size > longestFormat || file.readIntoMemoryBlock (chunk, next - begin) < size_t (next - begin))
                    return false;
                if (name == "ds64")
                    longSize = size >= 16 ? juce::int64 (juce::ByteOrder::littleEndianInt64 (chunk.begin() + chunkHead + 8)) : 0;
                else if (! IsPlayable (chunk.begin() + chunkHead, size, isAiff))
                    return false;
                hasFormat = hasFormat || name != "ds64";
                head.append (chunk.getData(), chunk.getSize());
            }
            file.setPosition (next);
        }
        // Must come last, as the stream continues with the samples right behind the head.
        head.append (samplesHead.getData(), samplesHead.getSize());
        return hasFormat && samples > 0;
    }

    // Checked here, as the toolkit's reader calculates with these numbers at once.
    static bool IsPlayable (const char* format, juce::int64 size, bool isAiff)
    {
        constexpr int mostChannels = 8, mostBits = 32;
        // The fields read below end within these sizes, the last one at byte 16 of a WAV format.
        // Of the sample sizes 8, 16, 24 and 32 bits pass, while 0 and 12 fail.
        if (size < (isAiff ? 18 : 16))
            return false;
        const int channels = isAiff ? juce::ByteOrder::bigEndianShort (format) : juce::ByteOrder::littleEndianShort (format + 2);
        const int bits = isAiff ? juce::ByteOrder::bigEndianShort (format + 6) : juce::ByteOrder::littleEndianShort (format + 14);
        return channels > 0 && channels <= mostChannels && bits > 0 && bits <= mostBits && bits % 8 == 0;
    }

    juce::FileInputStream file;
    juce::MemoryBlock head;
    juce::int64 samples = 0, length = 0, position = 0; // the samples' place in the file and their bytes; the reader's place
    bool isSound = false;
};
}

std::unique_ptr<juce::AudioFormatReader> openSound (const juce::File& file, const juce::AudioFormatManager& formats)
{
    auto* format = formats.findFormatForFileExtension (file.getFileExtension());
    auto stream = std::make_unique<SoundStream> (file);
    if (format == nullptr || ! stream->IsSound())
        return nullptr;
    // From here the reader owns the stream; the true has the toolkit delete it when no reader can
    // be made.
    std::unique_ptr<juce::AudioFormatReader> reader (format->createReaderFor (stream.release(), true));
    constexpr double highestRate = 768000.0;
    constexpr unsigned mostChannels = 8;
    // This also covers formats that FindSamples passed through unchecked. A rate that is not a
    // number fails the first comparison, and a sound without samples gives null.
    const bool isPlayable = reader != nullptr && reader->sampleRate > 0.0 && reader->sampleRate <= highestRate &&
                            reader->numChannels > 0 && reader->numChannels <= mostChannels && reader->lengthInSamples > 0;
    return isPlayable ? std::move (reader) : nullptr;
}
