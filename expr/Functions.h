#pragma once

#include "expr/ExprServices.h"
#include "expr/Scope.h"
#include "expr/Value.h"

#include <cstdint>
#include <vector>

namespace Kestrovan
{
namespace ExpressionUtils
{

class FunctionTerm;

/** Runs the built-in function of that name, in any letter case. Every misuse is thrown as an ErrorException. */
double CallFunction (FunctionTerm& /*unused*/, Scope& scope, const std::string& name, std::vector<Value>& args,
                     std::string* textResult);

/** A call of that function may take longer than a machine in motion can wait. */
bool FunctionWaits (const std::string& name);
/** Whether the call may stop the machine or end a jog. Arguments whose value isn't known yet are NaN. */
bool FunctionStops (const std::string& name, const std::vector<Value>& args, ExprServices& services);

/** Halves go away from zero. A value beyond 32 bits gives the smallest integer. */
int RoundToInt (double value);
/** The low 32 bits of the rounded value; 0 for a value beyond 64 bits. */
std::uint32_t RoundToUnsigned (double value);

/** A call of a built-in function whose arguments have passed the checks of its row in the table. */
class FunctionCall
{
public:
    size_t Count() const { return args.size(); }
    bool IsText (size_t index) const { return args[index].kind == Value::String; }

    double Number (size_t index) const { return args[index].number; }
    int Integer (size_t index) const { return RoundToInt (Number (index)); }
    std::uint32_t Unsigned (size_t index) const { return RoundToUnsigned (Number (index)); }
    const std::string& Text (size_t index) const { return args[index].text; }

    /** Throws "Function 'name' " and the text. */
    [[noreturn]] void Fail (const std::string& text) const;
    void ExpectNumber (size_t index) const;       // the error names the argument's position
    void ExpectNumberInList (size_t index) const; // the error doesn't
    void ExpectText (size_t index) const;

    const char* name;
    const std::vector<Value>& args;
    Scope& scope;
    ExprServices& services;
    std::string& textResult;
};

using FunctionBody = double (*) (FunctionCall&);

struct FunctionHelp
{
    std::string name, arguments, text;
};
std::vector<FunctionHelp> GetFunctionHelp();

// The functions that are more than a line, by family. FunctionTable.cpp lists them all with their arguments.

// FunctionsNumbers.cpp
double FnDef (FunctionCall&);
double FnDefNotZero (FunctionCall&);
double FnLog (FunctionCall&);
double FnLog10 (FunctionCall&);
double FnLog2 (FunctionCall&);
double FnRand (FunctionCall&);
double FnInc (FunctionCall&);
double FnDec (FunctionCall&);
double FnMin (FunctionCall&);
double FnMax (FunctionCall&);
double FnRound (FunctionCall&);
double FnRoundUp (FunctionCall&);
double FnFloor (FunctionCall&);
double FnCeil (FunctionCall&);
double FnTrunc (FunctionCall&);
double FnCenterEx (FunctionCall&);
double FnCenter (FunctionCall&);

// FunctionsBits.cpp
double FnHex (FunctionCall&);
double FnBin (FunctionCall&);
double FnChr (FunctionCall&);
double FnAnd (FunctionCall&);
double FnOr (FunctionCall&);
double FnXor (FunctionCall&);
double FnNand (FunctionCall&);
double FnNor (FunctionCall&);
double FnXnor (FunctionCall&);

// FunctionsTime.cpp
double FnDate (FunctionCall&);
double FnDateTime (FunctionCall&);
double FnYear (FunctionCall&);
double FnMonth (FunctionCall&);
double FnDay (FunctionCall&);
double FnHour (FunctionCall&);
double FnMinute (FunctionCall&);
double FnSecond (FunctionCall&);
double FnMillisecond (FunctionCall&);
double FnSleep (FunctionCall&);

// FunctionsData.cpp
double FnRubik (FunctionCall&);
double FnSha256 (FunctionCall&);
double FnSha256File (FunctionCall&);
double FnMd5 (FunctionCall&);
double FnMd5File (FunctionCall&);
double FnCrc16 (FunctionCall&);
double FnCrc32 (FunctionCall&);
double FnRgbHue (FunctionCall&);
double FnRgbSaturation (FunctionCall&);
double FnRgbBrightness (FunctionCall&);
double FnCameraRect (FunctionCall&);

// FunctionUrl.cpp
double FnUrl (FunctionCall&);

// FunctionsUnits.cpp
double FnToMachine (FunctionCall&);
double FnToWork (FunctionCall&);
double FnMmToUnit (FunctionCall&);
double FnUnitToMm (FunctionCall&);
double FnMmToSetUnit (FunctionCall&);
double FnSetUnitToMm (FunctionCall&);
double FnSetParam (FunctionCall&);

// FunctionsCommands.cpp
double FnPrint (FunctionCall&);
double FnClear (FunctionCall&);
double FnMsg (FunctionCall&);
double FnStatus (FunctionCall&);
double FnCmdList (FunctionCall&);
double FnMdiList (FunctionCall&);
double FnCmd (FunctionCall&);
double FnMdi (FunctionCall&);
double FnStartFile (FunctionCall&);
double FnStartCode (FunctionCall&);
double FnPython (FunctionCall&);
double FnPythonThread (FunctionCall&);

// FunctionsMachine.cpp
double FnPause (FunctionCall&);
double FnOut (FunctionCall&);
double FnJog (FunctionCall&);
double FnUsb (FunctionCall&);
double FnBeep (FunctionCall&);
double FnSiren (FunctionCall&);
double FnSoundLoad (FunctionCall&);
double FnSoundUnload (FunctionCall&);
double FnSoundPlay (FunctionCall&);
double FnSoundStop (FunctionCall&);
double FnSoundIsPlaying (FunctionCall&);
double FnMidiNoteOn (FunctionCall&);
double FnMidiNoteOff (FunctionCall&);
double FnMidiController (FunctionCall&);
double FnMidiProgram (FunctionCall&);

} // namespace ExpressionUtils
} // namespace Kestrovan
