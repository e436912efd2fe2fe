#pragma once

#include "app/core/UserInterface.h"
#include "ui/mainwindow/MainLayout.h"
#include "ui/mainwindow/ToolWindows.h"
#include "ui/panels/IORows.h"

#include <juce_gui_extra/juce_gui_extra.h>

// The content of the main window: the layout above the status bar, and the overlay that holds the mouse off while a worker has
// the program. Message thread.
class MainForm : public juce::Component, public UIState, public juce::FileDragAndDropTarget
{
public:
    struct RunEstimate
    {
        double timeToEnd = 0; // seconds
        int loop = 0, loopCount = 0;
    };

    MainForm();

    void resized() override;
    void UpdateState() override;
    void UpdateSettings();

    bool isInterestedInFileDrag (const juce::StringArray& files) override;
    void filesDropped (const juce::StringArray& files, int x, int y) override;

    void SetStatusText (const juce::String& text) { status.setText (text, juce::dontSendNotification); }
    juce::String GetStatusText() const { return status.getText(); }
    void SetProgressText (const juce::String& text);
    void SetLock (bool lock);
    void ProgramCompleted();
    void ShowBubble (const juce::String& text, int x, int y, int side);

    // 0 to 1; 100 while it is unknown how much is left
    double& GetProgress() { return progress; }
    Layout_Main& GetLayout() { return layout; }
    ToolWindows& GetToolWindows() { return toolWindows; }

private:
    enum class Link
    {
        Unknown,
        None,
        Idle,
        Moving
    };

    // The buttons that stop the machine stay within reach.
    struct LockOverlay : juce::Component
    {
        explicit LockOverlay (MainForm& owner) : form (owner) {}
        bool hitTest (int x, int y) override
        {
            return ! isStopButton (form.layout.getComponentAt (form.layout.getLocalPoint (this, juce::Point<int> (x, y))));
        }
        MainForm& form;
    };

    // The toolkit closes a menu with a click beside it, and then passes the click on to what lies there. This overlay takes the
    // click, unless it is for a stop button.
    struct ModalOverlay : LockOverlay
    {
        using LockOverlay::LockOverlay;
        bool hitTest (int x, int y) override
        {
            const auto* modal = getCurrentlyModalComponent();
            return modal != nullptr && ! form.isParentOf (modal) && LockOverlay::hitTest (x, y);
        }
    };

    void CheckComputer();
    void ShowLink();
    void FollowLine();
    void ShowRunProgress();
    void TellPrograms();

    Layout_Main layout;
    ToolWindows toolWindows{layout.GetMid().GetMidTab()};
    juce::Label status;
    double progress = 0, bufferUse = 0;
    juce::ProgressBar progressBar{progress}, bufferBar{bufferUse};
    bool progressTextShown = false;
    RunEstimate estimate;
    Comp_LED led;
    Comp_ValueIOCustom stateLeds;
    juce::BubbleMessageComponent bubble{500};
    LockOverlay lockOverlay{*this};
    ModalOverlay modalOverlay{*this};

    int ticksToCheck = 10; // the window is up by then
    Link shownLink = Link::Unknown;
    bool shownValid = true;
    int shownKind = 0;
    uint32_t shownOutputs = 0;
    int reportedLine = -1, highestLine = -1;
    bool showsRun = false;
};
