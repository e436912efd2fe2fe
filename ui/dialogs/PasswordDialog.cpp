/*
 * Guards the settings behind a stored password, asked for in a modal window. An empty stored
 * password, or one already given, answers at once without a window. The answer is kept in
 * passwordGiven of the shared settings, so later calls pass until something resets it.
 */
#include "ui/dialogs/PasswordDialog.h"

#include "app/core/Language.h"
#include "app/core/Password.h"
#include "core/Permission.h"
#include "settings/Settings.h"
#include "ui/widgets/MessageBox.h"

bool askSettingsPassword()
{
    auto& s = Settings();
    const juce::String stored (s.password);
    if (stored.isEmpty() || s.passwordGiven != 0)
        return true;

    const Permission::Scope newForEachPress;
    MyAlertWindow window (Translate ("Password Required"), Translate ("Please enter your password to access settings."),
                          juce::MessageBoxIconType::QuestionIcon, nullptr);
    window.addTextEditor ("password", {}, Translate ("Password:"), true);
    window.getTextEditor ("password")->setExplicitFocusOrder (1); // else the buttons come first
    window.addButton (Translate ("OK"), 1, juce::KeyPress (juce::KeyPress::returnKey));
    window.addButton (Translate ("Cancel"), 0, juce::KeyPress (juce::KeyPress::escapeKey));
    // Cancel ends the condition before the text is compared, and either way of failing leaves
    // passwordGiven as it was, so the next call asks again.
    if (window.runModalLoop() != 1 || ! CheckPassword (window.getTextEditorContents ("password"), stored))
        return false;
    s.passwordGiven = 1;
    return true;
}
