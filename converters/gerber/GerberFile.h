#pragma once

#include "converters/gerber/Apertures.h"

#include <deque>
#include <functional>

namespace Gerber
{
// One thing that a file draws, in mm.
struct Element
{
    enum Kind
    {
        Flash = 1, // at its one point
        Track,
        Region
    };
    Kind kind;
    const Aperture* aperture; // null: none was chosen
    bool clears;              // it takes copper away
    std::vector<Point> points;
};

// A layer of a circuit board
struct Board
{
    std::deque<Aperture> apertures;
    std::vector<Element> elements;    // in the order of the file
    std::vector<std::string> remarks; // what was not applied, or is wrong
    bool failed = false;              // the file is wrong, and there is no telling what else it draws
};

// False: stopped. Progress gets the part that is read.
bool readBoard (const std::string& text, double tolerance, Board& board, const std::function<bool (double)>& progress);
}
