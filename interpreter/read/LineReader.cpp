#include "interpreter/read/LineReader.h"

#include "core/TextConvert.h"
#include "interpreter/read/Characters.h"
#include "interpreter/read/CodeTables.h"

#include <cstdarg>

namespace Interpreter
{

void LineReaderCls::ClearLine()
{
    if (scriptBlockEnded)
    {
        scriptLines.Clear();
        scriptBlockEnded = false;
    }
    if (lineComments.GetCount() > 0)
        lineComments.Clear();
    if (bracketComments.GetCount() > 0)
        bracketComments.Clear();
    words.Clear();
    position = itemCount = textReplacements = 0;
    exponentStart = -1;
    ifTrue = false;
}

LineListCls* LineReaderCls::GetLineList() const
{
    auto* frame = frames.GetCurrent();
    return frame != nullptr && frame->lines != nullptr ? frame->lines : program;
}

// The line may have called another program meanwhile.
std::string LineReaderCls::GetFileName() const
{
    auto* frame = frames.GetItem (std::min (lineDepth, frames.GetCount() - 1));
    auto* list = frame != nullptr && frame->lines != nullptr ? frame->lines : program;
    return list != nullptr ? wideToUtf8 (list->GetName()) : std::string();
}

void LineReaderCls::FetchAgain (int line)
{
    lineIndex = line;
    lineDepth = frames.GetCount() - 1;
    if (auto* list = GetLineList())
        textLength = std::max (0, list->GetLine (line, text, sizeof (text)));
}

// ---- Reporting ----

int LineReaderCls::Fail (const char* method, const char* format, ...)
{
    char message[512];
    va_list arguments;
    va_start (arguments, format);
    vsnprintf (message, sizeof (message), format, arguments);
    va_end (arguments);
    errors.Report (method, text, lineIndex, GetFileName(), "%s", message);
    return 1;
}

int LineReaderCls::Trace (const char* method)
{
    errors.Report (method, text, lineIndex, GetFileName(), nullptr);
    return 1;
}

// ---- The words of the line ----

double LineReaderCls::GetArgument (int n) const
{
    const auto* word = n >= 1 && n <= argumentCount ? words.Find (ToUpper (argumentNames[n - 1])) : nullptr;
    return word != nullptr && word->present ? word->value : std::numeric_limits<double>::quiet_NaN();
}

void LineReaderCls::SetArgument (int n, double value)
{
    auto* word = n >= 1 && n <= argumentCount ? words.Find (ToUpper (argumentNames[n - 1])) : nullptr;
    if (word == nullptr)
        return;
    word->present = std::isfinite (value);
    word->value = word->present ? value : 0.0;
    if (word->present)
        itemCount++;
}

int LineReaderCls::ClearLetters (const char* letters)
{
    int cleared = 0;
    for (; *letters != 0; letters++)
    {
        if (*letters == '*')
            cleared += ClearLetters ("XYZABCUVW@^");
        else if (*letters == 'N')
        {
            cleared += words.hasN ? 1 : 0;
            words.hasN = false;
        }
        else if (auto* word = words.Find (*letters))
        {
            cleared += word->present ? 1 : 0;
            word->present = false;
        }
    }
    return cleared;
}

bool LineReaderCls::GCodeUsesLetter (int code, char letter)
{
    const auto* row = FindGCode (code);
    return row != nullptr && letter != 0 && strchr (row->allowed, letter) != nullptr;
}

bool LineReaderCls::MCodeUsesLetter (int code, char letter)
{
    const auto* row = FindMCode (code);
    return row != nullptr && letter != 0 && strchr (row->allowed, letter) != nullptr;
}

// ---- Small readers ----

void LineReaderCls::SkipBlanks()
{
    while (IsBlank (text[position]))
        position++;
}

bool LineReaderCls::BeginsLine() const
{
    return itemCount == (words.hasN ? 1 : 0);
}

// Whether the '/' here is meant as a division, as in #1/2. Read as a comment it would leave #1.
bool LineReaderCls::DividesValues() const
{
    const char before = position > 0 ? text[position - 1] : ' ', after = text[position + 1];
    return (IsDigit (before) || before == '.' || before == ']' || before == '>') &&
           (IsDigit (after) || after == '.' || after == '#' || after == '[');
}

int LineReaderCls::ReadOptional()
{
    if (BeginsLine() && text[position + 1] != '/' && options.runOptionalBlocks && ! DividesValues())
    {
        position++;
        return 0;
    }
    return ReadComment (0);
}

int LineReaderCls::ReadEOL (bool onlyComments)
{
    for (;;)
    {
        SkipBlanks();
        switch (text[position])
        {
            case 0: return 0;
            case '/':
            case ';':
            case '(':
                if (ReadComment (0) != 0)
                    return Trace ("ReadEOL");
                break;
            case '[':
                if (SkipExpression() != 0)
                    return Trace ("ReadEOL");
                break;
            default:
                if (onlyComments)
                    return Fail ("ReadEOL", "Only comment allowed");
                position++;
        }
    }
}

int LineReaderCls::SkipExpression()
{
    const int start = position + 1;
    int depth = 0;
    do
    {
        if (text[position] == 0)
            return Fail ("ReadExpressionSkip", "Unclosed expression '%s'", text + start);
        depth += text[position] == '[' ? 1 : text[position] == ']' ? -1 : 0;
        position++;
    } while (depth > 0);
    return 0;
}

} // namespace Interpreter
