/*
 * Builds the content of the main window, arranges it by the settings and shows progress, locks and
 * bubbles on it. The constructor only stacks the children; their colours and sizes come from
 * UpdateSettings, which ends in resized because the status bar's height is itself a setting. The
 * progress bar reads the member it was built with, so writing that number is enough to move it.
 */
#include "ui/mainwindow/MainForm.h"

#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "core/TextConvert.h"
#include "ui/panels/ProgramListing.h"
#include "ui/widgets/LookAndFeel.h"

MainForm::MainForm() : juce::Component ("MainForm"), layout (*this)
{
    // Later children lie above earlier ones. The layout comes first because the state LEDs reach a
    // little into its area.
    for (juce::Component* part :
         std::initializer_list<juce::Component*>{&layout, &stateLeds, &status, &bufferBar, &led, &progressBar})
        addAndMakeVisible (part);
    stateLeds.SetFrameStyle (FrameNone);
    stateLeds.SetName ({});
    addChildComponent (bubble);
    lockOverlay.setMouseCursor (juce::MouseCursor::WaitCursor);
    addChildComponent (lockOverlay);
    modalOverlay.setAlwaysOnTop (true);
    // Stays visible all the time: its hitTest lets the mouse through unless a menu or box outside
    // this form is open.
    addAndMakeVisible (modalOverlay);
}

void MainForm::UpdateSettings()
{
    const auto& s = Settings();
    led.colourUndefined = juce::Colour (s.uiColorMain).withAlpha (1.0f);
    led.colourError = juce::Colour (s.uiLEDColorOrange);
    led.colourOff = led.colourPartial = juce::Colour (s.uiLEDColorRed);
    led.colourOn = juce::Colour (s.uiLEDColorDarkGreen);
    led.SetSize (s.uiStatusSize);
    stateLeds.SetLEDs (s.uiStateStatusLEDs, s.uiStatusSize);
    status.setFont (makeFont (float (s.uiStatusSize) * 0.72f));
    layout.UpdateSettings();
    toolWindows.OpenLastPanes();
    Globals().listing->UpdateColours();
    resized();
}

void MainForm::resized()
{
    const int size = Settings().uiStatusSize, gap = Settings().uiGap;
    // The widths below are meant for a status size of 22. At 33 the scale is 1.5, and the buffer
    // bar gets 42 pixels instead of 28.
    const double scale = size / 22.0;
    auto area = getLocalBounds();
    lockOverlay.setBounds (area);
    modalOverlay.setBounds (area);

    auto row = area.removeFromBottom (size + 2).withTrimmedTop (3).withHeight (size - 1);
    layout.setBounds (area.withTrimmedLeft (gap).withTrimmedRight (gap));
    led.setBounds (row.removeFromRight (size - 1));
    row.removeFromRight (2);
    bufferBar.setBounds (row.removeFromRight (int (scale * 28)));
    row.removeFromRight (12);
    progressBar.setBounds (row.removeFromRight (int (scale * 90)));
    row.removeFromLeft (44);
    // The row starts 3 pixels below the layout, so going up 6 puts the LEDs 3 pixels into it.
    stateLeds.setBounds (row.getX(), row.getY() - 6, stateLeds.GetTotalWidth(), stateLeds.GetRowSize() + 5);
    status.setBounds (row.withTrimmedLeft (stateLeds.GetTotalWidth()));
}

// The toolkit asks again only when another component is under the mouse. Of a refused drag it has to forget this one.
bool MainForm::isInterestedInFileDrag (const juce::StringArray& files)
{
    if (files.size() == 1)
        return true;
    // Posted, so that the toolkit first finishes the query it is making. The form may be gone by
    // then, which the SafePointer shows as null.
    juce::MessageManager::callAsync (
        [form = juce::Component::SafePointer<MainForm> (this)]
        {
            if (auto* peer = form != nullptr ? form->getPeer() : nullptr)
                peer->handleDragExit ({});
        });
    return false;
}

void MainForm::filesDropped (const juce::StringArray& files, int, int)
{
    if (! files.isEmpty() && Globals().commands->MayLoseProgram())
        Globals().commands->OpenForOperator (juce::File (juceStringFromStdString (files[0].toStdString())));
}

void MainForm::SetProgressText (const juce::String& text)
{
    constexpr double busy = 100;
    progressTextShown = text.isNotEmpty();
    // A value outside 0 to 1 makes the bar show activity without an amount.
    progress = progressTextShown ? busy : 0;
    if (progressTextShown)
        progressBar.setTextToDisplay (text);
    else
        progressBar.setPercentageDisplay (true);
}

void MainForm::SetLock (bool lock)
{
    lockOverlay.setVisible (lock);
    if (lock)
        lockOverlay.toFront (false);
}

void MainForm::ShowBubble (const juce::String& text, int x, int y, int side)
{
    juce::AttributedString message;
    message.append (text, makeFont (15), findColour (juce::TextButton::textColourOffId));
    juce::Desktop::getInstance().getAnimator().cancelAnimation (&bubble, false); // the last text's fade-out would hide this one
    bubble.setAllowedPlacement (side);
    // The empty rectangle makes the bubble point at one spot for 1500 ms or until a click. The
    // last argument keeps it from deleting itself, since it is a member.
    bubble.showAt (juce::Rectangle<int> (x, y, 0, 0), message, 1500, true, false);
}
