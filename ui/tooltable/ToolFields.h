#pragma once

#include "ui/tooltable/ToolTypes.h"

#include <functional>
#include <vector>

// A number of the tool record, in whatever form it is stored there.
struct ToolValue
{
    std::function<double (const ToolTableEntry&)> get;
    std::function<void (ToolTableEntry&, double)> set;
};

struct ToolChoice
{
    int code;
    const char* text; // null: a line between the choices
};
using ToolChoices = std::vector<ToolChoice>;

enum class ToolControl
{
    Heading,
    TypeName, // a heading
    Line,
    Name,
    Number,
    Display, // a number to read
    Choice,  // in a list that depends on the type
    Toggles, // one to switch on and off, several to choose from
    Picture,
    Drawing // with the dimensions
};

// One row of a page. What the types don't show takes no place.
struct ToolField
{
    ToolControl control;
    const char* caption; // of a heading: its text
    int gap;             // below; negative: the next row stands beside this one
    ToolTypes types = {ToolUnknown, ToolProbe};

    ToolValue value{};
    const char* units = ""; // a length begins with "mm" and is shown in the units of the display
    struct Range
    {
        double minimum, maximum, interval, step, drag;
    } range{};
    int width = 0; // 0: to the end of the row
    int x = 0;
    ToolChoices (*choices) (int toolType) = nullptr;

    bool IsShownFor (int toolType) const;
    bool IsLength() const;
};
using ToolFields = std::vector<ToolField>;

// The pages of the tool editor.
const ToolFields& generalFields();
const ToolFields& offsetFields();
const ToolFields& toolChangeFields();
const ToolFields& customFields();
const ToolFields& parameterFields();

// Sets to 0 what the tool's type doesn't have. A tool without a type keeps everything.
void clearForeignParameters (ToolTableEntry& tool);
