/*
 * Reads and computes the functions that an expression may call, such as atan2[1, 2]. ReadFunction
 * finds the table row by its name, has ExecFuction read the arguments and run the row, and then
 * takes the closing bracket; all move one shared position through the line. Most rows compute from
 * their numbers alone, while others get the reader, for the modal state, the parameters or the raw
 * text in the brackets. For expr, ReadExpr puts parameter values into the text and hands it to the
 * evaluator, as a dry run unless FeedsMachine() is true.
 */
#include "core/Random.h"
#include "core/StringUtils.h"
#include "expr/Evaluator.h"
#include "expr/ExprServices.h"
#include "interpreter/read/Characters.h"
#include "interpreter/read/LineReader.h"
#include "interpreter/read/Numbers.h"
#include "settings/Settings.h"

#include <chrono>
#include <ctime>

namespace Interpreter
{

namespace
{

constexpr double degree = pi / 180.0;
constexpr double notANumber = std::numeric_limits<double>::quiet_NaN();

using Args = const double*;

// A row has either compute or run, and ExecFuction looks for run first. It asks refuse only before
// compute, so a row with run must check its arguments itself and report through failed.
struct Function
{
    const char* name;
    int arguments;
    double (*compute) (Args a);   // from the arguments alone, or null
    const char* domain = nullptr; // the name in the message when refuse is true
    bool (*refuse) (Args a) = nullptr;
    double (*run) (LineReaderCls& reader, Args a, int& failed) = nullptr; // what needs more than the arguments
    bool takesText = false;                                               // run reads itself what stands in the brackets
};

constexpr Function OfState (const char* name, int arguments, double (*run) (LineReaderCls& reader, Args a, int& failed))
{
    return {name, arguments, nullptr, nullptr, nullptr, run, false};
}

// The argument count of 1 has no effect on the reading, since takesText passes over
// ReadFunctionArguments.
constexpr Function OfText (const char* name, double (*run) (LineReaderCls& reader, Args, int& failed))
{
    return {name, 1, nullptr, nullptr, nullptr, run, true};
}

// Takes seconds since 1970 and answers in local time. NAN, infinities and sizes from 1e15 on fail
// the comparison and give NAN, so they don't reach the cast to time_t, which would be undefined
// for them. localtime_r can still return null for a year that doesn't fit.
double CalendarField (double seconds, int (*field) (const tm&))
{
    tm local{};
    const double whole = std::trunc (seconds);
    const time_t time = std::abs (whole) < 1e15 ? (time_t) whole : 0;
    return std::abs (whole) < 1e15 && localtime_r (&time, &local) != nullptr ? field (local) : notANumber;
}

// Whole seconds with the milliseconds as fraction, the form that year to millisec take apart: for
// 12.345, second sees 12 and millisec gives 345.
double Now()
{
    using namespace std::chrono;
    return (double) duration_cast<milliseconds> (system_clock::now().time_since_epoch()).count() / 1000.0;
}

// Keeps the low bits that fit the type and reads them with its sign: u8[300] gives 44 and s8[200]
// gives -56.
template <class Integer>
double CutTo (double value)
{
    return (double) (Integer) RoundToBits (value);
}

// The first byte becomes the highest: 1 and 2 give 258. For tos16 and tos32 the cast in the table
// reads the joined bits as signed, so 255 and 254 give 65534 and then -2.
uint32_t JoinBytes (Args bytes, int count)
{
    uint32_t joined = 0;
    for (int i = 0; i < count; i++)
        joined = joined << 8 | (RoundToBits (bytes[i]) & 0xFF);
    return joined;
}

// Works on 32 bits and gives the result without a sign: nand[1, 1] is 4294967294, not -2.
template <class Operation>
double Bits (Args a, Operation operation)
{
    return (double) (uint32_t) operation (RoundToBits (a[0]), RoundToBits (a[1]));
}

// Rounds away from zero, unlike ceil: 2.1 gives 3 and -2.1 gives -3. The 1e-13 keeps a whole
// number with a tiny rounding error from moving on to the next one.
double RoundAway (double value)
{
    return value < 0.0 ? std::floor (value + 1e-13) : std::ceil (value - 1e-13);
}

// NAN compares false here and in IsNotPositive, so it isn't refused and comes out of compute as
// NAN again.
bool IsNegative (Args a)
{
    return a[0] < 0.0;
}

bool IsNotPositive (Args a)
{
    return a[0] <= 0.0;
}

// The other axes stand where they are.
template <bool ToMachine>
double ConvertCoordinate (LineReaderCls& reader, Args a, int& failed)
{
    // Written as a negated range so that NAN is refused too. After it the rounded axis lies
    // between 0 and 8.
    if (! (a[1] >= 0.0 && a[1] <= 8.0))
    {
        failed = reader.Fail ("ExecFuction", "Invalid argument for '%s'", ToMachine ? "ToMachine" : "ToWork");
        return notANumber;
    }
    const auto& state = *reader.modalState;
    const auto axis = (unsigned) std::lround (a[1]);
    // Positions are kept in mm, while the argument and the result of a linear axis are in the
    // program's unit. With inches in force, 2 goes in as 50.8 and the result is divided by 25.4.
    // Other axes keep their number.
    const double unit = isLinearAxis ((int) axis) ? state.UnitToMM (1.0) : 1.0;
    // The start position must be of the same kind as the argument: work coordinates on the way to
    // the machine, machine coordinates on the way back.
    POSITION place = ToMachine ? state.workPosition : state.machinePosition;
    place[axis] = a[0] * unit;
    return (ToMachine ? state.ToMachine (place) : state.ToWork (place))[axis] / unit;
}

// Writes the bytes of a number into parameters, the highest first.
template <int Count>
double SplitBytes (LineReaderCls& reader, Args a, int& failed)
{
    int number = 0;
    // A number that isn't a valid integer, or is negative, fails before a parameter is written.
    if (! RoundToInt (a[0], number) || number < 0)
    {
        failed = reader.Fail ("ExecFuction", "Parameter is out of range '#%d'", number);
        return notANumber;
    }
    const uint32_t word = RoundToBits (a[1]);
    // With two bytes, 258 written from #100 on sets #100 to 1 and #101 to 2. Bits above the count
    // are dropped. The signed and unsigned names share this code, because the sign only matters
    // when the bytes are joined again.
    for (int shift = 8 * (Count - 1); shift >= 0; shift -= 8)
        reader.SetNumberedParameter (number++, word >> shift & 0xFF);
    return a[1];
}

// value needs no start here: ReadExpr sets it to NAN before anything can fail.
double RunStatements (LineReaderCls& reader, Args, int& failed)
{
    double value;
    failed = reader.ReadExpr (value);
    return value;
}

template <bool Wanted>
double Exists (LineReaderCls& reader, Args, int& failed)
{
    // Starts as NAN so that a parameter for which nothing is read counts as missing. One that
    // holds NAN or an infinity counts as missing too.
    double value = notANumber;
    int elementIndex, displayForm;
    failed = reader.ReadParameter (value, elementIndex, displayForm, false, true);
    return std::isfinite (value) == Wanted;
}

// The cast keeps the highest bit from turning into a sign: hex[FFFFFFFF] is 4294967295, not -1.
template <int (LineReaderCls::*Read) (int& bits)>
double ReadBits (LineReaderCls& reader, Args, int& failed)
{
    int bits = 0;
    failed = (reader.*Read) (bits);
    return (uint32_t) bits;
}

// The last four characters, in quotation marks or up to the closing bracket.
double ReadCharacterCodes (LineReaderCls& reader, Args, int&)
{
    const char* text = reader.text;
    int& position = reader.position;
    const char quote = text[position];
    const bool quoted = quote == '\'' || quote == '"';
    position += quoted ? 1 : 0;
    const char end = quoted ? quote : ']';
    uint32_t codes = 0;
    // Each character moves the earlier ones up by eight bits, so AB gives 65 * 256 + 66 = 16706
    // and a fifth character pushes out the first. Without quotation marks, a blank before the
    // bracket counts as a character. The cast to uint8_t stops a negative char from filling the
    // higher bits.
    for (; text[position] != 0 && text[position] != end; position++)
        codes = codes << 8 | (uint8_t) text[position];
    // Steps over the closing quotation mark but not over the bracket, which ReadFunction expects.
    // If the mark is missing, position stands at the end of the line and ReadFunction reports the
    // missing bracket.
    position += quoted && text[position] != 0 ? 1 : 0;
    return codes;
}

// Only the length of the name counts, and the first match wins: a name stands before those that it begins with.
const Function functions[] = {
    OfText ("expr", RunStatements),
    OfText ("exists", Exists<true>),
    OfText ("notexists", Exists<false>),
    OfState ("active", 0, [] (LineReaderCls& reader, Args, int&) { return (double) reader.FeedsMachine(); }),
    {"defnz", 2, [] (Args a) { return std::isfinite (a[0]) && std::abs (a[0]) >= 1e-6 ? a[0] : a[1]; }},
    {"def", 2, [] (Args a) { return std::isfinite (a[0]) ? a[0] : a[1]; }},
    {"abs", 1, [] (Args a) { return std::abs (a[0]); }},
    {"sqrt", 1, [] (Args a) { return std::sqrt (a[0]); }, "SQRT", IsNegative},
    {"sqr", 1, [] (Args a) { return a[0] * a[0]; }},
    {"sin", 1, [] (Args a) { return std::sin (a[0] * degree); }},
    {"asin", 1, [] (Args a) { return std::asin (a[0]) / degree; }},
    {"cos", 1, [] (Args a) { return std::cos (a[0] * degree); }},
    {"acos", 1, [] (Args a) { return std::acos (a[0]) / degree; }},
    {"tan", 1, [] (Args a) { return std::tan (a[0] * degree); }},
    {"atan2", 2, [] (Args a) { return std::atan2 (a[0], a[1]) / degree; }, "ATAN2",
     [] (Args a) { return std::abs (a[0]) < 1e-13 && std::abs (a[1]) < 1e-13; }},
    {"atan", 1, [] (Args a) { return std::atan (a[0]) / degree; }},
    {"pi", 0, [] (Args) { return pi; }},
    {"rad2deg", 1, [] (Args a) { return a[0] / degree; }},
    {"deg2rad", 1, [] (Args a) { return a[0] * degree; }},
    {"pow", 2, [] (Args a) { return std::pow (a[0], a[1]); }, "POW",
     [] (Args a) { return a[0] < 0.0 && std::floor (a[1]) != a[1]; }},
    {"exp10", 1, [] (Args a) { return std::pow (10.0, a[0]); }},
    {"exp2", 1, [] (Args a) { return std::exp2 (a[0]); }},
    {"exp", 1, [] (Args a) { return std::exp (a[0]); }},
    {"log10", 1, [] (Args a) { return std::log10 (a[0]); }, "LOG10", IsNotPositive},
    {"log2", 1, [] (Args a) { return std::log2 (a[0]); }, "LOG2", IsNotPositive},
    {"log", 1, [] (Args a) { return std::log (a[0]); }, "LOG", IsNotPositive},
    {"e", 0, [] (Args) { return 2.718281828459045; }},
    {"rand", 0, [] (Args) { return randomUniform(); }},
    {"inc", 3,
     [] (Args a)
     {
         // Counts up to the limit a[1] and then starts again at a[2]: inc[4, 5, 1] is 5 and inc[5,
         // 5, 1] is 1. An unset counter is taken as the start value, so the first result is
         // already one further, here 2.
         double next = (std::isfinite (a[0]) ? a[0] : a[2]) + 1.0;
         return next <= a[1] ? next : a[2];
     }},
    {"dec", 3,
     [] (Args a)
     {
         // The same downwards, with a[1] as the lowest value: dec[1, 1, 5] is 5.
         double next = (std::isfinite (a[0]) ? a[0] : a[2]) - 1.0;
         return next >= a[1] ? next : a[2];
     }},
    {"datetime", 0, [] (Args) { return Now(); }},
    {"year", 1, [] (Args a) { return CalendarField (a[0], [] (const tm& t) { return t.tm_year + 1900; }); }},
    {"month", 1, [] (Args a) { return CalendarField (a[0], [] (const tm& t) { return t.tm_mon + 1; }); }},
    {"day", 1, [] (Args a) { return CalendarField (a[0], [] (const tm& t) { return t.tm_mday; }); }},
    {"hour", 1, [] (Args a) { return CalendarField (a[0], [] (const tm& t) { return t.tm_hour; }); }},
    {"minute", 1, [] (Args a) { return CalendarField (a[0], [] (const tm& t) { return t.tm_min; }); }},
    {"second", 1, [] (Args a) { return CalendarField (a[0], [] (const tm& t) { return t.tm_sec; }); }},
    {"millisec", 1, [] (Args a) { return std::round ((a[0] - std::trunc (a[0])) * 1000.0); }},
    {"min3", 3, [] (Args a) { return std::min (std::min (a[0], a[1]), a[2]); }},
    {"max3", 3, [] (Args a) { return std::max (std::max (a[0], a[1]), a[2]); }},
    {"min", 2, [] (Args a) { return std::min (a[0], a[1]); }},
    {"max", 2, [] (Args a) { return std::max (a[0], a[1]); }},
    {"rounddec", 2,
     [] (Args a)
     {
         // The second argument is the number of decimals: rounddec[2.347, 2] goes over 235 to
         // 2.35. A negative one rounds before the point: rounddec[147, -1] gives 150.
         double scale = std::pow (10.0, std::round (a[1]));
         return std::round (a[0] * scale) / scale;
     }},
    {"roundup", 1, [] (Args a) { return RoundAway (a[0]); }},
    {"round", 1, [] (Args a) { return std::round (a[0]); }},
    {"floor", 1, [] (Args a) { return std::floor (a[0] + 1e-13); }},
    {"fix", 1, [] (Args a) { return std::floor (a[0] + 1e-13); }},
    {"ceil", 1, [] (Args a) { return std::ceil (a[0] - 1e-13); }},
    {"fup", 1, [] (Args a) { return std::ceil (a[0] - 1e-13); }},
    {"trunc", 1, [] (Args a) { return std::trunc (a[0]); }},
    {"not", 1, [] (Args a) { return (double) ~RoundToBits (a[0]); }},
    {"and", 2, [] (Args a) { return Bits (a, [] (uint32_t x, uint32_t y) { return x & y; }); }},
    {"or", 2, [] (Args a) { return Bits (a, [] (uint32_t x, uint32_t y) { return x | y; }); }},
    {"xor", 2, [] (Args a) { return Bits (a, [] (uint32_t x, uint32_t y) { return x ^ y; }); }},
    {"nand", 2, [] (Args a) { return Bits (a, [] (uint32_t x, uint32_t y) { return ~(x & y); }); }},
    {"nor", 2, [] (Args a) { return Bits (a, [] (uint32_t x, uint32_t y) { return ~(x | y); }); }},
    {"xnor", 2, [] (Args a) { return Bits (a, [] (uint32_t x, uint32_t y) { return ~(x ^ y); }); }},
    {"shl", 2, [] (Args a) { return Bits (a, [] (uint32_t x, uint32_t y) { return x << (y & 31); }); }},
    {"shr", 2, [] (Args a) { return Bits (a, [] (uint32_t x, uint32_t y) { return x >> (y & 31); }); }},
    {"lnot", 1, [] (Args a) { return (double) (std::abs (a[0]) < 1e-13); }},
    {"land", 2, [] (Args a) { return (double) (IsTrueValue (a[0]) && IsTrueValue (a[1])); }},
    {"lor", 2, [] (Args a) { return (double) (IsTrueValue (a[0]) || IsTrueValue (a[1])); }},
    {"lxor", 2, [] (Args a) { return (double) (IsTrueValue (a[0]) != IsTrueValue (a[1])); }},
    {"lnand", 2, [] (Args a) { return (double) ! (IsTrueValue (a[0]) && IsTrueValue (a[1])); }},
    {"lnor", 2, [] (Args a) { return (double) ! (IsTrueValue (a[0]) || IsTrueValue (a[1])); }},
    {"lxnor", 2, [] (Args a) { return (double) (IsTrueValue (a[0]) == IsTrueValue (a[1])); }},
    {"nop", 0, [] (Args) { return 0.0; }},
    {"nan", 0, [] (Args) { return notANumber; }},
    OfText ("hex", ReadBits<&LineReaderCls::ReadHex>),
    OfText ("bin", ReadBits<&LineReaderCls::ReadBin>),
    OfText ("chr", ReadCharacterCodes),
    OfState ("tomachine", 2, ConvertCoordinate<true>),
    OfState ("towork", 2, ConvertCoordinate<false>),
    OfState ("mmtounit", 1, [] (LineReaderCls& reader, Args a, int&) { return reader.modalState->MMToUnit (a[0]); }),
    OfState ("unittomm", 1, [] (LineReaderCls& reader, Args a, int&) { return reader.modalState->UnitToMM (a[0]); }),
    {"u8", 1, [] (Args a) { return CutTo<uint8_t> (a[0]); }},
    {"s8", 1, [] (Args a) { return CutTo<int8_t> (a[0]); }},
    {"u16", 1, [] (Args a) { return CutTo<uint16_t> (a[0]); }},
    {"s16", 1, [] (Args a) { return CutTo<int16_t> (a[0]); }},
    {"u32", 1, [] (Args a) { return CutTo<uint32_t> (a[0]); }},
    {"s32", 1, [] (Args a) { return CutTo<int32_t> (a[0]); }},
    {"tou16", 2, [] (Args a) { return (double) JoinBytes (a, 2); }},
    {"tos16", 2, [] (Args a) { return (double) (int16_t) JoinBytes (a, 2); }},
    {"tou32", 4, [] (Args a) { return (double) JoinBytes (a, 4); }},
    {"tos32", 4, [] (Args a) { return (double) (int32_t) JoinBytes (a, 4); }},
    OfState ("fromu16", 2, SplitBytes<2>),
    OfState ("froms16", 2, SplitBytes<2>),
    OfState ("fromu32", 2, SplitBytes<4>),
    OfState ("froms32", 2, SplitBytes<4>),
};

// While a program is only read, its expressions see the state that the reading has reached.
class ReadingServices : public Kestrovan::ExpressionUtils::ExprServices
{
public:
    // Keeps a reference to the modal state, so the object must not outlive it; EvaluateStatements
    // makes one for each evaluation. The display unit is taken once, here.
    ReadingServices (const ModalStateCls& modalState, const SettingsStruct& settings, ExprServices* applicationServices)
        : state (modalState), displayInch (settings.units == 1), application (applicationServices)
    {
    }

    bool IsDisplayInch() override { return displayInch; }
    bool IsProgramInch() override { return state.units == UnitsInches; }
    POSITION GetWorkPosition() override { return state.workPosition; }
    POSITION GetMachinePosition() override { return state.machinePosition; }
    POSITION ToMachine (const POSITION& work) override { return state.ToMachine (work); }
    POSITION ToWork (const POSITION& machine) override { return state.ToWork (machine); }
    // A profile file doesn't depend on how far the reading has come, so the application's own
    // services answer when there are any.
    juce::File GetProfileFile (const std::string& name) override
    {
        return application != nullptr ? application->GetProfileFile (name) : ExprServices::GetProfileFile (name);
    }

private:
    const ModalStateCls& state;
    const bool displayInch;
    ExprServices* const application;
};

// Tells the log what the statements of a running program gave, and keeps the reason of a failure.
class StatementLog : public Kestrovan::ExpressionUtils::Callback
{
public:
    // A null log means that nothing is printed; the error text is kept all the same.
    explicit StatementLog (InterpServices* log) : services (log) {}

    void OnResult (const std::string& statement, const std::string&, double number) override
    {
        if (services == nullptr)
            return;
        services->Print ("Expression:", true);
        services->Print ("  " + statement + " = " + formatFixed (number, 8, true), true);
    }

    void OnError (const std::string& statement, const std::string& message) override
    {
        // Stored before the check for services, since ReadExpr needs the reason for its own
        // message in a dry run as well.
        error = message;
        if (services != nullptr)
            services->ReportExpressionError (statement, message);
    }

    std::string error;

private:
    InterpServices* services;
};

} // namespace

int LineReaderCls::ReadFunction (double& value)
{
    int function = 0, argumentCount = 0;
    if (ReadFunctionOperator (function, argumentCount) != 0)
        return Trace ("ReadFunction");
    SkipBlanks();
    // Functions without arguments need the brackets too, as in pi[].
    if (text[position] != '[')
        return Fail ("ReadFunction", "Missing left expression bracket");
    if (ExecFuction (function, argumentCount, value) != 0)
        return Trace ("ReadFunction");
    SkipBlanks();
    if (text[position] != ']')
        return Fail ("ReadFunction", "Missing right expression bracket");
    position++;
    SkipBlanks();
    // Other controls know ATAN[y]/[x] as one function. The quotient would be another angle.
    if (text[position] == '/' && text[position + 1 + (int) strspn (text + position + 1, " \t")] == '[' &&
        strcmp (functions[function].name, "atan") == 0)
        return Fail ("ReadFunction", "For ATAN[y]/[x] write atan2[y, x]");
    return 0;
}

int LineReaderCls::ReadFunctionOperator (int& function, int& argumentCount)
{
    SkipBlanks();
    if (text[position] == 0)
        return Fail ("ReadFunctionOperator", "Unexpected end of line");
    // The comparison ends with the row's name, not with the word in the line. So exq[1] matches
    // the row e, and the error comes from ReadFunction, which finds x where the bracket should be.
    for (const auto& row : functions)
        if (size_t length = strlen (row.name); strncmpNoCase (text + position, row.name, length) == 0)
        {
            // The row's index stands for the function from here on; ExecFuction and the ATAN check
            // look the row up by it again.
            function = (int) (&row - functions);
            argumentCount = row.arguments;
            position += (int) length;
            return 0;
        }
    std::string word;
    if (ReadString (word, ' ', true, false, false, false) != 0)
        return Trace ("ReadFunctionOperator");
    return Fail ("ReadFunctionOperator", "Unknown function '%s'", word.c_str());
}

// Reads the arguments from the opening bracket on and stops before the closing one.
int LineReaderCls::ExecFuction (int function, int argumentCount, double& value)
{
    const auto& row = functions[function];
    // Four places match the largest count in the table, that of tou32 and tos32. A row with more
    // arguments needs a larger array, as ReadFunctionArguments doesn't check the size.
    double arguments[4] = {};
    // This is the result that remains when an argument is refused but non-finite values are
    // tolerated: sqrt[-1] is then NAN and no failure.
    value = notANumber;
    if (row.takesText)
    {
        // The function starts behind the opening bracket and has to stop on the closing one, or
        // ReadFunction fails.
        position++;
        SkipBlanks();
    }
    else if (ReadFunctionArguments (arguments, argumentCount) != 0)
        return Trace ("ExecFuction");

    if (row.run != nullptr)
    {
        // The return value of run is the number itself, so a failure needs this second way out.
        int failed = 0;
        value = row.run (*this, arguments, failed);
        return failed != 0 ? Trace ("ExecFuction") : 0;
    }
    if (row.refuse != nullptr && row.refuse (arguments))
        return options.tolerateNonFinite ? 0 : Fail ("ExecFuction", "Invalid argument for '%s'", row.domain);
    value = row.compute (arguments);
    return 0;
}

// One argument is a whole bracketed expression; of several, each is an operand.
int LineReaderCls::ReadFunctionArguments (double* arguments, int count)
{
    // The opening bracket is left for ReadNumberValue, which reads up to and including the closing
    // one. Stepping back by one puts that bracket before ReadFunction again. So abs[2 - 5] works
    // as it stands, while atan2 needs [[1 + 1], 2], because an operand ends before the plus.
    if (count == 1)
    {
        int failed = ReadNumberValue (arguments[0], false, false);
        position -= failed == 0 ? 1 : 0;
        return failed;
    }
    position++;
    for (int i = 0; i < count; i++)
    {
        if (i > 0)
        {
            SkipBlanks();
            if (text[position] != ',' && text[position] != ';')
                return Fail ("ExecFuction", "Unexpected character '%.1s'", text + position);
            position++;
        }
        // ExecFuction adds the trace for this failure.
        if (ReadNumberValue (arguments[i], false, false) != 0)
            return 1;
    }
    return 0;
}

// Returns false without calling the callback when there is no evaluator, so the caller has to give
// its own reason for that case.
bool LineReaderCls::EvaluateStatements (const std::string& statements, Kestrovan::ExpressionUtils::Callback& callback,
                                        double& value)
{
    auto* evaluator = services.GetEvaluator();
    if (evaluator == nullptr)
        return false;
    ReadingServices readingServices (*modalState, services.GetSettings(), evaluator->GetServices());
    // The variables belong to the reader and not to this call, so they are still there for the
    // next expression of the same reading.
    const Kestrovan::ExpressionUtils::DryRun dryRun{modalState, &readingServices, &readVariables};
    // Declared last, so that it spans the evaluation alone and is destroyed first, once the result
    // is known.
    StateLock::Released released (realModalState->lock);
    return evaluator->Evaluate (statements, value, &callback, FeedsMachine() ? nullptr : &dryRun);
}

// The text up to the closing bracket goes to the expression language.
int LineReaderCls::ReadExpr (double& value)
{
    value = notANumber;
    std::string statements;
    // Starts at 1 because the opening bracket has been passed. Inner brackets are copied along,
    // and the loop stops on the bracket that brings depth to 0, without passing it.
    for (int depth = 1;; position++)
    {
        const char c = text[position];
        if (c == 0)
            return Fail ("ReadExpr", "Unclosed expression '%s'", "");
        depth += c == '[' ? 1 : c == ']' ? -1 : 0;
        if (depth == 0)
            break;
        if (c != '#')
        {
            statements += c;
            continue;
        }
        // The evaluator gets the parameter's present value in place of its name, so statements can
        // read a parameter this way but not assign to it.
        double parameter = 0.0;
        int elementIndex, displayForm;
        if (ReadParameter (parameter, elementIndex, displayForm, false) != 0)
            return Trace ("ReadExpr");
        AppendValue (statements, parameter, displayForm, NumberStyle::ForNames);
        // ReadParameter has moved behind the parameter; this step back makes up for the position++
        // of the loop, which would skip a character.
        position--;
    }

    if (services.GetEvaluator() == nullptr)
        return Fail ("ReadExpr", "Unexpected");
    // A dry run gets a null log, so that statements which are just read ahead print nothing.
    StatementLog log (FeedsMachine() ? &services : nullptr);
    const bool succeeded = EvaluateStatements (statements, log, value);
    // The reason goes in as an argument, since a percent sign in it would be taken for a format.
    if (! succeeded)
        return Fail ("ReadExpr", "%s", log.error.c_str());
    itemCount++;
    return 0;
}

} // namespace Interpreter
