#include "converters/excellon/NCDrill2GCode.h"

#include "core/NumberText.h"
#include "interpreter/parser/LineList.h"

namespace
{
constexpr double mmPerInch = 25.4;

// Without empty lines and marks
std::vector<std::string> splitLines (const juce::String& file)
{
    std::vector<std::string> lines;
    for (const auto& line : juce::StringArray::fromLines (file))
        if (const auto text = line.trim(); text.isNotEmpty() && ! text.startsWithChar ('%'))
            lines.push_back (text.toStdString());
    return lines;
}

bool isHole (const std::string& line)
{
    return line[0] == 'X' || line[0] == 'Y';
}

// The number behind a letter, as it is written; empty when there is none
std::string textBehind (const std::string& line, char letter)
{
    const size_t at = line.find (letter);
    if (at == std::string::npos)
        return {};
    const size_t end = line.find_first_not_of ("0123456789+-.", at + 1);
    return line.substr (at + 1, end == std::string::npos ? end : end - at - 1);
}

double valueOf (const std::string& text)
{
    return juce::String (text).getDoubleValue();
}

bool hasPoint (const std::string& line)
{
    return isHole (line) && (textBehind (line, 'X') + textBehind (line, 'Y')).find ('.') != std::string::npos;
}

// The digits that such files usually have. Suppressed: zeros are left out, so the length says nothing.
void guessDigits (ImportNCDrillData& o, size_t longest)
{
    const bool suppressed = ! o.LeadingZeroes || ! o.TrailingZeroes;
    const int length = int (longest);
    if (o.Metric)
    {
        o.IntegerDigits = suppressed && ! o.TrailingZeroes ? 3 : 4;
        o.DecimalDigits = suppressed ? 3 : length == 6 ? 2 : length == 7 ? 3 : 4;
    }
    else
    {
        o.IntegerDigits = 2;
        o.DecimalDigits = suppressed ? 4 : length == 5 ? 3 : length == 6 ? 4 : 5;
    }
}
}

void NCDrill2GCode::Detect (ImportNCDrillData& o)
{
    constexpr double largestInches = 0.999999; // of a drill
    constexpr size_t longestInches = 7;        // characters of a coordinate
    bool unitsGiven = false, zerosGiven = false, digitsGiven = false, points = false, leading = false, trailing = false;
    size_t longest = 0;
    const auto lines = splitLines (o.File.loadFileAsString());
    if (lines.empty())
        return;
    for (const auto& line : lines)
    {
        const auto contains = [&] (const char* text) { return line.find (text) != std::string::npos; };
        const auto setUnits = [&] (bool metric)
        {
            o.Metric = metric;
            unitsGiven = true;
        };
        if (const size_t format = line.find ("FILE_FORMAT="); format != std::string::npos)
        {
            const auto digits = juce::StringArray::fromTokens (juce::String (line.substr (format + 12)), ":", {});
            o.IntegerDigits = juce::jlimit (0, 9, digits[0].getIntValue());
            o.DecimalDigits = juce::jlimit (0, 9, digits[1].getIntValue());
            digitsGiven = o.IntegerDigits > 0 && o.DecimalDigits > 0;
        }
        else if (contains ("INCH") || contains ("METRIC"))
        {
            setUnits (! contains ("INCH"));
            if (contains ("TZ") || contains ("LZ")) // the zeros that are there
            {
                o.LeadingZeroes = ! contains ("TZ");
                o.TrailingZeroes = ! contains ("LZ");
                zerosGiven = true;
            }
        }
        else if (line.compare (0, 3, "M71") == 0 || line.compare (0, 3, "M72") == 0)
        {
            setUnits (line[2] == '1');
        }
        else if (line[0] == 'T' && ! unitsGiven && valueOf (textBehind (line, 'C')) >= largestInches)
        {
            setUnits (true);
        }
        else if (isHole (line))
        {
            points = points || hasPoint (line);
            for (const auto& text : {textBehind (line, 'X'), textBehind (line, 'Y')})
            {
                longest = std::max (longest, text.size());
                leading = leading || (! text.empty() && text.front() == '0');
                trailing = trailing || (! text.empty() && text.back() == '0');
            }
        }
    }

    if (! zerosGiven)
    {
        o.LeadingZeroes = leading;
        o.TrailingZeroes = trailing;
    }
    if (points)
    {
        o.IntegerDigits = o.DecimalDigits = 0;
        return;
    }
    if (digitsGiven)
        return;
    if (! unitsGiven && longest > longestInches)
        o.Metric = true;
    guessDigits (o, longest);
}

bool NCDrill2GCode::Convert()
{
    std::string text;
    if (! ReadSource (text) || ! Read (splitLines (juce::String::createStringFromData (text.data(), int (text.size())))))
        return false;
    if (options.Mirror)
        shapes.MirrorX (options.SizeX);
    const auto tools = shapes.GetLayers();
    for (auto* layer : tools)
        if (! layer->polys.Order (false, false, 0, 0, 0, 0, shapes.stop))
            return false;

    lines.AddLine ("%");
    if (shapes.GetPolyCount() == 0)
    {
        lines.AddLine ("(no elements)");
    }
    else
    {
        WriteHeader();
        shapes.options.CutHeight = options.CutHeight;
        shapes.WriteStart();
        for (const auto* layer : tools)
            if (! shapes.WritePointsLayer (layer->GetName()))
                return false;
        shapes.WriteStop();
    }
    lines.AddLine ("%");
    return ! IsAborted();
}

bool NCDrill2GCode::Read (const std::vector<std::string>& fileLines)
{
    hasPoints = std::any_of (fileLines.begin(), fileLines.end(), hasPoint);
    for (size_t i = 0; i < fileLines.size(); ++i)
    {
        if (! Progress (0.9 * double (i) / double (fileLines.size())))
            return false;
        if (fileLines[i][0] == 'T')
            ReadTool (fileLines[i]);
        else if (isHole (fileLines[i]))
            ReadHole (fileLines[i]);
    }
    return true;
}

// "T1C0.8" defines a tool, "T1" takes it.
void NCDrill2GCode::ReadTool (const std::string& line)
{
    const auto number = textBehind (line, 'T');
    if (number.empty())
        return;
    tool = juce::String (number).getIntValue();
    if (tool == 0)
        return;
    auto& layer = GetTool (tool);
    const auto diameter = textBehind (line, 'C');
    layer.SetTool (tool, diameter.empty() ? layer.GetToolDiameter() : valueOf (diameter) * (options.Metric ? 1 : mmPerInch));
}

void NCDrill2GCode::ReadHole (const std::string& line)
{
    const auto read = [this] (std::string text, double& value)
    {
        if (text.empty())
            return;
        if (hasPoints)
        {
            value = valueOf (text);
            return;
        }
        const size_t sign = std::min (text.find_first_not_of ("+-"), text.size());
        const int length = int (text.size() - sign);
        int integers = options.IntegerDigits, decimals = options.DecimalDigits;
        if (integers == 0 || decimals == 0)
        {
            integers = options.Metric ? 4 : 2;
            decimals = options.LeadingZeroes ? length - integers : options.Metric ? 3 : 4;
            integers = length - decimals;
        }
        if (! options.TrailingZeroes && integers + decimals > length)
            text.append (size_t (integers + decimals - length), '0');
        value = valueOf (text) / std::pow (10.0, decimals);
    };
    read (textBehind (line, 'X'), x);
    read (textBehind (line, 'Y'), y);
    const double mm = options.Metric ? 1 : mmPerInch;
    auto hole = std::make_unique<Kestrovan::Poly>();
    hole->AddVertex (new Kestrovan::Vertex (x * mm, y * mm, std::numeric_limits<double>::quiet_NaN()));
    GetTool (tool).AddPoly (std::move (hole));
}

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
