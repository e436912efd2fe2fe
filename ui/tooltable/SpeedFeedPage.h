#pragma once

#include "ui/tooltable/SpeedFeedCalc.h"
#include "ui/widgets/Panels.h"
#include "ui/widgets/Sliders.h"

// Recommends speed and feed for the edited tool. "Set" gives them to it.
class SpeedFeedPage : public juce::Component, private MyBaseComp::Listener
{
public:
    explicit SpeedFeedPage (ToolTableEntry& tool);

    void Refresh();
    void resized() override;

private:
    struct Wish // a speed or feed that the user may fix
    {
        MySlider slider;
        MyRadioButton fix;
    };
    static constexpr size_t wishCount = 6, resultCount = 7;

    void Clicked (MyBaseComp* button) override;
    void IntValueChanged (MyBaseComp*, int) override;
    void DoubleValueChanged (MyBaseComp* field, double value) override;
    void MultiValueChanged (MyBaseComp*, int, bool) override { Calculate(); }

    bool HasMaterial() const;
    void ShowMaterial();
    void Calculate();
    void ShowRecommendation (const SpeedFeedCalcCls& calc);
    void ShowNothing();

    ToolTableEntry& tool;
    double spindleSpeed = 0, feed = 0, plunge = 0; // for "Set": rpm and mm/min

    MyLabel heading, adjustments;
    MyComboBox material;
    MySlider hardness, depth, width, profile;
    MyRadioButton hsm;
    MyLabel axialText, radialText, perRevText;
    std::array<Wish, wishCount> wishes;
    std::array<MyLabel, resultCount> results;
    std::array<MySeparatorH, 4> lines;
    MyButton setButton, calcButton;
};
