#include "ui/mainwindow/MainWindow.h"

#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/commands/StopAtOnce.h"
#include "app/core/Globals.h"
#include "app/core/StateManager.h"
#include "interpreter/run/Program.h"
#include "ui/dialogs/PasswordDialog.h"
#include "ui/dialogs/WarpDialog.h"
#include "ui/panels/ProgramListing.h"
#include "ui/widgets/DialogHost.h"
#include "ui/widgets/Icons.h"
#include "ui/widgets/OnDisplay.h"

namespace
{
constexpr float iconSide = 96;

void addBox (juce::Path& path, float left, float right, float top, float bottom)
{
    path.addRectangle (left, top, right - left, bottom - top);
}

void addEdge (juce::Path& path, float x)
{
    path.startNewSubPath (x, 15);
    path.lineTo (x, 70);
}

// The toolkit reckons from the mouse's place in the window. When the left or the upper edge is dragged, the window moves under
// that place, and the edge would run away from the mouse. So these edges follow the mouse's place on the display.
class WindowBorder : public juce::ResizableBorderComponent
{
public:
    using juce::ResizableBorderComponent::ResizableBorderComponent;

    void mouseDrag (const juce::MouseEvent& event) override
    {
        const auto edge = getCurrentZone();
        if (! edge.isDraggingLeftEdge() && ! edge.isDraggingTopEdge())
            juce::ResizableBorderComponent::mouseDrag (event);
        else if (juce::ModifierKeys::getCurrentModifiersRealtime().isAnyMouseButtonDown())
            juce::ResizableBorderComponent::mouseDrag (event.withNewPosition (
                event.mouseDownPosition + event.source.getScreenPosition() - event.source.getLastMouseDownPosition()));
    }
};
}

MyPanelsButton::MyPanelsButton (const juce::String& name, CommandID id, int SettingsStruct::*setting)
    : juce::Button (name), command (id), shown (setting)
{
    if (id == Command::panelUtilities)
    {
        addBox (hiddenIcon, 18, 87, 15, 70);
        addBox (shownIcon, 18, 87, 15, 43);
        addBox (shownIcon, 18, 87, 42, 70);
    }
    else
    {
        const bool left = id == Command::panelLeft;
        addEdge (hiddenIcon, left ? 87 : 18);
        addBox (shownIcon, left ? 50 : 18, left ? 87 : 50, 15, 70);
    }
}

void MyPanelsButton::paintButton (juce::Graphics& g, bool over, bool down)
{
    const auto colour = juce::Colour (Settings().uiMenuColorTitleText);
    if (over || down)
    {
        g.setColour (colour.withAlpha (down ? 0.3f : 0.2f));
        g.fillRect (getLocalBounds().reduced (2));
    }
    const auto* window = dynamic_cast<juce::TopLevelWindow*> (getTopLevelComponent());
    g.setColour (window != nullptr && window->isActiveWindow() ? colour : colour.withAlpha (0.6f));
    const auto& icon = Settings().*shown != 0 ? shownIcon : hiddenIcon;
    g.strokePath (icon, juce::PathStrokeType (1.2f), juce::AffineTransform::scale (float (getWidth()) / iconSide));
}

MainWindow::MainWindow()
    : juce::DocumentWindow (juce::JUCEApplication::getInstance()->getApplicationName(), juce::Colour (Settings().uiColorBack),
                            allButtons)
{
    lookAndFeel.setUsingNativeAlertWindows (false);
    juce::LookAndFeel::setDefaultLookAndFeel (&lookAndFeel);
    applyColourScheme();

    setWantsKeyboardFocus (true);
    setUsingNativeTitleBar (false);
    setTitleBarTextCentred (false);
    setTitleBarButtonsRequired (allButtons, false);
    setResizable (true, false);
    resizeWithoutWindowManager();
    correctDisplayEvents();
    setResizeLimits (640, 480, 10000, 10000);
    resizableBorder = std::make_unique<WindowBorder> (this, getConstrainer());
    Component::addChildComponent (*resizableBorder);

    Component::addAndMakeVisible (menuBar);
    const std::tuple<const char*, CommandID, int SettingsStruct::*> buttons[] = {
        {"PanelLeft", Command::panelLeft, &SettingsStruct::displayPanelLeft},
        {"PanelMid", Command::panelUtilities, &SettingsStruct::displayPanelMid},
        {"PanelRight", Command::panelRight, &SettingsStruct::displayPanelRight}};
    for (const auto& [name, command, shown] : buttons)
    {
        auto& button = panelButtons.emplace_back (std::make_unique<MyPanelsButton> (name, command, shown));
        button->addListener (this);
        button->setWantsKeyboardFocus (false);
        Component::addAndMakeVisible (*button);
    }

    form = std::make_unique<MainForm>();
    setContentNonOwned (form.get(), false);
    Globals().stateManager->AddUIState (&keys);
    Globals().stateManager->AddUIState (form.get());
}

void MainWindow::Open (bool hidden)
{
    RestorePlacement();
    setVisible (! hidden);
}

MainWindow::~MainWindow()
{
    Globals().stateManager->RemoveUIState (form.get());
    Globals().stateManager->RemoveUIState (&keys);
    MyDocumentWindow::CloseAll();
    clearContentComponent();
    form = nullptr;
    menuBar.setModel (nullptr);
    juce::LookAndFeel::setDefaultLookAndFeel (nullptr);
}

void MainWindow::RestorePlacement()
{
    const auto& s = Settings();
    const auto& displays = juce::Desktop::getInstance().getDisplays();
    const juce::Rectangle<int> saved (s.displayX, s.displayY, s.displayW, s.displayH);
    const auto* display = saved.isEmpty() ? nullptr : displays.getDisplayForRect (saved);
    if (display != nullptr && display->totalArea.intersects (saved))
        setBounds (onDisplay (saved));
    else if (const auto* main = displays.getPrimaryDisplay())
    {
        const auto area = main->userArea;
        centreWithSize (area.getWidth() * 3 / 5, area.getHeight() * 3 / 5);
    }
    maximiseWhenShown = s.displayState == 1; // the toolkit would show a hidden window
}

void MainWindow::SavePlacement()
{
    form->GetToolWindows().StorePlacements();
    auto& s = Settings();
    if (! isShowing())
        return;
    s.displayState = isFullScreen() ? 1 : 0;
    if (isFullScreen())
        return;
    s.displayX = getX();
    s.displayY = getY();
    s.displayW = getWidth();
    s.displayH = getHeight();
}

void MainWindow::MakeIcon()
{
    const auto logo = getShape ("Logo");
    const juce::Colour colour (Settings().uiMenuColorTitleText);
    setIcon (createImageFromPathData (Settings().uiMenuSize * 3 / 4, logo.data, logo.bytes, colour));

    // For the task bar and Alt+Tab. On a light panel the logo alone couldn't be seen.
    constexpr int side = 64, margin = 8;
    juce::Image icon (juce::Image::ARGB, side, side, true);
    juce::Graphics g (icon);
    g.setColour (getBackgroundColour());
    g.fillRoundedRectangle (icon.getBounds().toFloat(), margin);
    g.drawImageAt (createImageFromPathData (side - 2 * margin, logo.data, logo.bytes, colour), margin, margin);
    getPeer()->setIcon (icon);
}

void MainWindow::UpdateSettings()
{
    applyColourScheme();
    const auto& s = Settings();
    const juce::String description (s.description);
    setName (description.isNotEmpty() ? description : juce::JUCEApplication::getInstance()->getApplicationName());
    setBackgroundColour (juce::Colour (s.uiColorBack));
    setTitleBarHeight (s.uiMenuSize);
    MakeIcon();
    UpdateMenus();
    form->UpdateSettings();
    repaint();
}

bool MainWindow::AskSettingsPassword()
{
    return askSettingsPassword();
}

void MainWindow::UpdateTexts()
{
    UpdateMenus();
    form->GetLayout().UpdateTexts();
}

void MainWindow::UpdatePanels()
{
    form->GetLayout().UpdateVisibility();
    for (auto& button : panelButtons)
        button->repaint(); // a menu or a program may have changed them
}

void MainWindow::UpdateMenus()
{
    MenuModel::NameUserFiles();
    const int size = Settings().uiMenuSize;
    const auto font = makeMenuBarFont (float (size) * 0.75f);
    menuWidth = 0;
    for (const auto& name : menus.getMenuBarNames())
        menuWidth += size + font.getStringWidth (name);
    menus.menuItemsChanged();
    resized();
}

void MainWindow::resized()
{
    DocumentWindow::resized();
    if (form == nullptr)
        return;
    const int size = Settings().uiMenuSize, height = size - 2;
    menuBar.setBounds (40, (getTitleBarHeight() - height) / 2 + 1, menuWidth, height);

    const auto title = getTitleBarArea();
    const int side = Settings().uiMenuDlgSize + 4;
    int x = title.getRight() - 8 * side;
    for (auto& button : panelButtons)
        button->setBounds (x += side, (title.getHeight() - side) / 2 + std::max (title.getY(), 4), side, side);
}

juce::String MainWindow::GetProgramFileName() const
{
    return juce::String (Globals().program->GetName().c_str());
}

bool MainWindow::OpenScript (const CommandItemStruct* command, const UserDefinedItemStruct* userScript)
{
    return form->GetToolWindows().OpenScript (command, -1, 0, userScript);
}

void MainWindow::Refresh()
{
    Globals().listing->RefreshContent();
    Globals().view3D->RequestRepaint();
    repaint();
}

void MainWindow::AddToMDIHistory (const juce::String& text, int command)
{
    Globals().listing->GetMDI().AddToHistory (text, command);
}

void MainWindow::TypeIntoMDI (const juce::String& text)
{
    auto& line = Globals().listing->GetMDI();
    line.insertTextAtCaret (text);
    line.grabKeyboardFocus();
}

// The toolkit learns only from the display which component had the focus. When a dialog opens that is too late, and the focus
// would come back to the component that had it before.
void MainWindow::TakeFocus()
{
    grabKeyboardFocus();
    auto* peer = getPeer();
    if (peer == nullptr || ! hasKeyboardFocus (false))
        return;
    peer->handleFocusLoss();
    peer->handleFocusGain();
}

bool MainWindow::IsMDIFocused() const
{
    return Globals().listing->GetMDI().hasKeyboardFocus (true);
}

void MainWindow::ProgramChanged (bool loaded)
{
    Globals().listing->UpdateProgram (loaded);
}

bool MainWindow::IsBlockingWindowOpen() const
{
    return form->GetToolWindows().AreSettingsOpen() || Comp_Warp::IsOpen();
}

int MainWindow::GetSelectedRowCount() const
{
    return Globals().listing->GetSelectedRowCount();
}

POSITION MainWindow::GetSelectedPosition() const
{
    return Globals().listing->GetSelectedPosition();
}

void MainWindow::buttonClicked (juce::Button* button)
{
    if (auto* panel = dynamic_cast<MyPanelsButton*> (button))
        Globals().commands->ExecutePressed (panel->GetCommand());
}

bool MainWindow::Leave()
{
    if (Globals().commands->IsControllerRunning())
        stopMachine();
    form->GetToolWindows().WhenWorkMayGo (
        []
        {
            if (Globals().commands->MayLoseProgram())
                Globals().commands->file_Exit();
        });
    return true;
}

// Jog keys that are held as the focus moves were pressed for something else: they begin no jog.
void MainWindow::focusOfChildComponentChanged (FocusChangeType type)
{
    DocumentWindow::focusOfChildComponentChanged (type);
    keys.TellJog (false);
}

void MainWindow::visibilityChanged()
{
    DocumentWindow::visibilityChanged();
    Globals().windowVisible = isVisible();
    if (isVisible() && std::exchange (maximiseWhenShown, false))
        maximise (*this);
}

void MainWindow::maximiseButtonPressed()
{
    if (isFullScreen())
        setFullScreen (false);
    else
        maximise (*this);
}

void MainWindow::modifierKeysChanged (const juce::ModifierKeys&)
{
    keys.TellHeldJog();
}
