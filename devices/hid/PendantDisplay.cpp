/*
 * Turns the state of the machine and the settings into the reports that two kinds of pendant show.
 * The HB04B gets text: GetLines picks a page by wheelMode, and UpdateDisplay packs its title and
 * lines into fixed widths. The HB04 gets a block of binary words instead. Both split their numbers
 * with Parts, so rounding, carry and values that can't be shown are treated alike, and both return
 * what SendToDisplay tells.
 */
#include "core/Axis.h"
#include "core/Live.h"
#include "core/StringUtils.h"
#include "core/Units.h"
#include "devices/hid/HidServices.h"
#include "devices/hid/Pendant.h"
#include "settings/Settings.h"

#include <cmath>

namespace
{
constexpr double secondsPerMinute = 60.0;

// A number as the displays take it: whole part and decimals, without the sign.
struct Parts
{
    Parts (double value, double scale)
    {
        // Rounding can fill up the decimals, and then they carry: 1.99996 at a scale of 10000 has
        // a rest of 10000, which becomes 2 and 0 instead of 1 and 10000.
        const double whole = std::floor (std::abs (value)), rest = std::round ((std::abs (value) - whole) * scale);
        const bool carry = rest >= scale;
        // False for NaN and infinity too, and tested before the conversion to int, which is
        // undefined for them. Staying below the largest int leaves room for the carry.
        isShown = whole < double (std::numeric_limits<int>::max());
        wholes = isShown ? int (whole) + carry : 0;
        decimals = isShown && ! carry ? int (rest) : 0;
    }
    bool isShown; // neither too large nor no number at all
    int wholes, decimals;
};

// -3.14159 with 3 decimals gives "   -3.142"; a number that can't be shown gives as many blanks, 5
// + 1 + 3. The sign comes from the value, as a whole part of 0 can't keep it.
std::string numberText (double value, int decimals)
{
    constexpr size_t width = 5;
    const Parts parts (value, std::pow (10.0, decimals));
    if (! parts.isShown)
        return std::string (width + 1 + size_t (decimals), ' ');
    const auto wholes = (value < 0.0 ? "-" : "") + std::to_string (parts.wholes);
    return padLeftCopy (wholes, width, ' ') + "." + padLeftCopy (std::to_string (parts.decimals), size_t (decimals), '0');
}

std::string percentText (double factor)
{
    return numberText (100.0 * factor, 1) + "%";
}

// Low byte first: 330 is 0x014a and goes out as 4a 01.
void appendWord (std::vector<uint8_t>& bytes, int word)
{
    bytes.push_back (uint8_t (word));
    bytes.push_back (uint8_t (word >> 8));
}
}

// ---- HB04B: a title and three lines ----

bool HidMpg_HB04B::UpdateDisplay()
{
    constexpr size_t titleWidth = 11, lineWidth = 16;
    const auto lines = GetLines();
    std::vector<uint8_t> bytes{0xfe, 0xfd, 0x0c};
    for (size_t i = 0; i < lines.size(); ++i)
    {
        auto line = lines[i];
        // Cuts what is too long as well as filling up, so that each line starts at a fixed byte.
        line.resize (i == 0 ? titleWidth : lineWidth, ' ');
        bytes.insert (bytes.end(), line.begin(), line.end());
    }
    return SendToDisplay (bytes);
}

HidMpg_HB04B::Lines HidMpg_HB04B::GetLines() const
{
    switch (wheelMode)
    {
        case WheelOff: return {"", "", "   Kestrovan", ""};
        case WheelJogs: return GetPositionLines();
        case WheelSpeed: return GetSpeedLines();
        case WheelSpindle:
            return {"Spindle",
                    "RPM: " +
                        numberText (services.GetMachine().GetSpindleSpeed(), services.GetSettings().uiPositionNoOfDecimals - 1),
                    ">Ovrd: " + percentText (readLive (services.GetSettings().speedSpindleOverride)), ""};
        case WheelInfo: return GetInfoLines();
    }
    return {};
}

HidMpg_HB04B::Lines HidMpg_HB04B::GetPositionLines() const
{
    const auto& machine = services.GetMachine();
    const auto position = showMachine ? machine.GetMotorUnitsPosition() : machine.GetWorkUnitsPosition();
    Lines lines{showMachine ? "Machine" : "Work"};
    for (int i = 0; i < 3; ++i)
    {
        // Group 1 shows the axes 3, 4 and 5. axisGroup must keep the last of its three within
        // axisLetters and the position.
        const int axis = 3 * axisGroup + i;
        lines[size_t (i) + 1] = std::string (1, axisLetters[axis]) + ":" +
                                numberText (position.values[axis], services.GetSettings().uiPositionNoOfDecimals);
    }
    return lines;
}

// The marks stand at what the wheel changes.
HidMpg_HB04B::Lines HidMpg_HB04B::GetSpeedLines() const
{
    const auto& settings = services.GetSettings();
    const double speed = services.GetMachine().GetSpeed() * secondsPerMinute / (settings.units == 1 ? mmPerInch : 1.0);
    // Takes the opposite target: a line is marked unless the other override alone is chosen, so a
    // target that is neither of the two marks both lines.
    const auto mark = [this] (int other) { return overrideTarget != other ? ">" : " "; };
    return {"Speed", "Spd: " + numberText (speed, settings.uiPositionNoOfDecimals - 1),
            mark (TraverseOnly) + ("FOvr: " + percentText (readLive (settings.speedFeedOverride))),
            mark (FeedOnly) + ("ROvr: " + percentText (readLive (settings.speedTraverseOverride)))};
}

HidMpg_HB04B::Lines HidMpg_HB04B::GetInfoLines() const
{
    const auto& settings = services.GetSettings();
    bool steps = false;
    double speed = 0.0, rounding = 0.0;
    // Modes count from 1, their settings from 0. Mode 0 has no entry, so the page shows False and
    // zeros.
    if (state.mode > 0)
    {
        steps = settings.ioMPGModeStep[state.mode - 1] != 0;
        speed = settings.ioMPGModeSpeed[state.mode - 1] * secondsPerMinute / (settings.units == 1 ? mmPerInch : 1.0);
        rounding = settings.ioMPGModeRound[state.mode - 1];
    }
    const int decimals = settings.uiPositionNoOfDecimals;
    return {"Info", std::string ("Step:  ") + (steps ? "True" : "False"), "Speed: " + numberText (speed, decimals) + "%",
            "Round: " + numberText (rounding, decimals) + "%"};
}

// ---- HB04: numbers in a fixed block ----

bool HidMpg_HB04::UpdateDisplay()
{
    constexpr double scale = 10000.0;
    constexpr int notPositive = 0x8000, size = 42;
    std::vector<uint8_t> bytes{0xfe, 0xfd, 5};
    for (int i = 0; i < 6; ++i)
    {
        const double value = services.GetMachine().GetMotorPositionAxis (i % 3);
        const Parts parts (value, scale);
        // Looks at the number after the carry, since 65535.99996 becomes 65536, which no longer
        // fits into a word.
        const bool fits = parts.isShown && parts.wholes <= 0xffff;
        appendWord (bytes, fits ? parts.wholes : 0);
        // Decimals up to 9999 leave the top bit free for the sign: -1.5 goes out as 1 and 5000 |
        // 0x8000 = 0x9388. Zero sets the bit as well.
        appendWord (bytes, (fits ? parts.decimals : 0) | (value > 0.0 ? 0 : notPositive));
    }
    for (const int number : {110, 220, 330, 440})
        appendWord (bytes, number);
    bytes.insert (bytes.end(), {7, 1});
    // 3 + 6 * 4 + 4 * 2 + 2 are 37 bytes; zeros fill the rest.
    bytes.resize (size);
    return SendToDisplay (bytes);
}
