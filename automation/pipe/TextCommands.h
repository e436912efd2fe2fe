#pragma once

#include <functional>
#include <juce_core/juce_core.h>
#include <variant>

// The text protocol: a request is a lower-case word, alone or with a space and an argument, and gets one reply.

struct HexNumber
{
    int value;
};

using TextReply = std::variant<std::monostate, bool, int, HexNumber, double, juce::String>; // monostate: none

struct TextWord
{
    enum Trait
    {
        Stops = 1,      // comes before everything else that waits
        Instant = 2,    // never waits for another thread
        Starts = 4,     // may start, resume or release something
        KeepsLines = 8, // its argument may have several lines
        Anything = 16,  // may as well stop
        IsProgram = 32  // it usually has
    };

    std::function<TextReply (const juce::String& argument)> run;
    int traits = 0;
    bool (*onlyStops) (const juce::String& argument) = nullptr; // null: never

    static const TextWord* Find (const juce::String& request); // null when there is none
    static bool Is (Trait trait, const juce::String& request);
    // By its argument: a single command or call that stops the machine, or releases it, and that nothing can delay.
    static bool OnlyStops (const juce::String& request);
    // By its argument: a text that would stop the machine now, whatever else it does.
    static bool AlsoStops (const juce::String& request);
    // It is answered at once, whoever else waits.
    static bool IsInstant (const juce::String& request) { return Is (Instant, request) || OnlyStops (request); }
};

TextReply runTextCommand (const juce::String& request);

// What a program reads in the pipe is cut to the length that it expects.
std::string formatReply (const TextReply& reply, bool toPipe);
