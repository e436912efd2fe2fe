#include "core/Live.h"
#include "interpreter/state/ModalState.h"
#include "interpreter/state/SystemParameters.h"
#include "settings/Settings.h"

// The state as the provider of its named values: names that begin with an underscore.

namespace Interpreter
{

void ModalStateCls::RegisterSystemParameters()
{
    BindNamedValues();
    for (const SystemParameter& parameter : systemParameters)
        namedValues.Register (parameter.name, parameter.number, parameter.unitKind);

    // What a program start and a subroutine call set
    for (const char* name : {"_start_firstline", "_start_lastline", "_start_loops"})
        namedValues.SetValue (std::string (name), true, true, -1, true, 0.0);
    namedValues.SetValue (std::string ("_return"), true, true, -1, true, notSet);
}

double ModalStateCls::GetValue (int index, int axis)
{
    const SystemParameter* parameter = findSystemParameter (index);
    return parameter != nullptr ? parameter->target->read (*this, axis) : notSet;
}

bool ModalStateCls::SetValue (int index, int axis, bool flag, double value)
{
    const SystemParameter* parameter = findSystemParameter (index);
    if (parameter == nullptr || parameter->write == ParameterWrite::No)
        return false;
    // A setting that is not finite would reach motors and the settings file.
    if (parameter->write == ParameterWrite::Machine && ! (flag && std::isfinite (value)))
        return true;
    if (! applyWriteRule (*parameter, value))
        return true;
    const bool stored = parameter->target->store (*this, axis, value);
    if (parameter->write == ParameterWrite::Yes)
        MachineToWork(); // it may be an offset
    return stored;
}

bool ModalStateCls::HasSymbol (const std::string& name)
{
    return name.size() >= 2 && name[0] == '_';
}

bool ModalStateCls::GetSymbol (const std::string& name, double& value)
{
    value = namedValues.GetIndexedValue (name, readLive (GetSettings().units) == 0, true);
    return std::isfinite (value);
}

bool ModalStateCls::SetSymbol (const std::string& name, double value)
{
    return HasSymbol (name) && namedValues.SetIndexedValue (name, readLive (GetSettings().units) == 0, true, -1, true, value);
}

bool ModalStateCls::SetSymbolDry (const std::string& name, double value)
{
    return HasSymbol (name) && namedValues.SetIndexedValue (name, readLive (GetSettings().units) == 0, true, -1, false, value);
}

} // namespace Interpreter
