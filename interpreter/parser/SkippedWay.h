#pragma once

#include "core/Vector.h"

#include <vector>

namespace Interpreter
{

/**
    How the skipped lines would have brought a lathe's tool to where they end. The part stands in every other way there, and no
    program tells its shape, so the tool goes as they went, without their detours:

        o---------------.   it begins in front of the part
                        |
             .----------'
             |   .---.      a pass that came back to its way is left out
             v---+---'
        =========
*/
class SkippedWay
{
public:
    enum Kind
    {
        Rapid,
        Cut,
        Closed // nobody can repeat it: an arc, a thread, one that turns the part
    };
    struct Leg
    {
        VECTOR end;
        Kind kind;
    };

    /** Another tool begins anew. To its first place it comes from wherever it is, as at each start of the program. */
    void Add (Kind kind, const VECTOR& start, const VECTOR& end, int toolNumber);
    /** The part has turned where the tool stands. */
    void Turn();

    /** The first one ends as far in front as the tool has been: nothing stands in its way across from there on. */
    const std::vector<Leg>& GetLegs() const { return legs; }
    bool IsKnown() const;

private:
    void CutShort (const VECTOR& start, const VECTOR& end);

    std::vector<Leg> legs;
    int tool = -1;
};

} // namespace Interpreter
