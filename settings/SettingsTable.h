#pragma once

#include "settings/Settings.h"

#include <vector>

enum class SettingKind
{
    Int,
    Bool, // an int field of 0 or 1
    Flag, // the same as a bool field
    Double,
    Float,
    Colour, // ARGB, "0xff1f2930" in the file
    Text
};

enum class SettingUse
{
    LoadAndSave,
    SaveOnly, // the program sets the field, the file only shows it
    LoadOnly  // no save writes it: what was put into the file by hand stays
};

// One key of the settings file, or a family of keys (key0, key1, ...) that fills an array field.
struct SettingRow
{
    const char* key;
    SettingKind kind;
    size_t offset;                // of the field in SettingsStruct
    int elements;                 // of an array field, 0 for a single value
    int capacity;                 // characters of a text field, the terminating one included
    std::vector<double> defaults; // by element; the last one holds for those after it
    const wchar_t* text;          // default of a text
    double low, high;
    SettingUse use;

    juce::String Key (int element) const;
    double Default (int element) const;
    SettingRow With (SettingUse newUse) const;

    // Of a number; Set keeps it within the limits.
    double Get (const SettingsStruct& settings, int element) const;
    void Set (SettingsStruct& settings, int element, double value) const;
    juce::String GetText (const SettingsStruct& settings) const;
    void SetText (SettingsStruct& settings, const juce::String& newText) const;

    void SetDefault (SettingsStruct& settings) const;
    void Load (const juce::PropertySet& properties, SettingsStruct& settings) const;
    void Save (const SettingsStruct& settings, juce::PropertySet& properties) const;
};

// All keys in the order of the file.
const std::vector<SettingRow>& SettingsTable();

// The whole record at once, with what follows from the fields.
void LoadSettingsRecord (const juce::PropertySet& properties, SettingsStruct& settings);
void SaveSettingsRecord (const SettingsStruct& settings, juce::PropertySet& properties);

// Takes over the fields in which `edited` differs from `opened`, the same copy before it was edited. What has changed in
// `settings` meanwhile stays.
void TakeOverChanges (const SettingsStruct& opened, const SettingsStruct& edited, SettingsStruct& settings);
