#pragma once

#include "core/NamedValues.h"

#include <string>

namespace Interpreter
{

/** Who may write a system parameter. */
enum class ParameterWrite
{
    No,
    Yes,    // the modal state and its tool table
    Machine // settings of the machine: only when the caller's flag allows it
};

/** How a written value is brought into range. What is not finite never reaches a setting. */
enum class WriteRule
{
    None,
    Raw,
    Clamp,            // low to high
    Switch,           // 1 from 0.000001 on
    IntegerOrDefault, // the default outside low to high, else rounded
    IntegerClamp,
    Code,             // a G code number, looked up in the parameter's list
    Special           // see the parameter's setter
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
};

constexpr int lastParameterNumber = 796;
constexpr int parameterCount = 794;

/** All system parameters, ascending by number. */
extern const SystemParameter systemParameters[parameterCount];

/** Null for a number without a name. */
const SystemParameter* findSystemParameter (int number);
/** By its lower-case name. */
const SystemParameter* findSystemParameter (const std::string& name);

} // namespace Interpreter
