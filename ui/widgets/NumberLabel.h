#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

// The number of a slider: the wheel does not change it, and it stays where it is while it is edited.
class NumberLabel : public juce::Label
{
public:
    ~NumberLabel() override { juce::Desktop::getInstance().removeGlobalMouseListener (&wheel); }
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override {}

protected:
    void editorShown (juce::TextEditor* editor) override
    {
        juce::Label::editorShown (editor);
        juce::Desktop::getInstance().addGlobalMouseListener (&wheel);
    }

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
        juce::Desktop::getInstance().removeGlobalMouseListener (&wheel);
        if (editor != nullptr && editor->hasKeyboardFocus (true))
            grabKeyboardFocus();
    }

private:
    // As long as a number is edited, the toolkit gives no mouse event to the page around it. Its wheel scrolls all the same.
    struct Wheel : juce::MouseListener
    {
        explicit Wheel (NumberLabel& label) : label (label) {}
        void mouseWheelMove (const juce::MouseEvent& event, const juce::MouseWheelDetails& details) override
        {
            auto* page = label.findParentComponentOfClass<juce::Viewport>();
            const auto* below = event.eventComponent;
            if (page != nullptr && page->isParentOf (below) && below != &label && ! label.isParentOf (below))
                page->useMouseWheelMoveIfNeeded (event.getEventRelativeTo (page), details);
        }
        NumberLabel& label;
    };
    Wheel wheel{*this};
};
