#pragma once

#include "ui/widgets/AnswerDelay.h"
#include "ui/widgets/Toolbar.h"

// Blocks the other windows, but never the buttons that stop the machine.
class MyAlertWindow : public juce::AlertWindow
{
public:
    using juce::AlertWindow::AlertWindow;
    ~MyAlertWindow() override;

    juce::Button* GetOK() const; // the first button
    void OpensByItself();        // once its buttons are there
    void PressOK();              // when it can be pressed

    bool canModalEventBeSentToComponent (const juce::Component* target) override { return isStopButton (target); }
    void visibilityChanged() override;

private:
    std::optional<AnswerDelay> delay;
};
