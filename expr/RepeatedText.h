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

    A stop in such a text is made each time, so an open door keeps the machine stopped. A call that starts something isn't made
    when the evaluation before has asked for it, too: a key that is held starts once.
*/
class RepeatedText
{
public:
    enum Cause
    {
        Time,     // nobody has done anything
        Press,    // somebody has just pressed or moved something
        LatePress // the same, but some time ago: it starts nothing any more
    };

    explicit RepeatedText (const std::string& text) : parsed (text) { parsed.repeated = this; }

    /** False after an error; the result is then 0. Only the first error is told. */
    bool Evaluate (Evaluator& evaluator, double& result, Cause why = Time);
    /** It isn't evaluated, as its condition doesn't hold: whatever it asks for next is new. */
    void PassOver() { now = {}; }
    ParsedText& GetText() { return parsed; }

    /**
        This evaluation only notes what it would start or jog: the first one of all, the first one after a stop, and the first one
        after the axes have come to rest by a stop, in a pause or at a halt.
    */
    bool OnlyNotes() const;

    // ---- For what the text reads and calls ----

    /** The one that this thread evaluates, or null. */
    static RepeatedText* Current();
    /** Whether a call that starts something is made. */
    bool MayCall (const std::string& call);
    /** It has read a value of a silent device, which had told another one: the text sets nothing in motion. */
    void GoBy (const Silence& device) { silence = device; }
    const Silence& GetSilence() const { return silence; }

private:
    friend class Evaluator;

    struct Evaluation
    {
        Permission permission; // of its begin
        double begin = Clock::Seconds();
        std::set<std::string> calls; // that start something
    };

    ParsedText parsed;
    Evaluation before{{}, 0.0, {}}, now = before;
    Cause cause = Time;
    Silence silence;
    ExprServices* services = nullptr;
    bool hasFailed = false;
};

} // namespace ExpressionUtils
} // namespace Kestrovan
