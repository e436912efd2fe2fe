/*
 * Puts panels into windows of their own, blocking or not, and looks after their place, stacking,
 * focus and end. openWindow and openDialog share showWindow, which wraps the panel in a Form_Comp
 * and that in a MyDocumentWindow, then sizes, stacks and shows it; a dialog becomes modal only
 * after that. Close stores the position, ends the modal state, hides the window and posts its
 * deletion. Showing and hiding both run through visibilityChanged, which passes the focus on with
 * the help of the list of covered windows. FindInTheWay decides from the windows still open
 * whether another may open.
 */
#include "ui/widgets/DialogHost.h"

#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/core/Globals.h"
#include "settings/Settings.h"
#include "ui/widgets/OnDisplay.h"

namespace
{
int buttonsOfTitleBar (bool resizable, bool allButtons)
{
    return resizable && allButtons ? juce::DocumentWindow::allButtons : juce::DocumentWindow::closeButton;
}

// The box around all displays, so a gap beside a smaller display counts as inside.
juce::Rectangle<int> allDisplays()
{
    juce::Rectangle<int> area;
    for (const auto& display : juce::Desktop::getInstance().getDisplays().displays)
        area = area.getUnion (display.totalArea);
    return area;
}
}

// ---- Window ----

MyDocumentWindow::MyDocumentWindow (juce::Component*, juce::Component* content, bool alwaysOnTop, bool resizable,
                                    bool showProductTitle, bool allButtons, int width, int height, bool rememberPosition)
    : juce::DocumentWindow (showProductTitle ? "Kestrovan Xelto" : "", juce::Colour (Settings().uiColorBack),
                            buttonsOfTitleBar (resizable, allButtons), true),
      content (content), rememberPosition (rememberPosition)
{
    const auto& settings = Settings();
    setWantsKeyboardFocus (false);
    setAlwaysOnTop (alwaysOnTop);
    setUsingNativeTitleBar (false);
    setResizable (resizable, resizable);
    setResizeLimits (170, 132, 10000, 10000);
    setTitleBarHeight (settings.uiMenuDlgSize);
    setTitleBarTextCentred (false);
    setTitleBarButtonsRequired (buttonsOfTitleBar (resizable, allButtons), false);

    // The wanted size comes first, then that of the content, then a fixed one: a width of 0 with
    // an empty content gives 320.
    const auto sizeOf = [] (int wanted, int own, int otherwise) { return wanted != 0 ? wanted : (own != 0 ? own : otherwise); };
    width = sizeOf (width, content->getWidth(), 320);
    height = sizeOf (height, content->getHeight(), 240);

    // This is the centre of the last window, not its corner. A negative value or a point on no
    // display, perhaps one since unplugged, leads to the middle of the screen instead.
    const juce::Point<int> remembered (settings.displayDlgX, settings.displayDlgY);
    if (rememberPosition && remembered.x >= 0 && remembered.y >= 0 && allDisplays().contains (remembered))
        setBounds (juce::Rectangle<int> (width, height).withCentre (remembered));
    else
        centreWithSize (width, height);
    // Not owned and not resizing the window, so the bounds set above stay. The destructor deletes
    // the content.
    setContentNonOwned (content, false);
}

MyDocumentWindow::~MyDocumentWindow()
{
    // Detach the content first, so that the base class holds no pointer to it when it is deleted.
    clearContentComponent();
    delete content;
}

void MyDocumentWindow::StorePosition()
{
    if (! rememberPosition)
        return;
    // The centre suits windows of different sizes, which share this one position: a window at x
    // 100 and 400 wide stores 300, and the next, 200 wide, opens at x 200.
    const auto bounds = getScreenBounds();
    Settings().displayDlgX = bounds.getX() + bounds.getWidth() / 2;
    Settings().displayDlgY = bounds.getY() + bounds.getHeight() / 2;
}

// Often called by a button in the window, which must outlive the click. The callback of the modal state is posted first.
void MyDocumentWindow::Close (int result)
{
    // The window lives on until the posted deletion, so a second call can arrive. It is ignored,
    // and the first result counts.
    if (closing)
        return;
    closing = true;
    StorePosition();
    exitModalState (result);
    setVisible (false);
    // CloseAll may delete the window before this message arrives; then the pointer is null and the
    // deletion does nothing.
    juce::MessageManager::callAsync ([safe = juce::Component::SafePointer<MyDocumentWindow> (this)]
                                     { delete safe.getComponent(); });
}

// Also null when the panel was deleted before its window.
Comp_Base* MyDocumentWindow::GetPanel() const
{
    const auto* form = dynamic_cast<Form_Comp*> (content);
    return form != nullptr ? form->GetComponent() : nullptr;
}

void MyDocumentWindow::closeButtonPressed()
{
    auto* panel = GetPanel();
    if (panel == nullptr)
        return Close (DialogClosed);
    if (auto* dialog = dynamic_cast<Comp_WithButtons*> (panel))
        dialog->OnCancel();
    // The panel decides when to go on, perhaps later, so the window is looked up again. If
    // OnCancel has already closed it, the closing flag turns this Close into nothing.
    panel->WhenWorkMayGo (
        [safe = juce::Component::SafePointer<MyDocumentWindow> (this)]
        {
            if (safe != nullptr)
                safe->Close (DialogClosed);
        });
}

void MyDocumentWindow::lookAndFeelChanged()
{
    setTitleBarHeight (Settings().uiMenuDlgSize);
    juce::DocumentWindow::lookAndFeelChanged();
}

// Deletes at once instead of posting, and without Close, so no position is stored.
void MyDocumentWindow::CloseAll()
{
    juce::ModalComponentManager::getInstance()->cancelAllModalComponents();
    // Counts down because a deleted window leaves the list.
    for (int i = juce::TopLevelWindow::getNumTopLevelWindows(); --i >= 0;)
        if (auto* window = dynamic_cast<MyDocumentWindow*> (juce::TopLevelWindow::getTopLevelWindow (i)))
            delete window;
}

MyDocumentWindow* MyDocumentWindow::FindOpen (const std::function<bool (const MyDocumentWindow&)>& condition)
{
    for (int i = juce::TopLevelWindow::getNumTopLevelWindows(); --i >= 0;)
    {
        auto* window = dynamic_cast<MyDocumentWindow*> (juce::TopLevelWindow::getTopLevelWindow (i));
        // A window that is closing still exists, hidden, and must not keep the next one from
        // opening.
        if (window != nullptr && ! window->closing && condition (*window))
            return window;
    }
    return nullptr;
}

bool MyDocumentWindow::IsAnyOpen()
{
    return FindOpen ([] (const MyDocumentWindow&) { return true; }) != nullptr;
}

// Buttons and menus show what can be opened now.
void MyDocumentWindow::visibilityChanged()
{
    // Before the base class, while the focus is still where it was.
    passFocus (*this);
    juce::DocumentWindow::visibilityChanged();
    if (Globals().uiUp)
        Globals().commands->RequestRefresh();
}

// ---- Which may open beside others ----

MyDocumentWindow* MyDocumentWindow::FindInTheWay (juce::CommandID newOne)
{
    // Relies on the ids of the transformations standing in one unbroken row: a command added
    // between these two joins the group.
    const auto isTransformation = [] (juce::CommandID id)
    { return id >= Command::transformProgram && id <= Command::warpProgram; };
    // A dialog keeps the mouse from all others, and of the transformations there is one at a time.
    return FindOpen ([=] (const MyDocumentWindow& open)
                     { return open.isCurrentlyModal (false) || (isTransformation (newOne) && isTransformation (open.command)); });
}

// Also returns false for the window of the same command, if it is in the way: the caller then
// opens nothing, and the open one is in front.
bool makeWay (juce::CommandID command)
{
    auto* open = MyDocumentWindow::FindInTheWay (command);
    if (open != nullptr)
        open->toFront (true);
    return open == nullptr;
}

bool mayOpenWindow (juce::CommandID command)
{
    const auto* open = MyDocumentWindow::FindInTheWay (command);
    // The command's own window doesn't count as an obstacle, since makeWay can bring it forward.
    // With one transformation open, its own command stays available and those of the others don't.
    return open == nullptr || open->command == command;
}

// ---- Holder ----

Form_Comp::Form_Comp (Comp_Base* panel, bool ownsPanel) : panel (panel), ownsPanel (ownsPanel)
{
    // Without a panel the form stays empty at size 0, and the window falls back to its fixed size.
    if (panel == nullptr)
        return;
    // Before the size is read, so that the window is measured with the current settings.
    panel->UpdateSettings();
    addAndMakeVisible (panel);
    setSize (panel->getWidth(), panel->getHeight());
}

Form_Comp::~Form_Comp()
{
    // The pointer is null if the panel has gone already, and deleting null does nothing.
    if (ownsPanel)
        delete panel.getComponent();
}

void Form_Comp::WindowShown()
{
    if (panel != nullptr)
        panel->WindowShown();
}

void Form_Comp::resized()
{
    if (panel == nullptr)
        return;
    // The fraction is dropped: a gap of 6 and an outline of 1.5 make 7. A form of 300 by 200 then
    // leaves the panel 286 by 188.
    const int margin = int (float (Settings().uiGap) + Settings().uiOutlineThick);
    auto area = getLocalBounds();
    area.removeFromTop (5);
    area.removeFromLeft (margin);
    area.removeFromRight (margin);
    area.removeFromBottom (margin);
    panel->setBounds (area);
}

void Form_Comp::lookAndFeelChanged()
{
    if (panel != nullptr)
        panel->UpdateSettings();
    // The margin comes from the settings too, so the panel is laid out again even if the form
    // keeps its size.
    resized();
}

juce::String Form_Comp::GetTitle() const
{
    return panel != nullptr ? panel->title : juce::String();
}

// ---- Focus ----

// The windows that lost the focus when another one opened, the latest last.
static std::vector<juce::Component::SafePointer<juce::Component>> covered;

static void takeFocusFromOthers()
{
    auto* focused = juce::Component::getCurrentlyFocusedComponent();
    auto* peer = focused != nullptr ? focused->getPeer() : nullptr;
    if (peer == nullptr)
        return;
    auto* window = &peer->getComponent();
    // Drops windows that have gone and the older entry of this one, so that it stands in the list
    // once, at the end.
    covered.erase (
        std::remove_if (covered.begin(), covered.end(), [=] (const auto& each) { return each == nullptr || each == window; }),
        covered.end());
    covered.emplace_back (window);
    peer->handleFocusLoss(); // the window remembers its field; the display would report the loss too late
}

static void returnFocus (const juce::Component& closed)
{
    const auto* focused = juce::Component::getCurrentlyFocusedComponent();
    // If the focus is in a third window, closing this one must not pull it away; nor may it be
    // taken from another program.
    const bool isElsewhere = focused != nullptr && focused != &closed && ! closed.isParentOf (focused);
    if (isElsewhere || ! juce::Process::isForegroundProcess())
        return;
    const auto mayHaveIt = [&] (const auto& each)
    { return each != nullptr && each != &closed && each->isShowing() && ! each->isCurrentlyBlockedByAnotherModalComponent(); };
    // Searches from the latest back. Say A was covered by B, and B by C: if B closes first, C
    // keeps the focus; when C closes, B is passed over and A gets it.
    const auto next = std::find_if (covered.rbegin(), covered.rend(), mayHaveIt);
    if (next == covered.rend())
        return;
    // Not null, because isShowing demands a window on the desktop.
    auto* peer = (*next)->getPeer();
    peer->grabFocus();
    if (peer->isFocused())
        peer->handleFocusGain(); // before the next key
}

void passFocus (const juce::Component& window)
{
    if (window.isVisible())
        takeFocusFromOthers();
    else
        returnFocus (window);
}

// ---- Opening ----

void keepPlace (juce::Component& shown)
{
    constexpr int managed = 100; // ms
    // Looks once, after the window manager has had its turn. With a mouse button down the operator
    // may be dragging the window, so it is left where it is.
    juce::Timer::callAfterDelay (managed,
                                 [window = juce::Component::SafePointer<juce::Component> (&shown), place = shown.getPosition()]
                                 {
                                     if (window != nullptr && window->getPosition() != place &&
                                         ! juce::ModifierKeys::currentModifiers.isAnyMouseButtonDown())
                                         window->setTopLeftPosition (place);
                                 });
}

// Only the uppermost other window matters: standing above that one means standing above those
// below it. With no other showing, nothing is done.
void keepAboveAll (const juce::Component& window)
{
    auto& desktop = juce::Desktop::getInstance();
    for (int i = desktop.getNumComponents(); --i >= 0;) // the uppermost is the last
        if (const auto* other = dynamic_cast<juce::TopLevelWindow*> (desktop.getComponent (i));
            other != nullptr && other != &window && other->isShowing())
            return keepAbove (window, *other);
}

static MyDocumentWindow* showWindow (Comp_Base* panel, const DialogOptions& options, bool blocking)
{
    auto* form = new Form_Comp (panel, options.ownsPanel);
    auto* window = new MyDocumentWindow (nullptr, form, options.alwaysOnTop, options.resizable, false, false, options.width,
                                         options.height, options.rememberPosition);
    window->setName (form->GetTitle());
    window->command = options.command;
    // After the default bounds and before onDisplay, so a size changed here is still fitted to the
    // display.
    if (options.beforeShown)
        options.beforeShown (*window);
    window->setBounds (onDisplay (window->getBounds()));
    // What a program or the settings open stands above the dialog that blocks the rest.
    const juce::Component* below = MyDocumentWindow::FindInTheWay();
    // The new window isn't modal yet, so the search above can't find it. With no dialog open, the
    // main form takes that role, if there is one.
    if (auto* ui = Messages().userInterface.load(); below == nullptr && ui != nullptr)
        below = ui->GetForm();
    if (blocking)
        keepAboveAll (*window);
    else if (below != nullptr && options.alwaysOnTop)
        keepAbove (*window, *below);
    // Only now, as the stacking hint has to be in place before the window manager sees the window.
    window->setVisible (true);
    keepPlace (*window);
    form->WindowShown();
    return window;
}

MyDocumentWindow* openWindow (Comp_Base* panel, const DialogOptions& options)
{
    auto* window = showWindow (panel, options, false);
    // Takes the keyboard focus as well; a dialog gets it from enterModalState.
    window->toFront (true);
    return window;
}

// Returns at once: the result arrives later through the callback. The modal state doesn't delete
// the window, Close does.
MyDocumentWindow* openDialog (Comp_Base* panel, std::function<void (int result)> closed, const DialogOptions& options)
{
    auto* window = showWindow (panel, options, true);
    window->enterModalState (true, juce::ModalCallbackFunction::create (std::move (closed)));
    return window;
}
