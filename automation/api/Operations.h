#pragma once

#include <juce_core/juce_core.h>

// Everything that other programs, scripts and plug-ins can ask of the running application. Any thread may call, at any time:
// while the application doesn't run, an operation does nothing and gives false, 0, NaN or null, or what its line says.
//
// A new one also needs its line in Api.h and Exports.cpp, TextCommands.cpp (pipe) and KestrovanModule.cpp (Python).
//
// Narrow texts are UTF-8, those of the operations that end in W have 32-bit characters. No text may be null.

// Work on windows and every command runs on the message thread, and other callers wait for it. When a caller gives up
// (MessageThread::GiveUpWhen), the operation fails, and never runs if it has not begun. If it has begun it goes on: a caller that
// gives up a start must stop the machine once more.

// ---- The application ----

void API_Exit();      // as the menu does, when that is allowed
void API_ExitForce(); // whatever the application does
int API_GetVer();     // 20211115, also while nothing runs
bool API_IsRunning(); // the message loop runs
bool API_IsInitialized();

// New texts that the caller frees with these.
void API_FreeString (char* text);
void API_FreeStringW (wchar_t* text);
char* API_GetLibPath();
wchar_t* API_GetLibPathW();

// These texts stay valid and belong to the library.
const char* API_GetVersionString();
const wchar_t* API_GetVersionStringW();
const char* API_GetProfileNameString();
const wchar_t* API_GetProfileNameStringW();
const char* API_GetProfilePathString(); // the folder that holds the profile's, with a separator at its end
const wchar_t* API_GetProfilePathStringW();
const char* API_GetDescriptionString();
const wchar_t* API_GetDescriptionStringW();

bool API_IsVisible();
bool API_Show();
bool API_Hide();
bool API_SetProgress (double progress);
bool API_SetStatus (const char* text);
bool API_SetStatusW (const wchar_t* text);

// Messages and prints read 1024 bytes of a narrow text. Async: returns before the box is closed, except on the message thread.
bool API_Msg (const char* text);
bool API_MsgW (const wchar_t* text);
bool API_MsgAsync (const char* text);
bool API_MsgAsyncW (const wchar_t* text);
bool API_MsgErr (const char* text);
bool API_MsgErrW (const wchar_t* text);
bool API_PrintText (const juce::String& text); // a log line for each line of the text
bool API_Print (const char* text);
bool API_PrintW (const wchar_t* text);

// In the units of the display. A name that doesn't exist is made by its first value.
double API_GetParam (const char* name);
double API_GetParamW (const wchar_t* name);
bool API_SetParam (const char* name, double value);
bool API_SetParamW (const wchar_t* name, double value);
double API_Evaluate (const char* text); // the last statement's number; 0 while the application doesn't run
double API_EvaluateW (const wchar_t* text);

// ---- States ----

bool API_IsUIReady();
bool API_IsControllerReady();
bool API_IsControllerRunning();
bool API_IsProgramLoaded();
bool API_IsIdle();
bool API_IsEStop();
bool API_IsStop();
bool API_IsPause();
bool API_IsProg();
bool API_IsCmd();
bool API_IsJog();

// What may be asked for now.
bool API_IsEStopEnabled();
bool API_IsStopEnabled();
bool API_IsPauseEnabled();
bool API_IsStartEnabled();
bool API_IsOutputEnabled();
bool API_IsCodeEnabled();
bool API_IsCodeExEnabled(); // code that nothing else may run beside
bool API_IsOpenEnabled();
bool API_IsCloseEnabled();

// ---- The machine ----

// These five never wait for the message thread.
bool API_EStop (bool on);
bool API_EStopToggle();
bool API_Stop();
bool API_Pause (bool pause);
bool API_PauseToggle();

bool API_Start();
bool API_Open(); // asks the operator for a file
bool API_Close();

// ---- Commands ----

int API_GetCmdCount();
int API_GetCmdId (const char* name); // 0: unknown
int API_GetCmdIdW (const wchar_t* name);
int API_GetCmdIdFromMdi (const char* text);
int API_GetCmdIdFromMdiW (const wchar_t* text);
bool API_IsCmdEnabled (int id);
bool API_IsCmdChecked (int id);

// New texts for the caller, null for an unknown id.
char* API_GetCmdName (int id); // "File.Close"
wchar_t* API_GetCmdNameW (int id);
char* API_GetCmdDisplayName (int id);
wchar_t* API_GetCmdDisplayNameW (int id);
char* API_GetCmdDisplayNameWithPath (int id);
wchar_t* API_GetCmdDisplayNameWithPathW (int id);

// The command's result; false also when it is disabled. Those that stop or pause the machine never wait for the message thread.
bool API_CmdExec (int id);
bool API_CmdExecStr (int id, const char* text);
bool API_CmdExecStrW (int id, const wchar_t* text);
bool API_CmdExecVal (int id, double value);
bool API_CmdExecIntVal (int id, int number, double value);
bool API_OutputPWM (int id, int output, double duty, double frequency);
bool API_CmdExecArgs (int id, const juce::StringArray& pieces); // the first piece is the command's name

// A command's name or MDI text and up to two arguments, with "|" between them.
bool API_Cmd (const char* text);
bool API_CmdW (const wchar_t* text);
bool API_Mdi (const char* text);
bool API_MdiW (const wchar_t* text);

// ---- Programs ----

// File names without a folder lie in the profile's. Loading goes on after the return: see API_IsProgramLoaded.
bool API_OpenFn (const char* file);
bool API_OpenFnW (const wchar_t* file);
bool API_OpenCode (const char* code);
bool API_OpenCodeW (const wchar_t* code);
bool API_StartFn (const char* file); // runs it without making it the loaded program
bool API_StartFnW (const wchar_t* file);
bool API_StartCode (const char* code);
bool API_StartCodeW (const wchar_t* code);

// 0: free of errors; the line of the first error, from 1; -1: unreadable, an error without a line, or nothing runs.
int API_TestFn (const char* file);
int API_TestFnW (const wchar_t* file);
int API_TestCode (const char* code);
int API_TestCodeW (const wchar_t* code);

// New texts for the caller.
char* API_GetFn();
wchar_t* API_GetFnW();
char* API_GetLine (int index);
wchar_t* API_GetLineW (int index);
int API_GetLineCount();
int API_GetLineNum(); // index of the line that the machine executes, -1 for none

int API_PointsCount();
bool API_PointsClear();
bool API_PointsAdd3 (double x, double y, double z);
bool API_PointsAdd9 (double x, double y, double z, double a, double b, double c, double u, double v, double w);

// ---- The controller ----

bool API_InfoIsInitialized();
int API_InfoSerial();
int API_InfoHWVersion();
int API_InfoSWVersion();
bool API_InfoIsVersionValid();

// Axes count from 0 (X) to 8 (W). "Units" are those of the display, the others mm and degrees.
double API_InfoMotorPosition (int axis);
double API_InfoWorkPosition (int axis);
double API_InfoWorkUnitsPosition (int axis);
double API_InfoMotorUnitsPosition (int axis);

// False writes nothing.
bool API_InfoMotorPosition3 (double* x, double* y, double* z);
bool API_InfoMotorPosition9 (double* x, double* y, double* z, double* a, double* b, double* c, double* u, double* v, double* w);
bool API_InfoWorkPosition3 (double* x, double* y, double* z);
bool API_InfoWorkPosition9 (double* x, double* y, double* z, double* a, double* b, double* c, double* u, double* v, double* w);
bool API_InfoWorkUnitsPosition3 (double* x, double* y, double* z);
bool API_InfoWorkUnitsPosition9 (double* x, double* y, double* z, double* a, double* b, double* c, double* u, double* v,
                                 double* w);
bool API_InfoMotorUnitsPosition3 (double* x, double* y, double* z);
bool API_InfoMotorUnitsPosition9 (double* x, double* y, double* z, double* a, double* b, double* c, double* u, double* v,
                                  double* w);

double API_InfoSpeed(); // display units a minute
double API_InfoAcceleration();
double API_InfoSpindle(); // as it is shown: measured or set
double API_InfoSpindleIdx();
double API_InfoSpindleEnc();
double API_InfoSpindleSet();

bool API_InfoSpeedOverrideEnabled();
bool API_InfoSpindleOverrideEnabled();
int API_InfoOutput(); // these four: a bit for each pin
int API_InfoInput();
int API_InfoLimit();
int API_InfoJog();
double API_InfoOutputFreq (int channel); // Hz
double API_InfoOutputDuty (int channel);
int API_InfoJogPot();
int API_InfoAux (int channel);
int API_InfoBufferAvailable();
double API_InfoBufferUtilization();
