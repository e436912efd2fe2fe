#pragma once

namespace Interpreter
{

// Characters of program text; bytes from 128 on are none of these.

inline bool IsBlank (char c)
{
    return c == ' ' || (c >= 9 && c <= 13);
}

inline bool IsDigit (char c)
{
    return c >= '0' && c <= '9';
}

inline bool IsLetter (char c)
{
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
}

inline char ToUpper (char c)
{
    return c >= 'a' && c <= 'z' ? (char) (c - 32) : c;
}

inline bool StartsComment (char c)
{
    return c == '(' || c == ';' || c == '/';
}

} // namespace Interpreter
