/*
 * Fills the tables that let the search use look-ups instead of turning cubies. BuildTables makes
 * them once per process through a Builder, which for each table first tries a file in the cache
 * folder and otherwise calculates and saves it. Move tables give a coordinate's value after a
 * move, the merged table joins two groups of three edges, and pruning tables give distances to the
 * solved state. Pruning tables are calculated from move tables, so the order in Build matters.
 */
#include "expr/cube/Tables.h"

#include "core/ReplaceFile.h"

#include <cerrno>
#include <sys/stat.h>

namespace CubeSolver
{

namespace
{
constexpr size_t maxFolderLength = 500;

bool IsTooLong (const char* folder)
{
    if (std::strlen (folder) < maxFolderLength)
        return false;
    std::fputs ("Path to cache tables is too long\n", stderr);
    return true;
}

template <typename Entry>
bool ReadTableFile (const char* folder, const std::string& name, std::vector<Entry>& entries)
{
    if (folder == nullptr || IsTooLong (folder))
        return false;
    const std::string path = std::string (folder) + "/" + name;
    FILE* file = std::fopen (path.c_str(), "rb");
    // The caller has set the size, and the file must hold at least that many raw entries. There is
    // no header, so a change in the numbering of a coordinate calls for an emptied folder.
    const bool read = file != nullptr && std::fread (entries.data(), sizeof (Entry), entries.size(), file) == entries.size();
    if (file != nullptr)
        std::fclose (file);
    if (! read)
        std::fprintf (stderr, "Cache table %s was not found. Recalculating.\n", path.c_str());
    return read;
}

template <typename Entry>
void WriteTableFile (const char* folder, const std::string& name, const std::vector<Entry>& entries)
{
    if (folder == nullptr)
        return;
    // Later tables find the folder already there, so EEXIST is no failure. If nothing can be
    // saved, the table in memory still serves.
    if (mkdir (folder, 0775) != 0 && errno != EEXIST)
    {
        std::fputs ("cannot create cache tables directory\n", stderr);
        return;
    }
    if (! IsTooLong (folder))
        replaceFile (std::string (folder) + "/" + name,
                     {reinterpret_cast<const char*> (entries.data()), entries.size() * sizeof (Entry)});
}

/** Builds the twelve tables one after the other; what the folder holds is read. */
class Builder
{
public:
    Builder (Tables& t, const char* f) : tables (t), folder (f) {}

    void Build()
    {
        // Six edges on eight places make 8 * 7 * 6 * 5 * 4 * 3 = 20160. Quarter turns of R, F, L
        // and B can lead out of this range, so only second-phase moves may be looked up in that
        // table.
        constexpr int layerEdgeOrders = 20160; // URtoDF while all six edges are in U and D
        Moves ("twistMove", tables.twistMove, twist, twist.count, MultiplyCorners);
        Moves ("flipMove", tables.flipMove, flip, flip.count, MultiplyEdges);
        Moves ("FRtoBR_Move", tables.FRtoBRMove, FRtoBR, FRtoBR.count, MultiplyEdges);
        Moves ("URFtoDLF_Move", tables.URFtoDLFMove, URFtoDLF, URFtoDLF.count, MultiplyCorners);
        Moves ("URtoDF_Move", tables.URtoDFMove, URtoDF, layerEdgeOrders, MultiplyEdges);
        Moves ("URtoUL_Move", tables.URtoULMove, URtoUL, URtoUL.count, MultiplyEdges);
        Moves ("UBtoDF_Move", tables.UBtoDFMove, UBtoDF, UBtoDF.count, MultiplyEdges);
        Merge();

        Phase2Pruning ("Slice_URFtoDLF_Parity_Prun", tables.sliceURFtoDLFParity, tables.URFtoDLFMove);
        Phase2Pruning ("Slice_URtoDF_Parity_Prun", tables.sliceURtoDFParity, tables.URtoDFMove);
        Phase1Pruning ("Slice_Twist_Prun", tables.sliceTwist, tables.twistMove, twist.count);
        Phase1Pruning ("Slice_Flip_Prun", tables.sliceFlip, tables.flipMove, flip.count);
    }

private:
    template <typename Entry, typename Function>
    void ReadOrMake (const char* name, std::vector<Entry>& entries, size_t size, Function make)
    {
        entries.resize (size);
        if (ReadTableFile (folder, name, entries))
            return;
        // A failed read may have left part of a file in the entries, so make has to set every one.
        make();
        WriteTableFile (folder, name, entries);
    }

    void Moves (const char* name, MoveTable& table, const Coordinate& coordinate, int count,
                void (*multiply) (CubieCube&, const CubieCube&))
    {
        // Rows are values and columns are moves, filled in the order 3 * face + power - 1: value 2
        // with R2 lands at 2 * 18 + 4 = 40.
        ReadOrMake (name, table.entries, static_cast<size_t> (count * moveCount),
                    [&]
                    {
                        auto entry = table.entries.begin();
                        for (int value = 0; value < count; ++value)
                        {
                            CubieCube cube;
                            coordinate.set (cube, value);
                            for (int face = 0; face < faceCount; ++face)
                            {
                                for (int power = 1; power <= 3; ++power)
                                {
                                    multiply (cube, GetTurn (face));
                                    *entry++ = static_cast<std::int16_t> (coordinate.get (cube));
                                }
                                multiply (cube, GetTurn (face)); // the fourth quarter turn restores it
                            }
                        }
                    });
    }

    static int MergeURtoULandUBtoDF (int urToUl, int ubToDf)
    {
        CubieCube a, b;
        URtoUL.set (a, urToUl);
        UBtoDF.set (b, ubToDf);
        // BR marks a place that holds no edge of the group. Two groups claiming the same place
        // give -1, which no real cube has; otherwise b ends up with all six edges.
        for (size_t i = 0; i < 8; ++i)
        {
            if (a.ep[i] == BR)
                continue;
            if (b.ep[i] != BR)
                return -1;
            b.ep[i] = a.ep[i];
        }
        return URtoDF.get (b);
    }

    void Merge()
    {
        constexpr int count = Tables::mergedCount;
        ReadOrMake ("MergeURtoULandUBtoDF", tables.merged, count * count,
                    [this]
                    {
                        auto entry = tables.merged.begin();
                        for (int a = 0; a < count; ++a)
                            for (int b = 0; b < count; ++b)
                                *entry++ = static_cast<std::int16_t> (MergeURtoULandUBtoDF (a, b));
                    });
    }

    /** Walks outwards from the solved state 0; the function calls back with every neighbour of a state. */
    template <typename Neighbours>
    void Pruning (const char* name, PruningTable& table, int count, Neighbours forNeighbours)
    {
        // Two states share a byte, so an odd count is rounded up.
        ReadOrMake (name, table.entries, static_cast<size_t> ((count + 1) / 2),
                    [&]
                    {
                        std::fill (table.entries.begin(), table.entries.end(), std::uint8_t (0xff));
                        table.SetPruning (0, 0);
                        // Distance grows layer by layer, so the first visit to a state comes by a
                        // shortest way and later ones must not overwrite it. As the moves can be
                        // undone by moves of the same set, this is also the distance back to
                        // solved.
                        std::vector<int> layer{0}, next;
                        for (int distance = 1; ! layer.empty(); ++distance)
                        {
                            next.clear();
                            for (int state : layer)
                            {
                                forNeighbours (state,
                                               [&] (int neighbour)
                                               {
                                                   if (table.GetPruning (neighbour) != PruningTable::unreached)
                                                       return;
                                                   table.SetPruning (neighbour, distance);
                                                   next.push_back (neighbour);
                                               });
                            }
                            layer.swap (next);
                        }
                    });
    }

    void Phase1Pruning (const char* name, PruningTable& table, const MoveTable& turnMoves, int turnCount)
    {
        // The numbering must be the one Phase1 uses for its look-ups. Multiplying the places by 24
        // picks order 0, since the order does not matter in that phase.
        Pruning (name, table, turnCount * sliceCount,
                 [&] (int state, auto visit)
                 {
                     for (int move = 0; move < moveCount; ++move)
                         visit (sliceCount * turnMoves.Get (state / sliceCount, move) +
                                tables.FRtoBRMove.Get (24 * (state % sliceCount), move) / 24);
                 });
    }

    void Phase2Pruning (const char* name, PruningTable& table, const MoveTable& orderMoves)
    {
        // These are 967680 states. State 59 splits into order 59 / 48 = 1, slice 29 % 24 = 5 and
        // parity 1, the reverse of the index in SearchState::Bound.
        Pruning (name, table, 20160 * 24 * 2,
                 [&] (int state, auto visit)
                 {
                     for (int move : phase2Moves)
                         visit ((24 * orderMoves.Get (state / 48, move) + tables.FRtoBRMove.Get (state / 2 % 24, move)) * 2 +
                                MoveParity (state % 2, move));
                 });
    }

    Tables& tables;
    // Null turns off reading and writing. The text is not copied and must last until Build
    // returns.
    const char* folder;
};
}

void Tables::Turn (CoordCube& cube, int move) const
{
    cube.twist = twistMove.Get (cube.twist, move);
    cube.flip = flipMove.Get (cube.flip, move);
    cube.parity = MoveParity (cube.parity, move);
    cube.FRtoBR = FRtoBRMove.Get (cube.FRtoBR, move);
    cube.URFtoDLF = URFtoDLFMove.Get (cube.URFtoDLF, move);
    cube.URtoUL = URtoULMove.Get (cube.URtoUL, move);
    cube.UBtoDF = UBtoDFMove.Get (cube.UBtoDF, move);
    // Worked out from the two groups just turned, since the move table for all six edges covers
    // only part of their range; -1 stands for groups beyond the merged table.
    cube.URtoDF = std::max (cube.URtoUL, cube.UBtoDF) < mergedCount ? Merge (cube.URtoUL, cube.UBtoDF) : -1;
}

const Tables& BuildTables (const char* cacheFolder)
{
    // A local static is made on the first call, even with several threads, and later calls have
    // their folder ignored. It lasts to the end of the process, so SearchState can keep a
    // reference.
    static const Tables tables = [cacheFolder]
    {
        Tables made;
        Builder (made, cacheFolder).Build();
        return made;
    }();
    return tables;
}

} // namespace CubeSolver
