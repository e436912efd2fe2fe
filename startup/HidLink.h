#pragma once

#include "devices/hid/HidServices.h"
#include "ui/mainwindow/PendantKeys.h"

class MyGlobalsCls;

// What pendants and other HID devices need of the application.
class HidLink : public HidServices
{
public:
    explicit HidLink (MyGlobalsCls& globals) : globals (globals) {}
    void EndKeys() { keys.End(); }

    SettingsStruct& GetSettings() override;
    MachineStateCls& GetMachine() override;
    JogDeviceCls& GetJog() override;
    Kestrovan::ExpressionUtils::Evaluator& GetEvaluator() override;
    juce::File GetProfileFolder() override;
    void PrintLine (const juce::String& text) override;
    void SetStatusText (const juce::String& text) override;
    void LoadPendantKeys() override;
    void PressPendantKey (int keyWord, bool late) override { keys.Press (keyWord, late); }
    void ChangeOverride (Override which, double by) override;
    void ResetOverride (Override which) override;

private:
    MyGlobalsCls& globals;
    PendantKeys keys;
};
