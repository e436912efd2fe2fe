#pragma once

#include "machine/Controller.h"

#include <vector>

/** A group of inputs or outputs as the state panel shows it. */
struct IOGroup
{
    enum Source
    {
        State,
        Outputs,
        OutputsAndPwm, // all that the model has, one after the other
        Pwm,
        Inputs,
        Limits,
        Jog,
        Ctrl,
        Aux,
        Ext1In,
        Ext2In,
        Ext1Out,
        Ext2Out
    };

    const char* title;
    const char* cells; // by name: "." small gap, "_" wide gap, "/" row break, "=" before a value cell
    Source source;
    uint32_t bits = 0; // those of the source's word that have a cell
};

/** The groups of a controller, read without any lock: constants, settings and the machine's status only. */
using IOGroupList = std::vector<IOGroup>;

/** Every input and output there is. */
IOGroupList allIOGroups (const char* title);

bool getIONames (const IOGroupList& groups, int group, IONameTable* table);
int getIOValues (const IOGroupList& groups, ControllerServices& services, int groupId, int32_t* values, int32_t* scales);

/** What all drivers have in common. */
class ControllerWithIO : public ControllerCls
{
public:
    int GetIOGroupCount() override { return (int) ioGroups.size(); }
    bool GetIONames (int group, IONameTable* table) override { return getIONames (ioGroups, group, table); }
    int GetIOValues (int groupId, int32_t* values, int32_t* scales) override
    {
        return getIOValues (ioGroups, services, groupId, values, scales);
    }

protected:
    ControllerWithIO (ControllerServices& controllerServices, IOGroupList groups)
        : services (controllerServices), ioGroups (std::move (groups))
    {
    }

    /** Kind, versions and numbers of inputs and outputs, for the machine's status. */
    void TellModel();

    ControllerServices& services;

private:
    const IOGroupList ioGroups;
};

constexpr const char* stateCells = "ER _ AL MT . LM SL TH _ ES";
constexpr const char* pwmCells = "=PWM1 =PWM2 . =PWM6";
constexpr const char* eightCells = "1 2 3 4 . 5 6 7 8";
constexpr const char* jogCells = "1 2 3 4 . 5 6 7 8 . A2 A1 S . =POT";
constexpr const char* extCells =
    "1 2 3 4 . 5 6 7 8 / 9 10 11 12 . 13 14 15 16 / 17 18 19 20 . 21 22 23 24 / 25 26 27 28 . 29 30 31 32";
constexpr uint32_t extBits = 0xFFFFFFFF;
