#include "interpreter/exec/CycleText.h"

namespace Interpreter
{

/**
    Cuts a thread in passes along Z. Depths count from the drive line; the passes between clear and deep leave by a taper
    where the line asks for one:

        clear  ----<-----------------------------.   back at rapid speed
        peak   .......\_______________________/..|   taper at the exit and at the entry
        deep           \_____________________/   |
                       end <--------------- start
*/
class ThreadWriter
{
public:
    ThreadWriter (CycleTextCls& text, const ThreadCycleData& data)
        : out (text), thread (data), outward (data.peakOffset > 0.0 ? 1.0 : -1.0), peak (std::abs (data.peakOffset)),
          depth (std::abs (data.threadDepth)), fullDepth (peak + depth)
    {
        const double start = thread.threadStart.Z, end = thread.threadEnd.Z;
        taper = std::max (0.0, thread.taperLength);
        taperPitch = taper > 0.0 ? std::hypot (taper, depth) * thread.pitch / taper : thread.pitch;
        if (end > start)
            taper = -taper;
        flankShift = std::tan (start < end ? -thread.compoundAngle : thread.compoundAngle);
    }

    void Write()
    {
        out.Begin ("G21 G90 G91.1 G94", thread.callerModes);
        const double firstCut = std::abs (thread.firstCutDepth), power = 1.0 / std::max (1.0, thread.degression);
        for (int pass = 1; ! out.IsFull(); ++pass)
        {
            const double cut = firstCut * std::pow (pass, power);
            if (peak + cut >= fullDepth)
                break;
            WritePass (cut);
        }
        for (int i = 0; i <= thread.springPasses && ! out.IsFull(); ++i)
            WritePass (depth);
        out.Move ("G00", {{"X", thread.threadEnd.X}, {"Y", thread.threadEnd.Y}});
    }

private:
    /** The deeper a pass, the further it is shifted along Z, so that the tool cuts with one flank. */
    void WritePass (double cut)
    {
        const double start = thread.threadStart.X, shift = cut * flankShift;
        const double clear = start + outward * (peak + cut - fullDepth), deep = start + outward * (peak + cut);
        const double taperEnd = start + outward * (peak + cut - depth);
        const double startZ = thread.threadStart.Z - shift, endZ = thread.threadEnd.Z + depth * flankShift - shift;

        out.Move ("G00", {{"X", clear}, {"Z", startZ}});
        if (taper != 0.0 && thread.taperEntry)
        {
            SwitchOverride ("M50P0");
            out.Move ("G33", {{"X", taperEnd}, {"Z", startZ}, {"K", taperPitch}});
            out.Move ("G33", {{"X", deep}, {"Z", startZ - taper}, {"K", taperPitch}});
        }
        else
        {
            out.Move ("G00", {{"X", deep}, {"Z", startZ}});
            SwitchOverride ("M50P0");
        }

        if (taper != 0.0 && thread.taperExit)
        {
            out.Move ("G33", {{"Z", endZ + taper}, {"K", thread.pitch}});
            out.Move ("G33", {{"X", taperEnd}, {"Z", endZ}, {"K", taperPitch}});
        }
        else
            out.Move ("G33", {{"Z", endZ}, {"K", thread.pitch}});
        out.Move ("G00", {{"X", clear}});
        SwitchOverride ("M50P1");
    }

    /** The feed belongs to the pitch while the tool is in the thread. */
    void SwitchOverride (const char* code)
    {
        if (thread.feedOverrideOn)
            out.Line (code);
    }

    CycleTextCls& out;
    const ThreadCycleData& thread;
    const double outward, peak, depth, fullDepth;
    double taper, taperPitch;
    double flankShift;
};

void GenThreadCode (CycleTextCls& out, const ThreadCycleData& thread)
{
    ThreadWriter (out, thread).Write();
}

} // namespace Interpreter
