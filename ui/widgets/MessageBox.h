#pragma once

#include "ui/widgets/AnswerDelay.h"
#include "ui/widgets/Toolbar.h"

// Blocks the other windows, but never the buttons that stop the machine.
class MyAlertWindow : public juce::AlertWindow
{
public:
    using juce::AlertWindow::AlertWindow;
    ~MyAlertWindow() override;

    void OpensByItself(); // once its buttons are there: OK is the first one
    void PressOK();       // when it can be pressed

    bool canModalEventBeSentToComponent (const juce::Component* target) override { return isStopButton (target); }
    void visibilityChanged() override;

private:
    juce::Button* GetOK() const;

    std::optional<AnswerDelay> delay;
};
