/*
 * Supplies the program's own message boxes where the toolkit would build and paint its standard
 * ones. One method creates the window and ties its buttons to results and keys, another paints
 * background, icon, text and frame, and the last three set the fonts.
 */
#include "ui/widgets/LookAndFeel.h"
#include "ui/widgets/MessageBox.h"

// Return is the first button, Escape the last. Results are those that the callers of the toolkit's boxes expect.
juce::AlertWindow* MyLookAndFeel::createAlertWindow (const juce::String& title, const juce::String& message,
                                                     const juce::String& button1, const juce::String& button2,
                                                     const juce::String& button3, juce::MessageBoxIconType icon, int buttonCount,
                                                     juce::Component* associated)
{
    const juce::KeyPress returnKey (juce::KeyPress::returnKey), escapeKey (juce::KeyPress::escapeKey);
    // The toolkit expects a plain pointer and takes over the window.
    auto* window = new MyAlertWindow (title, message, icon, associated);
    if (buttonCount <= 1)
    {
        window->addButton (button1, 1, returnKey); // Escape closes it, too
        window->OpensByItself();
        return window;
    }
    // The first button gives 1, the last 0 and one in between 2. So three buttons return 1, 2, 0
    // and two return 1, 0, with Escape on the 0.
    window->addButton (button1, 1, returnKey);
    if (buttonCount > 2)
        window->addButton (button2, 2);
    window->addButton (buttonCount > 2 ? button3 : button2, 0, escapeKey);
    return window;
}

// The icon stands beside the text, in the strip that the toolkit keeps free for it.
void MyLookAndFeel::drawAlertBox (juce::Graphics& g, juce::AlertWindow& alert, const juce::Rectangle<int>& textArea,
                                  juce::TextLayout& text)
{
    constexpr int strip = 80;
    constexpr float side = 54;
    g.fillAll (alert.findColour (juce::AlertWindow::backgroundColourId));
    auto area = textArea.toFloat();
    if (const auto type = alert.getAlertType(); type != juce::MessageBoxIconType::NoIcon)
    {
        // Taking the strip off also moves the text, which is drawn in what is left of the area.
        // The icon covers 4 to 58 of the 80 pixels, so 22 stay free before the text. Without an
        // icon the text gets the full width.
        const auto place = area.removeFromLeft (strip).withSize (side, side).translated (4, 4);
        const bool warning = type == juce::MessageBoxIconType::WarningIcon;
        juce::Path icon;
        if (warning)
            icon.addTriangle (place.getCentreX(), place.getY(), place.getRight(), place.getBottom(), place.getX(),
                              place.getBottom());
        else
            icon.addEllipse (place);
        g.setColour (warning ? juce::Colours::orange : juce::Colour (0xff3f7fbf));
        g.fillPath (warning ? icon.createPathWithRoundedCorners (5) : icon);
        g.setColour (juce::Colours::white);
        g.setFont (makeFontBold (side * 0.7f));
        // A triangle is narrow at the top, so its sign is centred in the lower 80 percent, 5.4
        // pixels deeper than in a circle.
        g.drawText (warning                                      ? "!"
                    : type == juce::MessageBoxIconType::InfoIcon ? "i"
                                                                 : "?",
                    warning ? place.withTrimmedTop (side * 0.2f) : place, juce::Justification::centred, false);
    }
    text.draw (g, area);
    g.setColour (alert.findColour (juce::AlertWindow::outlineColourId));
    // Drawn last, so that neither background nor icon covers the frame.
    g.drawRect (alert.getLocalBounds());
}

juce::Font MyLookAndFeel::getAlertWindowTitleFont()
{
    return makeFontBold (16.5f);
}

juce::Font MyLookAndFeel::getAlertWindowMessageFont()
{
    return makeFont (15.0f);
}

juce::Font MyLookAndFeel::getAlertWindowFont()
{
    return makeFont (12.0f);
}
