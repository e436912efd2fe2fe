#pragma once

#include <stdbool.h>
#include <stdint.h>
#include <wchar.h>

#ifdef __cplusplus
extern "C"
{
#endif

    // What other programs call in this library, in C or any language that can.
    //
    // In a process that runs the application (Run) all of them act on it, from any thread. In any other process they ask the
    // instance that runs on this computer, but for those below "Only in the application's own process". Without an answer the
    // result is 0, not a number (NAN) or an empty text.
    //
    // Yes is 1 and no is 0. Such results are int, not bool: Python's ctypes reads four bytes where nobody has told it the type.
    //
    // Texts are UTF-8, those of functions that end in W have 32-bit characters; none may be null where nothing else is said. A
    // result without const is the caller's, who frees it with FreeString or FreeStringW; one with const stays valid.

    // ---- Start and end ----

    // Runs the application until it ends; the result is its exit code.
    int RunLib__ (int argc, char** argv);              // for the launcher
    int Run (bool hidden);                             // in a host's process
    int RunProfile (bool hidden, const char* profile); // profile may be null
    int RunProfileW (bool hidden, const wchar_t* profile);
    void Exit (void); // as the menu does, when that is allowed

    int IsRunningExt (void); // another process runs this version

    // Set them before the start. Null switches a callback off.
    void SetInitialiseCB (void (*callback) (int state)); // 1 started, 0 shutting down
    void SetRefreshCB (void (*callback) (void));         // every update of the main form
    void SetOpenCB (void (*callback) (int value));       // lines of the program loaded, 0 closed, -1 failed
    void SetOutputCB (void (*callback) (char* text));    // everything printed to the log; the texts are the host's to free
    void SetOutputWCB (void (*callback) (wchar_t* text));
    void SetIdleCB (void (*callback) (void));        // a run has ended
    void SetLineNumCB (void (*callback) (int line)); // from 1; 0 no line ran, -1 none runs any more

    void FreeString (char* text);
    void FreeStringW (wchar_t* text);
    int GetVer (void); // of this library: 20211115 for 21.11.15

    // ---- The application ----

    const char* GetVersionString (void);
    const wchar_t* GetVersionStringW (void);
    const char* GetProfileNameString (void);
    const wchar_t* GetProfileNameStringW (void);
    const char* GetProfilePathString (void); // the folder that holds the profile's, with a separator at its end
    const wchar_t* GetProfilePathStringW (void);
    const char* GetDescriptionString (void); // of the profile
    const wchar_t* GetDescriptionStringW (void);

    int IsVisible (void);
    int Show (void);
    int Hide (void);
    int SetProgress (double part); // of 1
    int SetStatus (const char* text);
    int SetStatusW (const wchar_t* text);

    // Named parameters, in the units of the display. One that doesn't exist is made by its first value.
    double GetParam (const char* name);
    double GetParamW (const wchar_t* name);
    int SetParam (const char* name, double value);
    int SetParamW (const wchar_t* name, double value);
    double Evaluate (const char* expression); // the last statement's number
    double EvaluateW (const wchar_t* expression);

    // ---- States ----

    int IsUIReady (void);
    int IsControllerReady (void);
    int IsControllerRunning (void);
    int IsProgramLoaded (void);
    int IsIdle (void);
    int IsEStop (void);
    int IsStop (void);
    int IsPause (void);
    int IsProg (void); // a program runs
    int IsCmd (void);  // a command runs
    int IsJog (void);

    // What may be asked for now.
    int IsEStopEnabled (void);
    int IsStopEnabled (void);
    int IsPauseEnabled (void);
    int IsStartEnabled (void);
    int IsOutputEnabled (void);
    int IsCodeEnabled (void);
    int IsCodeExEnabled (void); // code that nothing else may run beside
    int IsOpenEnabled (void);
    int IsCloseEnabled (void);

    // ---- The machine ----

    int EStop (bool on);
    int EStopToggle (void);
    int Stop (void);
    int Pause (bool on);
    int PauseToggle (void);
    int Start (void); // the loaded program
    int Open (void);  // asks the operator for a file
    int Close (void);

    // ---- Commands: everything that the menus can do ----

    int GetCmdCount (void);
    int GetCmdId (const char* name); // 0: unknown
    int GetCmdIdW (const wchar_t* name);
    int GetCmdIdFromMdi (const char* text);
    int GetCmdIdFromMdiW (const wchar_t* text);
    int IsCmdEnabled (int id);
    int IsCmdChecked (int id);

    char* GetCmdName (int id); // "File.Close"
    wchar_t* GetCmdNameW (int id);
    char* GetCmdDisplayName (int id); // in the operator's language
    wchar_t* GetCmdDisplayNameW (int id);
    char* GetCmdDisplayNameWithPath (int id);
    wchar_t* GetCmdDisplayNameWithPathW (int id);

    // The command's result; 0 also when it is disabled.
    int CmdExec (int id);
    int CmdExecStr (int id, const char* text);
    int CmdExecStrW (int id, const wchar_t* text);
    int CmdExecVal (int id, double value);
    int CmdExecIntVal (int id, int number, double value);

    // ---- Programs ----

    // File names without a folder lie in the profile's. Loading goes on after the return: see SetOpenCB and IsProgramLoaded.
    int OpenFn (const char* file);
    int OpenFnW (const wchar_t* file);
    int OpenCode (const char* code);
    int OpenCodeW (const wchar_t* code);
    int StartFn (const char* file); // runs it without making it the loaded program
    int StartFnW (const wchar_t* file);
    int StartCode (const char* code);
    int StartCodeW (const wchar_t* code);

    // 0: free of errors; the line of the first error, from 1 (1 for any line when another process is asked); -1: no test took
    // place, or the error has no line.
    int TestFn (const char* file);
    int TestFnW (const wchar_t* file);
    int TestCode (const char* code);
    int TestCodeW (const wchar_t* code);

    int GetLineCount (void);
    int GetLineNum (void); // index of the line that the machine executes, -1 for none

    // ---- The controller ----

    int InfoIsInitialized (void);
    int InfoSerial (void);
    int InfoHWVersion (void);
    int InfoSWVersion (void);
    int InfoIsVersionValid (void);

    // Axes count from 0: X, Y, Z, A, B, C, U, V, W. "Units" are those of the display, the others mm and degrees.
    double InfoWorkPosition (int axis);
    double InfoMotorPosition (int axis);
    double InfoWorkUnitsPosition (int axis);
    double InfoMotorUnitsPosition (int axis);

    int InfoWorkPosition3 (double* x, double* y, double* z);
    int InfoMotorPosition3 (double* x, double* y, double* z);
    int InfoWorkUnitsPosition3 (double* x, double* y, double* z);
    int InfoMotorUnitsPosition3 (double* x, double* y, double* z);
    int InfoWorkPosition9 (double* x, double* y, double* z, double* a, double* b, double* c, double* u, double* v, double* w);
    int InfoMotorPosition9 (double* x, double* y, double* z, double* a, double* b, double* c, double* u, double* v, double* w);
    int InfoWorkUnitsPosition9 (double* x, double* y, double* z, double* a, double* b, double* c, double* u, double* v,
                                double* w);
    int InfoMotorUnitsPosition9 (double* x, double* y, double* z, double* a, double* b, double* c, double* u, double* v,
                                 double* w);

    double InfoSpeed (void); // display units a minute
    double InfoAcceleration (void);
    double InfoSpindle (void); // as it is shown: measured or set
    double InfoSpindleIdx (void);
    double InfoSpindleEnc (void);
    double InfoSpindleSet (void);
    int InfoSpeedOverrideEnabled (void);
    int InfoSpindleOverrideEnabled (void);

    int InfoInput (void); // these and the next two: a bit for each pin
    int InfoJog (void);
    int InfoLimit (void);
    int InfoOutput (void);
    int InfoJogPot (void);
    double InfoOutputFreq (int channel); // Hz; channels count from 0
    double InfoOutputDuty (int channel); // percent
    int InfoAux (int channel);
    int InfoBufferAvailable (void);
    double InfoBufferUtilization (void);

    // ---- Only in the application's own process ----

    void ExitForce (void); // whatever the application does
    int IsRunning (void);
    int IsInitialized (void);
    int64_t GetDateTime (void); // of the start: 20210305140709
    char* GetLibPath (void);
    wchar_t* GetLibPathW (void);

    int Msg (const char* text); // returns when the operator has closed the box
    int MsgW (const wchar_t* text);
    int Print (const char* text); // a log line for each line of the text
    int PrintW (const wchar_t* text);

    char* GetFn (void); // of the loaded program
    wchar_t* GetFnW (void);
    char* GetLine (int index);
    wchar_t* GetLineW (int index);

    // Programs made line by line. A list is the caller's until he frees it.
    typedef struct LineList LineList;
    LineList* LineListCreate (void);
    void LineListFree (LineList* list);
    int LineListClear (LineList* list);
    int LineListCount (LineList* list);      // -1 without a list
    int LineListAddAllowed (LineList* list); // 0 after lines were loaded from a file
    int LineListAdd (LineList* list, const char* line);
    int LineListAddW (LineList* list, const wchar_t* line);
    char* LineListGet (LineList* list, int index);
    wchar_t* LineListGetW (LineList* list, int index);
    int LineListLoadFromFile (LineList* list, const char* file);
    int LineListLoadFromFileW (LineList* list, const wchar_t* file);
    int OpenLineList (LineList* list); // makes a copy the loaded program
    int TestLineList (LineList* list); // as TestCode
    int StartLineList (void);          // does nothing; OpenLineList and Start do it

    // To a place in machine coordinates, in the units that G-code has now. An axis or feed that is NAN is left out.
    int MoveAxis (int axis, double feed, double position);
    int Move3 (double feed, double x, double y, double z);
    int Move9 (double feed, double x, double y, double z, double a, double b, double c, double u, double v, double w);

    // Factors of the jog speed, until JogStop, a stop or a limit; or a single step.
    int Jog (bool step, double x, double y, double z);
    int Jog9 (bool step, double x, double y, double z, double a, double b, double c, double u, double v, double w);
    int JogStop (void);

    // Outputs count from 0.
    int Output (int output, bool on);
    int OutputPWM (int output, int frequency, double duty); // Hz and percent
    int OutputRC (int output, double position);             // a servo, in percent of its way

    // The controller's buses. The reply gets a number for each byte and may be null.
    int I2Cret (int address, const uint8_t* data, int length, int* reply, int replyLength);
    int I2C (int address, const uint8_t* data, int length);
    int SPI (int channel, int value, int length); // channel 1 or 2; length -1: as long as the value
    int SPIpin (int channel, int pin, uint8_t value, int length);
    int THC (bool on, int value); // always 0

#ifdef __cplusplus
}
#endif
