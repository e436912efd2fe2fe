/*
 * Carries text between the loaded program and the editor. LoadFromProgram fills the document and
 * sets its save point, and Upload hands the text over as a new program under the name remembered
 * from loading. A program beyond the size limit is shown cut off, and the flag set then blocks
 * both upload and check until a complete one is loaded. Changes in the undo manager keep the two
 * history buttons current.
 */
#include "ui/panels/CodePanes.h"

#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "core/TextConvert.h"
#include "interpreter/run/Program.h"

namespace
{
constexpr int longestText = 5 * 1024 * 1024; // bytes
constexpr const char* tooLong = "It is too long for the editor, which shows only its beginning.";

enum Buttons
{
    // The base class handles verifyButton, 3, in the same switch, so that number must stay free
    // here.
    UploadButton = 1,
    DownloadButton,
    UndoButton = 5,
    RedoButton
};

void warn (const char* title, const char* text)
{
    Globals().ShowMessageTranslated (juce::MessageBoxIconType::WarningIcon, title, text);
}
}

Comp_Edit::Comp_Edit (bool framed) : Comp_CodePane (framed)
{
    setName ("Edit");
    Settings().displayEditVisible = 1;
    document.getUndoManager().addChangeListener (this);
}

Comp_Edit::~Comp_Edit()
{
    // The document belongs to the base class and outlives this part of the object, so it must not
    // keep the listener.
    document.getUndoManager().removeChangeListener (this);
    Settings().displayEditVisible = 0;
}

void Comp_Edit::LoadFromProgram()
{
    auto& program = *Globals().program;
    if (program.IsLoading())
        return;
    const auto text = program.lines.GetText (longestText);
    // Exactly 5242880 bytes still count as complete; only a longer result means that the program
    // was cut.
    incomplete = text.size() > size_t (longestText);
    programName = juce::String (program.lines.GetName().c_str());
    // Must be asked before the text is replaced. If there were edits, the undo history stays, and
    // Undo can bring them back. The base version is called because any edit counts here, whatever
    // the program holds.
    const bool replacesWork = Comp_CodePane::HasUnsavedWork();
    document.replaceAllContent (juceStringFromStdString (text));
    if (! replacesWork)
        document.clearUndoHistory(); // loading is no edit
    document.setSavePoint();
    editor.moveCaretTo ({document, 0}, false);
    editor.scrollToLine (0);
    UpdateUndoButtons();
}

// After an Upload the text is the program itself, unless that was refused.
bool Comp_Edit::HasUnsavedWork() const
{
    // The cheap test comes first, since the comparison below fetches and splits the whole program.
    if (! Comp_CodePane::HasUnsavedWork())
        return false;
    // Line ends and blank space at the very end make no difference: "G0\r\nG1\n\n" and "G0\nG1"
    // both give two equal lines.
    const auto linesOf = [] (const juce::String& text) { return juce::StringArray::fromLines (text.trimEnd()); };
    const auto program = Globals().program->lines.GetText (longestText);
    return linesOf (document.getAllContent()) != linesOf (juceStringFromStdString (program));
}

void Comp_Edit::Upload()
{
    const auto refuse = [] (const char* reason) { warn ("The program was not changed.", reason); };

    if (incomplete)
        return refuse (tooLong);
    const auto text = GetText();
    if (text.empty())
        return refuse ("The editor is empty.");
    if (! Globals().commands->OpenProgramBuffer (text.data(), text.size(), programName, 1))
        refuse ("The machine runs, or another program is being loaded.");
}

void Comp_Edit::UpdateSettings()
{
    Comp_CodePane::UpdateSettings();
    UpdateUndoButtons();
}

void Comp_Edit::UpdateUndoButtons()
{
    auto& history = document.getUndoManager();
    if (auto* undo = FindButton (UndoButton))
        undo->setEnabled (history.canUndo());
    if (auto* redo = FindButton (RedoButton))
        redo->setEnabled (history.canRedo());
}

juce::ToolbarItemComponent* Comp_Edit::CreateToolbarItem (int index)
{
    switch (index)
    {
        case 0: return NewButton (UploadButton, "Upload", "Upload");
        case 1: return NewButton (DownloadButton, "Download", "Download");
        case 2: return NewSpacer();
        case 3: return NewVerifyButton();
        case 4: return NewSpacer();
        case 5: return NewButton (UndoButton, "Undo", "Undo");
        case 6: return NewButton (RedoButton, "Redo", "Redo");
        default: return NewLastItem (index - 7);
    }
}

void Comp_Edit::ToolbarButtonClicked (MyToolbarButton* button)
{
    // Caught before the switch, whose default would let the base class check the shortened text.
    if (incomplete && button->getItemId() == verifyButton)
        return warn ("The program was not checked.", tooLong);
    switch (button->getItemId())
    {
        case UploadButton: Upload(); break;
        case DownloadButton: LoadFromProgram(); break;
        case UndoButton: editor.undo(); break;
        case RedoButton: editor.redo(); break;
        default: Comp_CodePane::ToolbarButtonClicked (button); break;
    }
}
