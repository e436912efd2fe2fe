#pragma once

#include "devices/drivers/ControllerSim.h"

#include <functional>
#include <vector>

// A simulated machine with something to touch: a surface, a tool sensor, limit switches. They keep their place when a program
// gives the machine another position (as homing does). Set it up before it is opened.
class SimMachine : public ControllerSim
{
public:
    explicit SimMachine (ControllerServices& controllerServices) : ControllerSim (controllerServices) {}
    ~SimMachine() override { Close(); }

    // The tip touches everything at or below this height.
    void SetSurface (double z);
    // The same inside a circle.
    void SetToolSensor (double x, double y, double radius, double z);
    // Any other workpiece: true where the tip would be inside it.
    void AddObstacle (std::function<bool (const POSITION& tip)> contains) { obstacles.push_back (std::move (contains)); }
    // direction 1 or -1: active from the position on in that direction. pin counts from 1.
    void AddLimitSwitch (int axis, int direction, double position, int pin);

protected:
    int CheckContact (const POSITION& units, int flags) override;
    void PositionDeclared (int axis, double oldUnits, double newUnits) override;

private:
    struct LimitSwitch
    {
        int axis;
        int direction;
        double position;
        int pin;
    };

    std::vector<std::function<bool (const POSITION&)>> obstacles;
    std::vector<LimitSwitch> switches;
    POSITION origin; // where the machine's zero lies
    POSITION lastPlace;
};
