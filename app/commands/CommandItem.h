#pragma once

#include <cstdint>
#include <string>

// Number of an action that a menu, key, toolbar button, input pin, script or client can trigger. 0 is no command.
using CommandID = int32_t;

constexpr CommandID commandCount = 1058;

// One command of the table.
struct CommandItemStruct
{
    CommandItemStruct() = default;
    CommandItemStruct (const CommandItemStruct&) = delete; // enabledSource and checkedSource may point into the record
    CommandItemStruct& operator= (const CommandItemStruct&) = delete;

    // Derives the display name from the path and the language, and the shortcut text from key and alias. False for a null
    // record and for a path that begins with "/", whose last part is shown as it is.
    static bool UpdateTexts (CommandItemStruct* item);

    CommandID id = 0;
    int parentId = 0;  // sub-menu that holds the entry, 0 for none
    juce::String path; // menu path: key of the translation and of the key file, source of the command's name
    juce::String displayName;
    juce::String shortcutText;
    bool enabled = false;
    const bool* enabledSource = &enabled; // what toolbar buttons read
    bool checked = false;
    const bool* checkedSource = &checked;
    uint64_t key = 0;     // modifier flags in the upper 32 bits, key code in the lower ones
    juce::String mdiText; // upper case: typed after "/" in the MDI line it runs the command
    uint32_t flags = 0;   // controller inputs that trigger it
};

// File-safe name of the command's path: "File/Open ..." gives "File.Open_...".
juce::String MakeLegalFileName (const CommandItemStruct& item);

// Arguments of one execution. The functions of CommandsCls that end in ASync delete the record that they are given.
struct CommandArgsStruct
{
    enum Kind
    {
        Value = 1,
        IndexValue = 2,
        IndexTwoValues = 3,
        Text = 4
    };

    int kind = 0;
    int integer = 0; // axis (9 for the rotation) or output
    double value = 0;
    double value2 = 0;
    std::string text; // UTF-8

    // clang-format off
    static CommandArgsStruct WithValue (double value) { return {Value, 0, value, 0, {}}; }
    static CommandArgsStruct WithIndex (int index, double value) { return {IndexValue, index, value, 0, {}}; }
    static CommandArgsStruct WithIndex (int index, double value, double value2) { return {IndexTwoValues, index, value, value2, {}}; }
    static CommandArgsStruct WithText (std::string text) { return {Text, 0, 0, 0, std::move (text)}; }
    // clang-format on
};
