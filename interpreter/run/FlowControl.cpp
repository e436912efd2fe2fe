#include "core/Clock.h"
#include "core/StringUtils.h"
#include "interpreter/read/Characters.h"
#include "interpreter/read/CodeTables.h"
#include "interpreter/read/Numbers.h"
#include "interpreter/run/LineParse.h"

/*
    O-words without looking ahead: a branch that is not taken, the body of a subroutine met on the way, a loop that ends and a
    return all set skipTarget, and lines are passed over until the O-word with that key comes. A loop repeats by setting the
    frame's line back.
*/
namespace Interpreter
{

namespace
{

struct Keyword
{
    const char* word;
    OWordKind kind;
};

// In the order of comparison; only the length of the keyword counts.
constexpr Keyword keywords[] = {
    {"sub", OWordKind::Sub},       {"return", OWordKind::Return},
    {"endsub", OWordKind::EndSub}, {"call", OWordKind::Call},
    {"exec", OWordKind::Exec},     {"do", OWordKind::Do},
    {"while", OWordKind::While},   {"endwhile", OWordKind::EndWhile},
    {"repeat", OWordKind::Repeat}, {"endrepeat", OWordKind::EndRepeat},
    {"break", OWordKind::Break},   {"continue", OWordKind::Continue},
    {"if", OWordKind::If},         {"elseif", OWordKind::ElseIf},
    {"else", OWordKind::Else},     {"endif", OWordKind::EndIf},
};

const char* KeywordText (OWordKind kind)
{
    for (const auto& row : keywords)
        if (row.kind == kind)
            return row.word;
    return "";
}

} // namespace

// The name after the O: a number, an expression for one, or a text in angle brackets.
int LineParseCls::ReadOName (char prefix, bool checkFinite, std::string& name, int& number)
{
    SkipBlanks();
    number = 0;
    if (text[position] == '<')
    {
        position++;
        return ReadString (name, '>', true, true, false, true);
    }
    if (text[position] == '[')
    {
        double value = 0.0;
        if (ReadNumberValue (value, checkFinite, false) != 0)
            return 1;
        if (! RoundToInt (value, number))
            return Fail ("ReadInteger", "Invalid number %s", "");
    }
    else if (ReadInteger (number) != 0)
        return 1;
    name = prefix + std::to_string (number);
    return 0;
}

int LineParseCls::ReadO()
{
    position++;
    if (itemCount > 0)
        return Fail ("ReadO", "'%s' should be first word in line", "O");
    OWordLine line;
    if (ReadOName ('O', true, line.name, line.number) != 0)
        return Trace ("ReadO");
    SkipBlanks();

    line.kind = OWordKind::Number;
    if (text[position] != 0 && ! StartsComment (text[position]))
    {
        line.kind = OWordKind::None;
        for (const auto& row : keywords)
            if (size_t length = strlen (row.word); strncmpNoCase (text + position, row.word, length) == 0)
            {
                line.kind = row.kind;
                position += (int) length;
                break;
            }
        if (line.kind == OWordKind::None)
        {
            std::string word;
            if (ReadString (word, ' ', true, false, false, false) != 0)
                return Trace ("ReadO");
            return Fail ("ReadO", "Unknown O-word '%s'", word.c_str());
        }
    }

    auto& frame = *frames.GetCurrent();
    switch (line.kind)
    {
        case OWordKind::Number:
        case OWordKind::Sub:
        case OWordKind::Return:
        case OWordKind::EndSub:
            frame.jumpCache.clear(); // labels belong to one segment of the program
            if (jumpLabel > 0)
                return Fail ("ReadO", "Can not jump outside subprocedure");
            [[fallthrough]];
        case OWordKind::Call:
        case OWordKind::Exec: line.key = toLowerCopy (line.name); break;
        default: line.key = toLowerCopy (frame.name + "#" + line.name); // blocks are private to their program
    }
    oWordKind = line.kind;
    SkipBlanks();
    if (ExecO (line) != 0)
        return 1;
    itemCount++;
    return 0;
}

int LineParseCls::ExecO (const OWordLine& line)
{
    switch (line.kind)
    {
        case OWordKind::Number:
        {
            auto* top = blocks.GetTop();
            const bool called = top != nullptr && (top->kind == OWordKind::SubprogramCall || top->kind == OWordKind::Exec);
            if (called && top->name == line.key)
                skipTarget.clear();
            return 0;
        }
        case OWordKind::Sub: return ExecSub (line);
        case OWordKind::Return:
        case OWordKind::EndSub: return ExecReturn (line);
        case OWordKind::Call:
        case OWordKind::Exec:
        {
            if (IsSkipping())
                return 0;
            std::vector<double> arguments;
            if (ReadArguments (arguments) != 0 || ReadEOL (true) != 0 || ExecCall (line, 0, &arguments) != 0)
                return Trace ("ReadO");
            return 0;
        }
        case OWordKind::Do:
        case OWordKind::While:
        case OWordKind::Repeat: return ExecLoopStart (line);
        case OWordKind::EndWhile:
        case OWordKind::EndRepeat: return ExecLoopEnd (line);
        case OWordKind::Break:
        case OWordKind::Continue:
        {
            auto* block = blocks.Find (line.key);
            if (block == nullptr ||
                (block->kind != OWordKind::Do && block->kind != OWordKind::While && block->kind != OWordKind::Repeat))
                return FailWithout (line, "do, while or repeat");
            if (IsSkipping())
                return 0;
            block->done = block->done || line.kind == OWordKind::Break;
            skipTarget = line.key;
            return 0;
        }
        default: return ExecBranch (line);
    }
}

int LineParseCls::FailWithout (const OWordLine& line, const char* opening)
{
    return Fail ("ReadO", "Unexpected O-word '%s' without '%s' ('%s')", KeywordText (line.kind), opening, line.name.c_str());
}

int LineParseCls::FailOWord (const OWordLine& line)
{
    return Fail ("ReadO", "Unexpected O-word '%s' ('%s')", KeywordText (line.kind), line.name.c_str());
}

int LineParseCls::ReadCondition (bool& condition)
{
    double value = 0.0;
    if (text[position] != '[')
        return Fail ("ReadO", "Expected expression");
    if (ReadNumberValue (value, false, false) != 0)
        return Trace ("ReadO");
    condition = IsTrueCondition (value) && (std::isfinite (value) || ! options.tolerateNonFinite);
    return 0;
}

// ---- Subroutines ----

int LineParseCls::ExecSub (const OWordLine& line)
{
    auto& frame = *frames.GetCurrent();
    auto* top = blocks.GetTop();
    const bool called = top != nullptr && top->kind == OWordKind::Call && top->name == line.key;
    blocks.Push (line.key, OWordKind::Sub, frame.currentLine);
    if (called)
        skipTarget.clear();
    else if (! IsSkippingPast (line.key))
    {
        if (frames.GetCount() > 1)
            frame.localSubs.Add (line.key, SubsCls::LocalSub, frame.lines, frame.currentLine);
        skipTarget = line.key;
    }
    return 0;
}

// return and endsub.
int LineParseCls::ExecReturn (const OWordLine& line)
{
    const bool isEnd = line.kind == OWordKind::EndSub;
    auto* block = isEnd ? blocks.GetTop() : blocks.Find (line.key);
    if (block == nullptr || block->kind != OWordKind::Sub || block->name != line.key)
        return FailWithout (line, "sub");

    const bool wasSkipping = IsSkipping();
    if (! wasSkipping)
    {
        double value = ModalStateCls::notSet;
        if (text[position] == '[' && ReadNumberValue (value, false, false) != 0)
            return Trace ("ReadO");
        modalState->namedValues.SetKeyValue ("_return", true, true, -1, FeedsMachine(), value);
    }
    if (! isEnd)
    {
        if (! wasSkipping)
        {
            block->returning = true;
            skipTarget = line.key;
        }
        return 0;
    }

    if (IsSkippingPast (line.key))
        return FailOWord (line);
    const bool ends = block->returning || ! wasSkipping;
    skipTarget.clear();
    blocks.Pop();
    if (ends)
    {
        if (! IsInsideRecording())
        {
            inShapesCall = false;
            words.gCodes[GroupNonModal] = 90;
            mainLine = currentMainLine;
        }
        endPending = endIsEndSub = true;
        endKey = line.key;
    }
    return 0;
}

// ---- Loops ----

// Reads the line that opened the block again.
void LineParseCls::JumpBack (OWordBlock& block)
{
    block.count++;
    skipTarget.clear();
    frames.GetCurrent()->currentLine = block.line - 1;
}

// Half of the lines are kept for what follows the loop: a fast computer would read them all before the time is over.
bool LineParseCls::HitsLoopLimit (int count)
{
    const bool isLong =
        Clock::Milliseconds() - startTimeMs >= options.loopTime || (options.lineLimit > 0 && linesRead > options.lineLimit / 2);
    const bool hit = options.loopLimit > 0 && count >= options.loopLimit && isLong;
    loopLimitHits += hit ? 1 : 0;
    return hit;
}

int LineParseCls::ExecLoopStart (const OWordLine& line)
{
    auto* block = blocks.GetTop();
    const bool isOpen = block != nullptr && block->name == line.key;
    const bool closesDo = isOpen && line.kind == OWordKind::While && block->kind == OWordKind::Do;
    if (isOpen && block->kind != line.kind && ! closesDo)
        return FailOWord (line);
    if (! isOpen)
        block = blocks.Push (line.key, line.kind, frames.GetCurrent()->currentLine);
    if (closesDo)
        return ExecDoEnd (line, *block);
    if (IsSkippingPast (line.key))
        return 0;

    if (line.kind == OWordKind::Repeat)
    {
        double count = 0.0;
        if (text[position] != '[')
            return Fail ("ReadO", "Expected expression");
        if (ReadNumberValue (count, true, false) != 0)
            return Trace ("ReadO");
        if (! std::isfinite (count) && options.tolerateNonFinite)
            count = 1.0;
        if (! isOpen && ! RoundToInt (count, block->remaining))
            return Fail ("ReadO", "Invalid number %s", "");
        if (block->remaining <= 0)
            skipTarget = line.key;
    }
    bool condition = true;
    if (line.kind == OWordKind::While && ReadCondition (condition) != 0)
        return 1;
    if (isOpen && block->count == 0)
        return Fail ("ReadO", "Unexpected");
    if (line.kind == OWordKind::While)
    {
        block->done = ! condition;
        skipTarget = condition ? std::string() : line.key;
    }
    return 0;
}

// The while after a do.
int LineParseCls::ExecDoEnd (const OWordLine& line, OWordBlock& block)
{
    if (IsSkippingPast (line.key))
    {
        blocks.Pop();
        return 0;
    }
    bool condition = false;
    if (ReadCondition (condition) != 0)
        return 1;
    if (! HitsLoopLimit (block.count) && condition && ! block.done)
        JumpBack (block);
    else
    {
        skipTarget.clear();
        blocks.Pop();
    }
    return 0;
}

int LineParseCls::ExecLoopEnd (const OWordLine& line)
{
    const bool isRepeat = line.kind == OWordKind::EndRepeat;
    const auto opening = isRepeat ? OWordKind::Repeat : OWordKind::While;
    auto* block = blocks.GetTop();
    if (block == nullptr || block->kind != opening || block->name != line.key)
        return FailWithout (line, KeywordText (opening));
    if (IsSkippingPast (line.key))
    {
        blocks.Pop();
        return 0;
    }
    skipTarget.clear();
    if (isRepeat)
        block->remaining--;
    if (HitsLoopLimit (block->count) || block->done || (isRepeat && block->remaining <= 0))
        blocks.Pop();
    else
        JumpBack (*block);
    return 0;
}

// ---- Branches ----

int LineParseCls::ExecBranch (const OWordLine& line)
{
    bool condition = true;
    if (line.kind == OWordKind::If)
    {
        auto* block = blocks.Push (line.key, OWordKind::If, frames.GetCurrent()->currentLine);
        if (IsSkipping())
            return 0;
        if (ReadCondition (condition) != 0)
            return 1;
        block->done = condition;
        skipTarget = condition ? std::string() : line.key;
        return 0;
    }

    auto* block = blocks.GetTop();
    const bool isChain = block != nullptr && block->name == line.key &&
                         (block->kind == OWordKind::If || block->kind == OWordKind::ElseIf ||
                          (block->kind == OWordKind::Else && line.kind == OWordKind::EndIf));
    if (! isChain)
        return FailWithout (line, "if");
    if (line.kind == OWordKind::EndIf)
    {
        if (! IsSkippingPast (line.key))
            skipTarget.clear();
        blocks.Pop();
        return 0;
    }
    if (IsSkippingPast (line.key))
        return 0;
    if (line.kind == OWordKind::ElseIf && ReadCondition (condition) != 0)
        return 1;
    block->kind = line.kind;
    const bool runs = condition && ! block->done;
    block->done = block->done || runs;
    skipTarget = runs ? std::string() : line.key;
    return 0;
}

// ---- Labels ----

int LineParseCls::ReadN()
{
    position++;
    if (words.hasN)
        return Fail ("ReadN", "Multiple '%s' words in one line", "N");
    if (itemCount > 0 || oWordKind != OWordKind::None)
        return Fail ("ReadN", "'%s' should be first word in line", "N");
    SkipBlanks();
    int label = 0;
    if (ReadInteger (label) != 0)
        return Trace ("ReadN");

    auto& frame = *frames.GetCurrent();
    auto known = frame.jumpCache.emplace (label, frame.currentLine).first;
    if (known->second != frame.currentLine)
    {
        if (gotoUsed)
            return Fail ("ReadN", "Multiple '%s' words", "N");
        duplicateLabel = true;
    }
    if (jumpLabel > 0 && skipTarget == "~n" + std::to_string (label))
    {
        skipTarget.clear();
        jumpLabel = 0;
    }
    if (! IsSkipping())
    {
        words.hasN = true;
        words.n = label;
    }
    itemCount++;
    return 0;
}

int LineParseCls::ReadGoto()
{
    gotoUsed = true;
    position += 4;
    if (duplicateLabel)
        return Fail ("ReadG", "Multiple '%s' words", "N");
    double value = 0.0;
    if (ReadNumberValue (value, true, false) != 0)
        return Trace ("ReadG");
    int label = 0;
    if (! RoundToInt (value, label) || label <= 0)
        return Fail ("ReadG", "Invalid number %s", "");
    if (HitsLoopLimit (gotoCount))
        return 0;
    gotoCount++;

    // On the way forward the lines close the blocks that the jump leaves.
    auto& frame = *frames.GetCurrent();
    auto known = frame.jumpCache.find (label);
    if (known != frame.jumpCache.end() && known->second <= frame.currentLine)
    {
        frame.currentLine = known->second - 1;
        for (auto* block = blocks.GetTop(); block != nullptr && block->kind >= OWordKind::If && block->line >= known->second;
             block = blocks.GetTop())
            blocks.Pop();
    }
    else
    {
        skipTarget = "~n" + std::to_string (label);
        jumpLabel = label;
        jumpLine = lineIndex;
    }
    return ReadEOL (true) != 0 ? Trace ("ReadG") : 0;
}

} // namespace Interpreter
