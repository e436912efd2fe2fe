#pragma once

#include <mutex>
#include <string>
#include <vector>

namespace Interpreter
{

/** The first error of a run: its message, the line it happened in, and the methods it passed on its way up. Any thread. */
class ErrorListCls
{
public:
    void Clear();
    bool HasError() const;

    /**
        The method that finds an error gives its message; every caller on the way up reports again with a null
        format, which only extends the trace. Program text belongs into the arguments, never into the format.
        lineText is null for an error that concerns no line.
    */
    void Report (const char* method, const char* lineText, int lineIndex, const std::string& fileName, const char* format, ...)
        __attribute__ ((format (printf, 6, 7)));

    /** The text shown to the user; empty when there is no error. */
    std::string GetText (bool withLineNumber) const;
    std::string GetLine (int& line) const;
    std::string GetFileName() const;
    std::string GetMessage() const;
    std::vector<std::string> GetTrace() const;

private:
    struct Error
    {
        bool IsSet() const { return ! message.empty() || ! lineText.empty(); }

        std::vector<std::string> trace;
        int lineIndex = -1;
        std::string lineText;
        std::string fileName;
        std::string message;
    };
    Error GetError() const;

    mutable std::mutex lock;
    Error error; // guarded by it
};

} // namespace Interpreter
