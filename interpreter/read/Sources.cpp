/*
 * Keeps program texts and serves them as numbered lines and as a stream of bytes. SourceBuffer
 * takes a whole text through LoadFrom, which cuts it into blocks and has IndexLines note where
 * each line lies, so that GetView finds a line without a search. SourceLines collects appended
 * lines and puts a line feed after each when read as a stream. SourceCallback fetches lines from
 * its provider and offers no stream. The read position is held in the object, so SaveFile, which
 * rewinds and reads to the end, disturbs a reading that is under way.
 */
#include "interpreter/read/Sources.h"

#include "core/ReplaceFile.h"
#include "core/TextConvert.h"

#include <limits>
#include <new>
#include <stdexcept>

namespace Interpreter
{

namespace
{

constexpr size_t blockSize = 65535, maxBlocks = 65535; // offsets, lengths and block numbers fit 16 bits

bool IsLineEnd (char c)
{
    return c == '\n' || c == '\r';
}

// Caps a size that int can't hold, since a wrapped negative value would look like a failure.
int SizeResult (long size)
{
    return (int) std::min<long> (size, std::numeric_limits<int>::max());
}

} // namespace

int SourceCls::SaveFile (const std::wstring& path)
{
    FileReplacement file (wideToUtf8 (path));
    Seek (0);
    char buffer[4096];
    long total = 0;
    while (! IsEOF())
    {
        auto count = Read (buffer, sizeof (buffer));
        if (count == 0)
            break;
        file.Write ({buffer, count});
        total += (long) count;
    }
    return file.Commit() ? SizeResult (total) : -1;
}

int SourceCls::CopyLine (std::string_view line, char* buffer, int size)
{
    if (buffer == nullptr || size <= 0)
        return -1;
    // The ending zero needs room too: a line of 5 bytes fits a buffer of 6, not one of 5.
    if (line.size() >= (size_t) size)
    {
        buffer[0] = 0;
        return -1;
    }
    std::copy (line.begin(), line.end(), buffer); // an empty line may have no data at all
    buffer[line.size()] = 0;
    return (int) line.size();
}

// ---- SourceBuffer ----

void SourceBuffer::Clear()
{
    *this = SourceBuffer();
}

int SourceBuffer::LoadFile (const std::wstring& path)
{
    Clear();
    std::unique_ptr<FILE, int (*) (FILE*)> file (fopen (wideToUtf8 (path).c_str(), "rb"), fclose);
    if (file == nullptr)
        return -1;

    char mark[3];
    // After a mark the file stays at byte 3, so the mark doesn't enter the text. Otherwise, also
    // for a file under 3 bytes, reading starts over.
    bool hadMark = fread (mark, 1, 3, file.get()) == 3 && memcmp (mark, "\xEF\xBB\xBF", 3) == 0;
    if (! hadMark)
        rewind (file.get());

    return LoadFrom (
        [&file] (char* buffer, size_t size)
        {
            auto count = fread (buffer, 1, size, file.get());
            // When an error cuts a read short, the bytes that came are still passed on; the error
            // state of the file stays set, and the next empty read returns -1.
            return count == 0 && ferror (file.get()) != 0 ? -1 : (long) count;
        },
        hadMark);
}

int SourceBuffer::LoadText (const char* text, unsigned long length, bool hadMark)
{
    if (text == nullptr)
        length = 0;
    return LoadFrom (
        [&text, &length] (char* buffer, size_t size)
        {
            auto count = std::min<size_t> (size, length);
            if (count > 0)
                memcpy (buffer, text, count);
            text += count;
            length -= count;
            return (long) count;
        },
        hadMark);
}

int SourceBuffer::LoadFrom (const Reader& read, bool hadMark)
{
    Clear();
    flag = hadMark;
    try
    {
        std::vector<char> block (blockSize);
        size_t filled = 0;
        for (bool atEnd = false; ! atEnd || filled > 0;)
        {
            // A reader may return fewer bytes than asked for, so reading goes on until the block
            // is full or a read gives 0.
            while (! atEnd && filled < blockSize)
            {
                long count = read (block.data() + filled, blockSize - filled);
                if (count < 0)
                {
                    Clear();
                    return -1;
                }
                atEnd = count == 0;
                filled += (size_t) count;
            }
            if (filled == 0)
                break;
            if (blocks.size() == maxBlocks)
            {
                Clear();
                return -1;
            }

            // The block ends with its last whole line; what follows moves to the next one.
            size_t used = IndexLines (block.data(), filled, atEnd);
            // One line takes up the full block. The first call has added no entry in this case;
            // the second indexes the line as it stands, since with 0 bytes used the loop would not
            // advance.
            if (used == 0)
                used = IndexLines (block.data(), filled, true);
            std::vector<char> next;
            // The rest is copied before the block is cut to its used part. With 65535 bytes filled
            // and 65000 used, 535 bytes open the next block.
            if (! atEnd || used < filled)
            {
                next.resize (blockSize);
                memcpy (next.data(), block.data() + used, filled - used);
            }
            block.resize (used);
            if (next.empty())
                block.shrink_to_fit();
            blocks.push_back (std::move (block));
            textSize += (long) used;
            filled -= used;
            block = std::move (next);
        }
        blocks.shrink_to_fit();
        index.shrink_to_fit();
    }
    catch (const std::bad_alloc&)
    {
        Clear();
        return -1;
    }
    return SizeResult (textSize);
}

// Indexes the whole lines of the block that comes next and returns where the last one ends. A line ends at CR, LF,
// CR LF or LF CR.
size_t SourceBuffer::IndexLines (const char* data, size_t size, bool atEnd)
{
    size_t position = 0;
    while (position < size)
    {
        size_t start = position;
        while (position < size && ! IsLineEnd (data[position]))
            position++;
        size_t length = position - start;
        if (position < size)
            position++;
        // A line that touches the end of the block waits for the next one even if its line end is
        // there: after "G0" and CR, the next block could begin with the LF of the same pair.
        if (position == size && ! atEnd)
            return start;
        // Only a different second character belongs to the pair: CR LF ends one line, LF LF ends
        // two.
        if (position < size && IsLineEnd (data[position]) && data[position] != data[position - 1])
            position++;

        if ((int) length > longestLine || longestIndex < 0)
        {
            longestLine = (int) length;
            longestIndex = (int) index.size();
        }
        // The block is appended after indexing, so blocks.size() is already its number. Length 5
        // at offset 10 in block 2 gives 0x2000A0005.
        index.push_back (length | (uint64_t) start << 16 | (uint64_t) blocks.size() << 32);
    }
    return position;
}

std::string_view SourceBuffer::GetView (int line) const
{
    if (line < 0 || (size_t) line >= index.size())
        return {};
    uint64_t entry = index[(size_t) line];
    return {blocks[entry >> 32].data() + (entry >> 16 & 0xFFFF), (size_t) (entry & 0xFFFF)};
}

int SourceBuffer::GetLine (int line, char* buffer, int size)
{
    // For a missing line the buffer still receives an empty string; the result tells it from an
    // empty line, which gives 0.
    int length = CopyLine (GetView (line), buffer, size);
    return line >= 0 && (size_t) line < index.size() ? length : -1;
}

bool SourceBuffer::Seek (unsigned long offset)
{
    if (offset == (unsigned long) readPosition)
        return true;
    if (offset != 0)
        throw std::invalid_argument ("Invalid position!");
    readPosition = 0;
    readBlock = readOffset = 0;
    return true;
}

bool SourceBuffer::IsEOF()
{
    return readPosition >= textSize;
}

unsigned long SourceBuffer::Read (char* buffer, unsigned long size)
{
    unsigned long done = 0;
    while (done < size && readBlock < blocks.size())
    {
        const auto& block = blocks[readBlock];
        size_t count = std::min<size_t> (size - done, block.size() - readOffset);
        memcpy (buffer + done, block.data() + readOffset, count);
        done += count;
        readOffset += count;
        if (readOffset == block.size())
        {
            readBlock++;
            readOffset = 0;
        }
    }
    readPosition += (long) done;
    return done;
}

// ---- SourceLines ----

void SourceLines::Clear()
{
    *this = SourceLines();
}

int SourceLines::AddLine (std::string_view line)
{
    constexpr long smallestBlock = 1 << 10, largestBlock = 1 << 18;
    // The views in `lines` point into these blocks, so a block must not reallocate: a line that
    // doesn't fit opens a new one. Its capacity follows the text: 1024 bytes at first, 5000 when
    // the text has 5000, at most 262144 unless the line itself is longer.
    if (blocks.empty() || blocks.back().capacity() - blocks.back().size() < line.size())
        blocks.emplace_back().reserve (std::max (size_t (std::clamp (textSize, smallestBlock, largestBlock)), line.size()));
    auto& block = blocks.back();
    block.insert (block.end(), line.begin(), line.end());
    lines.emplace_back (block.data() + block.size() - line.size(), line.size());
    textSize += (long) line.size() + 1;
    return SizeResult (textSize);
}

std::string SourceLines::GetLine (int index)
{
    return index >= 0 && (size_t) index < lines.size() ? std::string (lines[(size_t) index]) : std::string();
}

int SourceLines::GetLine (int index, char* buffer, int size)
{
    bool exists = index >= 0 && (size_t) index < lines.size();
    int length = CopyLine (exists ? lines[(size_t) index] : std::string_view(), buffer, size);
    return exists ? length : -1;
}

bool SourceLines::Seek (unsigned long offset)
{
    if (offset == (unsigned long) readPosition)
        return true;
    if (offset != 0)
        throw std::invalid_argument ("Invalid position!");
    readPosition = 0;
    readLine = readOffset = 0;
    return true;
}

bool SourceLines::IsEOF()
{
    return readPosition >= textSize;
}

// Each line and a line feed after it.
unsigned long SourceLines::Read (char* buffer, unsigned long size)
{
    unsigned long done = 0;
    while (done < size && readLine < lines.size())
    {
        const auto& line = lines[readLine];
        size_t count = std::min<size_t> (size - done, line.size() - readOffset);
        memcpy (buffer + done, line.data() + readOffset, count);
        done += count;
        readOffset += count;
        // If the line just fills the buffer, its line feed waits for the next call, which copies 0
        // bytes and then writes it.
        if (readOffset == line.size() && done < size)
        {
            buffer[done++] = '\n';
            readLine++;
            readOffset = 0;
        }
    }
    readPosition += (long) done;
    return done;
}

// ---- SourceCallback ----

std::string SourceCallback::GetLine (int index)
{
    // The answer depends on the order of the calls, not on the index alone: "G1 X1" and two empty
    // lines give "G1 X1", "G9", and then nothing until a line with text or Clear sets the flag
    // again.
    std::string line = provider != nullptr ? provider->GetLine (index) : std::string();
    if (! line.empty())
    {
        stopPending = true;
        return line;
    }
    if (! stopPending)
        return {};
    stopPending = false;
    return "G9";
}

int SourceCallback::GetLine (int index, char* buffer, int size)
{
    return CopyLine (GetLine (index), buffer, size);
}

} // namespace Interpreter
