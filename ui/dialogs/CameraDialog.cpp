/*
 * Lets the user edit seven camera calibration values, shown in display units and stored in
 * millimetres in the settings. The constructor and OnOK walk the same field indices through
 * valueOf, so one index means the same value for loading, storing and layout. Until OnOK runs,
 * edits stay in the fields.
 */
#include "ui/dialogs/CameraDialog.h"

#include "app/core/Language.h"
#include "settings/Settings.h"

namespace
{
// In millimetres, in the order of the fields.
double& valueOf (size_t field)
{
    // Returns a reference, so the same mapping serves reading and writing: field 4 is
    // cameraOffset2[1], and field 6 is the calibration distance.
    auto& s = Settings();
    return field < 3 ? s.cameraOffset1[field] : field < 6 ? s.cameraOffset2[field - 3] : s.cameraCalDist;
}
}

Comp_CamOffset::Comp_CamOffset() : Comp_WithButtons (false, false)
{
    setName ("Camera Offset");
    title = Translate ("DlgCameraOffset/Camera Offset");
    const char* const texts[] = {"Point 1", "Point 2", "Scale Calibration Distance"};
    for (size_t i = 0; i < headings.size(); ++i)
    {
        headings[i].SetCaption ({});
        headings[i].SetText (Translate (juce::String ("DlgCameraOffset/") + texts[i]) + ":");
        addAndMakeVisible (headings[i]);
    }
    addAndMakeVisible (line);
    for (size_t i = 0; i < fields.size(); ++i)
    {
        auto& field = fields[i];
        // The distance is tested first because 6 % 3 is 0 and would label it X; its caption stays
        // empty, without a colon.
        field.SetCaption (i == distance ? juce::String() : juce::String::charToString (juce::juce_wchar ("XYZ"[i % 3])) + ":");
        field.SetRange (-100000, 100000, 0.0001, 1, 100, std::numeric_limits<double>::quiet_NaN());
        field.SetValue (mmToDisplayUnits (valueOf (i)));
        addAndMakeVisible (field);
    }
    fields[distance].SetUnitsText (displayUnitsText());
    setSize (260, 413);
}

void Comp_CamOffset::OnOK()
{
    for (size_t i = 0; i < fields.size(); ++i)
        valueOf (i) = displayUnitsToMm (fields[i].GetExactValue());
}

void Comp_CamOffset::ResizedContent (juce::Rectangle<int> area)
{
    constexpr int left = 60, width = 150, height = 22, gap = 11;
    int y = area.getY() + gap;
    const auto place = [&] (juce::Component& component, int x, int w, int h, int below)
    {
        component.setBounds (x, y, w, h);
        y += h + below;
    };
    for (size_t i = 0; i < fields.size(); ++i)
    {
        if (i == distance)
        {
            // Replaces the gap of 11 left by the row above with one of 8 before the separator
            // line.
            y += 8 - gap;
            place (line, area.getX(), area.getWidth(), 2, 6);
        }
        // Fields 0, 3 and 6 each start a group and get headings 0, 1 and 2.
        if (i % 3 == 0)
            place (headings[i / 3], area.getX(), area.getWidth(), height, 6);
        place (fields[i], left, width, height, gap);
    }
    // Reads the bounds of the distance field, so it has to follow the loop that sets them.
    fields[distance].GetUnitsLabel().setBounds (fields[distance].getBounds().translated (width - 4, 0).withWidth (40));
}
