#pragma once

#include "core/NamedValues.h"
#include "core/Position.h"
#include "machine/MotionCmd.h"

#include <array>
#include <map>
#include <optional>
#include <vector>

namespace Interpreter
{

class ModalStateCls;

/**
    Where the machine stands at the end of each line of a program, found out while the program loads. These places hold as long as
    offsets and parameters are the same as then, apart from those that the program itself has set up to that line.
*/
class MachinePlacesCls
{
public:
    /** Four positions, six vectors, four numbers and a matrix, as GetOffsets lists them. IsOwn goes by this order. */
    using Offsets = std::array<double, 4 * axisCount + 6 * 3 + 4 + 12>;

    MachinePlacesCls() = default;
    MachinePlacesCls (int lineCount, const ModalStateCls& atStart);

    /** In the order of the run. The axes of the move count as named from here on. */
    void AddMove (const MotionCmd::Data& record);
    /** Called after the line's moves; not under tool compensation, which sends them later and beside the programmed path. */
    void EndLine (int line, const ModalStateCls& state);

    /** The program reads a parameter, so its moves may depend on it. Doesn't count when the program has set it before. */
    void UseParameter (const std::string& name, const Kestrovan::NameValueCls& table);
    void SetParameter (const std::string& name);

    /**
        An axis that the program has not named yet has no value. False when the program doesn't reach the line, or offsets or
        parameters have changed.
    */
    bool Get (int line, const ModalStateCls& now, POSITION& end) const;

    /** Whether the program would still go to the same places, apart from what it sets up itself. */
    bool Holds (const ModalStateCls& now) const { return Holds (wholeProgram, now); }

private:
    static constexpr int wholeProgram = -1;

    bool Holds (int line, const ModalStateCls& now) const;
    bool IsOwn (size_t offset, int line) const;
    void Set (int line, const POSITION& machine);

    std::vector<int> reached;             // by line: the step, 0 where the program does not come
    std::vector<double> axes[axisCount];  // by line; empty for an axis that the program never names
    std::vector<int> placedBy[axisCount]; // by line: the step of the last move that named the axis
    int step = 1;                         // counts the lines of the run
    int lastGiven[axisCount] = {};
    bool named[axisCount] = {};
    Offsets offsets{}; // at the start
    std::vector<double> tables;
    std::map<std::string, std::optional<double>> parameters;     // without a value: set by the program before it was read
    std::array<int, std::tuple_size<Offsets>::value> ownSince{}; // the step in which the program has changed the offset
};

} // namespace Interpreter
