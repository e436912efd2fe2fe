#include "app/core/Profile.h"
#include "ui/panels/IORows.h"
#include "ui/panels/StatePages.h"
#include "ui/panels/ValueRows.h"

namespace
{
juce::String withoutQuotes (const juce::String& text)
{
    return text.trimCharactersAtStart ("\"").trimCharactersAtEnd ("\"");
}

juce::String withoutPrefix (const juce::String& text, const char* prefix)
{
    return withoutQuotes (text.startsWith (prefix) ? text.substring (int (strlen (prefix))) : text);
}

int readKind (const juce::String& text)
{
    constexpr std::pair<const char*, int> letters[] = {
        {"B", ValueBool}, {"X", ValueHex}, {"T", ValueDuration}, {"DT", ValueDateTime}, {"C", ValueColour}};
    for (const auto& [letter, kind] : letters)
        if (text == letter)
            return kind;
    return juce::jlimit (0, 20, text.getIntValue());
}

// #rrggbb or 0xaarrggbb; always opaque
bool readColour (const juce::String& text, juce::Colour& colour)
{
    if (! text.startsWith ("#") && ! text.startsWith ("0x"))
        return false;
    colour = juce::Colour::fromString (text).withAlpha (1.0f);
    return true;
}

void resizeRow (Comp_Base& row, int pixels)
{
    if (auto* lamps = dynamic_cast<Comp_ValueIO*> (&row))
        lamps->SetRowSize (pixels);
    else if (auto* value = dynamic_cast<Comp_BaseValue*> (&row))
        value->SetTextSize (pixels);
}

std::unique_ptr<Comp_Base> createCodesRow (const juce::String& kind)
{
    if (kind == "gcodes")
        return std::make_unique<Comp_ValueGCodes>();
    if (kind == "mcodes")
        return std::make_unique<Comp_ValueMCodes>();
    if (kind == "othercodes")
        return std::make_unique<Comp_ValueOtherCodes>();
    return nullptr;
}

// keyword source kind caption options ...
std::unique_ptr<Comp_Base> createValueRow (bool isExpression, const juce::StringArray& tokens)
{
    const auto source = withoutQuotes (tokens[1]);
    std::unique_ptr<Comp_BaseValue> row;
    if (isExpression)
        row = std::make_unique<Comp_ValueExpr> (source);
    else
        row = std::make_unique<Comp_ValueParam> (source);
    row->SetType (tokens.size() > 2 ? readKind (withoutPrefix (tokens[2], "typ=")) : 3);
    row->SetCaption (tokens.size() > 3 ? withoutPrefix (tokens[3], "name=") : tokens[1]);
    return row;
}
}

Comp_StateParams::Comp_StateParams (const juce::File& file, const juce::String& title)
{
    setName (title);
    juce::StringArray lines;
    readProfileFile (file, lines);
    for (const auto& line : lines)
        ReadLine (line.trim());
}

void Comp_StateParams::ReadLine (const juce::String& line)
{
    if (line.startsWith ("---"))
    {
        AddSeparator();
        return;
    }
    const auto tokens = juce::StringArray::fromTokens (line, " \t", "\"");
    if (line.startsWith (";") || tokens.size() < 2)
        return;

    const auto keyword = tokens[0].trimCharactersAtEnd (":");
    const auto argument = withoutQuotes (tokens[1]);
    std::unique_ptr<Comp_Base> row;
    int firstOption = 2;
    if (keyword == "name")
        setName (argument);
    else if (keyword == "panel")
        row = createCodesRow (argument);
    else if (keyword == "io")
        row = Comp_ValueIO::Create (argument);
    else if (keyword == "label")
        row = std::make_unique<Comp_ValueLabel> (argument);
    else if (keyword == "param" || keyword == "named" || keyword == "expr")
    {
        row = createValueRow (keyword == "expr", tokens);
        firstOption = 4;
    }
    if (row != nullptr)
        ReadOptions (Add (std::move (row)), tokens, firstOption);
}

void Comp_StateParams::ReadOptions (Comp_Base& row, const juce::StringArray& tokens, int first)
{
    auto* lamps = dynamic_cast<Comp_ValueIO*> (&row);
    auto* ownLamps = dynamic_cast<Comp_ValueIOCustom*> (&row);
    for (int i = first; i < tokens.size(); ++i)
    {
        const auto key = tokens[i].upToFirstOccurrenceOf ("=", false, false);
        const auto value = withoutQuotes (tokens[i].fromFirstOccurrenceOf ("=", false, false));
        juce::Colour colour;
        if (key == "colorname" && readColour (value, colour))
            row.SetCaptionColour (colour);
        else if (key == "color" && readColour (value, colour))
            row.SetValueColour (colour);
        else if (key == "size")
            resizeRow (row, juce::jlimit (20, 100, value.getIntValue()));
        else if (key == "name" && lamps != nullptr)
            lamps->SetName (value);
        else if (key == "led" && ownLamps != nullptr)
            ownLamps->SetLEDs (value, 0);
    }
}
