/*
 * Goes through a program line by line and notes where its subroutines are defined, as a rule from
 * the first word of each line. ParseSubsLine fetches a line and lets ScanItem look at it, which
 * sends O-words on to ScanSubs. programState carries over from line to line: 0 before the program
 * has begun, 1 within it, 2 inside a script block.
 */
#include "core/StringUtils.h"
#include "interpreter/read/Characters.h"
#include "interpreter/run/LineParse.h"

namespace Interpreter
{

// The first word of a line tells whether it defines a subroutine.
int LineParseCls::ParseSubsLine()
{
    ClearLine();
    bool found = false;
    if (FetchLine (found) != 0)
        return Trace ("ParseSubsLine");
    if (! found)
        return -1;
    int status = 0;
    while (status == 0 && position < textLength && text[position] != 0)
        status = ScanItem();
    // The line count moves on only after a status of 0, because ScanSubs stores currentLine as the
    // place of the definition.
    if (status == 0)
        frames.NextLine();
    return status == 1 ? Trace ("ParseSubsLine") : status;
}

int LineParseCls::ScanItem()
{
    const char c = text[position];
    if (IsBlank (c))
    {
        position++;
        return 0;
    }
    if (c < ' ' || c > '}')
        return Fail ("ParseSubsLine", "Invalid character");

    const int start = position;
    position = textLength; // nothing else of the line counts
    if (programState == 0 && start == 0 && c == '#' && text[1] == '!')
        return 0;
    if (programState == 2)
    {
        if (c != '!')
            return 0;
        if (text[start + 1] != '}')
            return Fail ("ParseSubsLine", "Unknown character '%.1s'", text + start + 1);
        scriptBlockEnded = true;
        programState = 1;
        position = start + 2;
        return 0;
    }
    if (c == '%')
    {
        const bool closes = programState == 1;
        programState = 1;
        return closes ? -1 : 0;
    }
    // A comment leaves programState at 0, so a '%' below it still opens the program instead of
    // closing it.
    if (! StartsComment (c))
        programState = 1;
    if (c != '!' && c != 'O' && c != 'o')
        return 0;
    position = start;
    const int failed = c == '!' ? ReadScriptBlock() : ScanSubs();
    position = textLength;
    return failed;
}

int LineParseCls::ScanSubs()
{
    position++;
    std::string name;
    int number;
    if (ReadOName ('o', false, name, number) != 0)
        return Trace ("ScanSubs");
    SkipBlanks();
    const char next = text[position];
    // 'O5' alone or before a comment is stored as a number, 'o5 sub' as a subroutine, while 'o5
    // call' defines nothing.
    const bool isNumber = next == 0 || StartsComment (next);
    if (! isNumber && strncmpNoCase (text + position, "sub", 3) != 0)
        return 0;
    if (subs.Add (name, isNumber ? SubsCls::MainNumber : SubsCls::MainSub, nullptr, frames.GetFirst()->currentLine) == nullptr)
        return Fail ("ScanSubs", "O-word with same name exists ('%s')", name.c_str());
    return 0;
}

} // namespace Interpreter
