#pragma once

#include "ui/widgets/Panels.h"

// Asks for the text that the program listing searches for.
class Comp_FindString : public Comp_WithButtons
{
public:
    Comp_FindString();

    void OnOK() override;
    void ResizedContent (juce::Rectangle<int> area) override;

private:
    MyTextEditor text;
};
