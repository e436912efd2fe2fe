/*
 * Computes where two parts and the bar between them go, in either orientation. Start, Size and
 * Strip hide the axis, so the rest is written once for both. Layout turns the stored position into
 * bounds, and DragTo turns a bar location back into a position; the bar component links them by
 * calling DragTo and then the parent's resized, which is expected to call Layout again.
 */
#include "ui/mainwindow/PanelManager.h"

namespace
{
void place (juce::Component* component, juce::Rectangle<int> bounds)
{
    if (component != nullptr)
        component->setBounds (bounds);
}
}

void PanelManager::Init (int newOrientation)
{
    orientation = newOrientation;
    // Clears the geometry only; components, minimums and visibility stay as they were set.
    area = barBounds = first.bounds = second.bounds = {};
}

void PanelManager::SetFirst (juce::Component* component, int minimum)
{
    first.component = component;
    first.minimum = minimum;
}

void PanelManager::SetSecond (juce::Component* component, int minimum)
{
    second.component = component;
    second.minimum = minimum;
}

void PanelManager::SetBar (juce::Component* newBar, int thickness, int newPosition, int newMode)
{
    bar = newBar;
    barSize = thickness;
    position = newPosition;
    mode = newMode;
}

void PanelManager::SetVisible (Part& part, bool visible)
{
    part.visible = visible;
    if (part.component != nullptr)
        part.component->setVisible (visible);
    // A bar makes sense only between two visible parts, so it is decided anew whenever either
    // changes.
    if (bar != nullptr)
        bar->setVisible (first.visible && second.visible);
}

juce::Rectangle<int> PanelManager::Strip (int start, int size) const
{
    // Replaces one axis and keeps the other from the area: in 800 by 600, side by side, a start of
    // 200 and size of 6 give a strip 6 wide and 600 high.
    return orientation == 0 ? area.withX (start).withWidth (size) : area.withY (start).withHeight (size);
}

int PanelManager::GetEffectivePosition() const
{
    const int total = Size (area);
    // With a total of 800 and minimums of 100 and 150, a position of 700 becomes 650 and one of 50
    // becomes 100. With a total of only 200 the limit is 50, below the first minimum, so the area
    // is halved.
    const int size = std::min (std::max (position, first.minimum), total - second.minimum);
    return size < first.minimum ? total / 2 : size;
}

void PanelManager::Layout (juce::Rectangle<int> newArea)
{
    area = newArea;
    if (! first.visible || ! second.visible)
    {
        // A lone part gets the whole area. The stored bounds keep the values of the last divided
        // layout.
        if (IsAnyVisible())
            place (first.visible ? first.component : second.component, area);
        return;
    }

    const int size = GetEffectivePosition(), end = Start (area) + Size (area);
    // For SecondSize the first part gets what is left: 800 wide, size 200 and bar 6 make it 594,
    // the bar ends at 600 and the second part has its 200.
    if (mode != KeepFirst)
        first.bounds = Strip (Start (area), mode == FirstSize ? size : Size (area) - size - barSize);
    barBounds = Strip (Start (first.bounds) + Size (first.bounds), barSize);
    const int barEnd = Start (barBounds) + barSize;
    // Keeps the second part inside the area, with no negative size, when the bar reaches past the
    // end.
    second.bounds = Strip (std::min (barEnd, end), std::max (0, end - barEnd));

    place (first.component, first.bounds);
    place (bar, barBounds);
    place (second.component, second.bounds);
}

void PanelManager::DragTo (int barStart)
{
    if (mode == FirstSize)
        position = barStart - (first.component != nullptr ? Start (first.component->getBounds()) : 0);
    else if (mode == SecondSize)
        position = Start (area) + Size (area) - (barStart + barSize);
    else
        position = barStart;
}

PanelManagerBar::PanelManagerBar (PanelManager& owner) : manager (owner), orientation (owner.GetOrientation())
{
    setRepaintsOnMouseActivity (true);
    setMouseCursor (orientation == 0 ? juce::MouseCursor::LeftRightResizeCursor : juce::MouseCursor::UpDownResizeCursor);
}

void PanelManagerBar::paint (juce::Graphics& g)
{
    getLookAndFeel().drawStretchableLayoutResizerBar (g, getWidth(), getHeight(), orientation == 0, isMouseOver(),
                                                      isMouseButtonDown());
}

void PanelManagerBar::mouseDrag (const juce::MouseEvent& event)
{
    // Adds the whole distance to the start noted on mouse down, so limits applied on the way don't
    // add up to an offset between mouse and bar.
    manager.DragTo (dragStart + (orientation == 0 ? event.getDistanceFromDragStartX() : event.getDistanceFromDragStartY()));
    if (auto* parent = getParentComponent())
        parent->resized();
}
