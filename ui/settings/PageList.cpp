/*
 * Provides the table of settings pages, in which an entry pairs a path with a function that
 * creates the page. Two templates supply these functions: one for pages with a class of their own,
 * one for pages whose content is a method of SettingsRows. Building the table creates no page;
 * that happens when CreatePage is called with the window and the path.
 */
#include "ui/settings/PageList.h"

#include "ui/settings/pages/MachinePages.h"
#include "ui/settings/pages/ProgramPages.h"
#include "ui/settings/pages/SettingsRows.h"
#include "ui/settings/pages/Shortcuts.h"
#include "ui/settings/pages/View3D.h"

namespace
{
// The class is a template argument because CreatePage is a plain function pointer, which cannot
// carry a captured value.
template <typename Page>
std::unique_ptr<Form_SettingsBase> page (Form_Settings& window, const char* path)
{
    return std::make_unique<Page> (window, path);
}

// Here the method is the template argument. It runs on the finished object, so the rows are in
// place before the caller gets the page.
template <void (SettingsRows::*addRows)()>
std::unique_ptr<Form_SettingsBase> rows (Form_Settings& window, const char* path)
{
    auto page = std::make_unique<SettingsRows> (window, path);
    (page.get()->*addRows)();
    return page;
}
}

// The list is built at the first call and then kept, so references to its entries stay valid.
const std::vector<SettingsPageList>& SettingsPageList::GetList()
{
    // A path also serves as the start of the keys for the page's texts, unless the page sets
    // others with TextsBelow, so a path renamed here needs its translations renamed too. The title
    // is what follows the last colon of the translated path. A new page with a colon goes behind
    // the page to which it belongs.
    static const std::vector<SettingsPageList> list = {
        {"Set/General", rows<&SettingsRows::General>},
        {"Set/Connection", page<Form_Settings_Connection>},
        {"Set/User Interface", rows<&SettingsRows::UserInterface>},
        {"Set/User Interface:Menu", rows<&SettingsRows::Menus>},
        {"Set/User Interface:Toolbars", rows<&SettingsRows::Toolbars>},
        {"Set/User Interface:Position", rows<&SettingsRows::PositionPanel>},
        {"Set/User Interface:Speed", rows<&SettingsRows::SpeedPanel>},
        {"Set/User Interface:State", rows<&SettingsRows::StatePanel>},
        {"Set/User Interface:Jog", rows<&SettingsRows::JogPanel>},
        {"Set/User Interface:3D", page<Form_Settings_View3D>},
        {"Set/User Interface:GCode", rows<&SettingsRows::Code>},
        {"Set/User Interface:Utilities", rows<&SettingsRows::Utilities>},
        {"Set/Shortcuts", page<Form_Settings_Shortcuts>},
        {"Set/Motors", rows<&SettingsRows::Motors>},
        {"Set/Motors:StepsPerUnit", rows<&SettingsRows::StepsPerUnit>},
        {"Set/Motors:Speed", rows<&SettingsRows::MotorSpeed>},
        {"Set/Motors:Acceleration", rows<&SettingsRows::MotorAcceleration>},
        {"Set/Motors:Backlash", page<Form_Settings_MotorsBacklash>},
        {"Set/Motors:Limits", rows<&SettingsRows::MotorLimits>},
        {"Set/Motors:Limit Switches", rows<&SettingsRows::LimitSwitches>},
        {"Set/Motion", rows<&SettingsRows::Motion>},
        {"Set/Motion:Blend", page<Form_Settings_MotionBlend>},
        {"Set/Motion:Advanced", rows<&SettingsRows::AdvancedMotion>},
        {"Set/Jogging", rows<&SettingsRows::Jogging>},
        {"Set/Jogging:Keyboard", rows<&SettingsRows::Keyboard>},
        {"Set/Jogging:Handwheel", rows<&SettingsRows::Handwheel>},
        {"Set/Input//Output", rows<&SettingsRows::InputOutput>},
        {"Set/Input//Output:Spindle", rows<&SettingsRows::Spindle>},
        {"Set/Input//Output:Coolant", rows<&SettingsRows::Coolant>},
        {"Set/Input//Output:I2C, TX, Ext", rows<&SettingsRows::Buses>},
        {"Set/THC", rows<&SettingsRows::TorchHeight>},
        {"Set/Program Options", page<Form_Settings_ProgramOptions>},
        {"Set/Program Options:Paths", rows<&SettingsRows::Paths>},
        {"Set/Program Options:Scripts", page<Form_Settings_ProgramOptionsScripts>},
        {"Set/Program Options:Events", rows<&SettingsRows::Events>},
        {"Set/Program Options:Probe & Measure", rows<&SettingsRows::Probe>},
        {"Set/Program Options:Home", rows<&SettingsRows::Home>},
        {"Set/Program Options:Offsets", rows<&SettingsRows::Offsets>},
        {"Set/Program Options:Tool Change", page<Form_Settings_ProgramOptionsToolChange>},
        {"Set/Program Options:Gantry Square", rows<&SettingsRows::GantrySquare>},
        {"Set/Machine Info", rows<&SettingsRows::MachineInfo>},
        {"Set/Motor Drivers", rows<&SettingsRows::MotorDrivers>},
    };
    return list;
}
