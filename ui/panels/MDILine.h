#pragma once

#include "app/commands/CommandItem.h"
#include "app/core/CodeCheck.h"
#include "expr/Evaluator.h"

#include <juce_gui_extra/juce_gui_extra.h>

struct MDIHistoryItem
{
    juce::String text;     // as it ran
    CommandID command = 0; // of an entry that begins with "//"
};

using MDIHistory = std::vector<MDIHistoryItem>; // newest first

// The texts that ran, in a call-out: Return chooses one, Delete drops it, Page Up and Page Down move it.
class Comp_MDIHistory : public juce::Component, private juce::ListBoxModel, private juce::KeyListener
{
public:
    class Listener
    {
    public:
        virtual ~Listener() = default;
        virtual void HistoryItemChosen (const juce::String& text, CommandID command) = 0;
    };

    // The history and the listener outlive it.
    Comp_MDIHistory (MDIHistory& history, Listener& listener);

    void resized() override { list.setBounds (getLocalBounds()); }

private:
    struct MyListbox : juce::ListBox
    {
        bool keyPressed (const juce::KeyPress& key) override;
    };

    int getNumRows() override { return int (history.size()); }
    void paintListBoxItem (int row, juce::Graphics& g, int width, int height, bool selected) override;
    bool keyPressed (const juce::KeyPress& key, juce::Component* origin) override;
    using juce::Component::keyPressed;
    void Move (int row, int to);

    MDIHistory& history;
    Listener& listener;
    MyListbox list;
};

// Takes up to 25 lines and runs them with Return: G-code, an expression behind "=", a command behind "/". Message thread.
class Comp_MDI : public juce::TextEditor,
                 private juce::TextEditor::Listener,
                 private juce::KeyListener,
                 private Comp_MDIHistory::Listener,
                 private Kestrovan::ExpressionUtils::Callback
{
public:
    Comp_MDI();
    ~Comp_MDI() override;

    void Execute (const juce::String& text);
    void ApplySettings();
    int GetPreferredHeight() const;
    int GetLineCount() const { return lineCount; }

    void ShowHistory();
    void AddToHistory (const juce::String& text, CommandID command);
    void RemoveHistoryItem (int index);
    void ClearHistory();
    void LoadHistory();
    void SaveHistory() const;
    const MDIHistory& GetHistory() const { return history; }

    void paint (juce::Graphics& g) override;

private:
    void textEditorTextChanged (juce::TextEditor&) override;
    bool keyPressed (const juce::KeyPress& key, juce::Component* origin) override;
    using juce::TextEditor::keyPressed;
    void HistoryItemChosen (const juce::String& text, CommandID command) override;
    void OnResult (const std::string& statement, const std::string& textResult, double value) override;
    void OnError (const std::string& statement, const std::string& message) override;

    bool ReturnPressed (const juce::ModifierKeys& modifiers);
    void RunCommand (const juce::String& text, CommandID id);
    void CheckCode (const juce::String& text);
    juce::String StartCode (const juce::String& text); // the error, else empty
    void CloseHistory();

    int lineCount = 0;
    MDIHistory history;
    MDIHistoryItem chosen; // from the history, until the next key
    juce::Component::SafePointer<Comp_MDIHistory> historyBox;
    CodeCheck check;
};

// Keeps the MDI line at the bottom of its place.
class Comp_MDIPanel : public juce::Component
{
public:
    Comp_MDIPanel() { addAndMakeVisible (editor); }
    Comp_MDI& GetMDI() { return editor; }
    int GetPreferredHeight() const { return editor.GetPreferredHeight(); }
    void UpdateSettings();
    void resized() override;

private:
    Comp_MDI editor;
};
