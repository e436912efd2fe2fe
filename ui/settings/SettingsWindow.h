#pragma once

#include "app/commands/Shortcuts.h"
#include "ui/settings/SettingsPage.h"

// The content of the settings window: the list of pages, and the one that is chosen. The pages edit a copy of the settings.
class Form_Settings : public juce::Component, private juce::ListBoxModel
{
public:
    Form_Settings();
    ~Form_Settings() override;

    SettingsStruct& GetSettings() { return edited; }
    std::vector<ShortcutItemStruct>& GetShortcuts() { return shortcuts; }
    // The edited parameters of a type of kinematics; those of an unknown type are none.
    juce::Array<double> GetKinematicsParameters (int id) const;
    void SetKinematicsParameters (int id, const juce::Array<double>& values);
    Form_SettingsBase* GetPage() const { return page.get(); }
    void SelectPage (int row) { list.selectRow (row); }

    void paint (juce::Graphics& g) override;
    void resized() override;
    bool keyPressed (const juce::KeyPress& key) override;

private:
    void ShowPage (int row);
    void Accept();
    void ApplyKinematics() const;
    void Close (int result);

    int getNumRows() override;
    void paintListBoxItem (int row, juce::Graphics& g, int width, int height, bool selected) override;
    void selectedRowsChanged (int row) override;
    void returnKeyPressed (int) override { Accept(); }
    juce::MouseCursor getMouseCursorForRow (int) override { return juce::MouseCursor::PointingHandCursor; }

    const SettingsStruct opened;
    SettingsStruct edited;
    std::vector<ShortcutItemStruct> shortcuts = listShortcuts();
    std::map<int, juce::Array<double>> kinematics; // parameters by type
    juce::Viewport viewport;
    juce::ListBox list;
    juce::TextButton okButton, cancelButton;
    std::unique_ptr<Form_SettingsBase> page;
};
