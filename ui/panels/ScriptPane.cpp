#include "ui/panels/CodePanes.h"

#include "app/commands/Commands.h"
#include "app/commands/UserDefined.h"
#include "app/core/Globals.h"
#include "app/macros/DefaultScripts.h"
#include "app/macros/MCodeScripts.h"
#include "app/macros/ProbeLibrary.h"
#include "ui/widgets/DialogHost.h"

namespace
{
enum Buttons
{
    SaveButton = 1,
    DeleteButton
};

void showFailure (const char* title, const juce::File& file)
{
    Globals().ShowMessage (juce::MessageBoxIconType::WarningIcon, Translate (title), file.getFullPathName());
}
}

void Comp_Script::OpenScript (const CommandItemStruct* command, int mCode, int subprogram,
                              const UserDefinedItemStruct* userScript)
{
    scriptFile = juce::File();
    builtIn.clear();
    tokeniser.plainText = userScript != nullptr;
    if (userScript != nullptr)
        scriptFile = userScript->file;
    else if (command != nullptr)
    {
        scriptFile = CommandsCls::GetScriptFile (command);
        builtIn = GetDefaultCommandScript (*command);
    }
    else if (mCode >= 0)
    {
        scriptFile = CommandsCls::GetScriptFileM (mCode);
        builtIn = GetDefaultMCodeScriptText (mCode);
    }
    else if (subprogram > 0)
    {
        scriptFile = CommandsCls::GetScriptFileO (subprogram);
        builtIn = GetDefaultSubprogramText (subprogram);
    }

    if (auto* window = GetDocumentWindow())
        window->setName (scriptFile == juce::File() ? juce::String()
                                                    : scriptFile.getRelativePathFrom (Globals().GetProfileFolder()));
    const auto text = CommandsCls::LoadScriptText (scriptFile);
    editor.loadContent (text.isNotEmpty() ? text : builtIn);
}

void Comp_Script::Save()
{
    if (CommandsCls::SaveScriptText (scriptFile, document.getAllContent(), true))
        document.setSavePoint();
    else
        showFailure ("The script was not saved!", scriptFile);
}

void Comp_Script::Delete()
{
    if (! scriptFile.deleteFile())
        return showFailure ("The script was not deleted!", scriptFile);
    editor.loadContent (builtIn);
}

juce::ToolbarItemComponent* Comp_Script::CreateToolbarItem (int index)
{
    switch (index)
    {
        case 0: return NewButton (SaveButton, "Save", "Save");
        case 1: return NewButton (DeleteButton, "Delete", "Delete");
        case 2: return NewSpacer();
        case 3: return NewVerifyButton();
        default: return NewLastItem (index - 4);
    }
}

void Comp_Script::ToolbarButtonClicked (MyToolbarButton* button)
{
    if (scriptFile != juce::File() && button->getItemId() == SaveButton)
        Save();
    else if (scriptFile != juce::File() && button->getItemId() == DeleteButton)
        Delete();
    else
        Comp_CodePane::ToolbarButtonClicked (button);
}
