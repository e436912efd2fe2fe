/*
 * Answers a call in one of two ways. While the application is up in this process, the operation
 * runs directly; otherwise the question goes as a line of text through the pipe to another
 * instance, and the answer is turned into the type that the operation would have returned. A plain
 * function hands its operation and word to `call`; the other helpers serve those whose word,
 * arguments or answer need different treatment. When nothing is up here the operation isn't
 * called, so the value for a missing answer comes from the conversions of Reply or from the
 * helper.
 */
#include "automation/api/Api.h"
#include "automation/api/Frame.h"
#include "automation/api/Operations.h"
#include "automation/pipe/PipeClient.h"
#include "automation/pipe/TextCommands.h"
#include "core/NumberText.h"
#include "core/TextConvert.h"

// What other processes may call too. A function a line: its operation, and the word that asks another instance for the same.
// clang-format off

using namespace OperationFrame;

namespace
{
    // NaN rather than 0, because 0 is a valid position of an axis.
    constexpr double noNumber = std::numeric_limits<double>::quiet_NaN();

    // What an instance has answered; the function's result decides how it is read. Empty without an answer.
    struct Reply
    {
        std::string text;

        // Looks at the first character alone. An empty answer is false without a check of its
        // length, since index 0 of an empty std::string is its terminating null.
        operator bool() const { return text[0] == '1'; }
        // Starts from 0, so an answer that the parser leaves unread counts as 0. Where 0 means
        // success, as in `test`, the raw text has to be compared instead.
        operator int() const { int value = 0; stringToInt (text, &value); return value; }
        operator double() const { return parseDouble (text.c_str()); }
        // The two conversions to a writable pointer make a new block that the caller must free,
        // also when the answer is empty: the caller then gets an empty text, not null.
        operator char*() const { return newText (juceStringFromStdString (text)); }
        operator wchar_t*() const { return newTextW (juceStringFromStdString (text)); }
        // A const pointer picks the kept texts, which the caller must not free. So the constness
        // of an operation's result alone decides who owns the text.
        operator const char*() const { return keptText (juceStringFromStdString (text)); }
        operator const wchar_t*() const { return keptTextW (juceStringFromStdString (text)); }
    };

    // One overload for each kind of argument that a request can carry. A narrow text arrives
    // through std::string unchanged, a wide one becomes UTF-8, so both variants of a function can
    // share one word.
    std::string asText (int number) { return std::to_string (number); }
    // NaN and infinity bypass formatFixed and are sent as the words that std::to_string gives for
    // them.
    std::string asText (double number) { return std::isfinite (number) ? formatFixed (number, 6, false) : std::to_string (number); }
    std::string asText (const std::string& text) { return text; }
    std::string asText (const wchar_t* text) { return wideToUtf8 (text); }

    // Several arguments have "|" between them.
    template <typename... Arguments>
    Reply request (std::string text, const Arguments&... arguments)
    {
        // Blank before the first argument, "|" before those that follow: std::exchange hands out
        // the old character and leaves "|" behind. With "cmdexecstr", 12 and "abc" the text
        // becomes "cmdexecstr 12|abc". Without arguments the fold is empty and the word stands
        // alone, which leaves the separator unused.
        [[maybe_unused]] char separator = ' ';
        ((text += std::exchange (separator, '|') + asText (arguments)), ...);
        // A line break ends a request, so it becomes a blank unless the word is one whose text may
        // span lines. The test needs the finished text, with word and arguments together.
        if (! TextWord::KeepsLines (text))
            std::replace (text.begin(), text.end(), '\n', ' '); // the rest would be a request of its own
        // The line break at the end closes the request. The flag is true here, where the answer is
        // read, and false in Exit, which reads none.
        return {PipeTransact (text + "\n", true)};
    }

    // Result and Arguments are deduced from the operation, and the arguments of the wrapper must
    // have exactly those types. Result also chooses the conversion of Reply: API_IsVisible returns
    // bool, so the answer is read as a bool and then widened to the int of IsVisible.
    template <typename Result, typename... Arguments>
    Result call (Result (*operation) (Arguments...), const std::string& word, Arguments... arguments)
    {
        // Both ways pass the arguments through `given`, so a null text reaches neither the
        // operation nor asText; it counts as empty.
        return isUp() ? operation (given (arguments)...) : Result (request (word, given (arguments)...));
    }

    // The words for both states.
    bool turn (bool (*operation) (bool), const char* onWord, const char* offWord, bool on)
    {
        // The wanted state lies in the word itself and no argument is sent: EStop (true) asks for
        // "estop_enable", EStop (false) for "estop_disable".
        return isUp() ? operation (on) : bool (request (on ? onWord : offWord));
    }

    // Setting shares the word "param" with reading; the "=" after the name makes the difference.
    // The answer is a number in both cases, so success can't be read as a bool: a value of 0 would
    // look like a failure. NaN is what marks one.
    template <typename Char>
    bool setParameter (bool (*operation) (const Char*, double), const Char* name, double value)
    {
        // Done once up front, because both ways below use the name.
        name = given (name);
        return isUp() ? operation (name, value) : ! std::isnan (double (request ("param", asText (name) + "=" + asText (value))));
    }

    // An instance tells only whether there is an error.
    template <typename Char>
    int test (int (*operation) (const Char*), const char* word, const Char* text)
    {
        text = given (text);
        if (isUp())
            return operation (text);
        // Compares the whole text instead of converting it to int, since a missing answer must
        // give -1 and not 0, which would mean free of errors. A 1 from another instance stands for
        // an error somewhere, whereas the operation in this process gives the line.
        const auto reply = request (word, text).text;
        return reply == "0" ? 0 : reply == "1" ? 1 : -1;
    }

    // The axis becomes a letter at the end of the word: axis 2 with "poswork" asks for "posworkz".
    double axisValue (double (*operation) (int), const char* word, int axis)
    {
        if (isUp())
            return operation (axis);
        // The range is checked before the letter is looked up, as the index would otherwise leave
        // the nine letters. An axis outside 0 to 8 gives NaN without a request.
        return axis >= 0 && axis < 9 ? double (request (word + std::string (1, "xyzabcuvw"[axis]))) : noNumber;
    }

    // Its words count from 1.
    template <typename Result>
    Result channelValue (Result (*operation) (int), const char* word, int channel)
    {
        // Callers count channels from 0, so channel 0 of "aux" is asked for as "aux1". The
        // operation in this process gets the number as it came.
        return isUp() ? operation (channel) : Result (request (word + std::to_string (channel + 1)));
    }

    // A line for each of the nine axes: "X: 1.000000".
    template <typename... Axes>
    bool position (bool (*operation) (Axes...), const char* word, Axes... axes)
    {
        // Axes are all double pointers, three or nine of them, matching the operation that is
        // passed in.
        if (isUp())
            return operation (axes...);
        // All nine lines are expected even when three axes are wanted, so an empty or incomplete
        // answer is refused before anything is written.
        const auto lines = juce::StringArray::fromTokens (juce::String (request (word).text), "\n", {});
        int line = 0;
        // Dropping three characters removes "X: " and leaves the number. The fold runs from left
        // to right, so the pointers must come in the order of the lines, x first; with three
        // pointers the lines after Z stay unread.
        return lines.size() == 9 && (stringToDouble (lines[line++].substring (3).toStdString(), axes) && ...);
    }
}

// ---- Start and end ----

void Exit()
{
    // The instance in this process comes first; another one is told to end only when none is up
    // here.
    if (isUp())
        API_Exit();
    else
        PipeTransact ("exit\n", false);
}

// True when nothing runs in this process but an instance with exactly the same version text
// answers. If the application runs here, the && stops before any request is sent. A missing answer
// is an empty text and can't equal the version text.
int IsRunningExt() { return ! API_IsRunning() && juce::String (request ("version").text) == versionText(); }

// ---- The application ----

const char* GetVersionString() { return call (API_GetVersionString, "version"); }
const wchar_t* GetVersionStringW() { return call (API_GetVersionStringW, "version"); }
const char* GetProfileNameString() { return call (API_GetProfileNameString, "profname"); }
const wchar_t* GetProfileNameStringW() { return call (API_GetProfileNameStringW, "profname"); }
const char* GetProfilePathString() { return call (API_GetProfilePathString, "profpath"); }
const wchar_t* GetProfilePathStringW() { return call (API_GetProfilePathStringW, "profpath"); }
const char* GetDescriptionString() { return call (API_GetDescriptionString, "description"); }
const wchar_t* GetDescriptionStringW() { return call (API_GetDescriptionStringW, "description"); }

// The operations give bool and callers see 0 or 1. Without an answer from another instance these
// states and actions give 0, the same as a refusal.
int IsVisible() { return call (API_IsVisible, "isvisible"); }
int Show() { return call (API_Show, "show"); }
int Hide() { return call (API_Hide, "hide"); }
int SetProgress (double part) { return call (API_SetProgress, "setprogress", part); }
// A line break in the text can reach the operation in this process, while for another instance
// `request` decides whether it stays.
int SetStatus (const char* text) { return call (API_SetStatus, "setstatus", text); }
int SetStatusW (const wchar_t* text) { return call (API_SetStatusW, "setstatus", text); }

double GetParam (const char* name) { return call (API_GetParam, "param", name); }
double GetParamW (const wchar_t* name) { return call (API_GetParamW, "param", name); }
// Goes through setParameter, not `call`, because the request has the form name=value and its
// answer is a number.
int SetParam (const char* name, double value) { return setParameter (API_SetParam, name, value); }
int SetParamW (const wchar_t* name, double value) { return setParameter (API_SetParamW, name, value); }
double Evaluate (const char* expression) { return call (API_Evaluate, "evaluate", expression); }
double EvaluateW (const wchar_t* expression) { return call (API_EvaluateW, "evaluate", expression); }

// ---- States ----

int IsUIReady() { return call (API_IsUIReady, "isuiready"); }
int IsControllerReady() { return call (API_IsControllerReady, "iscontrollerready"); }
int IsControllerRunning() { return call (API_IsControllerRunning, "iscontrollerrunning"); }
int IsProgramLoaded() { return call (API_IsProgramLoaded, "isprogramloaded"); }
int IsIdle() { return call (API_IsIdle, "isidle"); }
int IsEStop() { return call (API_IsEStop, "isestop"); }
int IsStop() { return call (API_IsStop, "isstop"); }
int IsPause() { return call (API_IsPause, "ispause"); }
int IsProg() { return call (API_IsProg, "isprog"); }
int IsCmd() { return call (API_IsCmd, "iscmd"); }
int IsJog() { return call (API_IsJog, "isjog"); }

int IsEStopEnabled() { return call (API_IsEStopEnabled, "isestopenabled"); }
int IsStopEnabled() { return call (API_IsStopEnabled, "isstopenabled"); }
int IsPauseEnabled() { return call (API_IsPauseEnabled, "ispauseenabled"); }
int IsStartEnabled() { return call (API_IsStartEnabled, "isstartenabled"); }
int IsOutputEnabled() { return call (API_IsOutputEnabled, "isoutputenabled"); }
int IsCodeEnabled() { return call (API_IsCodeEnabled, "iscodeenabled"); }
int IsCodeExEnabled() { return call (API_IsCodeExEnabled, "iscodeexenabled"); }
int IsOpenEnabled() { return call (API_IsOpenEnabled, "isopenenabled"); }
int IsCloseEnabled() { return call (API_IsCloseEnabled, "iscloseenabled"); }

// ---- The machine ----

int EStop (bool on) { return turn (API_EStop, "estop_enable", "estop_disable", on); }
// The bare word toggles, in contrast to the two words of EStop that set a state. PauseToggle and
// Pause share the same scheme.
int EStopToggle() { return call (API_EStopToggle, "estop"); }
int Stop() { return call (API_Stop, "stop"); }
int Pause (bool on) { return turn (API_Pause, "pause_enable", "pause_disable", on); }
int PauseToggle() { return call (API_PauseToggle, "pause"); }
int Start() { return call (API_Start, "start"); }
int Open() { return call (API_Open, "open"); }
int Close() { return call (API_Close, "close"); }

// ---- Commands ----

int GetCmdCount() { return call (API_GetCmdCount, "getcmdcount"); }
int GetCmdId (const char* name) { return call (API_GetCmdId, "getcmdid", name); }
int GetCmdIdW (const wchar_t* name) { return call (API_GetCmdIdW, "getcmdid", name); }
int GetCmdIdFromMdi (const char* text) { return call (API_GetCmdIdFromMdi, "getcmdidmdi", text); }
int GetCmdIdFromMdiW (const wchar_t* text) { return call (API_GetCmdIdFromMdiW, "getcmdidmdi", text); }
int IsCmdEnabled (int id) { return call (API_IsCmdEnabled, "iscmdenabled", id); }
int IsCmdChecked (int id) { return call (API_IsCmdChecked, "iscmdchecked", id); }

// These return new texts that the caller must release with FreeString, or FreeStringW for the wide
// ones.
char* GetCmdName (int id) { return call (API_GetCmdName, "getcmdname", id); }
wchar_t* GetCmdNameW (int id) { return call (API_GetCmdNameW, "getcmdname", id); }
char* GetCmdDisplayName (int id) { return call (API_GetCmdDisplayName, "getcmddispname", id); }
wchar_t* GetCmdDisplayNameW (int id) { return call (API_GetCmdDisplayNameW, "getcmddispname", id); }
char* GetCmdDisplayNameWithPath (int id) { return call (API_GetCmdDisplayNameWithPath, "getcmddispnamepath", id); }
wchar_t* GetCmdDisplayNameWithPathW (int id) { return call (API_GetCmdDisplayNameWithPathW, "getcmddispnamepath", id); }

int CmdExec (int id) { return call (API_CmdExec, "cmdexec", id); }
// The id goes first and the text last, in the order of the operation's parameters, which is also
// their order in the request.
int CmdExecStr (int id, const char* text) { return call (API_CmdExecStr, "cmdexecstr", id, text); }
int CmdExecStrW (int id, const wchar_t* text) { return call (API_CmdExecStrW, "cmdexecstr", id, text); }
int CmdExecVal (int id, double value) { return call (API_CmdExecVal, "cmdexecval", id, value); }
int CmdExecIntVal (int id, int number, double value) { return call (API_CmdExecIntVal, "cmdexecintval", id, number, value); }

// ---- Programs ----

int OpenFn (const char* file) { return call (API_OpenFn, "openfile", file); }
int OpenFnW (const wchar_t* file) { return call (API_OpenFnW, "openfile", file); }
// Code often has several lines. Whether they survive on the way to another instance is decided in
// `request` by TextWord::KeepsLines.
int OpenCode (const char* code) { return call (API_OpenCode, "opencode", code); }
int OpenCodeW (const wchar_t* code) { return call (API_OpenCodeW, "opencode", code); }
int StartFn (const char* file) { return call (API_StartFn, "startfile", file); }
int StartFnW (const wchar_t* file) { return call (API_StartFnW, "startfile", file); }
int StartCode (const char* code) { return call (API_StartCode, "startcode", code); }
int StartCodeW (const wchar_t* code) { return call (API_StartCodeW, "startcode", code); }

// Uses `test` so that a missing answer gives -1, as an unreadable file does.
int TestFn (const char* file) { return test (API_TestFn, "testfile", file); }
int TestFnW (const wchar_t* file) { return test (API_TestFnW, "testfile", file); }
int TestCode (const char* code) { return test (API_TestCode, "testcode", code); }
int TestCodeW (const wchar_t* code) { return test (API_TestCodeW, "testcode", code); }

int GetLineCount() { return call (API_GetLineCount, "linecount"); }
int GetLineNum() { return call (API_GetLineNum, "linenum"); }

// ---- The controller ----

int InfoIsInitialized() { return call (API_InfoIsInitialized, "isinitialized"); }
int InfoSerial() { return call (API_InfoSerial, "serial"); }
int InfoHWVersion() { return call (API_InfoHWVersion, "hwversion"); }
int InfoSWVersion() { return call (API_InfoSWVersion, "swversion"); }
int InfoIsVersionValid() { return call (API_InfoIsVersionValid, "versionvalid"); }

// The same word serves one axis and all of them: with a letter it asks for a single number,
// without one, as in InfoWorkPosition3, for nine lines.
double InfoWorkPosition (int axis) { return axisValue (API_InfoWorkPosition, "poswork", axis); }
double InfoMotorPosition (int axis) { return axisValue (API_InfoMotorPosition, "posmotor", axis); }
double InfoWorkUnitsPosition (int axis) { return axisValue (API_InfoWorkUnitsPosition, "posworkunits", axis); }
double InfoMotorUnitsPosition (int axis) { return axisValue (API_InfoMotorUnitsPosition, "posmotorunits", axis); }

int InfoWorkPosition3 (double* x, double* y, double* z) { return position (API_InfoWorkPosition3, "poswork", x, y, z); }
int InfoMotorPosition3 (double* x, double* y, double* z) { return position (API_InfoMotorPosition3, "posmotor", x, y, z); }
int InfoWorkUnitsPosition3 (double* x, double* y, double* z) { return position (API_InfoWorkUnitsPosition3, "posworkunits", x, y, z); }
int InfoMotorUnitsPosition3 (double* x, double* y, double* z) { return position (API_InfoMotorUnitsPosition3, "posmotorunits", x, y, z); }

int InfoWorkPosition9 (double* x, double* y, double* z, double* a, double* b, double* c, double* u, double* v, double* w)
{
    // The order from x to w is that of the lines in the answer; swapping two pointers would swap
    // their values without an error.
    return position (API_InfoWorkPosition9, "poswork", x, y, z, a, b, c, u, v, w);
}

int InfoMotorPosition9 (double* x, double* y, double* z, double* a, double* b, double* c, double* u, double* v, double* w)
{
    return position (API_InfoMotorPosition9, "posmotor", x, y, z, a, b, c, u, v, w);
}

int InfoWorkUnitsPosition9 (double* x, double* y, double* z, double* a, double* b, double* c, double* u, double* v, double* w)
{
    return position (API_InfoWorkUnitsPosition9, "posworkunits", x, y, z, a, b, c, u, v, w);
}

int InfoMotorUnitsPosition9 (double* x, double* y, double* z, double* a, double* b, double* c, double* u, double* v, double* w)
{
    return position (API_InfoMotorUnitsPosition9, "posmotorunits", x, y, z, a, b, c, u, v, w);
}

double InfoSpeed() { return call (API_InfoSpeed, "speed"); }
double InfoAcceleration() { return call (API_InfoAcceleration, "accel"); }
double InfoSpindle() { return call (API_InfoSpindle, "spindle"); }
double InfoSpindleIdx() { return call (API_InfoSpindleIdx, "spindle_idx"); }
double InfoSpindleEnc() { return call (API_InfoSpindleEnc, "spindle_enc"); }
double InfoSpindleSet() { return call (API_InfoSpindleSet, "spindle_set"); }
int InfoSpeedOverrideEnabled() { return call (API_InfoSpeedOverrideEnabled, "speed_ovrden"); }
int InfoSpindleOverrideEnabled() { return call (API_InfoSpindleOverrideEnabled, "spindle_ovrden"); }

int InfoInput() { return call (API_InfoInput, "input"); }
int InfoJog() { return call (API_InfoJog, "jog"); }
int InfoLimit() { return call (API_InfoLimit, "limit"); }
int InfoOutput() { return call (API_InfoOutput, "output"); }
int InfoJogPot() { return call (API_InfoJogPot, "jogpot"); }
// Channels start at 0 here and at 1 in the words, which channelValue evens out.
double InfoOutputFreq (int channel) { return channelValue (API_InfoOutputFreq, "outputfreq", channel); }
double InfoOutputDuty (int channel) { return channelValue (API_InfoOutputDuty, "outputduty", channel); }
int InfoAux (int channel) { return channelValue (API_InfoAux, "aux", channel); }
int InfoBufferAvailable() { return call (API_InfoBufferAvailable, "buffer"); }
double InfoBufferUtilization() { return call (API_InfoBufferUtilization, "bufferutil"); }
