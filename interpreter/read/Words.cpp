/*
 * Turns the characters of a line into the entries of words. ReadWordOrComment picks a reader by
 * the first character, and the reader moves position past what it took. Letter words hold a value
 * and a present flag, while G and M codes go into one slot per group, where a negative number
 * means empty. ReadG and ReadM compare a new code with those already stored before they store it,
 * so the order on the line decides which code a message names first. IF, THEN and DPRNT count only
 * where BeginsLine holds; elsewhere their first letters begin ordinary words.
 */
#include "interpreter/read/Characters.h"
#include "interpreter/read/CodeTables.h"
#include "interpreter/read/LineReader.h"
#include "interpreter/read/Numbers.h"

namespace Interpreter
{

namespace
{

// Compares a prefix only and ignores the case of text. A text that ends early fails at its final
// zero, so nothing behind it is read.
bool StartsWithWord (const char* text, const char* upperCaseWord)
{
    for (; *upperCaseWord != 0; text++, upperCaseWord++)
        if (ToUpper (*text) != *upperCaseWord)
            return false;
    return true;
}

// Gives -1 when all slots are empty. 0 can't serve for that, because it is the code of G0 and M0.
int FirstCode (const int* codes, int count)
{
    auto found = std::find_if (codes, codes + count, [] (int code) { return code >= 0; });
    return found != codes + count ? *found : -1;
}

// Shape codes stand alone among G and M codes.
bool IsShapeCode (int code)
{
    // Codes are kept in tenths, so these are G6 to G6.3.
    return code >= 60 && code <= 63;
}

} // namespace

// Takes tenths, so 921 stands for G92.1. The type is double because ReadG also passes rejected
// numbers, which may not fit an int.
std::string GCodeText (double code)
{
    return "G" + formatFixed (code / 10.0, 6, true);
}

std::string MCodeText (int code)
{
    return "M" + std::to_string (code);
}

int LineReaderCls::ReadWordOrComment (char c)
{
    switch (c)
    {
        case 'X':
        case 'Y':
        case 'Z':
        case 'A':
        case 'B':
        case 'C':
        case 'U':
        case 'V':
        case 'W': return ReadWord (c, true);
        case 'G': return ReadG();
        case 'M': return ReadM();
        case 'I': return ReadI();
        case 'T': return ReadT();
        case 'D': return ReadD();
        case 'F':
        case 'S':
        case 'J':
        case 'K':
        case 'P':
        case 'Q':
        case 'R':
        case 'E':
        case 'H':
        case 'L':
        case '@':
        case '^': return ReadWord (c, false);
        case '(':
        // 0 means that no character is replaced by a blank.
        case ';': return ReadComment (0);
        case '/': return ReadOptional();
        case '#':
            if (ReadParameterSet() != 0)
                return 1;
            SkipBlanks(); // #1 = #2 / 2 would be #2, and the rest a comment
            // A // behind the assignment is still a comment; only a single slash is refused.
            return text[position] == '/' && text[position + 1] != '/' ? FailDivision() : 0;
        case '$': return ReadLookupValue();
        // ReadScriptBlock has to come first, since it takes the ! and the { off the script text.
        case '!': return ReadScriptBlock() != 0 ? 1 : ReadScriptText();
        case '[':
        {
            double value = 0.0;
            if (ReadExpression (value, false, false) != 0)
            {
                // Otherwise the result of an earlier expression could still be read under this
                // name.
                modalState->namedValues.RemoveKey ("_expr");
                return 1;
            }
            modalState->namedValues.SetKeyValue ("_expr", true, true, -1, FeedsMachine(), value);
            return 0;
        }
        default: return Fail ("ParseLine", "Unknown character '%c'", text[position]);
    }
}

int LineReaderCls::ReadWord (char letter, bool nonFiniteToZero)
{
    const char method[] = {'R', 'e', 'a', 'd', letter, 0};
    const char* name = letter == '@' ? "ReadPolarDist" : letter == '^' ? "ReadPolarAngle" : method;
    position++;
    // A repeated letter is refused before its value is read, and present is set only after the
    // value was read without error.
    auto& word = *words.Find (letter);
    if (word.present)
        return Fail (name, "Multiple '%c' words in one line", letter);
    if (ReadNumberValue (word.value, true, nonFiniteToZero) != 0)
        return Trace (name);
    word.present = true;
    itemCount++;
    return 0;
}

int LineReaderCls::ReadI()
{
    if (! BeginsLine() || ! StartsWithWord (text + position, "IF"))
        return ReadWord ('I', false);

    position += 2;
    SkipBlanks();
    if (text[position] != '[')
        return Fail ("ReadI", "Invalid syntax %s", "IF");
    double condition = 0.0;
    if (ReadNumberValue (condition, false, false) != 0)
        return Trace ("ReadI");
    // When true, reading goes on behind the condition, where ifTrue lets ReadT accept THEN. When
    // false, ReadEOL deals with the rest of the line.
    if (IsTrueCondition (condition))
    {
        ifTrue = true;
        return 0;
    }
    return ReadEOL (false) != 0 ? Trace ("ReadI") : 0;
}

int LineReaderCls::ReadT()
{
    if (! BeginsLine() || ! ifTrue || ! StartsWithWord (text + position, "THEN"))
        return ReadWord ('T', false);
    position += 4;
    SkipBlanks();
    // One condition allows one THEN; a second would be read as a T word.
    ifTrue = false;
    return 0;
}

int LineReaderCls::ReadD()
{
    if (! BeginsLine() || ! StartsWithWord (text + position, "DPRNT"))
        return ReadWord ('D', false);
    position += 5;
    SkipBlanks();
    if (text[position] != '[')
        return Fail ("ReadD", "Invalid syntax %s", "DPRNT");
    std::string printed;
    // position is on the [, which makes ] the closing bracket. With #1 = 1.25, DPRNT[X#1[53]*Y] is
    // stored as print,X1.25 Y.
    if (ReadBracketComment ('*', printed) != 0)
        return Trace ("ReadD");
    bracketComments.AddLines ("print," + printed);
    return 0;
}

int LineReaderCls::FailTogether (const char* method, const std::string& first, const std::string& second)
{
    return Fail (method, "Commands '%s' and '%s' can not be used in same line", first.c_str(), second.c_str());
}

int LineReaderCls::ReadG()
{
    position++;
    double value = 0.0;
    if (ReadNumberValue (value, true, false) != 0)
        return Trace ("ReadG");
    // A value computed by the program may miss the code a little.
    const double tenths = value * 10.0, below = std::floor (tenths);
    // Accepts a thousandth of a tenth on either side: 91.09995 is 910.9995 tenths and becomes 911,
    // 91.00005 becomes 910, and 54.05 with 540.5 is no code.
    const bool isNext = tenths - below > 0.999, isCode = isNext || tenths - below <= 0.001;
    const double rounded = isNext ? below + 1.0 : below;
    // The range is tested before the cast, because converting a double that doesn't fit an int is
    // undefined. NaN fails isCode already.
    const auto* row = isCode && rounded >= 0.0 && rounded <= 999.0 ? FindGCode ((int) rounded) : nullptr;
    if (row == nullptr)
        return Fail ("ReadG", "Unknown G-code '%s'", GCodeText (rounded).c_str());

    int code = row->code;
    auto conflict = [this, code] (int first, bool isM)
    { return FailTogether ("ReadG", isM ? MCodeText (first) : GCodeText (first), GCodeText (code)); };

    int& slot = words.gCodes[row->group];
    int stored = code;
    if (slot >= 0)
    {
        // G80 is the one code that may share the motion slot: G80 G0 and G0 G80 both leave 0 in
        // it.
        if (row->group != GroupMotion || (slot != 800 && code != 800))
            return conflict (slot, false);
        if (code == 800)
            stored = slot; // the motion wins over the G80 beside it
    }
    for (int group : {(int) MGroupUnknown, (int) MGroupProgram})
        if (words.mCodes[group] >= 0)
            return conflict (words.mCodes[group], true);
    // This also refuses a G80 that the test of the slot let through.
    if (IsShapeCode (code))
        if (int first = FirstCode (words.gCodes, gGroupCount); first >= 0)
            return conflict (first, false);
    // The count leaves out the slot MGroupUnknown, which the loop above has tested. An M word
    // behind a macro call isn't refused; ReadM takes it as an argument.
    if (IsShapeCode (code) || row->group == GroupMacroCall)
        if (int first = FirstCode (words.mCodes, MGroupUnknown); first >= 0)
            return conflict (first, true);
    if (IsShapeCode (words.gCodes[GroupMotion]))
        return conflict (words.gCodes[GroupMotion], false);

    // Stored after all tests, so a refused code changes nothing. CheckCodes skips the G codes
    // while gCount is 0, so the count must rise with the slot.
    words.gCount++;
    slot = stored;
    itemCount++;
    return 0;
}

int LineReaderCls::ReadM()
{
    position++;
    // Behind a macro call or a user's M code an M word is an argument.
    if (words.gCodes[GroupMacroCall] >= 0 || words.mCodes[MGroupUnknown] > 99)
    {
        if (words.M.present)
            return Fail ("ReadM", "Multiple '%s' words in one line", "M");
        if (ReadNumberValue (words.M.value, true, false) != 0)
            return Trace ("ReadM");
        words.M.present = true;
        itemCount++;
        return 0;
    }

    int code = 0;
    if (ReadIntegerValue (code) != 0)
        return Trace ("ReadM");
    if (code < 0 || code > 999)
        return Fail ("ReadM", "Unknown M-code '%s'", MCodeText (code).c_str());
    const auto* row = FindMCode (code);
    // A code without a row in the table shares one group with all others of that kind, so a line
    // can hold one of them.
    const int group = row != nullptr ? row->group : MGroupUnknown;

    auto conflict = [this, code] (int first, bool isM)
    { return FailTogether ("ReadM", isM ? MCodeText (first) : GCodeText (first), MCodeText (code)); };
    if (words.mCodes[group] >= 0)
        return conflict (words.mCodes[group], true);
    // Flood and mist have slots of their own and may stand together, but the code that ends
    // coolant goes with neither, in either order.
    if (group == MGroupCoolantOff)
    {
        for (int coolant : {(int) MGroupFlood, (int) MGroupMist})
            if (words.mCodes[coolant] >= 0)
                return conflict (words.mCodes[coolant], true);
    }
    if ((group == MGroupMist || group == MGroupFlood) && words.mCodes[MGroupCoolantOff] >= 0)
        return conflict (words.mCodes[MGroupCoolantOff], true);
    // Codes of these two groups tolerate no other G or M code before them; the loop below refuses
    // M codes that come after them.
    if (group == MGroupUnknown || group == MGroupProgram)
    {
        if (int first = FirstCode (words.mCodes, mGroupCount); first >= 0)
            return conflict (first, true);
        if (int first = FirstCode (words.gCodes, gGroupCount); first >= 0)
            return conflict (first, false);
    }
    for (int alone : {(int) MGroupProgram, (int) MGroupUnknown})
        if (words.mCodes[alone] >= 0)
            return conflict (words.mCodes[alone], true);
    if (IsShapeCode (words.gCodes[GroupMotion]))
        return conflict (words.gCodes[GroupMotion], false);

    words.mCount++;
    words.mCodes[group] = code;
    itemCount++;
    return 0;
}

} // namespace Interpreter
