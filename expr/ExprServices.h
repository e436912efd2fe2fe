#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <limits>
#include <string>

class POSITION;

namespace juce
{
class File;
class MidiMessage;
} // namespace juce

namespace Kestrovan
{
namespace ExpressionUtils
{

/** The optional arguments of a command that an expression runs. */
struct CommandArguments
{
    enum Kind
    {
        None = 0,
        Number = 1,         // value
        IntegerNumber = 2,  // integer, value
        IntegerNumbers = 3, // integer, value, value2
        Text = 4            // text
    };

    int kind = None;
    int integer = 0;
    double value = 0.0;
    double value2 = 0.0;
    std::string text;
};

/** Called every 10 ms at most while a function waits; true ends the wait. */
using StopWaiting = std::function<bool()>;

/**
    Everything that the built-in functions reach outside the language (downloads and waiting they do themselves). The functions of
    this base class do nothing and answer like a machine that is off. Texts are UTF-8.
*/
class ExprServices
{
public:
    virtual ~ExprServices() = default;

    // Waiting ----------------------------------------------------------------------------------------------------
    /** Called in every slice of a wait, on the waiting thread: the engine's thread polls the controller here, the message
        thread dispatches messages. False when the application is leaving. */
    virtual bool WhileWaiting() { return true; }

    // Log and messages -------------------------------------------------------------------------------------------
    virtual void Print (const std::string& /*text*/, bool /*newLine*/) {}
    virtual void PrintNewLine (bool /*force*/) {}
    virtual void ClearLog() {}
    /** Returns when the user has closed the box. */
    virtual void ShowMessage (const std::string& /*text*/, const StopWaiting&) {}
    virtual void SetStatus (const std::string& /*text*/) {}

    // Units and positions ----------------------------------------------------------------------------------------
    virtual bool IsDisplayInch() { return false; }
    virtual bool IsProgramInch() { return false; }
    virtual POSITION GetWorkPosition();
    virtual POSITION GetMachinePosition();
    virtual POSITION ToMachine (const POSITION& work);
    virtual POSITION ToWork (const POSITION& machine);

    // Commands, programs, Python ---------------------------------------------------------------------------------
    /** Empty for an id without command, and for a command without such a text. */
    virtual std::string GetCommandName (int /*id*/) { return {}; }
    virtual std::string GetCommandMdi (int /*id*/) { return {}; }
    /** The command of this name, or MDI name, may stop the machine. It waits for no other thread. */
    virtual bool IsStop (const std::string& /*command*/, bool /*isMdi*/) { return false; }
    /** Run the command on the message thread and wait for its result. */
    virtual bool RunCommand (const std::string& /*name*/, const CommandArguments&, const StopWaiting&) { return false; }
    virtual bool RunMdi (const std::string& /*mdiText*/, const CommandArguments&, const StopWaiting&) { return false; }
    virtual bool StartFile (const std::string& /*path*/, const StopWaiting&) { return false; }
    virtual bool StartCode (const std::string& /*code*/, const StopWaiting&) { return false; }
    /** The run's number, 0 when it has none; NaN when the code could not run. */
    virtual double RunPython (const std::string& /*code*/, bool /*threaded*/) { return std::numeric_limits<double>::quiet_NaN(); }

    // Machine and devices ----------------------------------------------------------------------------------------
    /** When the axes last came to rest by a stop or an error, in a pause or at a halt, as Clock::Seconds(). */
    virtual double GetLastRest() { return 0.0; }
    /** The axes are moved by a jog or a command, not by the program. */
    virtual bool IsMovedByHand() { return false; }
    virtual bool Start() { return false; }
    virtual bool Stop() { return false; }
    virtual bool SetPause (bool /*pause*/) { return false; }
    /** Outputs count from 0 to 31. */
    virtual bool SetOutput (int /*output*/, bool /*on*/) { return false; }

    struct JogSettings
    {
        double speed = 0.0;
        double step = 0.0;
        double round = 0.0;
    };
    virtual JogSettings GetJogSettings() { return {}; }
    virtual void SetJog (bool /*stepMode*/, const std::array<double, 9>& /*axes*/, double /*speed*/, double /*stepOrRound*/) {}
    virtual void QueueDeviceCommand (const std::string& /*device*/, const std::string& /*command*/) {}

    // Sound and MIDI ---------------------------------------------------------------------------------------------
    virtual void PlayTone (int /*durationMs*/, bool /*siren*/, double /*frequency*/, double /*levelPercent*/) {}
    /**
        Sound slots count from 0 to 7. Returns a function that loads the file. Any thread may call it, even after the application
        has ended.
    */
    virtual std::function<bool()> LoadSound (int /*slot*/, const juce::File&)
    {
        return [] { return false; };
    }
    virtual void UnloadSound (int /*slot*/) {}
    virtual void PlaySound (int /*slot*/) {}
    virtual void StopSound (int /*slot*/) {}
    virtual bool IsSoundPlaying (int /*slot*/) { return false; }
    /** The number of outputs that the message was sent to. */
    virtual int SendMidi (const juce::MidiMessage&) { return 0; }
    virtual int GetMidiInChannel() { return 0; }
    virtual int GetMidiInProgram() { return 0; }
    virtual int GetMidiInNote (int /*note*/) { return 0; }
    virtual int GetMidiInController (int /*controller*/) { return 0; }

    // Files, camera ----------------------------------------------------------------------------------------------
    /** The file of that name in the profile folder; an absolute path stands for itself, the empty name for the folder. */
    virtual juce::File GetProfileFile (const std::string& name);

    virtual bool GrabCamera() { return false; }
    virtual std::uint32_t GetCameraColour (int /*x*/, int /*y*/) { return 0; }
    virtual void SetCameraRect (int, int, int, int) {}
};

} // namespace ExpressionUtils
} // namespace Kestrovan
