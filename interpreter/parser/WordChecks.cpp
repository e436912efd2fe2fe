#include "interpreter/parser/Characters.h"
#include "interpreter/parser/CodeTables.h"
#include "interpreter/parser/LineParse.h"
#include "interpreter/parser/Numbers.h"

namespace Interpreter
{

namespace
{

constexpr char axisLetters[] = "XYZABCUVW";
constexpr char allArguments[] = "ABCIJKDEFHLMPQRSTUVWXYZ"; // what an M code without a row may use

bool HoldsAny (const LineWordsStruct& words, const char* letters)
{
    for (; *letters != 0; letters++)
        if (words.Find (*letters)->present)
            return true;
    return false;
}

std::string PresentLetters (const LineWordsStruct& words, const char* letters)
{
    std::string present;
    for (; *letters != 0; letters++)
        if (words.Find (*letters)->present)
            present += *letters;
    return present;
}

// The first letter of a code's required words that the line lacks, 0 when none does.
char FindMissingWord (const LineWordsStruct& words, const char* required)
{
    for (; *required != 0; required++)
    {
        const bool given = *required == '*'   ? HoldsAny (words, axisLetters) || words.E.present
                           : *required == 'N' ? words.hasN
                                              : words.Find (*required)->present;
        if (! given)
            return *required;
    }
    return 0;
}

} // namespace

// How many commands of the line list each letter, whether the word is there or not.
struct LineParseCls::WordUseTally
{
    uint8_t uses[32] = {}; // '@' is 0
    int axisUses = 0;

    uint8_t& Uses (char letter) { return uses[letter - '@']; }

    // The letter that another command of the line lists too, 0 when there is none.
    char Add (const char* letters)
    {
        for (; *letters != 0; letters++)
        {
            const char c = *letters;
            const int count = ++Uses (c);
            axisUses += c == '@' || c == '^' || strchr (axisLetters, c) != nullptr ? 1 : 0;
            // D and E may be shared, but not beside a second use of the other.
            if (c == 'D' || c == 'E')
            {
                const char other = c == 'D' ? 'E' : 'D';
                if (Uses (other) > 1)
                    return other;
            }
            else if (count > 1)
                return c;
        }
        return 0;
    }
};

int LineParseCls::CheckG (int code, WordUseTally& tally, bool shareH)
{
    if (code < 0)
        return 0;
    const auto* row = FindGCode (code == toolOffsetRapid ? 0 : code);
    if (row == nullptr)
        return Fail ("CheckG", "Unexpected");
    const char shared = tally.Add (row->allowed);
    if (shared != 0 && ! (shared == 'H' && shareH))
        return Fail ("CheckG", "Commands that use same words are not allowed");
    if (const char missing = FindMissingWord (words, row->required))
        return Fail ("CheckG", "Command '%s' without required '%s' word", GCodeText (row->code).c_str(),
                     missing == '*' ? "AXIS" : std::string (1, missing).c_str());
    return 0;
}

int LineParseCls::CheckM (int code, WordUseTally& tally)
{
    if (code < 0)
        return 0;
    const auto* row = FindMCode (code);
    const char shared = tally.Add (row != nullptr ? row->allowed : allArguments);
    if (shared != 0 && (row == nullptr || words.Find (shared)->present))
        return Fail ("CheckM", "Commands that use same words are not allowed");
    if (const char missing = row != nullptr ? FindMissingWord (words, row->required) : (char) 0)
        return Fail ("CheckM", "Command '%s' without required '%c' word", MCodeText (code).c_str(), missing);
    return 0;
}

// E is the rotary axis of the selected tool.
int LineParseCls::ReplaceEWord()
{
    const auto present = PresentLetters (words, "ABC");
    if (! present.empty())
        return FailTogether ("ReplaceEWord", "E", present);
    auto& target = modalState->selectedTool == 2 ? words.B : modalState->selectedTool == 3 ? words.C : words.A;
    target = words.E;
    words.E.present = false;
    return 0;
}

/**
    Scripts write tiny values as 1.5E-05. Where no command of the line has a use for the word E-05, it is the rest of a number
    that would be wrong by powers of ten without it.
*/
int LineParseCls::CheckExponent()
{
    const bool isAxis = words.H.present || (options.replaceEWord && words.gCodes[GroupMotion] >= 0);
    if (exponentStart < 0 || ! words.E.present || isAxis)
        return 0;
    for (int code : {120, 130, 650, 730, 760, 830}) // all others take E only with H
        if (words.gCodes[FindGCode (code)->group] == code)
            return 0;
    for (int code : words.mCodes)
        if (const auto* row = code >= 0 ? FindMCode (code) : nullptr; code > 99 || (row != nullptr && strchr (row->allowed, 'E')))
            return 0;

    int end = exponentStart;
    while (ToUpper (text[end]) != 'E')
        end++;
    for (end += 2; IsDigit (text[end]);)
        end++;
    return Fail ("CheckLine", "Invalid number %s", std::string (text + exponentStart, text + end).c_str());
}

int LineParseCls::CheckLine()
{
    int& motion = words.gCodes[GroupMotion];
    const int offsetCode = words.gCodes[GroupToolOffset];
    const bool setsToolOffset = offsetCode == 430 || offsetCode == 440;
    if (options.replaceEWord && words.E.present)
    {
        const int workOffset = words.gCodes[GroupWorkOffset];
        const bool setsPosition =
            words.gCodes[GroupNonModal] == 90 || words.gCodes[GroupAxisOffset] == 520 || workOffset == 920 || workOffset == 921;
        const bool moves = (motion >= 0 && motion <= 30) || motion == 280 || motion == 300;
        if (! words.H.present && ((motion < 0 && setsPosition) || moves)) // behind H it is the axis's value
            if (ReplaceEWord() != 0)
                return Trace ("CheckLine");
    }

    WordUseTally tally;
    const bool shareH = setsToolOffset && (motion == 0 || motion == 10);
    if (words.gCount > 0)
        for (int code : words.gCodes)
            if (CheckG (code, tally, shareH) != 0)
                return Trace ("CheckLine");
    if (words.mCount > 0)
        for (int code : words.mCodes)
            if (CheckM (code, tally) != 0)
                return Trace ("CheckLine");

    const bool hasPolar = words.PolarDist.present || words.PolarAngle.present;
    if (tally.axisUses == 0 && (hasPolar || HoldsAny (words, axisLetters) || HoldsAny (words, "IJK")))
    {
        // Axis words that no command takes belong to the motion that is in force.
        if (words.mCodes[MGroupModalState] >= 0 || words.mCodes[MGroupProgram] >= 0)
            return FailTogether ("CheckLine", "M", PresentLetters (words, hasPolar ? "^@" : axisLetters));
        if (motion >= 0 && motion != 800)
            return Fail ("CheckLine", "Unexpected");
        if (motion < 0)
        {
            motion = setsToolOffset ? toolOffsetRapid : modalState->motionMode;
            if (motion == 800)
                motion = options.feedWithoutMotion != 0 ? 10 : 0;
        }
        if (CheckG (motion, tally, setsToolOffset) != 0)
            return Trace ("CheckLine");
    }

    if (CheckExponent() != 0)
        return Trace ("CheckLine");

    // F, S, T and N act without a command.
    for (const char* letter = "XYZABCUVW@^IJKPQRDEHLM"; *letter != 0; letter++)
        if (words.Find (*letter)->present && tally.Uses (*letter) == 0)
            return Fail ("CheckLine", "Word '%c' without command that uses it", *letter);
    if (hasPolar)
    {
        static constexpr const char* inPlane[] = {"XY", "YZ", "ZX"};
        const auto present = PresentLetters (words, inPlane[std::clamp (modalState->plane, 0, 2)]);
        if (! present.empty())
            return Fail ("CheckLine", "Polar coordinates and %c word not allowed", present[0]);
    }
    return 0;
}

} // namespace Interpreter
