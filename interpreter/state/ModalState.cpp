#include "interpreter/state/ModalState.h"

#include "core/Live.h"
#include "interpreter/state/StateServices.h"
#include "machine/MachineStateProvider.h"
#include "settings/Settings.h"

namespace Interpreter
{

using Guard = std::lock_guard<StateLock>;

namespace
{

int zeroOrOne (int value, int otherwise)
{
    return value == 0 || value == 1 ? value : otherwise;
}

} // namespace

ModalStateCls::ModalStateCls (StateServices* application) : services (application)
{
    Reset (true, true, true);
}

ModalStateCls::~ModalStateCls() = default;

void ModalStateCls::SetServices (StateServices* application)
{
    const Guard guard (lock);
    services = application;
}

const SettingsStruct& ModalStateCls::GetSettings() const
{
    static const SettingsStruct defaults;
    return services != nullptr ? services->GetSettings() : defaults;
}

// ---- Resets ----

void ModalStateCls::Reset (bool resetOffsets, bool clearParameters, bool clearShapes)
{
    const Guard guard (lock);
    const SettingsStruct& settings = GetSettings();

    valid = true;
    ClearPositions();
    measureValid = false;
    measurePosition.SetInvalid();
    measureSize.SetInvalid();
    measureRotation = notSet;

    keptEntries.clear();
    const ModalValues old = *this;
    static_cast<ModalValues&> (*this) = {};
    units = zeroOrOne (settings.programUnits, UnitsMillimetres);
    plane = settings.programPlane >= PlaneXY && settings.programPlane <= PlaneZX ? settings.programPlane : PlaneXY;
    distanceMode = zeroOrOne (settings.programDistanceMode, 0);
    arcCentreMode = zeroOrOne (settings.programDistanceModeIJK, 1);
    rotaryDistanceMode = zeroOrOne (settings.programDistanceModeABC, 0);
    latheMode = zeroOrOne (settings.programLatheMode, 0);
    cycleReturnMode = zeroOrOne (settings.programCycleReturnMode, 1);
    transform = old.transform;

    if (resetOffsets)
        coordSysTableChanged = false;
    else
        Take<ZeroValues> (old);

    const double* tolerances = settings.motionBlendTolerance;
    blendTolerance = std::max ({tolerances[0], tolerances[1], tolerances[2]});
    blendMode = blendTolerance > 0.0 ? 0 : 1;
    feedPerMinute = settings.speedFeed;
    spindleSpeed = spindleSpeedLimit = settings.speedSpindle;

    toolTableChanged = false;
    toolChangeName.clear();
    motionLineCount = 0;
    inBlock = false;

    if (clearParameters)
    {
        namedValues.Clear();
        namedTexts.clear();
        namedNumbers.clear();
        operatorOffset.SetZero();
    }
    if (clearShapes)
    {
        ClearShapes();
        ResetShapeState();
    }
    programName.clear();
    programDescription.clear();
}

void ModalStateCls::ClearPositions()
{
    const Guard guard (lock);
    workPosition.SetZero();
    machinePosition.SetZero();
}

void ModalStateCls::ResetShapeState()
{
    const Guard guard (lock);
    shapeOffset1.SetZero();
    shapeOffset2.SetZero();
    shapeOffset3.SetZero();
    shapeModes = {units, plane, distanceMode, arcCentreMode, rotaryDistanceMode};
}

void ModalStateCls::ClearShapes()
{
    const juce::ScopedWriteLock guard (shapes.lock);
    shapes.Clear();
}

bool ModalStateCls::HasPosition()
{
    const Guard guard (lock);
    if (workPosition.IsValid() && machinePosition.IsValid())
        return true;
    workPosition.InvalidToZero();
    machinePosition.InvalidToZero();
    return false;
}

// ---- Copies ----

void ModalStateCls::CopyFrom (const ModalStateCls* source, bool copyNamed)
{
    if (source == nullptr || source == this)
        return;
    const std::scoped_lock guard (lock, source->lock);
    const ModalStateCls& s = *source;

    services = s.services;
    workPosition = s.workPosition;
    machinePosition = s.machinePosition;
    measureValid = s.measureValid;
    measurePosition = s.measurePosition;
    measureSize = s.measureSize;
    measureRotation = s.measureRotation;

    static_cast<ModalValues&> (*this) = s;
    keptEntries.clear();
    toolTable.Clear();
    toolTable.CopyFrom (s.toolTable);
    toolTableChanged = false;
    toolChangeName = s.toolChangeName;
    coordSysTable.Clear();
    coordSysTable.CopyFrom (s.coordSysTable);
    coordSysTableChanged = false;
    meta.CopyFrom (s.meta);
    warpPoints.CopyFrom (s.warpPoints);
    motionLineCount = s.motionLineCount;
    inBlock = s.inBlock;

    CopyNamedFrom (s, copyNamed);
    operatorOffset = s.operatorOffset;
    programName = s.programName;
    programDescription = s.programDescription;
    ClearShapes();
}

void ModalStateCls::CopyNamedFrom (const ModalStateCls& source, bool copyNamed)
{
    if (! copyNamed)
    {
        namedValues.Clear();
        namedTexts.clear();
        namedNumbers.clear();
        return;
    }
    namedValues.CopyFrom (&source.namedValues);
    BindNamedValues();
    namedTexts = source.namedTexts;
    namedNumbers = source.namedNumbers;
}

void ModalStateCls::BindNamedValues()
{
    // Once only: other threads read the table without a lock on its providers.
    if (namedValues.GetReadLookup() != this || namedValues.GetWriteLookup() != this)
        namedValues.SetLookup (this, this);
}

// ---- Entries of the tables ----

template <typename Table>
void ModalStateCls::KeepEntry (Table ModalStateCls::*table, int number)
{
    const Guard guard (lock);
    const auto* found = (this->*table).Find (number);
    ++entriesWritten;
    if (found == nullptr)
        keptEntries.push_back ([=] (ModalStateCls& state) { (state.*table).Remove (number); });
    else
        keptEntries.push_back (
            [=, entry = *found] (ModalStateCls& state)
            {
                (state.*table).Remove (number);
                *(state.*table).Add (number) = entry;
            });
}

void ModalStateCls::KeepToolEntry (int number)
{
    KeepEntry (&ModalStateCls::toolTable, number);
}

void ModalStateCls::KeepCoordSysEntry (int number)
{
    KeepEntry (&ModalStateCls::coordSysTable, number);
}

void ModalStateCls::TakeBackEntries (int count)
{
    const Guard guard (lock);
    for (; entriesWritten > count && ! keptEntries.empty(); --entriesWritten)
    {
        keptEntries.back() (*this);
        keptEntries.pop_back();
        toolTableChanged = toolTable.HasFileName();
        coordSysTableChanged = coordSysTable.HasFileName();
        toolTable.SetChanged (true);
    }
}

// ---- The tool in the spindle ----

void ModalStateCls::PutTool (int tool)
{
    if (tool != currentTool)
        toolOffsetTool = -1;
    currentTool = tool;
}

void ModalStateCls::NameTool (int tool)
{
    PutTool (tool);
    toolChangeName.clear();
}

void ModalStateCls::FollowToolTable (int tool, const POSITION& written)
{
    const bool isNamed = toolOffsetTool >= 0 && HasLength();
    if (tool == (isNamed ? toolOffsetTool : currentTool))
        toolOffset.SetValid (written * toolOffsetSign);
    if (tool == currentTool && std::isfinite (written.Z))
        measuredTool = tool;
    MachineToWork();
}

bool ModalStateCls::IsMeasuredByChange (int tool) const
{
    const auto& settings = GetSettings();
    return readLive (settings.tcEnable) != 0 && readLive (settings.tcToolMeasure) != 0 && ! toolTable.GetSkipMeasure (tool);
}

bool ModalStateCls::HasLength() const
{
    return currentTool == 0 || measuredTool == currentTool || ! IsMeasuredByChange (currentTool); // an empty spindle has none
}

bool ModalStateCls::HasToolReady() const
{
    constexpr double same = 0.001; // mm
    if (measuredTool < 0 || ! HasLength())
        return false;
    if (currentTool == 0 || ! IsMeasuredByChange (currentTool) || readLive (GetSettings().tcToolMeasure) != 2)
        return true;
    // The change would bring back the table's length, which may be an old one.
    const double length = GetTableLength();
    return length != 0.0 && std::abs (toolOffset.ValidOrZero().Z * toolOffsetSign - length) < same;
}

double ModalStateCls::GetTableLength() const
{
    const auto* entry = toolTable.Find (currentTool);
    return entry != nullptr ? entry->offset.Z : 0.0;
}

double ModalStateCls::GetHighestZ (const SettingsStruct& settings) const
{
    double highest = std::numeric_limits<double>::infinity();
    if (softLimitsEnabled && settings.motionLimitPosEn[2] != 0)
        highest = settings.motionLimitPos[2];
    if (softLimitsEnabled && settings.motorLimitPosEn[2] != 0)
        highest = std::min (highest, settings.motorLimitPos[2]);
    return std::max (highest, machinePosition.Z);
}

// ---- Named numbers, the machine ----

double& ModalStateCls::SetNumber (const std::string& key, double value)
{
    const Guard guard (lock);
    return namedNumbers[key] = value;
}

double ModalStateCls::GetNumber (const std::string& key) const
{
    const Guard guard (lock);
    const auto found = namedNumbers.find (key);
    return found != namedNumbers.end() ? found->second : notSet;
}

void ModalStateCls::ClearNumbers()
{
    const Guard guard (lock);
    namedNumbers.clear();
}

bool ModalStateCls::UpdateFromMachine()
{
    return machineState != nullptr && machineState->UpdateModalState (this);
}

} // namespace Interpreter
