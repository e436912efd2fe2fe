#pragma once

#include "ui/widgets/Panels.h"
#include "ui/widgets/Sliders.h"

// Network settings that the connected controller keeps. The program's own connection settings stay as they are.
class Comp_ControllerParams : public Comp_WithButtons
{
public:
    Comp_ControllerParams();

    void OnOK() override;
    void ResizedContent (juce::Rectangle<int> area) override;

    MyRadioButton dhcp;
    MyIPComponent address, mask;
    MySlider port;
    MyMACComponent mac;

private:
    uint32_t portRead = 0; // may lie outside of the field's range
};
