/*
 * Paints text buttons, toggles, tick boxes, picture buttons and the items of toolbars. Text
 * buttons and toggles take their colours from the component, picture buttons and toolbar items
 * mostly from the settings. Small helpers turn hovered, pressed and disabled into shades and line
 * widths, and others draw the sphere, the tick and the focus frame that several methods share. The
 * methods that measure a button use the same font sizes as those that draw it, so the two must be
 * changed together. Nothing is kept between calls: state is read afresh at each paint.
 */
#include "app/commands/CommandIds.h"
#include "app/core/Globals.h"
#include "motion/engine/MachineState.h"
#include "settings/Settings.h"
#include "ui/widgets/Drawing.h"
#include "ui/widgets/LookAndFeel.h"

namespace
{
constexpr float toolbarMarkRadius = 3.0f;
constexpr float toolbarMarkLine = 2.0f;

juce::Colour contrastingByState (juce::Colour colour, bool mouseOver, bool down)
{
    // Pressed comes first, because the mouse is usually over a pressed button as well. Contrasting
    // darkens light colours and lightens dark ones, so the change shows on both.
    if (down)
        return colour.contrasting (0.2f);
    return mouseOver ? colour.contrasting (0.1f) : colour;
}

float outlineByState (bool enabled, bool mouseOver, bool down)
{
    if (! enabled)
        return 0.3f;
    return mouseOver || down ? 1.1f : 0.5f;
}

// The toolkit's glass sphere, but one that can be faded.
void drawSphere (juce::Graphics& g, juce::Rectangle<float> area, juce::Colour colour, float outline, bool faded)
{
    // The width serves as the diameter, so the area has to be square.
    const float x = area.getX(), y = area.getY(), d = area.getWidth();
    if (d <= outline)
        return;
    const auto white = juce::Colours::white;
    const auto black = juce::Colours::black;

    // Top and bottom get white with a 30 percent tint, and the full colour lies at 0.4 of the
    // height, which makes the ball look lit from within. Fading changes these two ends.
    const auto edge = white.overlaidWith (colour.withMultipliedAlpha (0.3f)).withMultipliedAlpha (faded ? 0.5f : 1.0f);
    juce::ColourGradient body (edge, 0, y, edge, 0, y + d, false);
    body.addColour (0.4, white.overlaidWith (colour));
    g.setGradientFill (body);
    g.fillEllipse (area);

    // The highlight has faded out at 0.3 of the diameter, while its ellipse reaches down to 0.45,
    // so no lower edge shows.
    g.setGradientFill ({white, 0, y + d * 0.06f, juce::Colours::transparentWhite, 0, y + d * 0.3f, false});
    g.fillEllipse (x + d * 0.2f, y + d * 0.05f, d * 0.6f, d * 0.4f);

    // Runs from the centre to the left edge, so its positions are parts of the radius. Up to 0.7
    // it is clear, then it darkens towards the rim; a thicker outline makes it darker, too.
    juce::ColourGradient rim (juce::Colours::transparentBlack, x + d / 2, y + d / 2,
                              black.withAlpha (0.5f * outline * colour.getFloatAlpha()), x, y + d / 2, true);
    rim.addColour (0.7, juce::Colours::transparentBlack);
    rim.addColour (0.8, black.withAlpha (0.1f * outline));
    g.setGradientFill (rim);
    g.fillEllipse (area);

    g.setColour (black.withAlpha (0.5f * colour.getFloatAlpha()));
    g.drawEllipse (area, outline);
}

juce::Path makeTick()
{
    // Drawn on a grid of 9 units, so callers scale it by their size / 9. At size 18 the tick
    // reaches from 3 to 12 across and from 0 to 12 down.
    juce::Path tick;
    tick.startNewSubPath (1.5f, 3.0f);
    tick.lineTo (3.0f, 6.0f);
    tick.lineTo (6.0f, 0.0f);
    return tick;
}

// Only the Tab key gives a button the focus, and its user must see where it is.
void drawFocus (juce::Graphics& g, const juce::Button& button, float radius)
{
    if (! button.isEnabled() || ! button.hasKeyboardFocus (false))
        return;
    g.setColour (button.findColour (juce::TextEditor::focusedOutlineColourId));
    // Moved in by 1, half the line's width, so that the line is not cut off at the button's edge.
    g.drawRoundedRectangle (button.getLocalBounds().toFloat().reduced (1.0f), radius, 2.0f);
}

// Sizes in a toggle button of that height.
struct ToggleSizes
{
    // The tick is computed from the font, so font must stay declared before it. A height of 16
    // gives 12 and 13.2; from 20 on it stays at 15 and 16.5.
    explicit ToggleSizes (int height) : font (juce::jmin (0.75f * float (height), 15.0f)), tick (1.1f * font) {}

    const float font, tick;
};
}

// ---- Text buttons ----

void MyLookAndFeel::drawButtonBackground (juce::Graphics& g, juce::Button& button, const juce::Colour& background, bool mouseOver,
                                          bool down)
{
    const auto base = contrastingByState (background.withMultipliedSaturation (button.hasKeyboardFocus (true) ? 1.3f : 0.9f)
                                              .withMultipliedAlpha (button.isEnabled() ? 0.9f : 0.5f),
                                          mouseOver, down);
    // One pixel less, together with the offset of 0.5 below, puts the thin outline on whole pixels
    // inside the button.
    const auto width = float (button.getWidth()) - 1.0f;
    const auto height = float (button.getHeight()) - 1.0f;
    if (width <= 0 || height <= 0)
        return;

    const bool left = button.isConnectedOnLeft(), right = button.isConnectedOnRight();
    const bool top = button.isConnectedOnTop(), bottom = button.isConnectedOnBottom();
    juce::Path outline;
    // A corner is round only if neither of its two sides touches a neighbour. A button joined on
    // its left has both left corners square, so a row looks like one piece.
    outline.addRoundedRectangle (0.5f, 0.5f, width, height, 4.0f, 4.0f, ! (left || top), ! (right || top), ! (left || bottom),
                                 ! (right || bottom));

    g.setGradientFill ({base.brighter (0.2f), 0, 0, base.darker (0.25f), 0, height, false});
    g.fillPath (outline);

    const float brightness = base.getBrightness();
    // Squaring the brightness keeps the light line off dark buttons: at brightness 0.5 it has a
    // quarter of the strength it has at 1.
    g.setColour (juce::Colours::white.withAlpha (0.4f * base.getFloatAlpha() * brightness * brightness));
    // Pushed down and squeezed, the light line stays within the dark one drawn next. With a height
    // of 20 it runs from about 1.4 to 19.8, the dark one from 0.5 to 20.5.
    g.strokePath (outline, juce::PathStrokeType (1.0f),
                  juce::AffineTransform::translation (0, 1.0f).scaled (1.0f, (height - 1.6f) / height));
    g.setColour (juce::Colours::black.withAlpha (0.4f * base.getFloatAlpha()));
    g.strokePath (outline, juce::PathStrokeType (1.0f));
    drawFocus (g, button, 4.0f);
}

juce::Font MyLookAndFeel::getTextButtonFont (juce::TextButton&, int buttonHeight)
{
    // Grows with the button up to a height of 25, where it reaches 15. Drawing and measuring both
    // ask here.
    return makeFont (juce::jmin (0.6f * float (buttonHeight), 15.0f));
}

void MyLookAndFeel::drawButtonText (juce::Graphics& g, juce::TextButton& button, bool, bool)
{
    const auto font = getTextButtonFont (button, button.getHeight());
    g.setFont (font);
    g.setColour (
        button.findColour (button.getToggleState() ? juce::TextButton::textColourOnId : juce::TextButton::textColourOffId)
            .withMultipliedAlpha (button.isEnabled() ? 1.0f : 0.5f));

    const int yIndent = juce::jmin (4, button.proportionOfHeight (0.3f));
    const int cornerSize = juce::jmin (button.getHeight(), button.getWidth()) / 2;
    const int fontHeight = juce::roundToInt (font.getHeight() * 0.6f);
    // A joined side needs less room, as it has no round corner. For a button of 80 by 24 it is 5
    // pixels against 8 on a free side, unless the font's limit is smaller.
    const auto indent = [&] (bool connected) { return juce::jmin (fontHeight, 2 + cornerSize / (connected ? 4 : 2)); };
    auto area = button.getLocalBounds().reduced (0, yIndent);
    const auto indented =
        area.withTrimmedLeft (indent (button.isConnectedOnLeft())).withTrimmedRight (indent (button.isConnectedOnRight()));
    // The sign on a narrow button needs all of it.
    if (button.getButtonText().length() > 1 || font.getStringWidth (button.getButtonText()) <= indented.getWidth())
        area = indented;
    if (area.getWidth() > 0)
        g.drawFittedText (button.getButtonText(), area, juce::Justification::centred, 2);
}

int MyLookAndFeel::getTextButtonWidthToFitText (juce::TextButton& button, int buttonHeight)
{
    // The height is added as the margin, half of it on either side of the text.
    return getTextButtonFont (button, buttonHeight).getStringWidth (button.getButtonText()) + buttonHeight;
}

// ---- Toggles ----

void MyLookAndFeel::drawToggleButton (juce::Graphics& g, juce::ToggleButton& button, bool mouseOver, bool down)
{
    const ToggleSizes sizes (button.getHeight());
    const bool enabled = button.isEnabled();
    const float top = (float (button.getHeight()) - sizes.tick) / 2;
    const float diameter = 0.7f * sizes.tick;
    // The sphere is smaller than the tick's square and is centred on its height, so the tick
    // stands out beyond it.
    drawSphere (g, {4.0f, top + (sizes.tick - diameter) / 2, diameter, diameter},
                button.findColour (juce::TextButton::buttonColourId), outlineByState (enabled, mouseOver, down), ! enabled);

    if (button.getToggleState())
    {
        g.setColour (enabled ? juce::Colours::black : juce::Colours::grey);
        g.strokePath (makeTick(), juce::PathStrokeType (1.8f),
                      juce::AffineTransform::scale (sizes.tick / 9.0f).translated (4.0f, top));
    }

    g.setColour (button.findColour (juce::ToggleButton::textColourId));
    g.setFont (makeFont (sizes.font));
    // Must follow setColour, which would set the opacity back to that of the new colour.
    if (! enabled)
        g.setOpacity (0.5f);
    // The 5 pixels here and the 2 on the right belong to the 9 in
    // changeToggleButtonWidthToFitText.
    const int textX = int (sizes.tick) + 5;
    g.drawFittedText (button.getButtonText(), textX, 0, button.getWidth() - textX - 2, button.getHeight(),
                      juce::Justification::centredLeft, 10);
    drawFocus (g, button, 3.0f);
}

void MyLookAndFeel::changeToggleButtonWidthToFitText (juce::ToggleButton& button)
{
    const ToggleSizes sizes (button.getHeight());
    // Leaves the text 2 or 3 pixels more than it needs, depending on how the tick's size rounds.
    // At a height of 16 the tick takes 13, so the text starts at 18 and has 2 to spare.
    button.setSize (makeFont (sizes.font).getStringWidth (button.getButtonText()) + juce::roundToInt (sizes.tick) + 9,
                    button.getHeight());
}

void MyLookAndFeel::drawTickBox (juce::Graphics& g, juce::Component& component, float x, float y, float w, float h, bool ticked,
                                 bool enabled, bool mouseOver, bool down)
{
    const float diameter = 0.7f * w;
    // This sphere has no fading of its own, so a disabled box gets half the alpha through its
    // colour.
    const auto colour = contrastingByState (component.findColour (juce::TextButton::buttonColourId)
                                                .withMultipliedAlpha (enabled ? 1.0f : 0.5f)
                                                .withMultipliedSaturation (1.3f),
                                            mouseOver, down);
    juce::LookAndFeel_V2::drawGlassSphere (g, x, y + (h - diameter) / 2, diameter, colour,
                                           outlineByState (enabled, mouseOver, down));

    if (ticked)
    {
        g.setColour (
            component.findColour (enabled ? juce::ToggleButton::tickColourId : juce::ToggleButton::tickDisabledColourId));
        // Width and height are scaled apart, so the tick fills a box that is not square.
        g.strokePath (makeTick(), juce::PathStrokeType (2.5f),
                      juce::AffineTransform::scale (w / 9.0f, h / 9.0f).translated (x, y));
    }
}

// ---- Buttons with a picture ----

void MyLookAndFeel::drawDrawableButton (juce::Graphics& g, juce::DrawableButton& button, bool mouseOver, bool down)
{
    // At rest there is nothing behind the picture. Hovering adds the frame, and pressing fills it
    // as well.
    if (! mouseOver && ! down)
        return;
    const juce::Colour text (Settings().uiColorText);
    const auto area = button.getLocalBounds().reduced (1).toFloat();
    if (down)
    {
        g.setColour (text.withAlpha (0.25f));
        g.fillRoundedRectangle (area, 3.0f);
    }
    g.setColour (text);
    g.drawRoundedRectangle (area, 3.0f, 2.0f);
}

void MyLookAndFeel::paintToolbarBackground (juce::Graphics& g, int width, int height, juce::Toolbar& toolbar)
{
    const auto& settings = Settings();
    drawRoundedBox (g, {width, height}, juce::Colour (settings.uiColorOutline),
                    toolbar.findColour (juce::Toolbar::backgroundColourId), settings.uiOutlineRadius, settings.uiOutlineThick);
}

void MyLookAndFeel::paintToolbarButtonBackground (juce::Graphics& g, int width, int height, bool mouseOver, bool mouseDown,
                                                  juce::ToolbarItemComponent& item)
{
    const auto& settings = Settings();
    // One side above 30 is enough. Small buttons get a narrow margin and, in place of a frame,
    // just a fill, since a line of 2 pixels would crowd the picture.
    const bool large = width > 30 || height > 30;
    const auto area = juce::Rectangle<int> (width, height).toFloat().reduced (large ? 4.0f : 1.5f);

    const auto fill = [&] (uint32_t argb, float alpha)
    {
        // This alpha replaces the one in the settings' colour, whereas the outline keeps that.
        g.setColour (juce::Colour (argb).withAlpha (alpha));
        g.fillRoundedRectangle (area, toolbarMarkRadius);
    };
    const auto outline = [&] (uint32_t argb)
    {
        g.setColour (juce::Colour (argb));
        g.drawRoundedRectangle (area, toolbarMarkRadius, toolbarMarkLine);
    };
    const auto mark = [&] (uint32_t argb)
    {
        fill (argb, 0.25f);
        if (large)
            outline (argb);
    };

    // The marks lie on top of each other in this order: toggled, then mouse, then alert. A button
    // that is down and pressed shows both colours.
    if (item.getToggleState())
        mark (settings.uiToolbarColorBtnActive);
    if (mouseDown)
        mark (settings.uiToolbarColorBtn);
    else if (mouseOver && large)
        outline (settings.uiToolbarColorBtn);
    else if (mouseOver)
        fill (settings.uiToolbarColorBtn, 0.35f);

    // Comes last, so that neither the toggled nor the mouse colour can hide that pausing is
    // switched off.
    if (item.getItemId() == Command::pauseOrGoOn && ! Globals().machineState->IsPauseEnabled())
        mark (settings.uiToolbarColorBtnAlert);
}

void MyLookAndFeel::paintToolbarButtonLabel (juce::Graphics& g, int x, int y, int width, int height, const juce::String& text,
                                             juce::ToolbarItemComponent& item)
{
    const float fontHeight = juce::jmin (0.85f * float (height), 14.0f);
    g.setColour (juce::Colour (Settings().uiColorText).withAlpha (item.isEnabled() ? 1.0f : 0.25f));
    g.setFont (makeFont (fontHeight));
    // Allows as many lines as fit: a height of 40 has a font of 14 and gets 2. The inner limit
    // prevents a division by zero when the font is below one pixel, the outer one keeps at least
    // one line.
    g.drawFittedText (text, x, y, width, height, juce::Justification::centred,
                      juce::jmax (1, height / juce::jmax (1, int (fontHeight))));
}
