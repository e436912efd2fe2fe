#include "motion/engine/JogDevice.h"

#include "core/Clock.h"
#include "core/Live.h"
#include "motion/engine/EngineServices.h"
#include "motion/engine/MachineState.h"
#include "settings/Settings.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

using Guard = std::lock_guard<std::recursive_mutex>;

static constexpr double smallestVelocity = 1e-13;
static constexpr double stepRepeat = 0.3; // seconds between the steps of a source that stays on
static constexpr double letGo = 1.0;      // seconds without a request
static constexpr double slowestJog = 0.01;
static constexpr int firstStepCommand = 1027;

static double finiteOr (double value, double otherwise)
{
    return std::isfinite (value) ? value : otherwise;
}

static void copyVelocities (const double* from, double* to)
{
    for (int i = 0; i < axisCount; ++i)
        to[i] = finiteOr (from[i], 0.0);
}

static bool isAnySet (const double* velocities)
{
    return std::any_of (velocities, velocities + axisCount, [] (double v) { return std::abs (v) >= smallestVelocity; });
}

static bool isKnown (const double* velocities)
{
    return std::none_of (velocities, velocities + axisCount, [] (double v) { return std::isnan (v); });
}

// ---- Senders ----

static thread_local const JogSender* senderOfThread = nullptr;

JogSender::JogSender (std::string sender, Kind newKind, bool hasJustBegun)
    : name (std::move (sender)), kind (newKind), isNew (hasJustBegun), previous (std::exchange (senderOfThread, this))
{
}

JogSender::~JogSender()
{
    senderOfThread = previous;
}

const JogSender* JogSender::Current()
{
    return senderOfThread;
}

JogDeviceCls::JogDeviceCls (EngineServices& s, MachineStateCls& m) : services (s), machine (m) {}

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
    nothing is wired to reads as pressed, so one counts only when it was seen released on this connection.
*/
uint32_t JogDeviceCls::GetKeys()
{
    uint32_t inputs = machine.GetJogInputs();
    if (connectTime != machine.GetConnectTime())
    {
        connectTime = machine.GetConnectTime();
        releasedOnce = 0;
    }
    releasedOnce |= ~inputs;
    inputs &= releasedOnce;
    const uint32_t keys = inputs & 0xFF;
    if ((inputs & (1u << 10)) != 0)
        return keys << 8;
    if ((inputs & (1u << 9)) != 0)
        return keys << 16;
    if ((inputs & (1u << 8)) != 0)
        return keys << 24;
    return keys;
}

/** True when one of the pressed keys makes steps. */
bool JogDeviceCls::SumBindings (double* sum, bool withSteps)
{
    std::fill (sum, sum + axisCount, 0.0);
    bool step = false;
    const uint32_t keys = GetKeys();
    for (const auto& binding : bindings)
    {
        if ((binding.mask & keys) == 0 || (binding.step && ! withSteps))
            continue;
        step = step || binding.step;
        dirMaskStep (binding.directions, sum);
    }
    return step;
}

// ---- Requests of other threads ----

bool JogDeviceCls::SetJog (const double* velocities, bool step, int source)
{
    const auto& settings = services.GetSettings();
    {
        const Guard guard (lock);
        if (interrupted || machine.IsEStop() || (IsMoving() && mode >= SourceInputs && mode <= SourceExternal))
        {
            Refuse (source);
            return false;
        }
    }
    Wish wish;
    wish.source = source;
    copyVelocities (velocities, wish.velocity);
    wish.step = step;
    wish.speed = settings.jogSpeed;
    wish.amount = step ? settings.jogStep : settings.jogRound;
    return Start (wish);
}

void JogDeviceCls::Reset (bool clearStep)
{
    const Guard guard (lock);
    const bool keptStep = stepActive && ! clearStep;
    EndJog();
    ClearRequests();
    stepActive = keptStep;
    speed = slowestJog;
}

void JogDeviceCls::Interrupt()
{
    const Guard guard (lock);
    EndJog();
    ClearRequests();
    for (auto& [sender, request] : requests)
        Refuse (request); // also a stick that is held still
    interrupted = true;
}

void JogDeviceCls::RefusePressed()
{
    const Guard guard (lock);
    for (const int source : {SourceInputs, SourceHandwheel, SourcePendant})
        if (! IsMoving() || source != mode)
            Refuse (source);
}

void JogDeviceCls::EndInterruption()
{
    const Guard guard (lock);
    Listen (std::exchange (interrupted, false), SourceNone);
}

void JogDeviceCls::EndJog()
{
    mode = SourceNone;
    stepActive = false;
    std::fill (velocity, velocity + axisCount, 0.0);
    lastTime = Clock::Seconds();
}

void JogDeviceCls::Touch (bool renewed)
{
    const Guard guard (lock);
    lastHeld = Clock::Seconds();
    if (renewed)
        lastTime = lastHeld;
}

void JogDeviceCls::SetExpressionJog (bool step, const double* velocities, double newSpeed, double amount)
{
    const Guard guard (lock);
    const auto* sender = JogSender::Current();
    const bool isStick = sender != nullptr && sender->kind != JogSender::Asks, asks = isAnySet (velocities);
    const bool endsAll = ! asks && (! isStick || sender->kind == JogSender::EndsAll) && isKnown (velocities);
    const double asked = Permission::Current().GetMoment();
    if (asks && ! isStick && asked < allEnded)
        return; // an end that was asked for later has overtaken it
    auto& request = GetRequest (sender);
    const auto before = request.held;
    const bool hasStepped = isStick && request.step && ! step && ! request.released; // it has to be let go before it drives on
    SetRequest (request, step, velocities);
    request.isStick = isStick;
    for (size_t i = 0; isStick && i < before.size(); ++i)
        if (before[i] && before[i]->MayMove() && ! request.held[i])
            LetGo (request, i);
    const bool isLate = isStick && Clock::Seconds() - asked > longestHoldUp; // and may have been let go since
    if ((asks && (interrupted || hasStepped || isLate)) || IsHeldBack (request))
        Refuse (request);
    bool isPushed = ! isStick; // and not only held, while somebody has pushed another one since
    for (size_t i = 0; i < before.size(); ++i)
        isPushed = isPushed || (request.held[i] && ! before[i]);
    const bool mayTake = isPushed || expression == &request || ! IsInForce (*expression);
    if (asks ? ! mayTake || ! IsInForce (request) : ! endsAll && expression != &request)
        return; // who has to let go first, or is at rest, ends nobody else's
    if (endsAll)
        allEnded = std::max (allEnded, asked);
    for (auto& [name, other] : requests)
        if (endsAll && isStick && &other != &request && &other != &external)
            Refuse (other); // else its next report would undo that
    expression = &request;
    expressionSpeed = newSpeed;
    expressionAmount = amount;
}

/**
    Sticks may tell each other's places, as where the same statement stands with each device. So an axis rests as soon as one of
    them lets go of it, whoever has asked for it last.
*/
void JogDeviceCls::LetGo (const Request& request, size_t axis)
{
    expression->velocity[axis] = 0.0;
    for (auto& [sender, other] : requests)
        if (&other != &request && ! other.released && other.held[axis])
            other.held[axis] = Permission(); // what it has told is out of date
}

/** It can't be heard, and may have been let go. */
void JogDeviceCls::LoseStick (Request& request)
{
    for (size_t i = 0; i < request.held.size(); ++i)
        if (request.held[i] && request.held[i]->MayMove())
            LetGo (request, i);
    Refuse (request);
    request.heard = std::numeric_limits<double>::infinity();
}

/** What was held through a stop has to be let go first, also where another stick tells of it. */
bool JogDeviceCls::IsHeldBack (const Request& request) const
{
    const double now = Clock::Seconds();
    for (const auto& [sender, other] : requests)
        if (&other == &request || (request.isStick && other.isStick && other.free > now))
            for (size_t i = 0; i < other.held.size(); ++i)
                if (request.velocity[i] != 0.0 && other.held[i] && ! other.held[i]->MayMove())
                    return true;
    return false;
}

/** Who presses is one sender, whatever he presses; so are those who can't be told apart. */
JogDeviceCls::Request& JogDeviceCls::GetRequest (const JogSender* sender)
{
    const bool isPressed = std::isfinite (Permission::Current().GetPress());
    const std::string name = sender != nullptr ? sender->name : isPressed ? "operator" : "others";
    if (const auto found = requests.find (name); found != requests.end())
        return found->second;
    ForgetSenders();
    auto& request = requests[name];
    if (sender != nullptr && sender->isNew)
    {
        request = *newest;
        newest = &request;
    }
    return request;
}

/** Clients come and go. Who has let go long ago asks like a new one. */
void JogDeviceCls::ForgetSenders()
{
    constexpr double longAgo = 60.0; // s
    const double now = Clock::Seconds();
    for (auto each = requests.begin(); each != requests.end();)
    {
        const auto* request = &each->second;
        const bool isNeeded = request == &external || request == expression || request == newest || now - request->free < longAgo;
        each = isNeeded ? std::next (each) : requests.erase (each);
    }
}

void JogDeviceCls::KeepExpressionJog (const std::string& device)
{
    const Guard guard (lock);
    if (const auto found = requests.find (device); found != requests.end())
        found->second.heard = std::max (found->second.heard, Clock::Seconds());
}

bool JogDeviceCls::EndReport (const std::string& device, double since, bool isUnknown)
{
    const Guard guard (lock);
    const auto found = requests.find (device);
    if (found == requests.end() || found->second.time >= since)
        return found != requests.end() && ! found->second.released;
    auto& request = found->second;
    std::fill (request.velocity, request.velocity + axisCount, 0.0);
    for (size_t i = 0; i < request.held.size() && ! isUnknown; ++i)
        if (const auto held = std::exchange (request.held[i], {}); held && held->MayMove())
            LetGo (request, i);
    if (! std::exchange (request.released, true))
        request.free = Clock::Seconds();
    return false;
}

void JogDeviceCls::EndStep (const std::string& device)
{
    const Guard guard (lock);
    const auto found = requests.find (device);
    if (found == requests.end() || ! found->second.step || found->second.released)
        return;
    found->second.held = {};
    found->second.released = true;
    found->second.free = Clock::Seconds();
}

void JogDeviceCls::EndExpressionJog (const std::string& device)
{
    const Guard guard (lock);
    auto& request = requests[device];
    LoseStick (request);
    request.held.fill (Permission::None());
    request.released = true; // as far as others are concerned
    request.free = Clock::Seconds();
}

void JogDeviceCls::RefuseExpressionJog (const std::string& device)
{
    const Guard guard (lock);
    if (const auto found = requests.find (device); found != requests.end() && ! found->second.released)
        EndExpressionJog (device);
}

void JogDeviceCls::EndRequests (const std::string& names)
{
    const Guard guard (lock);
    for (auto& [sender, request] : requests)
    {
        if (sender.compare (0, names.size(), names) != 0)
            continue;
        Refuse (request);
        if (! request.released)
            request.free = std::max (request.free, Clock::Seconds() + letGo);
    }
}

void JogDeviceCls::SetExternalJog (bool step, const double* velocities)
{
    const Guard guard (lock);
    SetRequest (external, step, velocities);
}

void JogDeviceCls::Beat()
{
    const Guard guard (lock);
    const double now = Clock::Seconds(), before = std::exchange (lastBeat, now);
    if (before > 0.0 && now - before > longestHoldUp)
        ForgetSilence (before);
}

void JogDeviceCls::ForgetSilence (double since)
{
    const Guard guard (lock);
    const double deaf = Clock::Seconds() - since;
    for (auto& [sender, request] : requests)
        if (! request.released && request.free > since)
            request.free += deaf;
}

/** Who repeats a request asks with the permission of the first one, until he has let go. */
void JogDeviceCls::SetRequest (Request& request, bool step, const double* velocities)
{
    if (lastBeat > 0.0)
        Beat();
    const double now = Clock::Seconds(), asked = Permission::Current().GetMoment();
    request.time = now;
    if (isAnySet (velocities) && asked < request.ended)
        return; // its own end has overtaken it
    if (asked >= request.free)
    {
        if (! request.released)
            request.held = {}; // by silence
        request.permission = Permission::Current().MayJog() ? Permission::Current().Begun() : Permission::None();
        request.waits = 0.0;
    }
    copyVelocities (velocities, request.velocity);
    const auto* sender = JogSender::Current();
    const bool isOpen = sender != nullptr && sender->kind >= JogSender::TellsChanges && ! step;
    for (size_t i = 0; i < request.held.size(); ++i)
        if (std::abs (velocities[i]) < smallestVelocity)
            request.held[i].reset();
        else if (! std::isnan (velocities[i]) && ! request.held[i])
            request.held[i] = Permission::Current().Begun();
    const bool wasReleased = std::exchange (request.released, ! isAnySet (velocities));
    if (request.released)
    {
        request.free = wasReleased ? request.free : now;
        request.ended = std::max (request.ended, asked);
    }
    else
        request.free = std::max (request.free, isOpen ? std::numeric_limits<double>::infinity() : now + letGo);
    if (! Permission::Current().MayJog()) // no motion, but not let go either
        std::fill (request.velocity, request.velocity + axisCount, 0.0);
    request.step = step;
    request.valid = true;
    lastTime = now;
    const bool isServed = IsMoving() && (&request == &external ? mode == SourceExternal : mode == SourceExpression);
    if (request.released || isServed)
        request.waits = 0.0;
    else if (request.waits == 0.0)
        request.waits = now;
    const bool isPlace = sender != nullptr && sender->kind >= JogSender::TellsPlace && ! step;
    request.heard = isPlace ? now : std::numeric_limits<double>::infinity();
}

/** One that was in force has been made until now, and may still be repeated. */
void JogDeviceCls::ClearRequests()
{
    for (auto& [sender, request] : requests)
    {
        if (isAnySet (request.velocity))
            request.free = std::max (request.free, Clock::Seconds() + letGo);
        std::fill (request.velocity, request.velocity + axisCount, 0.0);
        request.valid = false;
    }
    expressionSpeed = services.GetSettings().jogSpeed;
}

// ---- State ----

bool JogDeviceCls::IsMoving() const
{
    return isAnySet (velocity);
}

bool JogDeviceCls::IsJogging()
{
    const Guard guard (lock);
    return IsMoving();
}

bool JogDeviceCls::IsJoggingKeys (bool& step)
{
    const Guard guard (lock);
    step = stepActive;
    return IsMoving();
}

int JogDeviceCls::GetMode()
{
    const Guard guard (lock);
    return mode;
}

bool JogDeviceCls::IsActive()
{
    return GetMode() != SourceNone;
}

void JogDeviceCls::GetVelocities (double* out, bool* blocked)
{
    const Guard guard (lock);
    for (int i = 0; i < axisCount; ++i)
    {
        if (std::abs (velocity[i]) <= 1e-11)
            blocked[i] = false;
        out[i] = std::abs (velocity[i]) <= 1e-11 || blocked[i] ? 0.0 : velocity[i];
    }
    plannerSpeed = speed;
    plannerRound = rounding;
}

// ---- Starting ----

bool JogDeviceCls::Start (Wish wish)
{
    // The speed of a jog that is still under way is not for a step.
    if (! wish.permission.MayJog() || (wish.step && engine != nullptr && ! engine->IsReadyForCommand()))
        return false;
    {
        const Guard guard (lock);
        const bool busy = wish.step ? stepActive : mode >= SourceInputs && mode <= SourceExternal;
        if (busy || ! machine.IsVersionValid() || machine.GetRunState().GetPendingEvent() != 0)
            return false;
        copyVelocities (wish.velocity, velocity);
        if (! IsMoving())
            return false;
        mode = wish.source;
        stepActive = wish.step;
        speed = std::max (slowestJog, finiteOr (wish.speed, 0.0));
        rounding = finiteOr (wish.step ? services.GetSettings().jogRound : wish.amount, 0.0);
        lastTime = lastHeld = Clock::Seconds();
    }
    // A jog that is under way goes on with the new values.
    if (engine == nullptr || ! engine->IsReadyForCommand())
        return false;
    {
        const Permission::Scope scope (wish.permission);
        if (wish.step ? engine->StartJogToTarget (wish.velocity, wish.speed, wish.amount) : engine->StartJogMove())
            return true;
    }
    const Guard guard (lock);
    EndJog();
    Refuse (wish.source);
    return false;
}

/** It can't begin at once, and must not begin later: the source has to be let go first. */
void JogDeviceCls::Refuse (int source)
{
    if (source <= SourcePendant)
        pressed[source] = Permission::None();
    else if (source >= SourceKeys)
        Permission::Lapse(); // a held key asks again and again
    else
        for (auto& [sender, request] : requests)
            if ((&request == &external) == (source == SourceExternal))
                Refuse (request);
}

void JogDeviceCls::Refuse (Request& request)
{
    request.permission = Permission::None();
    for (auto& axis : request.held)
        if (axis)
            axis = Permission::None();
    request.valid = false;
    std::fill (request.velocity, request.velocity + axisCount, 0.0);
}

/** One that had to wait, as for a link that was held up, has been given up. */
bool JogDeviceCls::TakeRequest (Request& request)
{
    constexpr double patience = 0.5; // s
    const bool asked = request.valid && isAnySet (request.velocity);
    request.valid = false;
    const double since = std::exchange (request.waits, 0.0);
    if (! asked || since == 0.0 || Clock::Seconds() - since <= patience)
        return asked;
    Refuse (request);
    return false;
}

bool JogDeviceCls::IsHandwheelAtRest() const
{
    return machine.GetCtrlMpgVelocity() == 0.0 && ! machine.GetStatus().ctrlMpgInDoubt;
}

/** Who is silent may ask. Who asks while another one has the machine is refused. */
void JogDeviceCls::Listen (bool taken, int owner)
{
    const bool silent[] = {
        true, GetKeys() == 0, IsHandwheelAtRest(), machine.GetPendantState().released, ! expression->valid, ! external.valid};
    for (int source = SourceInputs; source <= SourceExternal; ++source)
        if (silent[source])
        {
            if (source <= SourcePendant)
                pressed[source] = Permission();
            inputsStep = inputsStep && source != SourceInputs;
        }
        else if (taken && source != owner)
            Refuse (source);
}

/** A request that comes while the last motion still ends waits for that, but no longer than its patience. */
bool JogDeviceCls::Process()
{
    const bool mayStart = machine.IsInitialized() && services.IsUIReady() && ! machine.IsEStop();
    const bool isReady = engine != nullptr && engine->IsReadyForCommand();
    Wish wish;
    {
        const Guard guard (lock);
        Listen (std::exchange (interrupted, false) || ! mayStart, SourceNone);
        if (! mayStart || ! isReady)
            return false;
        const bool expressionAsked = TakeRequest (*expression);
        const bool externalAsked = TakeRequest (external);
        ReleaseJog (expressionAsked, externalAsked);
        wish = ChooseSource (expressionAsked, externalAsked);
        if (wish.source != SourceNone) // be it that it may not begin
        {
            if (expressionAsked && wish.source != SourceExpression)
                Refuse (SourceExpression);
            if (externalAsked && wish.source != SourceExternal)
                Refuse (SourceExternal);
            Listen (true, wish.source);
        }
    }
    return wish.source != SourceNone && Start (wish);
}

/**
    Nothing moves now. A source that still asks starts again: a continuous jog at once, a step when the last one has been
    executed and its source was silent or has waited long enough.
*/
void JogDeviceCls::ReleaseJog (bool expressionAsked, bool externalAsked)
{
    // A device that always reports asks again and again while a key is held.
    const bool isHeldKey = mode == SourceExpression && expression->isStick && ! expression->released;
    const bool waited = Clock::Seconds() - (isHeldKey ? lastHeld : lastTime) > stepRepeat;
    bool silent = false;
    switch (mode)
    {
        case SourceInputs: silent = GetKeys() == 0; break;
        case SourceHandwheel: silent = IsHandwheelAtRest(); break;
        case SourcePendant: silent = machine.GetPendantState().velocity == 0.0; break;
        case SourceExpression: silent = ! expressionAsked && ! isHeldKey; break;
        case SourceExternal: silent = ! externalAsked; break;
        default: return;
    }
    const bool requested = (mode == SourceExpression && ! isHeldKey) || mode == SourceExternal;
    if (stepActive && ! (requested ? silent : machine.IsBufferEmpty() && (silent || waited)))
        return;
    EndJog();
}

JogDeviceCls::Wish JogDeviceCls::ChooseSource (bool expressionAsked, bool externalAsked)
{
    const auto& settings = services.GetSettings();
    if (GetKeys() != 0)
    {
        Wish wish;
        wish.source = SourceInputs;
        wish.step = SumBindings (wish.velocity, true);
        if (std::exchange (inputsStep, wish.step) && ! wish.step)
            Refuse (SourceInputs); // the selector was let go first
        wish.speed = wish.step ? settings.jogSpeedKbd : PotSpeed (settings.jogSpeedKbd);
        wish.amount = wish.step ? settings.jogStep : settings.jogRound;
        wish.permission = pressed[SourceInputs];
        return wish;
    }
    if (expressionAsked)
        return FromRequest (*expression, SourceExpression, expressionSpeed, expressionAmount);
    if (externalAsked)
        return FromRequest (external, SourceExternal, settings.jogSpeed, external.step ? settings.jogStep : settings.jogRound);
    if (machine.GetPendantState().velocity != 0.0)
        return FromWheel (ReadPendant(), SourcePendant);
    if (settings.ioMPGEnabled != 0)
        return FromWheel (ReadHandwheel(), SourceHandwheel);
    return {};
}

JogDeviceCls::Wish JogDeviceCls::FromRequest (const Request& request, int source, double newSpeed, double amount) const
{
    Wish wish;
    wish.source = source;
    wish.permission = request.permission;
    wish.step = request.step;
    wish.speed = newSpeed;
    wish.amount = amount;
    for (int i = 0; i < axisCount; ++i)
        wish.velocity[i] = ! request.step || std::abs (request.velocity[i]) > 0.5 ? request.velocity[i] : 0.0;
    return wish;
}

// ---- Handwheels ----

JogDeviceCls::Wish JogDeviceCls::FromWheel (const Wheel& wheel, int source) const
{
    Wish wish;
    if (! wheel.IsTurning())
        return wish;
    const auto& settings = services.GetSettings();
    wish.source = source;
    wish.permission = pressed[source];
    wish.step = settings.ioMPGModeStep[wheel.range] != 0;
    wish.speed = settings.ioMPGModeSpeed[wheel.range];
    wish.amount = settings.ioMPGModeRound[wheel.range];
    wish.velocity[wheel.axis] =
        wish.step ? std::copysign (1.0, wheel.velocity) * settings.ioMPGAxisDir[wheel.axis] : WheelVelocity (wheel);
    return wish;
}

double JogDeviceCls::WheelVelocity (const Wheel& wheel) const
{
    constexpr double slowestTurn = 0.025;
    double factor = wheel.velocity / 100.0;
    if (std::abs (factor) < slowestTurn)
        factor = std::copysign (slowestTurn, factor);
    return factor * services.GetSettings().ioMPGAxisDir[wheel.axis];
}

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

/** The potentiometer slows jogs down: half speed at its set centre, rest at the end of its range. */
double JogDeviceCls::PotSpeed (double fullSpeed) const
{
    const auto& settings = services.GetSettings();
    const double part = 1.0 - std::log (machine.GetJogPot() / settings.jogPotCenterR0 + 1.0) / settings.jogPotCenterR1;
    return std::max (0.0, finiteOr (fullSpeed * part, 0.0));
}

// ---- While a jog runs ----

void JogDeviceCls::CheckTimeout()
{
    const Guard guard (lock);
    const double now = Clock::Seconds();
    const int timeout = services.GetSettings().jogTimeout;
    const bool ofWindow = mode == SourceKeys || mode == SourceButtons;
    const bool unseen = ofWindow && ! stepActive && now - lastHeld > longestHoldUp;
    Listen (IsMoving(), mode);
    if (unseen || (timeout != 0 && now - lastTime > timeout / 1000.0))
    {
        EndJog();
        ClearRequests();
        return;
    }
    if (ofWindow)
        return;
    if (! RefreshVelocities())
    {
        // It stays the source: it may take the axes up again while they brake.
        std::fill (velocity, velocity + axisCount, 0.0);
        ClearRequests();
    }
    lastTime = now;
}

/** A pause has ended it: who resumes the program means that one. */
bool JogDeviceCls::IsInForce (const Request& request)
{
    return isAnySet (request.velocity) && request.permission.MayMove();
}

/** False when the source has fallen silent. */
bool JogDeviceCls::RefreshVelocities()
{
    const auto& settings = services.GetSettings();
    switch (mode)
    {
        case SourceInputs:
            if (GetKeys() == 0)
                return false;
            SumBindings (velocity, false);
            speed = PotSpeed (settings.jogSpeedKbd);
            return true;
        case SourceHandwheel: return RefreshFromWheel (ReadHandwheel());
        case SourcePendant: return RefreshFromWheel (ReadPendant());
        case SourceExpression:
            for (auto& [sender, request] : requests)
                if (Clock::Seconds() - request.heard > longestHoldUp)
                    LoseStick (request);
            if (! IsInForce (*expression) || (expression->step && ! stepActive))
                return false;
            copyVelocities (expression->velocity, velocity);
            speed = finiteOr (expressionSpeed, 0.0);
            return true;
        case SourceExternal:
            if (! IsInForce (external) || (external.step && ! stepActive))
                return false;
            copyVelocities (external.velocity, velocity);
            speed = settings.jogSpeed;
            return true;
        default: return false;
    }
}

bool JogDeviceCls::RefreshFromWheel (const Wheel& wheel)
{
    const auto& settings = services.GetSettings();
    if (! wheel.IsTurning() || settings.ioMPGModeStep[wheel.range] != 0)
        return false;
    std::fill (velocity, velocity + axisCount, 0.0);
    velocity[wheel.axis] = WheelVelocity (wheel);
    speed = settings.ioMPGModeSpeed[wheel.range];
    return true;
}
