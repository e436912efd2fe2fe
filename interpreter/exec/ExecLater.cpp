/*
 * Rejects redirected commands, splines and shapes: each method only reports the message below
 * through Fail and returns its result.
 */
#include "interpreter/exec/Interpreter.h"

namespace Interpreter
{

static constexpr const char* missing = "Not implemented in this version";

int LineParseCls::RedirectCmds()
{
    return Fail ("RedirectCmds", missing);
}
int LineParseCls::ExecSpline()
{
    return Fail ("ExecCode", missing);
}
int LineParseCls::ExecShape()
{
    return Fail ("ExecCode", missing);
}

} // namespace Interpreter
