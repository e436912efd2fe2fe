#pragma once

#include "ui/widgets/Toolbar.h"

// What a line of a toolbar file defines.
struct ToolbarButtonStruct
{
    static constexpr int separatorBar = -1, spacer = -2, flexibleSpacer = -3;

    int typ = 0; // 1: opens a menu of values; 2, "typ=slider", is an ordinary button
    int kind = ToolbarCommand;
    int id = 0;       // the command, or one of the spaces above; the others: script bit and index
    std::string code; // script, expression or library
    std::string name;
    int num = -1; // key of a pendant
    std::string tooltip;
    std::string image;        // file, relative to the profile
    bool imagechange = false; // draw it in the button's colour
    float stroke = -1.0f;
    juce::Colour color{juce::uint32 (0)}; // transparent: the toolbar's own
    std::string updown, enable;           // expressions
    bool update = false;                  // on every tick
    int size = 0;
    std::string val, param;
};

using ToolbarEntries = std::vector<std::unique_ptr<ToolbarButtonStruct>>;

// One trimmed line of UTF-8; null when it defines nothing. The index counts the entries kept, from 1 on.
std::unique_ptr<ToolbarButtonStruct> parseToolbarLine (const std::string& line, int index);
void loadToolbarFile (const juce::File& file, ToolbarEntries& entries);
