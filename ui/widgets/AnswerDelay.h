#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/**
    For a question that opens by itself: its OK button is grey until the question has been in front for 0.7 s without a key, so
    that the operator has read it. An OK by key, pendant or input presses this button, too. Cancel always works.
*/
class AnswerDelay : private juce::KeyListener, private juce::Timer
{
public:
    /** From the moment that the question is shown. Both must outlive this. */
    AnswerDelay (juce::Component& question, juce::Button& ok);
    ~AnswerDelay() override;

private:
    bool keyPressed (const juce::KeyPress& key, juce::Component* origin) override;
    void timerCallback() override;

    juce::Component& question;
    juce::Button& ok;
    int quietTicks = 0;
};
