/*
 * Finds a built-in function by name, checks its arguments and runs it. CallFunction goes from the
 * Row to the argument check and then to the body, but gives 0 without the body when an Outside
 * function runs dry or has no services. While a repeated text runs on this thread, functions
 * marked Moves go through CallRepeated, which may hold them back. The same rows answer whether a
 * name waits or may stop the machine, and they supply the help list, so effect bits and help text
 * must be kept in step with the body.
 */
#include "expr/Functions.h"

#include "core/StringUtils.h"
#include "expr/RepeatedText.h"
#include "expr/Terms.h"

namespace Kestrovan
{
namespace ExpressionUtils
{

namespace
{
using Call = FunctionCall;
using Check = void (*) (const Call&);

/** What a function accepts: a letter for each argument (n number, t text, a either), "[" before the optional ones; at the
    end "+" for any number of further numbers, "." for further arguments that are not looked at. Or a check of its own. */
struct Arguments
{
    // Both constructors convert implicitly, so a row can simply name a letter string or a check
    // function. Each leaves the other pointer null, and CallFunction chooses by that.
    Arguments (const char* l) : letters (l) {}
    Arguments (Check c) : check (c) {}

    const char* letters = nullptr;
    Check check = nullptr;
};

// Bits that a row joins with "|" and that are tested one by one with "&".
enum Effect
{
    // No bit is set, so the body runs in a dry run too, and without services it gets an
    // ExprServices that does nothing.
    Pure = 0,
    /** Changes or asks something outside the language: in a dry run it does nothing and gives 0. */
    Outside = 1,
    /** Empties the text result before anything else. */
    ClearsText = 2,
    /** May take longer than a machine in motion can go on without new positions. */
    Waits = 4,
    /** May set the machine in motion, or stop it. */
    Moves = 8
};

// The table is the one place where a function is described; the map in FindRow points into it, and
// its order is the order of the help list.
struct Row
{
    const char* name;
    Arguments arguments;
    // An int and not an Effect, because the bits are joined with "|", which gives an int.
    int effect;
    // CallRepeated compares this pointer to recognise jog and pause, so those two rows must name
    // their function directly and not wrap it in a lambda.
    FunctionBody body;
    const char* help; // arguments, "|", meaning
    /** Null: it stops nothing. */
    bool (*stops) (const std::vector<Value>&, ExprServices&) = nullptr;
};

// Goes over the letters twice: first to count them, then to compare each argument's kind. "n[n"
// has two known letters and one required, so one or two arguments pass; "aa." requires two and has
// no upper limit. The first mismatch throws.
void CheckLetters (const Call& call, const char* letters)
{
    // "known" counts all letters, "required" only those before "[". The tail signs "+" and "."
    // count as neither.
    size_t known = 0, required = 0;
    bool optional = false;
    char tail = 0;
    for (const char* c = letters; *c != 0; ++c)
    {
        if (*c == '[')
            optional = true;
        else if (*c == '+' || *c == '.')
            tail = *c;
        else
        {
            ++known;
            required += optional ? 0 : 1;
        }
    }

    // Comes before the two range checks so that a fixed count gets the exact wording: sin with two
    // arguments says "expects 1 parameters." and not "or less".
    if (! optional && tail == 0 && call.Count() != known)
        call.Fail ("expects " + std::to_string (known) + " parameters.");
    if (call.Count() < required)
        call.Fail ("expects " + std::to_string (required) + " or more parameters.");
    // With a tail there is no upper limit, so this applies only to lists that have optional
    // letters.
    if (tail == 0 && call.Count() > known)
        call.Fail ("expects " + std::to_string (known) + " or less parameters.");

    const char* letter = letters;
    // The counts have been checked, so the letter can't run past the end of the string: without a
    // tail there are at least as many letters as arguments, and at a tail the pointer stays or the
    // loop ends.
    for (size_t i = 0; i < call.Count(); ++i)
    {
        while (*letter == '[')
            ++letter;
        if (*letter == '.')
            break;
        if (*letter == '+')
        {
            // The pointer stays on "+", so each further argument is checked as a number as well.
            // With "tt+", the third and all later ones must be numbers.
            call.ExpectNumberInList (i);
            continue;
        }
        // An "a" matches neither branch and so accepts a text as well as a number.
        if (*letter == 'n')
            call.ExpectNumber (i);
        else if (*letter == 't')
            call.ExpectText (i);
        ++letter;
    }
}

// Takes the same calls as "n" would, but with messages of its own that don't give the position of
// the argument.
void CheckExists (const Call& call)
{
    if (call.Count() != 1)
        call.Fail ("expects 1 parameter.");
    if (call.IsText (0))
        call.Fail ("expects number parameter.");
}

// One argument may be a text or a number, more are numbers.
void CheckCommand (const Call& call)
{
    // The count picks the pattern: with two arguments the second may be a text, with three or four
    // it must be a number. A call with "x", "y", 1 therefore fails at parameter 2, and five
    // arguments are too many for either pattern.
    CheckLetters (call, call.Count() == 2 ? "t[aaa" : "t[nnn");
}

// Four arguments are the mode and three axes, ten are the mode and nine axes; there is nothing in
// between.
void CheckJog (const Call& call)
{
    if (call.Count() != 4 && call.Count() != 10)
        call.Fail ("expects 4 or 10 parameters.");
    // The axes are checked before the mode, so when both are texts the message is the one without
    // a position.
    for (size_t i = 1; i < call.Count(); ++i)
        call.ExpectNumberInList (i);
    call.ExpectNumber (0);
}

// The velocity is read only when it is the last argument.
void CheckNoteOff (const Call& call)
{
    // With three arguments the velocity must be a number. With four or more it is not looked at,
    // so a text passes there; a single argument fails with "expects 2 or more parameters."
    CheckLetters (call, call.Count() == 3 ? "nnn" : "nn.");
}

// Throws for any count, so the body in the row isn't reached. The row is still needed, or the name
// would be reported as an unknown function.
void CheckNoOutPwm (const Call& call)
{
    call.Fail (call.Count() == 2 ? "expects 3 parameters." : "expects 2 parameters.");
}

double Truth (bool value)
{
    return value ? 1.0 : 0.0;
}
/** A value that isn't set is not true here, though it is for "&&" and "||". */
bool IsTrue (double value)
{
    // A NaN fails the comparison and so gives false, while the absolute value lets negative
    // numbers count as true. Since neither this nor its opposite suits a NaN for "lnot", that row
    // asks IsFalse instead.
    return std::abs (value) >= falseLimit;
}

// ---- What may stop the machine ----

bool Always (const std::vector<Value>&, ExprServices&)
{
    return true;
}

// For pause: 1 may stop the machine, 0 lets it go on. A NaN differs from 0 and so counts as a
// stop. The test for an empty list is needed because FunctionStops passes arguments that haven't
// been checked.
bool IfNotZero (const std::vector<Value>& args, ExprServices&)
{
    return ! args.empty() && args[0].number != 0.0;
}

// For jog: skips the mode and asks whether all axes are 0, so (1, 0, 0, 0) is a stop and (1, 0, 5,
// 0) is a movement. A NaN on an axis is not 0, hence no stop. The empty test also keeps begin() +
// 1 within the list.
bool IfLetGo (const std::vector<Value>& args, ExprServices&)
{
    return ! args.empty() && std::all_of (args.begin() + 1, args.end(), [] (const Value& v) { return v.number == 0.0; });
}

// A template parameter and not an argument, so that each of the two instances fits the plain
// function pointer in Row: false asks by command name, true by MDI name.
template <bool isMdi>
bool ByCommand (const std::vector<Value>& args, ExprServices& services)
{
    return ! args.empty() && services.IsStop (args[0].text, isMdi);
}

// clang-format off
const Row rows[] = {
    // Values and defaults
    { "exists", CheckExists, Pure, [] (Call& c) { return Truth (std::isfinite (c.Number (0))); }, "value|1 when the variable or parameter has a value" },
    { "notexists", CheckExists, Pure, [] (Call& c) { return Truth (! std::isfinite (c.Number (0))); }, "value|1 when it has none" },
    { "nop", "", Pure, [] (Call&) { return 0.0; }, "|does nothing" },
    { "nan", "", Pure, [] (Call&) { return std::numeric_limits<double>::quiet_NaN(); }, "|no value" },
    { "defnz", "aa.", Pure, FnDefNotZero, "value, ..., otherwise|the first that is set and not zero, else the last" },
    { "def", "aa.", Pure, FnDef, "value, ..., otherwise|the first that is set, else the last" },

    // Mathematics
    { "abs", "n", Pure, [] (Call& c) { return std::abs (c.Number (0)); }, "x|absolute value" },
    { "sqrt", "n", Pure, [] (Call& c) { return std::sqrt (c.Number (0)); }, "x|square root" },
    { "sqr", "n", Pure, [] (Call& c) { return c.Number (0) * c.Number (0); }, "x|square" },
    { "sin", "n", Pure, [] (Call& c) { return std::sin (c.Number (0)); }, "angle|sine of an angle in radians" },
    { "cos", "n", Pure, [] (Call& c) { return std::cos (c.Number (0)); }, "angle|cosine" },
    { "tan", "n", Pure, [] (Call& c) { return std::tan (c.Number (0)); }, "angle|tangent" },
    { "asin", "n", Pure, [] (Call& c) { return std::asin (c.Number (0)); }, "x|arc sine in radians" },
    { "acos", "n", Pure, [] (Call& c) { return std::acos (c.Number (0)); }, "x|arc cosine" },
    { "atan", "n", Pure, [] (Call& c) { return std::atan (c.Number (0)); }, "x|arc tangent" },
    { "atan2", "nn", Pure, [] (Call& c) { return std::atan2 (c.Number (0), c.Number (1)); }, "y, x|angle of the point (x, y) in radians" },
    { "pi", "", Pure, [] (Call&) { return juce::MathConstants<double>::pi; }, "|3.14159..." },
    { "rad2deg", "n", Pure, [] (Call& c) { return 180.0 * c.Number (0) / juce::MathConstants<double>::pi; }, "angle|radians to degrees" },
    { "deg2rad", "n", Pure, [] (Call& c) { return juce::MathConstants<double>::pi * c.Number (0) / 180.0; }, "angle|degrees to radians" },
    { "e", "", Pure, [] (Call&) { return juce::MathConstants<double>::euler; }, "|2.71828..." },
    { "pow", "nn", Pure, [] (Call& c) { return std::pow (c.Number (0), c.Number (1)); }, "x, y|x to the power of y" },
    { "exp", "n", Pure, [] (Call& c) { return std::exp (c.Number (0)); }, "x|e to the power of x" },
    { "exp10", "n", Pure, [] (Call& c) { return std::pow (10.0, c.Number (0)); }, "x|10 to the power of x" },
    { "exp2", "n", Pure, [] (Call& c) { return std::exp2 (c.Number (0)); }, "x|2 to the power of x" },
    { "log", "n", Pure, FnLog, "x|natural logarithm" },
    { "log10", "n", Pure, FnLog10, "x|decimal logarithm" },
    { "log2", "n", Pure, FnLog2, "x|binary logarithm" },
    { "rand", "[nn", Pure, FnRand, "[from,] below|a random number from 0 to 1, or a whole one in the range" },
    { "inc", "nnn", Pure, FnInc, "value, maximum, start|one more; after the maximum it begins again" },
    { "dec", "nnn", Pure, FnDec, "value, minimum, start|one less; below the minimum it begins again" },
    { "min", "n+", Pure, FnMin, "x, ...|the smallest" },
    { "max", "n+", Pure, FnMax, "x, ...|the largest" },

    // Date and time
    { "date", "t", Pure, FnDate, "text|seconds since 1970 of a date such as 2021-11-15T12:00:00" },
    { "datetime", "", Pure, FnDateTime, "|the time now, in seconds since 1970" },
    { "year", "n", Pure, FnYear, "seconds|local year of such a time" },
    { "month", "n", Pure, FnMonth, "seconds|1 to 12" },
    { "day", "n", Pure, FnDay, "seconds|day of the month" },
    { "hour", "n", Pure, FnHour, "seconds|0 to 23" },
    { "minute", "n", Pure, FnMinute, "seconds|0 to 59" },
    { "second", "n", Pure, FnSecond, "seconds|0 to 59" },
    { "millisec", "n", Pure, FnMillisecond, "seconds|0 to 999" },

    // Numbers from text, rounding, dead bands
    { "hex", "t", Pure, FnHex, "text|number of hexadecimal digits" },
    { "bin", "t", Pure, FnBin, "text|number of binary digits" },
    { "chr", "t", Pure, FnChr, "text|character codes as one number" },
    { "round", "n[n", Pure, FnRound, "x [, decimals]|rounded to the nearest" },
    { "roundup", "n", Pure, FnRoundUp, "x|rounded away from zero" },
    { "floor", "n", Pure, FnFloor, "x|rounded down" },
    { "ceil", "n", Pure, FnCeil, "x|rounded up" },
    { "trunc", "n", Pure, FnTrunc, "x|without its decimals" },
    { "centerex", "nnnn", Pure, FnCenterEx, "value, dead band, maximum, centre|as center, finer around the middle; for joysticks" },
    { "center", "nn", Pure, FnCenter, "value, dead band|0 within the dead band" },

    // Bits of unsigned 32-bit numbers; a shift to the left gives the complement of the shifted number
    { "not", "n", Pure, [] (Call& c) { return double (~c.Unsigned (0)); }, "x|every bit turned over" },
    { "and", "n+", Pure, FnAnd, "x, ...|bits that are set in all" },
    { "or", "n+", Pure, FnOr, "x, ...|bits that are set in any" },
    { "xor", "n+", Pure, FnXor, "x, ...|bits that differ" },
    { "nand", "n+", Pure, FnNand, "x, ...|complement of and" },
    { "nor", "n+", Pure, FnNor, "x, ...|complement of or" },
    { "xnor", "n+", Pure, FnXnor, "x, ...|complement of xor" },
    { "shl", "nn", Pure, [] (Call& c) { return double (~(c.Unsigned (0) << (c.Integer (1) & 31))); }, "x, bits|complement of x shifted to the left" },
    { "shr", "nn", Pure, [] (Call& c) { return double (c.Unsigned (0) >> (c.Integer (1) & 31)); }, "x, bits|x shifted to the right" },

    // Logic and comparisons
    { "lnot", "n", Pure, [] (Call& c) { return Truth (IsFalse (c.Number (0))); }, "x|1 when x is 0" },
    { "land", "nn", Pure, [] (Call& c) { return Truth (IsTrue (c.Number (0)) && IsTrue (c.Number (1))); }, "x, y|1 when neither is 0" },
    { "lor", "nn", Pure, [] (Call& c) { return Truth (IsTrue (c.Number (0)) || IsTrue (c.Number (1))); }, "x, y|1 unless both are 0" },
    { "lxor", "nn", Pure, [] (Call& c) { return Truth (IsTrue (c.Number (0)) != IsTrue (c.Number (1))); }, "x, y|1 when exactly one is 0" },
    { "lnand", "nn", Pure, [] (Call& c) { return Truth (! (IsTrue (c.Number (0)) && IsTrue (c.Number (1)))); }, "x, y|opposite of land" },
    { "lnor", "nn", Pure, [] (Call& c) { return Truth (! (IsTrue (c.Number (0)) || IsTrue (c.Number (1)))); }, "x, y|opposite of lor" },
    { "lxnor", "nn", Pure, [] (Call& c) { return Truth (IsTrue (c.Number (0)) == IsTrue (c.Number (1))); }, "x, y|opposite of lxor" },
    { "eq", "nn", Pure, [] (Call& c) { return Truth (IsEqual (c.Number (0), c.Number (1))); }, "x, y|1 when x equals y" },
    { "ne", "nn", Pure, [] (Call& c) { return Truth (! IsEqual (c.Number (0), c.Number (1))); }, "x, y|1 when they differ" },
    { "gt", "nn", Pure, [] (Call& c) { return Truth (c.Number (0) > c.Number (1)); }, "x, y|1 when x is greater" },
    { "lt", "nn", Pure, [] (Call& c) { return Truth (c.Number (0) < c.Number (1)); }, "x, y|1 when x is less" },
    { "ge", "nn", Pure, [] (Call& c) { return Truth (c.Number (0) >= c.Number (1)); }, "x, y|1 when x is not less" },
    { "le", "nn", Pure, [] (Call& c) { return Truth (c.Number (0) <= c.Number (1)); }, "x, y|1 when x is not greater" },

    { "sleep", "n", Outside | Waits, FnSleep, "seconds|waits" },

    // Colours, and data that gives a text
    { "rgb2hue", "n", Pure, FnRgbHue, "colour|hue in degrees" },
    { "rgb2sat", "n", Pure, FnRgbSaturation, "colour|saturation in percent" },
    { "rgb2lum", "n", Pure, FnRgbBrightness, "colour|brightness in percent" },
    { "rubik", "t[t", ClearsText | Waits, FnRubik, "cube [, target]|solves a cube; the turns are the text result" },
    { "url", "t[t", Outside | ClearsText | Waits, FnUrl, "address [, file]|downloads a text, or into a file; gives the size" },
    { "sha256", "t", ClearsText, FnSha256, "text|SHA-256 as text result" },
    { "sha256_f", "t", ClearsText | Waits, FnSha256File, "file|SHA-256 of a file" },
    { "md5", "t", ClearsText, FnMd5, "text|MD5 as text result" },
    { "md5_f", "t", ClearsText | Waits, FnMd5File, "file|MD5 of a file" },
    { "crc16", "t", ClearsText, FnCrc16, "text|CRC-16 of the bytes" },
    { "crc32", "t", ClearsText, FnCrc32, "text|CRC-32 of the bytes" },

    // Sound
    { "beep", "nnn", Outside | ClearsText, FnBeep, "frequency, level, duration|a tone" },
    { "siren", "nnn", Outside | ClearsText, FnSiren, "frequency, level, duration|a tone that goes up and down" },
    { "sound_load", "nt", Outside | Waits, FnSoundLoad, "slot, file|loads a sound" },
    { "sound_unload", "n", Outside, FnSoundUnload, "slot|forgets it" },
    { "sound_play", "n", Outside, FnSoundPlay, "slot|plays it from its start" },
    { "sound_stop", "n", Outside, FnSoundStop, "slot|stops it" },
    { "sound_isplaying", "n", Outside, FnSoundIsPlaying, "slot|1 while it plays" },

    // Units and parameters
    { "tomachine", "nn", Pure, FnToMachine, "value, axis|work to machine coordinate" },
    { "towork", "nn", Pure, FnToWork, "value, axis|machine to work coordinate" },
    { "mmtounit", "n", Pure, FnMmToUnit, "mm|to the units of the program" },
    { "unittomm", "n", Pure, FnUnitToMm, "value|from the units of the program to mm" },
    { "mmtosetunit", "n", Pure, FnMmToSetUnit, "mm|to the units of the display" },
    { "setunittomm", "n", Pure, FnSetUnitToMm, "value|from the units of the display to mm" },
    { "setunit", "nn", Pure, [] (Call& c) { return c.Number (c.services.IsDisplayInch() ? 1 : 0); }, "metric, inch|the one that fits the units of the display" },

    // Text for the user
    { "print", ".", Outside, FnPrint, "value, ...|a line in the log" },
    { "clear", "", Outside, FnClear, "|empties the log" },
    { "msg", ".", Outside | Waits, FnMsg, "value, ...|a message, one line for each" },
    { "status", ".", Outside, FnStatus, "value, ...|text of the status bar" },

    { "getparam", "t", Pure, [] (Call& c) { return c.scope.GetValue (c.Text (0)); }, "name|value of a parameter by its name" },
    { "setparam", "tn", Pure, FnSetParam, "name, value|sets it" },

    // Commands, programs, Python
    { "cmdlist", "", Outside | Waits, FnCmdList, "|names of all commands in the log" },
    { "mdilist", "", Outside | Waits, FnMdiList, "|MDI names of all commands in the log" },
    { "cmd", CheckCommand, Outside | Waits | Moves, FnCmd, "name [, values]|runs a command", ByCommand<false> },
    { "mdi", CheckCommand, Outside | Waits | Moves, FnMdi, "name [, values]|runs a command by its MDI name", ByCommand<true> },
    { "startfn", "t", Outside | Waits | Moves, FnStartFile, "file|starts a program file" },
    { "startcode", "t", Outside | Waits | Moves, FnStartCode, "text|starts G-code" },
    { "py", "t", Outside | Waits, FnPython, "code|runs Python and waits" },
    { "pythr", "t", Outside, FnPythonThread, "code|runs Python beside all else" },

    // Machine and devices
    { "start", "", Outside | Waits | Moves, [] (Call& c) { return Truth (c.services.Start()); }, "|starts the program, or goes on after a pause" },
    { "stop", "", Outside, [] (Call& c) { return Truth (c.services.Stop()); }, "|stops it", Always },
    { "pause", "n", Outside | Moves, FnPause, "on|1 pauses, 0 goes on", IfNotZero },
    { "out", "nn", Outside, FnOut, "output, on|switches an output" },
    { "outpwm", CheckNoOutPwm, Outside, [] (Call&) { return 0.0; }, "|not available" },
    { "jog", CheckJog, Outside | Moves, FnJog, "mode, x, y, z [, a, b, c, u, v, w]|moves while it is asked to", IfLetGo },
    { "usb", "tt+", Outside, FnUsb, "device, command, value, ...|sends a command to a pendant or USB device" },

    // MIDI
    { "midi_noteOn", "nnn", Outside, FnMidiNoteOn, "channel, note, velocity|plays a note" },
    { "midi_noteOff", CheckNoteOff, Outside, FnMidiNoteOff, "channel, note [, velocity]|ends it" },
    { "midi_ctrl", "nnn.", Outside, FnMidiController, "channel, controller, value|sets a controller" },
    { "midi_prog", "nn.", Outside, FnMidiProgram, "channel, program|chooses an instrument" },
    { "midiin_channel", ".", Outside, [] (Call& c) { return double (c.services.GetMidiInChannel()); }, "|channel of the last message received" },
    { "midiin_prog", ".", Outside, [] (Call& c) { return double (c.services.GetMidiInProgram()); }, "|last program received" },
    { "midiin_note", "n.", Outside, [] (Call& c) { return double (c.services.GetMidiInNote (c.Integer (0))); }, "note|velocity while the key is held, else 0" },
    { "midiin_ctrl", "n.", Outside, [] (Call& c) { return double (c.services.GetMidiInController (c.Integer (0))); }, "controller|last value of a controller" },

    // Camera
    { "cam_grab", "", Pure, [] (Call& c) { return Truth (c.services.GrabCamera()); }, "|takes a picture with the camera" },
    { "cam_color", "nn", Pure, [] (Call& c) { return double (c.services.GetCameraColour (c.Integer (0), c.Integer (1))); }, "x, y|colour of one of its pixels" },
    { "cam_rect", "nnnn", Pure, FnCameraRect, "x, y, width, height|a frame in the camera picture" },
};
// clang-format on

const Row* FindRow (const std::string& name)
{
    // Built once, at the first lookup; the language makes this initialisation safe when several
    // threads come at the same time. The pointers stay valid because rows is a constant array that
    // lives as long as the program.
    static const auto byName = []
    {
        std::unordered_map<std::string, const Row*> map;
        // Keys are in lower case, and so is the name that is looked up, so "MIDI_NOTEON" finds
        // "midi_noteOn". Two rows whose names differ only in case would share one key, and the
        // later would win.
        for (const auto& row : rows)
            map[toLowerCopy (row.name)] = &row;
        return map;
    }();
    const auto found = byName.find (toLowerCopy (name));
    return found != byName.end() ? found->second : nullptr;
}
}

// A name without a row gives false, and that includes "if", "for" and "exec".
bool FunctionWaits (const std::string& name)
{
    const Row* row = FindRow (name);
    return row != nullptr && (row->effect & Waits) != 0;
}

// Looks at the arguments without checking their count or kind first, so a function used for
// "stops" must cope with an empty list. An unknown name and a row without such a function give
// false.
bool FunctionStops (const std::string& name, const std::vector<Value>& args, ExprServices& services)
{
    const Row* row = FindRow (name);
    return row != nullptr && row->stops != nullptr && row->stops (args, services);
}

// Doesn't return, so a body can rely on what the checks before it have established. The name is
// the spelling of the table, not that of the text. EvaluateTerm turns the exception into the error
// text.
void FunctionCall::Fail (const std::string& text) const
{
    throw ErrorException (std::string ("Function '") + name + "' " + text);
}

// The index counts from 0, the message from 1: index 1 is reported as parameter 2.
void FunctionCall::ExpectNumber (size_t index) const
{
    if (IsText (index))
        Fail ("expects 'Value' parameter " + std::to_string (index + 1) + ".");
}

// For arguments of a list without fixed places; the message therefore gives no position.
void FunctionCall::ExpectNumberInList (size_t index) const
{
    if (IsText (index))
        Fail ("expects 'Value' parameter.");
}

void FunctionCall::ExpectText (size_t index) const
{
    if (! IsText (index))
        Fail ("expects 'String' parameter " + std::to_string (index + 1) + ".");
}

/** What may start or stop the machine, in a text that is evaluated again and again. */
static double CallRepeated (RepeatedText& text, const Row& row, FunctionCall& call, std::vector<Value>& args)
{
    // Decided anew for each call from its actual arguments, since the same function can both stop
    // and start: pause with 1 may stop, with 0 it doesn't.
    const bool stops = row.stops != nullptr && row.stops (args, call.services);
    // During a silence only calls that may stop the machine go on; the others give 0 without
    // running the body.
    if (text.GetSilence() != nullptr && ! stops)
        return 0.0;
    // Must come after the silence check, which holds for these two as well, and before MayCall,
    // which isn't asked about them.
    if (row.body == FnJog || row.body == FnPause)
        return row.body (call); // these two have rules of their own for repeated texts
    // Builds a key from the table's name and the arguments, so other arguments make another key:
    // cmd with "x" and 2 gives "cmd,x,2.000000". Numbers that differ only after the sixth decimal
    // give the same key.
    std::string asked = row.name;
    for (const auto& arg : args)
        asked += "," + (arg.kind == Value::String ? arg.text : std::to_string (arg.number));
    // Asked before the decision below and also for a call that may stop, which then runs whatever
    // the answer is.
    const bool mayCall = text.MayCall (asked);
    // The key is complete by now, so the added 1 doesn't become part of it. Only cmd and mdi with
    // nothing but a name can get here with a true "stops", as jog and pause have left above.
    if (stops && args.size() == 1 && (! mayCall || text.GoesByClock()))
        args.push_back ({Value::Number, 1.0, {}}); // without a value it would take back a stop that is in force
    return mayCall || stops ? row.body (call) : 0.0;
}

// textResult must point to a string even for functions that give no text, because it is
// dereferenced for each call that has a row.
double CallFunction (FunctionTerm&, Scope& scope, const std::string& name, std::vector<Value>& args, std::string* textResult)
{
    const Row* row = FindRow (name);
    if (row == nullptr)
        throw ErrorException ("Unknown function '" + name + "'.");
    // Done before the checks and before the dry run is left, so a call that fails or does nothing
    // leaves no older text behind: url in a dry run gives 0 and an empty text.
    if ((row->effect & ClearsText) != 0)
        textResult->clear();

    // Stands in when the scope has no services, so that Pure functions which ask for units or
    // positions still get an answer. One object serves all calls.
    static ExprServices nothing;
    ExprServices* services = scope.GetServices();
    FunctionCall call{row->name, args, scope, services != nullptr ? *services : nothing, *textResult};

    // Comes before the way out for dry runs, so wrong arguments are reported there too.
    if (row->arguments.check != nullptr)
        row->arguments.check (call);
    else
        CheckLetters (call, row->arguments.letters);

    if ((row->effect & Outside) != 0 && (scope.IsDry() || services == nullptr))
        return 0.0;
    auto* text = RepeatedText::Current();
    // Only the Moves bit leads to CallRepeated. "stop" doesn't have it and so runs its body
    // directly, in a repeated text as in any other.
    return text != nullptr && (row->effect & Moves) != 0 ? CallRepeated (*text, *row, call, args) : row->body (call);
}

std::vector<FunctionHelp> GetFunctionHelp()
{
    // These three have no row: they choose themselves which of their arguments are evaluated (FunctionTerm.cpp).
    std::vector<FunctionHelp> list = {
        {"if", "condition, then [, else]", "evaluates the second when the condition is not 0, else the third"},
        {"for", "start, condition, step, body", "evaluates body and step as long as the condition is 1 or more, at most 99 times"},
        {"exec", "x, ...", "evaluates one after the other; gives the last"}};
    // The rows follow the three special forms in the order of the table, so its grouping shows in
    // the list.
    for (const auto& row : rows)
    {
        const std::string help = row.help;
        // Splits at the first bar: "y, x|angle of the point" gives "y, x" and the meaning, and
        // "|no value" gives empty arguments. Each help text needs a bar; without one, find gives
        // npos, npos + 1 is 0, and both parts would be the whole text.
        const size_t bar = help.find ('|');
        list.push_back ({row.name, help.substr (0, bar), help.substr (bar + 1)});
    }
    return list;
}

} // namespace ExpressionUtils
} // namespace Kestrovan
