#pragma once

#include "core/Position.h"
#include "core/Vector.h"
#include "machine/MotionCmd.h"

#include <functional>

namespace Interpreter
{

/** Receives every machine action of a program. */
class InterpreterCmdCls
{
public:
    virtual ~InterpreterCmdCls() = default;
    /** Nonzero: taken (the record dies, so copy it). 0: busy, the same record is offered again. */
    virtual int Command (MotionCmd::Data* record) = 0;
    /** Sends a switch (motors, hard limits, overrides, pause) straight to the machine: the run has ended before its turn. */
    virtual void CommandAtOnce (const MotionCmd::Data& /*record*/) {}
    /**
        Runs `read`, which reads a program's files, on any thread; it must own everything that it uses. False: the run has ended
        before.
    */
    virtual bool ReadFiles (const std::function<void()>& read)
    {
        read();
        return true;
    }
};

enum MoveKind
{
    MoveKindRapid = 2,
    MoveKindFeed = 3,
    MoveKindArc = 4,
    MoveKindSpindle = 5, // spindle-synchronised
    MoveKindArrow = 6
};

/** Receives the tool path of a program as a stream of end points in machine coordinates. */
class InterpreterPosCls
{
public:
    virtual ~InterpreterPosCls() = default;
    virtual void Reset() {}
    virtual void Begin (int /*lineCount*/, const POSITION& /*start*/) {}
    virtual void End (int /*status*/) {}
    /** False when the point could not be taken; the program goes on. */
    virtual bool Move (int line, const POSITION& end, int kind, int moveNumber, const char* axisGiven, int colour) = 0;
    /** handled set: the whole arc is drawn. Left clear: it comes as pieces through Move. */
    virtual bool Arc (int /*line*/, const POSITION& /*start*/, const POSITION& /*end*/, const VECTOR& /*centre*/,
                      const VECTOR& /*helix*/, double /*sweep*/, double /*radius*/, double /*tolerance*/,
                      const VECTOR& /*normal*/, int /*moveNumber*/, const char* /*axisGiven*/, int /*colour*/, bool* handled)
    {
        *handled = false;
        return true;
    }
};

} // namespace Interpreter
