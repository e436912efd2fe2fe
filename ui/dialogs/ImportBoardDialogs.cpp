/*
 * Lays out the import panels for Gerber layers and NC drill files at fixed pixel positions. Each
 * panel works on its own copy of the remembered settings, and its controls refer to the fields of
 * that copy, directly or through small lambdas. The constructors add the controls block by block
 * and call Update and resized after the last one. Where one of several choices applies, each box
 * compares the options with its own choice and writes that choice when clicked.
 */
#include "ui/dialogs/ImportBoardDialogs.h"

#include "converters/excellon/NCDrill2GCode.h"
#include "settings/Settings.h"

namespace
{
constexpr int rowHeight = 22, fieldWidth = 140;
// Stands in a range whose field has no preset.
constexpr double none = std::numeric_limits<double>::quiet_NaN();

juce::Rectangle<int> at (int x, int y, int width = fieldWidth)
{
    return {x, y, width, rowHeight};
}
}

// Three columns: common settings from x 0, marking and cutting from 265, drilling and clearing
// from 515. The four operations get the tools 1 to 4 as presets.
Comp_DlgImportGerber::Comp_DlgImportGerber (const ImportGerberData& remembered)
    : OptionsPanel ("ImportGerber", "Gerber", 770, 600), options (remembered)
{
    auto& o = options;
    AddRule ({0, 0, 750, 8});
    AddCommon();
    AddRule ({250, 8, 8, 440});

    AddHeading (at (265, 12), "Mark Pads:");
    AddPadKinds (328, 36, {&o.MarkPadsCircle, &o.MarkPadsRectangle, &o.MarkPadsOval, &o.MarkPadsPolygon, &o.MarkPadsOther});
    // The presets are the same depth in mm and in inches, rounded: 0.15 / 25.4 is about 0.006.
    AddOperation (338, 110, o.MarkPadsCutHeight, -0.15, -0.006, o.MarkPadsPause, o.MarkPadsToolNumber, 1);
    AddRule ({265, 188, 220, 6});
    AddCutting();
    AddRule ({500, 8, 8, 440});

    AddHeading (at (515, 12), "Drill Pads:");
    AddPadKinds (578, 36, {&o.DrillPadsCircle, &o.DrillPadsRectangle, &o.DrillPadsOval, &o.DrillPadsPolygon, &o.DrillPadsOther});
    AddOperation (588, 110, o.DrillPadsCutHeight, -3, -0.12, o.DrillPadsPause, o.DrillPadsToolNumber, 2);
    AddRule ({515, 188, 220, 6});
    AddClearing();
    Update();
    resized();
}

void Comp_DlgImportGerber::AddCommon()
{
    constexpr int x = 100;
    auto& o = options;
    // The first range is for mm, the second for inches, and each ends with its preset: 1500 / 25.4
    // is about 59, rounded to 60.
    AddLength (at (x, 12), "Feed Speed:", o.FeedSpeed, {0, 1e6, 0.1, 10, 500, 1500}, {0, 5e4, 0.01, 1, 50, 60});
    AddLength (at (x, 38), "Plunge Speed:", o.PlungeSpeed, {0, 1e6, 0.1, 10, 500, 100}, {0, 5e4, 0.01, 1, 50, 4});
    AddLength (at (x, 64), "Safe Height:", o.SafeHeight, {-1e6, 1e6, 0.001, 1, 100, 5}, {-5e4, 5e4, 0.0001, 0.1, 10, 0.2});
    AddLength (at (x, 90), "Start Height:", o.StartHeight, {-1e6, 1e6, 0.001, 1, 100, 0}, {-5e4, 5e4, 0.0001, 0.1, 10, 0});
    AddBox (at (x, 116, 25), "Tool Change:", "", o.UseToolChange);
    // The condition reads options anew each time it is asked, so it follows the box beside it.
    AddBox (at (x + 100, 116, 25), "Offset:", "", o.UseToolChangeOffset, [this] { return options.UseToolChange; });
    AddBox (at (x, 140, 25), "Mirror:", "", o.Mirror);
    const Range size{0, 1e6, 0.01, 1, 200, 0}, sizeInches{0, 5e4, 0.001, 0.1, 20, 0};
    AddLength (at (x, 164), "Size X:", o.PCBSizeX, size, sizeInches);
    AddLength (at (x, 190), "Size Y:", o.PCBSizeY, size, sizeInches);
    AddRule ({15, 218, 220, 6});

    AddBox (at (x, 226), "Outputs:", "Spindle", o.UseSpindle);
    AddNumber (at (x, 250), "", o.SpindleSpeed, {0, 1e6, 0.1, 100, 10000, 24000});
    AddBox (at (x, 276), "", "Flood", o.UseFlood);
    AddBox (at (x, 300), "", "Mist", o.UseMist);
    AddRule ({15, 328, 220, 6});

    AddBox (at (x, 336), "Use:", "Polygons", o.UsePolygons);
    AddBox (at (x, 360), "", "Tracks", o.UseTracks);
    AddBox (at (x, 384, 70), "", "Pads", o.UsePads);
    AddBox (at (x + 75, 384, 70), "", "Holes", o.UsePadsWithHoles, [this] { return options.UsePads; });
}

// The pointers have to come in the order of the names below. Boxes fill two columns row by row:
// number 3 (Polygon) lands at x + 72, y + 24, and number 4 (Other) at x, y + 48. The right column
// is wider.
void Comp_DlgImportGerber::AddPadKinds (int x, int y, std::array<bool*, 5> kinds)
{
    constexpr const char* names[] = {"Circle", "Rectangle", "Oval", "Polygon", "Other"};
    for (int i = 0; i < 5; ++i)
        AddBox (at (x + i % 2 * 72, y + i / 2 * 24, i % 2 == 0 ? 70 : 95), "", names[i], *kinds[size_t (i)]);
}

// Number fields deliver doubles, so the entry is rounded: 2.6 becomes 3. The setter keeps a
// reference to value, which therefore has to be a field of options and not a local variable.
void Comp_DlgImportGerber::AddCount (Place place, const juce::String& caption, int& value, const Range& range)
{
    AddNumber (
        place, caption, value, [&value] (double entered) { value = juce::roundToInt (entered); }, range);
}

// Adds three rows at y, y + 26 and y + 50. The block is 72 pixels high, so whatever follows has to
// start below that: in AddCutting it begins at 272 and the diameter comes at 348.
void Comp_DlgImportGerber::AddOperation (int x, int y, double& cutHeight, double preset, double presetInches, bool& pause,
                                         int& tool, int presetTool)
{
    AddLength (at (x, y), "Cut Height:", cutHeight, {-1e6, 1e6, 0.001, 1, 100, preset},
               {-5e4, 5e4, 0.0001, 0.1, 10, presetInches});
    AddBox (at (x, y + 26, 25), "Pause:", "", pause);
    AddCount (at (x, y + 50), "Tool:", tool, {0, 10000, 1, 1, 100, double (presetTool)});
}

void Comp_DlgImportGerber::AddDiameter (Place place, double& diameter)
{
    AddLength (place, "Diameter:", diameter, {0, 1e6, 0.001, 0.1, 10, 0.2}, {0, 5e4, 0.0001, 0.01, 1, 0.008});
}

void Comp_DlgImportGerber::AddCutting()
{
    auto& o = options;
    AddHeading (at (265, 196), "Cutting Path:");
    const std::pair<const char*, bool*> modes[] = {
        {"Isolation", &o.CutModeIsolation}, {"Centerline", &o.CutModeCenterline}, {"Outline", &o.CutModeOutline}};
    // The three flags act as one choice. The setter ignores the new state, so a click on the
    // active mode leaves it on. It clears all three before it sets its own, so one stays set. The
    // pointer is copied into the lambdas, because the array is gone when they run.
    for (int i = 0; i < 3; ++i)
        AddBox (
            at (258 + 80 * i, 220, 82), "", modes[i].first, [mode = modes[i].second] { return *mode; },
            [this, mode = modes[i].second] (bool)
            {
                options.CutModeIsolation = options.CutModeCenterline = options.CutModeOutline = false;
                *mode = true;
            });
    AddCount (at (338, 246), "Passes:", o.CutModePasses, {1, 100, 1, 0, 0, none});
    AddOperation (338, 272, o.CutModeCutHeight, -0.15, -0.006, o.CutModePause, o.CutModeToolNumber, 3);
    AddDiameter (at (338, 348), o.CutModeToolDiameter);
}

void Comp_DlgImportGerber::AddClearing()
{
    constexpr int x = 588;
    auto& o = options;
    AddHeading (at (515, 196), "Clear Copper:");
    // Tied to the mode chosen in AddCutting: with Outline the condition is false. The other
    // clearing fields carry no such condition.
    AddBox (at (x, 220, 25), "Enable:", "", o.ClearCopperEnabled, [this] { return ! options.CutModeOutline; });
    AddBox (at (x, 244, 25), "Outline:", "", o.ClearCopperOutline);
    AddLength (at (x, 270), "Border:", o.ClearCopperBorder, {0, 100, 0.01, 1, 50, 0}, {0, 5, 0.001, 0.1, 5, 0});
    AddOperation (x, 296, o.ClearCopperCutHeight, -0.15, -0.006, o.ClearCopperPause, o.ClearCopperToolNumber, 4);
    AddDiameter (at (x, 372), o.ClearCopperToolDiameter);
}

// Lengths go through AddNumber with a single range here, not through AddLength with one for each
// unit. The title therefore names mm when the rest of the program shows inches.
Comp_DlgImportNCDrill::Comp_DlgImportNCDrill (const ImportNCDrillData& remembered)
    : OptionsPanel ("ImportNCDrill", showsInches() ? "NCDrill (lengths in mm)" : "NCDrill", 515, 430), options (remembered)
{
    // Runs before the controls are added, so that they start with the settings it leaves behind.
    NCDrill2GCode::Detect (options);
    AddRule ({0, 0, 495, 8});
    AddJob();
    AddRule ({250, 8, 8, 290});
    AddNumbers();
    Update();
    resized();
}

void Comp_DlgImportNCDrill::AddJob()
{
    constexpr int x = 100;
    auto& o = options;
    // The heights share limits and steps and differ only in the preset.
    const auto height = [] (double preset) { return Range{-1e6, 1e6, 0.001, 0.1, 10, preset}; };
    AddNumber (at (x, 12), "Feed Speed:", o.FeedSpeed, {0, 1e6, 0.1, 100, 2000, 1500});
    AddNumber (at (x, 41), "Plunge Speed:", o.PlungeSpeed, {0, 1e6, 0.1, 10, 1000, 100});
    AddNumber (at (x, 70), "Safe Height:", o.SafeHeight, height (5));
    AddNumber (at (x, 99), "Start Height:", o.StartHeight, height (0));
    AddNumber (at (x, 128), "Cut Height:", o.CutHeight, height (-3));
    AddBox (at (x, 157, 25), "Tool Change:", "", o.UseToolChange);
    AddBox (at (x + 100, 157, 25), "Offset:", "", o.UseToolChangeOffset, [this] { return options.UseToolChange; });
    AddBox (at (x, 186, 25), "Mirror:", "", o.Mirror);
    AddNumber (at (x, 215), "Size X:", o.SizeX, {0, 1e5, 0.01, 1, 200, 0});
    AddNumber (at (x, 244), "Size Y:", o.SizeY, {0, 1e5, 0.01, 1, 200, 0});
}

void Comp_DlgImportNCDrill::AddNumbers()
{
    constexpr int x = 265;
    AddHeading (at (x, 12, 200), "Units:");
    // Inches come first, at x 265, and Millimeters at 375. A click writes the box's own unit
    // whatever its new state, so one of the two stays chosen.
    for (const bool metric : {false, true})
        AddBox (
            at (metric ? x + 110 : x, 36, 110), "", metric ? "Millimeters" : "Inches",
            [this, metric] { return options.Metric == metric; }, [this, metric] (bool) { options.Metric = metric; });

    AddHeading (at (x, 74, 200), "Format:");
    for (int i = 0; i < 6; ++i)
    {
        // The upper row gives 2:3, 2:4 and 2:5, the lower one 4:2, 4:3 and 4:4. For i = 4 that is
        // 4 integers and 3 decimals, at x + 70 and y 122. A format that is not among the six
        // leaves all boxes empty.
        const int integers = i < 3 ? 2 : 4, decimals = i < 3 ? 3 + i : i - 1;
        AddBox (
            at (x + i % 3 * 70, 98 + i / 3 * 24, 70), "", juce::String (integers) + ":" + juce::String (decimals),
            [=] { return options.IntegerDigits == integers && options.DecimalDigits == decimals; },
            [=] (bool)
            {
                options.IntegerDigits = integers;
                options.DecimalDigits = decimals;
            });
    }

    AddHeading (at (x, 160, 230), "Leading/Trailing Zeroes:");
    // The flags tell which zeroes are kept, so "Suppress leading zeroes" has false for leading.
    // Both false has no box.
    const std::tuple<const char*, bool, bool> zeroes[] = {{"Keep leading and trailing zeroes", true, true},
                                                          {"Suppress leading zeroes", false, true},
                                                          {"Suppress trailing zeroes", true, false}};
    int y = 184;
    for (const auto& [text, leading, trailing] : zeroes)
    {
        // The values are copied under new names, because C++17 does not let a lambda capture
        // structured bindings. Copies are needed anyway, as the table ends with this function.
        AddBox (
            at (x, y, 230), "", text,
            [this, lead = leading, trail = trailing] { return options.LeadingZeroes == lead && options.TrailingZeroes == trail; },
            [this, lead = leading, trail = trailing] (bool)
            {
                options.LeadingZeroes = lead;
                options.TrailingZeroes = trail;
            });
        y += 24;
    }
}
