#include "devices/drivers/ControllerKestrovan.h"

// The models differ in what is wired to their terminals.

static IOGroupList dovranGroups()
{
    return {
        {"Dovran", stateCells, IOGroup::State},
        {"Output", "1 2 . 6", IOGroup::Outputs, 0x23},
        {"PWM", pwmCells, IOGroup::Pwm},
        {"Input", "1 2 3 4", IOGroup::Inputs, 0xF},
        {"Limit", "1 2 3 4", IOGroup::Limits, 0xF},
        {"Jog", jogCells, IOGroup::Jog, 0x7FF},
        {"Ctrl", "E _ I A B", IOGroup::Ctrl, 0x381},
        {"Ext1 In", extCells, IOGroup::Ext1In, extBits},
        {"Ext2 In", extCells, IOGroup::Ext2In, extBits},
        {"Ext1 Out", extCells, IOGroup::Ext1Out, extBits},
        {"Ext2 Out", extCells, IOGroup::Ext2Out, extBits},
    };
}

static IOGroupList smallGroups (const char* title)
{
    return {
        {title, stateCells, IOGroup::State},
        {"Output", "1 2 . 6", IOGroup::Outputs, 0x23},
        {"PWM", pwmCells, IOGroup::Pwm},
        {"Input", "1 2", IOGroup::Inputs, 0x3},
        {"Limit", "1 2 3 4", IOGroup::Limits, 0xF},
        {"Ctrl", "E _ I", IOGroup::Ctrl, 0x81},
    };
}

static IOGroupList fuscaGroups()
{
    auto groups = smallGroups ("Fusca");
    groups.push_back ({"Ext1 In", extCells, IOGroup::Ext1In, extBits});
    groups.push_back ({"Ext2 In", extCells, IOGroup::Ext2In, extBits});
    return groups;
}

ControllerKestrovan_Cirran::ControllerKestrovan_Cirran (ControllerServices& s, int serial, int address, int port)
    : ControllerKestrovan (s, allIOGroups ("Cirra"), serial, address, port)
{
}

ControllerKestrovan_Dovran::ControllerKestrovan_Dovran (ControllerServices& s, int serial)
    : ControllerKestrovan (s, dovranGroups(), serial, 0, 0)
{
}

ControllerKestrovan_Elma::ControllerKestrovan_Elma (ControllerServices& s, int serial)
    : ControllerKestrovan (s, smallGroups ("Elma"), serial, 0, 0)
{
}

ControllerKestrovan_Fusca::ControllerKestrovan_Fusca (ControllerServices& s, int serial)
    : ControllerKestrovan (s, fuscaGroups(), serial, 0, 0)
{
}
