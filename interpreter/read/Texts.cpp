/*
 * Consumes the parts of a line that are text rather than words: comments, script lines and
 * delimited strings. The readers share position, start at it and leave it behind what they took,
 * and a non-zero return stops the caller. Comments and script text go into lists of their own and
 * raise itemCount, which is how ReadScriptBlock notices that something stands before the !.
 * Parameters inside bracket comments and strings are replaced by their formatted values.
 */
#include "interpreter/read/Characters.h"
#include "interpreter/read/LineReader.h"
#include "interpreter/read/Numbers.h"

namespace Interpreter
{

// ---- Comments ----

int LineReaderCls::FailDivision()
{
    return Fail ("ReadComment", "Write a calculation in square brackets: [#1/2]");
}

int LineReaderCls::ReadComment (char replaced)
{
    const char opener = text[position];
    if (opener == '(' || opener == '[')
    {
        std::string comment;
        if (ReadBracketComment (replaced, comment) != 0)
            return 1;
        bracketComments.AddLines (comment);
        return 0;
    }
    if (opener != ';' && opener != '/')
        return Fail ("ReadComment", "Unexpected character '%.1s'", text + position);
    if (opener == '/' && DividesValues())
        return FailDivision();
    position++;
    // One slash behind the opener is dropped, so both //abc and ;/abc give abc.
    if (text[position] == '/')
        position++;
    lineComments.AddLines (TakeRestOfLine());
    itemCount++;
    return 0;
}

std::string LineReaderCls::TakeRestOfLine()
{
    const char* start = text + position;
    // Stops before the line break or the final zero, so the line end is still there for the next
    // reader.
    const size_t length = strcspn (start, "\r\n");
    position += (int) length;
    return std::string (start, length);
}

// As in (color=#FF0000).
static bool IsColour (const char* text)
{
    // Reads the character before the #, which exists because the opening bracket comes first.
    // Exactly six hex digits count: =#123 is tried as a parameter.
    return text[-1] == '=' && strspn (text + 1, "0123456789abcdefABCDEF") == 6;
}

// The text between the brackets, with the values of the parameters in it. A # that begins no parameter is text: (OP #: POCKET).
int LineReaderCls::ReadBracketComment (char replaced, std::string& comment)
{
    const char opener = text[position], closer = opener == '(' ? ')' : ']';
    position++;
    // Only brackets of the opener's kind are counted: (a (b) c) reaches depth 2 at the inner one
    // and gives a (b) c.
    for (int depth = 1;;)
    {
        const char c = text[position];
        if (c == 0)
            return Fail ("ReadComment", "Unclosed comment");
        if (c == '#')
        {
            const int start = position;
            double value = 0.0;
            int elementIndex, displayForm;
            if (IsColour (text + start) || ReadParameter (value, elementIndex, displayForm, false) != 0)
            {
                // A failed ReadParameter is no error here, so its message goes and the text is
                // copied from start. The whole run of # is copied, or ##1 would be tried again as
                // #1.
                errors.Clear();
                for (position = start; text[position] == '#'; position++)
                    comment += '#';
                continue;
            }
            // #1[53]: five digits before the point, three after it.
            const char* form = text + position;
            if (form[0] == '[' && IsDigit (form[1]) && IsDigit (form[2]) && form[3] == ']')
            {
                // Only the second digit counts: 1.25 with [51] becomes 1.2.
                displayForm = form[2] - '0';
                position += 4;
            }
            AppendValue (comment, value, displayForm, NumberStyle::ForReading);
            continue;
        }
        position++;
        depth += c == opener ? 1 : c == closer ? -1 : 0;
        if (depth == 0)
            break;
        comment += replaced != 0 && c == replaced ? ' ' : c;
    }
    itemCount++;
    return 0;
}

// ---- Script lines ----

int LineReaderCls::ReadScriptBlock()
{
    if (text[position] != '!')
        return Fail ("ReadScriptBlock", "Unexpected character '%.1s'", text + position);
    if (itemCount > 0)
        return Fail ("ReadScriptBlock", "! should be first character in script line");
    position++;
    if (text[position] == '}')
        return Fail ("ReadScriptBlock", "Unexpected character '%s'", "}");
    // Without { the block is this line alone and has already ended.
    scriptBlockEnded = text[position] != '{';
    if (! scriptBlockEnded)
    {
        programState = 2;
        position++;
    }
    return 0;
}

int LineReaderCls::ReadScriptText()
{
    SkipBlanks();
    scriptLines.AddLines (TakeRestOfLine());
    itemCount++;
    return 0;
}

// ---- Words and names ----

int LineReaderCls::ReadString (std::string& word, char terminator, bool letters, bool digits, bool anyCharacter, bool parameters)
{
    word.clear();
    for (; text[position] != 0; position++)
    {
        const char c = text[position];
        if (c == terminator || (terminator == ' ' && IsBlank (c)))
        {
            position++;
            return 0;
        }
        // Tested before anyCharacter, which therefore doesn't admit letters or digits by itself.
        if ((IsLetter (c) && ! letters) || (IsDigit (c) && ! digits))
            return Fail ("ReadString", "Invalid string");
        if (c == '#' && parameters)
        {
            double value = 0.0;
            int elementIndex, displayForm;
            if (ReadParameter (value, elementIndex, displayForm, false) != 0)
                return Trace ("ReadString");
            AppendValue (word, value, displayForm, NumberStyle::ForReading);
            // position is already behind the parameter, and the loop's own step would skip a
            // character.
            position--;
            continue;
        }
        const bool plain = IsLetter (c) || IsDigit (c) || IsBlank (c) || c == '-' || c == '.' || c == '_';
        if (! anyCharacter && ! plain)
            return Fail ("ReadString", "Invalid string");
        word += c;
    }
    return 0;
}

} // namespace Interpreter
