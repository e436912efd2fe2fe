#include "interpreter/state/ToolTable.h"

// clang-format off
const char* const ToolTypeNames[toolTypeCount] = {
    "Unknown", "End Mill", "Serrated Mill", "Bull Nose", "Ball Nose", "Lollipop",
    "Chamfer", "V-Bit", "Dove Tail", "Slot Mill", "Thread Mill", "Insert Mill",
    "Face Mill", "Twist Drill", "Parabolic Drill", "Insert Drill", "Center Drill", "Spot Drill",
    "Spade Drill", "Gun Drill", "Reamer", "Annular Cutter", "Tap Cut", "Tap Form",
    "Bore", "Turn Ext.", "Turn Int.", "Turn Groove Ext.", "Turn Groove Int.", "Turn Thread Ext.",
    "Turn Thread Int.", "Probe"
};
// clang-format on
const char* const ToolMaterialNames[toolMaterialCount] = {"Unknown", "HSS", "Cobalt", "Carbide", "PCD"};
const char* const ToolCoatingNames[toolCoatingCount] = {"Uncoated", "TiN", "TiCN", "ZrN", "TiAlN", "AlTin"};

void ToolTable::Clear()
{
    NumberedTable::Clear();
    changed = true;
}

// ---- Single fields ----

bool ToolTable::IsOfType (int number, int first, int last) const
{
    const ToolTableEntry* tool = Find (number);
    return tool != nullptr && tool->type >= first && tool->type <= last;
}

template <typename Value>
Value ToolTable::Get (int number, Value ToolTableEntry::*field, Value missing) const
{
    const ToolTableEntry* tool = Find (number);
    return tool != nullptr ? tool->*field : missing;
}

using Entry = ToolTableEntry;

// clang-format off
bool ToolTable::IsMill (int n) const { return IsOfType (n, ToolFirstMill, ToolLastMill); }
bool ToolTable::IsDrill (int n) const { return IsOfType (n, ToolFirstDrill, ToolLastDrill); }
bool ToolTable::IsTurn (int n) const { return IsOfType (n, ToolFirstTurn, ToolLastTurn); }
bool ToolTable::IsProbe (int n) const { return IsOfType (n, ToolProbe, ToolProbe); }
std::string ToolTable::GetName (int n) const { return Get (n, &Entry::name, std::string()); }
double ToolTable::GetDiameter (int n) const { return Get (n, &Entry::diameter, Entry::notSet); }
POSITION ToolTable::GetOffset (int n) const { return Get (n, &Entry::offset, POSITION::Invalid()); }
POSITION ToolTable::GetToolChangePos (int n) const { return Get (n, &Entry::toolChangePos, POSITION::Invalid()); }
VECTOR ToolTable::GetSensorOffset (int n) const { return Get (n, &Entry::sensorOffset, VECTOR::Invalid()); }
bool ToolTable::GetSkipMeasure (int n) const { return Get (n, &Entry::skipMeasure, false); }
bool ToolTable::GetSkipChange (int n) const { return Get (n, &Entry::skipChange, false); }
int ToolTable::GetMaterial (int n) const { return Get (n, &Entry::material, 0); }
int ToolTable::GetCoating (int n) const { return Get (n, &Entry::coating, 0); }
int ToolTable::GetFluteCount (int n) const { return Get (n, &Entry::fluteCount, 0); }
int ToolTable::GetTaperAngle (int n) const { return Get (n, &Entry::taperAngle, 0); }
int ToolTable::GetCoolant (int n) const { return Get (n, &Entry::coolant, 0); }
double ToolTable::GetTotalLength (int n) const { return Get (n, &Entry::totalLength, Entry::notSet); }
double ToolTable::GetLength (int n) const { return Get (n, &Entry::length, Entry::notSet); }
double ToolTable::GetShankDiameter (int n) const { return Get (n, &Entry::shankDiameter, Entry::notSet); }
double ToolTable::GetShoulderLength (int n) const { return Get (n, &Entry::shoulderLength, Entry::notSet); }
double ToolTable::GetShoulderDiameter (int n) const { return Get (n, &Entry::shoulderDiameter, Entry::notSet); }
double ToolTable::GetFluteLength (int n) const { return Get (n, &Entry::fluteLength, Entry::notSet); }
double ToolTable::GetPitch (int n) const { return Get (n, &Entry::pitch, Entry::notSet); }
double ToolTable::GetCornerRadius (int n) const { return Get (n, &Entry::cornerRadius, Entry::notSet); }
double ToolTable::GetSizeZ (int n) const { return Get (n, &Entry::sizeZ, Entry::notSet); }
double ToolTable::GetSizeX (int n) const { return Get (n, &Entry::sizeX, Entry::notSet); }
double ToolTable::GetSizeY (int n) const { return Get (n, &Entry::sizeY, Entry::notSet); }
double ToolTable::GetOffX (int n) const { return Get (n, &Entry::offX, Entry::notSet); }
double ToolTable::GetOffY (int n) const { return Get (n, &Entry::offY, Entry::notSet); }
double ToolTable::GetTravel (int n) const { return Get (n, &Entry::travel, Entry::notSet); }
double ToolTable::GetFeed (int n) const { return Get (n, &Entry::feed, Entry::notSet); }
double ToolTable::GetFeedZ (int n) const { return Get (n, &Entry::feedZ, Entry::notSet); }
double ToolTable::GetSpindleSpeed (int n) const { return Get (n, &Entry::spindleSpeed, Entry::notSet); }
// clang-format on

double ToolTable::GetParameter (int number, int index) const
{
    const ToolTableEntry* tool = Find (number);
    return tool != nullptr && index >= 0 && index < (int) tool->par.size() ? tool->par[(size_t) index] : Entry::notSet;
}
