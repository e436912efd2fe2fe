#include "app/commands/GoOnPress.h"

#include "app/core/Globals.h"
#include "core/Clock.h"
#include "motion/engine/MotionEngine.h"

// Message thread
static double shown = -HUGE_VAL; // s

void questionShown()
{
    shown = Clock::Seconds();
}

bool isQuestionSeen (double pressed)
{
    return PressMoment::HasSeen (PressMoment::ShownSince (shown), pressed);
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
