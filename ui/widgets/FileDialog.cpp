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

// Also lists the sticks that are plugged in.
class Browser : public juce::FileBrowserComponent
{
public:
    using juce::FileBrowserComponent::FileBrowserComponent;
    using juce::FileBrowserComponent::resetRecentPaths;

private:
    void getRoots (juce::StringArray& names, juce::StringArray& paths) override
    {
        getDefaultRoots (names, paths);
        const auto user = juce::SystemStats::getLogonName();
        for (const juce::File mounted : {"/media/" + user, "/run/media/" + user})
            for (const auto& stick : mounted.findChildFiles (juce::File::findDirectories, false))
            {
                names.add (stick.getFullPathName());
                paths.add (stick.getFullPathName());
            }
    }
};

int flagsOf (const FileQuestion& question)
{
    return Browser::canSelectFiles | (question.save ? Browser::saveMode | Browser::warnAboutOverwriting : Browser::openMode);
}

juce::File askInOwnBox (const FileQuestion& question)
{
    const juce::WildcardFileFilter all ("*", {}, {});
    Browser browser (flagsOf (question), question.initial, &all, nullptr);
    browser.resetRecentPaths(); // the constructor can't list the sticks yet
    FileBox box (question.title, {}, browser, question.save, browser.findColour (juce::AlertWindow::backgroundColourId));
    return box.show() ? browser.getSelectedFile (0) : juce::File();
}

juce::File askInBoxOfKde (const FileQuestion& question)
{
    bool closed = false;
    juce::FileChooser chooser (question.title, question.initial, "*", true);
    chooser.launchAsync (flagsOf (question), [&closed] (const juce::FileChooser&) { closed = true; });
    while (! closed && juce::MessageManager::getInstance()->runDispatchLoopUntil (20))
        ; // or until the program ends, which closes the box
    return chooser.getResult();
}
}

// KDE's box stays above the main window. Zenity's vanishes behind it, so the toolkit's own is used instead.
juce::File askForFile (const FileQuestion& question)
{
    const int type = Settings().uiDialogType;
    const bool kdialog = juce::File ("/usr/bin/kdialog").existsAsFile(), zenity = juce::File ("/usr/bin/zenity").existsAsFile();
    return kdialog && (type == 2 || (type == 1 && ! zenity)) ? askInBoxOfKde (question) : askInOwnBox (question);
}
