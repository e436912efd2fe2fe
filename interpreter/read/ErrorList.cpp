/*
 * Gathers what a failing run tells about its error, under one mutex. Report fills the message and
 * the line details once and lengthens the trace with each call; the getters hand out copies, so a
 * reader holds nothing that another thread can change. Without Clear between two runs, the old
 * message and line would stay.
 */
#include "interpreter/read/ErrorList.h"

#include <cstdarg>
#include <cstdio>

namespace Interpreter
{

using Guard = std::lock_guard<std::mutex>;

void ErrorListCls::Clear()
{
    const Guard guard (lock);
    error = Error();
}

ErrorListCls::Error ErrorListCls::GetError() const
{
    const Guard guard (lock);
    return error;
}

bool ErrorListCls::HasError() const
{
    const Guard guard (lock);
    return error.IsSet();
}

void ErrorListCls::Report (const char* method, const char* text, int index, const std::string& file, const char* format, ...)
{
    const Guard guard (lock);
    error.trace.push_back (method);

    // Line and message fill separately, so a caller further up can still add the line to an error
    // that was found without one.
    if (text != nullptr && error.lineIndex < 0)
    {
        error.lineIndex = index;
        error.lineText = text;
        error.fileName = file;
    }

    if (format != nullptr && error.message.empty())
    {
        char buffer[512];
        va_list arguments;
        va_start (arguments, format);
        // A longer message is cut to 511 characters and the closing null.
        std::vsnprintf (buffer, sizeof (buffer), format, arguments);
        va_end (arguments);
        error.message = buffer;
    }
}

std::string ErrorListCls::GetText (bool withLineNumber) const
{
    // One copy keeps message, line and file from the same moment. GetError takes the lock, which
    // isn't recursive, so it must not be held here.
    const Error e = GetError();
    if (! e.IsSet())
        return {};

    std::string text = e.message.empty() ? "Error in G code" : e.message;

    if (! e.lineText.empty())
    {
        text += "\n\nLine";
        if (withLineNumber && e.lineIndex >= 0)
            text += " " + std::to_string (e.lineIndex + 1);
        text += ":\n" + e.lineText;
    }

    if (! e.fileName.empty())
        text += "\n\nFile: " + e.fileName;

    return text;
}

std::string ErrorListCls::GetLine (int& line) const
{
    const Guard guard (lock);
    line = error.lineIndex;
    return error.lineText;
}

std::string ErrorListCls::GetFileName() const
{
    return GetError().fileName;
}

std::string ErrorListCls::GetMessage() const
{
    return GetError().message;
}

std::vector<std::string> ErrorListCls::GetTrace() const
{
    return GetError().trace;
}

} // namespace Interpreter
