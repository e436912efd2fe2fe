#include "core/TextConvert.h"

namespace
{
constexpr int enough = 8; // more than any sequence

// Calls add (code point) for each character up to `end`; a text that is offered with less than `enough` bytes left meets
// its terminator.
template <typename Add>
void decodeEach (const char* text, const char* end, Utf8DecodeFn decode, Add add)
{
    int32_t scratch = 0;
    while (text < end)
    {
        int32_t codePoint = 0;
        const int length = decode (&scratch, &codePoint, reinterpret_cast<const unsigned char*> (text), enough);
        if (length < -1)
        {
            add ('~');
            return;
        }
        if (! add (length < 0 ? '#' : codePoint))
            return;
        text += std::max (1, length);
    }
}
}

std::string wideToUtf8Direct (const std::wstring& text)
{
    return wideToUtf8 (text, encodeUtf8Char);
}

std::string wideToUtf8 (const std::wstring& text, Utf8EncodeFn encode)
{
    std::string out;
    wideToUtf8Into (text, out, encode);
    return out;
}

int wideToUtf8Into (const std::wstring& text, std::string& out, Utf8EncodeFn encode)
{
    int32_t scratch = 0;
    out.clear();
    out.reserve (text.size());
    for (const wchar_t c : text)
    {
        unsigned char bytes[enough];
        const int length = encode (&scratch, bytes, uint32_t (c), enough);
        if (length < -1)
        {
            out += '~';
            break;
        }
        if (length < 0)
            out += '#';
        else
            out.append (reinterpret_cast<char*> (bytes), size_t (length));
    }
    return int (out.size());
}

int wideToUtf8Buffer (const wchar_t* text, char* buffer, int size, Utf8EncodeFn encode)
{
    int32_t scratch = 0;
    const int limit = size - 1;
    int written = 0;
    for (; *text != 0 && written < limit; ++text)
    {
        auto* at = reinterpret_cast<unsigned char*> (buffer + written);
        const int length = encode (&scratch, at, uint32_t (*text), limit - written);
        if (length < 0)
            *at = length == -1 ? '#' : '~';
        written += std::max (1, length);
        if (length < -1)
            break;
    }
    buffer[written] = 0;
    return written;
}

std::wstring utf8ToWide (const std::string& text, Utf8DecodeFn decode)
{
    std::wstring out;
    utf8ToWideInto (text, out, decode);
    return out;
}

int utf8ToWideInto (const std::string& text, std::wstring& out, Utf8DecodeFn decode)
{
    out.clear();
    out.reserve (text.size());
    decodeEach (text.data(), text.data() + text.size(), decode,
                [&] (int32_t codePoint)
                {
                    out += wchar_t (codePoint);
                    return true;
                });
    return int (out.size());
}

int utf8ToWideBuffer (const char* text, wchar_t* buffer, int capacity, Utf8DecodeFn decode)
{
    int count = 0;
    decodeEach (text, text + std::strlen (text), decode,
                [&] (int32_t codePoint)
                {
                    buffer[count++] = wchar_t (codePoint);
                    return count < capacity - 1;
                });
    buffer[count] = 0;
    return count;
}

juce::String juceStringFromUtf8 (const char* text, int length, Utf8DecodeFn decode)
{
    const size_t bytes = length > 0 ? strnlen (text, size_t (length)) : 0;
    std::vector<juce::juce_wchar> characters;
    characters.reserve (bytes + 1);
    decodeEach (text, text + bytes, decode,
                [&] (int32_t codePoint)
                {
                    constexpr int32_t last = 0x10ffff; // the toolkit would write others as something else
                    characters.push_back (juce::juce_wchar (codePoint <= last ? codePoint : '#'));
                    return true;
                });
    characters.push_back (0);
    return juce::String (juce::CharPointer_UTF32 (characters.data()));
}

juce::String juceStringFromStdString (const std::string& text, Utf8DecodeFn decode)
{
    return juceStringFromUtf8 (text.data(), int (text.size()), decode);
}

std::string juceStringToStdString (const juce::String& text)
{
    return text.toRawUTF8();
}

int copyJuceStringToBuffer (const juce::String& text, char* buffer, int size)
{
    std::strncpy (buffer, text.toRawUTF8(), size_t (size - 1));
    buffer[size - 1] = 0;
    return int (std::strlen (buffer));
}

juce::String reverseUtf8String (const juce::String& text)
{
    std::vector<juce::juce_wchar> characters;
    for (auto at = text.getCharPointer(); ! at.isEmpty();)
        characters.push_back (at.getAndAdvance());
    std::reverse (characters.begin(), characters.end());
    characters.push_back (0);
    return juce::String (juce::CharPointer_UTF32 (characters.data()));
}

std::wstring toWide (const juce::String& text)
{
    return text.toWideCharPointer();
}
