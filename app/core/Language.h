#pragma once

#include <unordered_map>

struct LanguageEntry
{
    juce::String name;
    juce::String file; // in the folder of the language files, empty for the built-in English
};

// Shows every text of the user interface in the language that the operator has chosen.
class LanguageCls
{
public:
    LanguageCls();
    explicit LanguageCls (const juce::File& folder); // that holds the language files

    void GetLanguageList();
    int GetLanguageCount() const { return static_cast<int> (languages.size()); }
    const LanguageEntry* GetLanguage (int index) const;
    void ClearLanguageList() { languages.clear(); }

    // False when there was no file or nothing in it: every text then shows itself.
    bool Load (const juce::String& file);

    // Any thread. A menu path without a translation shows its last part; "//" stands for a "/" that separates nothing.
    juce::String Translate (const juce::String& text);

    const juce::String& GetFile() const { return file; }
    const juce::String& GetDisplayName() const { return displayName; }

    std::function<void (const juce::String&)> onFont; // a language file names the font to use

private:
    juce::String Directed (const juce::String& text) const;

    juce::File folder;
    std::vector<LanguageEntry> languages;
    juce::ReadWriteLock lock; // guards table
    std::unordered_map<juce::String, juce::String> table;
    juce::String file;
    juce::String displayName;
    std::atomic<bool> rightToLeft{false};
};

LanguageCls& Language();

// The text that the user sees.
juce::String Translate (const juce::String& text);
