#pragma once

namespace Interpreter
{

// Modal groups: two codes of one group can't stand in one line.
enum GCodeGroup
{
    GroupNonModal,
    GroupMotion,
    GroupUnits,
    GroupPlane,
    GroupDistance,
    GroupArcCentre,
    GroupRotaryDistance,
    GroupPolar,
    GroupCycleReturn,
    GroupFeedMode,
    GroupSpindleMode,
    GroupCoordSystem,
    GroupToolOffset,
    GroupLathe,
    GroupWorkOffset,
    GroupAxisOffset,
    GroupScale,
    GroupRotation,
    GroupToolComp,
    GroupBlending,
    GroupMacroCall,
    gGroupCount
};

// The programs of a line's M codes run in this order, those from MGroupTool to MGroupEnables before its motion.
enum MCodeGroup
{
    MGroupModalState,
    MGroupRotaryDistance,
    MGroupTool,
    MGroupSpindle,
    MGroupCoolantOff,
    MGroupMist,
    MGroupFlood,
    MGroupInOut,
    MGroupEnables,
    MGroupUnknown, // codes without a row
    MGroupProgram,
    mGroupCount
};

struct GCodeTableRow
{
    int code; // times ten: G33.1 = 331
    int group;
    char allowed[24]; // letters of the words the code may use; '@' and '^' are the polar words
    char required[8]; // '*' = at least one axis word
    const char* name;
    const char* help; // may be null, as in the M table; the manual has other texts for some codes (docs/manual/Lists.cpp)
};

struct MCodeTableRow
{
    int code;
    int group;
    char allowed[8];
    char required[8];
    const char* name;
    const char* help;
};

constexpr int gCodeCount = 107, mCodeCount = 40;
extern const GCodeTableRow gCodeTable[gCodeCount];
extern const MCodeTableRow mCodeTable[mCodeCount];

// Null for a code without a row. G codes are times ten.
const GCodeTableRow* FindGCode (int code);
const MCodeTableRow* FindMCode (int code);

} // namespace Interpreter
