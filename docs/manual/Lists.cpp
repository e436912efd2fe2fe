// Fills the lists of the G-code manual from the tables that the program itself works with.

#include "expr/Functions.h"
#include "interpreter/read/CodeTables.h"
#include "interpreter/run/LineParse.h"
#include "interpreter/state/SystemParameters.h"

#include <fstream>
#include <iostream>
#include <sstream>
#include <tuple>

namespace
{
// Replaces & and < by their entities, letter by letter, so that the & of an entity isn't replaced
// again. Quotes stay as they are: the result fits between tags, not into an attribute.
std::string escaped (const std::string& text)
{
    std::string result;
    for (const char c : text)
        result += c == '&' ? "&amp;" : c == '<' ? "&lt;" : std::string (1, c);
    return result;
}

// Escapes each cell itself, so callers pass plain text; text escaped before would show its
// entities on the page.
std::string row (const std::initializer_list<std::string>& cells)
{
    std::string line = "<tr>";
    for (const auto& cell : cells)
        line += "<td>" + escaped (cell) + "</td>";
    return line + "</tr>\n";
}

// The text is a title, a sentence or both.
template <typename Code>
std::string codeRow (const std::string& name, const Code& code, const std::string& needed, const std::string& text = {})
{
    // A text from the caller goes before the table's own help, and a help that is null counts as
    // empty.
    const std::string allowed = code.allowed, title = code.name,
                      help = ! text.empty()         ? text
                             : code.help != nullptr ? code.help
                                                    : "";
    // The title stands alone when there is no help, or when the table's help already contains the
    // title and would repeat it. A text from the caller is always added, whatever it contains.
    const bool isTitleOnly = help.empty() || (text.empty() && help.find (title) != std::string::npos);
    // The last cell joins both kinds of letters: allowed XYZF and needed XYZ give "XYZF, needs
    // XYZ". Without needed letters the allowed ones stand alone.
    return row ({name, title + (isTitleOnly ? "" : ". " + help), allowed + (needed.empty() ? "" : ", needs " + needed)});
}

// What the table of letters can't say: one of several, or needed on the first line only.
std::string neededWords (const Interpreter::GCodeTableRow& code)
{
    // The keys are ten times the number of the G code, as in the table: 20 is G2, 120 is G12. An
    // entry replaces the letters that the table requires.
    static const std::map<int, const char*> words = {
        {20, "R or I J K"}, {30, "R or I J K"}, {120, "W"},  {130, "W"},  {720, "DWH"}, {730, "RZQ"}, {830, "RZQ"}, {740, "RZK"},
        {840, "RZK"},       {810, "RZ"},        {820, "RZ"}, {850, "RZ"}, {860, "RZ"},  {870, "RZ"},  {880, "RZ"},  {890, "RZ"}};
    const auto found = words.find (code.code);
    return found != words.end() ? found->second : code.required;
}

// Where the program's own short text says too little here, or something else than the code does.
std::string textOf (const Interpreter::GCodeTableRow& code)
{
    // Keys as above, so 53 is G5.3 and 382 is G38.2. An entry replaces the table's help in codeRow
    // and is shown after the title, so it needn't name the code again.
    static const std::map<int, const char*> texts = {
        {40, "Waits P seconds, after the move of its line."},
        {53, "Ends the block that G5.2 has begun."},
        {90, "Waits until the machine stands. With axis words it moves nothing, but sets the machine's position: for exact stops "
             "write G61."},
        {100, "Sets tables: L1 the tool P, L2 the coordinate system P. L10 and L20 set them so that the tool reads the given "
              "place. L9: the machine is at the given place."},
        {120, "Mills a circular pocket clockwise, of the diameter W around the tool's place."},
        {130, "Mills a circular pocket counter-clockwise, of the diameter W around the tool's place."},
        {330, "Cuts a thread. K: pitch."},
        {331, "Taps to the given place, turns the spindle round and comes back. K: pitch."},
        {381, "Searches for a touch in the directions that the words give, as X1 or X-1."},
        {382, "Probes towards the material until it touches; else the program ends with an error."},
        {383, "Probes towards the material until it touches; goes on without a touch too."},
        {384, "Probes away from the material until it lets go; else the program ends with an error."},
        {385, "Probes away from the material until it lets go; goes on when it doesn't too."},
        {410, "Keeps the tool beside the path, on its left. D: number of the tool."},
        {420, "Keeps the tool beside the path, on its right. D: number of the tool."},
        {540, "Selects coordinate system 1."},
        {720, "Mills a flat face of W by H around the place X, Y."},
        {740, "K: pitch. First read about taps in the manual, chapter 10."},
        {760, "Cuts a thread from where the tool stands to Z. P: pitch. I: from there to the crest, minus towards the axis. J: "
              "first cut. K: depth. Under G7 I, J and K are diameters. R1.5 makes later cuts smaller, Q29.5 goes in along the "
              "flank, H1 adds a last pass."},
        {840, "K: pitch. First read about taps in the manual, chapter 10."}};
    const auto found = texts.find (code.code);
    // Empty means no text of our own, and codeRow falls back to the table's help.
    return found != texts.end() ? found->second : "";
}

// The table knows these, but no program may use them.
bool isRefused (int code)
{
    // In tenths again: G6.3, G72.1, G72.2, G75, and everything from G77 to G79.
    return code == 63 || code == 721 || code == 722 || code == 750 || (code >= 770 && code <= 790);
}

std::string gCodes()
{
    // Puts the codes in the order of their numbers, whatever order the table has. Of two rows with
    // the same number the later one is shown. The pointers lead into the table itself, so nothing
    // is copied.
    std::map<int, const Interpreter::GCodeTableRow*> sorted;
    for (const auto& code : Interpreter::gCodeTable)
        if (! isRefused (code.code))
            sorted[code.code] = &code;
    std::string text;
    // The last digit is the decimal and is dropped when it is 0: 382 becomes G38.2, 20 becomes G2.
    for (const auto& [number, code] : sorted)
        text += codeRow ("G" + std::to_string (number / 10) + (number % 10 != 0 ? "." + std::to_string (number % 10) : ""), *code,
                         neededWords (*code), textOf (*code));
    return text;
}

std::string mCodes()
{
    // Sorted as the G codes are, but the numbers here are whole: 11 is M11, not M1.1.
    std::map<int, const Interpreter::MCodeTableRow*> sorted;
    for (const auto& code : Interpreter::mCodeTable)
        sorted[code.code] = &code;
    std::string text;
    for (const auto& [number, code] : sorted)
    {
        // A copy, so that other words for the manual don't change the table that the interpreter
        // works with.
        auto shown = *code;
        if (number == 11)
        {
            // Name and help are both replaced. As this help doesn't contain the name, codeRow
            // shows the two of them.
            shown.name = "Limits On/Off";
            shown.help = "P0 switches the limit switches off, P1 on; P10 the soft limits off, P11 on.";
        }
        text += codeRow ("M" + std::to_string (number), shown, code->required);
    }
    return text;
}

std::string comments()
{
    // The rows keep the order in which the interpreter gives them. Two cells each, to match the
    // two headings of this list in main.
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

// What the parameters of a group hold; each group begins at this number.
const std::pair<int, const char*> groups[] = {{1, "Position of the tool in the program's coordinates"},
                                              {11, "The same in machine coordinates"},
                                              {21, "Last probe: 1 when it touched, and where"},
                                              {32, "Last measurement: place, size, turn"},
                                              {44, "Torch height control: value, and whether it is on"},
                                              {46, "Codes in force, as numbers (17 for G17)"},
                                              {57, "Feed and its mode"},
                                              {61, "Spindle speed and its mode"},
                                              {65, "Tool asked for with T, tool in the spindle"},
                                              {68, "Tool offset in force"},
                                              {79, "Tool compensation: 40, 41 or 42, and the diameter"},
                                              {81, "The tool table; the number of the tool follows after |"},
                                              {119, "Work offset (G92)"},
                                              {130, "Axes offset (G52)"},
                                              {141, "Scaling (G51): factors I, J, K and centre"},
                                              {154, "Rotation (G68): angle and centre"},
                                              {163, "Coordinate system in force, its offsets and turn"},
                                              {175, "All coordinate systems; the number follows after |"},
                                              {186, "From the tool to the camera"},
                                              {188, "The places G28 and G30"},
                                              {206, "Transformation of the program (Program/Transformation)"},
                                              {228, "Warp: on, number of points, height here"},
                                              {232, "List of points; the number of the point follows after |"},
                                              {242, "The operator's own position"},
                                              {252, "Outputs, spindle and coolant that the program has switched"},
                                              {261, "Unit of the display: 20 or 21"},
                                              {262, "Motors: outputs, direction, steps per unit"},
                                              {292, "Motors: highest speed and acceleration"},
                                              {322, "Motors: limits (n: lowest, p: highest) and whether they count"},
                                              {358, "Motors: inputs of the limit switches"},
                                              {378, "Limits of the motion as a whole"},
                                              {381, "Jogging: speed, step, rounding"},
                                              {388, "Spindle and coolant: outputs, range, delays"},
                                              {408, "Torch height control: settings"},
                                              {415, "Codes with which programs begin"},
                                              {422, "Speeds for programs that name none, and the overrides (1 = 100 %)"},
                                              {429, "Probe: inputs, speeds, size"},
                                              {446, "Homing: speeds, order, direction, switches"},
                                              {489, "Tool change"},
                                              {549, "Measuring the tool's length"},
                                              {557, "Measuring the height of the material"},
                                              {562, "Squaring a gantry"},
                                              {567, "Controller: versions, buffer, what it does, speeds"},
                                              {596, "Controller: position"},
                                              {614, "Line at work, and distance to its end"},
                                              {629, "Outputs and inputs; the number follows after |"},
                                              {669, "Controller: error, motors, limits"},
                                              {673, "Encoders and handwheel"},
                                              {693, "The loaded program: size, time, extents, speeds"},
                                              {758, "The window, and how far the program is"},
                                              {765, "The line selected in the list"},
                                              {776, "What the line at work sets"}};

// Speeds of motors, of jogging and of what is measured count by the second, those of programs by the minute.
std::string unitOf (const Interpreter::SystemParameter& parameter, bool everyAxis)
{
    using Names = Kestrovan::NameValueCls;
    // Without a unit the cell stays empty, whatever the name contains.
    if (parameter.unitKind == Names::UnitNone)
        return "";
    const std::string name = parameter.name;
    // Finds the part anywhere in the name. A new parameter whose name happens to contain one of
    // the parts below gets that unit too, so check its row in the manual.
    const auto has = [&name] (const char* part) { return name.find (part) != std::string::npos; };
    const bool angle = parameter.unitKind == Names::UnitAngle || parameter.unitKind == Names::UnitPerAngle;
    // Goes before angle in the next step: a row that runs over all nine axes holds lengths and
    // degrees together, even if its first parameter has only one of them.
    const bool byAxis = everyAxis || parameter.unitKind == Names::UnitByAxis || parameter.unitKind == Names::UnitPerByAxis;
    const std::string unit = byAxis ? "length or degrees" : angle ? "degrees" : "length";
    // The tests go from the special to the general, and the first that fits decides. Steps per
    // unit need neither length nor time.
    if (has ("_motorspu"))
        return "steps per unit";
    // Stands before the test for speed, so a name that holds both acc and speed counts as an
    // acceleration.
    if (has ("acc") || has ("motordec") || has ("maxdec"))
        return unit + "/s²";
    // From here on the name contains speed; without it the value is a plain length or angle.
    if (! has ("speed"))
        return unit;
    if (has ("_upr"))
        return unit + "/turn";
    // A length with speed and _jog in its name gives length/s; with speed but none of these parts
    // it gives length/min.
    return unit + (has ("_motor") || has ("_motion") || has ("_jog") || has ("_thc") || has ("_hw") ? "/s" : "/min");
}

// The place of the only letter in which a name differs from the one before it, when that letter is the next one.
size_t stepPlace (const std::string& before, const std::string& name)
{
    // A longer name never continues a row, so numbers run up to 9 and 10 begins anew. Equal
    // lengths also keep the comparison below within both names.
    if (before.size() != name.size())
        return std::string::npos;
    // For _posx and _posy this is 4. For equal names it is their length, and the check in the
    // search for the letter turns that into no step.
    const auto place = size_t (std::mismatch (before.begin(), before.end(), name.begin()).first - before.begin());
    // The blanks part the rows: after w comes a blank, so w and 1 are no neighbours. The one at
    // the end lets the letter after k be read as well.
    const std::string order = "xyzabcuvw 123456789 ijk ";
    const size_t letter = place < name.size() ? order.find (before[place]) : std::string::npos;
    // Next in order, and the rest of both names the same: _1x and _2x are a step, _1x and _2y are
    // not.
    const bool isNext = letter != std::string::npos && order[letter + 1] == name[place] &&
                        before.compare (place + 1, std::string::npos, name, place + 1, std::string::npos) == 0;
    return isNext ? place : std::string::npos;
}

// Neighbours of the same unit share a line, and a row of axes or numbers stands as its first and last name.
std::string parameters()
{
    std::string text, names, unit, access;
    // Writes the row gathered so far, if there is one. Unit and access keep their values, since
    // the next parameter is compared with them.
    const auto finish = [&]
    {
        if (! names.empty())
            text += row ({names, unit, access});
        names.clear();
    };
    const auto* group = std::begin (groups);
    const auto* end = Interpreter::systemParameters + Interpreter::parameterCount;
    for (const auto* parameter = Interpreter::systemParameters; parameter != end; ++parameter)
    {
        // The groups are passed once from front to back, so their numbers have to rise as those of
        // the parameters do. A parameter opens one heading at most.
        if (group != std::end (groups) && parameter->number >= group->first)
        {
            // The row before belongs to the old group and has to be out before the new heading.
            finish();
            text += "<tr><th colspan=\"3\">" + escaped (group->second) + "</th></tr>\n";
            ++group;
        }
        const auto* last = parameter;
        // Extends the row as long as each name is a step from the one before, always in the same
        // place, and can be written in the same way. With _1x, _1y, _2y the place moves from 2 to
        // 1, so the row ends at _1y.
        for (size_t place = std::string::npos; last + 1 != end && last[1].write == parameter->write; ++last)
        {
            const size_t next = stepPlace (last->name, last[1].name);
            if (next == std::string::npos || (place != std::string::npos && next != place))
                break;
            place = next;
        }
        // Eight steps are nine names, as many as there are axes from x to w. The unit of the first
        // parameter stands for the whole row.
        const std::string itsUnit = unitOf (*parameter, last - parameter == 8);
        const std::string itsAccess = parameter->write == Interpreter::ParameterWrite::No ? "read only" : "";
        // A line of the table has a single cell for each of these, so a change of either begins a
        // new line. The very first time nothing is gathered and nothing is written.
        if (itsUnit != unit || itsAccess != access)
            finish();
        unit = itsUnit;
        access = itsAccess;
        names += (names.empty() ? "" : ", ") + std::string (parameter->name);
        // Two names are joined by a comma, more by their ends: _posx, _posy but _posx to _posz.
        if (last != parameter)
            names += std::string (last - parameter == 1 ? ", " : " to ") + last->name;
        // Skips what the row has covered; the loop then goes on with the one after it.
        parameter = last;
    }
    // No further parameter follows to push out the last row.
    finish();
    return text;
}
}

// Takes the page with its marks and the path of the result. Gives 2 for a wrong number of
// arguments, 1 when a mark is missing or writing fails, and 0 when the page is written.
int main (int argc, char** argv)
{
    if (argc != 3)
        return 2;
    std::ostringstream content;
    // A file that can't be read leaves the page empty; the first mark is then missing, and the
    // result is 1.
    content << std::ifstream (argv[1]).rdbuf();
    std::string page = content.str();
    const std::string codes = "<th class=\"code\">Code</th><th>What it does</th><th class=\"letters\">Letters</th>";
    // Each entry holds the mark in the page, the heading cells and the function that makes the
    // rows. The number of heading cells has to match the cells that this function gives to row.
    const std::tuple<std::string, std::string, std::string (*)()> lists[] = {
        {"<!-- G codes -->", codes, gCodes},
        {"<!-- M codes -->", codes, mCodes},
        {"<!-- comments -->", "<th>Text</th><th>What it does</th>", comments},
        {"<!-- functions -->", "<th>Function</th><th>What it gives</th>", functions},
        {"<!-- parameters -->", "<th class=\"names\">Name</th><th>Unit</th><th></th>", parameters}};
    for (const auto& [mark, head, list] : lists)
    {
        // Searches the page as it has grown so far. The lists put in before can't contain a mark,
        // because their text is escaped and a mark begins with <. Only the first place of a mark
        // is filled.
        const size_t place = page.find (mark);
        if (place == std::string::npos)
            return 1;
        page.replace (place, mark.size(),
                      "<table class=\"list\">\n<thead><tr>" + head + "</tr></thead>\n" + list() + "</table>\n");
    }
    // Opened only now, so that a missing mark leaves an earlier result untouched.
    std::ofstream out (argv[2]);
    out << page;
    // Flushing brings out errors that buffered writing hides, such as a full disk. A file that
    // couldn't be opened ends in 1 here too.
    return out.flush() ? 0 : 1;
}
