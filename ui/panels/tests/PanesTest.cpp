#include "app/commands/tests/RunningApplication.h"
#include "ui/mainwindow/MainWindow.h"
#include "ui/panels/OutputPane.h"

TEST (OutputPaneTest, MarksAtTheBeginOfALineAreNotShown)
{
    struct Case
    {
        const char *stored, *text;
        bool bold, italic, error;
    };
    for (const auto& c : {Case {"|!|bword", "word", true, false, true}, Case {"|i|x", "|x", false, true, false}, Case {"|", "|", false, false, false},
                          Case {"a|b", "a|b", false, false, false}})
    {
        const Comp_Output::Line line (c.stored);
        EXPECT_EQ (line.text, c.text);
        EXPECT_EQ (line.bold, c.bold);
        EXPECT_EQ (line.italic, c.italic);
        EXPECT_EQ (line.error, c.error);
    }
}

class PanesTest : public RunningApplication
{
protected:
    static Comp_MidTab& tabs() { return Globals().mainWindow->GetMainForm().GetLayout().GetMid().GetMidTab(); }
};

TEST_F (PanesTest, PanesComeAndGoBesideTheOutput)
{
    struct Pane : Comp_Base
    {
        explicit Pane (const char* name) : Comp_Base (FrameNone) { setName (name); }
        int GetPreferredHeight() const override { return -1; }
    };
    int index = 0;
    EXPECT_EQ (tabs().FindPane ("Output", index), nullptr);
    tabs().AddPane (std::make_unique<Pane> ("A"));
    EXPECT_EQ (tabs().AddPane (std::make_unique<Pane> ("B")), 2);

    const juce::Component::SafePointer<juce::Component> b (tabs().FindPane ("B", index));
    tabs().ClosePane (b);
    EXPECT_NE (b, nullptr) << "a button of the pane may still be running";
    EXPECT_TRUE (Until ([&] { return b == nullptr; }));
    EXPECT_EQ (tabs().getCurrentTabIndex(), 1);
    EXPECT_EQ (tabs().getNumTabs(), 2);
}
