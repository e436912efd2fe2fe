/*
 * Translates parts of a cube's state into whole numbers and back. Turns are read as the digits of
 * a number, while places and order of a group of cubies go through Group, which ranks them with a
 * table of binomials. Each Coordinate joins the count of its values with a function that reads the
 * number from a cube and one that writes it. The writer changes a single array of the cube and
 * leaves the rest as it was. Get and Set must mirror each other step by step, or a number would
 * not survive the round trip.
 */
#include "expr/cube/Cubies.h"

namespace CubeSolver
{

namespace
{
// Pascal's triangle, filled row by row because each row needs the one before. Where k exceeds n
// the entry is 0, which both directions of Group rely on.
struct Binomials
{
    constexpr Binomials()
    {
        for (int n = 0; n < edgeCount; ++n)
            for (int k = 0; k <= edgeCount; ++k)
                values[n][k] = k == 0 ? 1 : n == 0 ? 0 : values[n - 1][k - 1] + values[n - 1][k];
    }

    // The extra column is for k = edgeCount, which is reached when a group takes in all the edges.
    int values[edgeCount][edgeCount + 1] = {};
};
constexpr Binomials binomials;

constexpr int Binomial (int n, int k)
{
    return binomials.values[n][k];
}

/** A group of cubies with consecutive numbers. Where they are and in which order makes one number: the rank of the
    combination of places times the number of orders, plus the rank of the order. */
struct Group
{
    int first;
    int count;
    /** The slice edges are counted from the last place down, so that their solved state has the number 0. */
    bool fromLast;

    constexpr int Orders() const
    {
        int orders = 1;
        for (int i = 2; i <= count; ++i)
            orders *= i;
        return orders;
    }

    template <typename Array>
    int Get (const Array& places) const
    {
        const int size = static_cast<int> (places.size());
        int list[edgeCount] = {};
        int combination = 0, found = 0;
        for (int i = 0; i < size; ++i)
        {
            const int cubie = places[Place (i, size)];
            if (cubie < first || cubie >= first + count)
                continue;
            list[fromLast ? count - 1 - found : found] = cubie;
            // Adds C(i, n) for the n-th cubie found at place i. Three cubies at places 0, 1 and 5
            // give C(0, 1) + C(1, 2) + C(5, 3) = 0 + 0 + 10 = 10.
            combination += Binomial (i, ++found);
        }

        int order = 0;
        // Rotates the front of the list to the left until the highest cubie is at its end, then
        // goes on with one fewer; the rotations are digits with the bases count down to 2. With
        // cubies 0 to 2, the list 2, 0, 1 needs one rotation and then none, so the order is 2 * 1
        // + 0 = 2.
        for (int j = count - 1; j > 0; --j)
        {
            int rotations = 0;
            // The limit on the rotations ends the loop even when the cubie is missing from the
            // list.
            for (; list[j] != first + j && rotations <= j; ++rotations)
                std::rotate (list, list + 1, list + j + 1);
            order = (j + 1) * order + rotations;
        }
        return combination * Orders() + order;
    }

    /** Fills the places of other cubies with the mark, or with those cubies in ascending order when it is -1. */
    template <typename Array>
    void Set (Array& places, int value, int mark) const
    {
        const int size = static_cast<int> (places.size());
        int list[edgeCount] = {};
        for (int i = 0; i < count; ++i)
            list[i] = first + i;
        int order = value % Orders(), combination = value / Orders();
        // Undoes the rotations of Get, the last one first, and so to the right. Order 2 gives 0
        // for j = 1 and 1 for j = 2, which turns 0, 1, 2 into 2, 0, 1.
        for (int j = 1; j < count; ++j)
        {
            for (int rotations = order % (j + 1); rotations > 0; --rotations)
                std::rotate (list, list + j, list + j + 1);
            order /= j + 1;
        }

        int left = count, other = first == 0 ? count : 0;
        places.fill (-1);
        // From the highest place down, a cubie sits wherever its binomial still fits into the
        // rest. For 10 and three cubies, C(6, 3) = 20 is too much, C(5, 3) = 10 fits, and the rest
        // of 0 leads to places 1 and 0. Below i = left the binomial is 0, so every cubie finds a
        // place.
        for (int i = size - 1; i >= 0 && left > 0; --i)
        {
            const int rank = Binomial (i, left);
            if (combination < rank)
                continue;
            combination -= rank;
            --left;
            places[Place (i, size)] = list[fromLast ? count - 1 - left : left];
        }
        for (int& place : places)
        {
            if (place >= 0)
                continue;
            place = mark >= 0 ? mark : other;
            // Steps over the group's own numbers, so that with mark -1 the array is a full
            // permutation again.
            if (++other == first)
                other += count;
        }
    }

private:
    size_t Place (int i, int size) const { return static_cast<size_t> (fromLast ? size - 1 - i : i); }
};

// The enumerators are used as numbers, so the cubies of each group must follow one another without
// a gap.
constexpr Group sliceEdges{FR, 4, true}, sixCorners{URF, 6, false}, sixEdges{UR, 6, false};
constexpr Group firstEdges{UR, 3, false}, lastEdges{UB, 3, false};
constexpr Group allCorners{URF, cornerCount, false}, allEdges{UR, edgeCount, false};

// The turns of all cubies but the last are the digits of a number; the last one follows from the others.
template <typename Array>
int GetTurns (const Array& turns, int base)
{
    int value = 0;
    for (size_t i = 0; i + 1 < turns.size(); ++i)
        value = base * value + turns[i];
    return value;
}

// In base 3, the value 5 gives the last two free digits 1 and 2. Their sum is 3, so the final turn
// is 0.
template <typename Array>
void SetTurns (Array& turns, int base, int value)
{
    int sum = 0;
    for (size_t i = turns.size() - 1; i-- > 0; value /= base)
    {
        turns[i] = static_cast<std::int8_t> (value % base);
        sum += turns[i];
    }
    // Makes the sum of all turns a multiple of the base; the outer remainder turns a full base
    // into 0.
    turns.back() = static_cast<std::int8_t> ((base - sum % base) % base);
}
}

// 3^7 values, as the eighth corner follows from the other seven; likewise 2^11 for the flip of
// twelve edges.
const Coordinate twist{2187, [] (const CubieCube& c) { return GetTurns (c.co, 3); },
                       [] (CubieCube& c, int value) { SetTurns (c.co, 3, value); }};
const Coordinate flip{2048, [] (const CubieCube& c) { return GetTurns (c.eo, 2); },
                      [] (CubieCube& c, int value) { SetTurns (c.eo, 2, value); }};
// C(12, 4) * 4! = 495 * 24 = 11880 values.
const Coordinate FRtoBR{11880, [] (const CubieCube& c) { return sliceEdges.Get (c.ep); },
                        [] (CubieCube& c, int value) { sliceEdges.Set (c.ep, value, -1); }};
const Coordinate URFtoDLF{20160, [] (const CubieCube& c) { return sixCorners.Get (c.cp); },
                          [] (CubieCube& c, int value) { sixCorners.Set (c.cp, value, -1); }};
const Coordinate URtoDF{665280, [] (const CubieCube& c) { return sixEdges.Get (c.ep); },
                        [] (CubieCube& c, int value) { sixEdges.Set (c.ep, value, -1); }};
// The places of other edges all get BR, so the array is no permutation afterwards. The mark must
// lie outside the group, or Get would count it.
const Coordinate URtoUL{1320, [] (const CubieCube& c) { return firstEdges.Get (c.ep); },
                        [] (CubieCube& c, int value) { firstEdges.Set (c.ep, value, BR); }};
const Coordinate UBtoDF{1320, [] (const CubieCube& c) { return lastEdges.Get (c.ep); },
                        [] (CubieCube& c, int value) { lastEdges.Set (c.ep, value, BR); }};
const Coordinate URFtoDRB{40320, [] (const CubieCube& c) { return allCorners.Get (c.cp); },
                          [] (CubieCube& c, int value) { allCorners.Set (c.cp, value, -1); }};
// 12! values, which still fit into an int of 32 bits. With every edge in the group the combination
// is 0 and the number is the order alone.
const Coordinate URtoBR{479001600, [] (const CubieCube& c) { return allEdges.Get (c.ep); },
                        [] (CubieCube& c, int value) { allEdges.Set (c.ep, value, -1); }};

} // namespace CubeSolver
