/*
 * Lets a toolbar take finished items, draws its frame, finds the place for a button's hint and
 * supplies the spacers between items. The toolbar asks each spacer for its sizes and shares out
 * its length by them.
 */
#include "ui/widgets/Toolbar.h"

#include "app/core/Messages.h"
#include "settings/Settings.h"

namespace
{
// Toolbars take their items from a factory only.
class OneItemFactory : public juce::ToolbarItemFactory
{
public:
    // Serves the call of addItem only; the item keeps the ID it was constructed with.
    static constexpr int id = 1;

    explicit OneItemFactory (std::unique_ptr<juce::ToolbarItemComponent> item) : item (std::move (item)) {}

    void getAllToolbarItemIds (juce::Array<int>& ids) override { ids.add (id); }
    void getDefaultItemSet (juce::Array<int>&) override {}
    // Passes ownership to the toolbar. A second call would return null.
    juce::ToolbarItemComponent* createItem (int) override { return item.release(); }

private:
    std::unique_ptr<juce::ToolbarItemComponent> item;
};
}

void MyToolbar::AppendItem (std::unique_ptr<juce::ToolbarItemComponent> item)
{
    // May be local, since addItem fetches the item at once and does not keep the factory.
    OneItemFactory factory (std::move (item));
    addItem (factory, OneItemFactory::id);
}

void MyToolbar::paint (juce::Graphics& g)
{
    const auto& settings = Settings();
    drawFrame (g, frameStyle, getLocalBounds(), juce::Colour (settings.uiColorOutline),
               findColour (juce::Toolbar::backgroundColourId), settings.uiOutlineRadius);
}

// The point is relative to the form. In a form 800 wide, a button 30 wide at 740 has its middle at
// 755, beyond 800 - 150, so the hint goes left of it, at x = 740. Without a button or form, side
// stays untouched.
juce::Point<int> MyToolbar::GetBubblePosition (const juce::Component* button, int& side)
{
    constexpr int bubbleSpace = 150;
    auto* ui = Messages().userInterface.load();
    const auto* form = ui != nullptr ? ui->GetForm() : nullptr;
    if (button == nullptr || form == nullptr)
        return {};

    const auto place = button->getScreenPosition() - form->getScreenPosition();
    const int half = button->getWidth() / 2;
    const int x = place.x + half, y = place.y + button->getHeight() / 2;
    const bool onLeft = x > form->getWidth() - bubbleSpace;
    side = onLeft ? juce::BubbleComponent::left : juce::BubbleComponent::right;
    return {onLeft ? x - half : x + half, y};
}

MyToolbar::Spacer::Spacer (int itemId, float factor, bool drawBar)
    : juce::ToolbarItemComponent (itemId, {}, false), factor (factor), drawBar (drawBar)
{
    setWantsKeyboardFocus (false);
}

void MyToolbar::Spacer::paint (juce::Graphics& g)
{
    if (! drawBar)
        return;
    const auto w = float (getWidth()), h = float (getHeight());
    g.setColour (findColour (juce::Toolbar::separatorColourId, true));
    if (isToolbarVertical())
        g.drawLine (0.1f * w, h / 2, 0.9f * w, h / 2);
    else
        g.drawLine (w / 2, 0.1f * h, w / 2, 0.9f * h);
}

bool MyToolbar::Spacer::getToolbarItemSizes (int toolbarThickness, bool, int& preferred, int& minimum, int& maximum)
{
    constexpr int smallest = 4, unlimited = 32768;
    // A factor of 0 or less makes a flexible spacer that can take up spare length.
    if (factor <= 0)
    {
        preferred = 2 * toolbarThickness;
        minimum = smallest;
        maximum = unlimited;
        return true;
    }
    preferred = maximum = juce::roundToInt (float (toolbarThickness) * factor);
    // At thickness 32 and factor 0.5 a bar is fixed at 16, while a gap may shrink to 4. jmin keeps
    // the minimum from exceeding a maximum below 4.
    minimum = drawBar ? maximum : juce::jmin (smallest, maximum);
    return true;
}
