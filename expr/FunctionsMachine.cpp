/*
 * Carries out the calls of an expression that act on the machine: pause, outputs, jogging, device
 * commands, tones, sound slots and MIDI. A function reads its arguments from the FunctionCall,
 * checks or adapts them where needed, and hands the work to call.services; nothing is kept here
 * between calls. The result goes back into the expression, often as 1 for done and 0 for refused
 * or failed.
 */
#include "expr/Functions.h"
#include "expr/Wait.h"

#include "core/NumberText.h"

#include <juce_audio_basics/juce_audio_basics.h>

#include <array>

namespace Kestrovan
{
namespace ExpressionUtils
{

namespace
{
constexpr int outputCount = 32;
constexpr int soundSlotCount = 8;
/** A slower jog than this would not move the machine. */
constexpr double smallestJog = 0.025;

// Zero, NaN and infinity mean no motion. A small value is raised to the smallest jog and keeps its
// direction: 0.01 becomes 0.025, -0.01 becomes -0.025, and 0.5 stays.
double JogValue (double value)
{
    if (! std::isfinite (value) || value == 0.0)
        return 0.0;
    return std::abs (value) < smallestJog ? std::copysign (smallestJog, value) : value;
}

double PlayTone (FunctionCall& call, bool siren)
{
    call.services.PlayTone (call.Integer (2), siren, call.Number (0), call.Number (1));
    return call.Number (0);
}

bool IsSoundSlot (int slot)
{
    return slot >= 0 && slot < soundSlotCount;
}

// The operation returns nothing, so 1 tells only that the slot number was in range.
double WithSoundSlot (const FunctionCall& call, void (ExprServices::*operation) (int))
{
    const int slot = call.Integer (0);
    if (! IsSoundSlot (slot))
        return 0.0;
    (call.services.*operation) (slot);
    return 1.0;
}

double SendMidi (const FunctionCall& call, juce::MidiMessage message)
{
    // The counter runs in milliseconds and the stamp is set in seconds: 2500 becomes 2.5.
    message.setTimeStamp (juce::Time::getMillisecondCounterHiRes() * 0.001);
    return call.services.SendMidi (message);
}
}

double FnPause (FunctionCall& call)
{
    const double pause = call.Number (0);
    // An unset variable must not set a paused machine in motion.
    if (! std::isfinite (pause))
        return 0.0;
    return call.services.SetPause (std::abs (pause) >= 1e-6) ? 1.0 : 0.0;
}

double FnOut (FunctionCall& call)
{
    const int output = call.Integer (0);
    // The raw numbers are tested as well as the integer, so an unset argument can't switch an
    // output.
    if (! std::isfinite (call.Number (0)) || ! std::isfinite (call.Number (1)) || output < 0 || output >= outputCount)
        return 0.0;
    return call.services.SetOutput (output, call.Integer (1) != 0) ? 1.0 : 0.0;
}

double FnJog (FunctionCall& call)
{
    const double mode = call.Number (0);
    if (! std::isfinite (mode))
        return 0.0;

    // Axes without an argument stay 0. Argument 1 goes to axes[0], so at most nine values may
    // follow the mode.
    std::array<double, 9> axes{};
    for (size_t i = 1; i < call.Count(); ++i)
        axes[i - 1] = JogValue (call.Number (i));

    const bool stepMode = mode > 0.0;
    const auto settings = call.services.GetJogSettings();
    // A mode above 0 jogs in steps and passes the step setting; 0 or less passes the round setting
    // in its place.
    call.services.SetJog (stepMode, axes, settings.speed, stepMode ? settings.step : settings.round);
    return 0.0;
}

double FnUsb (FunctionCall& call)
{
    std::string command = call.Text (1);
    for (size_t i = 2; i < call.Count(); ++i)
    {
        const double number = call.Number (i);
        command += ',' + (std::isfinite (number) ? formatFixed (number, 6, false) : std::to_string (number));
    }
    call.services.QueueDeviceCommand (call.Text (0), command);
    return 1.0;
}

double FnBeep (FunctionCall& call)
{
    return PlayTone (call, false);
}

double FnSiren (FunctionCall& call)
{
    return PlayTone (call, true);
}

double FnSoundLoad (FunctionCall& call)
{
    const int slot = call.Integer (0);
    if (! IsSoundSlot (slot))
        return 0.0;
    // Another thread loads the file, so that a stop ends the wait even when the disk hangs.
    const juce::File file = call.services.GetProfileFile (call.Text (1));
    // The flag is shared because the worker may still be running when a stop has ended this call;
    // a plain local variable would be gone by then.
    const auto loaded = std::make_shared<bool> (false);
    FileWorker loader;
    loader.Add ([=, load = call.services.LoadSound (slot, file)] { *loaded = file.existsAsFile() && load(); });
    // The flag is read only after the wait has succeeded; after a stop the worker might still be
    // writing it.
    return Wait (call.services).For (loader) && *loaded ? 1.0 : 0.0;
}

double FnSoundUnload (FunctionCall& call)
{
    return WithSoundSlot (call, &ExprServices::UnloadSound);
}

double FnSoundPlay (FunctionCall& call)
{
    return WithSoundSlot (call, &ExprServices::PlaySound);
}

double FnSoundStop (FunctionCall& call)
{
    return WithSoundSlot (call, &ExprServices::StopSound);
}

double FnSoundIsPlaying (FunctionCall& call)
{
    const int slot = call.Integer (0);
    return IsSoundSlot (slot) && call.services.IsSoundPlaying (slot) ? 1.0 : 0.0;
}

double FnMidiNoteOn (FunctionCall& call)
{
    // The cast to float selects JUCE's overload whose velocity runs from 0 to 1, not the one that
    // takes a byte.
    return SendMidi (call, juce::MidiMessage::noteOn (call.Integer (0), call.Integer (1), static_cast<float> (call.Number (2))));
}

double FnMidiNoteOff (FunctionCall& call)
{
    const auto velocity = call.Count() == 3 ? static_cast<float> (call.Number (2)) : 0.0f;
    return SendMidi (call, juce::MidiMessage::noteOff (call.Integer (0), call.Integer (1), velocity));
}

double FnMidiController (FunctionCall& call)
{
    return SendMidi (call, juce::MidiMessage::controllerEvent (call.Integer (0), call.Integer (1), call.Integer (2)));
}

double FnMidiProgram (FunctionCall& call)
{
    return SendMidi (call, juce::MidiMessage::programChange (call.Integer (0), call.Integer (1)));
}

} // namespace ExpressionUtils
} // namespace Kestrovan
