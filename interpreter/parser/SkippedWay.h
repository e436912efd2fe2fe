#pragma once

#include "core/Vector.h"

#include <limits>
#include <vector>

namespace Interpreter
{

/**
    How the skipped lines would have brought a lathe's tool to where they end. The part stands in every other way there, and no
    program tells its shape, so the tool goes as they went, without their detours, from off the part:

                          o    further than all those lines from the axis, and in front of them
             .-----------'
             |   .---.    a pass that came back to its way is left out
             v---+---'
        =========
        .  .  .  .  .  .  .  the axis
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

    /** In machine coordinates, also the axis of the part, which is a place in X. */
    void Add (Kind kind, const VECTOR& start, const VECTOR& end, double axis);
    /** The part has turned where the tool stands. */
    void Turn();
    /** Another one begins anew: to its first place it comes from wherever it is, as at each start of the program. */
    void ChangeTool();
    /** The operator may turn the part over: from in front of all that was cut, and further off, the way begins anew. */
    void Halt (const VECTOR& place);
    /** And it has not moved yet. */
    bool IsChanged() const { return isChanged && legs.empty(); }

    const std::vector<Leg>& GetLegs() const { return legs; }
    bool IsKnown() const;
    /** Whoever stands there, or further off in X and Z, has nothing in his way: it is on the side of the part where this begins.
     */
    VECTOR GetOff() const;
    bool IsOff (const VECTOR& place, double further = -near) const;

private:
    static constexpr double near = 0.05; // mm, as somebody jogs

    struct Extent
    {
        void Add (const VECTOR& place);
        double GetFurthestX (int side) const { return side < 0 ? lowestX : highestX; }

        double lowestX = std::numeric_limits<double>::infinity(), highestX = -lowestX, front = highestX;
    };

    void CutShort (const VECTOR& start, const VECTOR& end);

    std::vector<Leg> legs;
    bool isChanged = false;
    int side = 0; // of the axis, which moves with each offset: 1 or -1 in X; 0: on it
    Extent all, cuts;
};

} // namespace Interpreter
