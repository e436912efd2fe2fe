/*
 * Takes a typed text and, on Return, evaluates it after "=", runs a command after "/", or runs it
 * as G-code. G-code takes the longest path: CheckCode tests the machine and starts the check,
 * StartCode hands the lines to the motion engine, and codeDone prints a bracket's value at the
 * end. A text enters the history only after it has been evaluated, executed or started. The editor
 * listens to its own text and keys, so typing is normalised and some keys are caught before the
 * editor sees them.
 */
#include "ui/panels/MDILine.h"

#include "app/commands/Commands.h"
#include "app/commands/MotionCallbacks.h"
#include "app/core/Globals.h"
#include "core/NumberText.h"
#include "core/Permission.h"
#include "core/TextConvert.h"
#include "interpreter/run/Interpreter.h"
#include "interpreter/run/Program.h"
#include "motion/engine/MachineState.h"
#include "motion/engine/MotionEngine.h"
#include "ui/widgets/LookAndFeel.h"

namespace
{
// Only Shift and Return respect the line limit; pasted text isn't counted against it.
constexpr int mostLines = 25, noMotionMode = 800; // G80

CommandsCls& commands()
{
    return *Globals().commands;
}

void focusMainWindow()
{
    if (auto* ui = Globals().userInterface.load())
        ui->TakeFocus();
}

void printResult (const juce::String& kind, const juce::String& expression, double value)
{
    Log().PrintNewLine (false);
    Log().Print (kind, true);
    Log().Print ("  " + expression + " = " + juce::String (formatFixed (value, 8, true)), true);
}

// A line in brackets leaves its value behind. Called on the motion engine's thread.
void codeDone (const juce::String& firstLine)
{
    auto& state = Globals().program->state;
    double value = 0;
    bool found = false;
    {
        // The lock covers only the reading. Printing and the reload follow after it is released.
        const std::lock_guard<Interpreter::StateLock> guard (state.lock);
        // StartCode removes this key before the run, so its presence means that the run has set
        // it.
        found = state.namedValues.ContainsKey ("_expr");
        value = state.namedValues.GetKeyValue ("_expr", true, true, -1);
    }
    if (found)
    {
        // Only the first line is named in the output: "[1+2]" is printed as "1+2".
        auto expression = firstLine.trim();
        if (expression.startsWithChar ('['))
            expression = expression.substring (1);
        if (expression.endsWithChar (']'))
            expression = expression.dropLastCharacters (1);
        printResult ("GCode:", expression.trim(), value);
    }
    if (Globals().program->IsLoaded() && ! Globals().program->IsPathCurrent())
        _MotionEngine_CB_Reload();
    commands().RequestRefresh();
}
}

Comp_MDI::Comp_MDI()
{
    setName ("MDI");
    setMultiLine (true, false);
    setScrollbarsShown (false);
    juce::TextEditor::addListener (this);
    // JUCE asks key listeners before the component's own keyPressed, so returning true here keeps
    // a key from the editor.
    addKeyListener (this);
}

Comp_MDI::~Comp_MDI()
{
    // The call-out holds references to this object and its history.
    CloseHistory();
}

void Comp_MDI::ApplySettings()
{
    const auto& s = Settings();
    const juce::Colour text (s.uiGCodeMDIColorText), focus (s.uiGCodeMDIColorFocus);
    setColour (textColourId, text);
    setColour (highlightedTextColourId, text);
    setColour (backgroundColourId, juce::Colour (s.uiGCodeMDIColorBack));
    setColour (highlightColourId, focus.contrasting (0.15f));
    setColour (focusedOutlineColourId, focus.contrasting (0.15f));
    setColour (outlineColourId, juce::Colours::transparentBlack);
    setColour (juce::CaretComponent::caretColourId, text);
    applyFontToAllText (makeCodeFontBold (float (s.uiGCodeMDITextSize) * 0.85f));
}

int Comp_MDI::GetPreferredHeight() const
{
    // An empty text has no lines but still needs the height of one. Three lines at a size of 20
    // give 70.
    return std::max (lineCount, 1) * Settings().uiGCodeMDITextSize + 10;
}

void Comp_MDI::paint (juce::Graphics& g)
{
    const auto& s = Settings();
    g.fillAll (juce::Colour (hasKeyboardFocus (true) ? s.uiGCodeMDIColorFocus : s.uiGCodeMDIColorBack));
    if (! isEmpty())
        return;
    g.setColour (juce::Colour (s.uiGCodeMDIColorFocus));
    g.setFont (getFont());
    // The hint fills the width: at 300 pixels, with 40 for one word and its blank, it stands there
    // 7 times.
    const int fitting = int (float (getWidth()) / getFont().getStringWidthFloat ("MDI "));
    g.drawText (juce::String::repeatedString ("MDI ", fitting).trimEnd(), getLocalBounds(), juce::Justification::centred, false);
}

// G-code stands in capitals and with points, whatever is typed.
void Comp_MDI::textEditorTextChanged (juce::TextEditor&)
{
    juce::StringArray lines;
    lines.addLines (getText().trimStart());
    lineCount = lines.size();
    // A leading "=" in the first line keeps the whole text as typed. Otherwise each line is judged
    // by its first character: "g1 x1,5" becomes "G1 X1.5", while "(Note" stays.
    if (lineCount > 0 && ! lines[0].startsWithChar ('='))
        for (auto& line : lines)
            if (! line.startsWithChar ('/') && ! line.startsWithChar ('!') && ! line.startsWithChar ('('))
                line = line.toUpperCase().replaceCharacter (',', '.');

    const auto normal = lines.joinIntoString ("\n");
    if (normal != getText())
    {
        // Only blanks at the start shorten the text, so the caret moves back by the lost length:
        // with " g1" and the caret at 3 it ends at 2. The silent setText keeps this method from
        // being called again.
        const int caret = getCaretPosition() - (getText().length() - normal.length());
        setText (normal, false);
        setCaretPosition (juce::jmax (0, caret));
    }
    if (auto* panel = getParentComponent())
        if (auto* listing = panel->getParentComponent())
            listing->resized(); // the line count may be another
}

// ---- Keys ----

bool Comp_MDI::keyPressed (const juce::KeyPress& key, juce::Component*)
{
    using Key = juce::KeyPress;
    const int code = key.getKeyCode();
    const auto modifiers = key.getModifiers();
    if (modifiers.isCtrlDown())
    {
        // Select all, copy, paste and cut stay with the editor. For the others the focus moves
        // first, and the key is then left unhandled.
        if (! juce::String ("acvx").containsChar (juce::CharacterFunctions::toLowerCase (juce::juce_wchar (code))))
            focusMainWindow(); // it knows the shortcuts
        return false;
    }
    if (code == Key::returnKey)
        return ReturnPressed (modifiers);

    // A key other than Return may change the text, so the command remembered from the history no
    // longer belongs to it.
    chosen = {};
    if (code == Key::escapeKey)
    {
        focusMainWindow();
        return true;
    }
    // With several lines the arrows must move the caret, so only Tab opens the history then.
    if (code == Key::tabKey || ((code == Key::upKey || code == Key::downKey) && lineCount <= 1))
    {
        if (history.empty() || historyBox != nullptr)
            return false;
        ShowHistory();
        return true;
    }
    for (const int editing :
         {Key::upKey, Key::downKey, Key::homeKey, Key::endKey, Key::leftKey, Key::rightKey, Key::backspaceKey, Key::deleteKey})
        if (code == editing)
            return false;
    // Characters go on to the editor. Remaining keys without one, such as function keys, are
    // swallowed.
    return key.getTextCharacter() == 0;
}

bool Comp_MDI::ReturnPressed (const juce::ModifierKeys& modifiers)
{
    // Taken and cleared in one step, so a choice from the history serves for a single Return.
    const auto fromHistory = std::exchange (chosen, {});
    if (modifiers.isShiftDown() && ! modifiers.isAltDown())
    {
        if (lineCount < mostLines)
            insertTextAtCaret ("\n");
        // Handled even when the limit is reached, so the editor doesn't add the line itself.
        return true;
    }
    if (modifiers.isAnyModifierKeyDown())
        return false;

    // The function captures locals by reference, so it must finish before this method returns.
    commands().ExecutePressed (
        [&]
        {
            textEditorTextChanged (*this); // its own call may still be on the way
            const auto text = getText();
            clear();
            // Sets the line count to 0 and shrinks the panel at once, without waiting for the
            // editor's own message. The text had to be copied before clear().
            textEditorTextChanged (*this);
            focusMainWindow();
            if (! text.startsWith ("//"))
                Execute (text);
            else if (fromHistory.text == text && text == "//" + commands().GetCommand (fromHistory.command)->displayName)
                RunCommand (text, fromHistory.command);
            return 1;
        });
    return true;
}

// ---- Running a text ----

void Comp_MDI::Execute (const juce::String& text)
{
    // A new entry replaces a check still under way. Return on an empty line therefore cancels it
    // too.
    check.Abort();
    if (text.isEmpty())
        return;
    if (text.startsWithChar ('='))
    {
        double value = 0;
        // The outcome arrives through OnResult or OnError of this object. A failed expression
        // doesn't enter the history.
        if (Globals().evaluator->Evaluate (text.trimCharactersAtStart ("=").toStdString(), value, this))
            AddToHistory (text, 0);
    }
    else if (text.startsWithChar ('/'))
        RunCommand (text, commands().GetCommandIdFromMdi (text.trimCharactersAtStart ("/").toUpperCase().toStdString()));
    else
        CheckCode (text);
}

void Comp_MDI::RunCommand (const juce::String& text, CommandID id)
{
    if (id == 0 || commands().GetCommand (id) == nullptr)
        return;
    // The enabled flag is brought up to date before it is read.
    commands().RefreshCommand (id);
    if (commands().GetCommand (id)->enabled && commands().ExecutePressed (id) != 0)
        AddToHistory (text, id);
}

// A worker looks through the lines first: an endless loop in them must not hold up the Stop button. They don't start when the
// machine was stopped after they were typed.
void Comp_MDI::CheckCode (const juce::String& text)
{
    auto& engine = *Globals().motionEngine;
    auto& machine = *Globals().machineState;
    const auto warn = [] (const char* title, const char* message)
    { Globals().ShowMessageTranslated (juce::MessageBoxIconType::WarningIcon, title, message); };
    // The tests run from the most basic to the most passing, and the first that fails gives the
    // only message.
    if (! machine.IsInitialized())
        return warn ("Error", "Controller is not connected!");
    if (! machine.IsVersionValid())
        return warn ("Error", "Firmware version is not correct!");
    if (engine.GetAbortState() >= RunStateCls::EStopRequested)
        return warn ("Error", "The emergency stop is on!");
    if (! engine.IsReadyForCommand())
        return warn ("Machine is running!", "Motion engine is not ready!");

    const auto asked = Permission::Current();
    // An empty error means that the lines passed. The permission of the moment of typing is tested
    // again then; if it no longer holds, the text is dropped without a message. The scope lets
    // StartCode act under that same permission.
    check.Start (text.toStdString(), true,
                 [this, text, asked] (const juce::String& error)
                 {
                     if (! asked.Holds())
                         return;
                     const Permission::Scope scope (asked);
                     auto title = Translate ("Error in G-Code!");
                     auto message = error;
                     if (error.isEmpty())
                     {
                         title = Translate ("Error");
                         message = StartCode (text);
                     }
                     if (message.isNotEmpty())
                         Globals().ShowMessage (juce::MessageBoxIconType::WarningIcon, title, message);
                 });
}

// Returns an empty text on success, otherwise the message to show. Once BeginCommand has given an
// interpreter, it must end in either StartRun or EndCommand.
juce::String Comp_MDI::StartCode (const juce::String& text)
{
    auto& engine = *Globals().motionEngine;
    const auto firstLine = text.upToFirstOccurrenceOf ("\n", false, false);
    auto* interpreter = engine.BeginCommand ([firstLine] { codeDone (firstLine); });
    if (interpreter == nullptr)
        return Translate ("Motion engine error!");
    interpreter->GetProgram()->LoadLines (Kestrovan::WStringList (text.toWideCharPointer()), L"");
    {
        auto& state = *interpreter->GetModalState();
        const std::lock_guard<Interpreter::StateLock> guard (state.lock);
        // Otherwise a line without brackets would print the value of an earlier one.
        state.namedValues.RemoveKey ("_expr");
        state.motionMode = noMotionMode; // a position alone must not repeat an arc or a slow feed
    }
    if (! engine.StartRun (interpreter, false, nullptr))
    {
        engine.EndCommand (interpreter);
        return Translate ("Motion engine error!");
    }
    AddToHistory (text, 0);
    return {};
}

void Comp_MDI::OnResult (const std::string& statement, const std::string& textResult, double value)
{
    // The text, if there is one, comes before the number, which is printed in both cases.
    if (! textResult.empty())
    {
        Log().PrintNewLine (false);
        Log().PrintUtf8 (textResult, true);
    }
    printResult ("Expression:", juceStringFromStdString (statement), value);
}

void Comp_MDI::OnError (const std::string& statement, const std::string& message)
{
    Globals().PrintExpressionError (statement, message);
}

// ---- The panel ----

void Comp_MDIPanel::UpdateSettings()
{
    // The settings come first, because the text size decides the height used in resized().
    editor.ApplySettings();
    resized();
    repaint();
}

void Comp_MDIPanel::resized()
{
    auto area = getLocalBounds();
    // The editor sits at the bottom and is cut to the panel's height when its lines need more.
    editor.setBounds (area.removeFromBottom (std::min (getHeight(), editor.GetPreferredHeight())));
}
