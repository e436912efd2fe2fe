#pragma once

#include "ui/settings/SettingsPage.h"

class MyControllerScan;
struct ControllerInfo;

// clang-format off
struct Form_Settings_Machine : Form_SettingsBase { explicit Form_Settings_Machine (Form_Settings& window); };
struct Form_Settings_Drivers : Form_SettingsBase { explicit Form_Settings_Drivers (Form_Settings& window); };

struct Form_Settings_Motors : Form_SettingsBase { explicit Form_Settings_Motors (Form_Settings& window); };
struct Form_Settings_MotorsSPU : Form_SettingsBase { explicit Form_Settings_MotorsSPU (Form_Settings& window); };
struct Form_Settings_MotorsSpeed : Form_SettingsBase { explicit Form_Settings_MotorsSpeed (Form_Settings& window); };
struct Form_Settings_MotorsAcceleration : Form_SettingsBase { explicit Form_Settings_MotorsAcceleration (Form_Settings& window); };
struct Form_Settings_MotorsLimit : Form_SettingsBase { explicit Form_Settings_MotorsLimit (Form_Settings& window); };
struct Form_Settings_31LimitLimitSwitches : Form_SettingsBase { explicit Form_Settings_31LimitLimitSwitches (Form_Settings& window); };

struct Form_Settings_Motion : Form_SettingsBase { explicit Form_Settings_Motion (Form_Settings& window); };
struct Form_Settings_MotionAdvanced : Form_SettingsBase { explicit Form_Settings_MotionAdvanced (Form_Settings& window); };

struct Form_Settings_IO : Form_SettingsBase { explicit Form_Settings_IO (Form_Settings& window); };
struct Form_Settings_IOCoolant : Form_SettingsBase { explicit Form_Settings_IOCoolant (Form_Settings& window); };
struct Form_Settings_IOExt : Form_SettingsBase { explicit Form_Settings_IOExt (Form_Settings& window); };
struct Form_Settings_THC : Form_SettingsBase { explicit Form_Settings_THC (Form_Settings& window); };
// clang-format on

class Form_Settings_General : public Form_SettingsBase
{
public:
    explicit Form_Settings_General (Form_Settings& window);

private:
    void AddPassword();
};

class Form_Settings_Connection : public Form_SettingsBase
{
public:
    explicit Form_Settings_Connection (Form_Settings& window);

private:
    template <typename Widget>
    Widget& AddShown (const char* caption, int width = 0);
    void ShowPrimary();
    void Choose (const ControllerInfo& found);
    void ShowDetails (const ControllerInfo* found); // null: none

    MyTextEditor *primary, *info, *path;
    MyControllerScan* scan;
    MyIPComponent *ip, *mask;
    MyMACComponent* mac;
    MyRadioButton* dhcp;
};

class Form_Settings_MotorsBacklash : public Form_SettingsBase
{
public:
    explicit Form_Settings_MotorsBacklash (Form_Settings& window);

private:
    void BacklashChanged (int axis);
    void UpdateMode();
    void ResetSimulation();

    Row* mode;
};

class Form_Settings_MotionBlend : public Form_SettingsBase
{
public:
    explicit Form_Settings_MotionBlend (Form_Settings& window);

private:
    void AddGroup (int group, const char* name);
    void UpdateInfo();

    MyLabel* info[3][2]; // of each group: at full speed, and at full acceleration
};

class Form_Settings_IOSpindle : public Form_SettingsBase
{
public:
    explicit Form_Settings_IOSpindle (Form_Settings& window);

private:
    void NamePins();

    Row *firstPin, *secondPin;
};
