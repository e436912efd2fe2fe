#include "devices/hid/HidGeneric.h"

#include "core/Clock.h"
#include "expr/ExprServices.h"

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
    const std::lock_guard<std::mutex> guard (tells);
    for (const auto& [variable, value] : forgotten)
        look.Set (variable, value, true);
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
                look.Set (variable, value, lastPass.unknown.count (variable) == 0);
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
bool HidGenericDevice::IsAtRest()
{
    Look look;
    for (auto* other : others)
        other->Tell (look);
    for (const auto& value : values)
        if (const auto found = lastPass.variables.find (value.name); found != lastPass.variables.end())
            look.Set (value.name, found->second, lastPass.unknown.count (value.name) == 0);
    Ask (readStatements, look);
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
        if (steps && IsAtRest())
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

/** Whether the axes would rest if what has been pushed since were back where it was. They are asked to move by `jog`. */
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
                const auto found = rest.find (value.name);
                const double current = GetNow (now, value.name), last = found != rest.end() ? found->second : habit.GetRest();
                if (current == last)
                    continue;
                const bool isLetGo = habit.IsLetGo (last, current);
                if (! isLetGo)
                    before.Set (value.name, last, true);
                isPushed = isPushed || ! isLetGo;
            }
            for (const auto& variable : device.variables)
                if (const auto found = rest.find (variable); isPushed && &device != this && found != rest.end())
                    before.Set (variable, found->second, true); // what its statements have made of that
        });
    Ask (statements, before);
    if (sumOfJogs (before) == none)
        return true;

    auto without = now; // and all that devices tell: somebody else asks for it
    ForEachDevice (
        [&] (const HidGenericDevice& device)
        {
            for (const auto& value : device.values)
                without.Set (value.name, 0.0, true);
        });
    Ask (statements, without);
    return sumOfJogs (without) == jog;
}

/**
    Behind a stop, an axis moves only when somebody pushes something: not as a key is let go, a door closes or a value is told
    again, while a lever is held all the time. Gives what the statements ask for.
*/
Look HidGenericDevice::LookForPush (Statements& statements, Stick& stick)
{
    const auto now = GetNow (statements);
    auto look = now;
    const bool isKnown = Ask (statements, look);
    const auto sum = sumOfJogs (look);
    const bool asks = sum != none;
    stick.isUnknown = asks ? std::any_of (sum.begin(), sum.end(), [] (double axis) { return std::isnan (axis); }) : ! isKnown;
    if (stick.isUnknown)
        return look;
    if (asks && ! stick.asks && ! stick.pushed.MayMove())
    {
        if (! IsPush (statements, now, sum, stick.rest))
            services.EndJog (stick.name);
        stick.pushed = OwnPermission().Begun();
    }
    if (! asks)
        ForEachDevice (
            [&] (const HidGenericDevice& device)
            {
                for (const auto& variable : device.variables)
                    stick.rest[variable] = GetNow (now, variable);
            });
    stick.asks = asks;
    asking = std::any_of (sticks.begin(), sticks.end(), [] (const auto& each) { return each.second.asks; });
    return look;
}

/** Who doesn't ask for a jog any more has let go, but for what nobody knows now. */
void HidGenericDevice::EndPass (const Statements& statements, double begun)
{
    if (const auto found = sticks.find (&statements); found != sticks.end())
        services.EndReport (found->second.name, begun, gone || found->second.isUnknown || found->second.asks);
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
        without.Set (value.name, habit.GetPrevious(), true);
        if (! moves (without))
            return {value.name, habit.GetPrevious(), habit.GetValue()};
    }
    return {};
}

/** A key that is held asks again with each report. It is let go when nobody would ask for more than jogs, as far as is known. */
void HidGenericDevice::KeepPresses (Statements& statements, const Repetition::Calls& calls)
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
        if (gone || look.moves || ! isKnown)
            return;
    }
    press.calls = calls;
}
