#include "ui/widgets/AnswerDelay.h"

#include "core/Clock.h"

AnswerDelay::AnswerDelay (juce::Component& newQuestion, juce::Button& button)
    : question (newQuestion), ok (button), begin (Clock::Seconds())
{
    constexpr int interval = 50; // ms
    ok.setEnabled (false);
    question.addKeyListener (this);
    startTimer (interval);
}

AnswerDelay::~AnswerDelay()
{
    question.removeKeyListener (this);
}

bool AnswerDelay::keyPressed (const juce::KeyPress&, juce::Component*)
{
    if (! ok.isEnabled())
        begin = Clock::Seconds();
    return false;
}

void AnswerDelay::timerCallback()
{
    constexpr double delay = 0.7; // s
    const bool isHeld = ! ok.isEnabled() && juce::KeyPress::isKeyCurrentlyDown (juce::KeyPress::returnKey);
    if (isHeld || question.isCurrentlyBlockedByAnotherModalComponent())
        begin = Clock::Seconds();
    ok.setEnabled (Clock::Seconds() - begin >= delay);
}
