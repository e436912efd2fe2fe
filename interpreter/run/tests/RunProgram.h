/*
 * Feeds short program texts to an interpreter and keeps what comes out, so that tests can compare
 * it. ProgramRunner loads a text, hands over the modal state, the options, a consumer and the
 * lines, and then steps or previews it. Machine commands land in RecordingMachine and preview
 * points in RecordingPath, while TestServices answers for settings, scripts and the evaluator. The
 * modal state is not reset between runs, so one text can prepare the ground for the next.
 */
#pragma once

#include "core/StringList.h"
#include "expr/Evaluator.h"
#include "interpreter/run/Interpreter.h"
#include "settings/Settings.h"

#include <map>
#include <string>
#include <vector>

/** A machine that writes down what it is told. */
class RecordingMachine : public Interpreter::InterpreterCmdCls
{
public:
    // Plays a machine that is full for busyFor calls. With busyFor = 2, two calls return 0 and go
    // to refused; the third returns 1 and goes to records.
    int Command (MotionCmd::Data* record) override
    {
        if (busyFor > 0)
        {
            --busyFor;
            refused.push_back (*record);
            return 0;
        }
        records.push_back (*record);
        return 1;
    }
    void CommandAtOnce (const MotionCmd::Data& record) override { atOnce.push_back (record); }

    std::vector<MotionCmd::Data> OfType (int type) const
    {
        std::vector<MotionCmd::Data> found;
        for (const MotionCmd::Data& record : records)
            if (record.type == type)
                found.push_back (record);
        return found;
    }

    // Start empties records only, so refused and atOnce go on growing over several runs.
    std::vector<MotionCmd::Data> records, refused, atOnce;
    int busyFor = 0;
};

/** A drawing that keeps its points. */
class RecordingPath : public Interpreter::InterpreterPosCls
{
public:
    struct Point
    {
        POSITION end;
        int kind;
    };

    bool Move (int, const POSITION& end, int kind, int, const char*, int newColour) override
    {
        points.push_back ({end, kind});
        colour = newColour;
        return true;
    }

    std::vector<Point> points;
    int colour = 0; // of the last point
};

class TestServices : public Interpreter::InterpServices
{
public:
    SettingsStruct& GetSettings() override { return settings; }
    // A code without a script gets an empty string, as operator[] adds the missing entry.
    std::string GetDefaultMCodeScript (int code) override { return mCodeScripts[code]; }
    Kestrovan::ExpressionUtils::Evaluator* GetEvaluator() override { return &evaluator; }

    SettingsStruct settings;
    Kestrovan::ExpressionUtils::Evaluator evaluator;
    std::map<int, std::string> mCodeScripts;
};

/** Runs program texts, each from the state that the one before has left. */
class ProgramRunner
{
public:
    ProgramRunner() : interpreter (errors, services)
    {
        options.runEvents = false;
        options.tolerateNonFinite = false;
    }

    int Start (const std::string& text, int firstLine = 0, int lastLine = 0)
    {
        machine.records.clear();
        Prepare (text, &machine, nullptr);
        interpreter.SetStartRange (0, firstLine, lastLine);
        return interpreter.InitInterp (true, nullptr);
    }

    /** On the machine; the run's status. */
    int Run (const std::string& text) { return Start (text) == 0 ? RunToEnd() : interpreter.GetStatus(); }

    // Steps on while the status is 0. The cap keeps an endless program loop from hanging the test;
    // 0 is returned then. After -1 it steps until the interpreter reports something other than 0,
    // but still returns -1.
    int RunToEnd()
    {
        int status = 0;
        for (int steps = 0; status == 0 && steps < 100000; ++steps)
            status = interpreter.NextInterp();
        while (status == -1 && interpreter.NextInterp() == 0) // what the end of the program has queued
            continue;
        if (interpreter.IsRunning())
            interpreter.Finish();
        return status;
    }

    /** Without a machine. */
    int Preview (const std::string& text)
    {
        path.points.clear();
        // Must be set before Prepare, which passes the options on, and is cleared below so that
        // the next Start runs without it.
        options.drawExtraMoves = true;
        Prepare (text, nullptr, &path);
        const int status = interpreter.Run (true);
        options.drawExtraMoves = false;
        return status;
    }

    std::string Error() const { return errors.GetMessage(); }

    std::vector<int> RecordTypes() const
    {
        std::vector<int> types;
        for (const MotionCmd::Data& record : machine.records)
            types.push_back (record.type);
        return types;
    }

    // Members are built in this order: services and errors have to stand before the interpreter,
    // whose constructor takes both.
    TestServices services;
    Interpreter::ErrorListCls errors;
    Interpreter::ModalStateCls state, stored;
    Interpreter::InterpreterCls interpreter;
    Interpreter::InterpOptions options;
    RecordingMachine machine;
    RecordingPath path;

private:
    void Prepare (const std::string& text, Interpreter::InterpreterCmdCls* cmd, Interpreter::InterpreterPosCls* pos)
    {
        errors.Clear();
        lines.LoadText (text.c_str(), text.size(), L"", false);
        interpreter.SetModalState (&state, &stored);
        interpreter.SetOptions (options);
        interpreter.SetConsumers (cmd, pos);
        interpreter.SetProgram (&lines);
    }

    // A member and not a local, as the interpreter gets its address and reads from it after
    // Prepare has returned.
    Interpreter::LineListCls lines;
};
