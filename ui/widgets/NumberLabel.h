#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

// The number of a slider: the wheel does not change it, and it stays where it is while it is edited.
class NumberLabel : public juce::Label
{
public:
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override {}

protected:
    juce::TextEditor* createEditorComponent() override
    {
        auto* editor = juce::Label::createEditorComponent();
        editor->setIndents (4, 0);
        editor->setJustification (getJustificationType());
        return editor;
    }

    // Return and Escape end the typing; the next keys are those of the window around it. Tab goes on from here.
    void editorAboutToBeHidden (juce::TextEditor* editor) override
    {
        juce::Label::editorAboutToBeHidden (editor);
        if (editor != nullptr && editor->hasKeyboardFocus (true))
            grabKeyboardFocus();
    }
};
