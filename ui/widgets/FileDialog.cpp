#include "ui/widgets/FileDialog.h"

#include "app/core/Globals.h"
#include "ui/widgets/DialogHost.h"
#include "ui/widgets/Toolbar.h"

namespace
{
// Blocks the other windows, but never the buttons that stop the machine.
class FileBox : public juce::FileChooserDialogBox
{
public:
    using juce::FileChooserDialogBox::FileChooserDialogBox;

    bool canModalEventBeSentToComponent (const juce::Component* target) override { return isStopButton (target); }
    void visibilityChanged() override
    {
        if (isVisible())
            keepAboveAll (*this);
        passFocus (*this);
        juce::FileChooserDialogBox::visibilityChanged();
    }
};

juce::File askInOwnBox (const FileQuestion& question)
{
    using Browser = juce::FileBrowserComponent;
    const int mode = question.save ? Browser::saveMode | Browser::warnAboutOverwriting : Browser::openMode;
    const juce::WildcardFileFilter all ("*", {}, {});
    Browser browser (mode | Browser::canSelectFiles, question.initial, &all, nullptr);
    FileBox box (question.title, {}, browser, question.save, browser.findColour (juce::AlertWindow::backgroundColourId));
    return box.show() ? browser.getSelectedFile (0) : juce::File();
}
}

// Both filters and native windows need a dialog program of the desktop.
juce::File askForFile (const FileQuestion& question)
{
    if (Settings().uiDialogType == 0 || ! juce::FileChooser::isPlatformDialogAvailable())
        return askInOwnBox (question);
    juce::FileChooser chooser (question.title, question.initial, question.filter, true);
    const bool chosen = question.save ? chooser.browseForFileToSave (true) : chooser.browseForFileToOpen();
    return chosen ? chooser.getResult() : juce::File();
}
