#pragma once

#include "core/Clock.h"
#include "core/Permission.h"
#include "expr/Evaluator.h"

namespace Kestrovan
{
namespace ExpressionUtils
{

/**
    A text that is evaluated again and again: a line of #Loop, a statement of a device.

    It may stop the machine at each evaluation, so an open door keeps the machine stopped. It may start something only when
    the evaluation before hasn't asked for the same: a key that is held starts once.
*/
class RepeatedText
{
public:
    enum Cause
    {
        Time,     // by the clock: there was no input
        Press,    // the operator has just pressed or moved something
        LatePress // the same, but too long ago: the text starts nothing any more
    };

    explicit RepeatedText (const std::string& text) : parsed (text) { parsed.repeated = this; }

    /** False after an error; the result is then 0. Only the first error is told. */
    bool Evaluate (Evaluator& evaluator, double& result, Cause why = Time);
    /**
        Called in place of Evaluate while the text's condition doesn't hold. After that the text may start the same things again.
    */
    void PassOver() { now = {}; }
    ParsedText& GetText() { return parsed; }

    /**
        This evaluation starts nothing, but what it asks for counts as started: a key that was held all the time must be pressed
        anew. So it is with the first evaluation of all, the first after a stop, and the first after the axes have come to rest by
        a stop, in a pause or at a halt.
    */
    bool OnlyNotes() const;

    // ---- For what the text reads and calls ----

    /** Nobody has pressed anything for this evaluation. */
    bool GoesByClock() const { return cause == Time; }

    /** The one that this thread evaluates, or null. */
    static RepeatedText* Current();
    /** Whether a call that starts something is made. */
    bool MayCall (const std::string& call);
    /** The text has read a value of a device that doesn't answer any more: this evaluation sets nothing in motion. */
    void GoBy (const Silence& device) { silence = device; }
    const Silence& GetSilence() const { return silence; }

private:
    struct Evaluation
    {
        Permission permission; // taken when it began
        double begin = Clock::Seconds();
        std::set<std::string> calls; // those that start something
        bool hasStarted = false;     // one of them was made
    };

    bool IsMovedByHand() const;

    ParsedText parsed;
    Evaluation before{{}, 0.0, {}, false}, now = before;
    Cause cause = Time;
    Silence silence;
    ExprServices* services = nullptr;
    bool hasFailed = false;
};

} // namespace ExpressionUtils
} // namespace Kestrovan
