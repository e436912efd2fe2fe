#pragma once

#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "core/MessageThread.h"

// What all operations share.
namespace OperationFrame
{
inline bool isUp()
{
    return Globals().uiUp;
}

// Runs the function on the message thread; `failure` when the application has ended by then. The function must own what it uses.
template <typename Result, typename Function>
Result ask (Result failure, Function function)
{
    if (! isUp())
        return failure;
    return MessageThread::Ask ([=] { return isUp() ? Result (function()) : failure; }).value_or (failure);
}

// The command's result, false when it is disabled.
bool run (CommandID id);
bool run (CommandID id, const CommandArgsStruct& arguments);

// A text that a caller passes on; null counts as an empty one.
inline const char* given (const char* text)
{
    return text != nullptr ? text : "";
}
inline const wchar_t* given (const wchar_t* text)
{
    return text != nullptr ? text : L"";
}
inline double given (double number)
{
    return number;
}
inline int given (int number)
{
    return number;
}

juce::String versionText();
juce::String decodeStart (const char* text); // as much as a message takes

// For the caller, who frees it.
char* newText (const juce::String& text);
wchar_t* newTextW (const juce::String& text);
// Stays valid until the library is unloaded.
const char* keptText (const juce::String& text);
const wchar_t* keptTextW (const juce::String& text);
}
