#include "interpreter/state/TransformStep.h"

namespace Interpreter
{

using Guard = std::lock_guard<StateLock>;

template <POSITION (TransformCls::*Way) (const POSITION&) const>
static POSITION takeStep (const ModalStateCls& state, const POSITION& machine)
{
    const Guard guard (state.lock);
    if (! state.transformOn || ! state.transform.IsActive())
        return machine;
    const VECTOR tool = toolOnMachine (state).GetXYZ();
    const POSITION cut = machine.WithXYZ (machine.GetXYZ() - tool);
    return machine.WithXYZ ((state.transform.*Way) (cut).GetXYZ() + tool);
}

POSITION applyTransform (const ModalStateCls& state, const POSITION& machine)
{
    return takeStep<&TransformCls::Apply> (state, machine);
}

POSITION undoTransform (const ModalStateCls& state, const POSITION& machine)
{
    return takeStep<&TransformCls::ApplyInverse> (state, machine);
}

POSITION toolOnMachine (const ModalStateCls& state)
{
    const Guard guard (state.lock);
    return state.toolOffsetOn ? state.toolOffset.ValidOrZero() : POSITION();
}

double warpAt (const ModalStateCls& state, const POSITION& machine)
{
    const Guard guard (state.lock);
    double height = 0.0;
    return state.warpOn && state.warpPoints.GetZOffset (machine.GetXYZ(), height) ? height : 0.0;
}

} // namespace Interpreter
