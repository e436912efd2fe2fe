#include "interpreter/read/Characters.h"
#include "interpreter/read/CodeTables.h"
#include "interpreter/read/LineReader.h"
#include "interpreter/read/Numbers.h"

namespace Interpreter
{

namespace
{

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

bool SetsToolOffset (const LineWordsStruct& words)
{
    const int code = words.gCodes[GroupToolOffset];
    return code == 430 || code == 440;
}

// G0 to G3, G28 and G30.
bool IsPlainMove (int motion)
{
    return (motion >= 0 && motion <= 30) || motion == 280 || motion == 300;
}

// Behind H it is the axis's value.
bool IsEAnAxis (const LineWordsStruct& words)
{
    const int motion = words.gCodes[GroupMotion], workOffset = words.gCodes[GroupWorkOffset];
    const bool setsPosition =
        words.gCodes[GroupNonModal] == 90 || words.gCodes[GroupAxisOffset] == 520 || workOffset == 920 || workOffset == 921;
    return words.E.present && ! words.H.present && ((motion < 0 && setsPosition) || IsPlainMove (motion));
}

} // namespace

// How many commands of the line list each letter, whether the word is there or not.
struct LineReaderCls::WordUseTally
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

    // 0 when every word of the line has one. F, S, T and N act without.
    char FindWordWithoutCommand (const LineWordsStruct& words)
    {
        for (const char* letter = "XYZABCUVW@^IJKPQRDEHLM"; *letter != 0; letter++)
            if (words.Find (*letter)->present && Uses (*letter) == 0)
                return *letter;
        return 0;
    }
};

int LineReaderCls::CheckG (int code, WordUseTally& tally, bool shareH)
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

int LineReaderCls::CheckM (int code, WordUseTally& tally)
{
    if (code < 0)
        return 0;
    const auto* row = FindMCode (code);
    const char shared = tally.Add (row != nullptr ? row->allowed : argumentWords);
    if (shared != 0 && (row == nullptr || words.Find (shared)->present))
        return Fail ("CheckM", "Commands that use same words are not allowed");
    if (const char missing = row != nullptr ? FindMissingWord (words, row->required) : (char) 0)
        return Fail ("CheckM", "Command '%s' without required '%c' word", MCodeText (code).c_str(), missing);
    return 0;
}

// E is the rotary axis of the selected tool.
int LineReaderCls::ReplaceEWord()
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
int LineReaderCls::CheckExponent()
{
    const bool isAxis = words.H.present || (options.replaceEWord && words.gCodes[GroupMotion] >= 0);
    if (exponentStart < 0 || ! words.E.present || isAxis)
        return 0;
    for (int code : {120, 130, 650, 730, 760, 830}) // all others take E only with H
        if (words.gCodes[FindGCode (code)->group] == code)
            return 0;
    for (int code : words.mCodes)
        if (code > 99 || MCodeUsesLetter (code, 'E'))
            return 0;

    int end = exponentStart;
    while (ToUpper (text[end]) != 'E')
        end++;
    for (end += 2; IsDigit (text[end]);)
        end++;
    return Fail ("CheckLine", "Invalid number %s", std::string (text + exponentStart, text + end).c_str());
}

int LineReaderCls::CheckCodes (WordUseTally& tally)
{
    const int motion = words.gCodes[GroupMotion];
    const bool shareH = SetsToolOffset (words) && (motion == 0 || motion == 10);
    if (words.gCount > 0)
        for (int code : words.gCodes)
            if (CheckG (code, tally, shareH) != 0)
                return 1;
    if (words.mCount > 0)
        for (int code : words.mCodes)
            if (CheckM (code, tally) != 0)
                return 1;
    return 0;
}

// Axis words that no command takes belong to the motion that is in force.
int LineReaderCls::CheckWordsOfMotion (WordUseTally& tally)
{
    const bool hasPolar = HoldsAny (words, "@^");
    if (tally.axisUses > 0 || ! (hasPolar || HoldsAny (words, axisLetters) || HoldsAny (words, "IJK")))
        return 0;
    if (words.mCodes[MGroupModalState] >= 0 || words.mCodes[MGroupProgram] >= 0)
        return FailTogether ("CheckLine", "M", PresentLetters (words, hasPolar ? "^@" : axisLetters));

    int& motion = words.gCodes[GroupMotion];
    if (motion >= 0 && motion != 800)
        return Fail ("CheckLine", "Unexpected");
    if (motion < 0)
    {
        motion = SetsToolOffset (words) ? toolOffsetRapid : modalState->motionMode;
        if (motion == 800)
            motion = options.feedWithoutMotion != 0 ? 10 : 0;
    }
    return CheckG (motion, tally, SetsToolOffset (words));
}

// On other lathes G50 S1500 is the highest speed, and U and W are steps in X and Z.
int LineReaderCls::CheckLatheWords()
{
    const bool isG50Alone = words.gCodes[GroupScale] == 500 && words.gCount == 1;
    if (isG50Alone && (words.S.present || HoldsAny (words, axisLetters)))
        return Fail ("CheckLine",
                     "G50 only ends scaling. Write the highest speed as D after G96, and a zero with G92 (X is a radius)");
    if (modalState->latheMode == 1 && HoldsAny (words, "UW") && IsPlainMove (words.gCodes[GroupMotion]))
        return Fail ("CheckLine", "U and W are no steps in X and Z here. Write where X and Z end, and G28 alone");
    return 0;
}

int LineReaderCls::CheckLine()
{
    WordUseTally tally;
    if ((options.replaceEWord && IsEAnAxis (words) && ReplaceEWord() != 0) || CheckCodes (tally) != 0 ||
        CheckWordsOfMotion (tally) != 0 || CheckLatheWords() != 0 || CheckExponent() != 0)
        return Trace ("CheckLine");
    if (const char letter = tally.FindWordWithoutCommand (words))
        return Fail ("CheckLine", "Word '%c' without command that uses it", letter);
    if (HoldsAny (words, "@^"))
    {
        const auto present = PresentLetters (words, planeNames[std::clamp (modalState->plane, 0, 2)]);
        if (! present.empty())
            return Fail ("CheckLine", "Polar coordinates and %c word not allowed", present[0]);
    }
    return 0;
}

} // namespace Interpreter
