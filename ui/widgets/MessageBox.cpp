#include "ui/widgets/MessageBox.h"

#include "app/core/PressMoment.h"
#include "core/Clock.h"
#include "ui/widgets/DialogHost.h"

void MyAlertWindow::visibilityChanged()
{
    juce::AlertWindow::visibilityChanged();
    if (! isVisible())
        return;
    heldKeys.Watch (*this);
    keepAboveAll (*this);

    // Its caller may go on with the machine behind it, and nobody has read what has only just opened.
    for (auto* child : getChildren())
        if (auto* ok = dynamic_cast<juce::Button*> (child); ok != nullptr && getNumButtons() == 1)
            ok->onClick = [opened = Clock::Seconds(), answer = std::move (ok->onClick)]
            {
                if (PressMoment::HasSeen (opened))
                    answer();
            };
}
