#include "app/core/Globals.h"
#include "automation/api/Frame.h"
#include "automation/python/ModuleFunctions.h"
#include "automation/python/Modules.h"
#include "interpreter/run/Program.h"

// The module "gcode": a script writes the program line by line.

namespace
{
Interpreter::ProgramCls& program()
{
    return *Globals().program;
}

bool isReady()
{
    return OperationFrame::isUp() && program().IsLoaded();
}

bool isOpening()
{
    return OperationFrame::isUp() && program().IsLoading();
}

void closeProgram()
{
    OperationFrame::ask (false, [] { return Globals().commands->CloseProgram(); });
}

void openLines()
{
    OperationFrame::ask (false, [] { return Globals().commands->ReinterpretProgram (true); });
}

// The machine or a load reads them.
bool areLinesInUse()
{
    return ! OperationFrame::isUp() || API_IsControllerRunning() || program().IsLoading();
}

// Until "open" has checked what the script writes, nobody may run it.
void unload()
{
    program().Unload();
    Globals().commands->RequestRefresh();
}

bool loadFile (const wchar_t* path)
{
    if (areLinesInUse())
        return false;
    unload();
    return program().lines.LoadFile (path) > 0;
}

bool isAddAllowed()
{
    return OperationFrame::isUp() && program().lines.AddAllowed();
}

bool addLine (const wchar_t* text)
{
    if (areLinesInUse() || ! program().lines.AddAllowed())
        return false;
    unload();
    return program().lines.AddLineW (text) > 0;
}
}

// clang-format off
PyMethodDef gcodeFunctions[] = {
    row ("isReady", call<isReady>),
    row ("isOpening", call<isOpening>),
    row ("isRunning", call<API_IsControllerRunning>),
    row ("close", call<closeProgram>),
    row ("open", call<openLines>),
    row ("load", call<loadFile>),
    row ("lineAddAllowed", call<isAddAllowed>),
    row ("lineAdd", withText<addLine>),
    row (nullptr, nullptr)
};
// clang-format on
