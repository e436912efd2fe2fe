#include "ui/widgets/MessageBox.h"

#include "ui/widgets/DialogHost.h"

void MyAlertWindow::visibilityChanged()
{
    juce::AlertWindow::visibilityChanged();
    if (! isVisible())
        return;
    heldKeys.Watch (*this);
    keepAboveAll (*this);
}
