#pragma once

#include "app/core/CodeCheck.h"
#include "ui/panels/GCodeTokeniser.h"
#include "ui/widgets/Panels.h"

struct CommandItemStruct;
struct UserDefinedItemStruct;

// A pane around a code editor that can look for errors in its G-code.
class Comp_CodePane : public Comp_WithToolbar
{
public:
    explicit Comp_CodePane (bool framed);

    void UpdateSettings() override;
    void ResizedContent (juce::Rectangle<int> area) override;
    void ToolbarButtonClicked (MyToolbarButton* button) override;
    void WindowShown() override;

    virtual bool HasUnsavedWork() const { return document.hasChangedSinceSavePoint(); }
    void WhenWorkMayGo (std::function<void()> then) override;

    juce::CodeDocument& GetDocument() { return document; }

protected:
    static constexpr int verifyButton = 3; // pressed again, it ends the check
    MyToolbarButton* NewVerifyButton() const;
    MyToolbarButton* FindButton (int itemId);
    std::string GetText() const { return document.getAllContent().toStdString(); }

    juce::CodeDocument document;
    GCodeTokeniser tokeniser;
    juce::CodeEditorComponent editor{document, &tokeniser};

private:
    void Verify();

    CodeCheck check;
};

// Edits a copy of the loaded program.
class Comp_Edit : public Comp_CodePane, private juce::ChangeListener
{
public:
    explicit Comp_Edit (bool framed);
    ~Comp_Edit() override;

    void LoadFromProgram();
    bool HasUnsavedWork() const override;
    void UpdateSettings() override;
    void ToolbarButtonClicked (MyToolbarButton* button) override;
    juce::ToolbarItemComponent* CreateToolbarItem (int index) override;

private:
    void Upload();
    void UpdateUndoButtons();
    void changeListenerCallback (juce::ChangeBroadcaster*) override { UpdateUndoButtons(); }

    juce::String programName;
    bool incomplete = false; // the program was too long
};

// Edits a script of the profile: that of a command, an M code or a subprogram, or a user's own.
class Comp_Script : public Comp_CodePane
{
public:
    using Comp_CodePane::Comp_CodePane;

    // The first that is given counts: the user's script, the command, the M code from 0 on, the subprogram from 1 on.
    void OpenScript (const CommandItemStruct* command, int mCode, int subprogram, const UserDefinedItemStruct* userScript);
    void ToolbarButtonClicked (MyToolbarButton* button) override;
    juce::ToolbarItemComponent* CreateToolbarItem (int index) override;

private:
    void Save();
    void Delete();

    juce::File scriptFile;
    juce::String builtIn; // what runs without the file
};
