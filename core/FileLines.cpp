/*
 * Loads a text file into lines and, when zeros show damage, first rewrites the text so that
 * nothing after a zero is lost.
 */
#include "core/FileLines.h"

bool holdsZeros (std::string_view text)
{
    const bool isWide = text.substr (0, 2) == "\xff\xfe" || text.substr (0, 2) == "\xfe\xff"; // UTF-16: every other byte may be 0
    return ! isWide && text.find ('\0') != text.npos;
}

// Drops the zeros and the beginning of their line, which may lack its end.
static std::string withoutZeros (std::string_view text)
{
    std::string whole;
    for (size_t zero; (zero = text.find ('\0')) != text.npos;)
    {
        // "a\nbc\0\0de" becomes "a\n", the mark on its own line, then "de". Without a line end
        // before the zero, find_last_of gives npos, and npos + 1 = 0 empties the text.
        whole += text.substr (0, zero);
        whole.resize (whole.find_last_of ("\r\n") + 1);
        whole += lostLines + std::string ("\n");
        // Skips the whole run of zeros, so that it leaves one mark; a run up to the end gives
        // npos, hence the min.
        text.remove_prefix (std::min (text.find_first_not_of ('\0', zero), text.size()));
    }
    return whole.append (text);
}

bool readFileLines (const juce::File& file, juce::StringArray& lines, bool& isDamaged)
{
    juce::MemoryBlock content;
    if (! juce::FileInputStream (file).openedOk() || ! file.loadFileAsData (content))
        return false;
    std::string text (content.begin(), content.getSize());
    isDamaged = holdsZeros (text);
    if (isDamaged)
        text = withoutZeros (text);
    lines.addLines (juce::String::createStringFromData (text.data(), int (text.size())));
    return true;
}
