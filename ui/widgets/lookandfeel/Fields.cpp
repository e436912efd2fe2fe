/*
 * Paints the fields of a window: text editors, combo boxes, labels, table headers and progress
 * bars. Most colours are looked up while painting through findColour on the control, so a colour
 * set on one control wins over the scheme; the progress bar takes its colours straight from the
 * settings. Fonts mostly follow the height of the control and come from makeFont and makeFontBold.
 */
#include "settings/Settings.h"
#include "ui/widgets/LookAndFeel.h"

// ---- Text editors ----

void MyLookAndFeel::fillTextEditorBackground (juce::Graphics& g, int, int, juce::TextEditor& editor)
{
    g.fillAll (editor.findColour (juce::TextEditor::backgroundColourId));
}

void MyLookAndFeel::drawTextEditorOutline (juce::Graphics& g, int width, int height, juce::TextEditor& editor)
{
    // An editor that can't be typed into keeps the thin outline even when it has the focus. The
    // argument true also counts focus held by a child of the editor.
    const bool focused = editor.isEnabled() && ! editor.isReadOnly() && editor.hasKeyboardFocus (true);
    g.setColour (editor.findColour (focused ? juce::TextEditor::focusedOutlineColourId : juce::TextEditor::outlineColourId));
    // drawRect grows inwards, so the thicker line stays within the bounds and takes its second
    // pixel from the inside.
    g.drawRect (0, 0, width, height, focused ? 2 : 1);
}

juce::CaretComponent* MyLookAndFeel::createCaretComponent (juce::Component* keyFocusOwner)
{
    // The text editor that asks for the caret takes ownership of it.
    return new juce::CaretComponent (keyFocusOwner);
}

// ---- Combo boxes and labels ----

juce::Font MyLookAndFeel::getComboBoxFont (juce::ComboBox& box)
{
    // The text takes 85% of the box up to a limit of 15: a box 16 high gets 13.6, while one 24
    // high would get 20.4 and is held at 15.
    return makeFont (juce::jmin (0.85f * float (box.getHeight()), 15.0f));
}

juce::Font MyLookAndFeel::getLabelFont (juce::Label& label)
{
    return label.getFont();
}

// ---- Table headers ----

void MyLookAndFeel::drawTableHeaderBackground (juce::Graphics& g, juce::TableHeaderComponent& header)
{
    // The bottom row is cut off before the background is filled, so the fill can't cover the line:
    // with a height of 24 the line is row 23 and the background rows 0 to 22.
    auto area = header.getLocalBounds();
    g.setColour (header.findColour (juce::TableHeaderComponent::outlineColourId));
    g.fillRect (area.removeFromBottom (1));
    g.setColour (header.findColour (juce::TableHeaderComponent::backgroundColourId));
    g.fillRect (area);
    g.setColour (header.findColour (juce::TableHeaderComponent::outlineColourId));
    // With true only visible columns are counted, and getColumnPosition takes an index among
    // those. The divider is the last pixel column of each one.
    for (int i = header.getNumColumns (true); --i >= 0;)
        g.fillRect (header.getColumnPosition (i).removeFromRight (1));
}

void MyLookAndFeel::drawTableHeaderColumn (juce::Graphics& g, juce::TableHeaderComponent& header, const juce::String& name, int,
                                           int width, int height, bool mouseOver, bool mouseDown, int flags)
{
    const auto highlight = header.findColour (juce::TableHeaderComponent::highlightColourId);
    if (mouseDown)
        g.fillAll (highlight);
    else if (mouseOver)
        g.fillAll (highlight.withMultipliedAlpha (0.625f));

    // Leaves 4 pixels free on both sides, so a column of 100 gives 92 for the text. The lower
    // limit of 0 matters for columns narrower than 8.
    juce::Rectangle<int> area (4, 0, juce::jmax (width - 8, 0), juce::jmax (height, 0));
    if ((flags & (juce::TableHeaderComponent::sortedForwards | juce::TableHeaderComponent::sortedBackwards)) != 0)
    {
        juce::Path arrow;
        // y grows downwards, so the tip at -0.8 makes the arrow point up for a forward sort and
        // 0.8 makes it point down.
        arrow.addTriangle (0, 0, 0.5f, (flags & juce::TableHeaderComponent::sortedForwards) != 0 ? -0.8f : 0.8f, 1.0f, 0);
        g.setColour (juce::Colour (0x99000000));
        // Taking the arrow's strip off the area also shortens the room for the name, so the two
        // don't overlap. At a height of 24 the strip is 12 wide and the arrow 8.
        g.fillPath (arrow, arrow.getTransformToScaleToFit (area.removeFromRight (height / 2).reduced (2).toFloat(), true));
    }

    g.setColour (header.findColour (juce::TableHeaderComponent::textColourId));
    g.setFont (makeFontBold (float (juce::jmax (5, height - 2))));
    g.drawFittedText (name, area, juce::Justification::centredLeft, 1);
}

// ---- Progress bar ----

// The whole width is for work of unknown length: stripes that move.
void MyLookAndFeel::drawProgressBar (juce::Graphics& g, juce::ProgressBar&, int width, int height, double progress,
                                     const juce::String& text)
{
    // Written as a negation so that NaN is caught along with zero and negative values. In these
    // cases the text isn't drawn either.
    if (! (progress > 0) || width < 3 || height < 3)
        return;
    const juce::Colour bar = juce::Colour (Settings().uiColorBack).contrasting (0.4f);
    const auto w = float (width), h = float (height);
    const auto drawLozenge = [&] (juce::Graphics& target, float length)
    { drawGlassLozenge (target, 1.0f, 1.0f, length, h - 2, bar, 0.5f, 0.0f, true, true, true, true); };

    // The bar keeps one pixel free all round: at a width of 202 and a progress of 0.25 it is 50 of
    // 200 pixels long.
    if (progress < 1)
        drawLozenge (g, juce::jlimit (0.0f, w - 2, float (progress) * (w - 2)));
    else
    {
        juce::Path stripes;
        // The pattern repeats every 2 * height pixels and the offset wraps at the same distance,
        // so the movement has no jump there. It shifts left by one pixel every 15 ms: at a height
        // of 20, 40 pixels in 600 ms. The loop runs past the right edge because the stripes slant
        // to the left at the bottom.
        for (float x = -float (juce::Time::getMillisecondCounter() / 15 % uint32_t (2 * height)); x < w + 2 * h; x += 2 * h)
            stripes.addQuadrilateral (x, 0, x + h, 0, x, h, x - h, h);

        // The full bar is painted off screen and then used as the fill of the stripes, so they
        // carry its shading.
        juce::Image lozenge (juce::Image::ARGB, width, height, true);
        {
            // This Graphics ends with its block, before the image is read as a fill.
            juce::Graphics target (lozenge);
            drawLozenge (target, w - 2);
        }
        g.setTiledImageFill (lozenge, 0, 0, 0.85f);
        g.fillPath (stripes);
    }

    if (text.isNotEmpty())
    {
        g.setColour (juce::Colour (Settings().uiColorText));
        // A bar 30 high gets bold text of 18, one 20 high plain text of 10.
        g.setFont (height > 26 ? makeFontBold (0.6f * h) : makeFont (0.5f * h));
        g.drawText (text, 0, 0, width, height, juce::Justification::centred, false);
    }
}
