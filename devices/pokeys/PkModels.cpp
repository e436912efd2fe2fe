#include "devices/pokeys/PkModels.h"

#include "devices/pokeys/PkFrame.h"

#include <algorithm>

namespace
{
constexpr uint32_t A = PkModel::CanAnalogRead, C = PkModel::CanPinTablesC, D = PkModel::CanPinTablesD7, K = PkModel::CanCounters,
                   W = PkModel::CanWord38, N = PkModel::HasNetSettings, F = PkModel::HasOption8F;

// type, name, mask; pins, PWM channels, encoders, bytes of request 0xDA; abilities
const PkModel models[] = {
    {0, "generic PoKeys device", 0, 55, 6, 25, 0, A | W},
    {1, "PoKeys55", 0, 55, 6, 25, 0, A | W},
    {2, "PoKeys55", 0, 55, 6, 25, 0, A | W},
    {3, "PoKeys55 - recovery", 0, 0, 0, 0, 0, A | W},
    {10, "PoKeys56U", 0, 55, 6, 26, 0, A | W},
    {11, "PoKeys56E", 0, 55, 6, 26, 0, A | W},
    {15, "PoKeys56U - recovery", 0, 0, 0, 0, 0, A | W},
    {16, "PoKeys56E - recovery", 0, 0, 0, 0, 0, A | W},
    {20, "PoTLog27U", 0, 55, 0, 0, 0, A | W},
    {21, "PoTLog27E", 0, 55, 0, 0, 0, A | W},
    {28, "PoKeys57U", 0x1100000, 55, 6, 26, 10, A | C | D | K | W | F},
    {30, "PoKeys57U", 0x1100000, 55, 6, 26, 10, A | C | D | K | W | F},
    {29, "PoKeys57E", 0x2100000, 55, 6, 26, 10, A | K | W | N | F},
    {31, "PoKeys57E", 0x2100000, 55, 6, 26, 10, A | K | W | N | F},
    {Pk57Cnc, "PoKeys57CNC", 0x4100000, 55, 6, 26, 10, A | C | D | K | W | N | F},
    {Pk57CncDb25, "PoKeys57CNCdb25", 0x8100000, 17, 6, 0, 10, C | D | F},
    {39, "PoKeys57Utest", 0x10100000, 55, 0, 0, 10, A | C | D | W | F},
    {40, "PoKeys58EU", 0x200000, 0, 0, 0, 0, A | W | N | F},
    {41, "PoBootload", 0x20, 0, 0, 0, 0, N | F},
    {50, "PoPLC58", 0x400000, 27, 0, 0, 0, A | W | N | F},
    {60, "PoKeys16RF", 0x800000, 16, 0, 0, 0, A | W},
    {100, "PoKeys special", 0x100000, 55, 0, 5, 10, A | K | W | N | F},
    {101, "SerialReader", 0x100000, 55, 3, 5, 10, A | C | D | K | W | F},
    {102, "X15-02-24", 0x100000, 55, 6, 26, 10, N | F},
};

// The same types as they were, from a device that doesn't tell its type.
const PkModel olderModels[] = {
    {0, "generic PoKeys device", 0xC00, 55, 6, 25, 10, A | C | D | W | F},
    {1, "PoKeys55", 0x1400, 55, 6, 25, 10, A | C | D | W | F},
    {2, "PoKeys55", 0x2400, 55, 6, 25, 10, A | C | D | W | F},
    {3, "PoKeys55 - recovery", 0x3, 0, 0, 0, 0, F},
    {10, "PoKeys56U", 0xC000, 55, 6, 26, 10, A | C | D | K | W | F},
    {11, "PoKeys56E", 0x14000, 55, 6, 26, 10, A | K | W | N | F},
    {15, "PoKeys56U - recovery", 0xD, 0, 0, 0, 0, F},
    {16, "PoKeys56E - recovery", 0x15, 0, 0, 0, 0, F},
    {20, "PoTLog27U", 0x60000, 55, 0, 0, 0, A | C | W | F},
    {21, "PoTLog27E", 0xA0000, 55, 0, 0, 0, A | W | N | F},
};

template <size_t size>
const PkModel* find (const PkModel (&table)[size], uint8_t type)
{
    const auto* found = std::find_if (std::begin (table), std::end (table), [=] (auto& row) { return row.deviceType == type; });
    return found != std::end (table) ? found : nullptr;
}

uint8_t typeOfSerial (uint32_t serial, uint8_t version, bool onNetwork)
{
    constexpr uint8_t recovery = 0x80, dataLogger = 0x40;
    if (serial == 0xFFFF)
        return 3;
    if (serial >= 20000)
        return uint8_t (((version & recovery) != 0 ? 15 : version == dataLogger ? 20 : 10) + onNetwork);
    return serial >= 11500 ? 2 : serial >= 10113 ? 1 : 0;
}

// ---- Functions of pins ----

constexpr uint64_t pinRange (int first, int last) // from 1
{
    return ((uint64_t (1) << (last - first + 1)) - 1) << (first - 1);
}

constexpr uint64_t cncCounters =
    pinRange (1, 6) | pinRange (9, 11) | pinRange (15, 16) | pinRange (19, 20) | pinRange (33, 38) | pinRange (41, 44);
constexpr uint64_t olderCounters = pinRange (1, 2) | pinRange (5, 6) | pinRange (9, 9) | pinRange (11, 11) | pinRange (15, 16) |
                                   pinRange (19, 28) | pinRange (41, 44) | pinRange (46, 46) | pinRange (48, 49);

struct KindRow
{
    int kind, firstPin, lastPin;
    uint32_t types;
    enum Condition
    {
        Always,
        Counts,
        Is56
    } condition = Always;
};

const KindRow kindRows[] = {
    {1, 1, 55, 0x124400},
    {2, 1, 55, 0x124400},
    {3, 43, 47, 0x400},
    {3, 41, 47, 0x124000},
    {5, 43, 43, 0x400},
    {6, 1, 55, 0x1008400},
    {7, 1, 55, 0x1008400},
    {8, 1, 55, 0x104000, KindRow::Counts},
    {9, 17, 22, 0x104400},
    {10, 1, 1, 0x104400},
    {11, 2, 2, 0x104400},
    {12, 9, 9, 0x104400, KindRow::Is56},
    {13, 3, 3, 0x400, KindRow::Is56},
    {14, 4, 4, 0x400, KindRow::Is56},
    {13, 5, 5, 0x104400, KindRow::Is56},
    {14, 6, 6, 0x104400, KindRow::Is56},
    {15, 11, 11, 0x104400, KindRow::Is56},
    {16, 15, 15, 0x104400},
    {17, 16, 16, 0x104400},
    {18, 27, 27, 0x104400, KindRow::Is56},
    {1, 9, 19, 0x400000},
    {2, 20, 27, 0x400000},
    {3, 1, 8, 0x400000},
    {4, 1, 8, 0x400000},
};

uint32_t kindMask (uint8_t type)
{
    switch (type)
    {
        case 0:
        case 1:
        case 2: return 0x400;
        case 10: return 0xC000;
        case 11: return 0x14000;
        case 20: return 0x20014;
        case 21: return 0x20015;
        case 28:
        case 30: return 0x1100000;
        case 29:
        case 31: return 0x2100000;
        case 40: return 0x200000;
        case 50: return 0x400000;
        default: return 0;
    }
}

/** Some types have a list of their own: what each kind of function can be on. */
struct PinsOfKind
{
    uint8_t type;
    int kind;
    uint64_t pins;
};

constexpr uint64_t parallelPortOutputs = pinRange (1, 1) | pinRange (14, 14) | pinRange (16, 17);
constexpr uint64_t cncInputs = pinRange (1, 6) | pinRange (8, 16) | pinRange (18, 20) | pinRange (23, 26) | pinRange (28, 38) |
                               pinRange (41, 45) | pinRange (52, 52);

const PinsOfKind pinsOfKinds[] = {
    {Pk57Cnc, 1, cncInputs},
    {Pk57Cnc, 2,
     pinRange (1, 2) | pinRange (8, 8) | pinRange (12, 13) | pinRange (17, 18) | pinRange (20, 26) | pinRange (28, 38) |
         pinRange (41, 45)},
    {Pk57Cnc, 3, pinRange (41, 45)},
    {Pk57Cnc, 6, cncInputs},
    {Pk57Cnc, 7, cncInputs},
    {Pk57Cnc, 8, cncCounters & ~pinRange (20, 20)},
    {Pk57Cnc, 9, pinRange (17, 18) | pinRange (20, 22)},
    {Pk57Cnc, 10, pinRange (1, 1)},
    {Pk57Cnc, 11, pinRange (2, 2)},
    {Pk57Cnc, 13, pinRange (3, 3)},
    {Pk57Cnc, 14, pinRange (4, 4)},
    {Pk57Cnc, 16, pinRange (5, 5)},
    {Pk57Cnc, 17, pinRange (6, 6)},
    {Pk57CncDb25, 1, pinRange (10, 13) | pinRange (15, 15)},
    {Pk57CncDb25, 2, parallelPortOutputs | pinRange (1, 9)},
    {Pk57CncDb25, 6, pinRange (10, 13) | pinRange (15, 15)},
    {Pk57CncDb25, 7, pinRange (10, 13) | pinRange (15, 15)},
    {100, 1, pinRange (10, 13)},
    {100, 2, parallelPortOutputs},
    {100, 6, pinRange (10, 13)},
    {100, 7, pinRange (10, 13)},
};
} // namespace

PkModel pkModelOfType (uint8_t type)
{
    const auto* model = find (models, type);
    return model != nullptr ? *model : PkModel{type, "PoKeys", 0, 0, 0, 0, 0, A | W};
}

PkModel pkModelOfSerial (uint32_t serial, uint8_t version, bool onNetwork)
{
    return *find (olderModels, typeOfSerial (serial, version, onNetwork));
}

std::vector<uint8_t> pkPwmPins (const PkModel& model)
{
    std::vector<uint8_t> pins = {22, 21, 20, 19, 18, 17};
    if (model.deviceType == Pk57CncDb25)
        pins = {17, 1, 14, 2, 3, 16};
    pins.resize (model.pwmCount);
    return pins;
}

bool pkPinCounterCapable (uint32_t typeMask, uint32_t pin)
{
    constexpr uint32_t without = 0x8400001, cnc = 0x4000000, others = 0x104000;
    if (pin > 54 || (typeMask & without) != 0)
        return false;
    const uint64_t pins = (typeMask & cnc) != 0 ? cncCounters : (typeMask & others) != 0 ? olderCounters : 0;
    return (pins >> pin & 1) != 0;
}

bool pkPinCapable (uint8_t type, uint32_t pin, int kind)
{
    if (type == Pk57Cnc || type == Pk57CncDb25 || type == 100)
        return std::any_of (std::begin (pinsOfKinds), std::end (pinsOfKinds),
                            [=] (const PinsOfKind& row)
                            { return row.type == type && row.kind == kind && pin < 55 && (row.pins >> pin & 1) != 0; });

    const uint32_t mask = kindMask (type);
    for (const auto& row : kindRows)
        if ((row.types & mask) != 0 && row.kind == kind && int (pin) + 1 >= row.firstPin && int (pin) + 1 <= row.lastPin)
            return row.condition == KindRow::Always || (row.condition == KindRow::Counts && pkPinCounterCapable (mask, pin)) ||
                   (row.condition == KindRow::Is56 && (mask & 0x4000) != 0);
    return false;
}
