/*
 * Lets expressions print, show messages and start commands, files and code through the services
 * object. Arguments are first turned into text or into a command's argument record, then handed
 * over. Calls that may have to be broken off create a Wait first and pass its stop along, so the
 * Wait has to live until the service returns. Starting calls report success as 1 or 0.
 */
#include "expr/Functions.h"
#include "expr/Wait.h"

#include "core/NumberText.h"
#include "core/StringUtils.h"

namespace Kestrovan
{
namespace ExpressionUtils
{

namespace
{
constexpr int firstCommandId = 2, lastCommandId = 1053;

std::string ArgumentText (const FunctionCall& call, size_t index)
{
    if (call.IsText (index))
        return call.Text (index);
    // Infinity and NaN have no fixed-point form, so they are written by std::to_string, as "inf"
    // or "nan".
    const double number = call.Number (index);
    return std::isfinite (number) ? formatFixed (number, 6, true) : std::to_string (number);
}

std::string JoinArguments (const FunctionCall& call, const char* separator)
{
    std::string text;
    for (size_t i = 0; i < call.Count(); ++i)
        text += (i > 0 ? separator : "") + ArgumentText (call, i);
    return text;
}

// Argument 0 is the command itself, so the count is one more than its parameters. With one
// argument the record keeps its defaults. A text is accepted only as a single parameter; with two
// or three, the first is rounded to an integer and the others stay as they are: 2.5 and 7 give
// integer 3 and value 7.
CommandArguments MakeCommandArguments (const FunctionCall& call)
{
    CommandArguments result;
    if (call.Count() == 2 && call.IsText (1))
    {
        result.kind = CommandArguments::Text;
        result.text = call.Text (1);
    }
    else if (call.Count() == 2)
    {
        result.kind = CommandArguments::Number;
        result.value = call.Number (1);
    }
    else if (call.Count() > 2)
    {
        result.kind = call.Count() == 3 ? CommandArguments::IntegerNumber : CommandArguments::IntegerNumbers;
        // An infinite or NaN number is replaced by 0 before it can reach the rounding.
        result.integer = std::isfinite (call.Number (1)) ? call.Integer (1) : 0;
        result.value = call.Number (2);
        if (call.Count() == 4)
            result.value2 = call.Number (3);
    }
    return result;
}

/** A text written on one line holds its line ends as \n. */
std::string CodeText (const FunctionCall& call)
{
    std::string text = call.Text (0);
    // Replaces the two characters backslash and n everywhere, also inside string literals of the
    // code passed on.
    replaceAll (text, "\\n", "\n");
    return text;
}
}

double FnPrint (FunctionCall& call)
{
    call.services.PrintNewLine (false);
    // The arguments follow each other without a separator, between the two line ends.
    for (size_t i = 0; i < call.Count(); ++i)
        call.services.Print (ArgumentText (call, i), false);
    call.services.PrintNewLine (false);
    return 0.0;
}

double FnClear (FunctionCall& call)
{
    call.services.ClearLog();
    return 0.0;
}

double FnMsg (FunctionCall& call)
{
    Wait wait (call.services);
    call.services.ShowMessage (JoinArguments (call, "\n"), wait.GetStop());
    return 0.0;
}

double FnStatus (FunctionCall& call)
{
    call.services.SetStatus (JoinArguments (call, ""));
    return 0.0;
}

double FnCmdList (FunctionCall& call)
{
    int count = 0;
    for (int id = firstCommandId; id <= lastCommandId; ++id)
    {
        const std::string name = call.services.GetCommandName (id);
        // Ids without a usable name are skipped and not counted, so the result is the number of
        // names printed.
        if (name.empty() || name == "Not_Implemented")
            continue;
        call.services.Print (name, true);
        ++count;
    }
    return count;
}

double FnMdiList (FunctionCall& call)
{
    int count = 0;
    for (int id = firstCommandId; id <= lastCommandId; ++id)
    {
        const std::string mdi = call.services.GetCommandMdi (id);
        if (mdi.empty())
            continue;
        call.services.Print (toUpperCopy (mdi), true);
        ++count;
    }
    return count;
}

double FnCmd (FunctionCall& call)
{
    Wait wait (call.services);
    return call.services.RunCommand (call.Text (0), MakeCommandArguments (call), wait.GetStop()) ? 1.0 : 0.0;
}

double FnMdi (FunctionCall& call)
{
    Wait wait (call.services);
    return call.services.RunMdi (call.Text (0), MakeCommandArguments (call), wait.GetStop()) ? 1.0 : 0.0;
}

double FnStartFile (FunctionCall& call)
{
    Wait wait (call.services);
    return call.services.StartFile (call.Text (0), wait.GetStop()) ? 1.0 : 0.0;
}

double FnStartCode (FunctionCall& call)
{
    Wait wait (call.services);
    return call.services.StartCode (CodeText (call), wait.GetStop()) ? 1.0 : 0.0;
}

double FnPython (FunctionCall& call)
{
    return call.services.RunPython (CodeText (call), false);
}

double FnPythonThread (FunctionCall& call)
{
    // Differs from FnPython only in this flag; both return the service's number unchanged.
    return call.services.RunPython (CodeText (call), true);
}

} // namespace ExpressionUtils
} // namespace Kestrovan
