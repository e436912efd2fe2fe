#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

// Divides a rectangle between two parts and the bar that the user drags between them. Owns nothing.
struct PanelManager
{
    enum Mode
    {
        FirstSize,  // `position` is the size of the first part
        SecondSize, // that of the second one
        KeepFirst   // the first part keeps its bounds; not used
    };

    struct Part
    {
        juce::Component* component = nullptr;
        int minimum = 0;
        bool visible = false;
        juce::Rectangle<int> bounds;
    };

    void Init (int newOrientation); // 0 side by side, 1 stacked
    void SetFirst (juce::Component* component, int minimum);
    void SetSecond (juce::Component* component, int minimum);
    void SetBar (juce::Component* newBar, int thickness, int newPosition, int newMode); // the next layout shows it

    void SetFirstVisible (bool visible) { SetVisible (first, visible); }
    void SetSecondVisible (bool visible) { SetVisible (second, visible); }
    bool IsFirstVisible() const { return first.visible; }
    bool IsSecondVisible() const { return second.visible; }
    bool IsAnyVisible() const { return first.visible || second.visible; }

    void Layout (juce::Rectangle<int> newArea);
    void DragTo (int barStart); // in the parent's coordinates; the parent lays out afterwards

    int GetOrientation() const { return orientation; }
    int GetPosition() const { return position; } // as it was set or dragged
    int GetEffectivePosition() const;            // within the minimums
    int GetBarStart() const { return Start (barBounds); }
    juce::Rectangle<int> GetFirstBounds() const { return first.bounds; }
    juce::Rectangle<int> GetSecondBounds() const { return second.bounds; }
    juce::Rectangle<int> GetBarBounds() const { return barBounds; }

private:
    void SetVisible (Part& part, bool visible);
    int Start (juce::Rectangle<int> bounds) const { return orientation == 0 ? bounds.getX() : bounds.getY(); }
    int Size (juce::Rectangle<int> bounds) const { return orientation == 0 ? bounds.getWidth() : bounds.getHeight(); }
    juce::Rectangle<int> Strip (int start, int size) const;

    int orientation = 0;
    juce::Rectangle<int> area, barBounds;
    Part first, second;
    juce::Component* bar = nullptr;
    int barSize = 0, position = 0, mode = FirstSize;
};

class PanelManagerBar : public juce::Component
{
public:
    explicit PanelManagerBar (PanelManager& manager); // initialised

    void paint (juce::Graphics& g) override;
    void mouseDown (const juce::MouseEvent&) override { dragStart = manager.GetBarStart(); }
    void mouseDrag (const juce::MouseEvent& event) override;

private:
    PanelManager& manager;
    const int orientation;
    int dragStart = 0;
};
