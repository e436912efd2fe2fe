#include "ui/widgets/AnswerDelay.h"

static constexpr int interval = 50, delay = 700; // ms

AnswerDelay::AnswerDelay (juce::Component& newQuestion, juce::Button& button) : question (newQuestion), ok (button)
{
    ok.setEnabled (false);
    question.addKeyListener (this);
    startTimer (interval);
}

AnswerDelay::~AnswerDelay()
{
    question.removeKeyListener (this);
}

// What is typed into a field of the question doesn't come here.
bool AnswerDelay::keyPressed (const juce::KeyPress& key, juce::Component*)
{
    if (key.getTextCharacter() >= ' ')
        ok.setEnabled (false);
    if (! ok.isEnabled())
        quietTicks = 0;
    return false;
}

void AnswerDelay::timerCallback()
{
    const bool isHeld = ! ok.isEnabled() && juce::KeyPress::isKeyCurrentlyDown (juce::KeyPress::returnKey);
    // A number that is being edited in the question is modal, too, but covers nothing.
    const bool isCovered = question.isCurrentlyBlockedByAnotherModalComponent() &&
                           ! question.isParentOf (juce::Component::getCurrentlyModalComponent());
    if (isHeld || isCovered)
        quietTicks = 0;
    ok.setEnabled (++quietTicks > delay / interval);
}
