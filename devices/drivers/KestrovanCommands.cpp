#include "core/Clock.h"
#include "devices/drivers/ControllerKestrovan.h"
#include "devices/drivers/SpindleSignal.h"
#include "machine/MachineStatus.h"
#include "machine/RunState.h"
#include "settings/Settings.h"

#include <cmath>
#include <numeric>

// ---- Emergency stop, begin and end ----

/** Goes out at once, whatever the device is doing, and again and again until the device has it or is given up. */
bool ControllerKestrovan::CmdEStop (bool on)
{
    constexpr double leastPatience = 100.0; // ms
    if (link == nullptr)
        return false;
    const auto givenUp = [this, end = Clock::Milliseconds() + leastPatience]
    { return services.IsCloseWanted() && Clock::Milliseconds() > end; };
    const auto mustStop = std::exchange (link->MustStop, givenUp);
    // After it the device would go on with what it still holds. One that isn't in force has stopped nothing.
    const bool isReleased = ! on && (IsEStopInForce() || estopActive);
    int result = isReleased ? ctrlAbort (*link) : CtrlAccepted;
    if (result >= 0)
        result = ctrlEStop (*link, on);
    link->MustStop = mustStop;
    estopSent = estopSent || on; // a release is not counted
    return Finish (result);
}

bool ControllerKestrovan::CmdBegin (int sourceIndex, int line, int flags, const int32_t*)
{
    DiscardMoves();
    // Moves go by differences, so they start from where the device really is.
    if (! WaitForSlots (0, false) || ! Finish (ReadStatus()))
        return false;
    std::copy_n (link->Status.Position, 9, lastSteps.begin());
    std::copy_n (link->Status.Backlash, 9, lastBacklash.begin());
    markedCycles = 0;
    sentTimes.clear();
    spindleTurns = link->Status.SpindleDir != 0;
    services.GetStatus().movesLost = false;
    movesEnd = 0.0;
    if (! Write ({ctrlWriteConfig, ctrlWriteLimitInvert, ctrlWriteLimitPins}) || ! WriteThc())
        return false;
    return Finish (ctrlBegin (*link, sourceIndex, line, flags));
}

/**
    For everything but what moves or switches on. An emergency stop that comes in between goes out first and only holds it up, and
    after a silence of the link the device has it as soon as it can hear again.
*/
template <typename Request>
bool ControllerKestrovan::Send (bool isImmediate, Request request)
{
    int result = CtrlGivenUp;
    while (result == CtrlGivenUp && ! services.IsCloseWanted() && WaitForSlots (0, isImmediate))
    {
        link->Urgent = true;
        result = request (*link);
        link->Urgent = false;
        if (result == CtrlGivenUp)
            SendPostedEStop();
    }
    return result != CtrlGivenUp && Finish (result);
}

/** For what moves or switches on: only as long as it is wanted. After a stop nobody would switch it off again. */
template <typename Condition, typename Request>
bool ControllerKestrovan::SendWhile (Condition isWanted, bool isImmediate, Request request)
{
    if (! WaitForSlots (0, isImmediate))
        return false;
    const auto mustStop = link->MustStop;
    link->MustStop = [&] { return ! isWanted() || mustStop(); };
    const int result = request (*link);
    link->MustStop = mustStop;
    return Finish (result);
}

template <typename Request>
bool ControllerKestrovan::Switch (bool on, bool isImmediate, Request request)
{
    const auto permission = Permission::Current();
    return on ? SendWhile ([&] { return permission.Holds(); }, isImmediate, request) : Send (isImmediate, request);
}

bool ControllerKestrovan::CmdAbort()
{
    return Send (true, ctrlAbort);
}

// ---- Moves ----

static constexpr uint8_t followsSpindle = 0x80, jog = 0x20, lastOfBlocks = 31; // flags of moves
static constexpr double ticksPerMs = 204000.0;
static constexpr int mostPackedSteps = 32000;

// ms
static double getCycle (const CtrlContext& link)
{
    return link.Config.Clock / ticksPerMs;
}

/** Ticks between two steps, so that all of them fill one cycle: at most, in whole microseconds. */
static int32_t getStepPeriod (uint32_t cycleTicks, int64_t steps)
{
    constexpr int64_t ticksPerSecond = 204000000, ticksPerUs = 204;
    const int64_t cyclesPerSecond = ticksPerSecond / cycleTicks;
    if (steps > 10000)
        return 20;
    if (steps > 1000)
        return int32_t (10000000 / (cyclesPerSecond * steps) * 20);
    return int32_t (1000000 / (cyclesPerSecond * std::max<int64_t> (steps, 1)) * ticksPerUs);
}

/** The same for several cycles. Rounded like that they would be too short, and an axis would be too fast for its thread. */
static int32_t getExactPeriod (uint32_t cycleTicks, int cycles, int64_t steps)
{
    constexpr int64_t unit = 20;
    const int64_t ticks = int64_t (cycleTicks) * cycles / std::max<int64_t> (steps, 1);
    return int32_t (std::max<int64_t> (1, (ticks + unit / 2) / unit) * unit);
}

bool ControllerKestrovan::CmdMove (int sourceIndex, int line, const int32_t* steps, const int16_t* backlash, uint8_t flags,
                                   float velocity, float acceleration)
{
    constexpr uint32_t longestCycle = 102000000;
    if (link == nullptr || services.GetStatus().movesLost)
        return false;
    lastMoveTime = Clock::Milliseconds();
    if (link->Config.Clock < 1 || link->Config.Clock > longestCycle)
    {
        Close();
        return false;
    }
    if (waiting && waiting->flags != flags && ! SendWaiting())
        return false;

    Cycle cycle{sourceIndex, line, {}, {}, flags, velocity, acceleration};
    std::copy_n (steps, 9, cycle.steps.begin());
    if (backlash != nullptr)
        std::copy_n (backlash, 9, cycle.backlash.emplace().begin());
    services.GetStatus().bufferEmpty = false;
    if ((flags != jog && flags != followsSpindle) || 1 + waitingCycles >= GetCyclesOfMove())
        return MakeMove (cycle);
    waiting = cycle;
    looksSince = 0;
    ++waitingCycles;
    ++markedCycles;
    return true;
}

/**
    A jog, and what follows the spindle, goes in moves of one cycle. Where the answers take longer than that, a move holds
    several: else the axes would wait for each, and fall behind the spindle in its thread.
*/
int ControllerKestrovan::GetCyclesOfMove() const
{
    constexpr double reserve = 2.0;
    constexpr int most = 8;
    const double time = std::max (link->UsualTime, link->MeanTime);
    return services.GetSettings().deviceMaxPacket > 1 ? std::min (most, int (std::ceil (reserve * time / getCycle (*link)))) : 1;
}

bool ControllerKestrovan::SendWaiting()
{
    if (! waiting)
        return link != nullptr;
    --markedCycles; // it counts itself
    const bool done = MakeMove (*waiting);
    markedCycles += done ? 0 : 1;
    return done;
}

/** From where the last one has ended, in the time of all that have waited for it. */
bool ControllerKestrovan::MakeMove (const Cycle cycle)
{
    const auto& settings = services.GetSettings();
    CtrlMove move;
    int64_t most = 0;
    std::array<int64_t, 9> newBacklash{};
    areAxesFast = false;
    for (size_t i = 0; i < 9; ++i)
    {
        if (cycle.backlash)
            newBacklash[i] = move.backlash[i] = (*cycle.backlash)[i];
        const int64_t way = (cycle.steps[i] - newBacklash[i]) - (lastSteps[i] - (cycle.backlash ? lastBacklash[i] : 0));
        most = std::max (most, std::abs (way));
        move.deltas[i] = int32_t (way);
        const double wayOfCycle = double (way) / (1 + markedCycles);
        areAxesFast = areAxesFast || ! settings.CanStartWith (int (i), wayOfCycle / settings.motorStepsPerUnit[i]);
    }
    if (most > std::numeric_limits<int32_t>::max())
    {
        Close();
        return false;
    }
    move.steps = int32_t (most);
    const bool isExact = markedCycles > 0 || (cycle.flags & followsSpindle) != 0;
    move.period =
        isExact ? getExactPeriod (link->Config.Clock, 1 + markedCycles, most) : getStepPeriod (link->Config.Clock, most);
    move.velocity = cycle.velocity;
    move.acceleration = cycle.acceleration;
    move.flags = cycle.flags;

    const bool packable = settings.deviceMaxPacket > 1 && most <= mostPackedSteps && cycle.flags <= lastOfBlocks;
    if (! (packable ? PackMove (cycle.source, cycle.line, move, cycle.backlash.has_value())
                    : SendMove (cycle.source, cycle.line, move)))
        return false;
    std::copy_n (cycle.steps.begin(), 9, lastSteps.begin());
    lastBacklash = newBacklash;
    markedCycles = IsOnlyMarked (move) ? markedCycles + 1 : 0;
    waiting.reset();
    waitingCycles = 0;
    services.GetStatus().bufferEmpty = false;
    return true;
}

// ms
static double getTime (int32_t steps, int32_t period)
{
    return std::max (steps, 1) * double (period) / ticksPerMs;
}

/** Cycles that a request has to hold, so that the axes needn't wait for the next one. */
double ControllerKestrovan::GetLeastCycles (double answerTime) const
{
    constexpr double reserve = 1.3;
    return reserve * answerTime / getCycle (*link);
}

/**
    What goes alone takes at least as long as the answers do: rather than in jerks, the axes move more slowly. How much is settled
    while they rest. On the way to a contact nothing else helps: each cycle is a move, so that they stop at once.
*/
void ControllerKestrovan::SlowDown (CtrlMove& move)
{
    constexpr double noticeable = 2.0;
    if (lastMoveTime > movesEnd)
        slowness = std::max (1.0, GetLeastCycles (link->UsualTime) * getCycle (*link) / getTime (move.steps, move.period));
    if (slowness > noticeable && ! std::exchange (toldOfSlowness, true))
        services.Print ("The controller answers slowly: jogs and moves to a contact take longer.", true);
    move.period = int32_t (slowness * move.period);
}

/**
    A cycle in which a motion that follows the spindle makes no step is only marked. That takes the device no time, so the next
    move takes it: slow axes neither outrun the spindle nor fall behind. A long rest is sent in pieces.
*/
bool ControllerKestrovan::IsOnlyMarked (const CtrlMove& move) const
{
    constexpr int longestRest = 8; // cycles
    const int most = std::min (longestRest, services.GetSettings().deviceBufferSync / 4);
    return (move.flags & followsSpindle) != 0 && move.steps == 0 && markedCycles + 1 < most;
}

/** What the device will have done when, at the earliest. It holds nothing but the last ones. */
void ControllerKestrovan::TrackEnd (double time)
{
    sentTimes.push_back (time);
    while (int (sentTimes.size()) > GetHeldCommands())
        sentTimes.pop_front();
    const double now = Clock::Milliseconds();
    movesEnd = std::min (movesEnd, std::accumulate (sentTimes.begin(), sentTimes.end(), now));
    services.GetStatus().busyUntil = Clock::MillisecondsWithSleep() + movesEnd - now;
}

/**
    Moves are repeated only as long as their motion lasts. When the link comes back long after the axes have stopped, or when
    somebody has stopped them meanwhile, they would be carried out at a moment at which nobody wants them any more. So they are
    given up, and the next ones begin anew.
*/
template <typename Request>
bool ControllerKestrovan::SendInTime (double time, bool motionGoesOn, Request request)
{
    constexpr double longestInStop = 50.0, longestGap = 250.0, longestOfFastAxes = 10.0; // ms
    const double cycle = getCycle (*link);
    const int held = GetHeldCommands(); // also dwells
    movesEnd = std::max ({movesEnd, lastMoveTime, held > 0 ? lastStatusTime + held * cycle : 0.0});
    // One that goes out in time has most probably reached the device in time, too, as long as its answer isn't later than others.
    const double start = Clock::Milliseconds();
    const double usualEnd = start + GetLeastCycles (std::max (link->UsualTime, link->MeanTime)) * cycle;
    bool late = false;
    const auto isLate = [&]
    {
        const double standing = std::max (start - movesEnd, Clock::Milliseconds() - std::max (movesEnd, usualEnd));
        const int abort = services.GetRunState().GetAbortState();
        if (! motionGoesOn) // the end of a move, which what follows counts on
            return late = abort >= RunStateCls::StopRequested && standing > longestInStop;
        return late = standing > (areAxesFast ? longestOfFastAxes : abort != RunStateCls::AbortNone ? longestInStop : longestGap);
    };
    const bool done = SendWhile ([&] { return ! isLate(); }, false, request);
    movesEnd += time;
    if (late && ! done)
        services.GetStatus().movesLost = true;
    if (done)
        TrackEnd (time);
    return done;
}

/** Moves that follow the spindle are only queued a little ahead of it, and the last ones take it to its end. */
bool ControllerKestrovan::SendMove (int sourceIndex, int line, CtrlMove move)
{
    constexpr int leastAhead = 4;
    if (! SendHeldMoves (true))
        return false;
    if (IsOnlyMarked (move))
        return WaitForSlots (0, false) && Finish (ctrlMarker (*link, sourceIndex, line, link->Status.FreeSlots >= 126));
    const auto send = [&] (CtrlContext& context) { return ctrlMove (context, sourceIndex, line, move); };
    const bool isFree = (move.flags & followsSpindle) == 0;
    const int ahead = std::max (leastAhead, services.GetSettings().deviceBufferSync / GetCyclesOfMove());
    if (isFree)
        SlowDown (move);
    const double time = getTime (move.steps, move.period);
    placesOfMove = isFree ? std::max (1.0, time / getCycle (*link)) : 1.0;
    return WaitForSlots (isFree ? 0 : 128 - ahead, false) && SendInTime (time, move.steps > 0, send); // a rest may be late
}

/**
    Moves of one block have everything in common but their ways. The slower the answers, the more a block holds: also moves of
    several lines, and then several cycles in one move.
*/
bool ControllerKestrovan::PackMove (int sourceIndex, int line, const CtrlMove& move, bool withBacklash)
{
    const uint8_t form = withBacklash ? CtrlMoveBlock::WithBacklash : CtrlMoveBlock::Plain;
    const size_t size = sizeof (CtrlMoveEntry) + (withBacklash ? sizeof (CtrlMoveBacklash) : 0);
    const int fitting = int (sizeof (heldMoves.entries) / size);
    constexpr int mostCycles = 3; // in one move: more would make the speed go in steps
    // Answers that are late now and then take their time from the others.
    const double time = std::max (link->UsualTime, link->MeanTime);
    const int needed = std::min ((int) std::ceil (GetLeastCycles (time)), mostCycles * fitting);
    const int usual = services.GetSettings().deviceMaxPacket;
    const int room = std::min (fitting, std::max (usual, needed));
    const bool isSameLine = std::exchange (heldSource, sourceIndex) == sourceIndex;
    const bool isAlike = heldMoves.flags == move.flags && heldMoves.form == form && (isSameLine || heldCycles < needed);
    heldLine = line;
    if (heldMoves.count > 0 && isAlike && cyclesOfLast * fitting < needed && JoinLast (move, size))
        return true;
    if (heldMoves.count > 0 && ! (isAlike && heldMoves.count < room) && ! SendHeldMoves (true))
        return false;

    if (heldMoves.count == 0)
    {
        isBlockFast = areAxesFast;
        heldMoves.source = sourceIndex;
        heldMoves.line = line;
        heldMoves.flags = move.flags;
        heldMoves.form = form;
        heldMoves.velocity = move.velocity;
        heldMoves.acceleration = move.acceleration;
    }
    CtrlMoveEntry entry;
    entry.period = move.period;
    std::copy_n (move.deltas, 9, entry.deltas);
    entry.steps = int16_t (move.steps);
    auto* place = heldMoves.entries + heldMoves.count * size;
    std::memcpy (place, &entry, sizeof (entry));
    if (withBacklash)
        std::memcpy (place + sizeof (entry), move.backlash, sizeof (move.backlash));
    heldMoves.countAgain = ++heldMoves.count;
    ++heldCycles;
    cyclesOfLast = 1;
    looksSince = 0;
    return true;
}

/** The last move of the block goes on to the end of this one. */
bool ControllerKestrovan::JoinLast (const CtrlMove& move, size_t size)
{
    auto* place = heldMoves.entries + (heldMoves.count - 1) * size;
    CtrlMoveEntry entry;
    std::memcpy (&entry, place, sizeof (entry));
    int most = 0;
    for (int i = 0; i < 9; ++i)
        most = std::max (most, std::abs (entry.deltas[i] + move.deltas[i]));
    if (most > mostPackedSteps)
        return false;
    for (int i = 0; i < 9; ++i)
        entry.deltas[i] = int16_t (entry.deltas[i] + move.deltas[i]);
    entry.steps = int16_t (most);
    entry.period = getExactPeriod (link->Config.Clock, ++cyclesOfLast, most);
    ++heldCycles;
    std::memcpy (place, &entry, sizeof (entry));
    if (size > sizeof (entry))
        std::memcpy (place + sizeof (entry), move.backlash, sizeof (move.backlash));
    return true;
}

static double getTime (const CtrlMoveBlock& block)
{
    const size_t size = sizeof (CtrlMoveEntry) + (block.form == CtrlMoveBlock::WithBacklash ? sizeof (CtrlMoveBacklash) : 0);
    double time = 0.0;
    CtrlMoveEntry entry;
    for (size_t i = 0; i < block.count; ++i)
    {
        std::memcpy (&entry, block.entries + i * size, sizeof (entry));
        time += getTime (entry.steps, entry.period);
    }
    return time;
}

/** Whether it succeeds or not: a block is never sent twice. */
bool ControllerKestrovan::SendHeldMoves (bool motionGoesOn)
{
    if (heldMoves.count == 0)
        return link != nullptr;
    const auto block = heldMoves;
    const double time = getTime (block), usual = services.GetSettings().deviceMaxPacket * getCycle (*link);
    const bool areNextFast = std::exchange (areAxesFast, isBlockFast);
    heldMoves = {};
    heldCycles = 0;
    placesOfMove = std::max (1.0, time / usual);
    const auto send = [&] (CtrlContext& context) { return ctrlSendMoveBlock (context, &block, sizeof (block)); };
    const bool done = WaitForSlots (0, false) && SendInTime (time, motionGoesOn, send);
    areAxesFast = areNextFast;
    return done;
}

/** At its end the motion is on the last line, of which the block may not have told. */
bool ControllerKestrovan::FlushMoves()
{
    const bool isTold = heldMoves.count == 0 || heldMoves.source == heldSource;
    return SendWaiting() && SendHeldMoves (false) && (isTold || CmdMarker (heldSource, heldLine));
}

bool ControllerKestrovan::DiscardMoves()
{
    heldMoves = {};
    heldCycles = 0;
    waiting.reset();
    markedCycles -= std::exchange (waitingCycles, 0);
    return true;
}

// ---- Everything else ----

bool ControllerKestrovan::CmdMarker (int source, int line)
{
    return Send (false, [=] (CtrlContext& c) { return ctrlMarker (c, source, line, true); });
}

/** Which part of each axis's play is taken up. No motor makes a step. */
bool ControllerKestrovan::SendPlay (int source, int line, const std::array<int64_t, 9>& play)
{
    return Send (false,
                 [&] (CtrlContext& c)
                 {
                     CtrlMove move;
                     std::copy (play.begin(), play.end(), move.backlash);
                     move.period = int32_t (c.Config.Clock); // one cycle
                     return ctrlMove (c, source, line, move);
                 });
}

/**
    The device forgets on which side of its play a declared axis lies, and the next moves would take up the play once more. So the
    place is declared without play, which the axis gets back behind it.
*/
bool ControllerKestrovan::CmdSetPosition (int source, int line, int axisMask, const int32_t* steps)
{
    auto others = lastBacklash;
    std::array<int32_t, 9> places{};
    for (size_t i = 0; i < 9; ++i)
    {
        const bool isDeclared = (axisMask >> i & 1) != 0;
        places[i] = int32_t (steps[i] - (isDeclared ? lastBacklash[i] : 0));
        others[i] = isDeclared ? 0 : lastBacklash[i];
    }
    const bool hasPlay = others != lastBacklash;
    return (! hasPlay || SendPlay (source, line, others)) &&
           Send (false, [&] (CtrlContext& c) { return ctrlSetPosition (c, source, line, axisMask, places.data()); }) &&
           (! hasPlay || SendPlay (source, line, lastBacklash));
}

bool ControllerKestrovan::CmdProbe (int source, int line, int probeMode)
{
    services.GetStatus().resultWord = 0;
    return Send (false, [=] (CtrlContext& c) { return ctrlProbe (c, source, line, probeMode); });
}

bool ControllerKestrovan::CmdDelay (int source, int line, double seconds)
{
    movesEnd = std::max (movesEnd, Clock::Milliseconds()) + 1000.0 * seconds;
    if (! Send (false, [=] (CtrlContext& c) { return ctrlDelay (c, source, line, seconds); }))
        return false;
    TrackEnd (1000.0 * seconds);
    return true;
}

static CtrlSpindle toLink (const SpindleSignal& signal)
{
    return {(float) signal.speed, (float) signal.fraction, (float) signal.frequency, (float) signal.duty};
}

bool ControllerKestrovan::CmdSpindle (int source, int line, int direction, bool immediate, float speed)
{
    spindleTurns = direction != 0;
    const auto signal = toLink (calcSpindleSignal (services, spindleTurns, speed));
    return Switch (spindleTurns, immediate,
                   [=] (CtrlContext& c) { return ctrlSpindle (c, immediate, source, line, direction, signal); });
}

bool ControllerKestrovan::CmdSpindleCmd (int source, int line, int code, bool immediate, float speed)
{
    constexpr int stop = 1, reverse = 2, setSpeed = 3;
    if (code != setSpeed && code != reverse)
        spindleTurns = code != stop;
    // What is sent at once meets the spindle as it turns now, not as the queued commands will leave it.
    const bool turns = immediate && link != nullptr ? link->Status.SpindleDir != 0 : spindleTurns;
    const auto signal = toLink (calcSpindleSignal (services, code == setSpeed ? turns : code != stop, speed));
    return Switch (code != stop && code != setSpeed, immediate,
                   [=] (CtrlContext& c) { return ctrlSpindleCmd (c, immediate, source, line, code, signal); });
}

bool ControllerKestrovan::CmdMist (int source, int line, bool on, bool immediate)
{
    return Switch (on, immediate, [=] (CtrlContext& c) { return ctrlMist (c, immediate, source, line, on); });
}

bool ControllerKestrovan::CmdFlood (int source, int line, bool on, bool immediate)
{
    return Switch (on, immediate, [=] (CtrlContext& c) { return ctrlFlood (c, immediate, source, line, on); });
}

bool ControllerKestrovan::CmdOutput (int source, int line, int pin, int value, bool immediate)
{
    return Switch (value != 0, immediate, [=] (CtrlContext& c) { return ctrlOutput (c, immediate, source, line, pin, value); });
}

bool ControllerKestrovan::CmdOutputPWM (int source, int line, int channel, bool immediate, double frequency, double duty)
{
    return Switch (duty > 0.0, immediate,
                   [=] (CtrlContext& c) { return ctrlOutputPWM (c, immediate, source, line, channel, frequency, duty); });
}

bool ControllerKestrovan::CmdMotorsEnable (int source, int line, bool on, bool immediate)
{
    return Send (immediate, [=] (CtrlContext& c) { return ctrlMotorsEnable (c, immediate, source, line, on); });
}

bool ControllerKestrovan::CmdLimitsHardEnable (int source, int line, bool on, bool immediate)
{
    return Send (immediate, [=] (CtrlContext& c) { return ctrlLimitsHardEnable (c, immediate, source, line, on); });
}

bool ControllerKestrovan::CmdOption (int source, int line, bool enable, bool flag, double value)
{
    return Switch (enable, false, [=] (CtrlContext& c) { return ctrlOption (c, source, line, enable, flag, (float) value); });
}

bool ControllerKestrovan::CmdTHCTrigger (bool on, int value)
{
    return Send (true, [=] (CtrlContext& c) { return ctrlTHCTrigger (c, on, value); });
}

bool ControllerKestrovan::CmdProbeTrigger()
{
    return Send (true, ctrlProbeTrigger);
}

// ---- Buses ----

bool ControllerKestrovan::CmdExtOut (int source, int line, int channel, int value, const uint8_t* data, int length,
                                     int replyParam, int replyCount)
{
    if (data == nullptr || channel < 1 || channel > 2)
        return false;
    services.GetStatus().resultWord = 0;
    const CtrlData sent{data, length, replyParam, replyCount};
    return Send (false, [&] (CtrlContext& c) { return ctrlExtOut (c, source, line, channel, value, sent); });
}

bool ControllerKestrovan::CmdSerial (int source, int line, int port, const uint8_t* data, int length, int replyParam,
                                     int replyCount)
{
    if (data == nullptr || length < 1 || port < 0 || port > 1)
        return false;
    services.GetStatus().resultWord = 0;
    const CtrlData sent{data, length, replyParam, replyCount};
    return Send (false, [&] (CtrlContext& c) { return ctrlSerial (c, source, line, port, sent); });
}

bool ControllerKestrovan::CmdI2C (int source, int line, int deviceAddress, const uint8_t* data, int length, int replyParam,
                                  int replyCount)
{
    if (data == nullptr || length < 1 || replyCount < 0 || replyCount > ctrlMaxData)
        return false;
    services.GetStatus().resultWord = 0;
    const CtrlData sent{data, length, replyParam, replyCount};
    return Send (false, [&] (CtrlContext& c) { return ctrlI2C (c, source, line, deviceAddress, sent); });
}
