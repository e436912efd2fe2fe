#pragma once

#include "ui/panels/BasePanel.h"
#include "ui/panels/JogButtons.h"

// The jog speed, with the jog buttons above it or in a call-out.
class Comp_JogPanel : public Comp_BasePanel
{
public:
    Comp_JogPanel();
    ~Comp_JogPanel() override;

    void UpdateSettings() override;
    void UpdateState() override;
    int GetPreferredHeight() const override;
    void resized() override;

    void EditJogSpeed(); // in a call-out

private:
    void buttonClicked (juce::Button*) override;
    void DoubleClicked() override { EditJogSpeed(); }
    void ShowPopupMenu (juce::Point<int> screenPosition) override;
    void ValueEntered (const juce::String& text, CommandID command) override;

    Comp_JogButtons jogButtons;
};
