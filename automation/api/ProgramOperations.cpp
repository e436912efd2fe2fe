/*
 * Lets other code open, start and test programs, read the loaded one, and edit its list of points.
 * Opening and starting go out as commands with a text argument, while tests call a method of the
 * globals directly. The reading calls ask isUp first and give null, 0 or -1 when it fails. Calls
 * on the points go through changePoints, which holds the program's pointsLock during the access.
 */
#include "app/commands/CommandIds.h"
#include "automation/api/Frame.h"
#include "automation/api/Operations.h"
#include "core/StringList.h"
#include "core/TextConvert.h"
#include "interpreter/run/Program.h"
#include "motion/engine/MotionEngine.h"

// An operation a line:
// clang-format off

using namespace OperationFrame;

namespace
{
    Interpreter::ProgramCls& program() { return *Globals().program; }
    juce::String lineText (int index) { return juceStringFromStdString (program().lines.GetLine (index)); }

    template <typename Text>
    int test (const Text& text, bool (MyGlobalsCls::*run) (const Text&, int&, std::string&))
    {
        int line = -1;
        std::string error;
        const bool passed = (Globals().*run) (text, line, error);
        return passed ? 0 : line >= 1 ? line : -1;
    }

    // Runs the change under the lock, so it must not call changePoints again: std::mutex can't be
    // locked twice by one thread. False means that the change didn't run.
    template <typename Change>
    bool changePoints (Change change)
    {
        if (! isUp())
            return false;
        const std::lock_guard<std::mutex> guard (program().pointsLock);
        change (program().points);
        return true;
    }

    bool addPoint (const POSITION& position)
    {
        return changePoints ([&] (Kestrovan::Poly& points) { points.AddVertex (new Kestrovan::Vertex (position)); });
    }
}

bool API_OpenFn (const char* file) { return API_CmdExecStr (Command::openFile, file); }
bool API_OpenFnW (const wchar_t* file) { return API_CmdExecStrW (Command::openFile, file); }
bool API_OpenCode (const char* code) { return API_CmdExecStr (Command::openCode, code); }
bool API_OpenCodeW (const wchar_t* code) { return API_CmdExecStrW (Command::openCode, code); }
bool API_StartFn (const char* file) { return API_CmdExecStr (Command::startFile, file); }
bool API_StartFnW (const wchar_t* file) { return API_CmdExecStrW (Command::startFile, file); }
bool API_StartCode (const char* code) { return API_CmdExecStr (Command::startCode, code); }
bool API_StartCodeW (const wchar_t* code) { return API_CmdExecStrW (Command::startCode, code); }

int API_TestFn (const char* file)
{
    if (! isUp())
        return -1;
    // getChildFile takes a relative name from the profile folder and an absolute path as it is. A
    // missing file has size 0, so it gives -1 just like an empty one.
    const auto path = Globals().GetProfileFolder().getChildFile (juceStringFromStdString (file));
    return path.getSize() > 0 ? test (path.getFullPathName(), &MyGlobalsCls::TestFile) : -1;
}

int API_TestFnW (const wchar_t* file) { return API_TestFn (wideToUtf8 (file).c_str()); }

int API_TestCode (const char* code)
{
    if (! isUp())
        return -1;
    // A text without lines counts as passed and no test runs.
    return Kestrovan::StringList (code).GetCount() > 0 ? test (std::string (code), &MyGlobalsCls::TestCode) : 0;
}

int API_TestCodeW (const wchar_t* code) { return API_TestCode (wideToUtf8 (code).c_str()); }

// Null when not up. The caller gets a text of its own and hands it back with API_FreeString, as
// takeText in TextCommands.cpp does.
char* API_GetFn() { return isUp() ? newText (juce::String (program().GetName().c_str())) : nullptr; }
wchar_t* API_GetFnW() { return isUp() ? newTextW (juce::String (program().GetName().c_str())) : nullptr; }
char* API_GetLine (int index) { return isUp() ? newText (lineText (index)) : nullptr; }
wchar_t* API_GetLineW (int index) { return isUp() ? newTextW (lineText (index)) : nullptr; }
int API_GetLineCount() { return isUp() && program().IsLoaded() ? program().lines.GetLineCount() : 0; }
int API_GetLineNum() { return isUp() ? Globals().motionEngine->GetLastLine() : -1; }

int API_PointsCount()
{
    int count = 0;
    // When not up, the lambda doesn't run and the count stays 0, the same answer as for an empty
    // list.
    changePoints ([&] (Kestrovan::Poly& points) { count = points.GetCount(); });
    return count;
}

bool API_PointsClear()
{
    return changePoints ([] (Kestrovan::Poly& points) { points.Clear(); });
}

bool API_PointsAdd3 (double x, double y, double z)
{
    // Only the first three axes are set; the other six keep what Invalid() gives them.
    auto position = POSITION::Invalid();
    position[0] = x;
    position[1] = y;
    position[2] = z;
    return addPoint (position);
}

bool API_PointsAdd9 (double x, double y, double z, double a, double b, double c, double u, double v, double w)
{
    return addPoint (POSITION (x, y, z, a, b, c, u, v, w));
}
