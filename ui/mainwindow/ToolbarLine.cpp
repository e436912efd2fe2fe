#include "ui/mainwindow/ToolbarLine.h"

#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "core/NumberText.h"
#include "core/StringUtils.h"
#include "core/TextConvert.h"

namespace
{
using Entry = ToolbarButtonStruct;

// At every blank and tab outside of quotes; the quotes stay.
std::vector<std::string> splitLine (const std::string& line)
{
    std::vector<std::string> tokens (1);
    bool quoted = false;
    for (const char c : line)
    {
        quoted = quoted != (c == '"');
        if (! quoted && (c == ' ' || c == '\t'))
            tokens.emplace_back();
        else
            tokens.back() += c;
    }
    return tokens;
}

std::string unquote (const std::string& text)
{
    const auto first = text.find_first_not_of ('"');
    return first == std::string::npos ? std::string() : text.substr (first, text.find_last_not_of ('"') - first + 1);
}

std::string withLineFeeds (std::string text)
{
    replaceAll (text, "\\n", "\n");
    return text;
}

bool isTrue (const std::string& value)
{
    return juce::String (value).equalsIgnoreCase ("true");
}
bool beginsWith (const std::string& text, const char* start)
{
    return text.rfind (start, 0) == 0;
}

void setColour (Entry& entry, const std::string& value)
{
    if (beginsWith (value, "0x") || beginsWith (value, "#"))
        entry.color = juce::Colour (juce::uint32 (juce::String (value).getHexValue32())).withAlpha (1.0f);
}

void setNumber (int& number, const std::string& value, bool (*read) (const std::string&, int*))
{
    int result;
    if (read (value, &result))
        number = result;
}

using Setter = void (*) (Entry&, const std::string&);
// clang-format off
const std::unordered_map<std::string, Setter> options = {
    {"name", [] (Entry& entry, const std::string& value) { entry.name = withLineFeeds (value); }},
    {"image", [] (Entry& entry, const std::string& value) { entry.image = value; }},
    {"imagechange", [] (Entry& entry, const std::string& value) { entry.imagechange = isTrue (value); }},
    {"stroke", [] (Entry& entry, const std::string& value)
    {
        double stroke;
        if (tryParseDouble (value.c_str(), &stroke))
            entry.stroke = float (stroke);
    }},
    {"color", setColour},
    {"tooltip", [] (Entry& entry, const std::string& value) { entry.tooltip = value; }},
    {"updown", [] (Entry& entry, const std::string& value) { entry.updown = value; }},
    {"enable", [] (Entry& entry, const std::string& value) { entry.enable = value; }},
    {"update", [] (Entry& entry, const std::string& value) { entry.update = isTrue (value); }},
    {"updatefast", [] (Entry& entry, const std::string& value) { entry.update = isTrue (value); }},
    {"size", [] (Entry& entry, const std::string& value) { setNumber (entry.size, value, stringToInt); }},
    {"val", [] (Entry& entry, const std::string& value) { entry.val = value; }},
    {"param", [] (Entry& entry, const std::string& value) { entry.param = value; }},
    {"typ", [] (Entry& entry, const std::string& value) { entry.typ = beginsWith (value, "me") ? 1 : beginsWith (value, "sl") ? 2 : entry.typ; }},
    {"num", [] (Entry& entry, const std::string& value) { setNumber (entry.num, value, stringToIntHex); }}};

void setOption (Entry& entry, const std::string& token)
{
    auto equals = token.find ('=');
    if (equals == 0)
        equals = std::string::npos;
    const auto option = options.find (token.substr (0, equals));
    if (option != options.end())
        option->second (entry, equals == std::string::npos ? std::string() : unquote (token.substr (equals + 1)));
}
// clang-format on

bool setAction (Entry& entry, std::string keyword, const std::string& action, int index)
{
    keyword.erase (keyword.find_last_not_of (':') + 1);
    if (keyword == "cmd")
    {
        entry.id = Globals().commands->GetCommandIdFromName (action);
        if (entry.id != 0)
            return true;
        Globals().PrintNewLine (false);
        Globals().Print ("Cmd not found: '" + juceStringFromStdString (action) + "'", true);
        return false;
    }

    const std::pair<const char*, int> kinds[] = {
        {"expr", ToolbarExpression}, {"py", ToolbarPython}, {"pythr", ToolbarPythonThread}, {"plugin", ToolbarPlugin}};
    for (const auto& [word, kind] : kinds)
        if (keyword == word)
        {
            entry.kind = kind;
            entry.id = int (0x80000000u | uint32_t (index));
            entry.code = withLineFeeds (action);
            return true;
        }
    return false;
}
}

std::unique_ptr<ToolbarButtonStruct> parseToolbarLine (const std::string& line, int index)
{
    auto entry = std::make_unique<Entry>();
    const std::pair<const char*, int> spaces[] = {
        {"---", Entry::separatorBar}, {"+++", Entry::spacer}, {"***", Entry::flexibleSpacer}};
    for (const auto& [mark, id] : spaces)
        if (beginsWith (line, mark))
        {
            entry->kind = ToolbarSpace;
            entry->id = id;
            return entry;
        }

    const auto tokens = splitLine (line);
    if (line.empty() || line[0] == ';' || tokens.size() < 3 || ! setAction (*entry, tokens[0], unquote (tokens[1]), index))
        return nullptr;

    size_t next = 2;
    if (beginsWith (tokens[next], "\""))
        entry->name = unquote (tokens[next++]);
    for (; next < tokens.size(); ++next)
        setOption (*entry, tokens[next]);
    return entry;
}

void loadToolbarFile (const juce::File& file, ToolbarEntries& entries)
{
    juce::StringArray lines;
    readProfileFile (file, lines);
    for (const auto& line : lines)
        if (auto entry = parseToolbarLine (line.trim().toStdString(), int (entries.size()) + 1))
            entries.push_back (std::move (entry));
}
