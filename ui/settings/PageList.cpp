#include "ui/settings/PageList.h"

#include "ui/settings/pages/InterfacePages.h"
#include "ui/settings/pages/MachinePages.h"
#include "ui/settings/pages/ProgramPages.h"
#include "ui/settings/pages/Shortcuts.h"

template <typename Page>
static std::unique_ptr<Form_SettingsBase> page (Form_Settings& window)
{
    return std::make_unique<Page> (window);
}

const std::vector<SettingsPageList>& SettingsPageList::GetList()
{
    static const std::vector<SettingsPageList> list = {
        {"Set/General", page<Form_Settings_General>},
        {"Set/Connection", page<Form_Settings_Connection>},
        {"Set/User Interface", page<Form_Settings_02UserInterface>},
        {"Set/User Interface:Menu", page<Form_Settings_02UserInterfaceMenu>},
        {"Set/User Interface:Toolbars", page<Form_Settings_02UserInterfaceToolbar>},
        {"Set/User Interface:Position", page<Form_Settings_02UserInterfacePosition>},
        {"Set/User Interface:Speed", page<Form_Settings_02UserInterfaceSpeed>},
        {"Set/User Interface:State", page<Form_Settings_02UserInterfaceState>},
        {"Set/User Interface:Jog", page<Form_Settings_02UserInterfaceJog>},
        {"Set/User Interface:3D", page<Form_Settings_02UserInterface3D>},
        {"Set/User Interface:GCode", page<Form_Settings_UserInterfaceGCode>},
        {"Set/User Interface:Utilities", page<Form_Settings_02UserInterfaceUtils>},
        {"Set/Shortcuts", page<Form_Settings_Shortcuts>},
        {"Set/Motors", page<Form_Settings_Motors>},
        {"Set/Motors:StepsPerUnit", page<Form_Settings_MotorsSPU>},
        {"Set/Motors:Speed", page<Form_Settings_MotorsSpeed>},
        {"Set/Motors:Acceleration", page<Form_Settings_MotorsAcceleration>},
        {"Set/Motors:Backlash", page<Form_Settings_MotorsBacklash>},
        {"Set/Motors:Limits", page<Form_Settings_MotorsLimit>},
        {"Set/Motors:Limit Switches", page<Form_Settings_31LimitLimitSwitches>},
        {"Set/Motion", page<Form_Settings_Motion>},
        {"Set/Motion:Blend", page<Form_Settings_MotionBlend>},
        {"Set/Motion:Advanced", page<Form_Settings_MotionAdvanced>},
        {"Set/Jogging", page<Form_Settings_Jogging>},
        {"Set/Jogging:Keyboard", page<Form_Settings_Key>},
        {"Set/Jogging:Handwheel", page<Form_Settings_Mpg>},
        {"Set/Input//Output", page<Form_Settings_IO>},
        {"Set/Input//Output:Spindle", page<Form_Settings_IOSpindle>},
        {"Set/Input//Output:Coolant", page<Form_Settings_IOCoolant>},
        {"Set/Input//Output:I2C, TX, Ext", page<Form_Settings_IOExt>},
        {"Set/THC", page<Form_Settings_THC>},
        {"Set/Program Options", page<Form_Settings_ProgramOptions>},
        {"Set/Program Options:Paths", page<Form_Settings_ProgramOptionsPaths>},
        {"Set/Program Options:Scripts", page<Form_Settings_ProgramOptionsScripts>},
        {"Set/Program Options:Events", page<Form_Settings_ProgramOptionsEvents>},
        {"Set/Program Options:Probe & Measure", page<Form_Settings_ProgramOptionsProbe>},
        {"Set/Program Options:Home", page<Form_Settings_ProgramOptionsHome>},
        {"Set/Program Options:Offsets", page<Form_Settings_ProgramOptionsOffsets>},
        {"Set/Program Options:Tool Change", page<Form_Settings_ProgramOptionsToolChange>},
        {"Set/Program Options:Gantry Square", page<Form_Settings_ProgramOptionsGantrySquare>},
        {"Set/Machine Info", page<Form_Settings_Machine>},
        {"Set/Motor Drivers", page<Form_Settings_Drivers>},
    };
    return list;
}
