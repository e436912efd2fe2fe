#pragma once

#include "ui/widgets/ColorPicker.h"
#include "ui/widgets/Panels.h"

// Size and colour of the camera's cross-hairs. Only tests open this pane.
class Comp_Cam : public Comp_WithToolbar, private juce::Slider::Listener, private MyBaseComp::Listener
{
public:
    explicit Comp_Cam (bool framed);

    void ResizedContent (juce::Rectangle<int> area) override;
    void ToolbarButtonClicked (MyToolbarButton* button) override;
    juce::ToolbarItemComponent* CreateToolbarItem (int index) override;

    juce::Slider slider;
    MyColorPicker colour; // only its selector is seen

private:
    void sliderValueChanged (juce::Slider*) override;
    void IntValueChanged (MyBaseComp*, int argb) override;
};
