/*
 * Declares the settings page of the 3D view, with a box of presets that are applied by number.
 */
#pragma once

#include "ui/settings/SettingsPage.h"

class Form_Settings_View3D : public Form_SettingsBase
{
public:
    Form_Settings_View3D (Form_Settings& window, const char* path);

private:
    void AddColours();
    void AddProperties();
    void AddGeometry();
    void AddAxisSystem (const char* axes, int first);
    void ApplyPreset (int preset);

    MyComboBox* presets;
};
