/*
 * Translates lines of text into API calls and their results into reply text. A table holds a row
 * for each word or family of words; small adapters such as call, numbered and withText give
 * operations of different signatures one common form. An index built from the table on first use
 * finds the word of a request. runTextCommand then runs it with its argument, and formatReply
 * turns the result into text for the pipe or the terminal. The pipe server also asks here whether
 * a request only stops the machine and whether it may have further lines.
 */
#include "automation/pipe/TextCommands.h"

#include "app/commands/CommandIds.h"
#include "automation/api/Frame.h"
#include "automation/api/Operations.h"
#include "core/NumberText.h"
#include "core/TextConvert.h"
#include "expr/Evaluator.h"
#include "expr/ExprServices.h"
#include "expr/Parser.h"

#include <poll.h>
#include <unistd.h>

namespace
{
// Stands for a failed parameter request; formatReply writes it as "NAN".
constexpr double noNumber = std::numeric_limits<double>::quiet_NaN();
// The place of a letter is the index of its axis, 0 for x to 8 for w. It serves both as suffixes
// in the table and as labels in position.
constexpr const char* axes = "xyzabcuvw";

using Run = std::function<TextReply (int index, const juce::String& argument)>;

// Describes one word, or a family of words that differ in their last character. With the defaults,
// a word never counts as a stop and takes a single line.
struct Row
{
    const char* word;     // ends with a space when an argument follows
    const char* suffixes; // one word for each of these characters; the operation gets its index
    Run run;
    bool (*onlyStops) (const juce::String& argument) = nullptr;
    bool keepsLines = false;
};

// ---- What operations take and give ----

template <typename Result>
Run call (Result (*operation)())
{
    // The result type of the operation decides the format of the reply: a bool becomes "1" or "0",
    // a double gets decimals.
    return [operation] (int, const juce::String&) { return TextReply (operation()); };
}

template <typename Result>
Run numbered (Result (*operation) (int))
{
    return [operation] (int index, const juce::String&) { return TextReply (operation (index)); };
}

template <typename Result>
Run withText (Result (*operation) (const wchar_t*))
{
    // The wide text is a temporary that lives until the operation has returned, so an operation
    // that goes on working later needs its own copy.
    return [operation] (int, const juce::String& argument) { return TextReply (operation (toWide (argument).c_str())); };
}

// Fixes the argument in advance, so that one operation serves two words, such as pause_enable and
// pause_disable.
Run switched (bool (*operation) (bool), bool on)
{
    return [operation, on] (int, const juce::String&) { return TextReply (operation (on)); };
}

// Gives "1" for a fault and "0" for a pass. The line number that the test returns is lost: 12 and
// -1 both become "1".
Run isFaulty (int (*test) (const wchar_t*))
{
    return [test] (int, const juce::String& argument) { return TextReply (test (toWide (argument).c_str()) != 0); };
}

// HexNumber is a type of its own only so that formatReply can tell it from a plain int.
Run hex (int (*operation)())
{
    return [operation] (int, const juce::String&) { return TextReply (HexNumber{operation()}); };
}

// Picks one bit. With a value of 5, input3 has index 2 and gives 5 >> 2 & 1 = 1, while input2
// gives 0. Words without suffixes have index 0 and name their bit through first, as joga1 does
// with 9.
Run bit (int (*operation)(), int first = 0)
{
    return [operation, first] (int index, const juce::String&) { return TextReply (operation() >> (first + index) & 1); };
}

// For texts that stay with the library: they are copied and not freed, unlike those that go
// through takeText. Null becomes an empty reply.
Run libraryText (const char* (*operation)())
{
    return [operation] (int, const juce::String&)
    {
        const char* text = operation();
        return TextReply (text != nullptr ? juceStringFromStdString (text) : juce::String());
    };
}

// Takes over a text that the API made for its caller: it is copied first, then freed. Null and an
// empty text both give "<empty>", so the client still gets an answer it can read.
TextReply takeText (char* text)
{
    const auto copy = text != nullptr ? juceStringFromStdString (text) : juce::String();
    API_FreeString (text);
    return copy.isNotEmpty() ? copy : juce::String ("<empty>");
}

bool isInteger (const juce::String& text, int& number)
{
    return wstringToInt (toWide (text), &number);
}
bool isNumber (const juce::String& text, double& number)
{
    return wstringToDouble (toWide (text), &number);
}

Run textOf (char* (*operation) (int) )
{
    return [operation] (int, const juce::String& argument)
    {
        int number = 0;
        // An argument that is no integer gives "<empty>" and the operation isn't called.
        return takeText (isInteger (argument, number) ? operation (number) : nullptr);
    };
}

Run withId (bool (*operation) (int))
{
    return [operation] (int, const juce::String& argument)
    {
        int id = 0;
        // The reply is "0" both for an argument that is no integer and for an operation that
        // returns false.
        return TextReply (isInteger (argument, id) && operation (id));
    };
}

using Position9 = bool (*) (double*, double*, double*, double*, double*, double*, double*, double*, double*);

// Replies with nine lines, from "X: " to "W: ", each with its value. The whole is one text, so the
// length limit for texts in formatReply applies to it, not the one for numbers.
Run position (Position9 operation)
{
    return [operation] (int, const juce::String&)
    {
        double p[9];
        const bool known = operation (&p[0], &p[1], &p[2], &p[3], &p[4], &p[5], &p[6], &p[7], &p[8]);
        juce::StringArray lines;
        for (int axis = 0; axis < 9; ++axis)
        {
            // known is tested first because the operation may have left p unset when it failed.
            // Values that aren't finite can't go through the fixed format and are written by
            // to_string.
            const std::string value = ! known                   ? "NAN"
                                      : std::isfinite (p[axis]) ? formatFixed (p[axis], 6, false)
                                                                : std::to_string (p[axis]);
            lines.add (juce::String::charToString (juce::juce_wchar (axes[axis])).toUpperCase() + ": " + value);
        }
        return TextReply (lines.joinIntoString ("\n"));
    };
}

// ---- Words with more than one step ----

juce::StringArray split (const juce::String& text, const char* separator)
{
    // Empty parts are kept: "5||1" has three. An empty text has no parts at all, but StringArray
    // gives an empty string for an index beyond its end, so callers may read parts[0] without
    // asking for the size.
    return juce::StringArray::fromTokens (text, separator, "");
}

// Reads a parameter with "name" and sets it with "name=value". A set that works replies with the
// new value. An empty name, a second "=" or a refused set gives "NAN".
TextReply parameter (int, const juce::String& argument)
{
    const auto parts = split (argument, "=");
    const auto name = toWide (parts[0].trim());
    if (name.empty() || parts.size() > 2)
        return noNumber;
    if (parts.size() == 1)
        return API_GetParamW (name.c_str());
    const double value = parts[1].getDoubleValue();
    return API_SetParamW (name.c_str(), value) ? value : noNumber;
}

TextReply progress (int, const juce::String& argument)
{
    double value = 0;
    // A text that doesn't parse gives "0" and leaves the progress as it was.
    return parseDoubleStrict (argument, &value) && API_SetProgress (value);
}

TextReply runWithText (int, const juce::String& argument)
{
    const auto parts = split (argument, "|");
    int id = 0;
    // The text itself can't contain "|": "5|a|b" has three parts and is refused before the command
    // runs.
    return parts.size() == 2 && isInteger (parts[0], id) && API_CmdExecStrW (id, toWide (parts[1]).c_str());
}

TextReply runWithValue (int, const juce::String& argument)
{
    const auto parts = split (argument, "|");
    int id = 0;
    double value = 0;
    // Both parts must convert before the command runs, so a bad value can't start it with 0.
    return parts.size() == 2 && isInteger (parts[0], id) && isNumber (parts[1], value) && API_CmdExecVal (id, value);
}

TextReply runWithIndex (int, const juce::String& argument)
{
    const auto parts = split (argument, "|");
    int id = 0, index = 0;
    double value = 0;
    // Takes id, index and value in this order: "12|3|0.5" runs command 12 with index 3 and value
    // 0.5.
    return parts.size() == 3 && isInteger (parts[0], id) && isInteger (parts[1], index) && isNumber (parts[2], value) &&
           API_CmdExecIntVal (id, index, value);
}

TextReply exitApplication (int, const juce::String&)
{
    API_Exit();
    // An empty reply is the one kind for which nothing is sent or printed.
    return {};
}

TextReply fileName (int, const juce::String&)
{
    return takeText (API_GetFn());
}

// ---- What only stops the machine, or releases it ----

bool always (const juce::String&)
{
    return true;
}

// Looks only at the id before the first "|", so it fits all four cmdexec words, with or without
// further parts. Whether the other parts are valid shows only when the command runs.
bool isStopCommand (const juce::String& argument)
{
    int id = 0;
    return isInteger (split (argument, "|")[0], id) && Command::mayStop (id);
}

bool isStopText (const juce::String& argument)
{
    // The evaluator is reached only when the application is up; before that, no expression counts
    // as a stop.
    return OperationFrame::isUp() &&
           Kestrovan::ExpressionUtils::OnlyStops (argument.toStdString(), *Globals().evaluator->GetServices());
}

// ---- The words ----

const std::vector<Row>& rows()
{
    // Names for the last two columns, so that the rows can be read without looking up Row.
    constexpr bool keepsLines = true;
    constexpr auto never = nullptr;
    // Built once and never changed: the index keeps references to its rows. A word that takes an
    // argument must end with a space here, or Find won't match it.
    static const std::vector<Row> table{
        // Application
        {"exit", "", exitApplication},
        {"isrunning", "", call (API_IsRunning)},
        {"version", "", libraryText (API_GetVersionString)},
        {"profname", "", libraryText (API_GetProfileNameString)},
        {"profpath", "", libraryText (API_GetProfilePathString)},
        {"description", "", libraryText (API_GetDescriptionString)},
        {"isvisible", "", call (API_IsVisible)},
        {"show", "", call (API_Show)},
        {"hide", "", call (API_Hide)},
        {"setprogress ", "", progress},
        {"setstatus ", "", withText (API_SetStatusW), never, keepsLines},
        {"msg ", "", withText (API_MsgAsyncW), never, keepsLines},
        {"print ", "", withText (API_PrintW), never, keepsLines},
        {"param ", "", parameter},
        {"evaluate ", "", withText (API_EvaluateW), isStopText, keepsLines},

        // States
        {"isuiready", "", call (API_IsUIReady)},
        {"iscontrollerready", "", call (API_IsControllerReady)},
        {"iscontrollerrunning", "", call (API_IsControllerRunning)},
        {"isprogramloaded", "", call (API_IsProgramLoaded)},
        {"isidle", "", call (API_IsIdle)},
        {"isestop", "", call (API_IsEStop)},
        {"isstop", "", call (API_IsStop)},
        {"ispause", "", call (API_IsPause)},
        {"isprog", "", call (API_IsProg)},
        {"iscmd", "", call (API_IsCmd)},
        {"isjog", "", call (API_IsJog)},
        {"isestopenabled", "", call (API_IsEStopEnabled)},
        {"isstopenabled", "", call (API_IsStopEnabled)},
        {"ispauseenabled", "", call (API_IsPauseEnabled)},
        {"isstartenabled", "", call (API_IsStartEnabled)},
        {"isoutputenabled", "", call (API_IsOutputEnabled)},
        {"iscodeenabled", "", call (API_IsCodeEnabled)},
        {"iscodeexenabled", "", call (API_IsCodeExEnabled)},
        {"isopenenabled", "", call (API_IsOpenEnabled)},
        {"iscloseenabled", "", call (API_IsCloseEnabled)},

        // Machine and commands
        {"estop", "", call (API_EStopToggle), always},
        {"estop_enable", "", switched (API_EStop, true), always},
        {"estop_disable", "", switched (API_EStop, false), always},
        {"stop", "", call (API_Stop), always},
        {"pause", "", call (API_PauseToggle), always},
        {"pause_enable", "", switched (API_Pause, true), always},
        {"pause_disable", "", switched (API_Pause, false), always},
        {"start", "", call (API_Start)},
        {"open", "", call (API_Open)},
        {"close", "", call (API_Close)},
        {"getcmdcount", "", call (API_GetCmdCount)},
        {"getcmdid ", "", withText (API_GetCmdIdW)},
        {"getcmdidmdi ", "", withText (API_GetCmdIdFromMdiW)},
        {"iscmdenabled ", "", withId (API_IsCmdEnabled)},
        {"iscmdchecked ", "", withId (API_IsCmdChecked)},
        {"getcmdname ", "", textOf (API_GetCmdName)},
        {"getcmddispname ", "", textOf (API_GetCmdDisplayName)},
        {"getcmddispnamepath ", "", textOf (API_GetCmdDisplayNameWithPath)},
        {"cmdexec ", "", withId (API_CmdExec), isStopCommand},
        {"cmdexecstr ", "", runWithText, isStopCommand, keepsLines},
        {"cmdexecval ", "", runWithValue, isStopCommand},
        {"cmdexecintval ", "", runWithIndex, isStopCommand},

        // Programs
        {"openfile ", "", withText (API_OpenFnW)},
        {"opencode ", "", withText (API_OpenCodeW), never, keepsLines},
        {"testfile ", "", isFaulty (API_TestFnW)},
        {"testcode ", "", isFaulty (API_TestCodeW), never, keepsLines},
        {"startfile ", "", withText (API_StartFnW)},
        {"startcode ", "", withText (API_StartCodeW), never, keepsLines},
        {"filename", "", fileName},
        {"linecount", "", call (API_GetLineCount)},
        {"line ", "", textOf (API_GetLine)},
        {"linenum", "", call (API_GetLineNum)},

        // Controller
        {"isinitialized", "", call (API_InfoIsInitialized)},
        {"serial", "", call (API_InfoSerial)},
        {"hwversion", "", call (API_InfoHWVersion)},
        {"swversion", "", call (API_InfoSWVersion)},
        {"versionvalid", "", call (API_InfoIsVersionValid)},
        {"poswork", "", position (API_InfoWorkPosition9)},
        {"poswork", axes, numbered (API_InfoWorkPosition)},
        {"posmotor", "", position (API_InfoMotorPosition9)},
        {"posmotor", axes, numbered (API_InfoMotorPosition)},
        {"posworkunits", "", position (API_InfoWorkUnitsPosition9)},
        {"posworkunits", axes, numbered (API_InfoWorkUnitsPosition)},
        {"posmotorunits", "", position (API_InfoMotorUnitsPosition9)},
        {"posmotorunits", axes, numbered (API_InfoMotorUnitsPosition)},
        {"speed", "", call (API_InfoSpeed)},
        {"accel", "", call (API_InfoAcceleration)},
        {"spindle", "", call (API_InfoSpindle)},
        {"spindle_idx", "", call (API_InfoSpindleIdx)},
        {"spindle_enc", "", call (API_InfoSpindleEnc)},
        {"spindle_set", "", call (API_InfoSpindleSet)},
        {"speed_ovrden", "", call (API_InfoSpeedOverrideEnabled)},
        {"spindle_ovrden", "", call (API_InfoSpindleOverrideEnabled)},
        {"inputhex", "", hex (API_InfoInput)},
        {"input", "", call (API_InfoInput)},
        {"input", "12345678", bit (API_InfoInput)},
        {"joghex", "", hex (API_InfoJog)},
        {"jog", "", call (API_InfoJog)},
        {"jog", "12345678", bit (API_InfoJog)},
        {"joga1", "", bit (API_InfoJog, 9)},
        {"joga2", "", bit (API_InfoJog, 8)},
        {"jogs", "", bit (API_InfoJog, 10)},
        {"jogpot", "", call (API_InfoJogPot)},
        {"limithex", "", hex (API_InfoLimit)},
        {"limit", "", call (API_InfoLimit)},
        {"limit", "123456789", bit (API_InfoLimit)},
        {"outputhex", "", hex (API_InfoOutput)},
        {"output", "", call (API_InfoOutput)},
        {"output", "12345678", bit (API_InfoOutput)},
        {"outputfreq", "123", numbered (API_InfoOutputFreq)},
        {"outputduty", "12345678", numbered (API_InfoOutputDuty)},
        {"aux", "1234", numbered (API_InfoAux)},
        {"buffer", "", call (API_InfoBufferAvailable)},
        {"bufferutil", "", call (API_InfoBufferUtilization)},
    };
    return table;
}

// Makes one entry for each full word. "input" with the suffixes "12345678" becomes input1 to
// input8 with the indices 0 to 7, and "poswork" with the axes becomes posworkx to posworkw with 0
// to 8.
std::map<juce::String, TextWord> makeIndex()
{
    std::map<juce::String, TextWord> index;
    for (const auto& row : rows())
    {
        const juce::String word (row.word), suffixes (row.suffixes);
        // At least one pass, since a row without suffixes still needs its entry; substring then
        // gives an empty string and the word stays as it is.
        for (int i = 0; i < std::max (1, suffixes.length()); ++i)
            index[word + suffixes.substring (i, i + 1)] = {
                [&row, i] (const juce::String& argument) { return row.run (i, argument); }, row.onlyStops, row.keepsLines};
    }
    return index;
}
}

// Everything after the first space, without the quotation marks at both ends; further spaces stay.
// The request openfile "a b" gives a b. Without a space the argument is empty.
static juce::String argumentOf (const juce::String& request)
{
    return request.fromFirstOccurrenceOf (" ", false, false).trimCharactersAtStart ("\"").trimCharactersAtEnd ("\"");
}

// Returns null for an unknown word. The pointer stays valid because the index is never changed
// after it is built; reader and client threads can therefore look up words without a lock.
const TextWord* TextWord::Find (const juce::String& request)
{
    static const auto index = makeIndex();
    static const juce::String countWord = "getcmdcount"; // whatever follows it
    const auto found = index.find (request.startsWith (countWord) ? countWord
                                   : request.containsChar (' ')   ? request.upToFirstOccurrenceOf (" ", true, false)
                                                                  : request);
    return found != index.end() ? &found->second : nullptr;
}

// Asks whether the lines after this one may belong to it. The pipe server then holds the text back
// until another request comes or nothing has come for a while.
bool TextWord::KeepsLines (const juce::String& request)
{
    const auto* word = Find (request);
    return word != nullptr && word->keepsLines;
}

// A request for which this is true is answered on the thread that reads the pipe, ahead of those
// that wait. A word marked wrongly in the table would hold up the reading of later stops while it
// runs.
bool TextWord::OnlyStops (const juce::String& request)
{
    const auto* word = Find (request);
    return word != nullptr && word->onlyStops != nullptr && word->onlyStops (argumentOf (request));
}

// Runs one request on the calling thread and returns its result unformatted. Ignored requests give
// the empty alternative, so nobody gets an answer to them; an unknown word does get one,
// "<unknown>".
TextReply runTextCommand (const juce::String& request)
{
    // Options and the profile of a command line are no commands.
    if (request.isEmpty() || request.startsWithIgnoreCase ("/") || request.startsWithIgnoreCase ("-") ||
        request.startsWithIgnoreCase ("profile"))
        return {};
    const auto* word = TextWord::Find (request);
    if (word == nullptr)
        return juce::String ("<unknown>");
    return word->run (argumentOf (request));
}

// Cuts texts to 255 bytes everywhere, but numbers to 31 characters only for the pipe. Only a
// double can be that long: the longest int, -2147483648, has 11 characters.
std::string formatReply (const TextReply& reply, bool toPipe)
{
    constexpr size_t longestText = 255, longestNumber = 31;
    // Needs an operator for each type that a reply can hold, or std::visit doesn't compile.
    struct Format
    {
        // clang-format off
        std::string operator() (std::monostate) const { return {}; }
        std::string operator() (bool value) const { return value ? "1" : "0"; }
        std::string operator() (int value) const { return std::to_string (value); }
        // Eight digits with leading zeros: 10 becomes "0000000A".
        std::string operator() (HexNumber number) const { return juce::String::toHexString (number.value).toUpperCase().paddedLeft ('0', 8).toStdString(); }
        // Infinity is written as "NAN", too, so a client has only one special case to handle.
        std::string operator() (double value) const { return std::isfinite (value) ? formatFixed (value, 6, false) : "NAN"; }
        std::string operator() (const juce::String& text) const { return text.toStdString().substr (0, longestText); }
        // clang-format on
    };
    const auto text = std::visit (Format{}, reply);
    return toPipe && std::holds_alternative<double> (reply) ? text.substr (0, longestNumber) : text;
}

void CommandsCls::ExecuteTextCommand (const juce::String& text)
{
    const auto reply = runTextCommand (text);
    // Only the empty alternative prints nothing; an empty text still prints its line end.
    if (std::holds_alternative<std::monostate> (reply))
        return;
    // The terminal may be held (Ctrl+S). The reply is dropped then: waiting would also hold up a stop that comes next.
    const auto line = formatReply (reply, false) + "\n";
    pollfd terminal{STDOUT_FILENO, POLLOUT, 0};
    // The timeout of 0 makes poll return at once, and a terminal that can't take output now fails
    // the test.
    if (poll (&terminal, 1, 0) == 1 && (terminal.revents & POLLOUT) != 0) [[maybe_unused]]
        const auto written = write (STDOUT_FILENO, line.data(), line.size());
}
