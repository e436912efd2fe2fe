/*
 * Ties an alert window to the keyboard focus, the user interface and its place on the screen
 * whenever it is shown or hidden.
 */
#include "ui/widgets/MessageBox.h"

#include "app/core/Messages.h"
#include "ui/widgets/DialogHost.h"

// Hiding has to happen in this body: during the base destructor the override of
// visibilityChanged() would no longer run.
MyAlertWindow::~MyAlertWindow()
{
    delay.reset();
    setVisible (false); // gives the keys back
}

juce::Button* MyAlertWindow::GetOK() const
{
    for (auto* child : getChildren())
        if (auto* button = dynamic_cast<juce::Button*> (child))
            return button;
    return nullptr;
}

void MyAlertWindow::OpensByItself()
{
    // Needs a button already added, because GetOK() is dereferenced.
    delay.emplace (*this, *GetOK());
}

void MyAlertWindow::PressOK()
{
    GetOK()->triggerClick();
}

void MyAlertWindow::visibilityChanged()
{
    passFocus (*this);
    juce::AlertWindow::visibilityChanged();
    if (! isVisible())
        return;
    if (auto* ui = Messages().userInterface.load())
        ui->WindowOpens (*this);
    keepAboveAll (*this);
    keepPlace (*this);
}
