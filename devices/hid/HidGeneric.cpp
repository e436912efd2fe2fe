#include "devices/hid/HidGeneric.h"

#include "core/NumberText.h"
#include "core/StringUtils.h"
#include "motion/engine/JogDevice.h"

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

// When any device has last reported: one that only reports changes counts as present as long as another one reports.
std::atomic<double>& lastReportOfAny()
{
    static std::atomic<double> time{Clock::Seconds()};
    return time;
}

constexpr double longestGap = 0.3; // s; between the reports of a device that reports all the time
}

const HidValueFormat* HidValueFormat::Find (const std::string& name)
{
    const auto* found =
        std::find_if (std::begin (formats), std::end (formats), [&] (const HidValueFormat& each) { return name == each.name; });
    return found != std::end (formats) ? found : nullptr;
}

int HidGenericDevice::Process (int timeoutMs, const std::vector<HidRequest>& requests)
{
    for (const auto& request : requests)
        Obey (request);

    const Permission now;
    int result = Read (readSize, 0);
    if (result <= 0)
    {
        polled = now; // what is reported from here on was pressed after this moment
        lastPoll = Clock::Seconds();
        firstPoll = firstPoll > 0.0 ? firstPoll : lastPoll.load();
    }
    if (result == 0)
        result = Read (readSize, timeoutMs);

    if (result > 0)
        TakeReport();
    else if (result < 0 || (ReportsAllTheTime() && Clock::Seconds() - lastReport > longestGap))
        Lose();
    else
        TakeSilence();

    for (auto& [commandName, command] : commands)
        if (command.condition != nullptr)
            RunByTime (command, GetIdentity() + " " + commandName);
    RunByTime (regular, GetIdentity() + " by time");
    return result;
}

bool HidGenericDevice::OpenAgain()
{
    if (! HidDeviceCls::OpenAgain())
        return false;
    firstPoll = 0.0;
    for (auto& value : values)
        value.told = std::numeric_limits<double>::quiet_NaN();
    return true;
}

// ---- Reports of the device ----

void HidGenericDevice::TakeReport()
{
    const double now = Clock::Seconds();
    if (now - lastReport > longestGap)
        firstReport = now;
    lastReport = now;
    lastReportOfAny() = now; // before the others return: their threads look at it
    isLost = false;
    for (auto* device : all)
        device->Return();

    const bool isNew = Decode();
    if (isNew)
        pressed = polled;
    constexpr double settling = 0.5; // s, in which a device tells what was held before
    const bool isLate = firstPoll <= 0.0 || now - firstPoll < settling || now - lastPoll > DeadMansHandle::longestSilence;
    const Permission::Scope scope (pressed);
    holdsAxis = Run (readStatements, GetIdentity(), isLate ? Cause::LatePress : isNew ? Cause::Press : Cause::Time);
}

/** True when a value has changed. */
bool HidGenericDevice::Decode()
{
    static const auto never = std::make_shared<std::atomic<bool>> (true);
    bool isNew = false;
    for (auto& value : values)
    {
        if (! fits (value, 0))
            continue;
        if (value.reportId <= 0 || value.reportId == report[0])
        {
            const double told = value.format->read (report.data() + value.offset);
            isNew = isNew || told != value.told;
            value.told = told;
            SetVariable (value.name, told);
        }
        else if (double now; std::isnan (value.told) && evaluator.GetVariable (value.name, now))
            SetVariable (value.name, now, never); // it may be a stick that rests elsewhere
    }
    return isNew;
}

bool HidGenericDevice::ReportsAllTheTime() const
{
    constexpr double longEnough = 5.0; // s
    return lastReport - firstReport > longEnough;
}

/** Unplugged, or out of reach: its jog ends as nothing is heard of it any more. */
void HidGenericDevice::Lose()
{
    isLost = true;
    holdsAxis = false;
    FallSilent();
}

/** Nothing has come, which is normal for a device that only reports changes. If it holds an axis, its jog is asked for again. */
void HidGenericDevice::TakeSilence()
{
    constexpr double patience = 1.0; // s
    if (holdsAxis && ! ReportsAllTheTime())
    {
        const Permission::Scope scope (pressed);
        holdsAxis = Run (readStatements, GetIdentity(), Cause::Time, true);
    }
    else if (Clock::Seconds() - lastReportOfAny() > patience)
        FallSilent();
}

/** Its values read 0 from here on. */
void HidGenericDevice::FallSilent()
{
    const std::lock_guard<std::mutex> guard (silenceLock);
    if (std::exchange (isSilent, true))
        return;
    *silence = true;
    for (auto& value : values)
        if (! std::isnan (value.told) && evaluator.GetVariable (value.name, value.kept))
            SetVariable (value.name, 0.0, value.kept != 0.0 ? silence : nullptr);
}

/** Some device reports again, so the last values of this one hold again, too. */
void HidGenericDevice::Return()
{
    const std::lock_guard<std::mutex> guard (silenceLock);
    if (isLost || ! std::exchange (isSilent, false))
        return;
    for (const auto& value : values)
        if (! std::isnan (value.told))
            SetVariable (value.name, value.kept);
    *silence = false;
}

void HidGenericDevice::SetVariable (const std::string& variable, double value, const Silence& silenceOfDevice)
{
    evaluator.SetVariable (variable, startsWith (variable, "_"), value, silenceOfDevice);
}

// ---- Statements ----

/** The thread of some device is held up: a pedal may have been released meanwhile. */
bool HidGenericDevice::IsAnyHeldUp() const
{
    const double now = Clock::Seconds();
    return std::any_of (all.begin(), all.end(),
                        [=] (const auto* device) { return now - device->lastPoll > DeadMansHandle::longestSilence; });
}

/** True when they ask for a jog. */
bool HidGenericDevice::Run (Statements& statements, const std::string& text, Cause cause, bool onlyJogs)
{
    JogText jog (services.GetJog(), text);
    for (auto& statement : statements)
        if (double result = 0.0; ! onlyJogs || statement.GetText().CallsJog())
        {
            statement.Evaluate (evaluator, result, cause);
            if (statement.OnlyNotes())
                jog.Refuse();
        }
    if (IsAnyHeldUp() || ! Permission::Current().Holds())
        jog.Refuse();
    if (jog.IsHeld())
        lastReportOfAny() = Clock::Seconds(); // a stick that is held still isn't silent
    return jog.IsHeld();
}

void HidGenericDevice::RunByTime (HidDeviceCommandCls& command, const std::string& text)
{
    if (command.period <= 0.0 || Clock::Seconds() - command.lastWrite <= command.period)
        return;
    double holds = 1.0;
    if (command.condition != nullptr)
        command.condition->Evaluate (evaluator, holds);
    if (holds > 0.0)
    {
        Run (command.statements, text, Cause::Time);
        return Send (command);
    }
    for (auto& statement : command.statements)
        statement.PassOver();
    const JogText letsGo (services.GetJog(), text);
}

/** Carries out a command by its name. Nothing was pressed on the device, so its jogs count as those of any other expression. */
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

    const Permission::Scope scope (request.permission);
    for (auto& statement : found->second.statements)
    {
        double result = 0.0;
        statement.PassOver();
        statement.Evaluate (evaluator, result, Cause::Press);
    }
    Send (found->second, arguments);
}

// ---- Reports for the device ----

void HidGenericDevice::Send (HidDeviceCommandCls& command, const std::vector<double>& arguments)
{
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
