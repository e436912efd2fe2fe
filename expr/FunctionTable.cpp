#include "expr/Functions.h"

#include "core/StringUtils.h"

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
    Arguments (const char* l) : letters (l) {}
    Arguments (Check c) : check (c) {}

    const char* letters = nullptr;
    Check check = nullptr;
};

enum Effect
{
    Pure = 0,
    /** Changes or asks something outside the language: in a dry run it does nothing and gives 0. */
    Outside = 1,
    /** Empties the text result before anything else. */
    ClearsText = 2
};

struct Row
{
    const char* name;
    Arguments arguments;
    int effect;
    FunctionBody body;
};

void CheckLetters (const Call& call, const char* letters)
{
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

    if (! optional && tail == 0 && call.Count() != known)
        call.Fail ("expects " + std::to_string (known) + " parameters.");
    if (call.Count() < required)
        call.Fail ("expects " + std::to_string (required) + " or more parameters.");
    if (tail == 0 && call.Count() > known)
        call.Fail ("expects " + std::to_string (known) + " or less parameters.");

    const char* letter = letters;
    for (size_t i = 0; i < call.Count(); ++i)
    {
        while (*letter == '[')
            ++letter;
        if (*letter == '.')
            break;
        if (*letter == '+')
        {
            call.ExpectNumberInList (i);
            continue;
        }
        if (*letter == 'n')
            call.ExpectNumber (i);
        else if (*letter == 't')
            call.ExpectText (i);
        ++letter;
    }
}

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
    CheckLetters (call, call.Count() == 2 ? "t[aaa" : "t[nnn");
}

void CheckJog (const Call& call)
{
    if (call.Count() != 4 && call.Count() != 10)
        call.Fail ("expects 4 or 10 parameters.");
    for (size_t i = 1; i < call.Count(); ++i)
        call.ExpectNumberInList (i);
    call.ExpectNumber (0);
}

// The velocity is read only when it is the last argument.
void CheckNoteOff (const Call& call)
{
    CheckLetters (call, call.Count() == 3 ? "nnn" : "nn.");
}

void CheckNoOutPwm (const Call& call)
{
    call.Fail (call.Count() == 2 ? "expects 3 parameters." : "expects 2 parameters.");
}

double Truth (bool value)
{
    return value ? 1.0 : 0.0;
}
bool IsTrue (double value)
{
    return std::abs (value) >= 1e-13;
}
bool IsEqual (double a, double b)
{
    return a == b || std::abs (b - a) < 1e-13;
}

// clang-format off
    const Row rows[] = {
        // Values and defaults
        { "exists", CheckExists, Pure, [] (Call& c) { return Truth (std::isfinite (c.Number (0))); } },
        { "notexists", CheckExists, Pure, [] (Call& c) { return Truth (! std::isfinite (c.Number (0))); } },
        { "nop", "", Pure, [] (Call&) { return 0.0; } },
        { "nan", "", Pure, [] (Call&) { return std::numeric_limits<double>::quiet_NaN(); } },
        { "defnz", "aa.", Pure, FnDefNotZero },
        { "def", "aa.", Pure, FnDef },

        // Mathematics
        { "abs", "n", Pure, [] (Call& c) { return std::abs (c.Number (0)); } },
        { "sqrt", "n", Pure, [] (Call& c) { return std::sqrt (c.Number (0)); } },
        { "sqr", "n", Pure, [] (Call& c) { return c.Number (0) * c.Number (0); } },
        { "sin", "n", Pure, [] (Call& c) { return std::sin (c.Number (0)); } },
        { "cos", "n", Pure, [] (Call& c) { return std::cos (c.Number (0)); } },
        { "tan", "n", Pure, [] (Call& c) { return std::tan (c.Number (0)); } },
        { "asin", "n", Pure, [] (Call& c) { return std::asin (c.Number (0)); } },
        { "acos", "n", Pure, [] (Call& c) { return std::acos (c.Number (0)); } },
        { "atan", "n", Pure, [] (Call& c) { return std::atan (c.Number (0)); } },
        { "atan2", "nn", Pure, [] (Call& c) { return std::atan2 (c.Number (0), c.Number (1)); } },
        { "pi", "", Pure, [] (Call&) { return juce::MathConstants<double>::pi; } },
        { "rad2deg", "n", Pure, [] (Call& c) { return 180.0 * c.Number (0) / juce::MathConstants<double>::pi; } },
        { "deg2rad", "n", Pure, [] (Call& c) { return juce::MathConstants<double>::pi * c.Number (0) / 180.0; } },
        { "e", "", Pure, [] (Call&) { return juce::MathConstants<double>::euler; } },
        { "pow", "nn", Pure, [] (Call& c) { return std::pow (c.Number (0), c.Number (1)); } },
        { "exp", "n", Pure, [] (Call& c) { return std::exp (c.Number (0)); } },
        { "exp10", "n", Pure, [] (Call& c) { return std::pow (10.0, c.Number (0)); } },
        { "exp2", "n", Pure, [] (Call& c) { return std::exp2 (c.Number (0)); } },
        { "log", "n", Pure, FnLog },
        { "log10", "n", Pure, FnLog10 },
        { "log2", "n", Pure, FnLog2 },
        { "rand", "[nn", Pure, FnRand },
        { "inc", "nnn", Pure, FnInc },
        { "dec", "nnn", Pure, FnDec },
        { "min", "n+", Pure, FnMin },
        { "max", "n+", Pure, FnMax },

        // Date and time
        { "date", "t", Pure, FnDate },
        { "datetime", "", Pure, FnDateTime },
        { "year", "n", Pure, FnYear },
        { "month", "n", Pure, FnMonth },
        { "day", "n", Pure, FnDay },
        { "hour", "n", Pure, FnHour },
        { "minute", "n", Pure, FnMinute },
        { "second", "n", Pure, FnSecond },
        { "millisec", "n", Pure, FnMillisecond },

        // Numbers from text, rounding, dead bands
        { "hex", "t", Pure, FnHex },
        { "bin", "t", Pure, FnBin },
        { "chr", "t", Pure, FnChr },
        { "round", "n[n", Pure, FnRound },
        { "roundup", "n", Pure, FnRoundUp },
        { "floor", "n", Pure, FnFloor },
        { "ceil", "n", Pure, FnCeil },
        { "trunc", "n", Pure, FnTrunc },
        { "centerex", "nnnn", Pure, FnCenterEx },
        { "center", "nn", Pure, FnCenter },

        // Bits of unsigned 32-bit numbers; a shift to the left gives the complement of the shifted number
        { "not", "n", Pure, [] (Call& c) { return double (~c.Unsigned (0)); } },
        { "and", "n+", Pure, FnAnd },
        { "or", "n+", Pure, FnOr },
        { "xor", "n+", Pure, FnXor },
        { "nand", "n+", Pure, FnNand },
        { "nor", "n+", Pure, FnNor },
        { "xnor", "n+", Pure, FnXnor },
        { "shl", "nn", Pure, [] (Call& c) { return double (~(c.Unsigned (0) << (c.Integer (1) & 31))); } },
        { "shr", "nn", Pure, [] (Call& c) { return double (c.Unsigned (0) >> (c.Integer (1) & 31)); } },

        // Logic and comparisons
        { "lnot", "n", Pure, [] (Call& c) { return Truth (std::abs (c.Number (0)) < 1e-13); } },
        { "land", "nn", Pure, [] (Call& c) { return Truth (IsTrue (c.Number (0)) && IsTrue (c.Number (1))); } },
        { "lor", "nn", Pure, [] (Call& c) { return Truth (IsTrue (c.Number (0)) || IsTrue (c.Number (1))); } },
        { "lxor", "nn", Pure, [] (Call& c) { return Truth (IsTrue (c.Number (0)) != IsTrue (c.Number (1))); } },
        { "lnand", "nn", Pure, [] (Call& c) { return Truth (! (IsTrue (c.Number (0)) && IsTrue (c.Number (1)))); } },
        { "lnor", "nn", Pure, [] (Call& c) { return Truth (! (IsTrue (c.Number (0)) || IsTrue (c.Number (1)))); } },
        { "lxnor", "nn", Pure, [] (Call& c) { return Truth (IsTrue (c.Number (0)) == IsTrue (c.Number (1))); } },
        { "eq", "nn", Pure, [] (Call& c) { return Truth (IsEqual (c.Number (0), c.Number (1))); } },
        { "ne", "nn", Pure, [] (Call& c) { return Truth (! IsEqual (c.Number (0), c.Number (1))); } },
        { "gt", "nn", Pure, [] (Call& c) { return Truth (c.Number (0) > c.Number (1)); } },
        { "lt", "nn", Pure, [] (Call& c) { return Truth (c.Number (0) < c.Number (1)); } },
        { "ge", "nn", Pure, [] (Call& c) { return Truth (c.Number (0) >= c.Number (1)); } },
        { "le", "nn", Pure, [] (Call& c) { return Truth (c.Number (0) <= c.Number (1)); } },

        { "sleep", "n", Outside, FnSleep },

        // Colours, and data that gives a text
        { "rgb2hue", "n", Pure, FnRgbHue },
        { "rgb2sat", "n", Pure, FnRgbSaturation },
        { "rgb2lum", "n", Pure, FnRgbBrightness },
        { "rubik", "t[t", ClearsText, FnRubik },
        { "url", "t[t", Outside | ClearsText, FnUrl },
        { "sha256", "t", ClearsText, FnSha256 },
        { "sha256_f", "t", ClearsText, FnSha256File },
        { "md5", "t", ClearsText, FnMd5 },
        { "md5_f", "t", ClearsText, FnMd5File },
        { "crc16", "t", ClearsText, FnCrc16 },
        { "crc32", "t", ClearsText, FnCrc32 },

        // Sound
        { "beep", "nnn", Outside | ClearsText, FnBeep },
        { "siren", "nnn", Outside | ClearsText, FnSiren },
        { "sound_load", "nt", Outside, FnSoundLoad },
        { "sound_unload", "n", Outside, FnSoundUnload },
        { "sound_play", "n", Outside, FnSoundPlay },
        { "sound_stop", "n", Outside, FnSoundStop },
        { "sound_isplaying", "n", Outside, FnSoundIsPlaying },

        // Units and parameters
        { "tomachine", "nn", Pure, FnToMachine },
        { "towork", "nn", Pure, FnToWork },
        { "mmtounit", "n", Pure, FnMmToUnit },
        { "unittomm", "n", Pure, FnUnitToMm },
        { "mmtosetunit", "n", Pure, FnMmToSetUnit },
        { "setunittomm", "n", Pure, FnSetUnitToMm },
        { "setunit", "nn", Pure, [] (Call& c) { return c.Number (c.services.IsDisplayInch() ? 1 : 0); } },

        // Text for the user
        { "print", ".", Outside, FnPrint },
        { "clear", "", Outside, FnClear },
        { "msg", ".", Outside, FnMsg },
        { "status", ".", Outside, FnStatus },

        { "getparam", "t", Pure, [] (Call& c) { return c.scope.GetValue (c.Text (0)); } },
        { "setparam", "tn", Pure, FnSetParam },

        // Commands, programs, Python
        { "cmdlist", "", Outside, FnCmdList },
        { "mdilist", "", Outside, FnMdiList },
        { "cmd", CheckCommand, Outside, FnCmd },
        { "mdi", CheckCommand, Outside, FnMdi },
        { "startfn", "t", Outside, FnStartFile },
        { "startcode", "t", Outside, FnStartCode },
        { "py", "t", Outside, FnPython },
        { "pythr", "t", Outside, FnPythonThread },

        // Machine and devices
        { "start", "", Outside, [] (Call& c) { return Truth (c.services.Start()); } },
        { "stop", "", Outside, [] (Call& c) { return Truth (c.services.Stop()); } },
        { "pause", "n", Outside, FnPause },
        { "out", "nn", Outside, FnOut },
        { "outpwm", CheckNoOutPwm, Outside, [] (Call&) { return 0.0; } },
        { "jog", CheckJog, Outside, FnJog },
        { "usb", "tt+", Outside, FnUsb },

        // MIDI
        { "midi_noteOn", "nnn", Outside, FnMidiNoteOn },
        { "midi_noteOff", CheckNoteOff, Outside, FnMidiNoteOff },
        { "midi_ctrl", "nnn.", Outside, FnMidiController },
        { "midi_prog", "nn.", Outside, FnMidiProgram },
        { "midiin_channel", ".", Outside, [] (Call& c) { return double (c.services.GetMidiInChannel()); } },
        { "midiin_prog", ".", Outside, [] (Call& c) { return double (c.services.GetMidiInProgram()); } },
        { "midiin_note", "n.", Outside, [] (Call& c) { return double (c.services.GetMidiInNote (c.Integer (0))); } },
        { "midiin_ctrl", "n.", Outside, [] (Call& c) { return double (c.services.GetMidiInController (c.Integer (0))); } },

        // Camera
        { "cam_grab", "", Pure, [] (Call& c) { return Truth (c.services.GrabCamera()); } },
        { "cam_color", "nn", Pure, [] (Call& c) { return double (c.services.GetCameraColour (c.Integer (0), c.Integer (1))); } },
        { "cam_rect", "nnnn", Pure, FnCameraRect },
    };
// clang-format on

const Row* FindRow (const std::string& name)
{
    static const auto byName = []
    {
        std::unordered_map<std::string, const Row*> map;
        for (const auto& row : rows)
            map[toLowerCopy (row.name)] = &row;
        return map;
    }();
    const auto found = byName.find (toLowerCopy (name));
    return found != byName.end() ? found->second : nullptr;
}
}

void FunctionCall::Fail (const std::string& text) const
{
    throw ErrorException (std::string ("Function '") + name + "' " + text);
}

void FunctionCall::ExpectNumber (size_t index) const
{
    if (IsText (index))
        Fail ("expects 'Value' parameter " + std::to_string (index + 1) + ".");
}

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

double CallFunction (FunctionTerm&, Scope& scope, const std::string& name, std::vector<Value>& args, std::string* textResult)
{
    const Row* row = FindRow (name);
    if (row == nullptr)
        throw ErrorException ("Unknown function '" + name + "'.");
    if ((row->effect & ClearsText) != 0)
        textResult->clear();

    static ExprServices nothing;
    ExprServices* services = scope.GetServices();
    FunctionCall call{row->name, args, scope, services != nullptr ? *services : nothing, *textResult};

    if (row->arguments.check != nullptr)
        row->arguments.check (call);
    else
        CheckLetters (call, row->arguments.letters);

    if ((row->effect & Outside) != 0 && (scope.IsDry() || services == nullptr))
        return 0.0;
    return row->body (call);
}

std::vector<std::string> GetFunctionNames()
{
    std::vector<std::string> names;
    for (const auto& row : rows)
        names.push_back (row.name);
    return names;
}

} // namespace ExpressionUtils
} // namespace Kestrovan
