#pragma once

#include "settings/Settings.h"
#include "ui/mainwindow/ToolbarLine.h"

// Where a toolbar stands, and what it shows.
struct ToolbarPlace
{
    enum Edge
    {
        Left = 1,
        Right,
        Top,
        Bottom
    };

    const char* file; // of the profile
    int edge;
    int SettingsStruct::*thickness;
    std::vector<int> (*builtIn)(); // command ids and separators; null for none
};

// The five toolbars of the main window, in the order top, left, bottom, right, second bottom.
const ToolbarPlace& toolbarPlace (int index);

// Makes the built-in buttons of a toolbar and those of its file.
class MyToolbarItemFactory : public juce::ToolbarItemFactory
{
public:
    MyToolbarItemFactory (const ToolbarPlace& place, juce::Button::Listener& listener);

    void ReadFile(); // with no buttons left in the toolbar
    bool HasEntries() const { return ! entries.empty(); }
    bool IsShown() const; // has something to show
    int GetThickness() const { return Settings().*place.thickness; }

    void getAllToolbarItemIds (juce::Array<int>& ids) override;
    void getDefaultItemSet (juce::Array<int>& ids) override;
    juce::ToolbarItemComponent* createItem (int id) override;

private:
    std::unique_ptr<MyToolbarButton> CreateBuiltIn (int id) const;
    std::unique_ptr<MyToolbarButton> CreateEntry (const ToolbarButtonStruct& entry) const;

    const ToolbarPlace& place;
    juce::Button::Listener& listener;
    ToolbarEntries entries;
};
