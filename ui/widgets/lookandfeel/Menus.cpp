/*
 * Places, measures and paints popup menus and the menu bar. Colours and sizes are read from the
 * settings at each call, so a change shows at the next paint or measurement. One setting,
 * uiMenuSize, governs the row height, the menu font and the height of the bar, and the font of the
 * bar follows from its height.
 */
#include "app/core/Messages.h"
#include "settings/Settings.h"
#include "ui/widgets/LookAndFeel.h"

// ---- Popup menus ----

// A menu that opens upwards stays off the menu bar, which would take the click for itself.
void MyLookAndFeel::preparePopupMenuWindow (juce::Component& menu)
{
    // The pointer is atomic and loaded once, so the test and the uses below see the same value.
    auto* ui = Messages().userInterface.load();
    if (ui != nullptr)
        ui->WindowOpens (menu);
    auto* window = ui != nullptr && ui->GetForm() != nullptr ? ui->GetForm()->getTopLevelComponent() : nullptr;
    // Without a main window that is a MenuTitleBar there is no bar to keep clear of, and the menu
    // stays where the toolkit put it.
    const auto* title = dynamic_cast<MenuTitleBar*> (window);
    if (title == nullptr)
        return;
    // Both rectangles must be in screen coordinates to be compared. The menu is a window of its
    // own and already has them; the bar has to be converted.
    const auto bar = window->localAreaToGlobal (title->GetMenuBarBounds());
    const auto below = menu.getBounds().withY (bar.getBottom());
    // The menu moves only if it covers the bar and fits below it. With the bar ending at 50, a
    // menu 300 high would end at 350; if the monitor area ends at 340, it stays put.
    if (menu.getBounds().intersects (bar) && below.getBottom() <= menu.getParentMonitorArea().getBottom())
        menu.setTopLeftPosition (below.getPosition());
}

void MyLookAndFeel::drawPopupMenuBackground (juce::Graphics& g, int width, int height)
{
    g.fillAll (juce::Colour (Settings().uiMenuColorBack));
    g.setColour (juce::Colour (Settings().uiColorOutline));
    g.drawRect (0, 0, width, height);
}

void MyLookAndFeel::drawPopupMenuItem (juce::Graphics& g, const juce::Rectangle<int>& area, bool separator, bool active,
                                       bool highlighted, bool ticked, bool hasSubMenu, const juce::String& text,
                                       const juce::String& shortcut, const juce::Drawable* icon, const juce::Colour*)
{
    // Replaces the colour the toolkit passes for the item, so a text colour set on a single item
    // has no effect.
    const juce::Colour colour (Settings().uiMenuColorText);
    juce::LookAndFeel_V2::drawPopupMenuItem (g, area, separator, active, highlighted, ticked, hasSubMenu, text, shortcut, icon,
                                             &colour);
}

juce::Font MyLookAndFeel::getPopupMenuFont()
{
    // A row of 28 gives a font of 20.
    return makeFont (float (Settings().uiMenuSize) / 1.4f);
}

void MyLookAndFeel::getIdealPopupMenuItemSize (const juce::String& text, bool separator, int, int& width, int& height)
{
    const int size = Settings().uiMenuSize;
    // Two row heights are added for what stands beside the text, such as the tick and the submenu
    // arrow: at a size of 28, text 100 wide makes the item 156 wide.
    width = separator ? 50 : getPopupMenuFont().getStringWidth (text) + 2 * size;
    height = separator ? 10 : size;
}

// ---- Menu bar ----

juce::Font MyLookAndFeel::getMenuBarFont (juce::MenuBarComponent& bar, int, const juce::String&)
{
    return makeMenuBarFont (0.75f * float (bar.getHeight()));
}

int MyLookAndFeel::getDefaultMenuBarHeight()
{
    // At a menu size of 28 the bar is 26 high, and getMenuBarFont makes its text 19.5.
    return Settings().uiMenuSize - 2;
}

void MyLookAndFeel::drawMenuBarItem (juce::Graphics& g, int width, int height, int index, const juce::String& text,
                                     bool mouseOver, bool open, bool, juce::MenuBarComponent& bar)
{
    // Items are told apart by opacity alone, as no background is painted. A disabled bar comes
    // first, so the mouse doesn't brighten its items.
    const float alpha = ! bar.isEnabled() ? 0.5f : (open || mouseOver ? 1.0f : 0.8f);
    g.setColour (juce::Colour (Settings().uiMenuColorTitleText).withMultipliedAlpha (alpha));
    g.setFont (getMenuBarFont (bar, index, text));
    g.drawText (text, 0, 1, width, height, juce::Justification::centred, false);
}
