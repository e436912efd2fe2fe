#pragma once

#include "core/Permission.h"
#include "expr/Value.h"

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace Kestrovan
{
namespace ExpressionUtils
{

/**
    While one lives, its thread runs a text that is run again and again, as for each report of a device. A call that the run
   before has made too, be it by a key that is held, was asked for then: what has stopped the machine since has stopped that as
   well.
*/
class Repetition
{
public:
    struct Call
    {
        Permission permission;
        bool stops = false; // and keeps the machine so
        std::set<std::string> read; // that it went by
    };
    using Calls = std::map<std::string, Call>;

    enum Kind
    {
        OfDevice, // its reports
        OfTicks,  // by time, whatever happens; scripts in them decide by themselves when to ask
        AtRest    // the same as the machine has just come to rest: that is nobody's wish to go on
    };

    /** What its thread does for others while it waits is none of it. */
    explicit Repetition (Calls before, Kind kind = OfDevice);
    ~Repetition();
    Repetition (const Repetition&) = delete;
    Repetition& operator= (const Repetition&) = delete;

    enum Effect
    {
        Moves, // it may set the machine in motion
        Ends,  // it takes back what the same function has done with another value
        Stops,
        RunsScript
    };
    /** Each statement of its thread goes by values of its own. */
    static void BeginStatement();
    /** Its thread goes by the value of a variable. */
    static void NoteRead (const std::string& name, bool isKnown);
    /** Empty when the call is new. */
    static std::optional<Call> FindEarlier (const std::string& name, const std::vector<Value>& args, Effect effect);
    const Calls& GetCalls() const { return calls; }
    /** With those of the run before that went by what nobody knows now: the key may still be held. */
    Calls GetHeldCalls() const;

private:
    const Calls last;
    const Kind kind;
    const int depth;
    Calls calls;
    std::set<std::string> read, unknown; // variables; the former by this statement
    Repetition* const outer;
};

} // namespace ExpressionUtils
} // namespace Kestrovan
