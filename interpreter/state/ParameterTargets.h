/*
 * Turns fields of the state, the settings and the tool records, and getters of the machine, into
 * constant targets: pairs of a read and a store function. GetValue and SetValue of the state find
 * a parameter's row and call its target with the state and an element, which is an axis, a tool
 * number or a bit number. Template arguments fix the field at compile time. A null store marks a
 * value that can only be read; SetValue doesn't test for null, so such a row must be refused
 * earlier, as ParameterWrite::No does.
 */
#pragma once

#include "core/Live.h"
#include "interpreter/state/ModalState.h"
#include "interpreter/state/StateServices.h"
#include "interpreter/state/SystemParameters.h"
#include "machine/MachineStateProvider.h"
#include "settings/Settings.h"

#include <type_traits>

// What the rows of the parameter table are made of: each template turns a field or a getter into a target.
namespace Interpreter::Targets
{

using State = ModalStateCls;
using Settings = SettingsStruct;
using Provider = MachineStateProviderCls;
using Guard = std::lock_guard<StateLock>;

/** In place of a fixed element: the one that the caller names. */
constexpr int named = -1;

// ---- Fields ----

/** The number at an element of a field, null outside; a field that is a single number has no elements. */
template <int Element, typename Field>
auto* elementOf (Field& field, int element)
{
    // A fixed Element wins over the caller's; only named lets the caller choose. Both then pass
    // the same range test.
    [[maybe_unused]] const int i = Element == named ? element : Element;
    if constexpr (std::is_same_v<std::remove_const_t<Field>, POSITION>)
        return i >= 0 && i < axisCount ? &field.values[i] : nullptr;
    else if constexpr (std::is_same_v<std::remove_const_t<Field>, VECTOR>)
        return i >= 0 && i < 3 ? &field[i] : nullptr;
    else if constexpr (std::is_array_v<Field> || std::is_class_v<Field>)
        return i >= 0 && i < (int) std::size (field) ? &field[i] : nullptr;
    else
        return &field;
}

template <int Element, typename Field>
double readField (Field& field, int element)
{
    const auto* number = elementOf<Element> (field, element);
    return number != nullptr ? (double) *number : unset;
}

// The value is cast to the field's own type, so 2.7 becomes 2 in an integer field. An element
// outside the field is ignored.
template <int Element, typename Field>
void storeField (Field& field, int element, double value)
{
    if (auto* number = elementOf<Element> (field, element))
        *number = static_cast<std::remove_reference_t<decltype (*number)>> (value);
}

template <auto Field, int Element>
double readState (State& s, int element)
{
    const Guard guard (s.lock);
    return readField<Element> (s.*Field, element);
}

// The result is true even when the element was outside and nothing was stored.
template <auto Field, int Element>
bool storeState (State& s, int element, double value)
{
    const Guard guard (s.lock);
    storeField<Element> (s.*Field, element, value);
    return true;
}

// Element 0 is the default, so whatever axis the caller gives is ignored unless the row asks for
// named.
template <auto Field, int Element = 0>
constexpr ParameterTarget state{readState<Field, Element>, storeState<Field, Element>};

/** The settings without a state's lock: they are not part of it. Without an application there is nothing to write to. */
template <typename Change>
bool changeSettings (State& s, Change change)
{
    if (StateServices* services = s.GetServices())
        change (services->GetSettings());
    return true;
}

// No state lock is taken: each number is read by itself through readLive, which goes with
// writeLive in storeSetting.
template <auto Field, int Element>
double readSetting (State& s, int element)
{
    const auto* number = elementOf<Element> (s.GetSettings().*Field, element);
    return number != nullptr ? (double) readLive (*number) : unset;
}

template <auto Field, int Element>
bool storeSetting (State& s, int element, double value)
{
    return changeSettings (s,
                           [=] (Settings& settings)
                           {
                               if (auto* number = elementOf<Element> (settings.*Field, element))
                                   writeLive (*number, static_cast<std::remove_reference_t<decltype (*number)>> (value));
                           });
}

template <auto Field, int Element = 0>
constexpr ParameterTarget setting{readSetting<Field, Element>, storeSetting<Field, Element>};

/** One value in two settings: what limits the motor limits the motion too. */
template <auto Field, auto Second, int Element>
bool storeBoth (State& s, int element, double value)
{
    // Storing a setting always reports true, so the second one is written too. Reading takes the
    // first only.
    return storeSetting<Field, Element> (s, element, value) && storeSetting<Second, Element> (s, element, value);
}

template <auto Field, auto Second, int Element>
constexpr ParameterTarget both{readSetting<Field, Element>, storeBoth<Field, Second, Element>};

// ---- Modes, kept as small numbers and given as G or M codes ----

struct Codes
{
    // With factor 10 the list holds 901 for the code 90.1.
    double factor; // 10 for codes such as 90.1
    int count;
    int codes[3]; // by the mode's value, times the factor
};

inline double codeOf (const Codes& list, int mode)
{
    return mode >= 0 && mode < list.count ? list.codes[mode] / list.factor : unset;
}

inline bool modeOf (const Codes& list, double code, int& mode)
{
    // Whole codes drop their fraction, so 54.9 counts as 54. With a factor the product is rounded,
    // because 90.1 has no exact binary form and times 10 may miss 901 by a hair.
    const double number = list.factor == 1.0 ? std::trunc (code) : std::round (code * list.factor);
    for (int i = 0; i < list.count; ++i)
        if (number == list.codes[i])
        {
            mode = i;
            return true;
        }
    // For an unknown code the mode is left untouched, and the callers then store nothing.
    return false;
}

template <auto Field, const Codes& List>
double readStateCode (State& s, int)
{
    const Guard guard (s.lock);
    return codeOf (List, (int) (s.*Field));
}

// A code that isn't in the list leaves the mode as it was and still reports true.
template <auto Field, const Codes& List>
bool storeStateCode (State& s, int, double value)
{
    const Guard guard (s.lock);
    int mode = 0;
    if (modeOf (List, value, mode))
        s.*Field = mode;
    return true;
}

template <auto Field, const Codes& List>
constexpr ParameterTarget stateCode{readStateCode<Field, List>, storeStateCode<Field, List>};
template <auto Field, const Codes& List>
constexpr ParameterTarget stateCodeShown{readStateCode<Field, List>, nullptr};

template <auto Field, const Codes& List>
double readSettingCode (State& s, int)
{
    return codeOf (List, readLive (s.GetSettings().*Field));
}

template <auto Field, const Codes& List>
bool storeSettingCode (State& s, int, double value)
{
    int mode = 0;
    // The right side runs only for a known code, so the lambda copies a mode that modeOf has
    // already set.
    return ! modeOf (List, value, mode) || changeSettings (s, [=] (Settings& settings) { writeLive (settings.*Field, mode); });
}

template <auto Field, const Codes& List>
constexpr ParameterTarget settingCode{readSettingCode<Field, List>, storeSettingCode<Field, List>};

// ---- Tools: the element is the tool's number ----

template <auto Field, int Element>
double readTool (State& s, int number)
{
    const Guard guard (s.lock);
    ToolTableEntry* tool = s.toolTable.Find (number);
    // The tool number picks the record, and the template's Element picks the place inside its
    // field. An unknown tool reads as unset.
    return tool != nullptr ? readField<Element> (tool->*Field, Element) : unset;
}

// Unlike readTool, an unknown tool reads 0 here: a switch is on or off.
template <auto Field, int Element>
double readToolSwitch (State& s, int number)
{
    const Guard guard (s.lock);
    const ToolTableEntry* tool = s.toolTable.Find (number);
    return tool != nullptr && tool->*Field ? 1.0 : 0.0;
}

template <auto Field, int Element>
bool storeTool (State& s, int number, double value)
{
    const Guard guard (s.lock);
    if (ToolTableEntry* tool = s.toolTable.Find (number))
    {
        // The entry has to be kept before it is changed: MakeContent uses the kept entries to
        // leave out writes that the machine hasn't reached.
        s.KeepToolEntry (number);
        storeField<Element> (tool->*Field, Element, value);
        // Only a table that is bound to a file becomes due for saving. One whose file couldn't be
        // read takes the change in memory alone.
        s.toolTableChanged = s.toolTable.HasFileName();
        s.toolTable.SetChanged (true);
    }
    return true;
}

template <auto Field, int Element = 0>
constexpr ParameterTarget tool{readTool<Field, Element>, storeTool<Field, Element>};
template <auto Field>
constexpr ParameterTarget toolSwitch{readToolSwitch<Field, 0>, storeTool<Field, 0>};
// Wraps a yes-or-no question to the tool table, such as whether a number is a probe, as 1 or 0.
template <bool (ToolTable::*Test) (int) const>
constexpr ParameterTarget toolIs{[] (State& s, int number)
                                 {
                                     const Guard guard (s.lock);
                                     return (s.toolTable.*Test) (number) ? 1.0 : 0.0;
                                 },
                                 nullptr};

/** A probe's measures come from the tool in the spindle when the settings say so. */
inline bool probeFromToolTable (State& s)
{
    return readLive (s.GetSettings().probeUseToolTable) != 0;
}

template <auto Field, auto ToolField>
constexpr ParameterTarget probe{
    [] (State& s, int element)
    {
        // The setting is asked at each access, so reading and storing switch between the settings
        // and the tool table as soon as it changes.
        if (! probeFromToolTable (s))
            return readSetting<Field, 0> (s, element);
        // The guard spans both the test and the access, so the current tool can't change in
        // between. readTool takes the same lock again, which the lock has to allow for one thread.
        const Guard guard (s.lock);
        return s.toolTable.IsProbe (s.currentTool) ? readTool<ToolField, 0> (s, s.currentTool) : unset;
    },
    [] (State& s, int element, double value)
    {
        if (! probeFromToolTable (s))
            return storeSetting<Field, 0> (s, element, value);
        const Guard guard (s.lock);
        // When the tool in the spindle is no probe, the value is dropped and the store still
        // reports true.
        return ! s.toolTable.IsProbe (s.currentTool) || storeTool<ToolField, 0> (s, s.currentTool, value);
    }};

// ---- What is computed ----

/** Of the state itself, under its lock. */
template <double (*Function) (State&, int)>
constexpr ParameterTarget computed{[] (State& s, int element)
                                   {
                                       // The function is called with the lock already held, so it
                                       // must not reach for the machine or anything else outside
                                       // the state; shown is meant for that.
                                       const Guard guard (s.lock);
                                       return Function (s, element);
                                   },
                                   nullptr};

/** Of anything outside the state: never under its lock. */
template <double (*Function) (State&, int)>
constexpr ParameterTarget shown{Function, nullptr};

// ---- The machine. Without one, switches and counts read 0 and measured values are unset. ----

inline Provider* machineOf (State& s)
{
    // Null without services, and null too when the services have no machine, so callers test only
    // this one result.
    StateServices* services = s.GetServices();
    return services != nullptr ? services->GetMachineState() : nullptr;
}

/** The machine that the state itself follows. */
template <auto Getter>
constexpr ParameterTarget ownMachine{[] (State& s, int)
                                     {
                                         Provider* machine = s.GetMachineStateProvider();
                                         return machine != nullptr ? (double) (machine->*Getter)() : 0.0;
                                     },
                                     nullptr};

// Differs from ownMachine in the answer without a machine: unset, so that a measured value can't
// be mistaken for a real 0.
template <auto Getter>
constexpr ParameterTarget ownMeasured{[] (State& s, int)
                                      {
                                          Provider* machine = s.GetMachineStateProvider();
                                          return machine != nullptr ? (double) (machine->*Getter)() : unset;
                                      },
                                      nullptr};

template <int Axis>
constexpr ParameterTarget ownMotor{[] (State& s, int)
                                   {
                                       Provider* machine = s.GetMachineStateProvider();
                                       return machine != nullptr ? machine->GetMotorPositionAxis (Axis) : unset;
                                   },
                                   nullptr};

/** The application's one machine. */
template <auto Getter>
constexpr ParameterTarget machine{[] (State& s, int)
                                  {
                                      Provider* machine = machineOf (s);
                                      return machine != nullptr ? (double) (machine->*Getter)() : 0.0;
                                  },
                                  nullptr};

template <auto Getter, int Channel, int Divisor = 1>
constexpr ParameterTarget channel{[] (State& s, int)
                                  {
                                      Provider* machine = machineOf (s);
                                      // The cast comes before the division, so a count of 5 with
                                      // divisor 2 gives 2.5 and not 2.
                                      return machine != nullptr ? (double) (machine->*Getter) (Channel) / Divisor : 0.0;
                                  },
                                  nullptr};

/** Bits are numbered from 1. */
inline double bitOf (uint32_t word, int number)
{
    // For the word 5 the numbers 1 and 3 read 1, and number 2 reads 0. The range test also keeps
    // the shift below 32, beyond which it is undefined.
    return number >= 1 && number <= 32 ? (double) ((word >> (number - 1)) & 1u) : unset;
}

template <auto Getter>
constexpr ParameterTarget bit{[] (State& s, int number)
                              {
                                  Provider* machine = machineOf (s);
                                  // Without a machine a bit is unset rather than 0, unlike the
                                  // values of machine and channel.
                                  return machine != nullptr ? bitOf ((machine->*Getter)(), number) : unset;
                              },
                              nullptr};

// Word is fixed by the row, while the caller's number picks the bit inside that word.
template <auto Getter, int Word>
constexpr ParameterTarget extBit{[] (State& s, int number)
                                 {
                                     Provider* machine = machineOf (s);
                                     return machine != nullptr ? bitOf ((machine->*Getter) (Word), number) : unset;
                                 },
                                 nullptr};

} // namespace Interpreter::Targets
