/*
 * Checks the code panes from the single token up to the loaded program: how text splits into
 * tokens, how typed text reaches the program or a script's file, when unsaved work brings up a
 * question and what the check reports. The window tests open a pane, find it among the top-level
 * windows, click its toolbar by item id and answer the modal box with a number. Loading and
 * checking finish later, so their results are waited for before the next step relies on them.
 */
#include "app/commands/CommandIds.h"
#include "app/commands/FileTypes.h"
#include "app/commands/UserDefined.h"
#include "app/commands/tests/RunningApplication.h"
#include "app/core/CodeCheck.h"
#include "ui/mainwindow/MainWindow.h"

namespace
{
// The types of a text's tokens, blank ones apart.
std::vector<int> tokensOf (const juce::String& text)
{
    juce::CodeDocument document;
    document.replaceAllContent (text);
    GCodeTokeniser tokeniser;
    std::vector<int> types;
    for (juce::CodeDocument::Iterator it (document); ! it.isEOF();)
    {
        // readNextToken moves the iterator, so the start is taken first; the text between both
        // positions is the token, and one of blanks alone is left out of the list.
        const int start = it.getPosition();
        const int type = tokeniser.readNextToken (it);
        if (document.getTextBetween ({document, start}, {document, it.getPosition()}).trim().isNotEmpty())
            types.push_back (type);
    }
    return types;
}
}

TEST (GCodeTokeniserTest, TokensFollowTheDialect)
{
    using T = GCodeTokeniser;
    // A G or F word takes its number along, while an axis word and its number are two tokens. An O
    // word is one token with its keyword: "O100 sub" counts once, and without a known keyword or
    // behind other code it is an error. "N10 G1" after G0 is a single error up to the line's end.
    // An open "(" spoils just its own line, but an open "!{" runs on over the lines below.
    const std::pair<const char*, std::vector<int>> cases[] = {
        {"G1 X10 Y-5.5 F200", {T::GWord, T::AxisWord, T::Number, T::AxisWord, T::Number, T::FWord}},
        {"G #5", {T::GWord, T::Parameter}},
        {"M3.5", {T::MWord, T::Number}},
        {"X a1", {T::Error, T::AxisWord, T::Number}},
        {"#<radius>#12", {T::Parameter, T::Parameter}},
        {"O100 sub\n O<a b> IF [1]", {T::OWord, T::OWord, T::Expression}},
        {"O100\nO100 foo\nG0 O100 sub", {T::Error, T::Error, T::GWord, T::Error}},
        {"N10 G0\r\n  N20 G1\nG0 N10 G1", {T::NWord, T::GWord, T::NWord, T::GWord, T::GWord, T::Error}},
        {"(a (b)) G0 ()\n(open\nG0", {T::Comment, T::GWord, T::Comment, T::Error, T::GWord}},
        {"!{\na = 1\n !} end\nG0\n! b", {T::Script, T::GWord, T::Script}},
        {"G0 !a\n!{\nG0", {T::GWord, T::Error, T::Error}},
        {"%\n\n", {T::Other}},
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ (tokensOf (text), expected) << text;

    // The tokeniser reads this shared setting: with 1 the slash is a token of its own and the code
    // behind it is still split, with 0 the whole line is a comment. The old value goes back at the
    // end for the tests that follow.
    const auto optional = Settings().gcodeOptionalBlock;
    Settings().gcodeOptionalBlock = 1;
    EXPECT_EQ (tokensOf ("/G0\n//G0"), (std::vector<int>{T::Other, T::GWord, T::Comment}));
    Settings().gcodeOptionalBlock = 0;
    EXPECT_EQ (tokensOf ("/G0"), std::vector<int>{T::Comment});
    Settings().gcodeOptionalBlock = optional;
}

class CodePanesTest : public RunningApplication
{
protected:
    static ToolWindows& windows() { return Globals().mainWindow->GetMainForm().GetToolWindows(); }

    template <typename Pane>
    static Pane* Find()
    {
        // Takes the first window that holds such a pane; nullptr tells the tests that it has
        // closed.
        for (int i = 0; i < juce::TopLevelWindow::getNumTopLevelWindows(); ++i)
            if (auto* window = dynamic_cast<MyDocumentWindow*> (juce::TopLevelWindow::getTopLevelWindow (i)))
                if (auto* pane = dynamic_cast<Pane*> (dynamic_cast<Form_Comp*> (window->getContentComponent())->GetComponent()))
                    return pane;
        return nullptr;
    }

    static void Click (Comp_WithToolbar& pane, int itemId)
    {
        auto& toolbar = pane.GetToolbar();
        for (int i = 0; i < toolbar.getNumItems(); ++i)
            if (toolbar.getItemId (i) == itemId)
                return pane.ToolbarButtonClicked (dynamic_cast<MyToolbarButton*> (toolbar.getItemComponent (i)));
        FAIL() << itemId;
    }

    static bool IsBoxOpen() { return juce::Component::getCurrentlyModalComponent() != nullptr; }
    // Needs an open box, so callers check IsBoxOpen first. The box's callback runs later from the
    // message loop, hence the waits after each answer.
    static void CloseBox (int result) { juce::Component::getCurrentlyModalComponent()->exitModalState (result); }

    // The first three are item ids within a pane's own toolbar, so the editor's upload and the
    // script's save can both be 1; edit is a command for Run.
    static constexpr int upload = 1, save = 1, deleteScript = 2, edit = 305;
};

TEST_F (CodePanesTest, TheEditorsTextBecomesTheProgram)
{
    ASSERT_TRUE (Load ("G0 X1\nG0 X2\n"));
    ASSERT_TRUE (Run (edit));
    auto* pane = Find<Comp_Edit>();
    ASSERT_NE (pane, nullptr);
    auto& document = pane->GetDocument();
    EXPECT_EQ (document.getAllContent(), "G0 X1\nG0 X2");

    // A character outside ASCII has to arrive in the program's line as the same UTF-8 bytes.
    document.insertText (0, juce::String::fromUTF8 ("(\xc3\xa4)\n"));
    Click (*pane, upload);
    EXPECT_TRUE (Until ([] { return Globals().IsProgramLoaded() && Globals().program->lines.GetLine (0) == "(\xc3\xa4)"; }));
    EXPECT_FALSE (pane->HasUnsavedWork());
}

TEST_F (CodePanesTest, TypedWorkIsNotLostUnasked)
{
    ASSERT_TRUE (Load ("G0 X1\n"));
    ASSERT_TRUE (windows().OpenEdit());
    auto& pane = *Find<Comp_Edit>();
    // The first round opens the editor again over typed text, the second closes its window. Answer
    // 0 must come first, as it keeps the text for the next question; answer 1 gives it up, which
    // reloads the program's text or closes the window. After the last answer pane refers to
    // nothing.
    for (const bool close : {false, true})
    {
        pane.GetDocument().replaceAllContent ("typed");
        for (const int answer : {0, 1})
        {
            if (close)
                pane.GetDocumentWindow()->closeButtonPressed();
            else
                windows().OpenEdit();
            ASSERT_TRUE (IsBoxOpen());
            // Nothing may be lost while the question is still open.
            EXPECT_EQ (pane.GetDocument().getAllContent(), "typed");
            CloseBox (answer);
            Until ([] { return ! IsBoxOpen(); });
            Wait (0.1);
        }
        if (! close)
            EXPECT_EQ (pane.GetDocument().getAllContent(), "G0 X1");
    }
    EXPECT_EQ (Find<Comp_Edit>(), nullptr);
}

TEST_F (CodePanesTest, LeavingAsksAfterTheStop)
{
    ASSERT_TRUE (Load ("G1 X200 F100\n"));
    ASSERT_TRUE (windows().OpenEdit() && windows().OpenScript (nullptr, 6, 0, nullptr));
    for (auto* document : {&Find<Comp_Edit>()->GetDocument(), &Find<Comp_Script>()->GetDocument()})
    {
        // 200 units at 100 a minute take about two minutes from X0, so the run is still going when
        // the exit is asked for and has to be stopped by it.
        document->replaceAllContent ("typed");
        ASSERT_TRUE (Run (Command::start));
        ASSERT_TRUE (Until ([] { return commands().IsControllerRunning(); }));
        commands().ExecutePressed (Command::exitProgram);
        EXPECT_TRUE (engine().IsRunIdle());
        ASSERT_TRUE (IsBoxOpen());
        CloseBox (0);
        ASSERT_TRUE (Until ([] { return ! IsBoxOpen() && Globals().IsUIReady(); }));
        EXPECT_EQ (document->getAllContent(), "typed");
        // Marks the text as saved, so that the next round's question can come from the script
        // alone.
        document->setSavePoint();
    }
}

TEST_F (CodePanesTest, TheOperatorIsAskedBeforeAProgramOfTheEditorIsLost)
{
    const juce::File saved (folder.file ("saved.nc"));
    juce::String proposed;
    // Stands in for the file dialog: it notes the proposed name and answers at once with the file
    // to write.
    fileDialog = [&] (const FileQuestion& question)
    {
        proposed = question.initial.getFileName();
        return saved;
    };
    constexpr int cancel = 0, save = 1, discard = 2;
    const auto firstLine = [] { return Globals().program->lines.GetLine (0); };
    const auto isLoaded = [&] (const char* line) {
        return Until ([&] { return Globals().IsProgramLoaded() && Globals().IsUIReady() && firstLine() == line; }) &&
               UntilHandled();
    };
    const auto change = [&]
    {
        // Leaves a program loaded that differs from part.nc on disk, since the added line went
        // from the editor straight into the program.
        ASSERT_TRUE (commands().OpenFile (juce::File (folder.write ("part.nc", "G0 X1\n"))) && isLoaded ("G0 X1"));
        ASSERT_TRUE (windows().OpenEdit());
        Find<Comp_Edit>()->GetDocument().insertText (0, "G0 X2\n");
        Click (*Find<Comp_Edit>(), upload);
        ASSERT_TRUE (isLoaded ("G0 X2"));
    };
    // Ctrl+V; whether he was asked.
    const auto paste = [] (int answer)
    {
        bool asked = false;
        // Queued ahead of the command, so the box is found and answered even if the command itself
        // waits for the answer. The lambda writes to the local variable asked, so it must have run
        // before this function returns; UntilHandled sees to that.
        juce::MessageManager::callAsync (
            [&]
            {
                asked = IsBoxOpen();
                if (asked)
                    CloseBox (answer);
            });
        commands().ExecutePressed (Command::paste);
        UntilHandled();
        return asked;
    };

    juce::SystemClipboard::copyTextToClipboard ("G0 X9");
    change();
    EXPECT_TRUE (paste (cancel));
    EXPECT_EQ (firstLine(), "G0 X2");
    // Saving writes the changed program under the dialog's name first and then loads the
    // clipboard's text.
    EXPECT_TRUE (paste (save));
    EXPECT_TRUE (isLoaded ("G0 X9"));
    EXPECT_EQ (proposed, "part.nc");
    EXPECT_EQ (saved.loadFileAsString().trimEnd(), "G0 X2\nG0 X1");
    EXPECT_FALSE (paste (cancel)) << "it is in the clipboard";
    EXPECT_TRUE (isLoaded ("G0 X9"));

    change();
    EXPECT_TRUE (paste (discard));
    EXPECT_TRUE (isLoaded ("G0 X9"));
    change();
    EXPECT_TRUE (Load ("G0 X3")) << "another program's request waits for nobody";
}

TEST_F (CodePanesTest, AScriptReplacesTheBuiltInOneUntilItIsDeleted)
{
    constexpr int toolChange = 6;
    ASSERT_TRUE (windows().OpenScript (nullptr, toolChange, 0, nullptr));
    auto* pane = Find<Comp_Script>();
    const auto builtIn = pane->GetDocument().getAllContent();
    EXPECT_TRUE (builtIn.isNotEmpty());

    const auto file = CommandsCls::GetScriptFileM (toolChange);
    pane->GetDocument().replaceAllContent ("M0\n");
    Click (*pane, save);
    EXPECT_EQ (CommandsCls::LoadScriptText (file).trim(), "M0");
    // The pane is used again below, so opening the same script a second time has to fill the open
    // window and not replace it.
    windows().OpenScript (nullptr, toolChange, 0, nullptr);
    EXPECT_EQ (pane->GetDocument().getAllContent().trim(), "M0");
    Click (*pane, deleteScript);
    EXPECT_FALSE (file.exists());
    EXPECT_EQ (pane->GetDocument().getAllContent(), builtIn);
}

TEST_F (CodePanesTest, ACheckFindsTheFirstErrorAndCanBeAborted)
{
    CodeCheck check;
    juce::String error = "none yet";
    const auto run = [&] (const char* program)
    {
        check.Start (program, false, [&] (const juce::String& text) { error = text; });
        EXPECT_TRUE (Until ([&] { return ! check.IsRunning(); }));
        return error;
    };
    EXPECT_EQ (run ("O1 sub\nG0 X#1\nO1 endsub\nO1 call [5]\n"), "");
    EXPECT_TRUE (run ("G0 X1\n\nG0 X[1+\n").contains ("Line 3:"));
    // An arc that begins where a loop of many rounds ends
    EXPECT_EQ (run ("G0 X10 Y0\n#1 = 0\no1 while [#1 LT 360]\n#1 = [#1 + 1]\nG1 X[10*COS[#1]] Y[5*SIN[#1]] F900\no1 endwhile\n"
                    "G2 X-10 Y0 I-10\n"),
               "");
    EXPECT_TRUE (run ("").isNotEmpty());

    // Typed lines: the check ends a long loop early, so it can't know where the arc begins.
    check.Start ("o1 sub\n#1 = 0\no2 while [#1 LT 9999999]\n#1 = [#1 + 1]\no2 endwhile\nG0 X[#1 / 999999.9] Y0\no1 endsub\n"
                 "o1 call\nG2 X-10 Y0 I-10 F900\n",
                 true, [&] (const juce::String& text) { error = text; });
    // Run to its end, the loop would leave X at 9999999 / 999999.9 = 10, where the arc around X0
    // with radius 10 fits. Stopped early, X is smaller and the arc would not fit, yet no error may
    // be reported from a position that is not known.
    EXPECT_TRUE (Until ([&] { return ! check.IsRunning(); }));
    EXPECT_EQ (error, "");

    auto& limits = Globals().program->loadOptions;
    // With the limits at 0 the endless loop is not cut off, so the check is still running when
    // Abort is called.
    limits.loopLimit = limits.lineLimit = limits.timeLimit = 0;
    error = "untouched";
    check.Start ("O1 while [1]\nO1 endwhile\n", false, [&] (const juce::String& text) { error = text; });
    Wait (0.2);
    EXPECT_TRUE (check.IsRunning());
    check.Abort();
    Wait (0.1);
    // An aborted check must not call back, neither with an error nor with an empty text.
    EXPECT_EQ (error, "untouched");
}
