/*
 * Fills one list of expression lines per event from the profile's files and runs a list when its
 * event comes. LoadProfile empties the lists and lets Load append Expr.txt, then the numbered
 * files by number, and lines run in that order. RunList works on a copy and NoteFailure takes the
 * lock only after an evaluation has ended, so an expression may itself lead back to this class
 * without a deadlock.
 */
#include "app/core/EventExpressions.h"

#include "app/core/Globals.h"
#include "core/FileLines.h"
#include "expr/RepeatedText.h"
#include "motion/engine/JogDevice.h"

using namespace Kestrovan::ExpressionUtils;

namespace
{
constexpr const char* sections[] = {"#Loop",   "#OnInit",  "#OnShutdown", "#OnStart", "#OnEnd",
                                    "#OnStop", "#OnEStop", "#OnJog",      "#OnCmd"};
static_assert (std::size (sections) == ExprEventsCls::eventCount);

// "Expr7.txt", or else "Expr7_label.txt"
juce::File numberedFile (const juce::File& folder, int number)
{
    const auto name = "Expr" + juce::String (number);
    const auto plain = folder.getChildFile (name + ".txt");
    if (plain.existsAsFile())
        return plain;
    auto labelled = folder.findChildFiles (juce::File::findFiles | juce::File::ignoreHiddenFiles, false, name + "_*.txt");
    labelled.sort();
    // This comparison heeds case, so expr7_a.TXT is passed over even where the search ignores
    // case.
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
    // A file that exists but can't be read still counts as found, so LoadProfile goes on to the
    // next number.
    if (! readProfileFile (file, lines))
        return file.existsAsFile();

    const std::lock_guard<std::mutex> guard (lock);
    // Lines ahead of the first header belong to the loop.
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
            lists[current].push_back ({text, current == Loop ? std::make_shared<RepeatedText> (text) : nullptr});
            continue;
        }
        // Text after a known name is ignored, and an unknown header leaves the current section as
        // it is.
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
    // Gaps are allowed up to 30; after that the first missing number ends the search. Expr31.txt
    // is thus tried only if number 30 was found.
    for (int number = 1; number <= alwaysTried || found; ++number)
        found = Load (numberedFile (folder, number));
}

double ExprEventsCls::RunList (Event event)
{
    std::vector<Line> lines;
    {
        const std::lock_guard<std::mutex> guard (lock);
        lines = lists[event];
    }

    const Permission::Scope scope (Permission::Share()); // one for all lines: a stop during one of them holds for the rest
    std::optional<JogText> jog;
    if (event == Loop)
        jog.emplace (*Globals().jogDevice, sections[event]);
    auto& evaluator = *Globals().evaluator;
    double result = 0.0;
    for (const auto& line : lines)
    {
        if (line.repeated != nullptr)
        {
            line.repeated->Evaluate (evaluator, result);
            // jog has a value here, because Load sets repeated only for lines of the loop.
            if (line.repeated->OnlyNotes())
                jog->Refuse();
            continue;
        }
        SilentCallback silent;
        if (! evaluator.Evaluate (line.text, result, line.hasFailed ? &silent : nullptr) && ! line.hasFailed)
            NoteFailure (event, line.text);
    }
    return result;
}

/** It may work the next time, and a stop in it has to. */
void ExprEventsCls::NoteFailure (Event event, const std::string& text)
{
    const std::lock_guard<std::mutex> guard (lock);
    // Matched by text, not by position, since the lists may have been reloaded after RunList
    // copied them. Equal lines are marked together.
    for (auto& line : lists[event])
        line.hasFailed = line.hasFailed || line.text == text;
}
