#pragma once

#include <juce_gui_extra/juce_gui_extra.h>

// Logo and versions, at the start and as About. Deletes itself.
class Splash : public juce::SplashScreen
{
public:
    explicit Splash (double seconds); // a click closes it earlier
    void paint (juce::Graphics& g) override;

private:
    juce::Image logo;
};
