/*
 * Declares the pages that set up the user interface, all based on Form_SettingsBase and created
 * with just the window they belong to. Those that declare nothing but a constructor are plain
 * structs. The classes add private methods for groups of rows or for reactions to a choice, and
 * one of them also remembers a control.
 */
#pragma once

#include "ui/settings/SettingsPage.h"

// clang-format off
struct Form_Settings_02UserInterfaceMenu : Form_SettingsBase { explicit Form_Settings_02UserInterfaceMenu (Form_Settings& window); };
struct Form_Settings_02UserInterfaceToolbar : Form_SettingsBase { explicit Form_Settings_02UserInterfaceToolbar (Form_Settings& window); };
struct Form_Settings_02UserInterfaceSpeed : Form_SettingsBase { explicit Form_Settings_02UserInterfaceSpeed (Form_Settings& window); };
struct Form_Settings_02UserInterfaceState : Form_SettingsBase { explicit Form_Settings_02UserInterfaceState (Form_Settings& window); };
struct Form_Settings_02UserInterfaceJog : Form_SettingsBase { explicit Form_Settings_02UserInterfaceJog (Form_Settings& window); };
struct Form_Settings_UserInterfaceGCode : Form_SettingsBase { explicit Form_Settings_UserInterfaceGCode (Form_Settings& window); };
// clang-format on

class Form_Settings_02UserInterface : public Form_SettingsBase
{
public:
    // Being explicit, the constructor keeps a window from being turned into a page by an implicit
    // conversion.
    explicit Form_Settings_02UserInterface (Form_Settings& window);

private:
    void AddScheme();
    void ChooseSkin();
};

class Form_Settings_02UserInterfacePosition : public Form_SettingsBase
{
public:
    explicit Form_Settings_02UserInterfacePosition (Form_Settings& window);

private:
    void MoveAxisTo (int row);
};

class Form_Settings_02UserInterface3D : public Form_SettingsBase
{
public:
    explicit Form_Settings_02UserInterface3D (Form_Settings& window);

private:
    void AddColours();
    void AddProperties();
    void AddGeometry();
    void AddAxisSystem (const char* axes, int first);
    void ApplyPreset (int preset);

    // Has no initial value, so the constructor must set it before anything reads it.
    MyComboBox* presets;
};

class Form_Settings_02UserInterfaceUtils : public Form_SettingsBase
{
public:
    explicit Form_Settings_02UserInterfaceUtils (Form_Settings& window);

private:
    // Returns the row, so that the caller can go on to adjust it in the same statement.
    Row& Device (const char* caption, SettingField field, const juce::StringArray& names);
};
