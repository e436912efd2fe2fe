/*
 * Draws a small window with the logo, the program's name and the software and hardware versions.
 * It serves as the about box too: showAbout opens it for a minute and returns at once.
 */
#include "ui/mainwindow/Splash.h"

#include "app/core/Globals.h"
#include "machine/Controller.h"
#include "motion/engine/MachineState.h"
#include "ui/commands/Handlers.h"
#include "ui/widgets/Icons.h"
#include "ui/widgets/LookAndFeel.h"

namespace
{
const juce::Colour logoColour (0xff40406b), wordColour (0xff34312f);

// A version such as 20211115
juce::String dotted (int version)
{
    // Cuts the digits as year, month and day: 20211115 becomes 2021.11.15. The end index of
    // substring is exclusive.
    const juce::String digits (version);
    return digits.substring (0, 4) + "." + digits.substring (4, 6) + "." + digits.substring (6, 8);
}
}

Splash::Splash (double seconds) : juce::SplashScreen ("Kestrovan", 400, 180, false)
{
    const auto shape = getShape ("Logo");
    logo = createImageFromPathData (135, shape.data, shape.bytes, logoColour);
    // The second argument lets a mouse click close the window before the time is up.
    deleteAfterDelay (juce::RelativeTime (seconds), true);
}

void Splash::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colours::white);
    if (logo.isValid())
        g.drawImageAt (logo, 10, 0);

    const auto font = makeDisplayFont (50);
    // One attributed string holds both halves, so the second follows directly on the first in its
    // own colour without measuring text.
    juce::AttributedString words;
    words.setWordWrap (juce::AttributedString::none);
    words.append ("Kestro", font, logoColour);
    words.append ("van", font, wordColour);
    words.draw (g, juce::Rectangle<float> (140, 45, float (getWidth() - 140), font.getHeight()));

    g.setColour (juce::Colours::black);
    g.drawRect (getLocalBounds());
    g.setFont (makeFont (16));
    g.drawText ("SW: " + dotted (softwareVersion), 15, 130, 200, 20, juce::Justification::centredLeft);
    auto& machine = *Globals().machineState;
    // Until the machine state is initialised there is no controller to ask, so the hardware line
    // is left out entirely.
    if (! machine.IsInitialized())
        return;
    // A simulator, or a version below 1, is shown as dashes instead of a made-up date.
    const bool real = machine.GetControllerKind() > ControllerCls::KindSimulator && machine.GetHwVersion() >= 1;
    g.drawText ("HW: " + (real ? dotted (machine.GetHwVersion()) : juce::String ("---")), 15, 150, 200, 20,
                juce::Justification::centredLeft);
}

bool Handlers::showAbout()
{
    constexpr double seconds = 60;
    new Splash (seconds); // deletes itself
    return true;
}
