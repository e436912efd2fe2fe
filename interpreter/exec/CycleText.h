#pragma once

#include "core/Position.h"
#include "interpreter/exec/CannedCycle.h"

#include <initializer_list>
#include <sstream>
#include <string>

namespace Interpreter
{

/** The program that a canned cycle makes of its line. Numbers have six decimals. */
class CycleTextCls
{
public:
    /** Far more than any work needs; a step that is far too small must not fill the memory. */
    static constexpr int maxLines = 200000;

    struct Word
    {
        const char* letter;
        double value;
    };

    explicit CycleTextCls (bool inMachineCoords);

    /** The modes of the program; M73 gives the caller's back at the end. For callerModes see CycleCls. */
    void Begin (const char* modes, const std::string& callerModes);
    void Line (const char* text);
    /** Writes nothing unless the value is above 0. */
    void Line (const char* text, double value);
    /** Words without a value are left out. */
    void Move (const char* code, std::initializer_list<Word> words);
    /** The same along one axis. */
    void MoveAxis (const char* code, int axis, double end);

    bool IsFull() const { return lineCount >= maxLines; }
    std::string GetText() const { return out.str(); }

private:
    void EndLine();

    const bool machineCoords;
    std::ostringstream out;
    int lineCount = 0;
};

/** Drilling, boring and tapping: G73, G74, G81 to G89. */
void GenDrillCode (CycleTextCls& out, const CycleCls& cycle);
/** A circular pocket, from the centre outwards: G12, G13. */
void GenPocketCode (CycleTextCls& out, const CycleCls& cycle);
/** A rectangular face in rows along X: G72. */
void GenFacingCode (CycleTextCls& out, const CycleCls& cycle);

/** What a threading line (G76) asks for, in millimetres and radians. */
struct ThreadCycleData
{
    bool machineCoords = false;
    std::string callerModes;
    bool feedOverrideOn = false; // off while the tool is in the thread
    POSITION threadStart;
    POSITION threadEnd;
    double pitch = unset;
    double peakOffset = unset; // of the thread's peak from the drive line; above 0: cuts towards larger X
    double firstCutDepth = unset;
    double threadDepth = unset;
    double degression = 1.0; // the larger, the less each pass cuts
    double compoundAngle = 0.0;
    bool taperEntry = false;
    bool taperExit = false;
    double taperLength = 0.0;
    int springPasses = 0;
};

void GenThreadCode (CycleTextCls& out, const ThreadCycleData& thread);

} // namespace Interpreter
