#pragma once

#include "ui/widgets/Panels.h"
#include "ui/widgets/Sliders.h"

// The two measured offsets between camera and tool, and the distance that calibrates the camera's scale.
class Comp_CamOffset : public Comp_WithButtons
{
public:
    Comp_CamOffset();

    MySlider& GetSlider (int index) { return fields[size_t (index)]; } // both points, then the distance; in display units
    void OnOK() override;
    void ResizedContent (juce::Rectangle<int> area) override;

private:
    static constexpr size_t distance = 6;

    std::array<MySlider, distance + 1> fields;
    std::array<MyLabel, 3> headings;
    MySeparatorH line;
};
