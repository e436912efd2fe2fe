#pragma once

#include <juce_gui_extra/juce_gui_extra.h>

// Colours G-code in the code editors.
class GCodeTokeniser : public juce::CodeTokeniser
{
public:
    enum TokenType // in the order of getDefaultColourScheme
    {
        Error,
        Other,
        LineNo,
        GWord,
        MWord,
        AxisWord,
        IJKRWord,
        NWord,
        OWord,
        SWord,
        TWord,
        FWord,
        Number,
        Parameter,
        Expression,
        Comment,
        Script,
        Disabled
    };

    int readNextToken (juce::CodeDocument::Iterator& source) override;
    juce::CodeEditorComponent::ColourScheme getDefaultColourScheme() override;

    bool plainText = false; // no colours
};
