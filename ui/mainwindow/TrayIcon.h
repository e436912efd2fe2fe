#pragma once

#include <juce_gui_extra/juce_gui_extra.h>

// The application in the system's tray, with a menu to leave it. Only tests create the icon.
class TrayIconComponent : public juce::SystemTrayIconComponent, private juce::Timer
{
public:
    TrayIconComponent();

    void mouseDown (const juce::MouseEvent&) override;
    static juce::Image CreateIcon();
    static juce::PopupMenu CreateMenu();

private:
    void timerCallback() override;
};
