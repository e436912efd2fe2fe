#include "app/core/Globals.h"
#include "app/core/PlainWindow.h"
#include "core/MessageThread.h"
#include "motion/kinematics/Kinematics.h"

#include <sys/prctl.h>

// The order counts: each part finds those that it needs, and a host hears of the start only when everything stands.
void MyGlobalsCls::Init()
{
    MessageThread::SetLeaving (false);
    prctl (PR_SET_NAME, "Kestrovan");
    juce::Desktop::setScreenSaverEnabled (false);

    startTime = juce::Time::getCurrentTime();
    SelectProfile (hostedMode ? juce::StringArray() : juce::JUCEApplicationBase::getCommandLineParameterArray());
    LoadSettings();
    Settings().saveDisabled = 0;
    language.GetLanguageList();
    language.Load (juce::String (Settings().lang));

    auto* kinematics = KinematicsItem::GetCurrent (Settings().motionKinematicsId);
    CurrentKinematics.reset (kinematics->Create());
    CurrentKinematics->SetParameters (kinematics->GetParameters());

    mainWindow = std::make_shared<PlainWindow> (Settings(), *this, startHidden);
    userInterface = mainWindow.get();

    uiUp = true;
    SetLock (false);
    SetProgress (0);
    RefreshWindow();

    if (auto* callback = initialiseCB.load())
        callback (1);
    if (GetSettingsNotice().isNotEmpty())
        PostWarning (GetSettingsNotice());
}

void MyGlobalsCls::Shutdown()
{
    if (auto* callback = initialiseCB.load())
        callback (0);
    const bool wasUp = uiUp.exchange (false);
    MessageThread::SetLeaving (true);

    // A start that never got so far has nothing worth keeping.
    if (wasUp)
    {
        mainWindow->SavePlacement();
        SaveSettings();
    }

    userInterface = nullptr;
    mainWindow = nullptr;
    CurrentKinematics = nullptr;
    language.ClearLanguageList();
}

void MyGlobalsCls::StopAfterCrash()
{
}
