#pragma once

#include "interpreter/state/ParameterTargets.h"
#include "interpreter/state/ProgramSummary.h"

// Values that are no single field. Those given to `computed` run under the state's lock, those given to `shown` must not hold
// it while they ask the application.
namespace Interpreter::Targets
{

inline bool isSet (double value)
{
    return std::isfinite (value);
}

// ---- The state ----

inline double measureValidXY (State& s, int)
{
    return s.measureValid && isSet (s.measurePosition.X) && isSet (s.measurePosition.Y);
}

inline double measureValidXYSize (State& s, int)
{
    return measureValidXY (s, 0) != 0.0 && isSet (s.measureSize.X) && isSet (s.measureSize.Y);
}

inline double activeFeed (State& s, int)
{
    const double feeds[] = {s.feedPerMinute, s.feedInverseTime, s.feedPerRevolution};
    return s.feedMode >= 0 && s.feedMode < 3 ? feeds[s.feedMode] : 0.0;
}

inline double activeSpindleSpeed (State& s, int)
{
    return s.spindleMode == ConstantRpm ? s.spindleSpeed : s.spindleMode == ConstantSurfaceSpeed ? s.spindleSurfaceSpeed : 0.0;
}

inline double hasToolChangeName (State& s, int)
{
    return ! s.toolChangeName.empty();
}
inline double toolExists (State& s, int number)
{
    return s.toolTable.Find (number) != nullptr;
}
/** In characters, not bytes. */
inline double toolNameLength (State& s, int number)
{
    return (double) utf8ToWide (s.toolTable.GetName (number)).size();
}

inline constexpr ParameterTarget currentTool{readState<&State::currentTool, 0>, [] (State& s, int, double value)
                                             {
                                                 const Guard guard (s.lock);
                                                 s.NameTool ((int) value);
                                                 return true;
                                             }};

/** What is written there is the length of the tool in the spindle. */
template <int Element>
constexpr ParameterTarget toolOffset{readState<&State::toolOffset, Element>, [] (State& s, int element, double value)
                                     {
                                         const Guard guard (s.lock);
                                         storeState<&State::toolOffset, Element> (s, element, value);
                                         if ((Element == named ? element : Element) == 2)
                                             s.measuredTool = s.currentTool;
                                         return true;
                                     }};
/** Writes to the table. The offset in force follows only when the length of the tool in the spindle wasn't known. */
inline constexpr ParameterTarget toolLength{
    readTool<&ToolTableEntry::offset, 2>, [] (State& s, int number, double value)
    {
        const Guard guard (s.lock);
        storeTool<&ToolTableEntry::offset, 2> (s, number, value);
        if (number == s.currentTool && ! s.HasLength() && s.toolTable.Find (number) != nullptr)
            s.FollowToolTable (number, POSITION::Invalid().WithXYZ (VECTOR::Invalid().SetZ (value)));
        return true;
    }};

/** Reads 0 while the tool in the spindle must be measured, so that tool change programs don't skip it. */
inline constexpr ParameterTarget skipSameTool{[] (State& s, int element)
                                              {
                                                  const Guard guard (s.lock);
                                                  return s.HasToolReady()
                                                             ? readSetting<&SettingsStruct::tcSkipSame, 0> (s, element)
                                                             : 0.0;
                                              },
                                              storeSetting<&SettingsStruct::tcSkipSame, 0>};

template <auto Field>
double isOffset (State& s, int)
{
    return ! (s.*Field).IsZero();
}

inline double isScaled (State& s, int)
{
    return ! s.scaleXYZ.IsOne() || ! s.scaleUVW.IsOne();
}
inline double isRotated (State& s, int)
{
    return ! isNearZero (s.rotationAngleXYZ) || ! isNearZero (s.rotationAngleUVW);
}

/** Positions are divided by the factors on the way back, so none may be 0. */
template <auto Field, int Element>
constexpr ParameterTarget scaleFactor{readState<Field, Element>, [] (State& s, int element, double value)
                                      { return std::fabs (value) < 1e-9 || storeState<Field, Element> (s, element, value); }};

inline constexpr ParameterTarget selectedCoordSys{readState<&State::coordSys, 0>, [] (State& s, int, double value)
                                                  {
                                                      const double number = std::round (value);
                                                      if (! (number >= 1.0 && number <= 999.0))
                                                          return false;
                                                      const Guard guard (s.lock);
                                                      s.coordSys = (int) number;
                                                      const CoordSysTableEntry* record = s.coordSysTable.Find (s.coordSys);
                                                      s.coordSysOffset = record != nullptr ? record->offsets : POSITION::Zero();
                                                      s.coordSysRotation = record != nullptr ? record->rotation : 0.0;
                                                      return true;
                                                  }};

inline double coordSysExists (State& s, int number)
{
    return s.coordSysTable.Find (number) != nullptr;
}
inline double coordSysRotationOf (State& s, int number)
{
    return s.coordSysTable.GetRotation (number);
}
template <int Axis>
double coordSysOffsetOf (State& s, int number)
{
    return s.coordSysTable.GetOffsets (number).values[Axis];
}

inline double isTransformed (State& s, int)
{
    return s.transformOn && s.transform.IsActive();
}
template <int Row, int Column>
double matrixElement (State& s, int)
{
    return s.transform.GetElement (Row, Column);
}
template <double (TransformCls::*Getter)() const, int WithoutTransform>
double transformValue (State& s, int)
{
    return isTransformed (s, 0) != 0.0 ? (s.transform.*Getter)() : WithoutTransform;
}

// clang-format off
inline double isMetaActive (State& s, int) { return s.metaOn && s.meta.IsActive(); }
inline double isWarped (State& s, int) { return s.warpOn && s.warpPoints.IsValid(); }
inline double warpCount (State& s, int) { return s.warpPoints.GetCount(); }
// clang-format on

template <int Direction>
double isSpindle (State& s, int)
{
    return Direction == 0 ? s.spindleState != SpindleOff : s.spindleState == Direction;
}

// ---- The machine ----

/** An axis of a position, fixed or named by the caller. */
template <int Axis>
double axisOf (const POSITION& position, int element)
{
    return readField<Axis> (position, element);
}

template <int Axis>
double probePosition (State& s, int element)
{
    Provider* machine = machineOf (s);
    return machine != nullptr && machine->IsProbeValid() ? axisOf<Axis> (machine->GetProbePosition(), element) : unset;
}

inline double warpOffsetNow (State& s, int)
{
    Provider* machine = machineOf (s);
    if (machine == nullptr)
        return 0.0;
    const VECTOR at = machine->GetMotorPosition().GetXYZ();
    const Guard guard (s.lock);
    double offset = 0.0;
    return isWarped (s, 0) != 0.0 && s.warpPoints.GetZOffset (at, offset) ? offset : 0.0;
}

/** The camera's distance to the tool differs with the height: it is measured at two. */
template <int Axis>
double cameraOffset (State& s, int)
{
    Provider* machine = machineOf (s);
    const double height = machine != nullptr ? machine->GetMotorPositionAxis (2) : 0.0;
    return VECTOR::AtZ (VECTOR (s.GetSettings().cameraOffset1), VECTOR (s.GetSettings().cameraOffset2), height)[Axis];
}

inline double auxiliary (State& s, int number)
{
    Provider* machine = machineOf (s);
    return machine != nullptr && number >= 1 && number <= 8 ? machine->GetAux (number - 1) : unset;
}

/** What the application answers; `missing` without one. */
template <typename Question>
double ask (State& s, double missing, Question question)
{
    StateServices* services = s.GetServices();
    return services != nullptr ? (double) question (*services) : missing;
}

template <auto Field>
double engineValue (State& s, int)
{
    return ask (s, 0.0, [] (StateServices& a) { return a.GetEngineValues().*Field; });
}

template <auto Field>
double pendantValue (State& s, int)
{
    return ask (s, 0.0, [] (StateServices& a) { return a.GetPendantValues().*Field; });
}

template <int Axis>
double machineWork (State& s, int)
{
    return ask (s, unset, [] (StateServices& a) { return a.GetMachineWorkPosition().values[Axis]; });
}

template <int Axis>
double distanceToGo (State& s, int element)
{
    return ask (s, unset, [=] (StateServices& a) { return axisOf<Axis> (a.GetDistanceToGo(), element); });
}

template <int Group>
double lengthToGo (State& s, int)
{
    return ask (s, unset, [] (StateServices& a) { return a.GetDistanceToGo().GetGroup (Group).Length(); });
}

inline constexpr ParameterTarget returnParameter{
    [] (State& s, int) { return ask (s, 0.0, [] (StateServices& a) { return a.GetReturnParameter(); }); },
    [] (State& s, int, double value)
    {
        if (s.GetServices() != nullptr && std::fabs (value) < 2147483648.0)
            s.GetServices()->SetReturnParameter ((int) value);
        return true;
    }};

// ---- Settings that need more than storing ----

template <int Axis>
constexpr ParameterTarget stepsPerUnit{readSetting<&Settings::motorStepsPerUnit, Axis>, [] (State& s, int element, double value)
                                       {
                                           const int axis = Axis == named ? element : Axis;
                                           if (axis >= 0 && axis < axisCount && s.GetServices() != nullptr)
                                               s.GetServices()->SetStepsPerUnit (axis, value);
                                           return true;
                                       }};

/** Where Home takes an axis: as far as its limits allow. On a way down the motor goes further than the axis by the backlash. */
inline double homePlace (State& s, int axis)
{
    const double place = readSetting<&Settings::homeMoveTo, named> (s, axis);
    const Settings& settings = s.GetSettings();
    if (! isSet (place) || readLive (settings.softLimitsIgnore) == 3)
        return place;
    const bool hasPlay =
        settings.motorBacklashType != BacklashDisabled && place < readState<&State::machinePosition, named> (s, axis);
    const double lowest = settings.motorLimitNeg[axis] + (hasPlay ? settings.motorBacklashRounded[axis] : 0.0);
    if (settings.motorLimitNegEn[axis] != 0 && place < lowest)
        return lowest;
    return settings.motorLimitPosEn[axis] != 0 ? std::min (place, settings.motorLimitPos[axis]) : place;
}

constexpr ParameterTarget homeTarget{homePlace, storeSetting<&Settings::homeMoveTo, named>};

template <int Signal>
double usesSpindleSignal (State& s, int)
{
    return s.GetSettings().spindleFreqMode == Signal;
}

/** Elements that are parameters of their own; the other axes read 0. */
template <int Count, int... Numbers>
constexpr ParameterTarget elements{[] (State& s, int element)
                                   {
                                       constexpr int numbers[] = {Numbers...};
                                       if (element >= 0 && element < Count)
                                           return s.GetValue (numbers[element], -1);
                                       return element >= 0 && element < axisCount ? 0.0 : unset;
                                   },
                                   [] (State& s, int element, double value)
                                   {
                                       constexpr int numbers[] = {Numbers...};
                                       return element < 0 || element >= Count || s.SetValue (numbers[element], -1, true, value);
                                   }};

inline constexpr const ParameterTarget& probeSizes = elements<3, 435, 436, 434>;
inline constexpr const ParameterTarget& probeOffsets = elements<2, 438, 439>;

// ---- The loaded program, its points, the window ----

struct LoadedProgram
{
    ProgramSummary summary;
    double size = 0.0;
    int lineCount = 0;

    explicit LoadedProgram (StateServices& application) { application.GetProgramSummary (summary, size, lineCount); }
};

inline double programSize (State& s, int)
{
    return ask (s, 0.0, [] (StateServices& a) { return LoadedProgram (a).size; });
}

inline double programLineCount (State& s, int)
{
    return ask (s, 0.0, [] (StateServices& a) { return LoadedProgram (a).lineCount; });
}

template <auto Field>
double programValue (State& s, int)
{
    return ask (s, 0.0, [] (StateServices& a) { return LoadedProgram (a).summary.*Field; });
}

template <auto Field, int Axis>
double programBound (State& s, int)
{
    return ask (s, unset, [] (StateServices& a) { return (LoadedProgram (a).summary.*Field).values[Axis]; });
}

inline double pointCount (State& s, int)
{
    return ask (s, 0.0, [] (StateServices& a) { return a.GetPointCount(); });
}

template <int Axis>
double pointAxis (State& s, int index)
{
    return ask (s, unset, [=] (StateServices& a) { return a.GetPoint (index).values[Axis]; });
}

template <auto Field>
double windowValue (State& s, int)
{
    return ask (s, 0.0,
                [] (StateServices& a)
                {
                    const StateServices::WindowValues values = a.GetWindowValues();
                    return values.ready ? (double) (values.*Field) : 0.0;
                });
}

inline double selectedLine (State& s, int)
{
    return ask (s, -1.0, [] (StateServices& a) { return a.GetWindowValues().selectedLine; });
}

inline double isLineSelected (State& s, int)
{
    return ask (s, 0.0, [] (StateServices& a) { return a.GetWindowValues().selectedPosition.HasAnyValid(); });
}

/** An axis that the program has not named up to the line stays where it is. */
template <int Axis>
double selectedAxis (State& s, int)
{
    return ask (s, unset,
                [&s] (StateServices& a)
                {
                    const POSITION selected = a.GetWindowValues().selectedPosition;
                    const double value = selected.values[Axis];
                    return std::isfinite (value) || selected.IsAllNaN() ? value : s.machinePosition.values[Axis];
                });
}

inline double toolNumber (State& s, int)
{
    return ask (s, 0.0, [] (StateServices& a) { return a.GetToolNumber(); });
}

template <int Index>
double coordValue (State& s, int)
{
    return ask (s, 0.0, [] (StateServices& a) { return a.GetCoordValues().value[Index]; });
}

template <int Index>
double coordGiven (State& s, int)
{
    return ask (s, 0.0, [] (StateServices& a) { return a.GetCoordValues().given[Index]; });
}

} // namespace Interpreter::Targets
