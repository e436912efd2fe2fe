/*
 * Lets a simulated machine touch things. Obstacles and switches stand at places of the machine,
 * which are the program's units plus origin; CheckContact compares them with each new position,
 * sets the input and limit words and tells whether the move must end.
 */
#include "testsupport/SimMachine.h"

#include "machine/RunState.h"
#include "settings/Settings.h"

void SimMachine::SetSurface (double z)
{
    AddObstacle ([z] (const POSITION& tip) { return tip.Z <= z; });
}

void SimMachine::SetToolSensor (double x, double y, double radius, double z)
{
    AddObstacle ([=] (const POSITION& tip) { return tip.Z <= z && std::hypot (tip.X - x, tip.Y - y) <= radius; });
}

void SimMachine::AddLimitSwitch (int axis, int direction, double position, int pin)
{
    switches.push_back ({axis, direction, position, pin});
}

int SimMachine::CheckContact (const POSITION& units, int flags)
{
    const POSITION place = units + origin;

    limitWord = 0;
    bool reached = false; // by an axis that moves
    // A switch at 100 with direction 1 stays active on the way from 102 to 101, but isn't reached,
    // so an axis can leave it.
    for (const auto& s : switches)
        if ((place.values[s.axis] - s.position) * s.direction >= 0.0)
        {
            limitWord |= 1u << (s.pin - 1);
            reached = reached || (place.values[s.axis] - lastPlace.values[s.axis]) * s.direction > 0.0;
        }
    lastPlace = place;

    bool touches = false;
    for (const auto& contains : obstacles)
        touches = touches || contains (place);
    const int probePin = services.GetSettings().probePin[0];
    inputWord = touches && probePin > 0 ? 1u << (probePin - 1) : 0;

    if ((flags & MoveToContact) == 0)
        return 0;
    switch (flags & ~MoveToContact)
    {
        case 1: return reached ? RunStateCls::EventOther : 0;
        case 2:
        case 3: return touches ? RunStateCls::EventProbe : 0;
        // The remaining modes move away from contact and end once nothing is touched.
        default: return touches ? 0 : RunStateCls::EventProbe;
    }
}

void SimMachine::PositionDeclared (int axis, double oldUnits, double newUnits)
{
    // Keeps the place unchanged: if 10 is declared to be 0, origin grows by 10.
    origin.values[axis] += oldUnits - newUnits;
}
