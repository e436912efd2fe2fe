/*
 * Lays out the import panel for drawings in three columns: drawing, shapes and tools on the left,
 * mode, heights and feeds in the middle, outputs on the right. The controls work on options, a
 * copy of the remembered settings, and many have a condition that depends on the mode. Tidy holds
 * the rules between settings that exclude each other. The safe height exists twice:
 * wantsSafeHeight is the operator's wish, options.SafeHeightEnabled what applies at present.
 */
#include "ui/dialogs/ImportCADDialog.h"

namespace
{
constexpr int rowHeight = 22;

juce::Rectangle<int> at (int x, int y, int width)
{
    return {x, y, width, rowHeight};
}
}

// The wish is derived from options, which therefore has to be initialised before it. If the
// remembered switch is off while other axes are in use, the wish counts as on, and Tidy can
// restore the switch once those axes are gone.
Comp_DlgImportCAD::Comp_DlgImportCAD (const ImportCADData& remembered)
    : OptionsPanel ("ImportCAD", remembered.Name, 770, 595), options (remembered),
      // Other axes have switched it off, not the operator.
      wantsSafeHeight (options.SafeHeightEnabled || (! IsFlat() && HasOtherAxes()))
{
    AddRule ({0, 0, 750, 8});
    AddDrawing();
    AddShapes();
    AddTools();
    AddRule ({246, 8, 8, 436});
    AddHeights();
    AddRule ({500, 8, 8, 436});
    AddOutputs();
    Update();
    resized();
}

void Comp_DlgImportCAD::Tidy()
{
    auto& o = options;
    // The order matters: UVW is settled first, because the plane depends on it. A flat drawing
    // loses both, and with UVW on a plane of 2 goes back to 0.
    o.UseUVW = o.UseUVW && ! IsFlat();
    if (IsFlat() || o.UseUVW)
        o.Plane = 0;
    // Derived anew from the wish each time, so switching other axes on and off again doesn't lose
    // what the operator chose.
    o.SafeHeightEnabled = wantsSafeHeight && ! HasOtherAxes();
}

// Left column

void Comp_DlgImportCAD::AddDrawing()
{
    constexpr int x = 100;
    // The units are 0 and 1, so 1 - units is the other one: clearing the metric box selects
    // imperial. One of the two is thus always chosen.
    const auto addUnits = [this] (int y, const char* caption, const char* text, int units)
    {
        AddBox (
            at (x, y, 110), caption, text, [this, units] { return options.Units == units; },
            [this, units] (bool state) { options.Units = state ? units : 1 - units; });
    };
    addUnits (12, "Units:", "Metric (mm)", 0);
    addUnits (36, "", "Imperial (in)", 1);
    AddNumber (at (x, 64, 140), "Scale:", options.Scale, {0, 10000, 0.001, 0.1, 50, 1});

    AddHeading (at (49, 108, 50), "Origin");
    // Origins are numbered from 1: the upper two corners, the centre as 3, then the lower two.
    // Number 4 is drawn at (100, 124). Clearing the chosen box gives 0, which matches no box.
    constexpr juce::Point<int> corners[] = {{0, 0}, {32, 0}, {16, 16}, {0, 32}, {32, 32}};
    for (int corner = 1; corner <= 5; ++corner)
        AddBox (
            at (x, 92, 25) + corners[corner - 1], "", "", [this, corner] { return options.Origin == corner; },
            [this, corner] (bool state) { options.Origin = state ? corner : 0; });

    AddNumber (at (x, 152, 140), "Loops:", options.Loops, [this] (double value) { options.Loops = int (value); },
               {1, 1000, 1, 1, 100, 1});
    AddRule ({15, 182, 220, 6});
}

void Comp_DlgImportCAD::AddShapes()
{
    constexpr int x = 100;
    const auto isFlat = [this] { return IsFlat(); };
    // Both parts are needed: ProcessShapes keeps its value when the mode changes, but the shape
    // settings apply to flat drawings only.
    const auto isProcessed = [this] { return options.ProcessShapes && IsFlat(); };
    AddBox (at (x, 190, 25), "Interpolate:", "", options.InterpolateArcs);
    AddBox (at (x + 100, 190, 25), "Smooth:", "", options.Smooth);
    AddBox (at (x, 214, 25), "Sort:", "", options.SortShapes);
    AddBox (at (x + 100, 214, 25), "Reverse:", "", options.SortReverseShapes, [this] { return options.SortShapes; });
    AddRule ({15, 242, 220, 6});

    AddBox (at (x, 250, 25), "Process:", "", options.ProcessShapes, isFlat);
    AddBox (at (x - 50, 274, 25), "Path:", "", options.ShapePath, isProcessed);
    AddBox (at (x + 25, 274, 25), "Stroke:", "", options.ShapeStroke, isProcessed);
    AddBox (at (x + 100, 274, 25), "Fill:", "", options.ShapeFill, isProcessed);
    AddBox (at (x, 298, 25), "Union:", "", options.ShapeUnion, isProcessed);
    // Used for both units, so the limits are the same numbers in mm and in inches.
    const Range offset{-10000, 10000, 0.001, 0.1, 50, 0};
    AddLength (at (x, 322, 115), "Offset:", options.ShapeOffset, offset, offset, isProcessed);
    AddBox (at (x + 117, 322, 25), "", "", options.ShapeOffsetRound, isProcessed);
    AddRule ({15, 352, 220, 6});
}

void Comp_DlgImportCAD::AddTools()
{
    constexpr int x = 100;
    AddBox (at (x, 360, 25), "Tool Change:", "", options.UseToolChange);
    AddBox (at (x + 100, 360, 25), "Offset:", "", options.UseToolChangeOffset, [this] { return options.UseToolChange; });
    AddBox (at (x, 384, 25), "Pause:", "", options.UseToolChangePause);
}

// Middle column

void Comp_DlgImportCAD::AddHeights()
{
    constexpr int left = 265, x = 355, width = 135;
    const Range height{-1e6, 1e6, 0.001, 1, 100, 0}, heightInches{-5e4, 5e4, 0.0001, 0.1, 10, 0};
    const Range size{0, 1e6, 0.001, 1, 100, 0}, sizeInches{0, 5e4, 0.0001, 0.1, 10, 0};
    const Range feed{0, 1e6, 0.1, 10, 500, 1500}, feedInches{0, 5e4, 0.01, 1, 50, 60};
    // Takes the range by value, so the shared ones above keep their own presets.
    const auto withPreset = [] (Range range, double preset)
    {
        range.preset = preset;
        return range;
    };
    const auto isFlat = [this] { return IsFlat(); };
    const auto isSpatial = [this] { return ! IsFlat(); };
    const auto hasTabs = [this] { return options.TabEnabled && IsFlat(); };

    AddHeading (at (left, 12, 80), "Mode:");
    // The setter ignores the state, so a click on the active mode keeps it. The planes below
    // differ: clearing one returns to 0.
    for (const int mode : {1, 0})
        AddBox (
            at (mode == 1 ? x : x + 70, 12, 60), "", mode == 1 ? "3D" : "2D", [this, mode] { return options.Mode == mode; },
            [this, mode] (bool) { options.Mode = mode; });
    AddBox (at (310, 36, 55), "", "UVW", options.UseUVW, isSpatial);
    for (const int plane : {1, 2})
        AddBox (
            at (310 + 60 * plane, 36, 55), "", plane == 1 ? "ZXY" : "YZX", [this, plane] { return options.Plane == plane; },
            [this, plane] (bool state)
            {
                options.Plane = state ? plane : 0;
                // Without this the click would have no effect while UVW is on, as Tidy sets the
                // plane back to 0 then.
                options.UseUVW = false;
            },
            isSpatial);
    AddRule ({left, 64, 220, 6});

    AddHeading (at (left, 70, 80), "Height:");
    // Shows what applies but writes only the wish; Tidy carries it over into options. The height
    // below follows the switch that applies, not the wish.
    AddBox (
        at (x, 94, width), "Safe Height:", "Enable", [this] { return options.SafeHeightEnabled; },
        [this] (bool state) { wantsSafeHeight = state; }, [this] { return ! HasOtherAxes(); });
    AddLength (at (x, 118, width), "", options.SafeHeight, withPreset (height, 5), withPreset (heightInches, 0.2),
               [this] { return options.SafeHeightEnabled; });
    AddLength (at (x, 144, width), "Start Height:", options.StartHeight, height, heightInches, isFlat);
    AddLength (at (x, 170, width), "Step Down:", options.StepDown, height, heightInches, isFlat);
    AddLength (at (x, 196, width), "Cut Height:", options.CutHeight, height, heightInches, isFlat);
    AddRule ({left, 226, 220, 6});

    AddHeading (at (left, 234, 80), "Tabs:");
    AddBox (at (x, 234, width), "", "Enable", options.TabEnabled, isFlat);
    AddLength (at (x, 260, width), "Distance:", options.TabDistance, size, sizeInches, hasTabs);
    AddLength (at (x, 286, width), "Size:", options.TabSize, size, sizeInches, hasTabs);
    AddRule ({left, 316, 220, 6});

    AddLength (at (x, 324, width), "Feed Speed:", options.FeedSpeed, feed, feedInches);
    AddLength (at (x, 350, width), "Plunge Speed:", options.PlungeSpeed, withPreset (feed, 100), withPreset (feedInches, 4));
    AddRule ({left, 380, 220, 6});
    AddBox (at (x, 388, width), "Tangent Knife:", "Enable", options.TangKnifeEnabled, isFlat);
}

// Right column

void Comp_DlgImportCAD::AddOutputs()
{
    constexpr int left = 515, x = 570;
    // Serves the general outputs and the four places below, which differ only in y, heading and
    // the flags they write.
    const auto addSwitches = [this] (int y, const char* heading, bool& spindle, bool& flood, bool& mist)
    {
        AddHeading (at (left, y, 200), heading);
        AddBox (at (520, y + 24, 78), "", "Spindle", spindle);
        AddBox (at (600, y + 24, 78), "", "Flood", flood);
        AddBox (at (680, y + 24, 70), "", "Mist", mist);
    };
    addSwitches (12, "Outputs:", options.UseSpindle, options.UseFlood, options.UseMist);
    AddNumber (at (x, 62, 140), "Speed:", options.SpindleSpeed, {0, 1e6, 0.1, 100, 10000, 24000});

    auto& o = options;
    // The members are references into options, so the controls get the real fields and the table
    // itself may end with this function. The order in each row has to match the struct, since
    // three neighbours are all bool and a swap would still compile.
    const struct
    {
        const char* heading;
        bool &spindle, &flood, &mist;
        double& delay;
        bool& pause;
    } places[] = {
        {"Bottom - Off:", o.BottomOffSpindle, o.BottomOffFlood, o.BottomOffMist, o.BottomOffDelay, o.BottomOffPause},
        {"Top - Off:", o.TopOffSpindle, o.TopOffFlood, o.TopOffMist, o.TopOffDelay, o.TopOffPause},
        {"Top - On:", o.TopOnSpindle, o.TopOnFlood, o.TopOnMist, o.TopOnDelay, o.TopOnPause},
        {"Bottom - On:", o.BottomOnSpindle, o.BottomOnFlood, o.BottomOnMist, o.BottomOnDelay, o.BottomOnPause},
    };
    // Each block takes 88 pixels, so the four start at 92, 180, 268 and 356. The last ends at 444,
    // level with the vertical rules between the columns.
    int y = 92;
    for (const auto& place : places)
    {
        AddRule ({left, y, 220, 6});
        addSwitches (y + 6, place.heading, place.spindle, place.flood, place.mist);
        AddNumber (at (x, y + 56, 90), "Delay:", place.delay, {0, 180, 0.1, 0.1, 10, 0});
        AddBox (at (680, y + 56, 70), "", "Pause", place.pause);
        y += 88;
    }
}
