#pragma once

#include "ui/settings/SettingsPage.h"

// A page of the settings window. The path is its key in the translation; one with ":" is listed below the page before.
struct SettingsPageList
{
    const char* path;
    std::unique_ptr<Form_SettingsBase> (*CreatePage) (Form_Settings& window, const char* path);

    static const std::vector<SettingsPageList>& GetList(); // in the order in which they are shown
};
