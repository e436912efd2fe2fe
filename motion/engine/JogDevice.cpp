#include "motion/engine/JogDevice.h"

#include "core/Clock.h"
#include "motion/engine/EngineServices.h"
#include "motion/engine/MachineState.h"
#include "settings/Settings.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

using Guard = std::lock_guard<std::recursive_mutex>;

static constexpr double stepRepeat = 0.3; // seconds between the steps of a source that is held
static constexpr double slowestJog = 0.01;
static constexpr int firstStepCommand = 1027;

static double finiteOr (double value, double otherwise)
{
    return std::isfinite (value) ? value : otherwise;
}

/** For a step, a stick has to be pushed more than half way. */
static std::array<double, axisCount> copyVelocities (const double* from, bool step)
{
    std::array<double, axisCount> velocity{};
    for (size_t i = 0; i < velocity.size(); ++i)
        velocity[i] = std::isfinite (from[i]) && (! step || std::abs (from[i]) > 0.5) ? from[i] : 0.0;
    return velocity;
}

static bool isAnySet (const std::array<double, axisCount>& velocity)
{
    return std::any_of (velocity.begin(), velocity.end(), [] (double v) { return std::abs (v) >= 1e-13; });
}

JogDeviceCls::JogDeviceCls (EngineServices& s, MachineStateCls& m)
    : services (s), machine (m), others (requests[SourceExpression])
{
    for (int source = 0; source < (int) requests.size(); ++source)
        requests[(size_t) source].source = source;
    constexpr double always = std::numeric_limits<double>::infinity();
    constexpr double letGo = 1.0; // s: programs seldom say that they have let go
    others.handle = DeadMansHandle (always, letGo);
}

// ---- Bindings of the jog inputs ----

void JogDeviceCls::AddBinding (int commandId, int inputSpec)
{
    Binding binding;
    const int shift = (inputSpec - 1) & 31;
    const std::pair<int, uint32_t> groups[] = {{0x1000, 1u}, {0x2000, 1u << 8}, {0x4000, 1u << 16}, {0x8000, 1u << 24}};
    for (const auto& [flag, firstBit] : groups)
        if ((inputSpec & flag) != 0)
        {
            binding.mask = firstBit << shift;
            break;
        }

    binding.directions = jogDirections (commandId);
    binding.step = commandId >= firstStepCommand;

    const Guard guard (lock);
    bindings.push_back (binding);
}

void JogDeviceCls::ClearBindings()
{
    const Guard guard (lock);
    bindings.clear();
}

/**
    The keys of the inputs that are pressed, moved into the group that the selector inputs choose. An inverted input that
    nothing is wired to reads as pressed, so a key counts only when it was seen released on this connection. Selectors are
    switches and may stay on.
*/
uint32_t JogDeviceCls::GetKeys()
{
    const uint32_t inputs = machine.GetJogInputs();
    if (connectTime != machine.GetConnectTime())
    {
        connectTime = machine.GetConnectTime();
        releasedOnce = 0;
    }
    releasedOnce |= ~inputs;
    const uint32_t keys = inputs & releasedOnce & 0xFF;
    if ((inputs & (1u << 10)) != 0)
        return keys << 8;
    if ((inputs & (1u << 9)) != 0)
        return keys << 16;
    if ((inputs & (1u << 8)) != 0)
        return keys << 24;
    return keys;
}

JogDeviceCls::Wish JogDeviceCls::ReadInputs()
{
    const auto& settings = services.GetSettings();
    Wish wish;
    const uint32_t keys = GetKeys();
    for (const auto& binding : bindings)
        if ((binding.mask & keys) != 0)
        {
            wish.step = wish.step || binding.step;
            dirMaskStep (binding.directions, wish.velocity.data());
        }
    wish.speed = wish.step ? settings.jogSpeedKbd : PotSpeed (settings.jogSpeedKbd);
    wish.amount = wish.step ? settings.jogStep : settings.jogRound;
    return wish;
}

/** The potentiometer slows jogs down: half speed at its set centre, the slowest at its end. (0 would mean "none given".) */
double JogDeviceCls::PotSpeed (double fullSpeed) const
{
    const auto& settings = services.GetSettings();
    const double part = 1.0 - std::log (machine.GetJogPot() / settings.jogPotCenterR0 + 1.0) / settings.jogPotCenterR1;
    return std::max (slowestJog, finiteOr (fullSpeed * part, 0.0));
}

// ---- Handwheels ----

JogDeviceCls::Wheel JogDeviceCls::ReadPendant() const
{
    const auto pendant = machine.GetPendantState();
    Wheel wheel;
    wheel.velocity = finiteOr (pendant.velocity, 0.0);
    if (pendant.axisNum < axisCount)
        wheel.axis = pendant.axisNum;
    if (pendant.mode >= 1 && pendant.mode <= 5)
        wheel.range = pendant.mode - 1;
    return wheel;
}

/** The selector switches are inputs of the controller's control word. */
JogDeviceCls::Wheel JogDeviceCls::ReadHandwheel() const
{
    const uint32_t ctrl = machine.GetCtrl();
    const auto isOn = [ctrl] (int bit) { return (ctrl >> bit & 1u) != 0; };

    Wheel wheel;
    wheel.velocity = finiteOr (machine.GetCtrlMpgVelocity(), 0.0);
    const int axis = isOn (3) + 2 * isOn (4);
    if (axis > 0)
        wheel.axis = axis - 1 + (isOn (11) ? 3 : 0);
    const int range = isOn (1) + 2 * isOn (2);
    if (range > 0 && ! isOn (10))
        wheel.range = range - 1;
    else if (range == 1 || range == 2)
        wheel.range = range + 2;
    return wheel;
}

JogDeviceCls::Wish JogDeviceCls::FromWheel (const Wheel& wheel) const
{
    constexpr double slowestTurn = 0.025;
    Wish wish;
    if (wheel.velocity == 0.0 || wheel.axis < 0 || wheel.range < 0)
        return wish;
    const auto& settings = services.GetSettings();
    wish.step = settings.ioMPGModeStep[wheel.range] != 0;
    wish.speed = settings.ioMPGModeSpeed[wheel.range];
    wish.amount = settings.ioMPGModeRound[wheel.range];
    const double turn = wish.step ? 1.0 : std::max (slowestTurn, std::abs (wheel.velocity) / 100.0);
    wish.velocity[(size_t) wheel.axis] = std::copysign (turn, wheel.velocity) * settings.ioMPGAxisDir[wheel.axis];
    return wish;
}

// ---- What the sources ask for ----

void JogDeviceCls::Tell (Request& request, const Wish& wish, bool isHeld, bool mayBegin)
{
    ObeyStops();
    const double now = Clock::Seconds();
    const bool isPush = isHeld && ! request.handle.IsHeld();
    if (isHeld && ! isPush && request.wish.step && ! wish.step)
        request.handle.Spend(); // the key that chose steps was released first: the axes must not run on
    request.handle.Tell (isHeld, mayBegin, now);
    request.wish = wish;
    if (! isPush)
        return;
    request.isStepDue = request.handle.MayMove (now);
    if (mayBegin && ! request.isStepDue)
        services.SetStatusText (services.Translate ("No jog: let go first, then push again."));
}

void JogDeviceCls::SetJog (const double* velocities, bool step, int source, bool mayBegin)
{
    const auto& settings = services.GetSettings();
    const Wish wish{copyVelocities (velocities, step), step, 0.0, step ? settings.jogStep : settings.jogRound};
    const Guard guard (lock);
    Tell (requests[(size_t) source], wish, isAnySet (wish.velocity), mayBegin);
}

void JogDeviceCls::SetExpressionJog (bool step, const double* velocities, double speed, double amount)
{
    const Wish wish{copyVelocities (velocities, step), step, std::max (slowestJog, finiteOr (speed, 0.0)),
                    finiteOr (amount, 0.0)};
    if (auto* text = JogText::Current())
        text->Add (wish);
    else
        TellOthers (SourceExpression, wish);
}

void JogDeviceCls::SetExternalJog (bool step, const double* velocities)
{
    const auto& settings = services.GetSettings();
    TellOthers (SourceExternal, {copyVelocities (velocities, step), step, 0.0, step ? settings.jogStep : settings.jogRound});
}

void JogDeviceCls::TellOthers (int source, const Wish& wish)
{
    const bool asks = isAnySet (wish.velocity);
    if (asks && ! Permission::Current().Holds())
        return;
    const Guard guard (lock);
    others.source = source;
    asker = std::this_thread::get_id();
    Tell (others, wish, asks);
    others.isStepDue = others.isStepDue && asks;
    if (const double now = Clock::Seconds(); wish.step || ! others.handle.MayMove (now))
        others.handle.Tell (false, true, now); // the program holds nothing: it has asked for one step, or in vain
}

void JogDeviceCls::EndJogOf (std::thread::id thread)
{
    const Guard guard (lock);
    if (asker == thread)
        Tell (others, {}, false);
}

void JogDeviceCls::TellText (const std::string& name, const Wish& wish, bool isRefused)
{
    constexpr double tremble = 0.3; // s: so long a stick that is held may read as released
    const Guard guard (lock);
    const auto [text, isNew] = texts.try_emplace (name);
    if (isNew)
    {
        text->second.source = SourceExpression;
        text->second.handle = DeadMansHandle (DeadMansHandle::longestSilence, tremble);
    }
    Tell (text->second, wish, isAnySet (wish.velocity));
    if (isRefused)
        Spend (text->second);
}

void JogDeviceCls::ReadController()
{
    const auto& settings = services.GetSettings();
    Tell (requests[SourceInputs], ReadInputs(), GetKeys() != 0);
    const auto pendant = machine.GetPendantState();
    Tell (requests[SourcePendant], FromWheel (ReadPendant()), pendant.velocity != 0.0 || ! pendant.released);
    const auto wheel = settings.ioMPGEnabled != 0 ? ReadHandwheel() : Wheel();
    Tell (requests[SourceHandwheel], FromWheel (wheel), wheel.velocity != 0.0 || machine.GetStatus().ctrlMpgInDoubt);
}

// ---- Whatever ends a jog, its source has to let go ----

template <typename Function>
void JogDeviceCls::ForEach (Function function)
{
    for (auto& request : requests)
        function (request);
    for (auto& [name, request] : texts)
        function (request);
}

void JogDeviceCls::Spend (Request& request)
{
    request.handle.Spend();
    request.isStepDue = false;
    if (&request == &others)
        request.handle.Tell (false, true, Clock::Seconds()); // programs seldom say that they have let go
}

/** After a stop every source has to let go first, even one that reads as released now: a stick may tremble. */
void JogDeviceCls::ObeyStops()
{
    if (permission.Holds())
        return;
    permission = Permission();
    ForEach ([this] (Request& request) { Spend (request); });
}

/** Sources that are held now, but for `except`, have to let go before they can jog. Steps that wait are dropped. */
void JogDeviceCls::SpendHeld (const Request* except)
{
    ForEach (
        [=] (Request& request)
        {
            if (&request == except)
                return;
            request.isStepDue = false;
            if (request.handle.IsHeld())
                Spend (request);
        });
}

void JogDeviceCls::Interrupt()
{
    const Guard guard (lock);
    SpendHeld (nullptr);
    interrupted = true;
}

void JogDeviceCls::EndInterruption()
{
    const Guard guard (lock);
    if (! std::exchange (interrupted, false))
        return;
    ReadController();
    SpendHeld (nullptr);
}

/**
    True when the sources haven't been read for a while, as the controller was silent: what was pressed meanwhile is forgotten.
    Call it without the lock, as the controller may take long to answer.
*/
bool JogDeviceCls::WasControllerSilent()
{
    const double now = Clock::Seconds();
    if (now - std::exchange (lastLook, now) <= DeadMansHandle::longestSilence)
        return false;
    machine.CtrlPollNow(); // the last report may be as old as the silence
    lastLook = Clock::Seconds();
    return true;
}

// ---- Starting ----

bool JogDeviceCls::MayBegin (const Request& request) const
{
    const double now = Clock::Seconds();
    const bool isHeld = request.handle.MayMove (now);
    if (! isAnySet (request.wish.velocity))
        return false;
    if (! request.wish.step)
        return isHeld;
    const bool repeats =
        request.source <= SourcePendant || (request.source == SourceKeys && services.GetSettings().jogContinuousStep != 0);
    return request.isStepDue || (isHeld && repeats && now - request.stepTime > stepRepeat);
}

JogDeviceCls::Request* JogDeviceCls::Choose()
{
    Request* chosen = nullptr;
    ForEach (
        [&] (Request& request)
        {
            if (chosen == nullptr && MayBegin (request))
                chosen = &request;
        });
    return chosen;
}

bool JogDeviceCls::Process()
{
    const bool isTaken = WasControllerSilent() || ! machine.IsInitialized() || ! services.IsUIReady() || machine.IsEStop();
    const bool isReady = engine != nullptr && engine->IsReadyForCommand() && machine.GetRunState().GetPendingEvent() == 0;
    Wish wish;
    Permission asked;
    {
        const Guard guard (lock);
        ReadController();
        if (isTaken)
            SpendHeld (nullptr);
        auto* chosen = isReady ? Choose() : nullptr;
        if (chosen == nullptr)
            return false;
        SpendHeld (chosen);
        chosen->isStepDue = false;
        chosen->stepTime = Clock::Seconds();
        current = chosen;
        wish = inWork = chosen->wish;
        asked = permission;
    }
    const Permission::Scope scope (asked);
    if (wish.step ? engine->StartJogToTarget (wish.velocity.data(), GetSpeedOf (wish), wish.amount) : engine->StartJogMove())
        return true;
    End();
    return false;
}

// ---- While a jog runs ----

void JogDeviceCls::Refresh()
{
    const bool wasSilent = WasControllerSilent();
    const Guard guard (lock);
    ReadController();
    SpendHeld (wasSilent ? nullptr : current);
    if (current == nullptr || inWork.step)
        return;
    const auto& wish = current->wish;
    const bool isHeld = current->handle.MayMove (Clock::Seconds()) && ! wish.step;
    if (isHeld)
        current->isStepDue = false; // the jog that runs follows this push
    inWork = {isHeld ? wish.velocity : Velocities(), false, wish.speed, inWork.amount};
}

void JogDeviceCls::End()
{
    const Guard guard (lock);
    if (current != nullptr && ! inWork.step && ! current->isStepDue && current->handle.MayMove (Clock::Seconds()))
        Spend (*current);
    current = nullptr;
    inWork = {};
}

bool JogDeviceCls::IsActive()
{
    return GetMode() != SourceNone;
}

int JogDeviceCls::GetMode()
{
    const Guard guard (lock);
    return current != nullptr ? current->source : SourceNone;
}

bool JogDeviceCls::IsJogging()
{
    const Guard guard (lock);
    return isAnySet (inWork.velocity);
}

/** A wish without a speed takes that of the jog panel, which the operator may change while the axes move. */
double JogDeviceCls::GetSpeedOf (const Wish& wish) const
{
    return std::max (slowestJog, wish.speed > 0.0 ? wish.speed : services.GetSettings().jogSpeed);
}

void JogDeviceCls::GetVelocities (double* out, bool* blocked)
{
    const Guard guard (lock);
    for (int i = 0; i < axisCount; ++i)
    {
        const double velocity = inWork.velocity[(size_t) i];
        if (std::abs (velocity) <= 1e-11)
            blocked[i] = false;
        out[i] = std::abs (velocity) <= 1e-11 || blocked[i] ? 0.0 : velocity;
    }
    plannerSpeed = GetSpeedOf (inWork);
    plannerRound = inWork.step ? services.GetSettings().jogRound : inWork.amount;
}

// ---- Texts ----

static thread_local JogText* textOfThread = nullptr;

JogText::JogText (JogDeviceCls& device, std::string textName)
    : jog (device), name (std::move (textName)), previous (std::exchange (textOfThread, this))
{
}

JogText::~JogText()
{
    textOfThread = previous;
    jog.TellText (name, wish, isRefused);
}

JogText* JogText::Current()
{
    return textOfThread;
}

bool JogText::IsHeld() const
{
    return isAnySet (wish.velocity);
}

/** A text may have a statement for each axis. */
void JogText::Add (const JogDeviceCls::Wish& next)
{
    auto sum = wish.velocity;
    for (size_t i = 0; i < sum.size(); ++i)
        sum[i] = next.velocity[i] != 0.0 ? next.velocity[i] : sum[i];
    if (isAnySet (next.velocity))
        wish = next;
    wish.velocity = sum;
}
