#pragma once

#include "interpreter/state/StateServices.h"
#include "interpreter/state/StepsPerUnit.h"
#include "machine/MachineStatus.h"
#include "settings/Settings.h"
#include "testsupport/StubMachine.h"

// The application as a modal state sees it, without one.
class StateTestServices : public Interpreter::StateServices
{
public:
    SettingsStruct& GetSettings() override { return settings; }
    Interpreter::MachineStateProviderCls* GetMachineState() override { return &machine; }
    POSITION GetMachineWorkPosition() override { return machine.motorPosition; }
    POSITION GetDistanceToGo() override { return toGo; }
    WindowValues GetWindowValues() override { return window; }
    int GetReturnParameter() override { return returnParameter; }
    void SetReturnParameter (int value) override { returnParameter = value; }
    POSITION GetPoint (int) override { return POSITION(); }
    void TellOperator (const std::string& text) override { told += text + "\n"; }

    SettingsStruct settings;
    StubMachine machine;
    POSITION toGo;
    WindowValues window;
    int returnParameter = 0;
    std::string told;
};
