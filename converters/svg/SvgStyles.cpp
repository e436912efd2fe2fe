/*
 * Turns style sheets into rules ordered by weight and finds what they say of an element. A sheet
 * is cut into selectors and blocks; a block is read once and shared by the rules of its selectors.
 * A lookup matches the rules against the element and those around it, puts the style attribute
 * after them and lets later values overwrite earlier ones. Rules that can't be read don't take
 * part, but may leave a mark that there could be more colour. Sheets have to be added before a
 * lookup to count in it.
 */
#include "converters/svg/SvgStyles.h"

#include "converters/svg/SvgElement.h"

static constexpr const char* unreadMarks = ":[+~|\\"; // of selectors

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

static bool isForScreen (const juce::String& media)
{
    auto all = juce::StringArray::fromTokens (media, ",", {});
    all.trim();
    // Whole items are compared: "print, screen" fits, "screen and (color)" doesn't.
    return media.trim().isEmpty() || all.contains ("all", true) || all.contains ("screen", true);
}

// Whether a property in these rules, however deep, gives a colour.
static bool canPaint (const juce::String& rules)
{
    const auto paints = [] (const juce::String& item)
    {
        const auto name = item.upToFirstOccurrenceOf (":", false, false).trim();
        const auto value = item.fromFirstOccurrenceOf (":", false, false).trim();
        return (name.equalsIgnoreCase ("fill") || name.equalsIgnoreCase ("stroke")) && ! value.startsWithIgnoreCase ("none");
    };
    // Splitting at braces too brings nested declarations out: "g { fill: red }" gives "fill: red"
    // as an item of its own.
    const auto all = juce::StringArray::fromTokens (rules, ";{}", {});
    return std::any_of (all.begin(), all.end(), paints);
}

void SvgStyles::Add (const juce::String& styleSheet)
{
    const auto text = withoutComments (styleSheet.replace ("<!--", "").replace ("-->", "").toStdString());
    const auto imported =
        juce::String (text).fromFirstOccurrenceOf ("@import", false, true).upToFirstOccurrenceOf (";", false, false);
    mayPaintMore = mayPaintMore || (imported.isNotEmpty() && ! imported.containsIgnoreCase ("font"));
    for (size_t at = 0, open; (open = text.find ('{', at)) != std::string::npos;)
    {
        // What ended before the selector is cut off: first a statement like "@import" up to its
        // semicolon, then the closing brace of a media block that was entered.
        const auto before = juce::String (text.substr (at, open - at)).fromLastOccurrenceOf (";", false, false);
        const auto selectors = before.fromLastOccurrenceOf ("}", false, false).trim();
        const juce::String media = "@media";
        if (selectors.startsWithIgnoreCase (media) && isForScreen (selectors.substring (media.length())))
        {
            at = open + 1; // the rules within count like all others
            continue;
        }
        size_t close = open;
        // Stops at the matching brace or, if there is none, at the end of the text, so that a
        // block that was cut short still counts.
        for (int depth = 1; depth > 0 && ++close < text.size();)
            depth += text[close] == '{' ? 1 : text[close] == '}' ? -1 : 0;
        at = std::min (close + 1, text.size());
        const juce::String block (text.substr (open + 1, close - open - 1));
        // One unread selector makes the whole list count as unread here, yet "rect, a:hover" still
        // gets its rule for "rect", as AddRule looks at each selector again.
        const bool isRead =
            ! selectors.startsWithChar ('@') && ! selectors.containsAnyOf (unreadMarks) && ! block.containsChar ('{');
        mayPaintMore = mayPaintMore || (! isRead && canPaint (block));
        if (selectors.startsWithChar ('@'))
            continue;
        const auto properties = std::make_shared<const Properties> (Read (block));
        for (const auto& selector : juce::StringArray::fromTokens (selectors, ",", {}))
            AddRule (selector, properties);
    }
}

// "name: value; other: value !important"
SvgStyles::Properties SvgStyles::Read (const juce::String& text)
{
    Properties properties;
    // Quoted semicolons don't split. An item without a colon has an empty value and is dropped
    // below, as is the blank after the last semicolon.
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
    if (selector.containsAnyOf (unreadMarks))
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
            // Searching from the second character on keeps the leading "." or "#" in the mark:
            // "rect.thin" becomes "rect" and ".thin".
            end = word.indexOfAnyOf (".#", begin + 1);
            if (end < 0)
                end = word.length();
            const auto mark = word.substring (begin, end);
            // "#layer > g rect.thin" adds up to 10000 + 1 + 1 + 100 = 10102. The steps keep a
            // class above names and an id above classes as long as there are fewer than 100 of a
            // kind.
            rule.weight += mark[0] == '#' ? 10000 : mark[0] == '.' ? 100 : mark != "*";
            if (mark != "*")
                rule.parts.back().marks.add (mark);
        }
    }
    // upper_bound puts a rule behind those of equal weight, so that the later one wins in Find. A
    // selector without parts must not get in, since Fits reads the last part unasked.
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
    // For "g.a > g rect" the nearest g may lack the right parent while one further out has it.
    // After such a miss the search returns to `outer` and goes on one element beyond `last`, so it
    // can't try the same place twice.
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
    // Important values are set in a second round, so they win over the style attribute too, unless
    // that is important itself. Within a round the order of `all` decides.
    for (const bool isImportant : {false, true})
        for (const auto* properties : all)
            for (const auto& property : *properties)
                if (property.isImportant == isImportant)
                    found.set (property.name, property.value);
    return found;
}
