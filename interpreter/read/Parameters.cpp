/*
 * Reads and sets parameters written as #5 or #<name>. Number or name decides between two tables,
 * the locals of the current call frame and the named values of the modal state. ReadParameter and
 * ReadParameterSet share ReadParameterName, which calls ReadParameter again for references inside
 * a name. While machinePlaces is set, it hears of reads and writes of global parameters before the
 * table is used. A value that is not finite stands for "not set", and the reading functions decide
 * whether that becomes zero, an error or the caller's concern.
 */
#include "core/StringUtils.h"
#include "interpreter/read/Characters.h"
#include "interpreter/read/LineReader.h"
#include "interpreter/read/MachinePlaces.h"
#include "interpreter/read/Numbers.h"
#include "interpreter/state/SystemParameters.h"

namespace Interpreter
{

namespace
{

constexpr size_t longestName = 511;
constexpr int firstGlobalNumber = 1000;
constexpr int firstPlaceNumber = 5420, lastPlaceNumber = 5428; // other controls keep the tool's place in them
// Takes the number, or the name with its angle brackets; the '#' is already here.
constexpr char noValue[] = "#%s has no value here. Chapter 11 of the manual says what to write.";

// Other controls fill these numbers. A program that reads 0 in place of their values cuts at the wrong place.
bool IsFilledElsewhere (int number)
{
    // The range from 5001 ends before 5420 because ReadParameter answers 5420 to 5428 from the
    // axis values.
    return (number >= 2401 && number <= 2999) || (number >= 3001 && number <= 3012) || (number >= 4001 && number <= 4130) ||
           (number >= 5001 && number < firstPlaceNumber) || (number >= 10001 && number <= 13999);
}

// LinuxCNC fills these names.
bool IsFilledElsewhere (const std::string& name)
{
    static const std::string names =
        " _absolute _incremental _metric _imperial _inverse_time _units_per_minute _units_per_rev _coord_system _ccomp"
        " _tool_offset _motion_mode _retract_old_z _retract_r_plane _spindle_css_mode _spindle_rpm_mode _lathe_diameter_mode"
        " _lathe_radius_mode _ijk_absolute_mode _speed_override _feed_override _adaptive_feed _feed_hold _task _value"
        " _value_returned ";
    // The blanks on both sides make only whole names match: _tool is not found within
    // _tool_offset.
    return names.find (" " + toLowerCopy (name) + " ") != std::string::npos;
}

// All other names belong to the call frame.
bool IsGlobalName (const std::string& name)
{
    // So #<_depth> and #<1005> are global, #<depth> and #<12> local. Callers refuse an empty name
    // before they ask.
    return name[0] == '_' || (name.size() >= 3 && std::all_of (name.begin(), name.end(), IsDigit));
}

// Where NaN means "not set" it may be written; anywhere else it would make the axis' next positions NaN.
bool NeedsFiniteValue (const Kestrovan::NameValueCls& globals, const std::string& name)
{
    const auto entry = globals.Find (name);
    // Only a name bound to a system parameter that may be written can need a finite value;
    // variables of the program's own may hold NaN.
    const auto* parameter = entry.has_value() ? findSystemParameter (entry->bindingIndex) : nullptr;
    if (parameter == nullptr || parameter->write == ParameterWrite::No)
        return false;
    // Compared as beginnings, so "_tool_" covers each name that starts with it.
    for (const char* unsettable : {"_tool_", "_measure", "_return"})
        if (strncmp (parameter->name, unsettable, strlen (unsettable)) == 0)
            return false;
    return true;
}

} // namespace

// #999 goes to the current frame, #1000 to the modal state. Reading and setting both choose the
// table here, so they can't disagree.
Kestrovan::NameValueCls& LineReaderCls::GetNumberedTable (int number)
{
    return number < firstGlobalNumber ? frames.GetCurrent()->locals : modalState->namedValues;
}

double LineReaderCls::GetNumberedParameter (int number, double unset)
{
    const std::string name = std::to_string (number);
    // Locals are left out, as they come from the program's own calls and not from the state
    // outside.
    if (machinePlaces != nullptr && number >= firstGlobalNumber)
        machinePlaces->UseParameter (name, modalState->namedValues);
    double value = GetNumberedTable (number).GetKeyValue (name, true, true, -1);
    // A stored NaN and a missing entry look alike from here; ReadParameter tells them apart with
    // ContainsKey.
    return std::isfinite (value) ? value : unset;
}

void LineReaderCls::SetNumberedParameter (int number, double value)
{
    if (machinePlaces != nullptr && number >= firstGlobalNumber)
        machinePlaces->SetParameter (std::to_string (number));
    GetNumberedTable (number).SetKeyValue (std::to_string (number), true, true, -1, FeedsMachine(), value);
}

int LineReaderCls::ReadParameter (double& value, int& elementIndex, int& displayForm, bool mustExist, bool mayLackValue)
{
    // -1 means no element and no form; a numbered parameter leaves both so.
    elementIndex = displayForm = -1;
    if (text[position] != '#')
        return Fail ("ReadParameter", "Unexpected character '%.1s'", text + position);
    position++;
    SkipBlanks();
    if (text[position] != '<')
    {
        int number = 0;
        // The number is an operand itself: with #2 = 5, ##2 reads #5, and #[1+2] reads #3.
        if (ReadIntegerValue (number) != 0)
            return Trace ("ReadParameter");
        if (number < 0)
            return Fail ("ReadParameter", "Parameter is out of range '#%d'", number);
        // Asks with notSet in place of 0, so that a parameter without a value can be told from one
        // that holds zero.
        value = GetNumberedParameter (number, ModalStateCls::notSet);
        if (std::isfinite (value))
            return 0;
        // The order of these cases matters: an existing entry wins over the axis places, and those
        // over plain zero. 5422 gives index 2, the Z axis, in the units in force. If the caller
        // set the parameter without a value, or other controls fill it, this is an error, unless
        // mayLackValue lets the value through as not set.
        if (GetNumberedTable (number).ContainsKey (std::to_string (number)))
            value = 0.0; // set to a measured value, which the check of a program doesn't know
        else if (number >= firstPlaceNumber && number <= lastPlaceNumber)
            value = modalState->namedValues.GetValue (std::string ("_") + axisLetterFromIndex (number - firstPlaceNumber),
                                                      modalState->units == UnitsMillimetres, true, -1);
        else if (! IsFilledElsewhere (number) && ! frames.IsSetByCaller (number))
            value = 0.0;
        else if (! mayLackValue)
            return Fail ("ReadParameter", noValue, std::to_string (number).c_str());
        return 0;
    }

    std::string name;
    if (ReadParameterName (name, elementIndex, displayForm) != 0)
        return Trace ("ReadParameter");
    if (name.empty())
        return Fail ("ReadParameter", "Invalid parameter name");
    if (machinePlaces != nullptr && IsGlobalName (name))
        machinePlaces->UseParameter (name, modalState->namedValues);
    auto& table = IsGlobalName (name) ? modalState->namedValues : frames.GetCurrent()->locals;
    value = table.GetValue (name, modalState->units == UnitsMillimetres, true, elementIndex);
    // An entry in the table, even one without a value, shows that the name is known here, so only
    // absent names are refused.
    if (! std::isfinite (value) && ! mayLackValue && IsFilledElsewhere (name) && ! table.Contains (name))
        return Fail ("ReadParameter", noValue, ("<" + name + ">").c_str());
    // Other reads return the value as it is; ReadNumberValue then applies its rule for NaN.
    if (mustExist && ! std::isfinite (value))
        return Fail ("ReadParameter", "Parameter does not exist '%s'", name.c_str());
    return 0;
}

/*
    <name|element,form>: the name may hold balanced angle brackets and references, whose values become part of it; the element
    selects an axis of a system parameter; the form tells how the value is written into text.
*/
int LineReaderCls::ReadParameterName (std::string& name, int& elementIndex, int& displayForm)
{
    // From <_pos|2,4> come the name _pos, element 2 and form 4. `position` must stand at the '<'
    // and ends behind the closing '>'.
    name.clear();
    elementIndex = displayForm = -1;
    if (text[position] != '<')
        return Fail ("ReadParameterName", "Unexpected character '%.1s'", text + position);
    position++;
    SkipBlanks();
    bool inName = true;
    for (int depth = 1;;)
    {
        const char c = text[position];
        // References can make a name much longer than its text, so the length is checked on each
        // pass.
        if (c == 0 || name.size() > longestName)
            return Fail ("ReadParameterName", "Unclosed parameter '%s'", name.c_str());
        if (c == '|')
        {
            position++;
            double element = 0.0;
            if (ReadNumberValue (element, true, false) != 0)
                return Trace ("ReadParameterName");
            if (! RoundToInt (element, elementIndex))
                return Fail ("ReadParameterName", "Invalid number %s", "");
            SkipBlanks();
            // After the element no more of the name may follow, only a form or the end.
            inName = false;
            continue;
        }
        if (c == ',')
        {
            position++;
            SkipBlanks();
            if (ToUpper (text[position]) == 'X')
            {
                // The form that AppendValue writes as hexadecimal.
                displayForm = -2;
                position++;
            }
            else if (ReadInteger (displayForm) != 0)
                return Trace ("ReadParameterName");
            SkipBlanks();
            if (text[position] != '>' || depth != 1)
                return Fail ("ReadParameterName", "Unclosed parameter '%s'", name.c_str());
            position++;
            return 0;
        }

        // Inner brackets stay in the name: <a<b>> gives a<b>, because only the '>' that brings the
        // depth to 0 ends it.
        depth += c == '<' ? 1 : c == '>' ? -1 : 0;
        if (depth == 0)
        {
            position++;
            return 0;
        }
        if (! inName)
            return Fail ("ReadParameterName", "Invalid parameter name");
        if (c == '#')
        {
            double value = 0.0;
            int element, form;
            // A named reference must exist, or its missing value would become part of the name and
            // lead to another parameter.
            if (ReadParameter (value, element, form, true) != 0)
                return Trace ("ReadParameterName");
            // If i and #1 are 3, pos_#<i,0> becomes pos_3, but pos_#1 becomes pos_3.000, as the
            // style writes three decimals when no form is given.
            AppendValue (name, value, form, NumberStyle::ForNames);
            continue;
        }
        name += c;
        position++;
    }
}

int LineReaderCls::ReadParameterSet()
{
    // The caller has seen the '#', so it is skipped without a test.
    position++;
    SkipBlanks();
    if (text[position] != '<')
    {
        int number = 0;
        if (ReadIntegerValue (number) != 0)
            return Trace ("ReadParameterSet");
        // Also catches the -1 that ReadIntegerValue gives for a tolerated NaN.
        if (number < 0)
            return Fail ("ReadParameterSet", "Parameter is out of range '#%d'", number);
        if (number == 3000 || number == 3006) // on other controls an alarm and a stop
            return Fail ("ReadParameterSet", noValue, std::to_string (number).c_str());
        SkipBlanks();
        if (text[position] != '=')
            return Fail ("ReadParameterSet", "Equal sign missing '#%d'", number);
        position++;
        double value = 0.0;
        if (ReadNumberValue (value, true, false) != 0)
            return Trace ("ReadParameterSet");
        // Set while the line is still being read, so a later #2=#1 in the same line gets the new
        // value.
        SetNumberedParameter (number, value);
        return 0;
    }

    std::string name;
    int elementIndex, displayForm;
    if (ReadParameterName (name, elementIndex, displayForm) != 0)
        return Trace ("ReadParameterSet");
    if (name.empty())
        return Fail ("ReadParameterSet", "Invalid parameter name");
    SkipBlanks();
    if (text[position] != '=')
        return Fail ("ReadParameterSet", "Equal sign missing '%s'", name.c_str());
    position++;
    double value = 0.0;
    // Not checked for finite values yet, unlike the numbered case: whether NaN is allowed depends
    // on the name and is decided below.
    if (ReadNumberValue (value, false, false) != 0)
        return Trace ("ReadParameterSet");

    if (machinePlaces != nullptr && IsGlobalName (name))
        machinePlaces->SetParameter (name);
    const bool metric = modalState->units == UnitsMillimetres;
    // The test for NaN must stand before the last condition, because that one already writes the
    // value. Locals take any value, and NaN is refused only while commands reach the machine.
    if (! IsGlobalName (name))
        frames.GetCurrent()->locals.SetValue (name, metric, true, elementIndex, FeedsMachine(), value);
    else if (! std::isfinite (value) && FeedsMachine() && NeedsFiniteValue (modalState->namedValues, name))
        return Fail ("ReadParameterSet", "Invalid number %s", name.c_str());
    else if (! modalState->namedValues.SetValue (name, metric, true, elementIndex, FeedsMachine(), value))
        return Fail ("ReadParameterSet", "Parameter is read only '%s'", name.c_str());
    return 0;
}

} // namespace Interpreter
