#include "core/Checksum.h"
#include "core/NumberText.h"
#include "core/StringUtils.h"
#include "interpreter/exec/ExecWords.h"
#include "interpreter/exec/LineExec.h"

// Comments that write lists into numbered parameters: the first holds the number of elements, the others follow it.

namespace Interpreter
{

static constexpr int highestBase = 1000000000;
static constexpr int maxChecksumBytes = 4096;

/** The first parameter of a list; 0 when the text names none. */
static int ReadBase (const std::string& text)
{
    double value = 0.0;
    int base = 0;
    return stringToDouble (text, &value) && RoundToInt (value, base) && base > 0 && base <= highestBase ? base : 0;
}

int LineExecCls::StoreArray (const std::string& argument)
{
    std::vector<std::string> parts;
    splitString (argument, ',', parts, false);
    const int base = parts.empty() ? 0 : ReadBase (parts[0]);
    for (size_t i = 0; i < parts.size(); ++i)
    {
        double value = 0.0;
        if (! stringToDouble (parts[i], &value) || ! std::isfinite (value))
            return Fail ("ExecCode", "Invalid argument for '%s'", "(array)");
        if (i == 0 || base == 0)
            continue;
        SetNumberedParameter (base, (double) i);
        SetNumberedParameter (base + (int) i, std::round (value));
    }
    return 0;
}

static int DigitOf (char c)
{
    const char lower = c >= 'A' && c <= 'F' ? (char) (c - 'A' + 'a') : c;
    return lower >= '0' && lower <= '9' ? lower - '0' : lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : 99;
}

/**
    The code after a backslash; i moves on to the last character that belongs to it. False when the text ends first. A
    number ends with its last digit or swallows the character that isn't one.
*/
static bool ReadEscape (const std::string& text, size_t& i, uint32_t& code)
{
    if (++i >= text.size())
        return false;
    const char c = text[i];
    static const char names[] = "abefnrtv";
    static const uint8_t codes[] = {7, 8, 27, 12, 10, 13, 9, 11};
    if (const char* name = std::strchr (names, c); name != nullptr)
    {
        code = codes[name - names];
        return true;
    }

    const bool hexadecimal = c == 'x';
    if (! hexadecimal && DigitOf (c) > 9)
    {
        code = (uint8_t) c;
        return true;
    }
    const uint32_t radix = hexadecimal ? 16 : 10;
    code = hexadecimal ? 0 : (uint32_t) DigitOf (c);
    for (int digits = 0; digits < 2; ++digits)
    {
        if (++i >= text.size())
            return false;
        const uint32_t digit = (uint32_t) DigitOf (text[i]);
        if (digit >= radix)
            break;
        code = code * radix + digit;
    }
    return true;
}

int LineExecCls::StoreCharacters (const std::string& argument)
{
    std::vector<std::string> parts;
    splitString (argument, ',', parts, false);
    const int base = parts.size() < 2 ? 0 : ReadBase (parts[0]);
    if (base == 0)
        return 0;

    const std::string& text = parts[1];
    int count = 0;
    for (size_t i = 0; i < text.size(); ++i)
    {
        uint32_t code = (uint32_t) (int32_t) (signed char) text[i];
        if (text[i] == '\\' && ! ReadEscape (text, i, code))
            break;
        SetNumberedParameter (base, ++count);
        SetNumberedParameter (base + count, code);
    }
    return 0;
}

/** Makes a list ready to be sent: its checksum becomes its last two elements. */
int LineExecCls::AppendCrc16 (const std::string& argument)
{
    const int base = ReadBase (argument);
    const int count = base == 0 ? 0 : ToInteger (GetNumberedParameter (base));
    if (count < 1 || count > maxChecksumBytes)
        return 0;

    uint16_t crc = 0;
    crc16ModbusInit (&crc);
    for (int i = 1; i <= count; ++i)
        crc16ModbusUpdate (&crc, (uint8_t) ToUnsigned (GetNumberedParameter (base + i)));
    SetNumberedParameter (base, count + 2);
    SetNumberedParameter (base + count + 1, crc & 0xff);
    SetNumberedParameter (base + count + 2, crc >> 8);
    return 0;
}

} // namespace Interpreter
