#include "automation/api/Frame.h"
#include "automation/api/Operations.h"
#include "core/Live.h"
#include "core/TextConvert.h"
#include "interpreter/run/Program.h"
#include "machine/Controller.h"
#include "ui/mainwindow/MainWindow.h"

// An operation a line:
// clang-format off

using namespace OperationFrame;

namespace
{
    constexpr double noNumber = std::numeric_limits<double>::quiet_NaN();

    juce::String libraryFolder()
    {
        return juce::File::getSpecialLocation (juce::File::currentExecutableFile).getParentDirectory().getFullPathName();
    }

    // The operator may be changing it.
    juce::String description()
    {
        const auto& text = Settings().description;
        return juce::String (std::wstring (text, wcsnlen (text, std::size (text))).c_str());
    }

    bool showWindow (bool visible)
    {
        return ask (false, [visible]
        {
            auto& window = *Globals().mainWindow;
            window.setVisible (visible);
            if (visible)
            {
                window.setMinimised (false);
                window.toFront (true);
            }
            return true;
        });
    }

    bool showMessage (juce::MessageBoxIconType icon, const juce::String& text)
    {
        Globals().ShowMessage (icon, {}, text);
        return true;
    }

    bool postMessage (const juce::String& text)
    {
        Globals().ShowMessageAsync (juce::MessageBoxIconType::InfoIcon, {}, text, nullptr);
        return true;
    }

    Kestrovan::NameValueCls& parameters() { return Globals().program->state.namedValues; }
    bool isMetric() { return readLive (Settings().units) == 0; }
}

// A box that is open doesn't keep the application from ending.
void API_Exit()
{
    if (! isUp())
        return;
    juce::MessageManager::callAsync ([]
    {
        if (isUp() && ! Globals().commands->IsControllerRunning())
            Globals().commands->file_Exit();
    });
}

void API_ExitForce()
{
    if (auto* application = juce::JUCEApplicationBase::getInstance())
        application->systemRequestedQuit();
}

int API_GetVer() { return softwareVersion; }
bool API_IsRunning() { return Globals().appRunning; }
bool API_IsInitialized() { return isUp() && Globals().userInterface != nullptr; }

void API_FreeString (char* text) { std::free (text); }
void API_FreeStringW (wchar_t* text) { std::free (text); }

char* API_GetLibPath() { return isUp() ? newText (libraryFolder()) : nullptr; }
wchar_t* API_GetLibPathW() { return isUp() ? newTextW (libraryFolder()) : nullptr; }

const char* API_GetVersionString() { return isUp() ? keptText (versionText()) : nullptr; }
const wchar_t* API_GetVersionStringW() { return isUp() ? keptTextW (versionText()) : nullptr; }
const char* API_GetProfileNameString() { return isUp() ? keptText (Globals().profileName) : nullptr; }
const wchar_t* API_GetProfileNameStringW() { return isUp() ? keptTextW (Globals().profileName) : nullptr; }
const char* API_GetProfilePathString() { return isUp() ? keptText (Globals().profilesFolder) : nullptr; }
const wchar_t* API_GetProfilePathStringW() { return isUp() ? keptTextW (Globals().profilesFolder) : nullptr; }
const char* API_GetDescriptionString() { return isUp() ? keptText (description()) : nullptr; }
const wchar_t* API_GetDescriptionStringW() { return isUp() ? keptTextW (description()) : nullptr; }

bool API_IsVisible() { return isUp() && Globals().windowVisible; }
bool API_Show() { return showWindow (true); }
bool API_Hide() { return showWindow (false); }

bool API_SetProgress (double progress)
{
    if (isUp())
        Globals().SetProgress (progress);
    return isUp();
}

bool API_SetStatus (const char* text)
{
    if (isUp())
        Globals().SetStatusText (juceStringFromStdString (text));
    return isUp();
}

bool API_SetStatusW (const wchar_t* text)
{
    if (isUp())
        Globals().SetStatusText (text);
    return isUp();
}

bool API_Msg (const char* text) { return isUp() && showMessage (juce::MessageBoxIconType::InfoIcon, decodeStart (text)); }
bool API_MsgW (const wchar_t* text) { return isUp() && showMessage (juce::MessageBoxIconType::InfoIcon, text); }
bool API_MsgErr (const char* text) { return isUp() && showMessage (juce::MessageBoxIconType::WarningIcon, decodeStart (text)); }
bool API_MsgErrW (const wchar_t* text) { return isUp() && showMessage (juce::MessageBoxIconType::WarningIcon, text); }
bool API_MsgAsync (const char* text) { return isUp() && postMessage (decodeStart (text)); }
bool API_MsgAsyncW (const wchar_t* text) { return isUp() && postMessage (text); }

bool API_PrintText (const juce::String& text)
{
    if (! isUp())
        return false;
    Globals().PrintNewLine (false);
    for (const auto& line : juce::StringArray::fromTokens (text, "\n", {}))
        Globals().Print (line, true);
    Globals().PrintNewLine (false);
    return true;
}

bool API_Print (const char* text) { return API_PrintText (decodeStart (text)); }
bool API_PrintW (const wchar_t* text) { return API_PrintText (text); }

double API_GetParam (const char* name) { return isUp() ? parameters().GetIndexedValue (std::string (name), isMetric(), true) : noNumber; }
double API_GetParamW (const wchar_t* name) { return API_GetParam (wideToUtf8 (name).c_str()); }
bool API_SetParam (const char* name, double value)
{
    return isUp() && parameters().SetIndexedValue (std::string (name), isMetric(), true, -1, true, value) &&
           (std::isnan (value) || ! std::isnan (API_GetParam (name))); // there may be no such tool
}
bool API_SetParamW (const wchar_t* name, double value) { return API_SetParam (wideToUtf8 (name).c_str(), value); }

double API_Evaluate (const char* text)
{
    if (! isUp())
        return 0.0;
    if (juce::CharPointer_UTF8 (text).findEndOfWhitespace().isEmpty())
        return noNumber;
    double result = noNumber;
    return Globals().evaluator->Evaluate (std::string (text), result) ? result : noNumber;
}

double API_EvaluateW (const wchar_t* text) { return API_Evaluate (wideToUtf8 (text).c_str()); }
