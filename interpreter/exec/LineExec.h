#pragma once

#include "core/Position.h"
#include "core/Vector.h"
#include "geometry/Spline.h"
#include "interpreter/exec/CannedCycle.h"
#include "interpreter/exec/CmdQueue.h"
#include "interpreter/exec/DialogRecord.h"
#include "interpreter/read/LineReader.h"
#include "interpreter/read/Subs.h"

#include <limits>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace Interpreter
{

class CycleTextCls;
class InterpreterPosCls;

/** What the execution of its lines knows of a run. */
struct ExecRecord
{
    int mainLine = -1; // line of the main program, also inside subprograms; goes into every record
    int stopKind = -1; // stop after this line: -1 no, 0 program stop, 1 optional stop
    /** Only the modes of this line run now; the frame keeps the rest until the line's M-code program has returned. */
    bool restAfterCalls = false;
    bool inShapesCall = false; // lines record shapes instead of moving the machine

    InterpreterCmdCls* savedCommandConsumer = nullptr; // attached when the run goes live
    InterpreterPosCls* positionConsumer = nullptr;     // null: nothing is drawn
    std::shared_ptr<const ModalValues> restoreState;   // a saved state that is being restored, one command a line; else null
    std::unique_ptr<ModalStateCls> begun;              // the state before the program's first line, or the first skipped one

    CycleCls cycles;

    struct // what the tool did in the skipped lines
    {
        double highestTip = -std::numeric_limits<double>::infinity(); // the highest Z, less the length of the tool
        double feed = 0.0, feedDown = 0.0; // in mm/s: the last one, and the slowest one into the material, be it a ramp
        bool staysUp = false;              // after a tool change or a halt, until a line names Z: the old height means nothing
    } skippedWay;
    int skippedCompLine = -1; // the last one with G41 or G42

private:
    friend class LineExecCls;

    std::shared_ptr<ModalValues> lineValues; // of the records that the line in work has made; null when there are none
    int moveCounter = 0;
    int piecesDepth = 0;
    int cmdsSincePause = 0;
    int toolToLoad = -1;      // by the tool change program that runs, until its M6 tells that it is there
    bool toolTouched = false; // the last tool change program may have changed the tool
    Kestrovan::SplineCls spline;
    int splinePlane = 0;
    bool splineMachineCoords = false;
    POSITION splineEnd;
    VECTOR splineContinuation;
    int toolpathColour = 0; // ARGB, 0 = the consumer's default
    std::string dialogTitleDefault;
};

/** What the moves of a run measure. */
struct RunStatistics
{
    double progFeedMin = 0.0, progFeedMax = 0.0, progSpindleMin = 0.0, progSpindleMax = 0.0;
    double statPathLength = 0.0, statTimeBlend = 0.0, statTimeStops = 0.0;
    POSITION statExtentMin, statExtentMax, statRapidMin, statRapidMax, statFeedMin, statFeedMax, statCutMin, statCutMax;
    POSITION statLastPosition = POSITION::Invalid();
    int statLastType = 0;
};

/** What its execution finds out about a run. It is read after the end, too. */
struct ExecTally : RunStatistics
{
    int toolCompErrors = 0, toolCompErrorLine = -1; // how many, and the first
    int unknownLengthLine = -1;                     // the first that takes the length of a tool which is in no table
    POSITION progZero = POSITION::Invalid();        // the machine's place of the zero point at the first move in work coordinates
};

/**
    Carries a line out: what LineReaderCls has read changes the modal state and becomes records for the machine. ExecCode uses
    the words up, ExecCheck reports words that were not used. Which line comes next is the business of LineParseCls.

    Exec... treats one kind of code with its words, Set_... changes the state, and Cmd_... also tells the machine. The records
    wait in cmdQueue until the consumer takes them.
*/
class LineExecCls : public LineReaderCls, public ExecRecord, public ExecTally
{
public:
    LineExecCls (ErrorListCls& errorList, SubsCls& subroutines, InterpServices& application)
        : LineReaderCls (errorList, application), subs (subroutines)
    {
    }

    /** Words of the comments that are commands, each with its meaning. */
    static std::vector<std::pair<std::string, std::string>> GetCommentHelp();

    int ExecCode();
    int ExecCheck();
    /** The records of the line in work carry the modal values as they are now. */
    void SetRecordModes();
    int QueueBegin();

    /** The first record that is ready, complete; null when there is none. */
    MotionCmd::Data* FrontCommand();
    bool OfferQueuedCommand();
    int DrawCmd (const MotionCmd::Data* record);
    void UpdateStatistics (const MotionCmd::Data* record);

    // Both belong to the run, too. They hold locks, so that they are emptied and not replaced.
    DlgDataCls dialog;
    CmdQueueCls cmdQueue;

    struct // the last run that didn't reach its end
    {
        std::unique_ptr<ModalStateCls> begun;
        std::wstring program;
    } brokenRun;

protected:
    // ---- For the way through the program ----

    int RestoreModalStateSet (const ModalValues& saved);
    int RestoreModalStateCmd (const ModalValues& saved, bool all, bool& done);
    bool RestoreWaySwitches (const ModalValues& saved, bool all);
    int Cmd_ToolCompensation (int mode, double diameter);
    bool IsIn (int callKind, int code) const;
    void BeginToolChange();
    void EndToolChange();
    CmdQueueCls::Record MakeRecord (int type);
    /** Makes a subroutine of a text and replaces any of that name. */
    SubsCls::Data* AddTextProgram (const std::string& key, const std::string& programText);
    void QueueBeforeLine (SubsCls::Data& record, bool first = false);
    bool IsBrokenRun() const;
    POSITION AxisWordsPosition (double absent) const;
    void BeginShape();
    void BeginStatistics();
    void FinishStatistics (bool keep);

    SubsCls& subs;

private:
    // ---- ExecLine.cpp: the line as a whole ----

    void NoteSkippedFeed (const MotionCmd::MoveData& move);
    int Cmd_Pause (bool optional);
    int Cmd_Delay (double seconds);
    int Cmd_Synchronize (bool refreshPosition);
    void KeepRestOfLine();
    void KeepPause();
    void DropUnknownMCode();
    int ExecProgramFlow();
    void ExecDwell();
    void QueuePendingPause();
    int CheckAxisValues();

    // ---- ExecCheck.cpp: words that are left over; back to a saved state ----

    std::string WordLetters() const;
    bool HasAxisWords() const;
    bool HasOtherWords() const;
    void RestoreFeed (const ModalValues& saved);
    bool RestoreSpindleSpeed (const ModalValues& saved);

    // ---- ExecModes.cpp: modes, feed, spindle, coolant, tools and switches ----

    struct ModeStep;
    int Set_Units (int units);
    int Set_DistanceMode (int mode);
    int Set_DistanceModeIJK (int mode);
    int Set_DistanceModeABC (int mode);
    int Set_LatheMode (int mode);
    int Set_CycleReturn (int mode);
    int Set_PolarMode (int mode);
    int Set_FeedMode (int mode);
    int Set_FeedRate (double value);
    int Set_SpindleMode (int mode);
    int Set_ToolSelected (int tool);
    int Set_ToolChange();
    int Set_ToolSet (int tool);
    int Cmd_SpindleSpeed (double value);
    int Cmd_Spindle (int state);
    int Cmd_CoolantMist (bool on);
    int Cmd_CoolantFlood (bool on);
    int Cmd_OverrideEnable (bool on);
    int Cmd_FeedOverrideEnable (bool on);
    int Cmd_SpindleOverrideEnable (bool on);
    int Cmd_PauseEnable (bool on);
    int Cmd_THC (bool on, bool flag, double value);
    int Cmd_TransformationEnable (bool on);
    int Cmd_WarpEnable (bool on);
    int Cmd_SwapEnable (bool on);
    int Cmd_MetaEnable (bool on);
    int Cmd_MotionMode (int mode, double tolerance);
    int ExecModes();
    int ExecModeStep (const ModeStep& step);
    int ExecFeed();
    int ExecSpindleMode();
    int ExecSpindleSpeed();
    int ExecToolSelection();
    int ExecToolChange();
    int ExecSpindle();
    int ExecCoolant();
    int ExecEnables();
    int ExecBlending();
    void CountMachineCommand();
    bool MayChangeTool (const MotionCmd::Data& record) const;
    void TouchTool();
    void QueueSwitch (int type, bool on);
    void QueueOption (int kind, bool value, double rate = 0.0, bool flag = false);
    double GetSpindleRpm (double workX) const;
    void QueueSpindleSpeed (double rpm);
    bool FollowsRadius() const;
    bool SplitsAsOnMachine() const;
    void FollowSurfaceSpeed (const POSITION& workEnd);
    void QueueMotionMode (bool blend, double tolerance);

    // ---- ExecTables.cpp: G10, stored positions, the tables of tools and coordinate systems ----

    int Set_MachinePosition (const POSITION& position);
    int Set_HomePosition (int which, const POSITION& values);
    int Set_ToolTableEntry (int tool, const POSITION& values, const std::string& name, double diameter);
    int Set_ToolTableEntryFromPosition (int tool, const POSITION& values, const std::string& name, double diameter);
    int Set_CoordinateSystemEntry (int number, const POSITION& values, double rotation);
    int Set_CoordinateSystemEntryFromPosition (int number, const POSITION& values, double rotation);
    int Set_Transformation (double x, double y, double z, double a, double b, double c, double u, double v, double w, double i,
                            double j, double k);
    int ExecTables();
    int ExecG10();
    int ExecG10Transformation();
    int ExecPositionDeclaration();
    int UseAxisByIndex();
    POSITION AxisWordsInMM() const;
    std::string FirstCommentExpanded() const;
    void RecomputeWorkPosition();
    bool IsToolOffsetFrozen() const;
    int WriteToolEntry (int tool, const POSITION& offsets, const std::string& name, double diameter);
    int WriteCoordSysEntry (int number, const POSITION& offsets, double rotation);

    // ---- ExecOffsets.cpp: plane, tool offset and compensation, zeros, scaling, rotation ----

    int Set_Plane (int plane);
    int Set_ToolOffsetEnabled (bool on);
    int Set_ToolOffset (const POSITION& offsets);
    int Set_WorkOffset (const POSITION& values);
    int Set_WorkOffsetFromPosition (const POSITION& values);
    int Set_AxisOffset (const POSITION& values);
    int Set_AxisScaleXYZ (const VECTOR& centre, const VECTOR& factors);
    int Set_AxisScaleUVW (const VECTOR& centre, const VECTOR& factors);
    int Set_AxisRotationXYZ (const VECTOR& centre, double angle);
    int Set_AxisRotationUVW (const VECTOR& centre, double angle);
    int Set_CoordinateSystemSelected (unsigned number);
    int ExecToolOffset();
    int ExecToolComp();
    int RefuseWithToolComp (const char* code);
    bool IsMirrored() const;
    int ExecWorkOffset();
    int ExecAxisOffset();
    int ExecScale();
    int ExecRotation();
    int ExecCoordSystem();
    bool SkipsZero (const POSITION& values) const;
    int SkipZero (const POSITION& values, int coordSys);
    void NoteUnknownLength (int tool);

    // ---- ExecOutputs.cpp: inputs and outputs ----

    int Cmd_MotorsEnable (bool on);
    int Cmd_LimitsHardEnable (bool on);
    int Cmd_LimitsSoftEnable (bool on);
    int Cmd_WaitForInput (int input);
    int Cmd_Output (int pin, int value);
    int Cmd_OutputPWM (int pin, double frequency, double duty);
    int Cmd_OutputPWMRC (int pin, double r);
    int Cmd_OutputSPI (int channel, unsigned value, int length);
    int Cmd_OutputSPIpin (int channel, int pin, bool on, int length);
    int Cmd_OutputSPIparam (int channel, int firstParam, int count, int replyParam, int replyCount, int length);
    int Cmd_OutputSerial (int channel, unsigned value);
    int Cmd_OutputSerialparam (int channel, int firstParam, int count, int replyParam, int replyCount);
    int Cmd_OutputI2C (int address, unsigned value);
    int Cmd_OutputI2Cparam (int address, int firstParam, int count, int replyParam, int replyCount);
    int ExecInOut();
    int ExecPWM();
    int ExecSPI();
    int ExecSerialOrI2C (int code);
    int RefuseWords (const char* first, const char* letters);
    int QueueBus (int type, int channel, int address, const std::vector<uint8_t>& data, int replyParam, int replyCount);
    std::vector<uint8_t> BytesFromParameters (int first, int count, int length) const;
    int CheckDataSize (const char* method, int length, int count, int replyCount);

    // ---- ExecComments.cpp: comments that are commands ----

    struct CommentCommand;
    static const std::vector<CommentCommand>& GetCommentCommands();
    int ExecComments();
    int SetProgramName (const std::string& argument);
    int SetProgramDescription (const std::string& argument);
    int BeginBlock (const std::string& argument);
    int EndBlock (const std::string& argument);
    int SetToolpathColour (const std::string& argument);
    int IgnoreComment (const std::string& argument);
    void QueueComment (int kind, const std::string& argument);

    // ---- ExecDialog.cpp: comments that describe a dialog ----

    int BeginDialog (const std::string& argument);
    int AddDialogItem (const std::string& argument);
    void SetDialogItem (DlgDataCls::Item& item, const std::string& property);
    int ShowDialog (const std::string& argument);
    bool NeedsFreshAnswer();
    void SettleDialog();

    // ---- ExecArrays.cpp: comments that write lists into parameters ----

    int StoreArray (const std::string& argument);
    int StoreCharacters (const std::string& argument);
    int AppendCrc16 (const std::string& argument);

    // ---- ExecMotion.cpp: straight, probing and spindle-synchronised moves ----

    struct MoveEnd
    {
        POSITION work, machine, program;
    };
    /** While it lives, the moves are pieces of a programmed one: exact stop means the end of that. */
    class PiecesOfMove
    {
    public:
        explicit PiecesOfMove (LineExecCls& lineParser);
        ~PiecesOfMove();

    private:
        LineExecCls& parser;
    };
    /** A move that is cut into n equal pieces has an inverse time factor of n. */
    int SetMove (MotionCmd::Data& record, const POSITION& start, const POSITION& end, double inverseTimeFactor,
                 bool spindleSynchronised);
    int Cmd_MotionStraight (bool machineCoords, bool rapid, const POSITION& workEnd, const POSITION& machineEnd,
                            double inverseTimeFactor = 1.0);
    int Cmd_MotionProbe (bool machineCoords, const POSITION& workEnd, const POSITION& machineEnd, int probeMode);
    int Cmd_MotionSync (bool machineCoords, const POSITION& workEnd, const POSITION& machineEnd, bool tapping, int value,
                        double pitch);
    int ExecStraight();
    int ExecToolOffsetRapid();
    int ExecReference();
    int ExecProbe();
    int ExecSynchronised();
    int ExecMotion();
    static bool IsCycleCode (int motion);
    bool TakeMachineCoords();
    int FindLineEnd (bool machineCoords, MoveEnd& end);
    void FinishMotion (const char* usedLetters);
    int QueueStraight (const char* method, int type, const POSITION& start, const POSITION& end, double inverseTimeFactor);

    // ---- EndPosition.cpp: where a move ends ----

    int FindEndPos (bool machineCoords, bool applyDistanceMode, bool applyRedirection, const POSITION& axisWords,
                    POSITION& workEnd, double polarAngle, double polarDistance, POSITION& machineEnd, POSITION& programEnd);
    int ApplyTransform (bool machineCoords, const POSITION& in, POSITION& out);
    int ApplyMeta (bool machineCoords, const POSITION& in, POSITION& out);
    int ApplyWarpOffset (bool machineCoords, const POSITION& in, POSITION& out);
    int RequireToolLength();
    int ResolvePolar (const POSITION& base, double angle, double distance, POSITION& end);
    int CheckEndPos (const POSITION& programmed, const POSITION& machineEnd);

    // ---- ExecArc.cpp: arcs ----

    VECTOR GetWorkTriple (bool useRedirection, const POSITION& from) const;
    int CalculateArcCenter (int plane, int arcCentreMode, const VECTOR& programEnd, const VECTOR& start, const VECTOR& end,
                            double r, int turns, const VECTOR& ijk, VECTOR& centre);
    int Cmd_MotionArc (bool machineCoords, int plane, int turns, const POSITION& start, const POSITION& end, const VECTOR& centre,
                       const POSITION& workEnd, const POSITION& machineEnd, double inverseTimeFactor = 1.0);
    int ExecArc();
    bool KeepsArcs (bool machineCoords, int plane) const;
    int QueueArcPieces (int plane, const POSITION& start, const POSITION& end, const VECTOR& centre, double sweep, double radius,
                        const POSITION& workEnd, const POSITION& machineEnd, double inverseTimeFactor);

    // ---- ExecSpline.cpp: splines ----

    int GenSplineCode();
    int ExecSpline();
    int ReadSplineOffset (const char* letters, VECTOR& offset);
    int AddSplinePoint (bool machineCoords, const VECTOR& start, const VECTOR& end, const VECTOR& given);
    int EndSplineBlock();

    // ---- ExecShape.cpp: shapes (G6) ----

    int ExecShape();
    int RunShapes (bool machineCoords, const POSITION& offset);
    int AddTextShapes();

    // ---- ShapeRecording.cpp: lines that record shapes instead of moving the machine ----

    int RedirectCmds();
    int FixRedirectPos();
    void RecordComments();
    int RecordMove();
    void AddShapeVertex (const POSITION& position, const VECTOR& centre, int direction, int plane);
    int CheckRecordedLine();

    // ---- ExecCycle.cpp: canned cycles ----

    int ExecCycle (int cycleKind);
    int ExecCycleCode();
    int CheckCycleModes (const char* method);
    std::string GetCallerModeCodes() const;
    double CycleLength (const LineWord& word, double kept) const;
    int FindCycleLevels();
    int ReadDrillWords();
    int ReadMillWords();
    int ExecThreading();
    int QueueCycle (const char* family, int code, const CycleTextCls& text);

    // ---- ExecDraw.cpp: the drawing ----

    bool IsHiddenInPreview() const;
    void DrawMove (const MotionCmd::Data& record, const POSITION& point, int kind);
    void DrawArc (const MotionCmd::Data& record, const POSITION& start, const POSITION& end);
    void DrawArrow (const MotionCmd::Data& record, const POSITION& start, const POSITION& delta);

    // ---- ExecStatistics.cpp: statistics ----

    void AddMoveTime (const MotionCmd::MoveData& move, double length);
};

} // namespace Interpreter
