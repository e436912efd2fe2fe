/*
 * Cuts G-code text into tokens for the code editor to colour. readNextToken skips white space,
 * looks at the next character and hands over to one helper, which moves the iterator past its
 * token and returns the token's type. The helpers keep nothing from one call to the next: a token
 * is judged by its own text, its place in the line and the settings. A number, parameter or
 * expression after a letter can be left unread and then becomes the next token. The returned type
 * is an index into the colour scheme built at the end.
 */
#include "ui/panels/GCodeTokeniser.h"

#include "settings/Settings.h"

using Iterator = juce::CodeDocument::Iterator;
using Token = GCodeTokeniser;

namespace
{
bool isDigit (juce::juce_wchar c)
{
    return c >= '0' && c <= '9';
}
bool isOneOf (juce::juce_wchar c, const char* characters)
{
    // std::strchr also finds the zero that closes the string, so without the first test the end of
    // the text, which reads as 0, would match any list. The second test keeps a wide character
    // from being cut down to a char that happens to match.
    return c != 0 && c < 128 && std::strchr (characters, int (c)) != nullptr;
}

void skipBlanks (Iterator& it)
{
    // Line ends are not blanks here, so a letter at the end of one line can't take its number from
    // the next.
    while (isOneOf (it.peekNextChar(), " \t"))
        it.skip();
}

bool isAtLineStart (const Iterator& it)
{
    const auto place = it.toPosition();
    return place.getLineText().substring (0, place.getIndexInLine()).trim().isEmpty();
}

int restOfLine (Iterator& it, int type)
{
    it.skipToEndOfLine();
    return type;
}

// From an opening character to the one that closes it, at most to the end of the line.
bool skipNested (Iterator& it, juce::juce_wchar open, juce::juce_wchar close)
{
    // The iterator must stand on `open`, which raises the depth to 1. In "(a(b)c)" the depth goes
    // 1, 2, 1, 0 and the token ends at the last bracket. On failure the line end has been read
    // too.
    for (int depth = 0;;)
    {
        const auto c = it.nextChar();
        if (c == open)
            ++depth;
        else if (c == 0 || c == '\n')
            return false;
        else if (c == close && --depth == 0)
            return true;
    }
}

// At most one point, when there may be one; true when there was a digit.
bool skipNumber (Iterator& it, bool point)
{
    bool any = false;
    for (auto c = it.peekNextChar(); isDigit (c) || (point && c == '.'); c = it.peekNextChar())
    {
        any = any || isDigit (c);
        // The first point clears the flag, so a second one ends the loop: "1.5.2" stops after
        // "1.5".
        point = point && c != '.';
        it.skip();
    }
    return any;
}

// "#5" or "#<name>", after the "#"
bool skipParameterName (Iterator& it)
{
    skipBlanks (it);
    return it.peekNextChar() == '<' ? skipNested (it, '<', '>') : skipNumber (it, false);
}

int number (Iterator& it)
{
    const auto first = it.nextChar();
    skipBlanks (it);
    // skipNumber must come first in the condition, because it also moves the iterator. For "5" it
    // finds no further digit and the first character decides; a lone "-" or "." is an error.
    return skipNumber (it, first != '.') || isDigit (first) ? Token::Number : Token::Error;
}

// A letter with its number. A parameter or expression in its place is a token of its own.
int word (Iterator& it, int type, bool fraction)
{
    it.skip();
    skipBlanks (it);
    // In "G#5" the token is just the "G"; the next call starts at "#".
    if (isOneOf (it.peekNextChar(), "#["))
        return type;
    if (isOneOf (it.peekNextChar(), "+-"))
        it.skip();
    return skipNumber (it, fraction) ? type : Token::Error;
}

int letter (Iterator& it, int type)
{
    it.skip();
    skipBlanks (it);
    // Only the letter is consumed: "X-1.5" becomes an axis word "X" and a number "-1.5". A letter
    // with nothing numeric after it is an error.
    return isDigit (it.peekNextChar()) || isOneOf (it.peekNextChar(), "#+-.[") ? type : Token::Error;
}

int flowWord (Iterator& it)
{
    static const juce::StringArray keywords{"sub",   "return",   "endsub", "program",   "endprogram", "call",
                                            "exec",  "if",       "elseif", "else",      "endif",      "do",
                                            "while", "endwhile", "repeat", "endrepeat", "break",      "continue"};
    it.skip();
    // Accepts "O100 sub", "O<name> call" and "O#5 if". The token ends after the keyword, so a
    // condition in brackets behind it is coloured as an expression.
    skipBlanks (it);
    bool named;
    if (it.peekNextChar() == '#')
    {
        it.skip();
        named = skipParameterName (it);
    }
    else
        named = it.peekNextChar() == '<' ? skipNested (it, '<', '>') : skipNumber (it, false);
    if (! named)
        return Token::Error;

    skipBlanks (it);
    juce::String keyword;
    while (juce::CharacterFunctions::isLetter (it.peekNextChar()))
        keyword += it.nextChar();
    return keywords.contains (keyword.toLowerCase()) ? Token::OWord : Token::Error;
}

// A line, or with "!{" all lines up to one that begins with "!}"
int script (Iterator& it)
{
    it.skip();
    if (it.peekNextChar() != '{')
        return restOfLine (it, Token::Script);
    it.skipToEndOfLine();
    while (! it.isEOF())
    {
        // Asked before the line is skipped, since afterwards the iterator belongs to the next one.
        // A block that is still open at the end of the text is an error.
        const bool last = it.toPosition().getLineText().trimStart().startsWith ("!}");
        it.skipToEndOfLine();
        if (last)
            return Token::Script;
    }
    return Token::Error;
}

int blockDelete (Iterator& it)
{
    it.skip();
    // With the setting on, only the slash is consumed and the rest of the line is coloured as
    // code. A double slash makes the line a comment in either case.
    if (Settings().gcodeOptionalBlock != 0 && it.peekNextChar() != '/')
        return Token::Other;
    return restOfLine (it, Token::Comment);
}

int parameter (Iterator& it)
{
    it.skip();
    return skipParameterName (it) ? Token::Parameter : Token::Error;
}

int single (Iterator& it, int type)
{
    it.skip();
    return type;
}
}

int GCodeTokeniser::readNextToken (Iterator& it)
{
    if (plainText)
        return restOfLine (it, Disabled);

    it.skipWhitespace();
    // Only this copy is in upper case, so "g1" and "G1" take the same path.
    const auto c = juce::CharacterFunctions::toUpperCase (it.peekNextChar());
    if (isDigit (c) || isOneOf (c, "+-."))
        return number (it);
    if (isOneOf (c, "DEHLPQ"))
        return word (it, Other, true);
    if (isOneOf (c, "XYZABCUVW@^"))
        return letter (it, AxisWord);
    if (isOneOf (c, "IJKR"))
        return letter (it, IJKRWord);
    switch (c)
    {
        case '(': return skipNested (it, '(', ')') ? Comment : Error;
        case '[': return skipNested (it, '[', ']') ? Expression : Error;
        case ';': return restOfLine (it, Comment);
        case '/': return blockDelete (it);
        case '=': return single (it, Other);
        case '#': return parameter (it);
        case 'G': return word (it, GWord, true);
        case 'F': return word (it, FWord, true);
        case 'S': return word (it, SWord, true);
        case 'M': return word (it, MWord, false);
        case 'T': return word (it, TWord, false);
        // isAtLineStart is worked out as an argument, thus before restOfLine moves the iterator.
        case '%': return restOfLine (it, isAtLineStart (it) ? Other : Error);
        case '!': return isAtLineStart (it) ? script (it) : restOfLine (it, Error);
        case 'N': return isAtLineStart (it) ? word (it, NWord, false) : restOfLine (it, Error);
        case 'O': return isAtLineStart (it) ? flowWord (it) : restOfLine (it, Error);
        default: return single (it, Error); // the end of the text too: editors wait until the iterator has passed it
    }
}

juce::CodeEditorComponent::ColourScheme GCodeTokeniser::getDefaultColourScheme()
{
    const auto& s = Settings();
    // The editor looks a colour up by the number of the token type, so a new type needs its entry
    // at the same place here as in TokenType.
    const std::pair<const char*, uint32_t> colours[] = {
        {"Error", s.uiGCodeColorError},       {"Other", s.uiGCodeColorOther},     {"LineNo", s.uiGCodeColorLineNo},
        {"GWord", s.uiGCodeColorGWord},       {"MWord", s.uiGCodeColorMWord},     {"AxisWord", s.uiGCodeColorAxisWord},
        {"IJKRWord", s.uiGCodeColorIJKRWord}, {"NWord", s.uiGCodeColorNWord},     {"OWord", s.uiGCodeColorOWord},
        {"SWord", s.uiGCodeColorSWord},       {"TWord", s.uiGCodeColorTWord},     {"FWord", s.uiGCodeColorFWord},
        {"Number", s.uiGCodeColorNumber},     {"Parameter", s.uiGCodeColorParam}, {"Expression", s.uiGCodeColorExpression},
        {"Comment", s.uiGCodeColorComment},   {"Script", s.uiGCodeColorScript},   {"Disabled", s.uiColorText}};
    juce::CodeEditorComponent::ColourScheme scheme;
    for (const auto& [name, colour] : colours)
        scheme.set (name, juce::Colour (colour));
    return scheme;
}
