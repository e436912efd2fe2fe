/*
 * Fills the pages for general data, the machine and its motor drivers with rows, each tied to one
 * field of the settings. Most rows need only a caption, a field and a range or list of values. The
 * units and the password also react to a change, and the driver rows can be used with one model of
 * controller only.
 */
#include "devices/discovery/ControllerList.h"
#include "ui/settings/pages/SettingsRows.h"

void SettingsRows::General()
{
    Text ("Description", &S::description);
    // Programs begin in the units that the operator reads.
    Options ("Units", &S::units, {"Metric (mm)", "Imperial (in)"}).OnChange ([this] { settings.programUnits = settings.units; });
    Lines ("Notes", &S::notes, 160);
    Separator();

    // Only a hash of the password is stored, so some bullets stand for it. The first edit replaces them all.
    constexpr juce::juce_wchar bullet = 0x2022;
    constexpr int mostCharacters = 31;
    auto& row = Text ("Password", &S::password);
    auto& editor = dynamic_cast<MyTextEditor&> (*row.control);
    editor.setPasswordCharacter (bullet);
    editor.setInputRestrictions (mostCharacters);
    // Always 8 bullets or none, so the display doesn't tell how long the password is.
    editor.SetText (juce::String::repeatedString (juce::String::charToString (bullet), settings.password[0] != 0 ? 8 : 0));
    row.OnChange (
        [this, &row, &editor]
        {
            // Typing "a" after the 8 bullets leaves "a". Deleting one bullet leaves an empty text,
            // and that is passed on as well.
            const auto typed = editor.getText().removeCharacters (juce::String::charToString (bullet));
            row.field.row->SetText (settings, typed);
            editor.SetText (typed);
        });
    Toggle ("Check For Updates", &S::checkForUpdates);
}

void SettingsRows::MachineInfo()
{
    TextsBelow ("Set/Machine/");
    constexpr NumberRange speed{0.1, 100, 10000}, load{0.01, 0.1, 100}, percent{1, 1, 200};
    Choice ("Machine Type", &S::machineType,
            {{"CNC", 1},
             {"Router", 1000},
             {"Mill", 2000},
             {"Horizontal mill", 2100},
             {"Vertical mill", 2200},
             {"Lathe", 3000},
             {"Plasma", 4000},
             {"Laser", 5000},
             {"Water Jet", 6000},
             {"Plotter", 7000},
             {"Printer3D", 8000},
             {"Foam Cutter", 9000},
             {"EDM", 10000},
             {"Wire EDM", 10100},
             {"Sinker EDM", 10200},
             {"Robot", 11000},
             {"Pick'n'Place", 12000},
             {"Other", 999999}});
    Separator();
    Number ("Spindle Min", &S::fsSpindleMin, speed, {"rpm"}).Width (120);
    Number ("Spindle Max", &S::fsSpindleMax, speed, {"rpm"}).Width (120);
    // Each unit comes with its factor, counted from the first: 1 kW is 1 / 0.745699872, about
    // 1.341 HP. For the torque below, 1 Nm is about 141.6 oz/in.
    Number ("Spindle Power", &S::fsSpindlePow, load, {"kW", 1, "HP", 1 / 0.745699872}).Width (120);
    Number ("Spindle Torque", &S::fsSpindleTor, load, {"Nm", 1, "oz/in", 1 / 0.0070615518333333}).Width (120);
    Separator();
    Heading ("Adjustment");
    Number ("Spindle", &S::fsSpindleAdj, percent, {"%"}).Width (120);
    Number ("Load", &S::fsLoadAdj, percent, {"%"}).Width (120);
}

void SettingsRows::MotorDrivers()
{
    // Worked out once, as the rows are made: another primary controller has its effect when the
    // page is created again.
    const bool builtIn = DeviceModelOf (settings.connectionPrimaryDevice) == DeviceModel::Fusca;
    // The stored value is the place in the list, not the divisor: 1/16 is stored as 5, and 2 to
    // the power of 5 - 1 is 16.
    Choice ("Microstepping", &S::driverMicrostepping, {{"1/1", 1}, {"1/2", 2}, {"1/4", 3}, {"1/8", 4}, {"1/16", 5}, {"1/32", 6}})
        .Width (150)
        .Enabled (builtIn);
    Number ("Current", &S::driverCurrent, {0.01, 0.1, 2.5}).Enabled (builtIn);
}
