#include "core/Xml.h"

#include "core/Files.h"
#include "core/TextConvert.h"

#include <map>

namespace
{
constexpr const char* documentType = "<!DOCTYPE";

// Takes the document type out, and writes the texts that it defines to where they are used. What it defines by other
// definitions or as elements is dropped: it could name itself, or grow without end.
std::string withoutDocumentType (std::string text)
{
    const size_t begin = text.find (documentType);
    const size_t subset = text.find ('[', begin);
    size_t end = text.find ('>', begin);
    if (subset < end)
        end = text.find ('>', text.find (']', subset));
    if (end == std::string::npos)
        return {};
    const std::string type = text.substr (begin, end + 1 - begin);
    text.erase (begin, type.size());

    constexpr size_t longestName = 100, longestValue = 1000, mostAdded = 1 << 20;
    std::map<std::string, std::string> texts;
    constexpr std::string_view keyword = "<!ENTITY";
    for (size_t at = type.find (keyword), next; at != std::string::npos; at = type.find (keyword, next))
    {
        const size_t nameBegin = type.find_first_not_of (" \t\r\n", at + keyword.size());
        const size_t nameEnd = type.find_first_of (" \t\r\n", nameBegin);
        const size_t open = next = type.find_first_not_of (" \t\r\n", nameEnd);
        if (open == std::string::npos)
            break;
        if (type[open] != '"' && type[open] != '\'')
            continue;
        const size_t close = next = type.find (type[open], open + 1);
        if (close == std::string::npos)
            break;
        const auto value = type.substr (open + 1, close - open - 1);
        if (value.find_first_of ("&<") == std::string::npos && value.size() < longestValue && nameEnd - nameBegin < longestName)
            texts["&" + type.substr (nameBegin, nameEnd - nameBegin) + ";"] = value;
    }
    if (texts.empty())
        return text;

    std::string result;
    size_t done = 0;
    for (size_t at; (at = text.find ('&', done)) != std::string::npos;)
    {
        const auto name = text.substr (at, longestName + 1);
        const auto found = texts.find (name.substr (0, name.find (';') + 1));
        result.append (text, done, at - done);
        result += found != texts.end() ? found->second : "&";
        done = at + (found != texts.end() ? found->first.size() : 1);
        if (result.size() > done + mostAdded)
            return {};
    }
    return result.append (text, done, std::string::npos);
}

// Takes out processing instructions (<? ... ?>). The toolkit would never end when a text follows one.
std::string withoutInstructions (const std::string& text)
{
    std::string result;
    size_t done = 0;
    for (size_t at = text.find ('<'); at != std::string::npos; at = text.find ('<', at + 1))
    {
        if (text.compare (at, 4, "<!--") == 0)
            at = text.find ("-->", at);
        else if (text.compare (at, 9, "<![CDATA[") == 0)
            at = text.find ("]]>", at);
        else if (text.compare (at, 2, "<?") == 0)
        {
            result.append (text, done, at - done);
            at = text.find ("?>", at);
            done = std::min (at, text.size() - 2) + 2;
        }
        if (at == std::string::npos)
            break;
    }
    return result.append (text, done, std::string::npos);
}

// The toolkit reads and deletes elements recursively, so deep nesting would overflow the stack. A quote outside of a value could
// hide tags from this count: such a document is refused too.
bool isNestedTooDeeply (const std::string& text)
{
    constexpr int deepest = 1000;
    int depth = 0;
    const auto skipTo = [&text] (size_t at, const char* mark) { return std::min (text.find (mark, at), text.size()); };
    for (size_t at = text.find ('<'); at < text.size(); at = text.find ('<', at + 1))
    {
        if (text.compare (at, 4, "<!--") == 0)
            at = skipTo (at, "-->");
        else if (text.compare (at, 9, "<![CDATA[") == 0)
            at = skipTo (at, "]]>");
        else if (text.compare (at, 2, "<?") == 0)
            at = skipTo (at, "?>");
        else if (text.compare (at, 2, "</") == 0)
            --depth;
        else
        {
            char quote = 0;
            for (; at < text.size() && (quote != 0 || text[at] != '>'); ++at)
                if (quote != 0 ? text[at] == quote : text[at] == '"' || text[at] == '\'')
                {
                    if (quote == 0 && text[text.find_last_not_of (" \t\r\n", at - 1)] != '=')
                        return true;
                    quote = quote != 0 ? char (0) : text[at];
                }
            if (at >= text.size() || text[at - 1] != '/')
                ++depth;
        }
        if (depth > deepest)
            return true;
    }
    return false;
}

// Takes the "&" from numbers such as "&#0;" that stand for no character, and from unfinished ones: with them the toolkit reads
// and writes past the end of its texts.
void removeWrongNumbers (std::string& text)
{
    for (size_t at = text.find ("&#"); at != std::string::npos; at = text.find ("&#", at + 1))
    {
        const bool hex = text.compare (at + 2, 1, "x") == 0 || text.compare (at + 2, 1, "X") == 0;
        const size_t begin = at + 2 + hex;
        const size_t end = text.find_first_not_of (hex ? "0123456789abcdefABCDEF" : "0123456789", begin);
        constexpr size_t mostDigits = 8;
        const bool ends = end != std::string::npos && end > begin && end - begin <= mostDigits && text[end] == ';';
        const auto letter = ends ? std::stoul (text.substr (begin, end - begin), nullptr, hex ? 16 : 10) : 0;
        if (letter == 0 || letter > 0x10ffff)
            text[at] = '#';
    }
}
}

std::unique_ptr<juce::XmlElement> readXml (const std::string& content)
{
    auto text = withoutInstructions (juce::String::createStringFromData (content.data(), int (content.size())).toStdString());
    constexpr int most = 8; // a comment may hold one, too
    for (int i = 0; i < most && text.find (documentType) != std::string::npos; ++i)
        text = withoutDocumentType (std::move (text));
    if (text.find (documentType) != std::string::npos || isNestedTooDeeply (text))
        return nullptr;
    removeWrongNumbers (text);
    text += ';'; // else the toolkit looks for the end of each "&" in the whole text
    return juce::XmlDocument (juceStringFromStdString (text)).getDocumentElement();
}

std::unique_ptr<juce::XmlElement> readXml (const juce::File& file)
{
    juce::MemoryBlock content;
    return isRegularFile (file) && file.loadFileAsData (content) ? readXml (std::string (content.begin(), content.end()))
                                                                 : nullptr;
}
