// Fills the lists of the G-code manual from the tables that the program itself works with.

#include "expr/Functions.h"
#include "interpreter/parser/CodeTables.h"
#include "interpreter/parser/LineParse.h"
#include "interpreter/state/SystemParameters.h"

#include <fstream>
#include <iostream>
#include <sstream>

namespace
{
std::string escaped (const std::string& text)
{
    std::string result;
    for (const char c : text)
        result += c == '&' ? "&amp;" : c == '<' ? "&lt;" : std::string (1, c);
    return result;
}

std::string row (const std::initializer_list<std::string>& cells)
{
    std::string line = "<tr>";
    for (const auto& cell : cells)
        line += "<td>" + escaped (cell) + "</td>";
    return line + "</tr>\n";
}

// The text is a title, a sentence or both.
template <typename Code>
std::string codeRow (const std::string& name, const Code& code)
{
    const std::string needed = code.required, allowed = code.allowed, title = code.name,
                      help = code.help != nullptr ? code.help : "";
    const bool isTitleOnly = help.empty() || help.find (title) != std::string::npos;
    return row ({name, title + (isTitleOnly ? "" : ". " + help), allowed + (needed.empty() ? "" : ", needs " + needed)});
}

std::string gCodes()
{
    std::map<int, const Interpreter::GCodeTableRow*> sorted;
    for (const auto& code : Interpreter::gCodeTable)
        sorted[code.code] = &code;
    std::string text;
    for (const auto& [number, code] : sorted)
        text +=
            codeRow ("G" + std::to_string (number / 10) + (number % 10 != 0 ? "." + std::to_string (number % 10) : ""), *code);
    return text;
}

std::string mCodes()
{
    std::map<int, const Interpreter::MCodeTableRow*> sorted;
    for (const auto& code : Interpreter::mCodeTable)
        sorted[code.code] = &code;
    std::string text;
    for (const auto& [number, code] : sorted)
        text += codeRow ("M" + std::to_string (number), *code);
    return text;
}

std::string comments()
{
    std::string text;
    for (const auto& [word, help] : Interpreter::LineParseCls::GetCommentHelp())
        text += row ({word, help});
    return text;
}

std::string functions()
{
    std::string text;
    for (const auto& function : Kestrovan::ExpressionUtils::GetFunctionHelp())
        text += row ({function.name + " (" + function.arguments + ")", function.text});
    return text;
}

// Nine parameters that differ in their axis only share a line.
std::string parameters()
{
    using Names = Kestrovan::NameValueCls;
    const std::string axes = "xyzabcuvw";
    const auto unitOf = [] (int kind)
    {
        switch (kind)
        {
            case Names::UnitNone: return "";
            case Names::UnitAngle: return "degrees";
            case Names::UnitByAxis:
            case Names::UnitPerByAxis: return "length or degrees";
            default: return "length";
        }
    };
    std::string text;
    const auto* end = Interpreter::systemParameters + Interpreter::parameterCount;
    for (const auto* parameter = Interpreter::systemParameters; parameter != end; ++parameter)
    {
        const std::string name = parameter->name, stem = name.substr (0, name.size() - 1);
        const auto* last = parameter;
        for (size_t axis = axes.find (name.back());
             axis + 1 < axes.size() && last + 1 != end && (last + 1)->name == stem + axes[axis + 1]; ++axis)
            ++last;
        const std::string until = last != parameter ? std::string (" to ") + last->name : "";
        text += row ({name + until, last - parameter == 8 ? "for each axis" : unitOf (parameter->unitKind),
                      parameter->write == Interpreter::ParameterWrite::No ? "read only" : ""});
        parameter = last;
    }
    return text;
}
}

int main (int argc, char** argv)
{
    if (argc != 3)
        return 2;
    std::ostringstream content;
    content << std::ifstream (argv[1]).rdbuf();
    std::string page = content.str();
    const std::pair<std::string, std::string (*)()> lists[] = {{"<!-- G codes -->", gCodes},
                                                               {"<!-- M codes -->", mCodes},
                                                               {"<!-- comments -->", comments},
                                                               {"<!-- functions -->", functions},
                                                               {"<!-- parameters -->", parameters}};
    for (const auto& [mark, list] : lists)
    {
        const size_t place = page.find (mark);
        if (place == std::string::npos)
            return 1;
        page.replace (place, mark.size(), "<table>\n" + list() + "</table>\n");
    }
    std::ofstream out (argv[2]);
    out << page;
    return out.flush() ? 0 : 1;
}
