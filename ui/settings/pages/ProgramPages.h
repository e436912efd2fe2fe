#pragma once

#include "ui/settings/SettingsPage.h"

struct CommandItemStruct;

class Form_Settings_ProgramOptions : public Form_SettingsBase
{
public:
    Form_Settings_ProgramOptions (Form_Settings& window, const char* path);

private:
    void MatrixChanged (int element);

    MySlider* matrix[12];
};

class Form_Settings_ProgramOptionsToolChange : public Form_SettingsBase
{
public:
    Form_Settings_ProgramOptionsToolChange (Form_Settings& window, const char* path);

private:
    struct Side; // fields of unloading or loading
    void AddAction();
    void AddChanger();
    void AddSide (const char* name, const Side& side);
    void AddSwitching (SettingField pin, const std::array<SettingField, 4>& fields);
    void EnableRows();

    std::vector<Row*> positionRows, changerRows;
};

class Form_Settings_ProgramOptionsScripts : public Form_SettingsBase
{
public:
    Form_Settings_ProgramOptionsScripts (Form_Settings& window, const char* path);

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
