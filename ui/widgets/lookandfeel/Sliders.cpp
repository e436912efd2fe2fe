/*
 * Draws scroll bars and linear sliders and lays out a slider with its text box. getSliderLayout
 * divides the space and createSliderTextBox makes the label for it; drawLinearSlider then paints a
 * bar itself or hands over to the track and the thumb. Tracks and scroll thumbs share one pill
 * shape. Bars are the special case throughout: their text box covers the whole slider, so its
 * backgrounds must let the bar show through.
 */
#include "settings/Settings.h"
#include "ui/widgets/LookAndFeel.h"
#include "ui/widgets/NumberLabel.h"

namespace
{
juce::Path makePill (juce::Rectangle<float> area, bool vertical)
{
    juce::Path pill;
    // The corner radius is half the thickness, which makes the ends half circles: a vertical pill
    // 8 wide gets a radius of 4.
    pill.addRoundedRectangle (area, (vertical ? area.getWidth() : area.getHeight()) / 2);
    return pill;
}

void drawShinyBar (juce::Graphics& g, juce::Colour base, juce::Rectangle<float> area, float line)
{
    // An area hardly larger than its own outline is left out, since no filling would show inside.
    if (area.getWidth() <= 1.1f * line || area.getHeight() <= 1.1f * line)
        return;
    juce::ColourGradient gradient (base, 0, area.getY(), base.overlaidWith (juce::Colour (0x070000ff)), 0, area.getBottom(),
                                   false);
    gradient.addColour (0.5, base.overlaidWith (juce::Colour (0x33ffffff)));
    // The jump from the light tint at 0.5 to the dark one at 0.51 makes the sharp edge that looks
    // like a reflection.
    gradient.addColour (0.51, base.overlaidWith (juce::Colour (0x110000ff)));
    g.setGradientFill (gradient);
    g.fillRect (area);
    juce::Path outline;
    outline.addRectangle (area);
    g.setColour (juce::Colour (0x80000000));
    // A stroke is centred on its path, so half the line falls outside the area. drawLinearSlider
    // therefore shrinks the area by a pixel first.
    g.strokePath (outline, juce::PathStrokeType (line));
}

juce::Colour knobColour (const juce::Slider& slider)
{
    const bool enabled = slider.isEnabled();
    const auto colour = slider.findColour (juce::Slider::thumbColourId)
                            .withMultipliedSaturation (enabled && slider.hasKeyboardFocus (false) ? 1.3f : 0.9f)
                            .contrasting (0.2f);
    if (enabled && slider.isMouseButtonDown())
        return colour.contrasting (0.2f);
    return enabled && slider.isMouseOverOrDragging() ? colour.contrasting (0.1f) : colour;
}
}

// ---- Scroll bars ----

int MyLookAndFeel::getMinimumScrollbarThumbSize (juce::ScrollBar& bar)
{
    // The smaller side is the thickness of the bar, whichever way it runs. A bar of 12 by 300 gets
    // a thumb at least 24 long.
    return 2 * juce::jmin (bar.getWidth(), bar.getHeight());
}

void MyLookAndFeel::drawScrollbar (juce::Graphics& g, juce::ScrollBar& bar, int x, int y, int width, int height, bool vertical,
                                   int thumbStart, int thumbSize, bool mouseOver, bool mouseDown)
{
    if (thumbSize <= 0)
        return;
    // thumbStart and thumbSize run along the bar; the other two values come from its own area.
    const auto thumb = vertical ? juce::Rectangle<int> (x, thumbStart, width, thumbSize)
                                : juce::Rectangle<int> (thumbStart, y, thumbSize, height);
    // A quarter of the thickness is taken off on all sides: a bar 12 wide shows a pill 6 wide, and
    // its ends are also drawn in by 3.
    const auto pill = makePill (thumb.toFloat().reduced (0.25f * float (vertical ? width : height)), vertical);

    const bool active = mouseOver || mouseDown;
    // The product is capped at full opacity, so doubling shows only on a translucent thumb colour.
    // The outline changes too, which marks the active state for opaque colours.
    g.setColour (bar.findColour (juce::ScrollBar::thumbColourId).withMultipliedAlpha (active ? 2.0f : 1.0f));
    g.fillPath (pill);
    const auto track = bar.findColour (juce::ScrollBar::trackColourId);
    g.setColour (active ? track.contrasting (0.2f) : track);
    g.strokePath (pill, juce::PathStrokeType (1.0f));
}

// ---- Sliders of the toolkit ----

void MyLookAndFeel::drawLinearSlider (juce::Graphics& g, int x, int y, int width, int height, float position, float minPosition,
                                      float maxPosition, juce::Slider::SliderStyle style, juce::Slider& slider)
{
    if (! slider.isBar())
    {
        // The track comes first so that the knob lies on top of it.
        drawLinearSliderBackground (g, x, y, width, height, position, minPosition, maxPosition, style, slider);
        drawLinearSliderThumb (g, x, y, width, height, position, minPosition, maxPosition, style, slider);
        return;
    }

    const bool enabled = slider.isEnabled();
    const auto fill =
        slider.findColour (juce::Slider::thumbColourId).withAlpha (enabled && slider.isMouseOverOrDragging() ? 0.9f : 0.75f);
    g.setColour (juce::Colour (Settings().uiColorOutline));
    g.drawHorizontalLine (y + height - 1, float (x + 2), float (x + width - 2));

    const auto area = juce::Rectangle<int> (x, y, width, height).toFloat();
    // A horizontal bar is filled from the left edge to the position, a vertical one from the
    // position down to the bottom. With x at 0 and a position of 50, the filled part spans 0 to
    // 50.
    const auto filled = style == juce::Slider::LinearBar ? area.withRight (position) : area.withTop (position);
    // The shrinking takes 2 pixels from each dimension, so anything smaller would leave nothing to
    // draw.
    if (filled.getWidth() > 2 && filled.getHeight() > 2)
        drawShinyBar (g, fill, filled.reduced (1.0f), enabled ? 0.9f : 0.3f);
    // With a text box the label covers the whole bar and draws the outline in the same colour;
    // this stands in for it when there is none.
    if (slider.getTextBoxPosition() == juce::Slider::NoTextBox)
    {
        g.setColour (slider.findColour (juce::Slider::textBoxOutlineColourId));
        g.drawRect (slider.getLocalBounds());
    }
}

void MyLookAndFeel::drawLinearSliderBackground (juce::Graphics& g, int x, int y, int width, int height, float, float, float,
                                                juce::Slider::SliderStyle, juce::Slider& slider)
{
    const bool vertical = slider.isVertical();
    // A slider 20 high gets a track 10 thick, as a quarter of 20 comes off above and below.
    const auto track = makePill (
        juce::Rectangle<int> (x, y, width, height).toFloat().reduced (0.25f * float (vertical ? width : height)), vertical);
    g.setColour (slider.findColour (juce::Slider::backgroundColourId));
    g.fillPath (track);
    g.setColour (slider.findColour (juce::Slider::trackColourId));
    g.strokePath (track, juce::PathStrokeType (1.0f));
}

// A single knob stays within the track at both ends; the pointers of sliders with two or three values are at their true places.
void MyLookAndFeel::drawLinearSliderThumb (juce::Graphics& g, int x, int y, int width, int height, float position,
                                           float minPosition, float maxPosition, juce::Slider::SliderStyle style,
                                           juce::Slider& slider)
{
    const auto area = juce::Rectangle<int> (x, y, width, height).toFloat();
    // getSliderThumbRadius adds 2 pixels to the radius that is drawn, and they are taken off again
    // here.
    const auto radius = float (getSliderThumbRadius (slider) - 2);
    const auto colour = knobColour (slider);
    const float line = slider.isEnabled() ? 0.8f : 0.3f;
    const auto drawKnob = [&] (float centreX, float centreY)
    { juce::LookAndFeel_V2::drawGlassSphere (g, centreX - radius, centreY - radius, 2 * radius, colour, line); };
    const auto drawPointer = [&] (float left, float top, int direction)
    { juce::LookAndFeel_V2::drawGlassPointer (g, left, top, 2 * radius, colour, line, direction); };

    switch (style)
    {
        case juce::Slider::LinearHorizontal:
            // Squeezes the full travel into the track less one radius at each end. For a width of
            // 200 and a radius of 7, position 0 is drawn at 7, 100 stays at 100 and 200 is drawn
            // at 193.
            drawKnob (area.getX() + radius + (position - area.getX()) * (area.getWidth() - 2 * radius) / area.getWidth(),
                      area.getCentreY());
            break;
        case juce::Slider::LinearVertical:
            drawKnob (area.getCentreX(),
                      area.getY() + radius + (position - area.getY()) * (area.getHeight() - 2 * radius) / area.getHeight());
            break;
        // The middle knob isn't squeezed, so that it stays in line with the two pointers beside
        // it.
        case juce::Slider::ThreeValueHorizontal: drawKnob (position, area.getCentreY()); break;
        case juce::Slider::ThreeValueVertical: drawKnob (area.getCentreX(), position); break;
        default: break;
    }

    if (style == juce::Slider::TwoValueVertical || style == juce::Slider::ThreeValueVertical)
    {
        const float size = juce::jmin (radius, 0.4f * area.getWidth());
        // The lower value has its pointer left of the centre and the upper one right of it, with
        // the tips facing each other. The limits hold them inside a narrow slider: at a width of
        // 20 and a radius of 7, the left one would start at -4 and is put at 0, the right one
        // moves from 10 to 6.
        drawPointer (juce::jmax (0.0f, area.getCentreX() - 2 * radius), minPosition - radius, 1);
        drawPointer (juce::jmin (area.getRight() - 2 * radius, area.getCentreX()), maxPosition - size, 3);
    }
    else if (style == juce::Slider::TwoValueHorizontal || style == juce::Slider::ThreeValueHorizontal)
    {
        const float size = juce::jmin (radius, 0.4f * area.getHeight());
        // The same turned by a quarter: the lower value is marked from above, the upper one from
        // below.
        drawPointer (minPosition - size, juce::jmax (0.0f, area.getCentreY() - 2 * radius), 2);
        drawPointer (maxPosition - radius, juce::jmin (area.getBottom() - 2 * radius, area.getCentreY()), 4);
    }
}

int MyLookAndFeel::getSliderThumbRadius (juce::Slider& slider)
{
    // The drawn radius is at most 7 and shrinks with the slider: one 20 high and 100 wide returns
    // 9, one 10 high returns 7. Code that draws must subtract the extra 2, as
    // drawLinearSliderThumb does.
    return juce::jmin (7, slider.getHeight() / 2, slider.getWidth() / 2) + 2;
}

juce::Font MyLookAndFeel::getSliderPopupFont (juce::Slider&)
{
    return makeFontBold (15.0f);
}

juce::Label* MyLookAndFeel::createSliderTextBox (juce::Slider& slider)
{
    // The slider that asks for the box takes ownership of it.
    auto* label = new NumberLabel();
    label->setJustificationType (juce::Justification::centred);
    // Matters on devices with an on-screen keyboard, which then offers digits and a decimal point.
    label->setKeyboardType (juce::TextInputTarget::decimalKeyboard);

    const auto none = juce::Colours::transparentBlack;
    // These come from the look and feel, not from the slider, so text box colours set on a single
    // slider aren't picked up here. They are copied into the label, so a later scheme reaches it
    // only when the box is made again.
    const auto text = findColour (juce::Slider::textBoxTextColourId);
    const auto back = findColour (juce::Slider::textBoxBackgroundColourId);
    const auto outline = findColour (juce::Slider::textBoxOutlineColourId);
    // While a value is typed into a bar, the editor lets 30% of the bar through; beside other
    // sliders it is opaque.
    const auto editorBack = back.withAlpha (slider.isBar() ? 0.7f : 1.0f);
    label->setColour (juce::Label::textColourId, text);
    label->setColour (juce::Label::backgroundColourId, slider.isBar() ? none : back);
    label->setColour (juce::Label::outlineColourId, outline);
    label->setColour (juce::Label::textWhenEditingColourId, text);
    label->setColour (juce::Label::backgroundWhenEditingColourId, slider.isBar() ? none : back);
    label->setColour (juce::Label::outlineWhenEditingColourId, outline.contrasting (0.15f));
    label->setColour (juce::TextEditor::textColourId, text);
    label->setColour (juce::TextEditor::backgroundColourId, editorBack);
    // The label already draws an outline while editing, so the editor inside it draws none, with
    // or without focus; otherwise there would be two frames.
    label->setColour (juce::TextEditor::outlineColourId, none);
    label->setColour (juce::TextEditor::highlightedTextColourId, text);
    label->setColour (juce::TextEditor::highlightColourId, editorBack.contrasting (0.15f));
    label->setColour (juce::TextEditor::focusedOutlineColourId, none);
    return label;
}

juce::Slider::SliderLayout MyLookAndFeel::getSliderLayout (juce::Slider& slider)
{
    using Slider = juce::Slider;
    const auto place = slider.getTextBoxPosition();
    const auto all = slider.getLocalBounds();
    const bool beside = place == Slider::TextBoxLeft || place == Slider::TextBoxRight;

    Slider::SliderLayout layout;
    // Starts with the whole slider; a text box then cuts its strip off. Unlike a layout that
    // indents for the knob, the ends are left alone here, because drawLinearSliderThumb keeps a
    // single knob inside the track.
    layout.sliderBounds = all;
    if (place != Slider::NoTextBox)
    {
        // A box at the side leaves the slider at least 30 pixels of width, one above or below at
        // least 15 of height. In a slider 100 wide a box of 80 is cut to 70; at a width of 20 the
        // result would be -10, so it is held at 0.
        const int width = juce::jmax (0, juce::jmin (slider.getTextBoxWidth(), all.getWidth() - (beside ? 30 : 0)));
        const int height = juce::jmax (0, juce::jmin (slider.getTextBoxHeight(), all.getHeight() - (beside ? 0 : 15)));
        // Removing the strip shrinks sliderBounds in the same step, so box and slider can't
        // overlap unless it is a bar. The strip has the full height or width and the box is then
        // centred in it: in a slider of 200 by 40, a box of 60 by 20 on the left lies at y 10, and
        // the slider keeps the 140 pixels from x 60.
        auto& box = layout.textBoxBounds;
        if (slider.isBar())
            box = all;
        else if (beside)
            box = (place == Slider::TextBoxLeft ? layout.sliderBounds.removeFromLeft (width)
                                                : layout.sliderBounds.removeFromRight (width))
                      .withSizeKeepingCentre (width, height);
        else
            box = (place == Slider::TextBoxAbove ? layout.sliderBounds.removeFromTop (height)
                                                 : layout.sliderBounds.removeFromBottom (height))
                      .withSizeKeepingCentre (width, height);
    }
    // A bar keeps a pixel free on each side for the outline around it, while its text box still
    // covers the full bounds.
    if (slider.isBar())
        layout.sliderBounds.reduce (1, 1);
    return layout;
}
