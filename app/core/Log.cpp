#include "app/core/Log.h"

#include "core/TextConvert.h"

#include <cstdarg>
#include <cwchar>

namespace
{
// A zero-filled block that the host frees, with room for the text and its end.
template <typename Char>
Char* newBlock (const Char* text, size_t length)
{
    auto* block = static_cast<Char*> (std::calloc (length + 2, sizeof (Char)));
    if (block != nullptr)
        std::copy (text, text + length, block);
    return block;
}
}

void LogCls::Append (const juce::String& text, bool asNewLine, bool newLine, bool newLineForHost)
{
    {
        const juce::ScopedLock scope (logLock);
        if (logLines.empty() || asNewLine)
            logLines.push_back (text);
        else
            logLines.back() += text;
        if (newLine)
            logLines.emplace_back();
        Trim();
        if (outputCB != nullptr || outputWCB != nullptr)
            outbox.push_back (newLineForHost ? text + "\n" : text);
    }
    Deliver();
    if (onLogChanged)
        onLogChanged();
}

void LogCls::Trim()
{
    while (logLines.size() > maxLines)
        logLines.pop_front();
}

void LogCls::Deliver()
{
    const juce::ScopedLock scope (logLock);
    if (delivering)
        return; // another thread, or a callback further up on this one, takes the rest along
    delivering = true;
    while (! outbox.empty())
    {
        const auto text = outbox.front();
        outbox.pop_front();
        const juce::ScopedUnlock unlock (logLock);
        if (auto* callback = outputCB.load())
        {
            const auto utf8 = text.toStdString();
            callback (newBlock (utf8.data(), utf8.size()));
        }
        if (auto* callback = outputWCB.load())
        {
            const auto wide = text.toUTF32();
            callback (newBlock (reinterpret_cast<const wchar_t*> (wide.getAddress()), wide.length()));
        }
    }
    delivering = false;
}

void LogCls::Print (const juce::String& text, bool newLine)
{
    Append (text, false, newLine, newLine);
}

void LogCls::PrintUtf8 (const std::string& text, bool newLine)
{
    Print (juceStringFromStdString (text), newLine);
}

void LogCls::PrintAscii (const char* text, int length, bool newLine)
{
    Print (juce::String (text, static_cast<size_t> (std::max (length, 0))), newLine);
}

void LogCls::PrintFormat (const char* format, ...)
{
    char buffer[256];
    va_list arguments;
    va_start (arguments, format);
    std::vsnprintf (buffer, sizeof (buffer), format, arguments);
    va_end (arguments);
    PrintUtf8 (buffer, false);
}

void LogCls::PrintFormatW (const wchar_t* format, ...)
{
    wchar_t buffer[256] = {};
    va_list arguments;
    va_start (arguments, format);
    std::vswprintf (buffer, std::size (buffer), format, arguments);
    va_end (arguments);
    buffer[std::size (buffer) - 1] = 0;
    Print (juce::String (buffer), false);
}

void LogCls::PrintLine (const juce::String& text, bool newLine)
{
    Append (text, true, newLine, true);
}

void LogCls::PrintNewLine (bool force)
{
    {
        const juce::ScopedLock scope (logLock);
        if (force || (! logLines.empty() && logLines.back().isNotEmpty()))
            logLines.emplace_back();
        Trim();
        if (outputCB != nullptr || outputWCB != nullptr)
            outbox.push_back ("\n");
    }
    Deliver();
}

void LogCls::PrintError (const juce::String& title, const juce::StringArray& lines)
{
    PrintNewLine (false);
    Print ("|!|b|i" + title, true);
    for (const auto& line : lines)
        Print (line, true);
}

void LogCls::ClearLog()
{
    {
        const juce::ScopedLock scope (logLock);
        logLines.clear();
    }
    if (onLogChanged)
        onLogChanged();
}

int LogCls::GetLogLineCount() const
{
    const juce::ScopedLock scope (logLock);
    return static_cast<int> (logLines.size());
}

bool LogCls::GetLogLine (int index, juce::String& out) const
{
    const juce::ScopedLock scope (logLock);
    if (index < 0 || index >= static_cast<int> (logLines.size()))
        return false;
    out += logLines[static_cast<size_t> (index)];
    return true;
}

int LogCls::GetLastLogLineLength() const
{
    const juce::ScopedLock scope (logLock);
    return logLines.empty() ? 0 : logLines.back().length();
}

juce::String LogCls::GetLogText() const
{
    juce::MemoryOutputStream text;
    const juce::ScopedLock scope (logLock);
    for (const auto& line : logLines)
        text << line << "\n";
    return text.toUTF8();
}
