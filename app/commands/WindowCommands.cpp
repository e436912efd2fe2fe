#include "app/commands/CommandIds.h"
#include "app/commands/CommandTable.h"
#include "app/core/Globals.h"
#include "interpreter/run/Program.h"
#include "view3d/View.h"

// Panels, the program editor, and the place of the main window on its display.

namespace
{
juce::Component* mainWindow()
{
    auto* ui = Globals().userInterface.load();
    auto* form = ui != nullptr ? ui->GetForm() : nullptr;
    return form != nullptr ? form->getTopLevelComponent() : nullptr;
}

juce::ResizableWindow* movableWindow()
{
    auto* window = dynamic_cast<juce::ResizableWindow*> (mainWindow());
    return window != nullptr && ! window->isFullScreen() ? window : nullptr;
}

void moveTo (juce::Component& window, juce::Rectangle<int> bounds)
{
    window.setBounds (bounds);
    auto& s = Settings();
    s.displayX = bounds.getX();
    s.displayY = bounds.getY();
    s.displayW = bounds.getWidth();
    s.displayH = bounds.getHeight();
}

// Extends the window to an edge of its display; along it the window takes the full length.
void snap (const std::function<bool (juce::Rectangle<int>& bounds, juce::Rectangle<int> display)>& extend)
{
    auto* window = movableWindow();
    if (window == nullptr)
        return;
    auto bounds = window->getBounds();
    const auto* display = juce::Desktop::getInstance().getDisplays().getDisplayForPoint (bounds.getCentre());
    if (display != nullptr && extend (bounds, display->userArea))
        moveTo (*window, bounds);
}

juce::Point<int> windowSizeFor (juce::Rectangle<int> display)
{
    const auto keys = juce::ModifierKeys::getCurrentModifiersRealtime();
    if (keys.isCtrlDown())
        return keys.isShiftDown() ? juce::Point<int> (1366, 768) : juce::Point<int> (1280, 720);
    if (keys.isShiftDown())
        return {900, 680};
    const int height = display.getHeight();
    if (height > 1000)
        return display.getWidth() > 1920 ? juce::Point<int> (1280, 720) : juce::Point<int> (900, 680);
    return height > 600 ? juce::Point<int> (800, 600) : height > 480 ? juce::Point<int> (640, 480) : juce::Point<int> (600, 400);
}

void forgetPlacements (SettingsStruct& s)
{
    for (int* place : {&s.displayDlgX, &s.displayDlgY, &s.displaySetX, &s.displaySetY, &s.displaySetW, &s.displaySetH,
                       &s.displayEditX, &s.displayEditY, &s.displayScriptX, &s.displayScriptY, &s.displayCamX, &s.displayCamY,
                       &s.displayLogX, &s.displayLogY, &s.displayTTX, &s.displayTTY, &s.displayCSX, &s.displayCSY})
        *place = -1;
    for (int* width : {&s.displayEditW, &s.displayScriptW, &s.displayCamW})
        *width = 480;
    for (int* height : {&s.displayEditH, &s.displayScriptH, &s.displayCamH})
        *height = 310;
    s.displayLogW = 542;
    s.displayLogH = 480;
    for (int* size : {&s.displayTTW, &s.displayTTH, &s.displayCSW, &s.displayCSH})
        *size = 0;
}

void resetDisplayOptions (SettingsStruct& s)
{
    s.displayFollowPosition = s.displayDepthTest = s.displayObjects = 0;
    s.displayGauges = 7;
    for (int* shown : {&s.displayGrid, &s.displayAxesLines, &s.displayAxesCenter, &s.displayLimits, &s.displayG28, &s.displayG30,
                       &s.displayExtents, &s.displayToolSen, &s.displayToolpathHistory, &s.displayHover, &s.displayCompleted,
                       &s.displayMultisample, &s.displayPanelLeft, &s.displayPanel3D, &s.displayPanelRight})
        *shown = 1;
    s.displayPanelMid = 0;
}
}

void CommandsCls::ShowPanel (CommandID id, int& shown)
{
    shown = shown == 0 ? 1 : 0;
    if (auto* ui = Globals().userInterface.load())
        ui->UpdatePanels();
    RefreshCommand (id);
    RefreshButtons (0);
}

// clang-format off
void CommandsCls::view_PanelLeft() { ShowPanel (Command::panelLeft, Settings().displayPanelLeft); }
void CommandsCls::view_Panel3D() { ShowPanel (Command::panel3D, Settings().displayPanel3D); }
void CommandsCls::view_PanelUtilities() { ShowPanel (Command::panelUtilities, Settings().displayPanelMid); }
void CommandsCls::view_PanelRight() { ShowPanel (Command::panelRight, Settings().displayPanelRight); }
// clang-format on

void CommandsCls::program_Edit()
{
    if (IsControllerRunning())
        return;
    const auto file = Globals().GetProfileFolder().getChildFile (juce::String (Globals().program->GetName().c_str()));
    if (juce::ModifierKeys::getCurrentModifiersRealtime().isShiftDown())
        OpenScriptInEditor (file);
    else if (auto* ui = Globals().userInterface.load())
        ui->OpenEdit();
}

void CommandsCls::view_SnapLeft()
{
    snap (
        [] (auto& bounds, auto display)
        {
            const bool away = bounds.getX() > display.getX();
            bounds = {display.getX(), display.getY(), std::max (0, bounds.getRight() - display.getX()), display.getHeight()};
            return away;
        });
}

void CommandsCls::view_SnapRight()
{
    snap (
        [] (auto& bounds, auto display)
        {
            const bool away = bounds.getRight() < display.getRight();
            bounds = {bounds.getX(), display.getY(), display.getRight() - bounds.getX(), display.getHeight()};
            return away;
        });
}

void CommandsCls::view_SnapTop()
{
    snap (
        [] (auto& bounds, auto display)
        {
            const bool away = bounds.getY() > display.getY();
            bounds = {display.getX(), display.getY(), display.getWidth(), std::max (0, bounds.getBottom() - display.getY())};
            return away;
        });
}

void CommandsCls::view_SnapBottom()
{
    snap (
        [] (auto& bounds, auto display)
        {
            const bool away = bounds.getBottom() < display.getBottom();
            bounds = {display.getX(), bounds.getY(), display.getWidth(), display.getBottom() - bounds.getY()};
            return away;
        });
}

void CommandsCls::view_ResetWindows()
{
    auto& s = Settings();
    if (auto& view = Globals().view3D)
        view->SetCameraPan (0, 0);
    resetDisplayOptions (s);
    view_PerspectiveView();
    forgetPlacements (s);
    s.displayState = 0;
    RefreshCommands (Command::followPosition, Command::panelRight);

    auto* ui = Globals().userInterface.load();
    auto* window = dynamic_cast<juce::ResizableWindow*> (mainWindow());
    const auto* display = juce::Desktop::getInstance().getDisplays().getPrimaryDisplay();
    if (ui == nullptr || window == nullptr)
        return;
    window->setFullScreen (false);
    if (display != nullptr)
    {
        const auto size = windowSizeFor (display->userArea);
        moveTo (*window, juce::Rectangle<int> (size.x, size.y).withCentre (display->userArea.getCentre()));
        ui->ResetPanelSizes();
    }
    ui->UpdatePanels();
    ui->Refresh();
    RequestRefresh();
}

void CommandsCls::view_Refresh()
{
    RequestRefresh();
}
