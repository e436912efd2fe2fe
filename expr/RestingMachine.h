#pragma once

#include "expr/Scope.h"

namespace Kestrovan
{
namespace ExpressionUtils
{

/** What a text would ask for if the axes rested. One that asks for a jog only then has not let go because they move now. */
inline Look atRest (Look look)
{
    for (const char* name : {"_hw_idle", "_hw_stop", "_hw_buffempty"})
        look.Set (name, 1.0);
    for (const char* name : {"_hw_isjog", "_hw_speed", "_hw_accel"})
        look.Set (name, 0.0);
    return look;
}

} // namespace ExpressionUtils
} // namespace Kestrovan
