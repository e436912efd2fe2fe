/*
 * Runs programs the way an operator would, from a chosen line, broken off midway or with lines
 * typed in between, and turns the recorded commands into a short string. Run, Break and Type work
 * on one modal state and one recording machine, so position, modes and offsets carry over from
 * call to call. Run and Break go through Start, which empties the records first, while Type adds
 * to them. Files written to the folder can be found as subroutines or event programs.
 */
#pragma once

#include "core/NumberText.h"
#include "interpreter/run/tests/RunProgram.h"
#include "testsupport/TempFolder.h"

#include <map>

// An application with built-in programs, events and a log.
class ScriptServices : public TestServices
{
public:
    // Here a script is just the code's own name: code 3 yields "M3".
    ScriptServices() { mCodeScripts = {{2, "M2"}, {3, "M3"}, {4, "M4"}, {5, "M5"}, {6, "M6"}}; }
    std::string GetDefaultSubprogram (int number) override { return subprograms[number]; }
    void Print (const std::string& text, bool) override { log += text + "\n"; }
    Kestrovan::ExpressionUtils::Evaluator* GetEvaluator() override { return evaluator; }
    double RunEventList (Interpreter::RunEvent event) override
    {
        events.push_back (event);
        return eventResult;
    }

    std::map<int, std::string> subprograms;
    std::vector<Interpreter::RunEvent> events;
    double eventResult = 0.0;
    std::string log;
    // Hides the evaluator that the base class owns. It stays null until a test sets it.
    Kestrovan::ExpressionUtils::Evaluator* evaluator = nullptr;
};

// Runs programs on a recording machine, with a folder for subroutine files.
class ScriptRunner
{
public:
    ScriptRunner() : interpreter (errors, services)
    {
        options.runEvents = options.tolerateNonFinite = false;
        stored.valid = false;
        state.RegisterSystemParameters();
        paths.AddLines (L"./");
        // "./" in the path list is looked up from this folder. The path is widened character by
        // character, so it has to be plain ASCII.
        paths.baseFolder = std::wstring (folder.path().begin(), folder.path().end());
        interpreter.SetSubsPaths (paths);
    }

    // Leaves the program ready to be stepped and returns 0 if it can be. Lines count from 0, and a
    // lastLine of 0 sets no end. The state is kept, so the tool stands where the last call left
    // it.
    int Start (const std::string& text, int loops = 0, int firstLine = 0, int lastLine = 0)
    {
        machine.records.clear();
        errors.Clear();
        lines.LoadText (text.c_str(), text.size(), file, false);
        interpreter.SetModalState (&state, &stored);
        interpreter.SetOptions (options);
        interpreter.SetStartRange (loops, firstLine, lastLine);
        interpreter.SetConsumers (&machine, nullptr);
        interpreter.SetProgram (&lines);
        return interpreter.InitInterp (true, nullptr);
    }

    const wchar_t* file = L""; // from which the program comes

    // What the machine was told, or the error.
    std::string Run (const std::string& text, int loops = 0, int firstLine = 0, int lastLine = 0)
    {
        int status = Start (text, loops, firstLine, lastLine);
        // The cap ends a program that loops forever; its status is then still 0, which reads as an
        // error below.
        for (int steps = 0; status == 0 && steps < 1000000; ++steps)
            status = interpreter.NextInterp();
        // The end of the program may have queued more commands, which belong to the result too.
        while (status == -1 && interpreter.NextInterp() == 0)
            continue;
        if (interpreter.IsRunning())
            interpreter.Finish();
        return status == -1 ? Told() : "error: " + errors.GetMessage();
    }

    // The operator stops the program when the machine has been told of so many moves.
    void Break (const std::string& text, int moves, int firstLine = 0)
    {
        int status = Start (text, 0, firstLine);
        // Told writes X for a move even when it is 0, and no other record contains that letter, so
        // counting X counts moves.
        const auto count = [this]
        {
            const auto told = Told();
            return (int) std::count (told.begin(), told.end(), 'X');
        };
        // The count is looked at between steps. A program that ends or fails earlier stops the
        // loop as well.
        while (status == 0 && count() < moves)
            status = interpreter.NextInterp();
        // Unlike Run, this takes no further steps: what was still to come is dropped, as when a
        // run is broken off.
        interpreter.UnwindFrames();
        if (interpreter.IsRunning())
            interpreter.Finish();
    }

    // Lines that the operator types meanwhile. He may stop them before the machine has done all.
    void Type (const std::string& text, bool stopped = false, Interpreter::RunKind kind = Interpreter::RunKind::Command)
    {
        Interpreter::LineListCls typed;
        typed.LoadText (text.c_str(), text.size(), L"", false);
        // A second interpreter, so that the program's own keeps its lines and place. Both share
        // the state and the machine, which is how typed lines affect the next run.
        Interpreter::InterpreterCls command (errors, services);
        command.SetModalState (&state, &stored);
        // A copy: the events and kind chosen for typed lines must not reach the next program.
        auto commandOptions = options;
        commandOptions.runEvents = false;
        commandOptions.kind = kind;
        command.SetOptions (commandOptions);
        command.SetConsumers (&machine, nullptr);
        command.SetProgram (&typed);
        int status = command.InitInterp (false, nullptr);
        while (status == 0)
            status = command.NextInterp();
        if (stopped)
            command.UnwindFrames();
        command.Finish();
        // typed ends with this method, so the interpreter lets go of it first.
        command.SetProgram (nullptr);
    }

    // "X1 Y2 Z3;" for a move, "S1" for the spindle's direction.
    std::string Told() const
    {
        // A move to 1, 0, 0 gives "X1 Y0;": Z is left out when it is exactly 0. Records of types
        // not named here leave no trace, so tests for those have to look at machine.records.
        std::string told;
        for (const auto& record : machine.records)
            if (record.type == MotionCmd::MoveLine || record.type == MotionCmd::MoveTraverse)
            {
                for (int axis = 0; axis < 3; axis++)
                    if (axis < 2 || record.move.endPosition[2] != 0.0)
                        told += std::string (axis > 0 ? " " : "") + "XYZ"[axis] +
                                formatFixed (record.move.endPosition[axis], 3, true);
                told += ";";
            }
            else if (record.type == MotionCmd::Spindle)
                told += "S" + std::to_string (record.spindle.direction) + ";";
            else if (record.type == MotionCmd::CoolantMist)
                told += "mist" + std::to_string (record.onOff.on) + ";";
            else if (record.type == MotionCmd::Pause)
                told += "pause;";
        return told;
    }

    TempFolder folder;
    ScriptServices services;
    Interpreter::ErrorListCls errors;
    Interpreter::ModalStateCls state, stored;
    Interpreter::SubsPathCls paths;
    // Stands after services and errors, which its constructor takes.
    Interpreter::InterpreterCls interpreter;
    Interpreter::InterpOptions options;
    RecordingMachine machine;

private:
    Interpreter::LineListCls lines;
};
