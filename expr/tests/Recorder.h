/*
 * Takes the place of the application behind an evaluator: requests to do something become lines of
 * text in a list, and questions get fixed or settable answers. Requests that return a success flag
 * report success, so an expression can run on to its next call. Tests set the public members
 * first, evaluate, and compare the list afterwards, so the exact spelling of the entries is part
 * of what they check. The stop checks passed in are ignored, since nothing here waits.
 */
#pragma once

#include "expr/ExprServices.h"

#include "core/Position.h"

#include <gtest/gtest.h>
#include <juce_audio_basics/juce_audio_basics.h>

/** Writes down what expressions ask of the application, one entry a request. */
class Recorder : public Kestrovan::ExpressionUtils::ExprServices
{
public:
    using Arguments = Kestrovan::ExpressionUtils::CommandArguments;
    using StopCheck = Kestrovan::ExpressionUtils::StopWaiting;

    // In the order of the requests. Nothing in this class empties it, so a test clears it before
    // the part that it wants to compare.
    std::vector<std::string> calls;
    bool displayInch = false, programInch = false;
    std::string profileFolder;
    int slices = 0;
    // Both can be replaced by a test: onSlice to act in the middle of a wait, soundLoader to
    // decide how loading ends.
    std::function<bool()> onSlice = [] { return true; }, soundLoader = [] { return true; };

    // The count goes up before onSlice runs, so during the first slice the function already reads
    // 1.
    bool WhileWaiting() override { return ++slices, onSlice(); }

    void Print (const std::string& text, bool newLine) override { Note ("print ", text, newLine ? "\n" : ""); }
    void PrintNewLine (bool force) override { Note ("newline ", force); }
    void ClearLog() override { Note ("clear"); }
    void ShowMessage (const std::string& text, const StopCheck&) override { Note ("message ", text); }
    void SetStatus (const std::string& text) override { Note ("status ", text); }

    bool IsDisplayInch() override { return displayInch; }
    bool IsProgramInch() override { return programInch; }
    POSITION GetWorkPosition() override { return POSITION (1.0, 2.0, 3.0); }
    // Offset of 100 on every axis, and X moved by Y: so that a lost axis shows.
    POSITION ToMachine (const POSITION& work) override
    {
        // The work position 1, 2, 3 becomes 103, 102, 103: X gets 100 and the unshifted Y of 2,
        // because Y is taken from work and not from the copy.
        POSITION machine = work;
        for (double& value : machine.values)
            value += 100.0;
        machine.X += work.Y;
        return machine;
    }

    std::string GetCommandName (int id) override
    {
        // An empty name is the answer for an id without a command.
        return id == 2 ? "Machine.Start" : id == 1053 ? "Last" : id == 9 ? "Not_Implemented" : "";
    }
    std::string GetCommandMdi (int id) override { return id == 5 ? "estop" : ""; }
    bool RunCommand (const std::string& name, const Arguments& a, const StopCheck&) override
    {
        return NoteCommand ("cmd ", name, a);
    }
    bool RunMdi (const std::string& name, const Arguments& a, const StopCheck&) override { return NoteCommand ("mdi ", name, a); }
    bool StartFile (const std::string& path, const StopCheck&) override { return Note ("file ", path); }
    bool StartCode (const std::string& code, const StopCheck&) override { return Note ("code ", code); }
    double RunPython (const std::string& code, bool threaded) override
    {
        // The comma drops the flag from Note; the fixed 7 lets a test see that the value of the
        // Python code reaches the expression.
        return Note ("python ", code, threaded ? " thread" : ""), 7.0;
    }

    bool Start() override { return Note ("start"); }
    bool Stop() override { return Note ("stop"); }
    bool SetPause (bool pause) override { return Note ("pause ", pause); }
    bool SetOutput (int output, bool on) override { return Note ("out ", output, on ? " on" : " off"); }
    JogSettings GetJogSettings() override { return {50.0, 0.1, 0.5}; }
    void SetJog (bool step, const std::array<double, 9>& axes, double speed, double value) override
    {
        std::string text;
        // Nine numbers with a space after each, so the entry reads "jog run 1 0 0 0 0 0 0 0 0 50
        // 0.5" when the first axis runs at speed 50.
        for (double axis : axes)
            text += juce::String (axis).toStdString() + " ";
        Note ("jog ", step ? "step " : "run ", text, juce::String (speed), " ", juce::String (value));
    }
    void QueueDeviceCommand (const std::string& device, const std::string& command) override
    {
        Note ("usb ", device, ":", command);
    }

    void PlayTone (int ms, bool siren, double frequency, double level) override
    {
        Note (siren ? "siren " : "beep ", ms, " ", frequency, " ", level);
    }
    std::function<bool()> LoadSound (int slot, const juce::File& file) override
    {
        Note ("load ", slot, " ", file.getFileName());
        // Hands out a copy, so a test has to set soundLoader before the expression loads the
        // sound.
        return soundLoader;
    }
    void PlaySound (int slot) override { Note ("play ", slot); }
    int SendMidi (const juce::MidiMessage& message) override
    {
        // The raw bytes in hexadecimal, so that a test compares the message as it would go out,
        // whatever call built it.
        Note ("midi ", juce::String::toHexString (message.getRawData(), message.getRawDataSize()));
        return 2;
    }
    // Note 60 alone has a value; the others give 0, so a mixed-up note number shows.
    int GetMidiInNote (int note) override { return note == 60 ? 99 : 0; }

    juce::File GetProfileFile (const std::string& name) override
    {
        // The name is read as UTF-8, because the plain constructor of juce::String expects ASCII.
        // An absolute name gives that file itself.
        return juce::File (profileFolder).getChildFile (juce::String::fromUTF8 (name.c_str()));
    }

private:
    template <typename... Parts>
    bool Note (const Parts&... parts)
    {
        // Joins the parts without separators, so callers put the spaces in. A bool is written as 1
        // or 0: SetPause (true) leaves "pause 1".
        std::ostringstream text;
        (text << ... << parts);
        calls.push_back (text.str());
        return true;
    }

    bool NoteCommand (const char* what, const std::string& name, const Arguments& a)
    {
        // For example "cmd Faster 1:0,2,0," has kind 1, integer 0, value 2, value2 0 and an empty
        // text after the last comma.
        return Note (what, name, " ", a.kind, ":", a.integer, ",", a.value, ",", a.value2, ",", a.text);
    }
};
