/*
 * Turns a drill file into G-code, with a layer for each tool, and can work out beforehand how the
 * file writes its numbers. Detect gathers what the lines declare and look like and puts the result
 * into the options. Convert goes by those options alone for unit, zeros and digits, so wrong ones
 * misplace the holes even if the file declares the right ones. It splits each line into commands
 * that change the tool, the mode or the last place. A drilled place becomes a polyline of one
 * vertex in the layer of its tool; the others are only counted.
 */
#include "converters/excellon/NCDrill2GCode.h"

#include "core/NumberText.h"
#include "interpreter/read/LineList.h"

namespace
{

// Without empty lines and marks
std::vector<std::string> splitLines (const juce::String& file)
{
    // Since no line is empty, later code may look at line[0] without a test.
    std::vector<std::string> lines;
    for (const auto& line : juce::StringArray::fromLines (file))
        if (const auto text = line.trim(); text.isNotEmpty() && ! text.startsWithChar ('%'))
            lines.push_back (text.toStdString());
    return lines;
}

// A line holds one or more, each with its place: "X1Y2", "T1X1Y2", "X1Y2G85X3Y4". Comments and words of the header hold none.
std::vector<std::string> splitCommands (const std::string& line)
{
    std::vector<std::string> commands;
    // The first character outside this set, such as a comma, a semicolon or a small letter, ends
    // what is read of the line.
    const size_t end = std::min (line.find_first_not_of ("ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789+-. "), line.size());
    // A line that begins with another letter yields nothing. X and Y start a command only here;
    // further on they belong to the command before them.
    for (size_t at = line.find_first_of ("XYGMNRT") == 0 ? 0 : end; at < end;)
    {
        const size_t next = std::min (line.find_first_of ("GMNRT", at + 1), end);
        commands.push_back (line.substr (at, next - at));
        at = next;
    }
    return commands;
}

// The number after a letter, as it is written; empty when there is none
std::string textBehind (const std::string& line, char letter)
{
    const size_t at = line.find (letter);
    if (at == std::string::npos)
        return {};
    // A number stops at the first other character: behind the C of "T1C0.8F200S55" stands "0.8".
    const size_t end = line.find_first_not_of ("0123456789+-.", at + 1);
    return line.substr (at + 1, end == std::string::npos ? end : end - at - 1);
}

double valueOf (const std::string& text)
{
    return juce::String (text).getDoubleValue();
}

// Both numbers run together, which is good enough for the two questions asked of it: whether there
// is a place at all and whether it has a point.
std::string placeOf (const std::string& command)
{
    return textBehind (command, 'X') + textBehind (command, 'Y');
}

bool hasPoint (const std::string& command)
{
    return placeOf (command).find ('.') != std::string::npos;
}

// What a file says about its numbers, and what they look like
struct Findings
{
    // Stays unset while no line names a unit and no tool is too large for inches.
    std::optional<bool> metric;
    std::optional<std::pair<bool, bool>> zeroes; // that are there: leading and trailing ones
    std::optional<std::pair<int, int>> digits;
    int toolDecimals = 0;
    bool points = false, leadingZero = false, trailingZero = false;
    int longest = 0; // number of digits
};

void examineTool (const std::string& line, Findings& found)
{
    constexpr double largestInches = 0.999999;
    const auto diameter = textBehind (line, 'C');
    // Without a unit so far, a diameter of about 1 or more must be millimetres. A unit that is
    // named further down still replaces this guess.
    if (! found.metric && valueOf (diameter) >= largestInches)
        found.metric = true;
    if (const size_t point = diameter.find ('.'); point != std::string::npos)
        found.toolDecimals = int (diameter.size() - point - 1);
}

void examinePlace (const std::string& command, Findings& found)
{
    found.points = found.points || hasPoint (command);
    for (const char axis : {'X', 'Y'})
    {
        auto digits = textBehind (command, axis);
        // Removes the sign, which is no digit. Where nothing else is left the search returns npos,
        // and all of the text goes.
        digits.erase (0, digits.find_first_not_of ("+-"));
        if (digits.empty())
            continue;
        // A point would be counted too, but the length is used only for files without points.
        found.longest = std::max (found.longest, int (digits.size()));
        found.leadingZero = found.leadingZero || digits.front() == '0';
        found.trailingZero = found.trailingZero || digits.back() == '0';
    }
}

Findings examine (const std::vector<std::string>& lines)
{
    Findings found;
    for (const auto& line : lines)
    {
        const auto contains = [&] (const char* text) { return line.find (text) != std::string::npos; };
        if (const size_t format = line.find ("FILE_FORMAT="); format != std::string::npos)
        {
            const auto digits = juce::StringArray::fromTokens (juce::String (line.substr (format + 12)), ":", {});
            // A missing or unreadable number becomes 0, and the declaration is then ignored.
            const int integers = juce::jlimit (0, 9, digits[0].getIntValue()),
                      decimals = juce::jlimit (0, 9, digits[1].getIntValue());
            if (integers > 0 && decimals > 0)
                found.digits = {integers, decimals};
        }
        else if (contains ("INCH") || contains ("METRIC"))
        {
            found.metric = ! contains ("INCH");
            // The words name the zeros that are kept: "INCH,TZ" gives {false, true}, so leading
            // ones were left out.
            if (contains ("TZ") || contains ("LZ"))
                found.zeroes = {! contains ("TZ"), ! contains ("LZ")};
            const auto form = juce::String (line).fromLastOccurrenceOf (",", false, false); // "000.00"
            // "METRIC,TZ,000.00" gives {3, 2}. Without such a form the text behind the last comma
            // is a word, which fails the test.
            if (const int integers = form.indexOfChar ('.'); integers > 0 && form.containsOnly ("0."))
                found.digits = {integers, form.length() - integers - 1};
        }
        else if (line.compare (0, 3, "M71") == 0 || line.compare (0, 3, "M72") == 0)
        {
            found.metric = line[2] == '1';
        }
        else
        {
            if (line[0] == 'T')
                examineTool (line, found);
            for (const auto& command : splitCommands (line))
                examinePlace (command, found);
        }
    }
    return found;
}

// Where zeros are left out the length of a number says nothing, and such files have a usual form.
std::pair<int, int> guessDigits (const ImportNCDrillData& o, const Findings& found)
{
    // Unit and zeros are taken from the options, so Detect must have set them before. The number
    // of integer digits matters only where trailing zeros have to be added again.
    const int length = found.longest;
    const bool allZeroes = o.LeadingZeroes && o.TrailingZeroes;
    if (! o.Metric)
        return {2, ! allZeroes ? 4 : length == 5 ? 3 : length == 6 ? 4 : 5};
    if (! allZeroes)
        return {o.TrailingZeroes ? 4 : 3, 3};

    // A diameter is written as finely as the places.
    constexpr int mostIntegers = 4;
    // With a tool of "0.800", "012500" has 6 - 3 = 3 integer digits, which is plausible, so three
    // decimals make it 12.5 mm.
    const int integers = length - found.toolDecimals;
    if (found.metric && found.toolDecimals >= 2 && integers >= 2 && integers <= mostIntegers)
        return {mostIntegers, found.toolDecimals};
    return {mostIntegers, length == 6 ? 2 : length == 7 ? 3 : 4};
}
}

// Unit and zeros are settled before the digits, since guessDigits builds on them. A file without
// any lines leaves the options as they were.
void NCDrill2GCode::Detect (ImportNCDrillData& o)
{
    const auto lines = splitLines (o.File.loadFileAsString());
    if (lines.empty())
        return;
    const Findings found = examine (lines);

    // Without any zero at an end the leading ones were left out: some number would have one.
    const std::pair seen (found.leadingZero, found.trailingZero || ! found.leadingZero);
    std::tie (o.LeadingZeroes, o.TrailingZeroes) = found.zeroes.value_or (seen);
    constexpr int longestInches = 7;
    // A declared unit wins. Otherwise the unit of the options stays, unless numbers of more than
    // seven digits speak against inches.
    o.Metric = found.metric.value_or (o.Metric || (! found.points && ! found.digits && found.longest > longestInches));
    // Zeros stand for "not needed" with points; MoveTo then takes the numbers as they are.
    std::tie (o.IntegerDigits, o.DecimalDigits) = found.points   ? std::pair (0, 0)
                                                  : found.digits ? *found.digits
                                                                 : guessDigits (o, found);
}

bool NCDrill2GCode::Convert()
{
    std::string text;
    if (! ReadSource (text) || ! Read (splitLines (juce::String::createStringFromData (text.data(), int (text.size())))))
        return false;
    if (options.Mirror)
        shapes.MirrorX (options.SizeX);
    if (! shapes.Order (false))
        return false;

    lines.AddLine ("%");
    // Tells the user that the program lacks something the file asked for.
    if (leftOut > 0)
        lines.AddLineFormat (";Unsupported slots, routes or patterns: %d places", leftOut);
    if (shapes.GetPolyCount() == 0)
    {
        lines.AddLine ("(no elements)");
    }
    else
    {
        WriteHeader();
        shapes.options.CutHeight = options.CutHeight;
        shapes.WriteStart();
        for (const auto* layer : shapes.GetLayers())
            if (! shapes.WritePointsLayer (layer->GetName()))
                return false;
        shapes.WriteStop();
    }
    lines.AddLine ("%");
    return ! IsAborted();
}

bool NCDrill2GCode::Read (const std::vector<std::string>& fileLines)
{
    // A single point anywhere makes all coordinates plain numbers, so this has to be known before
    // the first one is read: in "X12Y8.5" the X is 12, not 12 thousandths.
    for (const auto& line : fileLines)
        for (const auto& command : splitCommands (line))
            hasPoints = hasPoints || hasPoint (command);
    for (size_t i = 0; i < fileLines.size(); ++i)
    {
        // The last tenth is left for ordering and writing.
        if (! Progress (0.9 * double (i) / double (fileLines.size())))
            return false;
        if (fileLines[i] == "ICI" || fileLines[i] == "ICI,ON")
            isIncremental = true;
        // Words of the header pass through here too. "METRIC" falls into "ME", "T" and "RIC",
        // which have no numbers and change nothing.
        for (const auto& command : splitCommands (fileLines[i]))
            ReadCommand (command);
    }
    return true;
}

// "T1C0.8" defines a tool, "T1" takes it.
void NCDrill2GCode::ReadTool (const std::string& line)
{
    const auto number = textBehind (line, 'T');
    if (number.empty())
        return;
    // A definition takes its tool as well. Number 0 is kept as the current tool but gets no
    // diameter.
    tool = juce::String (number).getIntValue();
    if (tool == 0)
        return;
    auto& layer = GetTool (tool);
    const auto diameter = textBehind (line, 'C');
    // A mere "T1" keeps the diameter from its definition. Layers hold millimetres, whatever the
    // file's unit.
    layer.SetTool (tool, diameter.empty() ? layer.GetToolDiameter() : valueOf (diameter) * (options.Metric ? 1 : mmPerInch));
}

void NCDrill2GCode::ReadCommand (const std::string& command)
{
    const char letter = command[0];
    const int number = juce::String (textBehind (command, letter)).getIntValue();
    // A place behind an M command is neither drilled nor moved to, only counted as left out.
    bool isDrilled = letter != 'M', isMove = isDrilled;
    if (letter == 'T')
        ReadTool (command);
    else if (letter == 'G' && (number <= 3 || number == 5 || number == 81))
        isRouting = number <= 3;
    else if (letter == 'G' && (number == 90 || number == 91))
        isIncremental = number == 91;
    else if (letter == 'G')
    {
        isDrilled = false;
        isMove = number == 85; // to the other end of a slot
    }
    // Tool and modes have been updated by now, so a command without a place has done its work.
    if (placeOf (command).empty())
        return;

    constexpr int mostRepeats = 9999;
    const bool repeats = letter == 'R'; // the last hole, in steps
    // "R3X2.5" after a hole at X1 drills at 3.5, 6 and 8.5, as each step starts from the place
    // before. The limit keeps a damaged number from flooding the program.
    for (int i = repeats ? juce::jlimit (0, mostRepeats, number) : 1; i > 0; --i)
    {
        if (isMove)
            MoveTo (command, repeats || isIncremental);
        // While routing the place still moves on, so that a later hole with only one coordinate
        // finds the right other one.
        if (isDrilled && ! isRouting)
            AddHole();
        else
            ++leftOut;
    }
}

void NCDrill2GCode::MoveTo (const std::string& place, bool isStep)
{
    const auto read = [&] (std::string text, double& value)
    {
        // A coordinate that is not written keeps its last value, also in a step.
        if (text.empty())
            return;
        const double from = isStep ? value : 0;
        if (hasPoints)
        {
            value = from + valueOf (text);
            return;
        }
        const size_t sign = std::min (text.find_first_not_of ("+-"), text.size());
        const int length = int (text.size() - sign);
        int integers = options.IntegerDigits, decimals = options.DecimalDigits;
        if (integers == 0 || decimals == 0)
        {
            // Without chosen digits the point is counted from the side whose zeros are kept: in
            // inches with leading zeros "015" has two integer digits and is 1.5. Integers and
            // decimals then add up to the length, so nothing is appended below.
            integers = options.Metric ? 4 : 2;
            decimals = options.LeadingZeroes ? length - integers : options.Metric ? 3 : 4;
            integers = length - decimals;
        }
        // Puts back the trailing zeros that were left out: with 3 and 3 digits "0125" becomes
        // "012500", which is 12.5. The sign doesn't count as a digit.
        if (! options.TrailingZeroes && integers + decimals > length)
            text.append (size_t (integers + decimals - length), '0');
        value = from + valueOf (text) / std::pow (10.0, decimals);
    };
    read (textBehind (place, 'X'), x);
    read (textBehind (place, 'Y'), y);
}

void NCDrill2GCode::AddHole()
{
    // Only here do places become millimetres; x and y stay in the file's unit, so that steps add
    // up in it.
    const double mm = options.Metric ? 1 : mmPerInch;
    auto hole = std::make_unique<Kestrovan::Poly>();
    hole->AddVertex (new Kestrovan::Vertex (x * mm, y * mm, std::numeric_limits<double>::quiet_NaN()));
    GetTool (tool).AddPoly (std::move (hole));
}

// The first lines describe the numbers of the source file, while the diameters follow the unit of
// the output.
void NCDrill2GCode::WriteHeader()
{
    const auto& o = options;
    lines.AddLine (o.Metric ? ";  Units: Millimeters" : ";  Units: Inches");
    lines.AddLineFormat (";  Format: %d : %d", o.IntegerDigits, o.DecimalDigits);
    lines.AddLine (o.LeadingZeroes ? ";  Keep Leading Zeros" : ";  Suppress Leading Zeros");
    lines.AddLine (o.TrailingZeroes ? ";  Keep Trailing Zeros" : ";  Suppress Trailing Zeros");
    for (const auto* layer : shapes.GetLayers())
    {
        const auto mm = formatFixed (layer->GetToolDiameter(), 1, false) + "mm";
        if (units == 0)
            lines.AddLineFormat (";  Tool: %d; Dia: %s", layer->GetTool(), mm.c_str());
        else
            lines.AddLineFormat (";  Tool: %d; Dia: %s\" (%s)", layer->GetTool(),
                                 formatFixed (layer->GetToolDiameter() / mmPerInch, 3, false).c_str(), mm.c_str());
    }
}
