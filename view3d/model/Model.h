#pragma once

#include "core/Position.h"

namespace Obj3d
{

/** The machine itself, as the profile describes it. */
class RootCls
{
public:
    POSITION world;           // not 0: the machine moves the workpiece along this axis, not the tool
    POSITION machinePosition; // to draw it at
};

} // namespace Obj3d
