#pragma once

// The properties of a settings file: keys and texts, in the order in which they first came. Keys that the program doesn't
// know stay in it and are written back.
class SettingsUtilsCls : public juce::PropertySet, public juce::ChangeBroadcaster
{
public:
    SettingsUtilsCls();
    explicit SettingsUtilsCls (const juce::String& name);

    // Merges the file's properties into the set. False, with the set untouched, when there is no readable settings file.
    bool Load (const juce::File& file);
    bool LoadText (const juce::String& text); // of such a file

    // Replaces the file as a whole or not at all. False when it can't be written.
    bool Save (const juce::File& file);

    // As Save, but makes the folder when there is none. Other threads can't change a value meanwhile.
    bool SaveFile (const juce::File& file);

    void SetProcessLock (juce::InterProcessLock* lock) { processLock = lock; } // nothing calls it
    bool IsChanged() const { return changed; }

protected:
    void propertyChanged() override;

private:
    juce::InterProcessLock* processLock = nullptr;
    juce::String name; // tag of the root element
    bool changed = false;
};
