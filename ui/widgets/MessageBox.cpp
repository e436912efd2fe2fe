#include "ui/widgets/MessageBox.h"

#include "app/core/PressMoment.h"
#include "core/Clock.h"
#include "ui/widgets/DialogHost.h"

MyAlertWindow::~MyAlertWindow()
{
    setVisible (false); // gives the keys back
}

void MyAlertWindow::visibilityChanged()
{
    passFocus (*this);
    juce::AlertWindow::visibilityChanged();
    if (! isVisible())
        return;
    heldKeys.Watch (*this);
    keepAboveAll (*this);

    // Its caller may go on with the machine behind it, and nobody has read what has only just opened, but who types into a field.
    const juce::KeyPress enter (juce::KeyPress::returnKey);
    const auto isField = [] (const juce::Component* child) { return dynamic_cast<const juce::TextEditor*> (child) != nullptr; };
    const auto& children = getChildren();
    const bool hasField = std::any_of (children.begin(), children.end(), isField);
    for (auto* child : children)
        if (auto* ok = dynamic_cast<juce::Button*> (child); ok != nullptr && ok->isRegisteredForShortcut (enter))
            ok->onClick = [opened = PressMoment::ShownSince (Clock::Seconds()), hasField, answer = std::move (ok->onClick)]
            {
                if (PressMoment::HasRead (opened, hasField))
                    answer();
            };
}
