#pragma once

class ControllerServices;

/** The speed at which the spindle turns for a programmed one, with the operator's override. */
double getOverriddenSpindleSpeed (ControllerServices& services, double speed);

/** How a controller tells the spindle its speed. */
struct SpindleSignal
{
    double speed = 0.0;     // rpm, within the spindle's range and with the operator's override
    double fraction = 0.0;  // of that range, 0 to 1
    double frequency = 0.0; // Hz
    double duty = 0.0;      // percent
};

SpindleSignal calcSpindleSignal (ControllerServices& services, bool on, double speed);
