/*
 * Gives scripts their table of functions for the machine, its programs, its readings and the
 * dialogs. Where an operation's own signature suits a script, its row wraps it directly with call,
 * withText or start. The functions above the table handle what needs more, such as choosing the
 * wrapper at run time, gathering nine coordinates or building a path. What a script hands to
 * "result" is kept in the current ScriptRun, not returned to the Python caller. A null row ends
 * the table.
 */
#include "app/commands/CommandIds.h"
#include "app/core/Globals.h"
#include "automation/python/ModuleFunctions.h"
#include "automation/python/Modules.h"
#include "automation/python/ScriptFunctions.h"
#include "expr/Evaluator.h"
#include "expr/ExprServices.h"

// The module "kestrovan": nearly every function is an operation that other programs have too.

namespace
{
// ---- Texts made of any values: these give nothing back ----

void printText (const wchar_t* text)
{
    API_PrintW (text);
}

void showMessage (const wchar_t* text)
{
    API_MsgW (text);
}

void showError (const wchar_t* text)
{
    API_MsgErrW (text);
}

// ---- Paths ----

juce::File programFolder()
{
    return juce::File (Globals().programFolder);
}

// Asked for at each call, so a script gets the folder as it is at that moment.
juce::File profileFolder()
{
    return Globals().GetProfileFolder();
}

juce::File temporaryFolder()
{
    return juce::File::getSpecialLocation (juce::File::tempDirectory);
}

juce::File workingFolder()
{
    // This belongs to the whole process: a change made anywhere in it moves what "getPathWorking"
    // gives.
    return juce::File::getCurrentWorkingDirectory();
}

// The folder is a template argument because a row holds a plain function pointer and has no room
// for data of its own. Each folder so gets its own instance with the signature that Python calls.
template <auto folder>
PyObject* pathIn (PyObject*, PyObject* values)
{
    std::wstring name;
    if (! joinValues (values, name, 1))
        return nullptr;
    // getChildFile only puts the path together, and the file needn't exist: "a/b.txt" in /tmp
    // gives /tmp/a/b.txt. An absolute path is taken as it stands, and the folder doesn't count
    // then.
    return toPython (folder().getChildFile (juce::String (name.c_str())).getFullPathName());
}

// ---- What may start, and may as well stop ----

Kestrovan::ExpressionUtils::ExprServices& services()
{
    // Neither pointer is checked, so the evaluator and its services must exist before a script
    // gives a command as text.
    return *Globals().evaluator->GetServices();
}

// By its number, its name or its MDI text; "|" and its arguments may follow.
bool isStopCommand (PyObject* given)
{
    std::wstring text;
    if (isA (given, py.PyLong_Type))
        return Command::mayStop (int (py.PyLong_AsLongLong (given)));
    // A value that is neither a number nor a readable text counts as no stop, and command() then
    // uses start.
    if (! isA (given, py.PyUnicode_Type) || ! readText (given, text))
        return false;
    // The lookup gets the part before the first "|": "name|1|2" is cut to "name". Without a "|",
    // find gives npos and substr keeps the whole text.
    const auto name = wideToUtf8 (text.substr (0, text.find (L'|')));
    // Nothing in the text tells whether it is a name or an MDI text, so both lookups are tried and
    // one match is enough.
    return services().IsStop (name, false) || services().IsStop (name, true);
}

// The same function can start something or stop the machine, depending on its first argument, so
// the wrapper can't be fixed in the table. A stop goes through call, as "stop" and "pause" do;
// everything else goes through start, as "start" does.
template <auto function>
PyObject* command (PyObject* self, PyObject* arguments)
{
    // The size is tested first, because PyTuple_GetItem on an empty tuple sets an IndexError. The
    // item is borrowed from the tuple and must not be released here.
    const bool stops = py.PyTuple_Size (arguments) > 0 && isStopCommand (py.PyTuple_GetItem (arguments, 0));
    return stops ? call<function> (self, arguments) : start<function> (self, arguments);
}

// ---- Positions ----

using Position9 = bool (*) (double*, double*, double*, double*, double*, double*, double*, double*, double*);

// Fits a function with nine output pointers to a wrapper that expects a return value. When read
// fails, the result is an empty optional, so the zeros that the vector starts with don't pass for
// a position.
template <Position9 read>
std::optional<std::vector<double>> positions()
{
    std::vector<double> p (9);
    if (! read (&p[0], &p[1], &p[2], &p[3], &p[4], &p[5], &p[6], &p[7], &p[8]))
        return {};
    return p;
}

// One Python name stands for two functions, chosen by the number of arguments: points_add(1, 2, 3)
// goes to API_PointsAdd3. The tuple is passed on whole, and the chosen wrapper reads the numbers
// from it.
PyObject* addPoint (PyObject* self, PyObject* arguments)
{
    switch (py.PyTuple_Size (arguments))
    {
        case 3: return call<API_PointsAdd3> (self, arguments);
        case 9: return call<API_PointsAdd9> (self, arguments);
        // Other counts, zero included, add no point.
        default: return noObject ("A point has 3 or 9 numbers.");
    }
}

// ---- The script's result ----

// The last text and the last number count.
PyObject* setResult (PyObject*, PyObject* values)
{
    // Taken by reference, and each value is stored as it is met: when a later one fails, the
    // earlier ones stay in the result.
    auto& result = ScriptRun::Current().result;
    for (Py_ssize_t i = 0; i < py.PyTuple_Size (values); ++i)
    {
        auto* value = py.PyTuple_GetItem (values, i);
        std::wstring text;
        // Text and number are kept apart: result("a", 2, "b", 3.5) leaves "b" and 3.5. Values of
        // other types are passed over without an error. A whole number is stored as a double, so
        // beyond 2^53 it may be rounded.
        if (isA (value, py.PyUnicode_Type))
        {
            if (! readText (value, text))
                return nullptr;
            result.text = text.c_str();
        }
        else if (isA (value, py.PyLong_Type))
            result.value = double (py.PyLong_AsLongLong (value));
        else if (isA (value, py.PyFloat_Type))
            result.value = py.PyFloat_AsDouble (value);
    }
    // PyLong_AsLongLong gives -1 for a number that doesn't fit 64 bits, but -1 is also a proper
    // value, and only the pending exception tells them apart. So 2**63 ends here as an
    // OverflowError. Returning an object with an exception still set would make Python raise a
    // SystemError instead.
    return py.PyErr_Occurred() == nullptr ? none() : nullptr;
}
}

// clang-format off
PyMethodDef kestrovanFunctions[] = {
    row ("print", withText<printText>, "Adds message to output window."),
    row ("msg", withText<showMessage>, "Shows message box."),
    row ("msgerr", withText<showError>),
    row ("dlgFileOpen", call<ScriptFunctions::dlgFileOpen>),
    row ("result", setResult),
    row ("getPath", pathIn<programFolder>),
    row ("getPathProfile", pathIn<profileFolder>),
    row ("getPathTemp", pathIn<temporaryFolder>),
    row ("getPathWorking", pathIn<workingFolder>),
    row ("getVer", call<API_GetVer>),
    row ("isRunning", call<API_IsRunning>),
    row ("isInitialized", call<API_IsInitialized>),
    row ("getVersionString", call<API_GetVersionStringW>),
    row ("getProfileNameString", call<API_GetProfileNameStringW>),
    row ("getProfilePathString", call<API_GetProfilePathStringW>),
    row ("getDescriptionString", call<API_GetDescriptionStringW>),
    row ("isVisible", call<API_IsVisible>),
    row ("show", call<API_Show>),
    row ("hide", call<API_Hide>),
    row ("setProgress", call<API_SetProgress>),
    row ("setStatus", withText<API_SetStatusW>),
    row ("getParam", call<API_GetParam>),
    row ("setParam", call<API_SetParam>),
    row ("evaluate", call<API_Evaluate>),
    row ("isUIReady", call<API_IsUIReady>),
    row ("isControllerReady", call<API_IsControllerReady>),
    row ("isControllerRunning", call<API_IsControllerRunning>),
    row ("isProgramLoaded", call<API_IsProgramLoaded>),
    row ("isIdle", call<API_IsIdle>),
    row ("isEStop", call<API_IsEStop>),
    row ("isStop", call<API_IsStop>),
    row ("isPause", call<API_IsPause>),
    row ("isProg", call<API_IsProg>),
    row ("isCmd", call<API_IsCmd>),
    row ("isJog", call<API_IsJog>),
    row ("isEStopEnabled", call<API_IsEStopEnabled>),
    row ("isStopEnabled", call<API_IsStopEnabled>),
    row ("isPauseEnabled", call<API_IsPauseEnabled>),
    row ("isStartEnabled", call<API_IsStartEnabled>),
    row ("isOutputEnabled", call<API_IsOutputEnabled>),
    row ("isCodeEnabled", call<API_IsCodeEnabled>),
    row ("isCodeExEnabled", call<API_IsCodeExEnabled>),
    row ("isOpenEnabled", call<API_IsOpenEnabled>),
    row ("isCloseEnabled", call<API_IsCloseEnabled>),
    row ("estop", call<API_EStop>),
    row ("estopToggle", call<API_EStopToggle>),
    row ("stop", call<API_Stop>),
    row ("pause", call<API_Pause>),
    row ("pauseToggle", call<API_PauseToggle>),
    row ("start", start<API_Start>),
    row ("open", call<API_Open>),
    row ("close", call<API_Close>),
    row ("points_clear", call<API_PointsClear>),
    row ("points_count", call<API_PointsCount>),
    row ("points_add", addPoint),
    row ("getCmdId", call<API_GetCmdId>),
    row ("getCmdIdFromMdi", call<API_GetCmdIdFromMdi>),
    row ("isCmdEnabled", call<API_IsCmdEnabled>),
    row ("isCmdChecked", call<API_IsCmdChecked>),
    row ("getCmdName", call<API_GetCmdNameW>),
    row ("getCmdDisplayName", call<API_GetCmdDisplayNameW>),
    row ("cmdExec", command<API_CmdExec>),
    row ("cmdExecStr", command<API_CmdExecStr>),
    row ("cmdExecVal", command<API_CmdExecVal>),
    row ("cmdExecIntVal", command<API_CmdExecIntVal>),
    row ("openFn", call<API_OpenFnW>),
    row ("openCode", call<API_OpenCodeW>),
    row ("startFn", start<API_StartFnW>),
    row ("startCode", start<API_StartCodeW>),
    row ("testFn", call<API_TestFnW>),
    row ("testCode", call<API_TestCodeW>),
    row ("cmd", command<API_CmdW>),
    row ("mdi", command<API_MdiW>),
    row ("infoIsInitialized", call<API_InfoIsInitialized>),
    row ("infoSerial", call<API_InfoSerial>),
    row ("infoHWVersion", call<API_InfoHWVersion>),
    row ("infoSWVersion", call<API_InfoSWVersion>),
    row ("infoIsVersionValid", call<API_InfoIsVersionValid>),
    row ("infoWorkPos", call<API_InfoWorkPosition>),
    row ("infoWorkPosList", call<positions<API_InfoWorkPosition9>>),
    row ("infoMotorPos", call<API_InfoMotorPosition>),
    row ("infoMotorPosList", call<positions<API_InfoMotorPosition9>>),
    row ("infoSpeed", call<API_InfoSpeed>),
    row ("infoAcceleration", call<API_InfoAcceleration>),
    row ("infoSpindle", call<API_InfoSpindle>),
    row ("infoSpindleIdx", call<API_InfoSpindleIdx>),
    row ("infoSpindleEnc", call<API_InfoSpindleEnc>),
    row ("infoSpindleSet", call<API_InfoSpindleSet>),
    row ("infoInput", call<API_InfoInput>),
    row ("infoJog", call<API_InfoJog>),
    row ("infoJogPot", call<API_InfoJogPot>),
    row ("infoLimit", call<API_InfoLimit>),
    row ("infoOutput", call<API_InfoOutput>),
    row ("infoOutputFreq", call<API_InfoOutputFreq>),
    row ("infoOutputDuty", call<API_InfoOutputDuty>),
    row ("infoAux", call<API_InfoAux>),
    row ("infoBufferAvailable", call<API_InfoBufferAvailable>),
    row ("infoBufferUtilization", call<API_InfoBufferUtilization>),
    row ("dlgNew", call<ScriptFunctions::dlgNew>),
    row ("dlgShow", call<ScriptFunctions::dlgShow>),
    row ("dlgClose", call<ScriptFunctions::dlgClose>),
    row ("dlgAddLabel", call<ScriptFunctions::dlgAddLabel>),
    row ("dlgAddCheckbox", call<ScriptFunctions::dlgAddCheckbox>),
    row ("dlgAddInput", call<ScriptFunctions::dlgAddInput>),
    row ("dlgAddImage", call<ScriptFunctions::dlgAddImage>),
    row ("dlgGetValue", call<ScriptFunctions::dlgGetValue>),
    row ("imageOpen", call<ScriptFunctions::imageOpen>),
    row ("imageClose", call<ScriptFunctions::imageClose>),
    row ("imageSize", call<ScriptFunctions::imageSize>),
    row ("imageGetPixel", call<ScriptFunctions::imageGetPixel>),
    row ("imageGetPixelGray", call<ScriptFunctions::imageGetPixelGray>),
    row (nullptr, nullptr)
};
// clang-format on
