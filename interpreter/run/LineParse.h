#pragma once

#include "core/Live.h"
#include "interpreter/exec/LineExec.h"
#include "interpreter/run/OWordStack.h"

#include <map>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

namespace Interpreter
{

/** What the way through the program knows of a run. */
struct RunRecord
{
    int currentMainLine = -1; // the last one that was fetched; mainLine is that of the records, and -1 between lines
    bool cutShort = false;    // the run has ended by a stop, a failure or at its last line (runEndLine)

private:
    friend class LineParseCls;

    InterpreterPosCls* savedPositionConsumer = nullptr;
    ModalStateCls* storedModalState = nullptr;   // kept from run to run for M70 to M73
    std::unique_ptr<ModalStateCls> ownedState;   // the real state when the caller gave none
    std::unique_ptr<ModalStateCls> privateState; // the copy that skipped lines work on

    // The line
    OWordKind oWordKind = OWordKind::None;
    bool endRequested = false; // M2 or M30 stood in a line that was not skipped
    bool lineIsRest = false;   // the words are what a frame kept of an earlier line
    int previousMainLine = -1; // so that single stepping stops at the first line too
    std::string scriptLine;    // a first line that begins with #!; nothing uses it

    // Blocks and jumps
    OWordStackCls blocks;
    std::string skipTarget; // while not empty, lines are passed over until this O-word or label comes
    int jumpLabel = 0;      // label that a forward jump looks for
    int jumpLine = 0;       // where that jump stands
    bool gotoUsed = false, duplicateLabel = false;

    // What is due before the next line
    bool endPending = false; // the called program ends
    std::string endKey;
    bool endIsEndSub = false;
    int resumeCode = 0; // motion code that runs again after a G6.2 call
    std::vector<double> resumeWords;
    bool nextPassPending = false, endSequencePending = false, endEventPending = true;

    // Start from a line
    int skippedEndLine = -1;                            // the last skipped line that would have ended the program
    std::shared_ptr<const ModalValues> skippedSwitches; // set when the tool has come to the start line
};

/** What a run counts. It is read after the end, too. */
struct RunTally
{
    double startTimeMs = 0.0;
    Live<int> passCount = 1, pass = 1, highestMainLine = 0; // windows show them while the program runs
    bool limitReached = false;                              // the line or time limit ended the run
    int linesRead = 0, restartCount = 0, gotoCount = 0, loopLimitHits = 0;
};

/**
    Goes through a program: ParseLine chooses the next line, which LineReaderCls reads and LineExecCls carries out. Here are
    O-words, jumps, calls and returns, the programs of M codes, passes, the start from a line and the end. One thread at a time.
*/
class LineParseCls : public LineExecCls, public RunRecord, public RunTally
{
public:
    /** All three outlive the parser. */
    LineParseCls (ErrorListCls& errorList, SubsCls& subroutines, InterpServices& application);
    ~LineParseCls();
    LineParseCls (const LineParseCls&) = delete;
    LineParseCls& operator= (const LineParseCls&) = delete;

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
    void LeaveFrames();
    void EndRun (int status);
    void Reset (bool withTally);

    int repeatCount = 0, runStartLine = 0, runEndLine = 0; // set by SetStartRange; 0 = from the first, to the last line

private:
    struct OWordLine
    {
        OWordKind kind = OWordKind::None;
        std::string name; // as written, for messages
        std::string key;
        int number = 0;
    };

    void PrepareRun (ModalStateCls* state, ModalStateCls* stored);
    void ClearLine();
    bool IsSkipping() const { return ! skipTarget.empty(); }

    // ---- LineLoop.cpp: the next line. Steps that return a bool are true when the call is done, with its result in status ----

    int PrepareLine();
    int EndCalledProgram();
    bool StopsAfterReturn() const;
    int ResumeShapesLine();
    int RunPendingCall (ContextCls::Data& frame);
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
    int QueueProgramEnd();

    // ---- ProcessLine.cpp: calls by G and M codes, and saved modes ----

    int ProcessLine();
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
    int ResumeKeptLine (ContextCls::Data& frame);

    // ---- Calls.cpp: the beginning and the end of a called program ----

    /** Without a record it looks for the program; without arguments it hands over those of the record. */
    int ExecCall (const OWordLine& call, int repeat, const std::vector<double>* arguments, SubsCls::Data* record = nullptr);
    SubsCls::Data* AddBuiltInProgram (int number);
    SubsCls::Data* FindProgram (const OWordLine& call);
    int ExecEnd_Exec (const std::string& key, bool isEndSub);
    bool UnwindFrames();
    int RestoreFrameState (ContextCls::Data& frame);

    // ---- FlowControl.cpp: O-words and labels ----

    int ReadN();
    int ReadO();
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
    bool HitsLoopLimit (int count);
    bool IsSkippingPast (const std::string& key) const { return IsSkipping() && skipTarget != key; }
    int ReadGoto();

    // ---- StartFromLine.cpp: start from a line ----

    using StartArguments = std::unordered_map<std::string, double>;
    /** Every run goes live here, at its first line or at the start line. Without `generate` nothing else happens. */
    int StartFromLine (bool generate, bool& stop);
    std::unique_ptr<ModalStateCls> MakePrivateState() const;
    void SkipToStartLine();
    bool IsInSubprogram (int line);
    int RefuseStartInSubprogram();
    bool RunStartEvents();
    int FindEventProgram (const wchar_t* fileName, SubsCls::Data*& record);
    int RestoreSkipped (ModalStateCls& skipped, StartArguments& arguments, std::string& restoreText);
    bool IsLathe() const;
    int CheckLathePlace (const POSITION& target);
    std::string GetWayText (const POSITION& target, const std::string& spindleStart) const;

    // ---- SubsScan.cpp: the scan for definitions ----

    int ScanSubs();
    int ScanItem();
};

} // namespace Interpreter
