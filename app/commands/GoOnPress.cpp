#include "app/commands/GoOnPress.h"

#include "app/commands/CommandIds.h"
#include "app/core/Globals.h"
#include "core/Clock.h"
#include "motion/engine/MotionEngine.h"

bool isTooEarly (CommandID id)
{
    const auto& engine = *Globals().motionEngine;
    const bool goesOn = id == Command::start || (id == Command::pauseOrGoOn && engine.IsResting());
    return goesOn && ! PressMoment::HasSeen (engine.GetLastRest());
}

// Message thread
static double shown = -HUGE_VAL; // s

void questionShown()
{
    shown = Clock::Seconds();
}

bool isQuestionSeen (double pressed)
{
    return PressMoment::HasSeen (shown, pressed);
}

void answerOK()
{
    juce::MessageManager::callAsync (
        [pressed = PressMoment::GetBegin()] // the question may be on its way to the screen
        {
            if (Globals().uiUp && isQuestionSeen (pressed))
                Globals().motionEngine->SendDialogButtonsASync (true, false, nullptr);
        });
}
