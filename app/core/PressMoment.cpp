#include "app/core/PressMoment.h"

#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "app/core/InputStamps.h"
#include "core/Clock.h"
#include "core/Permission.h"
#include "motion/engine/MotionEngine.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <map>
#include <utility>
#include <vector>

namespace
{
struct Press
{
    double moment;
    double begin; // of the key or button that repeats or goes up
    Permission permission;
};

// Those whose messages may still be on the way, in the order of their arrival. Message thread.
std::map<int, Press> presses;
int lastPress = 0;
bool handling = false; // the last of them; else messages come from the first

Press* current()
{
    if (presses.empty())
        return nullptr;
    return handling ? &presses.rbegin()->second : &presses.begin()->second;
}

void showCurrent()
{
    auto* press = current();
    Permission::SetPress (press != nullptr ? &press->permission : nullptr);
}

/** A menu or a key on a button answers by a message, and that by another one: they come before the last of these. */
void leave (int press, int messages)
{
    juce::MessageManager::callAsync (
        [press, messages]
        {
            if (messages > 1)
                return leave (press, messages - 1);
            presses.erase (press);
            showCurrent();
        });
}

// The windows at the last look, and when one that stood there was gone. What it covered can't have been read before.
struct Window
{
    juce::Component::SafePointer<juce::Component> component;
    bool blocks; // the others, until somebody has answered: it may still show for a moment

    bool IsThere() const
    {
        return component != nullptr && component->isVisible() && (! blocks || component->isCurrentlyModal (false));
    }
};

std::vector<Window> windows; // message thread
std::atomic<double> uncovered{-HUGE_VAL};

void lookAtWindows()
{
    if (! std::all_of (windows.begin(), windows.end(), [] (const Window& each) { return each.IsThere(); }))
        uncovered = Clock::Seconds();
    windows.clear();
    for (int i = juce::TopLevelWindow::getNumTopLevelWindows(); --i >= 0;)
        if (auto* window = juce::TopLevelWindow::getTopLevelWindow (i); window->isVisible())
            windows.push_back ({window, window->isCurrentlyModal (false)});
}

void end()
{
    constexpr int mostMessages = 3;
    lookAtWindows();
    if (! std::exchange (handling, false))
        return;
    showCurrent();
    leave (lastPress, mostMessages);
}

void begin (double delay, double held)
{
    end();
    const double moment = Clock::Seconds() - delay;
    const auto& engine = Globals().motionEngine;
    const bool holds = delay <= Permission::patience && (engine == nullptr || engine->GetLastRest() <= moment);
    auto permission = holds ? Permission::ForPress (moment, moment - held, uncovered) : Permission::None();
    permission.Arrive();
    presses.emplace (++lastPress, Press{moment, moment - held, permission});
    handling = true;
    showCurrent();
}

// Between two looks at the machine nobody knows: it is taken to move until the next one.
std::atomic<bool> moving{false};
std::atomic<double> movedUntil{-HUGE_VAL};
}

PressMoment::PressMoment()
{
    constexpr int lookMs = 50;
    watchInput (begin, end);
    startTimer (lookMs);
}

PressMoment::~PressMoment()
{
    watchInput (nullptr, nullptr);
    handling = false;
    presses.clear();
    showCurrent();
    moving = false;
    movedUntil = -HUGE_VAL;
    windows.clear();
    uncovered = -HUGE_VAL;
}

void PressMoment::timerCallback()
{
    const bool now = Globals().commands != nullptr && Globals().commands->IsMachineMoving();
    if (moving.exchange (now) || now)
        movedUntil = Clock::Seconds();
    lookAtWindows();
}

PressMoment::Elsewhere::Elsewhere (double moment)
{
    begin (Clock::Seconds() - moment, 0.0);
}

PressMoment::Elsewhere::~Elsewhere()
{
    end();
}

double PressMoment::Get()
{
    const auto* press = juce::MessageManager::existsAndIsCurrentThread() ? current() : nullptr;
    return press != nullptr ? press->moment : Clock::Seconds();
}

double PressMoment::GetBegin()
{
    const auto* press = juce::MessageManager::existsAndIsCurrentThread() ? current() : nullptr;
    return press != nullptr ? press->begin : Clock::Seconds();
}

bool PressMoment::GoesOn()
{
    return juce::MessageManager::existsAndIsCurrentThread() && handling && current()->begin < current()->moment;
}

bool PressMoment::HasLapsed()
{
    return Clock::Seconds() - Get() > Permission::patience;
}

bool PressMoment::HasSeen (double since, double pressed)
{
    return pressed - since >= Permission::reaction;
}

double PressMoment::ShownSince (double opened)
{
    if (juce::MessageManager::existsAndIsCurrentThread())
        lookAtWindows();
    return std::max (opened, uncovered.load());
}

bool PressMoment::HasRead (double opened, bool isOwn)
{
    const double shown = ShownSince (opened);
    return HasSeen (shown) || (isOwn && shown <= opened);
}

bool PressMoment::WasMoving()
{
    return moving || ! HasSeen (movedUntil, Get());
}
