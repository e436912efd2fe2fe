#pragma once

#include <array>
#include <juce_core/juce_core.h>
#include <mutex>
#include <string>
#include <vector>

namespace Kestrovan::ExpressionUtils
{
class RepeatedText;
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

    // Any thread. The result of the last line, 0 when that has failed; one that is no finite number refuses a start, command or jog.
    // The first error of each line is told.
    double RunList (Event event);

private:
    struct Line
    {
        std::string text;
        std::shared_ptr<Kestrovan::ExpressionUtils::RepeatedText> repeated; // of the loop, which one thread runs on every tick
        bool hasFailed = false;
    };
    void NoteFailure (Event event, const std::string& text);

    std::mutex lock; // guards the lists; never held while an expression is evaluated
    std::array<std::vector<Line>, eventCount> lists;
};
