#include "core/StringUtils.h"

#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <strings.h>

namespace
{
constexpr char whiteSpace[] = " \t\n\v\f\r";

char lower (char c)
{
    return c >= 'A' && c <= 'Z' ? char (c + ('a' - 'A')) : c;
}
char upper (char c)
{
    return c >= 'a' && c <= 'z' ? char (c - ('a' - 'A')) : c;
}
bool isLetter (char c)
{
    return lower (c) >= 'a' && lower (c) <= 'z';
}
bool isDigit (char c)
{
    return c >= '0' && c <= '9';
}

std::string bothCases (char c)
{
    return {lower (c), upper (c)};
}

int compareFirst (const std::string& a, const std::string& b, size_t n)
{
    for (size_t i = 0; i < n; ++i)
        if (lower (a[i]) != lower (b[i]))
            return int (i) + 1;
    return 0;
}

template <typename String>
int split (const String& text, typename String::value_type delimiter, std::vector<String>& out, bool skipEmpty)
{
    const auto atLineEnd = [&] (size_t i) { return text[i] == '\r' || text[i] == '\n' || text[i] == '\t'; };
    int count = 0;
    for (size_t begin = 0;;)
    {
        const size_t delimiterAt = text.find (delimiter, begin);
        size_t first = begin, end = std::min (delimiterAt, text.size());
        while (first < end && atLineEnd (first))
            ++first;
        while (first < end && atLineEnd (end - 1))
            --end;
        if (end > first || ! skipEmpty)
        {
            out.emplace_back (text, first, end - first);
            ++count;
        }
        if (delimiterAt == String::npos)
            return count;
        begin = delimiterAt + 1;
    }
}
}

int strncmpNoCase (const char* a, const char* b, size_t n)
{
    return strncasecmp (a, b, n);
}

int compareNoCase (const std::string& a, const std::string& b)
{
    return a.size() == b.size() ? compareFirst (a, b, a.size()) : -1;
}

int compareNoCaseN (const std::string& a, const std::string& b, size_t n)
{
    return a.size() >= n && b.size() >= n ? compareFirst (a, b, n) : -1;
}

bool startsWith (const std::string& text, const std::string& prefix)
{
    return text.compare (0, prefix.size(), prefix) == 0;
}

bool endsWith (const std::string& text, const std::string& suffix)
{
    return text.size() >= suffix.size() && text.compare (text.size() - suffix.size(), suffix.size(), suffix) == 0;
}

bool startsWithW (const std::wstring& text, const std::wstring& prefix)
{
    return text.compare (0, prefix.size(), prefix) == 0;
}

bool endsWithW (const std::wstring& text, const std::wstring& suffix)
{
    return text.size() >= suffix.size() && text.compare (text.size() - suffix.size(), suffix.size(), suffix) == 0;
}

int findString (const std::string& text, const std::string& part, int start)
{
    const size_t found = text.find (part, size_t (start));
    return found == std::string::npos ? -1 : int (found);
}

bool consistsOf (const std::string& text, const std::string& set)
{
    return text.find_first_not_of (set) == std::string::npos;
}

std::string toLowerCopy (const std::string& text)
{
    std::string copy = text;
    for (char& c : copy)
        c = lower (c);
    return copy;
}

std::string toUpperCopy (const std::string& text)
{
    std::string copy = text;
    for (char& c : copy)
        c = upper (c);
    return copy;
}

int replaceAll (std::string& text, const std::string& from, const std::string& to)
{
    if (from.empty())
        return 0;
    std::string result;
    int count = 0;
    size_t begin = 0;
    for (size_t at; (at = text.find (from, begin)) != std::string::npos; begin = at + from.size())
    {
        result.append (text, begin, at - begin).append (to);
        ++count;
    }
    if (count > 0)
        text = result.append (text, begin, std::string::npos);
    return count;
}

std::string padLeftCopy (const std::string& text, size_t width, char fill)
{
    return text.size() < width ? std::string (width - text.size(), fill) + text : text;
}

// Trimming

void trimLeft (std::string& text)
{
    trimLeftChars (text, whiteSpace);
}

void trimRight (std::string& text)
{
    trimRightChars (text, whiteSpace);
}

void trim (std::string& text)
{
    trimChars (text, whiteSpace);
}

void trimLeftChar (std::string& text, char c)
{
    trimLeftChars (text, bothCases (c));
}

void trimRightChar (std::string& text, char c)
{
    trimRightChars (text, bothCases (c));
}

void trimLeftChars (std::string& text, const std::string& set)
{
    text.erase (0, text.find_first_not_of (set));
}

void trimRightChars (std::string& text, const std::string& set)
{
    text.erase (text.find_last_not_of (set) + 1);
}

void trimChars (std::string& text, const std::string& set)
{
    trimRightChars (text, set);
    trimLeftChars (text, set);
}

std::string trimRightCopy (const std::string& text)
{
    return text.substr (0, text.find_last_not_of (whiteSpace) + 1);
}

std::string trimCopy (const std::string& text)
{
    std::string copy = text;
    trim (copy);
    return copy;
}

std::string trimRightCharCopy (const std::string& text, char c)
{
    return text.substr (0, text.find_last_not_of (bothCases (c)) + 1);
}

// Splitting

int splitString (const std::string& text, char delimiter, std::vector<std::string>& out, bool skipEmpty)
{
    return split (text, delimiter, out, skipEmpty);
}

int splitStringW (const std::wstring& text, wchar_t delimiter, std::vector<std::wstring>& out, bool skipEmpty)
{
    return split (text, delimiter, out, skipEmpty);
}

char* nextToken (char** cursor, const char* delimiters)
{
    return strsep (cursor, delimiters);
}

char* nextTokenQuoted (char** cursor, char delimiter, const char* quotes)
{
    char* const token = *cursor;
    if (token == nullptr)
        return nullptr;
    bool quoted = false;
    for (char* at = token; *at != 0; ++at)
    {
        if (quotes != nullptr && std::strchr (quotes, *at) != nullptr)
        {
            quoted = ! quoted;
        }
        else if (*at == delimiter && ! quoted)
        {
            *at = 0;
            *cursor = at + 1;
            return token;
        }
    }
    *cursor = nullptr;
    return token;
}

// Lexer steps

bool consumeChar (std::string& text, char c)
{
    if (text.empty() || text[0] != c)
        return false;
    text.erase (0, 1);
    return true;
}

bool consumeQuotedString (std::string& text, std::string& out)
{
    trimLeft (text);
    if (text.empty() || std::strchr ("\"'`", text[0]) == nullptr)
        return false;
    const size_t close = text.find (text[0], 1);
    if (close == std::string::npos)
        return false;
    if (close > 1)
        out.assign (text, 1, close - 1);
    text.erase (0, close + 1);
    return true;
}

bool consumeIdentifier (std::string& text, std::string& out)
{
    trimLeft (text);
    if (text.empty() || ! (isLetter (text[0]) || text[0] == '_' || text[0] == '.'))
        return false;
    size_t end = 1;
    while (end < text.size() && (isLetter (text[end]) || isDigit (text[end]) || text[end] == '_' || text[end] == '|'))
        ++end;
    out.assign (text, 0, end);
    text.erase (0, end);
    return true;
}

int appendPrintf (char** cursor, int room, const char* format, ...)
{
    if (room <= 0)
        return -1;
    va_list arguments;
    va_start (arguments, format);
    const int length = std::vsnprintf (*cursor, size_t (room), format, arguments);
    va_end (arguments);
    if (length < 0 || length >= room)
    {
        **cursor = 0;
        return -1;
    }
    *cursor += length;
    return length;
}
