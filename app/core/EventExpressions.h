#pragma once

#include "expr/Repetition.h"

#include <array>
#include <juce_core/juce_core.h>
#include <mutex>
#include <string>
#include <vector>

namespace Kestrovan::ExpressionUtils
{
class ParsedText;
}

// Expression statements that the operator has attached to events of the application (Expr.txt and its numbered companions).
class ExprEventsCls
{
public:
    enum Event
    {
        Loop,
        OnInit,
        OnShutdown,
        OnStart,
        OnEnd,
        OnStop,
        OnEStop,
        OnJog,
        OnCmd,
        eventCount
    };

    void Clear();
    bool Load (const juce::File& file); // appends
    void LoadProfile (const juce::File& folder);

    // Any thread. The result of the last line that worked; one that is no finite number refuses a start, command or jog. A line
    // that fails is reported once and dropped.
    double RunList (Event event);

private:
    struct Line
    {
        int number; // its own
        std::string text;
        std::shared_ptr<Kestrovan::ExpressionUtils::ParsedText> parsed; // of the loop, which one thread runs on every tick
    };
    using Lines = std::vector<Line>;
    bool HasJustRested();
    bool IsHeldUp();
    static bool AsksAtRest (const Lines& lines);

    std::mutex lock; // guards lists and nextNumber; never held while an expression is evaluated
    std::array<Lines, eventCount> lists;
    int nextNumber = 0;

    // What the loop has called with its last tick; a switch that is held calls again and again.
    Kestrovan::ExpressionUtils::Repetition::Calls calls;
    Permission running; // the last one while the program ran
    int abortState = 0;
    double stateTime = 0.0; // s; when that has changed
};
