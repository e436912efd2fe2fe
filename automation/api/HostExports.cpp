/*
 * Serves callers inside the process of the application, so nothing here goes through the pipe.
 * Simple functions pass straight on to an operation; line lists, jogging and bus transfers reach
 * Globals themselves and check isUp first. A line list is created, filled, tested or opened, and
 * freed by its caller. Moves are turned into a short program and started like any other code.
 */
#include "app/commands/CommandIds.h"
#include "automation/api/Api.h"
#include "automation/api/Frame.h"
#include "automation/api/Operations.h"
#include "core/Axis.h"
#include "core/NumberText.h"
#include "core/TextConvert.h"
#include "interpreter/run/Program.h"
#include "motion/engine/JogDevice.h"

// What only the process that runs the application may call, a function a line where it fits.
// clang-format off

using namespace OperationFrame;

// ---- Start and end ----

void ExitForce() { API_ExitForce(); }
int IsRunning() { return API_IsRunning(); }
int IsInitialized() { return API_IsInitialized(); }
int GetVer() { return API_GetVer(); }
void FreeString (char* text) { API_FreeString (text); }
void FreeStringW (wchar_t* text) { API_FreeStringW (text); }

// The callbacks are stored without asking isUp, so they can be set before the application is up. A
// later call replaces the earlier one.
void SetInitialiseCB (void (*callback) (int)) { Globals().initialiseCB = callback; }
void SetRefreshCB (void (*callback)()) { Globals().refreshCB = callback; }
void SetOpenCB (void (*callback) (int)) { Globals().openCB = callback; }
void SetOutputCB (void (*callback) (char*)) { Globals().outputCB = callback; }
void SetOutputWCB (void (*callback) (wchar_t*)) { Globals().outputWCB = callback; }
void SetIdleCB (void (*callback)()) { Globals().idleCB = callback; }
void SetLineNumCB (void (*callback) (int)) { Globals().lineNumCB = callback; }

// The digits of the date and time are read as one number: 5 March 2024, 14:07:09 gives
// 20240305140709, which needs 64 bits. It is the stored start time, not the present one.
int64_t GetDateTime() { return Globals().startTime.formatted ("%Y%m%d%H%M%S").getLargeIntValue(); }

// ---- Texts ----

char* GetLibPath() { return API_GetLibPath(); }
wchar_t* GetLibPathW() { return API_GetLibPathW(); }
// The operations take no null, so `given` turns it into an empty text first.
int Msg (const char* text) { return API_Msg (given (text)); }
int MsgW (const wchar_t* text) { return API_MsgW (given (text)); }
int Print (const char* text) { return API_Print (given (text)); }
int PrintW (const wchar_t* text) { return API_PrintW (given (text)); }
char* GetFn() { return API_GetFn(); }
wchar_t* GetFnW() { return API_GetFnW(); }
char* GetLine (int index) { return API_GetLine (index); }
wchar_t* GetLineW (int index) { return API_GetLineW (index); }

// ---- Line lists ----

struct LineList : Interpreter::LineListCls {};

// Null while the application isn't up. The caller owns the list and must hand it to LineListFree.
LineList* LineListCreate() { return isUp() ? new LineList : nullptr; }
// Doesn't ask isUp, so a list can still be freed after the application has ended; null is allowed.
void LineListFree (LineList* list) { delete list; }
// -1 keeps a missing list apart from an empty one, which gives 0.
int LineListCount (LineList* list) { return isUp() && list != nullptr ? list->GetLineCount() : -1; }
int LineListAddAllowed (LineList* list) { return isUp() && list != nullptr && list->AddAllowed(); }
// LineListAddAllowed also covers null and an application that isn't up, so the list is touched
// only after it agrees.
int LineListAdd (LineList* list, const char* line) { return LineListAddAllowed (list) && list->AddLine (given (line)) >= 0; }
int LineListAddW (LineList* list, const wchar_t* line) { return LineListAddAllowed (list) && list->AddLineW (given (line)) >= 0; }
// A new text, which the caller releases with FreeString.
char* LineListGet (LineList* list, int index) { return isUp() && list != nullptr ? newText (juceStringFromStdString (list->GetLine (index))) : nullptr; }
wchar_t* LineListGetW (LineList* list, int index) { return isUp() && list != nullptr ? newTextW (juceStringFromStdString (list->GetLine (index))) : nullptr; }
int LineListLoadFromFile (LineList* list, const char* file) { return LineListLoadFromFileW (list, utf8ToWide (given (file)).c_str()); }
int StartLineList() { return 0; }

int LineListClear (LineList* list)
{
    const bool known = isUp() && list != nullptr;
    if (known)
        list->Clear();
    return known;
}

int LineListLoadFromFileW (LineList* list, const wchar_t* file)
{
    // A relative name is looked up in the profile's folder, while getChildFile takes an absolute
    // path as it is. A load that gives 0 counts as failed.
    return isUp() && list != nullptr && list->LoadFile (toWide (Globals().GetProfileFolder().getChildFile (juce::String (given (file))).getFullPathName())) > 0;
}

int OpenLineList (LineList* list)
{
    if (! isUp() || list == nullptr)
        return false;
    // The command works on a copy, since the caller may change or free its list while this waits
    // for the message thread or after it has given up. The shared pointer keeps the copy alive as
    // long as the function exists.
    const auto copy = std::make_shared<Interpreter::LineListCls>();
    copy->CopyFrom (list);
    return ask (false, [copy]
    {
        auto& commands = *Globals().commands;
        // The order matters: the loaded program is closed only when the window is ready and the
        // controller stands still, and the new one is opened only if that close succeeded.
        return Globals().IsUIReady() && ! commands.IsControllerRunning() && (! Globals().IsProgramLoaded() || commands.CloseProgram())
               && commands.OpenProgramLineList (copy.get());
    });
}

int TestLineList (LineList* list)
{
    int line = 0;
    std::string error;
    if (isUp() && list != nullptr && Globals().TestLineList (*list, line, error))
        return 0;
    // The line stays 0 if the test never ran or the error has no line, and both give -1.
    return line >= 1 ? line : -1;
}

// ---- Moves ----

namespace
{
    // Absolute and with a speed, whatever the last program has left behind; its modes are as before afterwards.
    bool move (double feed, const POSITION& target)
    {
        std::string line;
        // An axis that is NaN or infinite is left out of the block and so isn't told to move.
        for (int axis = 0; axis < axisCount; ++axis)
            if (std::isfinite (target.values[axis]))
                line += axisLetterFromIndex (axis) + formatFixed (target.values[axis], 6, false);
        // Without an axis there is nothing to move, and no program is started.
        if (line.empty())
            return false;
        if (std::isfinite (feed))
            line += "F" + formatFixed (feed, 6, false);
        // G90 makes the positions absolute, G94 makes the feed one per minute, and G53 has the
        // move count in machine coordinates. The axis words and F follow G01 in the same block.
        return API_StartCode (("M73\nG8 G15 G90 G90.2 G94\nG53G01" + line).c_str());
    }
}

int Move9 (double feed, double x, double y, double z, double a, double b, double c, double u, double v, double w)
{
    return move (feed, POSITION (x, y, z, a, b, c, u, v, w));
}

int Move3 (double feed, double x, double y, double z)
{
    // NaN, not 0, for the other six axes: 0 would send them to their zero position.
    return Move9 (feed, x, y, z, NAN, NAN, NAN, NAN, NAN, NAN);
}

int MoveAxis (int axis, double feed, double position)
{
    auto target = POSITION::Invalid();
    // Checked before the index is used below. Only this one axis gets a value, so `move` writes a
    // single axis word.
    if (axis < 0 || axis >= axisCount)
        return false;
    target.values[axis] = position;
    return move (feed, target);
}

int Jog9 (bool step, double x, double y, double z, double a, double b, double c, double u, double v, double w)
{
    // The order must be that of the axis indices, 0 for x to 8 for w.
    const double factors[] = {x, y, z, a, b, c, u, v, w};
    if (isUp())
        Globals().jogDevice->SetExternalJog (step, factors);
    return isUp();
}

// A factor of 0 leaves an axis at rest, unlike in Move3, where 0 is a target.
int Jog (bool step, double x, double y, double z) { return Jog9 (step, x, y, z, 0, 0, 0, 0, 0, 0); }
int JogStop() { return Jog (false, 0, 0, 0); }

// ---- Outputs ----

int Output (int output, bool on) { return API_CmdExecIntVal (Command::outputs, output, on ? 1.0 : 0.0); }
// Duty and frequency change places on the way to the operation. Both convert to double silently,
// so the compiler wouldn't notice a mix-up.
int OutputPWM (int output, int frequency, double duty) { return API_OutputPWM (Command::outputPWM, output, duty, frequency); }

// A servo takes its place from the length of a pulse, in microseconds.
int OutputRC (int output, double position)
{
    constexpr int frequency = 50;
    constexpr double period = 1e6 / frequency;
    const double shortest = Settings().spindleRCLo, longest = Settings().spindleRCHi;
    // The position is a percentage of the way from the shortest to the longest pulse, and the
    // result is the duty in percent. With pulses of 1000 and 2000, position 50 gives 1500 of a
    // period of 20000, so 7.5.
    return OutputPWM (output, frequency, (shortest + position / 100 * (longest - shortest)) / period * 100);
}

int I2Cret (int address, const uint8_t* data, int length, int* reply, int replyLength)
{
    // Null data is accepted only with a length of 0. isUp comes first, so the commands aren't
    // touched while nothing is up.
    return isUp() && length >= 0 && replyLength >= 0 && (data != nullptr || length == 0)
           && Globals().commands->machine_I2C (address, data, length, reply, replyLength);
}

int I2C (int address, const uint8_t* data, int length) { return I2Cret (address, data, length, nullptr, 0); }
int SPI (int channel, int value, int length) { return isUp() && Globals().commands->machine_SPI (channel, value, length); }
int SPIpin (int channel, int pin, uint8_t value, int length) { return isUp() && Globals().commands->machine_SPIPin (channel, pin, value, length); }
int THC (bool on, int value) { return isUp() && Globals().commands->machine_THC (on, value); }
