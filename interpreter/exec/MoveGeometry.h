#pragma once

#include "machine/MotionCmd.h"

struct SettingsStruct;

namespace Interpreter
{

class MachineStateProviderCls;

/** The spindle speed that synchronised moves follow, from the source that the settings name; 0 without a machine. */
double GetMeasuredSpindleSpeed (const SettingsStruct& settings, MachineStateProviderCls* machine);

/** The axis group whose length is the length of the path: the longest, but coordinated ones first. */
int FindPathGroup (const bool* coordinated, const double* lengths);
double GetPathLength (const MotionCmd::MoveData& move, const SettingsStruct& settings);

/**
    Completes a move whose start, end and arc are final: lengths, directions, shares of the axes and the path speed. Once for
    each record: it replaces speed modes by what they mean. Other records stay as they are.
*/
void CalcMoveGeometry (MotionCmd::Data& record, const SettingsStruct& settings, MachineStateProviderCls* machine);

} // namespace Interpreter
