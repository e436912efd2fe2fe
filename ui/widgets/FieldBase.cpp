/*
 * Sets up the caption and units labels that every form field carries, and derives the field's name
 * from its caption.
 */
#include "ui/widgets/FieldBase.h"

#include "ui/widgets/LookAndFeel.h"

MyBaseComp::MyBaseComp()
{
    captionLabel.setFont (makeFont (15.0f));
    captionLabel.setJustificationType (juce::Justification::centredRight);
    unitsLabel.setFont (makeFont (12.0f));
    unitsLabel.setJustificationType (juce::Justification::centredLeft);
    for (auto* label : {&captionLabel, &unitsLabel})
    {
        label->setWantsKeyboardFocus (false);
        label->setMouseClickGrabsKeyboardFocus (false);
    }
}

void MyBaseComp::SetCaption (const juce::String& text)
{
    captionLabel.setText (text, juce::dontSendNotification);
    // Only the first caption that isn't empty gives the name, so later changes of the text keep
    // it. "Width: " yields "Width".
    if (captionLabel.getName().isEmpty())
        captionLabel.setName (text.trimCharactersAtEnd (" :"));
}

void MyBaseComp::SetUnitsText (const juce::String& text)
{
    unitsLabel.setText (text, juce::dontSendNotification);
}

void MyBaseComp::SetLabelsVisible (bool visible)
{
    captionLabel.setVisible (visible);
    unitsLabel.setVisible (visible);
}
