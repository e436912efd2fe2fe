#pragma once

#include "core/SpinLock.h"
#include "core/StringList.h"
#include "interpreter/read/Sources.h"

#include <memory>
#include <string>
#include <string_view>

namespace Interpreter
{

// Bytes of a line that the interpreter reads, its end apart. Buffers for a line hold one more for the NUL.
constexpr int maxLineLength = 512;

// A program as numbered lines with a name. Filled by one thread at a time and read by others only when no load runs.
// GetLineCount, and GetLine without a buffer, may be called at any time.
class LineListCls : public Kestrovan::ReadBufferStream
{
public:
    LineListCls();
    ~LineListCls() override;
    LineListCls (const LineListCls&) = delete;
    LineListCls& operator= (const LineListCls&) = delete;

    void Clear();

    // Loads replace what was there. Above 0: the text size; 0: an empty text; -1: refused or unreadable.
    int LoadFile (const std::wstring& path);
    int LoadText (const char* text, unsigned long length, const std::wstring& newName, bool flag);
    void LoadLines (const Kestrovan::WStringList& lines, const std::wstring& newName);
    void LoadLinesUtf8 (const Kestrovan::StringList& lines, const std::string& newName);
    long LoadCallback (LineCallbackCls* provider);
    int CopyFrom (const LineListCls* other);
    void TakeFrom (LineListCls& other); // leaves it empty

    // Why the last file load gave -1, for the user.
    std::string GetLoadError() const;

    // Lines can only be appended to an empty list or to appended lines; else -1. The result is the text size.
    bool AddAllowed() const;
    int AddLine (std::string_view line);
    int AddLineString (const std::string& line) { return AddLine (line); }
    int AddLineW (const std::wstring& line);
    int AddLineFormat (const char* format, ...) __attribute__ ((format (printf, 2, 3)));

    int GetLineCount() const;
    std::string GetLine (int index) const;
    int GetLine (int index, char* buffer, int size) const; // -1: no such line, or no room for it
    bool GetSourceFlag() const;
    std::wstring GetName() const { return name; }
    void SetName (const std::wstring& newName) { name = newName; }
    std::string GetText (int limit);
    int SaveFile (const std::wstring& path);

    long GetSize() override;
    long GetPosition() override;
    bool Seek (unsigned long offset) override;
    bool IsEOF() override;
    unsigned long Read (char* buffer, unsigned long size) override;

private:
    void Replace (std::unique_ptr<SourceCls> newSource);

    mutable SpinRWLock lock; // keeps the source alive while it is read
    std::unique_ptr<SourceCls> source;
    std::wstring name;
    int refusedLine = -1;
};

} // namespace Interpreter
