#include "converters/csv/CSV2GCode.h"

#include "core/NumberText.h"
#include "core/TextConvert.h"
#include "interpreter/read/ErrorList.h"
#include "interpreter/read/LineList.h"
#include "interpreter/read/Sources.h"

namespace
{
constexpr double largestOnMachine = 1e7;
}

bool CSV2GCode::Convert()
{
    Interpreter::SourceBuffer list;
    if (list.LoadFile (toWide (source.getFullPathName())) < 0)
        return false;

    lines.AddLine ("%");
    constexpr int linesBetweenReports = 1024;
    const int count = int (list.GetLineCount());
    for (int line = 0; line < count; ++line)
    {
        if (line % linesBetweenReports == 0 && ! Progress (double (line) / count))
            return false;
        if (! IsWhole (list.GetView (line)))
            return false;
        if (! TakeLine (list.GetView (line)))
        {
            errors.Report ("CSV2GCode", std::string (list.GetView (line)).c_str(), line, source.getFullPathName().toStdString(),
                           "Write each point like this: 10.5; 20; 5");
            return false;
        }
    }
    lines.AddLine ("%");
    return true;
}

// False: a comma of this line may be a decimal point, or text before its numbers would shift them to other axes.
bool CSV2GCode::TakeLine (std::string_view line)
{
    if (line.empty() || line.front() == '#')
        return true;
    const auto mayBeDecimal = [] (char first, char second) { return first == ',' && second >= '0' && second <= '9'; };
    if (std::adjacent_find (line.begin(), line.end(), mayBeDecimal) != line.end())
        return false;
    const bool hasComma = line.find (',') != std::string_view::npos;
    constexpr const char* separators = "\t; ,";
    bool hasText = false;
    size_t begin = 0;
    for (AxisIndex column = 0; column < axisCount; ++column)
    {
        begin = line.find_first_not_of (separators, begin);
        if (begin == std::string_view::npos)
            break;
        const size_t end = std::min (line.find_first_of (separators, begin), line.size());
        std::string token (line.substr (begin, end - begin));
        begin = end;

        AxisIndex axis = axisIndexFromLetterAnyCase (token.front());
        if (axis < 0)
            axis = column;
        else
            token.erase (0, 1);
        // A header or a word like "-inf" is no value.
        const double value = parseDecimal (token.c_str());
        if (! (std::abs (value) <= largestOnMachine))
            hasText = true;
        else if (hasComma && hasText)
            return false; // "(10, 20, 5)" would lose its X
        else
            current[unsigned (axis)] = value;
    }
    WriteMove();
    return true;
}

void CSV2GCode::WriteMove()
{
    if (current.IsEqual (written))
        return;
    std::string move = "G01";
    for (unsigned axis = 0; axis < axisCount; ++axis)
    {
        if (! std::isfinite (current[axis]) || current[axis] == written[axis])
            continue;
        char number[64];
        formatNumber (number, sizeof (number), current[axis]);
        move += std::string (" ") + axisLetters[axis] + number;
    }
    lines.AddLine (move);
    written = current;
}
