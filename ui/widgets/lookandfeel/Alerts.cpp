#include "ui/widgets/LookAndFeel.h"
#include "ui/widgets/MessageBox.h"

// Return is the first button, Escape the last. Results are those that the callers of the toolkit's boxes expect.
juce::AlertWindow* MyLookAndFeel::createAlertWindow (const juce::String& title, const juce::String& message,
                                                     const juce::String& button1, const juce::String& button2,
                                                     const juce::String& button3, juce::MessageBoxIconType icon, int buttonCount,
                                                     juce::Component* associated)
{
    const juce::KeyPress returnKey (juce::KeyPress::returnKey), escapeKey (juce::KeyPress::escapeKey);
    auto* window = new MyAlertWindow (title, message, icon, associated);
    if (buttonCount <= 1)
    {
        window->addButton (button1, 0, escapeKey, returnKey);
        return window;
    }
    window->addButton (button1, 1, returnKey);
    if (buttonCount > 2)
        window->addButton (button2, 2);
    window->addButton (buttonCount > 2 ? button3 : button2, 0, escapeKey);
    return window;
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
