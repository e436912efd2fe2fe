#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "core/Axis.h"
#include "interpreter/run/Program.h"
#include "machine/Transform.h"
#include "motion/engine/MachineState.h"
#include "ui/settings/pages/ProgramPages.h"
#include "ui/settings/pages/SettingsRows.h"
#include "ui/widgets/LookAndFeel.h"

namespace
{
constexpr NumberRange feed{0.01, 1, 2500, 0.01, 1000000}, lowFeed{0.01, 1, 2500}, distance{0.0001, 1, 1000},
    place{0.0001, 1, 1000, -1000000, 1000000};
}

Form_Settings_ProgramOptions::Form_Settings_ProgramOptions (Form_Settings& window, const char* path)
    : Form_SettingsBase (window, path)
{
    Heading ("Mode");
    Choice ("Units", &S::programUnits, {{"G21", 0}, {"G20", 1}}).Width (150);
    Choice ("Plane", &S::programPlane, {{"G17", 0}, {"G18", 2}, {"G19", 1}}).Width (150);
    Choice ("Distance Mode", &S::programDistanceMode, {{"G90", 0}, {"G91", 1}}).Width (150);
    Choice ("Distance Mode IJK", &S::programDistanceModeIJK, {{"G90.1", 0}, {"G91.1", 1}}).Width (150);
    Choice ("Distance Mode ABC", &S::programDistanceModeABC, {{"G90.2", 0}, {"G91.2", 1}}).Width (150);
    Choice ("Cycle Return Mode", &S::programCycleReturnMode, {{"G98", 1}, {"G99", 0}}).Width (150);
    Choice ("Lathe Mode", &S::programLatheMode, {{"G07", 1}, {"G08", 0}}).Width (150);
    Separator();
    Heading ("Speed");
    Number ("Traverse Speed", &S::speedTraverse, feed, Units::feed);
    Number ("Traverse Speed ABC", &S::speedTraverseABC, feed, {"°/min"});
    Number ("Feed Speed", &S::speedFeed, feed, Units::feed);
    Separator();
    Number ("Spindle Speed", &S::speedSpindle, {0.01, 1, 10000}, {"RPM"});
    Separator();

    Heading ("Transformation");
    for (int element = 0; element < 12; ++element)
    {
        const int column = element % 3;
        auto owned = std::make_unique<MySlider>();
        matrix[element] = owned.get();
        owned->SetRange (place.low, place.high, place.interval, place.step, place.dragRange, element % 4 == 0 && element < 9);
        owned->SetValue (settings.programTrans[element]);
        auto& row = Add ("", std::move (owned))
                        .Width (110)
                        .Caption (juce::String::charToString ("ABC"[column]) + juce::String (element / 3))
                        .OnChange ([=] { MatrixChanged (element); });
        if (column > 0)
            row.Beside (140 * column);
    }
    Separator();
    Toggle ("Use E Word", &S::programUseEWord, "@Enable", 150);
}

// A program can't be mapped by a matrix that has no inverse: the last good one stays.
void Form_Settings_ProgramOptions::MatrixChanged (int changed)
{
    double values[12]{};
    std::transform (std::begin (matrix), std::end (matrix), values, [] (const MySlider* slider) { return slider->GetValue(); });
    const auto paint = [] (MySlider* slider, uint32_t colour)
    { slider->GetCaptionLabel().setColour (juce::Label::textColourId, juce::Colour (colour)); };
    if (! Interpreter::TransformCls::IsInvertible (values))
        return paint (matrix[changed], Settings().uiToolbarColorBtnAlert);
    std::copy (std::begin (values), std::end (values), settings.programTrans);
    for (auto* slider : matrix)
        paint (slider, Settings().uiColorText);
}

// ---- Probing and measuring ----

void SettingsRows::Probe()
{
    constexpr NumberRange size{0.00001, 1, 1000};
    Choice ("Probe 1 Pin", {&S::probePin, 0}, Numbers (8)).Width (80);
    Choice ("Probe 2 Pin", {&S::probePin, 1}, Numbers (8)).Width (80);
    Separator();
    Number ("Probe Speed", &S::probeSpeed, feed, Units::feed);
    Number ("Low", &S::probeSpeedLow, lowFeed, Units::feed).Width (120).Beside (235);
    Separator();
    Number ("Probe Size Z", &S::probeSizeZ, size, Units::length);
    Number ("Probe Size X", &S::probeSizeX, size, Units::length);
    Number ("Off X", &S::probeOffX, size, Units::length).Width (120).Beside (235);
    Number ("Probe Size Y", &S::probeSizeY, size, Units::length);
    Number ("Off Y", &S::probeOffY, size, Units::length).Width (120).Beside (235);
    Number ("Probe Travel", &S::probeTravel, distance, Units::length);
    Number ("Probe Length", &S::probeLength, distance, Units::length);
    Toggle ("Use Tool Table", &S::probeUseToolTable, "Enable", 90);
    Separator();
    SafeHeight (&S::probeSafeHeight);
    Number ("Return Distance", &S::probeSwDist, distance, Units::length);
    Separator();
    Toggle ("Probe EStop", &S::probeEStop, "Enable", 90);
}

namespace
{
void takeSensorPosition (SettingsStruct& settings, int axis)
{
    auto& machine = *Globals().machineState;
    const double position = machine.GetMotorPositionAxis (axis);
    if (! machine.IsInitialized() || ! std::isfinite (position))
        return Globals().PostWarning (Translate ("The position is unknown: no controller is connected."));
    settings.tooloffSensorPos[axis] = position;
}

void addToolOffset (SettingsStruct& settings)
{
    auto& state = Globals().program->state;
    const std::lock_guard<Interpreter::StateLock> guard (state.lock);
    if (std::isfinite (state.toolOffset.Z))
        settings.tooloffSensorPos[2] += state.toolOffset.Z;
}
}

void SettingsRows::Offsets()
{
    const auto heading = [this] (CommandID id) { Label (Globals().commands->GetCommandPathText (id, "/"), makeFontBold (17)); };

    heading (settings.uiPositionWorkBtnMode == 2 ? Command::measureSystemHeight : Command::measureWorkHeight);
    Number ("Speed Z", &S::workoffSpeed, feed, Units::feed);
    Number ("Low", &S::workoffSpeedLow, lowFeed, Units::feed).Width (120).Beside (235);
    Number ("Size Z", &S::workoffSize, place, Units::length);
    Number ("Return Distance", &S::workoffSwDist, distance, Units::length);
    Toggle ("Use Probe", &S::workoffUseProbe, "@Enable");
    Separator();
    heading (Command::measureToolLength);
    Number ("Speed", &S::tooloffSpeed, feed, Units::feed);
    Number ("Low", &S::tooloffSpeedLow, lowFeed, Units::feed).Width (120).Beside (235);
    SafeHeight (&S::tooloffSafeHeight);
    Number ("Rapid Height", &S::tooloffRapidHeight, place, Units::length);
    for (int axis = 0; axis < 3; ++axis)
    {
        auto& row = Triple (Number ("", {&S::tooloffSensorPos, axis}, place, Units::length), axis,
                            axis == 0 ? "Sensor Position" : "", "XYZ"[axis])
                        .Menu (Translated ("Set From Position"), Changing ([=] (S& s) { takeSensorPosition (s, axis); }));
        if (axis == 2)
            row.Menu (Translated ("Set From ToolOffset"), Changing (addToolOffset));
    }
    Number ("Return Distance", &S::tooloffSwDist, distance, Units::length);
}

// ---- Homing ----

namespace
{
// Two axes can't have the same number: the one that has it keeps it.
void keepOrder (SettingsStruct& settings, int changed)
{
    auto& order = settings.homeOrder;
    if (std::count (std::begin (order), std::end (order), order[changed]) > 1)
        order[changed] = 0;
}

void copyLimit (SettingsStruct& settings, int axis)
{
    const int direction = settings.homeDir[axis];
    settings.homeSwPos[axis] = direction > 0 ? settings.motorLimitPos[axis] : direction < 0 ? settings.motorLimitNeg[axis] : 0.0;
}
}

void SettingsRows::Home()
{
    // Of each axis, three in a line.
    const auto axes = [this] (const char* caption, const std::function<Row&(int axis)>& add)
    {
        for (int axis = 0; axis < 9; ++axis)
            Triple (add (axis), axis % 3, axis == 0 ? caption : "", juce::juce_wchar (axisLetterFromIndex (axis)));
        Separator();
    };

    Number ("Speed", &S::homeSpeed, feed, Units::feed);
    Number ("Low", &S::homeSpeedLow, lowFeed, Units::feed).Width (120).Beside (235);
    Separator();
    axes ("Order",
          [this] (int axis) -> Row& {
              return Choice ("", {&S::homeOrder, axis}, Numbers (9)).OnChange (Changing ([=] (S& s) { keepOrder (s, axis); }));
          });
    axes ("Direction",
          [this] (int axis) -> Row& {
              return Direction ({&S::homeDir, axis}, 24 + 130 * (axis % 3));
          });
    axes ("Switch Position",
          [this] (int axis) -> Row&
          {
              return Number ("", {&S::homeSwPos, axis}, place, Units::length)
                  .Menu (Translated ("Copy Motor Limits"), Changing ([=] (S& s) { copyLimit (s, axis); }));
          });
    const auto copyLimits = [] (S& s)
    {
        for (int axis = 0; axis < 9; ++axis)
            copyLimit (s, axis);
    };
    Button ("Copy Motor Limits", Changing (copyLimits)).Size (130);
    Separator();
    axes ("Move To",
          [this] (int axis) -> Row& {
              return Number ("", {&S::homeMoveTo, axis}, place, Units::length);
          });
    Number ("Return Distance", &S::homeSwDist, distance, Units::length);
}

void SettingsRows::GantrySquare()
{
    Number ("Speed", &S::gantrySquareSpeed, feed, Units::feed);
    Choice ("Axis", &S::gantrySquareAxis, Axes()).Width (110);
    Direction (&S::gantrySquareDir, 260).Beside (260).Caption (Translated ("Direction") + ":");
    Number ("", &S::gantrySquareMoveU, distance, Units::length).Caption (Translated ("Move") + " U:");
    Number ("", &S::gantrySquareMoveV, distance, Units::length).Beside (200).Caption ("V:");
}

// ---- Tool change ----

struct Form_Settings_ProgramOptionsToolChange::Side
{
    SettingField in2, in1, out1, out2;
    SettingField pins[2];
    std::array<SettingField, 4> switching[2]; // state and delay, twice
};

Form_Settings_ProgramOptionsToolChange::Form_Settings_ProgramOptionsToolChange (Form_Settings& window, const char* path)
    : Form_SettingsBase (window, path)
{
    Toggle ("Tool Change", &S::tcEnable, "@Enable");
    Toggle ("Skip Same Tool", &S::tcSkipSame, "@Enable");
    Toggle ("Spindle Check", &S::tcSpindleCheck, "@Enable");
    Separator();
    Toggle ("Safe Height", &S::tcSafeHeightEn, "", 30);
    SafeHeight (&S::tcSafeHeight, 30);
    Toggle ("Position", &S::tcPositionEn, "@Enable", 100).OnChange ([this] { EnableRows(); });
    for (int axis = 0; axis < 3; ++axis)
        positionRows.push_back (&Triple (Number ("", {&S::tcPosition, axis}, place, Units::length), axis, "", "XYZ"[axis]));
    Separator();
    AddAction();
    Separator();
    Heading ("Tool Offset");
    Options ("Measure Offset", &S::tcToolMeasure, {"@Disable", "To Tool Offset", "To Tool Table"}, 135);
    Options ("Set Offset", &S::tcToolOffEn, {"@Disable", "From Tool Offset", "From Tool Table"}, 135);
    Separator();
    Toggle ("AutoReturn", &S::tcAutoReturn, "@Enable", 100);
    Separator();
    AddChanger();
    EnableRows();
}

// Two bits of one setting
void Form_Settings_ProgramOptionsToolChange::AddAction()
{
    auto owned = std::make_unique<MyRadioButton>();
    auto& toggles = *owned;
    toggles.AddItem (Translated ("Message"), (settings.tcAction & 1) != 0, false, 100);
    toggles.AddItem (Translated ("Pause"), (settings.tcAction & 2) != 0, false, 100);
    Add ("Action", std::move (owned))
        .OnChange ([this, &toggles] { settings.tcAction = (toggles.GetState (0) ? 1 : 0) + (toggles.GetState (1) ? 2 : 0); });
}

void Form_Settings_ProgramOptionsToolChange::AddChanger()
{
    Heading ("ATC");
    Toggle ("ATC", &S::tcATCEnable, "@Enable").OnChange ([this] { EnableRows(); });
    changerRows.push_back (
        &Number ("", &S::tcATCSpeed, feed, Units::feed).Width (110).Caption (Translated ("Speed For Move") + " 1:"));
    changerRows.push_back (&Number ("", &S::tcATCSpeed2, feed, Units::feed).Width (110).Beside (220).Caption ("2:"));
    Separator();
    AddSide ("Unload",
             {&S::tcATCUnloadIn2,
              &S::tcATCUnloadIn1,
              &S::tcATCUnloadOut1,
              &S::tcATCUnloadOut2,
              {&S::tcATCUnloadPin1, &S::tcATCUnloadPin2},
              {{&S::tcATCUnloadPin1Set1, &S::tcATCUnloadPin1Delay1, &S::tcATCUnloadPin1Set2, &S::tcATCUnloadPin1Delay2},
               {&S::tcATCUnloadPin2Set1, &S::tcATCUnloadPin2Delay1, &S::tcATCUnloadPin2Set2, &S::tcATCUnloadPin2Delay2}}});
    Separator();
    AddSide ("Load", {&S::tcATCLoadIn2,
                      &S::tcATCLoadIn1,
                      &S::tcATCLoadOut1,
                      &S::tcATCLoadOut2,
                      {&S::tcATCLoadPin1, &S::tcATCLoadPin2},
                      {{&S::tcATCLoadPin1Set1, &S::tcATCLoadPin1Delay1, &S::tcATCLoadPin1Set2, &S::tcATCLoadPin1Delay2},
                       {&S::tcATCLoadPin2Set1, &S::tcATCLoadPin2Delay1, &S::tcATCLoadPin2Set2, &S::tcATCLoadPin2Delay2}}});
}

void Form_Settings_ProgramOptionsToolChange::AddSide (const char* name, const Side& side)
{
    const auto offset = [this] (const char* caption, const char* number, SettingField first)
    {
        for (int axis = 0; axis < 3; ++axis)
        {
            auto field = first;
            field.element = axis;
            auto& row = Triple (Number ("", field, place, Units::length), axis, "", "XYZ"[axis]);
            if (axis == 0)
                row.Caption ((*caption != 0 ? Translated (caption) + " " : juce::String()) + number + ":   X:");
            changerRows.push_back (&row);
        }
    };
    Heading (name);
    offset ("Move In", "2", side.in2);
    offset ("", "1", side.in1);
    for (int pin = 0; pin < 2; ++pin)
    {
        Separator();
        AddSwitching (side.pins[pin], side.switching[pin]);
    }
    offset ("Move Out", "1", side.out1);
    offset ("", "2", side.out2);
}

void Form_Settings_ProgramOptionsToolChange::AddSwitching (SettingField pin, const std::array<SettingField, 4>& fields)
{
    changerRows.push_back (&Choice ("Out Pin", pin, Numbers (8)).Width (80));
    for (const size_t i : {0, 2})
    {
        changerRows.push_back (&Options ("", fields[i], {"@Not Set", "@On", "@Off"}, 75).Values ({0, 2, 1}));
        changerRows.push_back (&Number ("Delay", fields[i + 1], {0.1, 1, 30, 0, 30}, {"s"}).Width (110).Beside (285));
    }
}

void Form_Settings_ProgramOptionsToolChange::EnableRows()
{
    for (auto* row : positionRows)
        row->Enabled (settings.tcPositionEn != 0);
    for (auto* row : changerRows)
        row->Enabled (settings.tcATCEnable != 0);
}
