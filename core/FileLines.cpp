#include "core/FileLines.h"

// What stands behind the zeros in their line is whole, or nothing that anybody knows; what stands in front may lack its end.
static std::string withoutZeros (std::string_view text)
{
    std::string whole;
    for (size_t zero; (zero = text.find ('\0')) != text.npos;)
    {
        whole += text.substr (0, zero);
        whole.resize (whole.find_last_of ("\r\n") + 1);
        whole += lostLines + std::string ("\n");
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
    const bool isWide = juce::CharPointer_UTF16::isByteOrderMarkLittleEndian (text.data()) ||
                        juce::CharPointer_UTF16::isByteOrderMarkBigEndian (text.data()); // half of it may be zeros
    isDamaged = ! isWide && text.find ('\0') != text.npos;
    if (isDamaged)
        text = withoutZeros (text);
    lines.addLines (juce::String::createStringFromData (text.data(), int (text.size())));
    return true;
}
