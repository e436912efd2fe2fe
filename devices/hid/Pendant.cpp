#include "devices/hid/Pendant.h"

#include "core/Clock.h"
#include "core/Live.h"
#include "devices/hid/HidLibrary.h"
#include "devices/hid/HidServices.h"
#include "settings/Settings.h"

namespace
{
constexpr int vendorOfBoth = 0x10ce, productHB04 = 0xeb70, productHB04B = 0xeb91;
constexpr uint8_t displayReport = 6;
constexpr int inputSize = 64;
constexpr uint8_t emergencyStopKey = 1, functionKey = 12, viewKey = 13;
constexpr double meanSpan = 0.2; // s; for so long the wheel turns on after a count

// Where a code stands in the row, from 1 on; 0 for any other.
template <size_t count>
uint8_t placeOf (uint8_t code, const uint8_t (&codes)[count])
{
    const auto* found = std::find (codes, codes + count, code);
    return found != codes + count ? uint8_t (found - codes + 1) : 0;
}
}

// ---- What both have ----

bool HidMpg::OpenPendant (int productId)
{
    vendor = vendorOfBoth;
    product = productId;
    const auto list = listHidDevices (vendor, product);
    Handle keys, screen;
    for (const auto* each = list.get(); each != nullptr; each = each->next)
    {
        const auto handle = OpenPath (each->path);
        if (handle == nullptr)
            continue;
        if (keys == nullptr)
        {
            keys = handle;
            path = each->path;
        }
        uint8_t probe[9] = {displayReport};
        const bool hasDisplay = hid_get_feature_report (handle.get(), probe, sizeof (probe)) >= 8; // number and seven bytes
        (hasDisplay ? screen : keys) = handle;
    }
    if (keys == nullptr)
        return false;
    device = keys;
    display = screen;
    return true;
}

// In pieces of seven bytes, each after the report's number.
bool HidMpg::SendToDisplay (const std::vector<uint8_t>& bytes)
{
    constexpr size_t room = 7;
    auto* target = (display != nullptr ? display : device).get();
    for (size_t at = 0; at < bytes.size(); at += room)
    {
        uint8_t piece[1 + room] = {displayReport};
        std::copy_n (bytes.begin() + ptrdiff_t (at), std::min (room, bytes.size() - at), piece + 1);
        if (hid_send_feature_report (target, piece, sizeof (piece)) != sizeof (piece))
            return false;
    }
    return true;
}

std::unique_ptr<HidMpg_HB04> HidMpg_HB04::Create (HidServices& services)
{
    std::unique_ptr<HidMpg_HB04> pendant (new HidMpg_HB04 (services));
    return pendant->OpenPendant (productHB04) ? std::move (pendant) : nullptr;
}

int HidMpg_HB04::Process (int timeoutMs, const std::vector<HidRequest>&)
{
    return Read (inputSize, timeoutMs);
}

std::unique_ptr<HidMpg_HB04B> HidMpg_HB04B::Create (HidServices& services)
{
    std::unique_ptr<HidMpg_HB04B> pendant (new HidMpg_HB04B (services));
    return pendant->OpenPendant (productHB04B) ? std::move (pendant) : nullptr;
}

bool HidMpg_HB04B::OpenAgain()
{
    const bool isOpen = HidMpg::OpenAgain();
    if (isOpen)
        SetKeys ({});
    return isOpen;
}

// ---- One turn of the HB04B ----

int HidMpg_HB04B::Process (int timeoutMs, const std::vector<HidRequest>&)
{
    constexpr int shortestReport = 7;
    constexpr double longestTurn = 0.25, displayInterval = 0.33; // s
    const int result = Read (inputSize, timeoutMs);
    const double now = Clock::Seconds();
    const bool late = now - turnTime > longestTurn;
    turnTime = now;
    if (late)
        doubtfulTurns = samples.size();

    // All that has arrived: the wheel's counts must not pile up and move the axis later.
    turned = 0;
    for (int length = result; length >= shortestReport; length = Read (inputSize, 0))
    {
        const bool pressed = TakeReport();
        Publish();
        if (pressed)
            services.PressPendantKey (keys.word, late);
    }
    MeasureVelocity();
    if (result < 0)
    {
        keys = {}; // it is gone, and holds nothing down
        state.key = 0;
    }
    Publish();
    if (doubtfulTurns > 0)
        --doubtfulTurns;

    if (now - displayTime > displayInterval)
    {
        displayTime = now;
        UpdateDisplay();
    }
    return result;
}

// Passes the state on to the machine. When this thread was held up, it waits until the mean speed no longer includes that time;
// until then nothing jogs.
void HidMpg_HB04B::Publish()
{
    state.released = Clock::Seconds() - lastCount > meanSpan; // selecting another axis doesn't count as letting go
    if (doubtfulTurns == 0)
        services.GetMachine().SetPendantState (state);
}

/*
    Byte     2        3           4     5     6
             key      second key  step  axis  counts of the wheel since the last report
*/
bool HidMpg_HB04B::TakeReport()
{
    constexpr uint8_t steps[] = {0x0d, 0x0e, 0x0f, 0x10, 0x1a}, axes[] = {0x11, 0x12, 0x13, 0x14, 0x15, 0x16};
    constexpr WheelMode modes[] = {WheelOff, WheelJogs, WheelJogs, WheelJogs, WheelSpeed, WheelSpindle, WheelInfo};
    state.mode = placeOf (report[4], steps);
    state.axis = placeOf (report[5], axes);
    wheelMode = modes[state.axis];
    const bool pressed = TakeKeys();
    TurnWheel (int8_t (report[6]));
    return pressed;
}

// ---- Keys ----

// Of two keys that are held, the second one was pressed last and counts. Emergency stop counts whatever else is held.
bool HidMpg_HB04B::TakeKeys()
{
    const auto before = keys;
    keys.first = report[2];
    keys.second = report[3];
    const bool withFunction = keys.first == functionKey;
    // When one of two keys is let go, the other one isn't pressed: it was held before.
    const bool isOneLetGo = before.second != 0 && keys.second == 0 && (keys.first == before.first || keys.first == before.second);
    if (keys.first == emergencyStopKey || keys.second == emergencyStopKey)
        keys.word = emergencyStopKey;
    else if (keys.first == viewKey && before.first != viewKey && ! isOneLetGo)
        ChangeView();
    else if (withFunction && keys.second == viewKey && before.second != viewKey)
        ChangeGroup();
    else
        keys.word = withFunction ? keys.second << 8 : keys.second != 0 ? keys.second : keys.first;
    state.key = uint16_t (keys.word);
    return keys.word != before.word && keys.word != 0 && ! isOneLetGo;
}

void HidMpg_HB04B::ChangeView()
{
    if (wheelMode == WheelJogs)
        showMachine = ! showMachine;
    else if (wheelMode == WheelSpeed)
        overrideTarget = (overrideTarget + 1) % 3;
}

void HidMpg_HB04B::ChangeGroup()
{
    const auto& settings = services.GetSettings();
    if (wheelMode == WheelJogs)
    {
        const bool shown[] = {true, settings.positionShowsABC != 0, settings.positionShowsUVW != 0};
        do
            axisGroup = (axisGroup + 1) % 3;
        while (! shown[axisGroup]);
    }
    else if (wheelMode == WheelSpindle)
        services.ResetOverride (HidServices::Spindle);
    else if (wheelMode == WheelSpeed)
    {
        if (overrideTarget != TraverseOnly)
            services.ResetOverride (HidServices::Feed);
        if (overrideTarget != FeedOnly)
            services.ResetOverride (HidServices::Traverse);
    }
}

// ---- The wheel ----

void HidMpg_HB04B::TurnWheel (int counts)
{
    const double percent = counts / 100.0;
    if (counts != 0)
        lastCount = Clock::Seconds();
    const int axis = wheelMode == WheelJogs ? state.axis - 1 + 3 * axisGroup : -1;
    if (axis != state.axisNum)
        SelectAxis (axis);
    else
        turned += counts;

    if (wheelMode == WheelJogs)
    {
        state.delta = int8_t (counts);
        state.value = int32_t (uint32_t (state.value) + uint32_t (counts));
    }
    else if (wheelMode == WheelSpeed)
        ChangeSpeed (percent);
    else if (wheelMode == WheelSpindle)
        services.ChangeOverride (HidServices::Spindle, percent);
}

// When both overrides are changed, the one that comes to 100 % first waits there for the other one.
void HidMpg_HB04B::ChangeSpeed (double by)
{
    constexpr double tolerance = 0.0001;
    const auto& settings = services.GetSettings();
    const auto feed = [&] { return readLive (settings.speedFeedOverride); };
    const auto traverse = [&] { return readLive (settings.speedTraverseOverride); };
    if (overrideTarget == FeedOnly)
        services.ChangeOverride (HidServices::Feed, by);
    else if (overrideTarget == TraverseOnly)
        services.ChangeOverride (HidServices::Traverse, by);
    else if (by > 0.0)
    {
        services.ChangeOverride (HidServices::Traverse, by);
        if (traverse() >= 1.0 || feed() < 1.0 - tolerance)
            services.ChangeOverride (HidServices::Feed, by);
    }
    else
    {
        services.ChangeOverride (HidServices::Feed, by);
        if (feed() <= 1.0 || traverse() > 1.0 + tolerance)
            services.ChangeOverride (HidServices::Traverse, by);
    }
}

// What was turned before must not move the next axis: as if the wheel had stood still until now.
void HidMpg_HB04B::SelectAxis (int axis)
{
    constexpr double usualTurn = 0.01; // s
    state.axisNum = int8_t (axis);
    state.velocity = 0.0;
    turned = 0;
    samples.fill ({0.0, usualTurn});
    sampleTime = Clock::Seconds();
}

// The mean speed over the last passes of the thread. Of slow passes fewer count, so that the axis stops as soon.
void HidMpg_HB04B::MeasureVelocity()
{
    constexpr double shortest = 1e-6; // s
    const double now = Clock::Seconds(), passed = now - sampleTime;
    if (state.axisNum < 0 || passed <= shortest)
        return;
    sampleTime = now;
    newestSample = (newestSample + 1) % samples.size();
    samples[newestSample] = {double (turned), passed};
    Sample sum;
    for (size_t age = 0; age < samples.size() && sum.seconds < meanSpan; ++age)
    {
        const auto& sample = samples[(newestSample + samples.size() - age) % samples.size()];
        sum.counts += sample.counts;
        sum.seconds += sample.seconds;
    }
    state.velocity = sum.counts / sum.seconds;
}
