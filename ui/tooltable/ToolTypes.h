#pragma once

#include "interpreter/state/ToolTable.h"

// The cutting tools by name, as ToolTypeNames lists them.
enum CuttingTool
{
    EndMill = 1,
    SerratedMill,
    BullNose,
    BallNose,
    Lollipop,
    Chamfer,
    VBit,
    DoveTail,
    SlotMill,
    ThreadMill,
    InsertMill,
    FaceMill,
    TwistDrill,
    ParabolicDrill,
    InsertDrill,
    CenterDrill,
    SpotDrill,
    SpadeDrill,
    GunDrill,
    Reamer,
    AnnularCutter,
    TapCut,
    TapForm,
    Bore,
    TurnExternal,
    TurnInternal,
    TurnGrooveExternal,
    TurnGrooveInternal,
    TurnThreadExternal,
    TurnThreadInternal
};

// What tools are made of, as ToolMaterialNames lists it.
constexpr int highSpeedSteel = 1, cobalt = 2, carbide = 3, diamond = 4;

// Several kinds of tools, a bit each.
class ToolTypes
{
public:
    constexpr ToolTypes (int type) : ToolTypes (type, type) {}
    constexpr ToolTypes (int first, int last) : bits (((uint64_t (1) << (last - first + 1)) - 1) << first) {}

    constexpr bool Has (int type) const { return type >= 0 && type < toolTypeCount && (bits >> type & 1) != 0; }
    constexpr ToolTypes operator| (ToolTypes other) const { return FromBits (bits | other.bits); }
    constexpr ToolTypes operator- (ToolTypes other) const { return FromBits (bits & ~other.bits); }

private:
    static constexpr ToolTypes FromBits (uint64_t bits)
    {
        ToolTypes types (0);
        types.bits = bits;
        return types;
    }

    uint64_t bits;
};

constexpr ToolTypes mills (ToolFirstMill, ToolLastMill), drills (ToolFirstDrill, ToolLastDrill),
    turningTools (ToolFirstTurn, ToolLastTurn), probe (ToolProbe), taps (TapCut, TapForm),
    cuttingTools (ToolFirstMill, ToolLastTurn), highSpeedTools = ToolTypes (EndMill, Lollipop) | ToolTypes (InsertMill, FaceMill);
