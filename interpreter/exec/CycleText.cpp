/*
 * Builds the program text line by line in one string stream. Each finished line passes through
 * EndLine, which keeps the count behind IsFull true.
 */
#include "interpreter/exec/CycleText.h"

#include <cmath>

namespace Interpreter
{

CycleTextCls::CycleTextCls (bool inMachineCoords) : machineCoords (inMachineCoords)
{
    // The stream would otherwise follow the global locale, and a decimal comma or digit grouping
    // would change the numbers in the program.
    out.imbue (std::locale::classic());
    out.setf (std::ios::fixed);
    out.precision (6);
}

void CycleTextCls::Begin (const char* modes, const std::string& callerModes)
{
    Line ("M73");
    Line (modes);
    if (! callerModes.empty())
        Line (callerModes.c_str());
}

void CycleTextCls::EndLine()
{
    out << '\n';
    ++lineCount;
}

void CycleTextCls::Line (const char* text)
{
    out << text;
    EndLine();
}

void CycleTextCls::Line (const char* text, double value)
{
    // Written as a negation so that NaN drops the line too.
    if (! (value > 0.0) || ! std::isfinite (value))
        return;
    out << text << value;
    EndLine();
}

void CycleTextCls::Move (const char* code, std::initializer_list<Word> words)
{
    out << (machineCoords ? "G53 " : "") << code;
    for (const Word& word : words)
        if (std::isfinite (word.value))
            out << ' ' << word.letter << word.value;
    EndLine();
}

void CycleTextCls::MoveAxis (const char* code, int axis, double end)
{
    // Unlike the words of Move, end is written unchecked, so it must be finite.
    out << (machineCoords ? "G53 " : "") << code << " H" << axis << " E" << end;
    EndLine();
}

} // namespace Interpreter
