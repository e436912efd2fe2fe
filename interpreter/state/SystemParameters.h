#pragma once

#include "core/NamedValues.h"

namespace Interpreter
{

class ModalStateCls;

/** Who may write a system parameter. */
enum class ParameterWrite
{
    No,
    Yes,    // the modal state and its tool table
    Machine // settings of the machine: only when the caller's flag allows it, and only finite values
};

/** How a written value is brought into range before it is stored. */
enum class WriteRule
{
    None,             // read-only
    Raw,              // as it is; the target may still refuse or translate it
    Clamp,            // low to high; what is not a number passes
    Switch,           // 1 from the magnitude `low` on, else 0
    IntegerOrDefault, // outside low to high the default, else rounded
    IntegerClamp,     // low to high, rounded
    IntegerInRange,   // rounded; from `low` on and below `high`, else nothing is written
    Code              // a G code number out of the target's list, else nothing is written
};

/** Where a parameter's value comes from and goes to, in millimetres and degrees. */
struct ParameterTarget
{
    /** The element is the axis or number that the caller gave after the name, -1 for none. */
    double (*read) (ModalStateCls& state, int element);
    /** False: refused. Null: read-only. */
    bool (*store) (ModalStateCls& state, int element, double value);
};

struct SystemParameter
{
    const char* name;
    int number; // 1 to 796
    Kestrovan::NameValueCls::UnitKind unitKind;
    ParameterWrite write;
    WriteRule rule;
    double low;
    double high;
    double defaultValue;
    const ParameterTarget* target;
};

constexpr int parameterCount = 794;

/** All system parameters, ascending by number. */
extern const SystemParameter systemParameters[parameterCount];

/** Null for a number without a name. */
const SystemParameter* findSystemParameter (int number);

/** Brings a value into the parameter's range; false when it changes nothing. */
bool applyWriteRule (const SystemParameter& parameter, double& value);

} // namespace Interpreter
