#pragma once

#include "interpreter/state/ModalState.h"

namespace Interpreter
{

/**
    The way from a program's words to the place on the machine where the tool cuts:

      scale -> turn XYZ, turn UVW in the plane -> + work and axis offset -> turn about Z -> + coordinate system

    Offsets and the turn about Z are copies: others can be tried here before they are written. What is not set counts as 0, a
    scale factor as 1.
*/
class WorkFrame
{
public:
    explicit WorkFrame (const ModalStateCls& modalState);

    POSITION ToPlace (const POSITION& work) const;
    POSITION ToWork (const POSITION& place) const;
    /** Scaled and turned in the plane, without any offset. */
    POSITION Shape (const POSITION& work) const;

    POSITION offset; // work and axis offset
    POSITION coordSysOffset;
    double coordSysRotation;

private:
    void Turn (POSITION& p, double direction) const;

    const ModalStateCls& state;
    POSITION centre;
    POSITION factors;
};

/**
    What an offset takes over when a place gets another reading: the way between both, on the named axes and on those that turn
    with them. The others are unset.
*/
POSITION offsetChange (const POSITION& from, const POSITION& to, const POSITION& named);

} // namespace Interpreter
