#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

// Frames and lines of panels, toolbars and tab pages, all in one style.

void drawRoundedBox (juce::Graphics& g, juce::Rectangle<int> area, juce::Colour outline, juce::Colour fill, float radius,
                     float thickness);
void drawRoundedOutline (juce::Graphics& g, juce::Rectangle<int> area, juce::Colour colour, float radius, float thickness);
void fillRoundedBox (juce::Graphics& g, juce::Rectangle<int> area, juce::Colour colour, float radius);

// The frame of a tab page, open towards its tabs.
void drawBoxOpenTop (juce::Graphics& g, juce::Rectangle<int> area, juce::Colour outline, juce::Colour fill, float radius,
                     float thickness);
void drawBoxOpenBottom (juce::Graphics& g, juce::Rectangle<int> area, juce::Colour outline, juce::Colour fill, float radius,
                        float thickness);

void drawTopLine (juce::Graphics& g, juce::Rectangle<int> area, juce::Colour colour);
void drawBottomLine (juce::Graphics& g, juce::Rectangle<int> area, juce::Colour colour);
void drawLeftLine (juce::Graphics& g, juce::Rectangle<int> area, juce::Colour colour);
void drawRightLine (juce::Graphics& g, juce::Rectangle<int> area, juce::Colour colour);

// Frames of panels and toolbars
enum FrameStyleEnum
{
    FrameNone,
    FrameLeft, // a line at that side
    FrameRight,
    FrameTop,
    FrameBottom,
    FrameOutline, // rounded
    FrameBox      // the same, filled
};

// `fill` is for FrameBox.
void drawFrame (juce::Graphics& g, int style, juce::Rectangle<int> area, juce::Colour outline, juce::Colour fill, float radius);
