/*
 * Starts a range of the loaded program's rows, or the whole program several times over. The range
 * commands take their rows from the selection or the bookmarks and hand them to StartRange, which
 * checks the controller and the program before the motion engine gets them. The loop command makes
 * the same checks itself, then asks for the count in a modal window.
 */
#include "app/commands/Commands.h"
#include "app/commands/MotionCallbacks.h"
#include "app/core/Globals.h"
#include "core/Permission.h"
#include "motion/engine/MotionEngine.h"
#include "ui/panels/ProgramListing.h"
#include "ui/widgets/MessageBox.h"
#include "ui/widgets/Sliders.h"

namespace
{
Comp_GCode& listing()
{
    return *Globals().listing;
}

// Opens for typing when its box gets the keyboard.
class LoopCount : public MySlider
{
public:
    LoopCount()
    {
        setWantsKeyboardFocus (true);
        setExplicitFocusOrder (1);
    }

    void focusGained (FocusChangeType) override
    {
        // The safe pointer is null if the box is gone before the queued call runs.
        juce::MessageManager::callAsync ( // opened here, the first Return would press Cancel
            [field = juce::Component::SafePointer<MySlider> (this)]
            {
                if (field != nullptr)
                    field->ShowEditor();
            });
    }
};

// 0: none
int askForLoops()
{
    const Permission::Scope newForEachPress;
    // Declared before the window, so it is destroyed after the window that shows it.
    LoopCount loops;
    loops.SetRange (1, 100000, 1, 1, 10, 1);
    loops.SetValue (1);
    loops.setSize (150, loops.height);
    MyAlertWindow window (Translate ("Please enter number of loops!"), {}, juce::MessageBoxIconType::QuestionIcon, nullptr);
    window.addCustomComponent (&loops);
    window.addButton (Translate ("OK"), 1, juce::KeyPress (juce::KeyPress::returnKey));
    window.addButton (Translate ("Cancel"), 0, juce::KeyPress (juce::KeyPress::escapeKey));
    loops.setTopLeftPosition (90, loops.getY()); // beside the icon
    // Cancel and Escape return 0 from the window, which callers take as no start.
    return window.runModalLoop() != 0 ? loops.GetIntValue() : 0;
}
}

// ---- Starts in the middle of the program ----

// Rows count from 0. A last row of 0 is the end of the program.
bool CommandsCls::StartRange (int first, int last)
{
    if (! IsControllerReady() || IsControllerRunning())
        return false;
    if (Globals().IsProgramLoaded())
        return Globals().motionEngine->StartProgram (_MotionEngine_CB, first, last, 1);
    RequestRefresh();
    return false;
}

bool CommandsCls::machine_StartFromSelectedLine()
{
    return StartRange (listing().GetSelectedRow(), 0);
}

bool CommandsCls::machine_StartFromBookmarkToBookmark()
{
    // A last bookmark on row 0 would mean the end of the program to StartRange, so it is refused.
    // Bookmarks on 5 and 20 give StartRange (5, 20).
    return listing().CheckBookmarks() && listing().GetLastBookmark() > 0 &&
           StartRange (listing().GetFirstBookmark(), listing().GetLastBookmark());
}

bool CommandsCls::machine_StartFromBeginningToBookmark()
{
    return listing().CheckBookmarks() && listing().GetLastBookmark() > 0 && StartRange (0, listing().GetLastBookmark());
}

bool CommandsCls::machine_StartFromBookmarkToEnd()
{
    // The end is fixed here, so a single bookmark on row 0 will do.
    return listing().CheckBookmarks() && StartRange (listing().GetFirstBookmark(), 0);
}

bool CommandsCls::machine_StartLoop()
{
    if (! IsControllerReady() || IsControllerRunning())
        return false;
    if (! Globals().IsProgramLoaded())
    {
        RequestRefresh();
        return false;
    }
    // Asked after the checks, so that nobody enters a number for a start that is refused anyway.
    const int loops = askForLoops();
    return loops > 0 && Globals().motionEngine->StartProgram (_MotionEngine_CB, 0, 0, loops);
}
