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
    std::function<TextReply (const juce::String& argument)> run;
    bool (*onlyStops) (const juce::String& argument) = nullptr; // null: never
    bool keepsLines = false;                                    // its argument may have several lines

    static const TextWord* Find (const juce::String& request); // null when there is none
    static bool KeepsLines (const juce::String& request);
    // It stops the machine, or releases it, and does nothing else: it waits for no other thread and needs none of its own.
    static bool OnlyStops (const juce::String& request);
};

TextReply runTextCommand (const juce::String& request);

// What a program reads in the pipe is cut to the length that it expects.
std::string formatReply (const TextReply& reply, bool toPipe);
