#pragma once

#include "ui/settings/SettingsPage.h"

class KinematicsBase;
class MyControllerScan;
struct ControllerInfo;

class Form_Settings_Connection : public Form_SettingsBase
{
public:
    Form_Settings_Connection (Form_Settings& window, const char* path);

private:
    template <typename Widget>
    Widget& AddShown (const char* caption, int width = 0);
    void ShowPrimary();
    void Choose (const ControllerInfo& found);
    void ShowDetails (const ControllerInfo* found); // null: none

    MyTextEditor *primary, *info, *place;
    MyControllerScan* scan;
    MyIPComponent *ip, *mask;
    MyMACComponent* mac;
    MyRadioButton* dhcp;
};

class Form_Settings_MotorsBacklash : public Form_SettingsBase
{
public:
    Form_Settings_MotorsBacklash (Form_Settings& window, const char* path);

private:
    void BacklashChanged (int axis);
    void UpdateMode();
    void ResetSimulation();

    Row* mode;
};

class Form_Settings_MotionBlend : public Form_SettingsBase
{
public:
    Form_Settings_MotionBlend (Form_Settings& window, const char* path);

private:
    void AddGroup (int group, const char* name);
    void UpdateInfo();

    MyLabel* info[3][2]; // of each group: at full speed, and at full acceleration
};

// The type of the machine's kinematics and its parameters. The list has no place for it as long as there is one type only.
class Form_Settings_MotionKinematic : public Form_SettingsBase
{
public:
    Form_Settings_MotionKinematic (Form_Settings& window, const char* path);
    ~Form_Settings_MotionKinematic() override;

private:
    struct Frame;

    void ShowType (int id);
    void StoreParameters();

    Frame* frame;
    std::unique_ptr<KinematicsBase> shown; // its panel is within the frame
};
