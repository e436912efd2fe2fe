#pragma once

#include "core/Permission.h"
#include "expr/Value.h"

#include <map>
#include <optional>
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
    using Calls = std::map<std::string, Permission>;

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

    /** Of a call that may set the machine in motion; empty when it is new. endsEarlier: it takes back what the same function has
       done with another value. */
    static std::optional<Permission> FindEarlier (const std::string& name, const std::vector<Value>& args, bool runsScript,
                                                  bool endsEarlier = false);
    const Calls& GetCalls() const { return calls; }

private:
    const Calls last;
    const Kind kind;
    const int depth;
    Calls calls;
    Repetition* const outer;
};

} // namespace ExpressionUtils
} // namespace Kestrovan
