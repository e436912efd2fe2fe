/*
 * Converts coordinates between work and machine, and lengths between millimetres and the unit in
 * use, and sets a variable by its name. Two unit settings are kept apart: that of the program and
 * that of the display. ConvertAxis follows the display's.
 */
#include "expr/Functions.h"

#include "core/Axis.h"
#include "core/Position.h"
#include "core/Units.h"

namespace Kestrovan
{
namespace ExpressionUtils
{

namespace
{

using Conversion = POSITION (ExprServices::*) (const POSITION&);

/** The other axes keep the machine's present values, because offsets and rotations couple axes. */
double ConvertAxis (const FunctionCall& call, POSITION position, Conversion convert)
{
    const int axis = call.Integer (1);
    if (axis < 0 || axis >= axisCount)
        return std::numeric_limits<double>::quiet_NaN();

    // The services work in millimetres, so an inch value is scaled on the way in and back on the
    // way out. Rotary axes keep factor 1, since degrees have no inch form.
    const double factor = call.services.IsDisplayInch() && isLinearAxis (axis) ? mmPerInch : 1.0;
    position.values[axis] = call.Number (0) * factor;
    return (call.services.*convert) (position).values[axis] / factor;
}
}

double FnToMachine (FunctionCall& call)
{
    // The number given is a work coordinate, so the other axes must be filled from the work
    // position; FnToWork starts from the machine position for the same reason.
    return ConvertAxis (call, call.services.GetWorkPosition(), &ExprServices::ToMachine);
}

double FnToWork (FunctionCall& call)
{
    return ConvertAxis (call, call.services.GetMachinePosition(), &ExprServices::ToWork);
}

double FnMmToUnit (FunctionCall& call)
{
    return call.services.IsProgramInch() ? call.Number (0) / mmPerInch : call.Number (0);
}

double FnUnitToMm (FunctionCall& call)
{
    return call.services.IsProgramInch() ? call.Number (0) * mmPerInch : call.Number (0);
}

double FnMmToSetUnit (FunctionCall& call)
{
    return call.services.IsDisplayInch() ? call.Number (0) / mmPerInch : call.Number (0);
}

double FnSetUnitToMm (FunctionCall& call)
{
    return call.services.IsDisplayInch() ? call.Number (0) * mmPerInch : call.Number (0);
}

double FnSetParam (FunctionCall& call)
{
    call.scope.Assign (call.Text (0), call.Number (1));
    return call.Number (1);
}

} // namespace ExpressionUtils
} // namespace Kestrovan
