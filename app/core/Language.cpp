#include "app/core/Language.h"

#include "app/core/Globals.h"
#include "app/core/Profile.h"

namespace
{
// Header lines hold "(name,German)".
bool readHeader (const juce::String& line, const char* header, bool ignoreCase, juce::String& value)
{
    if (! (ignoreCase ? line.startsWithIgnoreCase (header) : line.startsWith (header)))
        return false;
    value = line.substring (static_cast<int> (std::strlen (header))).trimCharactersAtEnd (")");
    return true;
}

bool isHeaderOrComment (const juce::String& line)
{
    return line.isEmpty() || line[0] == ';' || line[0] == '(';
}

juce::StringArray readLines (const juce::File& file)
{
    juce::StringArray lines;
    readProfileFile (file, lines);
    lines.trim();
    return lines;
}
}

LanguageCls::LanguageCls()
    : LanguageCls (juce::File::getSpecialLocation (juce::File::currentExecutableFile).getSiblingFile ("Lang"))
{
}

LanguageCls::LanguageCls (const juce::File& folder) : folder (folder) {}

void LanguageCls::GetLanguageList()
{
    languages.clear();
    languages.push_back ({"English", {}});
    for (const auto& candidate : folder.findChildFiles (juce::File::findFiles, false, "*.txt"))
    {
        juce::String name;
        for (const auto& line : readLines (candidate))
            if (readHeader (line, "(name,", true, name) || ! isHeaderOrComment (line))
                break;
        name = name.trim();
        if (name == "English")
            languages[0].file = candidate.getFileName();
        else if (name.isNotEmpty())
            languages.push_back ({name, candidate.getFileName()});
    }
}

const LanguageEntry* LanguageCls::GetLanguage (int index) const
{
    return index >= 0 && index < GetLanguageCount() ? &languages[static_cast<size_t> (index)] : nullptr;
}

juce::String LanguageCls::Directed (const juce::String& text) const
{
    if (! rightToLeft)
        return text;
    auto characters = text.toUTF32();
    std::vector<juce::juce_wchar> reversed (characters.getAddress(), characters.getAddress() + characters.length());
    std::reverse (reversed.begin(), reversed.end());
    return juce::String (juce::CharPointer_UTF32 (reversed.data()), reversed.size());
}

bool LanguageCls::Load (const juce::String& newFile)
{
    const juce::ScopedWriteLock scope (lock);
    table.clear();
    file.clear();
    displayName.clear();
    rightToLeft = false;

    const auto source = folder.getChildFile (newFile.fromLastOccurrenceOf ("/", false, false)); // never elsewhere
    if (newFile.isEmpty() || ! source.existsAsFile())
        return false;
    file = newFile;

    bool found = false;
    for (const auto& line : readLines (source))
    {
        juce::String font;
        if (readHeader (line, "(name,", false, displayName))
            continue;
        if (readHeader (line, "(font,", false, font))
        {
            if (onFont)
                onFont (font);
        }
        else if (line.startsWith ("(dir,RTL)"))
            rightToLeft = true;
        else if (! isHeaderOrComment (line))
        {
            found = true;
            const auto parts = juce::StringArray::fromTokens (line, "=", "\""); // the quotes stay
            if (parts.size() == 2)
                table[parts[0].trimCharactersAtStart ("@")] = Directed (parts[1]);
        }
    }
    return found;
}

juce::String LanguageCls::Translate (const juce::String& text)
{
    if (text.isEmpty())
        return text;
    {
        const juce::ScopedReadLock scope (lock);
        const auto found = table.find (text);
        if (found != table.end())
            return found->second;
    }
    const auto shown = text.replace ("//", "__").fromLastOccurrenceOf ("/", false, false).replace ("__", "/");
    const juce::ScopedWriteLock scope (lock);
    return table.emplace (text, Directed (shown)).first->second;
}

juce::String Translate (const juce::String& text)
{
    return Language().Translate (text);
}
