#pragma once

#include <cstdint>
#include <string>
#include <vector>

// A part of a program line that the listing draws in one colour.
struct ColouredText
{
    std::wstring text;
    uint32_t colour;
};

// `room`: characters up to the right edge. A line that doesn't fit ends in "...".
std::vector<ColouredText> colourGCode (const std::wstring& line, double room);
