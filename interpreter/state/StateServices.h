#pragma once

#include "core/Position.h"

#include <string>

struct SettingsStruct;

namespace Interpreter
{

class MachineStateProviderCls;
struct ProgramSummary;

/**
    What the system parameters read of the application around the interpreter; the defaults stand for "not there".

    Any thread may call, also one that holds a modal state's lock: implementations answer at once, from values that the
    message thread has left for them, and never wait for a window.
*/
class StateServices
{
public:
    struct EngineValues
    {
        int usedCommands = 0, freeCommands = 0, unreadCommands = 0; // of the engine's command queue
        int commandLevel = 0;
        int lineNumber = -1;
    };

    struct PendantValues
    {
        int mode = 0, axis = 0, key = 0, delta = 0, value = 0, axisNumber = 0;
        double velocity = 0.0;
    };

    struct WindowValues
    {
        bool ready = false; // without it the others don't count
        double progress = 0.0, timeToEnd = 0.0;
        int loop = 0, loopCount = 0;
        int width = 0, height = 0;
        int selectedLine = -1; // of the program listing
        POSITION selectedPosition = POSITION::Invalid();
        POSITION fromLineEnd = POSITION::Invalid(); // the way from the line's end to there; invalid: nothing may go there
    };

    /** X to W and the rotation, as the coordinates dialog left them. */
    struct CoordValues
    {
        double value[10] = {};
        bool given[10] = {};
    };

    virtual SettingsStruct& GetSettings() = 0;

    /** The application's one machine state. */
    virtual MachineStateProviderCls* GetMachineState() { return nullptr; }
    virtual POSITION GetMachineWorkPosition() { return POSITION::Invalid(); }
    virtual POSITION GetDistanceToGo() { return POSITION(); }
    virtual PendantValues GetPendantValues() { return {}; }
    virtual EngineValues GetEngineValues() { return {}; }
    /** An integer that programs and the controller's answers share. */
    virtual int GetReturnParameter() { return 0; }
    virtual void SetReturnParameter (int /*value*/) {}
    /** A new number of motor steps per millimetre or degree, to be kept in a StepsPerUnitChanges while the machine runs. */
    virtual void SetStepsPerUnit (int /*axis*/, double /*value*/) {}

    /** Of the loaded program; false when there is none. */
    virtual bool GetProgramSummary (ProgramSummary& /*summary*/, double& /*size*/, int& /*lineCount*/) { return false; }
    virtual int GetPointCount() { return 0; }
    virtual POSITION GetPoint (int /*index*/) { return POSITION::Invalid(); }

    virtual WindowValues GetWindowValues() { return {}; }
    virtual CoordValues GetCoordValues() { return {}; }
    /** The tool that a tool command hands to its macro. */
    virtual int GetToolNumber() { return 0; }

    /** UTF-8. Something that the operator must know now, such as offsets that could not be saved. */
    virtual void TellOperator (const std::string& /*text*/) {}

protected:
    ~StateServices() = default;
};

} // namespace Interpreter
