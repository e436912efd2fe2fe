#include "ui/settings/PageList.h"

#include "ui/settings/pages/MachinePages.h"

template <typename Page>
static std::unique_ptr<Form_SettingsBase> page (Form_Settings& window)
{
    return std::make_unique<Page> (window);
}

const std::vector<SettingsPageList>& SettingsPageList::GetList()
{
    static const std::vector<SettingsPageList> list = {
        {"Set/General", page<Form_Settings_General>},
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
        {"Set/Input//Output", page<Form_Settings_IO>},
        {"Set/Input//Output:Spindle", page<Form_Settings_IOSpindle>},
        {"Set/Input//Output:Coolant", page<Form_Settings_IOCoolant>},
        {"Set/Input//Output:I2C, TX, Ext", page<Form_Settings_IOExt>},
        {"Set/THC", page<Form_Settings_THC>},
        {"Set/Machine Info", page<Form_Settings_Machine>},
        {"Set/Motor Drivers", page<Form_Settings_Drivers>},
    };
    return list;
}
