#pragma once

#include "machine/Transform.h"
#include "ui/widgets/Panels.h"

// Base of the dialogs that change how the program is mapped to the machine. While anything runs, the controls that would change
// it are grey: the run would go on along another path.
class Comp_Transforming : public Comp_WithButtons, protected MyBaseComp::Listener, private juce::Timer
{
public:
    void buttonClicked (juce::Button* button) override;
    bool keyPressed (const juce::KeyPress& key, juce::Component* origin) override;
    using Comp_WithButtons::keyPressed;

protected:
    // The name is also that of the title and of the texts' translations.
    Comp_Transforming (const juce::String& name, bool applyMode, bool showOK = true);

    juce::String Text (const juce::String& text) const; // translated
    void AddButton (juce::Button& button, const juce::String& text);
    void GreyWhileRunning (juce::Component& part) { changing.push_back (&part); }
    virtual bool MayChange() const;
    virtual bool CanFinish() { return true; } // asked at OK; false: the dialog stays open
    static bool IsAtRest();                   // for dialogs that lock the other windows, which makes uiIdle false

    void AddMenuItem (juce::PopupMenu& menu, const juce::String& text, bool enabled, std::function<void()> action);
    void ShowMenu (juce::PopupMenu& menu, const juce::MouseEvent& event);

private:
    void timerCallback() override;

    const juce::String name;
    std::vector<juce::Component*> changing;
};

// Lets a dialog try out transformations. When a program or command has set another one meanwhile, that one stays.
class TransformPreview
{
public:
    TransformPreview();

    const Interpreter::TransformCls& Before(); // without what the dialog has set
    const Interpreter::TransformCls& Now() { return Before(), shown; }
    void Set (const Interpreter::TransformCls& transform);
    bool IsSet (const Interpreter::TransformCls& transform) const { return transform.IsEqual (shown); } // by the dialog
    void Keep();                    // Undo goes back to the one before
    void TakeBack (bool mayChange); // what can't be changed now is left to Undo

private:
    Interpreter::TransformCls before, shown;
};
