#include "interpreter/state/ModalState.h"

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

    units = zeroOrOne (settings.programUnits, UnitsMillimetres);
    plane = settings.programPlane >= PlaneXY && settings.programPlane <= PlaneZX ? settings.programPlane : PlaneXY;
    distanceMode = zeroOrOne (settings.programDistanceMode, 0);
    arcCentreMode = zeroOrOne (settings.programDistanceModeIJK, 1);
    rotaryDistanceMode = zeroOrOne (settings.programDistanceModeABC, 0);
    latheMode = zeroOrOne (settings.programLatheMode, 0);
    cycleReturnMode = zeroOrOne (settings.programCycleReturnMode, 0);
    polarMode = 0;

    toolTableChanged = false;
    selectedTool = currentTool = 0;
    toolChangeName.clear();
    toolOffsetOn = false;
    toolOffset.SetZero();
    toolOffsetSign = 1;
    toolOffsetTool = -1;
    toolCompMode = 0;
    toolCompDiameter = 0.0;
    ClearAxisTransforms();

    if (resetOffsets)
    {
        workOffset.SetZero();
        coordSysTableChanged = false;
        coordSys = 1;
        coordSysOffset.SetZero();
        coordSysRotation = 0.0;
        home1.SetZero();
        home2.SetZero();
    }

    const double* tolerances = settings.motionBlendTolerance;
    blendTolerance = std::max ({tolerances[0], tolerances[1], tolerances[2]});
    blendMode = blendTolerance > 0.0 ? 0 : 1;
    feedMode = 0;
    feedPerMinute = settings.speedFeed;
    feedInverseTime = notSet;
    feedPerRevolution = 0.0;
    spindleMode = 0;
    spindleSpeed = spindleSpeedLimit = settings.speedSpindle;
    spindleSurfaceSpeed = 0.0;
    spindleState = 0;
    mistOn = floodOn = false;

    motorsEnabled = hardLimitsEnabled = softLimitsEnabled = true;
    outputs = 0;
    pwmFrequency.fill (0.0);
    pwmDuty.fill (0.0);
    feedOverrideEnabled = spindleOverrideEnabled = pauseEnabled = true;
    thcOn = thcFlag = false;
    thcValue = 0.0;

    transformOn = warpOn = axisSwapOn = true;
    metaOn = false;
    warpOffsetValid = false;
    warpOffset = 0.0;
    axisSwapKind = 0;
    motionMode = 800;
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
        const juce::ScopedWriteLock shapesGuard (shapes.lock);
        shapes.Clear();
        ResetShapeState();
    }
    programName.clear();
    programDescription.clear();
}

void ModalStateCls::ClearAxisTransforms()
{
    const Guard guard (lock);
    axisOffset.SetZero();
    scaleCentreXYZ.SetZero();
    scaleXYZ.SetOne();
    scaleCentreUVW.SetZero();
    scaleUVW.SetOne();
    rotationCentreXYZ.SetZero();
    rotationAngleXYZ = 0.0;
    rotationCentreUVW.SetZero();
    rotationAngleUVW = 0.0;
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

    units = s.units;
    plane = s.plane;
    distanceMode = s.distanceMode;
    arcCentreMode = s.arcCentreMode;
    rotaryDistanceMode = s.rotaryDistanceMode;
    latheMode = s.latheMode;
    cycleReturnMode = s.cycleReturnMode;
    polarMode = s.polarMode;

    toolTable.Clear();
    toolTable.CopyFrom (s.toolTable);
    toolTableChanged = false;
    selectedTool = s.selectedTool;
    currentTool = s.currentTool;
    toolChangeName = s.toolChangeName;
    toolOffsetOn = s.toolOffsetOn;
    toolOffset = s.toolOffset;
    toolOffsetSign = s.toolOffsetSign;
    toolOffsetTool = s.toolOffsetTool;
    toolCompMode = s.toolCompMode;
    toolCompDiameter = s.toolCompDiameter;

    workOffset = s.workOffset;
    axisOffset = s.axisOffset;
    scaleCentreXYZ = s.scaleCentreXYZ;
    scaleXYZ = s.scaleXYZ;
    scaleCentreUVW = s.scaleCentreUVW;
    scaleUVW = s.scaleUVW;
    rotationCentreXYZ = s.rotationCentreXYZ;
    rotationAngleXYZ = s.rotationAngleXYZ;
    rotationCentreUVW = s.rotationCentreUVW;
    rotationAngleUVW = s.rotationAngleUVW;

    coordSysTable.Clear();
    coordSysTable.CopyFrom (s.coordSysTable);
    coordSysTableChanged = false;
    coordSys = s.coordSys;
    coordSysOffset = s.coordSysOffset;
    coordSysRotation = s.coordSysRotation;
    home1 = s.home1;
    home2 = s.home2;

    blendMode = s.blendMode;
    blendTolerance = s.blendTolerance;
    feedMode = s.feedMode;
    feedPerMinute = s.feedPerMinute;
    feedInverseTime = s.feedInverseTime;
    feedPerRevolution = s.feedPerRevolution;
    spindleMode = s.spindleMode;
    spindleSpeed = s.spindleSpeed;
    spindleSurfaceSpeed = s.spindleSurfaceSpeed;
    spindleSpeedLimit = s.spindleSpeedLimit;
    spindleState = s.spindleState;
    mistOn = s.mistOn;
    floodOn = s.floodOn;

    motorsEnabled = s.motorsEnabled;
    hardLimitsEnabled = s.hardLimitsEnabled;
    softLimitsEnabled = s.softLimitsEnabled;
    outputs = s.outputs;
    pwmFrequency = s.pwmFrequency;
    pwmDuty = s.pwmDuty;
    feedOverrideEnabled = s.feedOverrideEnabled;
    spindleOverrideEnabled = s.spindleOverrideEnabled;
    pauseEnabled = s.pauseEnabled;
    thcOn = s.thcOn;
    thcValue = s.thcValue;
    thcFlag = s.thcFlag;

    transformOn = s.transformOn;
    transform = s.transform;
    metaOn = s.metaOn;
    meta.CopyFrom (s.meta);
    warpOn = s.warpOn;
    warpPoints.CopyFrom (s.warpPoints);
    warpOffsetValid = s.warpOffsetValid;
    warpOffset = s.warpOffset;
    axisSwapOn = s.axisSwapOn;
    axisSwapKind = s.axisSwapKind;
    motionMode = s.motionMode;
    motionLineCount = s.motionLineCount;
    inBlock = s.inBlock;

    CopyNamedFrom (s, copyNamed);
    operatorOffset = s.operatorOffset;
    programName = s.programName;
    programDescription = s.programDescription;
    const juce::ScopedWriteLock shapesGuard (shapes.lock);
    shapes.Clear();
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
