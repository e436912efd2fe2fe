#pragma once

#include "ui/widgets/HeldKeys.h"
#include "ui/widgets/Toolbar.h"

// Blocks the other windows, but never the buttons that stop the machine.
class MyAlertWindow : public juce::AlertWindow
{
public:
    using juce::AlertWindow::AlertWindow;
    ~MyAlertWindow() override;

    bool canModalEventBeSentToComponent (const juce::Component* target) override { return isStopButton (target); }
    void visibilityChanged() override;
    bool hitTest (int, int) override { return ! heldKeys.IsStale(); }

private:
    HeldKeys heldKeys;
};
