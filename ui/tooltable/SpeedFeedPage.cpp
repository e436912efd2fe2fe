/*
 * Shows a calculator of cutting speed and feed for one tool record and lets the user copy the
 * outcome into it. Refresh fits the sliders to the type of the tool and ends in Calculate, which
 * fills a new calculator from them and hands the outcome to ShowRecommendation or ShowNothing. The
 * calculator counts in inches, the sliders in the display units and the tool in millimetres, so
 * values are converted on each way. Cut, material and profile are kept in the settings; the last
 * speed, feed and plunge wait in members until "Set" is pressed.
 */
#include "ui/tooltable/SpeedFeedPage.h"

#include "core/NumberText.h"
#include "core/Units.h"
#include "settings/Settings.h"
#include "ui/tooltable/ToolPage.h"
#include "ui/widgets/LookAndFeel.h"

namespace
{
using Calc = SpeedFeedCalcCls;

// An id in the list is 1000 plus the group, so group 12 has the id 1012, and an id below 1000
// means no material. The settings hold the id and not the group, so another base would make stored
// choices wrong.
constexpr int firstMaterialId = 1000, noMaterialId = 1;

// In the order of the list; -1: a line
constexpr int materialOrder[] = {0,  1,  -1, 30, 33, 32, 31, -1, 12, 13, 6,  29, -1, 3,  4, -1, 24, 25, 26, 17,
                                 18, 19, 20, 21, 22, 23, -1, 14, 15, 16, -1, 2,  7,  11, 9, 5,  10, 28, 27, 8};

struct Unit
{
    double factor; // from the calculator's units
    const char *metric, *inch;
};
constexpr Unit lengths{mmPerInch, "mm", "in"};

struct WishRow
{
    const char* caption;
    Calc::Value Calc::*value;
    bool Calc::*changed; // by the calculator; null: never
    Unit unit;
    double interval, step;
};
// The order counts: firstChipLoad and firstFinal are indexes into this table, and row i belongs to
// wishes[i], so it needs wishCount rows. Interval and step are numbers of the shown unit and are
// not converted.
constexpr WishRow wishRows[] = {
    {"Surf. Spd.", &Calc::surfaceSpeed, nullptr, {0.3048, "m/min", "feet/min"}, 0.01, 10},
    {"Surf. Spd. Adj.", &Calc::surfaceSpeedAdj, &Calc::surfaceSpeedAdjChanged, {0.3048, "m/min", "feet/min"}, 0.01, 10},
    {"Chipload", &Calc::chipLoad, nullptr, {mmPerInch, "mm/tooth", "in/tooth"}, 0.00001, 0.001},
    {"Chipload Adj", &Calc::chipLoadAdj, &Calc::chipLoadAdjChanged, {mmPerInch, "mm/tooth", "in/tooth"}, 0.00001, 0.001},
    {"Speed", &Calc::feed, &Calc::feedLimited, {mmPerInch, "mm/min", "in/min"}, 0.001, 1},
    {"RPM", &Calc::rpm, &Calc::rpmLimited, {1, "rpm", "rpm"}, 0.001, 10},
};
// Rows 2 and 3 are the chip loads, which are switched off for a tap; rows 4 and 5 are the final
// feed and rpm, set apart by a line and in bold.
constexpr size_t firstChipLoad = 2, firstFinal = 4;

struct ResultRow
{
    const char* caption;
    double Calc::*value;
    bool Calc::*limited; // null: never
    Unit unit;
    int decimals;
    bool millsOnly;
};
constexpr ResultRow resultRows[] = {
    {"Removal Rate:", &Calc::removalRate, nullptr, {16.3871, "cm^3", "in^3"}, 4, false},
    {"Power:", &Calc::power, &Calc::powerLimited, {0.745699872, "kW", "HP"}, 4, false},
    {"Torque:", &Calc::torque, &Calc::torqueLimited, {0.0070615518333333, "Nm", "oz/in"}, 4, false},
    {"Deflection:", &Calc::deflection, nullptr, lengths, 6, true},
    {"Plunge:", &Calc::plunge, nullptr, {mmPerInch, "mm/min", "in/min"}, 5, true},
    {"Ramp:", &Calc::ramp, nullptr, {mmPerInch, "mm/min", "in/min"}, 5, true},
    {"Helix:", &Calc::helix, nullptr, {mmPerInch, "mm/min", "in/min"}, 5, true},
};
constexpr size_t firstColumn = 4; // the others stand beside them

// With a value of 1 this gives the bare factor, which Calculate divides by to get back to the
// calculator's units.
double shown (double value, const Unit& unit)
{
    return showsInches() ? value : value * unit.factor;
}

juce::String unitText (const Unit& unit)
{
    return showsInches() ? unit.inch : unit.metric;
}

// Keeps infinity and NaN out of the sliders and out of the values that "Set" writes to the tool.
double finiteOrZero (double value)
{
    return std::isfinite (value) ? value : 0;
}

juce::String numberText (double value, int decimals)
{
    return formatFixed (value, decimals, true);
}
}

SpeedFeedPage::SpeedFeedPage (ToolTableEntry& tool) : tool (tool)
{
    const auto& s = Settings();
    heading.SetText (toolTableText ("Speed & Feed"));
    adjustments.SetText ("SAdj: " + numberText (s.fsSpindleAdj, 1) + "%    LAdj: " + numberText (s.fsLoadAdj, 1) + "%");
    for (auto* text : {&adjustments, &axialText, &radialText, &perRevText})
        text->setFont (makeFont (12.0f));

    material.SetCaption (toolTableText ("Material") + ":");
    material.addItem ("---", noMaterialId);
    for (const int group : materialOrder)
        if (group >= 0)
            material.addItem (materialNames[group], firstMaterialId + group);
        else
            material.addSeparator();
    material.SetSelectedId (s.fsMaterial);

    const auto prepare = [this] (MySlider& slider, const char* caption, double minimum, double maximum, double interval,
                                 double step, const juce::String& units, double value)
    {
        slider.SetCaption (toolTableText (caption) + ":");
        slider.SetRange (minimum, maximum, interval, step, 1000, 0);
        slider.SetUnitsText (units);
        slider.SetValue (value);
        slider.SetListener (this);
    };
    prepare (hardness, "BHN", 0, 10000, 0.1, 0.1, {}, 0);
    prepare (depth, "Cut Depth", 0, 1000, 0.0001, 0.1, displayUnitsText(), mmToDisplayUnits (s.fsCutDepth));
    prepare (width, "Cut Width", 0, 1000, 0.0001, 0.1, displayUnitsText(), mmToDisplayUnits (s.fsCutWidth));
    prepare (profile, "Profile", 1, 100, 0.1, 5, "%", s.fsProfile);
    hsm.AddItem ("HSM", false, false, 60);
    hsm.SetListener (this);

    for (size_t i = 0; i < wishCount; ++i)
    {
        const auto& row = wishRows[i];
        prepare (wishes[i].slider, row.caption, 0, 100000, row.interval, row.step, unitText (row.unit), 0);
        wishes[i].slider.SetListener (nullptr); // waits for "Calc"
        wishes[i].fix.AddItem ({}, false, false, 15);
    }
    for (size_t i = 0; i < resultCount; ++i)
    {
        results[i].SetCaption (resultRows[i].caption);
        results[i].GetCaptionLabel().setFont (makeFont (13.0f));
    }
    setButton.SetButtonText ("Set");
    calcButton.SetButtonText ("Calc");

    for (juce::Component* part : std::initializer_list<juce::Component*>{
             &heading, &adjustments, &material, &hardness, &depth, &width, &profile, &hsm, &axialText, &radialText, &perRevText})
        addAndMakeVisible (part);
    for (auto& line : lines)
        addAndMakeVisible (line);
    for (auto& wish : wishes)
    {
        addAndMakeVisible (wish.slider);
        addAndMakeVisible (wish.fix);
    }
    for (auto& result : results)
        addAndMakeVisible (result);
    for (auto* button : {&setButton, &calcButton})
    {
        button->SetListener (this);
        addAndMakeVisible (button);
    }
    ShowMaterial();
    // Connected last, so that selecting the stored material above does not run IntValueChanged
    // while the page is being built.
    material.SetListener (this);
}

// ---- What the tool and the material allow ----

bool SpeedFeedPage::HasMaterial() const
{
    return material.GetSelectedId() >= firstMaterialId;
}

void SpeedFeedPage::ShowMaterial()
{
    // If no data can be filled in for the group, caption and hardness stay as they are. Otherwise
    // a hardness typed earlier is replaced by the default of the material.
    MaterialDataStruct data;
    if (! FillMaterialData (data, material.GetSelectedId() - firstMaterialId))
        return;
    const bool janka = data.jankaDefault >= 0;
    hardness.SetCaption (toolTableText (janka ? "Janka" : "BHN") + ":");
    hardness.SetValue (janka ? data.jankaDefault : data.defaultHardness);
}

// Call this when the record has changed elsewhere or the page comes to the front. Depth and width
// are loaded afresh, since ShowRecommendation may have put the calculator's own numbers into their
// sliders.
void SpeedFeedPage::Refresh()
{
    const int type = tool.type;
    const bool mill = mills.Has (type), tap = taps.Has (type), drill = drills.Has (type), turning = turningTools.Has (type);
    const bool cutting = cuttingTools.Has (type);

    depth.setEnabled (cutting && type != GunDrill);
    depth.SetValue (type == GunDrill || turning ? 0 : mmToDisplayUnits (Settings().fsCutDepth));
    width.SetCaption (toolTableText (tap ? "Pitch" : "Cut Width") + ":");
    width.setEnabled (mill || tap);
    // The source depends on the kind of tool: a mill takes the stored width, a tap its pitch, a
    // drill its diameter, and the rest 0.
    width.SetValue (mmToDisplayUnits (mill ? Settings().fsCutWidth : tap ? tool.pitch : drill ? tool.diameter : 0));
    profile.setEnabled (cutting);
    // A disabled toggle may still be on; Calculate checks isEnabled as well, so a chip load fixed
    // for a mill is ignored for a tap.
    for (size_t i = firstChipLoad; i < firstFinal; ++i)
    {
        wishes[i].slider.setEnabled (! tap);
        wishes[i].fix.setEnabled (! tap);
    }
    for (size_t i = 0; i < resultCount; ++i)
        results[i].setVisible (! resultRows[i].millsOnly || mill || ! cutting);
    hsm.setVisible (highSpeedTools.Has (type));
    // Calculate reads this state even when the toggle is hidden, so it must be cleared here.
    if (! hsm.isVisible())
        hsm.SetState (0, false);
    axialText.SetText ({});
    radialText.SetText ({});
    calcButton.setEnabled (cutting && HasMaterial());
    Calculate();
}

// ---- Calculation ----

void SpeedFeedPage::Calculate()
{
    // Depth and width are not stored here, because their sliders may hold the pitch of a tap, the
    // diameter of a drill or a value the calculator changed. DoubleValueChanged stores them when
    // they are edited.
    Settings().fsMaterial = material.GetSelectedId();
    Settings().fsProfile = profile.GetValue();
    Calc calc;
    calc.SetTool (tool);
    calc.SetMaterial (material.GetSelectedId() - firstMaterialId, hardness.GetValue());
    calc.cutDepth = displayUnitsToMm (depth.GetValue()) / mmPerInch;
    calc.cutWidth = displayUnitsToMm (width.GetValue()) / mmPerInch;
    calc.profile = profile.GetValue();
    calc.hsm = hsm.GetState (0);
    for (size_t i = 0; i < wishCount; ++i)
    {
        // Dividing by the factor undoes shown: with metric units, 30.48 m/min / 0.3048 is 100
        // feet/min.
        const double value = wishes[i].slider.GetValue() / shown (1, wishRows[i].unit);
        // Zero is no wish. After ShowNothing has zeroed the sliders, a toggle that is still on
        // fixes nothing until a value stands there again.
        if (wishes[i].fix.GetState (0) && wishes[i].fix.isEnabled() && value > 0)
            calc.*wishRows[i].value = {value, true};
    }
    if (HasMaterial() && calc.Calculate())
        ShowRecommendation (calc);
    else
        ShowNothing();
    // Both branches above have set feed, so this must follow them. The layout is redone because
    // Refresh may have shown or hidden results.
    setButton.setEnabled (feed > 0);
    resized();
}

// Zeroing the kept feed also makes Calculate disable "Set", so an earlier recommendation cannot be
// written to the tool.
void SpeedFeedPage::ShowNothing()
{
    spindleSpeed = feed = plunge = 0;
    for (auto* text : {&axialText, &radialText, &perRevText})
        text->SetText ({});
    for (auto& wish : wishes)
        wish.slider.SetValue (0);
    for (auto& result : results)
        result.SetText ({});
}

void SpeedFeedPage::ShowRecommendation (const Calc& calc)
{
    const bool tap = taps.Has (tool.type);
    const auto units = displayUnitsText();
    const juce::Colour outline (Settings().uiColorOutline), text (Settings().uiColorText);
    const auto limited = text.getPerceivedBrightness() > 0.5f ? juce::Colours::yellow : juce::Colours::darkorange;

    depth.SetValue (finiteOrZero (shown (calc.cutDepth, lengths)));
    width.SetValue (finiteOrZero (shown (calc.cutWidth, lengths)));
    axialText.SetText ("Axial Engagement: " + numberText (calc.axialEngagement, 1) + "%");
    // For a tap radialEngagement is in threads per inch. With metric units the division makes it
    // threads per mm: 20 / 25.4 is 0.7874.
    radialText.SetText (tap ? "Threads: " + numberText (calc.radialEngagement / shown (1, lengths), 4) + " /" + units
                            : "Radial Engagement: " + numberText (calc.radialEngagement, 1) + "%");
    for (size_t i = 0; i < wishCount; ++i)
    {
        const auto& row = wishRows[i];
        auto& slider = wishes[i].slider;
        const bool unused = tap && i >= firstChipLoad && i < firstFinal;
        slider.SetValue (unused ? 0 : finiteOrZero (shown ((calc.*row.value).value, row.unit)));
        slider.setColour (juce::Slider::textBoxOutlineColourId, row.changed != nullptr && calc.*row.changed ? limited : outline);
        if (i >= firstFinal)
            slider.GetLabel()->setFont (makeFontBold (15.0f));
    }
    perRevText.SetText (std::isfinite (calc.feedPerRev)
                            ? "(" + numberText (shown (calc.feedPerRev, lengths), 5) + " " + units + "/rev)"
                            : juce::String());
    for (size_t i = 0; i < resultCount; ++i)
    {
        const auto& row = resultRows[i];
        results[i].SetText (numberText (shown (calc.*row.value, row.unit), row.decimals) + " " + unitText (row.unit));
        results[i].setColour (juce::Label::textColourId, row.limited != nullptr && calc.*row.limited ? limited : text);
    }
    // Kept in mm/min whatever units are shown, because "Set" copies them to the record unchanged:
    // 10 in/min is kept as 254 mm/min.
    spindleSpeed = finiteOrZero (calc.rpm.value);
    feed = finiteOrZero (calc.feed.value * mmPerInch);
    plunge = finiteOrZero (calc.plunge * mmPerInch);
}

// A button that is not "Calc" counts as "Set". The General page shows the new values when its tab
// is next opened.
void SpeedFeedPage::Clicked (MyBaseComp* button)
{
    if (button == &calcButton)
        return Calculate();
    tool.spindleSpeed = spindleSpeed;
    tool.feed = feed;
    tool.feedZ = plunge;
}

// The cut is kept as it was typed: a narrow tool shows a smaller one.
void SpeedFeedPage::DoubleValueChanged (MyBaseComp* field, double value)
{
    // Hardness and profile store nothing here and just recalculate. A pitch typed for a tap counts
    // for the calculation, but tool.pitch stays, and the next Refresh brings it back.
    if (field == &depth)
        Settings().fsCutDepth = displayUnitsToMm (value);
    else if (field == &width && mills.Has (tool.type)) // of a tap it is the pitch
        Settings().fsCutWidth = displayUnitsToMm (value);
    Calculate();
}

void SpeedFeedPage::IntValueChanged (MyBaseComp*, int)
{
    calcButton.setEnabled (cuttingTools.Has (tool.type) && HasMaterial());
    if (! HasMaterial())
        return;
    ShowMaterial();
    Calculate();
}

// ---- Layout ----

void SpeedFeedPage::resized()
{
    constexpr int top = 7, scrollBar = 18, height = 22, gap = 5, sliderX = 100, sliderWidth = 125;
    const int left = juce::jmin (getWidth(), Settings().uiGap), rowWidth = juce::jmax (0, getWidth() - left - scrollBar);
    int y = top;
    size_t nextLine = 0;
    // Takes the separators in turn. The layout below calls it four times, once of these inside the
    // loop, which is exactly the size of lines; another call needs a larger array.
    const auto addLine = [&]
    {
        lines[nextLine].setBounds (left, y, rowWidth, lines[nextLine].height);
        y += lines[nextLine++].height + gap;
    };
    const auto addSlider = [&] (MySlider& slider, juce::Component* beside, int besideX)
    {
        slider.setBounds (left + sliderX, y, sliderWidth, height);
        slider.GetUnitsLabel().setBounds (slider.getRight() - 4, y, 100, height);
        if (beside != nullptr)
            beside->setBounds (slider.getRight() + besideX, y, 225, height);
        y += height + gap;
    };
    constexpr int textX = 45, toggleX = 96;

    heading.setBounds (left, y, rowWidth, height);
    adjustments.setBounds (left + 300, y, 225, height);
    y += height + gap;
    material.setBounds (left + 80, y, 190, height);
    hardness.setBounds (material.getRight() + 70, y, 100, height);
    y += height + gap;
    addLine();
    addSlider (depth, &axialText, textX);
    addSlider (width, &radialText, textX);
    addSlider (profile, &hsm, toggleX);
    addLine();
    for (size_t i = 0; i < wishCount; ++i)
    {
        if (i == firstFinal)
            addLine();
        addSlider (wishes[i].slider, &wishes[i].fix, toggleX);
    }
    // Uses the bounds of the feed row, so it must follow the loop that sets them.
    perRevText.setBounds (wishes[firstFinal].fix.getX() + 24, wishes[firstFinal].slider.getY(), 225, height);
    addLine();

    constexpr int resultHeight = 17, resultWidth = 140;
    // Both columns start at the same y. Hidden rows take no space, so the rows below them move up.
    for (size_t first : {size_t (0), firstColumn})
    {
        int resultY = y;
        for (size_t i = first; i < (first == 0 ? firstColumn : resultCount); ++i)
            if (results[i].isVisible())
            {
                results[i].setBounds (left + (first == 0 ? 100 : 280), resultY, resultWidth, resultHeight);
                resultY += resultHeight;
            }
    }
    constexpr int buttonWidth = 40;
    // Placed from the right edge inwards: "Calc" first, then "Set" 50 pixels further left.
    int x = left + rowWidth - buttonWidth;
    for (auto* button : {&calcButton, &setButton})
    {
        button->setBounds (x, getHeight() - height - gap, buttonWidth, height);
        button->GetButton().setBounds (button->getLocalBounds());
        x -= buttonWidth + 10;
    }
}
