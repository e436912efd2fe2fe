#pragma once

#include "devices/discovery/ControllerList.h"
#include "ui/widgets/FieldBase.h"

// The controllers found so far. While the list exists, the machine's own link is closed, so that the search can use every device.
// But while something is switched on, the link stays and nothing is looked for.
class MyControllerScan : public MyBaseComp, public juce::Component, private juce::ListBoxModel, private juce::Timer
{
public:
    MyControllerScan();
    ~MyControllerScan() override;

    void StartScan (const SettingsStruct& settings);
    bool KeepsLink() const { return keepsLink; }

    static std::function<std::unique_ptr<ControllerFinder>()> makeFinder; // tests have lists of their own

    std::function<void (const ControllerInfo*)> onClick; // null: the list has become empty, or has changed
    std::function<void (const ControllerInfo&)> onDoubleClick;

private:
    int getNumRows() override { return int (found.size()); }
    void paintListBoxItem (int row, juce::Graphics& g, int width, int height, bool selected) override;
    void listBoxItemClicked (int row, const juce::MouseEvent&) override;
    void listBoxItemDoubleClicked (int row, const juce::MouseEvent&) override;
    void timerCallback() override;

    const bool keepsLink, wasConnected;
    const int connectedDevice;
    std::unique_ptr<ControllerFinder> finder;
    std::vector<ControllerInfo> found;
    juce::ListBox list;
};
