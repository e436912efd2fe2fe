#pragma once

#include "devices/drivers/DeviceEvents.h"
#include "devices/drivers/IOGroups.h"
#include "devices/pokeys/PkDevice.h"

/**
    PoKeys devices, on USB or the network: their inputs and outputs, no motion. A request that fails closes the driver.
    Only tests make one: for a PoKeys device, BuildController makes the simulator.
*/
class ControllerPoLabs : public ControllerWithIO
{
public:
    ~ControllerPoLabs() override;

    bool Open() override;
    void Close() override;
    bool Poll (int minIntervalMs) override;
    bool IsOpen() override { return device != nullptr; }

    juce::WaitableEvent* GetEvent (int key) override { return events.Get (key); }
    juce::WaitableEvent* CreateEvent (int key) override { return events.Create (key); }

    bool Configure() override;

protected:
    ControllerPoLabs (ControllerServices& controllerServices, PkType model, IOGroupList groups, int deviceSerial);

    /** What the state panel needs to know of the model. */
    virtual void ReportCounts() = 0;
    virtual bool ConfigurePins() = 0;
    /** Asks for all that ReportPins needs. */
    virtual int ReadPins() = 0;
    virtual void ReportPins() = 0;

    /** Ends every request: the new state goes to the machine's status, or the driver closes. */
    bool Finish (int result);
    /** Pins as they are numbered on the device, from 1. */
    PkPin& Pin (size_t number) { return device->pins[number - 1]; }
    bool IsLow (size_t number) { return Pin (number).inputValue == 0; }

    std::unique_ptr<PkDevice> device;

private:
    bool ReadStatus();
    void ProcessStatus();
    void ReadAxisConfig();

    const PkType type;
    const int deviceSerial;
    double lastStatusTime = 0.0; // ms
    DeviceEvents events;
};

class ControllerPoLabs57CNC : public ControllerPoLabs
{
public:
    ControllerPoLabs57CNC (ControllerServices& services, int serial);

    bool CmdSpindle (int, int, int, bool, float) override { return IsOpen(); }
    bool CmdSpindleCmd (int, int, int, bool, float) override { return IsOpen(); }
    bool CmdMist (int sourceIndex, int line, bool on, bool immediate) override;
    bool CmdFlood (int sourceIndex, int line, bool on, bool immediate) override;
    bool CmdOutput (int sourceIndex, int line, int pin, int value, bool immediate) override;
    bool CmdOutputPWM (int sourceIndex, int line, int channel, bool immediate, double frequency, double duty) override;

private:
    void ReportCounts() override;
    bool ConfigurePins() override;
    int ReadPins() override;
    void ReportPins() override;
    bool SetCoolant (int pin, bool on);
    bool SetDuty (int output, double fraction);
};

class ControllerPoLabs57CNCdb25 : public ControllerPoLabs
{
public:
    ControllerPoLabs57CNCdb25 (ControllerServices& services, int serial);

    bool CmdOutput (int sourceIndex, int line, int pin, int value, bool immediate) override;

private:
    void ReportCounts() override;
    bool ConfigurePins() override;
    int ReadPins() override;
    void ReportPins() override;
};
