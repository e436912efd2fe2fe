#include "ui/widgets/MessageBox.h"

#include "app/core/Messages.h"
#include "ui/widgets/DialogHost.h"

// Two boxes that come at once: the window manager may put the second behind the main window, where nobody sees what blocks it.
void MyAlertWindow::visibilityChanged()
{
    juce::AlertWindow::visibilityChanged();
    if (isVisible())
        heldKeys.Watch (*this);
    const juce::Component* below = getCurrentlyModalComponent (1);
    if (auto* ui = Messages().userInterface.load(); below == nullptr && ui != nullptr)
        below = ui->GetForm();
    if (below != nullptr && isShowing())
        keepAbove (*this, *below);
}
