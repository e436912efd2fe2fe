#pragma once

#include "core/Live.h"
#include "core/Position.h"
#include "core/Vector.h"
#include "geometry/Spline.h"
#include "interpreter/exec/CannedCycle.h"
#include "interpreter/parser/OWords.h"
#include "interpreter/state/ModalState.h"

#include <limits>
#include <memory>
#include <string>
#include <vector>

namespace Interpreter
{

class InterpreterCmdCls;
class InterpreterPosCls;

/** What begins anew with a run, apart from what reading knows of it. */
struct RunRecord
{
    // ---- The line ----

    int mainLine = -1;         // line of the main program, also inside subprograms; goes into every record
    int stopKind = -1;         // stop after this line: -1 no, 0 program stop, 1 optional stop
    bool endRequested = false; // M2 or M30 ended the program while commands go out
    OWordKind oWordKind = OWordKind::None;
    /** Only the modes of this line run now; the frame keeps the rest until the line's M-code program has returned. */
    bool restAfterCalls = false;
    bool lineIsRest = false; // the words are what a frame kept of an earlier line

    // ---- The way through the program ----

    InterpreterPosCls* positionConsumer = nullptr; // null: nothing is drawn
    InterpreterCmdCls* savedCommandConsumer = nullptr;
    InterpreterPosCls* savedPositionConsumer = nullptr;
    ModalStateCls* storedModalState = nullptr;   // kept from run to run for M70 to M73
    std::unique_ptr<ModalStateCls> ownedState;   // the real state when the caller gave none
    std::unique_ptr<ModalStateCls> privateState; // the copy that skipped lines work on

    bool nextPassPending = false, endSequencePending = false, endEventPending = true;
    int currentMainLine = -1, previousMainLine = -1; // so that single stepping stops at the first line too
    std::string scriptLine;                          // a first line that begins with #!
    bool gotoUsed = false, duplicateLabel = false;
    std::string skipTarget; // while not empty, lines are passed over until this O-word or label comes
    int jumpLabel = 0;      // label that a forward jump looks for
    int jumpLine = 0;       // where that jump stands
    OWordStackCls blocks;

    bool endPending = false; // the called program ends before the next line
    std::string endKey;
    bool endIsEndSub = false;
    std::shared_ptr<const ModalValues> restoreState; // set while a saved state is being restored, one command a line
    bool inShapesCall = false;                       // lines record shapes instead of moving the machine
    int resumeCode = 0;                              // motion code that runs again after a G6.2 call
    std::vector<double> resumeWords;
    struct // what the tool did in the skipped lines
    {
        double highestTip = -std::numeric_limits<double>::infinity(); // the highest Z, less the length of the tool
        double feed = 0.0, feedDown = 0.0; // in mm/s: the last one, and the slowest one into the material, be it a ramp
        bool staysUp = false;              // after a tool change or a halt, until a line names Z: the old height means nothing
    } skippedWay;
    int skippedCompLine = -1;                           // the last one with G41 or G42
    int skippedEndLine = -1;                            // the last skipped line that would have ended the program
    std::shared_ptr<const ModalValues> skippedSwitches; // set when the tool has come to the start line

    std::unique_ptr<ModalStateCls> begun; // the state before the program's first line, or the first skipped one
    bool cutShort = false;                // the run has ended by a stop, a failure or at its last line (runEndLine)

    // ---- Execution ----

    CycleCls cycles;
    Kestrovan::SplineCls spline;
    int splinePlane = 0;
    bool splineMachineCoords = false;
    POSITION splineEnd;
    VECTOR splineContinuation;
    int toolToLoad = -1;                     // by the tool change program that runs, until its M6 tells that it is there
    bool toolTouched = false;                // the last tool change program may have changed the tool
    std::shared_ptr<ModalValues> lineValues; // of the records that the line in work has made; null when there are none
    int moveCounter = 0;
    int piecesDepth = 0;
    int cmdsSincePause = 0;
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

/** What a run counts and measures. It is read after the end, too. */
struct RunTally : RunStatistics
{
    double startTimeMs = 0.0;
    Live<int> passCount = 1, pass = 1, highestMainLine = 0; // windows show them while the program runs
    bool limitReached = false;                              // the line or time limit ended the run
    int linesRead = 0, restartCount = 0, gotoCount = 0, loopLimitHits = 0;
    int toolCompErrors = 0, toolCompErrorLine = -1; // how many, and the first
    int unknownLengthLine = -1;                     // the first that takes the length of a tool which is in no table
    POSITION progZero = POSITION::Invalid();        // the machine's place of the zero point at the first move in work coordinates
};

} // namespace Interpreter
