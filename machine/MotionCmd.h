#pragma once

#include <cstdint>
#include <memory>
#include <vector>

struct ModalValues;

/**
    The record in which every machine action travels: from the interpreter, the user interface or the jog logic, through
    the queue and the planner, to the controller. Lengths are millimetres, rotary axes degrees, angles of arcs and corners
    radians, positions machine coordinates; nine values are the axes X Y Z A B C U V W, three values the axis groups XYZ, ABC
    and UVW.
*/
namespace MotionCmd
{

enum Type : int32_t
{
    Begin = 1,
    End,
    MoveTraverse,
    MoveLine,
    MoveArc,
    Probe,
    Jog,
    Delay,
    SetPosition,
    Pause,
    Spindle,
    SpindleCmd,
    CoolantMist,
    CoolantFlood,
    MotorsEnable,
    LimitsHardEnable,
    LimitsSoftEnable,
    Output,
    OutputPWM,
    ExtOut,
    Serial,
    I2C,
    WaitForInput,
    MotionMode,
    Option,
    Synchronize,
    ProbeTrigger,
    THCTrigger,
    Comment
};

enum SpeedMode : int32_t
{
    SpeedPerMinute = 0,
    SpeedInverseTime = 1, // the geometry step turns it into SpeedPerMinute
    SpeedPerRevolution = 2,
    SpeedSynchronised = 3, // G32, G33
    SpeedTapping = 4       // G33.1: to the end, spindle reversed, and back to the start
};

enum OptionKind : int32_t
{
    OptionOverrides = 1, // feed and spindle override allowed
    OptionSpeedOverride = 2,
    OptionSpindleOverride = 3,
    OptionPause = 4,
    OptionDevice = 5
};

/** An extra piece before or after the main segment of a move, written by the planner. */
struct CornerPiece
{
    double endPoint[9]; // before: start of the main segment; after: the record's final point
    double length[3];   // 0: no piece
    double radius[3];   // 0: straight
    double centre[9];
    double normal[9];
    double sweep[3];
    double startAngle[3]; // in the frame that turns the normal onto +Z
    double endAngle[3];
    double direction[9]; // of a straight piece; only before the main segment
};

struct MoveData
{
    int32_t moveNumber;
    double speed;        // path speed in units/s
    int32_t speedMode;   // SpeedMode
    double feedRate;     // as programmed: units/min, 1/min (inverse time) or units per revolution
    double spindleSpeed; // per revolution: rpm, negative counter-clockwise; tapping: the P word
    int32_t probeMode;   // above 0: a probe move
    int32_t limitKind;   // checks left out: 1 motor limits, 2 motion range, 3 both

    // The seven regions of the planned speed profile, written by the planner.
    double regionEndVel[7];
    double regionMaxVel[7];
    double regionAccel[7];
    double regionDecel[7];
    double regionEnd[7]; // as a fraction of the record, the last one 1

    uint8_t axisGiven[9];   // the axis word was on the line
    uint8_t axisFollows[9]; // its end counts from its start: not named, or by a distance
    double startPosition[9];
    double endPosition[9];

    // Computed from the above by the move geometry step.
    double moveVector[9];
    double groupLength[3]; // XYZ of an arc: the length of the helix
    double cornerAngle[3]; // direction change at the end, written by the planner
    double startDir[9];    // unit direction of each group
    double endDir[9];
    double axisRatio[9]; // change of each axis per unit of the longest group's path

    int32_t arcPlane; // 0 XY, -1 YZ, -2 ZX
    double arcRadius;
    double arcHelix[3];
    double arcCenter[3];
    double arcNormal[3];
    double arcSweep; // signed, full turns included
    double arcStartAngle;
    double arcEndAngle;

    // Written by the planner.
    CornerPiece startCorr;
    CornerPiece endCorr;
    double backlashVector[9]; // offset in effect while the record runs
    int32_t pathGroup;        // 1 to 3: the group that the path is measured by, 0 the longest
    double groupRate[3][2];   // speed of a group at start and end against its average, 0 the same
};

struct BeginData
{
    double startPosition[9];
    double backlashState[9]; // above 0: the axis's play is taken up
    int32_t beginFlags;
};

struct DelayData
{
    double seconds;
};

struct SetPositionData
{
    int32_t axisMask;
    double position[9];
};

struct PauseData
{
    uint8_t optional; // M1
};

struct SpindleData
{
    int32_t direction; // 1 clockwise, -1 counter-clockwise, 0 off
    double speed;
    uint8_t immediate;
};

/** Controllers know these numbers. */
enum SpindleCode : int32_t
{
    StopSpindle = 1,
    ReverseSpindle = 2,
    SetSpindleSpeed = 3,
    RestartSpindle = 4, // in its last direction
    RestartSpindleReversed = 5
};

struct SpindleCmdData
{
    int32_t code; // SpindleCode
    double speed;
    uint8_t immediate;
};

/** CoolantMist, CoolantFlood, MotorsEnable, LimitsHardEnable, LimitsSoftEnable. */
struct SwitchData
{
    int32_t on;
    uint8_t immediate;
};

struct OutputData
{
    int32_t pin; // 1 to 32; 0: all outputs, value is their mask
    int32_t value;
    uint8_t immediate;
};

struct OutputPWMData
{
    int32_t pin;
    double frequency;
    double duty;
    uint8_t immediate;
};

/** ExtOut, Serial and I2C. */
struct BusData
{
    static constexpr int maxLength = 480;

    int32_t channel;
    int32_t address;
    int32_t length;
    uint8_t data[maxLength];
    int32_t replyParam; // first numbered parameter that receives reply bytes, 0 none
    int32_t replyCount;
};

struct WaitForInputData
{
    int32_t unused;
    int32_t input; // 1 to 8
};

struct MotionModeData
{
    int32_t blend;    // 1 blend corners (G64), 0 exact path
    double tolerance; // 0: none given
};

struct OptionData
{
    int32_t option; // OptionKind
    int32_t value;
    double rate;
    uint8_t flag2;
};

struct SynchronizeData
{
    uint8_t refreshPosition;
};

struct THCTriggerData
{
    uint8_t on;
    int32_t value;
};

/** What a comment of the program asks for. At those from CommentClearPoints to CommentDialog the machine stops (NeedsStop). */
enum CommentKind : int32_t
{
    CommentClearLog = 1,
    CommentPrint,
    CommentStatus,
    CommentMessage,
    CommentClipboard,
    CommentToMdiLine,
    CommentNamedText,
    CommentLogLine, // in the file that the next two open
    CommentLogCreate,
    CommentLogOpen,
    CommentLogClose,
    CommentClearParameters,
    CommentAddPoint, // the points are a list that programs fill
    CommentAddPosition,
    CommentAddProbed,
    CommentClearPoints,
    CommentSavePoints,
    CommentLoadPoints,
    CommentAddShapes,
    CommentPython,
    CommentPythonThread,
    CommentDialog,
    CommentStopwatchStart,
    CommentStopwatchPrint,
    CommentToDevice,
    CommentExpression
};

struct CommentData
{
    static constexpr int maxText = 1024;

    int32_t commentKind; // CommentKind
    bool inches;         // the program's units, for numbers in the text
    char text[maxText];  // always terminated
};

struct ProbeData
{
    int32_t probeMode;
};

/** The plain fields, by type. */
struct Record
{
    int32_t type;        // Type, 0 cleared
    int32_t line;        // program line, -1 when no program line made it
    int32_t id;          // slot in the motion command queue, -1 before
    uint8_t expectEvent; // the controller is expected to stop by an event (probe trip)
    uint8_t needsStop;

    union
    {
        MoveData move;
        BeginData begin;
        ProbeData probe;
        DelayData delay;
        SetPositionData setPosition;
        PauseData pause;
        SpindleData spindle;
        SpindleCmdData spindleCmd;
        SwitchData onOff;
        OutputData output;
        OutputPWMData outputPWM;
        BusData bus;
        WaitForInputData waitForInput;
        MotionModeData motionMode;
        OptionData option;
        SynchronizeData synchronize;
        THCTriggerData thcTrigger;
        CommentData comment;
    };
};

/** A record owns its children; a copy has none. */
struct Data : Record
{
    Data() { Clear(); }
    explicit Data (Type newType, int32_t newLine = -1);
    Data (const Data& other) : Record (other), values (other.values), callerValues (other.callerValues) {}
    Data& operator= (const Data& other);

    /** An empty record without children. */
    void Init();

    bool IsMove() const { return type == MoveTraverse || type == MoveLine || type == MoveArc; }
    bool IsArc() const { return type == MoveArc; }
    bool IsImmediate() const;
    /** Motion comes to rest at this record. The switch tells whether optional pauses (M1) are on. */
    bool NeedsStop (bool pauseOptionalEnabled) const;

    // For other records than moves these give 0, or nine zeros.
    double GetFeedSpeed() const { return IsMove() ? move.speed : 0.0; }
    /** The start position of a Begin record. */
    const double* GetEndPosition() const;
    /** The longest group, its corner pieces included. */
    double GetMaxGroupDistance() const;
    const double* GetStartDir() const { return IsMove() ? move.startDir : zeroVector; }
    const double* GetEndDir() const { return IsMove() ? move.endDir : zeroVector; }
    const double* GetGroupVector() const { return IsMove() ? move.axisRatio : zeroVector; }
    int GetArcPlane() const { return IsMove() ? move.arcPlane : 0; }
    double GetArcRadius() const { return IsMove() ? move.arcRadius : 0.0; }
    const double* GetArcCenter() const { return IsMove() ? move.arcCenter : zeroVector; }
    double GetArcSweep() const { return IsMove() ? move.arcSweep : 0.0; }
    double GetArcStartAngle() const { return IsMove() ? move.arcStartAngle : 0.0; }
    double GetArcEndAngle() const { return IsMove() ? move.arcEndAngle : 0.0; }
    /** Speed at the end of each of the seven regions. */
    const double* GetRegionVelocities() const { return IsMove() ? move.regionEndVel : zeroVector; }

    // Records that the planner runs after this one.
    Data* AddChild();
    Data* GetChild (int n) const;
    int GetChildCount() const { return (int) children.size(); }
    void RemoveFirstChild();
    void RemoveLastChild();
    void DestroyChildren() { children.clear(); }

    /** What the program's line sets for its records; null when no program made them. */
    std::shared_ptr<const ModalValues> values;
    /** In a subprogram that gives its caller's modes back at its end (M73): the caller's modes. */
    std::shared_ptr<const ModalValues> callerValues;

private:
    static const double zeroVector[9];

    void Clear();

    std::vector<std::unique_ptr<Data>> children;
};

/** Null is ignored. */
inline void DeleteData (Data* record)
{
    delete record;
}

} // namespace MotionCmd

using MotionCmdType = MotionCmd::Type;

const char* MotionCmdTypeName (int type);
