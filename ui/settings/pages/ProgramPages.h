#pragma once

#include "ui/settings/SettingsPage.h"

struct CommandItemStruct;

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

class Form_Settings_ProgramOptionsPaths : public Form_SettingsBase
{
public:
    explicit Form_Settings_ProgramOptionsPaths (Form_Settings& window);

private:
    void CheckPython();
};

class Form_Settings_ProgramOptionsEvents : public Form_SettingsBase
{
public:
    explicit Form_Settings_ProgramOptionsEvents (Form_Settings& window);

private:
    void AddScript (const char* event, SettingField field);
    void Edit (const juce::String& name);
};

class Form_Settings_ProgramOptionsScripts : public Form_SettingsBase
{
public:
    explicit Form_Settings_ProgramOptionsScripts (Form_Settings& window);

private:
    // Of a command, an M code or a subprogram
    struct Script
    {
        const CommandItemStruct* command;
        int mCode, subprogram;
        juce::File file;
        juce::String builtIn; // what runs without a file
    };
    void AddSection (const juce::String& heading, const Choices& items, std::function<Script (int id)> find);

    std::vector<MyComboBox*> lists;
};
