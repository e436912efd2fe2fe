#pragma once

#include <cstdint>
#include <cstdlib>
#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace Kestrovan
{

class BufferStream
{
public:
    virtual ~BufferStream() = default;
};

// A text that is read in pieces from its start. It has one position, so every reader begins with Seek (0).
class ReadBufferStream : public BufferStream
{
public:
    virtual long GetSize() = 0;
    virtual long GetPosition() = 0;
    virtual bool Seek (unsigned long offset) = 0; // only 0 or the current position, else std::invalid_argument
    virtual bool IsEOF() = 0;
    virtual unsigned long Read (char* buffer, unsigned long size) = 0;
};

} // namespace Kestrovan

namespace Interpreter
{

// The text of one program, as numbered lines (0 is the first) and as a byte stream.
class SourceCls : public Kestrovan::ReadBufferStream
{
public:
    virtual void Clear() = 0;
    virtual long GetLineCount() = 0;
    virtual std::string GetLine (int index) = 0;                 // without its line end; empty when there is none
    virtual int GetLine (int index, char* buffer, int size) = 0; // its length; -1 when there is none or no room
    virtual bool GetFlag() { return false; }                     // a UTF-8 mark stood before the text

    int SaveFile (const std::wstring& path); // the bytes written, or -1 and the old file stays

protected:
    int CopyLine (std::string_view line, char* buffer, int size);
};

// A whole text in blocks of up to 64 KB that end with a line, and 8 bytes for each line to find it.
class SourceBuffer : public SourceCls
{
public:
    long GetSize() override { return textSize; }
    long GetPosition() override { return readPosition; }
    bool Seek (unsigned long offset) override;
    bool IsEOF() override;
    unsigned long Read (char* buffer, unsigned long size) override;

    void Clear() override;
    long GetLineCount() override { return (long) index.size(); }
    std::string GetLine (int line) override { return std::string (GetView (line)); }
    int GetLine (int line, char* buffer, int size) override;
    bool GetFlag() override { return flag; }

    std::string_view GetView (int line) const; // valid until the next load; empty when there is no such line

    // The text size, 0 for an empty text, -1 on failure; the source is then empty. Lines may have up to 65535 bytes.
    int LoadFile (const std::wstring& path);
    int LoadText (const char* text, unsigned long length, bool hadMark);

    // Writes the next bytes of the text into the buffer and returns how many; 0 at the end, -1 on failure.
    using Reader = std::function<long (char* buffer, size_t size)>;
    int LoadFrom (const Reader& read, bool hadMark);

    int GetLongestLine() const { return longestLine; }   // bytes without the line end
    int GetLongestIndex() const { return longestIndex; } // -1 in an empty text

private:
    size_t IndexLines (const char* data, size_t size, bool atEnd);

    bool flag = false;
    long textSize = 0, readPosition = 0;
    size_t readBlock = 0, readOffset = 0;
    int longestLine = 0, longestIndex = -1;
    std::vector<std::vector<char>> blocks;
    std::vector<uint64_t> index; // length, offset in the block and block number in 16 bits each
};

// Lines that were appended one by one.
class SourceLines : public SourceCls
{
public:
    SourceLines() = default;
    SourceLines (SourceLines&&) = default;
    SourceLines& operator= (SourceLines&&) = default;

    long GetSize() override { return textSize; }
    long GetPosition() override { return readPosition; }
    bool Seek (unsigned long offset) override;
    bool IsEOF() override;
    unsigned long Read (char* buffer, unsigned long size) override;

    void Clear() override;
    long GetLineCount() override { return (long) lines.size(); }
    std::string GetLine (int index) override;
    int GetLine (int index, char* buffer, int size) override;

    int AddLine (std::string_view line); // the text size with the new line

private:
    long textSize = 0, readPosition = 0;
    size_t readLine = 0, readOffset = 0;
    std::vector<std::vector<char>> blocks; // none ever grows beyond its capacity
    std::deque<std::string_view> lines;    // in the blocks
};

// Lines that another object hands out on demand.
class LineCallbackCls
{
public:
    virtual int GetLineCount() = 0; // negative: the program can't be opened
    virtual std::string GetLine (int index) = 0;

protected:
    ~LineCallbackCls() = default;
};

class SourceCallback : public SourceCls
{
public:
    explicit SourceCallback (LineCallbackCls* lineProvider) : provider (lineProvider) {}

    long GetSize() override { return std::labs (GetLineCount()); }
    long GetPosition() override { return 0; }
    bool Seek (unsigned long) override { return false; }
    bool IsEOF() override { return true; }
    unsigned long Read (char*, unsigned long) override { return 0; }

    void Clear() override { stopPending = true; }
    long GetLineCount() override { return provider != nullptr ? provider->GetLineCount() : 0; }
    std::string GetLine (int index) override;
    int GetLine (int index, char* buffer, int size) override;

private:
    LineCallbackCls* provider;
    bool stopPending = true; // the first missing line stops the machine and takes over its position
};

} // namespace Interpreter
