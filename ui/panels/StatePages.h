#pragma once

#include "ui/panels/BoxedTabs.h"
#include "ui/widgets/Panels.h"

// Rows below each other that show the state of machine and program. They take colours and sizes from the settings once: other
// settings make new pages.
class Comp_StatePanels : public juce::Component, public UIState
{
public:
    void LayOut (int width); // and takes the height that the rows need
    void UpdateState() override;

protected:
    Comp_Base& Add (std::unique_ptr<Comp_Base> row);
    void AddSeparator() { rows.push_back (nullptr); }
    void Clear() { rows.clear(); }

private:
    int PlaceRows (int width);

    std::vector<std::unique_ptr<Comp_Base>> rows; // null is a separator
};

// Lays out the state page of a row whose height has changed. Does nothing for a row that stands elsewhere.
void layOutPageOf (Comp_Base& row);

// The active codes
class Comp_StateGCode : public Comp_StatePanels
{
public:
    Comp_StateGCode();
};

// Inputs and outputs of the current controller
class Comp_StateIO : public Comp_StatePanels
{
public:
    Comp_StateIO() { Rebuild(); }
    void Rebuild();
};

// A page that the user has defined in a file. What can't be read is left out.
class Comp_StateParams : public Comp_StatePanels
{
public:
    Comp_StateParams (const juce::File& file, const juce::String& title); // the file may name another title

private:
    void ReadLine (const juce::String& line);
    void ReadOptions (Comp_Base& row, const juce::StringArray& tokens, int first);
};

// The pages of the left column: the active codes, inputs and outputs, and those of the profile's files State1.txt and so on.
class Comp_StateTab : public Comp_BoxedTabs, public UIState
{
public:
    Comp_StateTab();
    ~Comp_StateTab() override;

    void LoadPanels(); // other settings, files or language
    void RebuildIO();  // another controller
    int GetTabCount() const { return getNumTabs(); }

    void UpdateState() override;
    void currentTabChanged (int index, const juce::String& name) override;
    void resized() override;

private:
    struct Page
    {
        explicit Page (std::unique_ptr<Comp_StatePanels> content) : panels (std::move (content)) {}

        std::unique_ptr<Comp_StatePanels> panels;
        Comp_TabViewport view{panels.get()};
    };

    void AddPage (std::unique_ptr<Comp_StatePanels> panels);
    void AddFilePages();

    std::vector<std::unique_ptr<Page>> pages;
    bool building = false;
};
