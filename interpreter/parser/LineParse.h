#pragma once

#include "interpreter/exec/CmdQueue.h"
#include "interpreter/exec/DialogRecord.h"
#include "interpreter/exec/ErrorList.h"
#include "interpreter/exec/InterpServices.h"
#include "interpreter/parser/LineReader.h"
#include "interpreter/parser/RunRecord.h"
#include "interpreter/parser/Subs.h"

#include <map>

namespace Kestrovan
{
namespace ExpressionUtils
{
class Callback;
}
} // namespace Kestrovan

namespace Interpreter
{

class CycleTextCls;
class InterpreterCmdCls;
class InterpreterPosCls;
class MachinePlacesCls;

/**
    Goes through a program line by line and executes what LineReaderCls has read. ParseLine fills the word set from the next line
    of the innermost call frame, ExecCode uses the words up, ExecCheck reports words that were not used. One thread at a time.
*/
class LineParseCls : public LineReaderCls, public RunRecord, public RunTally
{
public:
    /** All three outlive the parser. */
    LineParseCls (ErrorListCls& errorList, SubsCls& subroutines, InterpServices& application);
    ~LineParseCls();
    LineParseCls (const LineParseCls&) = delete;
    LineParseCls& operator= (const LineParseCls&) = delete;

    /** Words of the comments that are commands, each with its meaning. */
    static std::vector<std::pair<std::string, std::string>> GetCommentHelp();

    // ---- A run ----

    using StartValues = std::map<std::string, double>;

    /** Without a state the run makes its own. 0: go on, 2: the start event refused, 1: error. */
    int StartRun (ModalStateCls* state, InterpreterCmdCls* cmd, InterpreterPosCls* pos, ModalStateCls* stored,
                  const StartValues* startValues);
    /** The same for a run that only looks for definitions. */
    int StartScan();
    /** 0: a line is ready for ExecCode, 1: error, 2: the start event refused, -1: the program is over. */
    int ParseLine();
    /** One line of the scan for subroutine definitions. 0: go on, 1: error, -1: the program is over. */
    int ParseSubsLine();
    void EndRun (int status);
    void Reset (bool withTally);

    // ---- Labels and O-words ----

    int ReadN();
    int ReadO();
    int ExecEnd_Exec (const std::string& key, bool isEndSub);
    int ScanSubs();

    // ---- Checks and calls of a line ----

    struct OWordLine
    {
        OWordKind kind = OWordKind::None;
        std::string name; // as written, for messages
        std::string key;
        int number = 0;
    };

    int ProcessLine();
    /** Without a record it looks for the program; without arguments it hands over those of the record. */
    int ExecCall (const OWordLine& call, int repeat, const std::vector<double>* arguments, SubsCls::Data* record = nullptr);
    /** Makes a subroutine of a text and replaces any of that name. */
    SubsCls::Data* AddTextProgram (const std::string& key, const std::string& programText);
    SubsCls::Data* AddBuiltInProgram (int number);
    SubsCls::Data* FindProgram (const OWordLine& call);
    /** Goes live: the lines that follow reach the machine. */
    int StartFromLine (bool generate, bool& stop);
    /** The commands that bring the machine's switches back follow, one a line. */
    void RestoreLater (std::shared_ptr<const ModalValues> saved);
    bool SkipsZero (const POSITION& values) const;
    int SkipZero (const POSITION& values, int coordSys);
    void NoteSkippedFeed (const MotionCmd::MoveData& move);

    // ---- Execution: the line as a whole ----

    int ExecCode();
    int ExecCheck();
    /** Its records carry the modal values as the line leaves them. */
    void EndLine();
    bool OfferQueuedCommand();
    int QueueBegin();
    int QueueProgramEnd();
    int RestoreModalStateSet (const ModalValues& saved);
    int RestoreModalStateCmd (const ModalValues& saved, bool all, bool& done);
    bool UnwindFrames();
    void LeaveFrames();
    std::string WordLetters() const;
    bool HasAxisWords() const;
    bool HasOtherWords() const;
    POSITION AxisWordsPosition (double absent) const;
    VECTOR GetWorkTriple (bool useRedirection, const POSITION& position) const;
    int RedirectCmds();
    int FixRedirectPos();
    int ExecComments();
    struct CommentCommand;
    static const std::vector<CommentCommand>& GetCommentCommands();
    int ExecMotion();

    // ---- Execution: modes, feed, spindle, tools ----

    int Set_Units (int units);
    int Set_Plane (int plane);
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
    bool IsIn (int callKind, int code) const;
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
    int Cmd_Pause (bool optional);
    int Cmd_Delay (double seconds);
    int Cmd_Synchronize (bool refreshPosition);

    // ---- Execution: offsets, coordinate systems, tables ----

    int Cmd_ToolCompensation (int mode, double diameter);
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
    int Set_MachinePosition (const POSITION& position);
    int Set_HomePosition (int which, const POSITION& values);
    int Set_ToolTableEntry (int tool, const POSITION& values, const std::string& name, double diameter);
    int Set_ToolTableEntryFromPosition (int tool, const POSITION& values, const std::string& name, double diameter);
    int Set_CoordinateSystemEntry (int number, const POSITION& values, double rotation);
    int Set_CoordinateSystemEntryFromPosition (int number, const POSITION& values, double rotation);
    int Set_Transformation (double x, double y, double z, double a, double b, double c, double u, double v, double w, double i,
                            double j, double k);

    // ---- Execution: inputs and outputs ----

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

    // ---- Execution: motion ----

    int FindEndPos (bool machineCoords, bool applyDistanceMode, bool applyRedirection, const POSITION& words, POSITION& workEnd,
                    double polarAngle, double polarDistance, POSITION& machineEnd, POSITION& programEnd);
    int ApplyTransform (bool machineCoords, const POSITION& in, POSITION& out);
    int ApplyMeta (bool machineCoords, const POSITION& in, POSITION& out);
    int ApplyWarpOffset (bool machineCoords, const POSITION& in, POSITION& out);
    int CalculateArcCenter (int plane, int arcCentreMode, const VECTOR& words, const VECTOR& start, const VECTOR& end, double r,
                            int turns, const VECTOR& ijk, VECTOR& centre);
    /** A move that is cut into n equal pieces has an inverse time factor of n. */
    int SetMove (MotionCmd::Data& record, const POSITION& start, const POSITION& end, double inverseTimeFactor,
                 bool spindleSynchronised);
    int Cmd_MotionStraight (bool machineCoords, bool rapid, const POSITION& workEnd, const POSITION& machineEnd,
                            double inverseTimeFactor = 1.0);
    int Cmd_MotionArc (bool machineCoords, int plane, int turns, const POSITION& start, const POSITION& end, const VECTOR& centre,
                       const POSITION& workEnd, const POSITION& machineEnd, double inverseTimeFactor = 1.0);
    int Cmd_MotionProbe (bool machineCoords, const POSITION& workEnd, const POSITION& machineEnd, int probeMode);
    int Cmd_MotionSync (bool machineCoords, const POSITION& workEnd, const POSITION& machineEnd, bool tapping, int value,
                        double pitch);
    int GenSplineCode();
    int ExecCycle (int cycleKind);
    /** The first record that is ready, complete; null when there is none. */
    MotionCmd::Data* FrontCommand();
    int DrawCmd (const MotionCmd::Data* record);
    void UpdateStatistics (const MotionCmd::Data* record);

    // ---- Execution: the steps of ExecCode. Each uses up its codes and words; 1 ends the line. ----

    struct ModeStep;
    struct MoveEnd
    {
        POSITION work, machine, program;
    };

    int ExecModes();
    int ExecModeStep (const ModeStep& step);
    int ExecFeed();
    int ExecSpindleMode();
    int ExecSpindleSpeed();
    int ExecTables();
    int ExecG10();
    int ExecG10Transformation();
    int ExecToolSelection();
    void KeepRestOfLine();
    void KeepPause();
    int ExecToolChange();
    int ExecSpindle();
    int ExecCoolant();
    int ExecInOut();
    int ExecPWM();
    int ExecSPI();
    int ExecSerialOrI2C (int code);
    void DropUnknownMCode();
    int ExecEnables();
    int ExecProgramFlow();
    int ExecPositionDeclaration();
    int ExecBlending();
    int ExecToolOffset();
    int ExecToolComp();
    int RefuseWithToolComp (const char* code);
    bool IsMirrored() const;
    int ExecWorkOffset();
    int ExecAxisOffset();
    int ExecScale();
    int ExecRotation();
    int ExecCoordSystem();
    int ExecStraight();
    int ExecToolOffsetRapid();
    int ExecArc();
    int ExecReference();
    int ExecProbe();
    int ExecSynchronised();
    int ExecSpline();
    int ExecShape();
    int ExecCycleCode();
    void ExecDwell();
    void QueuePendingPause();

    // ---- What stays from run to run ----

    SubsCls& subs;
    int repeatCount = 0, runStartLine = 0, runEndLine = 0; // given by the driver; 0 = from the first, to the last line
    struct                                                 // the last run that didn't reach its end
    {
        std::unique_ptr<ModalStateCls> begun;
        std::wstring program;
    } brokenRun;

    // Both belong to the run, too. They hold locks, so that they are emptied and not replaced.
    DlgDataCls dialog;
    CmdQueueCls cmdQueue;

    bool IsSkipping() const { return ! skipTarget.empty(); }

private:
    // Words and checks that the steps share
    int CheckAxisValues();
    int UseAxisByIndex();
    POSITION AxisWordsInMM() const;
    std::string FirstCommentExpanded() const;
    int RefuseWords (const char* first, const char* letters);
    void CountMachineCommand();
    void RecomputeWorkPosition();
    bool IsToolOffsetFrozen() const;
    void NoteUnknownLength (int tool);
    int WriteToolEntry (int tool, const POSITION& offsets, const std::string& name, double diameter);
    int WriteCoordSysEntry (int number, const POSITION& offsets, double rotation);
    void RestoreFeed (const ModalValues& saved);
    bool RestoreSpindleSpeed (const ModalValues& saved);
    bool RestoreWaySwitches (const ModalValues& saved, bool all);

    // Commands in comments
    int SetProgramName (const std::string& argument);
    int SetProgramDescription (const std::string& argument);
    int BeginBlock (const std::string& argument);
    int EndBlock (const std::string& argument);
    int SetToolpathColour (const std::string& argument);
    int BeginDialog (const std::string& argument);
    int AddDialogItem (const std::string& argument);
    void SetDialogItem (DlgDataCls::Item& item, const std::string& property);
    int ShowDialog (const std::string& argument);
    bool NeedsFreshAnswer();
    void SettleDialog();
    int StoreArray (const std::string& argument);
    int StoreCharacters (const std::string& argument);
    int AppendCrc16 (const std::string& argument);
    int IgnoreComment (const std::string& argument);
    void QueueComment (int kind, const std::string& argument);

    CmdQueueCls::Record MakeRecord (int type);
    bool MayChangeTool (const MotionCmd::Data& record) const;
    void TouchTool();
    int RequireToolLength();
    void EndToolChange();

    // Records other than moves
    void QueueSwitch (int type, bool on);
    void QueueOption (int kind, bool value, double rate = 0.0, bool flag = false);
    double GetSpindleRpm (double workX) const;
    void QueueSpindleSpeed (double rpm);
    bool FollowsRadius() const;
    bool SplitsAsOnMachine() const;
    void FollowSurfaceSpeed (const POSITION& workEnd);
    void QueueMotionMode (bool blend, double tolerance);
    /** While it lives, the moves are pieces of a programmed one: exact stop means the end of that. */
    class PiecesOfMove
    {
    public:
        explicit PiecesOfMove (LineParseCls& lineParser);
        ~PiecesOfMove();

    private:
        LineParseCls& parser;
    };
    int QueueBus (int type, int channel, int address, const std::vector<uint8_t>& data, int replyParam, int replyCount);
    std::vector<uint8_t> BytesFromParameters (int first, int count, int length) const;
    int CheckDataSize (const char* method, int length, int count, int replyCount);

    // Motion
    static bool IsCycleCode (int motion);
    bool TakeMachineCoords();
    int FindLineEnd (bool machineCoords, MoveEnd& end);
    void FinishMotion (const char* usedLetters);
    int ResolvePolar (const POSITION& base, double angle, double distance, POSITION& end);
    int CheckEndPos (const POSITION& programmed, const POSITION& machineEnd);
    int QueueStraight (const char* method, int type, const POSITION& start, const POSITION& end, double inverseTimeFactor);
    bool KeepsArcs (bool machineCoords, int plane) const;
    int QueueArcPieces (int plane, const POSITION& start, const POSITION& end, const VECTOR& centre, double sweep, double radius,
                        const POSITION& workEnd, const POSITION& machineEnd, double inverseTimeFactor);

    // Splines and shapes
    int ReadSplineOffset (const char* letters, VECTOR& offset);
    int AddSplinePoint (bool machineCoords, const VECTOR& start, const VECTOR& end, const VECTOR& given);
    int EndSplineBlock();
    int RunShapes (bool machineCoords, const POSITION& offset);
    int AddTextShapes();
    void BeginShape();
    void RecordComments();
    int RecordMove();
    void AddShapeVertex (const POSITION& position, const VECTOR& centre, int direction, int plane);
    int CheckRecordedLine();

    // Canned cycles
    int CheckCycleModes (const char* method);
    std::string GetCallerModeCodes() const;
    double CycleLength (const LineWord& word, double kept) const;
    int FindCycleLevels();
    int ReadDrillWords();
    int ReadMillWords();
    int ExecThreading();
    int QueueCycle (const char* family, int code, const CycleTextCls& text);

    // Drawing and statistics
    bool IsHiddenInPreview() const;
    void DrawMove (const MotionCmd::Data& record, const POSITION& point, int kind);
    void DrawArc (const MotionCmd::Data& record, const POSITION& start, const POSITION& end);
    void DrawArrow (const MotionCmd::Data& record, const POSITION& start, const POSITION& delta);
    void AddMoveTime (const MotionCmd::MoveData& move, double length);

    // ---- Steps of the parser ----

    void PrepareRun (ModalStateCls* state, ModalStateCls* stored);
    void ClearLine();
    void BeginStatistics();
    void FinishStatistics (bool keep);
    std::unique_ptr<ModalStateCls> MakePrivateState() const;

    int ScanItem();

    void SkipToStartLine();
    bool IsInSubprogram (int line);
    int RefuseStartInSubprogram();
    bool IsBrokenRun() const;

    // Steps of StartFromLine.
    using StartArguments = std::unordered_map<std::string, double>;
    bool RunStartEvents();
    void QueueBeforeLine (SubsCls::Data& record);
    int FindEventProgram (const wchar_t* fileName, SubsCls::Data*& record);
    int RestoreSkipped (ModalStateCls& skipped, StartArguments& arguments, std::string& restoreText);
    bool IsLathe() const;
    int CheckLathePlace (const POSITION& target);
    std::string GetWayText (const POSITION& target, const std::string& spindleStart) const;

    // Steps of ProcessLine.
    std::vector<double> GetArguments() const;
    int CallSubprogram();
    int CallNumber (OWordKind kind, int number, int repeat, const std::vector<double>* arguments);
    int CallShapes();
    int ReturnFromSubprogram();
    bool IsRunning (const SubsCls::Data& record) const;
    int QueueMCodePrograms (bool& queued);
    int FindMCodeProgram (int code, SubsCls::Data*& record);
    void PrepareMCodeProgram (SubsCls::Data& record, int code);
    int ExecStateWords();

    // Steps of ReadO.
    int ReadOName (char prefix, bool checkFinite, std::string& name, int& number);
    int ExecO (const OWordLine& line);
    int FailWithout (const OWordLine& line, const char* opening);
    int FailOWord (const OWordLine& line);
    int ReadCondition (bool& condition);
    int ExecSub (const OWordLine& line);
    int ExecReturn (const OWordLine& line);
    int ExecLoopStart (const OWordLine& line);
    int ExecDoEnd (const OWordLine& line, OWordBlock& block);
    int ExecLoopEnd (const OWordLine& line);
    int ExecBranch (const OWordLine& line);
    void JumpBack (OWordBlock& block);
    bool HitsLoopLimit (const OWordBlock& block);
    bool IsSkippingPast (const std::string& key) const { return IsSkipping() && skipTarget != key; }
    int RestoreFrameState (ContextCls::Data& frame);

    int ReadGoto();

    // Steps of ParseLine. Those that return a bool are true when the call is done, with its result in status.
    int PrepareLine();
    int EndCalledProgram();
    bool StopsAfterReturn() const;
    int ResumeShapesLine();
    int RunPendingCall (ContextCls::Data& frame);
    int ResumeKeptLine (ContextCls::Data& frame);
    bool ControlRun (int& status);
    void BeginNextPass();
    void NoteBegin();
    int FetchLine (bool& found);
    bool ReadItem (int& status, bool wasSkipping);
    bool ReadPercent (int& status);
    int ReadStatement (char c);
    static bool EndsProgram (const char* code);
    int FinishLine (bool wasSkipping);
    void MakeStopLine();
    void MakeEndLine();
    bool IsInsideRecording() const;
    int EndOfText();
    int EndOfProgram();
    void ForgetOpenBlocks();
    int EndSequence();
};

} // namespace Interpreter
