#include "machine/MotionCmd.h"

#include <algorithm>
#include <cstring>
#include <type_traits>

namespace MotionCmd
{

static_assert (std::is_trivial_v<Record>, "records are cleared and copied as plain memory");

const double Data::zeroVector[9] = {};

Data::Data (Type newType, int32_t newLine)
{
    Clear();
    type = newType;
    line = newLine;
}

Data& Data::operator= (const Data& other)
{
    if (this != &other)
    {
        Record::operator= (other);
        values = other.values;
        callerValues = other.callerValues;
        DestroyChildren();
    }
    return *this;
}

void Data::Clear()
{
    std::memset (static_cast<Record*> (this), 0, sizeof (Record));
    line = -1;
    id = -1;
}

void Data::Init()
{
    Clear();
    values.reset();
    callerValues.reset();
    DestroyChildren();
}

bool Data::IsImmediate() const
{
    switch (type)
    {
        case Spindle: return spindle.immediate != 0;
        case SpindleCmd: return spindleCmd.immediate != 0;
        case CoolantMist:
        case CoolantFlood:
        case MotorsEnable:
        case LimitsHardEnable:
        case LimitsSoftEnable: return onOff.immediate != 0;
        case Output: return output.immediate != 0;
        case OutputPWM: return outputPWM.immediate != 0;
        default: return false;
    }
}

bool Data::NeedsStop (bool pauseOptionalEnabled) const
{
    switch (type)
    {
        case Begin:
        case End:
        case Probe:
        case Jog:
        case Delay:
        case SetPosition:
        case MotorsEnable:
        case LimitsHardEnable:
        case LimitsSoftEnable:
        case WaitForInput:
        case MotionMode:
        case Option:
        case Synchronize: return true;
        case Pause: return pause.optional == 0 || pauseOptionalEnabled;
        case ExtOut:
        case Serial:
        case I2C: return bus.replyCount != 0 || needsStop != 0;
        case Comment:
        {
            const int kind = comment.commentKind;
            return kind == CommentMessage || kind == CommentClearParameters ||
                   (kind >= CommentClearPoints && kind <= CommentDialog) || needsStop != 0;
        }
        default: return needsStop != 0;
    }
}

const double* Data::GetEndPosition() const
{
    if (type == Begin)
        return begin.startPosition;
    return IsMove() ? move.endPosition : zeroVector;
}

double Data::GetMaxGroupDistance() const
{
    double longest = 0.0;
    if (IsMove())
        for (int g = 0; g < 3; ++g)
            longest = std::max (longest, move.groupLength[g] + move.startCorr.length[g] + move.endCorr.length[g]);
    return longest;
}

Data* Data::AddChild()
{
    children.push_back (std::make_unique<Data>());
    return children.back().get();
}

Data* Data::GetChild (int n) const
{
    return n >= 0 && n < GetChildCount() ? children[(size_t) n].get() : nullptr;
}

void Data::RemoveFirstChild()
{
    if (! children.empty())
        children.erase (children.begin());
}

void Data::RemoveLastChild()
{
    if (! children.empty())
        children.pop_back();
}

} // namespace MotionCmd

const char* MotionCmdTypeName (int type)
{
    static const char* const names[] = {"Begin",
                                        "End",
                                        "MoveTraverse",
                                        "MoveLine",
                                        "MoveArc",
                                        "Probe",
                                        "Jog",
                                        "Delay",
                                        "SetPosition",
                                        "Pause",
                                        "Spindle",
                                        "SpindleCmd",
                                        "CoolantMist",
                                        "CoolantFlood",
                                        "MotorsEnable",
                                        "LimitsHardEnable",
                                        "LimitsSoftEnable",
                                        "Output",
                                        "OutputPWM",
                                        "ExtOut",
                                        "Serial",
                                        "I2C",
                                        "WaitForInput",
                                        "MotionMode",
                                        "Option",
                                        "Synchronize",
                                        "ProbeTrigger",
                                        "THCTrigger",
                                        "Comment"};
    static_assert (std::size (names) == MotionCmd::Comment);
    return type >= 1 && type <= (int) std::size (names) ? names[type - 1] : "Unknown";
}
