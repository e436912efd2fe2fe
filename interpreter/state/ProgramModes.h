#pragma once

struct ModalValues;

// Which of a program's modes belong together.
namespace Interpreter
{

class MachineStateProviderCls;

/** Gives the caller's modes back at the end of a subprogram (M73). Modes that differ from `since` were set later, and stay. */
void takeCallerModes (ModalValues& values, const ModalValues& caller, const ModalValues& since);
/** Spindle and coolant, as the operator or an emergency stop may have switched them. */
void takeSwitches (ModalValues& values, MachineStateProviderCls& machine);
/** G97: the spindle goes on with the speed that it has. */
void endSurfaceSpeed (ModalValues& values);
/** What no run leaves to the next one: a compensation, and a probe, an arc or a cycle that would go on with its first words. */
void endRunModes (ModalValues& values);

inline constexpr const char* unknownToolText =
    "A tool change was cut short. Choose the tool that is in the spindle: menu Machine, Tools, Select. "
    "If it is empty, type M61 Q0.";
inline constexpr const char* unmeasuredToolText =
    "The length of the tool in the spindle is not known. Measure it: menu Machine, Tools, Measure Current Tool.";

} // namespace Interpreter
