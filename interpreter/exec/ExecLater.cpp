#include "core/StringUtils.h"
#include "interpreter/exec/Interpreter.h"

namespace Interpreter
{

static constexpr const char* missing = "Not implemented in this version";

/** Comments that are commands must not be passed over when the machine runs; all others are plain text. */
int LineParseCls::ExecComments()
{
    static const char* const commands[] = {"clear",  "print,",     "status",   "msg,",     "msgdlg,", "clipboard,", "mdi,",
                                           "log,",   "logcreate,", "logopen,", "logclose", "params",  "point",      "py,",
                                           "pythr,", "dlg",        "array,",   "arrchr,",  "crc16,",  "crc32,",     "txt,",
                                           "sw_",    "block_",     "usb,",     "expr,"};
    if (commandConsumer == nullptr)
        return 0;
    for (size_t i = 0; i < bracketComments.GetCount(); ++i)
        for (const char* command : commands)
            if (compareNoCaseN (bracketComments.GetRef (i), command, (int)std::strlen (command)) == 0)
                return Fail ("ExecCode", missing);
    return 0;
}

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
int LineParseCls::ExecCycleCode()
{
    return Fail ("ExecCode", missing);
}

} // namespace Interpreter
