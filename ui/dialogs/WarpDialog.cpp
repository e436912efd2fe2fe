/*
 * Shows the height points of the warp in a table, switches their use on and off, and replaces them
 * from a file or from measured points. The points live in the program's state in millimetres, and
 * each access goes through withState, which holds the state's lock. A button changes the state
 * first, then Refresh reads it back into the controls and the transformed path is redrawn. Points
 * that move the tool as a whole lead to a warning about the work zero.
 */
#include "ui/dialogs/WarpDialog.h"

#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "interpreter/run/Program.h"
#include "ui/dialogs/PointTable.h"
#include "ui/widgets/LookAndFeel.h"

std::atomic<bool> Comp_Warp::open{false};

namespace
{
juce::File lastFile;
const char* const setZeroAgain = "Set the work zero of Z again before you start a program!";

// The result is returned by value, so no reference into the state outlives the lock. Two calls are
// two separate locks: the state can change between them.
template <typename Use>
auto withState (Use use)
{
    auto& state = Globals().program->state;
    const std::lock_guard<Interpreter::StateLock> guard (state.lock);
    return use (state);
}

POSITION pointAt (int row)
{
    return withState ([row] (const auto& state) { return state.warpPoints.GetPoint (row); }).MmToInch (showsInches());
}

// A work zero that was set without the surface is wrong by its height.
void tellShift (const PointList& points)
{
    // One point within 1 mm of zero is enough to stay silent. Heights from -12.4 to -11.9 give the
    // warning, heights from -2 to 0.3 don't.
    if (points.empty() || std::any_of (points.begin(), points.end(), [] (auto& p) { return std::abs (p.Z) <= 1.0; }))
        return;
    const auto [lowest, highest] =
        std::minmax_element (points.begin(), points.end(), [] (auto& a, auto& b) { return a.Z < b.Z; });
    const auto text = [] (const POSITION& point)
    { return juce::String (mmToDisplayUnits (point.Z), Settings().uiPositionNoOfDecimals) + " " + displayUnitsText(); };
    Globals().PostWarning (Translate ("These points shift the tool by:") + "\n" + text (*lowest) + " ... " + text (*highest) +
                           "\n" + Translate (setZeroAgain));
}

// Measured points hold machine heights. A work zero that is set while these count is wrong as soon as they are cleared or lost.
PointList onlyTheBend (PointList points)
{
    // Read before the loop, since its first pass sets this very point to 0. Heights of -12, -11.8
    // and -12.3 become 0, 0.2 and -0.3. The points came by value, so the caller's list keeps its
    // heights.
    const double first = points.empty() ? 0.0 : points[0].Z;
    for (auto& point : points)
        point.Z -= first;
    return points;
}
}

Comp_Warp::Comp_Warp() : Comp_Transforming ("Warp", false, false)
{
    const auto textColour = juce::Colour (Settings().uiColorText).withAlpha (0.9f);
    for (auto* label : {&resolutionLabel, &count})
    {
        label->setColour (juce::Label::textColourId, textColour);
        addAndMakeVisible (label);
    }
    resolutionLabel.setText (Text ("Resolution") + ":", juce::dontSendNotification);
    count.setFont (makeFontBold (16));
    resolution.SetCaption ({});
    resolution.SetRange (0, 100, 0.01, 0.01, 10, 1);
    resolution.SetValue (Settings().warpResolution);
    // The listener comes after SetValue, so filling the field can't write the setting back.
    resolution.SetListener (this);
    addAndMakeVisible (resolution);
    setUpPointTable (table, "XYZ");
    table.setModel (this);
    addAndMakeVisible (table);

    // The text depends on whether the warp is on, so Refresh sets it further down.
    AddButton (switchButton, {});
    AddButton (clearButton, "Clear");
    AddButton (fileButton, "From File");
    AddButton (pointsButton, "From Points");
    // Close and the table are left out: looking at the points and leaving stay possible during a
    // run.
    for (juce::Component* part :
         std::initializer_list<juce::Component*>{&resolution, &switchButton, &clearButton, &fileButton, &pointsButton})
        GreyWhileRunning (*part);
    // There is neither OK nor Apply, and Cancel has nothing to take back.
    cancelButton.setButtonText (Translate ("Close"));
    Refresh();
    setSize (370, 398);
    open = true;
}

Comp_Warp::~Comp_Warp()
{
    open = false;
    // The table is a member and outlives this body, so it must let go of its model before the
    // model is gone.
    table.setModel (nullptr);
}

void Comp_Warp::Refresh()
{
    switchButton.setButtonText (Text (withState ([] (const auto& state) { return state.warpOn; }) ? "Disable" : "Enable"));
    count.setText (Text ("Count") + ": " + juce::String (getNumRows()), juce::dontSendNotification);
    table.updateContent();
    table.repaint();
}

void Comp_Warp::DoubleValueChanged (MyBaseComp*, double value)
{
    Settings().warpResolution = value;
}

void Comp_Warp::Take (const PointList& points)
{
    // Clearing and filling share one lock, so a reader that takes the lock sees the old points or
    // the new ones, not a part of them. An empty list just clears; whether the warp is on stays as
    // it was.
    withState (
        [&points] (auto& state)
        {
            state.warpPoints.Clear();
            for (const auto& point : points)
                state.warpPoints.Add (point);
        });
}

void Comp_Warp::OnButton (juce::Button* button)
{
    if (button == &switchButton)
        withState ([] (auto& state) { state.warpOn = ! state.warpOn; });
    else if (button == &clearButton)
        Take ({});
    else if (button == &pointsButton)
    {
        const auto points = onlyTheBend (measuredPoints());
        Take (points);
        if (! points.empty())
            Globals().PostWarning (Translate (setZeroAgain));
    }
    else if (auto loaded = loadPoints (lastFile, &POSITION::IsValidXYZ))
    {
        // A file is read in the units on display: with inches, a height of 0.1 is stored as 2.54.
        // Its heights are kept in full, unlike those of measured points, which is why tellShift
        // looks at them.
        for (auto& point : *loaded)
            point = point.InchToMm (showsInches());
        Take (*loaded);
        tellShift (*loaded);
    }
    else
        return;
    Refresh();
    Globals().commands->RedrawTransformed();
}

// ---- Table and layout ----

int Comp_Warp::getNumRows()
{
    return withState ([] (const auto& state) { return state.warpPoints.GetCount(); });
}

void Comp_Warp::paintRowBackground (juce::Graphics& g, int row, int, int, bool selected)
{
    paintPointRow (g, table, row, selected);
}

void Comp_Warp::paintCell (juce::Graphics& g, int row, int column, int width, int height, bool selected)
{
    g.setColour (getPointTextColour (table, selected));
    g.setFont (makeFont (14));
    // Column numbers begin at 1 and coordinates at 0, so column 3 shows Z.
    g.drawText (juce::String (pointAt (row)[unsigned (column - 1)], 4), 0, 0, width, height, juce::Justification::centred);
}

void Comp_Warp::ResizedContent (juce::Rectangle<int> area)
{
    area = area.withTrimmedTop (11).reduced (10, 0);
    const int left = area.getX();
    int y = area.getY();
    resolutionLabel.setBounds (left, y, 150, 22);
    y += 22;
    resolution.setBounds (left, y, 150, 22);
    count.setBounds (area.getRight() - 170, y, 170, 32);
    y += 42;
    // The 35 are the gap of 11 and the button height of 24 below, so in a low window the table
    // shrinks before the buttons leave the area.
    table.setBounds (left, y, area.getWidth(), juce::jmin (205, area.getBottom() - 35 - y));
    y = table.getBottom() + 11;
    for (const auto& [button, x] : {std::pair (&switchButton, 0), {&clearButton, 80}, {&fileButton, 180}, {&pointsButton, 260}})
        button->setBounds (left + x, y, 70, 24);
}
