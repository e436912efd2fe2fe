#include "ui/mainwindow/TrayIcon.h"

#include "app/core/Globals.h"
#include "ui/mainwindow/MainWindow.h"
#include "ui/widgets/Icons.h"

TrayIconComponent::TrayIconComponent()
{
    setName ("Kestrovan Tray Icon");
    setIconImage (CreateIcon(), {});
    setIconTooltip ("Kestrovan");
}

// A dark logo with a lighter, smaller one on it.
juce::Image TrayIconComponent::CreateIcon()
{
    const auto shape = getShape ("Logo");
    juce::Path logo;
    logo.loadPathFromData (shape.data, shape.bytes);
    logo.applyTransform (juce::AffineTransform::verticalFlip (0));

    juce::Image image (juce::Image::ARGB, 16, 16, true);
    juce::Graphics g (image);
    const auto draw = [&] (float margin, juce::Colour colour)
    {
        g.setColour (colour);
        g.fillPath (logo, logo.getTransformToScaleToFit (image.getBounds().toFloat().expanded (margin), true));
    };
    draw (4, juce::Colour (0xff34312f));
    draw (2, juce::Colour (0xffaaa7d9));
    return image;
}

juce::PopupMenu TrayIconComponent::CreateMenu()
{
    juce::PopupMenu menu;
    menu.addItem ("Exit", [] { Globals().mainWindow->Leave(); });
    return menu;
}

void TrayIconComponent::mouseDown (const juce::MouseEvent&)
{
    juce::Process::makeForegroundProcess();
    startTimer (50); // the menu opens when the click has been dealt with
}

void TrayIconComponent::timerCallback()
{
    stopTimer();
    CreateMenu().showMenuAsync ({});
}
