#include "devices/hid/HidGeneric.h"

#include "core/Clock.h"
#include "expr/ExprServices.h"
#include "expr/RestingMachine.h"

using namespace Kestrovan::ExpressionUtils;

/*
    What the statements of a device would ask for now, and whether somebody has pushed something for it or only holds it still.
    Nothing outside changes by the question.
*/

/** Another device's thread looks what its own statements would ask for. */
void HidGenericDevice::Tell (Look& look)
{
    if (! IsHeard())
        return Doubt();
    TellForgotten (look);
}

void HidGenericDevice::TellForgotten (Look& look)
{
    for (const auto& [variable, value] : GetForgotten())
        look.Set (variable, value);
}

/** What is known now. Statements behind a report find again what they have found behind the last one, but for what has changed
    elsewhere since. */
Look HidGenericDevice::GetNow (const Statements& statements)
{
    Look look;
    for (auto* other : others)
        other->Tell (look);
    if (&statements != &readStatements)
        TellForgotten (look);
    else
        for (const auto& [variable, value] : lastPass.variables)
            if (! IsSetElsewhere (variable))
                look.Set (variable, value, lastPass.unknown[variable]);
    return look;
}

/** What the statements would ask for then. True when all that they went by is known. */
bool HidGenericDevice::Ask (Statements& statements, Look& look)
{
    bool isKnown = true;
    const auto evaluate = [&] (ParsedText& text)
    {
        const Computation computation; // each for itself
        double result = 0.0;
        const bool holds = evaluator.Foresee (text, look, result) && result > 0.0;
        isKnown = isKnown && computation.IsItselfKnown();
        return holds;
    };
    for (auto& [commandName, command] : commands)
        if (&command.statements == &statements && command.condition != nullptr && ! evaluate (*command.condition))
            return isKnown;
    for (auto& each : statements)
        evaluate (each);
    return isKnown;
}

static constexpr std::array<double, axisCount> none{};

static std::array<double, axisCount> sumOfJogs (const Look& look)
{
    auto sum = none;
    for (const auto& jog : look.jogs)
        for (size_t i = 0; i < sum.size(); ++i)
            sum[i] += jog.axes[i];
    return sum;
}

/**
    The same report once more would ask for no jog: a wheel's count has been taken in. A key or a lever that is held would go on
    asking.
*/
bool HidGenericDevice::IsTakenIn (Statements& statements, Look look)
{
    look.jogs.clear();
    Ask (statements, look);
    return ! look.stops && sumOfJogs (look) == none;
}

/** The last report once more, with what has changed elsewhere since. */
void HidGenericDevice::AskAgain()
{
    const auto stick = sticks.find (&readStatements);
    if (! hasReported || stick == sticks.end())
        return;
    const double begun = Clock::Seconds();
    const auto look = LookForPush (readStatements, stick->second);
    if (look.stops)
        return services.EndJog (stick->second.name); // what is held has to be let go first

    auto permission = OwnPermission();
    const Permission::Scope scope (permission);
    const JogSender sender (stick->second.name, JogSender::TellsChanges);
    // A step is made once, by the report itself. Where another device calls for steps now, a motion that lasts ends.
    const bool steps = std::any_of (look.jogs.begin(), look.jogs.end(), [] (const JogWish& jog) { return jog.step; });
    if (! hasStepped)
    {
        hasStepped = steps;
        if (steps && IsTakenIn (readStatements, look))
            services.EndStep (stick->second.name);
    }
    if (! steps)
        for (const auto& jog : look.jogs)
            evaluator.GetServices()->SetJog (false, jog.axes, jog.speed, jog.stepOrRound);
    if (! steps || ! *hasStepped)
        EndPass (readStatements, begun);
}

double HidGenericDevice::GetNow (const Look& look, const std::string& variable)
{
    double value = 0.0;
    if (const auto found = look.variables.find (variable); found != look.variables.end())
        value = found->second;
    else
        evaluator.GetVariable (variable, value);
    return value;
}

template <typename Call>
void HidGenericDevice::ForEachDevice (const Call& call) const
{
    call (*this);
    for (const auto* other : others)
        call (*other);
}

static bool isSameWay (const std::array<double, axisCount>& jog, const std::array<double, axisCount>& other)
{
    return std::equal (jog.begin(), jog.end(), other.begin(),
                       [] (double a, double b) { return (a > 0.0) == (b > 0.0) && (a < 0.0) == (b < 0.0); });
}

/**
    Whether the value has come from `start` as it comes from rest when somebody pushes it for that jog: so a switch beside the key
    doesn't matter. The number of another key does.
*/
bool HidGenericDevice::IsPushedFrom (double start, const std::string& value, const ValueHabit& habit, Statements& statements,
                                     const Look& now, const Axes& jog)
{
    if (start == habit.GetValue() || habit.HasRestedAt (start))
        return start != habit.GetValue();
    auto fromRest = now;
    fromRest.Set (value, habit.GetRest() + habit.GetValue() - start);
    Ask (statements, fromRest);
    return isSameWay (sumOfJogs (fromRest), jog);
}

static ValueHabit::Ways getWays (const std::array<double, axisCount>& jog)
{
    ValueHabit::Ways ways;
    for (size_t i = 0; i < jog.size(); ++i)
        (jog[i] > 0.0 ? ways.forward : ways.back) |= jog[i] != 0.0 ? 1u << i : 0u;
    return ways;
}

void HidGenericDevice::NoteRest (Statements& statements, const Look& now, const Axes& jog)
{
    const auto ways = getWays (jog);
    for (const auto& value : values)
    {
        auto atZero = now;
        atZero.Set (value.name, 0.0);
        Ask (statements, atZero);
        const auto others = getWays (sumOfJogs (atZero));
        const std::lock_guard<std::mutex> guard (tells);
        habits[value.name].BeginJog (ways, ((others.forward & ~ways.forward) | (others.back & ~ways.back)) != 0);
    }
}

/** Whether the axes would rest if what has been pushed since the last stop were let go. They are asked to move by `jog`. */
bool HidGenericDevice::IsPush (Statements& statements, const Look& now, const Axes& jog, const Variables& rest)
{
    auto before = now;
    ForEachDevice (
        [&] (const HidGenericDevice& device)
        {
            bool isPushed = false;
            for (const auto& value : device.values)
            {
                const auto habit = device.GetHabit (value.name);
                const double start = habit.GetStart();
                if (! IsPushedFrom (start, value.name, habit, statements, now, jog))
                    continue;
                before.Set (value.name, start);
                isPushed = true;
            }
            const bool isComputedHere = &device == this && &statements == &readStatements;
            for (const auto& variable : device.computed)
                if (const auto found = rest.find (variable); isPushed && ! isComputedHere && found != rest.end())
                    before.Set (variable, found->second);
        });
    Ask (statements, before);
    if (sumOfJogs (before) == none)
        return true;

    auto without = now; // all that devices tell: somebody else asks for it
    ForEachDevice (
        [&] (const HidGenericDevice& device)
        {
            for (const auto& variable : device.variables)
                without.Set (variable, 0.0, {variable});
        });
    Ask (statements, without);
    return sumOfJogs (without) == jog;
}

/**
    Behind a stop, an axis moves only when somebody pushes something anew: what was held through the stop has to be let go first.
    Gives what the statements ask for.
*/
Look HidGenericDevice::LookForPush (Statements& statements, Stick& stick)
{
    const auto now = GetNow (statements);
    auto look = now;
    const bool isKnown = Ask (statements, look);
    const auto jog = sumOfJogs (look);
    const bool asks = jog != none;
    stick.isUnknown = asks ? std::any_of (jog.begin(), jog.end(), [] (double axis) { return std::isnan (axis); }) : ! isKnown;
    if (auto resting = atRest (now); ! asks && isKnown && Ask (statements, resting) && sumOfJogs (resting) != none)
    {
        services.EndJog (stick.name);
        stick.isUnknown = true;
    }
    if (stick.isUnknown)
        return look;
    bool isMore = false;
    for (size_t i = 0; i < jog.size(); ++i)
        isMore = isMore || (jog[i] != 0.0 && stick.jog[i] == 0.0);
    if (asks && stick.jog == none)
        NoteRest (statements, now, jog);
    if (isMore && ! stick.pushed.MayMove() && ! IsTakenIn (statements, look))
    {
        if (IsPush (statements, now, jog, stick.rest))
            stick.pushed = OwnPermission().Begun();
        else
            services.EndJog (stick.name);
    }
    if (! asks)
        ForEachDevice (
            [&] (const HidGenericDevice& device)
            {
                for (const auto& variable : device.variables)
                    stick.rest[variable] = GetNow (now, variable);
            });
    stick.jog = jog;
    asking = std::any_of (sticks.begin(), sticks.end(), [] (const auto& each) { return each.second.jog != none; });
    return look;
}

/** Who doesn't ask for a jog any more has let go, but for what nobody knows now. */
void HidGenericDevice::EndPass (const Statements& statements, double begun)
{
    if (const auto found = sticks.find (&statements); found != sticks.end())
        services.EndReport (found->second.name, begun, gone || found->second.isUnknown || found->second.jog != none);
}

/** Whose last change has made the statements set the machine in motion. */
HidGenericDevice::Key HidGenericDevice::FindKey (Statements& statements)
{
    const auto now = GetNow (statements);
    const auto moves = [&] (Look look)
    {
        Ask (statements, look);
        return look.moves;
    };
    if (! moves (now))
        return {};
    for (const auto& value : values)
    {
        const auto habit = GetHabit (value.name);
        auto without = now;
        without.Set (value.name, habit.GetPrevious());
        if (! moves (without))
            return {value.name, habit.GetPrevious(), habit.GetValue()};
    }
    return {};
}

/**
    A key that is held asks again with each report. It is let go when nobody would ask for more than jogs, as far as is known: by
    what its calls went by, or else by all.
*/
void HidGenericDevice::KeepPresses (Statements& statements, const Repetition::Calls& calls, std::optional<bool> mayBeHeld)
{
    auto& press = presses[&statements];
    if (! calls.empty() && press.calls.empty())
        press.key = FindKey (statements);
    if (calls.empty() && ! press.calls.empty())
    {
        if (! press.key.value.empty() && GetHabit (press.key.value).IsHeld (press.key.before, press.key.pressed))
            return; // another one was pressed beside it
        auto look = GetNow (statements);
        const bool isKnown = Ask (statements, look);
        if (gone || look.moves || mayBeHeld.value_or (! isKnown))
            return;
    }
    press.calls = calls;
}
