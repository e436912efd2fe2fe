#pragma once

#include <array>
#include <mutex>

struct MachineStatusStruct;
struct SettingsStruct;

namespace Interpreter
{

/**
    New numbers of motor steps per unit. A position is steps divided by that number, so the axis would jump if it changed
    while the machine runs: the values wait here until the machine is idle.
*/
class StepsPerUnitChanges
{
public:
    StepsPerUnitChanges();

    void Set (int axis, double value);
    /**
        To be called while the machine is idle: after Set and at the end of each run. The motors stay where they are, so their
        positions change. False when there was nothing to store.
    */
    bool Store (SettingsStruct& settings, MachineStatusStruct& status);

private:
    std::mutex mutex;             // guards values
    std::array<double, 9> values; // NaN: unchanged
};

} // namespace Interpreter
