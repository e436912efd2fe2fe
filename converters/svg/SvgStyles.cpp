#include "converters/svg/SvgStyles.h"

#include "converters/svg/SvgElement.h"

static std::string withoutComments (const std::string& text)
{
    std::string rest;
    for (size_t at = 0; at < text.size();)
    {
        const size_t begin = std::min (text.find ("/*", at), text.size()), end = text.find ("*/", begin + 2);
        rest.append (text, at, begin - at);
        at = end == std::string::npos ? text.size() : end + 2;
    }
    return rest;
}

void SvgStyles::Add (const juce::String& styleSheet)
{
    const auto text = withoutComments (styleSheet.replace ("<!--", "").replace ("-->", "").toStdString());
    for (size_t at = 0, open; (open = text.find ('{', at)) != std::string::npos;)
    {
        size_t close = open;
        for (int depth = 1; depth > 0 && ++close < text.size();)
            depth += text[close] == '{' ? 1 : text[close] == '}' ? -1 : 0;
        const auto selectors = juce::String (text.substr (at, open - at)).fromLastOccurrenceOf (";", false, false).trim();
        at = std::min (close + 1, text.size());
        if (selectors.startsWithChar ('@'))
            continue;
        const auto properties = std::make_shared<const Properties> (Read (text.substr (open + 1, close - open - 1)));
        for (const auto& selector : juce::StringArray::fromTokens (selectors, ",", {}))
            AddRule (selector, properties);
    }
}

// "name: value; other: value !important"
SvgStyles::Properties SvgStyles::Read (const juce::String& text)
{
    Properties properties;
    for (const auto& item : juce::StringArray::fromTokens (text, ";", "\"'"))
    {
        const auto value = item.fromFirstOccurrenceOf (":", false, false);
        const bool isImportant = value.fromLastOccurrenceOf ("!", false, false).trim().equalsIgnoreCase ("important");
        const auto plain = (isImportant ? value.upToLastOccurrenceOf ("!", false, false) : value).trim();
        if (plain.isNotEmpty())
            properties.push_back ({item.upToFirstOccurrenceOf (":", false, false).trim(), plain, isImportant});
    }
    return properties;
}

// "#layer > g rect.thin"
void SvgStyles::AddRule (const juce::String& selector, const std::shared_ptr<const Properties>& properties)
{
    if (selector.containsAnyOf (":[+~|\\"))
        return;
    Rule rule{{}, 0, properties};
    for (const auto& word : juce::StringArray::fromTokens (selector.replace (">", " > "), false))
    {
        if (word == ">" && ! rule.parts.empty())
            rule.parts.back().isParent = true;
        if (word == ">" || word.isEmpty())
            continue;
        rule.parts.push_back ({{}, false});
        for (int begin = 0, end; begin < word.length(); begin = end)
        {
            end = word.indexOfAnyOf (".#", begin + 1);
            if (end < 0)
                end = word.length();
            const auto mark = word.substring (begin, end);
            rule.weight += mark[0] == '#' ? 10000 : mark[0] == '.' ? 100 : mark != "*";
            if (mark != "*")
                rule.parts.back().marks.add (mark);
        }
    }
    const auto isLighter = [] (int weight, const Rule& other) { return weight < other.weight; };
    if (! rule.parts.empty())
        rules.insert (std::upper_bound (rules.begin(), rules.end(), rule.weight, isLighter), std::move (rule));
}

bool SvgStyles::Fits (const Rule& rule, const SvgElement& element)
{
    const auto fits = [] (const SvgElement& one, const Part& part)
    {
        return std::all_of (part.marks.begin(), part.marks.end(),
                            [&one] (const juce::String& mark) { return one.Marks().contains (mark); });
    };
    auto part = rule.parts.rbegin(), outer = part;
    if (! fits (element, *part++))
        return false;
    const SvgElement* last = nullptr; // that was tried for the outer part, from which a search can go on
    for (const auto* around = element.Parent(); part != rule.parts.rend(); around = around->Parent())
    {
        if (around == nullptr)
            return false;
        if (! part->isParent)
        {
            last = around;
            outer = part;
        }
        if (fits (*around, *part))
            ++part;
        else if (last == nullptr)
            return false;
        else
        {
            around = last;
            part = outer;
        }
    }
    return true;
}

juce::StringPairArray SvgStyles::Find (const SvgElement& element) const
{
    std::vector<const Properties*> all;
    for (const auto& rule : rules)
        if (Fits (rule, element))
            all.push_back (rule.properties.get());
    const auto own = Read (withoutComments (element.Xml().getStringAttribute ("style").toStdString()));
    all.push_back (&own);

    juce::StringPairArray found;
    for (const bool isImportant : {false, true})
        for (const auto* properties : all)
            for (const auto& property : *properties)
                if (property.isImportant == isImportant)
                    found.set (property.name, property.value);
    return found;
}
