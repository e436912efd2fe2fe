#pragma once

#include "ui/settings/SettingsPage.h"

// clang-format off
struct Form_Settings_Jogging : Form_SettingsBase { explicit Form_Settings_Jogging (Form_Settings& window); };
struct Form_Settings_Key : Form_SettingsBase { explicit Form_Settings_Key (Form_Settings& window); };
struct Form_Settings_Mpg : Form_SettingsBase { explicit Form_Settings_Mpg (Form_Settings& window); };

struct Form_Settings_ProgramOptionsProbe : Form_SettingsBase { explicit Form_Settings_ProgramOptionsProbe (Form_Settings& window); };
struct Form_Settings_ProgramOptionsGantrySquare : Form_SettingsBase { explicit Form_Settings_ProgramOptionsGantrySquare (Form_Settings& window); };
// clang-format on

class Form_Settings_ProgramOptions : public Form_SettingsBase
{
public:
    explicit Form_Settings_ProgramOptions (Form_Settings& window);

private:
    void MatrixChanged (int element);

    MySlider* matrix[12];
};

class Form_Settings_ProgramOptionsHome : public Form_SettingsBase
{
public:
    explicit Form_Settings_ProgramOptionsHome (Form_Settings& window);

private:
    void OrderChanged (int axis);
    void CopyLimit (int axis);
};

class Form_Settings_ProgramOptionsOffsets : public Form_SettingsBase
{
public:
    explicit Form_Settings_ProgramOptionsOffsets (Form_Settings& window);

private:
    void TakePosition (int axis);
    void AddToolOffset();
};

class Form_Settings_ProgramOptionsToolChange : public Form_SettingsBase
{
public:
    explicit Form_Settings_ProgramOptionsToolChange (Form_Settings& window);

private:
    struct Side; // fields of unloading or loading
    void AddAction();
    void AddChanger();
    void AddSide (const char* name, const Side& side);
    void AddSwitching (SettingField pin, const std::array<SettingField, 4>& fields);
    void EnableRows();

    std::vector<Row*> positionRows, changerRows;
};
