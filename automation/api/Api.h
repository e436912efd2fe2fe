#pragma once

#include <wchar.h>

// What other programs call in this library. Texts are UTF-8, those of the functions that end in W have 32-bit characters.
extern "C"
{
    // Runs the application until it ends; the result is its exit code.
    int RunLib__ (int argc, char** argv);              // for the launcher
    int Run (bool hidden);                             // in a host's process
    int RunProfile (bool hidden, const char* profile); // profile may be null
    int RunProfileW (bool hidden, const wchar_t* profile);
    void Exit();      // as the menu does, when that is allowed
    void ExitForce(); // whatever the application does

    // For texts that a function or an output callback has handed over.
    void FreeString (char* text);
    void FreeStringW (wchar_t* text);

    // Null switches a callback off.
    void SetInitialiseCB (void (*callback) (int state)); // 1 started, 0 shutting down
    void SetRefreshCB (void (*callback)());              // every update of the main form
    void SetOpenCB (void (*callback) (int value));       // lines of the program loaded, 0 closed, -1 failed
    void SetOutputCB (void (*callback) (char* text));    // everything printed to the log
    void SetOutputWCB (void (*callback) (wchar_t* text));
    void SetIdleCB (void (*callback)());             // a run has ended
    void SetLineNumCB (void (*callback) (int line)); // from 1; 0 no line ran, -1 none runs any more
}
