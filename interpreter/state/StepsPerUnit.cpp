#include "interpreter/state/StepsPerUnit.h"

#include "machine/MachineStatus.h"
#include "settings/Settings.h"

namespace Interpreter
{

StepsPerUnitChanges::StepsPerUnitChanges()
{
    values.fill (std::numeric_limits<double>::quiet_NaN());
}

void StepsPerUnitChanges::Set (int axis, double value)
{
    const std::lock_guard<std::mutex> guard (mutex);
    if (axis >= 0 && axis < (int) values.size())
        values[(size_t) axis] = value;
}

bool StepsPerUnitChanges::Store (SettingsStruct& settings, MachineStatusStruct& status)
{
    const std::lock_guard<std::mutex> guard (mutex);
    bool changed = false;
    for (size_t axis = 0; axis < values.size(); ++axis)
    {
        double& value = values[axis];
        if (! std::isfinite (value))
            continue;
        writeLive (settings.motorStepsPerUnit[axis], value);
        status.motorPosition[axis] = status.motorSteps[axis] / value;
        value = std::numeric_limits<double>::quiet_NaN();
        changed = true;
    }
    if (changed)
        settings.UpdateDerived();
    return changed;
}

} // namespace Interpreter
