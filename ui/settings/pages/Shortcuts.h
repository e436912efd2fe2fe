/*
 * Declares a page that is at once the model of its own table, so the table asks it for rows and
 * cells.
 */
#pragma once

#include "app/commands/Shortcuts.h"
#include "ui/settings/SettingsPage.h"

// Key, MDI word and input of each command. It edits the window's list of them.
class Form_Settings_Shortcuts : public Form_SettingsBase, private juce::TableListBoxModel
{
public:
    Form_Settings_Shortcuts (Form_Settings& window, const char* path);

    // The page takes exactly the area it is given, and the table scrolls inside it.
    void SetArea (int width, int height) override { setSize (width, height); }
    void resized() override;

private:
    enum Column
    {
        // Column ids start at 1 because JUCE does not accept 0.
        Action = 1,
        Code,
        MDI,
        Pin
    };
    class KeyCell;
    class TextCell;
    class PinCell;

    int getNumRows() override;
    void paintRowBackground (juce::Graphics& g, int row, int width, int height, bool selected) override;
    void paintCell (juce::Graphics& g, int row, int column, int width, int height, bool selected) override;
    juce::Component* refreshComponentForCell (int row, int column, bool selected, juce::Component* existing) override;

    // Even from a const page the item can be changed, since it belongs to the window.
    ShortcutItemStruct& At (int row) const;
    void Edited (int row, Column column);

    juce::TableListBox table;
};
