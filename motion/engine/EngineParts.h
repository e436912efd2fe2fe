#pragma once

#include "expr/Evaluator.h"
#include "interpreter/read/LineList.h"
#include "interpreter/run/Interpreter.h"
#include "motion/engine/MachineState.h"
#include "motion/engine/MotionEngine.h"
#include "motion/planner/MotionInterp.h"

#include <deque>
#include <optional>

// What the engine's own source files share.

/** A command with its interpreter and program, or a jog with its finished records. */
struct MotionEngineCls::RunItem
{
    ~RunItem()
    {
        if (interp != nullptr)
            interp->SetProgram (nullptr);
    }

    std::unique_ptr<Interpreter::LineListCls> lines;
    std::unique_ptr<Interpreter::InterpreterCls> interp; // null for a jog
    std::deque<std::unique_ptr<MotionCmd::Data>> records;
    bool nested = false; // a program is halted at a pause below it
    SpindleOfProgram spindleBelow;
    bool toolLostBelow = false;  // the halted program is in a tool change; its M6 is still to come
    MotorOutputs motorOutputs{}; // as they were when the item began
    bool scanSubs = false;
    RunVars vars;
    Permission permission = Permission::Current(); // of the request
    Callback done;
};

/** Takes the records of the interpreter, and the results of the expressions in a program's comments. */
class MotionEngineCls::Consumer : public Interpreter::InterpreterCmdCls, public Kestrovan::ExpressionUtils::Callback
{
public:
    explicit Consumer (MotionEngineCls& e) : engine (e) {}

    int Command (MotionCmd::Data* record) override { return engine.Command (record); }
    void CommandAtOnce (const MotionCmd::Data& record) override { engine.ApplyAtOnce (record); }
    bool ReadFiles (const std::function<void()>& read) override { return engine.ReadFiles (read); }

    void OnResult (const std::string& statement, const std::string& text, double value) override;
    void OnError (const std::string& statement, const std::string& message) override;

private:
    MotionEngineCls& engine;
};

class MotionEngineCls::PlannerLink : public PlannerServices
{
public:
    explicit PlannerLink (MotionEngineCls& e) : engine (e) {}

    const SettingsStruct& GetSettings() override;
    MotionCmdQueue& GetQueue() override { return engine.queue; }
    bool SendCommand (int sourceIndex, MotionCmd::Data* record, const double* position, bool backlashOnly) override
    {
        return engine.SendCommand (sourceIndex, record, position, backlashOnly);
    }
    bool AddCommand (std::unique_ptr<MotionCmd::Data> record) override { return engine.AddCommand (std::move (record)); }

    int GetAbortState() override { return engine.GetAbortState(); }
    bool SetPaused() override { return engine.SetPaused(); }
    bool TakeResume() override { return engine.work.resumed = engine.TakeResume(); }
    bool SetStopped() override { return engine.SetStopped(); }
    bool SetEStopped() override { return engine.SetEStopped(); }
    int GetPendingEvent() override { return engine.GetPendingEvent(); }

    void GetJogVelocities (double* velocities, bool* blocked) override { engine.jog.GetVelocities (velocities, blocked); }
    double GetJogSpeed() override { return engine.jog.GetSpeed(); }
    double GetJogRound() override { return engine.jog.GetRound(); }

    bool IsSpeedOverrideEnabled() override { return engine.machine.IsSpeedOverrideEnabled(); }
    bool IsSpindleOverrideEnabled() override { return engine.machine.IsSpindleOverrideEnabled(); }
    double GetSpindleSpeed() override { return engine.machine.GetSpindleSpeed(); }
    double GetSpindleIdxSpeed() override { return engine.machine.GetSpindleIdxSpeed(); }
    double GetSpindleEncSpeed() override { return engine.machine.GetSpindleEncSpeed(); }
    int GetSpindleDir() override { return engine.machine.GetSpindleDir(); }
    bool IsSpindleTurning (int direction) override { return engine.IsSpindleTurning (direction); }
    bool LimitSpindle() override { return engine.LimitSpindle(); }

    bool IsExactStop() override;
    double GetBlendTolerance() override;

private:
    MotionEngineCls& engine;
};

/** What the operator answered to a script dialog, and what to do with it. */
struct MotionEngineCls::ScriptAnswer
{
    struct Target
    {
        std::string paramName; // empty: the item has no value
        bool store = false;
        bool setUnits = false;
    };

    std::string title;
    std::vector<Target> targets;
    bool ok = false;
    std::vector<double> values;
};

/** Keeps the answers of the engine's dialogs, which may outlive the run and the engine. */
class MotionEngineCls::DialogLink
{
public:
    struct Answers
    {
        bool closed = false;    // some dialog has closed
        bool cancelled = false; // a dialog of the current run was cancelled
        std::optional<ScriptAnswer> script;
    };

    bool IsOpen() const { return open > 0; }
    /** A dialog of the current run is open. */
    bool IsRunWaiting() const { return openInRun > 0; }

    /** A dialog opens. Returns the number of its run, for Close. */
    int Open()
    {
        const std::lock_guard<std::mutex> guard (lock);
        open = open + 1;
        openInRun = openInRun + 1;
        return run;
    }
    void Close (int ofRun, bool ok, std::optional<ScriptAnswer> script = {})
    {
        const std::lock_guard<std::mutex> guard (lock);
        open = open - 1;
        answers.closed = true;
        if (ofRun != run)
            return;
        openInRun = openInRun - 1;
        answers.cancelled = answers.cancelled || ! ok;
        if (script.has_value())
            answers.script = std::move (script);
    }
    Answers Take()
    {
        const std::lock_guard<std::mutex> guard (lock);
        return std::exchange (answers, {});
    }
    /** Dialogs that are open now belong to a run that has ended. */
    void EndRun()
    {
        const std::lock_guard<std::mutex> guard (lock);
        ++run;
        openInRun = 0;
        answers.cancelled = false;
        answers.script.reset();
    }

private:
    std::mutex lock; // guards everything below; the two counts may be read without it
    Live<int> open;
    Live<int> openInRun;
    int run = 0;
    Answers answers;
};
