#include "devices/hid/HidGeneric.h"

#include "core/Clock.h"
#include "core/NumberText.h"
#include "core/StringUtils.h"
#include "expr/ExprServices.h"
#include "motion/engine/MachineState.h"

#include <cstring>

using namespace Kestrovan::ExpressionUtils;

namespace
{
template <typename T>
double readAs (const uint8_t* bytes)
{
    T value;
    std::memcpy (&value, bytes, sizeof (value));
    return double (value);
}

template <typename T>
void writeAs (uint8_t* bytes, double value)
{
    const T number = T (value);
    std::memcpy (bytes, &number, sizeof (number));
}

// The lowest bytes of the whole number. What is no number, or too large, gives the smallest one.
template <typename Whole, int size>
void writeWhole (uint8_t* bytes, double value)
{
    constexpr auto smallest = std::numeric_limits<Whole>::min();
    const bool fits = value >= double (smallest) && value < -double (smallest);
    const Whole number = fits ? Whole (value) : smallest;
    std::memcpy (bytes, &number, size);
}

const HidValueFormat formats[] = {
    {"S1", 1, readAs<int8_t>, writeWhole<int32_t, 1>},   {"S2", 2, readAs<int16_t>, writeWhole<int32_t, 2>},
    {"S4", 4, readAs<int32_t>, writeWhole<int32_t, 4>},  {"U1", 1, readAs<uint8_t>, writeWhole<int32_t, 1>},
    {"U2", 2, readAs<uint16_t>, writeWhole<int32_t, 2>}, {"U4", 4, readAs<uint32_t>, writeWhole<int64_t, 4>},
    {"FLT", 4, readAs<float>, writeAs<float>},           {"DBL", 8, readAs<double>, writeAs<double>}};

bool fits (const HidValueStruct& value, int offset)
{
    return value.format != nullptr && value.offset >= 0 && value.offset <= HidDeviceCls::reportSize - offset - value.format->size;
}

constexpr double patience = 1.0; // s

// One time for all of them: a device that sends only when something changes is believed as long as another one reports.
std::atomic<double>& lastReportOfAny()
{
    static std::atomic<double> time{Clock::Seconds()};
    return time;
}

// Sections of the file may use the same variables, so one device works with them at a time. It loses its turn where a statement
// waits: that holds up nobody else.
class Turn
{
public:
    Turn()
    {
        std::unique_lock<std::mutex> guard (lock);
        isFree.wait_for (guard, std::chrono::milliseconds (10), [] { return owner == nullptr; });
        owner = this;
    }
    ~Turn()
    {
        const std::lock_guard<std::mutex> guard (lock);
        if (owner != this)
            return;
        owner = nullptr;
        isFree.notify_one();
    }
    Turn (const Turn&) = delete;
    Turn& operator= (const Turn&) = delete;

private:
    static inline std::mutex lock; // guards the owner
    static inline std::condition_variable isFree;
    static inline const Turn* owner = nullptr;
};
}

const HidValueFormat* HidValueFormat::Find (const std::string& name)
{
    const auto* found =
        std::find_if (std::begin (formats), std::end (formats), [&] (const HidValueFormat& each) { return name == each.name; });
    return found != std::end (formats) ? found : nullptr;
}

int HidGenericDevice::Process (int timeoutMs, const std::vector<HidRequest>& requests)
{
    if (! requests.empty())
    {
        const Turn turn;
        for (const auto& request : requests)
            Obey (request);
    }

    const double now = Clock::Seconds();
    int result = Read (readSize, 0);
    if (result == 0)
    {
        allHeard = now;
        Trust();
        for (const auto& [statements, stick] : sticks)
            services.KeepJog (stick.name);
        result = Read (readSize, timeoutMs);
    }

    const Turn turn;
    auto& lastReport = lastReportOfAny();
    if (result > 0)
        NoteRepeats (size_t (result), now);
    const bool wasGone = std::exchange (gone, result < 0 || IsOutOfReach (now));
    if (! gone)
        lastAnswer = now;
    else if (! wasGone)
        Lose();
    if (result > 0)
    {
        lastReport = now;
        TakeReport();
    }
    else
    {
        if (now - std::min (lastReport.load(), lastAnswer) > patience)
            ForgetValues();
        AskAgain();
    }

    for (auto& [commandName, command] : commands)
        if (IsDue (command, now))
            Send (command, OwnPermission());
    if (regular.period > 0.0 && now - regular.lastWrite > regular.period)
        Send (regular, OwnPermission());
    return result;
}

/**
    Some devices count their reports, or tell the time: they are known by a stream that never ends. One that reports only changes
    makes one as well, while a stick is moved or trembles, but then it tells of single keys and is silent again.
*/
void HidGenericDevice::NoteRepeats (size_t size, double now)
{
    constexpr double longestPeriod = 0.05, longestPush = 5.0; // s
    constexpr int often = 20, few = 5;
    const bool isSoon = now - lastOwnReport < longestPeriod;
    if (! isSoon)
    {
        singles = inStream < few ? singles + 1 : 0;
        inStream = 0;
        streamBegin = now;
    }
    ++inStream;
    repeats += isSoon && std::equal (report.begin(), report.begin() + size, lastBytes.begin()) ? 1 : 0;
    alwaysReports = repeats >= often || now - streamBegin > longestPush || (alwaysReports && singles < 2);
    std::copy_n (report.begin(), size, lastBytes.begin());
    lastOwnReport = now;
}

/**
    A device that tells the same again and again is silent only when it can't be heard, as one without wires may be. One at rest
    may have gone to sleep.
*/
bool HidGenericDevice::IsOutOfReach (double now)
{
    constexpr double longestGap = 0.3; // s
    const auto isSet = [this] (const HidValueStruct& value)
    {
        double last = 0.0;
        return evaluator.GetVariable (value.name, last) && last != 0.0;
    };
    const int mode = services.GetMachine().GetRunState().GetRunMode();
    const bool jogs = mode == RunStateCls::JogRequested || mode == RunStateCls::JogRunning; // by an event's text, perhaps
    const bool matters = asking || (IsJogAsked() ? std::any_of (values.begin(), values.end(), isSet) : jogs);
    return alwaysReports && now - lastOwnReport > longestGap && (gone || matters);
}

/** By any device. */
bool HidGenericDevice::IsJogAsked() const
{
    return asking || std::any_of (others.begin(), others.end(), [] (const auto* other) { return other->asking.load(); });
}

void HidGenericDevice::Obey (const HidRequest& request)
{
    std::vector<std::string> pieces;
    splitString (request.text, ',', pieces, false);
    const auto found = pieces.empty() ? commands.end() : commands.find (trimCopy (pieces[0]));
    if (found == commands.end())
        return;
    std::vector<double> arguments;
    for (size_t i = 1; i < pieces.size(); ++i)
        if (double value; stringToDouble (pieces[i], &value))
            arguments.push_back (value);
    auto permission = request.permission;
    permission.Arrive();
    Send (found->second, permission, arguments, true);
}

// ---- Reports of the device ----

void HidGenericDevice::TakeReport()
{
    Remember();
    for (auto* other : others)
        other->IsHeard() ? other->Remember() : other->Doubt();
    for (const auto& value : values)
        if ((value.reportId <= 0 || value.reportId == report[0]) && fits (value, 0))
        {
            const double told = value.format->read (report.data() + value.offset);
            NoteHabit (value.name, told);
            SetVariable (value.name, told, true);
        }

    lastPass = {};
    for (const auto& variable : variables)
        if (double value; evaluator.GetVariable (variable, value))
            lastPass.Set (variable, value, evaluator.GetSources (variable));
    // One that reports only changes was at rest until now.
    if (constexpr double longAgo = 0.5; ! std::exchange (hasReported, true) && ! isHeard && Clock::Seconds() - joined > longAgo)
        for (const auto& [statements, stick] : sticks)
            services.EndReport (stick.name, Clock::Seconds(), false);
    isHeard = true;
    hasStepped.reset();
    Run (readStatements, OwnPermission());

    results.clear();
    for (const auto& each : readStatements)
        for (const auto& variable : each.GetTargets())
            evaluator.GetVariable (variable, results[variable]);
    for (const auto& value : values)
        results.erase (value.name); // it knows them best
}

void HidGenericDevice::NoteHabit (const std::string& value, double told)
{
    const std::lock_guard<std::mutex> guard (tells);
    habits[value].Take (told, Clock::Seconds(), IsJogAsked(), OwnPermission());
}

ValueHabit HidGenericDevice::GetHabit (const std::string& value) const
{
    const std::lock_guard<std::mutex> guard (tells);
    const auto found = habits.find (value);
    return found != habits.end() ? found->second : ValueHabit();
}

/** Another section may set them too. */
bool HidGenericDevice::IsSetElsewhere (const std::string& variable)
{
    const auto result = results.find (variable);
    double now = 0.0;
    if (result == results.end() || ! evaluator.GetVariable (variable, now))
        return false;
    return now != result->second && ! (std::isnan (now) && std::isnan (result->second));
}

/** Nobody knows how long its sticks have been held: they have to be seen at rest first. */
void HidGenericDevice::Refuse()
{
    for (const auto& [statements, stick] : sticks)
        services.EndJog (stick.name);
}

void HidGenericDevice::Lose()
{
    Refuse();
    for (auto& [statements, stick] : sticks)
        stick.pushed = Permission::None(); // as behind a stop
    ForgetPushes();
    for (auto* other : others)
        other->ForgetPushes();
    Doubt();
    const std::lock_guard<std::mutex> guard (tells);
    doubted.clear();
    for (const auto& value : values)
        evaluator.Doubt (value.name); // also what it told before it was silent
    hasReported = false;
}

/** What is off its rest has to be let go before it counts as pushed. */
void HidGenericDevice::ForgetPushes()
{
    const std::lock_guard<std::mutex> guard (tells);
    for (auto& [value, habit] : habits)
        habit.Forget();
}

/** Nobody knows what it would tell, nor what its statements would make of that. */
void HidGenericDevice::Doubt()
{
    const std::lock_guard<std::mutex> guard (tells);
    Sources told;
    for (const auto& value : values)
        told.insert (value.name);
    for (const auto& variable : variables)
        if (evaluator.IsKnown (variable))
        {
            evaluator.Doubt (variable, told.count (variable) != 0 ? Sources() : told);
            doubted.push_back (variable);
        }
}

void HidGenericDevice::Trust()
{
    const std::lock_guard<std::mutex> guard (tells);
    for (const auto& variable : doubted)
        evaluator.Trust (variable);
    doubted.clear();
}

/** What it has told last, though it still holds. */
Variables HidGenericDevice::GetForgotten() const
{
    auto forgotten = evaluator.GetKept();
    for (auto each = forgotten.begin(); each != forgotten.end();)
        each = std::any_of (values.begin(), values.end(), [&] (const auto& value) { return value.name == each->first; })
                   ? std::next (each)
                   : forgotten.erase (each);
    return forgotten;
}

/** Somebody reports again, and what this one has told still holds. */
void HidGenericDevice::Remember()
{
    const std::lock_guard<std::mutex> guard (tells);
    for (const auto& [variable, value] : GetForgotten())
        SetVariable (variable, value, true);
}

// A stick may rest at another value than 0: only what the device has reported as 0 is still known, if it can still be heard.
void HidGenericDevice::ForgetValues()
{
    const std::lock_guard<std::mutex> guard (tells);
    for (const auto& value : values)
    {
        double last = 0.0;
        const bool isKnown = evaluator.GetVariable (value.name, last) && evaluator.IsKnown (value.name);
        if (isKnown && last != 0.0 && ! gone)
            evaluator.Keep (value.name, last);
        SetVariable (value.name, 0.0, isKnown && last == 0.0 && ! alwaysReports);
    }
}

void HidGenericDevice::SetVariable (const std::string& variable, double value, bool isKnown)
{
    evaluator.SetVariable (variable, startsWith (variable, "_"), value, isKnown);
}

// Nobody knows how long a report has waited, as behind a statement that waits: its key may have been pressed as soon as the ones
// before had been heard.
Permission HidGenericDevice::OwnPermission() const
{
    if (Clock::Seconds() - allHeard > Permission::patience)
        return Permission::None();
    auto permission = Permission::ForPress (allHeard, allHeard);
    permission.Arrive();
    return permission;
}

// What a device that is gone has reported last moves nothing, whoever asks.
void HidGenericDevice::Run (Statements& statements, const Permission& asked, bool once)
{
    auto permission = gone ? Permission::None() : asked;
    const Permission::Scope scope (permission);
    const auto stick = once ? sticks.end() : sticks.find (&statements);
    // One that never asks for a jog means everybody's when it ends jogs.
    const auto kind = once ? JogSender::Asks : sticks.empty() ? JogSender::EndsAll : JogSender::TellsChanges;
    const JogSender sender (once ? GetIdentity() + ", once" : stick != sticks.end() ? stick->second.name : GetIdentity(), kind);
    const auto before = permission;
    const double begun = Clock::Seconds();
    if (stick != sticks.end() && ! gone)
        LookForPush (statements, stick->second);
    {
        const Repetition repetition (once ? Repetition::Calls() : presses[&statements].calls);
        ObeyStops (statements);
        double result = 0.0;
        for (auto each = statements.begin(); each != statements.end();)
            if (const auto text = each++; ! evaluator.Evaluate (*text, result))
            {
                for (const auto& variable : text->GetTargets())
                    evaluator.Doubt (variable); // nobody sets them any more
                if (auto& withStops = failed[&statements]; text->MayStop (*evaluator.GetServices()))
                    withStops.splice (withStops.end(), statements, text);
                else
                    statements.erase (text);
            }
        if (! once)
            KeepPresses (statements, repetition.GetCalls(), ! repetition.GetHeldCalls().empty());
    }
    if (stick != sticks.end() && ! gone && before.IsStopped())
        services.EndJog (stick->second.name); // what is held has to be let go first, also where the same statements ask for it
    else if (! once)
        EndPass (statements, begun);
}

/** A stop key works on, whatever else has failed in its text. */
void HidGenericDevice::ObeyStops (const Statements& statements)
{
    SilentCallback silent; // the log has told of it
    auto none = Permission::None();
    const Permission::Scope scope (none);
    for (auto& text : failed[&statements])
    {
        auto look = GetNow (statements);
        double result = 0.0;
        evaluator.Foresee (text, look, result);
        if (look.stops)
            evaluator.Evaluate (text, result, &silent);
    }
}

void HidGenericDevice::Join (const std::vector<HidGenericDevice*>& all)
{
    joined = Clock::Seconds();
    const auto find = [this] (const Statements& statements, const std::string& part)
    {
        const auto mayJog = [this] (const auto& each) { return each.MayJog (*evaluator.GetServices()); };
        if (std::any_of (statements.begin(), statements.end(), mayJog))
            sticks[&statements].name = GetIdentity() + part;
    };
    find (readStatements, {});
    find (regular.statements, " by time");
    for (const auto& [commandName, command] : commands)
        find (command.statements, " " + commandName);
    Refuse();
    for (const auto& each : readStatements)
        computed.insert (each.GetTargets().begin(), each.GetTargets().end());
    variables = computed;
    for (const auto& value : values)
        variables.insert (value.name);
    std::copy_if (all.begin(), all.end(), std::back_inserter (others), [this] (const auto* each) { return each != this; });
}

// ---- Reports for the device ----

bool HidGenericDevice::IsDue (HidDeviceCommandCls& command, double now)
{
    if (command.period <= 0.0 || now - command.lastWrite <= command.period)
        return false;
    double holds = 0.0;
    if (command.condition == nullptr || ! evaluator.Evaluate (*command.condition, holds))
        command.period = 0.0;
    else if (holds > 0.0)
        return true;
    KeepPresses (command.statements, {});
    if (const auto stick = sticks.find (&command.statements); stick != sticks.end() && ! gone)
        LookForPush (command.statements, stick->second);
    EndPass (command.statements, Clock::Seconds());
    return false;
}

void HidGenericDevice::Send (HidDeviceCommandCls& command, const Permission& asked, const std::vector<double>& arguments,
                             bool once)
{
    Run (command.statements, asked, once);
    if (command.writeSize < 1)
        return;
    output[0] = uint8_t (command.reportId);
    if (command.commandId > 0)
        output[1] = uint8_t (command.commandId);
    for (const auto& each : command.values)
        if (double value; fits (each, 1) && GetValue (each.name, arguments, value))
            each.format->write (output.data() + 1 + each.offset, value);
    command.lastWrite = Clock::Seconds();
    hid_write (device.get(), output.data(), size_t (command.writeSize));
}

bool HidGenericDevice::GetValue (const std::string& variable, const std::vector<double>& arguments, double& value)
{
    if (! startsWith (variable, "#"))
        return evaluator.GetVariable (variable, value);
    int number = 0;
    if (! stringToInt (variable.substr (1), &number) || number < 1 || size_t (number) > arguments.size())
        return false;
    value = arguments[size_t (number) - 1];
    return true;
}
