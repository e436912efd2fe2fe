/*
 * Gathers one error while it travels up the call chain: each Report adds a method name to the
 * trace, but the first message wins, and so does the first line given with an index of 0 or more.
 * GetText then builds the text for the user from whatever parts are there.
 */
#include "interpreter/exec/ErrorList.h"

#include <cstdarg>
#include <cstdio>

namespace Interpreter
{

void ErrorListCls::Clear()
{
    *this = ErrorListCls();
}

bool ErrorListCls::HasError() const
{
    return ! message.empty() || ! lineText.empty();
}

void ErrorListCls::Report (const char* method, const char* text, int index, const std::string& file, const char* format, ...)
{
    trace.push_back (method);

    if (text != nullptr && lineIndex < 0)
    {
        lineIndex = index;
        lineText = text;
        fileName = file;
    }

    if (format != nullptr && message.empty())
    {
        // vsnprintf cuts longer messages to 511 characters and still ends them with a zero.
        char buffer[512];
        va_list arguments;
        va_start (arguments, format);
        std::vsnprintf (buffer, sizeof (buffer), format, arguments);
        va_end (arguments);
        message = buffer;
    }
}

std::string ErrorListCls::GetText (bool withLineNumber) const
{
    if (! HasError())
        return {};

    std::string text = message.empty() ? "Error in G code" : message;

    if (! lineText.empty())
    {
        text += "\n\nLine";
        if (withLineNumber && lineIndex >= 0)
            text += " " + std::to_string (lineIndex + 1);
        text += ":\n" + lineText;
    }

    if (! fileName.empty())
        text += "\n\nFile: " + fileName;

    return text;
}

std::string ErrorListCls::GetLine (int& line) const
{
    line = lineIndex;
    return lineText;
}

} // namespace Interpreter
