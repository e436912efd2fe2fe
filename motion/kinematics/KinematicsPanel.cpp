/*
 * Builds a settings form from a description and a list of rows, and moves lengths between its
 * sliders and an array in millimetres. The sliders hold numbers in the chosen unit, and both
 * transfers convert with the unit of that moment. So SetUnits comes before SetParameters, and the
 * unit must stay until GetParameters: 25.4 mm shown as 1 inch would otherwise be read as 1 mm.
 */
#include "motion/kinematics/KinematicsPanel.h"

static constexpr int panelWidth = 555, left = 140, textWidth = panelWidth - left, rowHeight = 22;

KinematicsPanel::KinematicsPanel (const juce::String& description, int descriptionHeight, std::initializer_list<Row> parameters)
{
    constexpr int gap = 11, rowDistance = 55, sliderWidth = 150;
    constexpr double longest = 1000000.0;
    text.setMultiLine (true);
    text.setReadOnly (true);
    text.setText (description, false);
    text.setBounds (left, 0, textWidth, descriptionHeight);
    if (description.isNotEmpty())
        addAndMakeVisible (text);

    // A row takes 55: the explanation at y, caption and slider 22 lower. Below a description of 64
    // the first row starts at 75, and a panel with one row ends at 130.
    int y = descriptionHeight + gap;
    for (const auto& row : parameters)
    {
        auto* field = fields.add (new Field());
        field->explanation.setText (row.explanation, juce::dontSendNotification);
        field->explanation.setFont (juce::Font (14.0f, juce::Font::bold));
        field->explanation.setBounds (left, y, textWidth, rowHeight);
        field->caption.setText (juce::translate (row.caption), juce::dontSendNotification);
        field->caption.setJustificationType (juce::Justification::centredRight);
        field->caption.setBounds (0, y + rowHeight, left, rowHeight);
        field->slider.setSliderStyle (juce::Slider::LinearBar);
        field->slider.setRange (row.minimum, longest, row.interval);
        field->slider.setValue (row.initial, juce::dontSendNotification);
        field->slider.setTextValueSuffix (" " + GetUnitsText());
        field->slider.setBounds (left, y + rowHeight, sliderWidth, rowHeight);
        addAndMakeVisible (field->explanation);
        addAndMakeVisible (field->caption);
        addAndMakeVisible (field->slider);
        y += rowDistance;
    }
    if (fields.isEmpty())
    {
        y = 79;
        nothingToSet.setText ("No configuration needed", juce::dontSendNotification);
        nothingToSet.setBounds (left, y, textWidth, rowHeight);
        addAndMakeVisible (nothingToSet);
        y += rowHeight + gap;
    }
    setSize (panelWidth, y);
}

void KinematicsPanel::SetParameters (const juce::Array<double>& values)
{
    for (int i = 0; i < fields.size(); ++i)
    {
        fields[i]->slider.setTextValueSuffix (" " + GetUnitsText());
        // A missing value reads as 0 from the juce::Array, and the slider raises it to its minimum
        // if that is higher.
        fields[i]->slider.setValue (MmToUnit (values[i]), juce::dontSendNotification);
    }
}

void KinematicsPanel::GetParameters (juce::Array<double>& values)
{
    // set() appends past the end, so an empty array grows to one value per row.
    for (int i = 0; i < fields.size(); ++i)
        values.set (i, UnitToMm (fields[i]->slider.getValue()));
}
