#include "app/core/EventExpressions.h"

#include "app/core/Globals.h"
#include "core/Clock.h"
#include "core/FileLines.h"
#include "expr/RestingMachine.h"
#include "motion/engine/JogDevice.h"
#include "motion/engine/MotionEngine.h"

using Kestrovan::ExpressionUtils::Repetition;

namespace
{
constexpr const char* sections[] = {"#Loop",   "#OnInit",  "#OnShutdown", "#OnStart", "#OnEnd",
                                    "#OnStop", "#OnEStop", "#OnJog",      "#OnCmd"};

// "Expr7.txt", or else "Expr7_label.txt"
juce::File numberedFile (const juce::File& folder, int number)
{
    const auto name = "Expr" + juce::String (number);
    const auto plain = folder.getChildFile (name + ".txt");
    if (plain.existsAsFile())
        return plain;
    auto labelled = folder.findChildFiles (juce::File::findFiles | juce::File::ignoreHiddenFiles, false, name + "_*.txt");
    labelled.sort();
    for (const auto& file : labelled)
        if (file.getFileName().startsWith (name + "_") && file.getFileName().endsWith (".txt"))
            return file;
    return {};
}
}

void ExprEventsCls::Clear()
{
    const std::lock_guard<std::mutex> guard (lock);
    for (auto& list : lists)
        list.clear();
}

bool ExprEventsCls::Load (const juce::File& file)
{
    juce::StringArray lines;
    if (! readProfileFile (file, lines))
        return file.existsAsFile();

    const std::lock_guard<std::mutex> guard (lock);
    size_t current = Loop;
    for (auto line : lines)
    {
        line = line.trim();
        if (line == lostLines)
            current = eventCount; // nobody knows what the next ones are for
        if (line.isEmpty() || line.startsWith (";"))
            continue;
        if (! line.startsWith ("#"))
        {
            if (current == eventCount)
            {
                Log().PrintLine ("|!" + file.getFileName() + ": left out, as it may be for another event: " + line, true);
                continue;
            }
            const auto text = line.toStdString();
            lists[current].push_back (
                {nextNumber++, text,
                 current == Loop ? std::make_shared<Kestrovan::ExpressionUtils::ParsedText> (text) : nullptr});
            continue;
        }
        for (size_t i = 0; i < eventCount; ++i)
            if (line.startsWith (sections[i]))
                current = i;
    }
    return true;
}

void ExprEventsCls::LoadProfile (const juce::File& folder)
{
    constexpr int alwaysTried = 30;
    Clear();
    Load (folder.getChildFile ("Expr.txt"));
    bool found = true;
    for (int number = 1; number <= alwaysTried || found; ++number)
        found = Load (numberedFile (folder, number));
}

/** Statements may go by the machine's state. What they ask for as it has only just changed is nobody's wish. */
bool ExprEventsCls::HasJustRested()
{
    const auto& engine = *Globals().motionEngine;
    const double now = Clock::Seconds();
    if (const int state = engine.GetAbortState(); std::exchange (abortState, state) != state)
        stateTime = now;
    return now - std::max (engine.GetLastRest(), stateTime) < Permission::reaction;
}

/** A stop, a pause or a halt has brought it there. Behind the end of a program the next one may begin at once. */
bool ExprEventsCls::IsHeldUp()
{
    const auto& engine = *Globals().motionEngine;
    const bool isHeld = engine.CanResume(), isStopped = engine.GetAbortState() != RunStateCls::AbortNone;
    if (engine.GetRunMode() == RunStateCls::ProgramRunning && ! isHeld && ! isStopped)
        running = Permission();
    return isHeld || ! running.MayMove();
}

/** A silent device is held as it was: one that was at rest has been let go. */
bool ExprEventsCls::AsksAtRest (const Lines& lines)
{
    Kestrovan::ExpressionUtils::Look look;
    look.variables = Globals().evaluator->GetKept();
    look = atRest (std::move (look));
    double result = 0.0;
    for (const auto& line : lines)
        Globals().evaluator->Foresee (*line.parsed, look, result);
    const auto moves = [] (const auto& jog) { return jog.axes != std::array<double, axisCount>{}; };
    return std::any_of (look.jogs.begin(), look.jogs.end(), moves);
}

double ExprEventsCls::RunList (Event event)
{
    Lines lines;
    {
        const std::lock_guard<std::mutex> guard (lock);
        lines = lists[event];
    }

    Permission permission = Permission::Current(); // one for all lines: a stop during one of them holds for the rest
    std::optional<Permission::Scope> scope (std::in_place, permission);
    const JogSender sender (sections[event], event == Loop ? JogSender::TellsPlace : JogSender::Asks);
    std::optional<Repetition> repetition;
    const bool hasJustRested = event == Loop && HasJustRested();
    if (event == Loop)
    {
        const bool mayStart = ! IsHeldUp() || ! hasJustRested;
        repetition.emplace (std::exchange (calls, {}), mayStart ? Repetition::OfTicks : Repetition::AtRest);
    }
    const double begun = Clock::Seconds();
    double result = 0.0;
    std::vector<int> failed;
    auto& evaluator = *Globals().evaluator;
    for (const auto& [number, text, parsed] : lines)
    {
        if (! (parsed != nullptr ? evaluator.Evaluate (*parsed, result) : evaluator.Evaluate (text, result)))
        {
            result = 0.0;
            failed.push_back (number);
        }
    }
    if (repetition)
    {
        calls = repetition->GetHeldCalls();
        auto& jog = *Globals().jogDevice;
        jog.KeepExpressionJog (sections[Loop]); // while a line waits, nobody hears of a stick
        const bool asks = jog.EndReport (sections[Loop], begun);
        if (! asks && AsksAtRest (lines))
            jog.EndExpressionJog (sections[Loop]);
        if (hasJustRested)
            jog.RefuseExpressionJog (sections[Loop]);
    }
    repetition.reset();
    scope.reset();
    Permission::TakeBack (permission); // somebody may have said no, or yes behind a stop key
    if (! failed.empty())
    {
        const std::lock_guard<std::mutex> guard (lock);
        auto& list = lists[event];
        list.erase (std::remove_if (list.begin(), list.end(),
                                    [&failed] (const auto& line)
                                    { return std::find (failed.begin(), failed.end(), line.number) != failed.end(); }),
                    list.end());
    }
    return result;
}
