/*
 * Cuts a line of G-code into runs of text of one colour each, in a single pass. Split offers each
 * character to BeginsRest, which may claim the remainder of the line, and otherwise to Next, which
 * deals with brackets and parameters and leaves the rest to NextOfWord. What a character means
 * depends on the flags left by those before it. Begin opens runs freely, because Finish joins
 * neighbours of the same colour.
 */
#include "ui/panels/GCodeColours.h"

#include "settings/Settings.h"

#include <cwchar>
#include <utility>

namespace
{
constexpr double ellipsisLength = 3;

bool isAnyOf (wchar_t c, const wchar_t* characters)
{
    // wcschr also finds the terminating zero, so a null character would otherwise belong to every
    // set.
    return c != 0 && std::wcschr (characters, c) != nullptr;
}

uint32_t SettingsStruct::*colourOfWord (wchar_t letter)
{
    switch (letter)
    {
        case 'G': return &SettingsStruct::uiGCodeColorGWord;
        case 'M': return &SettingsStruct::uiGCodeColorMWord;
        case 'N': return &SettingsStruct::uiGCodeColorNWord;
        case 'S': return &SettingsStruct::uiGCodeColorSWord;
        case 'T': return &SettingsStruct::uiGCodeColorTWord;
        case 'F': return &SettingsStruct::uiGCodeColorFWord;
        default: return nullptr;
    }
}

// Splits one line, character by character.
class Colouring
{
public:
    explicit Colouring (double characters) : room (characters) {}

    std::vector<ColouredText> Split (const std::wstring& line)
    {
        // Tabs count twice because Append writes two spaces for each.
        const double tabs = double (std::count (line.begin(), line.end(), L'\t')), length = double (line.size()) + tabs;
        double used = 0;
        for (const wchar_t c : line)
        {
            used += c == '\t' ? 2 : 1;
            // With room for 10, a line of 12 plain characters keeps 7, and the dots fill the last
            // 3 places. A line of exactly 10 stays whole.
            if (length > room && used > room - ellipsisLength)
            {
                // Stores the pending run before the dots overwrite it; the Finish after the loop
                // then stores the dots.
                Finish();
                run = {L"...", s.uiGCodeColorOther};
                break;
            }
            // Inside brackets or a parameter name BeginsRest is not asked, so the "o" in "#<tool>"
            // starts no O word and a "/" in an expression remains a division.
            if (takesRest)
                Append (c);
            else if (depth != 0 || inName || ! BeginsRest (c))
                Next (c);
        }
        Finish();
        return std::move (runs);
    }

private:
    void Append (wchar_t c)
    {
        if (c == '\t')
            run.text += L"  ";
        else
            run.text += c;
    }

    void Finish()
    {
        if (run.text.empty())
            return;
        if (! runs.empty() && runs.back().colour == run.colour)
            runs.back().text += run.text;
        else
            runs.push_back (run);
        run.text.clear();
    }

    void Begin (uint32_t colour, wchar_t c)
    {
        Finish();
        run.colour = colour;
        Append (c);
    }

    void BeginRest (uint32_t colour, wchar_t c)
    {
        run.colour = colour;
        takesRest = true;
        Append (c);
    }

    // Comments, skipped lines and lines with an O word are of one colour to their end.
    bool BeginsRest (wchar_t c)
    {
        // With gcodeOptionalBlock at 0 the first slash claims the rest. Otherwise the exchange
        // lets the first one pass as an ordinary character, and only a second one claims it.
        const bool skipped = c == '/' && (s.gcodeOptionalBlock == 0 || std::exchange (slashSeen, true));
        if (skipped || c == '(' || c == ';')
            BeginRest (s.uiGCodeColorComment, c);
        else if (c == 'O' || c == 'o')
            BeginRest (s.uiGCodeColorOWord, c);
        return takesRest;
    }

    void Next (wchar_t c)
    {
        if (c == '[' || c == ']')
        {
            // Characters between the brackets are appended to the bracket's run, so an expression,
            // nested or not, has one colour.
            depth += c == '[' ? 1 : -1;
            wantsNumber = inNumber = false;
            Begin (s.uiGCodeColorExpression, c);
        }
        else if (depth != 0)
            Append (c);
        else if (c == '#')
        {
            inParameter = true;
            wantsNumber = inNumber = false;
            Begin (s.uiGCodeColorNumber, c);
        }
        else if (! inParameter || ! ContinuesParameter (c))
            NextOfWord (c);
    }

    bool ContinuesParameter (wchar_t c)
    {
        // Digits and spaces continue a numbered parameter, anything up to ">" a named one. The
        // character that ends it is left for NextOfWord.
        if (c == '<')
            inName = true;
        else if (! (inName ? c != '>' : isAnyOf (c, L" 0123456789")))
        {
            inName = false;
            wantsNumber = true;
            return false;
        }
        Begin (run.colour, c);
        return true;
    }

    void NextOfWord (wchar_t c)
    {
        const wchar_t letter = c >= 'a' && c <= 'z' ? wchar_t (c - 'a' + 'A') : c;
        if (isAnyOf (c, L"0123456789+-."))
        {
            // In "X-1.5" the minus opens a number run and "1.5" joins it. In "G1" no number is
            // awaited, so the 1 joins the G and shares its colour.
            if (wantsNumber && ! inNumber)
            {
                inNumber = true;
                Begin (s.uiGCodeColorNumber, c);
            }
            else if (inParameter)
                Begin (run.colour, c);
            else
                Append (c);
            inParameter = false;
            return;
        }

        inParameter = inNumber = false;
        wantsNumber = isAnyOf (letter, L"XYZABCUVW@^IJKR=");
        // Letters with a colour of their own come first. "=" awaits a number like an axis letter
        // but is no axis, hence its exception below.
        if (const auto word = colourOfWord (letter))
            Begin (s.*word, c);
        else if (! wantsNumber || c == '=')
            Begin (s.uiGCodeColorOther, c);
        else
            Begin (isAnyOf (letter, L"IJKR") ? s.uiGCodeColorIJKRWord : s.uiGCodeColorAxisWord, c);
    }

    const SettingsStruct& s = Settings();
    std::vector<ColouredText> runs;
    // Reads s, so s must stay declared above it: members are initialised in order of declaration.
    ColouredText run{{}, s.uiGCodeColorOther};
    const double room;
    int depth = 0; // of brackets
    bool takesRest = false, slashSeen = false;
    bool inParameter = false, inName = false; // behind "#", between "<" and ">"
    bool wantsNumber = false, inNumber = false;
};
}

std::vector<ColouredText> colourGCode (const std::wstring& line, double room)
{
    // Each line needs a new Colouring, as its flags and bracket depth are never reset.
    return Colouring (room).Split (line);
}
